// Plans of a room as SVG text for the screen, and what those on paper have in common with them. A plan millimetre
// is a drawing unit: points are only shifted, never scaled or turned, since the arcs of the path texts hold
// their radii and senses as they are. Only numbers and letters are written, so nothing is escaped.

import {
  contourEdges,
  contourOutline,
  contourSvgPath,
  cutoutOutline,
  cutoutSvgPath,
  isValidArc,
  vertexLabel,
} from '../measurement-plan/index.ts'
import type { ContourEdge, ContourVertex, Cutout, Point } from '../measurement-plan/types.ts'
import type { SchemeDiagonal } from '../room-diagonals.ts'
import { ARC_SIGN, type LengthText } from './letters.ts'
import type { PlanPart } from './places.ts'

/**
 * Outlines made with this count serve only to measure: they widen the frame and find a cut-out's
 * top. The visible shape comes from cutoutSvgPath, so another count moves frames and numbers but
 * not the drawn edge.
 */
export const CUTOUT_SEGMENTS = 16
/**
 * The plan on paper falls back to these for ceiling and wall when it is given no colors of its
 * own, and takes its line colours from here too, so a change shows in both kinds of plan.
 */
export const COLOR = {
  ceiling: '#eaf3ff',
  wall: '#126ee8',
  diagonal: '#d17820',
  chord: '#9db4d3',
  hole: '#ffffff',
  cutout: '#b03f5e',
  level: '#2b6b4a',
  mini: '#dce9fb',
}

/**
 * Keyed by every PlanPart, so a new part does not compile until it has a look here. On paper the
 * fill also colours the leader that runs to a text.
 */
export const TEXT_LOOKS: Record<PlanPart, { fill: string; isBold?: true }> = {
  corner: { fill: '#172033', isBold: true },
  wall: { fill: '#405b7e' },
  arc: { fill: '#7a3fb0' },
  diagonal: { fill: '#8a4b15' },
  cutout: { fill: COLOR.cutout, isBold: true },
  level: { fill: COLOR.level, isBold: true },
}

/** A broken arc is drawn as a straight wall; the contour keeps its error. */
export const drawableVertices = (vertices: readonly ContourVertex[]): ContourVertex[] =>
  vertices.map((vertex) => {
    // The vertex keeps its index even when its arc is dropped, so the a and b of a diagonal and
    // the corner letters still point to the same corner.
    const { id, xMm, yMm, arc } = vertex
    return arc && !isValidArc(arc) ? { id, xMm, yMm } : vertex
  })

/** Where the drawing stands: `unit`, its larger side, is the measure of every stroke and letter. */
export interface Frame {
  toX(xMm: number): number
  toY(yMm: number): number
  viewBox: string
  unit: number
}

/**
 * Fits a frame around the points with an equal margin on all sides. For a room of 4000 by 3000 and
 * a share of 0.16 the unit is 4000 and the margin 640, which gives the viewBox 0 0 5280 4280.
 */
function frameAround(points: readonly Point[], marginShare: number): Frame {
  // A single NaN would turn Math.min and Math.max into NaN, and the whole viewBox with them.
  const known = points.filter(({ xMm, yMm }) => Number.isFinite(xMm) && Number.isFinite(yMm))
  // Without a finite point Math.min() would give Infinity; a lone zero keeps the frame finite.
  const xs = known.length > 0 ? known.map(({ xMm }) => xMm) : [0]
  const ys = known.length > 0 ? known.map(({ yMm }) => yMm) : [0]
  const [minX, minY] = [Math.min(...xs), Math.min(...ys)]
  // At least 1, so that a single point or a flat row of points still has a viewBox with an area
  // and strokes with a width.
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
  /**
   * Their a and b are indexes into the vertices, not ids.
   */
  diagonals?: readonly SchemeDiagonal[]
  cutouts?: readonly Cutout[]
  /** The cut-out that is only proposed. */
  highlightIndex?: number
}

/** The measured contour with its lengths, letters, diagonals and cut-outs, for the screen. */
export function roomPlanSvg(vertices: readonly ContourVertex[], options: PlanOptions): string {
  if (vertices.length === 0) return ''
  const { lenText, diagonals = [], cutouts = [], highlightIndex = -1 } = options
  const drawable = drawableVertices(vertices)
  // Cut-outs count for the frame as well, so one that reaches beyond the contour is not clipped.
  const holes = cutouts.flatMap((cutout) => cutoutOutline(cutout, CUTOUT_SEGMENTS))
  const frame = frameAround([...contourOutline(drawable), ...holes], 0.16)
  const { toX, toY, unit, viewBox } = frame
  // SVG paints in the order of writing: the white cut-outs cover the diagonals and texts beneath
  // them, and their own numbers come last to stay readable.
  return [
    `<svg viewBox="${viewBox}" preserveAspectRatio="xMidYMid meet" role="img" aria-label="Схема помещения">`,
    `<path d="${contourSvgPath(drawable, toX, toY)}" fill="${COLOR.ceiling}" stroke="${COLOR.wall}" stroke-width="${0.006 * unit}"/>`,
    ...diagonals.map((diagonal) => diagonalSvg(diagonal, drawable, frame, lenText)),
    ...contourEdges(drawable).map((side) => edgeSvg(side, frame, lenText)),
    ...drawable.map((vertex, index) => cornerSvg(vertex, index, frame)),
    cutoutShapesSvg(cutouts, frame, highlightIndex),
    cutoutNumbersSvg(cutouts, frame),
    '</svg>',
  ].join('')
}

