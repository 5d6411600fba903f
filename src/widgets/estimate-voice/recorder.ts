// Records the microphone for at most 90 seconds. It knows nothing of what the recording is for.

import { keepScreenOn } from '../screen-on.ts'

const MAX_SECONDS = 90
const SLICE_MS = 1000

/** The first format that the browser can record is taken. */
const FORMATS = ['audio/webm;codecs=opus', 'audio/mp4', 'audio/webm', 'audio/ogg;codecs=opus']

interface RecorderEvents {
  /** At the start and then every second. */
  onSecond(seconds: number, maxSeconds: number): void
  onError(): void
  /** Called whatever has ended the recording; the microphone is free again. */
  onEnd(recording: Blob): void
}

export interface Recorder {
  stop(): void
}

export const canRecord = () =>
  Boolean(navigator.mediaDevices?.getUserMedia) && typeof MediaRecorder === 'function'

export const openMicrophone = () => navigator.mediaDevices.getUserMedia({ audio: true })

export function releaseMicrophone(microphone: MediaStream) {
  for (const track of microphone.getTracks()) track.stop()
}

export function startRecorder(microphone: MediaStream, events: RecorderEvents): Recorder {
  const mimeType = selectedMime()
  const recorder = new MediaRecorder(microphone, mimeType ? { mimeType } : {})
  const slices: Blob[] = []
  const stop = () => {
    if (recorder.state !== 'inactive') recorder.stop()
  }
  recorder.addEventListener('dataavailable', ({ data }) => {
    if (data.size > 0) slices.push(data)
  })
  recorder.addEventListener('error', () => {
    releaseMicrophone(microphone)
    events.onError()
  })
  recorder.addEventListener('stop', () => {
    clearTimeout(stopTimer)
    clearInterval(countdown)
    letScreenSleep()
    releaseMicrophone(microphone)
    const type = recorder.mimeType || slices[0]?.type || 'audio/webm'
    events.onEnd(new Blob(slices, { type }))
  })
  recorder.start(SLICE_MS)
  const letScreenSleep = keepScreenOn()
  const startedAt = Date.now()
  const showTime = () => events.onSecond(Math.floor((Date.now() - startedAt) / 1000), MAX_SECONDS)
  const countdown = setInterval(showTime, 1000)
  const stopTimer = setTimeout(stop, MAX_SECONDS * 1000)
  showTime()
  return { stop }
}

const selectedMime = () => FORMATS.find((format) => MediaRecorder.isTypeSupported(format))
