// The employee's profile in memory and in the vault. Changes follow each other: a price list saved
// during a renewal would otherwise write the spent token back and sign the employee out.

import { createTurns } from '../../core/turns.ts'
import { hexOf } from '../base64.ts'
import { type ProfileStore, SessionError, type StoredProfile } from './types.ts'

const TEXT = { signedOut: 'Нужен вход.' }

export interface ProfileKeeper {
  readonly current: StoredProfile | null
  /** The vault first, then memory; a failed write changes neither. */
  change(change: (profile: StoredProfile) => StoredProfile): Promise<StoredProfile>
  begin(profile: StoredProfile): Promise<void>
  /** Takes what the vault already holds, or nothing. */
  hold(profile: StoredProfile | null): void
  /** Ends the login at once, whether the vault can write or not. */
  revoke(): Promise<void>
  /** Clears the vault and answers the profile that was held; nothing can write it back meanwhile. */
  leave(): Promise<StoredProfile | null>
}

export function createProfileKeeper(vault: ProfileStore): ProfileKeeper {
  let profile: StoredProfile | null = null
  let isLeaving = false
  const inTurn = createTurns()

  return {
    get current() {
      return profile
    },
    change: (change) =>
      inTurn(async () => {
        const before = profile
        if (!before || isLeaving) throw signedOut()
        const next = change(before)
        await vault.set(next)
        if (profile !== before) throw signedOut() // the service has ended the login meanwhile
        profile = next
        return next
      }),
    begin: (next) =>
      inTurn(async () => {
        await vault.set(next)
        profile = next
      }),
    hold(next) {
      profile = next
    },
    async revoke() {
      if (!profile) return
      profile = revoked(profile)
      // The mark in the local storage holds even when this write fails.
      await inTurn(() => profile && vault.set(profile)).catch(() => {})
    },
    async leave() {
      isLeaving = true
      try {
        await inTurn(() => vault.set(null))
        const left = profile
        profile = null
        return left
      } finally {
        isLeaving = false
      }
    },
  }
}

export function revoked(profile: StoredProfile): StoredProfile {
  const { refreshToken: _, pendingRefresh: __, ...rest } = profile
  return { ...rest, accessRevoked: true }
}

function signedOut(): SessionError {
  return new SessionError(TEXT.signedOut, { code: 'login_required' })
}

/** The same employee of the same company on the same server always gets the same key. */
export async function scopeKeyOf(
  apiBase: string,
  userId: string | number,
  moduleKey: string,
): Promise<string> {
  const account = JSON.stringify([new URL(apiBase).origin, userId, moduleKey])
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(account))
  return `account_${hexOf(new Uint8Array(digest))}`
}
