/*
 * Furnishes made-up rooms, changes their measurements and checks where the furniture ends up.
 * Plans in millimetres go in and contours in metres come out, into which a case puts its pieces.
 * Some cases hand the former places straight to refurnished(); others first let carriedOver() move
 * things with their walls and spread its result over the later room. A piece has its back to the
 * wall at z = 0 when rotationY is 180, and to the right wall when it is 90.
 */
import { expect, test } from 'vitest'
import { keepsPassagesClear, planForAnalysis } from '../../furniture-plan/index.ts'
import type { ProjectItem } from '../../furniture-shapes/index.ts'
import { distanceToBoundary, orientationOf, polygonEdges } from '../../room-spec/polygons.ts'
import { built, places, vertices } from '../../room-spec/sample-rooms.ts'
import { linkedProjectGeometry } from '../../three-d-room/index.ts'
import { toDegrees } from '../../vectors.ts'
import type { PhotoCamera } from '../index.ts'
import {
  carriedOver,
  itemFitsRoom,
  newProjectDesign,
  normaliseClientObstacle,
  overlapsOtherItem,
  type ProjectRoom,
  refurnished,
} from '../index.ts'
import { named } from './sample-rooms.ts'

type Place = ReturnType<typeof places>[number]

/** A room with a door in its first wall. */
function measured(corners: readonly Place[], arcs = {}): ProjectRoom {
  const plan = corners.map(({ xMm, yMm }) => `${xMm} ${yMm}`).join()
  const door = { id: 'door', type: 'door', wallId: 'v0', offsetMm: 500, widthMm: 700 }
  const roomSpec = built({
    measurement: { mode: 'contour', vertices: vertices(plan, arcs), heightMm: 2700 },
    openings: [{ ...door, heightMm: 2100, sillMm: 0, origin: 'manual', confirmed: true }],
  })
  return { ...linkedProjectGeometry(roomSpec), roomSpec, obstacles: [] }
}

/**
 * Callers wrap it in a function for map(), which would otherwise pass the index as the id; the
 * random ids are what pieces are found by afterwards.
 */
const thing = (fields: object, id = crypto.randomUUID()): ProjectItem =>
  normaliseClientObstacle({ type: 'sideboard', height: 0.9, ...fields }, () => id)

const sin = ({ rotationY }: ProjectItem) => Math.sin((rotationY * Math.PI) / 180)
const cos = ({ rotationY }: ProjectItem) => Math.cos((rotationY * Math.PI) / 180)

const DEPTH_M = 0.4
const WIDTH_M = 0.45
const OFF_WALL_M = 0.005
/** What stays free at the beginning of each wall, beside the row of the last one. */
const SLACK_M = 0.4

/** Along each wall a row of cupboards, pushed into the corner at its end. */
function furnished(room: ProjectRoom): ProjectRoom {
  // The sign of the winding enters both the step off the wall and the angle, so pieces face the
  // room whichever way its corners run.
  const winding = orientationOf(room.contour)
  const obstacles = polygonEdges(room.contour).flatMap(([from, to], wall) => {
    const [dx, dz] = [to.x - from.x, to.z - from.z]
    const length = Math.hypot(dx, dz)
    // 1.25 m clears the door, which ends at 1.2; other walls leave out 0.8 m. A first wall of 4 m
    // gets floor(2.75 / 0.45) = 6 cupboards, a wall shorter than its free part none.
    const free = wall === 0 ? 1.25 : DEPTH_M + SLACK_M
    return Array.from(
      { length: Math.max(0, Math.floor((length - free) / WIDTH_M)) },
      (_, index) => {
        // A share of the wall, counted back from its end: on 4 m the first centre is at 4 - 0.005
        // - 0.225 = 3.77. `away` is divided by the length too, because dx and dz are not unit
        // steps.
        const along = (length - OFF_WALL_M - (index + 0.5) * WIDTH_M) / length
        const away = (winding * (DEPTH_M / 2 + OFF_WALL_M)) / length
        return thing({
          width: WIDTH_M,
          depth: DEPTH_M,
          rotationY: toDegrees(Math.atan2(winding * dz, -winding * dx)),
          x: from.x + dx * along - dz * away,
          z: from.z + dz * along + dx * away,
        })
      },
    )
  })
  // In a sharp corner the last cupboard has no place.
  return { ...room, obstacles: obstacles.filter((item) => itemFitsRoom(room, item)) }
}

