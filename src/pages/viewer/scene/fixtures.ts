// The lamps that a design hangs under its canvas: what one sees of them, the light that they give, and an
// invisible box round each for the finger that moves it.

import {
  BoxGeometry,
  CylinderGeometry,
  Group,
  type Material,
  MathUtils,
  Mesh,
  MeshBasicMaterial,
} from 'three'
import {
  CEILING_PRESETS,
  type CeilingDesign,
  type Fixture,
  lampFootprint,
  presetDesign,
} from '../../../core/design-commands/index.ts'
import type { PlanPoint } from '../../../core/room-spec/index.ts'
import { areaOf } from '../../../core/room-spec/polygons.ts'
import { litMaterial } from '../../../scene/lit-material.ts'
import { mergeMeshes } from '../../../scene/merging.ts'
import type { OpenedRoom } from '../state.ts'
import { farthestApart, type Lamps } from './lamps.ts'

const LAMP_INTENSITY = 12
const HANDLE_M = { width: 0.3, height: 0.08 }
/** The heads of a track, as shares of its length. */
const TRACK_HEADS = [-0.35, 0, 0.35]
/**
 * A rail hangs below the canvas; any other line is built into it, but for its rim. The light is narrower than its rail
 * and lies inside it: otherwise it would leave dashes of the rail's far side.
 */
const LINE_M = {
  rail: { depth: 0.025, light: { width: 0.048, y: -0.023 } },
  flush: { depth: 0.006, light: { width: 0.057, y: -0.006 } },
}
/**
 * A luminous canvas is lit by squares above it. `least` and `most` limit their side, as shares of the part of the room
 * that each one lights: otherwise a hall would be dark and a bathroom burnt out. From right below the canvas no light
 * would reach the edge of the walls.
 */
const SQUARES = { side: 0.8, least: 0.58, most: 0.75, intensity: 8, above: 0.25 }

interface Look {
  white: Material
  glow: Material
  dark: Material
  /** Two lines in place of a track are black rails. */
  isRail: boolean
}

interface Place extends PlanPoint {
  /** Height of the canvas. */
  y: number
  length: number
  /** About the vertical, in radians. */
  turn: number
}

interface FixtureKind {
  parts(length: number, look: Look): Mesh[]
  addLight(place: Place, lamps: Lamps): void
}

const KINDS: Record<Fixture['type'], FixtureKind> = {
  spot: {
    parts: (_length, { white, glow }) => [
      part(cylinder(0.066, 0.024, 24), white, -0.012),
      part(cylinder(0.049, 0.008, 24), glow, -0.027),
      part(cylinder(0.066, 0.002, 24), glow, 0.006),
    ],
    addLight: ({ x, y, z }, lamps) => lamps.addSpot({ x, y: y - 0.055, z }, LAMP_INTENSITY),
  },
  line: {
    parts(length, { white, dark, glow, isRail }) {
      const { depth, light } = isRail ? LINE_M.rail : LINE_M.flush
      return [
        part(new BoxGeometry(length, depth, 0.067), isRail ? dark : white, -depth / 2),
        part(new BoxGeometry(length - 0.01, 0.005, light.width), glow, light.y),
        // The plan shows the line from above: its back shines, too.
        ...(isRail ? [] : [part(new BoxGeometry(length, 0.002, 0.067), glow, 0.002)]),
      ]
    },
    addLight: ({ x, y, z, length, turn }, lamps) =>
      lamps.addStrip({ x, y: y - 0.035, z, length: Math.max(0.02, length - 0.025), turn }),
  },
  track: {
    parts: (length, { dark, glow }) => [
      part(new BoxGeometry(length, 0.035, 0.045), dark, -0.02),
      ...TRACK_HEADS.flatMap((share) => [
        part(cylinder(0.045, 0.12, 16), dark, -0.09, share * length),
        part(cylinder(0.033, 0.005, 16), glow, -0.152, share * length),
      ]),
    ],
    addLight({ x, y, z, length, turn }, lamps) {
      for (const share of TRACK_HEADS) {
        const away = share * length
        const place = { x: x + Math.cos(turn) * away, y: y - 0.16, z: z - Math.sin(turn) * away }
        lamps.addSpot(place, LAMP_INTENSITY)
      }
    },
  },
}

interface Ceiling extends Pick<OpenedRoom, 'context'> {
  design: CeilingDesign
  lamps: Lamps
}

export const glowMaterial = () =>
  litMaterial({ color: '#fff4dc', emissive: '#ffffff', roughness: 0.45 })

export function addFixtures(parent: Group, { context, design, lamps }: Ceiling) {
  const glow = glowMaterial()
  const white = litMaterial({ color: '#f4f2e8', roughness: 0.6 })
  const dark = litMaterial({ color: '#20262c', roughness: 0.4 })
  const unseen = new MeshBasicMaterial({ visible: false })
  const look = { white, glow, dark, isRail: design.scheme === 'track' }
  // A thin line shines twice as brightly: by day it would be lost on the canvas.
  if (!look.isRail && design.items.some(({ type }) => type === 'line')) glow.userData.times = 2
  const lit = farthestApart(design.items)
  const handles = design.items.map((item) => {
    const { x, z, width: length, rotationY } = lampFootprint(item)
    const place = { x, y: context.ceilingAt(item) - design.drop, z }
    const turn = MathUtils.degToRad(rotationY)
    const { parts, addLight } = KINDS[item.type]
    const group = new Group().add(...parts(length, look))
    mergeMeshes(group)
    group.position.copy(place)
    group.rotation.y = turn
    group.userData.itemId = item.id
    if (lit.includes(item)) addLight({ ...place, length, turn }, lamps)
    const { width, height } = HANDLE_M
    const handle = new Mesh(new BoxGeometry(Math.max(width, length), height, width), unseen)
    handle.userData.itemId = item.id
    // The plan shows spots with a dark rim: white on white furniture they would be lost.
    if (item.type === 'spot') handle.add(part(cylinder(0.095, 0.002, 24), dark, 0.002))
    group.add(handle)
    parent.add(group)
    return handle
  })
  return { handles, glowing: [glow], besideGlow: [white] }
}

function part(geometry: BoxGeometry | CylinderGeometry, material: Material, y: number, x = 0) {
  const mesh = new Mesh(geometry, material)
  mesh.position.set(x, y, 0)
  return mesh
}

const cylinder = (radius: number, height: number, segments: number) =>
  new CylinderGeometry(radius, radius, height, segments)

/** The squares hang where the spots of a plain ceiling would give light. */
export function lightCanvas(context: OpenedRoom['context'], design: CeilingDesign, lamps: Lamps) {
  const [spots] = CEILING_PRESETS
  if (!spots) return
  const { least, most, intensity, above } = SQUARES
  const places = farthestApart(presetDesign(design, spots, context).items)
  const part = Math.sqrt(areaOf(context.outline) / places.length)
  const side = MathUtils.clamp(SQUARES.side, least * part, most * part)
  for (const { x, z } of places) {
    const y = context.ceilingAt({ x, z }) - design.drop + above
    lamps.addStrip({ x, y, z, length: side, width: side, turn: 0, intensity })
  }
}
