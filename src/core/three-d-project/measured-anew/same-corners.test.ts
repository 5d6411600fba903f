/*
 * Checks that furniture, lights, cameras and clicks in photos keep their walls and corners when a
 * room is measured again in another way. Each row of the three tables gives a new plan and what is
 * expected in it, while the former outline stays the same within a table, apart from an arc.
 * Furniture and lights go through carriedOver and are compared as short strings; photos go through
 * relabelledView and renumberedClicks. Plans are written in millimetres and places in metres, so
 * 5000 in a plan is 5 in a place.
 */
import { expect, test } from 'vitest'
import {
  carriedOver,
  newProjectDesign,
  normaliseClientObstacle,
  relabelledView,
  renumberedClicks,
} from '../index.ts'
import { named } from './sample-rooms.ts'

const PLAN = '0 0, 2000 0, 2000 500, 5000 500, 5000 4500, 0 4500'
/**
 * Only the first match is replaced, the one that begins the plan; "2000 0," holds the same
 * characters and must stay. Four corners come in before the second one, so the third corner
 * becomes the seventh.
 */
const WITH_NICHE = PLAN.replace('0 0,', '0 0, 600 0, 600 -300, 1400 -300, 1400 0,')
/** The plan measured from its third corner on, whose wall runs as the first one did. */
const FROM_THIRD = '0 0, 3000 0, 3000 4000, -2000 4000, -2000 -500, 0 -500'
/** The walls of the plan, from its first corner the other way round. */
const OTHER_WAY = '0 0, 4500 0, 4500 -5000, 500 -5000, 500 -2000, 0 -2000'
/** The other way round, too, and no wall is as long as it was. */
const OTHER_WAY_AND_SIZE = '0 0, 4900 0, 4900 -5600, 700 -5600, 700 -2300, 0 -2300'
/**
 * namedAs takes no shared name of this form as a sign of the same corner: it compares the
 * outlines, even where both rooms have the same six names.
 */
const DICTATED = 'w1 w2 w3 w4 w5 w6'
/**
 * One shared name of this kind is enough for namedAs to keep the names, provided that both rooms
 * run the same way round. Otherwise the outlines decide here, too.
 */
const DRAWN = 'a b c d e f'

const measured = (plan: string, names: string, arcs = {}) => named(plan, names.split(' '), arcs)

const piece = (type: string, x: number, z: number, rotationY: number) =>
  normaliseClientObstacle({ type, x, z, width: 1, depth: 0.6, rotationY }, () => type)

type Placed = ReturnType<typeof carriedOver>

/**
 * The sofa's middle is 0.3 from its back, so at x 4.67 it reaches 4.97, 3 cm from the wall at x 5.
 * That is within NEAR_WALL_M, and it goes along with this wall. The table is near no wall and not
 * in a row with the sofa, so it follows the room as a whole.
 */
const THINGS: Placed = {
  obstacles: [piece('sofa', 4.67, 2, 90), piece('coffee_table', 3, 2, 0)],
  lightLines: [{ id: 'line', x: 2, z: 3, length: 2, angle: 0 }],
  fixturePositions: [{ x: 1, z: 2 }],
  curtainNiche: null,
  photoAlignments: [
    { sourceFilename: 'a.jpg', camera: { position: [1, 1.5, 1], target: [3, 1, 2], fov: 60 } },
  ],
}

/** Where all things of a design lie, as "x z degrees". */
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
/**
 * A place x, z becomes z, -x and angles grow by 90: the sofa goes from 4.67, 2 to 2, -4.67, and
 * its 180 degrees are written as -180.
 */
const SEEN_THE_OTHER_WAY = ['2 -4.67 -180', '2 -3 90', '3 -2 90', '2 -1', '1 -1', '2 -3']
/**
 * The third corner, at 2, 0.5, is the new origin and angles stay: 4.67, 2 becomes 2.67, 1.5.
 */
const SEEN_FROM_THIRD = ['2.67 1.5 90', '1 1.5 0', '0 2.5 0', '-1 1.5', '-1 0.5', '1 1.5']

