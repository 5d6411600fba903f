// The employee's session on the phone, whose login lies in the phone's secure store.

import { createNetworkSession } from '../data/network-session/index.ts'
import { createProfileVault, textVaultStore } from '../data/profile-vault.ts'
import { sessionVault } from './native.ts'

export const createVaultSession = (apiBase: string) =>
  createNetworkSession({
    apiBase,
    vault: createProfileVault({ store: textVaultStore(sessionVault), apiBase }),
  })
