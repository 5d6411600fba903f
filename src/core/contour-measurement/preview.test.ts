/*
 * Tries the preview on one room of 3000 by 2000 mm, first fully measured and then with only one or
 * two sides typed. The measured room must come out exact and keep the turn of its drawing. The
 * others show how the scale is chosen and when corners are squared. A drawn unit is 20 mm, so 3000
 * mm appears as 150.
 */
import { expect, test } from 'vitest'
import { measurementPreview } from './preview.ts'
import { createMeasurement, setEdgeLength, setRightAngleConfirmed } from './record.ts'
import { measuredRoom } from './sample-rooms.ts'

const room = measuredRoom(
  [
    [0, 0],
    [3000, 0],
    [3000, 2000],
    [0, 2000],
  ],
  [],
  'all',
)
const { points, record } = room
const untyped = { ...record, edges: {} }

/**
 * Rounds off the noise of sines and cosines; adding 0 turns -0 into 0, which toEqual tells apart.
 */
function places(typed = record, drawn = points) {
  return measurementPreview(drawn, true, typed)?.points.map(({ x, y }) => [
    Math.round(x * 1e6) / 1e6 + 0,
    Math.round(y * 1e6) / 1e6 + 0,
  ])
}

test('there is nothing to show of an open sketch or without a typed side', () => {
  expect(measurementPreview(points, false, record)).toBeNull()
  expect(measurementPreview(points, true, createMeasurement())).toBeNull()
})

test('a solved room is shown in its true size, turned as it was drawn', () => {
  // A quarter turn and a shift; the preview keeps the turn but starts at the origin again.
  const turned = points.map(({ id, x, y }) => ({ id, x: 7 - y, y: x }))
  const preview = measurementPreview(points, true, record)
  expect([preview?.exact, preview?.evaluation.status]).toEqual([true, 'solved'])
  expect(preview?.points).toEqual([
    { id: 'p1', x: 0, y: 0 },
    { id: 'p2', x: 150, y: 0 },
    { id: 'p3', x: 150, y: 100 },
    { id: 'p4', x: 0, y: 100 },
  ])
  expect(places(record, turned)).toEqual([
    [0, 0],
    [0, 150],
    [-100, 150],
    [-100, 0],
  ])
})

test('one typed side sets the scale of a square room, however shakily it is drawn', () => {
  const shaky = points.map((point, i) => (i === 2 ? { ...point, x: 160, y: 100 } : point))
  const typed = setEdgeLength(untyped, 'p1', 'p2', 6000)
  const [, second, third] = places(typed, shaky) ?? []
  expect(second).toEqual([300, 0])
  expect(third?.[0]).toBe(300)
  // 6000 mm on 150 units is 40 mm per unit, twice the usual 20, so the untyped side shows at
  // double its drawn length.
  expect(third?.[1]).toBeCloseTo(2 * Math.hypot(10, 100), 5)
})

test('the upper middle scale counts, and unmarked corners keep the drawing’s angles', () => {
  const slanted = points.map((point, i) => (i === 2 ? { ...point, x: 200, y: 100 } : point))
  const bent = setRightAngleConfirmed(untyped, 'p3', false)
  const [, a = [], b = []] = places(setEdgeLength(bent, 'p1', 'p2', 3000), slanted) ?? []
  expect([a, b]).toEqual([
    [150, 0],
    [200, 100],
  ])
  // Scales of 40 and 60 mm per drawn unit: the untyped side takes the larger.
  const two = setEdgeLength(setEdgeLength(bent, 'p1', 'p2', 6000), 'p4', 'p1', 6000)
  // The drawn side runs (50, 100); at 60 mm per unit it triples to (150, 300) and starts from
  // (300, 0).
  expect(places(two, slanted)?.[2]).toEqual([450, 300])
})
