// The 3D editor in a browser. Over the estimate page it works with that page's sign-in; opened by itself it
// moves there when the company measures with this tool, and else works alone.

import type { ModuleRecord } from '../data/data-source/contract.ts'
import { requestService } from '../data/service-request.ts'
import { FIRST_PAUSE_MS } from '../widgets/ask-again.ts'
import { hostWindow } from '../widgets/framed-page.ts'
import { roomInAddress } from './framed-page/surroundings.ts'
import type { WebThreeDHost } from './three-d-host/types.ts'

const TEXT = {
  noStyles: 'Не удалось загрузить оформление. Обновите страницу.',
  noConnection: 'Нет связи с сервером. Проверьте интернет и обновите страницу.',
}

const room = roomInAddress()

window.KORVANT_3D_STARTING = start()
window.KORVANT_3D_STARTING.catch(() => {}) // The editor waits for it, and shows the reason of a failure.

async function start(): Promise<void> {
  if (window.KORVANT_3D) return
  const host = hostWindow()?.KORVANT_WEB_3D_HOST
  // Another company's page must not lend its sign-in.
  if (host?.moduleKey === room.moduleKey) await installBridge(host)
  else await moveToEstimate()
}

async function installBridge(host: WebThreeDHost) {
  const { createThreeDMenu } = await import('../widgets/three-d-menu/index.ts')
  await import('../styles/three-d-app.css').catch((cause) => {
    throw new Error(TEXT.noStyles, { cause })
  })
  document.documentElement.classList.add('mobile-three-d', 'web-three-d')
  window.KORVANT_3D = {
    ready: Promise.resolve(),
    web: true,
    readAiState: () => host.readAiState?.(),
    refreshAiState: () => host.refreshAiState?.(),
    session: {
      get profile() {
        return host.isAuthenticated() ? { scopeKey: `web:${host.moduleKey}` } : null
      },
    },
    fetch: (address, options) => host.fetch(address, options),
    resourceUrl: (path) => new URL(path, location.origin).href,
    setupUi: (getState) => createThreeDMenu(document, getState, { captureAvailable: false }),
    source: { estimateId: room.estimateId, roomId: room.roomId },
    returnUrl: host.returnUrl,
    close: () => host.close(),
    openViewer: (token) => host.openViewer(token),
    projectOpened: (project) => host.projectOpened(project),
    draftKey: (projectId) => `3d-draft:web:${host.moduleKey}:${projectId}`,
  }
  window.KORVANT_WEB_EDITOR = true
}

async function moveToEstimate() {
  const path = `/api/modules/${encodeURIComponent(room.moduleKey)}`
  const askedAt = performance.now()
  let answer = await requestService<ModuleRecord>(path)
  // After a longer silence nobody is kept waiting for a second try.
  const isLost = answer.status === 0 && performance.now() - askedAt < FIRST_PAUSE_MS
  // Neither a lost answer nor a gateway that gives up says anything of the company: it is asked once more.
  if (isLost || answer.status >= 500) {
    await new Promise((resolve) => setTimeout(resolve, FIRST_PAUSE_MS))
    answer = await requestService<ModuleRecord>(path)
  }
  const { ok, status, data } = answer
  if (status === 0) throw new Error(TEXT.noConnection)
  if (!ok || data.fieldEstimateEnabled !== true) return
  const address = new URL('/estimate.html', location.origin)
  address.search = location.search
  address.searchParams.set('threeD', '1')
  location.replace(address)
  // This page is on its way out: the editor must not start in it.
  await new Promise(() => {})
}
