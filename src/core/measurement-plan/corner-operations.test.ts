/*
 * Runs the corner operations on a 4 × 3 m room and on rooms derived from it, and compares places,
 * ids, arcs and areas with numbers worked out by hand. Successful operations mostly go through
 * `run`, which also proves that the input stayed as it was; refusals call `applyContourOperation`
 * directly, because they are answers and not exceptions. The last test covers the separate
 * question of whether a room may be changed at all, where the order of the reasons matters.
 */
import { expect, test } from 'vitest'
import {
  applyContourOperation,
  applyCornerNotch,
  applyEdgeArc,
  applyEdgeFeature,
  buildCircle,
  buildRectangle,
  type ContourOperation,
  type ContourVertex,
  chamferLegsFromAngle,
  contourOperationBlockReason,
  removeCornerFeature,
} from './index.ts'

const ROOM = buildRectangle({ lengthMm: 4000, widthMm: 3000 })
const TRIANGLE = ROOM.slice(0, 3)
/**
 * Corner C gives way to three vertices at indexes 2 to 4; the one in the middle, index 3, is the
 * inner corner.
 */
const L_ROOM = applyCornerNotch(ROOM, 2, { alongPrevMm: 1000, alongNextMm: 1000 })
/**
 * The niche reaches 2500 mm into a room 3000 mm deep, so a long cut across the corner at index 7
 * has to run through it.
 */
const DEEP_NICHE = applyEdgeFeature(ROOM, 0, {
  offsetFromStartMm: 1000,
  widthMm: 1000,
  depthMm: 2500,
  kind: 'notch',
})
/**
 * The arc belongs to wall 0 and therefore touches both corner 0 and corner 1.
 */
const CURVED = applyEdgeArc(ROOM, 0, { sagittaMm: 300, side: 'out' })

function run(operation: ContourOperation, room: ContourVertex[] = ROOM) {
  // A deep copy, since a changed coordinate inside a shared vertex would escape a comparison of
  // references.
  const before = structuredClone(room)
  const answer = applyContourOperation(room, operation)
  expect(room).toEqual(before)
  // Throwing puts the refusal's own sentence into the test report.
  if (!answer.ok) throw new Error(answer.error)
  return answer
}
const places = (vertices: ContourVertex[]) => vertices.map(({ xMm, yMm }) => `${xMm} ${yMm}`)

test('a chamfer replaces the corner by two points with new ids', () => {
  const cut = { type: 'chamfer', cornerIndex: 1, alongPrevMm: 500, alongNextMm: 500 } as const
  const { vertices, summary } = run(cut)
  expect(places(vertices)).toEqual(['0 0', '3500 0', '4000 500', '4000 3000', '0 3000'])
  expect(new Set(vertices.map(({ id }) => id)).size).toBe(5)
  expect(vertices.map(({ id }) => id)).not.toContain('B')
  // The cut takes a triangle of 500 · 500 / 2 = 125 000 mm² from 12 m².
  expect(summary.areaMm2).toBe(11.875e6)
  expect(summary.perimeterMm).toBeCloseTo(13_000 + Math.hypot(500, 500), 6)

  // A leg as long as its wall, or a millimetre longer, ends in the neighbouring corner.
  for (const alongPrevMm of [3999, 4000, 4001])
    expect(places(run({ ...cut, alongPrevMm }).vertices)).toEqual([
      '0 0',
      '4000 500',
      '4000 3000',
      '0 3000',
    ])
  // Both legs end in neighbouring corners, so no point is added and B just disappears; the
  // neighbours keep their ids.
  const whole = run({ ...cut, alongPrevMm: 4000, alongNextMm: 3000 })
  expect(whole.vertices.map(({ id }) => id)).toEqual(['A', 'C', 'D'])
})

