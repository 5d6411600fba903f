// The estimate room behind a project: what was taken from its measurement, and how it is brought level again.

import { formatQuantity } from '../../../core/estimate-calculation/index.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import type { SourceResult } from '../../../data/data-source/contract.ts'
import { isServiceStatus } from '../../../data/service-request.ts'
import { byId } from '../../../widgets/dom.ts'
import { refusalOf } from '../../../widgets/failures.ts'
import { isLocked, lock } from '../activity.ts'
import { isLinked } from '../facts.ts'
import { operations } from '../operations.ts'
import { PROJECTS, requestChange } from '../service.ts'
import { state } from '../state.ts'
import { listed } from './listed.ts'
import { openProject } from './opening.ts'
import { asked, isSameVisit } from './questions.ts'
import { edit, isDirty } from './record.ts'
import { layOver } from './remeasured.ts'
import {
  isOvertaken,
  isUpdateUnanswered,
  onVersion,
  updateKey,
  versionName,
  wayToKeepEdits,
} from './versions.ts'

const TEXT = {
  room: (name: string) => `Размеры — из сметы: ${name || 'помещение'}`,
  matches: (heights: string, openings: number, assumed: string) =>
    `Контур, высота (${heights}) и проёмы (${openings}) взяты из замера и совпадают со сметой.${assumed}`,
  assumed: (reasons: string) => ` Условно: ${reasons}`,
  changed: 'Замер изменился.',

  saveFirst: 'Сначала сохраните проект — потом обновляйте из сметы.',
  updating: 'Обновляем размеры из сметы…',
  notUpdated: 'Не удалось обновить из сметы.',
  updated: (revision: number | null, removed: string) =>
    `Размеры обновлены из сметы · версия ${revision}.${removed}`,
  updatedToo: (removed: string) => ` Размеры обновлены из сметы.${removed}`,
  removed: (notes: string) => ` Не поместилось в новый контур — ${notes}.`,
  linesRemoved: (count: number) => `световых линий убрано: ${count}`,
  itemsRemoved: (count: number) => `предметов убрано: ${count}`,
  lampsMoved: 'светильники разложены заново',
  nicheRemoved: 'ниша под карниз снята',

  toEstimate: '‹ К смете',
  backToEstimate: '← Вернуться к смете',
  backToEstimates: '← Вернуться к сметам',
  backToStart: 'Вернуться к визуализации',
}

// ---- What the page shows of the link ----

export function showEstimateLink() {
  showBackLink()
  const linked = isLinked()
  for (const id of ['room-width', 'room-length', 'room-height'])
    byId<HTMLInputElement>(id).disabled = linked
  for (const id of ['contour-edit-controls', 'opening-edit-controls']) show(id, !linked)
  for (const id of ['project-source', 'contour-linked-note', 'opening-linked-note'])
    show(id, linked)
  if (!linked) return
  const status = state.stored.sourceState?.status ?? 'ok'
  // The lasting sentence asks for an update, which nobody needs any more.
  if (status === 'ok' && byId('project-status').dataset.kind === 'lasting')
    operations.say('project-status', '')
  byId('project-source').classList.toggle('is-warning', status !== 'ok')
  byId('project-source-title').textContent = TEXT.room(state.stored.source?.roomName ?? '')
  byId('project-source-text').textContent =
    status === 'ok' ? matchSentence() : state.stored.sourceState?.message || TEXT.changed
  show('sync-from-estimate', status === 'changed' || status === 'unmeasured')
  show('open-source-estimate', status !== 'missing')
  byId<HTMLAnchorElement>('open-source-estimate').href = estimateAddress(
    state.stored.source?.estimateId,
  )
}

const show = (id: string, isShown: boolean) => byId(id).classList.toggle('is-hidden', !isShown)

function matchSentence(): string {
  const { ceilingZones = [], openings = [], approximate = [] } = state.stored.roomSpec ?? {}
  const heights = ceilingZones.map(({ height }) => `${formatQuantity(height, 2)} м`).join(' и ')
  const reasons = approximate.map(({ reason }) => reason).join(' ')
  return TEXT.matches(heights, openings.length, reasons && TEXT.assumed(reasons))
}

function estimateAddress(estimate?: string): string {
  const { moduleKey: module } = state.page
  return `./estimate.html?${new URLSearchParams({ module, ...(estimate && { estimate }) })}`
}

export function showBackLink() {
  const link = byId<HTMLAnchorElement>('back-to-visualizer')
  const { address, text } = wayBack()
  link.href = address
  link.textContent = text
}

