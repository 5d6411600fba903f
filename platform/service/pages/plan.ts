// The plan of a room for its client: its contour with the length of each wall, and the cut-outs.

import { html, raw } from 'hono/html'
import { drawPaperPlan, type PaperPlan } from '../../../src/core/drawn-plan/paper.ts'
import type { RoomMeasurement } from '../../../src/core/estimate-model/types.ts'
import { formatLengthLabel } from '../../../src/core/measurement-plan/index.ts'
import type { Markup } from './layout.ts'

interface ClientPlan {
  drawings: Markup
  /** How many lines of text the plan takes above the room's own on paper; none where it stands beside them. */
  linesAbove: number
}

export const COLORS = {
  ceiling: 'color-mix(in srgb, var(--accent-line) 8%, #fff)',
  wall: 'var(--accent-text)',
}

const ON_SCREEN = { width: 1, height: 1, letter: 0.042 }
/** In heights of a letter of the estimate's lines, so that the plan's lengths are as easy to read. */
const LOW = { width: 12, height: 6.5, letter: 1 }
const HIGH = { width: 12, height: 9, letter: 1 }
const LARGE = { width: 36, height: 11, letter: 1 }
const LARGEST = { width: 36, height: 18, letter: 1 }
const LINE = 1.7
/** Behind a longer leader a length seems to belong to another wall. */
const LONGEST_LEADER = 0.5

export function clientPlan(measurement: RoomMeasurement): ClientPlan {
  const walls = measurement.vertices.length
  const [usual, larger] = walls > 8 ? [LARGE, LARGEST] : [walls > 4 ? HIGH : LOW, LARGE]
  const smallest = drawnOn(usual, measurement)
  const isClear = smallest.longestLeader <= LONGEST_LEADER
  const { width, height } = isClear ? usual : larger
  const { svg } = isClear ? smallest : drawnOn(larger, measurement)
  return {
    drawings: html`<div class="screen-only">${raw(drawnOn(ON_SCREEN, measurement).svg)}</div>
      <div class="paper-only" style="--width: ${width}em; --height: ${height}em">${raw(svg)}</div>`,
    linesAbove: width === LARGE.width ? Math.ceil(height / LINE) : 0,
  }
}

const drawnOn = (sheet: PaperPlan['sheet'], { vertices, cutouts = [] }: RoomMeasurement) =>
  drawPaperPlan(vertices, {
    sheet,
    lenText: metres,
    cutouts,
    colors: COLORS,
    isNamed: false,
    margin: 0.12,
  })

const metres = (mm: number) => formatLengthLabel(mm, 'm').replace('.', ',')
