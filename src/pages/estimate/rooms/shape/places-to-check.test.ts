import { expect, test } from 'vitest'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import type { RoomObstacle } from '../../../../core/room-spec/types.ts'
import { rectangle, roomOf } from '../sample-room.ts'
import { hasPlacesToCheck } from './places-to-check.ts'

const pipe = {
  id: 'pipe',
  shape: 'circle',
  label: '',
  xMm: 3000,
  yMm: 500,
  widthMm: 100,
  heightMm: 100,
} as const
const column = {
  id: 'column',
  type: 'column',
  attach: 'floor',
  origin: 'manual',
  confirmed: true,
  xMm: 3000,
  yMm: 500,
  widthMm: 400,
  depthMm: 400,
  heightMm: 2700,
  rotationDeg: 0,
} satisfies RoomObstacle
const level = {
  id: 'low',
  heightMm: 2500,
  boundary: [
    { id: 'a', xMm: 3000, yMm: 0 },
    { vertexId: 'b' },
    { vertexId: 'c' },
    { id: 'd', xMm: 3000, yMm: 3000 },
  ],
}

test.each<[what: string, things: (measurement: EstimateRoom['measurement']) => object]>([
  ['a pipe', (measurement) => ({ measurement: { ...measurement, cutouts: [pipe] } })],
  ['a column', () => ({ obstacles: [column] })],
  ['a level', () => ({ ceilingZones: [level] })],
])('%s is to be checked once its wall is typed elsewhere, and only then', (_what, things) => {
  const former = rectangle(4000, 3000)
  const typed = (lengthMm: number) => {
    const room = roomOf(rectangle(lengthMm, 3000))
    return hasPlacesToCheck({ ...room, ...things(room.measurement) }, former)
  }
  expect([typed(4500), typed(4000)]).toEqual([true, false])
})
