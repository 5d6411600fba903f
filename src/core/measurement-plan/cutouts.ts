// Holes in the ceiling sheet around pipes, columns and boxes: their size, outline and names. Where
// they may stand is asked elsewhere.

import { svgNumber } from './contour.ts'
import { formatLength, UNIT_FACTS } from './lengths.ts'
import type { Cutout, CutoutShape, CutoutTotals, LengthUnit, Point } from './types.ts'

export const CUTOUT_SHAPES: readonly CutoutShape[] = ['circle', 'rect', 'ellipse']
export const MAX_CUTOUTS = 20
export const MAX_CUTOUT_LABEL_LENGTH = 60
/** No pipe is thinner. */
export const MIN_CUTOUT_MM = 10
export const CUTOUT_OUTLINE_SEGMENTS = 72

/** What a cut-out is before it has a place. */
export type CutoutForm = Pick<Cutout, 'shape' | 'widthMm' | 'heightMm' | 'rotationDeg'>
type CutoutSize = Omit<CutoutForm, 'rotationDeg'>

export function cutoutAreaMm2({ shape, widthMm, heightMm }: CutoutSize): number {
  const boxMm2 = widthMm * heightMm
  return shape === 'rect' ? boxMm2 : (Math.PI * boxMm2) / 4
}

export function cutoutPerimeterMm({ shape, widthMm, heightMm }: CutoutSize): number {
  if (shape === 'rect') return 2 * (widthMm + heightMm)
  const halves = (widthMm + heightMm) / 2
  if (halves === 0) return 0
  // Ramanujan's approximation of an ellipse: exact for a circle, far below a millimetre off here.
  const h = ((widthMm - heightMm) / (widthMm + heightMm)) ** 2
  return Math.PI * halves * (1 + (3 * h) / (10 + Math.sqrt(4 - 3 * h)))
}

export function cutoutsTotals(cutouts: readonly CutoutSize[] | null | undefined): CutoutTotals {
  const list = cutouts ?? []
  return {
    areaMm2: list.reduce((sum, cutout) => sum + cutoutAreaMm2(cutout), 0),
    perimeterMm: list.reduce((sum, cutout) => sum + cutoutPerimeterMm(cutout), 0),
    count: list.length,
  }
}

export function cutoutOutline(cutout: Cutout, segments = CUTOUT_OUTLINE_SEGMENTS): Point[] {
  const a = cutout.widthMm / 2
  const b = cutout.heightMm / 2
  if (cutout.shape === 'rect')
    return [
      pointOnAxes(cutout, -a, -b),
      pointOnAxes(cutout, a, -b),
      pointOnAxes(cutout, a, b),
      pointOnAxes(cutout, -a, b),
    ]
  return Array.from({ length: segments }, (_, index) => {
    const angle = (2 * Math.PI * index) / segments
    return pointOnAxes(cutout, a * Math.cos(angle), b * Math.sin(angle))
  })
}

/** `toX` and `toY` may only shift: half sizes and the turn are written as they are. */
export function cutoutSvgPath(
  cutout: Cutout,
  toX = (xMm: number) => xMm,
  toY = (yMm: number) => yMm,
): string {
  const place = (point: Point) => `${svgNumber(toX(point.xMm))} ${svgNumber(toY(point.yMm))}`
  if (cutout.shape === 'rect') return `M${cutoutOutline(cutout).map(place).join(' L')} Z`
  const a = cutout.widthMm / 2
  const start = place(pointOnAxes(cutout, a, 0))
  const opposite = place(pointOnAxes(cutout, -a, 0))
  const turn = svgNumber(rotationDeg(cutout))
  const half = `A${svgNumber(a)} ${svgNumber(cutout.heightMm / 2)} ${turn} 1 1`
  return `M${start} ${half} ${opposite} ${half} ${start} Z`
}

export function cutoutName(cutout: Partial<Cutout> | null | undefined, index: number): string {
  const label: unknown = cutout?.label
  return typeof label === 'string' && label !== '' ? label : `Вырез ${index + 1}`
}

export function cutoutSizeLabel(cutout: CutoutSize, unit: LengthUnit = 'cm'): string {
  const width = formatLength(cutout.widthMm, unit)
  const { name: unitName } = UNIT_FACTS[unit]
  if (cutout.shape === 'circle') return `круг ⌀ ${width} ${unitName}`
  const name = cutout.shape === 'ellipse' ? 'эллипс' : 'прямоугольник'
  return `${name} ${width} × ${formatLength(cutout.heightMm, unit)} ${unitName}`
}

// --- Shared inside this module's folder only

/** Unit vectors along the width and along the height. */
export function cutoutAxes(cutout: Pick<Cutout, 'rotationDeg'>) {
  const angle = (rotationDeg(cutout) * Math.PI) / 180
  const along = { x: Math.cos(angle), y: Math.sin(angle) }
  return { width: along, height: { x: -along.y, y: along.x } }
}

/** The point so far from the centre along the width and along the height. */
export function pointOnAxes(cutout: Cutout, alongWidthMm: number, alongHeightMm: number): Point {
  const { width, height } = cutoutAxes(cutout)
  return {
    xMm: cutout.xMm + alongWidthMm * width.x + alongHeightMm * height.x,
    yMm: cutout.yMm + alongWidthMm * width.y + alongHeightMm * height.y,
  }
}

function rotationDeg(cutout: Pick<Cutout, 'rotationDeg'>): number {
  const degrees = Number(cutout.rotationDeg)
  return Number.isFinite(degrees) ? degrees : 0
}
