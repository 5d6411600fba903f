// The page inside another one: which bridge leads out of it, the steps back that come from outside, and the
// end of its frame.

import { fetchAsNobody } from '../../data/fetch-as-nobody.ts'
import { leaveTopLayer } from '../../widgets/back-step.ts'
import { byId, el } from '../../widgets/dom.ts'
import { hostWindow } from '../../widgets/framed-page.ts'
import { isUnsaved, save } from './selection.ts'
import { type Bridge, state } from './state.ts'
import { stopTour } from './tour.ts'
import { forgetVideo } from './video.ts'

const TEXT = {
  back: '← К проекту',
  askToSave: 'Сохранить выбранный вариант и вернуться к проекту? Отмена — остаться в комнате.',
  askToLeave: 'Выбор клиента не отправлен и пропадёт. Всё равно вернуться?',
}

/** On the phone a script of the app has made the bridge; over the web's estimate page we make our own. */
export function findBridge(): Bridge | undefined {
  const webHost = hostWindow()?.KORVANT_WEB_3D_HOST
  if (window.KORVANT_VIEWER || !webHost) return window.KORVANT_VIEWER
  return {
    fetch: fetchAsNobody,
    resourceUrl: (path) => new URL(path, location.href).href,
    close: () => (webHost.closeViewer ? webHost.closeViewer() : webHost.close()),
  }
}

/** Call it before anything is loaded: the page around the frame may close it at any moment. */
export function joinHost(bridge: Bridge) {
  window.KORVANT_DISPOSE_3D = dispose
  window.KORVANT_HANDLE_BACK = () => stepBack(bridge)
  if (document.getElementById('viewer-back')) return
  const button = el('button', { type: 'button', id: 'viewer-back', className: 'secondary-button' })
  button.textContent = TEXT.back
  button.addEventListener('click', () => void window.KORVANT_HANDLE_BACK?.())
  byId('company').closest('header')?.prepend(button)
}

let isStepping = false

async function stepBack(bridge: Bridge): Promise<void> {
  if (isStepping || leaveTopLayer() || stopTour()) return
  isStepping = true
  try {
    if (await mayLeave()) bridge.close()
  } finally {
    isStepping = false
  }
}

/** Asks whether to send an unsaved choice first. If that fails, as without a network, the client may still leave. */
async function mayLeave(): Promise<boolean> {
  if (!isUnsaved()) return true
  if (!confirm(TEXT.askToSave)) return false
  const outcome = await save()
  return outcome === 'saved' || (outcome === 'failed' && confirm(TEXT.askToLeave))
}

function dispose() {
  state.isDisposed = true
  stopTour()
  forgetVideo()
  state.scene?.dispose()
  state.scene = null
}
