// Pictures that no record names. Removed photos lose their files so; but a record may also be away for repair, and
// what it names is there again when it comes back.

import { mkdir, readdir, rename, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { DAY_MS, dayFolder, dayFolders, removePastDays } from './day-folders.ts'

const SET_ASIDE = 'set-aside'
const KEPT_DAYS = 30

const IDS = /\b[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\b/g
export const isOwnId = (id: string) => id.match(IDS)?.[0] === id

/** `files`: the pictures' folder. `texts`: all that may name one. */
export async function sortPictures(folder: string, files: string, texts: string[], now: Date) {
  const known = new Set(texts.flatMap((text) => text.match(IDS) ?? []))
  const aside = join(folder, SET_ASIDE)
  for (const day of await dayFolders(aside))
    for (const name of await readdir(join(aside, day)))
      if (known.has(name)) await rename(join(aside, day, name), join(folder, files, name))

  await removePastDays(aside, now, isOwnId)

  const forgotten: string[] = []
  for (const name of await readdir(join(folder, files)))
    if (isOwnId(name) && !known.has(name) && !(await isYoung(join(folder, files, name), now)))
      forgotten.push(name)
  if (forgotten.length === 0) return
  const today = join(aside, dayFolder(now, KEPT_DAYS))
  try {
    await mkdir(today, { recursive: true })
    for (const name of forgotten) await rename(join(folder, files, name), join(today, name))
  } catch (error) {
    console.error('Забытые фото остались на месте:', error) // A full disk must not keep the service from starting.
  }
}

/** It may belong to a service that still runs. */
async function isYoung(path: string, now: Date): Promise<boolean> {
  return now.getTime() - (await stat(path)).mtimeMs < DAY_MS
}
