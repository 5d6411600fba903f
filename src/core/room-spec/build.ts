// Builds the one validated 3D description of an estimate room: metres, everything derived that the
// 3D pages need, and nothing that was not measured. The first fault found is the answer.

import {
  contourEdges,
  cutoutOutline,
  measurementSummary,
  validateContour,
  validateCutouts,
  vertexLabel,
} from '../measurement-plan/index.ts'
import type { ContourVertex, Cutout } from '../measurement-plan/types.ts'
import { type Checked, type Fields, fieldsOf } from '../unknown-values.ts'
import { partInside, partitionCeiling } from './cutting.ts'
import { isPositiveInteger, isText } from './feature-rules.ts'
import { roomFingerprint } from './fingerprint.ts'
import { normaliseObstacles } from './obstacles.ts'
import { normaliseOpenings } from './openings.ts'
import { roomOutline, toPlan } from './outline.ts'
import { areaOf, boxOf, orientationOf } from './polygons.ts'
import { findSteps } from './steps.ts'
import type { Assumption, RoomSpec, SpecCeilingLevel, SpecCutout, SpecVertex } from './types.ts'
import { buildWalls } from './walls.ts'
import { type Level, normaliseZones } from './zones.ts'

export const ROOM_SPEC_VERSION = 1
/**
 * Used when the measurement gives no usable height; the spec then lists `height` under
 * `approximate`.
 */
export const DEFAULT_HEIGHT_MM = 2700
/** Fine enough to ask whether a level's corner lies under a curved wall. */
const FINE_STEP_RAD = Math.PI / 720
/**
 * One square millimetre: more than a dropped sliver, at most 1e-8 m², and far less than a real
 * overlap, since 1 mm along 1 m is already 1e-3.
 */
const MAX_AREA_GAP_M2 = 1e-6

const TEXT = {
  noMeasurement: 'Нет замера помещения.',
  badContour: (error: string) => `Контур помещения некорректен: ${error}`,
  noVertexId: 'У вершины контура нет id.',
  repeatedVertexId: 'В контуре повторяются id вершин.',
  badCutouts: 'Вырезы потолка: ожидается список.',
  emptyLevel: (id: string) => `Уровень потолка «${id}» не пересекается с помещением.`,
  overlappingLevels: 'Уровни потолка перекрывают друг друга — проверьте их границы.',
}

const ASSUMED = {
  height: 'Высота потолка не указана в замере — взята условная.',
  zone: 'Граница и высота уровня потолка не подтверждены.',
  opening: 'Положение и размеры проёма не подтверждены.',
  obstacle: 'Положение и размеры препятствия не подтверждены.',
}

export type RoomSpecAnswer =
  { spec: RoomSpec; error?: undefined } | { error: string; spec?: undefined }

/**
 * The order decides which fault is reported, and each step feeds later ones: levels set the
 * heights along the walls, openings are checked against the finished walls, obstacles against the
 * outline and the levels. A step's error is returned as it is, before anything is assembled.
 */
export function buildRoomSpec(
  room: unknown,
  { defaultHeightMm = DEFAULT_HEIGHT_MM }: { defaultHeightMm?: number } = {},
): RoomSpecAnswer {
  const stored = fieldsOf(room)
  const measured = readMeasurement(stored)
  if (measured.error !== undefined) return measured
  const plan = drawPlan(measured.value, defaultHeightMm)
  const ceiling = layCeiling(stored, plan)
  if (ceiling.error !== undefined) return ceiling
  const { levels, zones } = ceiling.value
  const walls = buildWalls(plan.edges, plan.winding, { levels, baseHeight: plan.height })
  if (walls.error !== undefined) return walls
  const openings = normaliseOpenings(stored.openings, walls.value)
  if (openings.error !== undefined) return openings
  const surroundings = { outline: plan.outline, levels, baseHeight: plan.height }
  const obstacles = normaliseObstacles(stored.obstacles, surroundings)
  if (obstacles.error !== undefined) return obstacles
  const features = { zones, openings: openings.value, obstacles: obstacles.value }
  return { spec: assemble(stored, plan, levels, { walls: walls.value, ...features }) }
}

/** Nobody has measured the main ceiling: it has the usual height. */
export const isHeightAssumed = ({ approximate = [] }: Partial<Pick<RoomSpec, 'approximate'>>) =>
  approximate.some(({ what }) => what === 'height')

