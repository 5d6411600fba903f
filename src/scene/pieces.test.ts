// The pieces that stand in a room, built without a graphics card.

import {
  Box3,
  BoxGeometry,
  Group,
  type Material,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  Raycaster,
  Texture,
  Vector3,
} from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { describe, expect, test } from 'vitest'
import { FURNITURE_TYPES } from '../core/furniture-shapes/index.ts'
import { itemCorners } from '../core/plan-items.ts'
import { ceilingPolygons } from '../core/room-spec/levels.ts'
import { type Box, boxOf, gridOver, pointInPolygon } from '../core/room-spec/polygons.ts'
import { built, cutout, vertices } from '../core/room-spec/sample-rooms.ts'
import type { PlanPoint } from '../core/room-spec/types.ts'
import { templateFor } from '../core/three-d-project/index.ts'
import { ceilingCutouts } from '../core/three-d-room/cutouts.ts'
import { buildCeilingSheet, buildShafts } from './ceiling-sheet.ts'
import { disposeTree, shareTexture } from './disposal.ts'
import { buildBar, inwardOf, joinBars, squareBar } from './edge-bars.ts'
import { buildFurniture, buildStandingFurniture } from './furniture.ts'
import { library } from './library.ts'
import { litMaterial } from './lit-material.ts'
import { mergeMeshes } from './merging.ts'
import { copyModel, createModels } from './models.ts'
import { buildRollerBlindMeshes } from './roller-blinds.ts'
import { createPixelRatio } from './view/pixel-ratio.ts'

/**
 * The corners run along x first and then along z, so a reversed list is the same square wound the
 * other way.
 */
const square = (x: number, z: number, size: number) => [
  { x, z },
  { x: x + size, z },
  { x: x + size, z: z + size },
  { x, z: z + size },
]

/** How many sheets hang over this place. */
function seenAbove({ x, z }: PlanPoint, sheets: readonly Mesh[]): number {
  // The ray starts on the floor, and each triangle it meets counts, so two overlapping pieces of
  // one mesh give 2. The raycaster heeds the material's side: with a one-sided material a sheet
  // that faces up is not counted.
  const up = new Raycaster(new Vector3(x, 0, z), new Vector3(0, 1, 0))
  return up.intersectObjects([...sheets]).length
}

/** Who looks up anywhere in this box sees canvas, or is below a hole. */
function expectHoles(sheets: readonly Mesh[], box: Box, holes: readonly PlanPoint[][]) {
  for (const place of gridOver(box, 40)) {
    // Compared in both directions: a hole covered by canvas fails just as a gap in the canvas
    // does. The message names the failing place.
    const isHole = holes.some((hole) => pointInPolygon(place, hole))
    expect(seenAbove(place, sheets) > 0, `${place.x} ${place.z}`).toBe(!isHole)
  }
}

