/*
 * Sends furniture lists through placeWallItems in small rooms and checks where each piece ends up,
 * how it is turned, or why it is refused. The kitchen is placed once and its tests share the
 * result; the other tests place their own rows. Coordinates are metres, with A–B usually at z = 0,
 * so z there shows how far a piece stands from its wall. Refusals are compared by their full text,
 * so rewording a reason breaks these tests.
 */
import { describe, expect, test } from 'vitest'
import { furnitureOverlaps } from '../furniture-shapes/index.ts'
import { itemCorners, itemFitsPolygon } from '../plan-items.ts'
import { keepsPassagesClear, placeWallItems } from './index.ts'
import { room } from './sample-rooms.ts'
import type { AnalysisPlan, PlacedRow } from './types.ts'

const place = (row: object, plan: AnalysisPlan) => placeWallItems([row], plan)[0]

/** From where to where the piece reaches along an axis of the plan. */
const extent = (row: PlacedRow | undefined, axis: 'x' | 'z') => {
  // A missing row gives Infinity and -Infinity, which fails the gap check below instead of passing
  // as zero.
  const along = row ? itemCorners(row).map((corner) => corner[axis]) : []
  return [Math.min(...along), Math.max(...along)].map((place) => Number(place.toFixed(2)))
}

describe('a kitchen as it is told by somebody who stands in it', () => {
  // The way in through C–D, the balcony through B–C.
  const kitchen = room('0 0, 5 0, 5 4, 0 4', ['door CD 0.8 0.9', 'glass_door_balcony BC 2 1.8'])
  // Three ways to find a table: by id, by its place in the list counted from one (the table is row
  // 4), and by naming none. Rows without an id are called item- and their own number, hence item-5
  // to item-7 for the chairs.
  const rows = [
    { id: 'run', kind: 'kitchen_base', wall: 'A–B', from: 0, to: 60, width: 2.9 },
    { id: 'top', kind: 'kitchen_wall', wall: 'A–B', from: 0, to: 50, elevation: 1.5 },
    { id: 'fridge', kind: 'fridge', wall: 'A–B', from: 52, to: 66, width: 0.7, depth: 0.65 },
    { id: 'table', kind: 'dining_table', wall: 'D–A', from: 20, to: 60, distance: 1 },
    { kind: 'chair', at: 'table' },
    { kind: 'chair', at: 4 },
    { kind: 'chair' },
    { id: 'shelf', kind: 'shelf', wall: 'B–C', from: 25, to: 55, width: 0.9 },
  ]
  const placed = placeWallItems(rows, kitchen)
  const named = (id: string) => placed.find((row) => row.id === id)

  test('the run ends beside the fridge', () => {
    expect(named('fridge')).toMatchObject({ fits: true, wall: 'A–B' })
    // The fridge is placed first and covers 2.6 to 3.3 m. The run, centred on 1.5 m, reaches from
    // 0.05 to 2.95 m, so shortenRun takes off 5 cm at a time, trying both ends, until 0.05 to 2.6
    // m is free: 2.55 m.
    expect(named('run')).toMatchObject({
      fits: true,
      placementWarning: 'Кухонный ряд сокращён с 2.90 до 2.55 м: свободный участок стены.',
    })
    const [, end = 0] = extent(named('run'), 'x')
    const [start = 0] = extent(named('fridge'), 'x')
    expect(start - end).toBeGreaterThanOrEqual(0)
    expect(start - end).toBeLessThan(0.05)
  })
  test('the chairs sit round the table and face it', () => {
    const chairs = placed.filter(({ kind }) => kind === 'chair')
    expect(chairs.map(({ id, at, side, fits }) => [id, at, side, fits])).toEqual([
      ['item-5', 'table', 'front', true],
      ['item-6', 'table', 'right', true],
      ['item-7', 'table', 'back', true],
    ])
    const table = named('table')
    for (const { x, z, rotationY } of chairs) {
      const turn = (rotationY * Math.PI) / 180
      const [dx, dz] = [(table?.x ?? 0) - x, (table?.z ?? 0) - z]
      // A piece at turn 0 looks towards negative z. Its view times the way to the table equals the
      // full distance only when it looks straight at it.
      expect(-Math.sin(turn) * dx - Math.cos(turn) * dz).toBeCloseTo(Math.hypot(dx, dz), 2)
    }
  })
  test('nothing closes the way out, nothing stands in another piece or in the wall', () => {
    expect(named('shelf')).toMatchObject({ fits: true })
    for (const row of placed) {
      const others = placed.filter((other) => other !== row)
      expect(row.reason).toBe('')
      expect(itemFitsPolygon(row, kitchen.polygon)).toBe(true)
      expect(keepsPassagesClear(row, others, kitchen)).toBe(true)
      expect(others.some((other) => furnitureOverlaps(row, other, kitchen.height))).toBe(false)
    }
  })
  test('the placed list comes out the same when it is sent again', () => {
    // A piece away from its wall comes back with wall null, so the range needs referenceWall to be
    // read again.
    const again = placeWallItems(
      placed.map((row) => ({ ...row, wall: row.referenceWall })),
      kitchen,
    )
    expect(again.map(({ fits }) => fits)).toEqual(placed.map(({ fits }) => fits))
  })
})

