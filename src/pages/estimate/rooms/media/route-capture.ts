// Photographs a room along a guided walk: the phone's camera leads, and the frames that say most become
// photos of the room. No frame is lost by a failure here, since the phone keeps the whole walk.

import { isCaptureFinished, type RouteCaptureResult } from '../../../../core/capture/frames.ts'
import { el } from '../../../../widgets/dom.ts'
import { messageOf } from '../../../../widgets/failures.ts'
import { actionButton } from '../../../../widgets/parts.ts'
import {
  MAX_ROOM_PHOTOS,
  reportPhotoStatus,
  roomHasCaptureContour,
  storedEstimateOf,
  whyRoomNotSaved,
} from './attachments.ts'
import { estimateIdOf, type FileHome, roomAt, startMaking } from './file-home.ts'
import { addLocalPhoto } from './phone-photos.ts'
import { endVoiceNotes } from './voice-notes.ts'

const TEXT = {
  start: '📐 Снять помещение по маршруту',
  openSaved: 'Открыть сохранённый проход',
  noneSaved: 'Для этого помещения нет сохранённых проходов.',
  noList: 'Не удалось открыть список проходов.',
  saved: (start: string, frames: number) => `${start} · ${frames} кадров`,
  saveFirst: 'Сначала нужно сохранить смету (укажите название объекта вверху).',
  opening: 'Открываю съёмку помещения…',
  // The sentence puts its own full stop after the reason, so `capture` cuts one off the reason
  // first. `stopped` below adds none and takes the reason as it is.
  failed: (reason: string) =>
    `Кадры не перенесены: ${reason}. Откройте сохранённый проход для повторной загрузки.`,
  stopped: (added: number, reason: string) =>
    `Добавлено ${added} фото. ${reason} Откройте сохранённый проход, чтобы загрузить остальные кадры.`,
  roomNotSaved: 'Помещение не сохранено.',
  added: (added: number) => `Съёмка: добавлено фото — ${added}.`,
  freePlaces:
    ' Для остальных кадров освободите место в «Фото и заметки» помещения (лимит 8), затем откройте сохранённый проход.',
  allThere: 'Кадры этого прохода уже сохранены в помещении. Подтягиваю их в 3D…',
}

type Outcome = Awaited<ReturnType<NonNullable<Window['KORVANT_CAPTURE_ROOM']>>>

/**
 * Rooms with a walk under way. The check and the entry both come before the first await, so a
 * second click can't start another walk in the same room, and `finally` frees the room after an
 * error, too.
 */
const roomCaptureInFlight = new Set<string>()

/** Undefined: the walk did not start. */
export async function captureRoomWithRoute(
  home: FileHome,
  { savedSessionId }: { savedSessionId?: string | undefined } = {},
): Promise<RouteCaptureResult | undefined> {
  const { roomId } = home
  if (roomCaptureInFlight.has(roomId)) return undefined
  roomCaptureInFlight.add(roomId)
  const stopMaking = startMaking(home)
  try {
    const estimateId = await storedEstimateOf(home)
    if (estimateId === null) {
      reportPhotoStatus(home, whyRoomNotSaved(TEXT.saveFirst))
      return undefined
    }
    reportPhotoStatus(home, TEXT.opening)
    const result = await capture(estimateId, home, savedSessionId)
    reportPhotoStatus(home, result.message ?? '')
    return result
  } finally {
    stopMaking()
    roomCaptureInFlight.delete(roomId)
  }
}

/**
 * Turns a failed walk or photo into a result instead of throwing. A walk that fails has added
 * nothing. A photo that fails ends the loop, and `added` tells how many came before it: if the
 * third of five fails, it is 2.
 */
async function capture(
  estimateId: string,
  home: FileHome,
  savedSessionId: string | undefined,
): Promise<RouteCaptureResult> {
  let outcome: Outcome
  try {
    outcome = await walk(estimateId, home, savedSessionId)
  } catch (reason) {
    return failure(0, TEXT.failed(messageOf(reason).replace(/\.$/, '')))
  }
  let added = 0
  try {
    for (const photo of outcome.photos) {
      // A bare Blob brings no capture data, so `capture` stays undefined for it.
      const { blob, capture } = photo instanceof Blob ? { blob: photo } : photo
      const isAdded = await addLocalPhoto(home, blob, { capture, throwOnError: true })
      // A false answer is thrown so that it ends the loop the same way as an exception, before the
      // photo is counted.
      if (!isAdded) throw new Error(TEXT.roomNotSaved)
      added += 1
    }
  } catch (reason) {
    return failure(added, TEXT.stopped(added, messageOf(reason)))
  }
  // The room's photos are counted after the loop, because the number that `walk` passed on dates
  // from before these were added.
  return report(outcome, added, photosOf(home).length >= MAX_ROOM_PHOTOS)
}

