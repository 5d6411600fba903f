// What a company's price list may hold: the screen keeps to it, and the service refuses the rest.

import {
  estimateCurrencyLabel,
  MAX_UNIT_PRICE_KOPECKS,
  rublesToKopecks,
} from './estimate-calculation/index.ts'
import type { QuantitySource } from './estimate-calculation/types.ts'

export const PRICE_LIST_LIMITS = {
  /** The most works in each of the list's two sections. */
  works: 60,
  solutions: 12,
  priceKopecks: MAX_UNIT_PRICE_KOPECKS,
  /** Lengths of texts. */
  label: 60,
  unit: 20,
  solutionName: 80,
  solutionText: 2000,
  /** The largest file from which a whole list is read. */
  fileBytes: 512 * 1024,
}

/** Where a work's quantity comes from, as the price list and its files call it. */
export const QUANTITY_SOURCE_NAMES: Record<QuantitySource, string> = {
  manual: 'Вручную',
  area: 'Площадь',
  perimeter: 'Периметр',
  'perimeter-ceil': 'Периметр вверх до метра',
  arcs: 'Длина дуг',
  corners: 'Углы',
  cutouts: 'Обход вырезов',
  'cutouts-count': 'Число вырезов',
}

/**
 * A price as people type it or keep it in a table, also with the mark of its own currency; null: there is
 * none, undefined: the text is no price.
 */
export function readPriceKopecks(text: string, currency: string): number | null | undefined {
  const digits = text.replace(estimateCurrencyLabel(currency), '').replace(/\s/g, '')
  if (digits === '') return null
  const kopecks = /^\d+([.,]\d{0,2})?$/.test(digits) ? rublesToKopecks(digits) : null
  return kopecks !== null && kopecks <= PRICE_LIST_LIMITS.priceKopecks ? kopecks : undefined
}
