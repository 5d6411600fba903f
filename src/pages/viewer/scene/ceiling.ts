// The designed ceiling as meshes: canvas, edges, lamps, and the shades and blinds that move with its height.
// Each design is built as a whole, beside the one that is shown.

import {
  type BufferGeometry,
  DoubleSide,
  Group,
  type Material,
  type Mesh,
  type MeshBasicMaterial,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  type Texture,
} from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import {
  type CeilingDesign,
  ceilingSheets,
  type Finish,
  LIGHT_SCHEMES,
} from '../../../core/design-commands/index.ts'
import { ceilingHeightAt, ceilingSteps } from '../../../core/room-spec/index.ts'
import { dist } from '../../../core/room-spec/polygons.ts'
import { type CeilingEdge, ceilingEdges } from '../../../core/three-d-room/index.ts'
import {
  buildCeilingSheet,
  buildFascias,
  buildShafts,
  CONCRETE,
} from '../../../scene/ceiling-sheet.ts'
import { buildBar, inwardOf, joinBars } from '../../../scene/edge-bars.ts'
import { library } from '../../../scene/library.ts'
import { litMaterial, shareProgram, withBack } from '../../../scene/lit-material.ts'
import { mergeMeshes } from '../../../scene/merging.ts'
import { buildRollerBlindMeshes } from '../../../scene/roller-blinds.ts'
import { describeRollerBlinds } from '../../../scene/room-details/index.ts'
import type { OpenedRoom } from '../state.ts'
import { type Bounce, createBounce } from './ceiling-bounce.ts'
import { edgeLights } from './edge-lights.ts'
import { addFixtures, glowMaterial, lightCanvas } from './fixtures.ts'
import { addJointShades } from './joint-shades.ts'
import { createLamps, type Lamp, MAX_LIGHTS } from './lamps.ts'
import { partsOf } from './lamps-in-sight.ts'

export type Canvas = Mesh<BufferGeometry, MeshStandardMaterial>

export interface BuiltCeiling {
  group: Group
  /** Hidden on the plan, where it would lie over the room. */
  lid: Group
  /** Seen from below alone; whoever looks from above finds only their shadow. */
  canvases: Canvas[]
  /** Everything that shines in the colour of the lamps. */
  glowing: MeshStandardMaterial[]
  /** White rims of the lamps' lenses: no light shines on them, and they would be black in the evening. */
  besideGlow: MeshStandardMaterial[]
  /** What a shining ceiling throws on the top of the walls. */
  wallGlow: MeshBasicMaterial[]
  lamps: Lamp[]
  /** Invisible boxes round the fixtures, for fingers. On the plan they also show the spots' dark rims. */
  handles: Mesh[]
  bounce: Bounce
}

const FINISHES: Record<Finish, { surface: object; reflects: number }> = {
  matte: { surface: { roughness: 0.96 }, reflects: 0.15 },
  satin: { surface: { roughness: 0.32 }, reflects: 0.9 },
  glossy: { surface: { roughness: 0.04, clearcoat: 1, clearcoatRoughness: 0.03 }, reflects: 1.6 },
}
/** Height of the shining strip along a floating ceiling. */
const STRIP_M = 0.018
const SHORTEST_STRIP_M = 0.02

interface Pictures {
  environment: Texture | null
  fade: Texture
}

