// Where a model of the catalogue goes that nobody has given a place.

import type { CatalogModel } from '../catalog-model/types.ts'
import { itemCorners, placementBox, snapWallPlacement, turned } from '../room-geometry.ts'
import { distanceToSegment, polygonEdges } from '../room-spec/polygons.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { findFreePlace } from '../three-d-room/free-place.ts'
import { applyCommand } from './commands.ts'
import type { CatalogPlacement, CeilingDesign, RoomPlacementContext } from './types.ts'

const SEARCH_STEP_M = 0.3
/** A model's back may be hollow, or stand off its wall a little. */
const AT_WALL_M = 0.03

/** Puts a model on the wall, floor or canvas, as its kind asks; whether it fits there is for the design to say. */
export function mountedPlacement(
  placement: CatalogPlacement,
  model: CatalogModel,
  { drop }: CeilingDesign,
  room: RoomPlacementContext,
): CatalogPlacement {
  const { position } = placement
  if (model.mount.type === 'wall') return snapWallPlacement(placement, model, room)
  const y = model.mount.type === 'floor' ? 0 : room.ceilingAt(position) - drop
  return { ...placement, position: { ...position, y } }
}

/** The wanted place or the nearest that will do, at this height on a wall; null: there is none. */
export function freePlacement(
  wanted: CatalogPlacement,
  model: CatalogModel,
  design: CeilingDesign,
  room: RoomPlacementContext,
  heightM: number,
): CatalogPlacement | null {
  const fits = (placement: CatalogPlacement) =>
    !applyCommand(design, 'addCatalogItem', { placement }, room).error
  const fitsWell = (placement: CatalogPlacement) =>
    hasWallBehind(placement, model, room) && fits(placement)
  const search = (isGood: typeof fits) => {
    if (isGood(wanted)) return wanted
    const placedAt = ({ x, z }: PlanPoint) =>
      mountedPlacement({ ...wanted, position: { x, y: heightM, z } }, model, design, room)
    const place = findFreePlace(room.outline, {
      fits: (candidate) => isGood(placedAt(candidate)),
      target: wanted.position,
      step: SEARCH_STEP_M,
      turns: [0],
    })
    return place && placedAt(place)
  }
  return (model.mount.type === 'wall' && search(fitsWell)) || search(fits)
}

/** The design also takes a mirror that sticks out beyond the end of its wall: who typed that place may want it. */
function hasWallBehind(
  placement: CatalogPlacement,
  model: CatalogModel,
  { placementWalls }: RoomPlacementContext,
): boolean {
  const intoWall = turned(model.mount.direction, placement.rotationY)
  const walls = placementWalls.flatMap(({ segments }) => segments)
  const isAtWall = (corner: PlanPoint) =>
    walls.some(({ a, b }) => distanceToSegment(corner, a, b) < AT_WALL_M)
  return polygonEdges(itemCorners(placementBox(placement, model))).some(([a, b]) => {
    const across = (b.x - a.x) * intoWall.x + (b.z - a.z) * intoWall.z
    return Math.abs(across) < AT_WALL_M / 10 && isAtWall(a) && isAtWall(b)
  })
}
