// How far a room reaches: sizes typed in the wrong unit show by it.

import { circleDiameterMm } from '../measurement-plan/index.ts'
import type { EstimateRoom, RoomMeasurement } from './types.ts'

/** No room is as small on both sides. */
const TINY_SIDE_MM = 200

/** Width and depth of the whole room, or null when there is nothing to measure. */
export function contourSpan(
  measurement: Pick<RoomMeasurement, 'vertices'> | null | undefined,
): [widthMm: number, depthMm: number] | null {
  const corners = (measurement?.vertices ?? []).filter(
    ({ xMm, yMm }) => Number.isFinite(xMm) && Number.isFinite(yMm),
  )
  if (corners.length < 2) return null
  // The two corners of a circle lie on one line.
  const diameterMm = circleDiameterMm(corners)
  if (diameterMm !== null) return [diameterMm, diameterMm]
  const span = (mms: number[]) => Math.max(...mms) - Math.min(...mms)
  return [span(corners.map(({ xMm }) => xMm)), span(corners.map(({ yMm }) => yMm))]
}

/** Metres typed where centimetres belong: the area would be next to nothing. */
export const isTinySpan = (span: readonly number[]) => Math.max(...span) <= TINY_SIDE_MM

/** Such a room counts in the totals, but nobody should be handed its price. */
export function isTinyRoom({ measurement }: Pick<EstimateRoom, 'measurement'>): boolean {
  const span = contourSpan(measurement)
  return span !== null && isTinySpan(span)
}
