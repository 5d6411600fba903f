// What the session knows at this moment, and the means it was given. The other files here are the
// stories that change it.

import type { Line } from './exchange.ts'
import { createProfileKeeper, type ProfileKeeper } from './profile-keeper.ts'
import { revocationMarks } from './revocation-marks.ts'
import type { NetworkSessionOptions, ProfileStore, SessionProfile, SessionStatus } from './types.ts'

const REQUEST_TIMEOUT_MS = 20_000

export interface AccessToken {
  token: string
  /** Milliseconds. */
  expiresAt: number
}

export interface SessionState extends Line {
  readonly vault: ProfileStore
  /** Holds the employee's profile, or none when signed out. */
  readonly keeper: ProfileKeeper
  readonly marks: ReturnType<typeof revocationMarks>
  readonly now: () => number
  readonly newDeviceId: () => string
  readonly requestTimeoutMs: number
  /** Called when the service ends the login. */
  readonly listeners: Set<() => void>
  access: AccessToken | null
  /** The renewal on its way: there is never a second one. */
  renewing: Promise<void> | null
  /** A sentence for the employee, or empty. */
  recoveryNotice: string
  /** What the service said it can do when it was last asked. */
  features: Record<string, unknown> | null
}

export function signedOutState(options: NetworkSessionOptions): SessionState {
  const { apiBase, vault, requestTimeoutMs = REQUEST_TIMEOUT_MS } = options
  return {
    apiBase,
    vault,
    requestTimeoutMs,
    fetchImpl: options.fetchImpl ?? ((input, init) => fetch(input, init)),
    online: options.online ?? (() => globalThis.navigator?.onLine !== false),
    now: options.now ?? Date.now,
    newDeviceId: options.deviceId ?? (() => crypto.randomUUID()),
    keeper: createProfileKeeper(vault),
    marks: revocationMarks(options.revocationStore),
    listeners: new Set(),
    access: null,
    isReachable: false,
    renewing: null,
    recoveryNotice: '',
    features: null,
  }
}

/** What the pages may know of the employee: no tokens, no device. */
export function publicProfile({ keeper }: SessionState): SessionProfile | null {
  if (!keeper.current) return null
  const { scopeKey, user, company, moduleKey } = keeper.current
  return { scopeKey, user, company, moduleKey }
}

export function publicStatus({ access, now, isReachable, keeper }: SessionState): SessionStatus {
  return {
    authenticated: access !== null && now() < access.expiresAt,
    reachable: isReachable,
    operations: { company: true, threeD: true },
    revoked: keeper.current?.accessRevoked === true,
  }
}
