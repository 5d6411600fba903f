// The plan of a room on paper: its contour with the length of each wall, and the cut-outs.

import { raw } from 'hono/html'
import type { RoomMeasurement } from '../../../src/core/estimate-model/types.ts'
import { formatLengthLabel } from '../../../src/core/measurement-plan/index.ts'
import { roomPlanSvg } from '../../../src/core/plan-drawing.ts'
import type { Markup } from './layout.ts'

const COLORS = {
  ceiling: 'color-mix(in srgb, var(--accent-line) 8%, #fff)',
  wall: 'var(--accent-text)',
}

/** A wall that the text beside it names gets its letters. */
export const roomPlan = (
  { vertices, cutouts = [] }: RoomMeasurement,
  namedWall: number | null = null,
): Markup => raw(roomPlanSvg(vertices, { lenText, cutouts, paper: { ...COLORS, namedWall } }))

const lenText = (mm: number) => formatLengthLabel(mm, 'm').replace('.', ',')
