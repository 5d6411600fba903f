// The plan of a room on paper: for the client, for the workshop and in the phone's PDF. Nobody can enlarge it, so
// each length is there and hides nothing, and the drawing grows as large as its texts need.

import { distanceMm } from '../measurement-plan/contour.ts'
import {
  contourEdges,
  contourOutline,
  contourSvgPath,
  cutoutOutline,
  validateContour,
} from '../measurement-plan/index.ts'
import type { ContourVertex, Cutout, Point } from '../measurement-plan/types.ts'
import type { SchemeDiagonal } from '../room-diagonals.ts'
import { type Box, boundsOf, grownBy, holeWithin, type Line } from './cover.ts'
import {
  cornerLetters,
  diagonalLength,
  HALF_DIGIT,
  holeNumbers,
  type LengthText,
  levelHeights,
  type PlanLevel,
  wallLength,
} from './letters.ts'
import { EDGE, type PlacedText, type PlanText, placeTexts, usualPlaces } from './places.ts'
import {
  COLOR,
  CUTOUT_SEGMENTS,
  cutoutShapesSvg,
  dashed,
  drawableVertices,
  type Frame,
  labelSvg,
  TEXT_LOOKS,
} from './screen.ts'

export interface PaperPlan {
  /** What the drawing has to fit into, and how high its letters are there; in any unit. */
  sheet: { width: number; height: number; letter: number }
  /** The empty edge around the room, as a share of its larger side. */
  margin: number
  /** How a length is written. */
  lenText: LengthText
  cutouts: readonly Cutout[]
  levels?: readonly PlanLevel[]
  diagonals?: readonly SchemeDiagonal[]
  /** Whether a text beside the plan speaks of corners and cut-outs by their names. */
  isNamed: boolean
  colors?: { ceiling: string; wall: string }
  /** For a drawing that is a picture of its own, which no page's style reaches. */
  fontFamily?: string
  /** Answers where the texts stand as long as they cover nothing there. */
  settle?: (texts: PlanText[], size: number) => PlanText[]
}

/** Letters grow with the drawing around them: so much at most, and only where they were smaller than this share. */
const LARGER = 1.15
const SMALLER = 0.92
/** In heights of letters. */
const DOT = 0.23
const LEADER = 0.05
/** As shares of the room's larger side. */
const BEYOND_ARC = 0.04
const ABOVE_CUTOUT = 0.012

export const paperPlanSvg = (vertices: readonly ContourVertex[], plan: PaperPlan): string =>
  drawPaperPlan(vertices, plan).svg

interface DrawnPlan {
  svg: string
  /** From a wall to a length that had to step aside, in heights of letters: a larger plan needs shorter leaders. */
  longestLeader: number
}

export function drawPaperPlan(vertices: readonly ContourVertex[], plan: PaperPlan): DrawnPlan {
  if (vertices.length === 0) return { svg: '', longestLeader: 0 }
  const drawable = drawableVertices(vertices)
  const outlines = plan.cutouts.map((cutout) => cutoutOutline(cutout, CUTOUT_SEGMENTS))
  const room = boundsOf([...contourOutline(drawable), ...outlines.flat()])
  const unit = 2 * Math.max(room.halfWidth, room.halfHeight, 0.5)
  const usual = grownBy(room, plan.margin * unit)
  const usualSize = letterSize(usual, plan)
  const write = (size: number) => {
    const texts = writtenTexts(drawable, outlines, plan, size, unit)
    const boxes = texts.map(({ box }) => grownBy(box, EDGE * size))
    return { texts, size, area: boundsOf([usual, ...boxes].flatMap(oppositeCorners)) }
  }
  const first = write(usualSize)
  const size = Math.min(letterSize(first.area, plan), LARGER * usualSize)
  const written = usualSize < SMALLER * size ? write(size) : first
  const leaders = written.texts.flatMap(({ leader }) => leader ?? [])
  const lengths = leaders.map(({ from, to }) => distanceMm(from, to) / written.size)
  return { svg: drawing(drawable, plan, unit, written), longestLeader: Math.max(0, ...lengths) }
}

const letterSize = ({ halfWidth, halfHeight }: Box, { sheet }: PaperPlan) =>
  2 * sheet.letter * Math.max(halfWidth / sheet.width, halfHeight / sheet.height)

const oppositeCorners = ({ middle: { xMm, yMm }, halfWidth, halfHeight }: Box): Point[] => [
  { xMm: xMm - halfWidth, yMm: yMm - halfHeight },
  { xMm: xMm + halfWidth, yMm: yMm + halfHeight },
]

