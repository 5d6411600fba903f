// What the editor's room has beside walls and furniture: frames with their leaves or panes, blinds, the
// canvas with its profile and light strip, and the recess for a curtain rail.

import {
  Group,
  type Material,
  MeshPhysicalMaterial,
  type MeshStandardMaterialParameters,
  type Object3D,
} from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import type { Finish } from '../../../core/design-commands/types.ts'
import { dist, distanceToSegment, lerp } from '../../../core/room-spec/polygons.ts'
import {
  type CurtainNiche,
  ceilingAt,
  ceilingPieces,
  nicheSides,
  type ProjectDesign,
  type ProjectRoom,
  perimeterEdges,
} from '../../../core/three-d-project/index.ts'
import type { OpeningCovering } from '../../../core/three-d-room/index.ts'
import { buildCeilingSheet, buildShafts, CONCRETE } from '../../../scene/ceiling-sheet.ts'
import {
  type Bar,
  buildBar,
  inwardOf,
  joinBars,
  LIGHT_STRIP,
  PROFILE,
  type Strip,
  stripBars,
} from '../../../scene/edge-bars.ts'
import { library } from '../../../scene/library.ts'
import { litMaterial, withBack } from '../../../scene/lit-material.ts'
import { mergeMeshes } from '../../../scene/merging.ts'
import { buildRollerBlindMeshes } from '../../../scene/roller-blinds.ts'
import { describeRollerBlinds, openingLeafCount } from '../../../scene/room-details/index.ts'
import type { RoomShape, ShownOpening } from './room-shape.ts'

/** The measured line runs through the middle of a wall. */
export const WALL_M = 0.09
/** How far the new canvas hangs below the measured ceiling. */
export const DROP_M = 0.02

const ON_THE_WALL_M = 0.001
/** Two tops at one height flicker. */
const BELOW_WALL_TOP_M = 0.002

/** What walls and floor throw back: no light of the scene shines upwards, and white would look slate. */
const BOUNCE = { emissive: '#fff3e2', emissiveIntensity: 0.45 }

/** 2 mm flatter than a blind's cassette stands out: two faces at one depth flicker. */
const FRAME = { width: 0.07, depth: 0.121 }
const MULLION = { width: 0.045, depth: 0.05 }

function addBar(parent: Object3D, bar: Bar, material: Material, wallId?: string) {
  const mesh = buildBar(bar, material)
  if (!mesh) return
  if (wallId !== undefined) mesh.userData.wallId = wallId
  parent.add(mesh)
}

// ---- Doors and windows ----

interface FrameBars {
  frame: Bar[]
  leaf: Bar[]
  pane: Bar[]
}

export function openingBars(
  { isDoor, wall, offset, width, height, sill }: ShownOpening,
  leafCount: number,
): FrameBars {
  const length = dist(wall.a, wall.b)
  const bar = (
    at: number,
    y: number,
    size: { wide: number; high: number; depth: number },
  ): Bar => ({
    a: lerp(wall.a, wall.b, (at - size.wide / 2) / length),
    b: lerp(wall.a, wall.b, (at + size.wide / 2) / length),
    y0: y - size.high / 2,
    y1: y + size.high / 2,
    depth: size.depth,
  })
  const middle = sill + height / 2
  const post = { wide: FRAME.width, high: height + FRAME.width, depth: FRAME.depth }
  const rail = { wide: width + FRAME.width, high: FRAME.width, depth: FRAME.depth }
  const inside = (lowest: number, depth: number) => ({
    wide: Math.max(0.12, width - 0.12),
    high: Math.max(lowest, height - 0.12),
    depth,
  })
  const mullion = { wide: MULLION.width, high: Math.max(0.12, height - 0.16), depth: MULLION.depth }
  const mullions = Array.from({ length: isDoor ? 0 : leafCount - 1 }, (_, index) =>
    bar(offset - width / 2 + (width * (index + 1)) / leafCount, middle, mullion),
  )
  return {
    frame: [
      bar(offset - width / 2, middle, post),
      bar(offset + width / 2, middle, post),
      bar(offset, sill + height, rail),
      bar(offset, sill, rail),
      ...mullions,
    ],
    leaf: isDoor ? [bar(offset, middle, inside(0.15, 0.045))] : [],
    pane: isDoor ? [] : [{ ...bar(offset, middle, inside(0.12, 0.028)), role: 'glass' }],
  }
}

/** One group for each wall, so that doors and blinds are hidden along with it. */
export function buildOpenings(shape: RoomShape, openingCoverings: OpeningCovering[]): Group {
  const paint = litMaterial({ color: '#f4f2ee', roughness: 0.42, ...BOUNCE })
  const wood = litMaterial({ color: '#765a45', roughness: 0.58 })
  const glass = litMaterial({
    color: '#9bc5df',
    roughness: 0.12,
    metalness: 0.08,
    transparent: true,
    opacity: 0.38,
  })
  const blinds = shape.spec
    ? describeRollerBlinds(shape.spec, { drop: DROP_M, openingCoverings })
    : []
  const walls = new Group()
  for (const wall of shape.walls) {
    const openings = shape.openings.filter((opening) => opening.wall === wall)
    const group = new Group()
    group.userData.wallId = wall.id
    for (const opening of openings) {
      const leafCount = shape.spec ? openingLeafCount(opening, openingCoverings) : 1
      const { frame, leaf, pane } = openingBars(opening, leafCount)
      for (const bar of frame) addBar(group, bar, paint)
      for (const bar of leaf) addBar(group, bar, wood)
      for (const bar of pane) addBar(group, bar, glass)
    }
    const panels = blinds.filter(({ openingId }) => openings.some(({ id }) => id === openingId))
    buildRollerBlindMeshes(library, panels, { parent: group, mergeGeometries })
    mergeMeshes(group)
    walls.add(group)
  }
  return walls
}

