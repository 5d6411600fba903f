// A small picture of the measured room seen from above a corner. It shows what was measured and
// invents nothing: no height, no walls.

import { CUTOUT_SEGMENTS, drawableVertices } from '../../../core/drawn-plan/screen.ts'
import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import {
  contourOutline,
  cutoutOutline,
  isMeasurementValid,
} from '../../../core/measurement-plan/index.ts'
import type { Point } from '../../../core/measurement-plan/types.ts'

/**
 * Turns a measurement into SVG markup, or into a sentence on what to do first when the room is
 * unconfirmed or its measurement invalid. The contour is projected twice, at floor level and at
 * ceiling height; the walls join the two rings, and the ceiling is painted over them with the
 * cut-outs as holes. No state is kept.
 */
const TEXT = {
  unconfirmed: 'Введите размеры во вкладке «Замер», чтобы увидеть помещение.',
  invalid: 'Исправьте контур или вырезы во вкладке «Замер», чтобы увидеть помещение.',
  withHeight: 'Предпросмотр по замеру',
  noHeight: 'Контур по замеру · высота не указана',
}
const MARGIN_SHARE = 0.08

export function roomThreeDPreviewSvg(
  room: Pick<EstimateRoom, 'dimensionsConfirmed' | 'measurement'>,
): string {
  const { measurement } = room
  if (room.dimensionsConfirmed === false) return `<p>${TEXT.unconfirmed}</p>`
  if (!isMeasurementValid(measurement)) return `<p>${TEXT.invalid}</p>`
  const outline = contourOutline(drawableVertices(measurement.vertices))
  if (outline.length < 3) return ''

  // A missing height counts as 0: both rings then coincide, the walls are left out and the caption
  // says so.
  const heightMm = measurement.heightMm ?? 0
  const floor = outline.map((point) => project(point, 0))
  const ceiling = outline.map((point) => project(point, heightMm))
  const holes = (measurement.cutouts ?? []).map((cutout) =>
    cutoutOutline(cutout, CUTOUT_SEGMENTS).map((point) => project(point, heightMm)),
  )
  // One path holds the ceiling and its holes, since `evenodd` leaves a ring inside another ring
  // unfilled.
  const rings = [ceiling, ...holes].map((ring) => `M${ring.map(pair).join('L')}Z`)
  return [
    `<svg viewBox="${viewBoxAround([...floor, ...ceiling])}" role="img" aria-label="Предпросмотр помещения по замеру">`,
    heightMm > 0 ? wallsSvg(floor, ceiling) : '',
    `<path class="estimate-preview-ceiling" fill-rule="evenodd" d="${rings.join('')}"/>`,
    `</svg><p>${heightMm > 0 ? TEXT.withHeight : TEXT.noHeight}</p>`,
  ].join('')
}

type Spot = [x: number, y: number]
type Wall = [Spot, Spot, Spot, Spot]

/**
 * The y axis points down, so height is subtracted. The corner (5000, 4000) at 2700 lands at x =
 * 1000 and y = 0.45 × 9000 − 2700 = 1350.
 */
const project = ({ xMm, yMm }: Point, elevationMm: number): Spot => [
  xMm - yMm,
  0.45 * (xMm + yMm) - elevationMm,
]

const pair = ([x, y]: Spot) => `${x},${y}`

/** The far walls first, so that the near ones cover them. */
function wallsSvg(floor: Spot[], ceiling: Spot[]): string {
  const walls = floor.map((start, index) => {
    const next = (index + 1) % floor.length
    return [start, floor[next], ceiling[next], ceiling[index]] as Wall
  })
  // Judged by the floor ends alone: a larger y is lower on the picture and so nearer.
  const nearness = ([from, to]: Wall) => from[1] + to[1]
  const polygons = walls
    .sort((one, other) => nearness(one) - nearness(other))
    .map((corners) => `<polygon points="${corners.map(pair).join(' ')}"/>`)
  return `<g class="estimate-preview-walls">${polygons.join('')}</g>`
}

function viewBoxAround(spots: Spot[]): string {
  const [xs, ys] = [spots.map(([x]) => x), spots.map(([, y]) => y)]
  const [minX, minY] = [Math.min(...xs), Math.min(...ys)]
  const [width, depth] = [Math.max(...xs) - minX, Math.max(...ys) - minY]
  // The longer side sets one margin for all four: 9000 × 6750 gets 720.
  const margin = MARGIN_SHARE * Math.max(width, depth)
  return [minX - margin, minY - margin, width + 2 * margin, depth + 2 * margin].join(' ')
}
