// Fingers, mouse and keys on the picture: they look about, walk, and on the plan move lamps.

import { type Object3D, Plane, Raycaster, Vector2, Vector3 } from 'three'
import { halt } from '../../../scene/orbit.ts'
import type { View } from '../../../scene/view/index.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { letPageShrink } from '../../../widgets/framed-page.ts'
import { run } from '../commands.ts'
import type { ViewName } from '../scene-port.ts'
import type { ViewerCamera } from './camera.ts'

const TEXT = { scene: '3D-комната: осмотр и ходьба, в том числе стрелками' }

const TURN_PER_PIXEL = 0.0035
const TAP = { pixels: 6, ms: 400 }
const WHEEL = { metresPerStep: 0.002, most: 0.45 }
const KEY_STEP_M = 0.18
const KEY_TURN = 0.08
const BUTTON_STEP_M = 0.35

/** On a Russian keyboard the same keys bear other letters. */
const STEPS: Record<string, { metres: number; sideways?: boolean }> = {}
for (const key of ['w', 'ц', 'arrowup']) STEPS[key] = { metres: KEY_STEP_M }
for (const key of ['s', 'ы', 'arrowdown']) STEPS[key] = { metres: -KEY_STEP_M }
for (const key of ['a', 'ф']) STEPS[key] = { metres: -KEY_STEP_M, sideways: true }
for (const key of ['d', 'в']) STEPS[key] = { metres: KEY_STEP_M, sideways: true }

interface Look {
  pointer: number
  start: { x: number; y: number; time: number }
  last: { x: number; y: number }
}

/** A lamp under the finger; the design has it where it was. */
interface Drag {
  pointer: number
  id: string
  lamp: Object3D
  home: Vector3
  plane: Plane
  /** From the grabbed point to the lamp's middle. */
  offset: Vector3
}

interface Parts {
  view: View
  camera: ViewerCamera
  floor(): Object3D[]
  handles(): Object3D[]
  invalidate(): void
}

