// The blinds of a project's windows.

import { type Checked, fieldsOf, isPlainRecord, listOf } from '../unknown-values.ts'
import type { OpeningCovering } from './types.ts'

const MAX_COVERINGS = 40
const MAX_LEAVES = 8
/**
 * In metres: eight leaves need a window of at least 1.44 m.
 */
const NARROWEST_LEAF_M = 0.18

const TEXT = {
  list: 'Оформление окон: ожидается список до 40 проёмов.',
  opening: 'Оформление окон: выберите существующее окно или балконный проём без повторов.',
  leaves: 'Оформление окна: 1–8 створок, опускание каждой от 0 до 100 %.',
  width: 'Для такой ширины окна слишком много створок.',
}

interface CoveredOpening {
  id: string
  type: string
  width: number
}

export const canBeCovered = ({ type }: { type: string }) =>
  type === 'window' || type === 'glass_door_balcony'

/** How many leaves a window of this width may have; none: it is too narrow for a blind. */
export function mostLeaves(width: number): number {
  // Counts down to the first number that fits: 1.2 m gives 0.15 for eight and 0.171 for seven, so
  // six leaves of 0.2 remain. The negated comparison also turns down NaN, which ends at 0.
  let count = MAX_LEAVES
  while (count > 0 && !(width / count >= NARROWEST_LEAF_M)) count -= 1
  return count
}

/** What is left of stored blinds after windows went or became narrower. */
export function fittingCoverings(
  stored: readonly unknown[],
  openings: readonly CoveredOpening[],
): OpeningCovering[] {
  const widths = new Map(openings.map(({ id, width }) => [id, width]))
  // Each covering is checked in a list of its own, so one that fails drops out without taking the
  // others along. A window that has gone counts as 0 wide, which leaves no leaves and thereby an
  // error.
  return stored.map(fieldsOf).flatMap((covering) => {
    const most = mostLeaves(widths.get(covering.openingId as string) ?? 0)
    const leaves = listOf(covering.leaves).slice(0, most)
    return normaliseOpeningCoverings([{ ...covering, leaves }], openings).value ?? []
  })
}

/**
 * All or nothing: the first wrong entry refuses the whole list. Undefined means no blinds, while
 * null is an error.
 */
export function normaliseOpeningCoverings(
  value: unknown,
  openings: readonly CoveredOpening[],
): Checked<OpeningCovering[]> {
  if (value === undefined) return { value: [] }
  if (!Array.isArray(value) || value.length > MAX_COVERINGS) return { error: TEXT.list }
  // Holds the openings that still wait for a covering; each one leaves it when used, so a repeat
  // fails just like an unknown id or a plain door.
  const free = new Map(openings.filter(canBeCovered).map((opening) => [opening.id, opening]))
  const coverings: OpeningCovering[] = []
  for (const entry of value as unknown[]) {
    const { openingId, covering, leaves } = isPlainRecord(entry) ? entry : {}
    const opening = free.get(openingId as string)
    if (!opening) return { error: TEXT.opening }
    free.delete(opening.id)
    if ((covering !== 'none' && covering !== 'roller') || !isLeafList(leaves))
      return { error: TEXT.leaves }
    // The leaf check above has ruled out an empty list, so this never divides by zero.
    if (!(opening.width / leaves.length >= NARROWEST_LEAF_M)) return { error: TEXT.width }
    const levels = leaves.map((level) => Math.round(level * 100) / 100)
    coverings.push({ openingId: opening.id, covering, leaves: levels })
  }
  return { value: coverings }
}

/**
 * Levels are shares from 0 to 1; NaN fails both comparisons.
 */
const isLeafList = (value: unknown): value is number[] =>
  Array.isArray(value) &&
  value.length >= 1 &&
  value.length <= MAX_LEAVES &&
  value.every((level) => typeof level === 'number' && level >= 0 && level <= 1)
