// Where the service keeps its data between two starts: one file with the state, and one for each record,
// each picture and each answer that may be asked for again. What else lies in the folder is somebody's
// own: it is neither read nor removed.

import { randomUUID } from 'node:crypto'
import { mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { KeptAnswer, ReadAnswer } from './answers.ts'
import type { Keep } from './changes.ts'
import {
  CHANGE_LIST,
  changeFiles,
  finishChange,
  HALF_WRITTEN,
  readIfPresent,
  readJson,
  unreadable,
  writeNew,
} from './files-at-once.ts'
import type { RecordKind, StoredRecord } from './records.ts'
import { hashOf } from './secrets.ts'
import { findModule, RECORD_KINDS, type ServiceState } from './state.ts'

const STATE = 'state.json'
const PICTURES = 'files'
const ANSWERS = 'answers'
const folderOf = (kind: RecordKind) => join('records', kind)
const FOLDERS = [PICTURES, ANSWERS, ...RECORD_KINDS.map(folderOf)]

const answerName = (id: string) => `${id}.json`

const OWN_ID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/
const isOwnName = (name: string) => /^[\da-f-]{36,64}\.json$/.test(name)

/** Names are the store's own; nothing from a request ever becomes one. */
export interface FileStore {
  write(bytes: Uint8Array): Promise<string>
  read(name: string): Promise<Uint8Array<ArrayBuffer>>
}

export interface Storage {
  /** Null in a new folder. */
  state: ServiceState | null
  records: StoredRecord[]
  files: FileStore
  readAnswer: ReadAnswer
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

export async function openStorage(folder: string): Promise<Storage> {
  for (const name of FOLDERS) await mkdir(join(folder, name), { recursive: true })
  await finishChange(folder)
  await removeHalfWritten(folder)
  const state = await readState(folder)
  const records = await readRecords(folder, state)
  /** Most requests come only once, and need no look at the disk. */
  const answers = new Set(await readdir(join(folder, ANSWERS)))

  return {
    state,
    records,
    files: {
      async write(bytes) {
        const name = randomUUID()
        const path = join(folder, PICTURES, name)
        try {
          await writeNew(path, bytes)
        } catch (error) {
          await rm(path, { force: true }) // Or no smaller picture would fit either.
          throw error
        }
        return name
      },
      read: async (name) => new Uint8Array(await readFile(join(folder, PICTURES, name))),
    },
    async readAnswer(id) {
      const name = answerName(id)
      if (!answers.has(name)) return null
      await finishChange(folder) // The newest answer may still wait for its place.
      const path = join(folder, ANSWERS, name)
      return readJson(await readFile(path, 'utf8'), path) as KeptAnswer
    },
    async keep({ stateText, records, answer }) {
      const changes = records.map(({ kind, id, text }) => ({
        name: recordName(kind, id),
        content: text,
      }))
      if (answer) {
        const name = join(ANSWERS, answerName(answer.id))
        changes.push({ name, content: JSON.stringify(answer.kept) })
      }
      if (stateText !== null) changes.push({ name: STATE, content: stateText })
      await changeFiles(folder, changes)
      if (answer) answers.add(answerName(answer.id))
    },
  }
}

/** Removes what a crash in the middle of a writing has left. */
async function removeHalfWritten(folder: string) {
  for (const name of [STATE, CHANGE_LIST])
    await rm(join(folder, name + HALF_WRITTEN), { force: true })
  for (const inside of FOLDERS)
    for (const name of await readdir(join(folder, inside)))
      if (name.endsWith(HALF_WRITTEN) && isOwnName(name.slice(0, -HALF_WRITTEN.length)))
        await rm(join(folder, inside, name))
}

async function readState(folder: string): Promise<ServiceState | null> {
  const path = join(folder, STATE)
  const text = await readIfPresent(path)
  if (text === null) return null
  const state = readJson(text, path) as ServiceState
  if (state.version !== 2) throw unreadable(path)
  return state
}

/** Records of a company that is gone go with it; in a folder that has lost its state all of them stay. */
async function readRecords(folder: string, state: ServiceState | null): Promise<StoredRecord[]> {
  const records: StoredRecord[] = []
  for (const kind of RECORD_KINDS)
    for (const name of await readdir(join(folder, folderOf(kind)))) {
      if (!isOwnName(name)) continue
      const path = join(folder, folderOf(kind), name)
      const record = readJson(await readFile(path, 'utf8'), path) as StoredRecord['record']
      if (state && !findModule(state, record.moduleKey)) await rm(path)
      else records.push({ kind, record })
    }
  return records
}

/** Phones name their estimates themselves, and what a request says never becomes a file's name. */
function recordName(kind: RecordKind, id: string): string {
  return join(folderOf(kind), `${OWN_ID.test(id) ? id : hashOf(id)}.json`)
}
