// Light as text that packs well: each letter says how much brighter its place is than the one before. Small steps are
// fine and great ones coarse, and what one letter misses the next one makes up for.

const SAME = 80
const FINEST_STEP = 0.002
/** Keeps every letter between "#" and "}", which can all be printed. */
const MOST_STEPS = 45

const changeOf = (steps: number) => Math.exp(FINEST_STEP * steps * Math.abs(steps))

export function lightOf(letters: string): number[] {
  let light = 1
  return Array.from(letters, (letter) => {
    light *= changeOf(letter.charCodeAt(0) - SAME)
    return light
  })
}

export function lettersOf(lights: readonly number[]): string {
  let known = 1
  const codes = lights.map((light) => {
    const change = Math.log(light / known) / FINEST_STEP
    const steps = Math.min(MOST_STEPS, Math.round(Math.sqrt(Math.abs(change)))) * Math.sign(change)
    known *= changeOf(steps)
    return SAME + steps
  })
  return String.fromCharCode(...codes)
}
