// Orders pictures of a room with its new ceiling, follows them until they are done, and tells the
// service which of them goes with the estimate.

import { localId } from '../../../../data/ids.ts'
import { requestService } from '../../../../data/service-request.ts'
import { authHeaders, readAiState } from '../../session.ts'
import { state } from '../../state.ts'
import { setSaveStatus } from '../../status-lines.ts'
import {
  type EstimateAnswer,
  followStoredRooms,
  mediaPath,
  refreshRoomVisualization,
  storedEstimateOf,
  takeRouteAnswer,
  whyRoomNotSaved,
} from '../media/attachments.ts'
import { homeOf } from '../media/file-home.ts'
import {
  ensureRoomVizUI,
  type Generation,
  isPending,
  type RoomVizUIState,
  visualizationOf,
} from './form.ts'

/**
 * Carries an order from the form to the service and its outcome back into the room's records. An
 * order is checked, posted and answered with an estimate, which takeRouteAnswer takes in; the new
 * picture's id then goes to pollVisualization, which asks on until the picture is finished.
 * Corrections go the same way with form fields of their own, while choosing a picture is a single
 * request. Another estimate may be opened during the wait, so orders and choices compare its id
 * again after the answer.
 */
const POLL_MS = 2000
/** A connection that comes back does not always say so. */
const RETRY_MS = 15_000
const MIN_INSTRUCTION_LENGTH = 3

const TEXT = {
  choosePhoto: 'Сначала выберите фото помещения.',
  chooseSolution: 'Сначала выберите вариант потолка.',
  saveFirst: 'Сначала нужно сохранить смету (укажите название объекта).',
  notOrdered: 'Не удалось создать визуализацию.',
  noStatus: 'Не удалось проверить статус визуализации.',
  notSelected: (reason: string) => `Не удалось выбрать визуализацию: ${reason.replace(/\.$/, '')}.`,
  refused: 'ошибка сервера',
  noConnection: 'нет соединения с сервером',
  describe: 'Опишите, что нужно исправить (от 3 символов).',
  drawRegion: 'Выделите область на изображении, перетащив прямоугольник.',
  notCorrected: 'Не удалось отправить исправление.',
}

/**
 * Changes the shared form in place and redraws at once; without the redraw the buttons would go on
 * showing the former state.
 */
function change(roomId: string, form: RoomVizUIState, changes: Partial<RoomVizUIState>) {
  Object.assign(form, changes)
  refreshRoomVisualization(roomId)
}

// ---- Ordering ----

export async function generateRoomVisualization(roomId: string): Promise<void> {
  const form = ensureRoomVizUI(roomId)
  // No await stands between this test and the setting of generating, so a second press cannot slip
  // through.
  if (form.generating) return
  const error = reasonNotToOrder(form)
  change(roomId, form, { error, generating: !error })
  if (error) return
  try {
    const estimateId = await storedEstimateOf(homeOf(roomId))
    if (estimateId === null) throw new Error(whyRoomNotSaved(TEXT.saveFirst))
    // Read after the wait for saving, like the form's fields below, so what was drawn or chosen
    // during it goes along. A null leaves the field out of the body.
    const markupImageDataUrl = state.roomDom.get(roomId)?.getMarkupImage() ?? null
    const generationId = await order(estimateId, roomId, [], TEXT.notOrdered, {
      photoId: form.selectedPhotoId,
      solutionId: form.solutionId,
      roomDetails: {
        features: [...form.features],
        notes: form.notes,
        buildNotes: form.buildNotes,
      },
      idempotencyKey: localId('viz'),
      ...(markupImageDataUrl !== null && { markupImageDataUrl }),
    })
    // Stays on after the order is accepted: the follower switches it off at the end. A null id
    // means that there is nothing to follow here, and frees the button at once.
    change(roomId, form, { generating: generationId !== null })
    if (generationId !== null) void pollVisualization(roomId, generationId)
  } catch (error) {
    change(roomId, form, { generating: false, error: (error as Error).message || TEXT.notOrdered })
  }
}

function reasonNotToOrder({ selectedPhotoId, solutionId }: RoomVizUIState): string {
  const { available, text } = readAiState()
  if (!available) return text
  if (!selectedPhotoId) return TEXT.choosePhoto
  return solutionId ? '' : TEXT.chooseSolution
}

/** Answers the new picture's id: the service chooses it at once. */
async function order(
  estimateId: string,
  roomId: string,
  place: string[],
  failed: string,
  body: object,
): Promise<string | null> {
  const answer = await requestService<{ estimate: EstimateAnswer }>(
    mediaPath(estimateId, roomId, 'visualization', ...place),
    { method: 'POST', headers: authHeaders(), body },
  )
  // Has to run before the id is read: the selected id below comes from the records that this call
  // takes in.
  if (!takeRouteAnswer(estimateId, answer, 'visualization'))
    throw new Error(answer.data.error || failed)
  // The records are those of the open estimate; after a change to another one they would give a
  // wrong id.
  return state.id === estimateId ? visualizationOf(roomId).selectedGenerationId : null
}

