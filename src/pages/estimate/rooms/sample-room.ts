// Rooms and filled-in forms for the tests of this folder.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { buildRectangle } from '../../../core/measurement-plan/index.ts'
import type { ContourVertex, Cutout } from '../../../core/measurement-plan/types.ts'
import { revalidateMeasurement } from './rooms.ts'

export const rectangle = (lengthMm: number, widthMm: number) =>
  buildRectangle({ lengthMm, widthMm })

/** A measured room, freshly judged. */
export function roomOf(
  vertices: ContourVertex[],
  { cutouts = [], ...changes }: Partial<EstimateRoom> & { cutouts?: Cutout[] } = {},
): EstimateRoom {
  const measurement = { mode: 'contour' as const, vertices, heightMm: 2700, cutouts }
  const room: EstimateRoom = {
    id: 'room',
    name: 'Кухня',
    ceilingSelection: '',
    notes: '',
    items: [],
    measurement: { ...measurement, validationStatus: '', validationError: null, calculated: null },
    activeMeasurementSource: 'legacy',
    dimensionsConfirmed: true,
    includeInEstimate: true,
    contourSketch: null,
    contourMeasurement: null,
    production: null,
    discount: null,
    ...changes,
  }
  revalidateMeasurement(room)
  return room
}

/** As a new room is added: 3 × 3 m that nobody measured. */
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

/** The words of a piece of markup. */
export const wordsOf = (html: string) =>
  html
    .replace(/<svg.*?<\/svg>/gs, '')
    .replace(/<[^>]+>/g, ' ')
    .replace(/ +([.,])/g, '$1')
    .replace(/\s+/g, ' ')
    .trim()
