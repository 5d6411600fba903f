/*
 * Checks how a drawing from the contour editor becomes the contour a room is billed by, and when
 * the user is asked first. A rectangle of 5 × 4 m is the basis, both as a sketch with typed
 * lengths and as the corners solved from it. The first group changes rooms that are already drawn
 * and mostly reads the outcome through normaliseOneRoom. The second sends drawings through
 * takeDrawing with a mocked `confirm` and looks at areas, corners, questions and the things placed
 * in the room. Undo steps live in shared state, so they are cleared after each test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createMeasurement } from '../../../../core/contour-measurement/index.ts'
import { createSketch } from '../../../../core/contour-sketch/index.ts'
import { normaliseOneRoom } from '../../../../core/estimate-model/sample.ts'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { chamferCorner } from '../../../../core/measurement-plan/index.ts'
import { roomSchemeDiagonals } from '../../../../core/room-diagonals.ts'
import type { Drawing } from '../../../../widgets/contour-editor/state.ts'
import { state } from '../../state.ts'
import type { RoomDom } from '../room-dom.ts'
import { newRoom, pipe, rectangle, roomOf } from '../sample-room.ts'
import { replaceContour } from './changed-shape.ts'
import { takeDrawing } from './drawing.ts'
import { applyCircleFromInput, markDimensionsUnconfirmed } from './size-entry.ts'
import { solvedContour } from './solved-drawing.ts'
import { undoContourAction } from './undo.ts'

afterEach(() => state.roomUndo.clear())

const typed = (lengthMm: number) => ({ lengthMm, source: 'measured' as const })
const square = { rightAngle: true, confirmed: true } as const
const points = [
  { id: 'p1', x: 0, y: 0 },
  { id: 'p2', x: 50, y: 0 },
  { id: 'p3', x: 50, y: 40 },
  { id: 'p4', x: 0, y: 40 },
]
/**
 * The sketch gives the order of the corners, the edges give the lengths in millimetres. Two typed
 * sides and four right angles are enough to fix the other two sides.
 */
const drawing: Drawing = {
  sketch: { points, closed: true, nextSeq: 5 },
  measurement: {
    edges: { 'p1|p2': typed(5000), 'p2|p3': typed(4000) },
    angles: { p1: square, p2: square, p3: square, p4: square },
    confirmed: true,
  },
}
const drawn = rectangle(5000, 4000).map((corner, index) => ({ ...corner, id: `p${index + 1}` }))
/**
 * `&&` keeps the corners at y = 0 and moves the others from 4000 to 4500, which turns 20 m² into
 * 22.5.
 */
const taller = (corners: typeof drawn) =>
  corners.map((corner) => ({ ...corner, yMm: corner.yMm && 4500 }))

test('only a confirmed, closed and solved drawing is billed', () => {
  const { sketch, measurement } = drawing
  expect(solvedContour(drawing)).toEqual(drawn)
  // Each draft breaks one condition: not confirmed, not closed, or a length missing, which leaves
  // the depth unknown.
  const drafts: Drawing[] = [
    { sketch, measurement: { ...measurement, confirmed: false } },
    { sketch: { ...sketch, closed: false }, measurement },
    { sketch, measurement: { ...measurement, edges: { 'p1|p2': typed(5000) } } },
  ]
  for (const draft of drafts) expect(solvedContour(draft)).toBeNull()
})

