// What is seen while a photo is being matched: the photo, and over it the room as the scene's camera sees
// it. The scene's own canvas lies between them, unseen, and takes the hand that turns the camera.

import { photoPointFromNdc } from '../../../core/camera-solve/index.ts'
import { projector, viewOf } from '../../../core/camera-solve/projection.ts'
import type { Point3 } from '../../../core/catalog-model/types.ts'
import { ceilingAt } from '../../../core/three-d-project/index.ts'
import type { PhotoPoint } from '../../../core/three-d-project/types.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { projectRoom } from '../facts.ts'
import { state } from '../state.ts'
import { alignmentOf, referencePool, regionsOf } from './facts.ts'
import { drawDot, drawLetter, drawPaths, type Place } from './pen.ts'
import { type RoomLine, roomLines } from './room-lines.ts'

const TEXT = {
  ceiling: 'Бирюзовый — контур потолка',
  furniture: 'Оранжевый — мебель · жёлтый — свет',
  regions: 'Зелёный — защищённая зона (пиксели с фото)',
  points: 'Фиолетовый — клик по эталону · голубой — проекция текущей камерой',
}

const MAX_PIXEL_RATIO = 2
/** From how many to how many metres before the camera lines are drawn, as in the scene itself. */
const SEEN = { from: 0.1, to: 100 }

const LAMP = { radius: 6, fill: '#fff16a', stroke: '#8f7500' }
const REGION = { stroke: '#2ecc71', fill: 'rgba(46, 204, 113, 0.3)' }
const OPEN_REGION = { stroke: '#ffb020' }
const CLICK = { radius: 5, fill: '#a855f7', stroke: '#ffffff' }
const CLICK_ERROR = { color: 'rgba(255, 255, 255, 0.55)', width: 1 }
const LEGEND = { width: 300, line: 17, inset: 10, fill: 'rgba(5, 29, 45, 0.8)', color: '#e9fcff' }
/** A phone that is held upright, or on its side. */
const PHONE = '(max-width: 559px), (max-height: 500px)'

interface Box {
  left: number
  top: number
  width: number
  height: number
}

interface Layer {
  photo: HTMLImageElement
  canvas: HTMLCanvasElement
  pen: CanvasRenderingContext2D
}

let layer: Layer | null = null
let isShown = false
let press: (point: PhotoPoint) => void = () => {}

const sceneBox = () => byId('three-d-scene')

/** Called with each place on the photo that is pressed while something is being marked. */
export function onPhotoPress(callback: typeof press) {
  press = callback
}

function createLayer(): Layer {
  const photo = el('img', { className: 'photo-alignment-image', alt: '', ariaHidden: 'true' })
  const canvas = el('canvas', { className: 'photo-alignment-overlay', ariaHidden: 'true' })
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('The browser gives no canvas')
  let released: PointerEvent | null = null
  canvas.addEventListener('pointerup', (event) => {
    released = event
  })
  canvas.addEventListener('click', (event) => {
    const point = photoPointAt(exactPlace(event, released))
    if (point) press(point)
  })
  sceneBox().prepend(photo)
  sceneBox().append(canvas)
  return { photo, canvas, pen }
}

/** A click tells whole pixels only, each of them several of the photo's; the finger's release tells more. */
function exactPlace(click: MouseEvent, released: PointerEvent | null): MouseEvent {
  const isSame =
    released !== null &&
    Math.abs(released.clientX - click.clientX) <= 1 &&
    Math.abs(released.clientY - click.clientY) <= 1
  return isSame ? released : click
}

/** False: the file is no picture that this browser can show. */
export async function loadPhoto(address: string): Promise<boolean> {
  layer ??= createLayer()
  const { photo } = layer
  if (photo.src !== address) photo.src = address
  await photo.decode().catch(() => {}) // The width tells of a broken picture.
  return photo.naturalWidth > 0
}

/** Another photo is chosen: nothing may be measured on this one any more. */
export function dropPhoto() {
  layer?.photo.removeAttribute('src')
}

