// Files that change together or not at all, also when the power goes in the middle. The new ones are
// written beside the old ones, then a list of them is stored: from then on the change holds, and what has
// not taken its place yet does so before the next change, or with the next start.

import { mkdir, open, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

export const HALF_WRITTEN = '.new'
/** Among the store's own files: in the folder itself somebody else may have one of that name. */
export const CHANGE_LIST = join('records', 'change.json')

interface FileChange {
  /** Path within the folder. */
  name: string
  /** Null: removed. */
  content: string | null
}

/** One call at a time. A full disk shows while the new files are written; until then every old one stands. */
export async function changeFiles(folder: string, changes: readonly FileChange[]) {
  await finishChange(folder)
  const places = changes.map(({ name, content }): Place => ({ name, isRemoved: content === null }))
  const written = [...changes, { name: CHANGE_LIST, content: JSON.stringify(places) }]
  try {
    await writeBeside(folder, written)
    await takePlace(folder, CHANGE_LIST)
    await syncNames(join(folder, dirname(CHANGE_LIST)))
  } catch (error) {
    // The list goes first: nothing of a change that has failed may come with the next start. Then goes what was written
    // of the new files, or nothing smaller would fit either.
    await rm(join(folder, CHANGE_LIST), { force: true })
    for (const { name } of written) await rm(join(folder, name + HALF_WRITTEN), { force: true })
    throw error
  }
  await finishChange(folder).catch((error) => {
    console.error('Данные сохранены, но прежний файл пока не заменён:', error)
  })
}

/** Writes all files at once, since each waits for the disk. Ends with the last: none may follow the tidying up. */
async function writeBeside(folder: string, changes: readonly FileChange[]) {
  const writings = changes.map(async ({ name, content }) => {
    if (content === null) return
    await writeNew(join(folder, name + HALF_WRITTEN), content)
  })
  for (const writing of await Promise.allSettled(writings))
    if (writing.status === 'rejected') throw writing.reason
}

/** Whoever starts afresh may delete the folder while the service runs. */
export async function writeNew(path: string, content: string | Uint8Array) {
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, content, { flush: true })
}

/** Call it at the start, too, before anything else is read. */
export async function finishChange(folder: string) {
  const path = join(folder, CHANGE_LIST)
  const list = await readIfPresent(path)
  if (list === null) return
  for (const { name, isRemoved } of readJson(list, path) as Place[])
    if (isRemoved) await rm(join(folder, name), { force: true })
    else await takePlace(folder, name)
  await rm(path)
}

export async function readIfPresent(path: string): Promise<string | null> {
  return unlessMissing(readFile(path, 'utf8'))
}

/** A damaged file stops the start: starting without it would overwrite what may still be saved. */
export function readJson(text: string, path: string): object {
  let content: unknown = null
  try {
    content = JSON.parse(text)
  } catch {
    // the sentence below says it all
  }
  if (typeof content !== 'object' || content === null) throw unreadable(path)
  return content
}

export const unreadable = (path: string) =>
  new Error(`${path} не читается. Переместите или удалите этот файл и запустите снова.`)

interface Place {
  name: string
  isRemoved: boolean
}

/** Does nothing for a file that has its place already. */
async function takePlace(folder: string, name: string) {
  await unlessMissing(rename(join(folder, name + HALF_WRITTEN), join(folder, name)))
}

async function unlessMissing<Result>(work: Promise<Result>): Promise<Result | null> {
  try {
    return await work
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
}

/** A file's new name is safe only with its folder; Windows sees to that by itself, and refuses to be asked. */
async function syncNames(folder: string) {
  if (process.platform === 'win32') return
  const names = await open(folder)
  try {
    await names.sync()
  } finally {
    await names.close()
  }
}
