// Records voice notes on the phone. While one records, a notice with its stop button stands above
// everything; where that is out of reach, or the estimate is left, the recording ends and is stored.

import type { LocalVoiceNote } from '../../../../data/data-source/contract.ts'
import { byId, el } from '../../../../widgets/dom.ts'
import { actionButton } from '../../../../widgets/parts.ts'
import { setSaveStatus } from '../../elements.ts'
import { state } from '../../state.ts'
import {
  addToRoom,
  isDiscarded,
  refreshLocalAttachments,
  removeFromRoom,
  reportVoiceStatus,
  roomWithAttachments,
  storedEstimateOf,
} from './attachments.ts'
import { keepUnstored } from './unstored-files.ts'

const TYPES = ['audio/webm;codecs=opus', 'audio/webm', 'audio/mp4']
const DEFAULT_TYPE = 'audio/webm'
const LOOK_MS = 500
/** A page that has just come back may not be drawn yet. */
const LOOKS_OUT_OF_REACH = 2

export const VOICE_TEXT = {
  record: '🎙 Записать голосовую заметку',
  stop: '⏹ Остановить запись',
  recording: 'Идёт запись…',
}

const TEXT = {
  ...VOICE_TEXT,
  unsupported: 'Браузер/устройство не поддерживает запись звука.',
  saveFirst: 'Сначала нужно сохранить смету (укажите название объекта вверху).',
  noMicrophone: 'Нет доступа к микрофону — разрешите запись звука в настройках приложения.',
  saving: 'Сохраняю запись…',
  saved: 'Голосовая заметка сохранена на телефоне (не обработана — без AI, этап 4).',
  notSaved: 'Не удалось сохранить запись.',
  notRemoved: 'Не удалось удалить запись.',
  note: 'Голосовая заметка',
  stopFirst: 'Сначала остановите голосовую заметку, чтобы сохранить её перед сменой аккаунта.',
}

interface Recording {
  estimateId: string
  recorder: MediaRecorder
  chunks: Blob[]
  /** Empty: the recorder has chosen by itself. */
  mimeType: string
}

/** Null while the microphone is being asked for. */
const activeVoiceRecorders = new Map<string, Recording | null>()

export const isRecording = (roomId: string) => Boolean(activeVoiceRecorders.get(roomId))

/** Before another account takes the phone. */
export function refuseWhileRecording(): boolean {
  if (activeVoiceRecorders.size > 0) alert(TEXT.stopFirst)
  return activeVoiceRecorders.size > 0
}

export async function startLocalVoiceRecording(roomId: string): Promise<void> {
  if (activeVoiceRecorders.has(roomId)) return
  activeVoiceRecorders.set(roomId, null)
  const recording = await prepareRecording(roomId)
  if (typeof recording === 'string') {
    activeVoiceRecorders.delete(roomId)
    reportVoiceStatus(roomId, recording)
    return
  }
  activeVoiceRecorders.set(roomId, recording)
  const { recorder, chunks } = recording
  const takeNoticeAway = showStopNotice(roomId, recorder)
  recorder.addEventListener('dataavailable', ({ data }) => {
    if (data.size > 0) chunks.push(data)
  })
  // The phone may end it too, when another app takes the microphone.
  recorder.addEventListener('stop', () => {
    takeNoticeAway()
    releaseMicrophone(recorder)
    activeVoiceRecorders.delete(roomId)
    void storeNote(roomId, recording)
  })
  refreshLocalAttachments(roomId)
  reportVoiceStatus(roomId, TEXT.recording)
}

export function stopLocalVoiceRecording(roomId: string) {
  stop(activeVoiceRecorders.get(roomId)?.recorder)
}

function stop(recorder: MediaRecorder | undefined) {
  if (recorder && recorder.state !== 'inactive') recorder.stop()
}

const releaseMicrophone = ({ stream }: Pick<MediaRecorder, 'stream'>) => {
  for (const track of stream.getTracks()) track.stop()
}

