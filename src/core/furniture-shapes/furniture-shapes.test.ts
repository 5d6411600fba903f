/*
 * Checks the boxes that furniture is drawn from, the rules for collisions and walking, the looks
 * of parts, and the last steps to a mesh. Plain items at the origin go through describeFurniture,
 * and the parts that come back are counted by role or measured by their bounds. Real three.js
 * geometry is built only for the mesh tests, and nothing is rendered. Pieces shared between cases
 * are moved by copying them, so the cases don't depend on their order.
 */
import { BoxGeometry, Mesh, MeshBasicMaterial } from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { describe, expect, test } from 'vitest'
import {
  batchFurnitureGeometry,
  blocksWalking,
  describeFurniture,
  FURNITURE_LABELS,
  FURNITURE_TYPES,
  type FurnitureItem,
  type FurniturePart,
  finishFurnitureGeometry,
  furnitureOverlaps,
  furniturePartAppearance,
  furniturePartBounds,
  furnitureTextureData,
} from './index.ts'

/**
 * Takes width, depth, height in this order, while a part's size has the height second. The cast
 * admits partial items, and members of `more` win over the defaults.
 */
const item = (type: string, width: number, depth: number, height: number, more = {}) =>
  ({ type, x: 0, z: 0, width, depth, height, elevation: 0, rotationY: 0, ...more }) as FurnitureItem

const count = (parts: FurniturePart[], role: string) =>
  parts.filter((part) => part.role === role).length

/**
 * Lowest and highest end of all parts along one axis. Rounding to a micrometre removes
 * floating-point noise, so that the results can be compared exactly. Without parts it gives
 * Infinity and -Infinity.
 */
const extent = (parts: FurniturePart[], axis: 0 | 1 | 2) => {
  const ends = parts.flatMap((part) => {
    const half = furniturePartBounds(part)[axis] / 2
    return [part.at[axis] - half, part.at[axis] + half]
  })
  return [Math.min(...ends), Math.max(...ends)].map((value) => Number(value.toFixed(6)))
}

describe('every kind of furniture', () => {
  test.each(FURNITURE_TYPES)('%s fills its footprint and never leaves it', (type) => {
    expect(FURNITURE_LABELS[type]).toBeTruthy()
    // A long low piece, a narrow tall one, and the smallest width and depth that describeFurniture
    // works with, where fixed sizes such as handles have to be cut.
    for (const [width, depth, height] of [
      [2.2, 0.9, 0.85],
      [0.4, 0.3, 2.5],
      [0.05, 0.05, 0.05],
    ] as const) {
      const parts = describeFurniture(item(type, width, depth, height))
      expect(parts.length).toBeGreaterThan(0)
      // The sizes are put in the order x, y, z here. Height is measured from the floor, the other
      // two from the centre.
      for (const [axis, size] of [width, height, depth].entries()) {
        const [from = 0, to = 0] = extent(parts, axis as 0 | 1 | 2)
        expect(from).toBeGreaterThanOrEqual(axis === 1 ? 0 : -size / 2)
        expect(to).toBeLessThanOrEqual(axis === 1 ? size : size / 2)
      }
    }
  })
})

describe('the ceiling cuts what stands under it', () => {
  // `heights` is the expected lowest and highest point; null means that no part may be left. The
  // wall cabinet would reach 2.2 m and keeps 0.45 m under a ceiling of 2 m. A box hangs from the
  // ceiling, so 0.25 m under 2.7 m starts at 2.45 m, and one of no height starts at the ceiling
  // itself and is dropped.
  const cases: [what: string, piece: FurnitureItem, ceiling: number, heights: number[] | null][] = [
    ['a tall wardrobe', item('wardrobe', 1.2, 0.6, 2.6), 2.5, [0, 2.5]],
    ['a wall cabinet', item('shelf', 1, 0.3, 0.65, { elevation: 1.55 }), 2, [1.55, 2]],
    ['a piece above the ceiling', item('tv', 1, 0.1, 0.6, { elevation: 2.5 }), 2.5, null],
    ['a box hanging from it', item('box', 1, 0.3, 0.25), 2.7, [2.45, 2.7]],
    ['a box higher than the room', item('box', 1, 0.3, 3), 2.7, [0, 2.7]],
    ['a box of no height', item('box', 1, 0.3, 0), 2.7, null],
    ['a box without any ceiling', item('box', 1, 0.3, 0.25), Number.POSITIVE_INFINITY, [0, 0.25]],
  ]
  test.each(cases)('%s', (_what, piece, ceiling, heights) => {
    const parts = describeFurniture(piece, { ceiling })
    if (heights) expect(extent(parts, 1)).toEqual(heights)
    else expect(parts).toEqual([])
  })
})