export async function submitRoomTouchUp(roomId: string, baseGenerationId: string): Promise<void> {
  const form = ensureRoomVizUI(roomId)
  const { id: estimateId } = state
  const { available, text } = readAiState()
  const instruction = form.touchUpInstruction.trim()
  const refuse = (touchUpError: string) => change(roomId, form, { touchUpError })
  if (form.touchUpGenerating) return
  if (!available) return refuse(text)
  if (estimateId === null) return
  // Counted without outer spaces: "  ab " has 2 characters and is refused.
  if (instruction.length < MIN_INSTRUCTION_LENGTH) return refuse(TEXT.describe)
  // Compared by identity below, so another rectangle object counts as new even with equal numbers.
  const { touchUpRegion: region } = form
  if (!region) return refuse(TEXT.drawRegion)
  /** Meanwhile another picture's form may have opened in its place, or the next correction been typed. */
  const isStillShown = () =>
    form.touchUpBaseGenerationId === baseGenerationId &&
    form.touchUpRegion === region &&
    form.touchUpInstruction.trim() === instruction
  change(roomId, form, { touchUpGenerating: true, touchUpError: '' })
  try {
    const generationId = await order(
      estimateId,
      roomId,
      [baseGenerationId, 'touch-up'],
      TEXT.notCorrected,
      { instruction, region, idempotencyKey: localId('touchup') },
    )
    // The flag is cleared in any case, the fields just when they still hold what was sent.
    change(roomId, form, {
      touchUpGenerating: false,
      ...(isStillShown() && {
        touchUpBaseGenerationId: null,
        touchUpRegion: null,
        touchUpInstruction: '',
      }),
    })
    if (generationId !== null) void pollVisualization(roomId, generationId)
  } catch (error) {
    const touchUpError = (error as Error).message || TEXT.notCorrected
    const isOwn = isStillShown()
    change(roomId, form, { touchUpGenerating: false, ...(isOwn && { touchUpError }) })
    // The form shows something else by now, so the failure goes to the page's status line, unless
    // another estimate has been opened.
    if (!isOwn && state.id === estimateId) setSaveStatus(touchUpError)
  }
}

// ---- Following ----

const pollingGenerationIds = new Set<string>()

/**
 * Asks until the picture is there, or its estimate is not open any more. After a failure a redraw of the room's
 * pictures begins anew.
 */
export async function pollVisualization(roomId: string, generationId: string): Promise<void> {
  // A redraw may ask for a picture that is already followed; one loop for each id is enough.
  if (pollingGenerationIds.has(generationId)) return
  pollingGenerationIds.add(generationId)
  /** Looked up after each answer: a save may have brought a new record. */
  const generation = () =>
    visualizationOf(roomId).generations.find((entry) => entry.generationId === generationId)
  const finish = (error: string) =>
    generation() && change(roomId, ensureRoomVizUI(roomId), { generating: false, error })
  try {
    while (generation()) {
      const progress = await readProgress(generationId)
      // If the record went during the request, the answer lands in a throwaway object; assigning
      // to undefined would throw.
      Object.assign(generation() ?? {}, progress)
      if (!isPending(progress)) {
        // Comes before finish, so that the redraw there already shows the former choice.
        if (progress.status === 'failed') await takeFormerChoice()
        const { error } = ensureRoomVizUI(roomId)
        // An earlier failure to read the status is made good by this answer, so its message goes;
        // an error with another text stays.
        finish(error === TEXT.noStatus ? '' : error)
        return
      }
      refreshRoomVisualization(roomId)
      await new Promise((resolve) => setTimeout(resolve, POLL_MS))
    }
  } catch (error) {
    // Draws while the id still counts as followed: otherwise the redraw would ask again at once, for ever.
    finish((error as Error).message)
    // By then the finally block has released the id, so the redraw can start a new round.
    setTimeout(() => refreshRoomVisualization(roomId), RETRY_MS)
  } finally {
    pollingGenerationIds.delete(generationId)
  }
}

/** The service has gone back to the picture that the failed one was to replace. */
async function takeFormerChoice() {
  const { id, dataSource } = state
  const answer = id === null ? null : await dataSource.loadEstimate(id, { authHeaders })
  if (answer?.data.estimate) followStoredRooms(answer.data.estimate)
}

async function readProgress(id: string): Promise<Pick<Generation, 'status' | 'resultUrl'>> {
  const { ok, data } = await requestService<Pick<Generation, 'status' | 'resultUrl'>>(
    `/api/generations/${encodeURIComponent(id)}?module=${encodeURIComponent(state.moduleKey)}`,
    { headers: authHeaders() },
  )
  if (!ok) throw new Error(data.error || TEXT.noStatus)
  // Gaps in the answer are filled, because both fields are copied over the record: a missing
  // resultUrl clears the old one.
  return { status: data.status ?? '', resultUrl: data.resultUrl ?? null }
}

// ---- Choosing ----

/** Null: the estimate goes without a picture of the room. */
export async function selectRoomVisualization(roomId: string, generationId: string | null) {
  const { id } = state
  if (id === null) return
  const answer = await requestService<{ estimate: EstimateAnswer }>(
    mediaPath(id, roomId, 'visualization', 'select'),
    { method: 'POST', headers: authHeaders(), body: { generationId } },
  )
  const { status, data } = answer
  // A status of 0 is told as a lost connection; otherwise the service's own reason comes first.
  // Someone who has moved on to another estimate is told nothing.
  if (!takeRouteAnswer(id, answer, 'visualization') && state.id === id)
    setSaveStatus(TEXT.notSelected(status === 0 ? TEXT.noConnection : data.error || TEXT.refused))
}