describe('where a row stands', () => {
  const plain = room('0 0, 3 0, 3 4, 0 4')
  test('percents count from the left end as seen from inside', () => {
    const row = { kind: 'tv_stand', wall: 'AB', from: 20, to: 60, width: 0.9 }
    expect(place(row, plain)?.x).toBe(1.2)
    // The same room with its corners the other way round: the wall C–D is the one at the top.
    const mirrored = room('0 4, 3 4, 3 0, 0 0')
    // C–D runs from x = 3 to x = 0 here, so its left end is D. Counting from C would give 1.8
    // instead of 1.2.
    expect(place({ ...row, wall: 'CD' }, mirrored)?.x).toBe(1.2)
  })
  // On A–B, z is half the reach into the room plus a 2 cm gap and any distance: the fridge gives
  // 0.35 + 0.02 = 0.37. The corner sofa leaves the middle of its range, 1.5, for 3 - 1 - 0.02 =
  // 1.98.
  const cases: [what: string, row: object, result: object][] = [
    ['a bed: its head to the wall', { kind: 'bed', width: 1.6 }, { rotationY: 180, z: 1.02 }],
    ['a wide bed: its head too', { kind: 'bed', width: 1.8 }, { rotationY: 180, z: 1.02 }],
    ['a bed along', { kind: 'bed', width: 1.6, orientation: 'along' }, { rotationY: -90, z: 0.82 }],
    [
      'a deep fridge: its door to the room',
      { kind: 'fridge', width: 0.6, depth: 0.7 },
      { rotationY: 180, z: 0.37 },
    ],
    ['a sofa across', { kind: 'sofa', orientation: 'across' }, { rotationY: -90, z: 0.92 }],
    [
      'a desk away from the wall',
      { kind: 'desk', distance: 0.5 },
      { wall: null, referenceWall: 'A–B', z: 0.82 },
    ],
    ['an island: one must walk behind it', { kind: 'kitchen_island' }, { distance: 1.5, z: 1.97 }],
    ['a sofa in the corner', { kind: 'sofa', width: 2, anchorWall: 'BC' }, { x: 1.98 }],
  ]
  test.each(cases)('%s', (_what, row, result) =>
    expect(place({ wall: 'AB', from: 20, to: 80, width: undefined, ...row }, plain)).toMatchObject({
      fits: true,
      ...result,
    }),
  )
  test('a piece turns to what it looks at', () => {
    // At a wall the armchair can only keep its turn or make a half turn, whichever looks more
    // towards the TV. Away from it, the exact angle is used; precision -1 allows 5 degrees either
    // way. A piece that names itself as target is left as it was.
    const faces = (more: object) =>
      placeWallItems(
        [
          { kind: 'tv_stand', id: 'tv', wall: 'CD', from: 20, to: 80, width: 1.5 },
          { kind: 'armchair', wall: 'AB', from: 40, to: 60, facesId: 'tv', ...more },
        ],
        plain,
      )[1]?.rotationY
    expect(faces({})).toBe(180)
    expect(faces({ faces: 'wall' })).toBe(180)
    expect(faces({ distance: 0.5, from: 0, to: 40 })).toBeCloseTo(-162, -1)
    expect(faces({ id: 'self', facesId: 'self', faces: 'wall' })).toBe(0)
  })
})

