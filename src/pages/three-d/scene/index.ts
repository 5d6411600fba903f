// The scene of the project editor: puts its parts together and answers what the page may ask of it.

import { ACESFilmicToneMapping, Color, PerspectiveCamera } from 'three'
import type { PhotoCamera } from '../../../core/three-d-project/types.ts'
import { dayLights } from '../../../scene/day-lights.ts'
import { createView } from '../../../scene/view/index.ts'
import { isLocked } from '../activity.ts'
import { projectRoom, selectedItem } from '../facts.ts'
import type { CameraPreset, EditorScene } from '../scene-port.ts'
import { state } from '../state.ts'
import { createSceneCamera } from './camera.ts'
import { wireCameraInput } from './camera-input.ts'
import { createFurnitureDrag } from './furniture-drag.ts'
import { drawCeilingOver } from './overlay-frame.ts'
import { createPicking } from './picking.ts'
import { cameraPreset, itemsInTheWay, type Picture } from './presets.ts'
import { createSceneRoom } from './room.ts'
import { createWalk } from './walk.ts'
import { createHeld, wireWalkInput } from './walk-input.ts'

/** Of the distance that shows the whole room: whoever has come nearer wants to see a part of it. */
const NEAR = 0.9

/** The last view of the whole room, or of its ceiling, as it was shown, and for which width by height. */
interface Fitted {
  preset: CameraPreset
  view: PhotoCamera
  distance: number
  aspect: number
  /** Whoever is no farther away looks at a part of the room, whatever shape the scene has got since. */
  near: number
}

let windowShape = { width: 0, isUpright: false }

/** A phone's keyboard makes the window lower, but not narrower: the ceiling must not turn for whoever types. */
function isWindowUpright(): boolean {
  const { innerWidth: width, innerHeight: height } = window
  if (width !== windowShape.width) windowShape = { width, isUpright: width < height }
  return windowShape.isUpright
}

