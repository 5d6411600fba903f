// The 3D pages over this one in a browser: what was asked for in the address, what is open now, and the way
// in from the menu. On the phone the bridges do all of this.

import type { ThreeDProject } from '../../core/three-d-project/types.ts'
import { requestService } from '../../data/service-request.ts'
import { $, el } from '../../widgets/dom.ts'
import { createThreeDFrames } from '../../widgets/three-d-frames.ts'
import { revealThreeDSourceRoom } from '../../widgets/three-d-menu/reveal.ts'
import { leadTo } from './address.ts'
import { refreshCompany } from './company.ts'
import { loadEstimate } from './documents.ts'
import { authHeaders, isAuthenticated, readAiState } from './session.ts'
import { type Destination, state } from './state.ts'
import { setPassingStatus, setSaveStatus } from './status-lines.ts'

const TEXT = {
  projects: '3D-проекты',
  notLoaded: 'Не удалось загрузить 3D. Проверьте соединение и повторите.',
  noHost: '3D-проекты не загрузились. Обновите страницу.',
  noList: 'Не удалось открыть проект.',
  notFound: 'Проект не найден или недоступен в этом модуле.',
  notOpened: 'Не удалось открыть 3D-проект.',
}

/** Takes back the message that 3D could not be loaded. */
let takeBackFailure = () => {}

const frames = createThreeDFrames({
  onClosed(room) {
    nameThreeD(null)
    revealThreeDSourceRoom(room)
  },
  onLoadFailed() {
    takeBackFailure = setPassingStatus(TEXT.notLoaded)
  },
  onProject: ({ id = null }) => nameThreeD({ projectId: id }),
})

/** The host of the 3D pages may be missing: without them the estimates still work. */
export function mountWebThreeD() {
  state.webThreeDHost =
    window.KORVANT_ATTACH_WEB_3D_HOST?.({
      moduleKey: state.moduleKey,
      frames,
      isAuthenticated,
      authHeaders,
      readAiState,
      async refreshAiState() {
        await refreshCompany()
        return readAiState()
      },
    }) ?? null
  if (!state.webThreeDHost) return
  const button = el('button', { type: 'button', className: 'secondary-button' }, TEXT.projects)
  button.addEventListener('click', () => {
    try {
      openThreeD()
    } catch (error) {
      setSaveStatus((error as Error).message || TEXT.notOpened)
    }
  })
  $('.estimate-actions-popover')?.append(button)
}

/** Without a target: all projects of the company. */
export function openThreeD(
  target: { projectId?: string; estimateId?: string; roomId?: string } = {},
) {
  if (!state.webThreeDHost) throw new Error(TEXT.noHost)
  if (frames.isOpen()) return // 3D was opened another way meanwhile; the address names what is open.
  takeBackFailure()
  state.webThreeDHost.open(target)
  // The address names only frames of this page: a host with frames of its own never tells that they have closed.
  nameThreeD(frames.isOpen() ? { projectId: target.projectId ?? null } : null)
}

/** Names the open 3D page in the address, to which a reload leads back. A lost order of a link may still open below. */
function nameThreeD(threeD: Destination['threeD']) {
  leadTo({ estimateIdFromLink: state.destination.estimateIdFromLink, threeD })
}

export async function openThreeDFromLink(): Promise<void> {
  const { destination } = state
  const { threeD: asked } = destination
  if (!asked || frames.isOpen()) return
  try {
    const source = asked.projectId ? await sourceOf(asked.projectId) : undefined
    if (state.destination !== destination) return
    // A project without a room, and the list of all projects, belong to no estimate.
    const estimateId = source?.estimateId
    if (estimateId && estimateId !== state.id && !state.hasUnsaved) await loadEstimate(estimateId)
    if (state.destination !== destination) return
    // Closes the account screen of who has just signed in: the way back from 3D leads to the room.
    window.KORVANT_COMPANY_NAV?.back()
    openThreeD({
      ...(asked.projectId && { projectId: asked.projectId }),
      ...(estimateId && { estimateId }),
      ...(source && { roomId: source.roomId }),
    })
  } catch (error) {
    if (state.destination === destination) setSaveStatus((error as Error).message || TEXT.notOpened)
  }
}

async function sourceOf(projectId: string) {
  const path = `/api/admin/three-d-projects?module=${encodeURIComponent(state.moduleKey)}`
  const { ok, data } = await requestService<{ projects: ThreeDProject[] }>(path, {
    headers: authHeaders(),
  })
  if (!ok) throw new Error(data.error || TEXT.noList)
  const project = data.projects?.find(({ id }) => id === projectId)
  if (!project) throw new Error(TEXT.notFound)
  return project.source
}
