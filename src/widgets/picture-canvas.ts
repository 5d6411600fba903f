// A canvas that lies exactly over a picture and is drawn on with one finger. Places are shares of its
// width and height, so that they hold for the picture in any size.

import { followPointer } from './dom.ts'

export interface Place {
  x: number
  y: number
}

export const STROKE_COLOR = '#ff2f92'
export const STROKE_OUTLINE = 'rgba(0,0,0,0.55)'

interface Pen {
  down(place: Place): void
  move(place: Place): void
  /** The finger was lifted, or the system has taken its press away. */
  up(): void
  paint(context: CanvasRenderingContext2D, width: number, height: number): void
}

export function createPictureCanvas(canvas: HTMLCanvasElement, pen: Pen) {
  const context = canvas.getContext('2d') as CanvasRenderingContext2D
  let activePointer: number | null = null
  canvas.style.touchAction = 'none'

  function repaint() {
    context.clearRect(0, 0, canvas.width, canvas.height)
    pen.paint(context, canvas.width, canvas.height)
  }

  function press(event: PointerEvent) {
    if (activePointer !== null) return
    event.preventDefault()
    activePointer = event.pointerId
    followPointer(canvas, event.pointerId)
    pen.down(placeOf(event))
  }

  function drag(event: PointerEvent) {
    if (event.pointerId === activePointer) pen.move(placeOf(event))
  }

  function lift(event: PointerEvent) {
    if (event.pointerId !== activePointer) return
    activePointer = null
    pen.up()
  }

  function placeOf({ clientX, clientY }: PointerEvent): Place {
    const { left, top, width, height } = canvas.getBoundingClientRect()
    if (width === 0 || height === 0) return { x: 0.5, y: 0.5 }
    return { x: share((clientX - left) / width), y: share((clientY - top) / height) }
  }

  const listeners = { pointerdown: press, pointermove: drag, pointerup: lift, pointercancel: lift }
  for (const [type, listener] of Object.entries(listeners))
    canvas.addEventListener(type, listener as EventListener)

  return {
    repaint,
    /** Call it after the canvas has become visible or its picture has loaded. */
    resize() {
      const sharpness = globalThis.devicePixelRatio || 1
      const { width, height } = canvas.getBoundingClientRect()
      const pixels = (length: number) => Math.max(1, Math.round(length * sharpness))
      if (canvas.width !== pixels(width)) canvas.width = pixels(width)
      if (canvas.height !== pixels(height)) canvas.height = pixels(height)
      repaint()
    },
    destroy() {
      for (const [type, listener] of Object.entries(listeners))
        canvas.removeEventListener(type, listener as EventListener)
    },
  }
}

const share = (value: number) => Math.min(1, Math.max(0, value))

/** Places kept by somebody else: what is no number counts as 0. */
export const readPlace = ({ x, y }: Partial<Record<'x' | 'y', unknown>>): Place => ({
  x: Number(x) || 0,
  y: Number(y) || 0,
})
