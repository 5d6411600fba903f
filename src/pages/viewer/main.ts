// The map of the client's viewer: what the page starts, and in which order. Its only file that runs code when
// it is loaded.

import { keepFocusOnBusyButtons } from '../../widgets/busy-buttons.ts'
import { startTheme } from '../../widgets/company-navigation/theme.ts'
import { $, byId } from '../../widgets/dom.ts'
import { sentenceOf } from '../../widgets/failures.ts'
import { followHost } from '../../widgets/framed-page.ts'
import { wireNumberFields } from '../../widgets/number-fields/index.ts'
import { ignoreSecondPresses } from '../../widgets/second-press.ts'
import { findBridge, joinHost } from './host.ts'
import { loadRelease, openRoom, showHeader } from './opening.ts'
import { operations } from './operations.ts'
import { showPanel, wirePanel } from './panel.ts'
import type { SceneModule } from './scene-port.ts'
import { isUnsaved, noteUnsaved, showSavedChoice } from './selection.ts'
import { scrollToChosen } from './solutions.ts'
import { signatureOf, state } from './state.ts'
import { fail, showRoom } from './status.ts'
import { followTour, pauseUnseen, showTour } from './tour.ts'

/** A slow line brings the 3D part in this time; one that has stopped never does. */
const PATIENCE_MS = 60_000

const TEXT = {
  noToken: 'Ссылка неполная: в ней нет номера версии проекта.',
  notLoaded: 'Не удалось загрузить комнату. Проверьте связь и обновите страницу.',
  notStarted:
    'Не удалось запустить 3D. Телефону может не хватать графической памяти. Вернитесь к проекту и повторите.',
  // Says that the choice is saved only where the service has it.
  lost: (isSaved: boolean) =>
    `Телефон освободил графическую память. ${isSaved ? 'Выбор на сервере сохранён. ' : ''}Если вы ещё не выбрали вариант — вернитесь к проекту и откройте комнату снова.`,
  lostUnsaved:
    'Телефон освободил графическую память. Ваш вариант ещё можно отправить: нажмите «Выбрать этот вариант», затем откройте комнату снова.',
}

Object.assign(operations, { showPanel, showTour } satisfies typeof operations)

void start()

async function start() {
  const query = new URLSearchParams(location.search)
  const bridge = findBridge()
  Object.assign(state.page, {
    bridge,
    token: query.get('release') ?? '',
    isMeasured: query.has('debug'),
    looksAtCentre: query.get('aim') === 'centre',
  } satisfies typeof state.page)
  startTheme()
  keepFocusOnBusyButtons()
  wireNumberFields()
  ignoreSecondPresses()
  byId('viewer-retry').addEventListener('click', () => location.reload())
  if (bridge) joinHost(bridge)
  try {
    await boot({ hasBlinds: query.get('covering') === 'roller' })
  } catch (error) {
    fail(sentenceOf(error, TEXT.notStarted))
  }
}

async function boot({ hasBlinds }: { hasBlinds: boolean }) {
  if (!state.page.token) return fail(TEXT.noToken, { isLinkWrong: true })
  // The 3D part is asked for together with the room, since it weighs more than all the rest.
  const library = loadLibrary()
  library.catch(() => {}) // A failure is told below: a wrong link comes first.
  const { value: release, error, ...kind } = await loadRelease()
  if (error !== undefined) return fail(error, kind)
  const { value: room, error: refusal } = openRoom(release)
  if (refusal !== undefined) return fail(refusal, { mayRetry: false })
  state.room = room
  showHeader(room)
  if (hasBlinds) room.session.execute('setWindowCovering', { covering: 'roller' })
  room.firstSignature = signatureOf(room)

  const { startScene } = await untilArrived(library)
  if (state.isDisposed) return
  state.scene = startScene(byId('viewport'), {
    onLost: () => fail(isUnsaved() ? TEXT.lostUnsaved : TEXT.lost(room.saves.hasSaved)),
    onRestored: showRoom,
    onHidden: pauseUnseen,
    onTour: followTour,
  })
  wirePanel()
  showPanel()
  if (room.release.choice) showSavedChoice(room.release.choice)
  if (hasBlinds && room.release.choice) noteUnsaved()
  showRoom()
  document.body.classList.add('is-ready')
  const panel = $('.viewer-panel')
  if (panel) panel.inert = false
  if (room.release.choice) scrollToChosen()
  state.page.bridge?.loaded?.()
  followHost((isActive) => state.scene?.setActive(isActive))
}

function loadLibrary(): Promise<SceneModule> {
  // The browser's own reason is English, and names a file.
  return import('./scene/index.ts').catch((cause) => {
    throw new Error(TEXT.notLoaded, { cause })
  })
}

/** After the time limit the page shows a failure, but still waits: another try would load everything anew. */
async function untilArrived(library: Promise<SceneModule>): Promise<SceneModule> {
  const patience = setTimeout(() => fail(TEXT.notLoaded), PATIENCE_MS)
  try {
    return await library
  } finally {
    clearTimeout(patience)
  }
}
