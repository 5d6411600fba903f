// Puts the store of one account together: its database, its files and, for a signed-in employee, the
// engines that keep it in step with the service.

import { sha256OfBase64 } from '../base64.ts'
import type { EmployeeSession, SessionProfile } from '../network-session/types.ts'
import { createConflictStore } from '../sync/conflicts/index.ts'
import { createInboundSync } from '../sync/feed/index.ts'
import { createSyncEngine, type SyncEngine } from '../sync/push/index.ts'
import { syncStatusText } from '../sync/status.ts'
import type { SyncFacade } from '../sync/types.ts'
import { createLocalRepository } from './repository.ts'
import type {
  AttachmentFileStore,
  DatabaseAdapter,
  LocalRepository,
  PhoneDataSource,
} from './types.ts'
import type { Clock } from './values.ts'

interface LocalCoreOptions {
  /** Absent when no server address is configured. */
  session?: EmployeeSession
  /** Answers the named database with the latest schema. */
  openDatabase(name: string): Promise<DatabaseAdapter>
  fileStore: AttachmentFileStore
  now?: Clock
  online?: () => boolean
}

/** The scheduler adds `check`, once it runs. */
export type CoreSync = Omit<SyncFacade, 'check' | 'engine'> & { engine: SyncEngine }

/**
 * moduleKey, sync and the two conflict methods are there only after a personal sign-in.
 * networkSession is there whenever a session was passed, signed in or not.
 */
export interface LocalCore
  extends LocalRepository,
    Pick<PhoneDataSource, 'scopeKey' | 'moduleKey' | 'getConflict' | 'resolveConflict'> {
  networkSession?: EmployeeSession
  sync?: CoreSync
}

/**
 * The session is restored first, because the profile decides which database is opened and where
 * attachments lie. A missing session and a session without a profile both lead to the store
 * without an account.
 */
export async function createLocalCore(options: LocalCoreOptions): Promise<LocalCore> {
  const { session, openDatabase, fileStore, now = Date.now } = options
  const profile = (await session?.restore()) ?? null
  const scope = scopeOf(profile)
  const store = createLocalRepository({
    db: await openDatabase(scope.database),
    fileStore,
    attachmentRoot: scope.attachmentRoot,
    sync: profile !== null,
    now,
  })
  // Object.assign extends the store itself, so core and store are one object. Spreading null or
  // undefined adds nothing, which leaves the optional keys absent instead of undefined.
  const core: LocalCore = Object.assign(store, {
    scopeKey: scope.scopeKey,
    ...(profile && { moduleKey: profile.moduleKey }),
    ...(session && { networkSession: session }),
  })
  if (!session || !profile) return core
  // The sync members are attached before the company's record is written, so a failure of that
  // write leaves the core complete.
  Object.assign(core, syncMembers(store, session, profile, { ...options, now }))
  // A full phone can't store the company's record, but still shows what it keeps.
  await store
    .cacheCompany(profile.moduleKey, profile.company)
    .catch((error) => console.warn('[phone-store]', error))
  return core
}

/** Work made without a personal sign-in has a store of its own. */
function scopeOf(profile: SessionProfile | null) {
  if (!profile)
    return { scopeKey: 'legacy', database: 'korvant', attachmentRoot: 'korvant-attachments' }
  const { scopeKey } = profile
  // With scopeKey 'a1' the database name ends in '_a1' and the files lie under
  // 'files/accounts/a1/attachments', so two accounts share neither rows nor photos.
  return { scopeKey, database: `korvant_${scopeKey}`, attachmentRoot: attachmentRootOf(scopeKey) }
}

export function attachmentRootOf(scopeKey: string): string {
  return `files/accounts/${scopeKey}/attachments`
}

/**
 * The engine, the inbound side and the conflict store all get the transaction of the one store, so
 * their writes wait in the same queue as the employee's saves.
 */
function syncMembers(
  store: LocalRepository,
  session: EmployeeSession,
  { moduleKey }: SessionProfile,
  { fileStore, now, online }: LocalCoreOptions & { now: Clock },
): Required<Pick<LocalCore, 'getConflict' | 'resolveConflict' | 'sync'>> {
  const { db, transaction, idGen, readAttachment, writeAttachmentFile: write } = store
  // The engine comes first because the other two are given its notify, through which their changes
  // reach the sending side.
  const engine = createSyncEngine({ db, transaction, session, readAttachment, now, online })
  const photos = { write, remove: store.removeAttachmentFile }
  const damaged = store.damagedEstimates
  const inbound = createInboundSync({
    db,
    transaction,
    session,
    moduleKey,
    photos,
    damaged,
    afterEstimates: engine.notify,
    now,
  })
  const conflicts = createConflictStore({
    db,
    transaction,
    idGen,
    files: { read: fileStore.read, write },
    sha256: sha256OfBase64,
    now,
    afterChange: engine.notify,
  })
  return {
    getConflict: conflicts.getConflict,
    resolveConflict: conflicts.resolve,
    sync: syncFacade(engine, inbound),
  }
}

function syncFacade(engine: SyncEngine, inbound: SyncFacade['inbound']): CoreSync {
  // lastChanged, lastPass, busy and activeEstimateId are getters because the engine's values
  // change with time. Copying this object with a spread would freeze them at the moment of the
  // copy.
  return {
    inbound,
    get lastChanged() {
      return engine.lastPass.changed ?? []
    },
    run: engine.run,
    subscribe: engine.subscribe,
    summary: engine.summary,
    statusFor: engine.statusFor,
    get lastPass() {
      return engine.lastPass
    },
    get busy() {
      return engine.busy
    },
    get activeEstimateId() {
      return engine.activeEstimateId
    },
    async statusText(estimateId) {
      // Without an estimate id the text is empty and the engine is not asked.
      return estimateId ? syncStatusText(await engine.statusFor(estimateId), engine.lastPass) : ''
    },
    engine,
  }
}
