// Draws the lines of a room out of its mask, depth and normal images, for an outside renderer to
// follow. Pixels are red, green, blue and opacity, rows from the top.

export type Pixels = Uint8Array | Uint8ClampedArray

export interface PassImages {
  width: number
  height: number
  mask: Pixels
  depth: Pixels
  normal: Pixels
}

/** How large a jump between neighbours must be to count as an edge. */
interface EdgeSteps {
  classStep?: number
  depthStep?: number
  normalStep?: number
}

/** White edges on black. */
export function edgeMap(
  { width, height, mask, depth, normal }: PassImages,
  { classStep = 96, depthStep = 7, normalStep = 70 }: EdgeSteps = {},
): Uint8ClampedArray<ArrayBuffer> {
  const largestDepthJump = depthJumps(depthStep)
  const isEdge = (one: number, other: number) => {
    const [near, far] = [depth[one] as number, depth[other] as number]
    return (
      Math.abs(near - far) > (largestDepthJump[Math.max(near, far)] as number) ||
      colourDifference(mask, one, other) > classStep ||
      colourDifference(normal, one, other) > normalStep
    )
  }
  const edges = new Uint8ClampedArray(width * height * 4)
  let pixel = 0
  for (let row = 1; row <= height; row++)
    for (let column = 1; column <= width; column++) {
      const hasEdge =
        (column < width && isEdge(pixel, pixel + 4)) ||
        (row < height && isEdge(pixel, pixel + 4 * width))
      const grey = hasEdge ? 255 : 0
      edges[pixel++] = grey
      edges[pixel++] = grey
      edges[pixel++] = grey
      edges[pixel++] = 255
    }
  return edges
}

/** Least jumps by the grey of the nearer pixel: far away, neighbouring pixels lie farther apart by themselves. */
function depthJumps(depthStep: number): number[] {
  return Array.from({ length: 256 }, (_, nearer) =>
    Math.max(2, (depthStep * (255 - nearer + 40)) / 255 + 1),
  )
}

function colourDifference(pixels: Pixels, one: number, other: number): number {
  return (
    Math.abs((pixels[one] as number) - (pixels[other] as number)) +
    Math.abs((pixels[one + 1] as number) - (pixels[other + 1] as number)) +
    Math.abs((pixels[one + 2] as number) - (pixels[other + 2] as number))
  )
}
