// The furniture list as an employee is correcting it. What was typed stays until it is sent, however often
// the page is drawn and whichever analysis arrives meanwhile.

import {
  ANALYSIS_KINDS,
  MAX_WALL_ITEMS,
  nameRows,
  type WallItemRow,
} from '../../../core/furniture-plan/index.ts'
import type { PhotoAnalysis } from '../../../core/three-d-project/types.ts'
import { state } from '../state.ts'
import { analysisPlan } from './facts.ts'

export interface Entry {
  /** Tells rows apart: they may lack a name, or share one. */
  key: number
  row: WallItemRow
}

interface Corrections {
  /** The list that they began with, as the analysis has it. */
  source: string
  entries: readonly Entry[]
}

/** By project: whoever must open one anew, because a colleague was faster, finds the corrections again. */
const corrected = new Map<string, Corrections>()
let lastKey = 0

const newEntry = (row: WallItemRow): Entry => ({ key: ++lastKey, row })

const textOf = (entries: readonly Entry[]) => JSON.stringify(entries.map(({ row }) => row))

const idOfProject = () => state.stored.id ?? ''

export const correctedRows = (): readonly Entry[] => corrected.get(idOfProject())?.entries ?? []

/** Takes over the analysis's list where nothing was typed. True: it has another list than the one being corrected. */
export function followAnalysis(): boolean {
  const rows = rowsOf(state.stored.photoAnalysis)
  const source = JSON.stringify(rows)
  const known = corrected.get(idOfProject())
  if (known?.source === source) return false
  if (known && textOf(known.entries) !== known.source) return true
  corrected.set(idOfProject(), { source, entries: rows.map(newEntry) })
  return false
}

/** Older analyses have no list, but their rows went into what was placed. */
function rowsOf(analysis: PhotoAnalysis | undefined): WallItemRow[] {
  if (!analysis) return []
  if (analysis.items) return withTablesByName(analysis.items)
  return analysis.furniture
    .filter(({ kind, from }) => kind && from !== undefined)
    .map((proposal) => ({ ...proposal, wall: proposal.referenceWall ?? proposal.wall }))
}

/** A chair may tell its table by the number of its row, which another row gets when one is deleted. */
function withTablesByName(items: readonly WallItemRow[]): WallItemRow[] {
  const rows = nameRows(items)
  return rows.map((row) =>
    typeof row.at === 'number' ? { ...row, at: rows[row.at - 1]?.id ?? '' } : row,
  )
}

function change(entries: readonly Entry[]) {
  const known = corrected.get(idOfProject())
  if (known) corrected.set(idOfProject(), { ...known, entries })
}

export function changeRow(key: number, members: Partial<WallItemRow>) {
  change(
    correctedRows().map((entry) =>
      entry.key === key ? { key, row: { ...entry.row, ...members } } : entry,
    ),
  )
}

export function removeRow(key: number) {
  change(correctedRows().filter((entry) => entry.key !== key))
}

/** A full list stays as it is. */
export function addRow() {
  const entries = correctedRows()
  if (entries.length >= MAX_WALL_ITEMS) return
  const { label, size } = ANALYSIS_KINDS.sofa
  const [width, depth, height] = size
  const row: WallItemRow = {
    id: `manual-${Date.now()}`,
    kind: 'sofa',
    label,
    wall: analysisPlan().walls[0]?.label ?? null,
    from: 30,
    to: 70,
    distance: 0,
    width,
    depth,
    height,
    elevation: 0,
    orientation: 'along',
    faces: 'room',
    color: '#777777',
  }
  change([...entries, newEntry(row)])
}

export function dropCorrections() {
  corrected.delete(idOfProject())
}

/** The service has the sent list now: what was typed since is a correction of that one. */
export function settleCorrections(sent: readonly Entry[]) {
  const known = corrected.get(idOfProject())
  if (known) corrected.set(idOfProject(), { ...known, source: textOf(sent) })
}
