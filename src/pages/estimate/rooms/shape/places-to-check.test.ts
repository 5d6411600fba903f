/*
 * Checks what happens to things placed in a room when its contour is replaced: where they end up,
 * and whether hasHolesToCheck reports that somebody has to look at them. Each test builds a room,
 * replaces its contour one or more times, and reads the same room object again, since
 * replaceContour changes it in place. The order of replacements matters, because every verdict
 * rests on the undo history that the earlier ones have left in the shared state.
 */
import { afterEach, expect, test } from 'vitest'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import {
  applyEdgeFeature,
  buildCircle,
  chamferCorner,
} from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import type { RoomObstacle } from '../../../../core/room-spec/types.ts'
import { state } from '../../state.ts'
import { pipe, rectangle, roomOf } from '../sample-room.ts'
import { replaceContour } from './changed-shape.ts'
import { hasHolesToCheck } from './places-to-check.ts'
import { typedRectangle } from './typed-rectangle.ts'

// The history lives in the shared state and outlasts a test; entries left there could be taken for
// earlier changes of the next test's room.
afterEach(() => state.roomUndo.clear())

const found = { origin: 'manual', confirmed: true } as const
const size = { widthMm: 400, depthMm: 300, heightMm: 2700 }
/**
 * The coordinates are those of the centre: at x = 3900 a column 400 wide reaches 3900 + 200 =
 * 4100, the far wall, and at y = 150 its depth of 300 touches the other one. At 3880 it ends 20 mm
 * short of the wall.
 */
const column = (xMm: number, yMm: number): RoomObstacle => ({
  ...found,
  ...size,
  id: 'column',
  type: 'column',
  attach: 'floor',
  rotationDeg: 0,
  xMm,
  yMm,
})
const level = (...corners: [xMm: number, yMm: number][]) => ({
  ...found,
  id: 'low',
  heightMm: 2500,
  boundary: corners.map(([xMm, yMm], index) => ({ id: `k${index}`, xMm, yMm })),
})

/**
 * Only the length varies; the width stays 3000, so any shift in the table below comes from the
 * wall at the far end.
 */
const typeLength = (room: EstimateRoom, lengthMm: number) =>
  replaceContour(room, typedRectangle(room, { lengthMm, widthMm: 3000 }), 'rectangle')

/** How far from the left everything stands. */
function placesIn({ measurement, ceilingZones = [], obstacles = [] }: EstimateRoom) {
  // The order is cutouts, obstacles, then the corners of levels, so a level yields four numbers. A
  // thing without `xMm` counts as null instead of dropping out of the list.
  const corners = ceilingZones.flatMap(({ boundary }) => boundary)
  const things = [...(measurement.cutouts ?? []), ...obstacles, ...corners]
  return things.map((thing) => ('xMm' in thing ? thing.xMm : null))
}

// The length grows from 4100 to 4250, so whatever goes with the far wall moves by 150: the column
// from 3900 to 4050, the level's edge from 3100 to 3250. The pipe stays at 3900, now 350 from that
// wall instead of 200, and has to be looked at. The free column at 1000 is nearer to the wall that
// has not moved, and raises no question.
test.each<
  [what: string, things: Parameters<typeof roomOf>[1], longer: number[], isToCheck: boolean]
