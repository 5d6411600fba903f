// Whole designs on their way to the service: saves, new projects and variants. One whose answer was lost goes
// again as it was, before anything newer: else our own version would count as a colleague's.

import type { ProjectDesign, ThreeDProject } from '../../../core/three-d-project/types.ts'
import type { SourceResult } from '../../../data/data-source/contract.ts'
import { opId } from '../../../data/ids.ts'
import { type Fate, fateOf, isServiceStatus } from '../../../data/service-request.ts'
import { PROJECTS, requestChange } from '../service.ts'
import { type StoredParts, state } from '../state.ts'
import { keepDraft } from './drafts.ts'
import { reloadListQuietly } from './list.ts'
import { listed, wasThereBefore } from './listed.ts'
import { asked, askToSave, forgetSent, isOpen, isSameVisit, type Question } from './questions.ts'
import { bodyOf, designTest, signatureOf } from './signature.ts'
import { isWhole } from './whole-design.ts'

interface Wanted {
  path: string
  /** POST makes a project: a new one, or a variant of the open one. */
  method: 'PUT' | 'POST'
  body: object
  design: Readonly<ProjectDesign>
}

interface Sending extends Wanted {
  question: Question
  /** The room as it was measured then: a save leaves it alone, and the answer may leave it out. */
  room: Pick<StoredParts, 'source' | 'roomSpec' | 'sourceState'>
  idempotencyKey: string
  tries: number
  fate?: Fate
}

export type Delivery = SourceResult<{ project: ThreeDProject }> & {
  question: Question
  /** An earlier design, which had got no answer, was delivered, and not the one that is wanted now. */
  isEarlier: boolean
}

/** Requests of which nobody knows whether the service has carried them out. */
let unanswered: readonly Sending[] = []

export async function deliver(wanted: Wanted): Promise<Delivery> {
  const question = asked(wanted.design)
  const earlier = unanswered.filter(
    (sending) => isSameWish(sending, wanted) && isOpen(sending.question),
  )
  const [first] = earlier
  const mayBeThere = wanted.method === 'POST' && first !== undefined
  const isListNew = mayBeThere && (await reloadListQuietly())
  const made = isListNew && findMade(earlier)
  if (made) return made
  const lost = earlier.find(goesAgain)
  // Without a new list nobody knows whether the lost request has made its project: another might make a second one.
  // And its answer would count for a project that was opened since.
  if (mayBeThere && !lost && !(isListNew && isSameVisit(question)))
    return { ok: false, status: 0, data: {}, question, isEarlier: true }
  if (!lost) return send(newSending(wanted), false)
  const delivery = await send(lost, true)
  // One design over which the service breaks down must not lock its correction out.
  const isStuck =
    !delivery.ok && !isServiceStatus(delivery, 409) && !unanswered.some(isRepeatOf(lost))
  const isSame = signatureOf(lost.design) === signatureOf(wanted.design)
  return isStuck && !isSame && isSameVisit(question) ? deliver(wanted) : delivery
}

/** A project stays the same one whatever it is called; a variant under another name is another variant. */
const isSameWish = (one: Wanted, other: Wanted) =>
  one.path === other.path &&
  (one.method === 'PUT' || one.path === PROJECTS || one.design.name === other.design.name)

const isRepeatOf =
  ({ idempotencyKey }: Sending) =>
  (sending: Sending) =>
    sending.idempotencyKey === idempotencyKey && goesAgain(sending)

/** Only during the same visit: whoever opened the project anew has decided about these edits, or will be asked. */
const goesAgain = ({ fate, method, question }: Sending) =>
  fate === 'unanswered' &&
  isSameVisit(question) &&
  (method === 'POST' || question.revision === state.stored.revision)

