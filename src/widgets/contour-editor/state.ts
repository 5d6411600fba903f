// What one open editor knows. Everything on its screen follows from this record; nothing here
// touches the page.

import {
  createMeasurement,
  evaluateMeasurement,
  measurementPreview,
} from '../../core/contour-measurement/index.ts'
import type {
  ContourMeasurement,
  MeasurementEvaluation,
  MeasurementPreview,
} from '../../core/contour-measurement/types.ts'
import { createHistory, createSketch, type Position } from '../../core/contour-sketch/index.ts'
import type { ContourSketch, SketchPoint, UndoHistory } from '../../core/contour-sketch/types.ts'

/** The sketch and the numbers typed on it: they are saved, undone and redone together. */
export interface Drawing {
  sketch: ContourSketch
  measurement: ContourMeasurement
}

export type Mode = 'draw' | 'edit' | 'measure'
export type Field = 'side' | 'diagonal' | 'angle'

export type Gesture =
  /** No finger, or only fingers left over from a gesture that has ended. */
  | { kind: 'idle' }
  | { kind: 'pointing'; start: Position; startedAt: number; pointId: string | null }
  | { kind: 'dragging'; pointId: string; at: Position }
  /** `held` is the place in the sketch that stays under the finger, or between two. */
  | { kind: 'panning'; held: Position }
  | { kind: 'pinching'; held: Position; startDistance: number; startScale: number }

export interface EditorState {
  history: UndoHistory<Drawing>
  mode: Mode
  /** While drawing, each new side stands at a right angle to the one before. */
  snapEnabled: boolean
  snappedPointIds: Set<string>

  scale: number
  offsetX: number
  offsetY: number
  /** Asks the next redraw to bring the whole shape into sight. */
  wantsFit: boolean
  /** Asks for the same, if a corner is out of sight. */
  wantsSight: boolean
  /** The view still is as it was fitted, so it may be fitted again when the canvas changes size. */
  isFitted: boolean

  selectedPointId: string | null
  selectedEdgeSelection: { edgeIndex: number; point: Position } | null
  gesture: Gesture
  /** Fingers on the canvas in the order in which they came down. */
  activePointers: Map<number, Position>

  /** Says what the last action did; the next action takes it away. */
  statusMessage: string
  /** The field whose text was refused by the last action. */
  refusedField: Field | null
  lastCloseFailureCode: string | null

  measureActiveEdgeIndex: number
  skippedEdgeKeys: Set<string>
  /** Somebody has said which corners of this outline are right; its own angles no longer count. */
  hasChosenAngles: boolean
  /** A half-typed length, drawn but not yet kept. */
  previewMeasurement: ContourMeasurement | null
  previewDiagonalKey: string | null
  /** A half-typed angle of the last side, drawn but not yet kept. */
  previewSketch: ContourSketch | null

  /** The fields' texts as they stand on the screen. */
  typed: Record<Field, string>
  /** The chosen pair of points in the list of diagonals, such as "0-2". */
  diagonalChoice: string
  /** The list of diagonals was opened for the measurer, or by him: since then it is his to open and close. */
  hasSeenDiagonals: boolean
  /** Where the keyboard should go after the next redraw. */
  focusWish: 'next-length' | 'side' | null
}

export function openState(
  initialSketch: ContourSketch = createSketch(),
  initialMeasurement: ContourMeasurement = createMeasurement(),
): EditorState {
  return {
    history: createHistory(copyDrawing(initialSketch, initialMeasurement)),
    mode: 'draw',
    snapEnabled: true,
    snappedPointIds: new Set(),
    scale: 1,
    offsetX: 0,
    offsetY: 0,
    wantsFit: false,
    wantsSight: false,
    // The canvas has no size yet; the first one that it gets fits the view.
    isFitted: true,
    selectedPointId: null,
    selectedEdgeSelection: null,
    gesture: { kind: 'idle' },
    activePointers: new Map(),
    statusMessage: '',
    refusedField: null,
    lastCloseFailureCode: null,
    measureActiveEdgeIndex: 0,
    skippedEdgeKeys: new Set(),
    hasChosenAngles: false,
    previewMeasurement: null,
    previewDiagonalKey: null,
    previewSketch: null,
    typed: { side: '', diagonal: '', angle: '' },
    diagonalChoice: '',
    hasSeenDiagonals: false,
    focusWish: null,
  }
}

function copyDrawing(sketch: ContourSketch, measurement: ContourMeasurement): Drawing {
  return {
    sketch: {
      points: sketch.points.map(({ id, x, y }) => ({ id, x, y })),
      closed: sketch.closed === true,
      nextSeq: sketch.nextSeq || 1,
    },
    measurement: {
      edges: { ...measurement.edges },
      angles: { ...measurement.angles },
      diagonals: { ...measurement.diagonals },
      confirmed: measurement.confirmed === true,
    },
  }
}

export const presentSketch = (state: EditorState) => state.history.present.sketch
export const presentMeasurement = (state: EditorState) => state.history.present.measurement
export const shownMeasurement = (state: EditorState) =>
  state.previewMeasurement ?? presentMeasurement(state)

export interface Shape {
  points: readonly Pick<SketchPoint, 'id' | 'x' | 'y'>[]
  /** Only while lengths are typed; null outside that mode. */
  evaluation: MeasurementEvaluation | null
  /** A shape that only keeps the proportions known so far. */
  isRough: boolean
  /** Points in the sketch's own place, or counted in millimetres from the first corner. */
  isToScale: boolean
}

/** What is drawn, and what a finger can hit. */
export function shownShape(state: EditorState): Shape {
  const sketch = presentSketch(state)
  if (state.mode !== 'measure') {
    const { points } = (state.mode === 'draw' && state.previewSketch) || sketch
    return { points, evaluation: null, isRough: false, isToScale: false }
  }
  const { preview, evaluation } = reckon(sketch, shownMeasurement(state))
  return {
    points: preview?.points ?? sketch.points,
    evaluation,
    isRough: preview !== null && !preview.exact,
    isToScale: preview !== null,
  }
}

export const displayPoints = (state: EditorState) => shownShape(state).points

interface Reckoning {
  sketch: ContourSketch
  preview: MeasurementPreview | null
  evaluation: MeasurementEvaluation
}

// A pan asks sixty times a second about the same numbers, and even the solver's own cache takes time.
const reckonings = new WeakMap<ContourMeasurement, Reckoning>()

export function reckon(sketch: ContourSketch, measurement: ContourMeasurement): Reckoning {
  const known = reckonings.get(measurement)
  if (known?.sketch === sketch) return known
  const { points, closed } = sketch
  const preview = measurementPreview(points, closed, measurement)
  const evaluation = preview?.evaluation ?? evaluateMeasurement(points, closed, measurement)
  const reckoning = { sketch, preview, evaluation }
  reckonings.set(measurement, reckoning)
  return reckoning
}
