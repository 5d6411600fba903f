// How this folder reads numbers that an analysis, a table on the screen or an older project gives.

/** Takes a number written as text, too. An emptied field is no number, above all no 0; nor is an endless one. */
export function numberOf(value: unknown): number {
  const isWritten = typeof value === 'string' && value.trim() !== ''
  const number = typeof value === 'number' || isWritten ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : Number.NaN
}
