// The company's estimates. Whoever sends one, the stored document and its totals are always computed
// here anew, by the same rules as on the pages.

import * as contourMeasurement from '../../../src/core/contour-measurement/index.ts'
import * as estimateCalculation from '../../../src/core/estimate-calculation/index.ts'
import {
  computeEstimateSummary,
  normaliseEstimate,
} from '../../../src/core/estimate-model/index.ts'
import type { EstimateDraft } from '../../../src/core/estimate-model/types.ts'
import * as measurementPlan from '../../../src/core/measurement-plan/index.ts'
import * as roomSpec from '../../../src/core/room-spec/index.ts'
import type { Checked } from '../../../src/core/unknown-values.ts'
import type { RoomPhoto, RoomVisualization } from '../../../src/data/data-source/contract.ts'
import { closedTo, maySee, notSignedIn, personalAccount } from '../credentials.ts'
import { createFairTurns, withPause } from '../fair-turns.ts'
import { emptyVisualization, visualizationAnswer } from '../generations.ts'
import { type Call, refuse, type Service } from '../http.ts'
import { operationId } from '../repeats.ts'
import {
  type CompanyModule,
  type EstimateChange,
  type EstimateRecord,
  findModule,
  type RoomMedia,
  type StoredPhoto,
} from '../state.ts'

/** Phones name their estimates and photos themselves. */
export const ID_PATTERN = /^[\w-]{1,100}$/
/**
 * Counted for each company separately.
 */
const CHANGES_KEPT = 10_000

const TEXT = {
  noModule: 'Модуль не найден.',
  notFound: 'Смета не найдена.',
  badId: 'Неверный идентификатор сметы.',
  badRevision: 'Не указано, какую версию сметы меняет этот запрос.',
  outdated: 'Смета изменена в другом месте. Откройте её заново, чтобы увидеть новую версию.',
  deleted: 'Смета удалена.',
}

/**
 * The record and its document laid out as one object, with each room joined by its media. Fields
 * of the record that are not picked here, such as `createdBy`, are not part of the answer.
 */
type EstimateAnswer = Omit<EstimateDraft, 'rooms'> &
  Pick<EstimateRecord, 'id' | 'revision' | 'number' | 'createdAt' | 'updatedAt' | 'summary'> & {
    rooms: (EstimateDraft['rooms'][number] & {
      photos: RoomPhoto[]
      visualization: RoomVisualization
    })[]
  }

export function addEstimates(service: Service) {
  const { app, state, records, now } = service

  const inTurn = createFairTurns()

  app.get('/api/admin/estimates', (call) => {
    const moduleKey = call.req.query('module')
    const closed = closedTo(call, moduleKey)
    if (closed) return closed
    const module = findModule(state, moduleKey)
    if (!module) return refuse(call, 404, TEXT.noModule)
    /** Estimates and `latestSeq` are of one moment, since phones go on from there. */
    const answer = () => {
      // Records and `latestSeq` are read in one synchronous run, so no save can fall between them.
      const estimates = records
        .list('estimates')
        .filter(
          (record) => record.moduleKey === module.key && maySee(call.get('credentials'), record),
        )
      return call.json({
        estimates: estimates.map((record) => answerOf(record, now())),
        latestSeq: module.latestSeq,
        accessPolicyVersion: 1,
      })
    }
    return inTurn(module.key, () => withPause(answer))
  })

  // The browser gets a random id here, while phones create under their own id through the PUT
  // below. Both end in `createEstimate`.
  app.post('/api/admin/estimates', (call) => createEstimate(call, service, crypto.randomUUID()))

  app.get('/api/admin/estimates/:id', (call) => {
    const record = visibleEstimate(call, service)
    return record instanceof Response ? record : call.json({ estimate: answerOf(record, now()) })
  })

  app.put('/api/admin/estimates/:id', (call) => {
    const { moduleKey, expectedRevision, estimate } = call.get('body')
    const closed = closedTo(call, moduleKey)
    if (closed) return closed
    // A missing revision and one sent as text, such as "1", are both refused here and never reach
    // the comparison.
    if (!Number.isInteger(expectedRevision)) return refuse(call, 400, TEXT.badRevision)
    const id = call.req.param('id')
    // Zero stands for "never saved". If the id is known all the same, the request goes on as a
    // change and ends in a conflict or in a 404, depending on what the caller may see.
    if (expectedRevision === 0 && !isKnown(service, id)) return createEstimate(call, service, id)
    const record = visibleEstimate(call, service, { deletedIsConflict: true })
    if (record instanceof Response) return record
    // Access was checked for the company named in the body, so the estimate has to belong to that
    // same company.
    if (record.moduleKey !== moduleKey) return refuse(call, 404, TEXT.notFound)
    if (record.revision !== expectedRevision) return refuse(call, 409, TEXT.outdated)
    const document = normalise(estimate)
    if (document.error !== undefined) return refuse(call, 400, document.error)
    // The totals come from the normalised document, not from what was sent. Media are not among
    // the changes, so photos survive a save of the document.
    const next = changeEstimate(call, service, record, {
      document: document.value,
      summary: computeEstimateSummary(document.value, estimateCalculation),
    })
    return call.json({ estimate: answerOf(next, now()) })
  })

  app.delete('/api/admin/estimates/:id', (call) => {
    const record = visibleEstimate(call, service)
    if (record instanceof Response) return record
    // `Number('')` would be 0, a valid whole number. Through NaN, a missing or empty parameter
    // becomes a bad request instead.
    const expectedRevision = Number(call.req.query('expectedRevision') || Number.NaN)
    if (!Number.isInteger(expectedRevision)) return refuse(call, 400, TEXT.badRevision)
    if (record.revision !== expectedRevision) return refuse(call, 409, TEXT.outdated)
    const { id, moduleKey, createdBy } = record
    records.remove('estimates', id)
    // The owner fields are kept along with the id, because `maySee` needs them to decide who may
    // learn of the deletion.
    state.deletedEstimates.push({ id, moduleKey, createdBy })
    // Nobody could revoke these links any more.
    for (const release of records.list('estimate-releases'))
      if (release.estimateId === id && release.revokedAt === null)
        records.put('estimate-releases', { ...release, revokedAt: now().toISOString() })
    // The deletion counts as one more version: an estimate deleted at revision 3 is reported to
    // the phones with 4.
    recordChange(call, service, record, 'delete', record.revision + 1)
    return call.json({})
  })
}

