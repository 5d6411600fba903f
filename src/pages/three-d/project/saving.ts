// Sends the open project to the service: one request at a time, each naming the version that the edits
// were made to. What is edited while an answer is on its way stays, unsaved.

import { PROJECT_LIMITS } from '../../../core/three-d-project/index.ts'
import type { ProjectDesign, ThreeDProject } from '../../../core/three-d-project/types.ts'
import { opId } from '../../../data/ids.ts'
import { cameraInputBlocked, lock } from '../activity.ts'
import { operations } from '../operations.ts'
import { isAuthenticated, isInDoubt, PROJECTS, refusalOf, request } from '../service.ts'
import { state } from '../state.ts'
import { draftAside, dropDraft, keepDraft } from './drafts.ts'
import { finishUpdate } from './estimate-link.ts'
import { belongsToEstimate, reloadListQuietly, showInList, sourceNews } from './list.ts'
import { openProject, showOpened } from './opening.ts'
import {
  adoptSave,
  designToSend,
  designWith,
  edit,
  isDirty,
  keepsProject,
  projectPayload,
} from './record.ts'
import {
  catchUp,
  isOvertaken,
  isUpdateUnanswered,
  newestRevision,
  wayToKeepEdits,
} from './versions.ts'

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
  draftSuffix: ' — черновик',
  copied: (name: string) => `Сохранён вариант «${name}». Исходный проект сохранён отдельно.`,
}

/** A colleague's photos may go on arriving while a save tries to catch up with them. */
const MAX_CATCH_UPS = 5

interface SaveRequest {
  path: string
  method: 'PUT' | 'POST'
  body: { moduleKey: string; project: object; expectedRevision?: number }
  idempotencyKey: string
  sent: Readonly<ProjectDesign>
  isStillOpen: () => boolean
}

let running: Promise<void> | null = null

/**
 * By their paths: nobody knows whether the service has carried them out. Each is asked once more, with the
 * same key, before anything newer of its project: else our own version would count as a colleague's, or a new
 * project be there twice.
 */
const unanswered = new Map<string, SaveRequest>()

