// The page inside another one: the steps back that come from outside, the unsaved edits whenever the page
// may end, the menu that makes an app of it, and the links that open the client's room.

import { ceilingCoverage } from '../../core/three-d-project/index.ts'
import { $, byId } from '../../widgets/dom.ts'
import { sentenceOf } from '../../widgets/failures.ts'
import type { ThreeDMenuState } from '../../widgets/three-d-menu/types.ts'
import { isLocked } from './activity.ts'
import { releaseIn } from './client-link.ts'
import { projectRoom } from './facts.ts'
import { operations } from './operations.ts'
import { photosToSend } from './photos/uploading.ts'
import { keepDraft } from './project/drafts.ts'
import { canNeverBeSaved, loadList } from './project/list.ts'
import { isDirty, isWorkUnsaved } from './project/record.ts'
import { saveProject } from './project/saving.ts'
import { offerWalks } from './route-capture.ts'
import { isSilent } from './say.ts'
import { type Bridge, state } from './state.ts'

const DRAFT_MS = 1000

const TEXT = {
  copying: 'Сохраняем вариант. Дождитесь завершения.',
  publishing: 'Дождитесь завершения публикации.',
  askToSave: 'Сохранить изменения 3D и вернуться к помещению? Отмена — остаться в редакторе.',
  saving: 'Сохраняем проект…',
  stays: (reason: string) => `${reason} Изменения остаются в редакторе.`,
  askToLeaveWithDraft:
    'Сохранить не удалось. Вернуться к помещению? Изменения останутся в черновике на этом устройстве. На сервер они попадут, только если снова открыть это 3D здесь и сохранить проект.',
  askToLoseEdits:
    'Сохранить не удалось, и места для черновика на устройстве нет. Вернуться к помещению? Изменения пропадут.',
  askToLoseProject:
    'Сохранить не удалось. Закрыть 3D? Новый проект пропадёт: до первого сохранения у него нет черновика.',
  askToLosePhotos: (count: number) =>
    `Ещё не отправлено фото: ${count}. Вернуться к помещению? Их придётся выбрать заново.`,
  noMemory:
    'Телефон освободил графическую память. Правки сохранены в черновике на этом устройстве. Вернитесь к смете и откройте проект снова.',
  noMemoryNorDraft:
    'Телефон освободил графическую память. Нажмите «Сохранить проект»: черновика на этом устройстве нет.',
  noChoices: 'Не удалось обновить выбор клиента.',
  releaseFirst: 'Сначала сохраните дизайн и зафиксируйте версию для клиента.',
}

/** Runs before the scene comes: the menu must be there when the company's record arrives. */
export function joinHost(bridge: Bridge) {
  offerWalks(bridge)
  window.KORVANT_HANDLE_BACK = stepBack
  window.KORVANT_DISPOSE_3D = dispose
  window.KORVANT_REFRESH_SELECTIONS = refreshClientChoices
  keepDraftsSafe()
  $('.three-d-section-body', byId('controls-presentation'))?.prepend(byId('viewer-release-link'))
  bridge.ui = bridge.setupUi(menuState)
  bridge.ui.setPhotos(state.stored.referencePhotos)
  document.addEventListener('click', followLink)
}

const menuState = (): ThreeDMenuState => {
  const isOpen = state.stored.id !== null
  // The empty project on the page has no name to show while the one of the address may still come.
  const isAwaited =
    !isOpen && state.page.pendingProjectId !== null && (canNeverBeSaved() || !isWorkUnsaved())
  return {
    revision: state.stored.revision,
    dirty: isDirty(),
    available: isOpen,
    roomName: state.stored.source?.roomName || (isAwaited ? '' : state.design.name),
    area: isOpen ? ceilingCoverage(projectRoom()).materialArea : undefined,
  }
}

// ---- One step back ----

let isStepping = false
/** What the service had when the last step back failed to save; undefined: it has not failed. */
let unsavedOver: typeof state.savedDesign | undefined
/** Whether a form was refused at that save: once it is mended, the next step back saves again. */
let wasFormRefused = false

