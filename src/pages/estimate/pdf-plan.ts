// A room's plan as it is printed: larger and with larger letters than the page's own panel shows it.

import type { EstimateRoom } from '../../core/estimate-model/types.ts'
import { contourEdges } from '../../core/measurement-plan/index.ts'
import type { Point } from '../../core/measurement-plan/types.ts'
import { drawableVertices, type PlanPart, roomPlanSvg } from '../../core/plan-drawing.ts'
import { cornerLetters } from '../../core/plan-letters.ts'
import { roomSchemeDiagonals } from '../../core/room-diagonals.ts'
import { partPlanLabels } from '../../widgets/plan-labels.ts'
import { lenText } from './lengths.ts'

const LABEL_PX = 13
/** Narrower, the wall behind "412,3" would show above the comma. */
const EDGE_PX = 7
const DOT_PX = 3
/** Where on a diagonal its length stands. */
const ALONG_DIAGONAL = 0.35
/** Its letters stand closer to their corners than on the screen. */
const MARGIN = 0.11
/** On half a page's width, the length of a wall shorter than this share of all covers its neighbours'. */
const SHORT_WALL_SHARE = 0.05

export function planSvg(room: EstimateRoom): string {
  const { vertices, cutouts = [] } = room.measurement
  const diagonals = roomSchemeDiagonals(room)
  return roomPlanSvg(vertices, { lenText, diagonals, cutouts, margin: MARGIN })
}

/** Niches, ledges and many corners need the page's whole width. */
export function isDetailedPlan({ measurement }: EstimateRoom): boolean {
  const lengths = contourEdges(drawableVertices(measurement.vertices)).map((edge) => edge.lengthMm)
  const aroundMm = lengths.reduce((sum, length) => sum + length, 0)
  return Math.min(...lengths) < SHORT_WALL_SHARE * aroundMm
}

/** A plan is drawn as a picture of its own, so what its texts need stands on them. */
export function fitPlan(plan: SVGSVGElement): void {
  const { width, height } = plan.viewBox.baseVal
  const place = plan.getBoundingClientRect()
  const pixel = Math.max(width / place.width, height / place.height)
  for (const label of plan.querySelectorAll('text')) {
    label.setAttribute('font-size', String(LABEL_PX * pixel))
    label.setAttribute('font-family', 'sans-serif')
    // The numbers of cut-outs stand above them, all else in its place's middle.
    if (label.dataset.of !== 'cutout') label.setAttribute('dominant-baseline', 'central')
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
  const dots = partsOf(plan, 'circle', 'corner')
  const corners = dots.map(({ cx, cy }) => ({ xMm: cx.baseVal.value, yMm: cy.baseVal.value }))
  const places = cornerLetters(corners, LABEL_PX * pixel)
  for (const dot of dots) dot.setAttribute('r', String(DOT_PX * pixel))
  for (const [index, letter] of partsOf(plan, 'text', 'corner').entries())
    moveText(letter, places[index]?.middle)
}

/** In their middles the lengths of two that cross would stand together, and nobody knew whose is which. */
function partDiagonals(plan: SVGSVGElement) {
  const between = (from: SVGAnimatedLength, to: SVGAnimatedLength) =>
    from.baseVal.value + ALONG_DIAGONAL * (to.baseVal.value - from.baseVal.value)
  const lengths = partsOf(plan, 'text', 'diagonal')
  for (const [index, { x1, y1, x2, y2 }] of partsOf(plan, 'line', 'diagonal').entries())
    moveText(lengths[index], { xMm: between(x1, x2), yMm: between(y1, y2) })
}

const partsOf = <Tag extends 'circle' | 'line' | 'text'>(
  plan: SVGSVGElement,
  tag: Tag,
  part: PlanPart,
) => [...plan.querySelectorAll<SVGElementTagNameMap[Tag]>(`${tag}[data-of="${part}"]`)]

function moveText(text: Element | undefined, place: Point | undefined) {
  if (!place) return
  text?.setAttribute('x', String(place.xMm))
  text?.setAttribute('y', String(place.yMm))
}
