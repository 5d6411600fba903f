// The estimate room behind a project: what was taken from its measurement, how it is brought level again,
// its walk photos, and what the client has chosen.

import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { byId } from '../../../widgets/dom.ts'
import { isLocked, lock } from '../activity.ts'
import { isLinked } from '../facts.ts'
import { operations } from '../operations.ts'
import { isInDoubt, PROJECTS, refusalOf } from '../service.ts'
import { state } from '../state.ts'
import { showInList } from './list.ts'
import { openProject } from './opening.ts'
import { adopt, edit, editsSinceSave, isDirty, keepsProject } from './record.ts'
import { isUpdateUnanswered, requestOnVersion, updateKey, versionName } from './versions.ts'

const TEXT = {
  room: (name: string) => `Размеры — из сметы: ${name || 'помещение'}`,
  matches: (heights: string, openings: number, assumed: string) =>
    `Контур, высота (${heights}) и проёмы (${openings}) взяты из замера и совпадают со сметой.${assumed}`,
  assumed: (reasons: string) => ` Условно: ${reasons}`,
  changed: 'Замер изменился.',

  saveFirst: 'Сначала сохраните проект — потом обновляйте из сметы.',
  notUpdated: 'Не удалось обновить из сметы.',
  otherProject: 'Проект изменился. Откройте нужное помещение.',
  updated: (revision: number | null, removed: string) =>
    `Размеры обновлены из сметы · версия ${revision}.${removed}`,
  updatedToo: (removed: string) => ` Размеры обновлены из сметы.${removed}`,
  removed: (notes: string) => ` Не поместилось в новый контур — ${notes}.`,
  linesRemoved: (count: number) => `световых линий убрано: ${count}`,
  itemsRemoved: (count: number) => `предметов убрано: ${count}`,
  lampsMoved: 'светильники разложены заново',
  nicheRemoved: 'ниша под карниз снята',

  otherRoom: 'Откройте нужное помещение из сметы: проход камеры привязан к его замеру.',
  noImport: 'Обновите сервер для импорта кадров прохода. Фото сохранены в смете.',
  notImported:
    'Не удалось получить кадры прохода. Они сохранены в смете; повторите анализ после восстановления сети.',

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
  const heights = ceilingZones.map(({ height }) => `${height.toFixed(2)} м`).join(' и ')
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

/** Throws a sentence; the project is then as it was. */
export async function syncFromEstimate(): Promise<void> {
  const { id } = state.stored
  if (!id || !isLinked() || isLocked('update')) return
  if (isDirty()) return operations.say('project-status', TEXT.saveFirst, 'refused')
  const isStillOpen = keepsProject()
  // The answer replaces the whole design: an edit made meanwhile would be gone without a word.
  const unlock = lock('update')
  try {
    const answer = await askForUpdate(id)
    const { project, removed = {} } = answer.data
    if (!answer.ok || !project) throw new Error(refusalOf(answer, TEXT.notUpdated))
    if (!isStillOpen()) throw new Error(TEXT.otherProject)
    openProject(project)
    showInList(project)
    operations.say('project-status', TEXT.updated(state.stored.revision, removalNotes(removed)))
  } finally {
    unlock()
  }
}

/** It comes before the next save, and what was edited since lies on top of it. Answers what there is to say. */
export async function finishUpdate(): Promise<string> {
  const { id } = state.stored
  if (!id) return ''
  const isStillOpen = keepsProject()
  const unlock = lock('update')
  try {
    const answer = await askForUpdate(id)
    if (isUpdateUnanswered()) throw new Error(refusalOf(answer, TEXT.notUpdated))
    const { project, removed = {} } = answer.data
    if (!answer.ok || !project || !isStillOpen()) return ''
    const edits = editsSinceSave()
    openProject(project)
    edit(edits)
    return TEXT.updatedToo(removalNotes(removed))
  } finally {
    unlock()
  }
}

async function askForUpdate(id: string) {
  const path = `${PROJECTS}/${id}/sync-from-estimate`
  const wasUnanswered = isUpdateUnanswered()
  const ask = () =>
    requestOnVersion<{ project: ThreeDProject; removed: Removed }>(path, (expectedRevision) => {
      const idempotencyKey = updateKey.keyOf(versionName(id, expectedRevision))
      return { method: 'POST', body: { expectedRevision }, idempotencyKey }
    })
  const first = await ask()
  const answer = isInDoubt(first) ? await ask() : first
  if (!isInDoubt(answer, wasUnanswered || answer !== first)) updateKey.close()
  return answer
}

function removalNotes({ lightLines, obstacles, fixtureLayout, curtainNiche }: Removed): string {
  const notes = [
    lightLines && TEXT.linesRemoved(lightLines),
    obstacles && TEXT.itemsRemoved(obstacles),
    fixtureLayout && TEXT.lampsMoved,
    curtainNiche && TEXT.nicheRemoved,
  ].filter(Boolean)
  return notes.length > 0 ? TEXT.removed(notes.join(', ')) : ''
}

// ---- Photos of a walk through the room ----

/** Throws unless the page was opened from the room that the open project was made of. */
export function assertCaptureRoom() {
  const { source } = state.stored
  const asked = state.page.bridge?.source
  if (!source || source.estimateId !== asked?.estimateId || source.roomId !== asked.roomId)
    throw new Error(TEXT.otherRoom)
}

/**
 * What was photographed since the project was made. Nobody has asked for it: a refusal is no news, and
 * unsaved edits are left in peace.
 */
export async function takeNewPhotos(): Promise<void> {
  const { id, sourceState } = state.stored
  if (!id || !isLinked() || isDirty() || sourceState?.status === 'missing') return
  const isStillOpen = keepsProject()
  const { ok, data } = await askForPhotos(id)
  if (!ok || !data.project || !isStillOpen()) return
  adopt(data.project, 'referencePhotos', 'photoAnalysis')
  showInList(data.project)
}

const askForPhotos = (id: string) =>
  requestOnVersion<{ project: ThreeDProject }>(
    `${PROJECTS}/${id}/photos-from-estimate`,
    (expectedRevision) => ({ method: 'POST', body: { expectedRevision } }),
  )

/** Brings the estimate's photos into the project. Throws a sentence; unsaved edits stay in any case. */
export async function importWalkPhotos(): Promise<void> {
  const { id } = state.stored
  if (!id || !isLinked()) return
  assertCaptureRoom()
  const isStillOpen = keepsProject()
  await state.page.bridge?.syncPhotos?.()
  if (!isStillOpen()) throw new Error(TEXT.otherProject)
  const answer = await askForPhotos(id)
  if (answer.status === 404) throw new Error(TEXT.noImport)
  const { project } = answer.data
  if (!answer.ok || !project)
    throw new Error(answer.status ? refusalOf(answer, TEXT.notImported) : TEXT.notImported)
  if (!isStillOpen()) throw new Error(TEXT.otherProject)
  adopt(project, 'referencePhotos', 'photoAnalysis')
}
