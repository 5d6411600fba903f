// What follows from a design in its room: the canvas with its holes, what the employee should know,
// and where placed models stand in a walker's way.

import type { PlanItem } from '../plan-items.ts'
import { itemCorners, placementBox, rotatedRectanglesOverlap } from '../room-geometry.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { intersectWithConvex } from '../three-d-room/cutouts.ts'
import { SLACK } from './tables.ts'
import type { CatalogPlacement, CeilingDesign, Fixture, RoomPlacementContext } from './types.ts'

/**
 * How far below the canvas a lamp is taken to reach when models are checked against it.
 */
const LAMP_DEPTH_M = 0.04
const LINE_WIDTH_M = 0.067
const SPOT_WIDTH_M = 0.132

/**
 * One polygon of one level, with its height in metres after the drop. Holes are already clipped to
 * the polygon, so an obstacle that spans several pieces appears in several sheets under the same
 * id.
 */
export interface CeilingSheet {
  levelId: string
  height: number
  polygon: PlanPoint[]
  holes: { obstacleId: string; polygon: PlanPoint[] }[]
}

/** Stands in a warning before the id of what the canvas goes round. */
export const OBSTACLE_WARNING = 'obstacle:'

/**
 * `what` is a kind and an id joined by a colon, such as opening:, obstacle: or placement:, and
 * `reason` is the text to show.
 */
export interface DesignWarning {
  what: string
  reason: string
}

const TEXT = {
  opening: (wall: string, top: number, canvas: number, drop: number) =>
    `Проём на стене ${wall}: верх ${top.toFixed(2)} м выше полотна (${canvas.toFixed(2)} м при опуске ${Math.round(drop * 100)} см).`,
  obstacle: (id: string) =>
    `Существующая конструкция «${id}» выходит ниже полотна — полотно обходит её вырезом.`,
  placement: (name: string, lamps: string[]) =>
    `«${name}» пересекается со светом схемы: ${lamps.join(', ')}. Переместите предмет или измените схему света.`,
}

export function ceilingSheets(
  { drop }: Pick<CeilingDesign, 'drop'>,
  room: RoomPlacementContext,
): CeilingSheet[] {
  return room.levels.flatMap((level) => {
    const height = level.height - drop
    // A cut-out blocker has infinite height and would pass the test for standing obstacles below,
    // so it has to be sorted out first.
    const cutting = room.blockers.filter((blocker) => {
      if (blocker.type === 'cutout') return false // The level's pieces leave cut-outs out already.
      // What hangs is judged by its underside, what stands by its top. With a ceiling of 2.7 and a
      // drop of 0.1 the canvas is at 2.6: a beam 0.2 high ends at 2.5 and needs a hole, one 0.05
      // high ends at 2.65 and stays hidden above.
      return blocker.attach === 'ceiling'
        ? blocker.ceiling - blocker.height < height - SLACK
        : blocker.height >= height - SLACK
    })
    // Each piece is clipped against the cutting obstacles on its own; those that do not touch it
    // give an empty polygon and drop out.
    return level.polygons.map((polygon) => ({
      levelId: level.id,
      height,
      polygon,
      holes: cutting
        .map(({ id, corners }) => ({
          obstacleId: id,
          polygon: intersectWithConvex(polygon, corners),
        }))
        .filter((hole) => hole.polygon.length > 0),
    }))
  })
}

