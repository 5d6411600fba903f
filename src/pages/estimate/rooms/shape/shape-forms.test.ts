/*
 * Runs the planners of the arc, niche and corner forms on made-up field texts, then carries
 * contours over to rooms and takes them back. A planner answers with new corners or a refusal, and
 * `outcomeOf` turns either into one string, so that a table can hold both. The later tests go
 * through `carryOut` and `replaceContour`, which change the room they are given and add to
 * `state.roomUndo`. Typed numbers without a unit are centimetres, while corners are in
 * millimetres: '50' becomes 500.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import {
  applyCornerNotch,
  applyEdgeFeature,
  buildCircle,
} from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { isUnmeasuredRoom } from '../../facts.ts'
import { state } from '../../state.ts'
import type { RoomDom } from '../room-dom.ts'
import { filled, newRoom, rectangle, roomOf } from '../sample-room.ts'
import { followedSeam } from '../settings.ts'
import { type ArcForm, planArc } from './arcs.ts'
import { refreshSizeFields, replaceContour } from './changed-shape.ts'
import { wallAnchorChoices } from './choices.ts'
import { type FeatureForm, planCornerFeature, planWallFeature } from './niches.ts'
import { type ContourPlan, carryOut } from './shape-forms.ts'
import { type EdgeForm, planEdgeFeature } from './side-niches.ts'
import { undoContourAction } from './undo.ts'

// The undo history is shared state, and some tests replace `document`. Both would outlast their
// test and reach the next one.
afterEach(() => {
  state.roomUndo.clear()
  vi.unstubAllGlobals()
})

/**
 * Both rooms are shared by many cases. That holds as long as those cases only plan; a test that
 * carries a plan out needs a room of its own.
 */
const room = roomOf(rectangle(4000, 3000))
const roundRoom = roomOf(buildCircle({ diameterMm: 3000 }))
/**
 * One type with the fields of all three forms lets a single helper fill any of them, so a case
 * names only the fields that matter to it.
 */
type Forms = ArcForm & FeatureForm & EdgeForm
const form = (values: Record<string, string>) => filled<Forms>(values)

/** The new corners, or the refusal. */
const outcomeOf = (plan: ContourPlan) =>
  plan.error ?? plan.vertices.map(({ xMm, yMm }) => `${xMm},${yMm}`).join(' ')

describe('an arc on a wall', () => {
  // A wall is chosen as 'index:sense', where 'b' measures from its far end. An offset of 300 cm
  // and a chord of 200 cm need 5000 mm of a 4000 mm wall, so they are refused; '0,5' is 5 mm and
  // falls short of the 10 mm limit. An arc 3500 mm deep turned inwards crosses the opposite wall,
  // only 3000 mm away. Without a chord the arc takes the whole wall, so the four corners stay as
  // they were.
  const cases: [Record<string, string>, string][] = [
    [{ arcWallSelect: '' }, 'Введите стрелу дуги числом больше нуля (или нажмите «Полукруг»).'],
    [{ arcWallSelect: '9:f' }, 'Выберите прямую стену для дуги.'],
    [{ arcOffsetInput: '-5' }, 'Отступ дуги от угла — число 0 или больше.'],
    [{ arcChordInput: '0' }, 'Хорда дуги — число больше нуля (или оставьте пустой — вся стена).'],
    [
      { arcOffsetInput: '300', arcChordInput: '200' },
      'Дуга не помещается на этой стене — проверьте отступ и хорду.',
    ],
    [
      { arcSagittaInput: '0,5' },
      'Стрела дуги должна быть не меньше 10 мм, направление — наружу или внутрь.',
    ],
    [
      { arcSagittaInput: '350', arcSideSelect: 'in' },
      'Контур пересекает сам себя — проверьте стрелу и направление дуги.',
    ],
    [{ arcOffsetInput: '0,0', arcSagittaInput: '200' }, '0,0 4000,0 4000,3000 0,3000'],
    // Measured back from B: 50 cm off it, 100 cm long.
    [
      {
        arcWallSelect: '0:b',
        arcOffsetInput: '50',
        arcChordInput: '100',
        arcSagittaInput: '20',
      },
      '0,0 2500,0 3500,0 4000,0 4000,3000 0,3000',
    ],
  ]
  // The case's own values are spread last, so a case that names a wall replaces the default '0:f'.
  test.each(cases)('%o', (values, outcome) => {
    expect(outcomeOf(planArc(room, form({ arcWallSelect: '0:f', ...values })))).toBe(outcome)
  })

  // An arc is kept on the corner where its stretch begins. A chord of 1000 mm flush with the far
  // end of the 4000 mm wall starts at 3000, the second of five corners, so only that one carries
  // the 200 mm.
  test('bends the chosen stretch only, and finds no wall in a round room', () => {
    const values = { arcWallSelect: '0:b', arcChordInput: '100', arcSagittaInput: '20' }
    // A refusal has no `vertices`. The empty default then makes the comparison below fail with a
    // readable difference instead of throwing.
    const { vertices = [] } = planArc(room, form(values)) as { vertices?: ContourVertex[] }
    expect(vertices.map(({ arc }) => arc?.sagittaMm)).toEqual([
      undefined,
      200,
      undefined,
      undefined,
      undefined,
    ])
    // An empty choice stands for the first wall, and in a circle that one is itself an arc.
    const refusal = outcomeOf(planArc(roundRoom, form({ arcWallSelect: '' })))
    expect(refusal).toBe('Выберите прямую стену для дуги.')
  })
})

