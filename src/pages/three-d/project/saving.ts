// Sends the open project to the service: one request at a time, each naming the version that the edits
// were made to. What is edited while an answer is on its way stays, unsaved.

import type { ProjectDesign, ThreeDProject } from '../../../core/three-d-project/types.ts'
import { opId } from '../../../data/ids.ts'
import { cameraInputBlocked, lock } from '../activity.ts'
import { operations } from '../operations.ts'
import { isAuthenticated, PROJECTS, refusalOf, request } from '../service.ts'
import { state } from '../state.ts'
import { dropDraft, keepDraft } from './drafts.ts'
import { belongsToEstimate, reloadListQuietly } from './list.ts'
import { openProject, showOpened } from './opening.ts'
import { adoptSave, designToSend, isDirty, keepsProject, projectPayload } from './record.ts'
import { catchUp, newestRevision } from './versions.ts'

const TEXT = {
  openFirst: 'Откройте проект помещения из сметы. Новый самостоятельный проект здесь недоступен.',
  signIn: 'Войдите, чтобы сохранить проект.',
  notSaved: 'Не удалось сохранить проект.',
  saved: (revision: number) => `Проект сохранён · версия ${revision}.`,

  nothingToCopy: 'Сначала откройте сохранённый проект.',
  shortName: 'Введите название варианта — хотя бы два символа.',
  busy: 'Сначала завершите текущее действие в комнате.',
  copying: 'Сохраняем вариант…',
  notCopied: 'Не удалось сохранить вариант.',
  copied: (name: string) => `Сохранён вариант «${name}». Исходный проект сохранён отдельно.`,
}

/** A colleague's photos may go on arriving while a save tries to catch up with them. */
const MAX_CATCH_UPS = 5

interface SaveRequest {
  path: string
  method: 'PUT' | 'POST'
  body: object
  idempotencyKey: string
  sent: Readonly<ProjectDesign>
  isStillOpen: () => boolean
}

let running: Promise<void> | null = null

/**
 * Nobody knows whether the service has carried it out. It is asked once more, with the same key, before
 * anything newer: else our own version would count as a colleague's, or a new project be there twice.
 */
let unanswered: SaveRequest | null = null

/** Settles after a refusal that was said; throws any other as a sentence. */
export async function saveProject(): Promise<void> {
  while (running !== null) {
    await running.catch(() => {}) // Whoever began it tells of its failure.
    if (!isDirty()) return
  }
  running = save()
  try {
    await running
  } finally {
    running = null
  }
}

async function save() {
  operations.say('project-status', '')
  if (!state.stored.id && belongsToEstimate())
    return operations.say('project-status', TEXT.openFirst, 'refused')
  if (!isAuthenticated()) return operations.say('project-status', TEXT.signIn, 'refused')
  const isStillOpen = keepsProject()
  const earlier = unanswered?.isStillOpen() ? unanswered : null
  if (earlier) await deliver(earlier)
  if (isStillOpen() && (!earlier || isDirty())) await deliver(newRequest(isStillOpen))
  if (!isStillOpen()) return
  await reloadListQuietly()
  if (isStillOpen()) operations.say('project-status', TEXT.saved(state.stored.revision ?? 1))
}

function newRequest(isStillOpen: () => boolean): SaveRequest {
  const { id, revision } = state.stored
  return {
    path: id ? `${PROJECTS}/${id}` : PROJECTS,
    method: id ? 'PUT' : 'POST',
    body: {
      moduleKey: state.page.moduleKey,
      project: projectPayload(),
      ...(id && revision !== null && { expectedRevision: revision }),
    },
    idempotencyKey: opId(),
    sent: designToSend(),
    isStillOpen,
  }
}

async function deliver(save: SaveRequest, catchUps = 0) {
  const { path, sent, isStillOpen, ...options } = save
  unanswered = save
  const answer = await request<{ project: ThreeDProject }>(path, options)
  if (answer.status !== 0) unanswered = null
  const mayCatchUp = answer.status === 409 && catchUps < MAX_CATCH_UPS && isStillOpen()
  if (mayCatchUp && (await catchUp())) return deliver(newRequest(isStillOpen), catchUps + 1)
  const { project } = answer.data
  if (!answer.ok || !project) throw new Error(refusalOf(answer, TEXT.notSaved))
  // Its edits are safe; the page shows another project by now.
  if (!isStillOpen()) return dropDraft(project.id)
  const isWhole = adoptSave(project, sent)
  dropDraft(project.id)
  if (isWhole) return showOpened(project)
  keepDraft()
  operations.refresh()
}

// ---- A variant under another name ----

/** Throws every refusal: the dialog that asks for the name shows it. */
export async function saveProjectAs(name: unknown): Promise<void> {
  const { id } = state.stored
  const newName = typeof name === 'string' ? name.trim() : ''
  if (!id || !isAuthenticated()) throw new Error(TEXT.nothingToCopy)
  if (newName.length < 2) throw new Error(TEXT.shortName)
  if (cameraInputBlocked()) throw new Error(TEXT.busy)
  const giveBack = holdPage()
  try {
    const copy = await copyProject(id, { ...projectPayload(), name: newName })
    openProject(copy)
    dropDraft(id)
    dialogPart<HTMLDialogElement>('editor-copy')?.close()
    await reloadListQuietly()
    operations.say('project-status', TEXT.copied(copy.name))
  } finally {
    giveBack()
  }
}

/** The same question again, because its answer was lost, must not make a second variant. */
let lastCopy = { text: '', idempotencyKey: '' }

/** What a colleague has changed meanwhile stays in the first project: it is no reason to refuse. */
async function copyProject(id: string, project: object): Promise<ThreeDProject> {
  let answer = await askForCopy(id, { expectedRevision: newestRevision(), project })
  if (answer.status === 409) {
    await reloadListQuietly()
    answer = await askForCopy(id, { expectedRevision: newestRevision(), project })
  }
  if (!answer.ok || !answer.data.project) throw new Error(refusalOf(answer, TEXT.notCopied))
  return answer.data.project
}

function askForCopy(id: string, body: object) {
  const path = `${PROJECTS}/${id}/copy`
  const text = path + JSON.stringify(body)
  if (text !== lastCopy.text) lastCopy = { text, idempotencyKey: opId() }
  const { idempotencyKey } = lastCopy
  return request<{ project: ThreeDProject }>(path, { method: 'POST', body, idempotencyKey })
}

/** The copy's dialog is the menu's, which the page alone in a tab does not have. */
const dialogPart = <Part extends HTMLElement>(id: string) =>
  document.getElementById(id) as Part | null

function holdPage(): () => void {
  const unlock = lock('copy')
  const button = dialogPart<HTMLButtonElement>('editor-copy-save')
  const status = dialogPart('editor-copy-status')
  if (button) button.disabled = true
  if (status) status.textContent = TEXT.copying
  return () => {
    unlock()
    if (button) button.disabled = false
  }
}
