// The map of the 3D editor's page: what it starts, and in which order. The only file of the page that runs
// code when it is loaded.

import { moduleInAddress } from '../../data/module-key.ts'
import { withTimeout } from '../../data/with-timeout.ts'
import '../../widgets/company-navigation/index.ts' // Puts the stored theme on.
import { keepFocusOnBusyButtons } from '../../widgets/busy-buttons.ts'
import { byId, el, retryPictures } from '../../widgets/dom.ts'
import { sentenceOf } from '../../widgets/failures.ts'
import { followHost } from '../../widgets/framed-page.ts'
import { mountNotices } from '../../widgets/notices.ts'
import { wireNumberFields } from '../../widgets/number-fields/index.ts'
import { ignoreSecondPresses } from '../../widgets/second-press.ts'
import { loadFirstCompany, refreshAiState, showAiState, showCompany } from './company.ts'
import { showOldDraft, showProjectName, wireProject } from './controls.ts'
import { applyForms, isTypedInForm } from './editing/forms.ts'
import { applyItemForm } from './editing/furniture.ts'
import { refreshEditing, wireEditing } from './editing/index.ts'
import { joinHost } from './host.ts'
import { operations } from './operations.ts'
import { choosePhoto } from './photo-choice.ts'
import { refreshPhotos, wirePhotos } from './photos/index.ts'
import { photosToSend } from './photos/uploading.ts'
import { showClientPageNews, showPublishedLinks, wirePresentation } from './presentation/index.ts'
import { openFirstProject, openRequestedProject } from './project/arrival.ts'
import { followOthers, showClientChoices } from './project/client-choices.ts'
import { keepDraft } from './project/drafts.ts'
import { showBackLink, showEstimateLink } from './project/estimate-link.ts'
import { canNeverBeSaved, loadList, reloadListQuietly, showList } from './project/list.ts'
import { takeNewProject } from './project/record.ts'
import { saveProjectAs } from './project/saving.ts'
import { followState, refresh, refreshNow } from './refresh.ts'
import { say } from './say.ts'
import type { SceneModule } from './scene-port.ts'
import { followSections } from './sections.ts'
import { checkSession, endAccess, refreshAccess, wireSignIn } from './sign-in.ts'
import { state } from './state.ts'

/**
 * Past this wait the start fails with its own message instead of leaving the page loading.
 */
const LIBRARY_MS = 5000

const TEXT = {
  scriptFailed: (reason: string) => `Не удалось загрузить 3D-скрипт: ${reason}`,
  notStarted: 'Не удалось запустить 3D-проект',
  noGraphics: 'Не удалось загрузить графический модуль.',
  slowGraphics: 'Загрузка графического модуля заняла слишком много времени.',
  notOpened: 'Не удалось открыть проект',
  noWebGl:
    'На этом устройстве не запускается 3D-графика. Закройте лишние вкладки и приложения и откройте проект снова; в браузере проверьте, включено ли аппаратное ускорение.',
}

// Other modules call these through the shared object, so it is filled before `start` runs.
// `satisfies` turns a forgotten or misspelt entry into a type error.
Object.assign(operations, {
  refresh,
  refreshNow,
  // The scene is looked up at each call, because it does not exist until `boot` has started it;
  // until then the call does nothing.
  frame: () => state.scene?.frame(),
  say,
  reloadProjects: reloadListQuietly,
  choosePhoto,
  applyForms,
  applyItemForm,
  isTypedInForm,
  refreshAccess,
  endAccess,
} satisfies typeof operations)

void start()

async function start() {
  try {
    // If this promise is not set, the await passes at once. If it fails, nothing below is wired
    // and only the error line is added; the `finally` takes the starting look away in both cases.
    await window.KORVANT_3D_STARTING
  } catch (error) {
    const text = TEXT.scriptFailed(sentenceOf(error))
    document.body.prepend(el('p', { className: 'three-d-load-error' }, text))
    return
  } finally {
    byId('three-d-shell').classList.remove('is-starting')
  }
  state.page.bridge = window.KORVANT_3D
  keepFocusOnBusyButtons()
  wireNumberFields()
  ignoreSecondPresses()
  // Must come before `joinHost`, whose menu state reads the pending project id.
  readAddress()
  wireSignIn()
  wirePhotos()
  followSections()
  window.KORVANT_REFRESH_AI_STATUS = showAiState
  document.addEventListener('save-project-as', (event) => void saveAs(event as CustomEvent))
  showBackLink()
  if (state.page.bridge) joinHost(state.page.bridge)
  else mountNotices(byId('three-d-notices')) // Alone in its tab the page has no menu that repeats its messages.
  window.addEventListener('beforeunload', askBeforeLoss)
  // The session check starts here but is not awaited: `boot` hands its promise on to
  // `openFirstProject`, so it runs beside the loading.
  await boot(checkSession())
}

