// Where the service keeps its data between two starts: one file with the state, one for each large
// record, and a folder of pictures. A file is always written anew and then put in the old one's
// place, so a power cut leaves either the old content or the new one.

import { randomUUID } from 'node:crypto'
import { mkdir, open, readdir, readFile, rename, rm, stat, statfs } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Keep } from './changes.ts'
import type { RecordKind, StoredRecord } from './records.ts'
import { emptyState, findModule, RECORD_KINDS, type ServiceState } from './state.ts'

const FORGOTTEN_AFTER_MS = 24 * 60 * 60 * 1000
const HALF_WRITTEN = '.new'
const IDS = /\b[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\b/g

/** Each change writes the state anew beside the old one: pictures leave room for so many of it. */
const SPARE_STATES = 5

/** Names are the store's own; nothing from a request ever becomes one. */
export interface FileStore {
  /** An answer belongs to a change, which one company's pictures must not keep the others from. */
  write(bytes: Uint8Array, kind?: 'picture' | 'answer'): Promise<string>
  read(name: string): Promise<Uint8Array<ArrayBuffer>>
}

export interface Storage {
  /** Null in a new folder. */
  state: ServiceState | null
  records: StoredRecord[]
  files: FileStore
  keep: Keep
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

export async function openStorage(folder: string, freeBytes = freeBytesOf): Promise<Storage> {
  const statePath = join(folder, 'state.json')
  const filesFolder = join(folder, 'files')
  const recordPath = (kind: RecordKind, id: string) => join(folder, 'records', kind, `${id}.json`)
  await mkdir(filesFolder, { recursive: true })
  for (const kind of RECORD_KINDS) await mkdir(dirname(recordPath(kind, '')), { recursive: true })
  await removeHalfWritten(folder)

  const stateText = await readIfPresent(statePath)
  const state = stateText === null ? null : readState(stateText, statePath)
  const records: StoredRecord[] = []
  const texts = [stateText ?? '']
  for (const kind of RECORD_KINDS) {
    for (const name of await readdir(dirname(recordPath(kind, '')))) {
      const path = recordPath(kind, name.slice(0, -'.json'.length))
      const text = await readFile(path, 'utf8')
      const record = readJson(text, path) as StoredRecord['record']
      if (state && !findModule(state, record.moduleKey)) {
        await rm(path)
        continue
      }
      records.push({ kind, record })
      texts.push(text)
    }
  }
  if (state) await removeForgottenFiles(filesFolder, texts)

  return {
    state,
    records,
    files: {
      async write(bytes, kind = 'picture') {
        if (kind === 'picture') await leaveRoom(await freeBytes(folder), bytes.length, statePath)
        const name = randomUUID()
        await replaceFiles([[join(filesFolder, name), bytes]])
        return name
      },
      read: async (name) => new Uint8Array(await readFile(join(filesFolder, name))),
    },
    async keep({ stateText: newText, records: changed }) {
      const contents: [path: string, content: string][] = []
      for (const { kind, id, text } of changed) {
        if (id.match(IDS)?.[0] !== id) throw new Error(`No name for a file: ${id}`)
        if (text !== null) contents.push([recordPath(kind, id), text])
      }
      if (newText !== null) contents.push([statePath, newText])
      await replaceFiles(contents)
      for (const { kind, id, text } of changed)
        if (text === null) await rm(recordPath(kind, id), { force: true })
    },
  }
}

/**
 * A full disk shows while the new files are written; until then every old one stands, and what was written
 * of the new ones goes again, or nothing smaller would fit either.
 */
async function replaceFiles(contents: [path: string, content: string | Uint8Array][]) {
  try {
    for (const [path, content] of contents) await writeWhole(path + HALF_WRITTEN, content)
  } catch (error) {
    for (const [path] of contents) await rm(path + HALF_WRITTEN, { force: true })
    throw error
  }
  for (const [path] of contents) await rename(path + HALF_WRITTEN, path)
}

async function freeBytesOf(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder)
  return bavail * bsize
}

async function leaveRoom(free: number, bytes: number, statePath: string) {
  const [state] = await Promise.allSettled([stat(statePath)]) // A new folder has none.
  const spare = state.status === 'fulfilled' ? state.value.size * SPARE_STATES : 0
  if (free < bytes + spare) throw new Error(`No room for pictures beside ${statePath}`)
}

async function writeWhole(path: string, content: string | Uint8Array) {
  const file = await open(path, 'w')
  try {
    await file.writeFile(content)
    await file.sync()
  } finally {
    await file.close()
  }
}

/** A crash in the middle of a writing has left them. */
async function removeHalfWritten(folder: string) {
  for (const name of await readdir(folder, { recursive: true }))
    if (name.endsWith(HALF_WRITTEN)) await rm(join(folder, name), { force: true })
}

async function readIfPresent(path: string): Promise<string | null> {
  try {
    return await readFile(path, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
}

function readState(text: string, path: string): ServiceState {
  const state = readJson(text, path) as Partial<ServiceState>
  if (state.version !== 1) throw unreadable(path)
  return { ...emptyState(), ...state }
}

/** A damaged file stops the start: starting without it would overwrite what may still be saved. */
function readJson(text: string, path: string): object {
  let content: unknown = null
  try {
    content = JSON.parse(text)
  } catch {
    // the sentence below says it all
  }
  if (typeof content !== 'object' || content === null) throw unreadable(path)
  return content
}

const unreadable = (path: string) =>
  new Error(`${path} не читается. Переместите или удалите этот файл и запустите снова.`)

/** Removed photos lose their files here. A young file may belong to a service that still runs. */
async function removeForgottenFiles(folder: string, texts: string[]) {
  const known = new Set(texts.flatMap((text) => text.match(IDS) ?? []))
  for (const name of await readdir(folder)) {
    const path = join(folder, name)
    if (!known.has(name) && Date.now() - (await stat(path)).mtimeMs > FORGOTTEN_AFTER_MS)
      await rm(path)
  }
}
