// The records of the employee's session: what the pages see of it, what it keeps, what it is given, and
// what it offers to the synchronisation.

import type { CompanyProfile, ModuleRecord, PriceCatalog } from '../data-source/contract.ts'

export interface SessionProfile {
  scopeKey: string
  user: { id: string | number; login?: string; displayName: string; role?: string }
  company: ModuleRecord & Record<string, unknown>
  moduleKey: string
}

export interface SessionStatus {
  authenticated: boolean
  reachable: boolean
  operations: { company: true; threeD: true }
  revoked: boolean
}

/** The employee's session as the pages use it. */
export interface NetworkSession {
  readonly profile: SessionProfile | null
  readonly status: SessionStatus
  readonly features: Record<string, unknown> | null
  readonly recoveryNotice: string
  send(
    path: string,
    options?: {
      method?: string
      body?: string
      headers?: Record<string, string>
      timeoutMs?: number
      needsNoWords?: boolean
    },
  ): Promise<{ ok: boolean; status: number; data: Record<string, unknown> & { error?: string } }>
  request(path: string): Promise<unknown>
  login(form: { moduleKey: string; login: string; password: string }): Promise<SessionProfile>
  logout(): Promise<void>
  updateCompany(): Promise<unknown>
  cacheCompanyPrices(
    catalog: PriceCatalog,
    options?: { currency?: string; solutions?: unknown[] },
  ): Promise<unknown>
  cacheCompanyProfile(profile: CompanyProfile): Promise<unknown>
  subscribe(listener: () => void): () => void
}

/** What the secure store keeps of an employee. The access token is never among it. */
export interface StoredProfile extends SessionProfile {
  apiBase: string
  /** Absent while a plain renewal is on its way, and after the service ended the login. */
  refreshToken?: string
  refreshRetry?: boolean
  deviceId?: string
  /** A repeatable renewal whose answer has not come yet. */
  pendingRefresh?: { operationSecret: string }
  accessRevoked?: boolean
}

export type CompanySnapshot = SessionProfile['company']

export interface ProfileStore {
  get(): Promise<StoredProfile | null>
  set(profile: StoredProfile | null): Promise<void>
}

export interface NetworkSessionOptions {
  /** The service's origin. */
  apiBase: string
  vault: ProfileStore
  fetchImpl?: typeof fetch
  /** Milliseconds. */
  now?: () => number
  deviceId?: () => string
  online?: () => boolean
  requestTimeoutMs?: number
  /** Where the marks of ended logins live: they hold even when the vault refuses to write. */
  revocationStore?: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>
}

export interface SendOptions {
  method?: string
  headers?: Record<string, string>
  body?: string
  /** May lengthen the session's own limit, never shorten it. */
  timeoutMs?: number
  /** A success may be told by one word, or by none. */
  needsNoWords?: boolean
  /** The answer begins. It says what the service knew then, however long the rest of it takes. */
  onAnswer?(): void
}

export interface JsonAnswer {
  ok: boolean
  status: number
  data: Record<string, unknown> & { error?: string; code?: string }
}
export type BinaryAnswer =
  | { ok: false; status: number; base64?: undefined; mime?: undefined }
  | { ok: true; status: number; base64: string; mime: string }
export interface RawAnswer {
  ok: boolean
  status: number
  bytes: Uint8Array<ArrayBuffer>
  headers: Record<string, string>
}

export interface EmployeeSession extends NetworkSession {
  ensureAccess(): Promise<void>
  refresh(): Promise<void>
  restore(): Promise<SessionProfile | null>
  send(path: string, options?: SendOptions): Promise<JsonAnswer>
  send(path: string, options: SendOptions & { binary: true }): Promise<BinaryAnswer>
  send(path: string, options: SendOptions & { response: true }): Promise<RawAnswer>
  fetchBinary(path: string, options?: Pick<SendOptions, 'timeoutMs'>): Promise<BinaryAnswer>
  request(path: string): Promise<Record<string, unknown>>
  updateCompany(): Promise<CompanySnapshot | null>
  cacheCompanyPrices(
    ...prices: Parameters<NetworkSession['cacheCompanyPrices']>
  ): Promise<CompanySnapshot>
  cacheCompanyProfile(
    ...profile: Parameters<NetworkSession['cacheCompanyProfile']>
  ): Promise<CompanySnapshot>
}

/** What the synchronisation needs of the session. */
export type SyncSession = Pick<EmployeeSession, 'ensureAccess' | 'send' | 'request'> &
  Partial<Pick<EmployeeSession, 'fetchBinary' | 'profile'>>

type SessionErrorCode = 'offline' | 'unreachable' | 'login_required' | 'refresh_pending'

/** Its message is a sentence for the employee. */
export class SessionError extends Error {
  readonly code?: SessionErrorCode
  readonly status?: number
  /** Of a page that some proxy gave in the service's place. */
  readonly foreignStatus?: number

  constructor(
    message: string,
    facts: {
      code?: SessionErrorCode
      status?: number
      foreignStatus?: number
      cause?: unknown
    } = {},
  ) {
    super(message, 'cause' in facts ? { cause: facts.cause } : undefined)
    this.name = 'SessionError'
    if (facts.code !== undefined) this.code = facts.code
    if (facts.status !== undefined) this.status = facts.status
    if (facts.foreignStatus !== undefined) this.foreignStatus = facts.foreignStatus
  }
}
