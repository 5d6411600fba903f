// The records of a measured room: its contour, the holes in the ceiling and the figures taken from
// them. Lengths are whole millimetres; x runs to the right and y down the plan, as on a screen.

export type LengthUnit = 'cm' | 'm'

export interface Point {
  xMm: number
  yMm: number
}

export interface Arc {
  /** Distance from the middle of the chord to the arc. */
  sagittaMm: number
  side: 'out' | 'in'
}

export interface ContourVertex extends Point {
  id: string
  /** Bends the side that runs from this vertex to the next one. */
  arc?: Arc | null
}

export interface ArcGeometry {
  chordMm: number
  sagittaMm: number
  radiusMm: number
  thetaRad: number
  lengthMm: number
  segmentAreaMm2: number
  midpoint: Point
  center: Point
  normal: { x: number; y: number }
  startAngle: number
  direction: 1 | -1
  largeArc: boolean
}

export interface ContourEdge {
  index: number
  from: ContourVertex
  to: ContourVertex
  arc: ArcGeometry | null
  lengthMm: number
}

export type CutoutShape = 'circle' | 'rect' | 'ellipse'

export interface Cutout {
  id: string
  shape: CutoutShape
  label: string
  /** The centre, which does not move when a wall changes later. */
  xMm: number
  yMm: number
  widthMm: number
  heightMm: number
  rotationDeg?: number | null
  /** Start vertices of the walls it was placed from, first wall first. */
  anchorEdgeIds?: string[]
}

/** How far a cut-out's nearest edge lies from a wall; negative when it reaches over the wall. */
export interface CutoutAnchor {
  edgeIndex: number
  distanceMm: number
}

export interface CutoutTotals {
  areaMm2: number
  perimeterMm: number
  count: number
}

/** The figures from which linked quantities are taken; not rounded. */
export interface CalculatedFigures {
  areaMm2: number
  perimeterMm: number
  arcLengthMm: number
  cornerCount: number
  grossAreaMm2?: number
  cutoutAreaMm2?: number
  cutoutPerimeterMm?: number
  cutoutCount?: number
}

export interface MeasurementGeometry {
  validationStatus: string
  validationError: string | null
  cutoutsStatus?: string
  cutoutsError?: string | null
  calculated: CalculatedFigures | null
}

export interface MeasurementSummary extends CalculatedFigures {
  areaM2: number
  perimeterM: number
  arcLengthM: number
  areaM2Display: number
  perimeterMDisplay: number
  arcLengthMDisplay: number
}

export type ContourOperation = { idPrefix?: string } & (
  | { type: 'chamfer'; cornerIndex: number; alongPrevMm: number; alongNextMm: number }
  | {
      type: 'chamfer-angle'
      cornerIndex: number
      legMm: number
      legSide: 'prev' | 'next'
      angleDeg: number
    }
  | { type: 'fillet'; cornerIndex: number; radiusMm: number }
  | { type: 'remove-corner'; cornerIndex: number }
  | { type: 'add-point'; edgeIndex: number; distanceMm: number; fromEnd?: boolean }
)

export type ContourOperationAnswer =
  | { ok: true; vertices: ContourVertex[]; summary: MeasurementSummary }
  | { ok: false; error: string }

export interface WalkedWall {
  lengthMm: number
  turnAfterDeg?: number | null
  turnAfterDirection?: 'left' | 'right' | null
}

export interface WalkedCutout {
  wallIndex: number
  offsetFromStartMm?: number | null
  widthMm: number
  depthMm: number
  kind?: 'notch' | 'bump' | null
}

export interface WalkedContourInput {
  walls: WalkedWall[]
  cutouts?: WalkedCutout[]
}

export type ContourCheck = { ok: true } | { ok: false; code: string; error: string }
export type CutoutShapeCheck = { ok: true } | { ok: false; error: string }
export type CutoutsCheck = { ok: true } | { ok: false; code: string; error: string; index: number }
