// Frames to check the measure by: the designed ceiling on a photo of the real room, drawn here and kept by
// the service. One of them may be chosen as the model of a picture by AI.

import type { MeasurementOverlay, ThreeDProject } from '../../../core/three-d-project/types.ts'
import { blobToDataUrl } from '../../../data/base64.ts'
import { newItemId } from '../../../data/ids.ts'
import { askAgainLater } from '../../../widgets/ask-again.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { createKeptList } from '../../../widgets/kept-list.ts'
import { dotted, setText } from '../../../widgets/parts.ts'
import { operations } from '../operations.ts'
import { keepsPhoto } from '../photo-choice.ts'
import { onUpdatedVersion } from '../project/estimate-link.ts'
import { isDirty } from '../project/record.ts'
import { signatureOf } from '../project/signature.ts'
import { change } from '../project/versions.ts'
import { report, unsay } from '../say.ts'
import { PROJECTS, requestChange } from '../service.ts'
import { state } from '../state.ts'
import { alignmentOf } from './facts.ts'
import { frameAddress, photoAddress } from './pictures.ts'
import { removeStored } from './removing.ts'

const LONGEST_SIDE = 1920
const LINE = 'project-photo-status'

const TEXT = {
  noProject: 'Сначала сохраните проект.',
  unsaved: 'Сначала сохраните текущие измерения и ракурс 3D.',
  noPhoto: 'Выберите исходное фото.',
  noCamera: 'Сначала совместите 3D с фото, сохраните ракурс и проект.',
  badPhoto: 'Не удалось загрузить исходное фото.',
  notMade: 'Не удалось подготовить проверочный кадр.',
  saving: 'Сохраняю проверочный кадр…',
  notSaved: (status: number) => `Не удалось сохранить проверочный кадр (HTTP ${status}).`,
  otherDesign: 'Проект сохранён с другими правками. Подготовьте проверочный кадр ещё раз.',
  known: 'Проверочный кадр уже был сохранён ранее.',
  made: 'Проверочный кадр готов и сохранён. Сверьте границы потолка и свет с фото; при несовпадении скорректируйте ракурс или замер.',
  plainLamps:
    ' Внимание: 3D-модель светильника не загрузилась — в кадре условный маркер вместо изделия. Проверьте GLB в каталоге и пересоздайте кадр.',
  notDeleted: 'Не удалось удалить проверочный кадр.',

  none: 'Проверочные кадры по замеру появятся здесь после подготовки.',
  noneOfPhoto: 'Для этого фото проверочных кадров ещё нет.',
  picture: 'Проверочный кадр потолка по замеру',
  frame: (number: number) => `Кадр ${number}`,
  stale: 'устарел, замер изменился',
  hasPlainLamps: '⚠ светильник условный (GLB не загрузилась)',
  chosen: 'выбран для варианта',
  notLoaded: 'не удалось загрузить',
  choose: 'Использовать для варианта',
  leave: 'Не использовать для варианта',
  remove: 'Удалить',
}

// ---- Making one ----