// A kind that is not given counts as a notch. The bump at the far corner starts at 4000 − 1000 =
// 3000 and goes to −500, outside the room, because the room lies on the positive side of that
// wall. The corner notch goes back 1000 mm from 4000,0 along the previous wall and 500 mm along
// the next one, which gives 3000,0, then 3000,500, then 4000,500. For the niche, an empty offset
// means 0, so it starts right at the corner 4000,0 and stands out 200 mm.
test.each<[string, (of: typeof room, form: Forms) => ContourPlan, Record<string, string>, string]>([
  [
    'a notch flush with the first corner',
    planWallFeature,
    { wallAnchorSelect: '0:f', featureLengthInput: '100', featureWidthInput: '50' },
    '0,500 1000,500 1000,0 4000,0 4000,3000 0,3000',
  ],
  [
    'a bump flush with the far corner',
    planWallFeature,
    {
      wallAnchorSelect: '0:b',
      featureKindSelect: 'bump',
      featureLengthInput: '1 м',
      featureWidthInput: '50',
    },
    '0,0 3000,0 3000,-500 4000,-500 4000,0 4000,3000 0,3000',
  ],
  [
    'a notch longer than its wall',
    planWallFeature,
    { wallAnchorSelect: '0:b', featureLengthInput: '500', featureWidthInput: '50' },
    'Вырез/выступ не помещается на этой стороне контура.',
  ],
  [
    'a bump without its width',
    planWallFeature,
    { wallAnchorSelect: '0:f', featureKindSelect: 'bump', featureLengthInput: '50' },
    'Введите длину и ширину выступа числом больше нуля.',
  ],
  [
    'a notch in a corner',
    planCornerFeature,
    { featureCornerSelect: '1', featureAlongPrevInput: '100', featureAlongNextInput: '50' },
    '0,0 3000,0 3000,500 4000,500 4000,3000 0,3000',
  ],
  [
    'a bump in a corner',
    planCornerFeature,
    { featureKindSelect: 'bump' },
    'Выступ сразу в обе стороны угла невозможен геометрически — выберите «На стене».',
  ],
  [
    'a niche from the start of its side',
    planEdgeFeature,
    { edgeSelect: '1', edgeWidthInput: '100', edgeDepthInput: '20', edgeKindSelect: 'bump' },
    '0,0 4000,0 4200,0 4200,1000 4000,1000 4000,3000 0,3000',
  ],
  [
    'a niche with a nonsensical offset',
    planEdgeFeature,
    { edgeSelect: '1', edgeOffsetInput: 'abc', edgeWidthInput: '1', edgeDepthInput: '1' },
    'Введите отступ от начала стороны (0 или больше).',
  ],
])('%s', (_what, plan, values, outcome) => {
  expect(outcomeOf(plan(room, form(values)))).toBe(outcome)
})

// A round room offers no wall to choose, as the last check shows, so its list is empty. The empty
// value then falls on the first wall, and the refusal can name the real reason.
test('a round room says why it takes no niche', () => {
  const values = { wallAnchorSelect: '', featureLengthInput: '50', featureWidthInput: '50' }
  expect(outcomeOf(planWallFeature(roundRoom, form(values)))).toBe(
    'Эта стена — дуга: нишу/вырез можно добавить только на прямую стену.',
  )
  expect(wallAnchorChoices(roundRoom.measurement.vertices)).toEqual([])
})

// The first four rooms still have the 3 × 3 m of a new room, untouched, with a drawing begun, or
// with a notch or bay dictated into it. The last two have only four corners, so their sizes count
// as typed and merely in doubt, even when they happen to be 3 × 3 m.
test('a niche confirms sizes that were in doubt, and never those that nobody has measured', () => {
  const status = { textContent: '', classList: { toggle() {} } }
  // Whatever id is asked for, the same object comes back, so the refusal can be read from it
  // afterwards.
  vi.stubGlobal('document', { getElementById: () => status })
  const drawing = { points: [{ id: 'p1', x: 0, y: 0 }], closed: false, nextSeq: 2 }
  const inDoubt = { dimensionsConfirmed: false, activeMeasurementSource: 'legacy' } as const
  const start = rectangle(3000, 3000)
  // The notch replaces one corner by three: six corners, of which three are still the first ones.
  // That is just enough for `refuseUnmeasured` to recognise the start sizes.
  const dictatedNotch = applyCornerNotch(start, 0, { alongPrevMm: 500, alongNextMm: 400 })
  const bay = { offsetFromStartMm: 500, widthMm: 900, depthMm: 400, kind: 'bump' } as const
  const dictatedBay = applyEdgeFeature(start, 0, bay)
  for (const [typed, isTaken] of [
    [newRoom(), false],
    [{ ...newRoom(), contourSketch: drawing }, false],
    [roomOf(dictatedNotch, inDoubt), false],
    [roomOf(dictatedBay, inDoubt), false],
    [roomOf(rectangle(3000, 3000), inDoubt), true],
    [roomOf(rectangle(4000, 3000), inDoubt), true],
  ] as const) {
    // With no row or field around it, `showRefusal` stops after the status line and needs no real
    // page for a note.
    const input = { value: '50', closest: () => null } as unknown as HTMLInputElement
    carryOut(typed, { vertices: rectangle(5000, 4000) }, [input])
    // A plan that is taken confirms the room and empties the field. A refused one must leave both
    // alone, so that nothing typed is lost.
    expect([typed.dimensionsConfirmed, input.value]).toEqual([isTaken, isTaken ? '' : '50'])
    if (!isTaken) expect(status.textContent).toContain('Сначала введите и подтвердите размеры')
  }
})

