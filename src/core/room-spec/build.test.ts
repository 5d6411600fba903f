/*
 * Runs small rooms, written in whole millimetres, through buildRoomSpec and compares the answer,
 * which is in metres. The helpers at the top start from a 4 × 3 m rectangle with default features,
 * and a test overrides just the fields it is about. Tests of accepted rooms read the spec handed
 * back by `built`; tests of refused rooms call buildRoomSpec directly and compare its error text.
 * The later tests pass a finished spec to the outline, wall and reference point functions, while
 * the fingerprint is taken from the stored room itself.
 */
import { describe, expect, test } from 'vitest'
import { buildRectangle } from '../measurement-plan/index.ts'
import {
  buildRoomSpec,
  ceilingHeightAt,
  type RoomSpec,
  referencePoints,
  resolveReferencePoint,
  roomFingerprint,
  roomOutline,
  wallPolyline,
} from './index.ts'
import { built, cutout, level, vertices } from './sample-rooms.ts'

const RECTANGLE = buildRectangle({ lengthMm: 4000, widthMm: 3000 })
/**
 * `measurement` is spread after the defaults, so `{ heightMm: null }` takes the height away and `{
 * vertices }` swaps the contour.
 */
const room = (features: object = {}, measurement: object = {}) => ({
  measurement: { vertices: RECTANGLE, heightMm: 2700, ...measurement },
  ...features,
})
const opening = (fields: object = {}) => ({
  id: 'o',
  type: 'door',
  wallId: 'A',
  offsetMm: 100,
  widthMm: 900,
  heightMm: 2000,
  ...fields,
})
/**
 * xMm and yMm give the middle: a width of 400 takes up 1800 to 2200 along x.
 */
const obstacle = (fields: object = {}) => ({
  id: 'b',
  type: 'column',
  xMm: 2000,
  yMm: 1500,
  widthMm: 400,
  depthMm: 400,
  heightMm: 2000,
  ...fields,
})
/**
 * Two of its sides lie on walls AB and DA; the other two, x = 2 m and z = 1 m, are seams with the
 * main ceiling.
 */
const LOW_CORNER = level('low', 2500, '0 0, 2000 0, 2000 1000, 0 1000')
/**
 * The first wall bulges outwards by 500 mm. Openings address it as v0, though its label is still
 * AB.
 */
const BAY = vertices('0 0, 4000 0, 4000 3000, 0 3000', { 0: [500, 'out'] })

test('a rectangle without a height gets the usual one, and says so', () => {
  const spec = built({ id: 'r1', name: 'Кухня', measurement: { vertices: RECTANGLE } })
  // toMatchObject lets other fields pass, but a listed array has to match in length too, so the
  // height must be the one assumption.
  expect(spec).toMatchObject({
    winding: 1,
    height: 2.7,
    area: 12,
    ceilingArea: 12,
    cutoutArea: 0,
    perimeter: 14,
    source: { roomId: 'r1', name: 'Кухня' },
    bounds: { minX: 0, maxX: 4, minZ: 0, maxZ: 3, maxY: 2.7 },
    approximate: [
      { what: 'height', reason: 'Высота потолка не указана в замере — взята условная.' },
    ],
  })
  expect(spec.walls.map((wall) => [wall.label, wall.length, wall.inward])).toEqual([
    ['AB', 4, { x: 0, z: 1 }],
    ['BC', 3, { x: -1, z: 0 }],
    ['CD', 4, { x: 0, z: -1 }],
    ['DA', 3, { x: 1, z: 0 }],
  ])
  // Reversed, the contour starts with the far wall, z = 3; its normal still has to point into the
  // room, now towards -z.
  const mirrored = built({ measurement: { vertices: [...RECTANGLE].reverse() } })
  expect([mirrored.winding, mirrored.walls[0]?.inward]).toEqual([-1, { x: 0, z: -1 }])
})

test('levels change the height along walls and meet in seams, each recorded once', () => {
  const beside = level('beside', 2400, '2000 0, 3000 0, 3000 1000, 2000 1000')
  const spec = built(room({ ceilingZones: [LOW_CORNER, beside] }))
  expect(spec.walls[0]?.segments).toEqual([
    { from: 0, to: 2, height: 2.5 },
    { from: 2, to: 3, height: 2.4 },
    { from: 3, to: 4, height: 2.7 },
  ])
  // Both levels own the side x = 2, yet it appears once, under the level listed first. Sides that
  // lie on walls give no seam.
  expect(
    spec.steps.map(({ zoneId, a, b, low, high }) => [zoneId, a.x, a.z, b.x, b.z, low, high]),
  ).toEqual([
    ['low', 2, 0, 2, 1, 2.4, 2.5],
    ['low', 2, 1, 0, 1, 2.5, 2.7],
    ['beside', 3, 0, 3, 1, 2.4, 2.7],
    ['beside', 3, 1, 2, 1, 2.4, 2.7],
  ])
  expect(spec.steps[0]?.lowSide).toEqual({ x: 1, z: 0 })
  // The main ceiling comes first and gets what the levels leave: 12 - 2 - 1 = 9.
  expect(spec.ceilingZones.map((zone) => zone.area)).toEqual([9, 2, 1])
  expect([ceilingHeightAt(spec, { x: 1, z: 0.5 }), ceilingHeightAt(spec, { x: 1, z: 2 })]).toEqual([
    2.5, 2.7,
  ])
})