describe('the stretched ceiling', () => {
  // The last two holes share edges with the outline from 0 to 4: one lies along x = 0, the other
  // reaches the corner at 4 4. Such a hole opens the outline instead of lying inside it.
  const holes: [where: string, hole: { x: number; z: number }[]][] = [
    ['in the middle', square(1, 1, 1)],
    ['wound the other way', square(1, 1, 1).reverse()],
    ['on a wall', square(0, 1, 1)],
    ['in a corner', square(3, 3, 1)],
  ]
  for (const [where, hole] of holes)
    test(`a hole ${where} is cut out`, () => {
      const polygon = square(0, 0, 4)
      const piece = { height: 2.7, polygon, holes: [hole] }
      const sheets = buildCeilingSheet([piece], new MeshBasicMaterial())
      expectHoles(sheets, boxOf(polygon), [hole])
    })

  test('a room with three pipes and a wardrobe round one of them has canvas everywhere else', () => {
    // The plan's numbers are millimetres and the wardrobe's are metres, so the pipe at 800 250
    // falls within the wardrobe at 0.8 0.3.
    const pipes = [
      cutout('circle', '3050 2950', '60 × 60'),
      cutout('circle', '1650 1000', '120 × 120'),
      cutout('circle', '800 250', '290 × 290'),
    ]
    const corners = vertices('0 0, 3750 0, 3750 3700, 0 3700')
    const spec = built({ measurement: { vertices: corners, cutouts: pipes } })
    const wardrobe = { type: 'wardrobe', x: 0.8, z: 0.3, width: 0.6, depth: 0.6, height: 2.7 }
    const { pieces } = ceilingCutouts(ceilingPolygons(spec), [wardrobe])
    const sheets = buildCeilingSheet(pieces, new MeshBasicMaterial())
    // The wardrobe and its pipe overlap in this list. That does no harm, since a place counts as a
    // hole as soon as one polygon contains it.
    const holes = [itemCorners(wardrobe), ...spec.cutouts.map(({ polygon }) => polygon)]
    expectHoles(sheets, spec.bounds, holes)
  })

  test('a piece lies over its neighbour: the sky would shine through where they only meet', () => {
    const pieces = [0, 2].map((x) => ({ height: 2.7, polygon: square(x, 0, 2), holes: [] }))
    const sheets = buildCeilingSheet(pieces, new MeshBasicMaterial())
    // The pieces meet at x = 2. A tenth of a millimetre to either side both are seen, a whole
    // millimetre away one is: the overlap must exist, but stay too narrow to notice.
    const counts = [1.999, 1.9999, 2.0001, 2.001].map((x) => seenAbove({ x, z: 1 }, sheets))
    expect(counts).toEqual([1, 2, 2, 1])
  })

  test('one mesh for each height, hung below it', () => {
    // Three squares side by side, from 0 to 2, 2 to 4 and 4 to 6, with the odd height in the
    // middle, so the two that belong together do not touch.
    const pieces = [2.7, 2.5, 2.7].map((height, index) => ({
      height,
      polygon: square(index * 2, 0, 2),
      holes: [],
    }))
    const sheets = buildCeilingSheet(pieces, () => new MeshBasicMaterial(), { below: 0.02 })
    expect(sheets.map(({ position }) => position.y)).toEqual([2.68, 2.48])
    // Looking up at the middle of each square shows which mesh holds it: 1 and 5 hang at 2.68, 3
    // hangs at 2.48.
    const seen = sheets.map((sheet) => [1, 3, 5].filter((x) => seenAbove({ x, z: 1 }, [sheet])))
    expect(seen).toEqual([[1, 5], [3]])
    // Given a function instead of a material, the sheets of different heights must not end up with
    // the same one.
    expect(sheets[0]?.material).not.toBe(sheets[1]?.material)
  })

  test('through a cut-out nobody looks into the sky, from whatever side', () => {
    const hole = square(0, 0, 0.5)
    // The walls must face the inside of the shaft whichever way the cut-out is wound, or a
    // one-sided material would let the look pass through them.
    for (const polygon of [hole, hole.toReversed()]) {
      const shafts = buildShafts([{ polygon, height: 2.7 }], new MeshBasicMaterial(), {
        below: 0.1,
      })
      // `normalize` changes the vector it is called on, so every call is given a new one.
      const sees = (from: Vector3, way: Vector3) =>
        new Raycaster(from, way.normalize()).intersectObjects(shafts).length > 0
      // The eye is in the middle of the hole, 0.1 below the ceiling. Straight up (0 0) it must
      // meet a lid; with 1 0 it reaches the wall after 0.25 m, only 0.025 m higher, so the walls
      // have to begin low enough.
      for (const x of [-1, -0.2, 0, 0.2, 1])
        for (const z of [-1, 0, 1])
          expect(sees(new Vector3(0.25, 2.6, 0.25), new Vector3(x, 0.1, z)), `${x} ${z}`).toBe(true)
      // A mirror looks down through it from above.
      expect(sees(new Vector3(0.25, 4, 0.25), new Vector3(0, -1, 0))).toBe(false)
    }
  })
})

