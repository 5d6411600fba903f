// A room's plan in the phone's PDF: larger and with larger letters than the page's own panel shows it.

import { paperPlanSvg } from '../../../core/drawn-plan/paper.ts'
import type { PlanText } from '../../../core/drawn-plan/places.ts'
import { drawableVertices } from '../../../core/drawn-plan/screen.ts'
import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { contourEdges } from '../../../core/measurement-plan/index.ts'
import { roomSchemeDiagonals } from '../../../core/room-diagonals.ts'
import { partLabels } from '../../../widgets/plan-labels.ts'
import { lenText } from '../numbers/lengths.ts'

/** The height of letters, in pixels of the page that `styles/pdf.css` lays out. */
const LETTER = 13
const SHEETS = {
  half: { width: 370, height: 176, letter: LETTER },
  whole: { width: 760, height: 400, letter: LETTER },
}
/** On half a page's width, the length of a wall shorter than this share of the perimeter covers its neighbours'. */
const SHORT_WALL_SHARE = 0.05

export function planSvg(room: EstimateRoom): string {
  const { vertices, cutouts = [] } = room.measurement
  return paperPlanSvg(vertices, {
    sheet: isDetailedPlan(room) ? SHEETS.whole : SHEETS.half,
    margin: 0.11,
    lenText,
    cutouts,
    diagonals: roomSchemeDiagonals(room),
    isNamed: true,
    fontFamily: 'sans-serif',
    settle,
  })
}

/** As on the screen, lengths step aside from names and from each other. */
function settle(texts: PlanText[], size: number): PlanText[] {
  const labels = texts.map(({ text, of, line, usual }) => {
    const halfWidth = 0.3 * size * text.length
    const [place = { xMm: 0, yMm: 0 }] = usual
    if (of === 'cutout' || of === 'corner') return { halfWidth, places: [place] }
    const [from, to] = of === 'wall' ? (line ?? []) : []
    return { halfWidth, line: from && to ? { from, to } : { from: place, to: place } }
  })
  const places = partLabels(labels, size)
  return texts.map((text, index) => {
    const place = places[index]
    return place ? { ...text, usual: [place, ...text.usual.slice(1)], isSettled: true } : text
  })
}

/** Niches, ledges and many corners need the page's whole width. */
export function isDetailedPlan({ measurement }: EstimateRoom): boolean {
  const lengths = contourEdges(drawableVertices(measurement.vertices)).map((edge) => edge.lengthMm)
  const aroundMm = lengths.reduce((sum, length) => sum + length, 0)
  return Math.min(...lengths) < SHORT_WALL_SHARE * aroundMm
}
