// One change of the state at a time, stored before anybody hears of it.

import { HTTPException } from 'hono/http-exception'
import type { AnswerStore, NewAnswer } from './answers.ts'
import { createFairTurns } from './fair-turns.ts'
import type { ChangedRecord, RecordStore } from './records.ts'
import type { ServiceState } from './state.ts'

const NOT_STORED = 'Сервер не смог сохранить данные. Сообщите администратору и повторите позже.'

export interface Changes {
  /** Null: unchanged. */
  stateText: string | null
  records: ChangedRecord[]
  /** To the request that asked for the change. */
  answer: NewAnswer | null
}

/** Settles when the changes are on the disk; nothing of them may be there when it fails. */
export type Keep = (changes: Changes) => void | Promise<void>

/** What becomes of the things that a piece of work has changed. */
type Outcome = 'keep' | 'leave' | 'undo'

/**
 * Runs work on the state in turn, and settles when what it changed is stored. Whatever fails leaves
 * the state as it was. Not re-entrant: the endpoints behind `oneChangeAtATime` run inside it.
 * Callers who are named take turns, so that nobody waits for somebody else's load.
 */
export type Change = <Result>(
  work: () => Promise<Result> | Result,
  outcomeOf?: (result: Result) => Outcome,
  caller?: string,
) => Promise<Result>

interface Stored {
  state: ServiceState
  records: RecordStore
  answers: AnswerStore
}

/** `isStored`: the state was read from where it is kept, so a start alone writes nothing. */
export function createChange(
  { state, records, answers }: Stored,
  keep: Keep | null,
  isStored = false,
): Change {
  const inTurn = createFairTurns()
  let storedText = keep && isStored ? JSON.stringify(state) : ''

  async function store() {
    try {
      const newText = keep ? JSON.stringify(state) : ''
      const changes = {
        stateText: newText === storedText ? null : newText,
        records: keep ? records.changes() : [],
        answer: answers.added(),
      }
      const isChanged = changes.stateText !== null || changes.records.length > 0
      if (isChanged || changes.answer) await keep?.(changes)
      storedText = newText
      records.settle()
      answers.settle()
    } catch (error) {
      console.error('Состояние сервиса не записано:', error)
      throw new HTTPException(500, { message: NOT_STORED })
    }
  }

  function undo() {
    if (storedText) Object.assign(state, JSON.parse(storedText))
    records.undo()
    answers.undo()
  }

  return (work, outcomeOf = usualOutcome, caller = '') =>
    inTurn(caller, async () => {
      try {
        const result = await work()
        const outcome = outcomeOf(result)
        if (outcome === 'keep') await store()
        if (outcome === 'undo') undo()
        return result
      } catch (error) {
        undo()
        throw error
      }
    })
}

/** Comparing the state with the stored one takes a while in a large company, and strangers are refused often. */
function usualOutcome(result: unknown): Outcome {
  return result instanceof Response && result.status >= 400 ? 'leave' : 'keep'
}