describe('a piece has as many parts as one would build', () => {
  // Many sizes sit close to a limit, so that a changed rule shows up as another count. Metal
  // covers handles and legs alike: the stand has 3 and 4. The island of 0.71 m has one handle and
  // the rim; at 0.70 m it has just the handle, because the width must exceed 0.7.
  const cases: [what: string, piece: FurnitureItem, role: string, parts: number][] = [
    ['a long sofa: 3 seats with their backs', item('sofa', 2.2, 0.9, 0.85), 'seam', 3],
    ['a shorter one: 2', item('sofa', 2.1, 0.9, 0.85), 'seam', 2],
    ['an armchair: 1', item('armchair', 0.85, 0.85, 0.9), 'seam', 1],
    ['a wardrobe of 1.2 m: a pair of doors', item('wardrobe', 1.2, 0.6, 2.4), 'metal', 2],
    ['a stand of 1.8 m: 3 doors and 4 legs', item('tvstand', 1.8, 0.4, 0.5), 'metal', 7],
    ['a double bed: 2 pillows', item('bed', 1.6, 2, 0.9), 'pillow', 2],
    ['a shelf of 1.8 m: 2 sides and 6 boards', item('shelf', 0.8, 0.3, 1.8), 'body', 8],
    [
      'glazed cabinets: a pane for each door',
      item('kitchen_wall', 2.4, 0.35, 0.7, { templateId: 'kitchen-wall-glass' }),
      'glass',
      4,
    ],
    ['plain ones: none', item('kitchen_wall', 2.4, 0.35, 0.7), 'glass', 0],
    [
      'an island for a sink: its rim and the door handle',
      item('kitchen_island', 0.71, 0.41, 0.9),
      'metal',
      2,
    ],
    ['too narrow for a sink: the handle', item('kitchen_island', 0.7, 0.41, 0.9), 'metal', 1],
    ['a television shows its screen', item('tv', 1.2, 0.06, 0.7), 'screen', 1],
  ]
  test.each(cases)('%s', (_what, piece, role, parts) =>
    expect(count(describeFurniture(piece), role)).toBe(parts),
  )
})

test.each([
  ['tv', 'screen'],
  ['fridge', 'gap'],
  ['air_conditioner', 'gap'],
])('the front of a %s lies behind what is on it', (type, role) => {
  const parts = describeFurniture(item(type, 1.2, 0.1, 0.7))
  // The front looks towards −z, so the smallest z of the parts with this role is their front face.
  const frontOf = (name: string) =>
    extent(
      parts.filter((part) => part.role === name),
      2,
    )[0] ?? 0
  expect(frontOf('body') - frontOf(role)).toBeCloseTo(0.004)
  // Half the depth of 0.1 m: the detail itself ends flush with the footprint, and the body has to
  // step back for it.
  expect(frontOf(role)).toBe(-0.05)
})

describe('collisions', () => {
  const wardrobe = item('wardrobe', 1, 0.6, 2.4)
  const table = item('dining_table', 1.6, 0.9, 0.75)
  // Turned round, the chair has its back towards −z. At z = -0.36 its rear edge is at -0.585,
  // outside the table's edge at -0.45, though the footprints still overlap. At -0.2 the rear edge
  // is at -0.425, and the back runs into the table top.
  const chair = item('chair', 0.45, 0.45, 0.9, { rotationY: 180 })
  const cases: [how: string, a: FurnitureItem, b: FurnitureItem, overlap: boolean][] = [
    ['side by side', wardrobe, { ...wardrobe, x: 1 }, false],
    ['a centimetre in each other', wardrobe, { ...wardrobe, x: 0.99 }, true],
    [
      'a wall cabinet on top of a base unit',
      item('kitchen_base', 1, 0.6, 0.9),
      item('kitchen_wall', 1, 0.6, 0.7, { elevation: 0.899 }),
      false,
    ],
    ['a chair under the table', table, { ...chair, z: -0.36 }, false],
    ['its back against the table', table, { ...chair, z: -0.2 }, true],
    ['the same chair in a sofa', item('sofa', 1.6, 0.9, 0.75), { ...chair, z: -0.36 }, true],
  ]
  // Both orders are tried, because the chair may be either argument.
  test.each(cases)('%s', (_how, a, b, overlap) => {
    expect(furnitureOverlaps(a, b)).toBe(overlap)
    expect(furnitureOverlaps(b, a)).toBe(overlap)
  })
  test('one walks under what hangs higher than 1.65 m, and under every ceiling box', () => {
    expect(blocksWalking(item('tv', 1, 0.1, 0.6, { elevation: 1.64 }))).toBe(true)
    expect(blocksWalking(item('tv', 1, 0.1, 0.6, { elevation: 1.65 }))).toBe(false)
    // This box would stand on the floor, as no ceiling is given; it is let through for its type
    // alone.
    expect(blocksWalking(item('box', 1, 1, 2.5))).toBe(false)
  })
})

