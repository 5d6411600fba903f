import { expect, test } from 'vitest'
import { built, vertices } from '../../room-spec/sample-rooms.ts'
import { linkedProjectGeometry } from '../../three-d-room/index.ts'
import {
  carriedOver,
  newProjectDesign,
  normaliseClientObstacle,
  relabelledView,
  renumberedClicks,
} from '../index.ts'

const PLAN = '0 0, 2000 0, 2000 500, 5000 500, 5000 4500, 0 4500'
const WITH_NICHE = PLAN.replace('0 0,', '0 0, 600 0, 600 -300, 1400 -300, 1400 0,')
/** Its wall runs as the first one does. */
const FROM_THIRD = '0 0, 3000 0, 3000 4000, -2000 4000, -2000 -500, 0 -500'
const DICTATED = 'w1 w2 w3 w4 w5 w6'
const DRAWN = 'a b c d e f'

function measured(plan: string, names: string) {
  const corners = vertices(plan, {}, names.split(' '))
  const roomSpec = built({ measurement: { mode: 'contour', vertices: corners } })
  return { ...linkedProjectGeometry(roomSpec), roomSpec }
}

const piece = (type: string, x: number, z: number, rotationY: number) =>
  normaliseClientObstacle({ type, x, z, width: 1, depth: 0.6, rotationY }, () => type)

type Placed = ReturnType<typeof carriedOver>

const THINGS: Placed = {
  obstacles: [piece('sofa', 4.67, 2, 90), piece('coffee_table', 3, 2, 0)],
  lightLines: [{ id: 'line', x: 2, z: 3, length: 2, angle: 0 }],
  fixturePositions: [{ x: 1, z: 2 }],
  curtainNiche: null,
  photoAlignments: [
    { sourceFilename: 'a.jpg', camera: { position: [1, 1.5, 1], target: [3, 1, 2], fov: 60 } },
  ],
}

/** Where all of it lies, as "x z degrees". */
const placesOf = ({ obstacles, lightLines, fixturePositions, photoAlignments }: Placed) =>
  [
    ...obstacles.map(({ x, z, rotationY }) => [x, z, rotationY]),
    ...lightLines.map(({ x, z, angle }) => [x, z, angle]),
    ...fixturePositions.map(({ x, z }) => [x, z]),
    ...photoAlignments.flatMap(({ camera: { position, target } }) => [
      [position[0], position[2]],
      [target[0], target[2]],
    ]),
  ].map((place) => place.join(' '))

const STAYS = placesOf(THINGS)
const SEEN_FROM_THIRD = ['2.67 1.5 90', '1 1.5 0', '0 2.5 0', '-1 1.5', '-1 0.5', '1 1.5']

test.each<[how: string, names: string, plan: string, namesNow: string, places: string[]]>([
  [
    'dictated with a niche that was forgotten in its first wall',
    DICTATED,
    WITH_NICHE,
    `${DICTATED} w7 w8 w9 w10`,
    STAYS,
  ],
  [
    'dictated wall by wall, with a step that was told as a niche',
    'w1 wc1_01 wc1_02 w2 w3 w4',
    PLAN,
    DICTATED,
    STAYS,
  ],
  ['dictated from another corner', DICTATED, FROM_THIRD, DICTATED, SEEN_FROM_THIRD],
  [
    'dictated from a corner whose wall runs otherwise',
    DICTATED,
    '0 0, 4000 0, 4000 5000, -500 5000, -500 3000, 0 3000',
    DICTATED,
    ['1.5 0.33 -180', '1.5 2 90', '2.5 3 90', '1.5 4', '0.5 4', '1.5 2'],
  ],
  [
    'dictated from another corner, with two niches',
    DICTATED,
    FROM_THIRD.replace(
      '-2000 4000,',
      '1000 4000, 1000 4300, 400 4300, 400 4000, -600 4000, -600 4300, -1200 4300, -1200 4000, -2000 4000,',
    ),
    `${DICTATED} w7 w8 w9 w10 w11 w12 w13 w14`,
    SEEN_FROM_THIRD,
  ],
  [
    'dictated from a step in its first corner, with a niche in its longest wall',
    DICTATED,
    '0 0, 300 0, 300 1600, -200 1600, -200 4600, -4200 4600, -4200 2600, -4500 2600, -4500 1600, -4200 1600, -4200 -400, 0 -400',
    `${DICTATED} w7 w8 w9 w10 w11 w12`,
    ['-1.7 4.27 0', '-1.7 2.6 -90', '-2.7 1.6 -90', '-1.7 0.6', '-0.7 0.6', '-1.7 2.6'],
  ],
  ['drawn from another corner', DRAWN, FROM_THIRD, 'c d e f a x', SEEN_FROM_THIRD],
  [
    'drawn with a step in its first corner',
    DRAWN,
    '0 0, 1400 0, 1400 500, 4400 500, 4400 4500, -600 4500, -600 400, 0 400',
    `${DRAWN} x y`,
    ['4.07 2 90', '2.4 2 0', '1.4 3 0', '0.4 2', '0.4 1', '2.4 2'],
  ],
  [
    'drawn with one corner more in its first wall',
    DRAWN,
    '0 0, 1000 0, 2000 20, 1995 520, 4995 550, 4955 4550, -45 4500',
    'a x b c d e f',
    ['4.65 2.047 90', ...STAYS.slice(1)],
  ],
])(
  'a room is %s: all keeps its place in it, and comes back',
  (_how, names, plan, namesNow, places) => {
    const before = { ...newProjectDesign(), ...measured(PLAN, names), ...THINGS }
    const after = { ...before, ...measured(plan, namesNow) }
    const things = carriedOver(before, after)
    expect(placesOf(things)).toEqual(places)
    expect(placesOf(carriedOver({ ...after, ...things }, before))).toEqual(STAYS)
  },
)

test('photos of a room that is dictated again name the same corners', () => {
  const before = measured(PLAN, DICTATED)
  const after = measured(WITH_NICHE, `${DICTATED} w7 w8 w9 w10`)
  const view = { kind: 'wall', from: 'C', to: 'D' } as const
  expect(relabelledView(view, before.roomSpec, after.roomSpec)).toEqual({
    ...view,
    from: 'G',
    to: 'H',
  })
  const click = { targetId: 'floor-corner-3', point: { x: 0.5, y: 0.5 } }
  expect(renumberedClicks([click], before, after)).toEqual([
    { ...click, targetId: 'floor-corner-7' },
  ])
})
