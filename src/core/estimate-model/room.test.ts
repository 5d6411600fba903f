/*
 * Sends sample rooms through the whole room normaliser and compares the stored room, or the
 * refusal text, with what is expected. The samples start from a plain rectangle of 3 m × 4 m or
 * from an L-shaped sketch with typed lengths, and each test changes only the fields it is about.
 * Since the two contours differ in area, 12 m² against 10 m², the figures show which of them
 * became billable. Production data is also tested directly, without a room around it. The checker
 * for openings and other features is handed over only in the last test, so elsewhere a room with
 * features is refused.
 */
import { describe, expect, test } from 'vitest'
import * as roomSpec from '../room-spec/index.ts'
import { normaliseRoomProduction } from './index.ts'
import {
  lineWith,
  normaliseOneRoom,
  roomWith,
  sketch,
  sketchedRoomWith,
  typedLengths,
} from './sample.ts'

/**
 * Still marked as confirmed, but with one length out of four: too little for the solver to fix the
 * contour.
 */
const withoutLength = { ...typedLengths, edges: { 'p1|p2': typedLengths.edges['p1|p2'] } }

describe('a room is refused with its name', () => {
  // Each case breaks one thing in a room that is otherwise in order. The name of 150 letters shows
  // that the prefix uses the name already cut to 100.
  const cases: [room: unknown, error: string | RegExp][] = [
    [[], 'Нужны данные помещения.'],
    [roomWith({ name: ' ' }), 'Укажите название помещения.'],
    [
      roomWith({ name: 'к'.repeat(150), measurement: 0 }),
      `${'к'.repeat(100)}: Нужны данные замера помещения.`,
    ],
    [roomWith({ activeMeasurementSource: null }), 'Кухня: неверный источник размеров.'],
    [
      sketchedRoomWith({ contourSketch: { ...sketch, closed: false } }),
      'Кухня: замер контура подтверждён, но набросок не замкнут.',
    ],
    [
      sketchedRoomWith({ contourMeasurement: withoutLength }),
      /^Кухня: сервер не смог самостоятельно подтвердить замер контура \(.+\)$/,
    ],
    [
      roomWith({ discount: { type: 'percent', percent: -1 } }),
      'Кухня: Скидка в процентах должна быть от 0 до 100.',
    ],
    [
      roomWith({ items: Array(201).fill({}) }),
      'Кухня: слишком много строк сметы в одном помещении.',
    ],
    [
      roomWith({ openings: [{ id: 'o1' }] }),
      'Кухня: уровни потолка, проёмы и препятствия нельзя сохранить: не подключён модуль проверки (room-spec).',
    ],
  ]
  // The solver's own wording stands in brackets in one of the errors, so that case is matched by a
  // pattern and the others by their exact text.
  test.each(cases)('%#: %s', (room, error) => {
    expect(normaliseOneRoom(room).error).toEqual(
      typeof error === 'string' ? error : expect.stringMatching(error),
    )
  })
})

test('a confirmed sketch is solved again and becomes the billable contour', () => {
  // A round cut-out without a height: the shape check accepts it because the reader copies the
  // width.
  const cutouts = [{ id: 'pipe', shape: 'circle', xMm: 500, yMm: 500, widthMm: 200 }]
  const { value: room } = normaliseOneRoom(
    sketchedRoomWith({
      dimensionsConfirmed: false,
      measurement: { ...roomWith({}).measurement, cutouts },
      items: [lineWith({ quantitySource: 'perimeter', quantity: 1 })],
    }),
  )
  // The sent rectangle had four corners; six ids from the sketch prove that it was replaced.
  expect(room?.measurement.vertices.map(({ id }) => id)).toEqual([
    'p1',
    'p2',
    'p3',
    'p4',
    'p5',
    'p6',
  ])
  // The gross area is 4 × 3 − 2 × 1 = 10 m², with the pipe not subtracted. The perimeter is 4 + 2
  // + 2 + 1 + 2 + 3 = 14 m and replaces the sent quantity of 1. The height comes from the sent
  // measurement, as a sketch has none.
  expect(room).toMatchObject({
    measurement: { mode: 'contour', heightMm: 2700, calculated: { grossAreaMm2: 10_000_000 } },
    dimensionsConfirmed: true,
    items: [{ quantity: 14 }],
  })
})

