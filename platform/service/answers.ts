// What was answered to requests that may come again. Each answer is stored in one change with what it answers,
// and read only when its request does come again: a company gets thousands of them every month.

import { hashOf } from './secrets.ts'

/** An answer with the request that it was given to, by which a repeated one is known. */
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
  /** The answers of a service that stores nothing on a disk. */
  held: Map<string, KeptAnswer>
  find(caller: string, key: string): Promise<KeptAnswer | null>
  /** The answer is stored with the change that runs now. */
  keep(caller: string, key: string, answer: KeptAnswer): void
}

export interface AnswerStore extends Answers {
  /** The answer that waits to be stored. */
  added(): NewAnswer | null
  /** Call it when the change is stored. */
  settle(): void
  /** Call it when the change has failed. */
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

/** A request's caller and key may hold any sign, so neither becomes a file's name as it is. */
const answerId = (caller: string, key: string) => hashOf(JSON.stringify([caller, key]))
