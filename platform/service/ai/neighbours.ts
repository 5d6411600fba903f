/** The pixels beside, above and below this one. Some may lie outside the picture, below 0 or beyond its end. */
export function neighboursOf(at: number, width: number): number[] {
  const column = at % width
  const beside = [column > 0 ? at - 1 : -1, column < width - 1 ? at + 1 : -1]
  return [...beside, at - width, at + width]
}
