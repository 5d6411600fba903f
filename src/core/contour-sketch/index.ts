// The draft of a room's outline, drawn with a finger: its points, closing, view and undo history.
// It knows no millimetres; typed lengths are kept elsewhere under the ids of its points.

// Points carry the same letters as the corners of the measured contour.
export { vertexLabel as pointLabel } from '../measurement-plan/vertex-names.ts'
export { closeOrthogonalSketch, closeSketch, reopenSketch } from './closing.ts'
export {
  canRedo,
  canUndo,
  createHistory,
  pushHistory,
  redoHistory,
  undoHistory,
} from './history.ts'
export {
  addPoint,
  createSketch,
  deletePoint,
  insertPointOnEdge,
  lastSegmentAngleDeg,
  movePoint,
  setLastSegmentAngle,
} from './points.ts'
export { FORCE_SNAP_DEGREES, type Position, snapPerpendicular, snapRightAngle } from './snapping.ts'
export type { ContourSketch, SketchPoint, UndoHistory, ViewTransform } from './types.ts'
export {
  clampScale,
  computeFitTransform,
  findNearestEdge,
  findNearestPointIndex,
  SCALE_LIMITS,
} from './view.ts'
