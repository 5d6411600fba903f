// The simulated phone's guided camera: it leads from waypoint to waypoint and keeps each walk with its
// frames.

import type { CaptureFrame, CaptureSession } from '../../src/core/capture/frames.ts'
import { buildRoomSpec, type RoomSpec } from '../../src/core/room-spec/index.ts'
import { filesystemPlugin } from './files.ts'
import type { openLens } from './lens.ts'
import { element, STYLES } from './share-sheet.ts'
import { type Waypoint, waypointsOf } from './walk-route.ts'

const KEY = 'phone-room-walks'

const TEXT = {
  note: 'Так имитация показывает съёмку по маршруту: на кадрах пустое помещение по замеру.',
  step: (place: number, all: number, label: string) => `${place} из ${all}: ${label}`,
  take: 'Снять кадр',
  takeAll: 'Снять всё до конца',
  leave: 'Прервать',
}

interface Place {
  estimateId: string
  roomId: string
}
/**
 * Kept whole as JSON in local storage. The pictures lie in the simulated file system, and the
 * frames hold only their addresses.
 */
interface Walk extends Place {
  sessionId: string
  createdAtEpochMs: number
  /** The room as it was measured when the walk began, or went on. */
  spec: RoomSpec
  waypoints: Waypoint[]
  /**
   * Taken strictly in the order of the waypoints, so the length is also the index of the next
   * waypoint.
   */
  frames: CaptureFrame[]
}

const readWalks = (): Walk[] => JSON.parse(localStorage.getItem(KEY) ?? '[]')

/**
 * Replaces the stored walk of the same session, or adds a new one; either way it ends up last in
 * the list.
 */
function keepWalk(walk: Walk) {
  const others = readWalks().filter(({ sessionId }) => sessionId !== walk.sessionId)
  localStorage.setItem(KEY, JSON.stringify([...others, walk]))
}

/**
 * Not a plain equality: a walk that goes on after a new measurement may have more frames than the
 * new route has waypoints.
 */
const isComplete = ({ frames, waypoints }: Walk) => frames.length >= waypoints.length
const isOf =
  ({ estimateId, roomId }: Place) =>
  (walk: Walk) =>
    walk.estimateId === estimateId && walk.roomId === roomId

export const roomCapturePlugin = {
  async startCaptureSession(request: Place & { room: object }) {
    const { estimateId, roomId, room } = request
    const { spec, error } = buildRoomSpec(room)
    if (!spec) throw new Error(error)
    // An unfinished walk of the same room goes on under its old session with its frames. The new
    // spec and route then replace the stored ones, because they are spread in after it.
    const begun = readWalks().find((walk) => isOf(request)(walk) && !isComplete(walk))
    const walk = {
      ...(begun ?? {
        estimateId,
        roomId,
        sessionId: crypto.randomUUID(),
        createdAtEpochMs: Date.now(),
        frames: [],
      }),
      spec,
      waypoints: waypointsOf(spec),
    }
    // `goOn` adds frames to this very object, so the answer below sees them. A new walk that is
    // left before its first frame is never stored.
    await goOn(walk)
    return answerOf(walk)
  },
  async openSavedSession({ sessionId }: { sessionId: string }) {
    const walk = readWalks().find((entry) => entry.sessionId === sessionId)
    if (!walk) throw new Error('Проход не найден')
    // A finished walk is answered straight from storage, without opening the camera screen.
    if (!isComplete(walk)) await goOn(walk)
    return answerOf(walk)
  },
  listSavedSessions: (place: Place) => ({
    sessions: readWalks()
      .filter(isOf(place))
      .map((walk) => ({
        sessionId: walk.sessionId,
        createdAtEpochMs: walk.createdAtEpochMs,
        frames: walk.frames.length,
        finished: isComplete(walk),
      })),
  }),
}

async function goOn(walk: Walk) {
  // The 3D library is large, and most visits take no walk.
  const { openLens } = await import('./lens.ts')
  const lens = openLens(walk.spec)
  // The lens is closed even when the walk fails on the way.
  await lead(walk, lens).finally(lens.close)
}

