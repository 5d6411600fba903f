// The 3D description of a measured room and the features stored with it. The company's server runs
// the same rules and compares texts and fingerprints character by character.

export { buildRoomSpec, DEFAULT_HEIGHT_MM, isHeightAssumed, ROOM_SPEC_VERSION } from './build.ts'
export { canonicalRoomFeatures, ROOM_FEATURE_LIMITS, validateRoomFeatures } from './features.ts'
export { roomFingerprint } from './fingerprint.ts'
export { ceilingPolygons, ceilingSteps } from './levels.ts'
export { ceilingOverOpening } from './openings.ts'
export { type OutlineOptions, pointOnWall, roomOutline, wallPolyline } from './outline.ts'
export { pointInPolygon, signedArea } from './polygons.ts'
export { referencePoints, resolveReferencePoint } from './reference-points.ts'
export type * from './types.ts'
export { ceilingHeightAt } from './zones.ts'
