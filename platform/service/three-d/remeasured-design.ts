// A project's design after its room was measured anew: what still fits stays, if need be a little aside, and the
// employee is told of the rest.

import type { RoomSpec } from '../../../src/core/room-spec/types.ts'
import {
  carriedOver,
  checkedPositionsFor,
  refurnished,
  relaidLines,
} from '../../../src/core/three-d-project/index.ts'
import type { ProjectDesign } from '../../../src/core/three-d-project/types.ts'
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
  // The lamps as the editor has shown them, though nobody may have saved them yet.
  const former = { ...design, roomSpec: before, fixturePositions: lampsOf(design, before) }
  const room = { ...design, ...geometry, roomSpec }
  const moved = carriedOver(former, room)
  const obstacles = [...refurnished(former, { ...room, obstacles: moved.obstacles })]
  const lightLines = [...relaidLines(moved.lightLines, design, room)]
  const fitted: ProjectDesign = {
    ...design,
    ...geometry,
    ...moved,
    lightLines,
    obstacles,
    openingCoverings: fittingCoverings(design.openingCoverings, roomSpec.openings),
  }
  const lamps = lampsOf(fitted, roomSpec, checkedPositionsFor)
  const lampsStay = JSON.stringify(lamps) === JSON.stringify(fitted.fixturePositions)
  return {
    // The editor lays lamps that no longer fit out anew.
    design: lampsStay ? fitted : { ...fitted, fixturePositions: [] },
    removed: {
      lightLines: design.lightLines.length - lightLines.length,
      obstacles: design.obstacles.length - obstacles.length,
      fixtureLayout: !lampsStay,
      curtainNiche: design.curtainNiche !== null && moved.curtainNiche === null,
    },
  }
}
