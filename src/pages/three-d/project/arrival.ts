// How an employee comes to a project: the page's address names it, or it is chosen in the list. Either way
// the edits that were left unsaved in it on this device are offered, and new photos of its room come along.

import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { byId } from '../../../widgets/dom.ts'
import { sentenceOf } from '../../../widgets/failures.ts'
import { isAtWork, lock, pageUnlocked } from '../activity.ts'
import { operations } from '../operations.ts'
import { isSilent } from '../say.ts'
import { isAuthenticated } from '../service.ts'
import { state } from '../state.ts'
import { dropDraft, keepDraft, markOf, readDraft, setAside, takeDraftOver } from './drafts.ts'
import { untilChanged } from './greeting.ts'
import {
  belongsToEstimate,
  canNeverBeSaved,
  loadList,
  nameOf,
  reloadListQuietly,
  SIGN_IN_MESSAGE,
  sayWithSource,
} from './list.ts'
import { listed } from './listed.ts'
import { forgetMessages, openProject, sayOpened } from './opening.ts'
import { asked, isSameVisit, sentDesigns } from './questions.ts'
import { designWith, edit, isWorkUnsaved } from './record.ts'
import { takeNewPhotos } from './room-photos.ts'
import { signatureOf } from './signature.ts'
import { takeNewerVersion } from './versions.ts'
import { isWhole } from './whole-design.ts'

const ASK_AGAIN_MS = 5000

const TEXT = {
  ofEstimate: (count: number) => `Проекты этой сметы: ${count}.`,
  ofModule: (count: number) => `Загружено проектов: ${count}.`,
  noneOfEstimate: 'У этой сметы пока нет других 3D-проектов.',
  noneOfModule: 'Сохранённых проектов пока нет.',

  notLoaded: 'Не удалось открыть проект. Проверьте соединение и выберите его ещё раз.',
  gone: 'Этого проекта больше нет в списке.',
  notFound: 'Проект из ссылки не найден в этом модуле.',
  linkFailed: 'Не удалось открыть проект из ссылки.',
  inList: (name: string) => `Проект «${name}» загружен. Его можно выбрать в списке проектов.`,
  opening: 'Открываем проект…',
  opened: (name: string) => `Открыт проект «${name}».`,
  askToRestore: 'Восстановить несохранённые изменения 3D с этого телефона?',
  restored: 'Черновик восстановлен. Сохраните проект, чтобы отправить изменения на сервер.',
  draftOvertaken:
    'Проект изменён на сервере. Прежний черновик сохранён отдельно на телефоне; автоматическое наложение остановлено.',
  keepDraftAside: ' Вернуть его: ⋮ → «Сохранить проект» → «Сохранить прежний черновик вариантом».',
  draftDamaged: 'Черновик 3D не удалось прочитать. Серверный проект открыт.',
}

/** Whoever presses for the list hears how long it is. Throws a sentence. */
export async function loadProjects(): Promise<void> {
  if (searching !== null) {
    await searching.catch(() => {}) // Whoever began it tells of its failure.
    if (!state.page.pendingProjectId) return
  }
  if (state.page.pendingProjectId) return openPendingProject()
  operations.say('project-status', '')
  await loadList()
  // A refusal, or where the edits of a project lie that was opened meanwhile, matters more.
  if (!isSilent('project-status')) return
  const count = state.screen.projects.length
  const some = belongsToEstimate() ? TEXT.ofEstimate : TEXT.ofModule
  const none = belongsToEstimate() ? TEXT.noneOfEstimate : TEXT.noneOfModule
  operations.say('project-status', count > 0 ? some(count) : none)
}

// ---- The project of the address ----

/** One at a time: the second would find the wish fulfilled, and call its project missing. */
let searching: Promise<void> | null = null

/** When the page has started: until somebody is known to be signed in, or not, the project may still come. */
export async function openFirstProject(session: Promise<void>): Promise<void> {
  if (!state.page.pendingProjectId) return
  coverScene(true)
  await Promise.all([openRequestedProject(), session])
  if (searching !== null) return
  coverScene(false)
  if (state.page.pendingProjectId && !isAuthenticated())
    operations.say('project-status', SIGN_IN_MESSAGE, 'refused')
}

/** The room below is nobody's. What stands beside it can be used: what is begun there stays, but in an estimate. */
function coverScene(isCovered: boolean) {
  byId('scene-cover').textContent = isCovered ? TEXT.opening : ''
}

