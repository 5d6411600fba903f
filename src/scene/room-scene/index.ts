// The measured room without any ceiling design, for the project editor and the client's viewer.

export {
  buildRoomGroup,
  buildThreeRoom,
  DEFAULT_COLORS,
  defaultRoomMaterials,
  FLOOR_ORDER,
} from './build.ts'
export { describeRoomScene } from './describe.ts'
export { quadGeometry } from './geometry.ts'
export type * from './types.ts'
export { buildWalls } from './walls.ts'
