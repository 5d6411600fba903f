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
import {
  cornerLetters,
  holeNumbers,
  readableSides,
  type Taken,
  type Written,
} from './plan-letters.ts'
import type { SchemeDiagonal } from './room-diagonals.ts'

export const CUTOUT_SEGMENTS = 16
const ARC_SIGN = '⌒'
const COLOR = {
  ceiling: '#eaf3ff',
  wall: '#126ee8',
  diagonal: '#d17820',
  chord: '#9db4d3',
  hole: '#ffffff',
  cutout: '#b03f5e',
  mini: '#dce9fb',
}

/**
 * What a text, and the dot or line that it names, stands for: `data-of` says it to whoever lays a plan's texts
 * out anew. Those of one kind come in the order of what they name.
 */
export type PlanPart = 'corner' | 'wall' | 'arc' | 'diagonal' | 'cutout'
const TEXT_LOOKS: Record<PlanPart, { fill: string; isBold?: true }> = {
  corner: { fill: '#172033', isBold: true },
  wall: { fill: '#405b7e' },
  arc: { fill: '#7a3fb0' },
  diagonal: { fill: '#8a4b15' },
  cutout: { fill: COLOR.cutout, isBold: true },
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
  /** The empty edge for letters, as a share of the larger side. */
  margin?: number
  /** A sheet in a company's colours, which nobody can enlarge. Corners and cut-outs are named where a text does. */
  paper?: { ceiling: string; wall: string; isNamed: boolean }
}

type LengthText = (mm: number) => string

/** The measured contour with its lengths, letters, diagonals and cut-outs. */
export function roomPlanSvg(vertices: readonly ContourVertex[], options: PlanOptions): string {
  if (vertices.length === 0) return ''
  const { lenText, diagonals = [], cutouts = [], highlightIndex = -1, paper } = options
  const { margin = paper ? 0.12 : 0.16 } = options
  const drawable = drawableVertices(vertices)
  const holes = cutouts.flatMap((cutout) => cutoutOutline(cutout, CUTOUT_SEGMENTS))
  const frame = frameAround([...contourOutline(drawable), ...holes], margin)
  const { toX, toY, unit, viewBox } = frame
  const { ceiling, wall } = paper ?? COLOR
  const size = (paper ? (paper.isNamed ? 0.04 : 0.052) : 0.03) * unit
  // Whatever has no stroke of its own takes this one: a white edge around each letter.
  const edge = paper
    ? ` stroke="#fff" stroke-width="${0.7 * size}" stroke-linejoin="round" paint-order="stroke" dominant-baseline="middle"`
    : ''
  const taken = paper?.isNamed ? cutouts.map((cutout) => takenBy(cutout, 0.3 * size)) : []
  const letters = paper?.isNamed ? cornerLetters(drawable, size, taken) : []
  const numbers = paper ? holeNumbers(taken, size, letters) : cutoutNumbers(cutouts, 0.012 * unit)
  const sides = contourEdges(drawable)
  const readable = paper
    ? readableSides(sides, size, lenText, [...letters, ...numbers], taken)
    : sides
  const lengths = readable.map((side) => edgeSvg(side, frame, lenText, size))
  const holesSvg =
    cutoutShapesSvg(cutouts, frame, highlightIndex) +
    writtenSvg('cutout', numbers, frame, 0.03 * unit)
  return [
    `<svg viewBox="${viewBox}" preserveAspectRatio="xMidYMid meet" role="img" aria-label="Схема помещения"${edge}>`,
    `<path d="${contourSvgPath(drawable, toX, toY)}" fill="${ceiling}" stroke="${wall}" stroke-width="${0.006 * unit}"/>`,
    ...diagonals.map((diagonal) => diagonalSvg(diagonal, drawable, frame, lenText)),
    ...(paper
      ? [holesSvg, ...lengths, writtenSvg('corner', letters, frame, size)]
      : [
          ...lengths,
          ...drawable.map((vertex, index) => cornerSvg(vertex, index, frame)),
          holesSvg,
        ]),
    '</svg>',
  ].join('')
}

