// One task at a time, and whoever waits takes turns: a load of one caller's tasks delays the next caller
// by one of them.

import { setTimeout } from 'node:timers/promises'

/** How many may wait, of one caller and in all. */
interface Limits {
  each: number
  all: number
  /** The error for whoever would be one too many. */
  refusal: () => Error
}

/** Not re-entrant: a task must not wait for another of them. */
export function createFairTurns(limits?: Limits) {
  /** By caller, the next one first. */
  const waiting = new Map<string, (() => void)[]>()
  let isBusy = false

  function mayWait(caller: string, { each, all }: Limits): boolean {
    const count = Array.from(waiting.values()).reduce((sum, tasks) => sum + tasks.length, 0)
    return count < all && (waiting.get(caller)?.length ?? 0) < each
  }

  function next() {
    const [first] = waiting
    isBusy = first !== undefined
    if (!first) return
    const [caller, [begin, ...others]] = first
    waiting.delete(caller)
    if (others.length > 0) waiting.set(caller, others)
    begin?.()
  }

  return async <Result>(caller: string, task: () => Promise<Result> | Result): Promise<Result> => {
    if (limits && !mayWait(caller, limits)) throw limits.refusal()
    await new Promise<void>((begin) => {
      waiting.set(caller, [...(waiting.get(caller) ?? []), begin])
      if (!isBusy) next()
    })
    try {
      return await task()
    } finally {
      next()
    }
  }
}

/** For a task in which nobody else is answered: a load of them leaves half of the time to everybody. */
export async function withPause<Result>(task: () => Result): Promise<Result> {
  const begun = performance.now()
  const result = task()
  await setTimeout(performance.now() - begun)
  return result
}