// The fourth corner is held by two lengths only, so it may point inwards (y = 1900) or outwards (y
// = 4100) with the same numbers. The sketch draws it outwards, at 205 against 150 for its
// neighbours, and that is the one the solver finds.
test('a stored contour stays while its numbers do, also where the solver now finds another', () => {
  const places = [
    [0, 0],
    [400, 0],
    [400, 150],
    [210, 205],
    [0, 150],
  ]
  const points = places.map(([x, y], index) => ({ id: `p${index + 1}`, x, y }))
  const lengthsMm = { 'p1|p2': 4000, 'p2|p3': 3000, 'p3|p4': 2195, 'p4|p5': 2371, 'p1|p5': 3000 }
  const angle = { rightAngle: true, confirmed: true }
  // Stores a contour with the tip at `tipMm`, changes some typed lengths and returns where the tip
  // ends up.
  const tipHeightAfter = (changes: Partial<typeof lengthsMm>, tipMm: number) => {
    const edges = Object.entries({ ...lengthsMm, ...changes }).map(([key, lengthMm]) => [
      key,
      { lengthMm, source: 'measured' },
    ])
    const corners = [
      [0, 0],
      [4000, 0],
      [4000, 3000],
      [2100, tipMm],
      [0, 3000],
    ] as const
    const vertices = corners.map(([xMm, yMm], index) => ({ id: `p${index + 1}`, xMm, yMm }))
    const { value: room } = normaliseOneRoom(
      roomWith({
        measurement: { mode: 'contour', vertices },
        contourSketch: { points, closed: true, nextSeq: 6 },
        contourMeasurement: {
          edges: Object.fromEntries(edges),
          angles: { p1: angle, p2: angle },
          confirmed: true,
        },
      }),
    )
    return room?.measurement.vertices[3]?.yMm
  }
  // From (2100, 1900) the distances to the neighbours are about 2195 and 2371, just as typed, so
  // the inward tip stays.
  expect(tipHeightAfter({}, 1900)).toBe(1900)
  // At 2500 the side `p3|p4` would be about 1965 and not 2195, so the contour is solved anew. A
  // precision of −1 allows a difference of less than 5 mm.
  expect(tipHeightAfter({}, 2500)).toBeCloseTo(4100, -1)
  // A longer side no longer fits the stored tip; solving again pushes it outwards, to about 4470.
  expect(tipHeightAfter({ 'p3|p4': 2600 }, 1900)).toBeGreaterThan(4100)
})

test('points named like built-in fields are solved as any others', () => {
  // Renaming in the JSON text changes points, edge keys and angle keys alike. `JSON.parse` makes
  // `__proto__` an ordinary own key, whereas an object literal would set the prototype.
  const renamed = JSON.parse(
    JSON.stringify(sketchedRoomWith({}))
      .replaceAll('p1', '__proto__')
      .replaceAll('p2', 'constructor'),
  )
  const { value: room } = normaliseOneRoom(renamed)
  expect(room?.measurement.calculated?.areaMm2).toBe(10_000_000)
  expect(Object.keys(room?.contourMeasurement?.angles ?? {})).toContain('__proto__')
})

// With `legacy` as the source the rectangle of 12 m² stays billable and the sent
// `dimensionsConfirmed: false` is respected, though the typed lengths are marked as confirmed.
test('beside other tools a confirmed sketch is only kept', () => {
  const { value: room } = normaliseOneRoom(
    sketchedRoomWith({ activeMeasurementSource: 'legacy', dimensionsConfirmed: false }),
  )
  expect(room?.measurement.calculated?.areaMm2).toBe(12_000_000)
  expect(room?.dimensionsConfirmed).toBe(false)
  expect(room?.contourMeasurement).toEqual(typedLengths)
})

