// Photos and pictures raise the open project's version as a save does, and the answer that told of it may
// have been lost. Such a version is caught up with; a colleague's is not.

import { createRepeatKey } from '../../../data/repeat-key.ts'
import type { ServiceRequest } from '../../../data/service-request.ts'
import { cameraInputBlocked } from '../activity.ts'
import { operations } from '../operations.ts'
import { request } from '../service.ts'
import { state } from '../state.ts'
import { listed, reloadListQuietly } from './list.ts'
import { openProject, sayOpened } from './opening.ts'
import { adopt, isDirty, keepsProject } from './record.ts'

const TEXT = {
  newer: (revision: number) => `Проект изменили в другом месте. Открыта новая версия ${revision}.`,
  overtaken: 'Проект изменили в другом месте.',
  copyInMenu: ' Чтобы не потерять правки, сохраните их вариантом: ⋮ → «Сохранить как…».',
  copyInPanel: ' Чтобы не потерять правки, выберите в списке «Новый проект» и сохраните его.',
}

/** Opening the project anew, as the service advises, would leave the edits in a draft. */
export const wayToKeepEdits = () => (state.page.bridge ? TEXT.copyInMenu : TEXT.copyInPanel)

/** Answers whether the service's version differs by nothing but photos and pictures, and takes it then. */
export async function catchUp(): Promise<boolean> {
  const { id, revision } = state.stored
  await reloadListQuietly()
  return id === state.stored.id && takePictures(revision)
}

/** The same with the list as it is: whether that made another version than `earlier`. */
function takePictures(earlier: number | null): boolean {
  const project = listed()
  if (!project) return false
  adopt(
    project,
    ...(['referencePhotos', 'photoAlignmentWarnings', 'photoAnalysis'] as const),
    ...(['photoRenders', 'measurementOverlays'] as const),
  )
  return state.stored.revision !== earlier
}

/** The list that a project was opened from may be hours old. */
export async function refreshOpened(): Promise<void> {
  if (await catchUp()) return
  const newest = listed()
  if (newest && !isDirty() && newest.revision > (state.stored.revision ?? 0)) openProject(newest)
}

/** Not in the middle of anything that another version on the page would end. */
function isIdle(): boolean {
  const { selectedItemId, editingOpeningId, editingLightLineId } = state.screen
  const isEditing = [selectedItemId, editingOpeningId, editingLightLineId].some((id) => id !== null)
  return !isEditing && !cameraInputBlocked() && state.work.mode === 'orbit'
}

/** Nobody should design on over an old version without knowing of it. */
export async function takeNewerVersion(): Promise<void> {
  const { revision } = state.stored
  const isStillOpen = keepsProject()
  await reloadListQuietly()
  const newest = listed()
  if (!newest || !isStillOpen() || state.stored.revision !== revision) return
  if (newest.revision <= (revision ?? 0) || !(isDirty() || isIdle())) return
  if (takePictures(revision)) return
  if (isDirty() && isUpdateUnanswered()) return // The next save brings that version.
  if (isDirty()) return operations.say('project-status', `${TEXT.overtaken}${wayToKeepEdits()}`)
  openProject(newest)
  sayOpened(newest, TEXT.newer(newest.revision))
}

/** One more try for a request that was refused only because of photos and pictures. */
export async function requestOnVersion<Data extends object>(
  path: string,
  optionsFor: (expectedRevision: number | null) => ServiceRequest,
) {
  const isStillOpen = keepsProject()
  const ask = () => request<Data>(path, optionsFor(state.stored.revision))
  const answer = await ask()
  return answer.status === 409 && isStillOpen() && (await catchUp()) ? ask() : answer
}

/** Somebody else's version is there; else the list did not come, and the next try may tell of photos only. */
export const isOvertaken = () => newestRevision() !== state.stored.revision

/** On the service, as far as this page has heard, a colleague's version included. */
export function newestRevision(projectId = state.stored.id): number | null {
  const { id, revision } = state.stored
  const own = projectId === id ? revision : null
  return Math.max(own ?? 0, listed(projectId)?.revision ?? 0) || null
}

/**
 * An update from the estimate whose answer was lost has changed the project: asked for under the same key, it
 * is answered again, instead of being taken for a colleague's.
 */
export const updateKey = createRepeatKey()

export const versionName = (id: string | null, revision: number | null) => `${id} ${revision}`

/** Of the open version. */
export const isUpdateUnanswered = () =>
  updateKey.isOpen(versionName(state.stored.id, state.stored.revision))
