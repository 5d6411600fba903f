// The small drawing of a contour that was walked wall by wall.

import type { ContourVertex } from '../../core/measurement-plan/types.ts'

const MARGIN = 0.1
const LINE_WIDTH = 0.012

export function contourPreviewSvg(vertices: readonly ContourVertex[]): string {
  const [xs, ys] = [vertices.map(({ xMm }) => xMm), vertices.map(({ yMm }) => yMm)]
  const [minX, minY] = [Math.min(...xs), Math.min(...ys)]
  // At least 1, so that a flat contour still has a size.
  const [spanX, spanY] = [Math.max(1, Math.max(...xs) - minX), Math.max(1, Math.max(...ys) - minY)]
  const unit = Math.max(spanX, spanY)
  const margin = unit * MARGIN
  const size = [spanX, spanY].map((span) => (span + 2 * margin).toFixed(1)).join(' ')
  const points = vertices.map(({ xMm, yMm }) =>
    [xMm - minX + margin, yMm - minY + margin].map((place) => place.toFixed(1)).join(','),
  )
  return (
    `<svg class="estimate-voice-walk-svg" viewBox="0 0 ${size}" role="img" aria-label="Предпросмотр контура из записи">` +
    `<polygon class="estimate-voice-walk-shape" points="${points.join(' ')}" stroke-width="${unit * LINE_WIDTH}"/></svg>`
  )
}