/** Each number stands above its cut-out. */
const cutoutNumbersSvg = (cutouts: readonly Cutout[], { toX, toY, unit }: Frame): string =>
  cutouts
    .map((cutout, index) => {
      // Y grows downwards, so the smallest one is the top. With a top at 1000 and a unit of 4000
      // the number's baseline lies at 952, 48 above the cut-out.
      const topMm = Math.min(...cutoutOutline(cutout, CUTOUT_SEGMENTS).map(({ yMm }) => yMm))
      const place = { x: toX(cutout.xMm), y: toY(topMm - 0.012 * unit), size: 0.03 * unit }
      return labelSvg('cutout', String(index + 1), place)
    })
    .join('')

/**
 * Shared with the plan on paper, which passes no highlightIndex: -1 equals no index, so every
 * outline is solid there.
 */
export function cutoutShapesSvg(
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
  // The margin must hold the outer half of the thick stroke, 0.0175 of the unit, or the viewBox
  // would cut it off.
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
  // Framed around both contours, so a corner that moves inwards or outwards stays in view in both
  // its places.
  const frame = frameAround([...contourOutline(before), ...contourOutline(after)], 0.1)
  const { toX, toY, unit, viewBox } = frame
  return [
    `<svg viewBox="${viewBox}" preserveAspectRatio="xMidYMid meet" role="img" aria-label="Предпросмотр контура">`,
    `<path d="${contourSvgPath(after, toX, toY)}" fill="${COLOR.ceiling}" stroke="${COLOR.wall}" stroke-width="${0.008 * unit}"/>`,
    `<path d="${contourSvgPath(before, toX, toY)}" fill="none" stroke="${COLOR.diagonal}" stroke-width="${0.006 * unit}"${dashed(0.02 * unit, 0.015 * unit)}/>`,
    cutoutShapesSvg(cutouts, frame),
    cutoutNumbersSvg(cutouts, frame),
    ...after.map(({ xMm, yMm }, index) => {
      // Letters follow the order of the changed contour, so after a corner is added or removed the
      // later ones may differ from those on the present plan.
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
  // A diagonal whose index has no vertex is left out instead of breaking the drawing.
  const [from, to] = [vertices[a], vertices[b]]
  if (!from || !to) return ''
  const [x1, y1, x2, y2] = [toX(from.xMm), toY(from.yMm), toX(to.xMm), toY(to.yMm)]
  // Raised by 0.016 of the unit so that the baseline clears the line, whose half width is 0.002.
  // The length written is the given lengthMm, not one measured between the two points.
  const place = { x: (x1 + x2) / 2, y: (y1 + y2) / 2 - 0.016 * unit, size: 0.027 * unit }
  return (
    `<line x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}" stroke="${COLOR.diagonal}" stroke-width="${0.004 * unit}"${dashed(0.014 * unit, 0.01 * unit)}/>` +
    labelSvg('diagonal', lenText(lengthMm), place)
  )
}

function edgeSvg(
  { from, to, arc, lengthMm }: ContourEdge,
  { toX, toY, unit }: Frame,
  lenText: LengthText,
): string {
  const size = 0.03 * unit
  const [x1, y1, x2, y2] = [toX(from.xMm), toY(from.yMm), toX(to.xMm), toY(to.yMm)]
  // A straight wall gets only its text, since the contour's path has already drawn the line.
  if (!arc) {
    const middle = { x: (x1 + x2) / 2, y: (y1 + y2) / 2 }
    return labelSvg('wall', lenText(lengthMm), { ...middle, size })
  }
  const { midpoint, normal } = arc
  // Axes are neither turned nor scaled, so the normal holds in the drawing as it is: with (0, -1)
  // and a unit of 4000 the text moves 160 up from the arc's midpoint.
  const beyond = {
    x: toX(midpoint.xMm) + normal.x * 0.04 * unit,
    y: toY(midpoint.yMm) + normal.y * 0.04 * unit,
  }
  return (
    `<line x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}" stroke="${COLOR.chord}" stroke-width="${0.003 * unit}"${dashed(0.01 * unit, 0.01 * unit)}/>` +
    labelSvg('arc', `${ARC_SIGN} ${lenText(lengthMm)}`, { ...beyond, size })
  )
}

/**
 * The letter's baseline is 0.024 of the unit above the corner and the dot's radius 0.014, which
 * leaves 0.01 between them.
 */
function cornerSvg({ xMm, yMm }: ContourVertex, index: number, { toX, toY, unit }: Frame): string {
  const [x, y] = [toX(xMm), toY(yMm)]
  return (
    `<circle cx="${x}" cy="${y}" r="${0.014 * unit}" fill="${COLOR.wall}"/>` +
    labelSvg('corner', vertexLabel(index), { x, y: y - 0.024 * unit, size: 0.032 * unit })
  )
}

interface Label {
  x: number
  y: number
  size: number
}

/**
 * Here y is the baseline, and only x is centred. Callers that want the text's middle at a point
 * must lower it themselves, as the plan on paper does for its whole group.
 */
export function labelSvg(of: PlanPart, text: string, { x, y, size }: Label): string {
  const { fill, isBold } = TEXT_LOOKS[of]
  const weight = isBold ? ' font-weight="700"' : ''
  return `<text data-of="${of}" x="${x}" y="${y}" font-size="${size}" fill="${fill}" text-anchor="middle"${weight}>${text}</text>`
}

/**
 * The leading space is needed: callers append this straight after a closing quote, and an empty
 * string in its place gives a solid line.
 */
export const dashed = (dash: number, gap: number) => ` stroke-dasharray="${dash} ${gap}"`
