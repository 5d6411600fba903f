// Files that change together or not at all, also when the power goes in the middle. The new ones are
// written beside the old ones, then a list of them is stored: from then on the change holds, and the next
// start finishes what was cut off.

import { open, readFile, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'

export const HALF_WRITTEN = '.new'
/** Among the store's own files: in the folder itself somebody else may have one of that name. */
const LIST = join('records', 'change.json')

export interface FileChange {
  /** Below the folder. */
  name: string
  /** Null: removed. */
  content: string | Uint8Array | null
}

/** A full disk shows while the new files are written; until then every old one stands. */
export async function changeFiles(folder: string, changes: readonly FileChange[]) {
  const list = { name: LIST, content: JSON.stringify(changes.map(placeOf)) }
  // A single file is either the old or the new one by itself.
  const written = changes.length > 1 ? [...changes, list] : changes
  try {
    for (const { name, content } of written)
      if (content !== null) await writeWhole(join(folder, name + HALF_WRITTEN), content)
    if (written.includes(list)) await takePlace(folder, list.name)
    await finish(folder, changes.map(placeOf))
  } catch (error) {
    // The list first: nothing of a change that has failed may come with the next start. Then what was
    // written of the new files, or nothing smaller would fit either.
    await rm(join(folder, LIST), { force: true })
    for (const { name } of written) await rm(join(folder, name + HALF_WRITTEN), { force: true })
    throw error
  }
}

/** For the start, before anything else is read. */
export async function finishChange(folder: string) {
  await rm(join(folder, LIST + HALF_WRITTEN), { force: true })
  const list = await readIfPresent(join(folder, LIST))
  if (list !== null) await finish(folder, JSON.parse(list))
}

export async function readIfPresent(path: string): Promise<string | null> {
  return unlessMissing(readFile(path, 'utf8'))
}

interface Place {
  name: string
  isRemoved: boolean
}

const placeOf = ({ name, content }: FileChange): Place => ({ name, isRemoved: content === null })

async function finish(folder: string, places: readonly Place[]) {
  for (const { name, isRemoved } of places)
    if (isRemoved) await rm(join(folder, name), { force: true })
    else await takePlace(folder, name)
  await rm(join(folder, LIST), { force: true })
}

/** One that has its place already is no longer there to take it. */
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

async function writeWhole(path: string, content: string | Uint8Array) {
  const file = await open(path, 'w')
  try {
    await file.writeFile(content)
    await file.sync()
  } finally {
    await file.close()
  }
}
