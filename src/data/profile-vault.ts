// One login record per server in the phone's secure store, which keeps a single text for the whole
// app: an app pointed at another server must not destroy the login made on the first.

import { createTurns } from '../core/turns.ts'
import { isPlainRecord } from '../core/unknown-values.ts'
import type { ProfileStore, StoredProfile } from './network-session/types.ts'

export interface ProfileVaultRecord {
  version: 2
  profiles: Record<string, StoredProfile>
}

/** What an older app left: a bare profile. */
type VaultContent = ProfileVaultRecord | StoredProfile | null

interface VaultStore {
  get(): Promise<VaultContent>
  set(record: ProfileVaultRecord | null): Promise<void>
}

/** The secure store of the phone's shell, which is handed in. */
export interface TextVault {
  get(): Promise<{ value: string | null }>
  set(options: { value: string | null }): Promise<void>
}

const TEXT = {
  otherServer: 'Профиль другого сервера нельзя сохранить в текущем окружении.',
  damaged: 'Запись входа повреждена.',
}

/** Shared by every vault of the page, since they all write the same text. */
const inTurn = createTurns()

export function createProfileVault({
  store,
  apiBase,
}: {
  store: VaultStore
  apiBase: string
}): ProfileStore {
  const { origin } = new URL(apiBase)

  async function write(profile: StoredProfile | null) {
    if (profile && new URL(profile.apiBase).origin !== origin) throw new Error(TEXT.otherServer)
    const { [origin]: _, ...others } = profilesOf(await readable(store))
    const profiles = profile ? { ...others, [origin]: profile } : others
    await store.set(Object.keys(profiles).length > 0 ? { version: 2, profiles } : null)
  }

  return {
    async get() {
      await inTurn(() => {}) // until every write asked for before is done
      const content = await store.get()
      if (!content || !isRecord(content)) return content
      const profiles = profilesOf(content)
      // Another server's profile tells the session to explain why this one is signed out.
      return profiles[origin] ?? Object.values(profiles)[0] ?? null
    },
    set: (profile) => inTurn(() => write(profile)),
  }
}

export function textVaultStore(vault: TextVault): VaultStore {
  return {
    async get() {
      // Asked twice: the phone's vault may refuse for a moment, and a login that can't be read is given up.
      const { value } = await vault.get().catch(() => vault.get())
      try {
        return value ? JSON.parse(value) : null
      } catch {
        // The parser's own message quotes the text, and the token with it.
        throw new SyntaxError(TEXT.damaged)
      }
    },
    set: (record) => vault.set({ value: record && JSON.stringify(record) }),
  }
}

/** A damaged text counts as none, or nobody could sign in again; an unreadable store does not. */
async function readable(store: VaultStore): Promise<VaultContent> {
  try {
    return await store.get()
  } catch (error) {
    if (error instanceof SyntaxError) return null
    throw error
  }
}

function isRecord(content: ProfileVaultRecord | StoredProfile): content is ProfileVaultRecord {
  return 'version' in content && content.version === 2
}

function profilesOf(content: VaultContent): Record<string, StoredProfile> {
  if (!content) return {}
  if (!isRecord(content))
    return content.apiBase ? { [new URL(content.apiBase).origin]: content } : {}
  const { profiles } = content
  return isPlainRecord(profiles) ? profiles : {}
}