test('seams that meet at zero are not recorded twice', () => {
  // The joint is computed from one level as 0 and from the other as a hair below it.
  const spec = built(
    room(
      {
        ceilingZones: [
          level('long', 2500, '-100 1000, 500 1000, 500 2000, -100 2000'),
          level('left', 2400, '-100 500, 0 500, 0 1000, -100 1000'),
          level('right', 2300, '0 500, 500 500, 500 1000, 0 1000'),
        ],
      },
      { vertices: vertices('-4000 0, 4000 0, 4000 3000, -4000 3000') },
    ),
  )
  // The side z = 1 of `long` is split at x = 0, so that level gives 5 seams; `left` adds 3 and
  // `right` 2, their shared sides being counted already.
  expect(spec.steps).toHaveLength(10)
})

// Several rows stand in pairs around a limit: an opening 4000 mm wide fills the wall and 4001 is
// refused; an obstacle centred at 200 touches the wall and 199 crosses it. Opening o ends at 1000
// mm, so one that starts at 999 overlaps it by a millimetre. Coordinates of 1e300 overflow to
// Infinity once multiplied, and must still end in a refusal.
describe('the first fault is the answer', () => {
  // A null error marks a room that must be accepted. The texts are compared whole, so rewording a
  // message means changing its row here.
  const cases: [error: string | null, room: unknown][] = [
    ['Нет замера помещения.', null],
    ['Нет замера помещения.', { measurement: { vertices: 'A B C' } }],
    [
      'Контур помещения некорректен: Нужно минимум 3 точки контура.',
      room({}, { vertices: [null] }),
    ],
    [
      'У вершины контура нет id.',
      room({}, { vertices: RECTANGLE.map((one) => ({ ...one, id: 7 })) }),
    ],
    [
      'В контуре повторяются id вершин.',
      room({}, { vertices: RECTANGLE.map((one) => ({ ...one, id: 'A' })) }),
    ],
    ['Вырезы потолка: ожидается список.', room({}, { cutouts: {} })],
    [
      '«Вырез 1» выходит за пределы помещения или касается стены.',
      room({}, { cutouts: [cutout('rect', '0 0', '100 × 100')] }),
    ],

    ['Уровни потолка должны быть списком.', room({ ceilingZones: {} })],
    ['Уровень потолка №1: нет id.', room({ ceilingZones: [null] })],
    [
      'Уровень потолка «base»: id повторяется.',
      room({ ceilingZones: [{ ...LOW_CORNER, id: 'base' }] }),
    ],
    [
      'Уровень потолка «low»: высота должна быть от 1,5 до 6 м (целые миллиметры).',
      room({ ceilingZones: [{ ...LOW_CORNER, heightMm: 1499 }] }),
    ],
    [
      'Уровень потолка «low»: высота совпадает с основной — отдельный уровень не нужен.',
      room({ ceilingZones: [{ ...LOW_CORNER, heightMm: 2700 }] }, { heightMm: null }),
    ],
    [
      'Уровень потолка «low»: вершины контура «Z» больше нет.',
      room({ ceilingZones: [{ ...LOW_CORNER, boundary: [{ vertexId: 'Z' }, null, null] }] }),
    ],
    [
      'Уровень потолка «low»: граница вырождена.',
      room({ ceilingZones: [level('low', 2500, '0 0, 1000 0, 2000 0')] }),
    ],
    [
      'Уровень потолка «low»: точка границы вне помещения.',
      room({ ceilingZones: [level('low', 2500, '0 0, 4001 0, 0 1000')] }),
    ],
    [
      'Уровни потолка перекрывают друг друга — проверьте их границы.',
      room({
        ceilingZones: [LOW_CORNER, level('over', 2400, '1999 0, 3000 0, 3000 1000, 1999 1000')],
      }),
    ],
    [
      'Уровень потолка «low» касается стены-дуги AB — в этой версии уровень другой высоты не может примыкать к дуге.',
      room({ ceilingZones: [LOW_CORNER] }, { vertices: BAY }),
    ],

    [
      'Проём «o»: стены, начинающейся в вершине «Z», больше нет.',
      room({ openings: [opening({ wallId: 'Z' })] }),
    ],
    [
      'Проём «o»: стена AB — дуга, проёмы на дугах пока не поддерживаются.',
      room({ openings: [opening({ wallId: 'v0' })] }, { vertices: BAY }),
    ],
    [
      'Проём «o»: для окна нужна высота подоконника (sillMm).',
      room({ openings: [opening({ type: 'window' })] }),
    ],
    [
      'Проём «o»: отступ можно задать только от концов стены AB.',
      room({ openings: [opening({ fromVertexId: 'C' })] }),
    ],
    [null, room({ openings: [opening({ offsetMm: 0, widthMm: 4000 })] })],
    [
      'Проём «o» не помещается на стене AB (длина 4.00 м).',
      room({ openings: [opening({ offsetMm: 0, widthMm: 4001 })] }),
    ],
    [null, room({ ceilingZones: [LOW_CORNER], openings: [opening({ heightMm: 2500 })] })],
    [
      'Проём «o» выше потолка: верх 2.50 м, потолок у стены AB — 2.50 м.',
      room({ ceilingZones: [LOW_CORNER], openings: [opening({ heightMm: 2501 })] }),
    ],
    [
      'Проёмы «o» и «p» на стене AB пересекаются.',
      room({ openings: [opening(), opening({ id: 'p', offsetMm: 999 })] }),
    ],

    [null, room({ obstacles: [obstacle({ xMm: 200, yMm: 200 })] })],
    [
      'Препятствие «b» выходит за пределы помещения.',
      room({ obstacles: [obstacle({ xMm: 199 })] }),
    ],
    [
      'Препятствие «b» выходит за пределы помещения.',
      room({ obstacles: [obstacle({ xMm: 1e300, widthMm: 1e300 })] }),
    ],
    [
      'Препятствие «b» выходит за пределы помещения.',
      room({ obstacles: [obstacle({ yMm: -1e300, rotationDeg: 45 })] }),
    ],
    [
      'Препятствие «b» выше потолка (над ним потолок 2.50 м).',
      room({ ceilingZones: [LOW_CORNER], obstacles: [obstacle({ yMm: 1100, heightMm: 2600 })] }),
    ],
    [
      'Препятствие «b» у потолка пересекает границу уровней — разделите его на части по уровням.',
      room({ ceilingZones: [LOW_CORNER], obstacles: [obstacle({ yMm: 1100, attach: 'ceiling' })] }),
    ],
  ]
  test.each(cases)('%s', (error, stored) => {
    expect(buildRoomSpec(stored).error ?? null).toBe(error)
  })
})

