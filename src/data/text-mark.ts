// A short mark by which a long text is known again, where the text itself would take too much room.

/** Two different texts get the same one no more often than once in some quadrillions. */
export function textMark(text: string): string {
  let one = 0xdeadbeef
  let other = 0x41c6ce57
  for (let place = 0; place < text.length; place += 1) {
    const code = text.charCodeAt(place)
    one = Math.imul(one ^ code, 2654435761)
    other = Math.imul(other ^ code, 1597334677)
  }
  one = Math.imul(one ^ (one >>> 16), 2246822507) ^ Math.imul(other ^ (other >>> 13), 3266489909)
  other = Math.imul(other ^ (other >>> 16), 2246822507) ^ Math.imul(one ^ (one >>> 13), 3266489909)
  return `${(other >>> 0).toString(36)}${(one >>> 0).toString(36)}`
}
