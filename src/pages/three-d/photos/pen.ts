// Lines and dots on the canvas over a photo.

import { STROKE_OUTLINE } from '../../../widgets/picture-canvas.ts'
import type { LineStyle } from './room-lines.ts'

/** Pixels of the page. */
export interface Place {
  x: number
  y: number
}

interface Path extends LineStyle {
  /** Null for a place that can't be seen: the line is parted there. */
  places: readonly (Place | null)[]
}

/** A ceiling may be as bright as its outline: all lines have a dark edge, which cuts through none of them. */
export function drawPaths(pen: CanvasRenderingContext2D, paths: readonly Path[]) {
  for (const path of paths) drawPath(pen, { ...path, color: STROKE_OUTLINE, width: path.width + 2 })
  for (const path of paths) drawPath(pen, path)
}

function drawPath(pen: CanvasRenderingContext2D, { places, color, width, isDashed = false }: Path) {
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

/** The letter stands beside its place, so that the place itself can be compared with the photo. */
export function drawLetter(pen: CanvasRenderingContext2D, place: Place | null, letter: string) {
  if (!place) return
  const { x, y } = { x: place.x + 7, y: place.y - 7 }
  pen.font = '700 16px system-ui, sans-serif'
  pen.lineJoin = 'round'
  pen.lineWidth = 4
  pen.strokeStyle = STROKE_OUTLINE
  pen.strokeText(letter, x, y)
  pen.fillStyle = '#ffffff'
  pen.fillText(letter, x, y)
}
