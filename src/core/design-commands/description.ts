// A ceiling design in words: the client reads what he has chosen, and the company what it has to make.

import { FINISH_NAMES, SCHEME_NAMES } from './tables.ts'
import type { CeilingDesign } from './types.ts'

/** A stored design may be of another version, which lacks a member or holds a word that is unknown here. */
type StoredDesign = Partial<CeilingDesign>

const UNKNOWN = '—'

/** What the client reads. */
export const describeDesign = (design: StoredDesign): string => inWords(design)

/**
 * What the company reads: it orders by the number of spots and the colour, too. Behind the contour that number would
 * read as a gap's width to those in the workshop.
 */
export function describeChoice(
  variantName: string,
  design: StoredDesign = {},
  isForWorkshop = false,
): string {
  const { scheme, items, spotCount, color } = design
  // Fewer lamps may fit the room than were asked for.
  const spots = scheme === 'spots' ? ` (${items?.length ?? spotCount})` : ''
  return `${variantName}: ${inWords(design, spots, isForWorkshop)}, оттенок ${color || UNKNOWN}.`
}

function inWords(
  { finish, scheme, edge, drop }: StoredDesign,
  spots = '',
  isForWorkshop = false,
): string {
  const contour = edge === 'shadow' ? ', теневой контур' : ''
  const light = nameIn(SCHEME_NAMES, scheme) + (isForWorkshop ? spots + contour : contour + spots)
  const centimetres = Math.round((drop || 0) * 100)
  return `полотно ${nameIn(FINISH_NAMES, finish)}, ${light}, опуск ${centimetres} см`
}

const nameIn = (names: Record<string, string>, key = '') =>
  Object.hasOwn(names, key) ? names[key] : UNKNOWN
