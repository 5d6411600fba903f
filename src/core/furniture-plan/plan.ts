// The room as a plan with lettered corners, on which furniture from photos is placed. Editor and
// service build it by themselves and compare fingerprints: every digit and every member's place counts.

import { vertexLabel } from '../measurement-plan/index.ts'
import { toHundredth } from '../numbers.ts'
import { dist, leftNormal, signedArea } from '../room-spec/polygons.ts'
import type { PlanPoint, RoomSpec, SpecOpening, SpecWall } from '../room-spec/types.ts'
import { fieldsOf, listOf } from '../unknown-values.ts'
import type { AnalysisPlan, PlanOpening, PlanWall } from './types.ts'
import { numberOf } from './values.ts'

interface PlanSource {
  contour: unknown
  height: unknown
  /** Of the estimate's room, where one stands behind the project. */
  roomSpec?: Partial<RoomSpec> | null | undefined
  /** The project's own doors and windows; a measured room has better ones. */
  openings?: unknown
}

/** A piece no farther from its wall counts as standing at it. */
export const AT_THE_WALL_M = 0.15
const MIN_CORNERS = 3

const hundredthOf = (value: unknown) => toHundredth(numberOf(value))
const isPoint = (value: unknown): value is PlanPoint => {
  const { x, z } = fieldsOf(value)
  return Number.isFinite(x) && Number.isFinite(z)
}

export function planForAnalysis({
  contour,
  height,
  roomSpec = null,
  openings = [],
}: PlanSource): AnalysisPlan {
  const outline = listOf(contour)
    .map(fieldsOf)
    .map(({ x, z }) => ({ x: numberOf(x), z: numberOf(z) }))
    .filter(isPoint)
  const measured = listOf(roomSpec?.vertices)
  const isLinked = measured.length >= MIN_CORNERS && measured.every(isPoint)
  const corners = (isLinked ? measured : outline).map(({ x, z, ...corner }: Corner, index) => ({
    label: corner.label || vertexLabel(index),
    x,
    z,
  }))
  const walls = wallsBetween(corners, isLinked ? listOf(roomSpec?.walls) : [])
  return {
    height: hundredthOf(height),
    ceilingZones: listOf(roomSpec?.ceilingZones) as RoomSpec['ceilingZones'],
    vertices: corners.map(({ label, x, z }) => ({ label, x: toHundredth(x), z: toHundredth(z) })),
    walls,
    openings: isLinked
      ? listOf(roomSpec?.openings).flatMap((opening) => measuredOpening(opening, walls))
      : listOf(openings).flatMap((opening) => drawnOpening(opening, walls)),
    polygon: outline.length >= MIN_CORNERS ? outline : corners.map(({ x, z }) => ({ x, z })),
  }
}

type Corner = PlanPoint & { label?: string }

function wallsBetween(corners: Required<Corner>[], measured: unknown[]): PlanWall[] {
  const isClockwise = signedArea(corners) < 0
  return corners.map((corner, index) => {
    const next = corners[(index + 1) % corners.length] ?? corner
    const [from, to] = [corner, next].map(({ x, z }) => ({ x, z })) as [PlanPoint, PlanPoint]
    const { inward, length, arc } = fieldsOf(measured[index]) as Partial<SpecWall>
    const computed = isClockwise ? leftNormal(to, from) : leftNormal(from, to)
    return {
      index,
      label: wallLabel(corner.label, next.label),
      from,
      to,
      length: toHundredth(Number.isFinite(length) ? Number(length) : dist(from, to) || 1),
      inward: isPoint(inward) ? { x: inward.x, z: inward.z } : computed,
      arc: Boolean(arc),
    }
  })
}

function measuredOpening(value: unknown, walls: PlanWall[]): PlanOpening[] {
  const { wallLabel, type, offset, width, height } = fieldsOf(value) as Partial<SpecOpening>
  const wall = wallNamed(wallLabel, walls)
  if (!wall) return []
  return [{ wall: wall.label, type: type || 'door', ...sizes(offset, width, height) }]
}

function drawnOpening(value: unknown, walls: PlanWall[]): PlanOpening[] {
  const { wallIndex, type, offset, width, height } = fieldsOf(value)
  const wall = walls[numberOf(wallIndex)]
  if (!wall) return []
  // The project keeps the middle of an opening.
  const from = numberOf(offset) - (numberOf(width) || 0) / 2
  return [
    {
      wall: wall.label,
      type: type === 'window' ? 'window' : 'door',
      ...sizes(from, width, height),
    },
  ]
}

const sizes = (from: unknown, width: unknown, height: unknown) => ({
  from: hundredthOf(from),
  width: hundredthOf(width),
  height: hundredthOf(height),
})

const wallLabel = (from: string, to: string) => `${from}–${to}`

/** "AB", "a-b" and "A–B" are one wall. */
export function normaliseWallLabel(value: unknown): string | null {
  if (typeof value !== 'string') return null
  const groups = value.toUpperCase().match(/[A-Z]+/g) ?? []
  const [from, to] = groups.length === 2 ? groups : groups.join('')
  const isWhole = groups.length === 2 || groups.join('').length === 2
  return from && to && isWhole ? wallLabel(from, to) : null
}

export function wallNamed(name: unknown, walls: readonly PlanWall[]): PlanWall | undefined {
  const label = normaliseWallLabel(name)
  return walls.find((wall) => wall.label === label)
}

/** Whether somebody in the room who looks at the wall has its first corner on the left. */
export function wallLeftIsFrom({ from, to, inward }: PlanWall): boolean {
  return (from.x - to.x) * inward.z - (from.z - to.z) * inward.x < 0
}

/** The wall's direction, and how long it is from corner to corner. */
export function wallFrame({ from, to }: Pick<PlanWall, 'from' | 'to'>) {
  const length = dist(from, to) || 1
  return { u: { x: (to.x - from.x) / length, z: (to.z - from.z) / length }, length }
}

/** The members of a ceiling's level and of its corners, in the order in which a room's specification has them. */
const LEVEL_MEMBERS = 'vertexId id kind height area boundary x z origin confirmed'.split(' ')

/** An answer of the service may turn the members of a record, have more of them, or leave out a null. */
const inOrder = (levels: AnalysisPlan['ceilingZones']): AnalysisPlan['ceilingZones'] => {
  const whole = levels.map((level) => ({ ...level, boundary: level.boundary ?? null }))
  return JSON.parse(JSON.stringify(whole, LEVEL_MEMBERS))
}

/** Changes with whatever an analysis relies on: then its furniture may stand in the wrong place. */
export function planFingerprint(plan: AnalysisPlan): string {
  const text = JSON.stringify({
    h: plan.height,
    zones: inOrder(plan.ceilingZones),
    v: plan.vertices.map(({ label, x, z }) => [label, x, z]),
    a: plan.walls.map(({ arc }) => (arc ? 1 : 0)),
    p: plan.polygon.map(({ x, z }) => [toHundredth(x), toHundredth(z)]),
    o: plan.openings.map(({ wall, type, from, width, height }) => [
      wall,
      type,
      from,
      width,
      height,
    ]),
  })
  let hash = 0x811c9dc5
  for (let index = 0; index < text.length; index++)
    hash = Math.imul(hash ^ text.charCodeAt(index), 0x01000193)
  return (hash >>> 0).toString(16).padStart(8, '0')
}
