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
export const ARC_SIGN = '⌒'
/** Of a sign, in heights of its letters. */
const SIGN_WIDTH = 0.55
/** Where else a corner's letter may stand, from its best place. */
const LETTER_TURNS = [0, 0.25, -0.25, 0.5, -0.5, 0.75, -0.75].map((part) => part * Math.PI)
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
  /** A sheet in a company's colours, which nobody can enlarge. Corners and cut-outs are named where a text does. */
  paper?: { ceiling: string; wall: string; isNamed: boolean }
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
  const size = (paper ? (paper.isNamed ? 0.04 : 0.052) : 0.03) * unit
  // Whatever has no stroke of its own takes this one: a white edge around each letter.
  const edge = paper
    ? ` stroke="#fff" stroke-width="${0.7 * size}" stroke-linejoin="round" paint-order="stroke" dominant-baseline="middle"`
    : ''
  const letters = paper?.isNamed ? cornerLetters(drawable, size) : []
  const sides = contourEdges(drawable)
  const lengths = (paper ? readableSides(sides, size, lenText, letters) : sides).map((side) =>
    edgeSvg(side, frame, lenText, size),
  )
  return [
    `<svg viewBox="${viewBox}" preserveAspectRatio="xMidYMid meet" role="img" aria-label="Схема помещения"${edge}>`,
    `<path d="${contourSvgPath(drawable, toX, toY)}" fill="${ceiling}" stroke="${wall}" stroke-width="${0.006 * unit}"/>`,
    ...diagonals.map((diagonal) => diagonalSvg(diagonal, drawable, frame, lenText)),
    ...(paper
      ? [(paper.isNamed ? cutoutsSvg : cutoutShapesSvg)(cutouts, frame), ...lengths]
      : [
          ...lengths,
          ...drawable.map((vertex, index) => cornerSvg(vertex, index, frame)),
          cutoutsSvg(cutouts, frame, highlightIndex),
        ]),
    ...letters.map(({ text, middle: { xMm, yMm } }) =>
      labelSvg(text, { x: toX(xMm), y: toY(yMm), size, fill: COLOR.letter, bold: true }),
    ),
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

interface Written {
  text: string
  middle: Point
}

const areApart = (one: Written, other: Written, size: number) =>
  Math.abs(one.middle.xMm - other.middle.xMm) >=
    (SIGN_WIDTH * size * (one.text.length + other.text.length + 1)) / 2 ||
  Math.abs(one.middle.yMm - other.middle.yMm) >= size

/** Around a small ledge the lengths would cover each other or a letter: there the longest is written. */
function readableSides(
  sides: readonly ContourEdge[],
  size: number,
  lenText: LengthText,
  letters: readonly Written[],
): ContourEdge[] {
  const written = [...letters]
  const longestFirst = [...sides].sort((one, other) => other.lengthMm - one.lengthMm)
  return longestFirst.filter((side) => {
    const length = { text: lenText(side.lengthMm), middle: middleOf(side) }
    const isFree = written.every((other) => areApart(length, other, size))
    if (isFree) written.push(length)
    return isFree
  })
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
    labelSvg(`${ARC_SIGN} ${lenText(lengthMm)}`, { ...beyond, size, fill: COLOR.arcLength })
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

/** Each where the two walls of its corner leave the most room, or beside it where a letter stands there. */
export function cornerLetters(vertices: readonly Point[], size: number): Written[] {
  const letters: Written[] = []
  for (const [index, corner] of vertices.entries()) {
    const before = directionTo(corner, vertices.at(index - 1))
    const after = directionTo(corner, vertices[(index + 1) % vertices.length])
    // The trifle decides for a corner in the middle of a straight wall.
    const away = Math.atan2(
      -before.y - after.y - 1e-6 * after.x,
      -before.x - after.x + 1e-6 * after.y,
    )
    const places = LETTER_TURNS.map((turn): Written => {
      const [x, y] = [Math.cos(away + turn), Math.sin(away + turn)]
      const middle = { xMm: corner.xMm + size * x, yMm: corner.yMm + size * y }
      return { text: vertexLabel(index), middle }
    })
    const isFree = (place: Written) => letters.every((other) => areApart(place, other, size))
    const place = places.find(isFree) ?? places[0]
    if (place) letters.push(place)
  }
  return letters
}

function directionTo(from: Point, to: Point = from): { x: number; y: number } {
  const [x, y] = [to.xMm - from.xMm, to.yMm - from.yMm]
  const length = Math.hypot(x, y) || 1
  return { x: x / length, y: y / length }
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
