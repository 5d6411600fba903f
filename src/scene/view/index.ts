// A canvas with its renderer, camera and loop: what the project editor and the client's viewer have in
// common. It knows nothing of rooms; the page says what to draw and owns what it added.

import {
  type Object3D,
  PerspectiveCamera,
  Scene,
  SRGBColorSpace,
  Vector2,
  WebGLRenderer,
  type WebGLRendererParameters,
} from 'three'
import { disposeTree } from '../disposal.ts'
import { releasePictures } from '../surfaces.ts'
import { createPixelRatio } from './pixel-ratio.ts'
import { createRenderLifecycle } from './render-lifecycle.ts'
import { createShownPicture } from './shown-picture.ts'

interface ViewOptions {
  container: HTMLElement
  maxPixelRatio: number
  camera?: PerspectiveCamera
  renderer?: WebGLRendererParameters
  /**
   * One turn of the loop: moves what moves, then draws, or leaves it when nobody would see the picture.
   * True while the view goes on moving.
   */
  frame?(draw: Draw, time: number): boolean
  /** How long the loop runs on after the last `invalidate` or `wake`. */
  afterFramesMs?: number
  /** Width by height, where the picture must not follow its container. */
  aspect?(): number | null
  /** The loop was stopped: drop held keys and running tours. */
  onPause?(): void
  /**
   * The graphics memory is empty again. Meshes and pictures come back by themselves; draw anew what was
   * drawn on the card, such as mirrors.
   */
  onRestored?(): void
}

/** Answers whether there was anything to draw. `isNew`: something of which `invalidate` was not told. */
export type Draw = (isNew?: boolean) => boolean

export type View = ReturnType<typeof createView>

const RESTED_AFTER_MS = 200
const drawOnce = (draw: Draw) => {
  draw()
  return false
}

