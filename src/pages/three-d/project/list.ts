// The company's projects, or those of the estimate that the page was opened from; and the one project
// that the page's address names, with the unsaved edits that this device has kept of it.

import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { createLatest } from '../../../data/latest.ts'
import { byId } from '../../../widgets/dom.ts'
import { sentenceOf } from '../../../widgets/failures.ts'
import { fillSelect } from '../../../widgets/parts.ts'
import { dayOf } from '../facts.ts'
import { operations } from '../operations.ts'
import { ask, isAuthenticated, PROJECTS } from '../service.ts'
import { state } from '../state.ts'
import { dropDraft, readDraft } from './drafts.ts'
import { openProject } from './opening.ts'
import { designWith, edit, savedMark, signatureOf, takeNews } from './record.ts'

const TEXT = {
  signIn: 'Войдите, чтобы открыть проекты.',
  notLoaded: 'Не удалось открыть проекты.',
  newProject: 'Новый проект',
  ofEstimate: (count: number) => `Проекты этой сметы: ${count}.`,
  ofModule: (count: number) => `Загружено проектов: ${count}.`,
  noneOfEstimate: 'У этой сметы пока нет других 3D-проектов.',
  noneOfModule: 'Сохранённых проектов пока нет.',

  notFound: 'Проект из ссылки не найден в этом модуле.',
  linkFailed: 'Не удалось открыть проект из ссылки.',
  opened: (name: string) => `Открыт проект «${name}».`,
  askToRestore: 'Восстановить несохранённые изменения 3D с этого телефона?',
  restored: 'Черновик восстановлен. Сохраните проект, чтобы отправить изменения на сервер.',
  draftOvertaken:
    'Проект изменён на сервере. Прежний черновик сохранён отдельно на телефоне; автоматическое наложение остановлено.',
  draftDamaged: 'Черновик 3D не удалось прочитать. Серверный проект открыт.',
}

const asks = createLatest()

export const belongsToEstimate = () => Boolean(state.page.bridge?.source.estimateId)

/** Fills the list, and opens the project of the address when it is still waited for. Throws a sentence. */
export async function loadProjects(): Promise<void> {
  operations.say('project-status', '')
  if (!isAuthenticated()) return operations.say('project-status', TEXT.signIn, 'refused')
  if (!(await loadList())) return
  const count = state.screen.projects.length
  const some = belongsToEstimate() ? TEXT.ofEstimate : TEXT.ofModule
  const none = belongsToEstimate() ? TEXT.noneOfEstimate : TEXT.noneOfModule
  operations.say('project-status', count > 0 ? some(count) : none)
  openPendingProject()
}

/** After a success that the employee has been told of: an old list is no reason to call it a failure. */
export async function reloadListQuietly(): Promise<void> {
  if (isAuthenticated()) await loadList().catch(() => false)
}

/** False: somebody has asked anew meanwhile, and that answer counts. */
async function loadList(): Promise<boolean> {
  const isLatest = asks()
  const path = `${PROJECTS}?module=${encodeURIComponent(state.page.moduleKey)}`
  const { projects } = await ask<{ projects: ThreeDProject[] }>(path, {}, TEXT.notLoaded)
  if (!isLatest()) return false
  if (!Array.isArray(projects)) throw new Error(TEXT.notLoaded)
  const { estimateId } = state.page.bridge?.source ?? {}
  state.screen.projects = estimateId
    ? projects.filter(({ source }) => source?.estimateId === estimateId)
    : projects
  showList()
  // The client may have chosen something since the project was opened.
  takeNews(state.screen.projects.find(({ id }) => id === state.stored.id))
  operations.refresh()
  return true
}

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

// ---- The project of the address ----

let isOpening = false

/** Called whenever the scene or a sign-in may have been the last thing that was missing. */
export async function openRequestedProject(): Promise<void> {
  const { pendingProjectId, isSceneReady } = state.page
  if (!pendingProjectId || !isSceneReady || isOpening || !isAuthenticated()) return
  isOpening = true
  try {
    await loadProjects()
  } catch (error) {
    operations.say('project-status', sentenceOf(error, TEXT.linkFailed), 'refused')
  } finally {
    isOpening = false
  }
}

/** The list is searched once; a list that did not come leaves the wish for the next try. */
function openPendingProject() {
  const id = state.page.pendingProjectId
  if (!id || !state.page.isSceneReady) return
  state.page.pendingProjectId = null
  const project = state.screen.projects.find((one) => one.id === id)
  if (!project) return operations.say('project-status', TEXT.notFound, 'refused')
  openProject(project)
  showList()
  sayOpened(project, TEXT.opened(project.name))
  if (state.page.bridge) offerDraft(project)
}

/** Unless opening it has just said that its fixture is gone. */
export function sayOpened({ fixtureId }: ThreeDProject, text: string) {
  if (!fixtureId || state.design.fixtureId)
    operations.say('project-status', `${text}${sourceNews()}`)
}

/** Nobody may go on designing the room of an old measurement unawares: the menu hides what says so. */
export function sourceNews(): string {
  const { status = 'ok', message = '' } = state.stored.sourceState ?? {}
  return status !== 'ok' && message ? ` ${message}` : ''
}

function offerDraft({ id, revision }: ThreeDProject) {
  const draft = readDraft(id)
  if (draft === undefined) return
  const design = draft && designWith(draft.project)
  if (!design) return operations.say('project-status', TEXT.draftDamaged, 'refused')
  // The service has these edits already: the page ended before it heard of it.
  if (signatureOf(design) === signatureOf(state.design)) return dropDraft(id)
  if (draft.revision !== revision && draft.base !== savedMark())
    return operations.say('project-status', `${TEXT.draftOvertaken}${sourceNews()}`)
  if (!confirm(TEXT.askToRestore)) return
  edit(design)
  operations.refreshNow()
  operations.refreshPhotos()
  operations.say('project-status', `${TEXT.restored}${sourceNews()}`)
}
