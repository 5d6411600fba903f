// All that keeps, sends or compares estimates has to follow a new field. Each that `data/document-fields.ts`
// names is changed here in turn, and a failure names the files that overlook it.

import { expect, test } from 'vitest'
import { normalise } from '../../platform/service/endpoints/estimates.ts'
import { lineWith, sketch, typedLengths } from '../../src/core/estimate-model/sample.ts'
import type {
  EstimateCustomer,
  EstimateDraft,
  EstimateItem,
  EstimateRoom,
} from '../../src/core/estimate-model/types.ts'
import { type Fields, fieldsOf, listOf } from '../../src/core/unknown-values.ts'
import { ROOM_ATTACHMENT_FIELDS } from '../../src/data/data-source/decisions.ts'
import { contentText, isSameDocument } from '../../src/data/data-source/fingerprint.ts'
import { DOCUMENT_FIELDS, draftFrom } from '../../src/data/document-fields.ts'
import { localDocFromServer } from '../../src/data/sync/server-document.ts'
import { joinVersions } from '../../src/pages/estimate/saving/part-marks.ts'
import { draftWith, openTestStore } from '../phone-store.ts'

type Owner = keyof typeof DOCUMENT_FIELDS

/**
 * One store serves all the cases. They do not disturb each other, because each saves its draft
 * without an id and so as an estimate of its own.
 */
const phone = await openTestStore()

const line = lineWith({ id: 'line-2', priceItemId: null, notes: '' }) as EstimateItem
/**
 * The common starting point of all cases. It has one room with one line, so each of the four
 * owners has a record to change.
 */
const before = draftWith()
const [room] = before.rooms as [EstimateRoom]
const meta = { origin: 'manual', confirmed: true } as const
const size = { widthMm: 900, heightMm: 2000 }

/** Another value than before for each field, in the form in which the service stores it. */
const changes: {
  /**
   * `Required` makes the type check fail here when the type gains a field, optional ones included,
   * until a value for it is added. A value must differ from the one in `before`, or the
   * comparisons below would prove nothing.
   */
  order: Required<EstimateDraft>
  customer: Required<EstimateCustomer>
  room: Omit<Required<EstimateRoom>, 'featuresValidation'>
  line: Required<EstimateItem>
} = {
  order: {
    currency: 'USD',
    customer: { ...before.customer, name: 'Петров' },
    rooms: [{ ...room, id: 'room-2', items: [] }],
    commonItems: [line],
    discount: { type: 'percent', percent: 5 },
    advanceKopecks: 100,
    notes: 'Ключ у соседки',
  },
  customer: {
    name: 'Петров',
    phone: '+7',
    address: 'Лесная, 5',
    date: '2026-05-01',
    employee: 'Олег',
    sentToClient: true,
  },
  room: {
    id: 'room-2',
    name: 'Зал',
    ceilingSelection: 'Матовый',
    notes: 'Люстра',
    measurement: { ...room.measurement, heightMm: 2500 },
    activeMeasurementSource: 'legacy',
    dimensionsConfirmed: false,
    contourSketch: sketch,
    contourMeasurement: { ...typedLengths, confirmed: false } as EstimateRoom['contourMeasurement'],
    production: { canvasWidthCm: 320, mount: null, seamEdgeIndex: null },
    includeInEstimate: false,
    discount: { type: 'percent', percent: 5 },
    items: [line],
    ceilingZones: [
      {
        id: 'level',
        heightMm: 2500,
        boundary: ['A', 'B', 'C'].map((vertexId) => ({ vertexId })),
        ...meta,
      },
    ],
    openings: [
      { id: 'door', type: 'door', wallId: 'A', centered: true, sillMm: 0, ...size, ...meta },
    ],
    obstacles: [
      {
        id: 'box',
        type: 'box',
        attach: 'floor',
        xMm: 0,
        yMm: 0,
        depthMm: 1,
        rotationDeg: 0,
        ...size,
        ...meta,
      },
    ],
  },
  line: {
    id: 'line-2',
    priceItemId: 'canvas',
    label: 'Багет',
    unit: 'м',
    quantity: 3,
    quantitySource: 'area',
    unitPriceKopecks: 700,
    notes: 'Белый',
  },
}

