// Kept answers on the disk: each is a file of its own, in the folder of its day.

import { existsSync, renameSync } from 'node:fs'
import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { answerId, KEPT_DAYS, type KeptAnswer, type NewAnswer } from './answers.ts'
import {
  DAY_MS,
  dayFolder,
  dayFolders,
  endOfDay,
  keptDaysOf,
  removePastDays,
} from './day-folders.ts'
import {
  changeFiles,
  type FileChange,
  finishChange,
  HALF_WRITTEN,
  readIfPresent,
  readJson,
  syncNames,
  unlessMissing,
} from './files-at-once.ts'
import type { FormerAnswer } from './former-state.ts'

const ANSWERS = 'answers'
const isAnswer = (name: string) => /^[\da-f]{64}(\.json)?$/.test(name)

/** Of a former version nobody knows which ones were given to phones. */
const FORMER_KEPT_DAYS = KEPT_DAYS.long
/** Of one day. Each text is a file beside it, named by its answer alone. */
const FORMER_REQUESTS = 'former-requests.json'
type FormerRequest = Omit<KeptAnswer, 'text'>
const AT_ONCE = 100
/** Whoever has sent a save in these days may still be waiting for its answer. */
const YOUNG_DAYS = 2

export function openAnswerFiles(folder: string) {
  const path = join(folder, ANSWERS)
  let tidiedOn = ''

  return {
    async read(id: string): Promise<KeptAnswer | null> {
      await finishChange(folder) // The newest may still wait for its place.
      const days = (await dayFolders(path)).map((day) => join(path, day))
      const place = days.map((day) => join(day, `${id}.json`)).find((name) => existsSync(name))
      if (!place) {
        const day = days.find((name) => existsSync(join(name, id)))
        return day === undefined ? null : readFormer(day, id)
      }
      const text = await readIfPresent(place) // Its day may end at this moment.
      return text === null ? null : (readJson(text, place) as KeptAnswer)
    },

    /**
     * For a picture, which can wait: only what hardly anybody asks for any more, and nothing at all where that would
     * not be enough.
     */
    async makeRoom(bytes: number, now: Date): Promise<boolean> {
      const days = (await dayFolders(path)).filter((day) => mayGoForPictures(day, now))
      const answers: AnswerFile[] = []
      for (const day of days) answers.push(...(await answersOf(join(path, day))))
      const enough = countUntil(answers, bytes)
      if (enough === null) return false
      for (const { file } of answers.slice(0, enough)) await rm(file, { force: true })
      return true
    },

    /** Once a day, and nobody waits for it. */
    removeOld(now: Date) {
      const today = now.toISOString().slice(0, 10)
      if (today === tidiedOn) return
      tidiedOn = today
      const isOwn = (name: string) => {
        const whole = name.replace(HALF_WRITTEN, '')
        return isAnswer(whole) || whole === FORMER_REQUESTS
      }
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

/** Phones and new orders may still ask for what is kept longer, and would do their work twice. */
const mayGoForPictures = (day: string, now: Date) =>
  keptDaysOf(day) === KEPT_DAYS.usually && endOfDay(day) + YOUNG_DAYS * DAY_MS <= now.getTime()

/** How many of them take up so much; null: all together take less. */
function countUntil(answers: readonly AnswerFile[], bytes: number): number | null {
  let sum = 0
  const last = answers.findIndex((answer) => {
    sum += answer.bytes
    return sum >= bytes
  })
  return last < 0 ? null : last + 1
}

/** On a full disk the oldest answers give way: hardly anybody asks for them again, and here somebody saves. */
export function changeWithRoom(folder: string, changes: readonly FileChange[]) {
  return withRoom(
    () => changeFiles(folder, changes),
    () => removeOldest(join(folder, ANSWERS)),
  )
}

/**
 * Former versions held a list of them in their state, and their texts among the pictures. A text only gets another
 * place, since everybody waits, and thousands written anew take minutes. Cut off in the middle it is gone on with by
 * the next start. The returned changes are to be stored in one with a state that has no such list any more.
 */
export async function takeOverAnswers(folder: string, texts: string, former: FormerAnswer[]) {
  const requests = new Map<string, Record<string, FormerRequest>>()
  const waiting = [...former]
  for (let newest = waiting.pop(); newest; newest = waiting.pop()) {
    const { caller, key, at, file, ...request } = newest
    const id = answerId(caller, key)
    const day = join(ANSWERS, dayFolder(new Date(at), FORMER_KEPT_DAYS))
    const takeOver = async () => {
      if (!requests.has(day)) await mkdir(join(folder, day), { recursive: true })
      // Ten times as fast as waiting for each, and nobody is served yet.
      renameSync(join(folder, texts, file), join(folder, day, id))
    }
    await withRoom(
      () => unlessMissing(takeOver()),
      async () => {
        const oldest = waiting.shift()
        if (oldest) await rm(join(folder, texts, oldest.file), { force: true })
        return oldest !== undefined
      },
    )
    requests.set(day, Object.assign(requests.get(day) ?? {}, { [id]: request }))
  }
  for (const day of requests.keys()) await syncNames(join(folder, day))
  return Array.from(requests, ([day, content]): FileChange => {
    return { name: join(day, FORMER_REQUESTS), content: JSON.stringify(content) }
  })
}

async function readFormer(day: string, id: string): Promise<KeptAnswer | null> {
  const text = await readIfPresent(join(day, id))
  const path = join(day, FORMER_REQUESTS)
  const requests = text === null ? null : await readIfPresent(path)
  if (text === null || requests === null) return null
  const request = (readJson(requests, path) as Record<string, FormerRequest>)[id]
  return request ? { ...request, text } : null
}

/** `makeRoom` tells whether there was anything left to remove. */
async function withRoom(work: () => Promise<unknown>, makeRoom: () => Promise<boolean>) {
  for (;;) {
    try {
      await work()
      return
    } catch (error) {
      const isFull = ['ENOSPC', 'EDQUOT'].includes((error as NodeJS.ErrnoException).code ?? '')
      if (!isFull || !(await makeRoom())) throw error
    }
  }
}

async function removeOldest(path: string): Promise<boolean> {
  for (const day of await dayFolders(path)) {
    const answers = await answersOf(join(path, day))
    for (const { file } of answers.slice(0, AT_ONCE)) await rm(file, { force: true })
    if (answers.length > 0) return true
  }
  return false
}

interface AnswerFile {
  file: string
  time: number
  bytes: number
}

/** Of one day, the oldest first. */
async function answersOf(day: string): Promise<AnswerFile[]> {
  // It may end at this moment.
  const names = ((await unlessMissing(readdir(day))) ?? []).filter(isAnswer)
  const files = names.map(async (name) => {
    const file = join(day, name)
    const { mtimeMs: time = 0, size: bytes = 0 } = (await unlessMissing(stat(file))) ?? {}
    return { file, time, bytes }
  })
  return (await Promise.all(files)).sort((one, other) => one.time - other.time)
}