interface Contents extends Pick<RoomSpec, 'walls' | 'openings' | 'obstacles'> {
  zones: RoomSpec['ceilingZones']
}

/**
 * maxY counts the levels too, since one may be higher than the main ceiling. `approximate` is
 * filled from `levels`, not from `contents.zones`: the base entry there has no `confirmed` and
 * would be reported as an unconfirmed zone.
 */
function assemble(stored: Fields, plan: Plan, levels: Level[], contents: Contents): RoomSpec {
  const { summary, height, outline } = plan
  return {
    schemaVersion: ROOM_SPEC_VERSION,
    units: 'm',
    axes: { x: 'xMm / 1000', y: 'вверх', z: 'yMm / 1000', handedness: 'right' },
    source: sourceOf(stored),
    winding: plan.winding,
    vertices: plan.vertices,
    walls: contents.walls,
    height,
    ceilingZones: contents.zones,
    steps: findSteps(levels, height, outline),
    openings: contents.openings,
    obstacles: contents.obstacles,
    cutouts: plan.cutouts.map(describeCutout),
    area: (summary.grossAreaMm2 ?? summary.areaMm2) / 1e6,
    ceilingArea: summary.areaMm2 / 1e6,
    cutoutArea: (summary.cutoutAreaMm2 ?? 0) / 1e6,
    perimeter: summary.perimeterMm / 1000,
    bounds: { ...boxOf(outline), maxY: Math.max(height, ...levels.map((level) => level.height)) },
    approximate: [
      ...(plan.isHeightAssumed ? [{ what: 'height', reason: ASSUMED.height }] : []),
      ...unconfirmed('zone', levels),
      ...unconfirmed('opening', contents.openings),
      ...unconfirmed('obstacle', contents.obstacles),
    ],
  }
}

interface Measured {
  vertices: ContourVertex[]
  cutouts: Cutout[]
  heightMm: number | null
}

function readMeasurement({ measurement }: Fields): Checked<Measured> {
  const { vertices, cutouts: storedCutouts, heightMm } = fieldsOf(measurement)
  if (!Array.isArray(vertices)) return { error: TEXT.noMeasurement }
  const contour = validateContour(vertices)
  if (!contour.ok) return { error: TEXT.badContour(contour.error) }
  // Has to follow validateContour: destructuring a null vertex would throw, and a contour such as
  // `[null]` has been refused by then.
  const ids = vertices.map(({ id }: Fields) => id)
  if (!ids.every(isText)) return { error: TEXT.noVertexId }
  // Openings and level boundaries refer to walls and corners by vertex id, so a repeated one would
  // be ambiguous.
  if (new Set(ids).size < ids.length) return { error: TEXT.repeatedVertexId }
  const cutouts = storedCutouts ?? []
  if (!Array.isArray(cutouts)) return { error: TEXT.badCutouts }
  const holes = validateCutouts(vertices, cutouts)
  if (!holes.ok) return { error: holes.error }
  // A height that is not a positive integer is not refused: it counts as unmeasured, and drawPlan
  // puts the default in its place.
  return { value: { vertices, cutouts, heightMm: isPositiveInteger(heightMm) ? heightMm : null } }
}

/** The room without its ceiling levels. */
function drawPlan({ vertices, cutouts, heightMm }: Measured, defaultHeightMm: number) {
  const corners = vertices.map(describeVertex)
  const outline = roomOutline({ vertices: corners })
  // Without arcs one array serves as both outlines, and layCeiling recognises this by identity.
  const hasArcs = corners.some((corner) => corner.arc)
  // Kept in millimetres as well for normaliseZones, which refuses a level at the main height even
  // when that height is merely assumed.
  const baseHeightMm = heightMm ?? defaultHeightMm
  return {
    vertices: corners,
    cutouts,
    edges: contourEdges(vertices),
    summary: measurementSummary(vertices, cutouts),
    isHeightAssumed: heightMm === null,
    baseHeightMm,
    height: baseHeightMm / 1000,
    outline,
    fineOutline: hasArcs ? roomOutline({ vertices: corners }, { stepRad: FINE_STEP_RAD }) : outline,
    winding: orientationOf(outline),
  }
}

type Plan = ReturnType<typeof drawPlan>