/** The walls farthest from the first corner come nearer. */
const smallerBy = (mm: number) => (corners: readonly Place[]) => {
  const [right, near] = [
    Math.max(...corners.map(({ xMm }) => xMm)),
    Math.max(...corners.map(({ yMm }) => yMm)),
  ]
  // Slanted walls change their slope, as a corner short of the largest x keeps its x: the
  // trapezoid less 100 mm has 4900 0, but 4200 3400.
  return corners.map(({ xMm, yMm }) => ({
    xMm: xMm === right ? xMm - mm : xMm,
    yMm: yMm === near ? yMm - mm : yMm,
  }))
}

const CUT_MM = 200

/** Cuts off the third corner. */
const withoutCorner = (corners: readonly Place[]) =>
  corners.flatMap((corner, index) => {
    if (index !== 2) return corner
    // The point towards the previous corner comes first, which keeps the contour in order: 4000
    // 3000 of the rectangle becomes 4000 2800 and 3800 3000.
    return [corners[1], corners[3]].map(({ xMm, yMm } = corner) => {
      const share = CUT_MM / Math.hypot(xMm - corner.xMm, yMm - corner.yMm)
      return {
        xMm: Math.round(corner.xMm + (xMm - corner.xMm) * share),
        yMm: Math.round(corner.yMm + (yMm - corner.yMm) * share),
      }
    })
  })

const rooms: [shape: string, plan: string, arcs?: Parameters<typeof vertices>[1]][] = [
  ['a rectangle', '0 0, 4000 0, 4000 3000, 0 3000'],
  ['an L', '0 0, 5000 0, 5000 2500, 3000 2500, 3000 4500, 0 4500'],
  ['a T', '0 0, 6000 0, 6000 2400, 4000 2400, 4000 4800, 2000 4800, 2000 2400, 0 2400'],
  ['a U', '0 0, 2000 0, 2000 2200, 4000 2200, 4000 0, 6000 0, 6000 4500, 0 4500'],
  ['a trapezoid', '0 0, 5000 0, 4200 3500, 0 3500'],
  ['a column', '0 0, 5000 0, 5000 1500, 4600 1500, 4600 1900, 5000 1900, 5000 4000, 0 4000'],
  ['a niche', '0 0, 4500 0, 4500 1200, 4900 1200, 4900 2600, 4500 2600, 4500 3800, 0 3800'],
  ['an arc', '0 0, 4500 0, 4500 3500, 0 3500', { 1: [400, 'out'] }],
  ['a cut corner', '0 0, 3700 0, 4300 600, 4300 3600, 0 3600'],
  ['a bathroom', '0 0, 1700 0, 1700 2000, 0 2000'],
  ['a house askew', '0 0, 3464 2000, 1964 4598, -1500 2598'],
]
const measurements: [how: string, measure: (corners: readonly Place[]) => Place[]][] = [
  ['1 cm smaller', smallerBy(10)],
  ['3 cm smaller', smallerBy(30)],
  ['10 cm smaller', smallerBy(100)],
  ['without a corner', withoutCorner],
]

/** All that is wrong with the furniture of a room. */
function faultsOf(room: ProjectRoom): string[] {
  const plan = planForAnalysis(room)
  return room.obstacles.flatMap((item, index) => {
    // The middle of the back, for pieces 0.4 m deep. furnished() leaves 5 mm behind it, so the 3
    // cm allowed below notice a piece that was pushed into the room.
    const back = { x: item.x + sin(item) * 0.2, z: item.z + cos(item) * 0.2 }
    return [
      ...(itemFitsRoom(room, item) ? [] : ['in a wall']),
      ...(overlapsOtherItem(room, item, index) ? ['in another piece'] : []),
      ...(keepsPassagesClear(item, [], plan) ? [] : ['before the door']),
      ...(distanceToBoundary(back, room.contour) < 0.03 ? [] : ['away from its wall']),
    ].map((fault) => `${index}: ${fault}`)
  })
}

test.each(
  rooms.flatMap(([shape, plan, arcs]) =>
    measurements.map(([how, measure]) => [shape, how, plan, measure, arcs] as const),
  ),
)('%s, %s: all furniture still stands at its walls', (_shape, _how, plan, measure, arcs) => {
  const before = furnished(measured(places(plan), arcs))
  expect(before.obstacles.length).toBeGreaterThan(3)
  expect(faultsOf(before)).toEqual([])
  // The pieces keep their former coordinates, without carriedOver(), so here refurnished() alone
  // has to bring them back to the walls.
  const after = { ...measured(measure(places(plan)), arcs), obstacles: before.obstacles }
  const obstacles = [...refurnished(before, after)]
  expect(obstacles.map(({ id }) => id)).toEqual(before.obstacles.map(({ id }) => id))
  expect(faultsOf({ ...after, obstacles })).toEqual([])
})

