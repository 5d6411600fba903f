import { expect, test } from 'vitest'
import { firstSight } from './first-sight.ts'

const plan = (text: string) =>
  text.split(', ').map((corner) => {
    const [x = 0, z = 0] = corner.split(' ').map(Number)
    return { x, z }
  })
const bedroom = plan('0 0, 3.4 0, 3.4 3.4, 0 3.4')
const wardrobe = { x: 3.1, z: 1.6, width: 1.8, depth: 0.6, rotationY: 90 }
const isSafe = ({ x }: { x: number }) => x > 0.2 && x < 2.7

test.each([
  ['an empty room: the far end', [], true],
  ['a wardrobe beside the eyes: a step away from it', [wardrobe], false],
  ['the same one across the room', [{ ...wardrobe, x: 0.3, z: 0.3 }], true],
])('%s', (_name, tall, stays) => {
  const wished = { from: { x: 2.6, y: 1.5, z: 2.6 }, to: { x: 2.4, z: 0.1 } }
  const { from, to } = firstSight(wished, { outline: bedroom, tall, window: null, isSafe })
  expect(to).toBe(wished.to)
  if (stays) expect(from).toBe(wished.from)
  else expect(from.x).toBeLessThan(wished.from.x)
})

test('a room where furniture is always in the way is seen past most of it', () => {
  const shelves = { x: 1.2, z: 1.4, width: 2.4, depth: 0.3, rotationY: 0 }
  const wished = { from: { x: 2.6, y: 1.5, z: 2.6 }, to: { x: 2.4, z: 0.1 } }
  const { from } = firstSight(wished, {
    outline: bedroom,
    tall: [wardrobe, shelves],
    window: null,
    isSafe: (place) => isSafe(place) && place.z > 1.9 && place.z < 3.2,
  })
  expect(from).toMatchObject({ y: 1.5 })
  expect(from.x).toBeLessThan(2)
})

test.each([
  [
    'in a hall like a U one stands where its arms meet',
    '0 0, 6 0, 6 4.6, 4 4.6, 4 2, 2 2, 2 4.6, 0 4.6',
    true,
  ],
  ['a room with a small corner is seen from its end', '0 0, 6 0, 6 4.6, 1 4.6, 1 4, 0 4', false],
])('%s', (_name, corners, isInFront) => {
  const outline = plan(corners)
  const wished = { from: { x: 1, y: 1.5, z: 4 }, to: { x: 3, z: 1 } }
  const { from, to } = firstSight(wished, { outline, tall: [], window: { x: 3, z: 0 }, isSafe })
  expect(from.z < 2).toBe(isInFront)
  expect([from.y, to.z < 2]).toEqual([1.5, true])
})

test('in a large room like an L one looks along its arm, not half at the wall beside it', () => {
  const outline = plan('0 0, 8 0, 8 3.2, 3.6 3.2, 3.6 7, 0 7')
  const wished = { from: { x: 0.7, y: 1.5, z: 6.4 }, to: { x: 4.6, z: 1.4 } }
  const { from, to } = firstSight(wished, { outline, tall: [], window: { x: 6, z: 0 }, isSafe })
  expect(from).toEqual(wished.from)
  const aside = ({ x, z }: { x: number; z: number }) =>
    (Math.atan2(x - from.x, from.z - z) * 180) / Math.PI
  const [corner, edge] = [aside({ x: 3.6, z: 3.2 }), aside(to) + 31]
  expect(edge - corner).toBeLessThan(62 / 4)
})
