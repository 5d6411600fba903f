// The kinds of lamps that a company's catalogue has for a ceiling, and all in which they differ. Whoever lays
// lamps out, draws, counts or prices them asks here, so another kind is one more entry.

interface LampKind {
  /** One hangs in the middle of the ceiling, whatever number of spots was chosen. */
  isAlone: boolean
  /** It runs along the edge of the ceiling and is sold by the metre; the spots beside it are plain ones. */
  isStrip: boolean
  /** The client's page has the lamps that hang with it; for all others it shows spots. */
  isKnownToClient: boolean
  /**
   * From below it is a disc as wide as the catalogue says; else that width is its length, and plain lamps stand
   * for it.
   */
  isRound: boolean
  /** Its model is shown no wider, whatever the catalogue says. */
  widestM: number
}

export const LAMP_KINDS = {
  spot: { isAlone: false, isStrip: false, isKnownToClient: true, isRound: true, widestM: 0.6 },
  track: { isAlone: false, isStrip: false, isKnownToClient: false, isRound: false, widestM: 0.6 },
  chandelier: { isAlone: true, isStrip: false, isKnownToClient: false, isRound: true, widestM: 3 },
  led: { isAlone: false, isStrip: true, isKnownToClient: true, isRound: false, widestM: 0.6 },
} satisfies Record<string, LampKind>

export type LampCategory = keyof typeof LAMP_KINDS

export const isLampCategory = (value: unknown): value is LampCategory =>
  typeof value === 'string' && Object.hasOwn(LAMP_KINDS, value)

/** Where no lamp of the catalogue was chosen, plain spots hang. */
export const lampKind = (category?: string): LampKind =>
  LAMP_KINDS[isLampCategory(category) ? category : 'spot']
