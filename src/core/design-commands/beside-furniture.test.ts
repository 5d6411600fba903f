// What a client can choose in a furnished room can be hung there.

import { describe, expect, test } from 'vitest'
import { itemCorners, lightLineEndpoints, pointInPolygon } from '../plan-items.ts'
import { distanceToBoundary, polygonEdges, segmentsCross } from '../room-spec/polygons.ts'
import { built, vertices } from '../room-spec/sample-rooms.ts'
import {
  applyCommand,
  CEILING_PRESETS,
  type CeilingDesign,
  defaultDesign,
  designRoom,
  type Fixture,
  layoutItems,
  presetAvailable,
  type RoomPlacementContext,
  type Scheme,
  SPOT_COUNTS,
  validateDesign,
  variantsForProject,
} from './index.ts'
import { furnished } from './sample-rooms.ts'

/** A wardrobe along the short wall of a room that is 3 m wide. */
const wardrobe = (height: number) => ({
  type: 'wardrobe',
  x: 0.3,
  z: 1.5,
  width: 3,
  depth: 0.6,
  height,
  rotationY: 90,
})
/**
 * The second argument of furnished is the width that the wardrobe fills wall to wall, so only the
 * length and the wardrobe's height vary between the tests.
 */
const room = (height: number, length = 4) => furnished(length, 3, {}, [wardrobe(height)])
/**
 * Both heights must count as reaching the ceiling, while 2.54 m in withoutTall must not, so in
 * these rooms the limit lies between 2.54 and 2.55 m.
 */
const [low, high] = [room(2.55), room(2.7)]
const empty = furnished(4, 3)
const usual = ['bed', 'table', 'sofa', 'kitchen_base', 'air_conditioner'].map((type) => ({
  type,
  x: 1,
  z: 1,
  width: 2,
  depth: 0.6,
  height: 0.9,
}))
/**
 * Hangs from 1.55 m up to 2.20 m (1.55 + 0.65), so it occupies the wardrobe's place on the plan
 * and still leaves the ceiling above it free.
 */
const cupboard = { ...wardrobe(0.65), type: 'kitchen_wall', elevation: 1.55 }
const withoutTall = [[wardrobe(2.54)], [...usual, cupboard]].map((things) =>
  furnished(4, 3, {}, things),
)

/** Metres between the wardrobe and the nearest point of any lamp. */
function fromWardrobe(lamps: readonly Fixture[]): number {
  // Height plays no part on the plan, hence the 0. Turned by 90°, the wardrobe covers x from 0 to
  // 0.6 and z from 0 to 3.
  const corners = itemCorners(wardrobe(0))
  const distances = lamps.flatMap((lamp) => {
    const ends = lamp.type === 'spot' ? [lamp] : lightLineEndpoints(lamp)
    const [from, to = lamp] = ends
    // A line can run right through the wardrobe with both ends well outside it, so distances from
    // the ends alone would miss it. For a spot, `to` falls back to the lamp itself and the segment
    // has no length.
    const isThrough = polygonEdges(corners).some(([a, b]) => from && segmentsCross(from, to, a, b))
    return ends.map((end) =>
      isThrough || pointInPolygon(end, corners) ? 0 : distanceToBoundary(end, corners),
    )
  })
  // A design without lamps gives Infinity here, so presets that hang nothing pass the distance
  // check.
  return Math.min(...distances)
}

/**
 * Starts from the room's default design and throws the refusal text, so a choice that does not fit
 * fails its test with the reason instead of an undefined design.
 */
function chosen(command: string, params: object, place: RoomPlacementContext): CeilingDesign {
  const { design, error } = applyCommand(defaultDesign(place), command, params, place)
  if (!design) throw new Error(error)
  return design
}

const SCHEMES = ['spots', 'lines', 'single-line', 'cross', 'track'] as const
/**
 * Presets and spot counts come from the product's own tables, so a new entry there is tested here
 * without further work. The schemes are written out by hand and have to be added to SCHEMES above.
 */
const choices: [command: string, params: object][] = [
  ...SCHEMES.map((scheme): [string, object] => ['setLightScheme', { scheme }]),
  ...CEILING_PRESETS.map(({ id }): [string, object] => ['setCeilingPreset', { preset: id }]),
  ...SPOT_COUNTS.map((count): [string, object] => ['setSpotCount', { count }]),
]