/** Settles after a refusal that was said; throws any other as a sentence. */
export async function saveProject(): Promise<void> {
  while (running !== null) {
    await running.catch(() => {}) // Whoever began it tells of its failure.
    if (!isDirty() && !operations.isTypedInForm()) return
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
  const refusal = operations.applyForms()
  if (refusal) return operations.say('project-status', refusal, 'refused')
  if (!state.stored.id && belongsToEstimate())
    return operations.say('project-status', TEXT.openFirst, 'refused')
  if (!isAuthenticated()) return operations.say('project-status', TEXT.signIn, 'refused')
  // Only a copy has the measured room and the photos that stand on the page.
  if (state.stored.origin) return saveProjectAs(state.design.name)
  const isStillOpen = keepsProject()
  const news = isUpdateUnanswered() ? await finishUpdate() : ''
  const earlier = unansweredSave(isStillOpen)
  if (earlier) await deliver(earlier)
  if (isStillOpen() && (!earlier || isDirty())) await deliver(newRequest(isStillOpen))
  if (isStillOpen())
    operations.say(
      'project-status',
      `${TEXT.saved(state.stored.revision ?? 1)}${news}${sourceNews()}`,
    )
}

const pathOf = (id: string | null) => (id ? `${PROJECTS}/${id}` : PROJECTS)

/** Of the open project, in the version that the page has: a later one tells what became of it. */
function unansweredSave(isStillOpen: () => boolean): SaveRequest | null {
  const { id, revision } = state.stored
  const earlier = unanswered.get(pathOf(id))
  if (!earlier || (earlier.body.expectedRevision ?? null) !== revision) return null
  if (earlier.isStillOpen()) return earlier
  if (!id) return null
  // Opened anew since. Where nothing was edited, the answer is the whole project.
  return { ...earlier, isStillOpen, sent: isDirty() ? earlier.sent : state.design }
}

function newRequest(isStillOpen: () => boolean): SaveRequest {
  const { id, revision } = state.stored
  return {
    path: pathOf(id),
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
  const isRepeated = unanswered.get(path)?.idempotencyKey === save.idempotencyKey
  unanswered.set(path, save)
  keepDraft() // The page may end before it hears that the service has these edits.
  const answer = await request<{ project: ThreeDProject }>(path, options)
  if (!isInDoubt(answer, isRepeated)) unanswered.delete(path)
  const mayCatchUp = answer.status === 409 && catchUps < MAX_CATCH_UPS && isStillOpen()
  if (mayCatchUp && (await catchUp())) return deliver(newRequest(isStillOpen), catchUps + 1)
  const { project } = answer.data
  if (!answer.ok || !project) {
    const remedy = answer.status === 409 && isOvertaken() ? wayToKeepEdits() : ''
    throw new Error(`${refusalOf(answer, TEXT.notSaved)}${remedy}`)
  }
  // What was edited after it is in the draft, which is offered when the project is opened again.
  if (!isStillOpen()) return
  const isWhole = adoptSave(project, sent)
  showInList(project)
  dropDraft(project.id)
  if (isWhole && !operations.isTypedInForm()) return showOpened(project)
  state.page.bridge?.projectOpened(project)
  keepDraft()
  operations.refresh()
}

// ---- A variant under another name ----

/** Throws every refusal: the dialog that asks for the name shows it. */
export async function saveProjectAs(name: unknown): Promise<void> {
  const id = state.stored.id ?? state.stored.origin
  const newName = typeof name === 'string' ? name.trim() : ''
  if (!id || !isAuthenticated()) throw new Error(TEXT.nothingToCopy)
  if (newName.length < 2) throw new Error(TEXT.shortName)
  if (cameraInputBlocked()) throw new Error(TEXT.busy)
  const refusal = operations.applyForms()
  if (refusal) throw new Error(refusal)
  await saveVariant(id, { ...state.design, name: newName }, () => dropDraft(id))
}

/** Edits that lie beside the project: laid over it, they would undo what others have done since. */
export async function saveDraftAside(): Promise<void> {
  const { id } = state.stored
  const draft = id && draftAside(id)
  const design = draft && designWith(draft.project)
  if (!design || !isAuthenticated()) throw new Error(TEXT.nothingToCopy)
  if (cameraInputBlocked()) throw new Error(TEXT.busy)
  const name = design.name.slice(0, PROJECT_LIMITS.nameLength - TEXT.draftSuffix.length)
  await saveVariant(id, { ...design, name: `${name}${TEXT.draftSuffix}` }, draft.drop)
}

/** Opens it, too. */
async function saveVariant(id: string, design: ProjectDesign, dropEdits: () => void) {
  const giveBack = holdPage()
  try {
    const { copy, isOlder } = await copyProject(id, projectPayload(design))
    openProject(copy)
    showInList(copy)
    dropEdits()
    // Whatever comes now: pressed once more, it would make a variant of the variant.
    dialogPart<HTMLDialogElement>('editor-copy')?.close()
    if (isOlder) {
      edit(design)
      await deliver(newRequest(keepsProject()))
    }
    operations.say('project-status', TEXT.copied(state.design.name))
  } finally {
    giveBack()
  }
}

interface CopyRequest {
  id: string
  body: { expectedRevision: number | null; project: object }
  idempotencyKey: string
}

/** The service may have made this variant: asked for under another key, it would be there twice. */
let unansweredCopy: CopyRequest | null = null

/** `isOlder`: it was made of an earlier try, and what was edited since is not in it. */
async function copyProject(id: string, project: object) {
  const earlier = unansweredCopy?.id === id ? unansweredCopy : null
  if (earlier) {
    const copy = await askForCopy(earlier)
    if (copy)
      return { copy, isOlder: JSON.stringify(earlier.body.project) !== JSON.stringify(project) }
  }
  for (let catchUps = 0; catchUps < MAX_CATCH_UPS; catchUps += 1) {
    const body = { expectedRevision: newestRevision(id), project }
    const copy = await askForCopy({ id, body, idempotencyKey: opId() })
    if (copy) return { copy, isOlder: false }
    // What a colleague has changed meanwhile stays in the first project: it is no reason to refuse.
    await reloadListQuietly()
  }
  throw new Error(TEXT.notCopied)
}

/** Null: the project has got another version. Throws every other refusal. */
async function askForCopy(copy: CopyRequest): Promise<ThreeDProject | null> {
  const { id, ...options } = copy
  const isRepeated = unansweredCopy === copy
  unansweredCopy = copy
  const answer = await request<{ project: ThreeDProject }>(`${PROJECTS}/${id}/copy`, {
    method: 'POST',
    ...options,
  })
  if (!isInDoubt(answer, isRepeated)) unansweredCopy = null
  if (answer.status === 409) return null
  if (!answer.ok || !answer.data.project) throw new Error(refusalOf(answer, TEXT.notCopied))
  return answer.data.project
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
