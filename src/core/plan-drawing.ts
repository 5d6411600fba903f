// Plans of a room as SVG text, for the page, its PDF and the service's papers. A plan millimetre is a
// drawing unit: points are only shifted, never scaled or turned, since the arcs of the path texts hold
// their radii and senses as they are. Only numbers and letters are written, so nothing is escaped.

import {
  contourEdges,
  contourOutline,
  contourSvgPath,
  cutoutOutline,
  cutoutSvgPath,
  isValidArc,
  vertexLabel,
} from './measurement-plan/index.ts'
import type { ContourEdge, ContourVertex, Cutout, Point } from './measurement-plan/types.ts'
import type { SchemeDiagonal } from './room-diagonals.ts'

export const CUTOUT_SEGMENTS = 16
/** Of a length such as "1,50 м", in heights of its letters. */
const TEXT_WIDTH = 3
const COLOR = {
  ceiling: '#eaf3ff',
  wall: '#126ee8',
  wallLength: '#405b7e',
  letter: '#172033',
  diagonal: '#d17820',
  diagonalLength: '#8a4b15',
  chord: '#9db4d3',
  arcLength: '#7a3fb0',
  hole: '#ffffff',
  cutout: '#b03f5e',
  mini: '#dce9fb',
}

/** A broken arc is drawn as a straight wall; the contour keeps its error. */
export const drawableVertices = (vertices: readonly ContourVertex[]): ContourVertex[] =>
  vertices.map((vertex) => {
    const { id, xMm, yMm, arc } = vertex
    return arc && !isValidArc(arc) ? { id, xMm, yMm } : vertex
  })

/** Where the drawing stands: `unit`, its larger side, is the measure of every stroke and letter. */
interface Frame {
  toX(xMm: number): number
  toY(yMm: number): number
  viewBox: string
  unit: number
}

function frameAround(points: readonly Point[], marginShare: number): Frame {
  const known = points.filter(({ xMm, yMm }) => Number.isFinite(xMm) && Number.isFinite(yMm))
  const xs = known.length > 0 ? known.map(({ xMm }) => xMm) : [0]
  const ys = known.length > 0 ? known.map(({ yMm }) => yMm) : [0]
  const [minX, minY] = [Math.min(...xs), Math.min(...ys)]
  const width = Math.max(1, Math.max(...xs) - minX)
  const height = Math.max(1, Math.max(...ys) - minY)
  const unit = Math.max(width, height)
  const margin = marginShare * unit
  return {
    toX: (xMm) => xMm - minX + margin,
    toY: (yMm) => yMm - minY + margin,
    viewBox: `0 0 ${width + 2 * margin} ${height + 2 * margin}`,
    unit,
  }
}

interface PlanOptions {
  /** How a length is written. */
  lenText: LengthText
  diagonals?: readonly SchemeDiagonal[]
  cutouts?: readonly Cutout[]
  /** The cut-out that is only proposed. */
  highlightIndex?: number
  /** A sheet in a company's colours, which nobody can enlarge. Only the wall that a text names has letters. */
  paper?: { ceiling: string; wall: string; namedWall: number | null }
}

type LengthText = (mm: number) => string

/** The measured contour with its lengths, letters, diagonals and cut-outs. */
export function roomPlanSvg(vertices: readonly ContourVertex[], options: PlanOptions): string {
  if (vertices.length === 0) return ''
  const { lenText, diagonals = [], cutouts = [], highlightIndex = -1, paper } = options
  const drawable = drawableVertices(vertices)
  const holes = cutouts.flatMap((cutout) => cutoutOutline(cutout, CUTOUT_SEGMENTS))
  const frame = frameAround([...contourOutline(drawable), ...holes], paper ? 0.12 : 0.16)
  const { toX, toY, unit, viewBox } = frame
  const { ceiling, wall } = paper ?? COLOR
  const size = (paper ? 0.052 : 0.03) * unit
  // Whatever has no stroke of its own takes this one: a white edge around each letter.
  const edge = paper
    ? ` stroke="#fff" stroke-width="${0.7 * size}" stroke-linejoin="round" paint-order="stroke" dominant-baseline="middle"`
    : ''
  const sides = contourEdges(drawable)
  const lengths = (paper ? readableSides(sides, size) : sides).map((side) =>
    edgeSvg(side, frame, lenText, size),
  )
  return [
    `<svg viewBox="${viewBox}" preserveAspectRatio="xMidYMid meet" role="img" aria-label="Схема помещения"${edge}>`,
    `<path d="${contourSvgPath(drawable, toX, toY)}" fill="${ceiling}" stroke="${wall}" stroke-width="${0.006 * unit}"/>`,
    ...diagonals.map((diagonal) => diagonalSvg(diagonal, drawable, frame, lenText)),
    ...(paper
      ? [cutoutShapesSvg(cutouts, frame), ...lengths]
      : [
          ...lengths,
          ...drawable.map((vertex, index) => cornerSvg(vertex, index, frame)),
          cutoutsSvg(cutouts, frame, highlightIndex),
        ]),
    ...(paper && paper.namedWall !== null
      ? wallLetters(drawable, paper.namedWall, frame, size)
      : []),
    '</svg>',
  ].join('')
}

