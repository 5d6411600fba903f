// Moving furniture in the scene: pulled by the piece itself, or by the handles of the selected one. On its
// way only its group moves; the design changes once, when it is let go.

import { MathUtils, type Mesh, type Object3D, TorusGeometry } from 'three'
import {
  TransformControls,
  TransformControlsGizmo,
} from 'three/addons/controls/TransformControls.js'
import type { ProjectItem } from '../../../core/furniture-shapes/types.ts'
import type { ItemPlace } from '../../../core/three-d-project/index.ts'
import { type DragPlane, dragPlane, pointOnDragPlane } from '../../../core/three-d-room/index.ts'
import type { View } from '../../../scene/view.ts'
import { cameraInputBlocked, lock } from '../activity.ts'
import { constrainedItem, dropItem, selectItem, slidingItem } from '../editing/index.ts'
import { selectedItem } from '../facts.ts'
import { state } from '../state.ts'
import type { ShownFurniture } from './furniture.ts'
import type { Picking } from './picking.ts'

export type FurnitureDrag = ReturnType<typeof createFurnitureDrag>

interface Drag {
  pointerId: number
  isTouch: boolean
  pressedAt: { x: number; y: number }
  plane: DragPlane
  /** From the grabbed point to the middle of the item. */
  offset: { x: number; z: number }
  /** As it stands now; the design still has it where it was. */
  item: ProjectItem
  /** Where the pointer wants it, through a wall too. */
  pulledTo: ItemPlace
  hasMoved: boolean
  unlock(): void
}

/** A shorter way is the unrest of a click. */
const STARTS_AT_PX = 5
/** So long a second tap may come. It must not land in the drawer that the first one has opened. */
const SECOND_TAP_MS = 350
/** Of a handle under the pointer; all others have the colour that the page gives the scene's canvas. */
const HELD_COLOR = '#172033'
/** Where the controls catch their ring, in a measure of theirs that is this share of the picture's height. */
const RING = { from: 0.4, to: 0.6, measure: 1.9 / 8 }
/** Its nearer half is drawn; so much farther round a finger that aims at the end of the line still has it. */
const PAST_ITS_ENDS = Math.PI / 12
/** So far outside the ring's line a finger still has it, however small the scene over an open drawer is. */
const RING_REACH_PX = 16

interface Options {
  view: View
  furniture: ShownFurniture
  picking: Picking
}

export function createFurnitureDrag({ view, furniture, picking }: Options) {
  const canvas = view.renderer.domElement
  const handles = createHandles(view, furniture, drop)
  let drag: Drag | null = null
  let formTimer: ReturnType<typeof setTimeout> | undefined

  function press(event: PointerEvent) {
    clearTimeout(formTimer)
    const isFree = state.work.mode === 'orbit' && !cameraInputBlocked()
    if (!isFree || event.button !== 0 || !event.isPrimary) return
    const hit = picking.itemAt(event)
    const item = state.design.obstacles.find(({ id }) => id === hit?.id)
    // The controls look only after this what lies under a finger. On another piece it means that one.
    handles.reachFromRing(item && item.id !== state.screen.selectedItemId ? 0 : RING_REACH_PX)
    if (!hit || !item || handles.isHovered()) return
    drag = {
      pointerId: event.pointerId,
      isTouch: event.pointerType === 'touch',
      pressedAt: { x: event.clientX, y: event.clientY },
      plane: dragPlane(hit.direction, hit.point),
      offset: { x: item.x - hit.point.x, z: item.z - hit.point.z },
      item,
      pulledTo: item,
      hasMoved: false,
      unlock: () => {},
    }
    // Whoever follows the lock asks about the drag.
    drag.unlock = lock('drag')
  }

  function move(event: PointerEvent) {
    if (event.pointerId !== drag?.pointerId) return
    const { pressedAt, plane, offset } = drag
    const way = Math.hypot(event.clientX - pressedAt.x, event.clientY - pressedAt.y)
    if (!drag.hasMoved) {
      if (way < STARTS_AT_PX) return
      drag.hasMoved = true
      canvas.style.cursor = 'grabbing'
      if (drag.item.id !== state.screen.selectedItemId)
        selectItem(drag.item.id, { opensForm: false })
    }
    const { origin, direction } = picking.rayAt(event)
    const point = pointOnDragPlane(origin, direction, plane)
    if (!point) return
    drag.pulledTo = { x: point.x + offset.x, z: point.z + offset.z }
    drag.item = slidingItem(drag.item, drag.pulledTo)
    furniture.move(drag.item)
    view.invalidate()
  }

  function release(event: PointerEvent) {
    // The device took the finger for a palm, or for its own gesture.
    if (event.type === 'pointercancel') return cancel()
    if (event.pointerId !== drag?.pointerId) return
    const { item, pulledTo, hasMoved, isTouch } = drag
    drop()
    if (hasMoved) dropItem(item, pulledTo)
    else choose(item.id, isTouch)
  }

  /** The item goes back to where it was. */
  function cancel() {
    clearTimeout(formTimer)
    handles.cancel()
    const item = state.design.obstacles.find(({ id }) => id === drag?.item.id)
    drop()
    if (item) furniture.move(item)
    view.invalidate()
  }

  function choose(id: string, isTouch: boolean) {
    if (id !== state.screen.selectedItemId) selectItem(id, { opensForm: !isTouch })
    if (!isTouch) return
    formTimer = setTimeout(() => {
      if (id === state.screen.selectedItemId) selectItem(id)
    }, SECOND_TAP_MS)
  }

  function drop() {
    const { unlock } = drag ?? {}
    drag = null
    canvas.style.cursor = ''
    unlock?.()
  }

  return {
    press,
    move,
    release,
    handles,
    isTouch: () => drag?.isTouch === true,
    /** A finger on the chosen piece means the piece, though an arrow lies over it; the ring is aimed at. */
    isOverArrows: () =>
      drag?.isTouch === true &&
      drag.item.id === state.screen.selectedItemId &&
      state.screen.transformMode === 'translate',
    cancel,
  }
}

