// A finger-drawn room measured with a tape: the typed numbers, the shape they give, and what to
// measure again when they do not agree.

export { findDoubt, findUnsureCorner, TAPE_SLIP_MM } from './doubts.ts'
export { evaluateMeasurement } from './evaluate.ts'
export { isKeptContour } from './kept-contour.ts'
export { measurementPreview } from './preview.ts'
export {
  clearDiagonalLength,
  clearEdgeLength,
  confirmAllRightAngles,
  confirmMeasurement,
  createMeasurement,
  edgeKey,
  edgeKeyIds,
  invalidateEdgesAtPoint,
  isRightAngleConfirmed,
  MAX_EDGE_INPUT_MM,
  MIN_EDGE_INPUT_MM,
  presumeRightAnglesFromSketch,
  setDiagonalLength,
  setEdgeLength,
  setRightAngleConfirmed,
  sketchRightAngleVertexIds,
  syncMeasurementToSketch,
  withNeighbours,
} from './record.ts'
export { fitLimitMm } from './suspects.ts'
export type * from './types.ts'
