// Numbers kept within limits and to few decimals. The number itself is rounded, not its product with 100
// or 1000: page, phone and service store the same digits.

/** The lower limit wins where the limits have crossed. */
export const clamp = (value: number, min: number, max: number) =>
  Math.max(min, Math.min(max, value))

export const rounded = (value: number, decimals: number) => Number(value.toFixed(decimals))

/** Never −0, and 0 for what is no number. */
export const toHundredth = (value: number) => rounded(value, 2) || 0
export const toMillimetre = (metres: number) => rounded(metres, 3) || 0