function newSending(wanted: Wanted): Sending {
  // Should the answer be lost, this list tells which projects were there before.
  if (wanted.method === 'POST' && state.screen.projects.length === 0) void reloadListQuietly()
  const isOfThisProject = wanted.method === 'PUT' || state.stored.id === null
  const question = isOfThisProject ? askToSave(wanted.design) : asked(wanted.design)
  const { source, roomSpec, sourceState } = state.stored
  const room = roomSpec ? { source, roomSpec, sourceState } : {}
  return { ...wanted, question, room, idempotencyKey: opId(), tries: 0 }
}

async function send(last: Sending, isEarlier: boolean): Promise<Delivery> {
  keepDraft() // The page may end before it hears that the service has these edits.
  const { path, method, body, idempotencyKey, question } = last
  const about = method === 'PUT' ? question.id : null
  const options = { method, body, idempotencyKey, about }
  const answer = await unlessStored(await requestChange(path, options), last)
  const { project } = answer.data
  if (project) answer.data.project = await filledIn(project, last)
  const tries = last.tries + 1
  const fate = fateOf(answer, tries)
  const others = unanswered.filter(
    (sending) =>
      sending.idempotencyKey !== idempotencyKey && !(answer.ok && isSameWish(sending, last)),
  )
  const mayBeThere = fate === 'unanswered' || (fate === 'stuck' && method === 'POST')
  unanswered = mayBeThere ? [...others, { ...last, tries, fate }] : others
  // Refused though the list has no newer version: the service may still be busy with this very save.
  const isBusy = isServiceStatus(answer, 409) && listed(question.id)?.revision === question.revision
  if (fate === 'delayed' || (fate === 'refused' && tries === 1 && !isBusy)) forgetSent(question)
  return { ...answer, question, isEarlier }
}

/**
 * A browser repeats by itself a save that broke off. A service that does not recognise it refuses the second one,
 * because of the version that the first has made: the project list tells whether it did.
 */
async function unlessStored(
  answer: Awaited<ReturnType<typeof requestChange>>,
  { method, question, design, room }: Sending,
): Promise<typeof answer> {
  if (method !== 'PUT' || !isServiceStatus(answer, 409)) return answer
  if (!(await reloadListQuietly())) return { ok: false, status: 0, data: {} }
  const project = listed(question.id)
  // A save may be for nothing but lamps that this page has laid out: only the stored places tell whether it is there.
  const isThere = project && designTest(project, (stored) => stored)
  return isThere?.(design, room.roomSpec) ? { ok: true, status: 200, data: { project } } : answer
}

/**
 * What the answer to a save leaves out is as it was sent. Without a list of the design, the answer tells the version
 * only.
 */
async function filledIn(
  project: ThreeDProject,
  { method, design, room, question }: Sending,
): Promise<ThreeDProject> {
  const { id, updatedAt } = project
  const isNew = method === 'POST'
  const told = isWhole(project) ? project : { id, ...(updatedAt && { updatedAt }) }
  // The list tells of the new project's photos, and which version the answer speaks of.
  if (!project.revision || (told !== project && isNew)) await reloadListQuietly()
  const known = listed(id)
  /** The list may have a colleague's version: a save that names it would undo it without a word. */
  const isOurs = () => isNew || (known && designTest(known)(design, room.roomSpec))
  const revision = project.revision ?? (isOurs() ? known?.revision : question.revision)
  const unknown = { referencePhotos: [], updatedAt: '' }
  return { ...unknown, ...room, ...known, ...bodyOf(design), ...told, revision } as ThreeDProject
}

/** A project that was made without an answer stands in the list: asked for anew, it would be there twice. */
function findMade(earlier: readonly Sending[]): Delivery | null {
  for (const { question, design, room } of earlier) {
    const project = state.screen.projects.find(
      (one) => !wasThereBefore(one.id, question.askedAt) && designTest(one)(design, room.roomSpec),
    )
    if (!project) continue
    unanswered = unanswered.filter((sending) => !earlier.includes(sending))
    return { ok: true, status: 200, data: { project }, question, isEarlier: true }
  }
  return null
}
