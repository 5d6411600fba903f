// Pictures of the room that are kept: always of one size, whatever the window's is.

import type { View } from '../../../scene/view/index.ts'

/** In pixels. */
const LONG_SIDE = 1920

interface Size {
  width: number
  height: number
}

/** Null while the room has no place on the screen. */
export function stillSize({ width, height }: Size): Size | null {
  const longer = Math.max(width, height)
  if (!(Math.min(width, height) > 0)) return null
  const scaled = (length: number) => Math.round((length * LONG_SIDE) / longer)
  return { width: scaled(width), height: scaled(height) }
}

/** `read` runs at once: after this turn the browser may have emptied the canvas. */
export function takeStill<Result>(
  view: View,
  read: (canvas: HTMLCanvasElement, size: Size) => Result,
): Result | null {
  const { clientWidth: width, clientHeight: height } = view.renderer.domElement
  const size = stillSize({ width, height })
  if (!size) return null
  return view.still(size.width, size.height, (canvas) => {
    // The picture would be an empty one.
    if (view.renderer.getContext().isContextLost()) throw new Error('The graphics memory is gone')
    return read(canvas, size)
  })
}
