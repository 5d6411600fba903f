// The record of a 3D project, how its members are read and what its room says; the editor and the
// service share it.

export * from './design.ts'
export {
  checkedPositionsFor,
  fixturePositionsFor,
  isNewInTheWay,
  keepsPlacesForClient,
  lampPlaces,
} from './fixture-layout.ts'
export * from './furniture-edits.ts'
export * from './lamp-kinds.ts'
export { carriedOver } from './measured-anew/carried-over.ts'
export { refurnished } from './measured-anew/furniture.ts'
export { relaidLines } from './measured-anew/lines.ts'
export { relabelledView, renumberedClicks } from './measured-anew/photos.ts'
export * from './newest-choice.ts'
export * from './room-edits.ts'
export * from './rules.ts'
export * from './templates.ts'
export type * from './types.ts'
export * from './values.ts'
