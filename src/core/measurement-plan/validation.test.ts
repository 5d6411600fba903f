/*
 * Measures sample rooms in two independent ways and checks which contours are accepted or refused.
 * Contours come from `room`, from the circle and rectangle builders or, for malformed input, from
 * raw literals. Areas and perimeters are compared with a numeric sum over each room's upper and
 * lower curve, then with fixed values for one bay. The refusals run from a table that expects a
 * code and a piece of the sentence. Since `validateContour` answers one fault only, that table
 * also pins the order of its checks.
 */
import { expect, test } from 'vitest'
import { buildCircle, buildRectangle } from './contour.ts'
import { cornerAngleDeg } from './corner-wedge.ts'
import {
  contourArcLengthMm,
  contourAreaMm2,
  contourCornerCount,
  contourPerimeterMm,
} from './figures.ts'
import type { Arc, ContourVertex } from './types.ts'
import { validateContour } from './validation.ts'

type Place = [xMm: number, yMm: number, arc?: Arc]

/**
 * Ids follow the position: v0, v1 and so on. Without an arc the key is left out altogether, so a
 * straight side has no `arc` property.
 */
const room = (...places: Place[]): ContourVertex[] =>
  places.map(([xMm, yMm, arc], index) => ({ id: `v${index}`, xMm, yMm, ...(arc && { arc }) }))

const out = (sagittaMm: number): Arc => ({ sagittaMm, side: 'out' })
const inward = (sagittaMm: number): Arc => ({ sagittaMm, side: 'in' })

/** A room as the stretch between two curves over its length, to be measured by tiny steps. */
interface MeasuredRoom {
  /**
   * The curves below must describe this same contour by hand, or the comparison proves nothing. y
   * runs down, so the top curve has the smaller values.
   */
  vertices: ContourVertex[]
  lengthMm: number
  topMm: (xMm: number) => number
  bottomMm: (xMm: number) => number
  corners: number
}

const measuredRooms: Record<string, MeasuredRoom> = {
  'a bay': {
    vertices: room([0, 0, out(800)], [4000, 0], [4000, 3000], [0, 3000]),
    lengthMm: 4000,
    // The radius follows from half the chord and the sagitta: (2000² + 800²) / (2 × 800) = 2900.
    // The centre lies at y = 2900 − 800 = 2100, so the curve gives 0 at x = 0 and −800 at x =
    // 2000.
    topMm: (x) => 2100 - Math.sqrt(2900 ** 2 - (x - 2000) ** 2),
    bottomMm: () => 3000,
    corners: 4,
  },
  'a round room': {
    vertices: buildCircle({ diameterMm: 3000 }),
    lengthMm: 3000,
    // The last step can pass 3000 by a rounding error; without the clamp the root of a negative
    // number would turn the whole sum into NaN.
    topMm: (x) => -Math.sqrt(Math.max(0, x * (3000 - x))),
    bottomMm: (x) => Math.sqrt(Math.max(0, x * (3000 - x))),
    corners: 0,
  },
  'a slanted attic': {
    vertices: room([0, 0], [5200, 0], [5200, 1100], [2600, 3400], [0, 2500]),
    lengthMm: 5200,
    topMm: () => 0,
    bottomMm: (x) => (x < 2600 ? 2500 + (900 * x) / 2600 : 3400 - (2300 * (x - 2600)) / 2600),
    corners: 5,
  },
  'a corridor with a niche, a column and a round column': {
    vertices: room(
      [0, 0],
      [1000, 0],
      [1000, -400],
      [1900, -400],
      [1900, 0],
      [8000, 0],
      [8000, 1400],
      [6000, 1400, inward(250)],
      [5000, 1400],
      [3000, 1400],
      [3000, 1100],
      [2500, 1100],
      [2500, 1400],
      [0, 1400],
    ),
    lengthMm: 8000,
    // The side walls of the niche have no formula of their own: the jump from 0 to −400 within one
    // step adds their 400 mm to the perimeter.
    topMm: (x) => (x > 1000 && x < 1900 ? -400 : 0),
    bottomMm: (x) => {
      if (x > 2500 && x < 3000) return 1100
      // Radius (500² + 250²) / (2 × 250) = 625 and centre y = 1400 + 375 = 1775. At x = 5500 the
      // wall reaches 1150, which is 250 mm into the room.
      return x > 5000 && x < 6000 ? 1775 - Math.sqrt(625 ** 2 - (x - 5500) ** 2) : 1400
    },
    corners: 14,
  },
}

