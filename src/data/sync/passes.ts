// One pass at a time. Whoever asks while one is running waits for it and for one more after it, which sees
// what has come in since.

import type { SyncPassResult } from './types.ts'

export interface Passes {
  run(force?: boolean): Promise<SyncPassResult>
  readonly isRunning: boolean
}

/** `onEnd` gets the last result, when nothing is running any more. */
export function createPasses(
  runPass: (force: boolean) => Promise<SyncPassResult>,
  onEnd: (result: SyncPassResult) => void = () => {},
): Passes {
  let running: Promise<SyncPassResult> | null = null
  let asked: 'none' | 'plain' | 'forced' = 'none'

  async function runAll(force: boolean): Promise<SyncPassResult> {
    let result: SyncPassResult
    try {
      result = await runPass(force)
      while (asked !== 'none') {
        const isForced = asked === 'forced'
        asked = 'none'
        result = await runPass(isForced)
      }
    } finally {
      running = null // at once: a request between the last pass and this would be lost
    }
    onEnd(result)
    return result
  }

  return {
    run(force = false) {
      if (running === null) running = runAll(force)
      else if (asked !== 'forced') asked = force ? 'forced' : 'plain'
      return running
    },
    get isRunning() {
      return running !== null
    },
  }
}