/**
 * The later room below takes its y from here again, since smallerBy() moves two walls: just the
 * right one comes in, from 4 to 3.9 m.
 */
const ROOM = places('0 0, 4000 0, 4000 3000, 0 3000')
const before = measured(ROOM)
/** The same room, 10 cm shorter. */
const after = measured(
  smallerBy(100)(ROOM).map((corner, index) => ({ ...corner, yMm: ROOM[index]?.yMm ?? 0 })),
)

/**
 * Undefined stands for a piece that went out. Pairs that overlapped by more than 5 mm before don't
 * count as in the way, so the chair may stay. The touching pair overlaps by 0.5 mm and is set edge
 * to edge, at 2.9 m.
 */
const pieces: [what: string, things: object[], left: (string | undefined)[]][] = [
  ['a wardrobe in the middle stays', [{ type: 'wardrobe', x: 2, z: 2 }], ['2 2']],
  [
    'a chair goes on reaching into its table',
    [
      { type: 'dining_table', x: 3.3, z: 2 },
      { type: 'chair', x: 2.6, z: 1.7 },
    ],
    ['3.2 2', '2.6 1.7'],
  ],
  [
    'what only touches its neighbour by a hair is not put into it',
    [
      { x: 3.5, z: 0.2, width: 1, depth: 0.4 },
      { x: 2.5005, z: 0.2, width: 1, depth: 0.4 },
    ],
    ['3.4 0.2', '2.4 0.2'],
  ],
  [
    'only what is too long for its wall goes',
    [
      { x: 2, z: 2.8, width: 4, depth: 0.4 },
      { x: 3.5, z: 1, width: 1, depth: 0.4 },
    ],
    [undefined, '3.4 1'],
  ],
]
test.each(pieces)('%s', (_what, things, left) => {
  const obstacles = things.map((fields) => thing(fields))
  const kept = refurnished({ ...before, obstacles }, { ...after, obstacles })
  const placeOf = ({ id }: ProjectItem) => kept.find((item) => item.id === id)
  expect(obstacles.map(placeOf).map((item) => item && `${item.x} ${item.z}`)).toEqual(left)
})

/** The room with its right wall so much farther out; the corners may be called otherwise. */
function widened(mm: number, prefix = 'v') {
  // Corners at x = 0 stay, as 0 is falsy; a negative mm brings the others nearer.
  const room = measured(ROOM.map(({ xMm, yMm }) => ({ xMm: xMm && xMm + mm, yMm })))
  // The door's wallId is renamed along with the corners, so with another prefix the spec still
  // agrees with itself, though no longer with the former ids.
  const renamed = JSON.stringify(room.roomSpec).replace(/"v(\d)"/g, `"${prefix}$1"`)
  return { ...room, roomSpec: JSON.parse(renamed) }
}

// With 800 the wardrobe goes from 3.4 to 4.2 and its two neighbours follow by the same 0.8 m,
// though they don't reach the right wall; the pieces at the left wall and in the middle stay.
test.each([
  [800, 'v', [4.2, 3.075, 3.425, 4.6, 0.2, 2]],
  [30, 'typed', [3.43, 2.305, 2.655, 3.83, 0.2, 2]],
  [-800, 'v', [2.6, 1.475, 1.825, 3, 0.2, 2]],
])('a wall that goes out by %i mm takes along what stands at it', (mm, prefix, xs) => {
  const obstacles = [
    { type: 'wardrobe', x: 3.4, z: 0.3, width: 1.2, depth: 0.6, rotationY: 180 }, // In its corner.
    { x: 2.275, z: 0.2, width: 0.35, depth: 0.4, rotationY: 180 }, // Beside the next one.
    { x: 2.625, z: 0.2, width: 0.35, depth: 0.4, rotationY: 180 }, // Beside the wardrobe.
    { x: 3.8, z: 1.8, width: 1, depth: 0.4, rotationY: 90 },
    { x: 0.2, z: 2.2, width: 1, depth: 0.4, rotationY: -90 }, // At the other wall.
    { type: 'coffee_table', x: 2, z: 2 },
  ].map((fields) => thing(fields))
  const design = { ...newProjectDesign(), ...before, obstacles }
  const room = { ...design, ...widened(mm, prefix) }
  const kept = refurnished(design, { ...room, ...carriedOver(design, room) })
  expect(kept.map(({ x }) => x)).toEqual(xs)
  expect(kept.map(({ z }) => z)).toEqual(obstacles.map(({ z }) => z))
})

