// What all endpoints share: the call as they see it, and the one form of a refusal.

import type { Context, Hono } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import type { Credential } from './credentials.ts'
import type { ServiceState } from './state.ts'
import type { FileStore } from './storage.ts'

export type Fields = Record<string, unknown>

interface CallEnvironment {
  Variables: {
    body: Fields
    /** All valid ones that came along; one that suffices is enough. */
    credentials: Credential[]
  }
}
export type App = Hono<CallEnvironment>
export type Call = Context<CallEnvironment>

export interface Service {
  app: App
  state: ServiceState
  files: FileStore
  now(): Date
  administratorPassword: string
}

export function refuse(call: Call, status: ContentfulStatusCode, error: string, code?: string) {
  return call.json({ error, ...(code !== undefined && { code }) }, status)
}

export function textIn(fields: Fields, name: string): string {
  const value = fields[name]
  return typeof value === 'string' ? value : ''
}

export function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function secondsFrom(time: Date, seconds: number): string {
  return new Date(time.getTime() + seconds * 1000).toISOString()
}

export const DAY_S = 24 * 60 * 60
