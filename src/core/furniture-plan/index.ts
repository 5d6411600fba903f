// Furniture seen on a room's photos, on the lettered plan of that room. The editor and the service run
// the same rules and compare fingerprints character by character.

export { TABLE_KINDS } from './chairs.ts'
export { planSvg } from './drawing.ts'
export { ANALYSIS_KINDS, furnitureDimensions } from './kinds.ts'
export { keepsPassagesClear } from './passages.ts'
export { placeAnalysisItems } from './placing.ts'
export { normaliseWallLabel, planFingerprint, planForAnalysis, wallLeftIsFrom } from './plan.ts'
export { MAX_WALL_ITEMS, nameRows, placeWallItems } from './rows.ts'
export type * from './types.ts'
export {
  describeWalls,
  normalisePhotoView,
  photoViewCaption,
  photoViewFromName,
  photoViewText,
  planPromptText,
} from './views.ts'
