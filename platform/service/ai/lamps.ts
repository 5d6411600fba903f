// The lamps and the edge of a new ceiling, drawn onto the place where the ceiling is seen: farther
// lamps are smaller, lines run towards the far wall.

import type { Scheme } from '../../../src/core/design-commands/types.ts'
import type { CeilingLook } from './ceiling-look.ts'
import type { Ceiling, Region } from './find-ceiling.ts'
import type { Size } from './pixels.ts'

type Point = [x: number, y: number]
type Line = [from: Point, to: Point]

const SPOTS: Point[] = [0.15, 0.5, 0.85].flatMap((depth): Point[] => [
  [0.25, depth],
  [0.75, depth],
])
/** A line of lamps from the near wall towards the far one. */
const lineAt = (across: number): Line => [
  [across, 0.05],
  [across, 0.9],
]
const AXIS = lineAt(0.5)
const CROSSING: Line = [
  [0.12, 0.5],
  [0.88, 0.5],
]

/** The light alone; the ceiling itself is painted already. */
export function drawLight(ceiling: Ceiling, look: CeilingLook, size: Size): Buffer {
  const at = placesOn(ceiling, size)
  const { scheme, temperature } = look
  const unit = size.width / 100
  const lamp = ([across, depth]: Point, radius = 4) => {
    const [x, y] = at([across, depth])
    const r = unit * radius * (1.15 - 0.75 * depth)
    return `<ellipse cx="${x}" cy="${y}" rx="${r}" ry="${r * 0.45}" fill="url(#lamp)"/>`
  }
  const pathOf = ([from, to]: Line) => `M${at(from).join(' ')}L${at(to).join(' ')}`
  const rail = (line: Line) =>
    `<path d="${pathOf(line)}" stroke="#1b1b1d" stroke-width="${unit * 0.9}"/>`
  const strip = (line: Line) =>
    `<path d="${pathOf(line)}" stroke="${glow(temperature)}" stroke-width="${unit * 2.4}" opacity=".45"
          filter="url(#soft)"/><path d="${pathOf(line)}" stroke="#fffdf6" stroke-width="${unit * 0.8}"/>`
  const parts: Record<Scheme, string[]> = {
    spots: SPOTS.map((place) => lamp(place)),
    lines: [strip(lineAt(0.3)), strip(lineAt(0.7))],
    'single-line': [strip(AXIS)],
    cross: [strip(AXIS), strip(CROSSING)],
    track: [rail(AXIS), ...[0.2, 0.5, 0.8].map((depth) => lamp([0.5, depth], 3))],
    luminous: [`<rect width="100%" height="100%" fill="${glow(temperature)}" opacity=".6"/>`],
    floating: [
      `<path d="${edgeOf(ceiling, size)}" stroke="${glow(temperature)}" stroke-width="${unit * 5}"
        filter="url(#soft)"/>`,
    ],
  }
  return svg(size, parts[scheme].join(''), temperature)
}

/** One more lamp in the middle of a region. */
export function drawLamp(
  { left, top, right, bottom }: Region,
  { temperature }: CeilingLook,
  size: Size,
): Buffer {
  const radius = (Math.min(right - left, (bottom - top) * 2) * size.width) / 3
  const [x, y] = [((left + right) / 2) * size.width, ((top + bottom) / 2) * size.height]
  const lamp = `<ellipse cx="${x}" cy="${y}" rx="${radius}" ry="${radius * 0.45}" fill="url(#lamp)"/>`
  return svg(size, lamp, temperature)
}

export function drawEdge(
  ceiling: Ceiling,
  { hasShadowGap }: Pick<CeilingLook, 'hasShadowGap'>,
  size: Size,
): Buffer {
  const style = hasShadowGap
    ? `stroke="#161618" stroke-width="${size.width / 110}"`
    : `stroke="#000" stroke-width="${size.width / 300}" opacity=".15"`
  return svg(size, `<path d="${edgeOf(ceiling, size)}" ${style}/>`)
}

function svg({ width, height }: Size, content: string, temperature = 3000): Buffer {
  return Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" fill="none"
    stroke-linejoin="round"><defs><radialGradient id="lamp"><stop offset=".25" stop-color="#fffdf4"/>
    <stop offset=".4" stop-color="${glow(temperature)}" stop-opacity=".8"/>
    <stop offset="1" stop-color="${glow(temperature)}" stop-opacity="0"/></radialGradient>
    <filter id="soft" x="-20%" y="-20%" width="140%" height="140%"><feGaussianBlur
      stdDeviation="${width / 90}"/></filter></defs>${content}</svg>`)
}

/** Warm light is yellow, cold light is blue. */
export const glow = (temperature: number) =>
  temperature < 2900 ? '#ffe2ae' : temperature < 3800 ? '#fff0cf' : '#f1f6ff'

/** Where a share of the ceiling's width and depth lies in the picture. */
function placesOn(ceiling: Ceiling, size: Size) {
  const rows = rowsOf(ceiling)
  const scale = size.width / ceiling.size.width
  return ([across, depth]: Point): Point => {
    const row = rows[Math.round(depth * (rows.length - 1))] ?? { y: 0, from: 0, to: 0 }
    return [(row.from + (row.to - row.from) * across) * scale, row.y * scale]
  }
}

/** The ceiling's edge along the walls; where the picture itself cuts the ceiling there is none to draw. */
function edgeOf(ceiling: Ceiling, { width }: Size): string {
  const rows = rowsOf(ceiling)
  const scale = width / ceiling.size.width
  const last = ceiling.size.width - 1
  const outline = [
    ...rows.map(({ y, from }) => [from, y]),
    ...rows.toReversed().map(({ y, to }) => [to, y]),
  ]
  let isDrawing = false
  return outline
    .map(([x = 0, y = 0]) => {
      const isCut = x < 2 || x > last - 2
      const step = isCut ? '' : `${isDrawing ? 'L' : 'M'}${x * scale} ${y * scale}`
      isDrawing = !isCut
      return step
    })
    .join('')
}

function rowsOf({ mask, size }: Ceiling) {
  return Array.from({ length: size.height }, (_, y) => {
    const row = mask.subarray(y * size.width, (y + 1) * size.width)
    return { y, from: row.indexOf(255), to: row.lastIndexOf(255) }
  }).filter(({ from, to }) => from >= 0 && to - from > 12)
}