describe('a drawn room', () => {
  const { sketch: contourSketch, measurement } = drawing
  // Agrees with the sides: the diagonal of 5000 × 4000 mm is about 6403.1.
  const diagonals = { 'p1|p3': typed(6403) }
  const drawn5x4: Partial<EstimateRoom> = {
    activeMeasurementSource: 'sketch',
    dimensionsConfirmed: true,
    contourSketch,
    contourMeasurement: { ...measurement, diagonals },
  }
  /** What the service bills: it solves a confirmed drawing anew. */
  const billed = (room: EstimateRoom) => {
    const { value } = normaliseOneRoom(room)
    return { isConfirmed: value?.dimensionsConfirmed, vertices: value?.measurement.vertices }
  }

  test('stays unconfirmed while a new size is typed, though it is saved meanwhile', () => {
    const room = roomOf(drawn, drawn5x4)
    const dom = { confirmBadge: {}, refreshShapeForms() {} } as RoomDom
    markDimensionsUnconfirmed(room, dom)
    expect(billed(room)).toEqual({ isConfirmed: false, vertices: drawn })
  })

  // `type` and the dom share one input object, so each call sees the new value. The 4 withdraws
  // the confirmation; emptying the field restores it with the drawn corners, and the source is
  // still the drawing, not the sides in the other two fields.
  test('is confirmed again once a stray digit in the diameter is deleted', () => {
    const room = roomOf(drawn, drawn5x4)
    const diameterInput = { value: '4', classList: { toggle() {} } }
    const sides = { lengthInput: { value: '500' }, widthInput: { value: '400' } }
    const dom = { room, ...sides, diameterInput, confirmBadge: {}, refreshShapeForms() {} }
    const type = (value: string) => {
      diameterInput.value = value
      applyCircleFromInput(room, dom as unknown as RoomDom)
      return billed(room)
    }
    expect(type('4').isConfirmed).toBe(false)
    expect(type('')).toEqual({ isConfirmed: true, vertices: drawn })
    expect(room.activeMeasurementSource).toBe('sketch')
  })

  test('gets its measured diagonals back by an undo', () => {
    const room = roomOf(drawn, drawn5x4)
    const shown = roomSchemeDiagonals(room)
    expect(shown).toMatchObject([{ source: 'measured' }])
    replaceContour(room, rectangle(4000, 4000))
    undoContourAction(room)
    expect(roomSchemeDiagonals(room)).toEqual(shown)
  })

  // The drawing is put on the room directly, past the undo store. The first undo therefore leads
  // to 5000 × 3000, the second to the unconfirmed 3000 × 3000 of a new room. Were the drawing
  // still the source, normaliseOneRoom would solve it again and bill 5000 × 4000.
  test('is not brought back by the service once it was undone', () => {
    const room = newRoom()
    replaceContour(room, rectangle(5000, 3000))
    replaceContour(room, rectangle(5200, 3000))
    Object.assign(room, drawn5x4)
    room.measurement.vertices = drawn
    undoContourAction(room)
    expect(billed(room)).toEqual({ isConfirmed: true, vertices: rectangle(5000, 3000) })
    undoContourAction(room)
    expect(billed(room)).toEqual({ isConfirmed: false, vertices: rectangle(3000, 3000) })
  })
})

