import { expect, test } from 'vitest'
import type { RoomProduction } from '../../../core/estimate-model/types.ts'
import { carriedSeam, type Drawing, solvedContour } from './drawing.ts'
import { rectangle } from './sample-room.ts'

const typed = (lengthMm: number) => ({ lengthMm, source: 'measured' as const })
const square = { rightAngle: true, confirmed: true } as const
const points = [
  { id: 'p1', x: 0, y: 0 },
  { id: 'p2', x: 50, y: 0 },
  { id: 'p3', x: 50, y: 40 },
  { id: 'p4', x: 0, y: 40 },
]
const drawing: Drawing = {
  sketch: { points, closed: true, nextSeq: 5 },
  measurement: {
    edges: { 'p1|p2': typed(5000), 'p2|p3': typed(4000) },
    angles: { p1: square, p2: square, p3: square, p4: square },
    confirmed: true,
  },
}
const drawn = rectangle(5000, 4000).map((corner, index) => ({ ...corner, id: `p${index + 1}` }))

test('only a confirmed, closed and solved drawing is billed', () => {
  const { sketch, measurement } = drawing
  expect(solvedContour(drawing)).toEqual(drawn)
  const drafts: Drawing[] = [
    { sketch, measurement: { ...measurement, confirmed: false } },
    { sketch: { ...sketch, closed: false }, measurement },
    { sketch, measurement: { ...measurement, edges: { 'p1|p2': typed(5000) } } },
  ]
  for (const draft of drafts) expect(solvedContour(draft)).toBeNull()
})

test('a room redrawn point for point keeps its seam on the same side', () => {
  const production: RoomProduction = {
    ...{ canvasWidthCm: 320, mount: null, seamEdgeIndex: 1, seamEdgeId: 'B' },
  }
  const before = rectangle(5000, 4000)
  expect(carriedSeam(production, before, drawn)).toEqual({ ...production, seamEdgeId: 'p2' })
  const wider = drawn.map((corner) => ({ ...corner, xMm: corner.xMm * 2 }))
  expect(carriedSeam(production, before, wider)).toBe(production)
})