test('what stands at a round wall goes along with it', () => {
  const round = (mm: number) => {
    const arc = [mm / 2, 'out'] as const
    // Two arcs half as high as their chord is long make a full circle, whose rightmost point is at
    // x = 4 for 4000. The piece has its back at 3.97; 3 cm from the wall of the larger circle its
    // centre is at 5 - 0.03 - 0.2 = 4.77.
    const corners = vertices(`0 0, ${mm} 0`, { 0: arc, 1: arc })
    const roomSpec = built({ measurement: { mode: 'contour', vertices: corners } })
    return { ...newProjectDesign(), ...linkedProjectGeometry(roomSpec), roomSpec }
  }
  const obstacles = [thing({ x: 3.77, z: 0, width: 0.5, depth: 0.4, rotationY: 90 })]
  const [item] = carriedOver({ ...round(4000), obstacles }, round(5000)).obstacles
  expect(item?.x).toBeCloseTo(4.77, 2)
  expect(item?.rotationY).toBe(90)
})

test('a wall cupboard up to the ceiling keeps its height when that is measured lower', () => {
  const hung = { type: 'kitchen_wall', x: 3.8, z: 1.5, width: 1, depth: 0.4, rotationY: 90 }
  // Both end at the former ceiling of 2.7 m. Under one of 2.5 the first would keep 0.7 m and
  // stays, its stored height unchanged; the second would keep 0.1 and goes.
  const obstacles = [
    thing({ ...hung, elevation: 1.8, height: 0.9 }),
    thing({ ...hung, z: 2.5, elevation: 2.4, height: 0.3 }), // Hardly anything of it would be left.
  ]
  const design = { ...newProjectDesign(), ...before, obstacles }
  const lower = widened(30)
  const room = { ...design, ...lower, roomSpec: { ...lower.roomSpec, height: 2.5 } }
  const kept = refurnished(design, { ...room, ...carriedOver(design, room) })
  expect(kept).toMatchObject([{ x: 3.83, height: 0.9 }])
  expect(kept).toHaveLength(1)
})

/**
 * Side by side from 0 to 2.4 m; the third, from 1.2 to 1.8, stands across the bend that the wall
 * gets at 1.5.
 */
const kitchen = [0.3, 0.9, 1.5, 2.1].map((z) => ({ x: 3.7, z, depth: 0.6, width: 0.6 }))
/** A row of cupboards from wall to wall. */
const fitted = Array.from({ length: 8 }, (_, index) => ({
  x: 3.8,
  z: (index + 0.5) * 0.375,
  depth: 0.4,
  width: 0.375,
}))
const bedside = [
  { type: 'wardrobe', x: 3.7, z: 2.4, width: 1.2, depth: 0.6 },
  { x: 3.2, z: 2.8, width: 0.4, depth: 0.4, rotationY: 0 },
  { type: 'bed', x: 2.2, z: 2, width: 1.6, depth: 2, rotationY: 0 },
]
test.each([
  ['has got a bend', kitchen, '0 0, 4000 0, 4050 1500, 4000 3000, 0 3000', 'abecd'],
  ['goes out by 3 cm', fitted, '0 0, 4030 0, 4030 3000, 0 3000', 'abcd'],
  ['leans by 2 cm', bedside, '0 0, 4020 -20, 4000 3000, 0 3000', 'abcd'],
])('what stands side by side hardly moves where its wall %s', (_how, row, plan, names) => {
  const obstacles = row.map((fields) => thing({ rotationY: 90, ...fields }))
  const former = {
    ...newProjectDesign(),
    ...named('0 0, 4000 0, 4000 3000, 0 3000', 'abcd'),
    obstacles,
  }
  const room = { ...former, ...named(plan, names) }
  const kept = refurnished(former, { ...room, ...carriedOver(former, room) })
  const waysM = kept.map(({ id, x, z }) => {
    const then = obstacles.find((item) => item.id === id)
    return then && Math.hypot(x - then.x, z - then.z)
  })
  // A piece that went would be missing from the distances, hence this check before the largest is
  // taken.
  expect(waysM).toHaveLength(row.length)
  expect(Math.max(...waysM.map(Number))).toBeLessThan(0.08)
})