describe('"Готово" in the editor', () => {
  const { sketch, measurement } = drawing
  const drawn5x4: Partial<EstimateRoom> = {
    activeMeasurementSource: 'sketch',
    contourSketch: sketch,
    contourMeasurement: measurement,
  }
  const unconfirmed = { sketch, measurement: { ...measurement, confirmed: false } }
  // After mockReset this returns undefined, which is falsy like a refusal, so a test that expects
  // no question does not get a silent yes.
  const questions = vi.fn<(text: string) => boolean>()
  beforeEach(() => {
    questions.mockReset()
    vi.stubGlobal('confirm', questions)
  })
  afterEach(() => void vi.unstubAllGlobals())

  /** Closes the editor that was opened over the room's drawing. */
  function finish(room: EstimateRoom, drawn: Drawing) {
    // The starting state is read from the room at each call, so a repeated finish starts from what
    // the previous one left there.
    const opened = {
      sketch: room.contourSketch ?? createSketch(),
      measurement: room.contourMeasurement ?? createMeasurement(),
    }
    takeDrawing(room, opened, drawn)
  }
  const areaOf = (room: EstimateRoom) => (room.measurement.calculated?.areaMm2 ?? 0) / 1e6

  test('over a drawing that has lost a length leaves an order that can still be saved', () => {
    const room = roomOf(drawn, drawn5x4)
    // Without `p2|p3` the depth cannot be solved. The room has to keep its 20 m² and its
    // confirmation, and normaliseOneRoom must still accept it.
    const edges = { 'p1|p2': typed(5000) }
    finish(room, { sketch, measurement: { ...measurement, edges } })
    expect(normaliseOneRoom(room).error).toBeUndefined()
    expect([areaOf(room), room.dimensionsConfirmed]).toEqual([20, true])
  })

  const niche = [
    { id: 'n1', xMm: 4000, yMm: 0 },
    { id: 'n2', xMm: 4000, yMm: 1000 },
    { id: 'n3', xMm: 5000, yMm: 1000 },
  ]
  const withNiche = () => {
    const room = roomOf(drawn, { ...drawn5x4, cutouts: [pipe()] })
    // Three corners replace p2 and cut 1 × 1 m out of the room: 19 m², or 18.99 less the pipe's
    // hole.
    replaceContour(room, drawn.toSpliced(1, 1, ...niche))
    return room
  }
  const diagonals = { 'p1|p3': typed(6403) }
  const longer = { ...measurement.edges, 'p1|p2': typed(5200) }

  // None of these drawings changes the shape, so the niche stays; `toBe` even demands the same
  // array of corners. Once a plain rectangle has been typed in, finishing makes the drawing the
  // source again. The measurement ends up confirmed without a question, even in the row that comes
  // in unconfirmed.
  test.each([
    ['an unchanged drawing', measurement],
    ['a drawing with a checking diagonal', { ...measurement, diagonals, confirmed: false }],
    ['the same, confirmed once more,', { ...measurement, diagonals }],
  ])('over %s keeps what was added to the room since', (_what, measured) => {
    const room = withNiche()
    const { vertices } = room.measurement
    finish(room, { sketch, measurement: measured })
    expect(room.measurement.vertices).toBe(vertices)
    expect(room.contourMeasurement).toEqual({ ...measured, confirmed: true })
    replaceContour(room, rectangle(5000, 4000)) // The drawn contour, typed in numbers.
    finish(room, { sketch, measurement: measured })
    expect([areaOf(room), room.activeMeasurementSource]).toEqual([
      areaOf(roomOf(drawn, { cutouts: [pipe()] })),
      'sketch',
    ])
    expect(questions).not.toHaveBeenCalled()
  })

  // 5.2 × 4 m is 20.8 m², or 20.79 less the hole, and would wipe out the niche. A refusal leaves
  // the measurement unconfirmed even if it was confirmed in the editor; otherwise normaliseOneRoom
  // would bill the refused contour. The second pass shows that the question comes again.
  test.each([true, false])(
    'over a room with a niche asks before a corrected length takes it, confirmed: %s',
    (confirmed) => {
      const room = withNiche()
      const corrected = { sketch, measurement: { ...measurement, edges: longer, confirmed } }
      questions.mockReturnValue(false)
      for (const _time of [1, 2]) {
        finish(room, corrected)
        // Both areas are named as they are billed: without the pipe's hole.
        expect(questions.mock.lastCall?.[0]).toMatch(/20,79 м², а в смете стоит 18,99 м²/)
        expect(room.contourMeasurement?.confirmed).toBe(false)
      }
      expect(questions).toHaveBeenCalledTimes(2)
      expect(normaliseOneRoom(room).value?.measurement.vertices).toEqual(room.measurement.vertices)
    },
  )

  test('names corrections that nobody has accepted', () => {
    const room = newRoom()
    // Opposite sides of 5000 and 5060 mm are both settled at 5030, and 5.03 × 4 m is 20.12 m². The
    // unconfirmed pass asks; the confirmed one adds no second question.
    const edges = { ...measurement.edges, 'p3|p4': typed(5060), 'p1|p4': typed(4000) }
    for (const confirmed of [false, true])
      finish(room, { sketch, measurement: { ...measurement, edges, confirmed } })
    expect(questions.mock.calls).toEqual([
      [
        'Размеры сошлись с поправками (погрешность рулетки): сторона AB 500 см → 503 см; сторона CD 506 см → 503 см. ' +
          'Размеры рассчитаны, но замер не подтверждён. Взять его в смету? Площадь — 20,12 м².',
      ],
    ])
  })

  // Each room stands at 5 × 4.5 m, so 22.5 m² against the drawn 20. A no keeps 22.5, a yes takes
  // 20, and a third finish asks nothing more. The clones ensure that an equal drawing is
  // recognised by content, not by identity.
  test.each<[string, EstimateRoom, Drawing['measurement']?]>([
    ['gives another area', roomOf(taller(drawn), drawn5x4)],
    [
      'has given way to a rectangle typed in numbers',
      roomOf(rectangle(5000, 4500), { ...drawn5x4, activeMeasurementSource: 'legacy' }),
    ],
    [
      'has given way to one, and was checked by a diagonal since,',
      roomOf(rectangle(5000, 4500), { ...drawn5x4, activeMeasurementSource: 'legacy' }),
      { ...measurement, diagonals },
    ],
  ])('over a drawing that %s asks which area counts', (_what, room, measured = measurement) => {
    for (const [isAgreed, area] of [
      [false, 22.5],
      [true, 20],
    ] as const) {
      questions.mockReturnValue(isAgreed)
      finish(room, structuredClone({ sketch, measurement: measured }))
      expect(questions.mock.lastCall?.[0]).toMatch(/20,00 м², а в смете стоит 22,50 м²/)
      expect(areaOf(room)).toBe(area)
    }
    finish(room, structuredClone({ sketch, measurement: measured }))
    expect(questions).toHaveBeenCalledTimes(2)
  })

  // With no measurement in the room, finish opens with an empty one, so the drawing counts as
  // changed. Its contour is taken although the mock never says yes.
  test('over a changed one takes its contour, which an undo takes back', () => {
    const room = roomOf(rectangle(5000, 5000), { ...drawn5x4, contourMeasurement: null })
    finish(room, drawing)
    expect(areaOf(room)).toBe(20)
    undoContourAction(room)
    expect(areaOf(room)).toBe(25)
  })

  test('over a room drawn anew from another corner takes holes, ceiling levels and doors along', () => {
    const free = { id: 'free', xMm: 3000, yMm: 500 }
    const lower = { id: 'lower', heightMm: 2500, origin: 'manual', confirmed: true } as const
    const room = roomOf(drawn, {
      ...drawn5x4,
      cutouts: [pipe()],
      ceilingZones: [{ ...lower, boundary: [{ vertexId: 'p2' }, { vertexId: 'p3' }, free] }],
      openings: [{ id: 'door', wallId: 'p1' }] as EstimateRoom['openings'],
    })
    // The drawing now starts at p2, and p5 stands where p1 was. A point's new x is its old y, and
    // its new y is 5000 minus its old x: the free point (3000, 500) comes to (500, 2000). The
    // door's wall starts at the replaced corner, so it moves from p1 to p5.
    const [, ...others] = points
    const edges = { 'p2|p3': typed(4000), 'p3|p4': typed(5000) }
    const angles = { p2: square, p3: square, p4: square, p5: square }
    finish(room, {
      sketch: { points: [...others, { id: 'p5', x: 0, y: 0 }], closed: true, nextSeq: 6 },
      measurement: { edges, angles, confirmed: true },
    })
    expect(room.measurement.vertices.map(({ id }) => id)).toEqual(['p2', 'p3', 'p4', 'p5'])
    expect(room.measurement.cutouts).toMatchObject([{ xMm: 500, yMm: 4000 }])
    expect(room.ceilingZones?.[0]?.boundary.at(-1)).toEqual({ ...free, xMm: 500, yMm: 2000 })
    expect(room.openings).toMatchObject([{ wallId: 'p5' }])
  })

  /** A step of 90 × 60 cm in the first corner, which now lies where the step ends. */
  const stepped = (lengthMm: number): Drawing => {
    const [, ...others] = points
    const corners = [
      ...[{ id: 'p1', x: 9, y: 0 }, ...others],
      ...[
        { id: 'p5', x: 0, y: 6 },
        { id: 'p6', x: 9, y: 6 },
      ],
    ]
    // The step shortens two walls: `p4|p5` to 4000 - 600 = 3400 and `p1|p2` by 900. The solved
    // contour starts at p1, so the step alone lowers the x of things that stay in place by 900.
    const edges = {
      'p1|p2': typed(lengthMm - 900),
      'p2|p3': typed(4000),
      'p4|p5': typed(3400),
      'p5|p6': typed(900),
    }
    const angles = Object.fromEntries(corners.map(({ id }) => [id, square]))
    return {
      sketch: { points: corners, closed: true, nextSeq: 7 },
      measurement: { edges, angles, confirmed: true },
    }
  }

  // In the first row the correction leaves the pipe at 1000 and the step then takes off 900. In
  // the second both come at once, and the pipe keeps its 500 mm to the far wall, which now stands
  // at 4300: 3800.
  test.each([
    [
      'after',
      [{ sketch, measurement: { ...measurement, edges: longer } }, stepped(5200)],
      1000,
      100,
    ],
    ['together with', [stepped(5200)], 4500, 3800],
  ])(
    'with a step in the first corner, drawn %s a corrected length, takes pipes along',
    (_when, drawings, fromMm, toMm) => {
      const room = roomOf(drawn, { ...drawn5x4, cutouts: [pipe({ xMm: fromMm })] })
      for (const one of drawings) finish(room, one)
      expect(room.measurement.cutouts).toEqual([pipe({ xMm: toMm })])
    },
  )

  // The step brings the pipe from 4500 to 3600. The 200 mm added later widen the gap to the far
  // wall, so x stays.
  test('with a length corrected after that step leaves pipes where they are', () => {
    const room = roomOf(drawn, { ...drawn5x4, cutouts: [pipe({ xMm: 4500 })] })
    for (const lengthMm of [5000, 5200]) finish(room, stepped(lengthMm))
    expect(room.measurement.cutouts).toEqual([pipe({ xMm: 3600 })])
  })

  test('takes pipes along from another first corner, though cut corners had parted all walls', () => {
    const room = roomOf(drawn, { ...drawn5x4, cutouts: [pipe()] })
    questions.mockReturnValue(true)
    const legs = { alongPrevMm: 400, alongNextMm: 400 }
    // Corner 2 is cut before corner 0, since a cut at the first corner adds a corner ahead of it
    // and shifts its index.
    for (const corner of [2, 0])
      replaceContour(room, chamferCorner(room.measurement.vertices, corner, legs))
    const [first, ...others] = points
    const turned = [...others, { ...first, id: 'p5' }] as typeof points
    const edges = { 'p2|p3': typed(4000), 'p3|p4': typed(5000) }
    const angles = Object.fromEntries(turned.map(({ id }) => [id, square]))
    finish(room, {
      sketch: { points: turned, closed: true, nextSeq: 6 },
      measurement: { edges, angles, confirmed: true },
    })
    expect(room.measurement.cutouts).toEqual([pipe({ xMm: 500, yMm: 4000 })])
  })

  test('with a mistyped length leaves no trace of it in a room that has got a step before', () => {
    const column = { id: 'column', xMm: 3200, yMm: 150, widthMm: 300, depthMm: 300, rotationDeg: 0 }
    const obstacles = [column] as EstimateRoom['obstacles']
    const room = roomOf(drawn, { ...drawn5x4, obstacles } as Partial<EstimateRoom>)
    // The step gives 3200 - 900 = 2300. The mistyped 4000 pulls the column 1000 mm further, to
    // 1300, and the right length has to bring it back to exactly 2300.
    const places = [5000, 4000, 5000].map((lengthMm) => {
      finish(room, stepped(lengthMm))
      return room.obstacles?.[0]?.xMm
    })
    expect(places).toEqual([2300, 1300, 2300])
  })

  test('over a typed rectangle that was measured less exactly leaves windows and levels at their walls', () => {
    // The typed rectangle has other corner ids and is 20 and 10 mm off, so neither ids nor exact
    // positions match. A, B and C must still be paired with p1, p2 and p3.
    const boundary = ['A', 'B', 'C'].map((vertexId) => ({ vertexId }))
    const room = roomOf(rectangle(5020, 3990), {
      openings: [{ id: 'window', wallId: 'B' }],
      ceilingZones: [{ id: 'lower', heightMm: 2600, boundary }],
    } as Partial<EstimateRoom>)
    finish(room, drawing)
    expect(room.openings).toMatchObject([{ wallId: 'p2' }])
    expect(room.ceilingZones?.[0]?.boundary).toEqual(
      ['p1', 'p2', 'p3'].map((vertexId) => ({ vertexId })),
    )
  })

  // A no keeps the new room's 9 m² unconfirmed. A yes also confirms the measurement, so
  // normaliseOneRoom arrives at the drawn corners.
  test('asks whether to take a measurement that nobody has confirmed', () => {
    const room = newRoom()
    questions.mockReturnValue(false)
    finish(room, unconfirmed)
    expect(questions.mock.lastCall?.[0]).toContain('20,00 м²')
    expect([areaOf(room), room.dimensionsConfirmed]).toEqual([9, false])
    questions.mockReturnValue(true)
    finish(room, unconfirmed)
    expect([areaOf(room), room.dimensionsConfirmed]).toEqual([20, true])
    expect(normaliseOneRoom(room).value?.measurement.vertices).toEqual(drawn)
  })
})
