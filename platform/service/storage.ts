// Where the service keeps its data between two starts: one file with the state, one for each record,
// and folders of pictures and of answers that may be asked for again. What else lies in the folder is somebody's
// own: it is neither read nor removed.

import { randomUUID } from 'node:crypto'
import { mkdir, readdir, readFile, rm, statfs, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { answerChange, changeWithRoom, openAnswerFiles, takeOverAnswers } from './answer-files.ts'
import type { ReadAnswer } from './answers.ts'
import type { Keep } from './changes.ts'
import {
  CHANGE_LIST,
  changeFiles,
  finishChange,
  HALF_WRITTEN,
  readIfPresent,
  readJson,
  unreadable,
} from './files-at-once.ts'
import { type FormerState, partFormerState, type StateWithAnswers } from './former-state.ts'
import type { RecordKind, StoredRecord } from './records.ts'
import { hashOf } from './secrets.ts'
import { isOwnId, sortPictures } from './set-aside.ts'
import { emptyState, findModule, RECORD_KINDS, type ServiceState } from './state.ts'

const STATE = 'state.json'
const FILES = 'files'
const folderOf = (kind: RecordKind) => join('records', kind)

/** Pictures leave so much room for everybody's orders. */
export const SPARE_BYTES = 50_000_000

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

export interface StorageOptions {
  /** On the folder's disk; asked of the system when absent. */
  freeBytes?: (folder: string) => Promise<number>
  now?: () => Date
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

export async function openStorage(
  folder: string,
  { freeBytes = freeBytesOf, now = () => new Date() }: StorageOptions = {},
): Promise<Storage> {
  for (const name of [FILES, ...RECORD_KINDS.map(folderOf)])
    await mkdir(join(folder, name), { recursive: true })
  await finishChange(folder)
  await removeHalfWritten(folder)

  const stateText = await readIfPresent(join(folder, STATE))
  const stored = stateText === null ? null : await readState(folder, stateText)
  const records: StoredRecord[] = []
  const texts = [stateText ?? '']
  for (const kind of RECORD_KINDS) {
    for (const name of await readdir(join(folder, folderOf(kind)))) {
      if (!isRecordName(name)) continue
      const path = join(folder, folderOf(kind), name)
      const text = await readFile(path, 'utf8')
      const record = readJson(text, path) as StoredRecord['record']
      if (stored && !findModule(stored, record.moduleKey)) {
        await rm(path)
        continue
      }
      records.push({ kind, record })
      texts.push(text)
    }
  }
  await sortPictures(folder, FILES, texts, now())
  const answers = openAnswerFiles(folder)

  return {
    state: stored && (await withoutAnswers(folder, stored)),
    records,
    files: {
      async write(bytes) {
        const missing = bytes.length + SPARE_BYTES - (await freeBytes(folder))
        if (missing > 0 && !(await answers.makeRoom(missing, now())))
          throw new Error(`No room for pictures in ${folder}`)
        const name = randomUUID()
        const path = join(folder, FILES, name)
        try {
          await writeFile(path, bytes, { flush: true })
        } catch (error) {
          await rm(path, { force: true }) // Or nothing smaller would fit either.
          throw error
        }
        return name
      },
      read: async (name) => new Uint8Array(await readFile(join(folder, FILES, name))),
    },
    readAnswer: answers.read,
    async keep({ stateText, records, answer }) {
      await changeWithRoom(folder, [
        ...records.map(({ kind, id, text }) => ({ name: recordName(kind, id), content: text })),
        ...(answer ? [answerChange(answer)] : []),
        ...(stateText === null ? [] : [{ name: STATE, content: stateText }]),
      ])
      if (answer) answers.removeOld(answer.at)
    },
  }
}

/** Phones name their estimates themselves, and what a request says never becomes a file's name. */
function recordName(kind: RecordKind, id: string): string {
  return join(folderOf(kind), `${isOwnId(id) ? id : hashOf(id)}.json`)
}

const isRecordName = (name: string) => /^[\da-f-]{36,64}\.json$/.test(name)

async function freeBytesOf(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder)
  return bavail * bsize
}

/** A crash in the middle of a writing has left them. */
async function removeHalfWritten(folder: string) {
  for (const name of [STATE, CHANGE_LIST])
    await rm(join(folder, name + HALF_WRITTEN), { force: true })
  for (const inside of [FILES, ...RECORD_KINDS.map(folderOf)])
    for (const name of await readdir(join(folder, inside))) {
      const whole = name.slice(0, -HALF_WRITTEN.length)
      const isOwn = isRecordName(whole) || isOwnId(whole)
      if (name.endsWith(HALF_WRITTEN) && isOwn) await rm(join(folder, inside, name))
    }
}

async function readState(folder: string, text: string): Promise<StateWithAnswers> {
  const path = join(folder, STATE)
  const stored = readJson(text, path) as Partial<StateWithAnswers> | Partial<FormerState>
  if (stored.version === 1) return takeOver(folder, stored)
  if (stored.version !== 2) throw unreadable(path)
  return { ...emptyState(), ...stored }
}

/** One change like any other: cut off in the middle, it is finished or begun anew by the next start. */
async function takeOver(folder: string, former: Partial<FormerState>): Promise<StateWithAnswers> {
  const { state, records } = partFormerState(former)
  const changes = [{ name: STATE, content: JSON.stringify(state) }]
  for (const { kind, record } of records) {
    const name = recordName(kind, record.id)
    const path = join(folder, name)
    const text = await readIfPresent(path)
    // The state may be a copy from before the takeover, put in a damaged one's place.
    if (text === null || changedAt(readJson(text, path)) < changedAt(record))
      changes.push({ name, content: JSON.stringify(record) })
  }
  await changeFiles(folder, changes)
  await finishChange(folder) // The records are read next: a start without one that is kept from its place ends here.
  return state
}

/** They once lay in the state, which is written with every save. */
async function withoutAnswers(folder: string, stored: StateWithAnswers): Promise<ServiceState> {
  const { answers = [], ...state } = stored
  if (answers.length > 0) {
    const requests = await takeOverAnswers(folder, FILES, answers)
    await changeWithRoom(folder, [...requests, { name: STATE, content: JSON.stringify(state) }])
  }
  return state
}

/** Of an order or a client's link. */
const changedAt = (record: { createdAt?: string; updatedAt?: string; revokedAt?: string | null }) =>
  record.revokedAt ?? record.updatedAt ?? record.createdAt ?? ''
