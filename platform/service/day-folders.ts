// Files that are kept for some days lie in folders named by the day on which they came: nobody has to look at each
// of them to know which are over, and a copied data folder, in which all files are of today, tells the same.

import { readdir, rm, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import { unlessMissing } from './files-at-once.ts'

export const DAY_MS = 24 * 60 * 60 * 1000

const NAME = /^(\d{4}-\d\d-\d\d)-for-(\d+)-days$/

export const dayFolder = (day: Date, keptDays: number) =>
  `${day.toISOString().slice(0, 10)}-for-${keptDays}-days`

const partsOf = (folder: string) => NAME.exec(folder) ?? []
export const keptDaysOf = (folder: string) => Number(partsOf(folder)[2])
export const endOfDay = (folder: string) => Date.parse(partsOf(folder)[1] ?? '') + DAY_MS

/** The oldest first. */
export async function dayFolders(folder: string): Promise<string[]> {
  const names = (await unlessMissing(readdir(folder))) ?? []
  return names.filter((name) => NAME.test(name)).sort()
}

/** One file after the other, or saves would wait behind thousands. What is somebody else's stays. */
export async function removePastDays(folder: string, now: Date, isOwn: (name: string) => boolean) {
  for (const name of await dayFolders(folder)) {
    if (endOfDay(name) + keptDaysOf(name) * DAY_MS > now.getTime()) continue
    const path = join(folder, name)
    for (const file of await readdir(path))
      if (isOwn(file)) await rm(join(path, file), { force: true })
    if ((await readdir(path)).length === 0) await rmdir(path)
  }
}
