// The money of one estimate line, and the quantities that a room's geometry dictates. Nothing else
// multiplies a quantity by a price, so the phone, the page and the service agree to the kopeck.

import type { CalculatedFigures } from '../measurement-plan/types.ts'
import { multiplyRounded, roundQuantity } from './money.ts'
import type { LinkedQuantitySource } from './types.ts'

export const MAX_QUANTITY = 1_000_000
export const MAX_UNIT_PRICE_KOPECKS = 1_000_000_000

/** Null while the price is unknown. */
export function computeLineTotalKopecks(line: {
  quantity: number
  unitPriceKopecks?: number | null
}): number | null {
  const { quantity, unitPriceKopecks: price } = line
  if (price === null || price === undefined || !Number.isFinite(price)) return null
  if (!Number.isFinite(quantity) || quantity < 0) return null
  return multiplyRounded(quantity, price)
}

/** A line without a price adds nothing. */
export const itemsSumKopecks = (lines: readonly Parameters<typeof computeLineTotalKopecks>[0][]) =>
  lines.reduce((sum, line) => sum + (computeLineTotalKopecks(line) ?? 0), 0)

/** Measurements stored by earlier versions may lack everything but area and perimeter. */
type StoredFigures = Pick<CalculatedFigures, 'areaMm2' | 'perimeterMm'> & Partial<CalculatedFigures>

/** A perimeter's own rounding may leave it a hair above a whole metre. */
const WHOLE_METRE_TOLERANCE_MM = 1

type QuantityRule = (figures: StoredFigures) => number | undefined

const QUANTITY_RULES: Record<LinkedQuantitySource, QuantityRule> = {
  area: ({ areaMm2 }) => roundQuantity(areaMm2 / 1_000_000),
  perimeter: ({ perimeterMm }) => metres(perimeterMm),
  'perimeter-ceil': ({ perimeterMm }) => Math.ceil((perimeterMm - WHOLE_METRE_TOLERANCE_MM) / 1000),
  arcs: ({ arcLengthMm }) => metres(arcLengthMm ?? 0),
  corners: ({ cornerCount }) => (Number.isInteger(cornerCount) ? cornerCount : undefined),
  cutouts: ({ cutoutPerimeterMm }) => metres(cutoutPerimeterMm ?? 0),
  'cutouts-count': ({ cutoutCount }) => (Number.isInteger(cutoutCount) ? cutoutCount : 0),
}

export const LINKED_QUANTITY_SOURCES = Object.freeze(
  Object.keys(QUANTITY_RULES),
) as readonly LinkedQuantitySource[]

/**
 * The quantity that a linked line must carry. No value means that the line keeps the one it has:
 * a number that the employee has already seen is never zeroed because a contour became invalid.
 */
export function deriveLinkedQuantity(line: {
  quantitySource: string
  calculated?: StoredFigures | null
}): number | undefined {
  const source = LINKED_QUANTITY_SOURCES.find((linked) => linked === line.quantitySource)
  return source && line.calculated ? QUANTITY_RULES[source](line.calculated) : undefined
}

function metres(mm: number): number {
  return roundQuantity(mm / 1000)
}
