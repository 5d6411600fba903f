// The unit in which this device's owner types lengths. It stands in local storage and nowhere else.

import type { LengthUnit } from '../core/measurement-plan/types.ts'

const KEY = 'tavelon.lengthUnit'

export function getLengthUnit(): LengthUnit {
  try {
    return localStorage.getItem(KEY) === 'm' ? 'm' : 'cm'
  } catch {
    return 'cm' // Storage may be closed to the page; centimetres are the trade's habit.
  }
}

export function setLengthUnit(unit: LengthUnit) {
  if (unit !== 'cm' && unit !== 'm') return
  try {
    localStorage.setItem(KEY, unit)
  } catch {
    // The choice is lost with a full storage; typing goes on in the stored unit.
  }
  window.dispatchEvent(new CustomEvent('length-unit-change', { detail: unit }))
}

export const lengthUnitHint = (unit: LengthUnit = getLengthUnit()) =>
  unit === 'cm'
    ? 'Вводите сантиметры: 168 = 1,68 м. Можно с единицей: «1,68 м».'
    : 'Вводите метры: 1,68 = 168 см. Можно с единицей: «168 см».'