>([
  [
    'a level from wall to wall',
    { ceilingZones: [level([0, 0], [4100, 0], [4100, 800], [0, 800])] },
    [0, 4250, 4250, 0],
    false,
  ],
  [
    'a level along the wall that has moved',
    { ceilingZones: [level([3100, 0], [4100, 0], [4100, 3000], [3100, 3000])] },
    [3250, 4250, 4250, 3250],
    false,
  ],
  [
    'a level on no wall',
    { ceilingZones: [level([2000, 500], [3000, 500], [3000, 900], [2000, 900])] },
    [2000, 3000, 3000, 2000],
    false,
  ],
  ['a column in its corner', { obstacles: [column(3900, 150)] }, [4050], false],
  ['a column 2 cm off it', { obstacles: [column(3880, 1500)] }, [4030], false],
  ['a free column nearer to it', { obstacles: [column(3000, 1500)] }, [3000], true],
  ['a free column nearer to another', { obstacles: [column(1000, 1500)] }, [1000], false],
  [
    'a pipe that was placed from it',
    { cutouts: [pipe({ xMm: 3900, anchorEdgeIds: ['A', 'B'] })] },
    [3900],
    true,
  ],
])(
  'after a corrected length %s is where it was measured, or has to be looked at',
  (_what, things, longer, isToCheck) => {
    const room = roomOf(rectangle(4100, 3000), things)
    const placed = placesIn(room)
    typeLength(room, 4250)
    expect([placesIn(room), hasHolesToCheck(room)]).toEqual([longer, isToCheck])
    // Lengths that were mistyped on the way leave no trace.
    for (const slipMm of [3100, 600, 9000]) typeLength(room, slipMm)
    // Same expectation as before the slips: the result must depend on where things were placed,
    // not on the lengths in between, one of which (600) is shorter than most of these distances.
    typeLength(room, 4250)
    expect([placesIn(room), hasHolesToCheck(room)]).toEqual([longer, isToCheck])
    // Back at the first length everything must stand where it began, with nothing left to check.
    typeLength(room, 4100)
    expect([placesIn(room), hasHolesToCheck(room)]).toEqual([placed, false])
  },
)

const legs = { alongPrevMm: 400, alongNextMm: 400 }
const niche = { offsetFromStartMm: 0, widthMm: 600, depthMm: 300, kind: 'notch' } as const

// Each change affects the first corner, from which coordinates might be thought to count. Where
// two corners are cut, index 3 goes first, while the indices are still those of the rectangle.
test.each<[what: string, size: number[], change: (corners: ContourVertex[]) => ContourVertex[]]>([
  ['the first corner is cut off', [4350, 3120], (corners) => chamferCorner(corners, 0, legs)],
  [
    'two corners are cut off',
    [4350, 3000],
    (corners) => chamferCorner(chamferCorner(corners, 3, legs), 0, legs),
  ],
  [
    'a niche takes the first corner',
    [4350, 3120],
    (corners) => applyEdgeFeature(corners, 0, niche),
  ],
])('a pipe stays where it is when lengths were corrected and %s', (_what, size, change) => {
  const room = roomOf(rectangle(4200, 3000), { cutouts: [pipe()] })
  const [lengthMm = 0, widthMm = 0] = size
  replaceContour(room, typedRectangle(room, { lengthMm, widthMm }), 'rectangle')
  replaceContour(room, change(room.measurement.vertices))
  expect(room.measurement.cutouts).toEqual([pipe()])
})

test('lengths that are measured again and again add up until a pipe has to be looked at, once', () => {
  const atEnd = pipe({ xMm: 3900, anchorEdgeIds: ['A', 'B'] })
  const atSide = pipe({ id: 'other', yMm: 2800, anchorEdgeIds: ['C', 'D'] })
  const room = roomOf(rectangle(4100, 3000), { cutouts: [atEnd, atSide] })
  // Each step adds 2 mm. The first pipe was placed 200 from the far end: 202 passes, 204 is
  // reported, and 206 is not, because the room before that step was already off. The widths then
  // repeat this for the second pipe, 200 from its side.
  const sizes = [4102, 4104, 4106].map((lengthMm) => ({ lengthMm, widthMm: 3000 }))
  const widths = [3002, 3004, 3006].map((widthMm) => ({ lengthMm: 4106, widthMm }))
  const isToCheck = [...sizes, ...widths].map((size) => {
    replaceContour(room, typedRectangle(room, size), 'rectangle')
    return hasHolesToCheck(room)
  })
  expect(isToCheck).toEqual([false, true, false, false, true, false])
})

test('a pipe is looked at in a round room of another diameter, and in another shape', () => {
  const room = roomOf(buildCircle({ diameterMm: 3000 }), { cutouts: [pipe({ yMm: 0 })] })
  // The same diameter changes nothing, 3100 does, and returning to 3000 settles it. The rectangle
  // that follows is 3000 long as well, yet the pipe is reported: equal size does not help when the
  // shape differs.
  const isToCheck = [3000, 3100, 3000].map((diameterMm) => {
    replaceContour(room, buildCircle({ diameterMm }))
    return hasHolesToCheck(room)
  })
  typeLength(room, 3000)
  expect([...isToCheck, hasHolesToCheck(room)]).toEqual([false, true, false, true])
})
