// A room's plan as it is printed: larger and with larger letters than the page's own panel shows it.

import type { EstimateRoom } from '../../core/estimate-model/types.ts'
import { contourEdges } from '../../core/measurement-plan/index.ts'
import type { Point } from '../../core/measurement-plan/types.ts'
import { ARC_SIGN, cornerLetters, drawableVertices } from '../../core/plan-drawing.ts'
import { roomSchemeDiagonals } from '../../core/room-diagonals.ts'
import { partPlanLabels } from '../../widgets/plan-labels.ts'
import { schemeSvg } from './rooms/plan-svg.ts'

const LABEL_PX = 13
/** Narrower, the wall behind "412,3" would show above the comma. */
const EDGE_PX = 7
const DOT_PX = 3
/** Where on a diagonal its length stands. */
const ALONG_DIAGONAL = 0.35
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
    label.setAttribute('stroke-width', String(EDGE_PX * pixel))
  }
  placeLetters(plan, pixel)
  partDiagonals(plan)
  partPlanLabels(plan, LABEL_PX * pixel)
}

/** Beside its corner a letter covers no length. */
function placeLetters(plan: SVGSVGElement, pixel: number) {
  const dots = [...plan.querySelectorAll('circle')]
  const corners = dots.map(({ cx, cy }) => ({ xMm: cx.baseVal.value, yMm: cy.baseVal.value }))
  const letters = cornerLetters(corners, LABEL_PX * pixel)
  for (const [index, dot] of dots.entries()) {
    dot.setAttribute('r', String(DOT_PX * pixel))
    moveText(dot.nextElementSibling, letters[index]?.middle)
    dot.nextElementSibling?.setAttribute('dominant-baseline', 'central')
  }
}

/** In their middles the lengths of two that cross would stand together, and nobody knew whose is which. */
function partDiagonals(plan: SVGSVGElement) {
  for (const line of plan.querySelectorAll('line')) {
    const label = line.nextElementSibling
    if (label?.textContent?.startsWith(ARC_SIGN)) continue
    const between = (from: SVGAnimatedLength, to: SVGAnimatedLength) =>
      from.baseVal.value + ALONG_DIAGONAL * (to.baseVal.value - from.baseVal.value)
    moveText(label, { xMm: between(line.x1, line.x2), yMm: between(line.y1, line.y2) })
  }
}

function moveText(text: Element | null, place: Point | undefined) {
  if (!place) return
  text?.setAttribute('x', String(place.xMm))
  text?.setAttribute('y', String(place.yMm))
}
