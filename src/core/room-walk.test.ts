/*
 * Checks the ball that stands for the camera: where it may be, how a move is cut short or slides,
 * and which places are chosen to look from. Rooms are written as plans in millimetres, while eyes,
 * shelves and furniture are in metres, with a plan's y as z. The last group then plays random
 * walks and tours frame by frame in twelve rooms and looks for a crossed wall or column with a
 * test of its own. Unless a test says otherwise, the radius is 0.16 m and the eye is at 1.5 m.
 */
import { describe, expect, test } from 'vitest'
import { segmentsCross } from './room-spec/polygons.ts'
import { built, level, places, vertices } from './room-spec/sample-rooms.ts'
import type { PlanPoint, RoomSpec } from './room-spec/types.ts'
import { createRoomTour, planRoomTour, safeTourSegment } from './room-tour/index.ts'
import { createWalkSpace, furnitureInTheWay, type WalkSpace } from './room-walk.ts'

const roomOf = (plan: string, features = {}) =>
  built({ measurement: { heightMm: 2700, vertices: vertices(plan) }, ...features })
/**
 * `more` is spread last, so it can replace the type, the height or the rotation given here.
 */
const block = (id: string, place: string, size: number, more = {}) => ({
  id,
  type: 'column',
  ...places(place)[0],
  widthMm: size,
  depthMm: size,
  heightMm: 2000,
  rotationDeg: 0,
  ...more,
})
const planOf = (plan: string) =>
  places(plan).map(({ xMm, yMm }) => ({ x: xMm / 1000, z: yMm / 1000 }))

const square = roomOf('0 0, 4000 0, 4000 4000, 0 4000')
const eye = (x: number, z: number, y = 1.5) => ({ x, y, z })

describe('a place to stand', () => {
  const column = block('column', '2000 2000', 400)
  const box = block('box', '3000 3000', 400, { type: 'box', attach: 'ceiling', heightMm: 300 })
  const shelf = { polygon: planOf('500 1800, 1000 1800, 1000 2200, 500 2200'), bottom: 0.9, top: 2 }
  const walk = createWalkSpace(
    roomOf('0 0, 4000 0, 4000 4000, 0 4000', { obstacles: [column, box] }),
    {
      extraVolumes: [shelf],
    },
  )
  // A column blocks at every height: at 2.4 m the ball is clear of its 2 m top and of the ceiling,
  // yet is refused. The shelf, from 0.9 to 2 m, blocks only where the ball reaches it: an eye at
  // 0.5 m ends at 0.66 m and passes. The ceiling box is left out of the blocks by its `attach`.
  test.each([
    ['0.15 m from a wall', eye(0.15, 1), false],
    ['0.17 m from a wall', eye(0.17, 1), true],
    ['beyond a wall', eye(-1, 1), false],
    ['in a column', eye(2, 2), false],
    ['over a column', eye(2, 2, 2.4), false],
    ['under a ceiling box', eye(3, 3), true],
    ['inside a shelf', eye(0.75, 2), false],
    ['under a shelf', eye(0.75, 2, 0.5), true],
    ['on the floor', eye(1, 1, 0.29), false],
  ])('%s', (_where, point, isSafe) => expect(walk.isSafe(point)).toBe(isSafe))

  // The sofa has no elevation and so counts as standing on the floor. The cabinet fills 1.4 to 2.1
  // m: an eye at 1 m reaches up to 1.16 m, one at 2.3 m down to 2.14 m, and both pass. The box at
  // elevation 0 ends up in neither list.
  const hall = createWalkSpace(
    square,
    furnitureInTheWay([
      { type: 'sofa', x: 1, z: 1, width: 1, depth: 1, height: 0.8 },
      { type: 'kitchen_wall', x: 1, z: 3, width: 1, depth: 1, height: 0.7, elevation: 1.4 },
      { type: 'box', x: 3, z: 1, width: 1, depth: 1, height: 0.3, elevation: 0 },
    ]),
  )
  test.each([
    ['over a sofa', eye(1, 1), false],
    ['inside a wall cabinet', eye(1, 3), false],
    ['under a wall cabinet', eye(1, 3, 1), true],
    ['over a wall cabinet', eye(1, 3, 2.3), true],
    ['under a box that somebody has put at the ceiling', eye(3, 1), true],
  ])('%s', (_where, point, isSafe) => expect(hall.isSafe(point)).toBe(isSafe))

  test('the ceiling comes down with the design', () => {
    // The walk space asks for the drop at each check, so changing this variable is enough. With
    // 0.05 the highest eye is 2.7 - 0.05 - 0.16 = 2.49 m, which is just allowed; with 0.2 it is
    // 2.34 m.
    let drop = 0.05
    const low = createWalkSpace(square, { getDrop: () => drop })
    expect([low.isSafe(eye(2, 2, 2.49)), low.isSafe(eye(2, 2, 2.495))]).toEqual([true, false])
    drop = 0.2
    expect(low.isSafe(eye(2, 2, 2.49))).toBe(false)
  })
})

test('a walk slides along a wall and stops in a corner', () => {
  const walk = createWalkSpace(square)
  // Where a diagonal step is refused, each axis is tried alone: x stops at the wall while z goes
  // on to 3. A step is at most 0.035 m, so the ball halts less than that from its limit of 0.16 m,
  // hence below 0.2.
  const along = walk.move(eye(1, 1), eye(-1, 3))
  expect(along.x).toBeGreaterThanOrEqual(0.16 - 1e-6)
  expect(along.x).toBeLessThan(0.2)
  expect(along.z).toBeCloseTo(3, 6)
  const corner = walk.move(eye(1, 1), eye(-5, -5))
  expect(Math.max(corner.x, corner.z)).toBeLessThan(0.2)
  // From outside the room no step leads to a safe point, so the start comes back unchanged.
  expect(walk.move(eye(-1, -1), eye(-2, -2))).toEqual(eye(-1, -1))
})

