// The pages' sheet for the company's colour, as the service's own pages are sent it: these are light in every
// theme, and no build makes them fit for older browsers.

import sheet from '../../../src/styles/accent.css?raw'

/** Chrome before 119 and Firefox before 128 can't take a colour apart: they mix it with black. */
export const ACCENT = `:root { --on-accent: var(--letters-on-accent, #fff);
  --accent-text: color-mix(in srgb, var(--accent) 45%, #000);
  --accent-line: color-mix(in srgb, var(--accent) 55%, #000); --focus: var(--accent-line); }
@supports (color: oklch(from red l c h)) {
${lightHalves(sheet)}
}`

/** Black on what is too pale for white letters. */
export function lettersOn(color: string): string {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => {
    const value = Number.parseInt(color.slice(at, at + 2), 16) / 255
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue > 0.183 ? '#000000' : '#ffffff'
}

/** Safari before 17.5 and Chrome before 123 know no `light-dark()`. */
function lightHalves(css: string): string {
  const [start, ...choices] = css.replace(/\/\*.*?\*\//gs, '').split('light-dark(')
  return [start, ...choices.map(lightHalf)].join('')
}

/** Of what follows the opening bracket. */
function lightHalf(text: string): string {
  let depth = 0
  let light = ''
  for (const [at, sign] of Array.from(text).entries()) {
    if (sign === '(') depth += 1
    if (sign === ')') depth -= 1
    if (sign === ',' && depth === 0) light ||= text.slice(0, at)
    if (depth < 0) return light + text.slice(at + 1)
  }
  return text
}
