// The top view that goes to the analysis beside the request. Its words are what the analysis reads.

import { boxOf } from '../room-spec/polygons.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { wallFrame } from './plan.ts'
import type { AnalysisPlan, PlanOpening, PlanWall } from './types.ts'

const MARGIN = 90
const LEGEND = 60
/**
 * Keeps the scale finite when all the points coincide or the plan has none.
 */
const SMALLEST_SPAN_M = 0.5
/**
 * In pixels, unlike the `_M` constants, so it is divided by the scale before use: letters keep
 * their distance from the corners in a room of any size.
 */
const LETTER_AWAY = 34
const OPENING_WORD_AWAY_M = 0.35
const LENGTH_AWAY_M = 0.3
const SHORTEST_NAMED_WALL_M = 0.6

const OPENINGS: Record<string, { color: string; word: string }> = {
  door: { color: '#e07b00', word: 'door' },
  glass_door: { color: '#1e88e5', word: 'glass door' },
  glass_door_balcony: { color: '#00acc1', word: 'balcony' },
  window: { color: '#1e88e5', word: 'window' },
}

const TEXT = {
  title: (height: number) => `Floor plan, top view, ceiling ${height.toFixed(2)} m.`,
  colors: 'Orange: door. Blue: window or glass door. Cyan: balcony.',
}

/** From a point of the plan to its place in the picture. */
type Place = (point: PlanPoint) => { x: string; y: string }

/**
 * Draws in plan metres through `place`, which alone knows the scale and the margin. `size` bounds
 * the longer side of the plan with its margins; the legend strip comes on top of the height.
 */
export function planSvg(plan: AnalysisPlan, size = 900): string {
  const { vertices, polygon } = plan
  // A bulging wall reaches past its corners.
  const drawn = [...vertices, ...polygon]
  const { minX, maxX, minZ, maxZ } = boxOf(drawn.length > 0 ? drawn : [{ x: 0, z: 0 }])
  // One scale for both axes keeps the proportions. A 6 by 4 m room at size 900 gets 720 / 6 = 120
  // pixels a metre, and a picture 900 wide and 480 + 180 + 60 = 720 high.
  const scale = (size - 2 * MARGIN) / Math.max(maxX - minX, maxZ - minZ, SMALLEST_SPAN_M)
  const width = Math.round((maxX - minX) * scale + 2 * MARGIN)
  const height = Math.round((maxZ - minZ) * scale + 2 * MARGIN + LEGEND)
  const place: Place = ({ x, z }) => ({
    x: inTenths(MARGIN + (x - minX) * scale),
    y: inTenths(MARGIN + (z - minZ) * scale),
  })
  const legend = (text: string, y: number) =>
    textSvg(text, { x: '20', y: String(height - LEGEND + y) }, 'font-size="16" fill="#333333"')
  // SVG paints in this order, so the openings cover the outline's stroke, and the letters and
  // lengths lie above both. With fewer than three outline points the corners are joined instead.
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">`,
    `<rect width="${width}" height="${height}" fill="#ffffff"/>`,
    outlineSvg(polygon.length >= 3 ? polygon : vertices, place),
    ...plan.openings.map((opening) => openingSvg(opening, plan.walls, place)),
    ...lettersSvg(plan, place, LETTER_AWAY / scale),
    ...plan.walls.map((wall) => lengthSvg(wall, place)),
    legend(TEXT.title(plan.height), 18),
    legend(TEXT.colors, 42),
    '</svg>',
  ].join('')
}

/**
 * Going through Number turns "-0.0" into 0.0, and `|| 0` does the same for NaN, so neither gets
 * into an attribute.
 */
const inTenths = (pixels: number) => (Number(pixels.toFixed(1)) || 0).toFixed(1)

function outlineSvg(points: readonly PlanPoint[], place: Place): string {
  const places = points.map(place).map(({ x, y }) => `${x},${y}`)
  return `<polygon points="${places.join(' ')}" fill="#f4f4f0" stroke="#111111" stroke-width="7" stroke-linejoin="miter"/>`
}

