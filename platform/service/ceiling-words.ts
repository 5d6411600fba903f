// How people name a ceiling, in an estimate or in the company's own list: "Сатин белый", "мат. чёрный, теневой шов".

import { FINISHES } from '../../src/core/design-commands/index.ts'
import type { Finish } from '../../src/core/design-commands/types.ts'
import { channelsOf } from './demo/vectors.ts'

/** Word beginnings, as people write them: "мат. белый". A "материал" may have any finish. */
const FINISH_WORDS: Record<Finish, RegExp> = {
  matte: /(?<!\p{L})мат(?!ер)/iu,
  satin: /(?<!\p{L})сатин/iu,
  glossy: /(?<!\p{L})глян/iu,
}

/** Several shades of a colour may go by one word. */
const COLORS: readonly [word: RegExp, ...shades: string[]][] = [
  [/ч[её]рн(?!\p{L}* (магнитн\p{L}* )?трек)|(ral|рал) ?90(05|11|17)/iu, '#2b2b2d'],
  [/графит|антрацит/i, '#55585c'],
  [/сер(ы|о|ая|ую)|серебр/i, '#c3c6c9'],
  [/беж|крем|слонов|песочн|ванил|т[её]пл(ый|ого) (бел|полотн)/i, '#efe6d6', '#f5f5dc'],
  [/голуб/i, '#cfe0ee', '#4aa8f0'],
  [/розов/i, '#f0dada'],
  [/зел[её]н|салатов|(?<!\p{L})олив/iu, '#d5e3d2', '#4caf50', '#1f6b2a'],
  [/(?<!\p{L})бел|(ral|рал) ?90(03|10|16)/iu, '#f6f4ee'],
  [/бордо|вишн|марсал/i, '#7a1f33'],
  [/(?<!\p{L})красн|малинов/iu, '#d02020'],
  [/син[иеяю]/i, '#2a4bb8', '#101f70'],
  [/ж[её]лт|золот/i, '#fbe04a', '#d4af37'],
  [/коричн|шокол|кофе/i, '#6b4023', '#8c7853'],
  [/бронз/i, '#8c7853', '#b08d57', '#cd7f32'],
  [/персик|оранж/i, '#ffcba4', '#f28c28', '#ffa500'],
  [/бирюз|(?<!\p{L})мят/iu, '#36cfc4', '#b0ead2'],
  [/фиолет|сирен|лилов/i, '#8a3fb0', '#c4a3d4', '#4b0082'],
]

/** A floating ceiling has a shadow gap, too. */
const SHADOW_GAP = /(?<!без )(тенев|парящ)/i

/** What stands beside a canvas has a colour of its own: "Матовый, чёрный профиль". */
const FITTING = /трек|профил|(?<!бес)шо?в|зазор|вставк|лент|свет(?!л)|спот/i

/** Undefined also where two finishes are named: nobody has chosen yet. */
export function namedFinish(words: string): Finish | undefined {
  const [finish, other] = FINISHES.filter((kind) => FINISH_WORDS[kind].test(words))
  return other ? undefined : finish
}

export const namedColors = (words: string): string[] =>
  COLORS.filter(([word]) => word.test(words)).flatMap(([, ...shades]) => shades)

export const namesShadowGap = (words: string): boolean => SHADOW_GAP.test(words)

/** What names no colour, such as "320" or "2 уровня", leaves it open. */
export function namesOtherColor(words: string, color: string): boolean {
  // Somebody has copied the colour's code from the client's choice.
  if (words.toLowerCase().includes(color.toLowerCase())) return false
  // The client's page has no printed canvas.
  if (/(?<!без )фотопечат/i.test(words)) return true
  // Of "Сатин белый, чёрный трек" only the first belongs to the canvas.
  const ofCanvas = words
    .split(/[,.;+(/]| (?:с|без|под|[-–—]) /)
    .filter((part, index) => index === 0 || !FITTING.test(part))
  const named = ofCanvas.map(namedColors).find(({ length }) => length > 0)
  if (named) return !named.some((one) => kindOf(one) === kindOf(color))
  return /#[\da-f]{6}|(ral|рал) ?\d/i.test(ofCanvas.join())
}

const BLACK = 70
const GRAPHITE = 115
const WHITE = 232
const GREY_TINT = 16
/** Degrees at which people change the word, from red over peach and beige to violet. */
const HUES = [9, 32, 42, 70, 150, 183, 215, 255, 325]

/** Colours that people call by one word are of one kind. */
function kindOf(color: string): string {
  const [red = 0, green = 0, blue = 0] = channelsOf(color)
  const light = Math.max(red, green, blue)
  const tint = light - Math.min(red, green, blue)
  if (light < BLACK) return 'black'
  if (tint < GREY_TINT) return light > WHITE ? 'white' : light > GRAPHITE ? 'grey' : 'graphite'
  const turn = Math.atan2(Math.sqrt(3) * (green - blue), 2 * red - green - blue) / Math.PI
  const hue = HUES.filter((border) => (180 * turn + 360) % 360 > border).length % HUES.length
  return `${light < 170 ? 'dark' : tint > light / 2 ? 'bright' : 'pale'} ${hue}`
}