test('every kind of furniture stands within its footprint, in a few meshes', () => {
  for (const type of FURNITURE_TYPES) {
    const { width, depth, height, elevation } = templateFor(type)
    // After a quarter turn the depth lies along x and the width along z, which is why the limits
    // below look swapped.
    const group = buildFurniture(
      { type, x: 2, z: 1, width, depth, height, elevation, rotationY: 90 },
      { ceiling: 2.7 },
    )
    const { min, max } = new Box3().setFromObject(group)
    const slack = 0.001
    expect(min.x, type).toBeGreaterThanOrEqual(2 - depth / 2 - slack)
    expect(max.x, type).toBeLessThanOrEqual(2 + depth / 2 + slack)
    // One digit allows 0.05 m of difference: the furniture has to fill its width nearly, not to
    // the millimetre.
    expect(max.z - min.z, type).toBeCloseTo(width, 1)
    expect(max.y, type).toBeLessThanOrEqual(2.7 + slack)
    // Each mesh costs at least one draw call, so a new kind of furniture has to share its
    // materials among its parts.
    expect(group.children.length, type).toBeLessThanOrEqual(6)
  }
})

test('nobody takes hold of a shadow beside its furniture', () => {
  const sofa = { type: 'sofa', x: 2, z: 1, width: 2, depth: 1, height: 0.8 }
  const group = buildStandingFurniture(sofa, { ceiling: 2.7 })
  // The raycaster reads the world matrices, which nothing has worked out yet because the group was
  // never drawn.
  group.updateMatrixWorld()
  const hits = (x: number) =>
    new Raycaster(new Vector3(x, 2, 1), new Vector3(0, -1, 0)).intersectObject(group).length > 0
  // The sofa reaches from x = 1 to 3, so 2.9 lies on it and 3.1 beside it. The box in the next
  // check ends at 3.22: the shadow is really there at 3.1, and yet the ray passes it by.
  expect([hits(2.9), hits(3.1)]).toEqual([true, false])
  expect(new Box3().setFromObject(group).max.x).toBeCloseTo(3.22)
})

test('a blind is one mesh for each material; rolled up it has no cloth', () => {
  const parent = new Group()
  const position = { x: 1, z: 0 }
  const place = { openingId: 'w', width: 0.8, top: 2.3, position, a: position, angle: 0 }
  // A height of 0.05 is the limit at which a blind counts as rolled up, so the second one has no
  // rows of cloth at all.
  const panels = [1, 0.05].map((height) => ({ ...place, height, inward: { x: 0, z: 1 } }))
  buildRollerBlindMeshes(library, panels, { parent, mergeGeometries })
  // Three are metal, cloth and gauze; the cassette and the bottom bar share the metal, which is
  // the one mesh left on the rolled-up blind.
  expect(parent.children.map(({ children }) => children.length)).toEqual([3, 1])
  const { min, max } = new Box3().setFromObject(parent.children[0] as Group)
  // The cassette begins at the top, 2.3, and the bottom bar ends one height below it, at 1.3.
  expect([min.y, max.y].map((y) => y.toFixed(3))).toEqual(['1.300', '2.300'])
  expect(parent.children[0]?.userData.passClass).toBe('furniture')
})

test('a bar runs along its wall and stands out into the room', () => {
  const outline = square(0, 0, 4)
  // The side on which the room lies has to come from the whole outline, since one edge alone does
  // not tell it.
  for (const points of [outline, [...outline].reverse()]) {
    const edge = { a: points[0] as never, b: points[1] as never }
    const inward = inwardOf(edge, points)
    const bar = buildBar(squareBar({ ...edge, inward }, 0.05, 0.1, 0.05), new MeshBasicMaterial())
    const { min } = new Box3().setFromObject(bar as Mesh)
    // In the first round the edge lies on z = 0, so a bar on the wrong side of it would show as a
    // minimum below zero.
    expect(min.toArray().every((value) => value > -0.001)).toBe(true)
  }
  const [a, b] = [
    { x: 0, z: 0 },
    { x: 0.004, z: 0 },
  ]
  // An edge of 4 mm yields null instead of a mesh, so whoever builds bars has to expect that.
  expect(buildBar({ a, b, y0: 0, y1: 1, depth: 0.1 }, new MeshBasicMaterial())).toBeNull()
})

