// What makes a measured room look lived in, and the daylight that falls into it.

export { describeRollerBlinds } from './blinds.ts'
export {
  type LightBalance,
  lightBalance,
  type SunPath,
  shadowLightIndices,
  sunThroughWindow,
  type WindowLightPanel,
  windowLightPanels,
} from './daylight.ts'
export { DETAIL, describeRoomDetails, GLAZED, isGlazed, openingLeafCount } from './details.ts'
export type * from './types.ts'