function writtenTexts(
  vertices: readonly ContourVertex[],
  outlines: readonly Point[][],
  { lenText, diagonals = [], levels = [], isNamed, settle }: PaperPlan,
  size: number,
  unit: number,
): PlacedText[] {
  const beyond = settle ? BEYOND_ARC * unit : 0
  const written = [
    ...diagonals.flatMap((diagonal) => diagonalLength(diagonal, vertices, lenText)),
    ...contourEdges(vertices).map((edge) => wallLength(edge, lenText, beyond)),
    ...(isNamed ? cornerLetters(vertices, size) : []),
    ...(isNamed ? holeNumbers(outlines, size, ABOVE_CUTOUT * unit) : []),
    ...levelHeights(levels),
  ]
  const texts = settle ? settle(written, size) : written
  // Nobody cuts by a faulty contour, and one that crosses itself many times has hardly a free place for a text.
  if (!validateContour(vertices).ok) return usualPlaces(texts, size)
  const chords = texts.flatMap((owner) => {
    const [from, to] = [owner.line?.[0], owner.line?.at(-1)]
    return owner.of === 'arc' && from && to ? [{ from, to, owner }] : []
  })
  // A round dot leaves the corners of its box free.
  const reach = 0.7 * DOT * size
  const dots = vertices.map((middle) => ({ middle, halfWidth: reach, halfHeight: reach }))
  const steps = levels.flatMap((level) => level.steps).map((line) => ({ ...line, owner: null }))
  const taken = { lines: [...chords, ...steps], boxes: dots, holes: outlines.map(holeWithin) }
  return placeTexts(texts, taken, size)
}

function drawing(
  vertices: readonly ContourVertex[],
  { cutouts, diagonals = [], levels = [], isNamed, colors = COLOR, fontFamily }: PaperPlan,
  unit: number,
  { texts, size, area }: { texts: PlacedText[]; size: number; area: Box },
): string {
  const frame = frameOf(area, unit)
  const { toX, toY, viewBox } = frame
  const lineSvg = ({ from, to }: Line, color: string, width: number, more = '') =>
    `<line x1="${toX(from.xMm)}" y1="${toY(from.yMm)}" x2="${toX(to.xMm)}" y2="${toY(to.yMm)}" stroke="${color}" stroke-width="${width}"${more}/>`
  const textSvg = ({ text, middle }: PlacedText) =>
    labelSvg(text.of, text.text, { x: toX(middle.xMm), y: toY(middle.yMm), size })
  const font = fontFamily ? ` font-family="${fontFamily}"` : ''
  return [
    `<svg viewBox="${viewBox}" preserveAspectRatio="xMidYMid meet" role="img" aria-label="Схема помещения"${font}>`,
    `<path d="${contourSvgPath(vertices, toX, toY)}" fill="${colors.ceiling}" stroke="${colors.wall}" stroke-width="${0.006 * unit}"/>`,
    ...diagonals.flatMap(({ a, b }) => {
      const [from, to] = [vertices[a], vertices[b]]
      if (!from || !to) return []
      const dashes = dashed(0.014 * unit, 0.01 * unit)
      return [lineSvg({ from, to }, COLOR.diagonal, 0.004 * unit, dashes)]
    }),
    ...contourEdges(vertices)
      .filter(({ arc }) => arc)
      .map((edge) => lineSvg(edge, COLOR.chord, 0.003 * unit, dashed(0.01 * unit, 0.01 * unit))),
    ...levels
      .flatMap(({ steps }) => steps)
      .map((step) => lineSvg(step, COLOR.level, 0.005 * unit, dashed(0.02 * unit, 0.012 * unit))),
    cutoutShapesSvg(cutouts, frame),
    ...(isNamed ? vertices : []).map(
      ({ xMm, yMm }) =>
        `<circle cx="${toX(xMm)}" cy="${toY(yMm)}" r="${DOT * size}" fill="${colors.wall}"/>`,
    ),
    ...texts.flatMap(({ leader, text }) =>
      leader ? [lineSvg(leader, TEXT_LOOKS[text.of].fill, LEADER * size)] : [],
    ),
    // Half a digit lower each text has its middle at its place. Not every browser takes a baseline set for a group.
    `<g transform="translate(0 ${HALF_DIGIT * size})">`,
    `<g stroke="#fff" stroke-width="${2 * EDGE * size}" stroke-linejoin="round" paint-order="stroke">`,
    ...texts.filter(({ isOnLine }) => isOnLine).map(textSvg),
    '</g>',
    ...texts.filter(({ isOnLine }) => !isOnLine).map(textSvg),
    '</g></svg>',
  ].join('')
}

const frameOf = ({ middle, halfWidth, halfHeight }: Box, unit: number): Frame => ({
  toX: (xMm) => xMm - middle.xMm + halfWidth,
  toY: (yMm) => yMm - middle.yMm + halfHeight,
  viewBox: `0 0 ${2 * halfWidth} ${2 * halfHeight}`,
  unit,
})
