// The ceiling that a client chooses: what it may be, how it changes, where its lamps go.

export {
  catalogWalkVolumes,
  ceilingSheets,
  designWarnings,
  lampFootprint,
  placementsAtDrop,
} from './canvas.ts'
export { applyCommand, COMMANDS, type Command, checkParams } from './commands.ts'
export { designRoom, snapshotCatalog } from './context.ts'
export { describeChoice, describeDesign } from './description.ts'
export { defaultDesign, validateDesign } from './design.ts'
export { freePlacement, mountedPlacement } from './free-placement.ts'
export { itemFits, layoutItems, lineFits } from './layout.ts'
export { LIGHT_SCHEMES, type LightScheme } from './light-schemes.ts'
export { itemsForNewDesign } from './new-lamps.ts'
export {
  aiCeilingSolutions,
  CEILING_PRESETS,
  type CeilingPreset,
  presetAvailable,
  presetDesign,
} from './presets.ts'
export { createDesignSession, createSaveTracker, type DesignSession } from './session.ts'
export {
  DESIGN_VERSION,
  FINISH_NAMES,
  FINISHES,
  LIMITS,
  SCHEME_NAMES,
  SCHEMES,
  SPOT_COUNTS,
  USUAL_DROP_M,
  visibleScheme,
} from './tables.ts'
export type * from './types.ts'
export {
  type ClientVariant,
  schemeOfProject,
  variantsForProject,
} from './variants.ts'