/** Throws a sentence for the employee. Ends quietly when another photo or project was chosen meanwhile. */
export async function createMeasuredPhotoOverlay(): Promise<void> {
  // All inputs are read before the first wait, so the frame is made from one consistent set of
  // project, photo, design and scene even if the state moves on.
  const { id } = state.stored
  const { photo: filename } = state.screen
  const { design, scene } = state
  if (!id || !scene) throw new Error(TEXT.noProject)
  // With unsaved edits the picture would show a design that the stored project doesn't have.
  if (isDirty()) throw new Error(TEXT.unsaved)
  if (!filename) throw new Error(TEXT.noPhoto)
  const camera = alignmentOf(filename)?.camera
  if (!camera) throw new Error(TEXT.noCamera)
  // Taken before the first wait and asked again after each one: once it says no, nothing more is
  // drawn, sent or reported.
  const isWanted = keepsPhoto()
  try {
    const canvas = await paintPhoto(id, filename)
    if (!isWanted()) return
    // `design` is the saved one, whatever is edited during the waits.
    const { hasPlainLamps } = await scene.drawCeilingOver(canvas, { camera, design })
    if (!isWanted()) return
    const imageDataUrl = await pngOf(canvas)
    if (!isWanted()) return
    operations.say(LINE, TEXT.saving)
    // Built outside send, so the same request id and picture go along however often send is run.
    const frame = { sourceFilename: filename, requestId: newItemId(), imageDataUrl }
    const send = () =>
      onUpdatedVersion((expectedRevision) => {
        // The picture belongs to the design that it was drawn from, and must not be stored for another.
        if (signatureOf(state.savedDesign ?? design) !== signatureOf(design))
          throw new Error(TEXT.otherDesign)
        const body = { ...frame, expectedRevision, fixtureFallback: hasPlainLamps }
        const path = `${PROJECTS}/${id}/measurement-overlays`
        return requestChange<StoreAnswer>(path, { method: 'POST', body, about: id })
      })
    // An empty answer ends the run here without the sentence of success.
    const answer = await change(send, TEXT.notSaved)
    if (!answer || !isWanted()) return
    // The warning follows the stored frame in the answer, not the drawing just made, so it also
    // fits a frame that had been saved earlier.
    const warning = answer.overlay?.fixtureFallback ? TEXT.plainLamps : ''
    operations.say(LINE, (answer.repeated ? TEXT.known : TEXT.made) + warning)
  } catch (error) {
    // An error that concerns a photo or project no longer chosen is dropped, since its sentence
    // would appear beside the wrong one.
    if (isWanted()) throw error
  } finally {
    // Only an abandoned run takes the saving sentence back; the line now belongs to what was
    // chosen since.
    if (!isWanted()) unsay(LINE, TEXT.saving)
  }
}

/**
 * Keeps the proportions and never enlarges, as the scale is at most 1. For 4000 × 3000 it is 0.48,
 * giving 1920 × 1440. For 9000 × 2 the short side comes to about 0.43 and would round to 0, so it
 * is raised to 1: a canvas without height has no picture.
 */
export function frameSize(width: number, height: number): { width: number; height: number } {
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height))
  const sideOf = (length: number) => Math.max(1, Math.round(length * scale))
  return { width: sideOf(width), height: sideOf(height) }
}

async function paintPhoto(projectId: string, filename: string): Promise<HTMLCanvasElement> {
  const photo = new Image()
  photo.src = await photoAddress(projectId, filename)
  // The natural size is read only after decoding has succeeded. A failure becomes a sentence for
  // the employee, with the original error kept as its cause.
  await photo.decode().catch((cause) => {
    throw new Error(TEXT.badPhoto, { cause })
  })
  const size = frameSize(photo.naturalWidth, photo.naturalHeight)
  const canvas = el('canvas', size)
  canvas.getContext('2d')?.drawImage(photo, 0, 0, size.width, size.height)
  return canvas
}

async function pngOf(canvas: HTMLCanvasElement): Promise<string> {
  // toBlob reports through a callback and gives null when the picture can't be made, which the
  // next line turns into an error.
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!picture) throw new Error(TEXT.notMade)
  return blobToDataUrl(picture)
}

interface StoreAnswer {
  project: ThreeDProject
  overlay?: MeasurementOverlay
  repeated?: boolean
}

export async function deleteMeasurementOverlay(overlayId: string): Promise<void> {
  const { id } = state.stored
  if (!id) return
  await removeStored({ projectId: id, frame: overlayId, sentence: TEXT.notDeleted })
}

// ---- The list ----

interface ShownFrame {
  overlay: MeasurementOverlay
  /**
   * The place in the list as now filtered, counted from 1. It isn't stored, so the same frame can
   * have another number after a deletion or when another photo is chosen.
   */
  number: number
}

/**
 * Both are set by wireOverlays, which must run before renderMeasurementOverlays.
 */
let showFrames: ReturnType<typeof createKeptList<ShownFrame>>
let note: HTMLElement

export function wireOverlays() {
  const rows = el('div', { className: 'photo-render-list' })
  note = el('p', { className: 'hint' })
  byId('measurement-overlay-list').append(note, rows)
  showFrames = createKeptList(rows, ({ overlay }) => overlay.id, createFrame)
  const button = byId<HTMLButtonElement>('create-measured-overlay')
  button.addEventListener('click', async () => {
    // Off until the run has ended, so a second click can't start another frame meanwhile.
    button.disabled = true
    operations.say(LINE, '')
    await report(createMeasuredPhotoOverlay, LINE, TEXT.notMade)
    button.disabled = false
  })
}

