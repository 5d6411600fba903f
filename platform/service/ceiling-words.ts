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

const COLORS: readonly [word: RegExp, color: string][] = [
  [/ч[её]рн/i, '#2b2b2d'],
  [/графит|антрацит/i, '#55585c'],
  [/сер(ый|ого|ое|ая)|серебр/i, '#c3c6c9'],
  [/беж|крем|слонов|тёпл(ый|ого) (бел|полотн)/i, '#efe6d6'],
  [/голуб/i, '#cfe0ee'],
  [/розов/i, '#f0dada'],
  [/зел[её]н/i, '#d5e3d2'],
  [/(?<!\p{L})бел/iu, '#f6f4ee'],
]

/** A floating ceiling has a shadow gap, too. */
const SHADOW_GAP = /(?<!без )(тенев|парящ)/i

/** Words that name no colour: those of the canvas itself, and of its mounting, which is compared on its own. */
const NO_COLOR = /^(полотн|потол|натяжн|тенев|парящ|без|с$|шо?в|профил|зазор)/i

/** Undefined also where two finishes are named: nobody has chosen yet. */
export function namedFinish(words: string): Finish | undefined {
  const [finish, other] = FINISHES.filter((kind) => FINISH_WORDS[kind].test(words))
  return other ? undefined : finish
}

export const namedColors = (words: string): string[] =>
  COLORS.filter(([word]) => word.test(words)).map(([, color]) => color)

export const namesShadowGap = (words: string): boolean => SHADOW_GAP.test(words)

/** Without a colour that is known here, any other word may name one, as in "Глянец бордо". */
export function namesOtherColor(words: string, color: string): boolean {
  // Somebody has copied the colour's code from the client's choice.
  if (words.toLowerCase().includes(color.toLowerCase())) return false
  // Of "Сатин белый, чёрный трек" only the first belongs to the canvas.
  const named = words
    .split(/[,.;]/)
    .map(namedColors)
    .find(({ length }) => length > 0)
  if (named) return !named.some((one) => kindOf(one) === kindOf(color))
  const isColor = (word: string) => !namedFinish(word) && !NO_COLOR.test(word)
  return (words.match(/[\p{L}\p{N}]+/gu) ?? []).some(isColor)
}

const BLACK = 70
const GRAPHITE = 115
const WHITE = 232
const GREY_TINT = 16
/** Degrees at which pink, beige, green and blue part. */
const HUES = [20, 65, 170, 290]

/** Colours that people call by one word are of one kind. */
function kindOf(color: string): string {
  const [red = 0, green = 0, blue = 0] = channelsOf(color)
  const light = Math.max(red, green, blue)
  const tint = light - Math.min(red, green, blue)
  if (light < BLACK) return 'black'
  if (tint < GREY_TINT) return light > WHITE ? 'white' : light > GRAPHITE ? 'grey' : 'graphite'
  const sixth =
    light === red
      ? (green - blue) / tint
      : light === green
        ? 2 + (blue - red) / tint
        : 4 + (red - green) / tint
  const hue = HUES.filter((border) => 60 * sixth > border).length % HUES.length
  return `${light < 150 ? 'dark' : 'pale'} ${hue}`
}