async function answerOf(walk: Walk): Promise<CaptureSession> {
  const { estimateId, roomId, sessionId, frames, waypoints } = walk
  // The web view opens a file only after its address was asked for.
  for (const { path } of frames)
    await filesystemPlugin.getUri({ directory: 'DATA', path: nameIn(path), data: '' })
  // A walk that was left early is an answer too, not an error: `finished` is then false and
  // `requiredDone` is below `requiredTotal`.
  return {
    estimateId,
    roomId,
    sessionId,
    finished: isComplete(walk),
    summary: {
      frames: frames.length,
      requiredDone: frames.length,
      requiredTotal: waypoints.length,
      lowLightFrames: 0,
    },
    attachments: frames,
  }
}

const nameIn = (uri: string) => uri.slice(uri.indexOf('room-walks/'))

/** Settles when the walk is complete or the employee leaves it. */
async function lead(walk: Walk, lens: ReturnType<typeof openLens>) {
  const [host, screen] = [document.createElement('div'), document.createElement('dialog')]
  const [title, canvas] = [element('h2', ''), element('canvas', '')]
  canvas.style.cssText = 'width: 100%; border-radius: .75rem'
  const [takeButton, allButton, leaveButton] = [
    element('button', TEXT.take),
    element('button', TEXT.takeAll),
    element('button', TEXT.leave),
  ]
  screen.append(title, canvas, takeButton, allButton, leaveButton, element('p', TEXT.note))
  host.attachShadow({ mode: 'open' }).append(element('style', STYLES), screen)
  // Must come before `showModal`, which throws for a dialog that is not in the document.
  document.body.append(host)
  screen.showModal()
  let takesAll = false
  while (!isComplete(walk)) {
    const waypoint = walk.waypoints[walk.frames.length] as Waypoint
    const place = walk.frames.length + 1
    title.textContent = TEXT.step(place, walk.waypoints.length, waypoint.waypointLabel)
    // Drawn before the question, since `takeFrame` saves whatever the canvas shows.
    lens.show(canvas, waypoint)
    const wish: 'take' | 'all' | 'leave' = takesAll
      ? 'take'
      : await chosen({ takeButton, allButton, leaveButton, screen })
    if (wish === 'leave') break
    // From here on the loop asks no more: pressed at place 3 of 8, it takes 3 to 8 in one go.
    takesAll ||= wish === 'all'
    await takeFrame(walk, waypoint, canvas)
  }
  host.remove()
}

/**
 * Each call sets the handlers anew for its own promise. Closing the dialog with the Escape key
 * counts as leaving.
 */
const chosen = (on: Record<'takeButton' | 'allButton' | 'leaveButton' | 'screen', HTMLElement>) =>
  new Promise<'take' | 'all' | 'leave'>((resolve) => {
    on.takeButton.onclick = () => resolve('take')
    on.allButton.onclick = () => resolve('all')
    on.leaveButton.onclick = () => resolve('leave')
    on.screen.onclose = () => resolve('leave')
  })

/**
 * Position and viewing point are left out of the kept frame; the waypoint's other fields go into
 * it.
 */
async function takeFrame(
  walk: Walk,
  { position: _, lookAt: __, ...waypoint }: Waypoint,
  canvas: HTMLCanvasElement,
) {
  // Files are numbered from 1, so after two frames the next is `3.jpg`.
  const path = `room-walks/${walk.sessionId}/${walk.frames.length + 1}.jpg`
  const data = canvas.toDataURL('image/jpeg', 0.85).replace(/^.*,/, '')
  const { uri } = await filesystemPlugin.writeFile({
    directory: 'DATA',
    path,
    data,
    recursive: true,
  })
  // Only after the file is written, so that no frame points to a picture that was not stored.
  walk.frames.push({
    role: 'frame',
    path: uri,
    ...waypoint,
    attempt: 1,
    required: true,
    capturedAtEpochMs: Date.now(),
  })
  // Saved after each frame, so an interrupted walk goes on from the last one taken.
  keepWalk(walk)
}