/** Records already; otherwise the sentence that says why not. */
async function prepareRecording(roomId: string): Promise<Recording | string> {
  if (!navigator.mediaDevices?.getUserMedia || typeof MediaRecorder === 'undefined')
    return TEXT.unsupported
  const estimateId = await storedEstimateOf(roomId)
  if (estimateId === null) return TEXT.saveFirst
  let stream: MediaStream | undefined
  try {
    stream = await navigator.mediaDevices.getUserMedia({ audio: true })
    const mimeType = selectedVoiceMime()
    const recorder = new MediaRecorder(stream, mimeType ? { mimeType } : {})
    recorder.start()
    return { estimateId, recorder, chunks: [], mimeType }
  } catch (error) {
    console.warn('[voice-notes]', error)
    if (stream) releaseMicrophone({ stream })
    return TEXT.noMicrophone
  }
}

const selectedVoiceMime = () => TYPES.find((type) => MediaRecorder.isTypeSupported(type)) ?? ''

// ---- A way to stop it, everywhere ----

function showStopNotice(roomId: string, recorder: MediaRecorder): () => void {
  const stopButton = actionButton(TEXT.stop, 'text-button')
  stopButton.addEventListener('click', () => stop(recorder))
  const notice = el(
    'div',
    { className: 'estimate-room-notice voice-note-notice' },
    el('span', {}, TEXT.recording),
    stopButton,
  )
  byId('room-added-notices').append(notice)
  let looksInVain = 0
  const timer = setInterval(() => {
    looksInVain = isWithinReach(stopButton) ? 0 : looksInVain + 1
    const isRoomOpen = roomWithAttachments(roomId) !== undefined
    if (looksInVain >= LOOKS_OUT_OF_REACH || !isRoomOpen) stop(recorder)
  }, LOOK_MS)
  const stopUnseen = () => document.hidden && stop(recorder)
  document.addEventListener('visibilitychange', stopUnseen)
  return () => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', stopUnseen)
    notice.remove()
  }
}

/** Neither covered by a dialog or the 3D pages, nor in an app that is out of sight. */
function isWithinReach(button: HTMLElement): boolean {
  const { left, top, width, height } = button.getBoundingClientRect()
  const hit = document.elementFromPoint(left + width / 2, top + height / 2)
  return !document.hidden && button.contains(hit)
}

// ---- Storing ----

async function storeNote(roomId: string, { estimateId, chunks, mimeType }: Recording) {
  refreshLocalAttachments(roomId)
  if (isDiscarded(roomId)) return
  reportVoiceStatus(roomId, TEXT.saving)
  const blob = new Blob(chunks, { type: mimeType || DEFAULT_TYPE })
  // The microphone was taken away before it had heard anything.
  if (blob.size === 0) return reportVoiceStatus(roomId, TEXT.notSaved)
  const error = await addVoiceNote({ estimateId, roomId, blob })
  if (error === null) return
  reportVoiceStatus(roomId, error)
  keepUnstored(roomId, {
    name: TEXT.note,
    error,
    store: () => addVoiceNote({ estimateId, roomId, blob }),
  })
}

/** Null when it is stored. */
async function addVoiceNote(file: {
  estimateId: string
  roomId: string
  blob: Blob
}): Promise<string | null> {
  const { roomId, blob } = file
  const answer = await state.dataSource.addVoiceNote?.({ ...file, mime: blob.type })
  const note = answer?.data.note as LocalVoiceNote | undefined
  if (!answer?.ok || !note) return answer?.data.error || TEXT.notSaved
  addToRoom(roomId, 'localVoiceNotes', note)
  reportVoiceStatus(roomId, '')
  setSaveStatus(TEXT.saved)
  return null
}

export async function removeLocalVoiceNote(roomId: string, { id: noteId }: LocalVoiceNote) {
  const answer = await state.dataSource.removeVoiceNote?.({ noteId })
  if (!answer?.ok) {
    setSaveStatus(answer?.data.error || TEXT.notRemoved)
    return
  }
  removeFromRoom(roomId, 'localVoiceNotes', noteId)
}
