// How an employee comes to a project: the page's address names it, or it is chosen in the list. Either way
// the edits that were left unsaved in it on this device are offered, and new photos of its room come along.

import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { createLatest } from '../../../data/latest.ts'
import { sentenceOf } from '../../../widgets/failures.ts'
import { operations } from '../operations.ts'
import { isAuthenticated } from '../service.ts'
import { state } from '../state.ts'
import { dropDraft, keepDraft, markOf, readDraft, setAside, takeDraftOver } from './drafts.ts'
import { takeNewPhotos } from './estimate-link.ts'
import {
  belongsToEstimate,
  listed,
  loadList,
  reloadListQuietly,
  showList,
  sourceNews,
} from './list.ts'
import { openProject, sayOpened } from './opening.ts'
import { designWith, edit, signatureOf } from './record.ts'
import { refreshOpened } from './versions.ts'

const TEXT = {
  signIn: 'Войдите, чтобы открыть проекты.',
  ofEstimate: (count: number) => `Проекты этой сметы: ${count}.`,
  ofModule: (count: number) => `Загружено проектов: ${count}.`,
  noneOfEstimate: 'У этой сметы пока нет других 3D-проектов.',
  noneOfModule: 'Сохранённых проектов пока нет.',

  notLoaded: 'Не удалось открыть проект. Проверьте соединение и выберите его ещё раз.',
  notFound: 'Проект из ссылки не найден в этом модуле.',
  linkFailed: 'Не удалось открыть проект из ссылки.',
  opening: 'Открываем проект…',
  opened: (name: string) => `Открыт проект «${name}».`,
  askToRestore: 'Восстановить несохранённые изменения 3D с этого телефона?',
  restored: 'Черновик восстановлен. Сохраните проект, чтобы отправить изменения на сервер.',
  draftOvertaken:
    'Проект изменён на сервере. Прежний черновик сохранён отдельно на телефоне; автоматическое наложение остановлено.',
  keepDraftAside: ' Вернуть его: ⋮ → «Сохранить проект» → «Сохранить прежний черновик вариантом».',
  draftDamaged: 'Черновик 3D не удалось прочитать. Серверный проект открыт.',
}

/** Fills the list, and opens the project of the address when it is still waited for. Throws a sentence. */
export async function loadProjects(): Promise<void> {
  // Until then a room stands there that is nobody's.
  operations.say('project-status', state.page.pendingProjectId ? TEXT.opening : '')
  if (!isAuthenticated()) return operations.say('project-status', TEXT.signIn, 'refused')
  if (!(await loadList())) return
  const count = state.screen.projects.length
  const some = belongsToEstimate() ? TEXT.ofEstimate : TEXT.ofModule
  const none = belongsToEstimate() ? TEXT.noneOfEstimate : TEXT.noneOfModule
  operations.say('project-status', count > 0 ? some(count) : none)
  openPendingProject()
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
  const project = listed(id)
  if (!project) return operations.say('project-status', TEXT.notFound, 'refused')
  enter(project)
  void takeNewPhotos()
}

// ---- A project of the list ----

const choices = createLatest()

/** The list may be hours old. Throws a sentence when the record can't be used; the open project then stays. */
export async function openListed(id: string): Promise<void> {
  const isLatest = choices()
  const draft = readDraft(id)
  // Whether it still fits is asked of the newest version.
  if (draft !== undefined) await reloadListQuietly()
  const project = listed(id)
  if (!project || !isLatest()) return
  if (draft?.revision && draft.revision > project.revision) throw new Error(TEXT.notLoaded)
  keepDraft() // Of what was edited in the last project meanwhile.
  enter(project)
  if (draft === undefined) await refreshOpened()
  await takeNewPhotos()
}

function enter(project: ThreeDProject) {
  openProject(project)
  showList()
  sayOpened(project, TEXT.opened(project.name))
  if (state.page.bridge) offerDraft(project)
}

function offerDraft({ id, revision }: ThreeDProject) {
  const draft = readDraft(id)
  if (draft === undefined) return
  const design = draft && designWith(draft.project)
  if (!design) return operations.say('project-status', TEXT.draftDamaged, 'refused')
  // The service has these edits already: the page ended before it heard of it.
  if (signatureOf(design) === signatureOf(state.design)) {
    takeDraftOver(id)
    return dropDraft(id)
  }
  if (
    draft.revision !== revision &&
    ![draft.base, draft.sent].includes(markOf(state.savedDesign))
  ) {
    setAside(id)
    operations.refresh()
    const text = `${TEXT.draftOvertaken}${TEXT.keepDraftAside}${sourceNews()}`
    return operations.say('project-status', text)
  }
  if (!confirm(TEXT.askToRestore)) return
  takeDraftOver(id)
  edit(design)
  operations.refreshNow()
  operations.refreshPhotos()
  operations.say('project-status', `${TEXT.restored}${sourceNews()}`)
}