/**
 * Called whenever the scene, a sign-in or the network may have been the last thing that was missing. Only the
 * network comes back unasked.
 */
export async function openRequestedProject({ isAsked = true } = {}): Promise<void> {
  const { pendingProjectId, isSceneReady } = state.page
  if (!pendingProjectId) return
  if (belongsToEstimate()) searchAgainLater()
  if (!isSceneReady || searching !== null || !isAuthenticated()) return
  try {
    await openPendingProject(isAsked)
  } catch (error) {
    // Each further try would say it again; once the project has come, there is none.
    if (isAsked || !belongsToEstimate() || !state.page.pendingProjectId)
      operations.say('project-status', sentenceOf(error, TEXT.linkFailed), 'refused')
  }
}

let nextTry: ReturnType<typeof setTimeout> | undefined

/** Not every line that comes back is noticed by the browser, and without its room this page is of no use. */
function searchAgainLater() {
  clearTimeout(nextTry)
  nextTry = setTimeout(() => void openRequestedProject({ isAsked: false }), ASK_AGAIN_MS)
}

function openPendingProject(isAsked = true): Promise<void> {
  searching = findPendingProject(isAsked).finally(() => {
    searching = null
  })
  return searching
}

/** The list is searched once; one that did not come leaves the wish for the next try. */
async function findPendingProject(isAsked: boolean) {
  const question = asked()
  // Somebody may have chosen another room in the list meanwhile, or begun one, and goes on with it.
  const isFree = () =>
    isSameVisit(question) && (canNeverBeSaved() || (!isAtWork() && !isWorkUnsaved()))
  if (isAsked && isFree()) coverScene(true)
  try {
    await loadList()
    if (isTorn(state.page.pendingProjectId)) await reloadListQuietly()
  } finally {
    coverScene(false)
  }
  if (canNeverBeSaved()) await pageUnlocked()
  const project = listed(state.page.pendingProjectId)
  state.page.pendingProjectId = null
  if (!project) return operations.say('project-status', TEXT.notFound, 'refused')
  if (!isFree()) return operations.say('project-status', TEXT.inList(nameOf(project)))
  if (canNeverBeSaved()) {
    leaveField()
    forgetMessages()
  }
  enter(project)
  void takeNewPhotos()
}

/** The next letter would be typed into the room that comes. */
const leaveField = () => (document.activeElement as HTMLElement | null)?.blur?.()

/** It is asked for once more. */
function isTorn(id: string | null): boolean {
  const project = listed(id)
  return project !== undefined && !isWhole(project)
}

/** What is on the page is about to go: nobody may begin anything there, or publish it as what comes. */
async function whileOpening<Answer>(wait: () => Promise<Answer>): Promise<Answer> {
  const unlock = lock('open')
  operations.say('project-status', TEXT.opening)
  try {
    return await wait()
  } finally {
    unlock()
  }
}

// ---- A project of the list ----

/** The list may be hours old. Throws a sentence when the record can't be used; the open project then stays. */
export async function openListed(id: string): Promise<void> {
  const draft = readDraft(id)
  // Left after a save without an answer, and in no draft: whatever is changed here without these edits would take
  // them away again.
  const mayLackEdits = draft === undefined && sentDesigns().some((question) => question.id === id)
  // Whether a draft still fits is asked of the newest version.
  const isNewest =
    (draft !== undefined || mayLackEdits || isTorn(id)) && (await whileOpening(reloadListQuietly))
  const project = listed(id)
  if (!project) throw new Error(TEXT.gone)
  const isOlder = mayLackEdits || (draft?.revision ?? 0) > project.revision
  if (!isNewest && isOlder) throw new Error(TEXT.notLoaded)
  keepDraft() // Of what was edited in the last project meanwhile.
  enter(project)
  if (draft === undefined) await takeNewerVersion({ isJustOpened: true })
  await takeNewPhotos()
}

function enter(project: ThreeDProject) {
  openProject(project)
  sayOpened(project, untilChanged(TEXT.opened(nameOf(project))))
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
    ![draft.base, draft.sent].flat().includes(markOf(state.savedDesign))
  ) {
    setAside(id)
    operations.refresh()
    return sayWithSource(`${TEXT.draftOvertaken}${TEXT.keepDraftAside}`)
  }
  if (!confirm(TEXT.askToRestore)) return
  takeDraftOver(id)
  edit(design)
  operations.refreshNow()
  sayWithSource(TEXT.restored)
}