function openingSvg(opening: PlanOpening, walls: readonly PlanWall[], place: Place): string {
  const wall = walls.find(({ label }) => label === opening.wall)
  // An opening whose wall isn't in the plan is left out of the picture.
  if (!wall) return ''
  const { u } = wallFrame(wall)
  // `hasOwn` keeps a type such as "constructor" from finding an inherited property. An unknown
  // type is drawn in the door's colour under its own name.
  const { color, word } = Object.hasOwn(OPENINGS, opening.type)
    ? (OPENINGS[opening.type] as { color: string; word: string })
    : { color: '#e07b00', word: opening.type }
  // `from` is measured along the wall from its first corner. The word then goes against `inward`,
  // outside the room, while the wall's length stands inside.
  const at = (along: number) => moved(wall.from, u, along)
  const [from, to] = [place(at(opening.from)), place(at(opening.from + opening.width))]
  const middle = at(opening.from + opening.width / 2)
  return (
    `<line x1="${from.x}" y1="${from.y}" x2="${to.x}" y2="${to.y}" stroke="${color}" stroke-width="12"/>` +
    textSvg(
      word,
      place(moved(middle, wall.inward, -OPENING_WORD_AWAY_M)),
      `font-size="20" fill="${color}" text-anchor="middle" dominant-baseline="middle"`,
    )
  )
}

/** Outside the room, so that they hide no furniture drawn into it. */
function lettersSvg({ vertices }: AnalysisPlan, place: Place, away: number): string[] {
  const sum = vertices.reduce((all, { x, z }) => ({ x: all.x + x, z: all.z + z }), { x: 0, z: 0 })
  // The mean of the corners, from which each letter is pushed outwards. Without corners this is
  // NaN, but then nothing is mapped.
  const centre = { x: sum.x / vertices.length, z: sum.z / vertices.length }
  return vertices.map((vertex) => {
    const [x, z] = [vertex.x - centre.x, vertex.z - centre.z]
    // A corner exactly on the centre has no direction; dividing by 1 leaves its letter where it is
    // instead of giving NaN.
    const length = Math.hypot(x, z) || 1
    const at = place(moved(vertex, { x: x / length, z: z / length }, away))
    return (
      `<circle cx="${at.x}" cy="${at.y}" r="17" fill="#111111"/>` +
      textSvg(
        vertex.label,
        at,
        'font-size="22" font-weight="bold" fill="#ffffff" text-anchor="middle" dominant-baseline="central"',
      )
    )
  })
}

function lengthSvg({ from, to, inward, length }: PlanWall, place: Place): string {
  if (length < SHORTEST_NAMED_WALL_M) return ''
  // Halfway between the corners; for a curved wall that is the middle of the chord.
  const middle = { x: (from.x + to.x) / 2, z: (from.z + to.z) / 2 }
  return textSvg(
    `${length.toFixed(2)} m`,
    place(moved(middle, inward, LENGTH_AWAY_M)),
    'font-size="16" fill="#555555" text-anchor="middle" dominant-baseline="middle"',
  )
}

/**
 * `by` is in metres only if `direction` has length 1.
 */
const moved = (point: PlanPoint, direction: PlanPoint, by: number): PlanPoint => ({
  x: point.x + direction.x * by,
  z: point.z + direction.z * by,
})

/**
 * Escapes `text` but puts `look` in as it is, so `look` must be ready attributes and never a label
 * from the plan.
 */
const textSvg = (text: string, { x, y }: { x: string; y: string }, look: string) =>
  `<text x="${x}" y="${y}" font-family="DejaVu Sans, sans-serif" ${look}>${escaped(text)}</text>`

/**
 * The ampersand goes first; later it would spoil the other replacements, turning `&lt;` into
 * `&amp;lt;`.
 */
const escaped = (text: string) =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
