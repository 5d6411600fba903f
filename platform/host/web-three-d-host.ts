// The web's estimate page as the host of its 3D pages: the editor stands in a frame over it and works with its sign-in,
// the client's room in a tab. Phones have a host of their own.

import type {
  WebThreeDHandle,
  WebThreeDHost,
  WebThreeDPage,
} from '../../src/bridges/three-d-host/types.ts'

function attachWebThreeDHost(page: WebThreeDPage): WebThreeDHandle {
  const { moduleKey, frames, isAuthenticated, authHeaders, readAiState, refreshAiState } = page
  const host: WebThreeDHost = {
    moduleKey,
    isAuthenticated,
    readAiState,
    refreshAiState,
    fetch: (address, options) => fetchAsEmployee(address, authHeaders(), options),
    returnUrl: addressOf('estimate', { module: moduleKey }),
    close: frames.close,
    openViewer: (token) => openViewer(frames, addressOf('viewer', { release: token })),
    closeViewer: frames.closeViewer,
    projectOpened: frames.followProject,
  }
  window.KORVANT_WEB_3D_HOST = host
  return {
    open({ projectId, estimateId, roomId } = {}) {
      const room = { estimate: estimateId, room: roomId }
      host.returnUrl = addressOf('estimate', { module: moduleKey, ...room })
      const address = addressOf('three-d', { module: moduleKey, project: projectId, ...room })
      frames.open(address, { estimateId, roomId })
    },
    close: frames.close,
    notifyAiState: frames.notifyAiState,
  }
}

/** The tab's address is the one to send to the client. Where the browser opens none, the room stands over the editor. */
function openViewer(frames: WebThreeDPage['frames'], address: string) {
  const tab = window.open(address, '_blank')
  if (tab) tab.opener = null
  else frames.openViewer(address)
}

function addressOf(page: string, query: Record<string, string | undefined>): string {
  const given = Object.entries(query).filter((entry): entry is [string, string] =>
    Boolean(entry[1]),
  )
  return `./${page}.html?${new URLSearchParams(given)}`
}

/** The cookie and a typed password are for the service alone. */
function fetchAsEmployee(
  input: string,
  credentials: Record<string, string>,
  options: RequestInit = {},
): Promise<Response> {
  const address = new URL(input, location.href)
  if (address.origin !== location.origin) return fetch(address, { ...options, credentials: 'omit' })
  const headers = new Headers(options.headers)
  for (const [name, value] of Object.entries(credentials)) headers.set(name, value)
  return fetch(address, { ...options, headers, credentials: 'same-origin' })
}

window.KORVANT_ATTACH_WEB_3D_HOST = attachWebThreeDHost