test('bars meet round a corner that stands into the room', () => {
  // An L-shaped room: five of its corners point outwards, and the one at 2 2 stands into the room.
  const outline = [
    ...[0, 4].map((x) => ({ x, z: 0 })),
    ...[4, 2].map((x) => ({ x, z: 2 })),
    ...[2, 0].map((x) => ({ x, z: 4 })),
  ]
  const edges = outline.map((a, index) => ({ a, b: outline[(index + 1) % 6] as typeof a }))
  const bars = edges.map((edge) =>
    squareBar({ ...edge, inward: inwardOf(edge, outline) }, 0.05, 0.1, 0.05),
  )
  // At the five outward corners the ends stay on the outline. Round the corner at 2 2 both bars
  // grow, one to x = 1.9 and the other from z = 1.9, or a notch would be left between them.
  const ends = joinBars(bars).map(({ a, b }) => [a.x, a.z, b.x, b.z].map((m) => m.toFixed(1)))
  expect(ends.map((end) => end.join(' '))).toEqual([
    '0.0 0.0 4.0 0.0',
    '4.0 0.0 4.0 2.0',
    '4.0 2.0 1.9 2.0', // The bar goes on to the next one's face.
    '2.0 1.9 2.0 4.0',
    '2.0 4.0 0.0 4.0',
    '0.0 4.0 0.0 0.0',
  ])
})

test('meshes that only their places tell apart become one and keep their common marks', () => {
  const [white, dark] = [new MeshBasicMaterial(), new MeshBasicMaterial()]
  const parent = new Group()
  const add = (material: MeshBasicMaterial, x: number, userData: object) => {
    const mesh = new Mesh(new BoxGeometry(), material)
    mesh.position.x = x
    Object.assign(mesh.userData, userData)
    parent.add(mesh)
  }
  // The first two share material and wall and differ in place and `id`. The third has another wall
  // and the fourth another material, so each of these stays alone.
  add(white, 0, { wallId: 'v0', id: 1 })
  add(white, 5, { wallId: 'v0', id: 2 })
  add(white, 0, { wallId: 'v1', id: 3 })
  add(dark, 0, { wallId: 'v0', id: 4 })
  mergeMeshes(parent)
  // Meshes that stay alone keep their order and the merged one comes last. Its `id` is gone,
  // because 1 and 2 do not agree.
  expect(parent.children.map(({ userData }) => userData)).toEqual([
    { wallId: 'v1', id: 3 },
    { wallId: 'v0', id: 4 },
    { wallId: 'v0' },
  ])
  // The box at x = 5 is 1 m wide and ends at 5.5: the places of the meshes have gone into the
  // merged result.
  expect(new Box3().setFromObject(parent.children[2] as Mesh).max.x).toBe(5.5)
})

test('freeing a group leaves the pictures that the page shares', () => {
  const freed: string[] = []
  const picture = (name: string) => {
    const texture = new Texture()
    // Disposing of a texture does no more than send this event, which a renderer answers by
    // freeing its memory. That makes it observable without a graphics card.
    texture.addEventListener('dispose', () => freed.push(name))
    return texture
  }
  const material = new MeshBasicMaterial({
    map: picture('own'),
    alphaMap: shareTexture(picture('shared')),
  })
  disposeTree(new Group().add(new Mesh(new BoxGeometry(), material)))
  expect(freed).toEqual(['own'])
})

