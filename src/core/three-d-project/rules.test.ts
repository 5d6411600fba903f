/*
 * Tries the rules about what fits in a room, what cuts its canvas and where its lamps hang. Small
 * helpers build either a drawn room from the default design or a measured one from a
 * specification, and each case changes just the fields that it is about. Plan places, sizes and
 * heights are in metres, while measurements go in as millimetres. The lamp tests often lay a fresh
 * layout first and then hand it back as the kept one.
 */
import { describe, expect, test } from 'vitest'
import { built, level, vertices } from '../room-spec/sample-rooms.ts'
import { linkedProjectGeometry } from '../three-d-room/index.ts'
import {
  blocksCeilingLighting,
  ceilingAt,
  ceilingCoverage,
  checkedPositionsFor,
  cutsCeiling,
  fixturePositionsFor,
  itemFitsRoom,
  keepsPlacesForClient,
  newProjectDesign,
  normaliseClientObstacle,
  openingFits,
  overlapsOpening,
  overlapsOtherItem,
  type ProjectRoom,
  perimeterEdges,
  planItems,
  rectangleContour,
  sideOfWall,
} from './index.ts'

/**
 * The count runs on through the whole file, so no two things get the same id; padding keeps each
 * id in the form of a UUID.
 */
let ids = 0
const newId = () => `00000000-0000-4000-8000-${String(++ids).padStart(12, '0')}`
const thing = (fields: object) => normaliseClientObstacle(fields, newId)
const drawn = (fields: Partial<ProjectRoom> = {}): ProjectRoom => ({
  ...newProjectDesign(),
  ...fields,
})

/** A room with a lower ceiling over its left half. */
function measured(): ProjectRoom {
  // The plan starts at its corner 0 0 and the lower zone ends at 2000 mm, so x = 2 is where the
  // ceiling steps from 2.5 to 2.7 m.
  const roomSpec = built({
    measurement: { vertices: vertices('0 0, 4000 0, 4000 3000, 0 3000'), heightMm: 2700 },
    ceilingZones: [level('low', 2500, '0 0, 2000 0, 2000 3000, 0 3000')],
  })
  return { ...linkedProjectGeometry(roomSpec, { newId }), obstacles: [], roomSpec }
}

describe('things under the ceiling', () => {
  const room = drawn({ height: 2.72 })
  // Under 2.72 m a wardrobe of 2.7 m leaves 0.02 m and cuts the canvas, one of 2.6 m leaves 0.12 m
  // and doesn't. A box blocks lamps without cutting anything, but only while it stands inside the
  // room.
  test.each([
    ['a wardrobe up to it', { type: 'wardrobe', height: 2.7 }, true, true],
    ['a lower wardrobe', { type: 'wardrobe', height: 2.6 }, false, false],
    ['a box', { type: 'box' }, false, true],
    ['a box half outside', { type: 'box', x: 2.4 }, false, false],
    ['a sofa', { type: 'sofa' }, false, false],
  ])('%s', (_what, fields, cuts, blocks) => {
    const item = thing(fields)
    expect([cutsCeiling(room, item), blocksCeilingLighting(room, item)]).toEqual([cuts, blocks])
  })

  // The limit itself still fits: the cabinet's top may touch the ceiling, and one centimetre less
  // is too low.
  test.each([
    [2.2, true],
    [2.19, false],
  ])('a cabinet up to 2.2 m in a room of %d m', (height, fits) =>
    expect(itemFitsRoom(drawn({ height }), thing({ type: 'kitchen_wall' }))).toBe(fits),
  )

  test('the canvas goes round a wardrobe; a chair may stand under a shelf on the wall', () => {
    const wardrobe = thing({ type: 'wardrobe', height: 2.7 })
    expect(ceilingCoverage(drawn({ obstacles: [wardrobe] }))).toMatchObject({
      fullArea: 20,
      cutArea: expect.closeTo(0.72),
    })
    const shelf = thing({ type: 'kitchen_wall' })
    // Neither thing is given a place, so both stand at the default one: only their heights keep
    // them apart.
    expect(overlapsOtherItem(drawn({ obstacles: [shelf] }), thing({ type: 'chair' }))).toBe(false)
    expect(overlapsOtherItem(drawn({ obstacles: [wardrobe] }), wardrobe)).toBe(true)
    // The index tells which entry is the item itself; without it, as in the line above, a thing
    // already in the room collides with itself.
    expect(overlapsOtherItem(drawn({ obstacles: [wardrobe] }), wardrobe, 0)).toBe(false)
  })
})