/** Each stands above its cut-out. */
const cutoutNumbers = (cutouts: readonly Cutout[], riseMm: number): Written[] =>
  cutouts.map((cutout, index) => {
    const topMm = Math.min(...cutoutOutline(cutout, CUTOUT_SEGMENTS).map(({ yMm }) => yMm))
    return { text: String(index + 1), middle: { xMm: cutout.xMm, yMm: topMm - riseMm } }
  })

function takenBy(cutout: Cutout, edge: number): Taken {
  const outline = cutoutOutline(cutout, CUTOUT_SEGMENTS)
  const reach = (of: 'xMm' | 'yMm') =>
    Math.max(...outline.map((point) => point[of])) - cutout[of] + edge
  return { middle: cutout, halfWidthMm: reach('xMm'), halfHeightMm: reach('yMm') }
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
    cutoutShapesSvg(cutouts, frame),
    writtenSvg('cutout', cutoutNumbers(cutouts, 0.012 * unit), frame, 0.03 * unit),
    ...after.map(({ xMm, yMm }, index) => {
      const place = { x: toX(xMm), y: toY(yMm) - 0.03 * unit, size: 0.045 * unit }
      return labelSvg('corner', vertexLabel(index), place)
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
    `<line data-of="diagonal" x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}" stroke="${COLOR.diagonal}" stroke-width="${0.004 * unit}"${dashed(0.014 * unit, 0.01 * unit)}/>` +
    labelSvg('diagonal', lenText(lengthMm), place)
  )
}

function edgeSvg(
  { from, to, arc, lengthMm }: ContourEdge,
  { toX, toY, unit }: Frame,
  lenText: LengthText,
  size: number,
): string {
  const [x1, y1, x2, y2] = [toX(from.xMm), toY(from.yMm), toX(to.xMm), toY(to.yMm)]
  if (!arc) {
    const middle = { x: (x1 + x2) / 2, y: (y1 + y2) / 2 }
    return labelSvg('wall', lenText(lengthMm), { ...middle, size })
  }
  const { midpoint, normal } = arc
  const beyond = {
    x: toX(midpoint.xMm) + normal.x * 0.04 * unit,
    y: toY(midpoint.yMm) + normal.y * 0.04 * unit,
  }
  return (
    `<line x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}" stroke="${COLOR.chord}" stroke-width="${0.003 * unit}"${dashed(0.01 * unit, 0.01 * unit)}/>` +
    labelSvg('arc', `${ARC_SIGN} ${lenText(lengthMm)}`, { ...beyond, size })
  )
}

function cornerSvg({ xMm, yMm }: ContourVertex, index: number, { toX, toY, unit }: Frame): string {
  const [x, y] = [toX(xMm), toY(yMm)]
  return (
    `<circle data-of="corner" cx="${x}" cy="${y}" r="${0.014 * unit}" fill="${COLOR.wall}"/>` +
    labelSvg('corner', vertexLabel(index), { x, y: y - 0.024 * unit, size: 0.032 * unit })
  )
}

const writtenSvg = (
  of: PlanPart,
  texts: readonly Written[],
  { toX, toY }: Frame,
  size: number,
): string =>
  texts
    .map(({ text, middle }) => labelSvg(of, text, { x: toX(middle.xMm), y: toY(middle.yMm), size }))
    .join('')

interface Label {
  x: number
  y: number
  size: number
}

function labelSvg(of: PlanPart, text: string, { x, y, size }: Label): string {
  const { fill, isBold } = TEXT_LOOKS[of]
  const weight = isBold ? ' font-weight="700"' : ''
  return `<text data-of="${of}" x="${x}" y="${y}" font-size="${size}" fill="${fill}" text-anchor="middle"${weight}>${text}</text>`
}

const dashed = (dash: number, gap: number) => ` stroke-dasharray="${dash} ${gap}"`
