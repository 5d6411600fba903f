import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { leaveAsFound } from '../../../../../tests/state-as-found.ts'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { buildCircle } from '../../../../core/measurement-plan/index.ts'
import type { RoomObstacle, RoomOpening } from '../../../../core/room-spec/types.ts'
import { rectangleDimsFromRoom } from '../../facts.ts'
import { state } from '../../state.ts'
import { type RoomDom, SIZE_FIELDS, type SizeField } from '../room-dom.ts'
import { rectangle, roomOf } from '../sample-room.ts'
import { rectangleTexts } from './changed-shape.ts'
import { forgetEnteredContour, wireSizeField } from './size-entry.ts'
import { undoContourAction } from './undo.ts'

leaveAsFound(state)
beforeAll(() => void vi.stubGlobal('document', {}))
afterEach(() => state.roomUndo.clear())
afterAll(() => void vi.unstubAllGlobals())

/** Stands among the typed texts: somebody takes the last change back, and stays in the field. */
const UNDO = 'undo'

/** Enters the field, which then shows these texts one after another, and goes on to the next one. */
function typeInto(field: SizeField, texts: string[], room: EstimateRoom) {
  // A real `EventTarget` lets the wired listeners run; besides that, only the text and the class
  // switch are there.
  const fieldOf = (value: string) =>
    Object.assign(new EventTarget(), { value, classList: { toggle() {} } })
  const [length = '', width = ''] = rectangleTexts(room)
  const fields = {
    lengthInput: fieldOf(length),
    widthInput: fieldOf(width),
    diameterInput: fieldOf('310'),
  }
  const dom = { ...fields, room, confirmBadge: {}, refreshShapeForms() {} } as unknown as RoomDom
  // All the fields are wired, not just the typed one, because moving on to another is what ends
  // the entry.
  for (const one of SIZE_FIELDS) wireSizeField(dom[one], one, (action) => () => action(room, dom))
  fields[field].dispatchEvent(new Event('focus'))
  for (const text of texts) {
    // The undo sends no event to the field. The next text has to notice by itself that the contour
    // has changed since the field was entered.
    if (text === UNDO) {
      undoContourAction(room)
      continue
    }
    fields[field].value = text
    fields[field].dispatchEvent(new Event('input'))
  }
  const next = field === 'lengthInput' ? 'widthInput' : 'lengthInput'
  // Entering the next field settles the one before: a size that might have been the start of a
  // longer number now counts as meant.
  fields[next].dispatchEvent(new Event('focus'))
  // The field just entered has opened an entry of its own, which would otherwise outlive this
  // visit.
  forgetEnteredContour(room.id)
}

/** Its wall lost that name when the room was drawn anew. A typed rectangle has a wall of the same name. */
const doorOfFormerWall: RoomOpening = {
  id: 'door',
  type: 'door',
  wallId: 'B',
  centered: true,
  widthMm: 800,
  heightMm: 2000,
  sillMm: 0,
  origin: 'manual',
  confirmed: true,
}

// The drawn rectangle has corners named p0 to p3, so typing 520 gives the same shape under other
// names. The room must keep its own corners, since openings refer to walls by name.
test.each<[SizeField, EstimateRoom['measurement']['vertices']]>([
  ['lengthInput', rectangle(5200, 3800).map((corner, index) => ({ ...corner, id: `p${index}` }))],
  ['diameterInput', buildCircle({ diameterMm: 3100 })],
])(
  'the same %s typed again confirms a draft, and leaves a measured room as it was',
  (field, vertices) => {
    // On the way to 5200 mm lie 50 and 520 mm, which become no steps of their own.
    const texts = field === 'lengthInput' ? ['5', '52', '520'] : ['3', '31', '310']
    const draft = roomOf(vertices, {
      dimensionsConfirmed: false,
      activeMeasurementSource: 'legacy',
    })
    typeInto(field, texts, draft)
    expect(draft.dimensionsConfirmed).toBe(true)
    expect(draft.measurement.vertices).toEqual(vertices)

    // Otherwise steps from the draft could be mistaken for the measured room's in the last check.
    state.roomUndo.clear()
    const measured: Partial<EstimateRoom> = {
      dimensionsConfirmed: true,
      activeMeasurementSource: 'sketch',
      openings: [doorOfFormerWall],
    }
    const drawn = roomOf(vertices, measured)
    typeInto(field, texts, drawn)
    expect(drawn).toMatchObject(measured)
    // The very same array, not an equal one: the short sizes in between were taken back and
    // nothing was replaced.
    expect(drawn.measurement.vertices).toBe(vertices)
    expect(state.roomUndo.get(drawn.id)).toEqual([])
  },
)

const column = (xMm: number): RoomObstacle => ({
  id: `column at ${xMm}`,
  type: 'column',
  attach: 'floor',
  xMm,
  yMm: 1500,
  widthMm: 400,
  depthMm: 400,
  heightMm: 2700,
  rotationDeg: 0,
  origin: 'manual',
  confirmed: true,
})

// Each size is worked out from the room as it was on entering the field. The second column stood
// 200 mm from the end of 3900, so at 4050 it belongs at 3850; had it been moved on from the 400 mm
// room, that distance would be lost.
test.each([
  ['goes on to 405', ['40', '405'], 3850],
  ['is taken back', ['40', UNDO], 3700],
])(
  'two columns that a length of 40 lays upon each other part again when it %s',
  (_how, texts, xMm) => {
    const room = roomOf(rectangle(3900, 3000), { obstacles: [column(200), column(3700)] })
    typeInto('lengthInput', texts, room)
    expect(room.obstacles?.map((one) => one.xMm)).toEqual([200, xMm])
  },
)

// The steps are widths in metres, the latest undo first, and the room starts at 3.8. With two
// undos in the second visit, 400 goes back to 3.9 and then to 3.8, so the 410 typed next leaves a
// single step. In the last row '2 м 5' cannot be read: the 2 m contour stays but is in doubt, and
// an undo returns to it as a draft.
test.each<[what: string, isConfirmed: boolean, visits: string[][], steps: string[]]>([
  ['a number corrected letter by letter', true, [['38', '3', '39', '390']], ['3.8']],
  ['two visits', true, [['390'], ['4', '40', '400']], ['3.9', '3.8']],
  ['an undo that leaves the focus in the field', true, [['390', UNDO, '4', '400']], ['3.8']],
  ['two such undos', true, [['390'], ['400', UNDO, UNDO, '410']], ['3.8']],
  ['the same size typed again', true, [['', '3', '38', '380']], []],
  ['sizes that nobody had confirmed', false, [['3', '39', '390']], ['3.8 draft']],
  ['a length that was left unfinished', true, [['2 м', '2 м 5'], ['250']], ['2 draft', '3.8']],
])('steps back from %s', (_what, dimensionsConfirmed, visits, expected) => {
  const room = roomOf(rectangle(5200, 3800), {
    dimensionsConfirmed,
    activeMeasurementSource: 'legacy',
  })
  for (const texts of visits) typeInto('widthInput', texts, room)
  // Holds for every row, even the one that began unconfirmed: a complete size that is left counts
  // as confirmed.
  expect(room.dimensionsConfirmed).toBe(true)
  const steps = []
  // Walks back until the history is empty, so a step too many shows up as well as one too few.
  while (state.roomUndo.get(room.id)?.length) {
    undoContourAction(room)
    const draft = room.dimensionsConfirmed ? '' : ' draft'
    steps.push(`${rectangleDimsFromRoom(room)?.widthM}${draft}`)
  }
  expect(steps).toEqual(expected)
})
