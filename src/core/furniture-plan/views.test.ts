/*
 * Checks how photo views and the plan are turned into words, against exact strings, so a changed
 * space or dash fails here. Two fixtures are shared: a room of 3 by 4 m with corners A to D, and a
 * list of twelve corner letters for file names. The cases follow a photo from its file name to a
 * view, its caption, the walls in sight and the line for the analysis. The whole plan and the
 * employee's list per wall come last.
 */
import { expect, test } from 'vitest'
import {
  describeWalls,
  photoViewCaption,
  photoViewFromName,
  photoViewText,
  planPromptText,
} from './index.ts'
import { room } from './sample-rooms.ts'
import { viewWalls } from './views.ts'

/**
 * The door covers 0.6 to 1.4 m of the 3 m wall A–B: the prompt below expects 20–47 %, so the 1
 * here is its middle.
 */
const rectangle = room('0 0, 3 0, 3 4, 0 4', ['door AB 1 0.8'])
const twelve = 'ABCDEFGHIJKL'.split('')

// Numbers count from 1 and may have a leading zero, so p07 is G. p13 and p00 fall outside the
// twelve letters, and a wall from a corner to itself is no view.
test.each([
  ['wall_p12-p01.jpg', { kind: 'wall', from: 'L', to: 'A' }],
  ['IMG WALL_P1-P2 (2).jpg', { kind: 'wall', from: 'A', to: 'B' }],
  ['overview_p07.jpg', { kind: 'corner', at: 'G' }],
  ['wall_p3-p3.jpg', null],
  ['overview_p13.jpg', null],
  ['overview_p00.jpg', null],
  ['IMG_2045.jpg', null],
  [undefined, null],
])('the photo %s shows %j', (name, view) => expect(photoViewFromName(name, twelve)).toEqual(view))

test.each([
  [{ kind: 'corner', at: 'C' }, 'Обзор из угла C'],
  [{ kind: 'wall', from: 'A', to: 'C' }, 'Стена A–C'],
  [{ kind: 'wall', from: 'A', to: 'A' }, 'не указано'],
  [null, 'не указано'],
])('the hint %j is called "%s"', (view, caption) => expect(photoViewCaption(view)).toBe(caption))

// An unknown corner makes viewWalls return null, which the optional chaining below turns into
// undefined.
test.each([
  ['A', 'B', ['A–B']],
  ['B', 'A', ['A–B']],
  ['D', 'A', ['D–A']],
  ['A', 'C', ['A–B', 'B–C']], // as far one way as the other: forward
  ['C', 'A', ['C–D', 'D–A']],
  ['A', 'Z', undefined],
])('from corner %s to %s one sees %j', (from, to, labels) =>
  expect(viewWalls({ from, to }, rectangle)?.map(({ label }) => label)).toEqual(labels),
)

test('the analysis reads which corner is at which edge of a photo', () => {
  const text = (view: object) => photoViewText(view, rectangle, 2)
  // Facing the far wall from inside, its first corner is on the left.
  expect(text({ kind: 'wall', from: 'A', to: 'B' })).toBe(
    'Photo 2: looks at wall A–B from inside the room; corner B is towards the RIGHT edge of the photo, corner A towards the LEFT edge.',
  )
  // Two walls are in sight, so left and right come from the sum of their inward directions, here
  // (1, −1).
  expect(text({ kind: 'wall', from: 'C', to: 'A' })).toBe(
    'Photo 2: looks at the walls from corner C to corner A (C–D, D–A; the photo may show only part of them) from inside the room; corner A is towards the RIGHT edge of the photo, corner C towards the LEFT edge.',
  )
  expect(text({ kind: 'corner', at: 'D' })).toBe(
    'Photo 2: overview taken standing near corner D, looking across the room.',
  )
  // Small letters pass as a corner's form but match no label of the plan, so no line is written.
  expect(text({ kind: 'wall', from: 'a', to: 'b' })).toBeNull()
})

test('the analysis reads the plan', () => {
  expect(planPromptText(rectangle)).toBe(
    [
      'Ceiling height: 2.70 m.',
      'Floor plan corners (top view, coordinates in meters, x and z axes): A (0.00, 0.00), B (3.00, 0.00), C (3.00, 4.00), D (0.00, 4.00).',
      'Walls in order around the room: A–B 3.00 m; B–C 4.00 m; C–D 3.00 m; D–A 4.00 m.',
      'Standing inside the room facing each wall: A–B — corner A on the left, B on the right; B–C — corner B on the left, C on the right; C–D — corner C on the left, D on the right; D–A — corner D on the left, A on the right.',
      'Openings: door on wall A–B, 20–47 % from its left end, 0.80 m wide, 2.10 m high.',
    ].join('\n'),
  )
  // A null boundary has to be printed as an empty list, and an empty list of openings as unknown,
  // not as a room without any.
  const zones = [{ id: 'base', kind: 'base', height: 2.7, area: 12, boundary: null } as const]
  const measured = planPromptText({ ...rectangle, ceilingZones: zones, openings: [] })
  expect(measured).toContain('\nCeiling zones: base: 2.70 m, boundary [].\n')
  expect(measured).toMatch(/\nOpenings: unknown\.$/)
})

test('the employee reads what stands at each wall, from left to right', () => {
  const rows = [
    { kind: 'tv', wall: null },
    {
      kind: 'wardrobe',
      label: 'Шкаф-купе',
      colorName: 'белый',
      wall: 'BC',
      from: 70,
      to: 95,
      distance: 0.5,
    },
    { kind: 'sofa', wall: 'b-c', from: 10, to: 60, distance: 0.15 },
    { kind: 'bed', wall: 'A–B', distance: 1.54 },
  ]
  // The television comes first in the input but last here, as it has no wall. BC and b-c fall into
  // one group, and the sofa's 0.15 m still counts as standing at the wall.
  expect(describeWalls(rows, rectangle)).toEqual([
    { wall: 'A–B', text: 'кровать, в 1,5 м от стены' },
    { wall: 'B–C', text: 'диван (10–60 %); шкаф-купе, белый (70–95 %), в 0,5 м от стены' },
    { wall: 'без стены', text: 'телевизор' },
  ])
})
