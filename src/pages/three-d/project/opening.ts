// Another project comes onto the page, or a new one: whatever belonged to the last one goes.

import { renumberedClicks } from '../../../core/three-d-project/index.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { setPhotoTool } from '../activity.ts'
import { projectRoom } from '../facts.ts'
import { operations } from '../operations.ts'
import { state } from '../state.ts'
import { readWalk } from './drafts.ts'
import { sayWithSource } from './list.ts'
import type { Question } from './questions.ts'
import { takeNewProject, takeProject } from './record.ts'

const TEXT = {
  fixtureGone:
    'Выбранный светильник больше не доступен в каталоге. Выберите замену и сохраните проект.',
}

/** Throws a sentence when the record can't be used; the open project then stays. */
export function openProject(project: ThreeDProject, question?: Question) {
  const before = projectRoom()
  takeProject(project, question)
  const { screen } = state
  screen.referencePoints = renumberedClicks(screen.referencePoints, before, projectRoom())
  showOpened(project)
}

/** Shows the project that the state has taken already. */
export function showOpened(project: ThreeDProject) {
  const { bridge } = state.page
  bridge?.ui?.setCapture(readWalk(project.id))
  bridge?.projectOpened(project)
  // Another project's photo goes from behind the scene. Whoever saves while matching a photo goes on with it.
  if (state.work.mode === 'photo') operations.refreshNow()
  if (state.work.mode !== 'photo') leaveLastProject()
  if (project.fixtureId && !state.design.fixtureId)
    operations.say('project-status', TEXT.fixtureGone, 'refused')
}

/** Says nothing where `showOpened` has just said that the project's fixture is gone. */
export function sayOpened({ fixtureId }: ThreeDProject, text: string) {
  if (!fixtureId || state.design.fixtureId) sayWithSource(text)
}

export function startNewProject() {
  takeNewProject()
  state.page.bridge?.ui?.setCapture(null)
  state.page.bridge?.projectOpened({})
  operations.choosePhoto(null)
  leaveLastProject()
}

/** The status lines still tell of the last project. */
export function forgetMessages() {
  const lines = [
    'project-status',
    'project-photo-status',
    'object-status',
    'opening-status',
  ] as const
  for (const line of lines) operations.say(line, '')
}

/** An analysis, or a picture by AI, that is still being made is for the last project. */
export const forgetPhotoWork = () => operations.say('project-photo-status', '')

function leaveLastProject() {
  setPhotoTool(null)
  Object.assign(state.screen, {
    selectedItemId: null,
    editingOpeningId: null,
    editingLightLineId: null,
    referencePoints: [],
    maskRegion: [],
    overlayId: null,
  } satisfies Partial<typeof state.screen>)
  operations.refreshNow()
  state.scene?.showPreset('general')
}
