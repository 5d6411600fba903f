// What a project of the service has beside its design, as the page keeps it.

import { readPhotoAnalysis } from '../../../core/three-d-project/index.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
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

/** Of the photos there is always a list; what else a whole project lacks is none. */
export const isTold = (project: Answered, part: Part): boolean =>
  part === 'referencePhotos'
    ? Array.isArray(project.referencePhotos)
    : part in project || 'contour' in project

export const toldParts = (project: Answered): Partial<Answered> =>
  Object.fromEntries(
    partNames.filter((part) => isTold(project, part)).map((part) => [part, project[part]]),
  )

export function readStored(project: Answered): StoredParts {
  // Both or neither: a source without its room can't be drawn from it.
  const isLinked = Boolean(project.source && project.roomSpec)
  const { source, roomSpec, sourceState } = project
  const photoAnalysis = readPhotoAnalysis(project.photoAnalysis)
  return {
    ...nothingStored(),
    id: project.id ?? null,
    revision: Number.isInteger(project.revision) ? project.revision : null,
    ...(isLinked && { source, roomSpec, ...(sourceState && { sourceState }) }),
    ...(photoAnalysis && { photoAnalysis }),
    referencePhotos: listOf(project.referencePhotos) as StoredParts['referencePhotos'],
    photoAlignmentWarnings: fieldsOf(
      project.photoAlignmentWarnings,
    ) as StoredParts['photoAlignmentWarnings'],
    photoRenders: listOf(project.photoRenders) as StoredParts['photoRenders'],
    measurementOverlays: listOf(project.measurementOverlays) as StoredParts['measurementOverlays'],
    clientSelections: listOf(project.clientSelections) as StoredParts['clientSelections'],
    clientReleases: listOf(project.clientReleases) as StoredParts['clientReleases'],
  } as StoredParts
}
