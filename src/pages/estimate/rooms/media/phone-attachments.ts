// The block of a room's photos and voice notes on the phone.

import type { LocalPhoto, LocalVoiceNote } from '../../../../data/data-source/contract.ts'
import { el } from '../../../../widgets/dom.ts'
import { createKeptList } from '../../../../widgets/kept-list.ts'
import { actionButton, setText } from '../../../../widgets/parts.ts'
import { state } from '../../state.ts'
import { MAX_ROOM_PHOTOS, ROOM_IS_FULL, roomWithAttachments } from './attachments.ts'
import { type FileHome, homeOf } from './file-home.ts'
import { addLocalPhoto, removeLocalPhoto, takeLocalPhotoWithCamera } from './phone-photos.ts'
import { createFileRow, removeButton } from './photo-parts.ts'
import { createCaptureRow } from './route-capture.ts'
import { dropUnstored, storeAgain, type UnstoredFile, unstoredFiles } from './unstored-files.ts'
import {
  isRecording,
  removeLocalVoiceNote,
  startLocalVoiceRecording,
  stopLocalVoiceRecording,
  VOICE_TEXT,
} from './voice-notes.ts'

const TEXT = {
  photos: {
    sent: 'Фото (сохраняются на телефоне и отправляются на сервер вслед за сметой):',
    kept: 'Фото (сохраняются на телефоне, без сети):',
  },
  photo: 'Фото помещения',
  notes: {
    sent: 'Голосовые заметки (сохраняются на телефоне, без обработки — распознавание появится позже и только по вашему подтверждению). На сервер не отправляются — только на этом телефоне:',
    kept: 'Голосовые заметки (сохраняются на телефоне, без обработки — распознавание появится позже и только по вашему подтверждению):',
  },
}

const statusLine = (textContent = '') =>
  el('p', { className: 'estimate-save-status', role: 'status', textContent })

/**
 * Builds the block once; after that, refresh brings it up to date from the room's current lists.
 * The two status lines are handed out as well, and refresh leaves them alone, so that a message
 * written there outlasts it.
 */
export function createPhoneAttachments(roomId: string) {
  // Taken while the room's estimate is open, and kept by every handler below: a photo that arrives
  // after another estimate was opened still belongs to this one.
  const home = homeOf(roomId)
  const texts = state.dataSource.sync ? 'sent' : 'kept'
  const [grid, failed, notes] = [
    el('div', { className: 'estimate-photo-grid' }),
    el('div', { className: 'estimate-photo-queue' }),
    el('div', { className: 'estimate-voice-note-list' }),
  ]
  const photoStatus = statusLine()
  const adding = createAddRow(home)
  const captureRow = createCaptureRow(home)
  const voice = createVoiceRow(home)
  const showPhotos = createKeptList<LocalPhoto>(
    grid,
    ({ id }) => id,
    (photo) => createPhotoCell(home, photo),
  )
  const showFailed = createKeptList<UnstoredFile>(failed, ({ id }) => id, createFailedRow)
  const showNotes = createKeptList<LocalVoiceNote>(
    notes,
    ({ id }) => id,
    (note) => createNoteRow(home, note),
  )

  function refresh() {
    // A room that is gone, or has no files yet, counts as one with empty lists.
    const { localPhotos = [], localVoiceNotes = [] } = roomWithAttachments(roomId) ?? {}
    showPhotos(localPhotos)
    // Files that failed to be stored are kept by their home and not in the room, so they have a
    // list of their own.
    showFailed(unstoredFiles(home))
    showNotes(localVoiceNotes)
    captureRow.refresh()
    // Only stored photos count here; the failed ones shown above take no place.
    adding.refresh(localPhotos.length)
    voice.refresh()
  }

  refresh()
  const element = el(
    'div',
    { className: 'estimate-photo-block' },
    el('p', { className: 'hint' }, TEXT.photos[texts]),
    grid,
    failed,
    captureRow.element,
    adding.element,
    photoStatus,
    el('p', { className: 'hint' }, TEXT.notes[texts]),
    notes,
    voice.element,
  )
  return { element, refresh, photoStatus, voiceStatus: voice.status }
}

// ---- Photos ----

