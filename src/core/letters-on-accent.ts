// Black or white letters on the company's colour, and how much of it letters and lines on white may have, for
// browsers that can't tell by themselves (`styles/accent.css`).

import { isColor } from './unknown-values.ts'

/** The luminance from which on black letters have the better contrast. */
const PALE = 0.183
/** The same limit in the dark theme, whose styles mix white into the colour (`styles/tokens.css`). */
const PALE_BY_NIGHT = 0.06

/** Properties for the root's style. A colour that is not written as #rrggbb gets the styles' usual letters. */
export function lettersOnAccent(color: unknown): Record<string, string> {
  if (!isColor(color)) return {}
  const luminance = luminanceOf(color)
  return {
    '--letters-on-accent': luminance > PALE ? '#000000' : '#ffffff',
    '--accent-by-day': luminance > PALE ? '42%' : '85%',
    '--letters-by-night': luminance > PALE_BY_NIGHT ? '#000000' : '#ffffff',
  }
}

/** Whether white letters can be read better than black ones on this colour. */
export const isDarkColor = (color: unknown) => isColor(color) && luminanceOf(color) <= PALE

function luminanceOf(color: string): number {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => {
    const value = Number.parseInt(color.slice(at, at + 2), 16) / 255
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}
