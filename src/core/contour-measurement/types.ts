// What the measurer typed on a sketch, and the solver's verdict on it.

export interface MeasuredLength {
  lengthMm: number
  source: 'measured'
}

export interface ContourMeasurement {
  /** Typed side lengths by the sorted pair of point ids ("p1|p2"). */
  edges: Record<string, MeasuredLength>
  /** Confirmed right angles by point id. */
  angles: Record<string, { rightAngle: true; confirmed: true }>
  diagonals?: Record<string, MeasuredLength>
  confirmed: boolean
}

export interface SolvedPoint {
  id: string
  xMm: number
  yMm: number
}

export interface SolvedEdgeLength {
  lengthMm: number
  source: 'measured' | 'derived' | 'adjusted'
  /** The typed length, when the fit corrected it. */
  measuredMm?: number
}

export interface AxisConflict {
  discrepancyMm: number
  sideAKeys: string[]
  sideASumMm: number
  sideBKeys: string[]
  sideBSumMm: number
}

/** A correction of a typed value that the measurer has to accept. */
export type FitAdjustment =
  | {
      kind: 'edge' | 'diagonal'
      key: string
      ids: string[]
      measuredMm: number
      fittedMm: number
      deltaMm: number
    }
  | { kind: 'angle'; key: string; ids: string[]; measuredDeg: number; fittedDeg: number }

/** The one measurement that is most likely to be wrong. */
export type SuspectMeasurement =
  | {
      kind: 'edge' | 'diagonal'
      key: string
      ids: string[]
      measuredMm: number
      expectedMm: number
    }
  | { kind: 'angle'; key: string; ids: string[]; expectedDeg: number }

export interface SolvedContour {
  points: SolvedPoint[]
  edgeLengthsMm: Record<string, SolvedEdgeLength>
  areaMm2: number
  perimeterMm: number
  areaM2Display: number
  perimeterMDisplay: number
  fitted?: true
  adjustments?: FitAdjustment[]
  sensitivity?: number
  unstable?: boolean
  unstablePointId?: string | null
}

type EvaluationStatus =
  | 'draft-open'
  | 'needs-diagonals'
  | 'under-constrained'
  | 'conflict'
  | 'unsupported-skew'
  | 'invalid'
  | 'solved'

export type ConflictKind =
  | 'closure'
  | 'derived-too-short'
  | 'edge'
  | 'diagonal'
  | 'angle'
  | 'fit'
  | 'suspect'
  | 'suspect-angle'

export interface MeasurementEvaluation {
  status: EvaluationStatus
  message: string
  conflictKind?: ConflictKind
  conflictEdgeKeys?: string[]
  conflictEdgeIds?: string[]
  conflictPointId?: string
  conflictReferenceIds?: string[]
  derivedEdgeKey?: string
  discrepancyMm?: number
  axisConflicts?: AxisConflict[]
  suspect?: SuspectMeasurement
  missingEdgeKeys?: string[]
  missingPointIds?: string[]
  code?: string
  solved?: SolvedContour
}

export interface MeasurementPreview {
  points: { id: string; x: number; y: number }[]
  exact: boolean
  evaluation: MeasurementEvaluation
}
