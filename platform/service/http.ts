// What all endpoints share: the call as they see it, and the one form of a refusal.

import type { Context, Hono } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { type Fields, isObject } from '../../src/core/unknown-values.ts'
import type { Answers } from './answers.ts'
import type { Change } from './changes.ts'
import type { Photo } from './images.ts'
import type { Records } from './records.ts'
import type { Account, ServiceState } from './state.ts'
import type { FileStore } from './storage.ts'

export type Credential =
  | { kind: 'account'; account: Account; phone: boolean }
  | { kind: 'company'; moduleKey: string }
  | { kind: 'administrator' }

interface CallEnvironment {
  Variables: {
    /** The body as it came, and as a record. */
    sent: Uint8Array
    body: Fields
    /** All valid ones that came along; one that suffices is enough. */
    credentials: Credential[]
    /** Null: it can't be read. Absent until somebody has looked. */
    photo?: Photo | null
    /** The company's new logo, as documents show it; null and absent as above. */
    logo?: string | null
  }
}
export type App = Hono<CallEnvironment>
export type Call = Context<CallEnvironment>

export interface Service {
  app: App
  state: ServiceState
  records: Records
  answers: Answers
  files: FileStore
  change: Change
  now(): Date
  administratorPassword: string
  /** Address of the phone's estimate page, where there is one to try. */
  phonePage: string | null
}

export function refuse(call: Call, status: ContentfulStatusCode, error: string, code?: string) {
  return call.json({ error, ...(code !== undefined && { code }) }, status)
}

export function textIn(fields: Fields, name: string): string {
  const value = fields[name]
  return typeof value === 'string' ? value : ''
}

const MAX_ENTRY_LENGTH = 16_000
const MAX_ENTRY_DEPTH = 8

/**
 * Fields that this service does not know are kept for the pages that do. But whoever sends a load of
 * anything would slow down every later writing, or end it.
 */
export function isOverloaded(entry: Fields): boolean {
  return isDeeperThan(entry, MAX_ENTRY_DEPTH) || JSON.stringify(entry).length > MAX_ENTRY_LENGTH
}

/** What converts such a value to a number or a text may run out of stack. */
export function isDeeperThan(value: unknown, levels: number): boolean {
  if (!isObject(value)) return false
  return levels === 0 || Object.values(value).some((inner) => isDeeperThan(inner, levels - 1))
}

export function secondsFrom(time: Date, seconds: number): string {
  return new Date(time.getTime() + seconds * 1000).toISOString()
}

export const DAY_S = 24 * 60 * 60
