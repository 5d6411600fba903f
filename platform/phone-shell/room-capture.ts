// The simulated phone's guided camera: it leads from waypoint to waypoint and keeps each walk with its
// frames. What the lens would see is drawn.

import type { CaptureFrame, CaptureSession } from '../../src/core/capture-frames.ts'
import { filesystemPlugin } from './files.ts'
import { element, STYLES } from './share-sheet.ts'

const KEY = 'phone-room-walks'
const SIZE = { width: 1200, height: 900 }

const TEXT = {
  note: 'Так имитация показывает съёмку по маршруту: кадры нарисованы.',
  step: (place: number, all: number, label: string) => `${place} из ${all}: ${label}`,
  take: 'Снять кадр',
  takeAll: 'Снять всё до конца',
  leave: 'Прервать',
  whole: (place: number) => `Общий вид ${place}`,
  wall: (name: string) => `Стена ${name}`,
}

interface Place {
  estimateId: string
  roomId: string
}
interface Room {
  measurement: { vertices: { id: string }[] }
}
type Waypoint = Pick<CaptureFrame, 'waypointId' | 'waypointType' | 'waypointLabel' | 'target'>
interface Walk extends Place {
  sessionId: string
  createdAtEpochMs: number
  waypoints: Waypoint[]
  frames: CaptureFrame[]
}

const readWalks = (): Walk[] => JSON.parse(localStorage.getItem(KEY) ?? '[]')

function keepWalk(walk: Walk) {
  const others = readWalks().filter(({ sessionId }) => sessionId !== walk.sessionId)
  localStorage.setItem(KEY, JSON.stringify([...others, walk]))
}

const isComplete = ({ frames, waypoints }: Walk) => frames.length >= waypoints.length
const isOf =
  ({ estimateId, roomId }: Place) =>
  (walk: Walk) =>
    walk.estimateId === estimateId && walk.roomId === roomId

export const roomCapturePlugin = {
  async startCaptureSession(request: Place & { room: Room }) {
    const { estimateId, roomId, room } = request
    const begun = readWalks().find((walk) => isOf(request)(walk) && !isComplete(walk))
    const walk = begun ?? {
      estimateId,
      roomId,
      sessionId: crypto.randomUUID(),
      createdAtEpochMs: Date.now(),
      waypoints: waypointsOf(room),
      frames: [],
    }
    await lead(walk)
    return answerOf(walk)
  },
  async openSavedSession({ sessionId }: { sessionId: string }) {
    const walk = readWalks().find((entry) => entry.sessionId === sessionId)
    if (!walk) throw new Error('Проход не найден')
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

function waypointsOf({ measurement: { vertices } }: Room): Waypoint[] {
  const walls = vertices.map(({ id }, index) => {
    const next = vertices[(index + 1) % vertices.length]?.id ?? id
    return {
      waypointId: `wall-${id}`,
      waypointType: 'WALL',
      waypointLabel: TEXT.wall(`${id}–${next}`),
      target: { kind: 'wall', wallVertexIds: [id, next] },
    }
  })
  const views = [1, 2].map((place) => ({
    waypointId: `overview-${place}`,
    waypointType: 'OVERVIEW',
    waypointLabel: TEXT.whole(place),
    target: { kind: 'overview' },
  }))
  return [...views, ...walls]
}

async function answerOf(walk: Walk): Promise<CaptureSession> {
  const { estimateId, roomId, sessionId, frames, waypoints } = walk
  // The web view opens a file only after its address was asked for.
  for (const { path } of frames)
    await filesystemPlugin.getUri({ directory: 'DATA', path: nameIn(path), data: '' })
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
async function lead(walk: Walk) {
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
  document.body.append(host)
  screen.showModal()
  let takesAll = false
  while (!isComplete(walk)) {
    const waypoint = walk.waypoints[walk.frames.length] as Waypoint
    const place = walk.frames.length + 1
    title.textContent = TEXT.step(place, walk.waypoints.length, waypoint.waypointLabel ?? '')
    drawView(canvas, waypoint.waypointLabel ?? '', place)
    const wish: 'take' | 'all' | 'leave' = takesAll
      ? 'take'
      : await chosen({ takeButton, allButton, leaveButton, screen })
    if (wish === 'leave') break
    takesAll ||= wish === 'all'
    await takeFrame(walk, waypoint, canvas)
  }
  host.remove()
}

const chosen = (on: Record<'takeButton' | 'allButton' | 'leaveButton' | 'screen', HTMLElement>) =>
  new Promise<'take' | 'all' | 'leave'>((resolve) => {
    on.takeButton.onclick = () => resolve('take')
    on.allButton.onclick = () => resolve('all')
    on.leaveButton.onclick = () => resolve('leave')
    on.screen.onclose = () => resolve('leave')
  })

async function takeFrame(walk: Walk, waypoint: Waypoint, canvas: HTMLCanvasElement) {
  const path = `room-walks/${walk.sessionId}/${walk.frames.length + 1}.jpg`
  const data = canvas.toDataURL('image/jpeg', 0.85).replace(/^.*,/, '')
  const { uri } = await filesystemPlugin.writeFile({
    directory: 'DATA',
    path,
    data,
    recursive: true,
  })
  walk.frames.push({
    role: 'frame',
    path: uri,
    ...waypoint,
    attempt: 1,
    required: true,
    capturedAtEpochMs: Date.now(),
    camera: { fovXDeg: 67, ...SIZE },
  })
  keepWalk(walk)
}

function drawView(canvas: HTMLCanvasElement, label: string, place: number) {
  Object.assign(canvas, SIZE)
  const context = canvas.getContext('2d') as CanvasRenderingContext2D
  const fill = (color: string, path: string) => {
    context.fillStyle = color
    context.fill(new Path2D(path))
  }
  const far = 240 + 20 * (place % 4)
  const wall = `hsl(${(place * 47) % 360} 22% 78%)`
  fill(wall, `M0 0h1200v900H0z`)
  fill('#f4f2ec', `M0 0h1200L${1200 - far} 210H${far}z`)
  fill('#a98a68', `M0 900h1200L${1200 - far} 640H${far}z`)
  fill('rgb(0 0 0 / 8%)', `M0 0l${far} 210v430L0 900z`)
  fill('rgb(0 0 0 / 14%)', `M1200 0l-${far} 210v430L1200 900z`)
  context.fillStyle = '#33415c'
  context.font = '600 36px sans-serif'
  context.textAlign = 'center'
  context.fillText(label, 600, 440)
}