function readAddress() {
  const projectId = new URLSearchParams(location.search).get('project') ?? ''
  state.page.moduleKey = moduleInAddress()
  // Tests only length and alphabet: 36 hex digits or hyphens in either case, hence the lowering
  // below. Anything else is treated as no project in the address.
  state.page.isProjectInAddress = /^[0-9a-f-]{36}$/i.test(projectId)
  if (state.page.isProjectInAddress) state.page.pendingProjectId = projectId.toLowerCase()
}

/** The 3D library and the company's record come side by side; what is wrong with the first is told first. */
async function boot(session: Promise<void>) {
  const [scenes, company] = [loadLibrary(), loadFirstCompany()]
  // These empty handlers only keep an early rejection from being reported as unhandled while the
  // other promise is awaited. The awaits below still throw it.
  for (const answer of [scenes, company]) answer.catch(() => {}) // Failures are told below, each in its turn.
  let library: SceneModule
  try {
    await state.page.bridge?.ready
    library = await scenes
  } catch (error) {
    showFailure(TEXT.notStarted, sentenceOf(error, TEXT.noGraphics))
    return
  }
  try {
    showCompany(await company)
    // The host may have disposed of the page during the wait; a scene started now would come after
    // its `dispose` call.
    if (state.page.isDisposed) return
    byId('three-d-shell').classList.add('has-three-d-access')
    takeNewProject()
    state.scene = startScene(library)
    followHost((isActive) => state.scene?.setActive(isActive))
    wireProject()
    wireEditing()
    wirePresentation()
    // The followers are registered before `refreshNow`, so that the first refresh comes when all
    // of them are in place.
    followState(
      showList,
      showProjectName,
      showOldDraft,
      showEstimateLink,
      showClientChoices,
      showPublishedLinks,
      showClientPageNews,
      refreshEditing,
      refreshPhotos,
    )
    refreshNow()
  } catch (error) {
    showFailure(TEXT.notOpened, sentenceOf(error))
    return
  }
  followConnection()
  followOthers()
  // Reached only when both blocks above succeeded; each failure returns before it.
  state.page.isSceneReady = true
  await openFirstProject(session)
  await listProjects()
}

/**
 * The dynamic import keeps the scene's code out of the page's first load. The timeout ends only
 * the waiting, since an import cannot be cancelled.
 */
function loadLibrary(): Promise<SceneModule> {
  // The browser's own reason is English, and names a file.
  const library = import('./scene/index.ts').catch((cause) => {
    throw new Error(TEXT.noGraphics, { cause })
  })
  return withTimeout(library, LIBRARY_MS, TEXT.slowGraphics)
}

function startScene(library: SceneModule) {
  try {
    return library.startScene(byId('three-d-scene'))
  } catch (cause) {
    // The visitor sees only the translated text, so the real cause goes to the console.
    console.error(cause)
    throw new Error(TEXT.noWebGl, { cause })
  }
}

function showFailure(heading: string, reason: string) {
  byId('three-d-workspace').classList.add('is-hidden')
  const access = byId('three-d-access')
  access.replaceChildren(el('h2', {}, heading), el('p', {}, reason))
  access.classList.remove('is-hidden')
}

/** In a web frame whose address names no project, the page begins with the list of them. */
async function listProjects() {
  const { bridge, isProjectInAddress } = state.page
  // Without a host, or in one that is not a web frame, the list is not opened here.
  if (!bridge?.web || isProjectInAddress) return
  try {
    await loadList()
    bridge.ui?.show('controls-project')
  } catch (error) {
    say('project-status', sentenceOf(error), 'refused')
  }
}

function followConnection() {
  if (state.page.bridge) void refreshAiState()
  else showAiState() // The company's record has just come: there is nothing to ask.
  window.addEventListener('online', () => {
    void refreshAiState()
    retryPictures()
    // Only while no stored project is open, so that a returning connection does not replace the
    // one being worked on.
    if (state.stored.id === null) void openRequestedProject({ isAsked: false })
  })
  window.addEventListener('offline', showAiState)
}

/** Only for browsers: the phone's app asks by itself. */
function askBeforeLoss(event: BeforeUnloadEvent) {
  const { bridge } = state.page
  if (bridge && !bridge.web) return
  // `keepDraft` writes the draft at this very moment, and work counts as lost if that fails. Text
  // still in a form counts even when the draft was kept. Unsent photos are asked about separately,
  // since they matter even for a project that can never be saved.
  const isWorkLost = !canNeverBeSaved() && (!keepDraft() || isTypedInForm())
  if (isWorkLost || photosToSend().length > 0) event.preventDefault()
}

async function saveAs({ detail }: CustomEvent<{ name?: unknown } | null>) {
  try {
    await saveProjectAs(detail?.name)
  } catch (error) {
    const reason = sentenceOf(error)
    say('project-status', reason, 'refused')
    // The failure is repeated in this second line when the page has it; the project's status line
    // gets it regardless.
    const line = document.getElementById('editor-copy-status')
    if (line) line.textContent = reason
  }
}
