// Where a row asks to stand: its wall and percents become a rectangle on the plan, moved a little along
// the wall where it would hang in a doorway or leave the room.

import { clamp } from '../numbers.ts'
import { itemCorners } from '../plan-items.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import type { Fields } from '../unknown-values.ts'
import { toDegrees } from '../vectors.ts'
import { TABLE_KINDS } from './chairs.ts'
import { faultOf } from './faults.ts'
import { ANALYSIS_KINDS, furnitureDimensions } from './kinds.ts'
import { BEHIND_M, pointBefore } from './placing.ts'
import { AT_THE_WALL_M, wallFrame, wallLeftIsFrom, wallNamed } from './plan.ts'
import type { AnalysisKind, AnalysisPlan, PlacedRow, PlanWall } from './types.ts'
import { numberOf } from './values.ts'

const ISLAND_AWAY_M = 1.5
const CLEARLY_DEEPER = 1.15
const SHIFTS_M = [0.1, -0.1, 0.2, -0.2, 0.3, -0.3, 0.4, -0.4, 0.5, -0.5]

const TEXT = {
  noPlace: 'Укажите стену и диапазон 0–100 %.',
  arc: 'Для дуги нужна ручная привязка.',
  shifted: 'Сдвинут вдоль стены до 0,5 м, чтобы сохранить проход.',
}

/** A row as somebody wrote it, of a known kind and with a name of its own. */
type NamedRow = Fields & { id: string; kind: AnalysisKind }

export function prepareRow(
  { fits, reason, placementWarning, ...row }: NamedRow,
  plan: AnalysisPlan,
) {
  const wall = wallNamed(row.wall, plan.walls)
  const [from, to] = [numberOf(row.from), numberOf(row.to)]
  const { type, label } = ANALYSIS_KINDS[row.kind]
  const named = {
    ...row,
    type,
    label: typeof row.label === 'string' && row.label !== '' ? row.label : label,
    placement: 'plan',
    elevation: Math.max(0, numberOf(row.elevation) || 0),
    wall: wall?.label ?? null,
  } as const
  if (!wall || wall.arc || !(from >= 0 && from < to && to <= 100))
    return {
      ...named,
      x: 0,
      z: 0,
      ...furnitureDimensions(row),
      rotationY: 0,
      fits: false,
      reason: wall?.arc ? TEXT.arc : TEXT.noPlace,
    } as PlacedRow
  const asked = { ...named, ...standAt(wall, [from, to], row), fits: true, reason: '' } as PlacedRow
  return shiftIntoPlace(touchAnchor(asked, wallNamed(row.anchorWall, plan.walls)), wall, plan)
}

function standAt(wall: PlanWall, [from, to]: [number, number], row: NamedRow) {
  const { u, length } = wallFrame(wall)
  const { inward } = wall
  const percent = wallLeftIsFrom(wall) ? (from + to) / 2 : 100 - (from + to) / 2
  const size = furnitureDimensions(row, ((to - from) * length) / 100)
  const orientation =
    (row.orientation ?? (row.kind === 'bed' ? 'across' : 'along')) === 'across' ? 'across' : 'along'
  const faces = row.faces === 'wall' ? 'wall' : 'room'
  const rotationY =
    toDegrees(Math.atan2(-inward.x, -inward.z)) +
    (liesSideways(row.kind, orientation, size) ? 90 : 0) +
    (faces === 'wall' ? 180 : 0)
  const asked = Math.max(0, numberOf(row.distance) || 0)
  const distance = row.kind === 'kitchen_island' && asked <= AT_THE_WALL_M ? ISLAND_AWAY_M : asked
  const half = halfExtent({ ...size, rotationY }, u) + BEHIND_M
  const along = clamp((percent * length) / 100, half, length - half)
  const away = distance + halfExtent({ ...size, rotationY }, inward) + BEHIND_M
  return {
    ...size,
    wall: distance <= AT_THE_WALL_M ? wall.label : null,
    referenceWall: wall.label,
    orientation,
    faces,
    distance,
    rotationY,
    ...pointBefore({ from: wall.from, u, inward }, along, away),
  }
}

/**
 * The long side lies as asked, but a bed has its head at the wall however wide it is, and whatever has a front of
 * its own, as a deep fridge, never opens into its neighbour.
 */
function liesSideways(
  kind: AnalysisKind,
  orientation: PlacedRow['orientation'],
  { width, depth }: Pick<PlacedRow, 'width' | 'depth'>,
): boolean {
  const isDeep = depth > CLEARLY_DEEPER * width
  if (orientation === 'across') return !isDeep && kind !== 'bed'
  return isDeep && (kind === 'bed' || TABLE_KINDS.includes(kind))
}

type Turned = Pick<PlacedRow, 'width' | 'depth' | 'rotationY'>

/** How far the piece reaches from its centre in that direction. */
function halfExtent({ width, depth, rotationY }: Turned, { x, z }: PlanPoint): number {
  const angle = (rotationY * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return (Math.abs(cos * x - sin * z) * width + Math.abs(sin * x + cos * z) * depth) / 2
}

export const movedBy = <Item extends PlanPoint>(
  item: Item,
  direction: PlanPoint,
  by: number,
): Item => ({
  ...item,
  x: item.x + direction.x * by,
  z: item.z + direction.z * by,
})

/** Whether it stood too far from the second wall or beyond it. */
function touchAnchor(row: PlacedRow, anchor: PlanWall | undefined): PlacedRow {
  if (!anchor) return row
  const { from, inward } = anchor
  const distances = itemCorners(row).map(
    ({ x, z }) => (x - from.x) * inward.x + (z - from.z) * inward.z,
  )
  return movedBy(row, inward, BEHIND_M - Math.min(...distances))
}

function shiftIntoPlace(row: PlacedRow, wall: PlanWall, plan: AnalysisPlan): PlacedRow {
  if (faultOf(row, [], plan) === '') return row
  const { u } = wallFrame(wall)
  const shifted = SHIFTS_M.map((by) => movedBy(row, u, by)).find(
    (moved) => faultOf(moved, [], plan) === '',
  )
  return shifted ? { ...shifted, placementWarning: TEXT.shifted } : row
}
