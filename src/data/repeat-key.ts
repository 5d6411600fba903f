// One key for each thing that is asked for, however often: the service carries it out once, and answers again
// where the first answer was lost.

import type { SourceResult } from './data-source/contract.ts'
import { opId } from './ids.ts'
import { mayHaveArrived } from './service-request.ts'

type Answer = Pick<SourceResult, 'ok' | 'status'>

interface Options<Told extends Answer> {
  newKey?: () => string
  /** Whether the answer ends the key. By default any success does, and whatever is refused once and for all. */
  isDone?(answer: Told): boolean
}

/** `of` names what is asked for, with all that would make it another request. */
export function createRepeatKey<Told extends Answer = Answer>({
  newKey = opId,
  isDone = (answer) => !mayHaveArrived(answer, true),
}: Options<Told> = {}) {
  const open = new Map<string, string>()

  function keyOf(of: string): string {
    const key = open.get(of) ?? newKey()
    open.set(of, key)
    return key
  }

  /** Call it with each answer at once, whatever has become of the page that waited for it. */
  function hear(of: string, answer: Told) {
    if (isDone(answer)) open.delete(of)
  }

  return {
    hear,
    /** Nobody knows yet what became of an earlier request. */
    isOpen: (of: string) => open.has(of),
    /** The next request is a new one, whatever the answers have said. */
    end: (of: string) => open.delete(of),
    async ask<Heard extends Told>(of: string, send: (key: string) => Promise<Heard>) {
      const answer = await send(keyOf(of))
      hear(of, answer)
      return answer
    },
  }
}
