// Versions of a 3D project for the client: each is a copy, so later edits, prices and models don't
// reach it.

import {
  designRoom,
  type RoomPlacementContext,
  snapshotCatalog,
  variantsForProject,
} from '../../../src/core/design-commands/index.ts'
import { buildRoomSpec } from '../../../src/core/room-spec/index.ts'
import type { RoomSpec } from '../../../src/core/room-spec/types.ts'
import { legacyProjectRoom } from '../../../src/core/three-d-room/index.ts'
import type { Service } from '../http.ts'
import { newToken } from '../secrets.ts'
import {
  type CompanyModule,
  FRAME_KINDS,
  type ThreeDProjectRecord,
  type ThreeDReleaseRecord,
} from '../state.ts'

/** Newest first. */
export const releasesOf = ({ id }: ThreeDProjectRecord, { records }: Pick<Service, 'records'>) =>
  records
    .list('three-d-releases')
    .filter(({ projectId }) => projectId === id)
    .sort((one, other) => other.createdAt.localeCompare(one.createdAt))

export const isReady = ({ frames }: ThreeDReleaseRecord) =>
  FRAME_KINDS.every((kind) => frames[kind] !== undefined)

export function releaseOf(
  { profile, theme }: CompanyModule,
  project: ThreeDProjectRecord,
  {
    catalog,
    ...given
  }: { catalog: unknown } & Pick<ThreeDReleaseRecord, 'createdAt' | 'photoRender'>,
): ThreeDReleaseRecord {
  const { id, moduleKey, revision, design, room } = project
  const { obstacles, interior, openingCoverings } = design
  const { companyName, contacts, logoDataUrl } = profile
  const roomSpec = room?.roomSpec ?? drawnRoom(project)
  const released = {
    id: crypto.randomUUID(),
    moduleKey,
    projectId: id,
    projectName: design.name,
    publicToken: newToken(),
    ...given,
    sourceRevision: revision,
    ...(roomSpec && { roomSpec }),
    placementCatalog: snapshotCatalog(catalog).filter(({ bounds }) => bounds),
    scene: { obstacles, interior, openingCoverings },
    company: { name: companyName, profile: { companyName, contacts, logoDataUrl }, theme },
    frames: {},
  }
  const context = releasedRoom(released)
  return structuredClone({
    ...released,
    variants: context ? variantsForProject(design, context) : [],
  })
}

/** The room as the client's page works it out: both must come to the same verdict on a design. */
export function releasedRoom({
  roomSpec,
  placementCatalog,
  scene,
}: Pick<
  ThreeDReleaseRecord,
  'roomSpec' | 'placementCatalog' | 'scene'
>): RoomPlacementContext | null {
  const options = { snapshot: true, sceneObstacles: scene.obstacles }
  return roomSpec ? designRoom(roomSpec, placementCatalog, options) : null
}

function drawnRoom({ design }: ThreeDProjectRecord): RoomSpec | undefined {
  return buildRoomSpec(legacyProjectRoom(design).room).spec
}
