// Recounts the open estimate on the device, by the rules that the service applies on every save.

import {
  computeEstimateTotals,
  computeRemainder,
} from '../../../core/estimate-calculation/index.ts'
import { computeEstimateSummary } from '../../../core/estimate-model/index.ts'
import type { EstimateDraft } from '../../../core/estimate-model/types.ts'
import { hasStartSizes, type MeasuredRoom } from '../facts.ts'
import { hasUnreadNumber } from '../numbers/typed.ts'
import type { LocalSummary } from '../state.ts'

export function computeLocalSummary(draft: EstimateDraft): LocalSummary {
  const calculation = { computeEstimateTotals, computeRemainder }
  const { advanceKopecks, ...summary } = computeEstimateSummary(draft, calculation)
  // Only this page knows of a number that could not be read: what is stored is a number like any other.
  return { ...summary, isComplete: summary.isComplete && !hasUnreadNumber(draft) }
}

export function roomsGeometryTotals(rooms: readonly CountedRoom[]): {
  areaMm2: number
  perimeterMm: number
} {
  const measured = rooms.flatMap((room) =>
    hasStartSizes(room) ? [] : (room.measurement.calculated ?? []),
  )
  return {
    areaMm2: measured.reduce((sum, { areaMm2 }) => sum + (areaMm2 ?? 0), 0),
    perimeterMm: measured.reduce((sum, { perimeterMm }) => sum + (perimeterMm ?? 0), 0),
  }
}

export type CountedRoom = MeasuredRoom & {
  measurement: { calculated?: { areaMm2?: number; perimeterMm?: number } | null }
}
