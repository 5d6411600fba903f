// Lines and dots on the canvas over a photo.

import type { LineStyle } from './room-lines.ts'

/** Pixels of the page. */
export interface Place {
  x: number
  y: number
}

/** A place that can't be seen parts the line. */
export function drawPath(
  pen: CanvasRenderingContext2D,
  places: readonly (Place | null)[],
  { color, width, isDashed = false }: LineStyle,
) {
  pen.beginPath()
  places.forEach((place, index) => {
    if (!place) return
    if (places[index - 1]) pen.lineTo(place.x, place.y)
    else pen.moveTo(place.x, place.y)
  })
  pen.strokeStyle = color
  pen.lineWidth = width
  pen.setLineDash(isDashed ? [7, 5] : [])
  pen.stroke()
  pen.setLineDash([])
}

interface DotStyle {
  radius: number
  fill?: string
  stroke?: string
  width?: number
}

export function drawDot(
  pen: CanvasRenderingContext2D,
  place: Place | null,
  { radius, fill, stroke, width = 1 }: DotStyle,
) {
  if (!place) return
  pen.beginPath()
  pen.arc(place.x, place.y, radius, 0, 2 * Math.PI)
  if (fill) {
    pen.fillStyle = fill
    pen.fill()
  }
  if (!stroke) return
  pen.strokeStyle = stroke
  pen.lineWidth = width
  pen.stroke()
}
