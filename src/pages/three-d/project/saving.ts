// Saves the open project, or a variant of it: one save at a time, each naming the version that the edits were made
// to. What is edited while an answer is on its way stays, unsaved.

import { PROJECT_LIMITS } from '../../../core/three-d-project/index.ts'
import type { ProjectDesign, ThreeDProject } from '../../../core/three-d-project/types.ts'
import { isServiceStatus } from '../../../data/service-request.ts'
import { refusalOf } from '../../../widgets/failures.ts'
import { cameraInputBlocked, isMoving, lock } from '../activity.ts'
import { operations } from '../operations.ts'
import { isAuthenticated, PROJECTS } from '../service.ts'
import { state } from '../state.ts'
import { draftAside, dropDraft, keepDraft } from './drafts.ts'
import { finishUpdate } from './estimate-link.ts'
import { untilChanged } from './greeting.ts'
import { canNeverBeSaved, reloadListQuietly, sayWithSource } from './list.ts'
import { forgetPhotoWork, openProject, showOpened } from './opening.ts'
import { asked, isOpen, isSameVisit, type Question, sentenceFor } from './questions.ts'
import { designWith, edit, isDirty, isWorkUnsaved, takeSaved } from './record.ts'
import { type Delivery, deliver } from './sending.ts'
import { projectPayload, signatureOf } from './signature.ts'
import {
  isOvertaken,
  isUpdateUnanswered,
  newestRevision,
  onVersion,
  wayToKeepEdits,
} from './versions.ts'

const TEXT = {
  openFirst: 'Откройте проект помещения из сметы. Новый самостоятельный проект здесь недоступен.',
  signIn: 'Войдите, чтобы сохранить проект.',
  notSaved: 'Не удалось сохранить проект.',
  saved: (revision: number) => `Проект сохранён · версия ${revision}.`,
  inDraft: ' Правки остались в черновике: откройте проект снова, чтобы вернуть их.',
  otherSaved: (name: string) => `Проект «${name}» сохранён.`,

  nothingToCopy: 'Сначала откройте сохранённый проект.',
  shortName: 'Введите название варианта — хотя бы два символа.',
  busy: 'Сначала завершите текущее действие в комнате.',
  copying: 'Сохраняем вариант…',
  notCopied: 'Не удалось сохранить вариант.',
  draftSuffix: ' — черновик',
  copied: (name: string) => `Сохранён вариант «${name}». Исходный проект сохранён отдельно.`,
  onlyInCopy: ' Последние изменения есть только в этом варианте.',
}

let running: { question: Question; done: Promise<void> } | null = null

/** Undefined: no save is on its way. Else whether it has stored the edits; whoever began it tells why it has not. */
export const endOfSave = (): Promise<boolean> | undefined =>
  running?.done.then(
    () => true,
    () => false,
  )

/** What somebody looks at and works on, to be compared later. */
const atHand = () => {
  const { selectedItemId, editingOpeningId, editingLightLineId } = state.screen
  const camera = state.scene?.camera()
  return JSON.stringify([camera, selectedItemId, editingOpeningId, editingLightLineId])
}

/** Settles after a refusal that was said; throws any other as a sentence. */
export async function saveProject(): Promise<void> {
  const question = asked()
  const atPress = running === null ? undefined : atHand()
  while (running !== null) {
    const last = running
    await last.done.catch(() => {}) // Whoever began it tells of its failure.
    if (!isSameVisit(question)) return
    if (isSameVisit(last.question) && !isWorkUnsaved() && !operations.isTypedInForm()) return
  }
  running = { question, done: save(atPress) }
  try {
    await running.done
  } finally {
    running = null
  }
}

/** `atPress`: what was at hand when the button was pressed, if the save had to wait for an earlier one. */
async function save(atPress?: string) {
  operations.say('project-status', '')
  const refusal = operations.applyForms()
  if (refusal) return operations.say('project-status', refusal, 'refused')
  if (canNeverBeSaved()) return operations.say('project-status', TEXT.openFirst, 'refused')
  if (!isAuthenticated()) return operations.say('project-status', TEXT.signIn, 'refused')
  // The project goes on from a stored one: only as a copy of that does it keep the measured room and the photos.
  if (state.stored.origin) return saveProjectAs(state.design.name, { shortestName: 0 })
  const question = asked()
  const news = await storeEdits(atPress)
  if (isOpen(question))
    sayWithSource(`${untilChanged(TEXT.saved(state.stored.revision ?? 1))}${news}`)
  else operations.say('project-status', TEXT.otherSaved(question.design.name))
}

/** Throws the refusal. Answers what there is to say of an update that came along. */
async function storeEdits(atPress = atHand()): Promise<string> {
  let news = ''
  for (;;) {
    const delivery = await onVersion((revision) => deliver(saveOver(revision)))
    const { ok, question, isEarlier } = delivery
    if (isServiceStatus(delivery, 409) && isSameVisit(question) && isUpdateUnanswered()) {
      news = await finishUpdate()
      continue
    }
    if (!ok) throw new Error(refusalTo(delivery))
    takeDelivered(delivery, atPress)
    if (!isEarlier || !isSameVisit(question) || !isDirty()) return news
  }
}

