/*
 * Checks a filmed tour in two halves: which way the planner chooses through a room, and how the
 * player moves the camera along it second by second. The first half builds rooms from plans in
 * millimetres, plans through a walk space and judges the points or the pictures in metres. The
 * second feeds the player a plan written by hand, so that its times and angles can be reckoned
 * without a planner. A camera with a given yaw looks towards (-sin yaw, -cos yaw) in x and z, and
 * the geometry below rests on that.
 */
import { describe, expect, test } from 'vitest'
import { pointInPolygon } from '../room-spec/polygons.ts'
import { built, vertices } from '../room-spec/sample-rooms.ts'
import type { RoomSpec } from '../room-spec/types.ts'
import { createWalkSpace } from '../room-walk.ts'
import { planRoomTour, safeTourSegment } from './plan.ts'
import { createRoomTour } from './player.ts'

const roomOf = (plan: string) =>
  built({ measurement: { heightMm: 2700, vertices: vertices(plan) } })
const eye = (x: number, z: number) => ({ x, y: 1.5, z })
const anywhere = { isSafe: () => true }
const hall = { minX: 0, maxX: 20, minZ: 0, maxZ: 3 }

/** Ten moments of the tour a second, until the camera has arrived. */
function film(spec: RoomSpec, start: ReturnType<typeof eye>, yaw: number) {
  // 220 steps of 0.1 s make 22 s, the moment of arrival; the panorama that follows until 28 s is
  // left out of the pictures.
  const plan = planRoomTour(createWalkSpace(spec), spec.bounds, start)
  if (!plan) throw new Error('no tour')
  const tour = createRoomTour(plan, { yaw })
  return Array.from({ length: 220 }, () => tour.advance(0.1))
}

function withColumn(plan: string, place: [xMm: number, yMm: number], sizeMm: number) {
  const [xMm, yMm] = place
  const column = {
    id: 'column',
    type: 'column',
    attach: 'floor',
    origin: 'manual',
    confirmed: true,
    xMm,
    yMm,
    widthMm: sizeMm,
    depthMm: sizeMm,
    heightMm: 2700,
    rotationDeg: 0,
  }
  return built({ measurement: { heightMm: 2700, vertices: vertices(plan) }, obstacles: [column] })
}

describe('the way', () => {
  test('goes round an inner corner, six metres at most', () => {
    // Two arms, each 1.5 m wide, meet at the origin. The start is at the end of one, and a
    // straight line from there into the other would cut the inner corner at (1.5, 1.5), hence more
    // than two points.
    const spec = roomOf('0 0, 8000 0, 8000 1500, 1500 1500, 1500 6000, 0 6000')
    const plan = planRoomTour(createWalkSpace(spec), spec.bounds, eye(0.7, 5.3))
    const { points = [], length, centre } = plan ?? {}
    // Without the first point the indexes shift by one, so `points[index]` is the point before
    // `to`.
    const legs = points.slice(1).map((to, index) => {
      const from = points[index] ?? to
      return Math.hypot(to.x - from.x, to.z - from.z)
    })
    expect(points[0]).toEqual(eye(0.7, 5.3))
    expect(points.length).toBeGreaterThan(2)
    expect(length).toBe(6)
    expect(legs.reduce((sum, leg) => sum + leg, 0)).toBeCloseTo(6, 9)
    expect(centre?.x).toBeGreaterThan(1.5)
  })

  test('never films bare walls in a U-shaped hall', () => {
    const spec = roomOf(
      '0 0, 6400 0, 6400 4800, 4600 4800, 4600 2000, 1800 2000, 1800 4800, 0 4800',
    )
    const { outline } = createWalkSpace(spec)
    // The first look goes along (5, 1), down the hall. For each picture this finds the nearest
    // tested distance at which the point ahead is outside. The room's diagonal is 8 m, so 9 m is
    // outside from anywhere and a distance is found each time; a minimum above 1 means that 0.5 m
    // and 1 m ahead were inside in every picture.
    const free = film(spec, eye(0.6, 0.5), Math.atan2(-5, -1)).map(({ position, yaw }) =>
      [0.5, 1, 1.5, 2, 9].find(
        (metres) =>
          !pointInPolygon(
            { x: position.x - Math.sin(yaw) * metres, z: position.z - Math.cos(yaw) * metres },
            outline,
          ),
      ),
    )
    expect(Math.min(...free.map((metres) => metres ?? 0))).toBeGreaterThan(1)
  })

  test('looks past a column that stands in the middle of the room', () => {
    const spec = withColumn('0 0, 6000 0, 6000 4800, 0 4800', [3000, 2400], 450)
    // The first look points straight at the column: from (5.5, 4.2) it goes along (-2.5, -1.8) to
    // (3, 2.4). The first three seconds are therefore left out. The value is the column's distance
    // sideways from the line of sight, which is 0 at that first look.
    const aside = film(spec, eye(5.5, 4.2), Math.atan2(2.5, 1.8))
      .filter(({ elapsed }) => elapsed > 3)
      .map(({ position: { x, z }, yaw }) =>
        Math.abs((3 - x) * Math.cos(yaw) - (2.4 - z) * Math.sin(yaw)),
      )
    // The column is farther beside the middle of the picture than it is wide.
    expect(Math.min(...aside)).toBeGreaterThan(0.45)
  })

  test.each([
    ['at the wall', '0 0, 2900 0, 2900 2100, 0 2100', [1093, 1935], 330],
    ['in the middle', '0 0, 3900 0, 3900 2200, 0 2200', [1746, 1427], 450],
    ['in a corridor', '0 0, 4000 0, 4000 1400, 0 1400', [2400, 1150], 400],
  ] as const)(
    'rarely films a near wall of a small room with a column %s',
    (_, plan, place, size) => {
      const spec = withColumn(plan, [...place], size)
      const walk = createWalkSpace(spec)
      const { from, centre } = walk.viewpoints() ?? {}
      if (!from || !centre) throw new Error('nowhere to stand')
      const pictures = film(spec, from, Math.atan2(from.x - centre.x, from.z - centre.z))
      // A picture counts as a near wall when the point one metre ahead is outside the outline; the
      // column itself doesn't count. Below 0.15 of 220 pictures means 32 at most, about three
      // seconds of film.
      const walls = pictures.filter(({ position: { x, z }, yaw }) => {
        const ahead = { x: x - Math.sin(yaw), z: z - Math.cos(yaw) }
        return !pointInPolygon(ahead, walk.outline)
      })
      expect(walls.length / pictures.length).toBeLessThan(0.15)
    },
  )

  test('needs a safe start, and stays there when nothing else is near', () => {
    const start = eye(1, 1)
    expect(planRoomTour({ isSafe: () => false }, hall, start)).toBeNull()
    // Compares exactly, so a point even slightly beside the start is refused and the tour has
    // nowhere to go.
    const alone = { isSafe: ({ x, z }: { x: number; z: number }) => x === 1 && z === 1 }
    expect(planRoomTour(alone, { ...hall, maxX: 17 }, start)).toEqual({
      points: [start],
      length: 0,
      centre: { x: 1, z: 1 },
    })
  })

  // The space calls every point safe, so the refusals at 30.1 m and NaN come from the segment
  // check's own limit.
  test.each([
    [0, true],
    [30, true],
    [30.1, false],
    [Number.NaN, false],
  ])('a straight leg of %d m through empty space: %s', (length, isSafe) => {
    expect(safeTourSegment(anywhere, eye(0, 0), eye(length, 0))).toBe(isSafe)
  })
})