test('a measured room has the lowest ceiling over a whole item, and edges at each height', () => {
  const room = measured()
  expect(ceilingAt(room, { x: 3, z: 1 })).toBe(2.7)
  // This item reaches from x = 1.8 to 2.8, across the step at 2, so the lower height counts
  // although its middle lies under the higher one.
  expect(ceilingAt(room, { x: 2.3, z: 1, width: 1, depth: 0.5 })).toBe(2.5)
  expect(new Set(perimeterEdges(room).map(({ height }) => height))).toEqual(new Set([2.5, 2.7]))
  expect(ceilingCoverage(room)).toMatchObject({ fullArea: expect.closeTo(12), cutArea: 0 })
  expect(planItems(room)).toEqual([])
})

test('the canvas around a column has the area that the estimate bills', () => {
  const measurement = {
    vertices: vertices('0 0, 3950 0, 3950 3100, 0 3100'),
    cutouts: [{ id: 'c', shape: 'rect', xMm: 1500, yMm: 1500, widthMm: 400, heightMm: 400 }],
  }
  const room = { ...measured(), roomSpec: built({ measurement }) }
  // 3.95 × 3.1 = 12.245 m², less 0.4 × 0.4 = 0.16 for the column. The contour is still that of the
  // 4 × 3 m room, so the area has to come from the specification.
  expect(ceilingCoverage(room).materialArea).toBe(12.085)
})

test('walls are counted as they were measured, and an arc once', () => {
  const bay = vertices('0 0, 4000 0, 4000 3000, 0 3000', { 0: [500, 'out'] })
  const roomSpec = built({ measurement: { vertices: bay, heightMm: 2700 } })
  const { contour } = linkedProjectGeometry(roomSpec)
  // Three walls are straight and give one side each; all other sides of the contour are pieces of
  // the arc.
  const pieces = contour.length - 3
  // Typed numbers count from 1: wall 2 is the first side after the arc's pieces. A number past the
  // last wall gives the last, and text that is no number gives the first.
  expect(['1', 2, 4, 9, 'x'].map((typed) => sideOfWall({ contour, roomSpec }, typed))).toEqual([
    0,
    pieces,
    pieces + 2,
    pieces + 2,
    0,
  ])
  // With no specification, the sides of the contour are counted themselves, arc pieces included.
  expect(sideOfWall({ contour }, 5)).toBe(4)
})

describe('doors and windows', () => {
  const at = (offset: number) =>
    ({
      id: `${offset}`,
      type: 'window',
      wallIndex: 1,
      offset,
      width: 1,
      height: 1,
      sill: 1,
    }) as const
  // Both are 1 m wide, so at 1 m from each other they merely touch, which is allowed; at 0.9 m
  // they share 0.1 m.
  test.each([
    [2, false],
    [1.9, true],
  ])('one at 1 m and one at %d m', (offset, overlap) =>
    expect(overlapsOpening(at(offset), [at(1)])).toBe(overlap),
  )
  test('keep away from corners and ceiling', () => {
    const room = { contour: rectangleContour(4, 3), height: 2.7 }
    expect(openingFits(at(0.6), room)).toBe(true)
    expect(openingFits(at(0.5), room)).toBe(false)
    // Sill and height make 2 m, and the 0.04 m left under this ceiling is less than the margin.
    expect(openingFits(at(1.5), { ...room, height: 2.04 })).toBe(false)
    expect(openingFits({ ...at(1.5), wallIndex: 4 }, room)).toBe(false)
  })
})

