// Requests about a version of the open project. Photos, pictures and saves raise it, and an answer that told of
// one may be late or lost: such a version is caught up with; a colleague's is not.

import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import type { SourceResult } from '../../../data/data-source/contract.ts'
import { createRepeatKey } from '../../../data/repeat-key.ts'
import { isServiceStatus, mayHaveArrived } from '../../../data/service-request.ts'
import { refusalOf } from '../../../widgets/failures.ts'
import { isAtWork, isInUse } from '../activity.ts'
import { operations } from '../operations.ts'
import { state } from '../state.ts'
import { reloadListQuietly } from './list.ts'
import { listed } from './listed.ts'
import { openProject, sayOpened } from './opening.ts'
import { asked, isOpen, type Question, sentenceFor } from './questions.ts'
import { isDirty, take } from './record.ts'
import { isWhole } from './whole-design.ts'

const TEXT = {
  opened: (revision: number) => `Открыта новая версия ${revision}.`,
  overtaken: 'Проект изменили в другом месте.',
  copyInMenu: ' Чтобы не потерять правки, сохраните их вариантом: ⋮ → «Сохранить как…».',
  copyInPanel: ' Чтобы не потерять правки, выберите в списке «Новый проект» и сохраните его.',
}

/** Photos may go on arriving while a request tries to catch up with them. */
const MAX_TRIES = 5

/** Opening the project anew, as the service advises, would leave the edits in a draft. */
export const wayToKeepEdits = () => (state.page.bridge ? TEXT.copyInMenu : TEXT.copyInPanel)

/**
 * Sends what names the version that it was made to. Refused for a newer one, it goes again as long as the page
 * has gone on by its own answers; over a colleague's it never does.
 */
export async function onVersion<Answer extends SourceResult>(
  send: (revision: number | null) => Promise<Answer>,
): Promise<Answer> {
  for (let tries = 1; ; tries += 1) {
    const question = asked()
    const answer = await send(question.revision)
    if (!isServiceStatus(answer, 409)) return answer
    // The service's refusal blames a colleague. Its words are left out until the list has told of one.
    const unexplained = { ...answer, data: {} }
    if (!isOpen(question) || tries === MAX_TRIES) return unexplained
    if (hasGoneOn(question)) continue
    if (!(await reloadListQuietly())) return { ...unexplained, status: 0 }
    if (!hasGoneOn(question)) return isOpen(question) ? answer : unexplained
  }
}

const hasGoneOn = (question: Question) =>
  isOpen(question) && state.stored.revision !== question.revision

/**
 * Sends a change of the open project and takes what the answer tells. Null: another project is open by now. Throws
 * the refusal, which names the project then.
 */
export async function change<Data extends { project?: ThreeDProject }>(
  send: () => Promise<SourceResult<Data>>,
  sentence: string | ((status: number) => string),
  /** Handed in by work that asks more than once. */
  question = asked(),
): Promise<Partial<Data> | null> {
  const answer = await send()
  const { ok, status, data } = answer
  if (!ok) {
    const refusal = typeof sentence === 'string' ? sentence : sentence(status)
    throw new Error(sentenceFor(question, refusalOf(answer, refusal)))
  }
  if (data.project) take(question, data.project)
  return isOpen(question) ? data : null
}

/**
 * Nobody should design on over an old version without knowing of it. `isJustOpened`: the newer version comes without a
 * word, even to somebody who walks or has chosen a piece.
 */
export async function takeNewerVersion({ isJustOpened = false } = {}): Promise<void> {
  const question = asked()
  await reloadListQuietly()
  const newest = listed()
  const { id, revision } = state.stored
  if (!newest || !isOpen(question) || newest.revision === revision) return
  // An update that got no answer may have made it.
  const isOwn = updateKey.isOpen(versionName(id, revision))
  if (isDirty()) {
    const text = `${TEXT.overtaken}${wayToKeepEdits()}`
    if (!isOwn && !isJustOpened) operations.say('project-status', text)
    return
  }
  if (isJustOpened ? isAtWork() : isInUse()) return
  openProject(newest)
  const text = TEXT.opened(newest.revision)
  if (!isJustOpened) sayOpened(newest, isOwn ? text : `${TEXT.overtaken} ${text}`)
}

/** On the service, as far as this page has heard, a colleague's version included. */
export function newestRevision(projectId = state.stored.id): number | null {
  const { id, revision } = state.stored
  return listed(projectId)?.revision ?? (projectId === id ? revision : null)
}

/** Somebody else's version is there. */
export const isOvertaken = () => newestRevision() !== state.stored.revision

export const overtakenNews = () => (isOvertaken() ? TEXT.overtaken : '')

/**
 * An update from the estimate whose answer was lost, or came torn, has changed the project: asked for under the same
 * key, it is answered again, instead of being taken for a colleague's.
 */
export const updateKey = createRepeatKey<SourceResult<{ project?: ThreeDProject }>>({
  isDone: (answer) =>
    answer.ok ? isWhole(answer.data.project ?? {}) : !mayHaveArrived(answer, true),
})

export const versionName = (id: string | null, revision: number | null) => `${id} ${revision}`

/** Whether an update of the open version got no answer. */
export const isUpdateUnanswered = () =>
  updateKey.isOpen(versionName(state.stored.id, state.stored.revision))
