import { expect, test } from 'vitest'
import { buildCircle } from '../../../core/measurement-plan/index.ts'
import { built, level, vertices } from '../../../core/room-spec/sample-rooms.ts'
import { ceilingEdges } from '../../../core/three-d-room/index.ts'
import { createBounce } from './ceiling-bounce.ts'
import { edgeLights, wallsWithoutLight } from './edge-lights.ts'

const roomOf = (corners: object[], ceilingZones: object[] = []) =>
  built({ measurement: { mode: 'contour', heightMm: 2700, vertices: corners }, ceilingZones })

const stepped = roomOf(vertices('0 0, 4000 0, 4000 3000, 0 3000'), [
  level('low', 2500, '0 0, 1000 0, 1000 3000, 0 3000'),
])
const hall = roomOf(
  vertices('0 0, 6000 0, 6000 2100, 4000 2100, 4000 4500, 2200 4500, 2200 2100, 0 2100'),
)
const round = roomOf(buildCircle({ diameterMm: 4000 }))

test.each([
  [
    'a wall under two levels: one, at the higher',
    stepped,
    '4 at 2.7, 4 at 2.7, 3 at 2.7, 3 at 2.5',
  ],
  [
    'more than six walls: the longest',
    hall,
    '6 at 2.7, 2.4 at 2.7, 2.4 at 2.7, 2.2 at 2.7, 2.1 at 2.7, 2.1 at 2.7',
  ],
  ['a round room: all six', round, Array(6).fill('2 at 2.7').join(', ')],
])('lights of %s', (_name, spec, expected) => {
  const lights = edgeLights(ceilingEdges(spec), 6).map(
    ({ a, b, height }) => `${Number(Math.hypot(b.x - a.x, b.z - a.z).toFixed(2))} at ${height}`,
  )
  expect(lights.join(', ')).toBe(expected)
})

test('the two shortest of eight walls get none', () => {
  expect(wallsWithoutLight(ceilingEdges(hall), 6)).toEqual([hall.walls[2]?.id, hall.walls[4]?.id])
  expect(wallsWithoutLight(ceilingEdges(round), 6)).toEqual([])
})

test('a round wall shines no brighter on the canvas than a straight one', () => {
  const [straight = 0, curved] = [stepped, round].map((spec) => {
    const edges = ceilingEdges(spec)
    return Math.max(...createBounce(spec, { edges, isLit: true, lamps: [] }).shares.evening)
  })
  expect(curved).toBeLessThanOrEqual(straight)
})
