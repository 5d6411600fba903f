// The plan of a room on paper: its contour with the length of each wall, and the cut-outs.

import { html, raw } from 'hono/html'
import { type PaperPlan, paperPlanSvg } from '../../../src/core/drawn-plan/paper.ts'
import type { RoomMeasurement } from '../../../src/core/estimate-model/types.ts'
import { formatLengthLabel } from '../../../src/core/measurement-plan/index.ts'
import type { Markup } from './layout.ts'

const COLORS = {
  ceiling: 'color-mix(in srgb, var(--accent-line) 8%, #fff)',
  wall: 'var(--accent-text)',
}

/** Metres for a client. The workshop has centimetres to the millimetre, and letters for the sizes beside the plan. */
export function roomPlan(measurement: RoomMeasurement, isForWorkshop: boolean): Markup {
  if (isForWorkshop) return drawn(measurement, square(0.032), true)
  const large = drawn(measurement, square(0.042))
  if (hasManyWalls(measurement)) return large
  return html`<div class="screen-only">${large}</div>
    <div class="paper-only">${drawn(measurement, BESIDE_LINES)}</div>`
}

/** Their lengths would hide a small plan. */
export const hasManyWalls = ({ vertices }: RoomMeasurement) => vertices.length > 8

/** In heights of a letter of these lines, as the style has it: on paper the lengths are as easy to read. */
const BESIDE_LINES = { width: 12, height: 9, letter: 1 }

const drawn = (
  { vertices, cutouts = [] }: RoomMeasurement,
  sheet: PaperPlan['sheet'],
  isForWorkshop = false,
): Markup =>
  raw(
    paperPlanSvg(vertices, {
      sheet,
      lenText: isForWorkshop ? centimetres : metres,
      cutouts,
      colors: COLORS,
      isNamed: isForWorkshop,
      margin: 0.12,
    }),
  )

const square = (letter: number) => ({ width: 1, height: 1, letter })
const centimetres = (mm: number) => formatLengthLabel(mm, 'cm')
const metres = (mm: number) => formatLengthLabel(mm, 'm').replace('.', ',')