export function renderMeasurementOverlays() {
  const { measurementOverlays } = state.stored
  const { photo, overlayId } = state.screen
  // Without a chosen photo the frames of all photos are listed and numbered together.
  const frames = measurementOverlays
    .filter(({ sourceFilename }) => !photo || sourceFilename === photo)
    .map((overlay, index) => ({ overlay, number: index + 1 }))
  // A choice holds only while its frame is listed and not stale. Deleting the frame, changing the
  // photo or a new measure thus clears it. This has to come before showFrames, because the rows
  // read the choice from the state when they are refreshed.
  const isUsable = frames.some(({ overlay }) => overlay.id === overlayId && !overlay.stale)
  if (!isUsable) state.screen.overlayId = null
  setText(note, photo && measurementOverlays.length > 0 ? TEXT.noneOfPhoto : TEXT.none)
  note.hidden = frames.length > 0
  showFrames(frames)
}

/**
 * The id is fixed for the life of an element, as it is also the key of the list; everything that
 * may change arrives through refresh.
 */
function createFrame({ overlay: { id } }: ShownFrame) {
  const picture = el('img', { alt: TEXT.picture })
  const link = el('a', { target: '_blank', rel: 'noopener' }, picture)
  const label = el('p')
  const choose = el('button', { type: 'button', className: 'secondary-button' })
  const remove = el('button', { type: 'button', className: 'text-button' }, TEXT.remove)
  const element = el('div', {}, link, label, choose, remove)
  let hasFailed = false
  // The frame shown last, kept so that load can repaint the label by itself. It is set by the
  // first refresh, which must come before the loading ends.
  let shown: ShownFrame

  choose.addEventListener('click', () => {
    state.screen.overlayId = state.screen.overlayId === id ? null : id
    // The whole list is drawn again, since choosing this frame also takes the mark from the one
    // chosen before.
    renderMeasurementOverlays()
  })
  remove.addEventListener('click', () => {
    operations.say(LINE, '')
    void report(() => deleteMeasurementOverlay(id), LINE, TEXT.notDeleted)
  })

  function refresh(frame: ShownFrame) {
    shown = frame
    const { stale, fixtureFallback, createdAt } = frame.overlay
    const isChosen = state.screen.overlayId === id
    element.className = [
      'photo-render-result photo-render-result--measured',
      ...(stale ? ['photo-render-result--stale'] : []),
      ...(isChosen ? ['photo-render-result--selected'] : []),
    ].join(' ')
    const parts = [
      TEXT.frame(frame.number),
      momentOf(createdAt),
      stale && TEXT.stale,
      fixtureFallback && TEXT.hasPlainLamps,
      isChosen && TEXT.chosen,
      hasFailed && TEXT.notLoaded,
    ]
    setText(label, dotted(...parts))
    setText(choose, isChosen ? TEXT.leave : TEXT.choose)
    // A stale frame can't be chosen, in keeping with the check in renderMeasurementOverlays.
    choose.disabled = stale
  }

  // Remembered at creation, so a later attempt to load still asks for the project that the frame
  // came from.
  const projectId = state.stored.id ?? ''
  // Either outcome ends in a refresh, which shows or removes the note about a failed picture.
  // After a failure another attempt is arranged, and a success clears the mark.
  async function load() {
    try {
      const address = await frameAddress(projectId, id)
      Object.assign(picture, { src: address })
      link.href = address
      hasFailed = false
    } catch {
      hasFailed = true
      askAgainLater(loadIfShown)
    }
    refresh(shown)
  }
  const loadIfShown = async () => {
    // An element that has left the page loads nothing more, which ends its chain of attempts.
    if (element.isConnected) await load()
  }
  void load()
  return { element, refresh }
}

/**
 * A text that isn't a date gives an empty string instead of the words "Invalid Date" in the label.
 */
function momentOf(text: string): string {
  const moment = new Date(text)
  return Number.isNaN(moment.getTime()) ? '' : moment.toLocaleString('ru-RU')
}