describe('looks', () => {
  // The cast hides that a piece may lack the role; the part is then undefined and the test breaks
  // where it is used.
  const partOf = (type: string, role: string) => {
    const part = describeFurniture(item(type, 2, 0.8, 0.9)).find((one) => one.role === role)
    return part as FurniturePart
  }
  test('an upholstered body is cloth, a cupboard wood, a fridge neither', () => {
    const look = (type: string) => furniturePartAppearance({ type }, partOf(type, 'body'))
    expect(look('sofa')).toMatchObject({ texture: 'fabric', roughness: 0.94, segments: 1 })
    expect(look('wardrobe')).toMatchObject({ texture: 'wood', roughness: 0.6, radius: 0.006 })
    expect(look('fridge')).toMatchObject({ texture: null, color: '#b9bdbd' })
  })
  test('a curtain rail has the colour that was chosen, and no shine of steel', () => {
    const [rail] = describeFurniture(item('curtain_rail', 2, 0.2, 0.2))
    // Without a first part the look stays undefined, which fails the match below.
    const look = rail && furniturePartAppearance({ type: 'curtain_rail', color: '#aa8844' }, rail)
    expect(look).toMatchObject({ color: '#aa8844', metalness: 0, texture: null })
  })
  test('cushions are a little lighter; broken colours fall back', () => {
    // Black becoming #141414 means a step of 8 % towards white. The same step turns the sofa's own
    // #718397 into #7c8d9f, which shows that the fallback colour is lightened as well.
    const cushion = partOf('sofa', 'cushion')
    expect(furniturePartAppearance({ type: 'sofa', color: '#000000' }, cushion).color).toBe(
      '#141414',
    )
    expect(furniturePartAppearance({ type: 'sofa', color: 'url(x)' }, cushion).color).toBe(
      '#7c8d9f',
    )
    // Three digits aren't taken as a colour, so the worktop gets WORKTOP_COLOR.
    const top = partOf('kitchen_base', 'top')
    expect(furniturePartAppearance({ type: 'kitchen_base', topColor: '#fff' }, top).color).toBe(
      '#e6e3db',
    )
  })
  test('cloth and wood have the same pixels everywhere', () => {
    // Reads the red of the first four pixels, four bytes apart. The second fabric shade is 124,
    // plus 0 from chance, plus 3 for the odd position.
    const firstShades = (kind: string) => [0, 4, 8, 12].map((at) => furnitureTextureData(kind)[at])
    expect(firstShades('fabric')).toEqual([124, 127, 130, 135])
    expect(firstShades('wood')).toEqual([247, 248, 250, 251])
    expect(furnitureTextureData('wood', 4)).toHaveLength(64)
  })
})

describe('meshes', () => {
  const leg: FurniturePart = {
    shape: 'box',
    role: 'body',
    size: [0.04, 0.4, 0.04],
    at: [0, 0.2, 0],
    taper: 0.72,
  }
  test('a leg gets thinner towards the floor, its pattern keeps its size', () => {
    const geometry = new BoxGeometry(...leg.size)
    finishFurnitureGeometry(geometry, leg, { texture: 'wood', grain: 'vertical' })
    const { position, normal, uv } = geometry.attributes as Record<
      string,
      { array: ArrayLike<number> }
    >
    // The geometry lies around the origin, so the sign of y tells the ends apart. The lower one
    // has to measure 0.72 of 0.04 m.
    const widths = { top: 0, bottom: 0 }
    const corners = Array.from(position?.array ?? [])
    for (let start = 0; start < corners.length; start += 3) {
      const end = (corners[start + 1] ?? 0) > 0 ? 'top' : 'bottom'
      widths[end] = Math.max(widths[end], 2 * Math.abs(corners[start] ?? 0))
    }
    expect(widths.top).toBeCloseTo(0.04, 6)
    expect(widths.bottom).toBeCloseTo(0.0288, 6)
    // The first vertex belongs to a side face, which looks slightly down once the leg narrows
    // towards the floor.
    expect(normal?.array[1]).toBeLessThan(0)
    // Half the height, 0.2 m, times 1.5 repeats of wood in a metre.
    expect(Math.max(...Array.from(uv?.array ?? []))).toBeCloseTo(0.3, 6)
  })
  test('one mesh for each material, placed where its parts stood', () => {
    const [wood, metal] = [new MeshBasicMaterial(), new MeshBasicMaterial()]
    const meshes = [wood, metal, wood].map((material, index) => {
      const mesh = new Mesh(new BoxGeometry(1, 1, 1), material)
      mesh.position.x = index * 10
      return mesh
    })
    // Wood is met first and again last: its batch holds the cubes at 0 and 20, so its bounds end
    // at 20.5. Materials keep the order in which they first appear.
    const batches = batchFurnitureGeometry(meshes, mergeGeometries)
    expect(batches.map(({ material }) => material)).toEqual([wood, metal])
    expect(batches[0]?.geometry.boundingBox?.max.x).toBeCloseTo(20.5, 6)
    // Two meshes have to share the material here, since a single geometry is passed on without
    // merging.
    expect(() =>
      batchFurnitureGeometry(
        [0, 1].map(() => new Mesh(new BoxGeometry(), wood)),
        () => null,
      ),
    ).toThrow('Incompatible furniture geometry')
  })
})
