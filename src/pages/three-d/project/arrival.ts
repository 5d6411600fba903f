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

/** Tells whoever presses for the list how long it is. Throws a sentence for the employee. */
export async function loadProjects(): Promise<void> {
  if (searching !== null) {
    await searching.catch(() => {}) // Whoever began it tells of its failure.
    if (!state.page.pendingProjectId) return
  }
  if (state.page.pendingProjectId) return openPendingProject()
  operations.say('project-status', '')
  await loadList()
  // A refusal, or the sentence that tells where a project's edits lie, matters more than the length of the list.
  if (!isSilent('project-status')) return
  const count = state.screen.projects.length
  const some = belongsToEstimate() ? TEXT.ofEstimate : TEXT.ofModule
  const none = belongsToEstimate() ? TEXT.noneOfEstimate : TEXT.noneOfModule
  operations.say('project-status', count > 0 ? some(count) : none)
}

// ---- The project of the address ----

/** Only one search at a time: a second would find no project wanted any more, and call it missing. */
let searching: Promise<void> | null = null

/** Covers the scene until it is known whether somebody is signed in: the project may still come. */
export async function openFirstProject(session: Promise<void>): Promise<void> {
  if (!state.page.pendingProjectId) return
  coverScene(true)
  await Promise.all([openRequestedProject(), session])
  if (searching !== null) return
  coverScene(false)
  if (state.page.pendingProjectId && !isAuthenticated())
    operations.say('project-status', SIGN_IN_MESSAGE, 'refused')
}

/** Covers the room that nobody has asked for. What is begun in the panels beside it stays, but not in an estimate. */
function coverScene(isCovered: boolean) {
  byId('scene-cover').textContent = isCovered ? TEXT.opening : ''
}

/**
 * Called whenever the scene, a sign-in or the network may have been the last thing that was missing. `isAsked` is false
 * for a try that nobody has caused: the network is back, or some time has passed.
 */
export async function openRequestedProject({ isAsked = true } = {}): Promise<void> {
  const { pendingProjectId, isSceneReady } = state.page
  if (!pendingProjectId) return
  if (belongsToEstimate()) searchAgainLater()
  if (!isSceneReady || searching !== null || !isAuthenticated()) return
  try {
    await openPendingProject(isAsked)
  } catch (error) {
    // From an estimate the search goes on by itself, and must not repeat its failure with each try.
    if (isAsked || !belongsToEstimate() || !state.page.pendingProjectId)
      operations.say('project-status', sentenceOf(error, TEXT.linkFailed), 'refused')
  }
}

let nextTry: ReturnType<typeof setTimeout> | undefined

/** The browser doesn't notice each connection that comes back, and without its room this page is of no use. */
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

/** Asks for the list once; when it doesn't come, the project stays wanted for the next try. */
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

/** The project came without some of its lists, so it is asked for once more. */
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
  // A save got no answer, and no draft has its edits. The service may have them: whatever is changed here without them
  // would take them away again.
  const mayLackEdits = draft === undefined && sentDesigns().some((question) => question.id === id)
  // Whether a draft still fits is asked of the newest version.
  const isNewest =
    (draft !== undefined || mayLackEdits || isTorn(id)) && (await whileOpening(reloadListQuietly))
  const project = listed(id)
  if (!project) throw new Error(TEXT.gone)
  const isOlder = mayLackEdits || (draft?.revision ?? 0) > project.revision
  if (!isNewest && isOlder) throw new Error(TEXT.notLoaded)
  keepDraft() // Keeps what was edited in the last project meanwhile.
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