describe('the walk', () => {
  const plan = { points: [eye(0, 0), eye(4, 0)], length: 4, centre: { x: 2, z: 3 } }
  const playTo = (tour: ReturnType<typeof createRoomTour>, seconds: number) => {
    // Steps of 0.05 s stay under the player's cap of 0.1 s. The margin of 0.001 absorbs the
    // rounding of the sum, which could otherwise add a step. A paused tour would never end this
    // loop, since its elapsed time stands still.
    while (tour.snapshot().elapsed < seconds - 0.001) tour.advance(0.05)
    return tour.snapshot()
  }

  test('stands, goes, and ends with a panorama', () => {
    const tour = createRoomTour(plan, { pitch: -0.4 })
    expect(playTo(tour, 3).position.x).toBeCloseTo(0, 3)
    const middle = playTo(tour, 14)
    expect(middle.pitch).toBeCloseTo(0.53, 3)
    expect(middle.position.x).toBeGreaterThan(1.5)
    const arrived = playTo(tour, 22)
    expect(arrived.position.x).toBeCloseTo(4, 6)
    // From there the middle of the room lies to the left and behind: +z is yaw π.
    expect(Math.cos(arrived.yaw - Math.atan2(2, -3))).toBeCloseTo(1, 3)
    const end = playTo(tour, 28)
    expect(end).toMatchObject({ state: 'finished', progress: 1, position: eye(4, 0) })
    // The panorama turns on from the yaw of arrival by 0.65π, or 117 degrees. Yaw isn't wrapped to
    // one turn, so plain subtraction works.
    expect(end.yaw - arrived.yaw).toBeCloseTo(0.65 * Math.PI, 1)
    expect(end.pitch).toBeCloseTo(0.18, 3)
  })

  test('turns once round where there is no way', () => {
    const tour = createRoomTour({ ...plan, points: [eye(1, 1)], length: 0 }, { yaw: 1 })
    const end = playTo(tour, 28)
    expect(end.position).toEqual(eye(1, 1))
    expect(end.yaw).toBeCloseTo(1 + 2 * Math.PI, 2)
  })

  test('counts no more than a tenth of a second, and nothing in a pause', () => {
    const tour = createRoomTour(plan)
    // One tour takes the three steps in turn: -1 and NaN add nothing, and 5 s counts as 0.1 s, so
    // a long gap between frames can't make the camera leap.
    expect([-1, Number.NaN, 5].map((step) => tour.advance(step).elapsed)).toEqual([0, 0, 0.1])
    tour.pause()
    expect(tour.advance(0.1)).toMatchObject({ state: 'paused', elapsed: 0.1 })
    tour.resume()
    expect(tour.advance(0.1).elapsed).toBeCloseTo(0.2, 9)
    // A stop is final: resuming, which ends a pause, doesn't bring the tour back.
    tour.stop()
    tour.resume()
    expect(tour.advance(0.1)).toMatchObject({ state: 'stopped' })
  })
})
