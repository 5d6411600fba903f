// Records voice notes on the phone. A recording goes on whatever is opened over the page, and its notice with
// the stop button stands above that. It ends by itself, and says so, where nobody could go on speaking.

import type { LocalVoiceNote } from '../../../../data/data-source/contract.ts'
import { keepScreenOn } from '../../../../widgets/screen-on.ts'
import { state } from '../../state.ts'
import { setSaveStatus } from '../../status-lines.ts'
import {
  addToRoom,
  bringRoomBack,
  isDiscarded,
  refreshLocalAttachments,
  removeFromRoom,
  reportVoiceStatus,
  storedEstimateOf,
} from './attachments.ts'
import { type FileHome, isSameHome, phoneEstimateIdOf, roomAt, startMaking } from './file-home.ts'
import { showRecordingNotice } from './recording-notice.ts'
import { removeFile } from './removed-files.ts'
import { keepUnstored } from './unstored-files.ts'

const TYPES = ['audio/webm;codecs=opus', 'audio/webm', 'audio/mp4']
const DEFAULT_TYPE = 'audio/webm'
const LOOK_MS = 500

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
  removed: 'Голосовая заметка удалена',
  note: 'Голосовая заметка',
  stopFirst: 'Сначала остановите голосовую заметку, чтобы сохранить её перед сменой аккаунта.',
}

/** What ends a recording that nobody has stopped. */
const ENDED = {
  left: 'Запись остановлена: помещение закрыто.',
  hidden: 'Запись остановлена: приложение было свёрнуто.',
  capture: 'Запись остановлена: открылась съёмка помещения.',
  dictation: 'Запись остановлена: началась диктовка.',
  choice: 'Запись остановлена: выбирается версия сметы.',
  next: 'Запись остановлена: началась новая заметка.',
}

interface Recording {
  home: FileHome
  recorder: MediaRecorder
  chunks: Blob[]
  /** Empty: the recorder has chosen by itself. */
  mimeType: string
  endedBy?: keyof typeof ENDED
}

interface ActiveRecorder {
  home: FileHome
  /** Missing while the microphone is being asked for. */
  recording?: Recording
  /** What has ended it before the microphone came. */
  calledOffBy?: keyof typeof ENDED
  /** Settles once the note is in the store, or waits for room there. */
  whenOver?: Promise<void>
}

let activeVoiceRecorders: readonly ActiveRecorder[] = []

const entryOf = (home: FileHome) =>
  activeVoiceRecorders.find((entry) => isSameHome(entry.home, home))

export const isRecording = (home: FileHome) => entryOf(home)?.recording !== undefined

/** Call it before another account takes the phone. True: somebody has to stop a recording first. */
export function refuseWhileRecording(): boolean {
  if (activeVoiceRecorders.length > 0) alert(TEXT.stopFirst)
  return activeVoiceRecorders.length > 0
}

export async function startLocalVoiceRecording(home: FileHome): Promise<void> {
  if (entryOf(home)) return
  endVoiceNotes('next') // A recording forgotten in another room would hear this one, too.
  const entry: ActiveRecorder = { home }
  activeVoiceRecorders = [...activeVoiceRecorders, entry]
  const stopMaking = startMaking(home)
  const forget = () => {
    activeVoiceRecorders = activeVoiceRecorders.filter((other) => other !== entry)
  }
  const recording = await prepareRecording(entry)
  if (typeof recording === 'string') {
    forget()
    stopMaking()
    reportVoiceStatus(home, recording)
    return
  }
  const { recorder, chunks } = recording
  const stopWatching = watch(recording)
  recorder.addEventListener('dataavailable', ({ data }) => {
    if (data.size > 0) chunks.push(data)
  })
  // The phone may end the recording, too, when another app takes the microphone.
  const whenStopped = new Promise((resolve) => recorder.addEventListener('stop', resolve))
  const whenOver = whenStopped.then(() => {
    stopWatching()
    releaseMicrophone(recorder)
    forget()
    return storeNote(recording).finally(stopMaking)
  })
  Object.assign(entry, { recording, whenOver })
  refreshLocalAttachments(home)
  reportVoiceStatus(home, TEXT.recording)
}

export function stopLocalVoiceRecording(home: FileHome) {
  const recording = entryOf(home)?.recording
  if (recording) stop(recording)
}

/** Call it when something else needs the microphone, or the whole screen of the phone. */
export function endVoiceNotes(endedBy: keyof typeof ENDED) {
  for (const entry of activeVoiceRecorders) {
    if (entry.recording) stop(entry.recording, endedBy)
    else entry.calledOffBy = endedBy
  }
}

/** Stores what is being spoken before a version is chosen: it belongs to the one in the editor, which may not stay. */
export async function finishVoiceNotes(): Promise<void> {
  const running = activeVoiceRecorders.map(({ whenOver }) => whenOver)
  endVoiceNotes('choice')
  await Promise.all(running)
}

