// How old an answer of the service may be before something else may stand there.

const isWithin =
  (ageMs: number) =>
  (heard: { heardMs: number } | undefined, nowMs: number): boolean =>
    heard !== undefined && Math.abs(nowMs - heard.heardMs) < ageMs

/** A second server lags behind the first for some seconds. */
export const heardLately = isWithin(10_000)

/** Nobody restores a backup and brings an estimate to the same revision in less. */
export const isStillSure = isWithin(5 * 60_000)
