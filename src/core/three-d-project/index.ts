// The record of a 3D project, how its members are read and what its room says; the editor and the
// service share it.

export { carriedOver } from './carried-over.ts'
export * from './design.ts'
export {
  checkedPositionsFor,
  fixturePositionsFor,
  isNewInTheWay,
  lampPlaces,
} from './fixture-layout.ts'
export * from './furniture-edits.ts'
export * from './lamp-kinds.ts'
export { refurnished } from './remeasured-furniture.ts'
export { relaidLines } from './remeasured-lines.ts'
export { relabelledView, renumberedClicks } from './remeasured-photos.ts'
export * from './room-edits.ts'
export * from './rules.ts'
export * from './templates.ts'
export type * from './types.ts'
export * from './values.ts'