/** The cut-outs with their numbers. */
function cutoutsSvg(cutouts: readonly Cutout[], frame: Frame, highlightIndex?: number): string {
  const { toX, toY, unit } = frame
  const numbers = cutouts.map((cutout, index) => {
    const top = Math.min(...cutoutOutline(cutout, CUTOUT_SEGMENTS).map(({ yMm }) => toY(yMm)))
    const place = { x: toX(cutout.xMm), y: top - 0.012 * unit, size: 0.03 * unit }
    return labelSvg(String(index + 1), { ...place, fill: COLOR.cutout, bold: true })
  })
  return cutoutShapesSvg(cutouts, frame, highlightIndex) + numbers.join('')
}

function cutoutShapesSvg(
  cutouts: readonly Cutout[],
  { toX, toY, unit }: Frame,
  highlightIndex = -1,
): string {
  const shapes = cutouts.map((cutout, index) => {
    const dashes = index === highlightIndex ? dashed(0.012 * unit, 0.008 * unit) : ''
    return `<path d="${cutoutSvgPath(cutout, toX, toY)}" fill="${COLOR.hole}" stroke="${COLOR.cutout}" stroke-width="${0.005 * unit}"${dashes}/>`
  })
  return shapes.join('')
}

/** A room's outline alone, for lists. */
export function miniContourSvg(vertices: readonly ContourVertex[]): string {
  const drawable = drawableVertices(vertices)
  if (drawable.length === 0) return ''
  const { toX, toY, unit, viewBox } = frameAround(contourOutline(drawable), 0.12)
  const path = contourSvgPath(drawable, toX, toY)
  return `<svg viewBox="${viewBox}" preserveAspectRatio="xMidYMid meet" aria-hidden="true"><path d="${path}" fill="${COLOR.mini}" stroke="${COLOR.wall}" stroke-width="${0.035 * unit}"/></svg>`
}

/** The contour as a corner operation would leave it, with the present one dashed over it. */
export function contourPreviewSvg(
  present: readonly ContourVertex[],
  changed: readonly ContourVertex[],
  cutouts: readonly Cutout[] = [],
): string {
  const [before, after] = [drawableVertices(present), drawableVertices(changed)]
  const frame = frameAround([...contourOutline(before), ...contourOutline(after)], 0.1)
  const { toX, toY, unit, viewBox } = frame
  return [
    `<svg viewBox="${viewBox}" preserveAspectRatio="xMidYMid meet" role="img" aria-label="Предпросмотр контура">`,
    `<path d="${contourSvgPath(after, toX, toY)}" fill="${COLOR.ceiling}" stroke="${COLOR.wall}" stroke-width="${0.008 * unit}"/>`,
    `<path d="${contourSvgPath(before, toX, toY)}" fill="none" stroke="${COLOR.diagonal}" stroke-width="${0.006 * unit}"${dashed(0.02 * unit, 0.015 * unit)}/>`,
    cutoutsSvg(cutouts, frame),
    ...after.map(({ xMm, yMm }, index) => {
      const place = { x: toX(xMm), y: toY(yMm) - 0.03 * unit, size: 0.045 * unit }
      return labelSvg(vertexLabel(index), { ...place, fill: COLOR.letter, bold: true })
    }),
    '</svg>',
  ].join('')
}

