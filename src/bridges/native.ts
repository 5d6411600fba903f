// The one door to the phone's native side: the database, files, the secure vault and sharing. What lies
// behind it is chosen by the shell; nothing here knows an estimate.

import { App } from '@capacitor/app'
import { Capacitor, registerPlugin } from '@capacitor/core'
import { Directory, Filesystem } from '@capacitor/filesystem'
import { Share, type ShareOptions } from '@capacitor/share'
import type { SQLiteConnection } from '@capacitor-community/sqlite'
import { blobToBase64 } from '../data/base64.ts'
import { messageOf } from '../data/failure-message.ts'
import { migrateSchema } from '../data/phone-store/schema.ts'
import type { AttachmentFileStore, DatabaseAdapter } from '../data/phone-store/types.ts'
import type { TextVault } from '../data/profile-vault.ts'

const SHEET_ANSWER_MS = 2000

/** The phone's secure store, which keeps one text for the whole app. */
export const sessionVault = registerPlugin<TextVault>('SessionVault')

export const isNativePlatform = (): boolean => Capacitor.isNativePlatform()

let connectionManager: Promise<SQLiteConnection> | undefined

/** The SQLite plugin is loaded when a store opens: the service's own pages never need it. */
function connections(): Promise<SQLiteConnection> {
  connectionManager ??= import('@capacitor-community/sqlite').then(
    ({ CapacitorSQLite, SQLiteConnection }) => new SQLiteConnection(CapacitorSQLite),
  )
  return connectionManager
}

/** The native side keeps its connections over a page reload; this closes those the page lost. */
export async function dropLostConnections(): Promise<void> {
  try {
    await (await connections()).checkConnectionsConsistency()
  } catch (error) {
    console.warn('[native] База данных не проверила соединения прошлой страницы.', error)
  }
}

/** Opens the named database, or answers the connection already open, with the latest schema. */
export async function openDatabase(name: string): Promise<DatabaseAdapter> {
  const manager = await connections()
  const existing = await manager.isConnection(name, false).catch(() => ({ result: false }))
  const connection = existing.result
    ? await manager.retrieveConnection(name, false)
    : await manager.createConnection(name, false, 'no-encryption', 1, false)
  if (!(await connection.isDBOpen()).result) await connection.open()
  // The plugin wraps every call in a transaction of its own unless it is told not to, and that one
  // would silently roll back the store's.
  const database: DatabaseAdapter = {
    async execute(script) {
      await connection.execute(script, false)
    },
    query: (sql, parameters = []) => connection.query(sql, parameters),
    async run(sql, parameters = []) {
      await connection.run(sql, parameters, false)
    },
  }
  await migrateSchema(database)
  return database
}

/** Attachment files in the app's data directory. */
export function createAttachmentFileStore(): AttachmentFileStore {
  const read = async (path: string): Promise<string> => {
    const { data } = await Filesystem.readFile({ path, directory: Directory.Data })
    return typeof data === 'string' ? data : blobToBase64(data)
  }
  const write = (path: string, base64: string) => writeAppFile('data', path, base64)
  return {
    async write({ dir, id, ext, base64 }) {
      const path = `${dir}/${id}.${ext}`
      await write(path, base64)
      return path
    },
    async copyFrom(_source, from, to) {
      await write(to, await read(from))
    },
    read,
    async readUrl(path) {
      const { uri } = await Filesystem.getUri({ path, directory: Directory.Data })
      return Capacitor.convertFileSrc(uri)
    },
    remove: (path) => Filesystem.deleteFile({ path, directory: Directory.Data }),
    listDir,
  }
}

/** Writes a file into a folder of the app, and answers its native address. */
export async function writeAppFile(
  directory: 'data' | 'cache',
  path: string,
  base64: string,
): Promise<string> {
  const { uri } = await Filesystem.writeFile({
    path,
    data: base64,
    directory: directory === 'cache' ? Directory.Cache : Directory.Data,
    recursive: true,
  })
  return uri
}

/** Opens the system's share sheet. False: the employee closed it, which phones report as a failure. */
export async function openShareSheet(options: ShareOptions): Promise<boolean> {
  const { isBack, forget } = returnToApp()
  try {
    await Promise.race([Share.share(options), isBack])
    return true
  } catch (error) {
    if (/cancel/i.test(messageOf(error))) return false
    throw error
  } finally {
    forget()
  }
}

/** Some phones never tell that the share sheet has closed: a while after the return to the app it counts as closed. */
function returnToApp() {
  let forget = () => {}
  const isBack = new Promise<void>((resolve) => {
    let timer: ReturnType<typeof setTimeout> | undefined
    forget = watchAppActivity((isActive) => {
      clearTimeout(timer)
      if (isActive) timer = setTimeout(resolve, SHEET_ANSWER_MS)
    })
  })
  return { isBack, forget }
}

/** Tells when the app goes out of sight and comes back. Call the answer to hear no more of it. */
export function watchAppActivity(tell: (isActive: boolean) => void): () => void {
  const listeners = [
    App.addListener('appStateChange', ({ isActive }) => tell(isActive)),
    App.addListener('pause', () => tell(false)),
  ]
  return () => {
    for (const listener of listeners) void listener.then((handle) => handle.remove())
  }
}

/** A folder that was never written is an empty one. */
async function listDir(path: string): ReturnType<AttachmentFileStore['listDir']> {
  try {
    const { files } = await Filesystem.readdir({ path, directory: Directory.Data })
    return files.map(({ name, type }) => ({ name, type }))
  } catch {
    return []
  }
}