/**
 * Checks that the levels and the rest of the main ceiling cover the outline exactly once, then
 * measures them. `levels` leaves out the main ceiling, whose height travels separately; `zones`
 * has it first.
 */
function layCeiling(
  stored: Fields,
  plan: Plan,
): Checked<{ levels: Level[]; zones: RoomSpec['ceilingZones'] }> {
  // The coarse chords cut an outward arc short, so a level's corner under the arc could seem to
  // lie outside; hence the fine outline.
  const checked = normaliseZones(stored.ceilingZones, {
    vertices: plan.vertices,
    outline: plan.fineOutline,
    baseHeightMm: plan.baseHeightMm,
  })
  if (checked.error !== undefined) return checked
  const levels = checked.value
  const { basePieces, zonePolygons } = partitionCeiling(plan.outline, levels)
  // zonePolygons runs parallel to `levels`; null stands for a level that shares no more than a
  // sliver with the room.
  const empty = levels.find((_, index) => !zonePolygons[index])
  if (empty) return { error: TEXT.emptyLevel(empty.id) }
  const pieces = [...basePieces, ...zonePolygons.filter((piece) => piece !== null)]
  // Overlapping levels both count in full. In a 4 × 3 m room, levels of 2 and 1.001 m² that share
  // a strip 1 mm by 1 m leave a base of 9; the sum is 12.001 against 12, and the gap of 0.001 is
  // over the limit.
  const covered = pieces.reduce((sum, piece) => sum + areaOf(piece), 0)
  if (Math.abs(covered - areaOf(plan.outline)) > MAX_AREA_GAP_M2)
    return { error: TEXT.overlappingLevels }

  // Chords lose part of a bulge, so with arcs the levels are cut again from the fine outline
  // before their areas are taken.
  const finePolygons =
    plan.fineOutline === plan.outline
      ? zonePolygons
      : levels.map((level) => partInside(plan.fineOutline, level))
  const zones = levels.map(
    ({ id, height, boundary, origin, confirmed }, index): SpecCeilingLevel => {
      const area = areaOf(finePolygons[index] ?? [])
      return { id, kind: 'zone', height, area, boundary, origin, confirmed }
    },
  )
  const area = zones.reduce((rest, zone) => rest - zone.area, plan.summary.areaMm2 / 1e6)
  const base = { id: 'base', kind: 'base', height: plan.height, area, boundary: null } as const
  return { value: { levels, zones: [base, ...zones] } }
}

/**
 * The label comes from the position in the contour and shifts when a corner is inserted before it;
 * the id stays. Spreading a missing arc adds no key.
 */
function describeVertex({ id, xMm, yMm, arc }: ContourVertex, index: number): SpecVertex {
  return {
    id,
    label: vertexLabel(index),
    ...toPlan({ xMm, yMm }),
    ...(arc && { arc: { sagitta: arc.sagittaMm / 1000, side: arc.side } }),
  }
}

/**
 * A cutout lies flat in the ceiling, so its heightMm is an extent on the plan and becomes `depth`.
 * The rotation stays in degrees.
 */
function describeCutout(cutout: Cutout): SpecCutout {
  const { id, shape, label, widthMm, heightMm, rotationDeg } = cutout
  return {
    id,
    shape,
    label: typeof label === 'string' ? label : '',
    ...toPlan(cutout),
    width: widthMm / 1000,
    depth: heightMm / 1000,
    rotation: rotationDeg ?? 0,
    polygon: cutoutOutline(cutout).map(toPlan),
  }
}

function sourceOf(stored: Fields): RoomSpec['source'] {
  const { id, name } = stored
  return {
    roomId: typeof id === 'string' ? id : null,
    name: typeof name === 'string' ? name : null,
    fingerprint: roomFingerprint(stored),
  }
}

/**
 * Yields entries such as `zone:low`. The prefix keeps them apart from the plain `height` that
 * isHeightAssumed looks for, even if a feature has the id `height`.
 */
function unconfirmed(
  kind: 'zone' | 'opening' | 'obstacle',
  features: readonly { id: string; confirmed: boolean }[],
): Assumption[] {
  return features
    .filter((feature) => !feature.confirmed)
    .map((feature) => ({ what: `${kind}:${feature.id}`, reason: ASSUMED[kind] }))
}
