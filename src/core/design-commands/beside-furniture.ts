// The room as new lamps find it: nobody can hang one in a wardrobe that reaches the ceiling. Where a client moves them to
// is checked against the measured room alone.

import { itemCorners } from '../plan-items.ts'
import { type Box, boxOf, gridOver } from '../room-spec/polygons.ts'
import { tallFurniture } from '../three-d-project/rules.ts'
import { clearOf } from './context.ts'
import { FURNITURE_CLEARANCE_M } from './tables.ts'
import type { RoomPlacementContext } from './types.ts'

/** A millimetre more than asked: places are tested before they are rounded to the millimetre. */
const CLEARANCE_M = FURNITURE_CLEARANCE_M + 0.001

const CELLS = 48

const rooms = new WeakMap<RoomPlacementContext, RoomPlacementContext>()

/** Answers the given room itself where no furniture is tall. */
export function besideFurniture(room: RoomPlacementContext): RoomPlacementContext {
  const found = rooms.get(room) ?? withFurniture(room)
  rooms.set(room, found)
  return found
}

function withFurniture(room: RoomPlacementContext): RoomPlacementContext {
  const { spec, sceneObstacles } = room
  const tall = tallFurniture({ roomSpec: spec, height: spec.height }, sceneObstacles)
  if (tall.length === 0) return room
  const corners = tall.map(itemCorners)
  const furniture = clearOf(corners)
  const free: RoomPlacementContext = {
    ...room,
    fits: (point) => furniture.isPointClear(point, CLEARANCE_M) && room.fits(point),
    segmentFits: (a, b) => furniture.isLineClear(a, b, CLEARANCE_M) && room.segmentFits(a, b),
  }
  return { ...free, bounds: { ...room.bounds, ...boxLeft(free, corners.map(boxOf)) } }
}

/** Lamps come into the middle of the ceiling that one sees, not of one that goes on behind a wall of wardrobes. */
function boxLeft({ bounds, fits }: RoomPlacementContext, furniture: readonly Box[]): Box {
  const places = gridOver(bounds, CELLS).filter(fits)
  if (places.length === 0) return bounds
  const free = boxOf(places)
  const last = (side: 'maxX' | 'maxZ', place: number) =>
    furniture.map((box) => box[side]).filter((edge) => edge <= place)
  const first = (side: 'minX' | 'minZ', place: number) =>
    furniture.map((box) => box[side]).filter((edge) => edge >= place)
  return {
    minX: Math.max(bounds.minX, ...last('maxX', free.minX)),
    maxX: Math.min(bounds.maxX, ...first('minX', free.maxX)),
    minZ: Math.max(bounds.minZ, ...last('maxZ', free.minZ)),
    maxZ: Math.min(bounds.maxZ, ...first('minZ', free.maxZ)),
  }
}