describe.each(choices)('%s %j', (command, params) => {
  test('keeps 20 cm from a wardrobe right under the ceiling', () => {
    for (const place of [low, high]) {
      // Each choice has to fit in both rooms, because chosen throws on a refusal.
      const design = chosen(command, params, place)
      expect(fromWardrobe(design.items)).toBeGreaterThanOrEqual(0.2)
      // Validation has to hand back an equal design: if it moved or dropped a lamp, the client
      // would get something other than what was laid out.
      expect(validateDesign(design, place).design).toEqual(design)
    }
  })
  test('minds nothing lower', () => {
    // The unfurnished room of the same size gives the expected lamps, so furniture below the limit
    // may not shift a single one.
    const { items } = chosen(command, params, empty)
    for (const place of withoutTall) expect(chosen(command, params, place).items).toEqual(items)
  })
})

// layoutItems is called here with the measured room, so its lamps take no account of the wardrobe.
// Validation must still accept them, since it checks against that same room.
test.each<[Scheme, number]>([
  ['spots', 12],
  ['lines', 6],
  ['cross', 6],
])('a design of a service that minds no wardrobe keeps its lamps: %s, %i', (scheme, spotCount) => {
  const place = room(2.7, 3)
  const items = layoutItems(scheme, place, { spotCount })
  // Makes sure that the two layouts really differ; if they were equal, the check below would prove
  // nothing about lamps placed without regard to the wardrobe.
  expect(items).not.toEqual(chosen('setLightScheme', { scheme }, place).items)
  const { design } = validateDesign({ ...defaultDesign(place), scheme, spotCount, items }, place)
  expect(design?.items).toEqual(items)
})

test('a single line beside the wardrobe keeps its length, also when it is moved', () => {
  const place = room(2.7, 5)
  const { items } = chosen('setLightScheme', { scheme: 'single-line' }, place)
  const [line] = items
  // The same room without furniture shows how long the line would be if nothing stood in its way.
  const [longer] = layoutItems('single-line', furnished(5, 3))
  if (line?.type !== 'line' || longer?.type !== 'line') throw new Error('no line')
  expect(line.length).toBeLessThan(longer.length)
  const design = { ...defaultDesign(place), scheme: 'single-line', items }
  const moved = applyCommand(
    design as CeilingDesign,
    'moveItem',
    { id: line.id, x: line.x, z: 1 },
    place,
  )
  // Only z differs from the line laid out before. A move must not lay the lamps out again, which
  // would give the line another length or put it back in the middle.
  expect(moved.design?.items).toEqual([{ ...line, z: 1 }])
})

describe('lamps look laid out for the ceiling that is left', () => {
  const along = (x: number, z: number, width: number, rotationY: number) => ({
    ...wardrobe(2.7),
    x,
    z,
    width,
    rotationY,
  })
  // The third room is 2.6 m wide with 0.6 m of wardrobe on either side, which leaves 1.4 m between
  // them. In the second, the wardrobe ends at z 2.4 and leaves a passage of 1.6 m.
  test.each<[where: string, size: [number, number], things: object[]]>([
    ['wardrobes over a corner', [4, 4], [along(1.5, 0.3, 3, 0), along(0.3, 1.8, 2.4, 90)]],
    ['one across the room', [6, 4], [along(3, 1.2, 2.4, 90)]],
    ['one on each side', [2.6, 2.2], [along(0.3, 1.1, 2.2, 90), along(2.3, 1.1, 2.2, 90)]],
  ])('%s: two lines are equally long, and a cross has no stub', (_where, size, things) => {
    const place = furnished(...size, {}, things)
    // A spot counts as length 0, so one that turns up among the lines of a cross fails the
    // comparison below.
    const lengths = (preset: string) =>
      chosen('setCeilingPreset', { preset }, place).items.map((item) =>
        item.type === 'spot' ? 0 : item.length,
      )
    const [first, second] = lengths('parallel')
    expect(first).toBe(second)
    const cross = lengths('cross')
    // The shortest line must be at least half as long as the longest: 1 m beside 2 m passes, 0.9 m
    // does not.
    expect(2 * Math.min(...cross)).toBeGreaterThanOrEqual(Math.max(...cross))
  })
  test('two lines go along a corridor, not as stubs across it', () => {
    // The cupboard covers x from 3.8 to 5.8 and z from 0 to 0.45, so 0.75 m of the corridor's 1.2
    // m stays free beside it.
    const place = furnished(6.8, 1.2, {}, [{ ...along(4.8, 0.225, 2, 0), depth: 0.45 }])
    const design = chosen('setCeilingPreset', { preset: 'parallel' }, place)
    expect(validateDesign(design, place).design).toEqual(design)
    expect(design.items).toMatchObject([
      { angle: 0, length: 2.8 },
      { angle: 0, length: 2.8 },
    ])
  })
  test('behind a whole wall of wardrobes nothing counts for the middle', () => {
    const [line] = chosen('setLightScheme', { scheme: 'single-line' }, room(2.7, 5)).items
    // The wardrobe takes x from 0 to 0.6 of a 5 m room, so the middle of what is left is (0.6 + 5)
    // / 2 = 2.8. Without this rule it would be 2.5.
    expect(line).toMatchObject({ x: 2.8, z: 1.5 })
  })
})