/** Serves a new field until `changes` has a value of the right kind for it. */
const ANY_VALUE = 'новое'

/** Fields that nobody types: the service's own verdict, and what is stored beside the document. */
const NOT_TYPED: readonly string[] = ['featuresValidation', ...ROOM_ATTACHMENT_FIELDS]

/** The file that notices a change of such a field, and the service's file that checks it. */
const READERS: Record<Owner, [parts: string, check: string]> = {
  order: ['src/pages/estimate/saving/part-marks.ts', 'document.ts'],
  customer: ['src/pages/estimate/saving/part-marks.ts', 'document.ts'],
  room: ['src/data/data-source/fingerprint.ts', 'room.ts'],
  line: ['src/data/data-source/fingerprint.ts', 'items.ts'],
}

/**
 * Finds the four records by one path for each: the document, its customer, its first room and that
 * room's first line. They have to be the document's own objects and not copies, since
 * `overlookedIn` changes a draft by writing through them.
 */
function recordsOf(document: unknown): Record<Owner, Fields> {
  const order = fieldsOf(document)
  const room = fieldsOf(listOf(order.rooms)[0])
  return {
    order,
    customer: fieldsOf(order.customer),
    room,
    line: fieldsOf(listOf(room.items)[0]),
  }
}

/**
 * Changes one field of one record, sends the draft through each place that handles documents, and
 * returns a message for each place that did not follow. An empty list means that the field is kept
 * everywhere.
 */
async function overlookedIn(owner: Owner, name: string): Promise<string[]> {
  const value = fieldsOf(changes[owner])[name] ?? ANY_VALUE
  // `before` is shared by all cases, so the change goes into a deep copy. Written into `before`
  // itself, it would leave no difference to notice and would carry over into the next case.
  const after = structuredClone(before)
  recordsOf(after)[owner][name] = value
  // Looks for the new value at the same path in the document that came out. It compares the
  // content as text, because rooms, discounts and other nested values come back as different
  // objects.
  const has = (document: unknown) =>
    contentText(recordsOf(document)[owner][name]) === contentText(value)

  const { store, save } = phone
  const { estimate: saved } = (await save(after)).data
  // Loaded anew and not taken from the answer to the save, so the field has to survive both the
  // writing into the phone's store and the reading back.
  const { estimate: loaded } = (await store.loadEstimate(saved?.id ?? '')).data
  const [parts, check] = READERS[owner]
  // Each pair says first whether the place followed the change, then what to report if it did not.
  // The first check is negated: there the two drafts must count as different, while the others
  // look for the new value in the result.
  const places: [isFollowed: boolean, place: string][] = [
    [
      !isSameDocument(before, after),
      'src/data/data-source/fingerprint.ts: still the same document',
    ],
    [
      has(joinVersions(before, after, new Set()).draft),
      `${parts}: no changed part, a colleague's value is written over`,
    ],
    [
      has(draftFrom({ ...after, id: 'e', revision: 1 })),
      'src/data/document-fields.ts: lost when the page opens it',
    ],
    [has(loaded), "src/data/phone-store/documents.ts: lost in the phone's store"],
    [
      has(localDocFromServer(after)),
      'src/data/sync/server-document.ts: lost between the service and the phone',
    ],
    [has(normalise(after).value), `src/core/estimate-model/${check}: lost in the service's check`],
  ]
  // Keeps only the failures. Were `phone` of the customer dropped by the phone's store, the line
  // would read "customer.phone → src/data/phone-store/documents.ts: lost in the phone's store".
  return places.flatMap(([isFollowed, place]) => (isFollowed ? [] : `${owner}.${name} → ${place}`))
}

test('every field of an estimate is kept and compared wherever documents go', async () => {
  // Gathered over all fields before the one check at the end, so a single run names every gap
  // instead of stopping at the first.
  const overlooked: string[] = []
  // The names come from `DOCUMENT_FIELDS` at run time, so a field added there is tested at once,
  // with `ANY_VALUE` as long as `changes` has nothing for it.
  for (const [owner, fields] of Object.entries(DOCUMENT_FIELDS))
    for (const name of Object.keys(fields).filter((field) => !NOT_TYPED.includes(field)))
      overlooked.push(...(await overlookedIn(owner as Owner, name)))
  expect(overlooked).toEqual([])
})
