// The plan of a room on paper: its contour with the length of each wall, and the cut-outs.

import { raw } from 'hono/html'
import { paperPlanSvg } from '../../../src/core/drawn-plan/paper.ts'
import type { RoomMeasurement } from '../../../src/core/estimate-model/types.ts'
import { formatLengthLabel } from '../../../src/core/measurement-plan/index.ts'
import type { Markup } from './layout.ts'

const COLORS = {
  ceiling: 'color-mix(in srgb, var(--accent-line) 8%, #fff)',
  wall: 'var(--accent-text)',
}

/** Metres for a client. The workshop has centimetres to the millimetre, and letters for the sizes beside the plan. */
export const roomPlan = (
  { vertices, cutouts = [] }: RoomMeasurement,
  isForWorkshop: boolean,
): Markup => {
  const lenText = isForWorkshop ? centimetres : metres
  const sheet = { width: 1, height: 1, letter: isForWorkshop ? 0.032 : 0.042 }
  return raw(
    paperPlanSvg(vertices, {
      sheet,
      lenText,
      cutouts,
      colors: COLORS,
      isNamed: isForWorkshop,
      margin: 0.12,
    }),
  )
}

const centimetres = (mm: number) => formatLengthLabel(mm, 'cm')
const metres = (mm: number) => formatLengthLabel(mm, 'm').replace('.', ',')