describe('lamps', () => {
  const lay = (room: ProjectRoom, count: number, kept: { x: number; z: number }[] = []) =>
    fixturePositionsFor(room, { kept, count })

  test('spread to the corners first', () => {
    const [first, second, ...rest] = lay(drawn(), 4)
    expect(first).toEqual({ x: -2.08, z: -1.44 })
    expect(second).toEqual({ x: 2.08, z: 1.44 })
    // Signs are dropped because only the distance from the middle matters here, not which side is
    // filled first.
    expect(rest.map(({ x, z }) => [Math.abs(x), Math.abs(z)])).toEqual([
      [0.97, 1.44],
      [0.97, 1.44],
    ])
  })
  test.each([
    [2.4, 3, 10, 10],
    [1.2, 5, 8, 8],
    [1.2, 3, 6, 6],
    [2, 2, 8, 8],
    [6, 6, 10, 10],
    [1.5, 1.5, 10, 4], // No fifth lamp finds a place.
    [1, 2, 4, 3],
  ])('%d × %d m: of %d chosen ones %d hang', (width, length, chosen, hang) =>
    expect(lay(drawn({ contour: rectangleContour(width, length) }), chosen)).toHaveLength(hang),
  )
  test('stay where they are until something is in their way', () => {
    // Pulled in by a tenth, these places differ from any that a fresh layout gives, so getting
    // them back shows that they were kept.
    const kept = lay(drawn(), 4).map(({ x, z }) => ({ x: x * 0.9, z: z * 0.9 }))
    expect(lay(drawn(), 4, kept)).toEqual(kept)
    const wardrobe = thing({ type: 'wardrobe', height: 2.7, x: kept[0]?.x, z: kept[0]?.z })
    expect(lay(drawn({ obstacles: [wardrobe] }), 4, kept)).not.toEqual(kept)
  })
  test('new ones keep off a wardrobe that ends right under the ceiling; kept ones wait for a new layout', () => {
    const wish = { kept: lay(drawn(), 4), count: 4 }
    const [x, z] = [wish.kept[0]?.x, wish.kept[0]?.z]
    const furnished = (height: number) =>
      drawn({ obstacles: [thing({ type: 'wardrobe', height, x, z })] })
    // At 2.54 m the wardrobe under the first lamp changes nothing; one centimetre more and a fresh
    // layout gives that place up.
    expect(lay(furnished(2.54), 4)).toEqual(wish.kept)
    expect(lay(furnished(2.55), 4)).not.toContainEqual(wish.kept[0])
    // The same wish has two answers: one function leaves the kept lamps hanging, the other lays
    // them anew.
    expect(fixturePositionsFor(furnished(2.55), wish)).toEqual(wish.kept)
    expect(checkedPositionsFor(furnished(2.55), wish)).toEqual(lay(furnished(2.55), 4))
  })
  test('new ones stay out of a deep curtain niche, and move out of one that is new to them', () => {
    const curtainNiche = { wallIndex: 0, depth: 0.8, drop: 0.1 }
    const room = { ...drawn(), curtainNiche }
    const [wall] = room.contour
    const lamps = lay(room, 6)
    expect(lamps).toHaveLength(6)
    // The first corner stands for the whole wall of the niche, which runs along x, so the
    // difference in z is the distance from it.
    for (const { z } of lamps) expect(z - (wall?.z ?? 0)).toBeGreaterThan(curtainNiche.depth)
    expect(checkedPositionsFor(room, { kept: lay(drawn(), 6), count: 6 })).toEqual(lamps)
  })
  test('a client has them in their places until a lower ceiling comes near a wardrobe', () => {
    const contour = rectangleContour(3.3, 1.6)
    const obstacles = [thing({ type: 'wardrobe', height: 2.5, x: 0.2, z: -0.3 })]
    const room = { ...newProjectDesign(), contour, obstacles, spots: 8 }
    const design = { ...room, fixturePositions: lay(room, 8) }
    const keepsPlaces = (height: number) => keepsPlacesForClient({ ...design, height })
    // The lamps were laid once and only the height changes: 2.6 m leaves 0.1 m above the wardrobe.
    // Back at 2.7 m the answer is yes again, as nothing is remembered between calls.
    expect([2.7, 2.6, 2.7].map(keepsPlaces)).toEqual([true, false, true])
  })
  test('a chandelier hangs in the middle, or as near to it as can be', () => {
    const wish = { kept: [], count: 6, category: 'chandelier' }
    // Six are asked for, yet a chandelier gets a single place.
    expect(fixturePositionsFor(drawn(), wish)).toEqual([{ x: 0, z: 0 }])
    const box = thing({ type: 'box' })
    const [place] = fixturePositionsFor(drawn({ obstacles: [box] }), wish)
    expect(Math.abs(place?.z ?? 0)).toBeGreaterThan(0.5)
  })
})