test.each(Object.entries(measuredRooms))(
  '%s is measured as tiny steps measure it',
  (_, measured) => {
    const { vertices, lengthMm, topMm, bottomMm, corners } = measured
    const steps = 400_000
    const stepMm = lengthMm / steps
    let areaMm2 = 0
    // Starts with the upright walls at both ends, which the steps along x never cross. For the
    // attic these are 2500 and 1100 mm; for the round room both are 0.
    let perimeterMm = bottomMm(0) - topMm(0) + bottomMm(lengthMm) - topMm(lengthMm)
    for (let step = 0; step < steps; step++) {
      const x = step * stepMm
      // Height at the middle of the step times its width, while the perimeter adds the short
      // slanted line between the ends of the step.
      areaMm2 += (bottomMm(x + stepMm / 2) - topMm(x + stepMm / 2)) * stepMm
      perimeterMm += Math.hypot(stepMm, topMm(x + stepMm) - topMm(x))
      perimeterMm += Math.hypot(stepMm, bottomMm(x + stepMm) - bottomMm(x))
    }
    expect(validateContour(vertices)).toEqual({ ok: true })
    expect(Math.abs(contourAreaMm2(vertices) - areaMm2)).toBeLessThan(100) // a square centimetre
    expect(Math.abs(contourPerimeterMm(vertices) - perimeterMm)).toBeLessThan(0.2)
    expect(contourCornerCount(vertices)).toBe(corners)
  },
)

test('curved walls are summed apart', () => {
  const bay = room([0, 0, out(300)], [3000, 0], [3000, 3000], [0, 3000])
  // Radius 3900 and an angle of 2 × asin(1500 / 3900) ≈ 0.7896 rad give 3079.37 mm; the three
  // straight walls add 9000 to the perimeter.
  expect(contourArcLengthMm(bay)).toBeCloseTo(3079.37, 2)
  expect(contourPerimeterMm(bay)).toBeCloseTo(12079.37, 2)
  expect(contourAreaMm2(bay)).toBeCloseTo(9604772.93, 2)
})

test('corners are where a profile is joined', () => {
  const nearlyStraight = room([0, 0], [1500, 100], [3000, 0], [3000, 3000], [0, 3000])
  expect(contourCornerCount(nearlyStraight)).toBe(5) // turns by 7.6°
  const straight = room([0, 0], [1500, 50], [3000, 0], [3000, 3000], [0, 3000])
  expect(contourCornerCount(straight)).toBe(4) // turns by 3.8°
  const rounded = room(
    [500, 0],
    [2500, 0, out(146)],
    [3000, 500],
    [3000, 2500, out(146)],
    [2500, 3000],
    [500, 3000, out(146)],
    [0, 2500],
    [0, 500, out(146)],
  )
  // A sagitta of 146 mm on a 707 mm chord is almost a quarter circle of radius 500, so the walls
  // run into the arcs nearly smoothly. These joints count as corners all the same.
  expect(contourCornerCount(rounded)).toBe(8)
})