async function stepBack({ toEstimate = false } = {}): Promise<void> {
  if (isStepping) return // The last step still waits for its save.
  isStepping = true
  try {
    if (closeOneThing(toEstimate) || !(await settleEdits()) || !mayLosePhotos()) return
    keepDraft()
    state.page.bridge?.close()
  } finally {
    isStepping = false
  }
}

function closeOneThing(toEstimate: boolean): boolean {
  if (isLocked('copy')) operations.say('project-status', TEXT.copying)
  else if (isLocked('publish')) operations.say('project-status', TEXT.publishing)
  else if (state.work.mode === 'walk') state.scene?.showPreset('general')
  else return !toEstimate && state.page.bridge?.ui?.back() === true
  return true
}

/** Photos that were not sent are lost with the page. */
function mayLosePhotos(): boolean {
  const { length } = photosToSend()
  return length === 0 || confirm(TEXT.askToLosePhotos(length))
}

/** Answers whether the page may close. */
async function settleEdits(): Promise<boolean> {
  const isTyped = operations.isTypedInForm()
  if (canNeverBeSaved() || (!isWorkUnsaved() && !isTyped)) return true
  if (unsavedOver === state.savedDesign && wasFormRefused === isTyped) {
    // Pressed again after a save that failed, back leads out: without a connection nobody must be kept here.
    unsavedOver = undefined
    if (!isWorkUnsaved()) return true // Only what the form holds is unsaved.
    if (keepDraft()) return confirm(TEXT.askToLeaveWithDraft)
    return confirm(state.stored.id === null ? TEXT.askToLoseProject : TEXT.askToLoseEdits)
  }
  if (!confirm(TEXT.askToSave)) return false
  const { savedDesign } = state
  try {
    const saving = saveProject()
    // The answer may take long. A save that was refused at once has already said why.
    if (isSilent('project-status')) operations.say('project-status', TEXT.saving)
    await saving
  } catch (error) {
    operations.say('project-status', TEXT.stays(sentenceOf(error)), 'refused')
    keepDraft()
  }
  wasFormRefused = operations.isTypedInForm()
  if (!isWorkUnsaved() && !wasFormRefused) return true
  // The save has stored something: what was changed since is new, and is asked about anew.
  if (state.savedDesign !== savedDesign) return settleEdits()
  unsavedOver = savedDesign
  return false
}

// ---- Whenever the page may end ----

function keepDraftsSafe() {
  // Of several tabs with the same project, the one that is worked in, or left, sets the others' drafts aside.
  setInterval(() => {
    if (!document.hidden) keepDraft()
  }, DRAFT_MS)
  document.addEventListener('visibilitychange', keepDraft)
  window.addEventListener('pagehide', keepDraft)
  // The event does not bubble; on its way down it passes here before the canvas.
  byId('three-d-scene').addEventListener('webglcontextlost', tellOfLostScene, { capture: true })
}

function tellOfLostScene(event: Event) {
  event.preventDefault()
  if (state.page.isDisposed) return
  operations.say('project-status', keepDraft() ? TEXT.noMemory : TEXT.noMemoryNorDraft, 'refused')
}

function dispose() {
  state.page.isDisposed = true
  state.scene?.dispose()
}

// ---- The client's room ----

/** The client may have chosen something while their room was open over this page. */
async function refreshClientChoices(): Promise<void> {
  try {
    await loadList()
  } catch (error) {
    operations.say('project-status', sentenceOf(error, TEXT.noChoices), 'refused')
  }
}

function followLink(event: MouseEvent) {
  const link = event.target instanceof Element ? event.target.closest('a') : null
  if (!link) return
  if (link.id === 'back-to-visualizer' || link.id === 'open-source-estimate') {
    event.preventDefault()
    void stepBack({ toEstimate: true })
    return
  }
  const release = releaseIn(link.href)
  if (release === null) return
  event.preventDefault()
  openRelease(release)
}

function openRelease(release: string) {
  if (!state.savedDesign || isDirty())
    return operations.say('project-status', TEXT.releaseFirst, 'refused')
  try {
    state.page.bridge?.openViewer(release)
  } catch (error) {
    operations.say('project-status', sentenceOf(error), 'refused')
  }
}