test('a chamfer given by one leg and an angle', () => {
  const legs = (angleDeg: number, legSide?: 'prev' | 'next') =>
    chamferLegsFromAngle(ROOM, 1, { legMm: 500, legSide, angleDeg })
  expect(legs(45)).toEqual({ alongPrevMm: 500, alongNextMm: 500 })
  // By the law of sines, 500 · sin 30° / sin 60° = 288.7, rounded to 289.
  expect(legs(30)).toEqual({ alongPrevMm: 500, alongNextMm: 289 })
  expect(legs(30, 'next')).toEqual({ alongPrevMm: 289, alongNextMm: 500 })
  // At a right-angled corner a cut at 90° runs parallel to the second wall and never meets it.
  expect(() => legs(90)).toThrow('должен быть меньше 90°')
})

test('a fillet bulges out at an ordinary corner and into the room at an inner one', () => {
  const outer = run({ type: 'fillet', cornerIndex: 1, radiusMm: 500 })
  expect(places(outer.vertices).slice(1, 3)).toEqual(['3500 0', '4000 500'])
  // 500 · (1 − cos 45°) = 146.4, stored as whole millimetres.
  expect(outer.vertices[1]?.arc).toEqual({ sagittaMm: 146, side: 'out' })
  // What a true quarter circle cuts off a square corner; the rounded sagitta makes the real area
  // differ slightly, hence the margin of 1 %.
  const cutAwayMm2 = 500 ** 2 * (1 - Math.PI / 4)
  expect(12e6 - outer.summary.areaMm2).toBeGreaterThan(cutAwayMm2 * 0.99)
  expect(12e6 - outer.summary.areaMm2).toBeLessThan(cutAwayMm2 * 1.01)

  const inner = run({ type: 'fillet', cornerIndex: 3, radiusMm: 500 }, L_ROOM)
  expect(inner.vertices[3]?.arc).toEqual({ sagittaMm: 146, side: 'in' })
  expect(inner.summary.areaMm2).toBeGreaterThan(11e6)
})

test('a fillet as long as the wall before it starts at the previous corner', () => {
  const long = run({ type: 'fillet', cornerIndex: 0, radiusMm: 3000 })
  expect(places(long.vertices)).toEqual(['3000 0', '4000 0', '4000 3000', '0 3000'])
  // The arc starts at D, the last vertex, because the new start point would coincide with it. D
  // keeps its id and only gains the arc.
  expect(long.vertices[3]).toMatchObject({ id: 'D', arc: { sagittaMm: 879, side: 'out' } })
})

test('whoever types the largest radius that a refusal has named is not refused again', () => {
  const corner = (id: string, xMm: number, yMm: number) => ({ id, xMm, yMm })
  /** A triangle with 30° at its second corner. */
  const sharp = [corner('A', 0, 0), corner('B', 3464, 2000), corner('C', 1200, 2000)]
  /** In this room the end of the arc is rounded towards the next corner. */
  const rounded = [
    corner('A', 1606, 1282),
    corner('B', 0, 0),
    corner('C', 3396, 0),
    corner('D', 1698, 10188),
  ]
  // Each room takes another way to its limit: a right angle allows the full wall of 1705 mm, the
  // 30° corner has to leave a side of at least 50 mm, and the third loses one more millimetre to
  // rounding.
  const rooms: [room: ContourVertex[], largestCm: string][] = [
    [buildRectangle({ lengthMm: 4000, widthMm: 1705 }), '170,5'],
    [sharp, '59,3'],
    [rounded, '70,1'],
  ]
  for (const [room, largestCm] of rooms) {
    const fillet = { type: 'fillet', cornerIndex: 1 } as const
    expect(applyContourOperation(room, { ...fillet, radiusMm: 5000 })).toMatchObject({
      error: `Радиус не помещается в этот угол: самое большее ${largestCm} см.`,
    })
    // The sentence has one decimal of a centimetre, so dropping the comma turns 170,5 cm into 1705
    // mm.
    run({ ...fillet, radiusMm: Number(largestCm.replace(',', '')) }, room)
  }
})

