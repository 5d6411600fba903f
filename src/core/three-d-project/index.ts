// The record of a 3D project and how its members are read; the editor and the service share it.

export * from './design.ts'
export * from './templates.ts'
export type * from './types.ts'
export * from './values.ts'