/**
 * Gives either an `error` to show or a `value` to store; callers test the error first.
 */
export function normalise(payload: unknown): Checked<EstimateDraft> {
  return normaliseEstimate(
    payload,
    measurementPlan,
    estimateCalculation,
    contourMeasurement,
    roomSpec,
  )
}

/**
 * Takes the company's next number at once, 6 after 5, so it should be called when nothing can be
 * refused any more. Storing the record and telling the phones are left to the caller.
 */
export function newEstimate(
  module: CompanyModule,
  document: EstimateDraft,
  fields: Pick<EstimateRecord, 'id' | 'createdBy' | 'createdAt'>,
): EstimateRecord {
  module.lastNumber += 1
  return {
    ...fields,
    moduleKey: module.key,
    number: module.lastNumber,
    revision: 1,
    updatedAt: fields.createdAt,
    document,
    summary: computeEstimateSummary(document, estimateCalculation),
    media: [],
  }
}

interface EstimateQuery {
  /** The estimate's id, where the address has none. */
  id?: string | undefined
  /**
   * For changes: a deleted estimate is then answered with a 409 and its own code instead of a 404,
   * so that a phone can tell it from an id that never existed.
   */
  deletedIsConflict?: boolean
}

/** What is not visible looks as if it did not exist, so that nobody learns of others' work. */
export function visibleEstimate(
  call: Call,
  { records, state }: Pick<Service, 'records' | 'state'>,
  { id = call.req.param('id') ?? '', deletedIsConflict = false }: EstimateQuery = {},
): EstimateRecord | Response {
  const credentials = call.get('credentials')
  if (credentials.length === 0) return notSignedIn(call)
  const record = records.find('estimates', id)
  if (record && maySee(credentials, record)) return record
  // Either false, undefined or the entry of the deleted estimate. Whoever could not see the
  // estimate before gets the plain 404 here as well.
  const deleted = deletedIsConflict && state.deletedEstimates.find((entry) => entry.id === id)
  return deleted && maySee(credentials, deleted)
    ? refuse(call, 409, TEXT.deleted, 'estimate_deleted')
    : refuse(call, 404, TEXT.notFound)
}

/** Stores the next version of an estimate, tells the phones of it, and answers it. */
export function changeEstimate(
  call: Call,
  service: Service,
  record: EstimateRecord,
  changes: Partial<EstimateRecord>,
): EstimateRecord {
  // The revision and the time come after `changes`, so no caller can override them. The given
  // record is not altered. Its revision is not compared with anything here; a caller that has an
  // expected one checks it beforehand.
  const next = {
    ...record,
    ...changes,
    revision: record.revision + 1,
    updatedAt: service.now().toISOString(),
  }
  service.records.put('estimates', next)
  recordChange(call, service, next, 'upsert', next.revision)
  return next
}

