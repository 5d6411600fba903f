/*
 * Checks the arithmetic of walking against a real walk space built from an L-shaped sample room,
 * without a page or a camera. Each step returns a new eye that the next step starts from, so the
 * shared start never changes. The last tests look at the edges of a walk: which key means which
 * action, and when a walk is refused.
 */
import { expect, test } from 'vitest'
import { leaveAsFound } from '../../../../tests/state-as-found.ts'
import { built, vertices } from '../../../core/room-spec/sample-rooms.ts'
import { createWalkSpace } from '../../../core/room-walk.ts'
import { writableState as state } from '../state.ts'
import { refusal } from './walk.ts'
import { walkActionOf } from './walk-input.ts'
import { type Eye, lookedAround, risen, type WalkAction, walked, walkedAhead } from './walking.ts'

leaveAsFound(state)

const corner = '0 0, 5000 0, 5000 2000, 2000 2000, 2000 5000, 0 5000'
/**
 * The block fills x 0 to 1 at z 1.5 to 2.5, so the way into the arm beyond z 2 is only the metre
 * from x 1 to 2.
 */
const space = createWalkSpace(
  built({ measurement: { heightMm: 2700, vertices: vertices(corner) } }),
  {
    extraBlocks: [
      [
        { x: 0, z: 1.5 },
        { x: 1, z: 1.5 },
        { x: 1, z: 2.5 },
        { x: 0, z: 2.5 },
      ],
    ],
  },
)
/**
 * Looks along x, one metre ahead and level, so that a step forward changes x alone.
 */
const start: Eye = { position: { x: 1.5, y: 1.6, z: 1 }, target: { x: 2.5, y: 1.6, z: 1 } }
const all: WalkAction[] = [
  ...(['forward', 'back', 'left', 'right'] as const),
  ...(['turnLeft', 'turnRight', 'up', 'down'] as const),
]

test('ten minutes of playing with all keys never lead out of the room', () => {
  let eye = start
  let seed = 7
  // The fixed seed repeats the same walk on each run. The first draw is 7 * 16807 = 117649, and
  // its remainder by 8 is 1: back.
  const draw = (below: number) => {
    seed = (seed * 16807) % 2147483647
    return seed % below
  }
  const corners = new Set<string>()
  // 1200 rounds of 10 frames at 0.05 s make 600 seconds.
  for (let time = 0; time < 1200; time += 1) {
    const held = new Set([all[draw(8)], all[draw(8)], 'forward' as const].flatMap((a) => a ?? []))
    for (let frame = 0; frame < 10; frame += 1) eye = walked(space, eye, held, 0.05)
    eye = walkedAhead(space, lookedAround(eye, draw(400) - 200, draw(200) - 100), 0.45)
    if (!space.isSafe(eye.position)) throw new Error(JSON.stringify(eye.position))
    corners.add(`${eye.position.x > 2} ${eye.position.z > 2}`)
  }
  // Three of the four quarters round (2, 2) belong to the room. Reaching them all proves that the
  // walker was not merely stuck somewhere safe.
  expect(corners.size).toBe(3)
})

const distanceAfter = (actions: WalkAction[], framesPerSecond: number) => {
  let eye = start
  for (let frame = 0; frame < framesPerSecond / 2; frame += 1)
    eye = walked(space, eye, new Set(actions), 1 / framesPerSecond)
  return Math.hypot(eye.position.x - start.position.x, eye.position.z - start.position.z)
}

test('half a second takes one equally far, on a slow phone and slantwise too', () => {
  // 1.4 m/s for 0.5 s is 0.7 m, in 10 frames or in 30.
  expect(distanceAfter(['forward'], 20)).toBeCloseTo(0.7)
  expect(distanceAfter(['forward'], 60)).toBeCloseTo(0.7)
  expect(distanceAfter(['forward', 'left'], 60)).toBeCloseTo(0.7)
  expect(distanceAfter(['forward', 'back'], 60)).toBe(0)
})

test('left is left of where one looks', () => {
  const step = (action: WalkAction) => walked(space, start, new Set([action]), 0.5)
  expect(step('left').position.z).toBeCloseTo(0.3)
  expect(step('right').position.z).toBeCloseTo(1.7)
  expect(step('turnLeft').target.z).toBeLessThan(1)
  expect(lookedAround(start, 100, 0).target.z).toBeGreaterThan(1)
  expect(lookedAround(start, 0, 100).target.y).toBeLessThan(1.6)
})

test('the eye stays between the floor and the ceiling', () => {
  expect(risen(space, start, 5).position.y).toBeGreaterThan(2.5)
  // The eye's own limit is 3.5, so only the walk space can bring it below this room's ceiling of
  // 2.7.
  expect(risen(space, start, 5).position.y).toBeLessThanOrEqual(2.54)
  expect(risen(space, start, 0).position.y).toBeCloseTo(0.3)
})

test.each([
  ['KeyW', 'ц', 'forward'],
  ['', 'ц', 'forward'],
  ['', 'PageUp', 'up'],
  ['KeyX', 'x', undefined],
  ['', 'constructor', undefined],
])('key "%s" "%s" → %s', (code, key, action) => expect(walkActionOf({ code, key })).toBe(action))

test.each(['open', 'update'] as const)(
  'nobody begins a walk in a room that is about to be replaced: %s',
  (name) => {
    // The refusal reads this same record. It names neither lock itself, so both must reach it as a
    // locked page.
    state.work = { ...state.work, locks: new Set([name]) }
    expect(refusal()).toBe('Дождитесь обновления комнаты.')
  },
)
