// The plan of a room on paper: its contour with the length of each wall, and the cut-outs.

import { html } from 'hono/html'
import type { RoomMeasurement } from '../../../src/core/estimate-model/types.ts'
import {
  contourEdges,
  contourOutline,
  contourSvgPath,
  cutoutSvgPath,
  formatLengthLabel,
  isValidArc,
} from '../../../src/core/measurement-plan/index.ts'
import type { Markup } from './layout.ts'

const MARGIN = 0.12

export function roomPlan({ vertices: stored, cutouts = [] }: RoomMeasurement): Markup {
  const vertices = stored.map((vertex) =>
    isValidArc(vertex.arc) ? vertex : { ...vertex, arc: null },
  )
  const outline = contourOutline(vertices)
  const xs = outline.map(({ xMm }) => xMm)
  const ys = outline.map(({ yMm }) => yMm)
  const [left, top] = [Math.min(...xs), Math.min(...ys)]
  const [width, height] = [Math.max(...xs) - left, Math.max(...ys) - top]
  const unit = Math.max(width, height, 1)
  const margin = unit * MARGIN
  const box = [left - margin, top - margin, width + 2 * margin, height + 2 * margin].join(' ')
  const labels = contourEdges(vertices).map(({ from, to, arc, lengthMm }) => {
    const middle = arc?.midpoint ?? {
      xMm: (from.xMm + to.xMm) / 2,
      yMm: (from.yMm + to.yMm) / 2,
    }
    return html`<text x="${middle.xMm}" y="${middle.yMm}">${lengthText(lengthMm)}</text>`
  })
  return html`<svg viewBox="${box}" role="img" aria-label="Схема помещения">
    <path
      d="${contourSvgPath(vertices)}"
      fill="color-mix(in srgb, var(--accent) 8%, #fff)"
      stroke="var(--accent)"
      stroke-width="${unit * 0.008}"
    />
    ${cutouts.map(
      (cutout) =>
        html`<path
          d="${cutoutSvgPath(cutout)}"
          fill="#fff"
          stroke="#b03f5e"
          stroke-width="${unit * 0.006}"
        />`,
    )}
    <g
      font-size="${unit * 0.052}"
      text-anchor="middle"
      dominant-baseline="middle"
      fill="#14213a"
      stroke="#fff"
      stroke-width="${unit * 0.036}"
      paint-order="stroke"
    >
      ${labels}
    </g>
  </svg>`
}

function lengthText(lengthMm: number): string {
  return formatLengthLabel(lengthMm, 'm').replace('.', ',')
}