function diagonalSvg(
  { a, b, lengthMm }: SchemeDiagonal,
  vertices: readonly ContourVertex[],
  { toX, toY, unit }: Frame,
  lenText: LengthText,
): string {
  const [from, to] = [vertices[a], vertices[b]]
  if (!from || !to) return ''
  const [x1, y1, x2, y2] = [toX(from.xMm), toY(from.yMm), toX(to.xMm), toY(to.yMm)]
  const place = { x: (x1 + x2) / 2, y: (y1 + y2) / 2 - 0.016 * unit, size: 0.027 * unit }
  return (
    `<line x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}" stroke="${COLOR.diagonal}" stroke-width="${0.004 * unit}"${dashed(0.014 * unit, 0.01 * unit)}/>` +
    labelSvg(lenText(lengthMm), { ...place, fill: COLOR.diagonalLength })
  )
}

/** Around a small ledge the lengths would cover each other: there the longest is written. */
function readableSides(sides: readonly ContourEdge[], size: number): ContourEdge[] {
  const written: { side: ContourEdge; middle: Point }[] = []
  for (const side of [...sides].sort((one, other) => other.lengthMm - one.lengthMm)) {
    const middle = middleOf(side)
    const isCovered = written.some(
      ({ middle: { xMm, yMm } }) =>
        Math.abs(xMm - middle.xMm) < TEXT_WIDTH * size && Math.abs(yMm - middle.yMm) < size,
    )
    if (!isCovered) written.push({ side, middle })
  }
  return written.map(({ side }) => side)
}

const middleOf = ({ from, to, arc }: ContourEdge): Point =>
  arc?.midpoint ?? { xMm: (from.xMm + to.xMm) / 2, yMm: (from.yMm + to.yMm) / 2 }

function edgeSvg(
  { from, to, arc, lengthMm }: ContourEdge,
  { toX, toY, unit }: Frame,
  lenText: LengthText,
  size: number,
): string {
  const [x1, y1, x2, y2] = [toX(from.xMm), toY(from.yMm), toX(to.xMm), toY(to.yMm)]
  if (!arc) {
    const middle = { x: (x1 + x2) / 2, y: (y1 + y2) / 2 }
    return labelSvg(lenText(lengthMm), { ...middle, size, fill: COLOR.wallLength })
  }
  const { midpoint, normal } = arc
  const beyond = {
    x: toX(midpoint.xMm) + normal.x * 0.04 * unit,
    y: toY(midpoint.yMm) + normal.y * 0.04 * unit,
  }
  return (
    `<line x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}" stroke="${COLOR.chord}" stroke-width="${0.003 * unit}"${dashed(0.01 * unit, 0.01 * unit)}/>` +
    labelSvg(`⌒ ${lenText(lengthMm)}`, { ...beyond, size, fill: COLOR.arcLength })
  )
}

function cornerSvg({ xMm, yMm }: ContourVertex, index: number, { toX, toY, unit }: Frame): string {
  const [x, y] = [toX(xMm), toY(yMm)]
  const letter = { x, y: y - 0.024 * unit, size: 0.032 * unit, fill: COLOR.letter, bold: true }
  return (
    `<circle cx="${x}" cy="${y}" r="${0.014 * unit}" fill="${COLOR.wall}"/>` +
    labelSvg(vertexLabel(index), letter)
  )
}

/** Beyond both its ends: at a short ledge the letters would cover each other. */
function wallLetters(
  vertices: readonly ContourVertex[],
  wall: number,
  { toX, toY }: Frame,
  size: number,
): string[] {
  const next = (wall + 1) % vertices.length
  const [from, to] = [vertices[wall], vertices[next]]
  if (!from || !to) return []
  const [x1, y1, x2, y2] = [toX(from.xMm), toY(from.yMm), toX(to.xMm), toY(to.yMm)]
  const beyond = (0.4 * size) / Math.max(1, Math.hypot(x2 - x1, y2 - y1))
  const [dx, dy] = [(x2 - x1) * beyond, (y2 - y1) * beyond]
  const look = { size, fill: COLOR.letter, bold: true }
  return [
    labelSvg(vertexLabel(wall), { ...look, x: x1 - dx, y: y1 - dy }),
    labelSvg(vertexLabel(next), { ...look, x: x2 + dx, y: y2 + dy }),
  ]
}

interface Label {
  x: number
  y: number
  size: number
  fill: string
  bold?: boolean
}

const labelSvg = (text: string, { x, y, size, fill, bold }: Label) =>
  `<text x="${x}" y="${y}" font-size="${size}" fill="${fill}" text-anchor="middle"${bold ? ' font-weight="700"' : ''}>${text}</text>`

const dashed = (dash: number, gap: number) => ` stroke-dasharray="${dash} ${gap}"`
