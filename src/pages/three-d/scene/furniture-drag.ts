// Moving furniture in the scene: pulled by the piece itself, or by the handles of the selected one. On its
// way only its group moves; the design changes once, when it is let go.

import type { ProjectItem } from '../../../core/furniture-shapes/types.ts'
import type { ItemPlace } from '../../../core/three-d-project/index.ts'
import { type DragPlane, dragPlane, pointOnDragPlane } from '../../../core/three-d-room/index.ts'
import type { View } from '../../../scene/view/index.ts'
import { beginningOf } from '../../../widgets/second-press.ts'
import { HASTY_MS } from '../../../widgets/second-tap.ts'
import { cameraInputBlocked, lock } from '../activity.ts'
import { isDrawerShut } from '../drawer.ts'
import { dropItem, selectItem, slidingItem, takeItem } from '../editing/index.ts'
import { state } from '../state.ts'
import type { SceneCamera } from './camera.ts'
import type { ShownFurniture } from './furniture.ts'
import { createHandles, type Pointer } from './handles.ts'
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
  /** Why what stood typed in the item's form was refused; may be empty. */
  refusal: string
  unlock(): void
}

/** A shorter way is the unrest of a click. */
const STARTS_AT_PX = 5

interface Options {
  view: View
  camera: SceneCamera
  furniture: ShownFurniture
  picking: Picking
}

export function createFurnitureDrag({ view, camera, furniture, picking }: Options) {
  const canvas = view.renderer.domElement
  const handles = createHandles(view, furniture, () => {
    drop()
    camera.halt()
  })
  let drag: Drag | null = null
  let formTimer: ReturnType<typeof setTimeout> | undefined

  function press(event: PointerEvent) {
    clearTimeout(formTimer)
    const isFree = state.work.mode === 'orbit' && !cameraInputBlocked()
    if (!isFree || event.button !== 0 || !event.isPrimary) return
    const hit = picking.itemAt(event)
    const item = state.design.obstacles.find(({ id }) => id === hit?.id)
    handles.fitTo(pointerOf(event, item))
    if (!hit || !item || handles.isHovered()) return
    camera.halt()
    drag = {
      pointerId: event.pointerId,
      isTouch: event.pointerType === 'touch',
      pressedAt: { x: event.clientX, y: event.clientY },
      plane: dragPlane(hit.direction, hit.point),
      offset: { x: item.x - hit.point.x, z: item.z - hit.point.z },
      item,
      pulledTo: item,
      hasMoved: false,
      refusal: '',
      unlock: () => {},
    }
    // Whoever follows the lock asks about the drag.
    drag.unlock = lock('drag')
  }

  function move(event: PointerEvent) {
    if (event.pointerId !== drag?.pointerId) return
    const { pressedAt, plane } = drag
    const way = Math.hypot(event.clientX - pressedAt.x, event.clientY - pressedAt.y)
    if (!drag.hasMoved) {
      if (way < STARTS_AT_PX) return
      start(drag)
    }
    const { origin, direction } = picking.rayAt(event)
    const point = pointOnDragPlane(origin, direction, plane)
    if (!point) return
    drag.pulledTo = { x: point.x + drag.offset.x, z: point.z + drag.offset.z }
    drag.item = slidingItem(drag.item, drag.pulledTo)
    furniture.move(drag.item)
    view.invalidate()
  }

  /** The drag starts from the place that was typed into the item's form, if there is one. */
  function start(begun: Drag) {
    const { id, x, z } = begun.item
    begun.hasMoved = true
    canvas.style.cursor = 'grabbing'
    if (id !== state.screen.selectedItemId) selectItem(id, { opensForm: false })
    const { item = begun.item, refusal } = takeItem(id)
    const offset = { x: begun.offset.x + item.x - x, z: begun.offset.z + item.z - z }
    Object.assign(begun, { item, pulledTo: item, refusal, offset })
  }

  function release(event: PointerEvent) {
    handles.fitTo('mouse') // A mouse may come next, and looks for them before it presses.
    // The device took the finger for a palm, or for its own gesture.
    if (event.type === 'pointercancel') return cancel()
    if (event.pointerId !== drag?.pointerId) return
    const { item, pulledTo, hasMoved, refusal, isTouch } = drag
    drop()
    if (hasMoved) dropItem(item, pulledTo, refusal)
    else if ((beginningOf(event) ?? canvas) === canvas) choose(item.id, isTouch || isDrawerShut())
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

  /** A second press must not land in the drawer that the first one has opened. */
  function choose(id: string, mayBeFirst: boolean) {
    if (id !== state.screen.selectedItemId) selectItem(id, { opensForm: !mayBeFirst })
    if (!mayBeFirst) return
    formTimer = setTimeout(() => {
      if (id === state.screen.selectedItemId) selectItem(id)
    }, HASTY_MS)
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

function pointerOf({ pointerType }: PointerEvent, item?: ProjectItem): Pointer {
  if (pointerType !== 'touch') return 'mouse'
  return item && item.id !== state.screen.selectedItemId ? 'finger on another piece' : 'finger'
}