/**
 * Arrows along the floor, or a ring to turn the selected item by. They win over a direct pull, but for a finger's
 * on the item itself.
 */
function createHandles(view: View, furniture: ShownFurniture, dropDirectDrag: () => void) {
  const controls = new TransformControls(view.camera, view.renderer.domElement)
  const shown = controls.getHelper()
  const [gizmo] = shown.children.filter((part) => part instanceof TransformControlsGizmo)
  const ring = gizmo?.picker.rotate.getObjectByName('Y') as Mesh
  let held: { item: ProjectItem; pulledTo: ItemPlace | null; unlock(): void } | null = null
  ring.geometry = ringShape()
  view.scene.add(shown)
  controls.addEventListener('change', view.invalidate)
  controls.addEventListener('objectChange', constrain)
  controls.addEventListener('dragging-changed', ({ value }) => (value ? hold() : release()))

  function reachFromRing(pixels: number) {
    ring.geometry = ringShape(pixels / (RING.measure * view.renderer.domElement.clientHeight))
  }

  function hold() {
    const item = selectedItem()
    dropDirectDrag()
    if (item) held = { item, pulledTo: null, unlock: lock('gizmo') }
  }

  function constrain() {
    if (!held || !controls.object) return
    held.pulledTo = placeOf(controls.object)
    held.item = constrainedItem(held.item, held.pulledTo)
    furniture.move(held.item)
  }

  function release() {
    const last = held
    held = null
    last?.unlock()
    if (last?.pulledTo) dropItem(last.item, last.pulledTo)
  }

  /** The controls know no such end: they would hold the item until the next touch, and drop it there. */
  function cancel() {
    if (!held) return
    held.pulledTo = null
    controls.pointerUp(null)
    const item = selectedItem()
    if (item) furniture.move(item)
  }

  /** Each of these asks for a frame by itself if it changes anything. */
  function show() {
    const { selectedItemId, transformMode } = state.screen
    // Drawn over everything: a walker would see arrows in the wall that can't be pulled.
    const group = state.work.mode === 'walk' ? undefined : furniture.groupOf(selectedItemId)
    const isMoving = transformMode === 'translate'
    controls.setMode(transformMode)
    Object.assign(controls, { showX: isMoving, showY: !isMoving, showZ: isMoving })
    if (!group) return void controls.detach()
    if (controls.object === group) return
    const own = colorOf(view.renderer.domElement)
    controls.setColors(own, own, own, HELD_COLOR)
    controls.attach(group)
  }

  return {
    /** Over one of the handles. A finger has no way of being there before it presses. */
    isHovered: () => controls.enabled && controls.axis !== null,
    reachFromRing,
    enable(isEnabled: boolean) {
      controls.enabled = isEnabled
      show()
    },
    cancel,
    show,
    setShown(isShown: boolean) {
      shown.visible = isShown && controls.object !== undefined
    },
    dispose: () => controls.dispose(),
  }
}

/** Reaches only outwards: within the ring lies the piece, which is pulled itself. */
function ringShape(reach = 0): TorusGeometry {
  const width = Math.max(RING.to, 0.5 + reach) - RING.from
  const arc = Math.PI + 2 * PAST_ITS_ENDS
  return new TorusGeometry(RING.from + width / 2, width / 2, 4, 24, arc)
    .rotateZ(-PAST_ITS_ENDS)
    .rotateX(Math.PI / 2)
}

/** Style sheets write colours in ways that the 3D library can't read. */
function colorOf(element: Element): string {
  const { color } = getComputedStyle(element)
  const pen = new OffscreenCanvas(1, 1).getContext('2d')
  if (!pen) return HELD_COLOR
  pen.fillStyle = color
  pen.fillRect(0, 0, 1, 1)
  const [red, green, blue] = pen.getImageData(0, 0, 1, 1).data
  return `rgb(${red}, ${green}, ${blue})`
}

/** Not by the angles of the object: past a quarter turn they tell it in another way. */
const placeOf = ({ position, quaternion }: Object3D) => ({
  x: position.x,
  z: position.z,
  rotationY: MathUtils.radToDeg(2 * Math.atan2(quaternion.y, quaternion.w)),
})
