// Versions of a 3D project for the client: each is a copy, so later edits, prices and models don't
// reach it.

import {
  designRoom,
  type RoomPlacementContext,
  snapshotCatalog,
  variantsForProject,
} from '../../../src/core/design-commands/index.ts'
import { roomSpecOf } from '../../../src/core/three-d-project/index.ts'
import type { Service } from '../http.ts'
import { newToken } from '../secrets.ts'
import {
  type CompanyModule,
  FRAME_KINDS,
  type ReleaseSelection,
  type ThreeDProjectRecord,
  type ThreeDReleaseRecord,
} from '../state.ts'
import { withLamps } from './lamps.ts'

/** Newest first. */
export const releasesOf = ({ id }: ThreeDProjectRecord, { records }: Pick<Service, 'records'>) =>
  records
    .list('three-d-releases')
    .filter(({ projectId }) => projectId === id)
    .sort((one, other) => other.createdAt.localeCompare(one.createdAt))

export const isReady = ({ frames }: ThreeDReleaseRecord) =>
  FRAME_KINDS.every((kind) => frames[kind] !== undefined)

const MAX_SELECTIONS = 20

/** What was chosen by the release's link, newest first. */
export const selectionsOf = ({
  selection,
  earlierSelections = [],
}: Pick<ThreeDReleaseRecord, 'selection' | 'earlierSelections'>): ReleaseSelection[] =>
  selection ? [selection, ...earlierSelections] : []

/**
 * Nobody's choice takes the place of another's; the same one again on the same day is only newer. What was agreed on
 * earlier keeps its date, and of a full list the day's own oldest goes first.
 */
export function withSelection(
  release: ThreeDReleaseRecord,
  selection: ReleaseSelection,
): ThreeDReleaseRecord {
  const known = selectionsOf(release)
  const [last, ...others] = known
  const today = dayOf(selection)
  const isRepeated = last && dayOf(last) === today && choiceIn(last) === choiceIn(selection)
  const earlier = isRepeated ? others : known
  // Without a choice of today the index is -1, and the last one goes.
  const oldest = earlier.findLastIndex((one) => dayOf(one) === today)
  const earlierSelections = earlier.length < MAX_SELECTIONS ? earlier : earlier.toSpliced(oldest, 1)
  return { ...release, selection, earlierSelections }
}

const choiceIn = ({ variantId, design }: ReleaseSelection) => JSON.stringify([variantId, design])

const dayOf = ({ createdAt }: ReleaseSelection) =>
  new Date(createdAt).toLocaleDateString('ru-RU', { timeZone: 'Europe/Moscow' })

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
  const roomSpec = roomSpecOf({ ...design, roomSpec: room?.roomSpec })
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
    variants: context ? variantsForProject(withLamps(design, room?.roomSpec), context) : [],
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
