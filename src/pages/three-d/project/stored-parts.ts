// What a project of the service has beside its design, as the page keeps it.

import { receivedRoom } from '../../../core/room-spec/received.ts'
import { readPhotoAnalysis } from '../../../core/three-d-project/index.ts'
import type {
  ClientRelease,
  ClientSelection,
  PhotoRender,
  ThreeDProject,
} from '../../../core/three-d-project/types.ts'
import { fieldsOf, listOf } from '../../../core/unknown-values.ts'
import { nothingStored, type StoredParts } from '../state.ts'

/** Some answers tell of no version. */
export type Answered = Omit<ThreeDProject, 'revision'> & Partial<Pick<ThreeDProject, 'revision'>>

/** These change without a save: most with a new version of the project, the others at any moment. */
export const PARTS = {
  referencePhotos: 'versioned',
  photoAlignmentWarnings: 'versioned',
  photoAnalysis: 'versioned',
  photoRenders: 'versioned',
  measurementOverlays: 'at any moment',
  clientSelections: 'at any moment',
  clientReleases: 'at any moment',
} satisfies Partial<Record<keyof StoredParts, string>>

export type Part = keyof typeof PARTS

export const partNames = Object.keys(PARTS) as Part[]

/** Photos always come as a list, even an empty one. Any other part that a whole project lacks is empty. */
export const isTold = (project: Answered, part: Part): boolean =>
  part === 'referencePhotos'
    ? Array.isArray(project.referencePhotos)
    : part in project || 'contour' in project

export const toldParts = (project: Answered): Partial<Answered> =>
  Object.fromEntries(
    partNames.filter((part) => isTold(project, part)).map((part) => [part, project[part]]),
  )

export function readStored(project: Answered): StoredParts {
  const { source, roomSpec, sourceState } = project
  const photoAnalysis = readPhotoAnalysis(project.photoAnalysis)
  return {
    ...nothingStored(),
    id: project.id ?? null,
    revision: Number.isInteger(project.revision) ? project.revision : null,
    // `source` and `roomSpec` are taken together or not at all: a linked project can't be drawn without its room.
    ...(source &&
      roomSpec && {
        source,
        roomSpec: receivedRoom(roomSpec),
        ...(sourceState && { sourceState }),
      }),
    ...(photoAnalysis && { photoAnalysis }),
    referencePhotos: listOf(project.referencePhotos) as StoredParts['referencePhotos'],
    photoAlignmentWarnings: fieldsOf(
      project.photoAlignmentWarnings,
    ) as StoredParts['photoAlignmentWarnings'],
    photoRenders: withOneChoice(listOf(project.photoRenders) as PhotoRender[]),
    measurementOverlays: listOf(project.measurementOverlays) as StoredParts['measurementOverlays'],
    clientSelections: listOf(project.clientSelections) as ClientSelection[],
    clientReleases: (listOf(project.clientReleases) as ClientRelease[]).filter(isReady),
  } as StoredParts
}

/** A service may list versions, too, whose publishing broke off: their links lead nowhere. */
const isReady = ({ status }: ClientRelease) => (status ?? 'ready') === 'ready'

/** Only the latest choice counts: a service may keep the marks of pictures that were chosen before. */
function withOneChoice(renders: readonly PhotoRender[]): PhotoRender[] {
  const moments = renders.map(({ approvedAt }) =>
    approvedAt ? new Date(approvedAt).getTime() || 0 : -1,
  )
  const latest = moments.indexOf(Math.max(...moments))
  return renders.map(({ approvedAt, ...render }, index) =>
    approvedAt && index === latest ? { ...render, approvedAt } : render,
  )
}