/** Width by height; null while no photo lies behind the scene. */
export function photoAspect(): number | null {
  const { naturalWidth = 0, naturalHeight = 0 } = layer?.photo.src ? layer.photo : {}
  return naturalWidth > 0 && naturalHeight > 0 ? naturalWidth / naturalHeight : null
}

/** Brings the scene level with the page's mode and tool. */
export function refreshLayer() {
  const { mode, photoTool } = state.work
  const isMatching = mode === 'photo'
  const { classList } = sceneBox()
  classList.toggle('is-photo-alignment', isMatching)
  classList.toggle('is-mask-mode', photoTool === 'mask')
  classList.toggle('is-reference-point-mode', photoTool === 'points')
  layer?.canvas.toggleAttribute('data-taps', photoTool === 'mask')
  const aspect = photoAspect()
  if (isMatching !== isShown)
    state.scene?.matchPhoto(isMatching && aspect ? { aspect, draw: drawLayer } : null)
  isShown = isMatching
  if (isMatching) state.scene?.frame()
}

// ---- Where the photo lies ----

/** A picture of these proportions in the middle of its box, whole. */
export function fittedBox(width: number, height: number, aspect: number): Box {
  const boxAspect = width / Math.max(height, 1)
  if (aspect > boxAspect) {
    const own = width / aspect
    return { left: 0, top: (height - own) / 2, width, height: own }
  }
  const own = height * aspect
  return { left: (width - own) / 2, top: 0, width: own, height }
}

function photoBox(): Box {
  const { clientWidth: width, clientHeight: height } = sceneBox()
  return fittedBox(width, height, photoAspect() ?? width / Math.max(height, 1))
}

/** Null for a click beside the photo. */
function photoPointAt({ clientX, clientY }: MouseEvent): PhotoPoint | null {
  const scene = sceneBox().getBoundingClientRect()
  const { left, top, width, height } = photoBox()
  if (width === 0 || height === 0) return null
  const x = (clientX - scene.left - left) / width
  const y = (clientY - scene.top - top) / height
  if (Math.min(x, y) < 0 || Math.max(x, y) > 1) return null
  return { x: Number(x.toFixed(4)), y: Number(y.toFixed(4)) }
}

// ---- Drawing ----

let drawn: { source: readonly unknown[]; lines: readonly RoomLine[]; lamps: Point3[] } | null = null

/** Kept until the next edit: only that changes the room's shapes, while the camera moves with every frame. */
function roomShapes() {
  const source = [state.design, state.stored.roomSpec]
  if (!drawn || source.some((member, index) => member !== drawn?.source[index])) {
    const room = projectRoom()
    const lamps = state.design.fixturePositions.map(({ x, z }) => ({
      x,
      z,
      y: ceilingAt(room, { x, z }),
    }))
    drawn = { source, lines: roomLines(room), lamps }
  }
  return drawn
}

/** The scene draws this in place of the room. */
function drawLayer() {
  const { clientWidth: width, clientHeight: height } = sceneBox()
  if (!layer || width === 0 || height === 0) return
  const { canvas, pen } = layer
  const ratio = Math.min(window.devicePixelRatio || 1, MAX_PIXEL_RATIO)
  const [wide, high] = [Math.round(width * ratio), Math.round(height * ratio)]
  if (canvas.width !== wide || canvas.height !== high)
    Object.assign(canvas, { width: wide, height: high })
  pen.setTransform(ratio, 0, 0, ratio, 0, 0)
  pen.clearRect(0, 0, width, height)

  const box = photoBox()
  const onPhoto = ({ x, y }: PhotoPoint): Place => ({
    x: box.left + x * box.width,
    y: box.top + y * box.height,
  })
  const project = roomProjection(onPhoto)
  if (!project) return
  const { lines, lamps } = roomShapes()
  const paths = lines.map(({ points, ...style }) => ({ ...style, places: points.map(project) }))
  drawPaths(pen, paths)
  for (const lamp of lamps) drawDot(pen, project(lamp), LAMP)
  const legend = [
    ...[TEXT.ceiling, TEXT.furniture],
    ...(drawRegions(pen, onPhoto) ? [TEXT.regions] : []),
    ...(drawClicks(pen, onPhoto, project) ? [TEXT.points] : []),
  ]
  // The list of points names corners by their letters.
  if (state.work.photoTool === 'points')
    for (const point of referencePool())
      if (point.letter) drawLetter(pen, project(point), point.letter)
  drawLegend(pen, box, legend)
}