test('a level must be convex: stars and hidden inner corners are refused too', () => {
  // Turning the same way at every corner is not enough to be convex: the star does so at its five
  // points, yet its sides cross and it goes round twice.
  const plans = {
    hook: '500 500, 2500 500, 2500 1000, 1000 1000, 1000 2500, 500 2500',
    // The inner corner is given twice, so no turn is seen at it.
    'doubled inner corner':
      '500 500, 2500 500, 2500 1000, 1000 1000, 1000 1000, 1000 2500, 500 2500',
    star: '2000 500, 2600 2400, 1000 1200, 3000 1200, 1400 2400',
  }
  for (const plan of Object.values(plans))
    expect(buildRoomSpec(room({ ceilingZones: [level('z', 2500, plan)] })).error).toMatch(
      'выпуклой',
    )
})

test('openings are placed from either end or in the middle', () => {
  // On the 4 m wall, an offset from B gives 4 - 0.1 - 0.9 = 3; centred, the opening starts at (4 -
  // 0.9) / 2 = 1.55 and the 5 mm are ignored.
  const offsets = [{}, { fromVertexId: 'B' }, { centered: true, offsetMm: 5 }].map(
    (fields) => built(room({ openings: [opening(fields)] })).openings[0]?.offset,
  )
  expect(offsets).toEqual([0.1, 3, 1.55])
})

test('an obstacle in the notch between two arms is outside, though its corners are inside', () => {
  const arms = vertices(
    '0 0, 5000 0, 5000 3000, 4000 3000, 4000 1000, 1000 1000, 1000 3000, 0 3000',
  )
  // Spans x 500 to 4500 and y 1800 to 2200, so its corners lie in the arms and its middle in the
  // notch. A test of the corners alone would accept it.
  const beam = obstacle({ xMm: 2500, yMm: 2000, widthMm: 4000 })
  expect(buildRoomSpec(room({ obstacles: [beam] }, { vertices: arms })).error).toMatch('за пределы')
})

