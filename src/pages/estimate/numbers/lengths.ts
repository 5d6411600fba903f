// Lengths and numbers as they are typed and shown on the page, in the device's unit.

import { roundQuantity } from '../../../core/estimate-calculation/index.ts'
import {
  formatLengthInput,
  formatLengthLabel,
  metersToMm,
  parseLengthInput,
  UNIT_FACTS,
} from '../../../core/measurement-plan/index.ts'
import { getLengthUnit } from '../../../widgets/length-unit.ts'

/** Metres, or null for an empty, zero, negative or malformed text. */
export const parseLen = (text: string) => parseLengthInput(text, getLengthUnit())

/** Whole millimetres; null also for what is shorter than half a millimetre. */
export const parseLenMm = (text: string) => metersToMm(parseLen(text) ?? 0) || null

/** As parseLen, but an empty field and a written zero mean "right at the corner". */
export const parseLenOrZero = (text: string) =>
  /^\s*(0*[.,]?0*)\s*$/.test(text) ? 0 : parseLen(text)

/** The text of a length field. */
export const lenInput = (meters: unknown) =>
  typeof meters === 'number' && Number.isFinite(meters)
    ? formatLengthInput(metersToMm(meters), getLengthUnit())
    : ''

export const lenInputMm = (mm: number | null | undefined) => formatLengthInput(mm, getLengthUnit())

export const lenLabel = (caption: string) => `${caption}, ${UNIT_FACTS[getLengthUnit()].name}`

/** A length as drawings show it. */
export const lenText = (mm: number) => formatLengthLabel(mm, getLengthUnit())

export const formatQtyForInput = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? String(roundQuantity(value)) : ''

// Areas and perimeters are rounded as the quantities that are billed by them. Plans and their forms
// write them with a point, lists and totals with a comma.
export const squareMeters = (mm2: number) => roundQuantity(mm2 / 1e6).toFixed(2)
export const meters = (mm: number) => roundQuantity(mm / 1000).toFixed(2)
export const fixed2 = (value: number) => roundQuantity(value).toFixed(2).replace('.', ',')

/** Reads percentages, angles and quantities; anything but a plain decimal is no number. */
export function parseDecimal(raw: unknown): number | null {
  if (typeof raw === 'number') return Number.isFinite(raw) ? raw : null
  if (typeof raw !== 'string') return null
  const text = raw.trim()
  const value = /^-?\d+([.,]\d+)?$/.test(text) ? Number(text.replace(',', '.')) : Number.NaN
  return Number.isFinite(value) ? value : null
}

/** The value rounded to `digits`, always with its sign; nothing changed is said in words. */
export function formatSignedDelta(value: number, digits: number): string {
  const factor = 10 ** digits
  const rounded = Math.round(value * factor) / factor
  if (rounded === 0) return 'без изменений'
  return `${rounded > 0 ? '+' : '−'}${Math.abs(rounded).toFixed(digits)}`
}
