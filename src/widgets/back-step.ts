// What lies over a page takes the step back before the page does: an open editor or dialog says here
// how it is left, and the page's "back" asks the topmost one first.

const layers: (() => void)[] = []

/**
 * `leave` runs when somebody steps back while this layer is on top; it may ask before it closes, or
 * stay. Call the answer once the layer has closed, however it did.
 */
export function takeBackSteps(leave: () => void): () => void {
  layers.push(leave)
  return () => {
    const index = layers.indexOf(leave)
    if (index >= 0) layers.splice(index, 1)
  }
}

export const hasLayers = () => layers.length > 0

/** Answers whether a layer took the step. */
export function leaveTopLayer(): boolean {
  const leave = layers.at(-1)
  leave?.()
  return leave !== undefined
}
