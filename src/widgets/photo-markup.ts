// Draws on a photo where a line of light runs and where lamps hang. Whoever makes a picture of the room
// gets the photo with these marks as a second one, so colours and sizes are part of the request.

import { PHOTO_LIMITS } from '../core/photo-limits.ts'
import { fieldsOf, listOf } from '../core/unknown-values.ts'
import {
  createPictureCanvas,
  type Place,
  readPlace,
  STROKE_COLOR,
  STROKE_OUTLINE,
} from './picture-canvas.ts'

export { STROKE_COLOR, STROKE_OUTLINE }

interface Stroke {
  type: 'stroke'
  points: Place[]
}
/** Points are numbered in the order of the list. */
export type PhotoMarkupAction = Stroke | ({ type: 'point' } & Place)

export type MarkupMode = 'line' | 'point'

export type PhotoMarkupTool = ReturnType<typeof createPhotoMarkupTool>

export function createPhotoMarkupTool(canvas: HTMLCanvasElement) {
  let actions: PhotoMarkupAction[] = []
  /** The stroke under the finger; it stands in the list already. */
  let growing: Stroke | null = null
  let mode: MarkupMode = 'line'
  let notify = () => {}

  const surface = createPictureCanvas(canvas, {
    down(place) {
      growing = mode === 'line' ? { type: 'stroke', points: [place] } : null
      actions.push(growing ?? { type: 'point', ...place })
      surface.repaint()
      if (!growing) notify()
    },
    move(place) {
      if (!growing || mode !== 'line') return
      growing.points.push(place)
      surface.repaint()
    },
    up() {
      if (!growing) return
      if (!isDrawn(growing)) actions = actions.filter((action) => action !== growing)
      growing = null
      notify()
    },
    paint: (context, width, height) => paintMarkup(context, actions, width, height),
  })

  function change(next: PhotoMarkupAction[]) {
    actions = next
    growing = null
    surface.repaint()
  }

  return {
    setMode(next: MarkupMode) {
      mode = next === 'point' ? 'point' : 'line'
    },
    getMode: () => mode,
    undo() {
      change(actions.slice(0, -1))
      notify()
    },
    clear() {
      change([])
      notify()
    },
    hasMarkup: () => actions.some(isDrawn),
    getActions: () => structuredClone(actions),
    setActions: (next: unknown) => change(listOf(next).map(readAction)),
    resize: surface.resize,
    /** Called after a point, a stroke, `undo` and `clear`; not while a stroke grows. */
    onChange(listener: () => void) {
      notify = listener
    },
    /** The photo with the marks as a PNG; null when nothing is drawn or the photo is not there yet. */
    exportMarkupDataUrl(image: HTMLImageElement, { maxDimension = PHOTO_LIMITS.markupSide } = {}) {
      const [width, height] = [
        image.naturalWidth || image.width,
        image.naturalHeight || image.height,
      ]
      if (!width || !height || !actions.some(isDrawn)) return null
      const scale = Math.min(1, maxDimension / Math.max(width, height))
      const sheet = document.createElement('canvas')
      sheet.width = Math.max(1, Math.round(width * scale))
      sheet.height = Math.max(1, Math.round(height * scale))
      const context = sheet.getContext('2d') as CanvasRenderingContext2D
      context.drawImage(image, 0, 0, sheet.width, sheet.height)
      paintMarkup(context, actions, sheet.width, sheet.height)
      return sheet.toDataURL('image/png')
    },
    destroy: surface.destroy,
  }
}

const isDrawn = (action: PhotoMarkupAction) => action.type === 'point' || action.points.length > 1

function readAction(action: unknown): PhotoMarkupAction {
  const fields = fieldsOf(action)
  if (fields.type !== 'stroke') return { type: 'point', ...readPlace(fields) }
  return { type: 'stroke', points: listOf(fields.points).map(fieldsOf).map(readPlace) }
}

/** Lamps lie above all lines. */
function paintMarkup(
  context: CanvasRenderingContext2D,
  actions: readonly PhotoMarkupAction[],
  width: number,
  height: number,
) {
  context.lineCap = 'round'
  context.lineJoin = 'round'
  const lineWidth = Math.max(2, 0.007 * width)
  for (const action of actions)
    if (action.type === 'stroke' && isDrawn(action)) {
      context.beginPath()
      for (const { x, y } of action.points) context.lineTo(x * width, y * height)
      outline(context, lineWidth + 2, STROKE_OUTLINE)
      outline(context, lineWidth, STROKE_COLOR)
    }
  const lamps = actions.filter((action) => action.type === 'point')
  for (const [index, { x, y }] of lamps.entries())
    paintLamp(context, { x: x * width, y: y * height }, Math.max(11, 0.02 * width), index + 1)
}

function outline(context: CanvasRenderingContext2D, lineWidth: number, strokeStyle: string) {
  Object.assign(context, { lineWidth, strokeStyle })
  context.stroke()
}

function paintLamp(
  context: CanvasRenderingContext2D,
  { x, y }: Place,
  radius: number,
  number: number,
) {
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.fillStyle = STROKE_COLOR
  context.fill()
  outline(context, Math.max(2, 0.18 * radius), STROKE_OUTLINE)
  context.fillStyle = '#ffffff'
  context.font = `700 ${Math.round(1.05 * radius)}px sans-serif`
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  context.fillText(String(number), x, y + 0.04 * radius)
}
