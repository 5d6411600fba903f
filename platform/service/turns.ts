// One task after another: each begins when everything asked for before it has settled.

export type InTurn = <Result>(task: () => Promise<Result> | Result) => Promise<Result>

/** A failed task never blocks the next. Not re-entrant: a task must not wait for another of them. */
export function createTurns(): InTurn {
  let last: Promise<unknown> = Promise.resolve()
  return (task) => {
    const turn = last.then(task)
    last = turn.catch(() => {}) // its own caller hears of the failure
    return turn
  }
}
