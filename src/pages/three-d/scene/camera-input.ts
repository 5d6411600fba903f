// Fingers and mouse on the scene. One finger turns the camera or takes a piece of furniture, two always
// belong to the camera, a double tap turns it about another point.

import type { View } from '../../../scene/view/index.ts'
import { letPageShrink } from '../../../widgets/framed-page.ts'
import { beginningOf } from '../../../widgets/second-press.ts'
import { cameraInputBlocked, isLocked, isPageLocked } from '../activity.ts'
import { selectItem } from '../editing/index.ts'
import { state } from '../state.ts'
import type { SceneCamera } from './camera.ts'
import { focusByHand } from './focus-by-hand.ts'
import type { FurnitureDrag } from './furniture-drag.ts'
import type { Picking } from './picking.ts'
import type { Walk } from './walk.ts'

const TEXT = { scene: '3D-комната: вращение, сдвиг и ходьба' }

const TAP = { longestMs: 350, steadyPx: 6, togetherPx: 20 }

interface Options {
  view: View
  camera: SceneCamera
  picking: Picking
  furniture: FurnitureDrag
  walk: Walk
}

interface Tap {
  at: number
  x: number
  y: number
}

const distance = (tap: Tap, { clientX, clientY }: MouseEvent) =>
  Math.hypot(clientX - tap.x, clientY - tap.y)

export function wireCameraInput({ view, camera, picking, furniture, walk }: Options) {
  const canvas = view.renderer.domElement
  const contacts = new Set<number>()
  let tap: (Tap & { pointerId: number }) | null = null
  let lastTap: Tap | null = null
  let isByFinger = false

  canvas.tabIndex = 0
  canvas.ariaLabel = TEXT.scene
  letPageShrink([canvas], view.listen)

  // Before the camera's own listeners: they must find everything decided.
  on(canvas, 'pointerdown', press, { capture: true })
  on(window, 'pointermove', move)
  on(window, 'pointerup', release)
  on(window, 'pointercancel', release)
  view.listen(window, 'blur', letGo)
  view.listen(canvas, 'dblclick', (event) => {
    // The first of the two clicks may have been on a button that lay there.
    const isOurs = (beginningOf(event as MouseEvent) ?? canvas) === canvas
    if (!isByFinger && isOurs) turnTo(event as MouseEvent)
  })
  view.listen(canvas, 'contextmenu', (event) => {
    if (state.work.mode === 'walk') event.preventDefault()
  })

  function on(
    target: EventTarget,
    name: string,
    callback: (event: PointerEvent) => void,
    options?: AddEventListenerOptions,
  ) {
    view.listen(target, name, (event) => callback(event as PointerEvent), options)
  }

  const isFree = () => state.work.mode === 'orbit' && !cameraInputBlocked()

  function press(event: PointerEvent) {
    const { pointerId, timeStamp: at, clientX: x, clientY: y } = event
    contacts.add(pointerId)
    isByFinger = event.pointerType === 'touch'
    const isAlone = contacts.size === 1
    tap = isByFinger && isAlone && isFree() ? { pointerId, at, x, y } : null
    if (!tap) lastTap = null
    focusByHand(canvas)
    if (!isAlone) {
      furniture.cancel()
      walk.endLook()
    } else if (state.work.mode === 'walk') walk.startLook(event)
    else furniture.press(event)
    followActivity()
  }

  function move(event: PointerEvent) {
    if (tap?.pointerId === event.pointerId && distance(tap, event) >= TAP.steadyPx) tap = null
    furniture.move(event)
    walk.look(event)
  }

  function release(event: PointerEvent) {
    contacts.delete(event.pointerId)
    furniture.release(event)
    walk.endLook(event)
    finishTap(event)
    followActivity()
  }

  function finishTap(event: PointerEvent) {
    const { timeStamp: at, clientX: x, clientY: y } = event
    const isTap =
      tap?.pointerId === event.pointerId &&
      event.type === 'pointerup' &&
      at - tap.at <= TAP.longestMs &&
      isFree()
    const before = lastTap
    tap = null
    lastTap = isTap ? { at, x, y } : null
    if (!isTap || !before) return
    if (at - before.at > TAP.longestMs || distance(before, event) >= TAP.togetherPx) return
    lastTap = null
    turnTo(event)
  }

  function turnTo(event: MouseEvent) {
    if (!isFree() || furniture.handles.isHovered()) return
    const hit = picking.surfaceAt(event)
    if (!hit) return
    camera.turnAbout(hit.point)
    furniture.cancel() // Or the tapped piece opens its form later, though somebody has shut the drawer.
    if (hit.itemId !== null) selectItem(hit.itemId)
  }

  /** No event tells that a pointer was released in another window. */
  function letGo() {
    contacts.clear()
    tap = null
    lastTap = null
    furniture.cancel()
    walk.stop()
    followActivity()
  }

  /** Who may turn the camera and who may move furniture now. */
  function followActivity() {
    const { mode, photoTool } = state.work
    const isDragged = isLocked('drag')
    // A second finger must find the camera listening to the first one already.
    const waitsForFinger =
      furniture.isTouch() && photoTool === null && !isPageLocked() && !isLocked('gizmo')
    camera.orbit.enableRotate = !isDragged
    camera.orbit.enabled = mode !== 'walk' && (!cameraInputBlocked() || waitsForFinger)
    const areHandlesFree =
      mode === 'orbit' && !isPageLocked() && contacts.size < 2 && !furniture.isOverArrows()
    furniture.handles.enable(isLocked('gizmo') || areHandlesFree)
  }

  return { followActivity }
}