test('walls join into the outline, and a half circle has as many points anywhere', () => {
  // Moving the circle changes how its coordinates round, which must not add a point to an arc. A
  // sagitta of 465 on a chord of 930 equals the radius, so the two arcs close a full circle.
  for (let place = 1; place < 1000; place += 37) {
    const diameter = `${place} ${place}, ${place + 930} ${place}`
    const arcs = { 0: [465, 'out'], 1: [465, 'out'] } as const
    const spec = built({ measurement: { vertices: vertices(diameter, arcs) } })
    const walls = [wallPolyline(spec, 0), wallPolyline(spec, 1)]
    expect(walls.map((wall) => wall.length)).toEqual([37, 37])
    // A wall's polyline includes its end, which is also the start of the next wall; without these
    // repeats the walls add up to the outline, 72 points here.
    expect(walls.flatMap((wall) => wall.slice(0, -1))).toEqual(roomOutline(spec))
    expect(walls[0]?.at(-1)).toEqual(walls[1]?.[0])
  }
})

test('the fingerprint follows the geometry and nothing else', () => {
  // The corners are written out, so a change in buildRectangle cannot move the pinned value.
  const triangle = [
    { id: 'A', xMm: 0, yMm: 0 },
    { id: 'B', xMm: 3000, yMm: 0 },
    { id: 'C', xMm: 0, yMm: 2000 },
  ]
  // The service stores these fingerprints; a change here makes every linked project look outdated.
  expect(roomFingerprint({})).toBe('0875491125724d9e')
  expect(roomFingerprint({ measurement: { vertices: triangle, heightMm: 2700 } })).toBe(
    '95004e70534f27d1',
  )
  const hole = cutout('rect', '2000 1500', '300 × 200')
  const print = (features: object, measurement?: object) =>
    roomFingerprint(room(features, measurement))
  expect(print({ name: 'Спальня', items: [1] })).toBe(print({}))
  expect(print({}, { cutouts: [{ ...hole, rotationDeg: undefined, label: 'труба' }] })).toBe(
    print({}, { cutouts: [hole] }),
  )
  // The first print is of the plain room, the others make one change to it; a millimetre of height
  // is enough to count.
  const different = [
    print({}),
    print({}, { heightMm: 2701 }),
    print({}, { cutouts: [hole] }),
    print({ ceilingZones: [LOW_CORNER] }),
    print({ openings: [opening()] }),
    print({ obstacles: [obstacle()] }),
  ]
  expect(new Set(different).size).toBe(different.length)
})

describe('reference points', () => {
  const spec: RoomSpec = built(
    room({ ceilingZones: [LOW_CORNER], openings: [opening({ wallId: 'C', type: 'glass_door' })] }),
  )
  // Keying by id merges points that share one, so the count of 14 below would fall if an id were
  // given twice.
  const labels = Object.fromEntries(
    referencePoints(spec).map(({ id, y, label }) => [id, [y, label]]),
  )

  test('corners, openings and seams are named by lasting ids', () => {
    expect(labels).toMatchObject({
      'floor:A': [0, 'Пол, угол A'],
      'ceiling:A': [2.5, 'Потолок, угол A'],
      'ceiling:C': [2.7, 'Потолок, угол C'],
      'opening:o:tl': [2, 'Дверь на стене CD, верх-лево'],
      'zone:low:p2:low': [2.5, 'Шов уровня «low», точка p2, низ'],
      'zone:low:p2:high': [2.7, 'Шов уровня «low», точка p2, верх'],
    })
    // The level's other points stand on walls.
    expect(Object.keys(labels)).toHaveLength(8 + 4 + 2)
  })

  test('a corner where two ceilings meet has two upper points', () => {
    // The triangle runs along the whole of AB but meets DA at corner A alone, so the walls end
    // there at 2.505 m and 2.7 m.
    const alongWall = level('low', 2505, '0 0, 4000 0, 4000 1000')
    const slanted = built(room({ ceilingZones: [alongWall] }))
    // The wall that starts at A gives the plain id, the one before it `:prev`. The labels then
    // name the height, with 2.505 rounded up to 2,51.
    expect(referencePoints(slanted).filter(({ id }) => id.startsWith('ceiling:A'))).toEqual([
      { id: 'ceiling:A', x: 0, y: 2.505, z: 0, label: 'Потолок 2,51 м, угол A' },
      { id: 'ceiling:A:prev', x: 0, y: 2.7, z: 0, label: 'Потолок 2,70 м, угол A' },
    ])
  })

  test('ids of the photo matching are understood', () => {
    // Corner numbers count from zero, so 0 becomes A. Number 7 is past the four corners, and 001
    // is refused for its leading zeros.
    const found = ['floor:B', 'ceiling-corner-0', 'floor-corner-7', 'floor-corner-001', null].map(
      (id) => resolveReferencePoint(spec, id)?.id ?? null,
    )
    expect(found).toEqual(['floor:B', 'ceiling:A', null, null, null])
  })
})
