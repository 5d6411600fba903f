// A project's design after its room was measured anew: what still fits stays, if need be a little aside, and the
// employee is told of the rest.

import type { RoomSpec } from '../../../src/core/room-spec/types.ts'
import {
  carriedOver,
  checkedPositionsFor,
  refurnished,
  relaidLines,
  wallsOfSides,
} from '../../../src/core/three-d-project/index.ts'
import type { CurtainNiche, ProjectDesign } from '../../../src/core/three-d-project/types.ts'
import { fittingCoverings } from '../../../src/core/three-d-room/index.ts'
import { lampsOf } from './lamps.ts'
import type { MeasuredRoom } from './measured-room.ts'

export interface Removed {
  lightLines: number
  obstacles: number
  fixtureLayout: boolean
  curtainNiche: boolean
}

export function fitDesign(
  design: ProjectDesign,
  before: RoomSpec,
  { roomSpec, geometry }: MeasuredRoom,
): { design: ProjectDesign; removed: Removed } {
  // What the editor has shown, though nobody may have saved it yet.
  const former = { ...design, roomSpec: before, fixturePositions: lampsOf(design, before) }
  const room = { ...design, ...geometry, roomSpec }
  const moved = carriedOver(former, room)
  const obstacles = [...refurnished(former, { ...room, obstacles: moved.obstacles })]
  const lightLines = [...relaidLines(moved.lightLines, design, room)]
  const curtainNiche = design.curtainNiche && moveNiche(design.curtainNiche, before, roomSpec)
  const fitted: ProjectDesign = {
    ...design,
    ...geometry,
    ...moved,
    lightLines,
    obstacles,
    curtainNiche,
    openingCoverings: fittingCoverings(design.openingCoverings, roomSpec.openings),
  }
  const lamps = lampsOf(fitted, roomSpec, checkedPositionsFor)
  const lampsStay = JSON.stringify(lamps) === JSON.stringify(fitted.fixturePositions)
  return {
    // The editor lays them out anew.
    design: lampsStay ? fitted : { ...fitted, fixturePositions: [] },
    removed: {
      lightLines: design.lightLines.length - lightLines.length,
      obstacles: design.obstacles.length - obstacles.length,
      fixtureLayout: !lampsStay,
      curtainNiche: design.curtainNiche !== null && curtainNiche === null,
    },
  }
}

/** A niche names its side of the contour by number; the wall may have got another one. */
function moveNiche(niche: CurtainNiche, before: RoomSpec, after: RoomSpec): CurtainNiche | null {
  const wallId = wallsOfSides(before)[niche.wallIndex] ?? ''
  const walls = wallsOfSides(after)
  if (walls[niche.wallIndex] === wallId) return niche
  const wallIndex = walls.indexOf(wallId)
  return wallIndex < 0 ? null : { ...niche, wallIndex }
}