test('the inner angle of a corner', () => {
  const lShape = room([0, 0], [5000, 0], [5000, 3000], [3000, 3000], [3000, 4000], [0, 4000])
  // Index 3 is the corner that points into the room, hence 270°. An index past the end, a fraction
  // or a negative one gives null and is not wrapped round.
  const angles = [0, 3, 6, 1.5, -1].map((index) => cornerAngleDeg(lShape, index))
  expect(angles).toEqual([90, 270, null, null, null])
  const besideArc = room([0, 0, out(300)], [1500, 0], [3000, 0], [3000, 3000], [0, 3000])
  const others = [0, 1, 2, 3].map((index) => cornerAngleDeg(besideArc, index))
  // Both ends of the arc give null, even where the other side is straight.
  expect(others).toEqual([null, null, 90, 90])
  const middle = room([0, 0], [1500, 10], [3000, 0], [3000, 3000])
  expect(cornerAngleDeg(middle, 1)).toBeNull()
  expect(cornerAngleDeg(buildCircle({ diameterMm: 3000 }), 0)).toBeNull()
})

/**
 * Several rows hold more than one fault or sit just past a limit. In the row on the first bad
 * vertex, v0 has a sagitta of 5 mm and v1 a fractional x; the arc wins because v0 is checked
 * completely first. The sliver has sides of at least 64 mm, yet its area is 100 × 40 / 2 = 2000
 * mm².
 */
const faults: [what: string, contour: unknown, code: string, text: string][] = [
  ['nothing', null, 'too_few_points', 'Нужно минимум 3 точки контура.'],
  ['one arc of two', room([0, 0, out(500)], [1000, 0]), 'too_few_points', 'минимум 3'],
  [
    '65 points',
    Array.from({ length: 65 }, (_, i) => ({ id: `${i}`, xMm: i * 100, yMm: i * i })),
    'too_many_points',
    'больше 64 точек',
  ],
  ['an entry that is no record', [null, null, null], 'non_integer_coordinates', 'целыми'],
  ['a text as a number', [{ xMm: '0', yMm: 0 }, {}, {}], 'non_integer_coordinates', 'целыми'],
  ['a point too far off', room([0, 0], [500_001, 0], [0, 900]), 'out_of_range', '±500 м'],
  [
    'the first bad vertex decides',
    room([0, 0, out(5)], [0.5, 0], [1000, 1000]),
    'invalid_arc',
    'не меньше 10 мм, направление',
  ],
  [
    'a round room bulging in',
    room([0, 0, out(500)], [1000, 0, inward(500)]),
    'invalid_arc',
    'обе дуги должны быть выгнуты наружу',
  ],
  [
    'a repeated point',
    room([0, 0], [4000, 0], [4000, 0], [4000, 3000]),
    'zero_length_edge',
    'короче 50 мм',
  ],
  [
    'crossed sides',
    room([0, 0], [1000, 1000], [1000, 0], [0, 1000]),
    'self_intersecting',
    'Контур пересекает сам себя.',
  ],
  [
    'sides that only touch',
    room([0, 0], [2000, 0], [2000, 1000], [1000, 0], [0, 1000]),
    'self_intersecting',
    'пересекает',
  ],
  [
    'an arc through the opposite wall',
    room([0, 0, inward(1200)], [4000, 0], [4000, 1100], [0, 1100]),
    'self_intersecting',
    'проверьте стрелу и направление дуги',
  ],
  ['a sliver', room([0, 0], [100, 0], [50, 40]), 'degenerate_area', 'слишком мала'],
  ['points on one line', room([0, 0], [1000, 0], [2000, 0]), 'degenerate_area', 'слишком мала'],
]
test.each(faults)('refused: %s', (_, contour, code, text) => {
  expect(validateContour(contour)).toEqual({
    ok: false,
    code,
    error: expect.stringContaining(text),
  })
})

test('sides of exactly 50 mm and a lens of two arcs pass', () => {
  // Its side of 14 × 48 mm measures 50 mm exactly.
  expect(validateContour(room([0, 0], [14, 48], [-100, 200], [-100, 0]))).toEqual({ ok: true })
  expect(validateContour(room([0, 0, out(300)], [2000, 0, out(300)]))).toEqual({ ok: true })
  // The smallest square: 50 × 50 = 2500 mm² equals the least area, and equality passes.
  expect(validateContour(buildRectangle({ lengthMm: 50, widthMm: 50 }))).toEqual({ ok: true })
})