function createPhotoCell(home: FileHome, photo: LocalPhoto) {
  const badge = el('span')
  const element = el(
    'div',
    { className: 'estimate-photo-cell', dataset: { localPhotoId: photo.id } },
    el('img', {
      className: 'estimate-photo-thumb',
      alt: TEXT.photo,
      loading: 'lazy',
      decoding: 'async',
      src: photo.url,
    }),
    removeButton(() => void removeLocalPhoto(home, photo)),
    badge,
  )
  // Redraws the badge alone, from the photo it is given. The picture and the remove button stay
  // with the photo that the cell was made for.
  const refresh = ({ uploadState, uploadLabel = '', uploadError = '' }: LocalPhoto) => {
    badge.hidden = uploadLabel === ''
    badge.className = `estimate-photo-upload is-${uploadState}`
    badge.title = uploadError
    // An empty part is dropped together with its colon: a label and an error give "label: error",
    // a label alone just itself.
    setText(badge, [uploadLabel, uploadError].filter(Boolean).join(': '))
  }
  return { element, refresh }
}

function createAddRow(home: FileHome) {
  const [cameraButton, galleryButton] = [
    actionButton('📷 Камера', 'secondary-button'),
    actionButton('🖼 Галерея', 'secondary-button'),
  ]
  // A browser without the phone's camera function opens the rear camera, if there is one.
  const camera = createPicker(home, { capture: 'environment' })
  const gallery = createPicker(home)
  const limit = el('p', { className: 'hint estimate-photo-limit' }, ROOM_IS_FULL)
  // Looks for the phone's camera function at each click, so one that is set after the row was
  // built is still used.
  cameraButton.addEventListener('click', () => {
    const takePhoto = window.KORVANT_TAKE_PHOTO
    if (takePhoto) void takeLocalPhotoWithCamera(home, takePhoto)
    else camera.click()
  })
  galleryButton.addEventListener('click', () => gallery.click())
  const element = el(
    'div',
    { className: 'estimate-photo-add-row' },
    cameraButton,
    galleryButton,
    camera,
    gallery,
    limit,
  )
  // Hides the buttons at the limit. That alone doesn't keep to it, as photos may still be on their
  // way: writePhoto counts again before it stores one.
  const refresh = (count: number) => {
    const isFull = count >= MAX_ROOM_PHOTOS
    cameraButton.hidden = galleryButton.hidden = isFull
    limit.hidden = !isFull
  }
  return { element, refresh }
}

function createPicker(home: FileHome, attrs: Record<string, string> = {}) {
  const input = el('input', { type: 'file', accept: 'image/*', attrs, hidden: true })
  input.addEventListener('change', () => {
    const file = input.files?.[0]
    // Emptied so that picking the same file again fires another change event. The file has to be
    // taken first, because this clears the input's list too.
    input.value = ''
    if (file) void addLocalPhoto(home, file)
  })
  return input
}

/**
 * The row reads the very object it was made with, so a new isBusy or error has to be set on that
 * object to show up here. While the file is busy, createFileRow hides both buttons, and no second
 * try can start from this row.
 */
function createFailedRow(file: UnstoredFile) {
  const { element, show } = createFileRow(file.name, {
    retry: () => void storeAgain(file),
    dismiss: () => dropUnstored(file),
  })
  return { element, refresh: () => show(file.isBusy ? 'uploading' : 'error', file.error) }
}

// ---- Voice notes ----

function createNoteRow(home: FileHome, note: LocalVoiceNote) {
  // A note has no refresh, since nothing in its row changes; the player loads only the metadata
  // until someone plays it.
  const removeNoteButton = actionButton('Удалить', 'text-button')
  removeNoteButton.addEventListener('click', () => void removeLocalVoiceNote(home, note))
  const player = el('audio', { controls: true, preload: 'metadata', src: note.url })
  return { element: el('div', { className: 'estimate-voice-note' }, player, removeNoteButton) }
}

function createVoiceRow(home: FileHome) {
  const button = actionButton('', 'secondary-button')
  // The block may be built anew while its room is being recorded, and then has to say so from the
  // start.
  const status = statusLine(isRecording(home) ? VOICE_TEXT.recording : '')
  // One button starts and stops: what a click does is decided by the recording's state at that
  // moment, not by the label, which changes only with a refresh.
  button.addEventListener('click', () => {
    if (isRecording(home)) stopLocalVoiceRecording(home)
    else void startLocalVoiceRecording(home)
  })
  const refresh = () => setText(button, isRecording(home) ? VOICE_TEXT.stop : VOICE_TEXT.record)
  return {
    element: el('div', { className: 'estimate-voice-note-row' }, button, status),
    status,
    refresh,
  }
}
