/** The Russian word that goes with the number: 1 точка, 2 точки, 5 точек. */
export function plural(count: number, one: string, few: string, many: string): string {
  const [ones, tens] = [count % 10, count % 100]
  if (ones === 1 && tens !== 11) return one
  return ones >= 2 && ones <= 4 && (tens < 12 || tens > 14) ? few : many
}
