// The room's measurement: its contour, the holes in its ceiling, the figures taken from them and the
// edits that an employee makes. The company's server runs the same rules on every save.

export {
  ARC_OUTLINE_STEP_RAD,
  arcGeometry,
  buildCircle,
  buildRectangle,
  circleDiameterMm,
  contourEdges,
  contourHasArcs,
  contourOrientation,
  contourOutline,
  contourSvgPath,
  isValidArc,
  MAX_COORD_MM,
  MAX_VERTICES,
  MIN_ARC_SAGITTA_MM,
  MIN_COORD_MM,
  MIN_EDGE_MM,
  MIN_VERTICES,
  wallDirectionDeg,
} from './contour.ts'
export {
  addPointOnEdge,
  applyContourOperation,
  chamferCorner,
  chamferLegsFromAngle,
  contourOperationBlockReason,
  filletCorner,
  removeCorner,
  removeCornerFeature,
} from './corner-operations.ts'
export { cornerAngleDeg } from './corner-wedge.ts'
export { validateCutoutShape, validateCutouts } from './cutout-checks.ts'
export {
  cutoutAnchorDistances,
  cutoutAnchorWalls,
  cutoutCenterFromWalls,
  cutoutWallDistanceMm,
} from './cutout-placing.ts'
export {
  CUTOUT_SHAPES,
  cutoutAreaMm2,
  cutoutName,
  cutoutOutline,
  cutoutPerimeterMm,
  cutoutSizeLabel,
  cutoutSvgPath,
  cutoutsTotals,
  MAX_CUTOUT_LABEL_LENGTH,
  MAX_CUTOUTS,
  MIN_CUTOUT_MM,
} from './cutouts.ts'
export { cuttingDiagonals, isInnerDiagonal, triangulationDiagonals } from './diagonals.ts'
export { evaluateMeasurementGeometry, isMeasurementValid } from './evaluation.ts'
export {
  contourArcLengthMm,
  contourAreaMm2,
  contourCornerCount,
  contourPerimeterMm,
  measurementSummary,
  polygonAreaMm2,
  polygonPerimeterMm,
} from './figures.ts'
export {
  formatLength,
  formatLengthInput,
  formatLengthLabel,
  HEIGHT_LIMITS_MM,
  LENGTH_UNITS,
  metersToMm,
  mmToMeters,
  parseLengthInput,
  parseLengthMeters,
  UNIT_FACTS,
} from './lengths.ts'
export {
  applyCornerNotch,
  applyEdgeArc,
  applyEdgeFeature,
  insertVertexAfter,
  removeVertex,
} from './side-edits.ts'
export type * from './types.ts'
export { validateContour } from './validation.ts'
export {
  edgeLabel,
  ensureVertexIds,
  isLegacyLetterRename,
  MAX_VERTEX_ID_LENGTH,
  newVertexId,
  uniqueIdPrefix,
  VERTEX_ID_PATTERN,
  vertexIndexById,
  vertexLabel,
} from './vertex-names.ts'
export { buildWalkedContour } from './walk.ts'
