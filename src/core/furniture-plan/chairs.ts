// Seats chairs at their tables, each facing it.

import { dist } from '../room-spec/polygons.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { faultOf } from './faults.ts'
import { settled, turnTowards } from './placing.ts'
import type { AnalysisKind, AnalysisPlan, PlacedRow, TableSide } from './types.ts'

/**
 * These rows can never serve as a chair's table, even when `at` names their id.
 */
export const CHAIR_KINDS: AnalysisKind[] = ['chair', 'bar_stool']
export const TABLE_KINDS: AnalysisKind[] = [
  'desk',
  'dining_table',
  'coffee_table',
  'kitchen_island',
]
/**
 * The order in which chairs without a valid side of their own go round a table.
 */
const SIDES: TableSide[] = ['front', 'right', 'back', 'left']
const GAP_M = 0.05

const TEXT = {
  noTable: 'Укажите стол или остров для стула.',
}

interface Room {
  /** Every row in the order of the list, whose numbers a chair may name. */
  prepared: readonly PlacedRow[]
  placed: readonly PlacedRow[]
  plan: AnalysisPlan
}

export function seatChair(chair: PlacedRow, { prepared, placed, plan }: Room): PlacedRow {
  const table = tableOf(chair, prepared, placed)
  if (!table?.fits || !TABLE_KINDS.includes(table.kind)) return settled(chair, TEXT.noTable)
  // Counts the chairs that already fit at this table, whatever their side. The third one finds 2
  // and goes to the back; the fifth finds 4, and 4 % 4 brings it to the front again.
  const taken = placed.filter(({ fits, at }) => fits && at === table.id).length
  const side = SIDES.find((one) => one === chair.side) ?? SIDES[taken % SIDES.length] ?? 'front'
  const place = besideTable(table, side, chair.depth)
  const seated = {
    ...chair,
    ...place,
    at: table.id,
    side,
    rotationY: turnTowards(place, table),
  }
  return settled(seated, faultOf(seated, placed, plan))
}

/** The table that the chair names; the nearest one for a chair that names none. */
function tableOf(
  chair: PlacedRow,
  prepared: readonly PlacedRow[],
  placed: readonly PlacedRow[],
): PlacedRow | undefined {
  // Numbers count from 1, so `at: 1` means `prepared[0]`. A number outside the list gives no id,
  // and the nearest table is taken.
  const id = typeof chair.at === 'number' ? prepared[chair.at - 1]?.id : chair.at
  // Searches only pieces already placed, so a table must come before its chairs. An id that isn't
  // found gives no table rather than the nearest one.
  if (typeof id === 'string' && id !== '')
    return placed.find((row) => row.id === id && !CHAIR_KINDS.includes(row.kind))
  return placed
    .filter(({ fits, kind }) => fits && TABLE_KINDS.includes(kind))
    .sort((one, other) => dist(one, chair) - dist(other, chair))[0]
}

function besideTable(table: PlacedRow, side: TableSide, chairDepth: number): PlanPoint {
  const isAcross = side === 'front' || side === 'back'
  // From centre to centre: a table 0.8 deep and a chair 0.5 deep give 0.65 + 0.05 = 0.7 m.
  const away = ((isAcross ? table.depth : table.width) + chairDepth) / 2 + GAP_M
  const [dx, dz] = { front: [0, -away], back: [0, away], right: [away, 0], left: [-away, 0] }[
    side
  ] as [number, number]
  const turn = (table.rotationY * Math.PI) / 180
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  // Turns the offset with the table. At 90° a front offset of [0, −0.7] becomes x − 0.7, so
  // "front" stays the table's own front.
  return { x: table.x + cos * dx + sin * dz, z: table.z - sin * dx + cos * dz }
}