describe('a wardrobe in the niche of a corridor', () => {
  const corridor = (width: number) => {
    const depth = width + 1200
    // Millimetres: a corridor 4 m long with a niche 1.5 m wide and 1.2 m deep on one side.
    const plan = `0 0, 4000 0, 4000 ${width}, 2500 ${width}, 2500 ${depth}, 1000 ${depth}, 1000 ${width}, 0 ${width}`
    const spec = built({ measurement: { vertices: vertices(plan), heightMm: 2700 } })
    // Stands against the back of the niche and fills its whole width. With a corridor of 1000 mm
    // it covers z from 1.6 to 2.2, so half of the niche's depth stays free in front of it.
    const inNiche = { x: 1.75, z: depth / 1000 - 0.3, width: 1.5, rotationY: 0 }
    return designRoom(spec, [], { sceneObstacles: [{ ...wardrobe(2.7), ...inNiche }] })
  }
  // An empty list means that the preset is not offered at all. At 900 mm the track keeps its long
  // rail and loses the short one, while the cross is withdrawn.
  test.each<[preset: string, width: number, lengths: number[]]>([
    ['cross', 1000, [3.4, 0.6]],
    ['track', 1000, [3.4, 0.6]],
    ['cross', 900, []],
    ['track', 900, [3.4]],
  ])('leaves the light along the corridor: %s, %i mm wide', (id, width, lengths) => {
    const place = corridor(width)
    const offered = CEILING_PRESETS.filter((preset) => presetAvailable(preset, place))
    // Asking for a preset that is not offered would make chosen throw, so that case is turned into
    // an empty list first.
    const lamps = offered.some((preset) => preset.id === id)
      ? chosen('setCeilingPreset', { preset: id }, place).items
      : []
    expect(lamps).toMatchObject(lengths.map((length) => ({ length })))
  })
})

test('a solution without a place beside the furniture is not offered', () => {
  // The wardrobe runs along the whole 3 m wall and leaves a strip 1.1 m wide out of 1.7 m.
  const narrow = furnished(3, 1.7, {}, [{ ...wardrobe(2.7), x: 1.5, z: 0.3, rotationY: 0 }])
  const offered = CEILING_PRESETS.filter((preset) => presetAvailable(preset, narrow))
  expect(offered.map(({ id }) => id)).not.toContain('cross')
  // A scheme has no availability check of its own in applyCommand, so this text comes from
  // validateDesign and differs from the one for a preset.
  expect(
    applyCommand(defaultDesign(narrow), 'setLightScheme', { scheme: 'cross' }, narrow).error,
  ).toBe('Схема света не помещается в комнате.')
})

describe('the variants of a version', () => {
  test.each<[string, object]>([
    ['with spots', { spots: 6 }],
    ['with more of them', { spots: 12 }],
    ['with a chandelier', { spots: 6, fixturePositions: [{ x: 2, z: 1.5 }] }],
    ['with light at the edge', { led: true, spots: 0 }],
    ['with lines', { lightLines: [{}] }],
  ])('%s can be hung', (_what, project) => {
    for (const { design } of variantsForProject(project, high)) {
      if (design.items.length > 0) expect(fromWardrobe(design.items)).toBeGreaterThanOrEqual(0.2)
      expect(validateDesign(design, high).design).toEqual(design)
    }
  })
  test('have the project’s own lamps where these hang', () => {
    const places = [
      { x: 0.5, z: 0.5 },
      { x: 3, z: 2 },
    ]
    // The place at x 0.5 lies within the wardrobe's 0.6 m, yet the first variant must keep it:
    // positions given by the project are taken as they are, not laid out beside the furniture.
    const [variant] = variantsForProject({ spots: 2, fixturePositions: places }, high)
    expect(variant?.design.items).toMatchObject(places)
  })
})
