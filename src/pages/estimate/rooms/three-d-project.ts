// Opens a room's 3D project. The service makes it of the room as it is stored, so the estimate is brought
// level with the screen first.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { createLatest } from '../../../data/latest.ts'
import { requestService } from '../../../data/service-request.ts'
import { hasLayers } from '../../../widgets/back-step.ts'
import { scrollToElement } from '../../../widgets/dom.ts'
import { setText } from '../../../widgets/parts.ts'
import { openRoomId } from '../begun-forms.ts'
import { hasStartSizes } from '../facts.ts'
import { hasPendingInput, saveAndSettle } from '../saving/saving.ts'
import { authHeaders, isOnPhone } from '../session.ts'
import { keepsDocument, state } from '../state.ts'
import { isReachable } from '../status.ts'
import { setPassingStatus } from '../status-lines.ts'
import { openThreeD } from '../three-d.ts'
import { homeOf } from './media/file-home.ts'
import { captureRoomWithRoute } from './media/route-capture.ts'

const PATH = '/api/admin/three-d-projects/from-estimate'

const TEXT = {
  measureFirst:
    'Сначала введите размеры помещения: длину и ширину или нарисуйте контур. 3D строится по замеру.',
  saveFirst: 'Сначала сохраните смету — 3D-проект создаётся из сохранённого замера.',
  savePhotosFirst: 'Фото сохранены на телефоне; сначала сохраните смету.',
  notCreated: 'Не удалось создать 3D-проект.',
  noConnection: 'Не удалось создать 3D-проект: нет связи с сервером.',
  photosOnTheirWay: (sent: number, count: number) => `Отправляем фото сметы: ${sent} из ${count}.`,
  opensItself: ' 3D откроется само.',
}

/** Of several rooms asked for in a row the last one opens. */
const latestRoom = createLatest()

/** `note` stands beside the button and says why nothing has opened. */
export async function openThreeDProjectForRoom(
  room: EstimateRoom,
  button: HTMLButtonElement,
  note: HTMLElement,
): Promise<void> {
  const isLatest = latestRoom()
  const shownRoom = openRoomId()
  // On a slow line somebody may be at the next room by now, or in the middle of a drawing.
  const isWanted = () => isLatest() && openRoomId() === shownRoom && !hasLayers()
  button.disabled = true
  say(note, '')
  takeBackStatus()
  try {
    if (hasStartSizes(room)) throw new Error(TEXT.measureFirst)
    const estimateId = await storedEstimateOf(room)
    if (isOnPhone())
      await tellingOfPhotos(estimateId, note, () => openOnPhone(estimateId, room.id, isWanted))
    else await openOnWeb(estimateId, room.id, isWanted)
  } catch (error) {
    refuse((error as Error).message || TEXT.noConnection, note)
  } finally {
    button.disabled = false
  }
}

/** Takes the last refusal off the status line. */
let takeBackStatus = () => {}

/** Screen readers say a refusal at once, and news of waiting in its turn. */
function say(note: HTMLElement, text: string, role: 'alert' | 'status' = 'status') {
  note.hidden = text === ''
  note.role = role
  note.classList.toggle('estimate-scheme-error', role === 'alert')
  setText(note, text)
}

function refuse(reason: string, note: HTMLElement) {
  const warning = `⚠ ${reason}`
  takeBackStatus = setPassingStatus(reason)
  say(note, warning, 'alert')
  scrollToElement(note, 'nearest')
  if (isConnected() || reason === TEXT.measureFirst) return
  refusedOffline.push(() => {
    if (note.textContent === warning) note.hidden = true
    takeBackStatus()
  })
}

const isConnected = () => navigator.onLine && isReachable()

/** Functions that take back the refusals due to a missing connection. */
const refusedOffline: (() => void)[] = []

/** Call it whenever the service may have come within reach again. */
export function takeBackRefusals() {
  if (isConnected()) for (const takeBack of refusedOffline.splice(0)) takeBack()
}

async function storedEstimateOf({ id }: EstimateRoom): Promise<string> {
  const isStored = () => !hasPendingInput() && state.savedRoomIds.has(id)
  if (!isStored()) await saveAndSettle()
  if (state.id === null || !isStored() || state.conflict) throw new Error(TEXT.saveFirst)
  return state.id
}

async function openOnWeb(estimateId: string, roomId: string, isWanted: () => boolean) {
  const isStillOpen = keepsDocument()
  const { ok, status, data } = await requestService<{ project: ThreeDProject }>(PATH, {
    method: 'POST',
    headers: authHeaders(),
    body: { estimateId, roomId },
  })
  if (status === 0) throw new Error(TEXT.noConnection)
  if (!ok || !data.project) throw new Error(data.error || TEXT.notCreated)
  // Another estimate was opened meanwhile, or another screen.
  if (!isStillOpen() || !isWanted()) return
  openThreeD({ projectId: data.project.id, estimateId, roomId })
}

// ---- On the phone ----

/** Tells how many photos are on their way: the service makes the project with all of them, which may take a minute. */
async function tellingOfPhotos(estimateId: string, note: HTMLElement, work: () => Promise<void>) {
  const { sync } = state.dataSource
  let isWaiting = true
  const tell = async () => {
    const { attachments } = (await sync?.statusFor(estimateId)) ?? {}
    const { photos = 0, uploaded = 0, failed = 0 } = attachments ?? {}
    if (!isWaiting) return
    if (uploaded + failed >= photos) return say(note, '')
    // A refused photo keeps 3D from opening.
    const end = failed === 0 ? TEXT.opensItself : ''
    say(note, `${TEXT.photosOnTheirWay(uploaded, photos)}${end}`)
  }
  const follow = () => void tell().catch(() => {}) // The opening itself reports a broken store.
  const stopFollowing = sync?.subscribe(follow)
  follow()
  try {
    await work()
  } finally {
    isWaiting = false
    stopFollowing?.()
    say(note, '')
  }
}

async function openOnPhone(estimateId: string, roomId: string, isWanted: () => boolean) {
  const home = homeOf(roomId)
  const { editSeq } = state
  const isOpen = () => state.id === estimateId && !state.hasUnsaved
  const askForProject = (unchanged: () => boolean) => {
    const { openRoomProject } = state.dataSource
    if (!openRoomProject) throw new Error(TEXT.notCreated)
    return openRoomProject({ estimateId, roomId, unchanged })
  }
  const project = await askForProject(() => isOpen() && state.editSeq === editSeq)
  // 3D may have been opened for another room meanwhile, and would get this room's camera and photos.
  if (!isWanted() || window.KORVANT_3D_HOST?.isOpen()) return

  /** The service takes the room's new photos over into the project. */
  const syncPhotos = async () => {
    if (!(await saveAndSettle())) throw new Error(TEXT.savePhotosFirst)
    await askForProject(isOpen)
  }
  const capture = async (options?: { savedSessionId?: string }) => {
    const result = await captureRoomWithRoute(home, options)
    if (result?.added) await syncPhotos()
    return result
  }
  const listCaptures = window.KORVANT_LIST_CAPTURES
  const query = { module: state.moduleKey, project: project.id, estimate: estimateId, room: roomId }
  window.KORVANT_OPEN_3D?.(`./three-d.html?${new URLSearchParams(query)}`, {
    syncPhotos,
    capture: window.KORVANT_CAPTURE_ROOM ? capture : null,
    listCaptures: listCaptures ? () => listCaptures({ estimateId, roomId }) : null,
  })
}
