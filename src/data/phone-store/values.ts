// Small readings that the whole phone store shares.

import { type Fields, isPlainRecord } from '../../core/unknown-values.ts'

/** Milliseconds since 1970. */
export type Clock = () => number

export const timeText = (now: Clock = Date.now): string => new Date(now()).toISOString()

/** A record or its JSON text as a record; nothing for whatever does not read as one. */
export function readRecord(value: unknown): Fields | undefined {
  if (typeof value !== 'string') return isPlainRecord(value) ? value : undefined
  try {
    return readRecord(JSON.parse(value))
  } catch {
    return undefined
  }
}
