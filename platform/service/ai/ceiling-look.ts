// What a chosen ceiling looks like, as far as the stand-in for the AI can paint it. A company
// describes its own ceilings in words, so the words are searched.

import { aiCeilingSolutions } from '../../../src/core/design-commands/index.ts'
import type { Finish, Scheme } from '../../../src/core/design-commands/types.ts'
import type { CeilingSolution } from '../../../src/data/data-source/contract.ts'
import { namedColors, namedFinish } from '../ceiling-words.ts'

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

const SCHEMES: [word: RegExp, scheme: Scheme][] = [
  [/трек|шинопровод/, 'track'],
  [/паря|по (всему )?периметру [^.]*(свет|подсве)/, 'floating'],
  [/(крест|пересека)[^.]*лини|лини[^.]*(крест|пересека)/, 'cross'],
  [/(одн[ауо]|световая) лини/, 'single-line'],
  [/лини/, 'lines'],
  [/световой потолок|светящ/, 'luminous'],
]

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
  // Only the first words name the sheet's colour: later ones may be of a shadow gap or a track.
  const sheet = `${name}. ${aiInstruction || description}`.toLowerCase().split(/[,.;]/)[0] ?? ''
  return {
    color: namedColors(sheet)[0] ?? WHITE,
    // "Сатин" may be described as "почти как матовый".
    finish: namedFinish(name) ?? namedFinish(words) ?? 'matte',
    scheme: SCHEMES.find(([word]) => word.test(words))?.[1] ?? 'spots',
    hasShadowGap: /тенев/.test(words),
    temperature: Number(/(\d{4}) ?[кk]/.exec(words)?.[1] ?? USUAL_TEMPERATURE),
  }
}
