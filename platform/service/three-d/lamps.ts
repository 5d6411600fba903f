// A project's lamps as its editor lays them out: the stored ones may be missing as yet, or stand in the way.

import type { PlanPoint, RoomSpec } from '../../../src/core/room-spec/types.ts'
import { fixturePositionsFor, lampPlaces } from '../../../src/core/three-d-project/index.ts'
import type { ProjectDesign } from '../../../src/core/three-d-project/types.ts'
import { threeDCatalog } from '../demo/catalog.ts'

/** The design with its lamps, as if somebody had saved it in the editor. */
export const withLamps = (
  design: ProjectDesign,
  roomSpec: RoomSpec | undefined,
): ProjectDesign => ({ ...design, fixturePositions: lampsOf(design, roomSpec) })

export function lampsOf(
  design: ProjectDesign,
  roomSpec: RoomSpec | undefined,
  layOut = fixturePositionsFor,
): PlanPoint[] {
  const category = threeDCatalog().find(({ id }) => id === design.fixtureId)?.category
  return lampPlaces({ ...design, roomSpec }, category, layOut)
}