export function answerOf(record: EstimateRecord, now: Date): EstimateAnswer {
  const { id, revision, number, createdAt, updatedAt, summary, document } = record
  // The state of a visualisation depends on the room's present ceiling and on the time, so it is
  // worked out for each answer.
  const rooms = document.rooms.map((room) => {
    const { photos, visualization } = mediaOf(record, room.id)
    return {
      ...room,
      photos: photos.map(publicPhoto),
      visualization: visualizationAnswer(visualization, room.ceilingSelection, now),
    }
  })
  // The record's own fields come after the document's, so they win wherever both have the same
  // name.
  return { ...document, rooms, id, revision, number, createdAt, updatedAt, summary }
}

/**
 * A room without media gets a fresh empty entry that is not added to the record. `withMedia`
 * relies on that to recognise a new room.
 */
export function mediaOf({ media }: EstimateRecord, roomId: string): RoomMedia {
  return (
    media.find((entry) => entry.roomId === roomId) ?? {
      roomId,
      photos: [],
      removedPhotoIds: [],
      visualization: emptyVisualization(),
    }
  )
}

/** The media of all rooms, with those of one room changed. */
export function withMedia(
  record: EstimateRecord,
  roomId: string,
  changes: Partial<RoomMedia>,
): Pick<EstimateRecord, 'media'> {
  const before = mediaOf(record, roomId)
  const next = { ...before, ...changes }
  // Compared by identity: an entry from the list is replaced in its place, while the empty one
  // made by `mediaOf` is not in the list and gets appended. The record itself stays unchanged, and
  // the result is meant for `changeEstimate`.
  const isNew = !record.media.includes(before)
  const media = record.media.map((entry) => (entry === before ? next : entry))
  return { media: isNew ? [...media, next] : media }
}

function publicPhoto({ id, bytes, width, height, addedAt, capture }: StoredPhoto): RoomPhoto {
  // Spreading `false` adds nothing, so a photo without `capture` has no such key at all.
  return { id, bytes, width, height, addedAt, ...(capture !== undefined && { capture }) }
}

/**
 * Each check comes before `newEstimate`, so a refused request uses up no number. A caller without
 * a personal account leaves `createdBy` null.
 */
function createEstimate(call: Call, service: Service, id: string): Response {
  const { state, records, now } = service
  const { moduleKey, estimate } = call.get('body')
  const closed = closedTo(call, moduleKey)
  if (closed) return closed
  const module = findModule(state, moduleKey)
  if (!module) return refuse(call, 404, TEXT.noModule)
  if (!ID_PATTERN.test(id)) return refuse(call, 400, TEXT.badId)
  const document = normalise(estimate)
  if (document.error !== undefined) return refuse(call, 400, document.error)
  const record = newEstimate(module, document.value, {
    id,
    createdBy: personalAccount(call)?.id ?? null,
    createdAt: now().toISOString(),
  })
  records.put('estimates', record)
  recordChange(call, service, record, 'upsert', record.revision)
  return call.json({ estimate: answerOf(record, now()) }, 201)
}

/**
 * Asks regardless of who may see the estimate. Otherwise a phone could create its own over an id
 * that is taken by a colleague or was deleted.
 */
function isKnown({ records, state }: Service, id: string): boolean {
  return (
    records.find('estimates', id) !== undefined ||
    state.deletedEstimates.some((entry) => entry.id === id)
  )
}

/** The feed from which phones learn of each other's work, and of their own lost answers. */
function recordChange(
  call: Call,
  { state }: Service,
  { id, moduleKey }: EstimateRecord,
  kind: EstimateChange['kind'],
  revision: number,
) {
  const module = findModule(state, moduleKey)
  if (!module) throw new Error(`Estimate ${id} belongs to no module`)
  const causedByOpId = operationId(call)
  // Raised by one with each change, even when old entries are dropped below, so a number is never
  // given twice within a company.
  module.latestSeq += 1
  module.changes.push({
    seq: module.latestSeq,
    estimateId: id,
    kind,
    revision,
    ...(causedByOpId !== null && { causedByOpId }),
  })
  // Keeps the newest: with the 10 001st change the first one leaves the feed.
  module.changes = module.changes.slice(-CHANGES_KEPT)
}
