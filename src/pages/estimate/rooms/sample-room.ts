// Rooms and filled-in forms for the tests of this folder.

import { openRoom } from '../../../core/estimate-model/sample.ts'
import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { buildRectangle } from '../../../core/measurement-plan/index.ts'
import type { Cutout } from '../../../core/measurement-plan/types.ts'
import { revalidateMeasurement } from './shape/verdicts.ts'

export const rectangle = (lengthMm: number, widthMm: number) =>
  buildRectangle({ lengthMm, widthMm })

/** A measured room whose contour has just been checked. */
export function roomOf(...of: Parameters<typeof openRoom>): EstimateRoom {
  const room = openRoom(...of)
  revalidateMeasurement(room)
  return room
}

/** A room as it is added: 3 × 3 m that nobody measured. */
export const newRoom = () =>
  roomOf(rectangle(3000, 3000), { dimensionsConfirmed: false, activeMeasurementSource: 'sketch' })

export const pipe = (changes: Partial<Cutout> = {}): Cutout => ({
  id: 'pipe',
  shape: 'circle',
  label: '',
  xMm: 1000,
  yMm: 500,
  widthMm: 100,
  heightMm: 100,
  rotationDeg: 0,
  ...changes,
})

/** Reads as a form whose fields hold these texts; a field that is not named is empty. */
export const filled = <Form>(values: Record<string, string>, others: Partial<Form> = {}): Form =>
  new Proxy(others as Record<string, unknown>, {
    get: (known, name: string) => (name in known ? known[name] : { value: values[name] ?? '' }),
  }) as Form

export const wordsOf = (html: string) =>
  html
    .replace(/<svg.*?<\/svg>/gs, '')
    .replace(/<[^>]+>/g, ' ')
    .replace(/ +([.,])/g, '$1')
    .replace(/\s+/g, ' ')
    .trim()