export function createView({
  container,
  maxPixelRatio,
  camera = new PerspectiveCamera(60, 1, 0.1, 100),
  renderer: parameters,
  frame: runFrame = drawOnce,
  afterFramesMs = 0,
  aspect = () => null,
  onPause = () => {},
  onRestored = () => {},
}: ViewOptions) {
  const scene = new Scene()
  const renderer = new WebGLRenderer({ antialias: true, ...parameters })
  const canvas = renderer.domElement
  const fullRatio = Math.min(window.devicePixelRatio || 1, maxPixelRatio)
  const ratio = createPixelRatio(fullRatio)
  const picture = createShownPicture(camera)
  const retired: Object3D[] = []
  /** Counts for the last frame, with the mirrors and shadows that were drawn for it. */
  const figures = { frames: 0, calls: 0, triangles: 0, ms: 0 }
  let isRunning = false
  let isResized = false
  let turnedAt: number | null = null
  /** How long the last picture took: the longest wait for a turn since then. Null: it was drawn at rest. */
  let pictureMs: number | null = null
  /** Since the last picture nothing has changed for a while. */
  let isResting = true
  let runsUntil = 0
  let restTimer: ReturnType<typeof setTimeout> | undefined

  renderer.outputColorSpace = SRGBColorSpace
  renderer.info.autoReset = false
  renderer.setPixelRatio(ratio.current())
  container.prepend(canvas)

  function draw(isNew = false): boolean {
    const isLasting = isAtRest()
    const isOther = isNew || picture.isOutdated()
    if (isLasting) {
      ratio.rested()
      pictureMs = null
    } else if (isOther) ratio.moved(pictureMs, picture.hasMoved())
    const isOtherSize = renderer.getPixelRatio() !== ratio.current()
    if (!isOther && !isOtherSize) return false
    if (isResized) applySize()
    if (isOtherSize) renderer.setPixelRatio(ratio.current())
    drawAtOnce()
    picture.drawn()
    if (!isLasting) pictureMs = 0
    isResting = false
    clearTimeout(restTimer)
    restTimer = setTimeout(rest, RESTED_AFTER_MS)
    return true
  }

  /** Whether the next picture will stay, and may take its time. */
  const isAtRest = () => isResting && !picture.hasMoved()

  function rest() {
    isResting = true
    lifecycle.invalidate()
  }

  function drawAtOnce() {
    const start = performance.now()
    renderer.render(scene, camera)
    figures.frames += 1
    figures.calls = renderer.info.render.calls
    figures.triangles = renderer.info.render.triangles
    figures.ms = performance.now() - start
    renderer.info.reset()
    freeRetired()
    if (window.KORVANT_DEBUG_UI) showFigures()
  }

  function showFigures() {
    const { geometries, textures } = renderer.info.memory
    const shaders = renderer.info.programs?.length ?? 0
    const shown = { ...figures, ms: Math.round(figures.ms), geometries, textures, shaders }
    for (const [name, value] of Object.entries(shown)) canvas.dataset[name] = String(value)
  }

  const lifecycle = createRenderLifecycle({
    canvas,
    draw(time) {
      isRunning = true
      if (turnedAt !== null && pictureMs !== null) pictureMs = Math.max(pictureMs, time - turnedAt)
      const { frames } = figures
      const isMoving = runFrame(draw, time) || performance.now() < runsUntil
      // The turn after a picture tells how long that one took.
      const goesOn = isMoving || figures.frames > frames
      turnedAt = goesOn ? time : null
      if (!isMoving) freeRetired() // A page that skips its drawing would keep them for good.
      return goesOn
    },
    onPause() {
      isRunning = false
      turnedAt = null
      pictureMs = null
      isResting = true
      picture.forget()
      clearTimeout(restTimer)
      freeRetired()
      onPause()
    },
  })
  // The library's own listener was first, so its state is whole again when this one runs.
  lifecycle.listen(canvas, 'webglcontextrestored', onRestored)

  /** Call it when something looks different. */
  function invalidate() {
    picture.change()
    wake()
  }

  /** Call it after a touch, or when the camera may move: the loop finds out whether there is anything to draw. */
  function wake() {
    runsUntil = performance.now() + afterFramesMs
    lifecycle.invalidate()
  }

  /** Call it when the camera was put where it will stay: the next picture is a fine one. */
  function arrive() {
    isResting = true
    picture.forget()
    wake()
  }

  /**
   * Takes a built group away and frees it after the next frame. Freed before its successor is drawn,
   * it would take the compiled shaders along, and each step of a slider would compile them anew.
   */
  function retire(object: Object3D) {
    object.removeFromParent()
    retired.push(object)
    if (isRunning) invalidate()
    else freeRetired() // A loop that stands still draws no frame that would free it.
  }

  function freeRetired() {
    for (const object of retired.splice(0)) disposeTree(object)
  }

  /** A canvas of another size is empty, so it takes that size right before it is drawn. */
  function applySize() {
    isResized = false
    const { clientWidth: width, clientHeight: height } = container
    if (width && height) renderer.setSize(width, height, false)
  }

  function resize() {
    const { clientWidth: width, clientHeight: height } = container
    if (!width || !height) return
    isResized = true
    camera.aspect = aspect() ?? width / height
    camera.updateProjectionMatrix()
    invalidate()
  }
  const observer = new ResizeObserver(resize)
  observer.observe(container)
  resize()
  applySize()

  /**
   * Borrows the canvas for one picture of a fixed size and gives everything back as it was. `read` runs
   * in the same turn: later the browser may have emptied the canvas.
   */
  function still<Result>(
    width: number,
    height: number,
    read: (canvas: HTMLCanvasElement) => Result,
  ): Result {
    const { aspect: usualAspect } = camera
    const usualSize = renderer.getSize(new Vector2())
    const setSize = (size: Vector2, pixelRatio: number, pictureAspect: number) => {
      renderer.setDrawingBufferSize(size.x, size.y, pixelRatio)
      camera.aspect = pictureAspect
      camera.updateProjectionMatrix()
    }
    try {
      setSize(new Vector2(width, height), 1, width / height)
      drawAtOnce()
      return read(canvas)
    } finally {
      setSize(usualSize, ratio.current(), usualAspect)
      invalidate()
    }
  }

  /** While somebody keeps the pictures, the canvas has its full size, however slowly they come. */
  function keepPictures(isOn: boolean) {
    ratio.keep(isOn)
    if (renderer.getPixelRatio() === ratio.current()) return
    renderer.setPixelRatio(ratio.current())
    drawAtOnce() // A canvas of another size is empty, and the next frame of a tour comes later.
  }

  /** Of the canvas at rest, in pixels. */
  function fullSize() {
    if (isResized) applySize()
    const { x, y } = renderer.getSize(new Vector2()).multiplyScalar(fullRatio).floor()
    return { width: x, height: y }
  }

  function dispose() {
    lifecycle.dispose()
    observer.disconnect()
    for (const object of [scene, ...retired.splice(0)]) disposeTree(object)
    releasePictures()
    renderer.dispose()
    // Browsers allow a page few contexts, and take the oldest away for a new one.
    renderer.forceContextLoss()
    canvas.remove()
  }

  return {
    ...lifecycle,
    invalidate,
    wake,
    arrive,
    isAtRest,
    changes: picture.changes,
    keepPictures,
    scene,
    camera,
    renderer,
    figures,
    resize,
    retire,
    still,
    fullSize,
    dispose,
  }
}
