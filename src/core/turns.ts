// One task after another: each begins when everything asked for before it has settled.

export type InTurn = <Result>(task: () => Promise<Result> | Result) => Promise<Result>

/** A failed task never blocks the next. Not re-entrant: a task must not wait for another of them. */
export function createTurns(): InTurn {
  let tail: Promise<unknown> = Promise.resolve()
  return (task) => {
    const step = tail.then(task)
    tail = step.catch(() => {}) // its own caller hears of the failure
    return step
  }
}
