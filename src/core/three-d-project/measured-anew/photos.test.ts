/*
 * Measures one rectangular room anew in four ways and checks that clicked corners and the walls a
 * photo looks at still name the same places.
 */
import { describe, expect, test } from 'vitest'
import { relabelledView, renumberedClicks } from '../index.ts'
import { named } from './sample-rooms.ts'

describe('photos name the same corners', () => {
  const square = named('0 0, 4000 0, 4000 3000, 0 3000', 'abcd')
  const rooms = {
    'a corner more': named('0 0, 2000 0, 4000 0, 4000 3000, 0 3000', 'aebcd'),
    'a corner less': named('0 0, 4000 3000, 0 3000', 'acd'),
    'a round wall': named('0 0, 4000 0, 4000 3000, 0 3000', 'abcd', {
      0: [20, 'out'],
    }),
    'typed in numbers': named('0 0, 4500 0, 4500 3000, 0 3000', 'ABCD'),
  }
  const wall = (from: string, to: string) => ({ kind: 'wall', from, to }) as const

  // Clicks count contour points from 0, walls letter the corners from A. With corner e put in, b
  // goes from 1 to 2 and wall B-C reads C-D. Without b its click gets 99 and its wall null. A
  // round wall adds a contour point but no corner, so clicks shift and letters stay.
  test.each<[keyof typeof rooms, clicks: string[], views: unknown[]]>([
    ['a corner more', ['ceiling-corner-2', 'floor-corner-4'], [wall('C', 'D'), wall('E', 'A')]],
    ['a corner less', ['ceiling-corner-99', 'floor-corner-2'], [null, wall('C', 'A')]],
    ['a round wall', ['ceiling-corner-2', 'floor-corner-4'], [wall('B', 'C'), wall('D', 'A')]],
    ['typed in numbers', ['ceiling-corner-1', 'floor-corner-3'], [wall('B', 'C'), wall('D', 'A')]],
  ])('after %s', (how, clicks, views) => {
    const point = { x: 0.5, y: 0.5 }
    const stored = ['ceiling-corner-1', 'floor-corner-3'].map((targetId) => ({ targetId, point }))
    const now = renumberedClicks(stored, square, rooms[how])
    expect(now.map(({ targetId }) => targetId)).toEqual(clicks)
    const hints = [wall('B', 'C'), wall('D', 'A')]
    expect(hints.map((view) => relabelledView(view, square.roomSpec, rooms[how].roomSpec))).toEqual(
      views,
    )
  })
})