test('length and width follow every change of the contour but their own typing', () => {
  vi.stubGlobal('document', {})
  const dom = {
    lengthInput: { value: '5 м' },
    widthInput: { value: '400' },
    rectDimsHint: {},
    diameterInput: {},
  } as RoomDom
  const shown = () => [dom.lengthInput.value, dom.widthInput.value]
  const typed = roomOf(rectangle(5000, 4000))
  typed.measurement.mode = 'rectangle'
  // Both texts already say what the contour measures, 5000 × 4000 mm, so '5 м' must not turn into
  // '500' under the hands of whoever types it.
  refreshSizeFields(dom, typed)
  expect(shown()).toEqual(['5 м', '400'])
  // A niche along a whole wall leaves a smaller rectangle.
  refreshSizeFields(dom, roomOf(rectangle(5000, 3700)))
  expect(shown()).toEqual(['500', '370'])
})

describe('undo', () => {
  test('steps back through the last ten contours', () => {
    const typed = roomOf(rectangle(1000, 3000))
    // Eleven replacements follow the first contour, but the history holds ten. The 1000 mm contour
    // drops out, and ten undos lead from 12000 back to 2000 only.
    for (let step = 2; step <= 12; step += 1) replaceContour(typed, rectangle(step * 1000, 3000))
    const lengths = Array.from({ length: 10 }, () => {
      undoContourAction(typed)
      return typed.measurement.vertices[1]?.xMm
    })
    expect(lengths).toEqual([11, 10, 9, 8, 7, 6, 5, 4, 3, 2].map((meters) => meters * 1000))
    expect(state.roomUndo.get(typed.id)).toEqual([])
    // Undo also works the figures out anew: 2000 × 3000 mm is 6,000,000 mm².
    expect(typed.measurement.calculated?.areaMm2).toBe(6_000_000)
  })

  test('never confirms the square that a new room starts with', () => {
    const typed = newRoom()
    // `replaceContour` changes the room itself, so the comparison at the end needs a deep copy
    // taken beforehand.
    const before = structuredClone(typed)
    replaceContour(typed, rectangle(5000, 4000), 'rectangle')
    replaceContour(typed, rectangle(5200, 4000), 'rectangle')
    expect(typed).toMatchObject({ dimensionsConfirmed: true, activeMeasurementSource: 'legacy' })
    undoContourAction(typed)
    expect(typed.dimensionsConfirmed).toBe(true)
    // The first undo lands on the typed 5000 × 4000, which stays confirmed. Only this one reaches
    // the start square, and it has to take the confirmation back with it.
    undoContourAction(typed)
    expect(isUnmeasuredRoom(typed)).toBe(true)
    expect(typed).toEqual({ ...before, measurement: { ...before.measurement, mode: 'rectangle' } })
  })

  test('brings a seam back with its wall, unless it was taken off on purpose', () => {
    const production = { canvasWidthCm: null, mount: null, seamEdgeIndex: 1, seamEdgeId: 'B' }
    const seamed = roomOf(rectangle(5000, 4000), { production })
    // Takes out the corner at index 1, the one the seam is tied to by index and by the id 'B'.
    const withoutB = rectangle(5000, 4000).toSpliced(1, 1)
    replaceContour(seamed, withoutB)
    seamed.production = followedSeam(production, withoutB) // as the card does
    expect(seamed.production).toBeNull()
    undoContourAction(seamed)
    expect(seamed.production).toEqual(production)

    // This contour still has its wall B, so the seam is gone only because the next line removes
    // it. An undo must respect that.
    replaceContour(seamed, rectangle(6000, 4000))
    seamed.production = null
    undoContourAction(seamed)
    expect(seamed.production).toBeNull()
  })

  // A begun drawing makes the room differ from a fresh one, yet nobody has measured it, so going
  // back must not leave it confirmed.
  test('nor that of a room whose drawing was begun and never measured', () => {
    const points = [{ id: 'p1', x: 0, y: 0 }]
    const drawn = { ...newRoom(), contourSketch: { points, closed: false, nextSeq: 2 } }
    replaceContour(drawn, rectangle(5000, 4000))
    undoContourAction(drawn)
    expect(drawn.dimensionsConfirmed).toBe(false)
  })
})
