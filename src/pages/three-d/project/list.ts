// The company's projects, or those of the estimate that the page was opened from, as the service told of
// them last.

import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { createLatest } from '../../../data/latest.ts'
import { byId } from '../../../widgets/dom.ts'
import { fillSelect } from '../../../widgets/parts.ts'
import { dayOf } from '../facts.ts'
import { operations } from '../operations.ts'
import { ask, isAuthenticated, PROJECTS } from '../service.ts'
import { state } from '../state.ts'
import { takeNews } from './record.ts'

const TEXT = {
  notLoaded: 'Не удалось открыть проекты.',
  newProject: 'Новый проект',
  updateInMenu: ' Кнопка «Обновить 3D из сметы»: ⋮ → «Сохранить проект».',
  updateInPanel: ' Кнопка «Обновить 3D из сметы» — в разделе «Проекты и сохранение».',
}

const asks = createLatest()

export const belongsToEstimate = () => Boolean(state.page.bridge?.source.estimateId)

/** Throws a sentence. False: somebody has asked anew meanwhile, and that answer counts. */
export async function loadList(): Promise<boolean> {
  const isLatest = asks()
  const path = `${PROJECTS}?module=${encodeURIComponent(state.page.moduleKey)}`
  const { projects } = await ask<{ projects: ThreeDProject[] }>(path, {}, TEXT.notLoaded)
  if (!isLatest()) return false
  if (!Array.isArray(projects)) throw new Error(TEXT.notLoaded)
  const { estimateId } = state.page.bridge?.source ?? {}
  takeList(
    estimateId ? projects.filter(({ source }) => source?.estimateId === estimateId) : projects,
  )
  return true
}

/** Where an old list is no reason to call anything a failure. */
export async function reloadListQuietly(): Promise<void> {
  if (isAuthenticated()) await loadList().catch(() => false)
}

/** The answer to a change tells of its project all that the list would, which grows with the company. */
export function showInList(project: ThreeDProject) {
  const { revision = 0 } = listed(project.id) ?? {}
  if (revision > project.revision) return // A later answer was faster.
  const others = state.screen.projects.filter(({ id }) => id !== project.id)
  takeList([project, ...others])
}

function takeList(projects: ThreeDProject[]) {
  state.screen.projects = projects
  showList()
  // The client may have chosen something since the project was opened.
  takeNews(listed())
  operations.refresh()
}

/** The open project, or another one, as the list has it. */
export const listed = (wanted = state.stored.id) =>
  state.screen.projects.find(({ id }) => id === wanted)

export function showList() {
  const select = byId<HTMLSelectElement>('project-select')
  const choices = state.screen.projects.map(({ id, name, updatedAt }) => ({
    value: id,
    text: `${name} · ${dayOf(updatedAt)}`,
  }))
  fillSelect(select, [
    ...(belongsToEstimate() ? [] : [{ value: '', text: TEXT.newProject }]),
    ...choices,
  ])
  select.value = state.stored.id ?? ''
}

/** Empty: the room is as the estimate has it. */
export function sourceMessage(): string {
  const { status = 'ok', message = '' } = state.stored.sourceState ?? {}
  return status === 'ok' ? '' : message
}

/** Nobody may go on designing the room of an old measurement unawares: the menu hides what says so. */
export function sourceNews(): string {
  const message = sourceMessage()
  if (!message) return ''
  const remedy = state.page.bridge ? TEXT.updateInMenu : TEXT.updateInPanel
  return ` ${message}${state.stored.sourceState?.status === 'changed' ? remedy : ''}`
}
