// Selects one rectangle of a picture by dragging over it.

import { fieldsOf, listOf } from '../core/unknown-values.ts'
import {
  createPictureCanvas,
  type Place,
  readPlace,
  STROKE_COLOR,
  STROKE_OUTLINE,
} from './picture-canvas.ts'

export { STROKE_COLOR, STROKE_OUTLINE }
export const FILL_COLOR = 'rgba(255,47,146,0.22)'
/** A smaller rectangle is a slip of the finger. */
export const MIN_RELATIVE_SIDE = 0.02

/** Four corners, clockwise from the upper left. */
export interface PhotoRegion {
  points: Place[]
}

export type RegionSelectTool = ReturnType<typeof createRegionSelectTool>

export function createRegionSelectTool(canvas: HTMLCanvasElement) {
  // Where the drag began and where it is now, as shares of the picture's width and height. Kept as
  // drawn, in any direction and however small: what is painted or answered goes through
  // `rectangleOf`.
  let drag: { from: Place; to: Place } | null = null
  let notify = () => {}

  const surface = createPictureCanvas(canvas, {
    down: (place) => select({ from: place, to: place }),
    move(place) {
      // `from` stays where the drag began, so the rectangle can grow to any side of it.
      if (drag) select({ from: drag.from, to: place })
    },
    up() {
      // A tap takes away the former rectangle for good: `down` has already replaced it with a
      // single point.
      if (!rectangleOf(drag)) select(null)
      notify()
    },
    paint(context, width, height) {
      const rectangle = rectangleOf(drag)
      if (!rectangle) return
      const { left, top, right, bottom } = rectangle
      const box = [left * width, top * height, (right - left) * width, (bottom - top) * height]
      const [x, y, boxWidth, boxHeight] = box as [number, number, number, number]
      context.fillStyle = FILL_COLOR
      context.fillRect(x, y, boxWidth, boxHeight)
      // The line grows with the picture: 2 on one up to 400 wide, 5 on one 1000 wide.
      const lineWidth = Math.max(2, 0.005 * width)
      // The outline goes first and is 2 wider, so 1 of it shows on each side of the coloured line
      // over it.
      for (const border of [
        { lineWidth: lineWidth + 2, strokeStyle: STROKE_OUTLINE },
        { lineWidth, strokeStyle: STROKE_COLOR },
      ]) {
        Object.assign(context, border)
        context.strokeRect(x, y, boxWidth, boxHeight)
      }
    },
  })

  function select(next: typeof drag) {
    drag = next
    surface.repaint()
  }

  return {
    hasSelection: () => rectangleOf(drag) !== null,
    getRegion(): PhotoRegion | null {
      const rectangle = rectangleOf(drag)
      if (!rectangle) return null
      const { left, top, right, bottom } = rectangle
      return {
        points: [
          { x: left, y: top },
          { x: right, y: top },
          { x: right, y: bottom },
          { x: left, y: bottom },
        ],
      }
    },
    /** Selects the rectangle around any polygon. */
    setRegion(region: unknown) {
      const places = listOf(fieldsOf(region).points).map(fieldsOf).map(readPlace)
      const [xs, ys] = [places.map(({ x }) => x), places.map(({ y }) => y)]
      // Three places (0.1, 0.2), (0.5, 0.1) and (0.4, 0.6) select from (0.1, 0.1) to (0.5, 0.6).
      // Fewer than three clear the selection. The listener is not told, unlike after `clear`.
      select(
        places.length < 3
          ? null
          : {
              from: { x: Math.min(...xs), y: Math.min(...ys) },
              to: { x: Math.max(...xs), y: Math.max(...ys) },
            },
      )
    },
    clear() {
      select(null)
      notify()
    },
    resize: surface.resize,
    /** Called after every drag, whether it left a selection or not, and after `clear`. */
    onChange(listener: () => void) {
      notify = listener
    },
    destroy: surface.destroy,
  }
}

function rectangleOf(drag: { from: Place; to: Place } | null) {
  if (!drag) return null
  const { from, to } = drag
  const [left, right] = [Math.min(from.x, to.x), Math.max(from.x, to.x)]
  const [top, bottom] = [Math.min(from.y, to.y), Math.max(from.y, to.y)]
  // Both sides must be large enough: a strip 0.5 wide and 0.01 high is no selection.
  const isLarge = right - left >= MIN_RELATIVE_SIDE && bottom - top >= MIN_RELATIVE_SIDE
  return isLarge ? { left, top, right, bottom } : null
}
