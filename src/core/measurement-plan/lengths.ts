// Lengths as people type and read them. Stored lengths are whole millimetres; the device's unit
// only decides what a bare number means and how a length is shown.

import { joinDigits } from '../typed-number.ts'
import { isNumber } from '../unknown-values.ts'
import type { LengthUnit } from './types.ts'

interface UnitFacts {
  mm: number
  /** In texts and drawings; undefined: as many as the length has, and drawings name the unit only once. */
  decimals?: number
  name: string
}

/** Whatever depends on the device's unit asks here, or has an entry of its own for each unit. */
export const UNIT_FACTS: Readonly<Record<LengthUnit, UnitFacts>> = {
  cm: { mm: 10, name: 'см' },
  m: { mm: 1000, decimals: 2, name: 'м' },
}

/** Without the mark the 3D editor would load 7 KB more, and the estimate page 5. */
export const LENGTH_UNITS = /* @__PURE__ */ Object.keys(UNIT_FACTS) as readonly LengthUnit[]

/** Of a whole ceiling and of each of its levels. */
export const HEIGHT_LIMITS_MM = { min: 1500, max: 6000 }

const UNIT_FACTORS_M: Readonly<Record<string, number>> = {
  мм: 0.001,
  mm: 0.001,
  см: 0.01,
  cm: 0.01,
  м: 1,
  m: 1,
}

const TYPED_LENGTH = /^(\d+(?:[.,]\d+)?)\s*(мм|см|м|mm|cm|m)?\.?$/i

/** Metres, or null when the input is no positive length. A written unit wins over `unit`. */
export function parseLengthInput(raw: unknown, unit: LengthUnit = 'm'): number | null {
  const bareFactor = UNIT_FACTS[unit].mm / 1000
  if (typeof raw === 'number') return isPositive(raw) ? raw * bareFactor : null
  if (typeof raw !== 'string') return null
  const [, digits, writtenUnit] = joinDigits(raw).match(TYPED_LENGTH) ?? []
  const typed = Number(digits?.replace(',', '.'))
  if (!isPositive(typed)) return null
  const factor = writtenUnit ? UNIT_FACTORS_M[writtenUnit.toLowerCase()] : undefined
  return Math.round(typed * (factor ?? bareFactor) * 100_000) / 100_000
}

/** Metres from a text that carries no unit word. */
export function parseLengthMeters(raw: unknown): number | null {
  if (typeof raw === 'number') return isPositive(raw) ? raw : null
  if (typeof raw !== 'string') return null
  const text = raw.trim().replace(',', '.')
  const meters = /^\d+(\.\d+)?$/.test(text) ? Number(text) : 0
  return isPositive(meters) ? meters : null
}

export function formatLengthInput(mm: number | null | undefined, unit: LengthUnit = 'm'): string {
  if (!isNumber(mm)) return ''
  const shown = Math.round(mm) / UNIT_FACTS[unit].mm
  return String(shown).replace('.', ',')
}

/** For a sentence, which names the unit itself. */
export function formatLength(mm: number, unit: LengthUnit, moreDecimals = 0): string {
  const { mm: unitMm, decimals } = UNIT_FACTS[unit]
  if (decimals === undefined) return formatLengthInput(mm, unit)
  return (mm / unitMm).toFixed(decimals + moreDecimals).replace('.', ',')
}

/** Drawings show metres with a point and two decimals, so that labels keep one width. */
export function formatLengthLabel(mm: number | null | undefined, unit: LengthUnit = 'm'): string {
  if (!isNumber(mm)) return ''
  const { mm: unitMm, decimals, name } = UNIT_FACTS[unit]
  if (decimals === undefined) return formatLengthInput(mm, unit)
  return `${(mm / unitMm).toFixed(decimals)} ${name}`
}

export function metersToMm(meters: number): number {
  return Math.round(meters * 1000)
}

export function mmToMeters(mm: number): number {
  return mm / 1000
}

function isPositive(value: number): boolean {
  return Number.isFinite(value) && value > 0
}
