// The unit in which this device's owner types lengths. It stands in local storage and nowhere else.

import { LENGTH_UNITS } from '../core/measurement-plan/index.ts'
import type { LengthUnit } from '../core/measurement-plan/types.ts'

const KEY = 'tavelon.lengthUnit'

const HINTS: Record<LengthUnit, string> = {
  cm: 'Вводите сантиметры: 168 = 1,68 м. Можно с единицей: «1,68 м».',
  m: 'Вводите метры: 1,68 = 168 см. Можно с единицей: «168 см».',
}

/** Centimetres are the trade's habit. */
const USUAL: LengthUnit = 'cm'

/** The unit in which this window's fields are written, once it follows the other windows. */
let shownUnit: LengthUnit | null = null

export const getLengthUnit = (): LengthUnit => shownUnit ?? storedUnit()

function storedUnit(): LengthUnit {
  try {
    const stored = localStorage.getItem(KEY)
    return LENGTH_UNITS.find((unit) => unit === stored) ?? USUAL
  } catch {
    return USUAL // Storage may be closed to the page.
  }
}

export function setLengthUnit(unit: LengthUnit) {
  if (!LENGTH_UNITS.includes(unit)) return
  try {
    localStorage.setItem(KEY, unit)
  } catch {
    // The choice is lost with a full storage; typing goes on in the stored unit.
  }
  announce(unit)
}

/**
 * Call it once. A number belongs to the unit that stands at its field: this window goes on in its own until it has
 * heard of another one's choice, and before it changes, whoever is typing a length here is interrupted.
 */
export function followOtherWindows() {
  shownUnit = storedUnit()
  const follow = () => {
    const unit = storedUnit()
    if (unit === shownUnit) return
    window.dispatchEvent(new Event('length-unit-outdated'))
    announce(unit)
  }
  window.addEventListener('storage', follow)
  window.addEventListener('pageshow', follow) // A page that is kept for "back" hears of no change meanwhile.
}

function announce(unit: LengthUnit) {
  if (shownUnit) shownUnit = storedUnit()
  window.dispatchEvent(new CustomEvent('length-unit-change', { detail: unit }))
}

export const lengthUnitHint = (unit: LengthUnit = getLengthUnit()) => HINTS[unit]