export function buildCeiling(
  { context, release }: OpenedRoom,
  design: CeilingDesign,
  { environment, fade }: Pictures,
): BuiltCeiling {
  const { spec } = context
  const { drop, scheme } = design
  const { glow } = LIGHT_SCHEMES[scheme]
  const edges = ceilingEdges(spec)
  const outline = edges.map(({ a }) => a)
  const group = new Group()
  group.name = 'design'
  const lid = new Group()
  const lamps = createLamps(group)
  const bounce = createBounce(spec, {
    edges,
    isLit: glow === 'edge',
    lamps: design.items.flatMap((lamp) => (lamp.type === 'spot' ? lamp : partsOf(lamp))),
  })
  const canvases = buildCanvases({ context, design, environment, bounce })
  const glowing: MeshStandardMaterial[] =
    glow === 'canvas' ? canvases.map(({ material }) => material) : []

  for (const shaft of shafts()) lid.add(shaft)
  group.add(lid, ...canvases, ...fascias())
  if (design.edge === 'shadow') addShadowGap()
  if (glow === 'canvas') lightCanvas(context, design, lamps)
  if (glow === 'edge') addFloatingEdge()
  const fixtures = addFixtures(group, { context, design, lamps })
  lamps.castShadows()
  const joints = { spec, edges, drop, glow, fade }
  const wallGlow = addJointShades({ group, lid }, joints)
  const panels = describeRollerBlinds(spec, {
    drop,
    openingCoverings: release.openingCoverings,
    covering: design.windowCovering,
  })
  buildRollerBlindMeshes(library, panels, { parent: group, mergeGeometries })
  return {
    group,
    lid,
    canvases,
    bounce,
    lamps: lamps.lamps,
    handles: fixtures.handles,
    glowing: [...glowing, ...fixtures.glowing],
    besideGlow: fixtures.besideGlow,
    wallGlow,
  }

  /** Upright strips between two heights of the ceiling, where the sky would show. */
  function fascias() {
    const paint = litMaterial({ color: '#f4f2ec', roughness: 0.93 })
    const meshes = buildFascias(ceilingSteps(spec), paint, { below: drop })
    for (const mesh of meshes) {
      mesh.geometry = withBack(mesh.geometry)
      mesh.userData.passClass = 'wall'
    }
    return meshes
  }

  function shafts() {
    const cutouts = spec.cutouts.map((cutout) => ({
      polygon: cutout.polygon,
      height: ceilingHeightAt(spec, cutout),
    }))
    const meshes = buildShafts(cutouts, litMaterial(CONCRETE), { below: drop })
    for (const mesh of meshes) mesh.userData.passClass = 'ceiling'
    return meshes
  }

  function addShadowGap() {
    const dark = litMaterial({ color: '#20262c', roughness: 0.4 })
    const bars = new Group()
    addBars(bars, edges, dark, { middle: drop + 0.005, height: 0.008, depth: 0.018, inset: 0.009 })
    lid.add(bars)
  }

  function addFloatingEdge() {
    const glow = glowMaterial()
    glowing.push(glow)
    const long = edges.filter(({ a, b }) => dist(a, b) >= SHORTEST_STRIP_M)
    const bars = new Group()
    // The strip begins right at the canvas: any wall left between them would draw a dark line along the room.
    const bar = { middle: drop + STRIP_M / 2, height: STRIP_M, depth: 0.05, inset: 0 }
    addBars(bars, long, glow, bar)
    group.add(bars)
    for (const { a, b, height } of edgeLights(edges, MAX_LIGHTS)) {
      const { x, z } = inwardOf({ a, b }, outline)
      lamps.addStrip({
        x: (a.x + b.x) / 2 + x * 0.08,
        z: (a.z + b.z) / 2 + z * 0.08,
        // The lamp hangs high behind the strip, since the wall above a lamp gets no light.
        y: height - drop - STRIP_M / 4,
        length: dist(a, b),
        width: 0.12,
        turn: -Math.atan2(b.z - a.z, b.x - a.x),
      })
    }
  }

  function addBars(
    parent: Group,
    along: readonly CeilingEdge[],
    material: Material,
    /** `middle`: below the existing ceiling. */
    bar: { middle: number; height: number; depth: number; inset: number },
  ) {
    const bars = along.map(({ a, b, height }) => {
      const y = height - bar.middle
      return {
        a,
        b,
        y0: y - bar.height / 2,
        y1: y + bar.height / 2,
        depth: bar.depth,
        inset: bar.inset,
        inward: inwardOf({ a, b }, outline),
      }
    })
    for (const one of joinBars(bars)) {
      const mesh = buildBar(one, material)
      if (mesh) parent.add(mesh)
    }
    mergeMeshes(parent)
  }
}

function buildCanvases({
  context,
  design,
  environment,
  bounce,
}: Pick<OpenedRoom, 'context'> & {
  design: CeilingDesign
  environment: Texture | null
  bounce: Bounce
}): Canvas[] {
  const { surface, reflects } = FINISHES[design.finish]
  const pieces = ceilingSheets(design, context).map(({ height, polygon, holes }) => ({
    height,
    polygon,
    holes: holes.map((hole) => hole.polygon),
  }))
  const Kind = design.finish === 'glossy' ? MeshPhysicalMaterial : MeshStandardMaterial
  const material = () => {
    const canvas = shareProgram(
      new Kind({
        color: design.color,
        shadowSide: DoubleSide,
        ...surface,
        // Without an `envMap` of its own the canvas would be lit with the scene's strength.
        envMap: environment,
        lightMap: bounce.map,
      }),
    )
    // A matte canvas shows what is below it, where the neutral environment is dark: it is turned over.
    if (design.finish === 'matte') canvas.envMapRotation.set(Math.PI, 0, 0)
    if (LIGHT_SCHEMES[design.scheme].glow === 'canvas') canvas.emissive.set('#ffffff')
    return canvas
  }
  const meshes = buildCeilingSheet(pieces, material) as Canvas[]
  for (const mesh of meshes) {
    mesh.castShadow = true
    mesh.userData.reflect = reflects
    mesh.userData.passClass = 'ceiling'
  }
  return meshes
}
