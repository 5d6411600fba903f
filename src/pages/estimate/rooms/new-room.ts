// A room as it comes into an estimate: nothing of it is measured yet.

import { startMeasurement } from '../../../core/estimate-model/index.ts'
import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { localId } from '../../../data/ids.ts'

/** `place` counts from 1. */
export function newRoom(place: number, id = localId('room')): EstimateRoom {
  const room = {
    id,
    name: `Помещение ${place}`,
    ceilingSelection: '',
    notes: '',
    measurement: startMeasurement(),
    dimensionsConfirmed: false,
    includeInEstimate: true,
    discount: null,
    items: [],
  }
  return room as unknown as EstimateRoom // The first save adds what is still unset.
}