describe('catalogue models', () => {
  const lamp = () =>
    new Group().add(new Mesh(new BoxGeometry(), new MeshBasicMaterial({ map: new Texture() })))

  test('one load for each address; a failed one is tried again', async () => {
    const asked: string[] = []
    const { load } = createModels({
      read: async (address) => {
        asked.push(address)
        if (asked.length === 1) throw new Error('404')
        return lamp()
      },
    })
    // Both calls come before the first read has failed, so they share it and are both rejected.
    const both = await Promise.allSettled([load('a'), load('a')])
    expect(both.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
    // The failure must not be remembered: this reads once more, and the second call gets the very
    // same model. Hence two reads for four calls.
    expect(await load('a')).toBe(await load('a'))
    expect(asked).toEqual(['a', 'a'])
  })

  test('a load that takes too long counts as failed', async () => {
    // This read never settles, so without the limit of 5 ms the promise would stay open until the
    // test runner gave up.
    const { load } = createModels({ read: () => new Promise(() => {}), timeLimitMs: 5 })
    await expect(load('a')).rejects.toThrow('слишком много времени')
  })

  test('a plain copy shares the program of the whole room, one with a relief has its own', () => {
    const programOf = (material: Material) => {
      const copy = copyModel(new Mesh(new BoxGeometry(), material)) as Mesh<BoxGeometry, Material>
      // three.js includes this key when it decides whether two materials can use one compiled
      // program, so comparing keys needs no compiling.
      return copy.material.customProgramCacheKey()
    }
    const ofRoom = litMaterial({}).customProgramCacheKey()
    expect(programOf(new MeshStandardMaterial({ map: new Texture() }))).toBe(ofRoom)
    expect(programOf(new MeshStandardMaterial({ bumpMap: new Texture() }))).not.toBe(ofRoom)
  })

  test('a copy shares nothing that could be freed', () => {
    const original = lamp()
    const partsOf = (model: Group) => {
      const { geometry, material } = model.children[0] as Mesh<BoxGeometry, MeshBasicMaterial>
      // These three are what gets disposed of. If a copy held the same object, freeing the copy
      // would take it from the original as well.
      return [geometry, material, material.map]
    }
    const copied = partsOf(copyModel(original) as Group)
    partsOf(original).forEach((part, index) => {
      expect(copied[index]).not.toBe(part)
    })
  })
})

test('a slow phone draws a moving room coarser, a still one finely', () => {
  // One object goes through all the steps below and keeps its state, so the order of the
  // expectations matters.
  const ratio = createPixelRatio(2)
  const after = (...intervals: number[]) => {
    for (const ms of intervals) ratio.moved(ms)
    return ratio.current()
  }
  expect(after(60, 60, 60, 16, 60)).toBe(2) // a hitch, not a slow phone
  // The 60 that ended the step before is followed by three more: four slow frames in a row bring 2
  // down to 2 × 0.75 = 1.5.
  expect(after(60, 60, 60)).toBe(1.5)
  expect(after(400)).toBe(1.5)
  expect(after(400)).toBe(0.75) // Of so slow frames two are enough.
  // However many slow frames follow, it stops at 0.7.
  expect(after(...Array(40).fill(60))).toBe(0.7)
  ratio.keep(true)
  expect(after(60)).toBe(2) // What is filmed has all its pixels.
  ratio.keep(false)
  ratio.rested()
  expect(ratio.current()).toBe(2)
  ratio.moved(60, false)
  expect(ratio.current()).toBe(2) // A lamp that was changed makes nothing coarser.
  ratio.moved(null)
  expect(ratio.current()).toBe(0.7) // The next way begins as coarse as the last one, without jerking first.
  // Quick frames make nothing finer while the room still moves; the gain waits for the next way
  // after a rest, where 0.7 / 0.75 gives 0.93.
  expect(after(...Array(40).fill(16))).toBe(0.7)
  ratio.rested()
  expect(after(16)).toBeCloseTo(0.93) // The phone was only busy for a while.
})
