// Where the service keeps its data between two starts: one file with the whole state, and a folder
// of pictures. A file is always written anew and then put in the old one's place, so a power cut
// leaves either the old state or the new one.

import { randomUUID } from 'node:crypto'
import { mkdir, open, readdir, readFile, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { ServiceState } from './state.ts'

const FORGOTTEN_AFTER_MS = 24 * 60 * 60 * 1000

/** Names are the store's own; nothing from a request ever becomes one. */
export interface FileStore {
  write(bytes: Uint8Array): Promise<string>
  read(name: string): Promise<Uint8Array<ArrayBuffer>>
}

export interface Storage {
  /** Null in a new folder. */
  state: ServiceState | null
  files: FileStore
  /** Settles when this state, or a newer one, is on the disk. */
  save(state: ServiceState): Promise<void>
}

export function memoryFiles(): FileStore {
  const files = new Map<string, Uint8Array>()
  return {
    async write(bytes) {
      const name = randomUUID()
      files.set(name, bytes.slice())
      return name
    },
    async read(name) {
      const bytes = files.get(name)
      if (!bytes) throw new Error(`No file ${name}`)
      return new Uint8Array(bytes)
    },
  }
}

export async function openStorage(folder: string): Promise<Storage> {
  const statePath = join(folder, 'state.json')
  const filesFolder = join(folder, 'files')
  await mkdir(filesFolder, { recursive: true })
  const text = await readIfPresent(statePath)
  const state = text === null ? null : readState(text, statePath)
  if (text !== null) await removeForgottenFiles(filesFolder, text)
  return {
    state,
    files: {
      async write(bytes) {
        const name = randomUUID()
        await replaceFile(join(filesFolder, name), bytes)
        return name
      },
      read: async (name) => new Uint8Array(await readFile(join(filesFolder, name))),
    },
    save: latestOnly((newText) => replaceFile(statePath, newText)),
  }
}

/** Changes that arrive while one is being written share the next writing. */
function latestOnly(write: (text: string) => Promise<void>) {
  let running: Promise<void> = Promise.resolve()
  let waiting: { text: string; written: Promise<void> } | null = null
  return (state: ServiceState): Promise<void> => {
    const text = JSON.stringify(state)
    if (waiting) {
      waiting.text = text
      return waiting.written
    }
    const next = { text, written: running }
    next.written = running.then(() => {
      waiting = null
      return write(next.text)
    })
    waiting = next
    running = next.written.catch(() => {}) // the caller of this writing hears of its failure
    return next.written
  }
}

async function replaceFile(path: string, content: string | Uint8Array) {
  const newPath = `${path}.new`
  const file = await open(newPath, 'w')
  try {
    await file.writeFile(content)
    await file.sync()
  } finally {
    await file.close()
  }
  await rename(newPath, path)
}

async function readIfPresent(path: string): Promise<string | null> {
  try {
    return await readFile(path, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
}

/** A damaged file stops the start: starting empty would overwrite what may still be saved. */
function readState(text: string, path: string): ServiceState {
  let state: Partial<ServiceState> | null = null
  try {
    state = JSON.parse(text)
  } catch {
    // the sentence below says it all
  }
  if (state?.version !== 1)
    throw new Error(`${path} не читается. Переместите или удалите этот файл и запустите снова.`)
  return state as ServiceState
}

/** Removed photos lose their files here. A young file may belong to a service that still runs. */
async function removeForgottenFiles(folder: string, stateText: string) {
  const known = new Set(stateText.match(/[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}/g))
  for (const name of await readdir(folder)) {
    const path = join(folder, name)
    if (!known.has(name) && Date.now() - (await stat(path)).mtimeMs > FORGOTTEN_AFTER_MS)
      await rm(path)
  }
}
