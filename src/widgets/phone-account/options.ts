// What the phone's account panel is given.

import type { NetworkSession, SessionProfile } from '../../data/network-session/types.ts'
import type { LegacyTransferResult } from '../../data/phone-store/transfer.ts'
import type { PhoneDataSource } from '../../data/phone-store/types.ts'
import type { CatalogFile } from '../company-prices/index.ts'

export interface PhoneAccountOptions {
  session: NetworkSession
  core: PhoneDataSource
  /** False: the account may not change now. */
  beforeSwitch(): Promise<boolean>
  /** Copies the work made without an account into the given one. */
  transfer(profile: SessionProfile): Promise<LegacyTransferResult>
  saveFile(file: CatalogFile): Promise<unknown>
  /** Which service the phone talks to, in one word. */
  environment: string
}
