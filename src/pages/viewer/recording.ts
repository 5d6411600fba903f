// The tour on its way into a video. While one is recorded the room must stay as it is, so the panel rests.

import type { RoomVideo } from '../../scene/room-video.ts'
import { $, byId } from '../../widgets/dom.ts'
import { sentenceOf } from '../../widgets/failures.ts'
import { operations } from './operations.ts'
import { state } from './state.ts'
import { setStatus } from './status.ts'
import { showVideo } from './video.ts'

const TEXT = {
  notStarted: 'Не удалось начать запись видео. Проверьте связь и попробуйте ещё раз.',
  notFinished: 'Не удалось завершить запись.',
}

/** These parts would change the room that is filmed, or need its canvas for another picture. */
const RESTING = ['.viewer-tabs', '.viewer-pages', '.viewer-footer', '#walk-controls']
const DISABLED = ['viewer-view', 'undo', 'frame-save', 'passes-save']

interface Recording {
  /** Null until the recorder has been loaded. */
  video: RoomVideo | null
}

/** After each wait this may be another recording, or none: compare it with your own. */
let recording: Recording | null = null

export const isRecording = () => recording !== null

/** Call it with the tour paused: the tour goes on once the recorder has been loaded. */
export async function record() {
  const own: Recording = { video: null }
  recording = own
  showRecording()
  try {
    const { createRoomVideo } = await import('../../scene/room-video.ts')
    if (own !== recording || !state.scene) return
    state.scene.setRecorder((canvas) => {
      own.video = createRoomVideo(canvas, { onFailure: (reason) => fail(own, reason) })
      return own.video
    })
    state.scene.tour.resume()
  } catch (error) {
    fail(own, sentenceOf(error, TEXT.notStarted))
  }
}

/** Call it when the tour has come to its end. */
export async function finishRecording() {
  const own = recording
  // The tour was resumed by hand, before the recorder had been loaded.
  if (!own?.video) return discardRecording()
  state.scene?.setRecorder(null)
  try {
    const video = await own.video.stop()
    if (own !== recording) return
    if (video) showVideo(video)
    end()
  } catch (error) {
    fail(own, sentenceOf(error, TEXT.notFinished))
  }
}

export function holdRecording(isHeld: boolean) {
  if (isHeld) recording?.video?.pause()
  else recording?.video?.resume()
}

export function discardRecording() {
  if (!recording) return
  recording.video?.dispose()
  end()
}

function fail(own: Recording, reason: string) {
  if (own !== recording) return
  discardRecording()
  state.scene?.tour.stop()
  setStatus(reason, 'error')
}

function end() {
  recording = null
  state.scene?.setRecorder(null)
  showRecording()
}

function showRecording() {
  const isResting = recording !== null
  for (const part of RESTING) {
    const element = $(part)
    if (element) element.inert = isResting
  }
  for (const id of DISABLED) byId<HTMLButtonElement>(id).disabled = isResting
  if (!isResting && !state.isDisposed) operations.showPanel()
  operations.showTour()
}
