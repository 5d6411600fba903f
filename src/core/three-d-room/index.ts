// The room of a 3D project, for the editor, the client's viewer and the service alike.

export {
  LINKED_CONTOUR_MAX_POINTS,
  legacyProjectRoom,
  linkedProjectGeometry,
} from './conversion.ts'
export {
  canBeCovered,
  fittingCoverings,
  mostLeaves,
  normaliseOpeningCoverings,
} from './coverings.ts'
export {
  ceilingCutouts,
  ceilingEdges,
  specObstacleItems,
} from './cutouts.ts'
export * from './dragging.ts'
export {
  type Interior,
  type InteriorAppearance,
  interiorAppearance,
  interiorFloorTexture,
  normaliseInterior,
} from './finishes.ts'
export { findFreePlace } from './free-place.ts'
export { OPENING_MARGIN_M, openingFits, overlapsOpening } from './openings.ts'
export type * from './types.ts'
