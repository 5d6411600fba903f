// Finds the phrases in a speech without commas. "Четыре двадцать шесть светильников" can be cut in several
// ways: all cuts that leave the fewest words over are compared, and only what they agree on counts.

import type { Reader, Word } from './readers.ts'
import type { Proposed } from './room-phrases.ts'
import { isJoining, isNumber } from './words.ts'

/** More than anybody says in 90 seconds. */
const MAX_WORDS = 400
const MAX_CUTS = 300

export interface Phrase {
  at: number
  /** The word after the phrase. */
  end: number
  proposed: Proposed
}

interface Best {
  cost: number
  cuts: Map<string, Phrase[]>
}

export function agreedPhrases(words: readonly Word[], read: Reader<Proposed | null>): Phrase[] {
  if (words.length > MAX_WORDS) return []
  const best: Best[] = []
  best[words.length] = { cost: 0, cuts: new Map([['', []]]) }
  for (let at = words.length - 1; at >= 0; at -= 1) {
    const choices = [
      withoutWord(words[at] as Word, best[at + 1] as Best),
      ...read(words, at).map(({ value, end, isOdd }) => {
        const rest = best[end] as Best
        // A null value was understood and proposes nothing: its words are left over as well.
        const { cost, cuts } = value ? withPhrase({ at, end, proposed: value }, rest) : rest
        return { cost: cost + (isOdd ? 1 : 0), cuts }
      }),
    ]
    const cost = Math.min(...choices.map((choice) => choice.cost))
    const cheapest = choices.filter((choice) => choice.cost === cost)
    best[at] = { cost, cuts: new Map(cheapest.flatMap(({ cuts }) => [...cuts])) }
    if ((best[at]?.cuts.size ?? 0) > MAX_CUTS) return []
  }
  const [first = [], ...others] = [...(best[0]?.cuts.values() ?? [])]
  return first.filter((phrase) =>
    others.every((cut) => cut.some((other) => keyOf(other) === keyOf(phrase))),
  )
}

/** A number left over is worse than a word. */
function withoutWord(word: Word, { cost, cuts }: Best): Best {
  if (isJoining(word)) return { cost, cuts }
  return { cost: cost + (isNumber(word) ? 5 : 1), cuts }
}

function withPhrase(phrase: Phrase, { cost, cuts }: Best): Best {
  const key = keyOf(phrase)
  return {
    cost,
    cuts: new Map([...cuts].map(([rest, phrases]) => [key + rest, [phrase, ...phrases]])),
  }
}

const keyOf = ({ proposed }: Phrase) => JSON.stringify(proposed)
