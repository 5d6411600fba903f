// The pages' sheet for the company's colour, as the service's own pages are sent it: these are light in every
// theme, and no build makes them fit for older browsers.

import sheet from '../../../src/styles/accent.css?raw'

export const ACCENT = lightHalves(sheet)

/** Safari before 17.5 and Chrome before 123 know no `light-dark()`. Conditions that ask for it stay. */
function lightHalves(css: string): string {
  const [start, ...choices] = css.replace(/\/\*.*?\*\//gs, '').split(/(?<=--[\w-]+: )light-dark\(/)
  return [start, ...choices.map(lightHalf)].join('')
}

/** Puts the light half in the place of both; `text` begins behind the opening bracket. */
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
