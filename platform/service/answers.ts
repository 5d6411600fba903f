// What was answered to requests that may come again. Each answer is stored in one change with what it answers,
// and read only when its request does come again: a company gets thousands of them every month.

import { hashOf } from './secrets.ts'

/** With the request, to know it by. */
export interface KeptAnswer {
  method: string
  path: string
  bodyHash: string
  status: number
  text: string
}

export interface NewAnswer {
  id: string
  kept: KeptAnswer
}

export interface Answers {
  /** In memory, where nothing outlives the service. */
  held: Map<string, KeptAnswer>
  find(caller: string, key: string): Promise<KeptAnswer | null>
  /** With the change that runs now. */
  keep(caller: string, key: string, answer: KeptAnswer): void
}

export interface AnswerStore extends Answers {
  /** What waits to be stored. */
  added(): NewAnswer | null
  /** It is stored. */
  settle(): void
  /** The change never happened. */
  undo(): void
}

export type ReadAnswer = (id: string) => Promise<KeptAnswer | null>

export function createAnswers(read?: ReadAnswer): AnswerStore {
  const held = new Map<string, KeptAnswer>()
  let added: NewAnswer | null = null
  return {
    held,
    async find(caller, key) {
      const id = answerId(caller, key)
      return read ? read(id) : (held.get(id) ?? null)
    },
    keep(caller, key, kept) {
      added = { id: answerId(caller, key), kept }
    },
    added: () => added,
    settle() {
      if (added && !read) held.set(added.id, added.kept)
      added = null
    },
    undo() {
      added = null
    },
  }
}

/** Neither may become a file's name as it is. */
const answerId = (caller: string, key: string) => hashOf(JSON.stringify([caller, key]))
