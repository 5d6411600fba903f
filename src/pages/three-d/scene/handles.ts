// The handles of the selected piece of furniture: arrows to move it along the floor, or a ring to turn it.

import {
  BufferGeometry,
  CylinderGeometry,
  MathUtils,
  Mesh,
  type Object3D,
  TorusGeometry,
} from 'three'
import {
  TransformControls,
  TransformControlsGizmo,
  TransformControlsPlane,
} from 'three/addons/controls/TransformControls.js'
import type { ProjectItem } from '../../../core/furniture-shapes/types.ts'
import type { ItemPlace } from '../../../core/three-d-project/index.ts'
import type { View } from '../../../scene/view/index.ts'
import { lock } from '../activity.ts'
import { constrainedItem, dropItem, takeItem } from '../editing/index.ts'
import { selectedItem } from '../facts.ts'
import { state } from '../state.ts'
import type { ShownFurniture } from './furniture.ts'

/** Of a handle under the pointer; all others have the colour that the page gives the scene's canvas. */
const HELD_COLOR = '#172033'
/** Where the controls catch their ring, in a measure of theirs that is this share of the picture's height. */
const RING = { from: 0.4, to: 0.6, measure: 1.9 / 8 }
/** Only the ring's nearer half is drawn. A finger that aims at an end of the line catches it so much farther round. */
const PAST_ITS_ENDS = Math.PI / 12
/** How far outside the ring's line a finger still catches it, however small the scene over an open drawer is. */
const RING_REACH_PX = 16
/** Arrows as the controls draw them, in the measure of the ring; on the farther side of the piece only their heads. */
const ARROW = { head: 0.5, tip: 0.6, radius: 0.04 }

/** Nothing is caught there. */
const NOWHERE = new BufferGeometry()

/** A mouse aims at what is drawn, and so does a finger that lies on another piece: else it means that piece. */
export type Pointer = 'mouse' | 'finger' | 'finger on another piece'

interface Held {
  /** As it was when it was grabbed: the controls count from there. */
  grabbed: ProjectItem
  /** The same once what stood typed in its form has been applied. */
  from: ProjectItem
  /** As it stands now; the design still has it where it was. */
  item: ProjectItem
  pulledTo: ItemPlace | null
  /** Why what stood typed in the item's form was refused; may be empty. */
  refusal: string
  unlock(): void
}

/** The handles win over a direct pull, unless a finger pulls the item itself. */
export function createHandles(view: View, furniture: ShownFurniture, takeOver: () => void) {
  const controls = new TransformControls(view.camera, view.renderer.domElement)
  const shown = controls.getHelper()
  const [gizmo] = shown.children.filter((part) => part instanceof TransformControlsGizmo)
  const [plane] = shown.children.filter((part) => part instanceof TransformControlsPlane)
  const ring = gizmo?.picker.rotate.getObjectByName('Y') as Mesh
  const catchers = (gizmo?.picker.translate.children ?? [])
    .filter((part) => part instanceof Mesh)
    .map((part) => ({ part, shapes: shapesOf(part) }))
  let held: Held | null = null
  fitTo('mouse')
  view.scene.add(shown)
  controls.addEventListener('change', view.invalidate)
  controls.addEventListener('objectChange', constrain)
  // The controls measure the hand's way on a plane through the piece, which they lay anew with each frame. A finger
  // comes down before the frame for its handle; and a typed place would move the plane, and so change the way.
  controls.addEventListener('axis-changed', () => shown.updateMatrixWorld())
  controls.addEventListener('dragging-changed', ({ value }) => {
    if (plane) plane.matrixAutoUpdate = !value
    if (value) hold()
    else release()
  })

  /** Call it before the controls look what lies under the pointer. */
  function fitTo(pointer: Pointer) {
    const reach = RING_REACH_PX / (RING.measure * view.renderer.domElement.clientHeight)
    ring.geometry = ringShape(pointer === 'finger' ? reach : 0)
    for (const { part, shapes } of catchers) part.geometry = shapes[pointer]
  }

  function hold() {
    const item = selectedItem()
    takeOver()
    if (!item) return
    const start = { grabbed: item, from: item, item, pulledTo: null, refusal: '' }
    held = { ...start, unlock: lock('gizmo') }
  }

  function constrain() {
    if (!held || !controls.object) return
    const { x, z, rotationY } = placeOf(controls.object)
    if (!held.pulledTo) {
      const { item = held.item, refusal } = takeItem(held.item.id)
      Object.assign(held, { item, from: item, refusal })
    }
    const { from, grabbed, item } = held
    // Only the place, or only the turn, is the hand's: all else is as it was typed.
    held.pulledTo =
      controls.mode === 'rotate'
        ? { x: item.x, z: item.z, rotationY: from.rotationY + (rotationY - grabbed.rotationY) }
        : { x: from.x + (x - grabbed.x), z: from.z + (z - grabbed.z) }
    held.item = constrainedItem(held.item, held.pulledTo)
    furniture.move(held.item)
  }

  function release() {
    const last = held
    held = null
    last?.unlock()
    if (last?.pulledTo) dropItem(last.item, last.pulledTo, last.refusal)
  }

  /** The controls know no cancelled touch: they would hold the item until the next one, and drop it there. */
  function cancel() {
    if (!held) return
    held.pulledTo = null
    controls.pointerUp(null)
    const item = selectedItem()
    if (item) furniture.move(item)
  }

  /** Asks for no frame: the controls do so by themselves for whatever changes. */
  function show() {
    const { selectedItemId, transformMode } = state.screen
    // A walker gets no handles: they are drawn over everything, and arrows in the wall could not be pulled.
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
    /** Whether the pointer is over a handle. A finger has no way of being there before it presses. */
    isHovered: () => controls.enabled && controls.axis !== null,
    fitTo,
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

/** `reach` widens the ring only outwards: within it lies the piece, which is pulled itself. */
function ringShape(reach: number): TorusGeometry {
  const width = Math.max(RING.to, 0.5 + reach) - RING.from
  const arc = Math.PI + 2 * PAST_ITS_ENDS
  return new TorusGeometry(RING.from + width / 2, width / 2, 4, 24, arc)
    .rotateZ(-PAST_ITS_ENDS)
    .rotateX(Math.PI / 2)
}

/** Where an arrow is caught, or the square between two of them, which moves the piece freely. */
function shapesOf({ name, geometry }: Mesh): Record<Pointer, BufferGeometry> {
  const isArrow = name === 'X' || name === 'Z'
  const drawn = isArrow ? arrowShape(name, geometry) : null
  return { mouse: drawn ?? geometry, finger: geometry, 'finger on another piece': drawn ?? NOWHERE }
}

function arrowShape(axis: 'X' | 'Z', wide: BufferGeometry): BufferGeometry {
  wide.computeBoundingSphere()
  const isWhole = Number(wide.boundingSphere?.center[axis === 'X' ? 'x' : 'z']) > 0
  const [from, to] = isWhole ? [0, ARROW.tip] : [-ARROW.tip, -ARROW.head]
  const shape = new CylinderGeometry(ARROW.radius, ARROW.radius, to - from, 8)
  shape.translate(0, (from + to) / 2, 0)
  return axis === 'X' ? shape.rotateZ(-Math.PI / 2) : shape.rotateX(Math.PI / 2)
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

/** The turn is not taken from the object's angles: past a quarter turn they tell it in another way. */
const placeOf = ({ position, quaternion }: Object3D) => ({
  x: position.x,
  z: position.z,
  rotationY: MathUtils.radToDeg(2 * Math.atan2(quaternion.y, quaternion.w)),
})