/**
 * The message is repeated as `error`, which tells a caller that this result is a failure; `report`
 * sets it for an incomplete transfer alone.
 */
const failure = (added: number, message: string) => ({ added, message, error: message })

const photosOf = (home: FileHome) => roomAt(home)?.localPhotos ?? []

async function walk(
  estimateId: string,
  home: FileHome,
  savedSessionId: string | undefined,
): Promise<Outcome> {
  const room = roomAt(home)
  const captureRoom = window.KORVANT_CAPTURE_ROOM
  if (!room || !captureRoom) throw new Error(TEXT.roomNotSaved)
  // This comes after the check above, so a walk that can't open leaves a running voice note alone.
  endVoiceNotes('capture')
  const existingPhotos = photosOf(home)
  // `photoLimit` is the number of free places: with a limit of 8, 5 photos leave 3, and 9 photos
  // give 0 instead of -1.
  return captureRoom({
    estimateId,
    roomId: home.roomId,
    room: { id: room.id, name: room.name, measurement: room.measurement },
    photoLimit: Math.max(0, MAX_ROOM_PHOTOS - existingPhotos.length),
    existingPhotos,
    savedSessionId,
  })
}

function report(
  { result, describe, pending = 0, selected = 0 }: Outcome,
  added: number,
  limitReached: boolean,
): RouteCaptureResult {
  const finished = isCaptureFinished(result)
  let message = describe?.(added, { limitReached }) ?? TEXT.added(added)
  // With 6 frames pending and 3 selected, the advice to free places is added to the message. The
  // other sentence replaces the message, and needs a finished walk with nothing added and nothing
  // pending; an unfinished one keeps its own words.
  if (pending > selected) message += TEXT.freePlaces
  else if (added === 0 && pending === 0 && finished) message = TEXT.allThere
  // Frames beyond the room's limit are no error. With a limit of 8, 12 pending and 8 selected is
  // complete, since the smaller of 8 and 12 is reached; 5 pending and 3 selected is not, and the
  // message then goes out as the error, too.
  const isIncomplete = pending > 0 && selected < Math.min(MAX_ROOM_PHOTOS, pending)
  const { requiredDone: done, requiredTotal: total } = result.summary ?? {}
  return {
    added,
    captureProgress: { done, total, sessionId: result.sessionId, finished },
    status: result.status,
    finished,
    message,
    error: isIncomplete ? message : undefined,
  }
}

// ---- The row in the room's photos ----

export function createCaptureRow(home: FileHome) {
  const startButton = actionButton(TEXT.start, 'secondary-button')
  const listButton = actionButton(TEXT.openSaved, 'text-button')
  const saved = el('div', { className: 'estimate-saved-walks', dataset: { savedWalks: '' } })
  const element = el('div', { className: 'estimate-capture-row' }, startButton, listButton, saved)
  startButton.addEventListener('click', () => void openWalk(startButton, home, saved))
  listButton.addEventListener('click', () => void showSavedWalks(home, saved))
  // Nothing here calls it, so the caller has to do so once to set what is visible, and again when
  // the room changes.
  const refresh = () => {
    const room = roomAt(home)
    element.hidden = !window.KORVANT_CAPTURE_ROOM || !room || !roomHasCaptureContour(room)
    listButton.hidden = !window.KORVANT_LIST_CAPTURES
  }
  return { element, refresh }
}

async function showSavedWalks(home: FileHome, place: HTMLElement) {
  try {
    const estimateId = estimateIdOf(home)
    const { roomId } = home
    // An estimate without an id is not asked about, and a missing list function counts as an empty
    // list: both end in the notice that nothing is saved.
    const walks = estimateId
      ? ((await window.KORVANT_LIST_CAPTURES?.({ estimateId, roomId })) ?? [])
      : []
    // The old buttons stay until the answer is there, so a request that fails leaves the earlier
    // list in place.
    place.replaceChildren(
      ...walks.map(({ sessionId, createdAtEpochMs, frames }) => {
        const start = new Date(createdAtEpochMs).toLocaleString('ru-RU')
        const button = actionButton(TEXT.saved(start, frames), 'secondary-button')
        button.addEventListener('click', () => void openWalk(button, home, place, sessionId))
        return button
      }),
    )
    if (walks.length === 0) reportPhotoStatus(home, TEXT.noneSaved)
  } catch (reason) {
    reportPhotoStatus(home, messageOf(reason, TEXT.noList))
  }
}

async function openWalk(
  button: HTMLButtonElement,
  home: FileHome,
  list: HTMLElement,
  savedSessionId?: string,
) {
  // This disables the clicked button alone. Another one for the same room can still be pressed,
  // but `captureRoomWithRoute` then returns undefined at once.
  button.disabled = true
  await captureRoomWithRoute(home, { savedSessionId })
  button.disabled = false
  // A walk that went on has more frames than the list says.
  if (list.hasChildNodes()) await showSavedWalks(home, list)
}