function stop(recording: Recording, endedBy?: keyof typeof ENDED) {
  if (recording.recorder.state === 'inactive') return
  if (endedBy) recording.endedBy = endedBy
  recording.recorder.stop()
}

const releaseMicrophone = ({ stream }: Pick<MediaRecorder, 'stream'>) => {
  for (const track of stream.getTracks()) track.stop()
}

/** Answers a recording that is running already, or the sentence that says why there is none. */
async function prepareRecording(entry: ActiveRecorder): Promise<Recording | string> {
  const { home } = entry
  if (!navigator.mediaDevices?.getUserMedia || typeof MediaRecorder === 'undefined')
    return TEXT.unsupported
  if ((await storedEstimateOf(home)) === null) return TEXT.saveFirst
  let stream: MediaStream | undefined
  try {
    stream = await navigator.mediaDevices.getUserMedia({ audio: true })
    const endedBy = await whatHasEnded(entry)
    if (endedBy) {
      releaseMicrophone({ stream })
      return ENDED[endedBy]
    }
    const mimeType = selectedVoiceMime()
    const recorder = new MediaRecorder(stream, mimeType ? { mimeType } : {})
    recorder.start()
    return { home, recorder, chunks: [], mimeType }
  } catch (error) {
    console.warn('[voice-notes]', error)
    if (stream) releaseMicrophone({ stream })
    return TEXT.noMicrophone
  }
}

/** The microphone may come late: only after somebody has answered the phone's question, for one. */
async function whatHasEnded(entry: ActiveRecorder): Promise<keyof typeof ENDED | null> {
  // That very question may hide the page, which takes a moment to come back.
  if (document.hidden) await new Promise((resolve) => setTimeout(resolve, LOOK_MS))
  if (document.hidden) return 'hidden'
  return entry.calledOffBy ?? (roomAt(entry.home) ? null : 'left')
}

const selectedVoiceMime = () => TYPES.find((type) => MediaRecorder.isTypeSupported(type)) ?? ''

/** Ends the recording when the app goes out of sight or the room is gone: nobody speaks for it any more. */
function watch(recording: Recording): () => void {
  const takeNoticeAway = showRecordingNotice(TEXT, () => stop(recording))
  const letScreenSleep = keepScreenOn()
  const timer = setInterval(() => {
    if (!roomAt(recording.home)) stop(recording, 'left')
  }, LOOK_MS)
  const stopUnseen = () => document.hidden && stop(recording, 'hidden')
  document.addEventListener('visibilitychange', stopUnseen)
  return () => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', stopUnseen)
    letScreenSleep()
    takeNoticeAway()
  }
}

// ---- Storing ----

async function storeNote({ home, chunks, mimeType, endedBy }: Recording) {
  refreshLocalAttachments(home)
  reportVoiceStatus(home, TEXT.saving)
  const blob = new Blob(chunks, { type: mimeType || DEFAULT_TYPE })
  // The microphone was taken away before it had heard anything.
  if (blob.size === 0) return reportVoiceStatus(home, TEXT.notSaved)
  await storeBlob(home, blob, endedBy && ENDED[endedBy])
}

async function storeBlob(home: FileHome, blob: Blob, news?: string) {
  const error = await addVoiceNote(home, blob, news)
  if (error === null) return
  reportVoiceStatus(home, error)
  keepUnstored({ home, name: TEXT.note, error, store: () => addVoiceNote(home, blob) })
}

/** Null when the note is stored. */
async function addVoiceNote(home: FileHome, blob: Blob, news = ''): Promise<string | null> {
  const answer = await state.dataSource.addVoiceNote?.({
    estimateId: phoneEstimateIdOf(home),
    roomId: home.roomId,
    blob,
    mime: blob.type,
  })
  const note = answer?.data.note as LocalVoiceNote | undefined
  if (!answer?.ok || !note) return answer?.data.error || TEXT.notSaved
  addToRoom(home, 'localVoiceNotes', note)
  if (answer.data.isRoomGone) bringRoomBack(home)
  reportVoiceStatus(home, '')
  // A note stays with a room that was taken out, and comes back with it.
  setSaveStatus(isDiscarded(home) ? news : [news, TEXT.saved].filter(Boolean).join(' '))
  return null
}

export const removeLocalVoiceNote = (home: FileHome, note: LocalVoiceNote) =>
  removeFile(home, note, {
    text: TEXT.removed,
    async remove() {
      const answer = await state.dataSource.removeVoiceNote?.({ noteId: note.id })
      if (answer?.ok) removeFromRoom(home, 'localVoiceNotes', note.id)
      else setSaveStatus(answer?.data.error || TEXT.notRemoved)
      return answer?.ok === true
    },
    storeAgain: (content) => storeBlob(home, content),
  })