export function wireCameraInput({ view, camera, floor, handles, invalidate }: Parts) {
  const canvas = view.renderer.domElement
  const raycaster = new Raycaster()
  /** Fingers on the picture: two of them always belong to the camera. */
  const contacts = new Set<number>()
  let look: Look | null = null
  let drag: Drag | null = null
  /** The last press, if it was on the sign, which stays until a pull shows that it was understood. */
  let signPress: PointerEvent | null = null

  function aimAt({ clientX, clientY }: PointerEvent) {
    const { left, top, width, height } = canvas.getBoundingClientRect()
    const [x, y] = [(2 * (clientX - left)) / width - 1, 1 - (2 * (clientY - top)) / height]
    raycaster.setFromCamera(new Vector2(x, y), view.camera)
    return raycaster
  }

  function press(event: PointerEvent) {
    if (event.button !== 0) return
    signPress = isOnSign(event) ? event : null
    if (!signPress) hideSign()
    camera.takeOver()
    contacts.add(event.pointerId)
    if (contacts.size > 1) return putLampBack()
    if (camera.isInside()) {
      const place = { x: event.clientX, y: event.clientY }
      look = { pointer: event.pointerId, start: { ...place, time: event.timeStamp }, last: place }
    } else if (!grabLamp(event)) return
    canvas.setPointerCapture(event.pointerId)
  }

  function grabLamp(event: PointerEvent): boolean {
    const [hit] = aimAt(event).intersectObjects(handles(), false)
    const lamp = hit?.object.parent
    if (!lamp) return false
    halt(camera.orbit) // Else the plan would glide on below the lamp.
    const plane = new Plane(new Vector3(0, 1, 0), -lamp.position.y)
    const grabbed = raycaster.ray.intersectPlane(plane, new Vector3())
    if (!grabbed) return false
    const offset = lamp.position.clone().sub(grabbed)
    const { pointerId: pointer } = event
    drag = { pointer, id: lamp.userData.itemId, lamp, home: lamp.position.clone(), plane, offset }
    // The plan's controls still follow this finger, without turning: a second finger zooms the plan.
    camera.orbit.enableRotate = false
    return true
  }

  function endDrag() {
    drag = null
    camera.orbit.enableRotate = true
  }

  function putLampBack() {
    if (drag) {
      drag.lamp.position.copy(drag.home)
      invalidate()
    }
    endDrag()
  }

  function move(event: PointerEvent) {
    if (signPress && contacts.has(event.pointerId) && !isNear(signPress, event)) hideSign()
    if (drag?.pointer === event.pointerId) {
      const place = aimAt(event).ray.intersectPlane(drag.plane, new Vector3())
      if (place) drag.lamp.position.copy(place.add(drag.offset))
      invalidate()
    } else if (look?.pointer === event.pointerId && camera.isInside()) {
      const { x, y } = look.last
      look.last = { x: event.clientX, y: event.clientY }
      camera.turn((x - event.clientX) * TURN_PER_PIXEL, (y - event.clientY) * TURN_PER_PIXEL)
    }
  }

  function release(event: PointerEvent) {
    contacts.delete(event.pointerId)
    if (look?.pointer === event.pointerId) endLook(look, event)
    if (drag?.pointer !== event.pointerId) return
    // The device took the finger for a palm, or for its own gesture: nobody has put the lamp there.
    if (event.type === 'pointercancel') putLampBack()
    else dropLamp(drag, event)
  }

  function endLook(ended: Look, event: PointerEvent) {
    look = null
    if (event.type !== 'pointerup' || !camera.isInside() || !isTap(ended, event)) return
    if (signPress) return
    // The floor is hit through whatever stands in front: people point at where they want to be.
    const [hit] = aimAt(event).intersectObjects(floor(), false)
    if (hit) camera.walkTo(hit.point)
  }

  function dropLamp({ id, lamp }: Drag, event: PointerEvent) {
    endDrag()
    const [x, z] = [lamp.position.x, lamp.position.z].map((metres) => Number(metres.toFixed(3)))
    if (!run('moveItem', { id, x, z }, { rebuildOnError: true })) markRefusal(event)
  }

  function turnWheel(event: WheelEvent) {
    if (!camera.isInside()) return
    event.preventDefault()
    const metres = -event.deltaY * WHEEL.metresPerStep
    camera.step(Math.max(-WHEEL.most, Math.min(WHEEL.most, metres)))
  }

  function pressKey(event: KeyboardEvent) {
    if (!camera.isInside()) return
    const key = event.key.toLowerCase()
    const step = STEPS[key]
    if (step) {
      event.preventDefault()
      camera.step(step.metres, step)
    } else if (['escape', 'arrowleft', 'arrowright'].includes(key)) {
      camera.takeOver()
      if (key !== 'escape') camera.turn(key === 'arrowleft' ? KEY_TURN : -KEY_TURN)
    }
  }

  canvas.tabIndex = 0
  canvas.ariaLabel = TEXT.scene
  canvas.addEventListener('pointerdown', press)
  canvas.addEventListener('pointermove', move)
  canvas.addEventListener('pointerup', release)
  canvas.addEventListener('pointercancel', release)
  canvas.addEventListener('wheel', turnWheel, { passive: false })
  canvas.addEventListener('keydown', pressKey)
  letPageShrink([canvas, byId('viewport')], view.listen)
  const select = byId<HTMLSelectElement>('viewer-view')
  select.addEventListener('change', () => camera.setView(select.value as ViewName))
  byId('step-forward').addEventListener('click', () => camera.step(BUTTON_STEP_M))
  byId('step-back').addEventListener('click', () => camera.step(-BUTTON_STEP_M))

  return {
    /** Call it when the page is hidden: the finger may lift unseen. */
    letGo() {
      camera.stand()
      contacts.clear()
      look = null
      putLampBack()
    },
  }
}

const isNear = (start: { x: number; y: number }, { clientX, clientY }: PointerEvent) =>
  Math.hypot(clientX - start.x, clientY - start.y) < TAP.pixels

const isTap = ({ start }: Look, event: PointerEvent) =>
  isNear(start, event) && event.timeStamp - start.time < TAP.ms

/** The sign "← ● →" only tells that a pull turns the room, but between two buttons it is pressed like a third one. */
function isOnSign({ clientX, clientY }: PointerEvent): boolean {
  const { left, right, top, bottom } = byId('turn-sign').getBoundingClientRect()
  return clientX > left && clientX < right && clientY > top && clientY < bottom
}

const hideSign = () => byId('viewport').classList.add('is-touched')

/** Shows a fading ring where the finger let go of a lamp that has jumped back. */
function markRefusal({ clientX, clientY }: PointerEvent) {
  const viewport = byId('viewport')
  const { left, top } = viewport.getBoundingClientRect()
  const ring = el('span', { className: 'viewer-refused' })
  ring.style.left = `${clientX - left}px`
  ring.style.top = `${clientY - top}px`
  ring.addEventListener('animationend', () => ring.remove())
  viewport.append(ring)
}
