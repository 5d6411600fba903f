// A ceiling design in words: the client reads what he has chosen, and the company what it has to make.

import { FINISH_NAMES, SCHEME_NAMES } from './tables.ts'
import type { CeilingDesign } from './types.ts'

/** A stored design may be of another version, which lacks a member or holds a word that is unknown here. */
type StoredDesign = Partial<CeilingDesign>

const UNKNOWN = '—'

/** What the client reads. */
export const describeDesign = (design: StoredDesign): string => inWords(design)

/** What the company reads: it orders by the number of spots and the colour, too. */
export function describeChoice(variantName: string, design: StoredDesign = {}): string {
  const { scheme, items, spotCount, color } = design
  // Fewer lamps may fit the room than were asked for.
  const spots = scheme === 'spots' ? ` (${items?.length ?? spotCount})` : ''
  return `${variantName}: ${inWords(design, spots)}, оттенок ${color || UNKNOWN}.`
}

function inWords({ finish, scheme, edge, drop }: StoredDesign, spots = ''): string {
  const contour = edge === 'shadow' ? ', теневой контур' : ''
  const light = `${nameIn(SCHEME_NAMES, scheme)}${contour}${spots}`
  const centimetres = Math.round((drop || 0) * 100)
  return `полотно ${nameIn(FINISH_NAMES, finish)}, ${light}, опуск ${centimetres} см`
}

const nameIn = (names: Record<string, string>, key = '') =>
  Object.hasOwn(names, key) ? names[key] : UNKNOWN