// Where a wall has moved, the sofa alone differs from the rest. In the row that is 10 cm longer
// its wall goes from x 5 to 4.5, so it goes from 4.67 to 4.17 and keeps its 3 cm, while all else
// is as in STAYS.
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
    'drawn with a step in its first corner, and 10 cm longer',
    DRAWN,
    '0 0, 1400 0, 1400 500, 4500 500, 4500 4500, -600 4500, -600 400, 0 400',
    `${DRAWN} x y`,
    ['4.17 2 90', ...STAYS.slice(1)],
  ],
  [
    'drawn with one corner more in its first wall',
    DRAWN,
    '0 0, 1000 0, 2000 20, 1995 520, 4995 550, 4955 4550, -45 4500',
    'a x b c d e f',
    ['4.65 2.047 90', ...STAYS.slice(1)],
  ],
  ['drawn the other way round', DRAWN, OTHER_WAY, 'g h i j k l', SEEN_THE_OTHER_WAY],
  ['dictated the other way round', DICTATED, OTHER_WAY, DICTATED, SEEN_THE_OTHER_WAY],
  [
    'typed in numbers after it was drawn the other way round',
    DRAWN,
    '0 0, 5000 0, 5000 -4000, 2000 -4000, 2000 -4500, 0 -4500',
    DRAWN,
    ['4.67 -2.5 90', '3 -2.5 0', '2 -1.5 0', '1 -2.5', '1 -3.5', '3 -2.5'],
  ],
  [
    'drawn the other way round, with other lengths',
    DRAWN,
    OTHER_WAY_AND_SIZE,
    'g h i j k l',
    ['2.2 -5.27 -180', '2.2 -3.3 90', '3.2 -2.3 90', '2.2 -1.3', '1.2 -1.3', '2.2 -3.3'],
  ],
])(
  'a room is %s: all keeps its place in it, and comes back',
  (_how, names, plan, namesNow, places) => {
    const before = { ...newProjectDesign(), ...measured(PLAN, names), ...THINGS }
    const after = { ...before, ...measured(plan, namesNow) }
    const things = carriedOver(before, after)
    expect(placesOf(things)).toEqual(places)
    // The things are laid over the new room, which still holds them at their former places. The
    // strings must match exactly, so rounding on the way there and back may not leave even a
    // millimetre.
    expect(placesOf(carriedOver({ ...after, ...things }, before))).toEqual(STAYS)
  },
)

/**
 * A click on a door has no corner number. Its last letter alone changes, from l to r, when the
 * room runs the other way round.
 */
const DOOR = `opening-${crypto.randomUUID()}`
// Letters and numbers need not change alike. The other way round, C is now E and D stays D, so the
// view runs from D to E, yet the click keeps number 3.
test.each<[how: string, plan: string, view: string[] | null, targets: string[]]>([
  ['with a niche', WITH_NICHE, ['G', 'H'], ['floor-corner-7', `${DOOR}-tl`]],
  ['the other way round', OTHER_WAY, ['D', 'E'], ['floor-corner-3', `${DOOR}-tr`]],
  [
    'the other way round, with other lengths',
    OTHER_WAY_AND_SIZE,
    ['D', 'E'],
    ['floor-corner-3', `${DOOR}-tr`],
  ],
])(
  'photos of a room that is dictated again %s name the same corners',
  (_how, plan, ends, targets) => {
    const before = measured(PLAN, DICTATED)
    const after = measured(plan, `${DICTATED} w7 w8 w9 w10`)
    const view = { kind: 'wall', from: 'C', to: 'D' } as const
    expect(relabelledView(view, before.roomSpec, after.roomSpec)).toEqual(
      ends && { ...view, from: ends[0], to: ends[1] },
    )
    const clicks = ['floor-corner-3', `${DOOR}-tl`].map((targetId) => ({
      targetId,
      point: { x: 0.5, y: 0.5 },
    }))
    expect(renumberedClicks(clicks, before, after).map(({ targetId }) => targetId)).toEqual(targets)
  },
)

/** The short wall on the right as an arc. */
const ROUND = [120, 'out']
test.each<[how: string, plan: string, roundNow: number | null, place: string, niche: number]>([
  ['once more, a little otherwise', '0 0, 5030 0, 5030 3560, 0 3560', null, '4.73 2 90', 1],
  ['from another corner, longer', '0 0, 3600 0, 3600 5400, 0 5400', null, '1.6 5.1 0', 2],
  ['the other way round, longer', '0 0, 3600 0, 3600 -5700, 0 -5700', null, '2 -5.4 -180', 2],
  ['the other way round, larger', '0 0, 3700 0, 3700 -5100, 0 -5100', null, '2 -4.8 -180', 2],
  ['from another corner', '0 0, 3600 0, 3600 5000, 0 5000', null, '1.6 4.7 0', 2],
  ['the other way round', '0 0, 3600 0, 3600 -5000, 0 -5000', 2, '2 -4.7 -180', 2],
  ['from its third corner', '0 0, 5000 0, 5000 3600, 0 3600', 3, '0.3 1.6 -90', 3],
])('a rectangle is drawn %s: all stays at its wall', (_how, plan, roundNow, place, niche) => {
  // Capital and small letters share no name, so the outlines decide in each row. A plain rectangle
  // also fits itself after half a turn; the arc is what tells the two apart.
  const before = {
    ...newProjectDesign(),
    ...measured('0 0, 5000 0, 5000 3600, 0 3600', 'A B C D', roundNow === null ? {} : { 1: ROUND }),
    curtainNiche: { wallIndex: 1, depth: 0.2, drop: 0.1 },
    obstacles: [piece('sofa', 4.7, 2, 90)],
  }
  // Compared with null because 0 would be a wall's index, too.
  const arcs = roundNow === null ? {} : { [roundNow]: ROUND }
  const things = carriedOver(before, { ...before, ...measured(plan, 'a b c d', arcs) })
  expect(placesOf(things)).toEqual([place])
  // A niche that got lost gives undefined here and fails.
  expect(things.curtainNiche?.wallIndex).toBe(niche)
})
