// The 3D editor inside the phone app: its requests go out in the employee's name, and everything around its frame is
// asked of the estimate page below it. Without that page it starts from the stored login.

import '../styles/three-d-app.css'
import { phoneAiState } from '../data/data-source/decisions.ts'
import { hostWindow } from '../widgets/framed-page.ts'
import { createThreeDMenu } from '../widgets/three-d-menu/index.ts'
import { createSessionFetch } from './framed-page/session-fetch.ts'
import { estimateReturnUrl, roomInAddress } from './framed-page/surroundings.ts'
import type { ThreeDBridge } from './three-d-host/types.ts'
import { createVaultSession } from './vault-session.ts'

const TEXT = {
  notConnected: 'Сервер не подключён. Вернитесь к смете.',
  noService: 'Сервер не подключён.',
}

const apiBase = window.KORVANT_API_BASE || undefined
const host = hostWindow()?.KORVANT_3D_HOST
const session = host?.session ?? (apiBase ? createVaultSession(apiBase) : undefined)
const room = roomInAddress()
const returnUrl = estimateReturnUrl(room)

const ready = start()
ready.catch(() => {}) // The editor waits for `ready`, and shows the reason of a failure.

async function start() {
  if (host) return
  if (!session) throw new Error(TEXT.notConnected)
  await session.restore()
}

const bridge: ThreeDBridge = {
  ready,
  session,
  projectOpened: (project) => host?.projectOpened(project),
  readAiState: () => phoneAiState(session, navigator.onLine),
  refreshAiState: async () => void (await session?.updateCompany()),
  capture: host?.capture,
  listCaptures: host?.listCaptures,
  syncPhotos: host?.syncPhotos,
  setupUi: (getState) => createThreeDMenu(document, getState),
  openViewer: (token) => host?.openViewer(token),
  share: (link) => host?.share(link),
  saveFile: host?.saveFile,
  ...(host && { showProjectSheet: host.showProjectSheet }),
  apiBase,
  source: { estimateId: room.estimateId, roomId: room.roomId },
  fetch:
    apiBase && session
      ? createSessionFetch({ apiBase, session, ready })
      : () => Promise.reject(new Error(TEXT.noService)),
  resourceUrl: (path) => new URL(path, `${apiBase}/`).href,
  returnUrl,
  close: () => (host ? host.close() : location.assign(returnUrl)),
  draftKey(projectId) {
    // Without an account the drafts of all accounts would be one.
    const scopeKey = session?.profile?.scopeKey
    return scopeKey && `3d-draft:${scopeKey}:${projectId}`
  },
}

window.KORVANT_3D = bridge
document.documentElement.classList.add('mobile-three-d')
