// Which furniture the new ceiling has to go round.

export const CEILING_CLEARANCE_METRES = 0.03
/** With less than this between a wardrobe and the ceiling, a lamp would hang down into the wardrobe. */
const ROOM_FOR_LAMPS_M = 0.15

/** Decimal metres are not exact: 2.67 + 0.03 must count as 2.7. */
const DECIMAL_ERROR = 0.000001

const CUTS_WHEN_IT_REACHES = ['wardrobe', 'kitchen_wall', 'air_conditioner', 'curtain_rail']
/** These hang a hand's breadth under many a ceiling, where they are in no lamp's way. */
const HANGS_UNDER_CEILING = ['air_conditioner', 'curtain_rail']

export interface StandingItem {
  type?: unknown
  height: number
  elevation?: number
}

export const itemReachesCeiling = (
  item: StandingItem,
  roomHeight: number,
  clearance = CEILING_CLEARANCE_METRES,
): boolean =>
  Number(item.height) + (Number(item.elevation) || 0) >= roomHeight - clearance - DECIMAL_ERROR

export function affectsCeilingPlan(item: StandingItem | null | undefined, roomHeight: number) {
  if (!item) return false
  if (item.type === 'box') return true
  return CUTS_WHEN_IT_REACHES.includes(String(item.type)) && itemReachesCeiling(item, roomHeight)
}

/** Whether no new lamp can hang above the item or close beside it. */
export const leavesNoRoomForLamps = (item: StandingItem, roomHeight: number): boolean =>
  affectsCeilingPlan(item, roomHeight) ||
  (!HANGS_UNDER_CEILING.includes(String(item.type)) &&
    itemReachesCeiling(item, roomHeight, ROOM_FOR_LAMPS_M))

export const ceilingPlanItems = <Item extends StandingItem>(
  items: readonly Item[] | null | undefined,
  roomHeight: number,
): Item[] =>
  Array.isArray(items) ? items.filter((item) => affectsCeilingPlan(item, roomHeight)) : []
