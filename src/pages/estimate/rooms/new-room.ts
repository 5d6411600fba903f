// A room as it comes into an estimate: nothing of it is measured yet.

import { startMeasurement } from '../../../core/estimate-model/index.ts'
import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { localId } from '../../../data/ids.ts'

const TEXT = {
  name: (place: number) => `Помещение ${place}`,
}

/** Whether the page has given this name to a new room or a copy: nobody has typed it. */
export const isGivenName = (name: string) => /^Помещение \d+$| \(копия\)$/.test(name)

/** `place` counts from 1. */
export function newRoom(place: number, id = localId('room')): EstimateRoom {
  const room = {
    id,
    name: TEXT.name(place),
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
