// A room's plan as it is printed: larger and with larger letters than the page's own panel shows it.

import type { EstimateRoom } from '../../core/estimate-model/types.ts'
import { contourEdges } from '../../core/measurement-plan/index.ts'
import { drawableVertices } from '../../core/plan-drawing.ts'
import { roomSchemeDiagonals } from '../../core/room-diagonals.ts'
import { partPlanLabels } from '../../widgets/plan-labels.ts'
import { schemeSvg } from './rooms/plan-svg.ts'

const LABEL_PX = 13
const DOT_PX = 3
/** From a corner to its letter. */
const LETTER_PX = 13
/** A plan leaves empty margins for letters, as shares of its larger side; paper needs less of them. */
const MARGIN = 0.16
const PAPER_MARGIN = 0.11
/** On half a page's width, the length of a wall shorter than this share of all covers its neighbours'. */
const SHORT_WALL_SHARE = 0.05

export const planSvg = (room: EstimateRoom) =>
  schemeSvg(room.measurement.vertices, roomSchemeDiagonals(room), room.measurement.cutouts)

/** Niches, ledges and many corners need the page's whole width. */
export function isDetailedPlan({ measurement }: EstimateRoom): boolean {
  const lengths = contourEdges(drawableVertices(measurement.vertices)).map((edge) => edge.lengthMm)
  const aroundMm = lengths.reduce((sum, length) => sum + length, 0)
  return Math.min(...lengths) < SHORT_WALL_SHARE * aroundMm
}

/** A plan is drawn as a picture of its own, so what its texts need stands on them. */
export function fitPlan(plan: SVGSVGElement): void {
  const whole = plan.viewBox.baseVal
  const cut = (Math.max(whole.width, whole.height) / (1 + 2 * MARGIN)) * (MARGIN - PAPER_MARGIN)
  const [width, height] = [whole.width - 2 * cut, whole.height - 2 * cut]
  plan.setAttribute('viewBox', `${cut} ${cut} ${width} ${height}`)
  const place = plan.getBoundingClientRect()
  const pixel = Math.max(width / place.width, height / place.height)
  for (const label of plan.querySelectorAll('text')) {
    label.setAttribute('font-size', String(LABEL_PX * pixel))
    label.setAttribute('font-family', 'sans-serif')
    // Lengths stand on their walls, the numbers of cut-outs (bold) above them.
    if (!label.hasAttribute('font-weight')) label.setAttribute('dominant-baseline', 'central')
    label.setAttribute('paint-order', 'stroke')
    label.setAttribute('stroke', '#fff')
    label.setAttribute('stroke-linejoin', 'round')
    label.setAttribute('stroke-width', String(4 * pixel))
  }
  placeLetters(plan, pixel)
  partPlanLabels(plan, LABEL_PX * pixel)
}

/** Each corner's letter goes where its two walls leave the most room, so it covers no length. */
function placeLetters(plan: SVGSVGElement, pixel: number) {
  const corners = [...plan.querySelectorAll('circle')].map((dot) => ({
    dot,
    x: dot.cx.baseVal.value,
    y: dot.cy.baseVal.value,
  }))
  for (const [index, corner] of corners.entries()) {
    const before = toward(corner, corners.at(index - 1) ?? corner)
    const after = toward(corner, corners[(index + 1) % corners.length] ?? corner)
    // The trifle puts the letter above a corner in the middle of a straight wall.
    const away = toward({ x: before.x + after.x, y: before.y + after.y + 1e-6 }, { x: 0, y: 0 })
    corner.dot.setAttribute('r', String(DOT_PX * pixel))
    const letter = corner.dot.nextElementSibling
    letter?.setAttribute('x', String(corner.x + away.x * LETTER_PX * pixel))
    letter?.setAttribute('y', String(corner.y + away.y * LETTER_PX * pixel))
    letter?.setAttribute('dominant-baseline', 'central')
  }
}

interface Place {
  x: number
  y: number
}

/** The direction from one point to another, one unit long. */
function toward(from: Place, to: Place): Place {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const length = Math.hypot(dx, dy) || 1
  return { x: dx / length, y: dy / length }
}
