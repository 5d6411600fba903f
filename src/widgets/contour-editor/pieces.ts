// What the drawing is made of: lines, dots and lengths on a pill, described as SVG.

import type { Position } from '../../core/contour-sketch/index.ts'

export interface Mark {
  /** Names the same thing on the drawing from one redraw to the next. */
  key: string
  tag: 'polyline' | 'circle' | 'rect' | 'polygon' | 'text' | 'g'
  attributes: Record<string, string | number>
  text?: string
  children?: Mark[]
  /** The place in the sketch on which it stands in its own size; lines, without one, are enlarged. */
  at?: Position
  /** How far from there it stands, at any scale. */
  beside?: Position
  /** The wall whose length the mark shows. */
  wall?: Wall
}

export interface Wall {
  from: Position
  to: Position
  /** How wide its length is written. */
  pillPx: number
}

const PLAIN_PILL = { fill: 'rgba(255,255,255,0.94)', stroke: '#c7d4e6', textColor: '#172033' }

interface Pill {
  key: string
  angleDeg: number
  text: string
  fill?: string
  stroke?: string
  textColor?: string
}

export const PILL_HEIGHT_PX = 17

export const pillWidthPx = (text: string) => Math.max(24, text.length * 6.4 + 12)

export function pillLabel({ key, angleDeg, text, ...look }: Pill): Mark {
  const { fill, stroke, textColor } = { ...PLAIN_PILL, ...look }
  const [width, height] = [pillWidthPx(text), PILL_HEIGHT_PX]
  const box = { x: -width / 2, y: -height / 2, width, height, rx: height / 2 }
  const letters = {
    x: 0,
    y: 1,
    'text-anchor': 'middle',
    'dominant-baseline': 'middle',
    'font-size': 11.5,
    'font-weight': 700,
  }
  return {
    key,
    tag: 'g',
    attributes: { transform: `rotate(${round(angleDeg)})` },
    children: [
      { key: 'box', tag: 'rect', attributes: { ...box, fill, stroke, 'stroke-width': 1 } },
      { key: 'text', tag: 'text', attributes: { ...letters, fill: textColor }, text },
    ],
  }
}

/** A text runs along its line, but never upside down. */
export function labelAngleDeg(dx: number, dy: number): number {
  const angleDeg = (Math.atan2(dy, dx) * 180) / Math.PI
  if (angleDeg > 90) return angleDeg - 180
  return angleDeg < -90 ? angleDeg + 180 : angleDeg
}

export function describeLine(from: Position, to: Position) {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const length = Math.hypot(dx, dy) || 1
  return {
    mid: { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 },
    normal: { x: -dy / length, y: dx / length },
    angleDeg: labelAngleDeg(dx, dy),
  }
}

export const lineMark = (
  key: string,
  from: Position,
  to: Position,
  look: Mark['attributes'],
): Mark => ({
  key,
  tag: 'polyline',
  attributes: { points: listPlaces([from, to]), 'vector-effect': 'non-scaling-stroke', ...look },
})

export const listPlaces = (places: Position[]) =>
  places.map(({ x, y }) => `${round(x)},${round(y)}`).join(' ')

export const circleMark = (key: string, r: number, look: Mark['attributes']): Mark => ({
  key,
  tag: 'circle',
  attributes: { r, ...look },
})

export const moveTo = ({ x, y }: Position) => `translate(${round(x)} ${round(y)})`

/** Thousandths are finer than any screen, also at the greatest scale. */
export const round = (value: number) => Math.round(value * 1000) / 1000
