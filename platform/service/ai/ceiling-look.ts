// What a chosen ceiling looks like, as far as the stand-in for the AI can paint it. A company
// describes its own ceilings in words, so the words are searched.

import { aiCeilingSolutions, FINISHES } from '../../../src/core/design-commands/index.ts'
import type { Finish, Scheme } from '../../../src/core/design-commands/types.ts'
import type { CeilingSolution } from '../../../src/data/data-source/contract.ts'

export interface CeilingLook {
  color: string
  finish: Finish
  scheme: Scheme
  hasShadowGap: boolean
  /** Of the lamps, in kelvin. */
  temperature: number
}

interface OrderedSolution {
  id: string
  name: string
  look: CeilingLook
}

const WHITE = '#f6f4ee'
const USUAL_TEMPERATURE = 3000

const COLORS: [word: RegExp, color: string][] = [
  [/чёрн|черн/, '#2b2b2d'],
  [/графит|антрацит/, '#55585c'],
  [/сер(ый|ого|ое)|серебр/, '#c3c6c9'],
  [/беж|крем|слонов|тёпл(ый|ого) (бел|полотн)/, '#efe6d6'],
  [/голуб/, '#cfe0ee'],
  [/розов/, '#f0dada'],
  [/зел[её]н/, '#d5e3d2'],
]

const SCHEMES: [word: RegExp, scheme: Scheme][] = [
  [/трек|шинопровод/, 'track'],
  [/паря|по (всему )?периметру [^.]*(свет|подсве)/, 'floating'],
  [/(крест|пересека)[^.]*лини|лини[^.]*(крест|пересека)/, 'cross'],
  [/(одн[ауо]|световая) лини/, 'single-line'],
  [/лини/, 'lines'],
  [/световой потолок|светящ/, 'luminous'],
]

/** Word beginnings, as people write them: "мат. белый". A "материал" may be any. */
const FINISH_WORDS: Record<Finish, RegExp> = {
  matte: /(?<!\p{L})мат(?!ер)/iu,
  satin: /(?<!\p{L})сатин/iu,
  glossy: /(?<!\p{L})глян/iu,
}

/** Who has named two kinds has not chosen yet. */
export function namedFinish(words: string): Finish | undefined {
  const [finish, other] = FINISHES.filter((kind) => FINISH_WORDS[kind].test(words))
  return other ? undefined : finish
}

/** A ready ceiling or one of the company's own; undefined when it is gone. */
export function findSolution(id: unknown, own: CeilingSolution[]): OrderedSolution | undefined {
  const ready = aiCeilingSolutions().find((solution) => solution.id === id)
  if (ready) {
    const { color, finish, scheme, edge, temperature = USUAL_TEMPERATURE } = ready.ceilingPreset
    const look = { color, finish, scheme, hasShadowGap: edge === 'shadow', temperature }
    return { id: ready.id, name: ready.name, look }
  }
  const solution = own.find((entry) => entry.id === id)
  return solution && { id: solution.id, name: solution.name, look: describedLook(solution) }
}

function describedLook({ name, description, aiInstruction = '' }: CeilingSolution): CeilingLook {
  const words = [name, description, aiInstruction].join('. ').toLowerCase()
  // Colours of a shadow gap or a track are none of the sheet's.
  const sheet = `${name}. ${aiInstruction || description}`.toLowerCase().split(/[,.;]/)[0] ?? ''
  return {
    color: COLORS.find(([word]) => word.test(sheet))?.[1] ?? WHITE,
    // "Сатин" may be described as "почти как матовый".
    finish: namedFinish(name) ?? namedFinish(words) ?? 'matte',
    scheme: SCHEMES.find(([word]) => word.test(words))?.[1] ?? 'spots',
    hasShadowGap: /тенев/.test(words),
    temperature: Number(/(\d{4}) ?[кk]/.exec(words)?.[1] ?? USUAL_TEMPERATURE),
  }
}
