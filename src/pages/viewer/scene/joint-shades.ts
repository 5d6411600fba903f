// How walls, floor and canvas meet: a little darker than the rest, but bright where the ceiling itself shines. Six
// lights can't reach every wall, a column or a niche; this glow does, and costs no light.

import {
  BufferGeometry,
  Float32BufferAttribute,
  type Group,
  MeshBasicMaterial,
  type Texture,
} from 'three'
import type { LightScheme } from '../../../core/design-commands/index.ts'
import { ceilingSteps, type PlanPoint, type RoomSpec } from '../../../core/room-spec/index.ts'
import type { CeilingEdge } from '../../../core/three-d-room/index.ts'
import { library } from '../../../scene/library.ts'
import {
  type Corner,
  SHADE,
  type ShadeStrip,
  shadeStrips,
  stripBuffers,
} from '../../../scene/room-shading/index.ts'
import { facingRoom, joinedShades } from '../../../scene/room-shading/joined.ts'
import { shadesAtOpenings } from '../../../scene/room-shading/openings.ts'
import { wallsWithoutLight } from './edge-lights.ts'
import { MAX_LIGHTS } from './lamps.ts'

const DARK = { color: '#1a130c', opacity: 0.22 }
/** How much a shining edge or canvas brightens the walls right below it. */
const ON_WALLS = { edge: 0.8, canvas: 0.15 }
const FARTHER_DOWN_M = 0.6

interface Joints {
  spec: RoomSpec
  edges: readonly CeilingEdge[]
  /** How far the canvas hangs below the existing ceiling. */
  drop: number
  /** What of the ceiling shines. */
  glow: LightScheme['glow']
  fade: Texture
}

/**
 * `lid`: the group that is hidden together with the ceiling. Answers the materials of the glow, which take the lamps'
 * colour and strength.
 */
export function addJointShades(
  { group, lid }: { group: Group; lid: Group },
  { spec, edges, drop, glow, fade }: Joints,
): MeshBasicMaterial[] {
  const { walls, openings, vertices } = spec
  const outline: PlanPoint[] = edges.map(({ a }) => a)
  const strips = facingRoom(
    [
      ...joinedShades(shadeStrips(edges, walls, { drop, openings, vertices })),
      ...shadesAtOpenings(spec, drop),
    ],
    outline,
  )
  const of = (...kinds: ShadeStrip['kind'][]) => strips.filter(({ kind }) => kinds.includes(kind))
  const atSteps = stripsAtSteps(spec, drop)
  const shade = fading(fade, DARK)
  if (!glow) {
    add(group, of('floor', 'wall', 'wallTop'), shade)
    add(lid, [...of('ceiling'), ...atSteps.shades], shade)
    return []
  }
  add(group, of('floor', 'wall'), shade)
  const onWalls = shining(fade, ON_WALLS[glow])
  const unlit = glow === 'edge' ? wallsWithoutLight(edges, MAX_LIGHTS) : []
  const tops = of('wallTop').flatMap((strip) =>
    unlit.includes(strip.wallId ?? '') ? [strip, reachingDown(strip, openings)] : strip,
  )
  add(group, tops, onWalls, 2) // Drawn over the shades of the corners.
  if (glow === 'edge') {
    add(lid, atSteps.shades, shade)
    return [onWalls]
  }
  const onSteps = shining(fade, ON_WALLS.edge)
  add(lid, atSteps.risers, onSteps)
  return [onWalls, onSteps]
}

/** Repeats the glow farther down on a wall without a light of its own; over an opening it would hang in the air. */
function reachingDown(strip: ShadeStrip, openings: RoomSpec['openings']): ShadeStrip {
  if (openings.some(({ wallId }) => wallId === strip.wallId)) return strip
  const [a, b, c, d] = strip.corners
  const lower = ([x, y, z]: Corner): Corner => [x, y - FARTHER_DOWN_M, z]
  return { ...strip, corners: [a, b, lower(c), lower(d)] }
}

function shining(fade: Texture, opacity: number) {
  const light = fading(fade, { color: '#ffffff', opacity })
  light.userData.base = opacity
  return light
}

const fading = (alphaMap: Texture, look: { color: string; opacity: number }) =>
  new MeshBasicMaterial({
    ...look,
    alphaMap,
    transparent: true,
    depthWrite: false,
    toneMapped: false,
  })

function add(
  parent: Group,
  strips: readonly ShadeStrip[],
  material: MeshBasicMaterial,
  renderOrder = 1,
) {
  if (strips.length === 0) return
  const { position, uv, index } = stripBuffers(strips)
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new Float32BufferAttribute(position, 3))
  geometry.setAttribute('uv', new Float32BufferAttribute(uv, 2))
  geometry.setIndex(index)
  const mesh = new library.Mesh(geometry, material)
  mesh.userData.overlay = true
  mesh.renderOrder = renderOrder
  parent.add(mesh)
}

/**
 * Shades for the steps of a ceiling. White on white, nobody would see that one canvas ends at a lower one: the upper
 * one is darker there. Between two luminous ones the step itself is bright.
 */
function stripsAtSteps(spec: RoomSpec, drop: number) {
  const { reach, lift } = SHADE
  const steps = ceilingSteps(spec).map(({ a, b, low, high, lowSide }) => {
    const looksLow = (b.z - a.z) * lowSide.x > (b.x - a.x) * lowSide.z
    const [from, to] = looksLow ? [b, a] : [a, b]
    const at = ({ x, z }: PlanPoint, away: number, y: number): Corner => [
      x - lowSide.x * away,
      y - drop,
      z - lowSide.z * away,
    ]
    const above = high - lift
    const shade: ShadeStrip = {
      kind: 'ceiling',
      corners: [at(to, 0, above), at(from, 0, above), at(from, reach, above), at(to, reach, above)],
      v: [0, 0, 1, 1],
    }
    const riser: ShadeStrip = {
      kind: 'wallTop',
      corners: [at(from, lift, high), at(to, lift, high), at(to, lift, low), at(from, lift, low)],
      v: [0, 0, 0, 0],
    }
    return { shade, riser }
  })
  return { shades: steps.map(({ shade }) => shade), risers: steps.map(({ riser }) => riser) }
}
