// Puts the scene's camera where a room photo was taken from, by room points clicked on the photo.

export {
  FREE_SOLVE_POINTS,
  reprojectionErrorForCamera,
  solveCameraFromReferencePoints,
} from './free-solve.ts'
export { captureCameraHints } from './hints.ts'
export { solveCameraWithKnownParameters } from './known-solve.ts'
export {
  anglesFromForward,
  cameraUpFromForward,
  forwardFromAngles,
  ndcFromPhotoPoint,
  photoPointFromNdc,
  projectPoint,
} from './projection.ts'
export {
  REFERENCE_TARGET_ID_PATTERN,
  referencePointPool,
  referenceTargetForVertex,
  resolveReferencePoint,
  wallPoint,
} from './reference-points.ts'
export type * from './types.ts'