describe('places to look from', () => {
  test('are the two ends of a long room', () => {
    const views = createWalkSpace(roomOf('0 0, 6000 0, 6000 2000, 0 2000')).viewpoints()
    // Sorted, because either end may be `from` under a level ceiling. Without viewpoints both
    // would be 3 and fail.
    const [near = 3, far = 3] = [views?.from.x, views?.opposite.x].toSorted()
    expect(near).toBeLessThan(1)
    expect(far).toBeGreaterThan(5)
    expect(views?.centre).toEqual({ x: expect.closeTo(3, 6), z: expect.closeTo(1, 6) })
  })

  test('begin under the lower ceiling, which also counts just beside it', () => {
    const spec = roomOf('0 0, 6000 0, 6000 2000, 0 2000', {
      ceilingZones: [level('low', 2500, '4000 0, 6000 0, 6000 2000, 4000 2000')],
    })
    const walk = createWalkSpace(spec)
    expect(walk.viewpoints()?.from.x).toBeGreaterThan(4)
    // The ceiling steps down at x = 4. At 3.9 the ball of 0.16 m reaches under the low part, at
    // 3.8 it doesn't.
    expect([3.8, 3.9, 4.1].map((x) => walk.ceilingAround({ x, z: 1 }))).toEqual([2.7, 2.5, 2.5])
  })

  test('are none in a room full of furniture', () => {
    // Leaves a strip of 0.1 m along the walls, too narrow for a ball that needs 0.16 m on each
    // side.
    const extraBlocks = [planOf('100 100, 3900 100, 3900 3900, 100 3900')]
    expect(createWalkSpace(square, { extraBlocks }).viewpoints()).toBeNull()
  })
})

describe('nobody walks through walls and columns', () => {
  /** A seed gives the same rooms and walks at every run. */
  function randomNumbers(seed: number) {
    let state = seed
    return (from: number, to: number) => {
      // The product stays below 2^53, so the remainder is exact and the sequence is the same on
      // every machine.
      state = (state * 48271) % 2147483647
      return from + ((to - from) * state) / 2147483647
    }
  }

  const PLANS = [
    '0 0, 5000 0, 5000 4000, 0 4000',
    '0 0, 6000 0, 6000 2500, 2800 2500, 2800 5000, 0 5000',
    '0 0, 4200 -300, 5000 2600, 2600 4400, -400 3000',
    '0 0, 7000 0, 7000 5000, 5000 5000, 5000 1800, 2000 1800, 2000 5000, 0 5000',
  ]
  const COLUMNS = ['1000 900', '3700 1100', '1000 3000']

  function randomRoom(index: number, random: (from: number, to: number) => number): RoomSpec {
    // Plans repeat every four rooms and the changed first vertex every three, so twelve rooms give
    // each plan three times, once with that change.
    const measurement = {
      heightMm: 2700,
      vertices: vertices(PLANS[index % PLANS.length] ?? '', index % 3 ? {} : { 0: [500, 'out'] }),
    }
    // Each column draws its size and then its angle from the shared sequence; another order or one
    // more draw would change all later rooms and walks.
    const obstacles = COLUMNS.map((place, at) =>
      block(`column ${at}`, place, Math.round(random(100, 700)), {
        rotationDeg: Math.round(random(0, 90)),
      }),
    )
    return built({ measurement, obstacles })
  }

  // Tests the path and not only its ends, since a hop across a corner can begin and end in safe
  // places. The remainder closes each polygon from its last corner to its first.
  const crosses = (spec: RoomSpec, { outline }: WalkSpace, from: PlanPoint, to: PlanPoint) =>
    [outline, ...spec.obstacles.map(({ corners }) => corners)].some((polygon) =>
      polygon.some((a, at) => segmentsCross(from, to, a, polygon[(at + 1) % polygon.length] ?? a)),
    )

  test.each([20, 60])('at %d frames a second', (framesPerSecond) => {
    const random = randomNumbers(framesPerSecond)
    for (let index = 0; index < 12; index++) {
      const spec = randomRoom(index, random)
      const walk = createWalkSpace(spec)
      let at = walk.viewpoints()?.from
      if (!at) throw new Error('nowhere to stand')
      const faults: string[] = []

      // Walking at 2.4 m a second gives 0.12 m a frame at 20 frames and 0.04 m at 60. Both exceed
      // the longest single step of 0.035 m, so a move is divided into four and two.
      const stride = 2.4 / framesPerSecond
      for (let turn = 0; turn < 12; turn++) {
        // One direction is held for a whole second, long enough to run into things and slide along
        // them.
        const angle = random(0, 2 * Math.PI)
        for (let frame = 0; frame < framesPerSecond; frame++) {
          const wanted = eye(at.x + stride * Math.sin(angle), at.z + stride * Math.cos(angle))
          const next = walk.move(at, wanted)
          if (crosses(spec, walk, at, next) || !walk.isSafe(next)) faults.push('walk')
          at = next
        }
      }

      // The tour begins wherever the walk ended, which may be close to a wall or in a corner.
      const plan = planRoomTour(walk, spec.bounds, at)
      if (!plan) throw new Error('no tour')
      const tour = createRoomTour(plan)
      let moment = tour.snapshot()
      while (moment.state === 'playing') {
        const next = tour.advance(1 / framesPerSecond)
        if (crosses(spec, walk, moment.position, next.position)) faults.push('tour')
        // The viewer ends the tour where this fails.
        if (!safeTourSegment(walk, moment.position, next.position)) faults.push('stopped tour')
        moment = next
      }
      expect(faults).toEqual([])
    }
  })
})