describe('why a row has no place', () => {
  const flat = {
    ...room('0 0, 4 0, 4 4, 0 4', ['door AB 2 0.9']),
    ceilingZones: [
      { id: 'base', kind: 'base', height: 2.7, area: 15, boundary: null },
      {
        id: 'low',
        kind: 'zone',
        height: 2,
        area: 1,
        boundary: [
          { id: 'a', x: 3, z: 0 },
          { id: 'b', x: 4, z: 0 },
          { id: 'c', x: 4, z: 4 },
          { id: 'd', x: 3, z: 4 },
        ],
        origin: 'manual',
        confirmed: true,
      },
    ],
  } satisfies AnalysisPlan
  // The coordinates stay straight, so the arc flag alone causes the refusal.
  const round = { ...flat, walls: flat.walls.map((wall) => ({ ...wall, arc: true })) }
  const whole = { wall: 'CD', from: 0, to: 100 }
  // A null percent is not read as 0. The door on A–B takes 1.55 to 2.45 m, right where the sofa's
  // range is centred, and the wardrobe on B–C stands under the 2 m ceiling. A chair is refused
  // even with a valid wall and range, because it needs a table.
  const cases: [row: object, plan: AnalysisPlan, reason: string][] = [
    [{ kind: 'sofa' }, flat, 'Укажите стену и диапазон 0–100 %.'],
    [{ kind: 'sofa', ...whole, from: null }, flat, 'Укажите стену и диапазон 0–100 %.'],
    [{ kind: 'sofa', ...whole, to: 101 }, flat, 'Укажите стену и диапазон 0–100 %.'],
    [{ kind: 'sofa', ...whole }, round, 'Для дуги нужна ручная привязка.'],
    [{ kind: 'sofa', ...whole, distance: 3.5 }, flat, 'Выходит за контур комнаты.'],
    [
      { kind: 'wardrobe', wall: 'BC', from: 20, to: 60 },
      flat,
      'Предмет выше потолка в этом месте.',
    ],
    [{ kind: 'sofa', ...whole, wall: 'AB' }, flat, 'Перекрывает проход к двери или балкону.'],
    [{ kind: 'chair', ...whole }, flat, 'Укажите стол или остров для стула.'],
  ]
  test.each(cases)('%j', (row, plan, reason) =>
    expect(place(row, plan)).toMatchObject({ fits: false, reason }),
  )
  // The bed is listed first but placed last, after sofa and desk. The check for twins runs before
  // the one for faults, so the bed is called a double, not an overlap.
  test('another piece stands there; a bed on a sofa is the sofa seen twice', () => {
    const at = { wall: 'CD', from: 20, to: 70, width: undefined }
    const [bed, sofa, desk] = placeWallItems(
      [
        { kind: 'bed', ...at },
        { kind: 'sofa', ...at },
        { kind: 'desk', ...at },
      ],
      flat,
    )
    expect(sofa?.fits).toBe(true)
    expect(desk?.reason).toBe('Пересекается с «Диван».')
    expect(bed?.reason).toBe('Возможный дубль «Диван»: оставлен один предмет. Уточните список.')
  })
})

describe('lists from anywhere', () => {
  const plan = room('0 0, 5 0, 5 4, 0 4', ['door AB 1 0.9', 'glass_door_balcony CD 2 1.8'])
  test('every row gets a name of its own', () => {
    const long = `${'a'.repeat(55)}-3`
    const names = (ids: unknown[]) =>
      placeWallItems(
        ids.map((id) => ({ kind: 'sofa', id })),
        plan,
      ).map(({ id }) => id)
    expect(names(['sofa-1', 'sofa-1', 'my sofa'])).toEqual(['sofa-1', 'sofa-1-2', 'item-3'])
    // Cutting the third name to 55 characters and adding -3 gives the same name again, so the
    // number must rise to 4. The fourth row finds -4 taken and moves on to -5.
    expect(names([long, 'b', long, long])).toEqual([
      long,
      'b',
      `${'a'.repeat(55)}-4`,
      `${'a'.repeat(55)}-5`,
    ])
  })
  test('20 rows of known kinds are enough', () => {
    // Unknown kinds are dropped before the cut to 20; the other way round, the box would use up a
    // place and leave 19.
    const rows = ['box', ...Array(30).fill('shelf')].map((kind) => ({ kind }))
    expect(placeWallItems(rows, plan)).toHaveLength(20)
  })
  test('a wrong, missing or huge field spoils its own row at most', () => {
    // Some of these turn into Infinity or overflow later, '' and [] convert to 0, and the object
    // with valueOf: 1 throws when converted to a number or a string.
    const wrong: unknown[] = [
      undefined,
      null,
      '',
      'x',
      '1e999',
      -1,
      1e308,
      {},
      { valueOf: 1, toString: 1 },
      [],
    ]
    const sound = { kind: 'desk', id: 'd', wall: 'B–C', from: 10, to: 40, width: 1, at: 'd' }
    const fields =
      'id label wall from to distance width depth height elevation orientation faces at side facesId anchorWall'
    for (const field of fields.split(' '))
      for (const value of wrong)
        for (const kind of ['desk', 'chair', 'kitchen_base', 'bed']) {
          // Both rows normally share the id d, so the second is renamed, and a chair with at: 'd'
          // points at itself. Even refused rows must come back with finite coordinates.
          const rows = [{ ...sound, kind, [field]: value }, sound]
          const placed = placeWallItems(rows, plan)
          expect(placed).toHaveLength(2)
          for (const { x, z, rotationY } of placed)
            expect([x, z, rotationY].every(Number.isFinite)).toBe(true)
        }
    expect(placeWallItems([null, 7, 'row'], plan)).toEqual([])
    expect(placeWallItems(null, plan)).toEqual([])
  })
})
