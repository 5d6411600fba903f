// The company's projects, or those of the estimate that the page was opened from: asked for, and shown to choose
// from.

import { newProjectDesign } from '../../../core/three-d-project/index.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { byId } from '../../../widgets/dom.ts'
import { fillSelect } from '../../../widgets/parts.ts'
import { dayOf } from '../facts.ts'
import { operations } from '../operations.ts'
import { ask, isAuthenticated, PROJECTS } from '../service.ts'
import { state } from '../state.ts'
import { asked } from './questions.ts'
import { takeList } from './record.ts'

const TEXT = {
  notLoaded: 'Не удалось открыть проекты.',
  newProject: 'Новый проект',
  updateInMenu: ' Кнопка «Обновить 3D из сметы»: ⋮ → «Сохранить проект».',
  updateInPanel: ' Кнопка «Обновить 3D из сметы» — в разделе «Проекты и сохранение».',
}

export const SIGN_IN_MESSAGE = 'Войдите, чтобы открыть проекты.'

export const belongsToEstimate = () => Boolean(state.page.bridge?.source.estimateId)

/** From an estimate only its measured rooms can be saved: what is begun in a new project is lost in any case. */
export const canNeverBeSaved = () => belongsToEstimate() && state.stored.id === null

/** Throws a sentence for the employee, but shows none: often nobody has pressed for the list. */
export async function loadList(): Promise<void> {
  if (!isAuthenticated()) throw new Error(SIGN_IN_MESSAGE)
  const question = asked()
  const path = `${PROJECTS}?module=${encodeURIComponent(state.page.moduleKey)}`
  const answer = await ask<{ projects?: ThreeDProject[] }>(path, {}, TEXT.notLoaded)
  // A service may leave out an empty list. Where projects are known, a missing list is a failure.
  const { projects = state.screen.projects.length === 0 ? [] : null } = answer
  if (!Array.isArray(projects)) throw new Error(TEXT.notLoaded)
  const { estimateId } = state.page.bridge?.source ?? {}
  const isOwn = ({ id, source }: ThreeDProject) =>
    Boolean(id) && (!estimateId || source?.estimateId === estimateId)
  takeList(question, projects.filter(isOwn))
}

/** The project's name as the page shows it once it is open. */
export const nameOf = ({ name }: Pick<ThreeDProject, 'name'>) => name || newProjectDesign().name

/** For work that can go on with the old list. Answers whether a new one has come. */
export const reloadListQuietly = (): Promise<boolean> =>
  loadList().then(
    () => true,
    () => false,
  )

let shown: readonly ThreeDProject[] | null = null

/** Runs after each edit. */
export function showList() {
  const select = byId<HTMLSelectElement>('project-select')
  const { projects } = state.screen
  if (shown !== projects) {
    shown = projects
    const choices = projects.map((project) => ({
      value: project.id,
      text: `${nameOf(project)} · ${dayOf(project.updatedAt)}`,
    }))
    fillSelect(select, [
      ...(belongsToEstimate() ? [] : [{ value: '', text: TEXT.newProject }]),
      ...choices,
    ])
  }
  select.value = state.stored.id ?? ''
}

/** Empty: the room is as the estimate has it. */
export function sourceMessage(): string {
  const { status = 'ok', message = '' } = state.stored.sourceState ?? {}
  return status === 'ok' ? '' : message
}

/** Adds that the room was measured anew: nobody may design the old one unawares, and the menu hides what says so. */
export function sayWithSource(text: string) {
  const way = wayToUpdate()
  const sentences = [text, sourceMessage()].filter(Boolean).join(' ')
  operations.say('project-status', sentences, way ? 'lasting' : undefined, way)
}

/** Empty: the room was not measured anew. */
export function wayToUpdate(): string {
  if (!sourceMessage() || state.stored.sourceState?.status !== 'changed') return ''
  return state.page.bridge ? TEXT.updateInMenu : TEXT.updateInPanel
}