// ---- The ceiling ----

const FINISHES: Record<Finish, () => Material> = {
  glossy: () =>
    new MeshPhysicalMaterial({
      color: '#fafcff',
      roughness: 0.08,
      metalness: 0.03,
      clearcoat: 0.45,
      clearcoatRoughness: 0.12,
      ...BOUNCE,
    }),
  satin: () =>
    new MeshPhysicalMaterial({
      color: '#fafafa',
      roughness: 0.3,
      clearcoat: 0.08,
      ...BOUNCE,
    }),
  matte: () => litMaterial({ color: '#fdfdfc', roughness: 0.72, ...BOUNCE }),
}

export function buildCanvas(room: ProjectRoom, finish: Finish): Group {
  const group = new Group()
  const { pieces } = ceilingPieces(room)
  for (const sheet of buildCeilingSheet(pieces, FINISHES[finish](), { below: DROP_M })) {
    sheet.geometry = withBack(sheet.geometry)
    sheet.userData.tag = 'canvas'
    group.add(sheet)
  }
  return group
}

/** What one sees through the holes in the canvas. Over a photo it is not built: there one sees the photo. */
export function buildCutouts(room: ProjectRoom): Group {
  const group = new Group()
  group.userData.tag = 'canvas'
  const shafts = (room.roomSpec?.cutouts ?? []).map((cutout) => ({
    polygon: cutout.polygon,
    height: ceilingAt(room, cutout),
  }))
  const concrete = litMaterial({ ...CONCRETE, ...BOUNCE, emissiveIntensity: 0.18 })
  for (const shaft of buildShafts(shafts, concrete, { below: DROP_M })) group.add(shaft)
  return group
}

/** In what the new ceiling differs between the editor's room and a photo, which has no walls of ours. */
export interface CeilingSetting {
  /** From the measured line to the middle of what runs along the wall, and would be unseen inside it. */
  inset: { profile: number; strip: number }
  shine: { strip: number; lamps: number; lines: number }
}
export const IN_ROOM: CeilingSetting = {
  inset: { profile: WALL_M / 2, strip: WALL_M / 2 },
  shine: { strip: 2.2, lamps: 1.8, lines: 2.4 },
}
export const OVER_PHOTO: CeilingSetting = {
  inset: { profile: PROFILE.side / 2, strip: LIGHT_STRIP.side / 2 },
  shine: { strip: 2.9, lamps: 2.8, lines: 3.1 },
}

/** Every piece is marked with its wall, and hidden along with it. */
export function buildTrim(
  room: ProjectRoom,
  { profileStyle, led, curtainNiche }: Pick<ProjectDesign, 'profileStyle' | 'led' | 'curtainNiche'>,
  { inset, shine }: CeilingSetting,
): Group {
  const group = new Group()
  const edges = perimeterEdges(room)

  function addStrip(strip: Strip, fromLine: number, surface: MeshStandardMaterialParameters) {
    const material = litMaterial(surface)
    for (const bar of stripBars(strip, { edges, outline: room.contour, inset: fromLine }))
      addBar(group, bar, material, bar.wallId)
  }

  const isShadow = profileStyle === 'shadow'
  addStrip(PROFILE, inset.profile, {
    color: isShadow ? '#283646' : '#f5f5f2',
    roughness: isShadow ? 0.45 : 0.65,
  })
  if (led) {
    const glow = { color: '#ffe7ae', emissive: '#ffd98a', emissiveIntensity: shine.strip }
    addStrip(LIGHT_STRIP, inset.strip, glow)
  }
  const dark = litMaterial({ color: '#151c25', roughness: 0.5 })
  for (const bar of curtainNiche ? nicheBars(room, curtainNiche) : []) {
    const { x, z } = lerp(bar.a, bar.b, 0.5)
    const wall = edges.find(({ a, b }) => distanceToSegment({ x, z }, a, b) < ON_THE_WALL_M)
    addBar(group, bar, dark, wall?.wallId)
  }
  mergeMeshes(group)
  return group
}

/** Dark blocks that hang through the canvas along the whole wall, which may be an arc. */
export function nicheBars(room: ProjectRoom, niche: CurtainNiche): Bar[] {
  const { depth, drop } = niche
  const bars = nicheSides(room, niche).map(([a, b]) => {
    const inward = inwardOf({ a, b }, room.contour)
    const middle = lerp(a, b, 0.5)
    const ceiling = ceilingAt(room, {
      x: middle.x + (inward.x * depth) / 2,
      z: middle.z + (inward.z * depth) / 2,
    })
    const y1 = ceiling - BELOW_WALL_TOP_M
    return { a, b, inward, inset: depth / 2, depth, y0: ceiling - drop, y1 }
  })
  return joinBars(bars)
}