test('a point on a wall is measured from either end', () => {
  const add = { type: 'add-point', edgeIndex: 0, distanceMm: 1000 } as const
  expect(places(run(add).vertices)[1]).toBe('1000 0')
  expect(places(run({ ...add, fromEnd: true }).vertices)[1]).toBe('3000 0')
  // Exactly 50 mm from the far end, the last distance that is accepted.
  expect(places(run({ ...add, distanceMm: 3950 }).vertices)[1]).toBe('3950 0')
})

test('undoing a notch gives back the very contour', () => {
  expect(removeCornerFeature(L_ROOM, 2, ROOM[2] as ContourVertex)).toEqual(ROOM)
})

test('a refusal comes as an answer in words for the employee', () => {
  const chamfer = { type: 'chamfer', cornerIndex: 1, alongPrevMm: 500, alongNextMm: 500 } as const
  const fillet = { type: 'fillet', cornerIndex: 1, radiusMm: 500 } as const
  const point = { type: 'add-point', edgeIndex: 0, distanceMm: 500 } as const
  // Several rows sit just past a limit: 3002 mm is one more than the tolerated 3001, radius 32
  // gives a sagitta of 9 where 10 is needed, and a 5 mm leg at 1° rounds the other leg to 0.
  const cases: [room: ContourVertex[], operation: ContourOperation, sentence: string][] = [
    [ROOM, { ...chamfer, alongPrevMm: 0 }, 'Катеты среза'],
    [ROOM, { ...chamfer, cornerIndex: 9 }, 'Угол вне контура.'],
    [CURVED, chamfer, 'примыкает дуга'],
    [ROOM, { ...chamfer, alongNextMm: 3002 }, 'Катет 300 см длиннее стены (300 см).'],
    [TRIANGLE, { ...chamfer, alongPrevMm: 4000, alongNextMm: 3000 }, 'весь треугольник'],
    [
      ROOM,
      { type: 'chamfer-angle', cornerIndex: 1, legMm: 5, legSide: 'prev', angleDeg: 1 },
      'нулевым',
    ],
    [ROOM, { ...fillet, radiusMm: 32 }, 'Радиус слишком мал'],
    [ROOM, { ...fillet, radiusMm: 3002 }, 'самое большее 300 см'],
    [ROOM, { ...point, distanceMm: 49 }, 'не ближе 5 см к её концам: стена 400 см.'],
    [CURVED, point, 'только на прямую стену'],
    [TRIANGLE, { type: 'remove-corner', cornerIndex: 0 }, 'У треугольника нельзя'],
    [CURVED, { type: 'remove-corner', cornerIndex: 0 }, 'примыкает дуга'],
    [
      DEEP_NICHE,
      { ...chamfer, cornerIndex: 7, alongPrevMm: 3900, alongNextMm: 2900 },
      'После операции контур неправильный: Контур пересекает сам себя.',
    ],
    [ROOM, { type: 'paint' } as unknown as ContourOperation, 'Неизвестная операция'],
    [ROOM, null as unknown as ContourOperation, 'Неизвестная операция'],
    [[null, ...ROOM] as ContourVertex[], { ...chamfer, cornerIndex: 1 }, 'Операция не получилась.'],
  ]
  for (const [room, operation, sentence] of cases)
    expect(applyContourOperation(room, operation)).toEqual({
      ok: false,
      error: expect.stringContaining(sentence),
    })
})

test('a room says why its corners cannot be changed', () => {
  const reason = (vertices: ContourVertex[], dimensionsConfirmed?: boolean) =>
    contourOperationBlockReason({ measurement: { vertices }, dimensionsConfirmed })
  expect(reason(ROOM)).toBeNull()
  expect(contourOperationBlockReason(null)).toContain('введите размеры')
  expect(reason([])).toContain('введите размеры')
  // Unconfirmed as well, but the round room is named first: confirming its size would not give it
  // corners.
  expect(reason(buildCircle({ diameterMm: 3000 }), false)).toContain('У круглого')
  expect(reason(ROOM, false)).toContain('подтвердите размеры')
  expect(reason([null, null] as unknown as ContourVertex[])).toContain('Сначала исправьте контур: ')
})
