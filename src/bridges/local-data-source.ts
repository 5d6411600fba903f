// The phone's data source, put together from the native side: it registers the factory that the
// estimate page asks for its store.

import type { SessionProfile } from '../data/network-session/types.ts'
import { attachmentRootOf, createLocalCore } from '../data/phone-store/core.ts'
import { transferLegacyWork } from '../data/phone-store/transfer.ts'
import type { PhoneDataSource } from '../data/phone-store/types.ts'
import { createSyncScheduler } from '../data/sync/scheduler.ts'
import type { SyncFacade } from '../data/sync/types.ts'
import type { CatalogFile } from '../widgets/company-prices/index.ts'
import { mountConflictPanel } from '../widgets/conflict-panel.ts'
import { attachEstimateMenu } from '../widgets/estimate-navigation/index.ts'
import { mountPhoneAccount } from '../widgets/phone-account/index.ts'
import {
  createAttachmentFileStore,
  dropLostConnections,
  isNativePlatform,
  openDatabase,
  openShareSheet,
  writeAppFile,
} from './native.ts'
import { attachNativeThreeDHost } from './three-d-host/index.ts'
import { createRoomProjectOpener } from './three-d-host/open-project.ts'
import { createVaultSession } from './vault-session.ts'

const TEXT = {
  notNative:
    'Плагин SQLite (@capacitor-community/sqlite) недоступен вне нативной платформы Android — нужен реальный телефон/эмулятор.',
  notOpened: 'Не удалось открыть постоянное хранилище. Данные смет сохранены. Повторите запуск.',
  notShared: 'Каталог не выгружен: меню «Поделиться» закрыто.',
}

class NotNativePlatformError extends Error {
  override name = 'NotNativePlatformError'
  code = 'NOT_NATIVE_PLATFORM'
}

class StorageInitError extends Error {
  override name = 'StorageInitError'
  code = 'STORAGE_INIT_FAILED'
}

async function createLocalDataSource(): Promise<PhoneDataSource> {
  if (!isNativePlatform()) throw new NotNativePlatformError(TEXT.notNative)
  try {
    return await assemble(window.KORVANT_API_BASE ?? '')
  } catch (cause) {
    throw new StorageInitError(TEXT.notOpened, { cause })
  }
}

async function assemble(apiBase: string): Promise<PhoneDataSource> {
  const session = apiBase ? createVaultSession(apiBase) : undefined
  await dropLostConnections()
  const fileStore = createAttachmentFileStore()
  const core = await createLocalCore({ session, openDatabase, fileStore })
  const attachmentsSettled = watchAttachments(core)
  const source = core as unknown as PhoneDataSource

  if (session && core.sync) {
    const { engine, inbound } = core.sync
    const scheduler = createSyncScheduler({
      sync: engine,
      inbound,
      session,
      onAfterSave: core.onAfterSave,
    })
    Object.assign(core.sync, { check: scheduler.check } satisfies Pick<SyncFacade, 'check'>)
    source.mountConflictPanel = (options) => mountConflictPanel(source, options)
  }
  source.mountSessionPanel = (beforeSwitch) => {
    if (!session) return
    mountPhoneAccount({
      session,
      core: source,
      beforeSwitch: async () => {
        await attachmentsSettled()
        return beforeSwitch()
      },
      transfer: (profile) =>
        core.exclusive(async () => transferLegacyWork(await transferRequest(profile, fileStore))),
      saveFile: shareCatalogFile,
      environment: apiEnvironmentLabel(apiBase),
    })
  }
  source.mountApplicationMenu = () => attachEstimateMenu({})
  source.openRoomProject = createRoomProjectOpener(source)
  if (session) attachNativeThreeDHost(session)

  await core
    .reconcileOrphanAttachments()
    .catch((error) => console.warn('[local-data-source] Лишние файлы не удалены', error))
  source.sync?.check().catch((error) => console.warn('[local-data-source]', error))
  return source
}

/**
 * Answers how to wait for photos and voice notes that are being stored or removed. Each of them writes a file before
 * its row, so an account may change only between them.
 */
function watchAttachments(core: Awaited<ReturnType<typeof createLocalCore>>) {
  const running = new Set<Promise<unknown>>()
  const watched =
    <Request, Answer>(operation: (request: Request) => Promise<Answer>) =>
    (request: Request) => {
      const promise = operation(request)
      const forget = () => void running.delete(promise)
      running.add(promise)
      promise.then(forget, forget)
      return promise
    }
  core.addPhoto = watched(core.addPhoto)
  core.removePhoto = watched(core.removePhoto)
  core.addVoiceNote = watched(core.addVoiceNote)
  core.removeVoiceNote = watched(core.removeVoiceNote)
  return () => Promise.allSettled(running)
}

async function transferRequest(
  { scopeKey, moduleKey }: SessionProfile,
  files: ReturnType<typeof createAttachmentFileStore>,
) {
  return {
    sourceDb: await openDatabase('korvant'),
    targetDb: await openDatabase(`korvant_${scopeKey}`),
    sourceFiles: files,
    targetFiles: files,
    moduleKey,
    attachmentRoot: attachmentRootOf(scopeKey),
    targetScope: scopeKey,
  }
}

async function shareCatalogFile({ filename, base64 }: CatalogFile) {
  // The name comes from the service and must not lead out of the folder.
  const name = filename.split(/[/\\]/).at(-1) || 'catalog'
  const uri = await writeAppFile('cache', `company-catalog/${name}`, base64)
  const isShared = await openShareSheet({
    title: 'Каталог компании',
    url: uri,
    dialogTitle: 'Сохранить или отправить каталог',
  })
  if (!isShared) throw new Error(TEXT.notShared)
}

/** A short word for the server's address; both known origins are settings of the build. */
function apiEnvironmentLabel(apiBase: string): string {
  const { origin, host } = new URL(apiBase)
  if (origin === import.meta.env.VITE_KORVANT_STAGE) return 'stage'
  return origin === import.meta.env.VITE_KORVANT_PRODUCTION ? 'production' : host
}

window.KORVANT_CREATE_LOCAL_DATA_SOURCE = createLocalDataSource
