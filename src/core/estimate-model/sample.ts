// The rooms and orders that tests and benchmarks everywhere begin with, as an estimate page would
// send them.

import * as contourMeasurement from '../contour-measurement/index.ts'
import * as estimateCalculation from '../estimate-calculation/index.ts'
import * as measurementPlan from '../measurement-plan/index.ts'
import type { ContourVertex, Cutout } from '../measurement-plan/types.ts'
import { normaliseEstimate, normaliseRoom } from './index.ts'
import type { EstimateDraft, EstimateRoom, RoomSpec } from './types.ts'

export const normalise = (payload: unknown, roomSpec?: RoomSpec) =>
  normaliseEstimate(payload, measurementPlan, estimateCalculation, contourMeasurement, roomSpec)

export const normaliseOneRoom = (payload: unknown, roomSpec?: RoomSpec) =>
  normaliseRoom(payload, measurementPlan, estimateCalculation, contourMeasurement, roomSpec)

/** The document of a payload that is in order. */
export function draftOf(payload: unknown): EstimateDraft {
  const { value, error } = normalise(payload)
  if (!value) throw new Error(error)
  return value
}

export const estimateWith = <Changes extends object>(changes: Changes) => ({
  customer: { name: 'Дом' },
  ...changes,
})

export const lineWith = <Changes extends object>(changes: Changes) => ({
  label: 'Полотно',
  unit: 'м²',
  quantity: 1,
  quantitySource: 'manual',
  unitPriceKopecks: 100,
  ...changes,
})

/** 3 m × 4 m, unless changed. */
export const roomWith = <Changes extends object>(changes: Changes) => ({
  name: 'Кухня',
  measurement: {
    mode: 'rectangle',
    vertices: measurementPlan.buildRectangle({ lengthMm: 3000, widthMm: 4000 }),
    heightMm: 2700,
  },
  items: [],
  ...changes,
})

/** A room as a page holds it once it has judged the contour. */
export function openRoom(
  vertices: ContourVertex[],
  { cutouts = [], ...changes }: Partial<EstimateRoom> & { cutouts?: Cutout[] } = {},
): EstimateRoom {
  return {
    id: 'room',
    name: 'Кухня',
    ceilingSelection: '',
    notes: '',
    items: [],
    measurement: {
      mode: 'contour',
      vertices,
      heightMm: 2700,
      ...(cutouts.length > 0 && { cutouts }),
      ...measurementPlan.evaluateMeasurementGeometry(vertices, cutouts),
    },
    activeMeasurementSource: 'legacy',
    dimensionsConfirmed: true,
    includeInEstimate: true,
    contourSketch: null,
    contourMeasurement: null,
    production: null,
    discount: null,
    ...changes,
  }
}

const L_SHAPE: [x: number, y: number][] = [
  [0, 0],
  [40, 0],
  [40, 20],
  [20, 20],
  [20, 30],
  [0, 30],
]

/** The drawing of an L-shaped room, in screen units, with ids p1 to p6. */
export const sketch = {
  points: L_SHAPE.map(([x, y], index) => ({ id: `p${index + 1}`, x: x * 9, y: y * 9 })),
  closed: true,
  nextSeq: 7,
}

const measured = (lengthMm: number) => ({ lengthMm, source: 'measured' })

/** Four typed sides out of six: 4 m × 3 m with a corner of 2 m × 1 m left out, 10 m². */
export const typedLengths = {
  edges: {
    'p1|p2': measured(4000),
    'p2|p3': measured(2000),
    'p3|p4': measured(2000),
    'p4|p5': measured(1000),
  },
  angles: Object.fromEntries(
    sketch.points.map(({ id }) => [id, { rightAngle: true, confirmed: true }]),
  ),
  diagonals: {},
  confirmed: true,
}

export const sketchedRoomWith = <Changes extends object>(changes: Changes) =>
  roomWith({ contourSketch: sketch, contourMeasurement: typedLengths, ...changes })