function wayBack(): { address: string; text: string } {
  const { bridge, moduleKey, isProjectInAddress } = state.page
  if (bridge) return { address: bridge.returnUrl, text: TEXT.toEstimate }
  const { source } = state.stored
  if (source) return { address: estimateAddress(source.estimateId), text: TEXT.backToEstimate }
  if (isProjectInAddress) return { address: estimateAddress(), text: TEXT.backToEstimates }
  return { address: `/?${new URLSearchParams({ module: moduleKey })}`, text: TEXT.backToStart }
}

// ---- The measurement has changed ----

interface Removed {
  lightLines?: number
  obstacles?: number
  fixtureLayout?: boolean
  curtainNiche?: boolean
}

/** Throws a sentence for the employee; the project is then as it was. */
export async function syncFromEstimate(): Promise<void> {
  if (!state.stored.id || !isLinked() || isLocked('update')) return
  if (isDirty()) return operations.say('project-status', TEXT.saveFirst, 'refused')
  operations.say('project-status', TEXT.updating) // The page is locked meanwhile.
  const removed = removalNotes(await update())
  operations.say('project-status', TEXT.updated(state.stored.revision, removed))
}

/**
 * For a save that was refused because an update without an answer has made a newer version: takes that version, and
 * lays what was edited since on top of it. Answers what there is to say.
 */
export async function finishUpdate(): Promise<string> {
  const { savedDesign: before } = state
  const edited = designInRoom()
  const wasEdited = isDirty()
  const removed = await update().catch((refusal: Error) => {
    if (isUpdateUnanswered()) throw new Error(`${refusal.message}${wayToKeepEdits()}`)
  })
  // The update was refused once and for all: somebody else has made that version.
  if (!removed || !before) return ''
  // The version may be a colleague's: the furniture as this page had it would take theirs away.
  if (!wasEdited) return TEXT.updatedToo(removalNotes(removed))
  const design = layOver(designInRoom(), before, edited)
  edit(design)
  const lightLines = edited.lightLines.length - design.lightLines.length
  const obstacles = edited.obstacles.length - design.obstacles.length
  const curtainNiche = edited.curtainNiche !== null && design.curtainNiche === null
  return TEXT.updatedToo(removalNotes({ ...removed, lightLines, obstacles, curtainNiche }))
}

/** As `onVersion`, but it also catches up with the version that an update without an answer has made. */
export async function onUpdatedVersion<Answer extends SourceResult>(
  send: (revision: number | null) => Promise<Answer>,
): Promise<Answer> {
  const question = asked()
  const answer = await onVersion(send)
  if (!isServiceStatus(answer, 409) || !isSameVisit(question) || !isUpdateUnanswered())
    return answer
  operations.say('project-status', (await finishUpdate()).trim())
  return onVersion(send)
}

const designInRoom = () => ({ ...state.design, roomSpec: state.stored.roomSpec })

/** The answer replaces the whole design: an edit made meanwhile would be gone without a word. */
async function update(): Promise<Removed> {
  // Whoever places a furniture list holds the page already, and goes on afterwards.
  const unlock = isLocked('update') ? () => {} : lock('update')
  try {
    const question = asked()
    const first = await askForUpdate()
    const answer = isUpdateUnanswered() ? await askForUpdate() : first
    const project = answer.ok ? answer.data.project : updatedAlready(answer)
    if (!project) throw new Error(refusalOf(answer, TEXT.notUpdated))
    openProject(project, question)
    return answer.data.removed ?? {}
  } finally {
    unlock()
  }
}

/**
 * The newest version, where an update was refused for one that is level with the estimate. A service that has forgotten
 * the key of a lost update refuses so for our own version; where nothing is edited, it doesn't matter whose it is.
 */
function updatedAlready(answer: SourceResult): ThreeDProject | undefined {
  const newest = listed()
  const isLevel = (newest?.sourceState?.status ?? 'ok') === 'ok'
  return isServiceStatus(answer, 409) && isOvertaken() && isLevel && !isDirty() ? newest : undefined
}

const askForUpdate = () =>
  onVersion((expectedRevision) => {
    const { id } = state.stored
    return updateKey.ask(versionName(id, expectedRevision), (idempotencyKey) =>
      requestChange<{ project: ThreeDProject; removed: Removed }>(
        `${PROJECTS}/${id}/sync-from-estimate`,
        { method: 'POST', body: { expectedRevision }, idempotencyKey, about: id },
      ),
    )
  })

function removalNotes({ lightLines, obstacles, fixtureLayout, curtainNiche }: Removed): string {
  const notes = [
    lightLines && TEXT.linesRemoved(lightLines),
    obstacles && TEXT.itemsRemoved(obstacles),
    fixtureLayout && TEXT.lampsMoved,
    curtainNiche && TEXT.nicheRemoved,
  ].filter(Boolean)
  return notes.length > 0 ? TEXT.removed(notes.join(', ')) : ''
}
