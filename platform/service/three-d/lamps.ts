// A project's lamps as its editor lays them out: the stored ones may be missing as yet, or stand in the way. And the
// question that arises where the client's page shows others.

import type { CeilingDesign } from '../../../src/core/design-commands/types.ts'
import type { PlanPoint, RoomSpec } from '../../../src/core/room-spec/types.ts'
import {
  fixturePositionsFor,
  lampKind,
  lampPlaces,
} from '../../../src/core/three-d-project/index.ts'
import type { ClientSelection, ProjectDesign } from '../../../src/core/three-d-project/types.ts'
import { threeDCatalog } from '../demo/catalog.ts'

const TEXT = {
  otherLamp: (name: string) =>
    `В 3D-проекте вместо точечных: ${name}. Что верно, уточните в офисе.`,
}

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
  const category = fixtureOf(design)?.category
  return lampPlaces({ ...design, roomSpec }, category, layOut)
}

/** One warning or none: the client's page shows spots for a lamp that it doesn't know, and holes would be cut. */
export function otherLamp(
  project: ProjectDesign,
  { scheme }: CeilingDesign,
): ClientSelection['warnings'] {
  const fixture = fixtureOf(project)
  const { isAlone, isKnownToClient } = lampKind(fixture?.category)
  const isOther = !isKnownToClient && (isAlone || project.spots > 0) && scheme === 'spots'
  return fixture && isOther ? [{ what: 'project-lamp', reason: TEXT.otherLamp(fixture.name) }] : []
}

export const fixtureOf = ({ fixtureId }: ProjectDesign) =>
  threeDCatalog().find(({ id }) => id === fixtureId)