/** A design with warnings is valid. */
export function designWarnings(design: CeilingDesign, room: RoomPlacementContext): DesignWarning[] {
  const { drop } = design
  // Uses the ceiling over the opening itself, as levels may differ. A top at 2.65 under a ceiling
  // of 2.7 with a drop of 0.1 stands above the canvas at 2.60 and is reported.
  const openings = room.openings.flatMap(({ id, top, ceiling, wallLabel }) => {
    const canvas = ceiling - drop
    if (top <= canvas + SLACK) return []
    return [{ what: `opening:${id}`, reason: TEXT.opening(wallLabel, top, canvas, drop) }]
  })
  const holes = ceilingSheets(design, room).flatMap((sheet) => sheet.holes)
  // The set makes one warning of an obstacle that cuts several sheets.
  const obstacles = [...new Set(holes.map(({ obstacleId }) => obstacleId))].map((id) => ({
    what: OBSTACLE_WARNING + id,
    reason: TEXT.obstacle(id),
  }))
  const placements = (design.placements ?? []).flatMap((placement) => {
    const model = modelOf(placement, room)
    // Without a model or its bounds there is no box to compare, and only models mounted on the
    // ceiling are compared with lamps.
    if (!model?.bounds || model.mount.type !== 'ceiling') return []
    const box = placementBox(placement, model)
    // A lamp is hit when the model's box reaches into the 4 cm under the canvas and the two
    // overlap on the plan. With the canvas at 2.6, the box must have its top at 2.56 or higher and
    // its bottom at 2.6 or lower.
    const lamps = design.items.filter((lamp) => {
      const canvas = room.ceilingAt(lamp) - drop
      return (
        box.top >= canvas - LAMP_DEPTH_M &&
        box.bottom <= canvas &&
        rotatedRectanglesOverlap(box, lampFootprint(lamp))
      )
    })
    if (!lamps.length) return []
    const names = lamps.map(({ name }) => name)
    return [{ what: `placement:${placement.id}`, reason: TEXT.placement(model.name, names) }]
  })
  return [...openings, ...obstacles, ...placements]
}

/** The rectangle of canvas that a lamp covers; its width is the lamp's length. */
export function lampFootprint(lamp: Fixture): Required<PlanItem> {
  const { x, z } = lamp
  // Lines and tracks share a footprint that turns with their angle; a spot is a square and needs
  // no rotation.
  switch (lamp.type) {
    case 'spot':
      return { x, z, width: SPOT_WIDTH_M, depth: SPOT_WIDTH_M, rotationY: 0 }
    case 'line':
    case 'track':
      return { x, z, width: lamp.length, depth: LINE_WIDTH_M, rotationY: lamp.angle }
  }
}

/**
 * Both id and version must match, so another version of the same model is not a substitute.
 * Callers have to handle undefined.
 */
export const modelOf = (
  { modelId, modelVersion }: CatalogPlacement,
  { catalog }: Pick<RoomPlacementContext, 'catalog'>,
) => catalog.find(({ id, version }) => id === modelId && version === modelVersion)

/** What hangs from the ceiling goes up and down with the canvas. */
export function placementsAtDrop(
  { placements = [] }: Pick<CeilingDesign, 'placements'>,
  drop: number,
  room: RoomPlacementContext,
): CatalogPlacement[] {
  // Standing models, and those that the catalogue does not know, come back as the same objects.
  // For a hanging one y is worked out afresh, not shifted: under a ceiling of 2.7 a drop of 0.2
  // gives 2.5, whatever y was before.
  return placements.map((placement) => {
    if (modelOf(placement, room)?.mount.type !== 'ceiling') return placement
    const y = room.ceilingAt(placement.position) - drop
    return { ...placement, position: { ...placement.position, y } }
  })
}

interface WalkVolume {
  polygon: PlanPoint[]
  bottom: number
  top: number
}

/**
 * Takes in hanging models as well as standing ones; bottom and top tell at which height each is in
 * the way. Placements without a known model or bounds give no volume.
 */
export function catalogWalkVolumes(
  { placements = [] }: Pick<CeilingDesign, 'placements'>,
  room: RoomPlacementContext,
): WalkVolume[] {
  return placements.flatMap((placement) => {
    const model = modelOf(placement, room)
    if (!model?.bounds) return []
    const box = placementBox(placement, model)
    return [{ polygon: itemCorners(box), bottom: box.bottom, top: box.top }]
  })
}