/** Pieces side by side from 1.1 m on, their backs at 3.5 m. */
function rowOf(pieces: [gapM: number, width: number][]) {
  let from = 1.1
  return pieces.map(([gapM, width]) => {
    from += gapM + width
    return thing({ x: from - width / 2, z: 3.3, width, depth: 0.4, rotationY: 0 })
  })
}
const two: [number, number][] = [
  [0.03, 1],
  [0.03, 0.8],
]
const four: [number, number][] = [
  [0.013, 0.55],
  [0.017, 0.75],
  [0.046, 0.5],
  [0.02, 0.45],
]
const niche = (toMm: number) =>
  `0 0, 4000 0, 4000 3000, ${toMm} 3000, ${toMm} 3500, 1100 3500, 1100 3000, 0 3000`
const between = (toMm: number) => `1100 0, ${toMm} 0, ${toMm} 3500, 1100 3500`
// Gaps have to close for this. Two pieces need 1.8 m of the 1.81 between 1.1 and 2.91, where the
// second had reached 2.96; four need 2.25 of 2.289.
test.each([
  ['two in a niche', two, niche(3000), niche(2910)],
  ['two between walls', two, between(3000), between(2910)],
  ['four between walls', four, between(3489), between(3389)],
])('walls come nearer: %s still have room', (_what, pieces, then, now) => {
  const obstacles = rowOf(pieces)
  const former = { ...newProjectDesign(), ...named(then, 'abcdefgh'), obstacles }
  const room = { ...former, ...named(now, 'abcdefgh') }
  const kept = [...refurnished(former, { ...room, ...carriedOver(former, room) })]
  expect(kept).toHaveLength(pieces.length)
  expect(faultsOf({ ...room, obstacles: kept })).toEqual([])
})

test('what two walls bring together is parted', () => {
  const obstacles = [
    thing({ type: 'bed', x: 1, z: 2.2, rotationY: -90 }),
    thing({ type: 'wardrobe', x: 3.7, z: 2.2, rotationY: 90 }),
  ]
  const design = { ...newProjectDesign(), ...before, obstacles }
  // With the right wall at 2.5 m instead of 4 the wardrobe comes to x = 2.2 unless it makes way.
  // The two entries expected below also mean that neither piece went out.
  const room = { ...design, ...widened(-1500) }
  const kept = [...refurnished(design, { ...room, ...carriedOver(design, room) })]
  const now = { ...room, obstacles: kept }
  expect(kept.map((item, index) => overlapsOtherItem(now, item, index))).toEqual([false, false])
})

test('who stands beside a door makes way when the door is measured farther on', () => {
  const obstacles = [thing({ type: 'wardrobe', x: 1.8, z: 0.3, width: 1.2, depth: 0.6 })]
  const [first, ...others] = ROOM
  // The wall, and so its door, begins 10 cm farther to the right.
  const shifted = measured([{ xMm: 100, yMm: first?.yMm ?? 0 }, ...others])
  // The door now takes 0.6 to 1.3 m, and the wardrobe, which began at 1.2, has to move by 0.1.
  expect(refurnished({ ...before, obstacles }, { ...shifted, obstacles })[0]?.x).toBe(1.9)
})

test('a room that is counted from its second corner turns with all that was placed in it', () => {
  // The former corner v1 is the origin now and v0 is gone, so what was at (x, z) is at (z, 4 - x):
  // v1 moves from (4, 0) to (0, 0), v3 from (0, 3) to (3, 4).
  const corners = vertices('0 0, 3000 0, 3000 4000, 0 4000', {}, ['v1', 'v2', 'v3', 'new'])
  const roomSpec = built({ measurement: { mode: 'contour', vertices: corners } })
  const camera: PhotoCamera = { position: [1, 1.5, 1], target: [3, 1, 2], fov: 60 }
  const design = {
    ...newProjectDesign(),
    ...before,
    obstacles: [thing({ x: 2, z: 0.25, rotationY: 180 })],
    lightLines: [{ id: 'line', x: 2, z: 1, length: 2, angle: 0 }],
    fixturePositions: [{ x: 1, z: 2 }],
    photoAlignments: [{ sourceFilename: 'a.jpg', camera }],
  }
  // The piece goes from (2, 0.25) to (0.25, 2) with its back to the wall at x = 0, hence -90.
  // Heights of the camera stay, as the turn is about the vertical axis.
  expect(
    carriedOver(design, { ...before, ...linkedProjectGeometry(roomSpec), roomSpec }),
  ).toMatchObject({
    obstacles: [{ x: 0.25, z: 2, rotationY: -90 }],
    lightLines: [{ x: 1, z: 2, angle: 90 }],
    fixturePositions: [{ x: 2, z: 3 }],
    photoAlignments: [{ camera: { position: [1, 1.5, 3], target: [2, 1, 1], fov: 60 } }],
  })
})