test('a seam on an old letter follows its wall only while no corner has moved', () => {
  // The solved contour under letters in place of point ids stands for a room stored with the old
  // names.
  const solved = normaliseOneRoom(sketchedRoomWith({})).value?.measurement.vertices ?? []
  const lettered = solved.map((vertex, index) => ({ ...vertex, id: 'ABCDEF'.charAt(index) }))
  const seamAfter = (vertices: object[], seamEdgeId?: string) =>
    normaliseOneRoom(
      sketchedRoomWith({
        measurement: { vertices },
        production: { canvasWidthCm: 320, seamEdgeId, seamEdgeIndex: 1 },
      }),
    ).value?.production
  // The id wins over the index: `C` is the third corner, so the seam goes to index 2, now `p3`,
  // and the sent index 1 is ignored.
  expect(seamAfter(lettered, 'C')).toEqual({
    canvasWidthCm: 320,
    mount: null,
    seamEdgeIndex: 2,
    seamEdgeId: 'p3',
  })
  const moved = lettered.map((vertex, index) => (index === 5 ? { ...vertex, xMm: 1 } : vertex))
  // A single changed coordinate means that the letters can no longer be matched by place, so the
  // seam is dropped and the canvas width stays.
  expect(seamAfter(moved, 'C')).toEqual({ canvasWidthCm: 320, mount: null, seamEdgeIndex: null })
  // Stored before seams had an id.
  expect(seamAfter(moved)).toMatchObject({ seamEdgeIndex: 1, seamEdgeId: 'p2' })
})

/**
 * All corners may lie at zero, since production data looks only at their ids and their number.
 */
const corners = ['A', 'B', 'C', 'D'].map((id) => ({ id, xMm: 0, yMm: 0 }))
const noSeam = { seamEdgeIndex: null }

// Limits apply before rounding: 49.6 is refused though it would round to 50, while 999.5 passes
// and becomes 1000. An unknown seam id gives no seam even beside a valid index, but with a bare
// vertex count the id is ignored and the index decides.
test.each<[payload: unknown, vertices: typeof corners | number, production: object | null]>([
  [[], corners, null],
  [{ canvasWidthCm: 0, mount: 'glue', seamEdgeIndex: '' }, corners, null],
  [
    { canvasWidthCm: 49.6, mount: 'clip' },
    corners,
    { canvasWidthCm: null, mount: 'clip', ...noSeam },
  ],
  [{ canvasWidthCm: 999.5 }, corners, { canvasWidthCm: 1000, mount: null, ...noSeam }],
  [
    { seamEdgeIndex: '2' },
    corners,
    { canvasWidthCm: null, mount: null, seamEdgeIndex: 2, seamEdgeId: 'C' },
  ],
  [
    { seamEdgeIndex: 3, seamEdgeId: 'x' },
    4,
    { canvasWidthCm: null, mount: null, seamEdgeIndex: 3 },
  ],
  [{ seamEdgeIndex: 4 }, corners, null],
  [{ seamEdgeIndex: 1, seamEdgeId: 'gone' }, corners, null],
])('production %o', (payload, vertices, production) => {
  expect(normaliseRoomProduction(payload, vertices)).toEqual(production)
})

const door = {
  id: 'door',
  type: 'door',
  wallId: 'A',
  offsetMm: 500,
  widthMm: 900,
  heightMm: 2100,
  sillMm: 0,
  origin: 'manual',
  confirmed: true,
}

test('features that do not fit are stored with their fault, empty lists are not', () => {
  const { value: fitting } = normaliseOneRoom(
    roomWith({ openings: [door], obstacles: [] }),
    roomSpec,
  )
  expect(fitting).toMatchObject({
    openings: [door],
    featuresValidation: { status: 'ok', error: null },
  })
  expect(fitting).not.toHaveProperty('obstacles')

  // A door on a wall that does not exist is saved with its fault, while a value that is no list at
  // all refuses the room.
  const lost = normaliseOneRoom(roomWith({ openings: [{ ...door, wallId: 'gone' }] }), roomSpec)
  expect(lost.value?.featuresValidation).toEqual({ status: 'invalid', error: expect.any(String) })
  expect(normaliseOneRoom(roomWith({ openings: 5 }), roomSpec).error).toMatch(/^Кухня: ./)

  // Empty and null lists count as no features, so no validation result is stored even with the
  // checker at hand.
  const { value: bare } = normaliseOneRoom(roomWith({ ceilingZones: [], openings: null }), roomSpec)
  expect(bare).not.toHaveProperty('featuresValidation')
})
