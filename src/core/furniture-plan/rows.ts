// Places a furniture list that names walls and percents, as somebody in the room sees them. Every row
// comes back: placed, changed a little with a warning, or refused with one reason.

import { rotatedRectanglesOverlap } from '../plan-items.ts'
import { dist } from '../room-spec/polygons.ts'
import { type Fields, fieldsOf, listOf } from '../unknown-values.ts'
import { CHAIR_KINDS, seatChair } from './chairs.ts'
import { faultOf, roomFaultOf } from './faults.ts'
import { isAnalysisKind } from './kinds.ts'
import { roundTurn, settled, turnTowards } from './placing.ts'
import { wallFrame, wallNamed } from './plan.ts'
import { movedBy, prepareRow } from './standing.ts'
import type { AnalysisKind, AnalysisPlan, PlacedRow } from './types.ts'

export const MAX_WALL_ITEMS = 20
const ID = /^[A-Za-z0-9_-]{1,64}$/
const KEPT_ID_LENGTH = 55

const KITCHEN_RUNS: AnalysisKind[] = ['kitchen_cabinets', 'kitchen_base', 'kitchen_wall']
const SEEN_TWICE: AnalysisKind[] = ['sofa', 'bed']
const SAME_PLACE_M = 0.8
const SHORTEST_RUN_M = 0.4
const SHORTER_BY_M = 0.05

const TEXT = {
  twin: (label: string) => `Возможный дубль «${label}»: оставлен один предмет. Уточните список.`,
  shortened: (from: number, to: number) =>
    `Кухонный ряд сокращён с ${from.toFixed(2)} до ${to.toFixed(2)} м: свободный участок стены.`,
}

/** Answers the first 20 rows of a known kind in their order; the others are left out. */
export function placeWallItems(items: unknown, plan: AnalysisPlan): PlacedRow[] {
  const rows = nameRows(listOf(items).map(fieldsOf).filter(isKnown).slice(0, MAX_WALL_ITEMS))
  const prepared = rows.map((row) => prepareRow(row, plan))
  const isChair = ({ kind }: PlacedRow) => CHAIR_KINDS.includes(kind)
  const standing = prepared.filter((row) => !isChair(row))
  const placed: PlacedRow[] = []
  for (const row of standing.sort((one, other) => priorityOf(one) - priorityOf(other)))
    placed.push(placeRow(row, placed, plan))
  for (const chair of prepared.filter(isChair))
    placed.push(seatChair(chair, { prepared, placed, plan }))
  for (const [index, row] of placed.entries()) placed[index] = turnToFace(row, placed, plan)
  return prepared.flatMap(({ id }) => placed.find((row) => row.id === id) ?? [])
}

type KnownRow = Fields & { kind: AnalysisKind }

const isKnown = (row: Fields): row is KnownRow => isAnalysisKind(row.kind)

/** Of two pieces in one place the earlier one stays. */
function priorityOf({ kind }: PlacedRow): number {
  if (kind === 'fridge') return 0
  if (kind === 'sofa') return 1
  return kind === 'bed' ? 3 : 2
}

/** Chairs and tables find each other by these names, so a usable one stays. */
export function nameRows<Row extends object>(rows: readonly Row[]): (Row & { id: string })[] {
  const taken = new Set<string>()
  return rows.map((row, index) => {
    let number = index + 1
    const { id: name } = fieldsOf(row)
    let id = typeof name === 'string' && ID.test(name) ? name : `item-${number}`
    while (taken.has(id)) {
      const next = `${id.slice(0, KEPT_ID_LENGTH)}-${number}`
      // A long name that already ends this way would stay the same for ever.
      if (next === id) number += 1
      else id = next
    }
    taken.add(id)
    return { ...row, id }
  })
}

function placeRow(row: PlacedRow, placed: readonly PlacedRow[], plan: AnalysisPlan): PlacedRow {
  if (!row.fits) return settled(row, row.reason)
  const twin = twinOf(row, placed)
  const fault = twin ? TEXT.twin(twin.label) : faultOf(row, placed, plan)
  const shorter = fault && !twin ? shortenRun(row, placed, plan) : undefined
  return settled(shorter ?? row, shorter ? '' : fault)
}

/** Two photos of one sofa easily become a sofa and a bed. */
const twinOf = (row: PlacedRow, placed: readonly PlacedRow[]) =>
  SEEN_TWICE.includes(row.kind)
    ? placed.find(
        (other) =>
          other.fits &&
          SEEN_TWICE.includes(other.kind) &&
          dist(row, other) < SAME_PLACE_M &&
          rotatedRectanglesOverlap(row, other),
      )
    : undefined

/** A run that reaches into its neighbour was only measured badly: one of its ends is right. */
function shortenRun(row: PlacedRow, placed: readonly PlacedRow[], plan: AnalysisPlan) {
  const wall = wallNamed(row.wall, plan.walls)
  if (!wall || !KITCHEN_RUNS.includes(row.kind) || roomFaultOf(row, placed, plan)) return undefined
  const { u } = wallFrame(wall)
  let width = Math.floor((row.width - SHORTER_BY_M) * 20) / 20
  for (; width >= SHORTEST_RUN_M; width = Math.round((width - SHORTER_BY_M) * 100) / 100)
    for (const side of [-1, 1]) {
      const shorter = movedBy({ ...row, width }, u, (side * (row.width - width)) / 2)
      if (faultOf(shorter, placed, plan) === '')
        return { ...shorter, placementWarning: TEXT.shortened(row.width, width) }
    }
  return undefined
}

function turnToFace(row: PlacedRow, placed: readonly PlacedRow[], plan: AnalysisPlan): PlacedRow {
  const target = placed.find(({ id, fits }) => fits && id === row.facesId && id !== row.id)
  if (!row.fits || !target) return row
  const wanted = turnTowards(row, target)
  const isFacing = Math.cos(((wanted - row.rotationY) * Math.PI) / 180) >= 0
  // What stands at a wall keeps its back or its front to it.
  const atWall = isFacing ? row.rotationY : row.rotationY + 180
  const turned = { ...row, rotationY: roundTurn(row.wall === null ? wanted : atWall) }
  const reason = faultOf(turned, placed, plan)
  return { ...turned, fits: reason === '', reason }
}
