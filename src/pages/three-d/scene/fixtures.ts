// The room's lamps and lines of light. Each lamp is drawn plainly at once; the model of the company's
// catalogue takes its place when it has come.

import {
  Box3,
  CylinderGeometry,
  Group,
  HemisphereLight,
  type Material,
  Mesh,
  type Object3D,
  PointLight,
  Vector3,
} from 'three'
import { lightLineEndpoints } from '../../../core/plan-items.ts'
import type { PlanPoint } from '../../../core/room-spec/types.ts'
import {
  ceilingAt,
  clamp,
  lampKind,
  type ProjectLightLine,
  type ProjectRoom,
} from '../../../core/three-d-project/index.ts'
import { buildBar } from '../../../scene/edge-bars.ts'
import { litMaterial } from '../../../scene/lit-material.ts'
import { mergeMeshes } from '../../../scene/merging.ts'
import { copyModel } from '../../../scene/models.ts'
import type { CatalogFixture } from '../state.ts'
import type { CeilingSetting } from './pieces.ts'

/** Another number of lights compiles every material anew, so the number grows in steps. */
const LIGHT_STEP = 4
const LIGHT_COLOR = '#ffefd0'
/** `below`: metres under the ceiling. Any nearer, a light burns a hole into the canvas. */
const LAMP_LIGHT = { intensity: 0.34, range: 7, below: 0.3 }
/** A whole line of light has one light. Any nearer to the ceiling, it looks like a lamp in the line's middle. */
const LINE_LIGHT = { intensity: 0.22, range: 5, below: 0.9 }
const MODEL_BELOW_M = 0.025

export interface Lamps {
  group: Group
  /** The plain lamps, until models replace them. */
  plain: Group
}

interface Lighting {
  fixture: CatalogFixture | null
  lightLines: readonly ProjectLightLine[]
  shine: CeilingSetting['shine']
}

export function buildLamps(
  room: ProjectRoom,
  points: readonly PlanPoint[],
  { fixture, lightLines, shine }: Lighting,
): Lamps {
  const group = new Group()
  const plain = plainLamps(room, points, { radius: lampRadius(fixture), shine: shine.lamps })
  const lights = [
    ...points.map((point) => lightAt(room, point, LAMP_LIGHT)),
    ...lightLines.map((line) => lightAt(room, line, LINE_LIGHT)),
  ]
  while (lights.length % LIGHT_STEP !== 0) lights.push(new PointLight(LIGHT_COLOR, 0))
  group.add(plain, shownLines(room, lightLines, shine.lines), ...lights)
  return { group, plain }
}

/** What is as long as a track or a strip hangs at no single point: plain lamps stand for it. */
export const hangsAtPoints = (fixture: CatalogFixture | null): fixture is CatalogFixture =>
  fixture !== null && lampKind(fixture.category).isRound

/** The width of a track or a strip is its length, and no lamp is as large. */
export function lampRadius(fixture: Pick<CatalogFixture, 'widthMm' | 'category'> | null): number {
  const { isRound, widestM } = lampKind(fixture?.category)
  const widthMm = (isRound && fixture?.widthMm) || 85
  return clamp(widthMm / 2000, 0.04, widestM / 2, 0.04)
}

/**
 * What the strip along the ceiling's edge throws on canvas and walls, from all sides: lights at single points
 * would look like lamps. One that is off stays, too, or each press of the switch would compile every material.
 */
export const stripLight = (isOn: boolean) =>
  new HemisphereLight('#000000', LIGHT_COLOR, isOn ? 0.7 : 0)

function lightAt(
  room: ProjectRoom,
  { x, z }: PlanPoint,
  { intensity, range, below }: typeof LAMP_LIGHT,
): PointLight {
  const light = new PointLight(LIGHT_COLOR, intensity, range, 2)
  light.position.set(x, ceilingAt(room, { x, z }) - below, z)
  return light
}

function plainLamps(
  room: ProjectRoom,
  points: readonly PlanPoint[],
  { radius, shine }: { radius: number; shine: number },
): Group {
  const group = new Group()
  const ring = litMaterial({ color: '#e8edf2', roughness: 0.4 })
  const glow = { emissive: '#fff1cc', emissiveIntensity: shine }
  const lens = litMaterial({ color: '#ffffff', roughness: 0.25, ...glow })
  for (const point of points) {
    const ceiling = ceilingAt(room, point)
    const disc = (discRadius: number, height: number, below: number, material: Material) => {
      const mesh = new Mesh(new CylinderGeometry(discRadius, discRadius, height, 32), material)
      mesh.position.set(point.x, ceiling - below, point.z)
      return mesh
    }
    group.add(disc(radius, 0.018, 0.035, ring), disc(0.7 * radius, 0.02, 0.048, lens))
  }
  mergeMeshes(group)
  return group
}

function shownLines(room: ProjectRoom, lines: readonly ProjectLightLine[], shine: number): Group {
  const group = new Group()
  const glow = { emissive: '#fff1c7', emissiveIntensity: shine }
  const material = litMaterial({ color: '#ffffff', roughness: 0.2, ...glow })
  for (const line of lines) {
    const [a, b] = lightLineEndpoints(line)
    const middle = ceilingAt(room, { x: line.x, z: line.z }) - 0.035
    const bar = buildBar({ a, b, y0: middle - 0.009, y1: middle + 0.009, depth: 0.045 }, material)
    if (bar) group.add(bar)
  }
  mergeMeshes(group)
  return group
}

/** Copies of the model that hang from the ceiling, one at each point. */
export function hungModels(
  model: Object3D,
  points: readonly PlanPoint[],
  { room, fixture }: { room: ProjectRoom; fixture: CatalogFixture },
): Group {
  const group = new Group()
  const scale = modelScale(new Box3().setFromObject(model).getSize(new Vector3()), fixture)
  for (const point of points) {
    const copy = copyModel(model)
    copy.scale.multiplyScalar(scale)
    const { min, max } = new Box3().setFromObject(copy)
    const top = ceilingAt(room, point) - MODEL_BELOW_M
    copy.position.x += point.x - (min.x + max.x) / 2
    copy.position.y += top - max.y
    copy.position.z += point.z - (min.z + max.z) / 2
    group.add(copy)
  }
  return group
}

/** Fits a model into the catalogue's width and height, without distortion. */
export function modelScale(
  size: { x: number; y: number; z: number },
  fixture: Pick<CatalogFixture, 'widthMm' | 'heightMm' | 'category'>,
): number {
  const byWidth = (2 * lampRadius(fixture)) / Math.max(size.x, size.z, 0.001)
  const { heightMm = 0 } = fixture
  return heightMm > 0 ? Math.min(byWidth, heightMm / 1000 / Math.max(size.y, 0.001)) : byWidth
}
