// A walk through the room at eye height. It starts with the first step that somebody asks for and ends
// with any other view.

import type { View } from '../../../scene/view/index.ts'
import { byId } from '../../../widgets/dom.ts'
import { cameraInputBlocked, isLocked, isPageLocked, setMode } from '../activity.ts'
import { operations } from '../operations.ts'
import { state } from '../state.ts'
import type { SceneCamera } from './camera.ts'
import type { SceneRoom } from './room.ts'
import { lookedAround, movedTo, risen, type WalkAction, walked, walkedAhead } from './walking.ts'

export type Walk = ReturnType<typeof createWalk>

const TEXT = {
  publishing: 'Дождитесь завершения публикации.',
  capturing: 'Дождитесь подготовки снимка.',
  updating: 'Дождитесь обновления комнаты.',
  marking: 'Завершите отметку точек или защищённой зоны.',
  moving: 'Завершите перемещение предмета.',
  matching: 'Закройте совмещение с фото, чтобы пройтись по комнате.',
  noRoom: 'В комнате нет свободного места для ходьбы. Проверьте контур и расположение предметов.',
  noRoomLeft: 'В комнате нет свободного места для ходьбы. Доступен общий вид.',
  walkHelp: 'Удерживайте стрелки или WASD. Потяните по комнате для осмотра. Esc — общий вид.',
  startHelp: 'Нажмите стрелку, чтобы войти. Удерживайте для движения.',
}

const EYE_M = 1.6
const FOV = 68
/** A page that was hidden for a while must not throw anybody across the room. */
const LONGEST_STEP_S = 0.05
const LONGEST_WHEEL_M = 0.45
const WHEEL_M_PER_PIXEL = 0.002

interface Options {
  view: View
  camera: SceneCamera
  room: SceneRoom
  /** What keys and buttons hold at this moment. */
  heldActions(): ReadonlySet<WalkAction>
  letGo(): void
}

export function createWalk({ view, camera, room, heldActions, letGo }: Options) {
  const canvas = view.renderer.domElement
  let lastFrameMs: number | null = null
  let gaze: { pointerId: number; x: number; y: number } | null = null

  const isWalking = () => state.work.mode === 'walk'
  const space = () => (isWalking() && !cameraInputBlocked() ? room.walkSpace() : null)

  /** The page around a frame has a header of its own: during a walk only the scene and the pad stay. */
  function showWalk(isOn: boolean) {
    const isFramed = state.page.bridge !== undefined
    document.documentElement.classList.toggle('mobile-walk-fullscreen', isOn && isFramed)
    byId('walk-help').textContent = isOn ? TEXT.walkHelp : TEXT.startHelp
    byId('walk-view').ariaPressed = String(isOn)
    byId('walk-controls').classList.toggle('is-walking', isOn)
    // The box of the scene has another size now, and the next view must fit it.
    view.resize()
  }

  /** False: nobody can walk now, and the status line says why. */
  function enter(): boolean {
    const problem = refusal()
    const views = problem ? null : room.walkSpace()?.viewpoints(EYE_M)
    if (!views) {
      operations.say('object-status', problem || TEXT.noRoom, 'refused')
      return false
    }
    const { from, centre } = views
    const isAtCentre = Math.hypot(centre.x - from.x, centre.z - from.z) < 0.03
    const ahead = isAtCentre ? { x: from.x, z: from.z - 1 } : centre
    camera.settle()
    camera.setRoll(0)
    camera.setFov(FOV)
    setMode('walk')
    showWalk(true)
    camera.setEye({ position: from, target: { ...ahead, y: from.y } })
    view.arrive()
    state.page.bridge?.ui?.setView('walk')
    canvas.focus({ preventScroll: true })
    return true
  }

  function leave() {
    if (!isWalking()) return
    setMode('orbit')
    stop()
    showWalk(false)
  }

  function stop() {
    gaze = null
    lastFrameMs = null
    letGo()
  }

  /** Answers whether somebody holds a key or a button. */
  function tick(time: number): boolean {
    const own = space()
    const actions = heldActions()
    if (!own || actions.size === 0) {
      lastFrameMs = null
      if (actions.size > 0) letGo()
      return false
    }
    const seconds = lastFrameMs === null ? 0 : (time - lastFrameMs) / 1000
    lastFrameMs = time
    act(actions, Math.min(LONGEST_STEP_S, Math.max(0, seconds)))
    return true
  }

  function act(actions: ReadonlySet<WalkAction>, seconds: number) {
    const own = space()
    if (own && seconds > 0) camera.setEye(walked(own, camera.eye(), actions, seconds))
  }

  function rise(height: number) {
    const own = space()
    if (own) camera.setEye(risen(own, camera.eye(), height))
  }

  /** When the room has changed round a walker, he may stand in a wall: then he gets a free place. */
  function stayInside() {
    if (!isWalking() || isLocked('capture')) return
    const own = room.walkSpace()
    const eye = camera.eye()
    if (own?.isSafe(eye.position)) return
    const from = own?.viewpoints(EYE_M)?.from
    if (from) return camera.setEye(movedTo({ move: () => from }, eye, from))
    state.scene?.showPreset('general')
    operations.say('object-status', TEXT.noRoomLeft, 'refused')
  }

  view.listen(
    canvas,
    'wheel',
    (event) => {
      if (!isWalking()) return
      event.preventDefault()
      const own = space()
      const metres = -(event as WheelEvent).deltaY * WHEEL_M_PER_PIXEL
      const step = Math.min(LONGEST_WHEEL_M, Math.max(-LONGEST_WHEEL_M, metres))
      if (own) camera.setEye(walkedAhead(own, camera.eye(), step))
    },
    { passive: false },
  )

  return {
    isWalking,
    enter,
    leave,
    stop,
    tick,
    act,
    rise,
    stayInside,

    startLook({ pointerId, button, clientX: x, clientY: y }: PointerEvent) {
      if (button !== 0 || !space()) return
      gaze = { pointerId, x, y }
      canvas.setPointerCapture(pointerId)
    },
    look({ pointerId, clientX: x, clientY: y }: PointerEvent) {
      if (gaze?.pointerId !== pointerId || !space()) return
      camera.setEye(lookedAround(camera.eye(), x - gaze.x, y - gaze.y))
      gaze = { pointerId, x, y }
    },
    /** Without a pointer the look ends, whichever pointer has begun it. */
    endLook(event?: PointerEvent) {
      if (!event || gaze?.pointerId === event.pointerId) gaze = null
    },
  }
}

/** Why no walk may begin now. Empty: one may. */
export function refusal(): string {
  if (isLocked('publish')) return TEXT.publishing
  if (isLocked('capture')) return TEXT.capturing
  if (isPageLocked()) return TEXT.updating
  if (state.work.photoTool !== null) return TEXT.marking
  if (isLocked('drag', 'gizmo')) return TEXT.moving
  return state.work.mode === 'photo' ? TEXT.matching : ''
}
