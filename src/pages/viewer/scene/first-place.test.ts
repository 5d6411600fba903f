import { expect, test } from 'vitest'
import { firstPlace } from './first-place.ts'

const window = { x: 2.4, z: 0 }
const isSafe = ({ x, z }: { x: number; z: number }) => x > 0.2 && x < 2.7 && z > 0.2 && z < 3.3
const wardrobe = { x: 3.1, z: 1.6, width: 1.8, depth: 0.6, rotationY: 90 }

test.each([
  ['an empty room: the far end', [], true],
  ['a wardrobe beside the eyes: a step away from it', [wardrobe], false],
  ['the same one across the room', [{ ...wardrobe, x: 0.3, z: 0.3 }], true],
])('%s', (_name, tall, stays) => {
  const start = { x: 2.6, y: 1.5, z: 2.6 }
  const place = firstPlace(start, window, { tall, isSafe })
  if (stays) expect(place).toBe(start)
  else expect(place.x).toBeLessThan(start.x)
  expect(isSafe(place)).toBe(true)
})