function saveOver(revision: number | null) {
  const { design, page, stored } = state
  const { id } = stored
  const body = {
    moduleKey: page.moduleKey,
    project: projectPayload(),
    ...(id && revision !== null && { expectedRevision: revision }),
  }
  const path = id ? `${PROJECTS}/${id}` : PROJECTS
  return { path, method: id ? ('PUT' as const) : ('POST' as const), body, design }
}

function refusalTo(delivery: Delivery): string {
  const { question } = delivery
  const refusal = refusalOf(delivery, TEXT.notSaved)
  if (!isOpen(question))
    return sentenceFor(question, `${refusal}${state.page.bridge ? TEXT.inDraft : ''}`)
  return `${refusal}${isServiceStatus(delivery, 409) && isOvertaken() ? wayToKeepEdits() : ''}`
}

function takeDelivered({ question, data }: Delivery, atPress: string) {
  const project = data.project as ThreeDProject
  const isWhole = takeSaved(question, project)
  // What was edited after the save was sent is in the draft, which is offered when the project is opened again.
  if (!isOpen(question)) return
  dropDraft(project.id)
  const isAtWork = operations.isTypedInForm() || isMoving() || atHand() !== atPress
  if (isWhole && !isAtWork) return showOpened(project)
  state.page.bridge?.projectOpened(project)
  keepDraft()
  operations.refresh()
}

// ---- A variant under another name ----

/** Throws every refusal: the dialog that asks for the name shows it. */
export async function saveProjectAs(name: unknown, { shortestName = 2 } = {}): Promise<void> {
  const id = state.stored.id ?? state.stored.origin
  const newName = typeof name === 'string' ? name.trim() : ''
  if (!id || !isAuthenticated()) throw new Error(TEXT.nothingToCopy)
  if (newName.length < shortestName) throw new Error(TEXT.shortName)
  if (cameraInputBlocked()) throw new Error(TEXT.busy)
  const refusal = operations.applyForms()
  if (refusal) throw new Error(refusal)
  const design = { ...state.design, name: newName }
  const tellOfEdits = () => (isStored(design) ? '' : TEXT.onlyInCopy)
  await saveVariant(id, design, () => dropDraft(id), tellOfEdits)
}

/** Whether the open project is stored with this design. The name doesn't count: each variant has its own. */
const isStored = (design: ProjectDesign) =>
  state.savedDesign !== null &&
  signatureOf({ ...state.savedDesign, name: design.name }) === signatureOf(design)

/** Saves edits that were set aside as a variant: laid over the project, they would undo what others did since. */
export async function saveDraftAside(): Promise<void> {
  const { id } = state.stored
  const draft = id && draftAside(id)
  const design = draft && designWith(draft.project)
  if (!design || !isAuthenticated()) throw new Error(TEXT.nothingToCopy)
  if (cameraInputBlocked()) throw new Error(TEXT.busy)
  const name = design.name.slice(0, PROJECT_LIMITS.nameLength - TEXT.draftSuffix.length)
  await saveVariant(id, { ...design, name: `${name}${TEXT.draftSuffix}` }, draft.drop)
}

/** Opens the variant, too. `news` is asked for while the first project is still the open one. */
async function saveVariant(
  id: string,
  design: ProjectDesign,
  dropEdits: () => void,
  news = () => '',
) {
  const giveBack = holdPage()
  try {
    const delivery = await copyProject(id, design)
    const { project } = delivery.data
    if (!delivery.ok || !project) throw new Error(refusalOf(delivery, TEXT.notCopied))
    const told = news()
    openProject(project, delivery.question)
    forgetPhotoWork()
    dropEdits()
    // The dialog closes even if the rest fails: pressed once more, its button would make a variant of the variant.
    dialogPart<HTMLDialogElement>('editor-copy')?.close()
    if (delivery.isEarlier) edit(design) // The variant was made by an earlier try.
    if (isDirty()) await storeEdits()
    sayWithSource(untilChanged(`${TEXT.copied(state.design.name)}${told}`))
  } finally {
    giveBack()
  }
}

const MAX_TRIES = 5

async function copyProject(id: string, design: ProjectDesign): Promise<Delivery> {
  const path = `${PROJECTS}/${id}/copy`
  for (let tries = 1; ; tries += 1) {
    const body = { expectedRevision: newestRevision(id), project: projectPayload(design) }
    const delivery = await deliver({ path, method: 'POST', body, design })
    if (!isServiceStatus(delivery, 409)) return delivery
    // What a colleague has changed meanwhile stays in the first project: it is no reason to refuse.
    if (tries === MAX_TRIES || !(await reloadListQuietly())) throw new Error(TEXT.notCopied)
  }
}

/** The dialog for copies belongs to the menu, which the page does not have alone in its tab. */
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
