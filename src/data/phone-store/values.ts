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

/** Files and the database each have their own English words for a full phone. */
const FULL_PHONE = /no space|ENOSPC|quota|disk is full|SQLITE_FULL/i
const NO_ROOM = 'на телефоне закончилось место'

export function messageOf(error: unknown): string {
  const message = (isPlainRecord(error) && String(error.message ?? '')) || String(error)
  return FULL_PHONE.test(message) ? NO_ROOM : message
}
