// Why a piece can't stay where it stands; the first reason found is told.

import { furnitureOverlaps } from '../furniture-shapes/index.ts'
import { itemCorners, itemFitsPolygon } from '../plan-items.ts'
import { ceilingHeightAt } from '../room-spec/index.ts'
import { keepsPassagesClear } from './passages.ts'
import type { AnalysisPlan, PlacedRow } from './types.ts'

const CEILING_SLACK_M = 0.001

const TEXT = {
  outside: 'Выходит за контур комнаты.',
  tooHigh: 'Предмет выше потолка в этом месте.',
  passage: 'Перекрывает проход к двери или балкону.',
  overlaps: (label: string) => `Пересекается с «${label}».`,
}

/** Empty when the row may stand there beside those that have a place already. */
export function faultOf(row: PlacedRow, placed: readonly PlacedRow[], plan: AnalysisPlan): string {
  const roomFault = roomFaultOf(row, placed, plan)
  if (roomFault) return roomFault
  const rival = othersOf(row, placed).find((other) =>
    furnitureOverlaps(row, other, ceilingOver(row, plan), ceilingOver(other, plan)),
  )
  return rival ? TEXT.overlaps(rival.label) : ''
}

/** The room's own objections: its outline, its ceiling and the way through its doors. */
export function roomFaultOf(
  row: PlacedRow,
  placed: readonly PlacedRow[],
  plan: AnalysisPlan,
): string {
  if (!itemFitsPolygon(row, plan.polygon)) return TEXT.outside
  if (row.elevation + row.height > ceilingOver(row, plan) + CEILING_SLACK_M) return TEXT.tooHigh
  return keepsPassagesClear(row, othersOf(row, placed), plan) ? '' : TEXT.passage
}

const othersOf = (row: PlacedRow, placed: readonly PlacedRow[]) =>
  placed.filter(({ fits, id }) => fits && id !== row.id)

/** The lowest one over the piece. */
function ceilingOver(row: PlacedRow, { height, ceilingZones }: AnalysisPlan): number {
  if (ceilingZones.length === 0) return height
  const points = [row, ...itemCorners(row)]
  return Math.min(...points.map((point) => ceilingHeightAt({ height, ceilingZones }, point)))
}