export function startScene(container: HTMLElement): EditorScene {
  let photo: { aspect: number; draw(): void } | null = null
  let fitted: Fitted | null = null

  const view = createView({
    container,
    maxPixelRatio: 2,
    camera: new PerspectiveCamera(42, 1, 0.1, 100),
    // Snapshots read the canvas after its frame.
    renderer: { preserveDrawingBuffer: true },
    aspect: () => photo?.aspect ?? null,
    frame(draw, time) {
      const isHeld = walk.tick(time)
      fitRoom()
      const isTurning = !walk.isWalking() && camera.turn()
      if (photo) photo.draw()
      else {
        const isInside = room.openTowards(view.camera)
        container.classList.toggle('is-inside-room', isInside)
        // A walk keeps out of furniture by itself.
        const wish = { room: projectRoom() }
        room.furniture.hide(walk.isWalking() ? [] : itemsInTheWay(null, camera.camera(), wish))
        draw()
      }
      return isTurning || isHeld
    },
    onPause: () => walk.stop(),
  })
  view.renderer.toneMapping = ACESFilmicToneMapping
  view.renderer.toneMappingExposure = 1.08
  view.scene.background = new Color('#e8edf2')
  view.scene.add(...dayLights())

  const room = createSceneRoom(view)
  const camera = createSceneCamera(view, {
    ceilingOver: (place) =>
      walk.isWalking() ? (room.walkSpace()?.ceilingAround(place) ?? null) : null,
  })
  const held = createHeld()
  const walk = createWalk({ view, camera, room, heldActions: held.actions, letGo: held.letGo })
  const picking = createPicking(view, room.root)
  const furniture = createFurnitureDrag({ view, camera, furniture: room.furniture, picking })
  const { followActivity } = wireCameraInput({ view, camera, picking, furniture, walk })
  wireWalkInput(view, walk, held, camera.showReadouts)

  const presetOf = (preset: CameraPreset, picture: Picture) => {
    const { fixturePositions, lightLines } = state.design
    const lamps = [...fixturePositions, ...lightLines]
    return cameraPreset(preset, { room: projectRoom(), item: selectedItem(), lamps, ...picture })
  }

  /** The box of the scene changes with the drawer; a view of the whole room goes on showing all of it. */
  function fitRoom() {
    if (!fitted) return
    const { preset, view: shown, aspect } = fitted
    // A photo or a walk leads the camera to where it must stay.
    if (photo || walk.isWalking()) {
      if (!camera.isAt(shown)) fitted = null
    } else if (aspect !== view.camera.aspect) {
      if (camera.isAt(shown)) showFitted(preset)
      else if (preset === 'general') fitTurned(fitted)
      else fitted = null
    }
  }

  /** Whoever has turned the room by hand keeps its direction, and whoever has come near all of the view. */
  function fitTurned({ distance: usualBefore, near }: Fitted) {
    const turned = camera.camera()
    const distance = camera.distance()
    const whole = showFitted('general')
    camera.setCamera(turned)
    if (distance > near) camera.goBack(whole.distance / usualBefore)
    else whole.near = Math.max(whole.near, 1.001 * distance) // Measured again, it is never quite the same.
  }

  function showFitted(preset: CameraPreset): Fitted {
    const { aspect } = view.camera
    // Below the ceiling of a hall the lens is wider than a hand would choose.
    const next = presetOf(preset, { aspect, isUpright: isWindowUpright() })
    camera.setCamera(next, { isCalibrated: preset === 'ceiling' })
    const distance = camera.distance()
    const shown = { preset, aspect, view: camera.camera(), distance, near: NEAR * distance }
    fitted = preset === 'detail' ? null : shown
    return shown
  }

  function showPreset(preset: CameraPreset): boolean {
    if (isLocked('capture', 'publish')) return false
    walk.leave()
    showFitted(preset)
    view.arrive()
    state.page.bridge?.ui?.setView(preset)
    return true
  }

  return {
    frame: view.invalidate,
    follow(design, previous) {
      const isFirst = room.isEmpty()
      room.follow(design, previous)
      furniture.handles.show()
      if (isFirst) showPreset('general')
      walk.stayInside()
    },
    get fixturesReady() {
      return room.fixturesReady()
    },

    showPreset,
    leaveWalk: walk.leave,
    camera: camera.camera,
    setCamera(...values) {
      fitted = null
      camera.setCamera(...values)
    },
    setFov(...values) {
      fitted = null
      camera.setFov(...values)
    },
    setRoll: camera.setRoll,
    setHeight(metres) {
      if (isLocked('capture', 'publish', 'drag', 'gizmo')) camera.showReadouts()
      else if (walk.isWalking()) walk.rise(metres)
      else {
        fitted = null
        camera.setHeight(metres)
      }
    },
    matchPhoto(next) {
      photo = next
      view.resize()
    },

    showSelection: furniture.handles.show,

    still(read, { size = view.fullSize(), preset, isOpened = false } = {}) {
      const { width, height } = size
      const draw = () => {
        // From inside nothing is hidden, but beside a corner sofa the camera stands behind the wall.
        room.openTowards(view.camera)
        return view.still(width, height, read)
      }
      const lent = preset && presetOf(preset, { aspect: width / height, isForClient: !isOpened })
      const wish = { room: projectRoom(), item: selectedItem() }
      // The next frame brings them back.
      if (lent) room.furniture.hide(itemsInTheWay(preset, lent, wish))
      furniture.handles.setShown(false)
      try {
        return lent ? camera.lend(lent, draw) : draw()
      } finally {
        furniture.handles.setShown(true)
      }
    },

    drawCeilingOver: (photo, options) => drawCeilingOver(photo, options, room.models),

    followActivity,
    setActive: (isActive) => view.setActive(isActive),
    dispose() {
      furniture.handles.dispose()
      camera.dispose()
      view.dispose()
    },
  }
}
