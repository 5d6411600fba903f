// The room as new lamps find it. A choice is checked against the measured room alone, so that whatever was stored
// stays valid; but nobody can hang a lamp in a wardrobe that reaches the ceiling.

import { itemCorners } from '../plan-items.ts'
import { tallFurniture } from '../three-d-project/rules.ts'
import { clearOf } from './context.ts'
import { FURNITURE_CLEARANCE_M } from './tables.ts'
import type { RoomPlacementContext } from './types.ts'

/** Places are tested before they are rounded to the millimetre. */
const CLEARANCE_M = FURNITURE_CLEARANCE_M + 0.001

const rooms = new WeakMap<RoomPlacementContext, RoomPlacementContext>()

/** The room itself where nothing in it is tall. */
export function besideFurniture(room: RoomPlacementContext): RoomPlacementContext {
  const found = rooms.get(room) ?? withFurniture(room)
  rooms.set(room, found)
  return found
}

function withFurniture(room: RoomPlacementContext): RoomPlacementContext {
  const { spec, sceneObstacles } = room
  const tall = tallFurniture({ roomSpec: spec, height: spec.height }, sceneObstacles)
  if (tall.length === 0) return room
  const furniture = clearOf(tall.map(itemCorners))
  return {
    ...room,
    fits: (point) => furniture.isPointClear(point, CLEARANCE_M) && room.fits(point),
    segmentFits: (a, b) => furniture.isLineClear(a, b, CLEARANCE_M) && room.segmentFits(a, b),
  }
}
