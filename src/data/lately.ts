// How long an answer of the service may be older than another one. A second server lags behind the first for some
// seconds; nobody restores a backup and works on it in so few.

const LATELY_MS = 10_000

export const heardLately = (heard: { heardMs: number } | undefined, nowMs: number): boolean =>
  heard !== undefined && Math.abs(nowMs - heard.heardMs) < LATELY_MS
