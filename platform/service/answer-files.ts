// Kept answers on the disk: each is a file of its own, in the folder of its day.

import { existsSync } from 'node:fs'
import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { answerId, type KeptAnswer, type NewAnswer } from './answers.ts'
import { dayFolder, dayFolders, removePastDays } from './day-folders.ts'
import {
  changeFiles,
  type FileChange,
  finishChange,
  HALF_WRITTEN,
  readIfPresent,
  readJson,
  unlessMissing,
} from './files-at-once.ts'
import type { FormerAnswer } from './former-state.ts'

const ANSWERS = 'answers'
const isAnswer = (name: string) => /^[\da-f]{64}\.json$/.test(name)

/** Of a former version nobody knows which ones were given to phones. */
const FORMER_KEPT_DAYS = 30
const AT_ONCE = 100

export function openAnswerFiles(folder: string) {
  const path = join(folder, ANSWERS)
  let tidiedOn = ''

  return {
    async read(id: string): Promise<KeptAnswer | null> {
      await finishChange(folder) // The newest may still wait for its place.
      const places = (await dayFolders(path)).map((day) => join(path, day, `${id}.json`))
      const place = places.find((name) => existsSync(name))
      if (!place) return null
      const text = await readIfPresent(place) // Its day may end at this moment.
      return text === null ? null : (readJson(text, place) as KeptAnswer)
    },

    /** Once a day, and nobody waits for it. */
    removeOld(now: Date) {
      const today = now.toISOString().slice(0, 10)
      if (today === tidiedOn) return
      tidiedOn = today
      const isOwn = (name: string) => isAnswer(name.replace(HALF_WRITTEN, ''))
      removePastDays(path, now, isOwn).catch((error) => {
        console.error('Старые ответы на повторные запросы не удалены:', error)
      })
    },
  }
}

export const answerChange = ({ id, answer, at, keptDays }: NewAnswer): FileChange => ({
  name: join(ANSWERS, dayFolder(at, keptDays), `${id}.json`),
  content: JSON.stringify(answer),
})

/** On a full disk the oldest answers give way: hardly anybody asks for them again, and here somebody saves. */
export function changeWithRoom(folder: string, changes: readonly FileChange[]) {
  return withRoom(
    () => changeFiles(folder, changes),
    () => removeOldest(join(folder, ANSWERS)),
  )
}

/**
 * Former versions held a list of them in their state, and what was answered among the pictures (`bodies`). Cut off
 * in the middle it is gone on with by the next start.
 */
export async function takeOverAnswers(folder: string, bodies: string, former: FormerAnswer[]) {
  const waiting = [...former]
  const bodyOf = ({ file }: FormerAnswer) => join(bodies, file)
  while (waiting.length > 0) {
    const newest = waiting.splice(-AT_ONCE)
    const takeOver = async () => {
      const changes = newest.map(async (answer) => {
        const text = await readIfPresent(join(folder, bodyOf(answer)))
        return text === null
          ? []
          : [changeFor(answer, text), { name: bodyOf(answer), content: null }]
      })
      await changeFiles(folder, (await Promise.all(changes)).flat())
    }
    await withRoom(takeOver, async () => {
      const oldest = waiting.shift() ?? newest.shift()
      if (oldest) await rm(join(folder, bodyOf(oldest)), { force: true })
      return oldest !== undefined
    })
  }
}

function changeFor({ caller, key, at, file: _, ...request }: FormerAnswer, text: string) {
  const id = answerId(caller, key)
  return answerChange({
    ...{ id, answer: { ...request, text } },
    ...{ at: new Date(at), keptDays: FORMER_KEPT_DAYS },
  })
}

/** `makeRoom` tells whether there was anything left to remove. */
async function withRoom(work: () => Promise<void>, makeRoom: () => Promise<boolean>) {
  for (;;) {
    try {
      return await work()
    } catch (error) {
      const isFull = ['ENOSPC', 'EDQUOT'].includes((error as NodeJS.ErrnoException).code ?? '')
      if (!isFull || !(await makeRoom())) throw error
    }
  }
}

async function removeOldest(path: string): Promise<boolean> {
  for (const day of await dayFolders(path)) {
    const names = (await readdir(join(path, day))).filter(isAnswer)
    const files = names.map(async (name) => {
      const file = join(path, day, name)
      return { file, time: (await unlessMissing(stat(file)))?.mtimeMs ?? 0 }
    })
    const byAge = (await Promise.all(files)).sort((one, other) => one.time - other.time)
    for (const { file } of byAge.slice(0, AT_ONCE)) await rm(file, { force: true })
    if (byAge.length > 0) return true
  }
  return false
}