/** Null for what the camera can't see. */
type Projection = (point: Point3) => Place | null

function roomProjection(onPhoto: (point: PhotoPoint) => Place): Projection | null {
  const aspect = photoAspect()
  if (!state.scene || !aspect) return null
  const project = projector(viewOf(state.scene.camera(), aspect))
  return (point) => {
    const seen = project(point)
    const isSeen = seen.depth >= SEEN.from && seen.depth <= SEEN.to
    return isSeen ? onPhoto(photoPointFromNdc(seen)) : null
  }
}

/** Answers whether the legend has to explain regions. */
function drawRegions(pen: CanvasRenderingContext2D, onPhoto: (point: PhotoPoint) => Place) {
  const regions = regionsOf(state.screen.photo)
  const isMarking = state.work.photoTool === 'mask'
  for (const { points } of regions) drawRegion(pen, points.map(onPhoto), REGION)
  if (isMarking) drawRegion(pen, state.screen.maskRegion.map(onPhoto), OPEN_REGION)
  return isMarking || regions.length > 0
}

/** The outline is closed when it has a filling. */
function drawRegion(
  pen: CanvasRenderingContext2D,
  places: readonly Place[],
  { stroke, fill }: { stroke: string; fill?: string },
) {
  if (places.length >= 2) {
    const outline = fill ? [...places, ...places.slice(0, 1)] : places
    drawPaths(pen, [{ places: outline, color: stroke, width: 2 }])
    if (fill) {
      pen.fillStyle = fill
      pen.fill()
    }
  }
  for (const place of places) drawDot(pen, place, { radius: 4, fill: stroke })
}

/**
 * Draws each click with a line to where this camera sees the corner: the longest line shows the wrong click. Answers
 * whether there are any clicks.
 */
function drawClicks(
  pen: CanvasRenderingContext2D,
  onPhoto: (point: PhotoPoint) => Place,
  project: Projection,
) {
  const { photo, referencePoints } = state.screen
  const clicks =
    state.work.photoTool === 'points'
      ? referencePoints
      : (alignmentOf(photo)?.referencePoints ?? [])
  const pool = clicks.length > 0 ? referencePool() : []
  for (const { targetId, point } of clicks) {
    const click = onPhoto(point)
    const corner = pool.find(({ id }) => id === targetId)
    const place = corner ? project(corner) : null
    if (place) {
      drawPaths(pen, [{ places: [click, place], ...CLICK_ERROR }])
      drawDot(pen, place, { radius: 4, stroke: '#22d3ee', width: 2 })
    }
    drawDot(pen, click, CLICK)
  }
  return clicks.length > 0
}

function drawLegend(pen: CanvasRenderingContext2D, box: Box, texts: readonly string[]) {
  pen.font = '12px system-ui, sans-serif'
  const widthOf = (text: string) => pen.measureText(text).width + 16
  const free = box.width - 2 * LEGEND.inset
  const lines = texts.flatMap((text) => (widthOf(text) > free ? text.split(' · ') : [text]))
  const width = Math.max(LEGEND.width, ...lines.map(widthOf))
  const height = LEGEND.line * (lines.length + 1)
  const left = box.left + LEGEND.inset
  // On a phone the legend would hide the very corners that are looked for: it goes above the photo, or away.
  const isInTheWay = width > box.width / 2 && matchMedia(PHONE).matches
  if (isInTheWay && box.top < height) return
  const top = isInTheWay ? box.top - height : box.top + LEGEND.inset
  pen.fillStyle = LEGEND.fill
  pen.fillRect(left, top, width, height)
  pen.fillStyle = LEGEND.color
  lines.forEach((line, index) => {
    pen.fillText(line, left + 8, top + LEGEND.line * (index + 1))
  })
}
