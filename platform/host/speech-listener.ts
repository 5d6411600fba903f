// Lends the local service an ear: while the page records somebody, the browser's own recognition listens
// along, and the service learns what it has heard in that recording.

interface Recognition extends EventTarget {
  lang: string
  continuous: boolean
  start(): void
  stop(): void
}

interface RecognitionEvent extends Event {
  results: ArrayLike<ArrayLike<{ transcript: string }> & { isFinal: boolean }>
}

type RecognitionWindow = Partial<
  Record<'SpeechRecognition' | 'webkitSpeechRecognition', new () => Recognition>
>

function listenAlong(recorder: MediaRecorder) {
  const slices: Blob[] = []
  recorder.addEventListener('dataavailable', ({ data }) => slices.push(data))
  const text = recognise(recorder)
  recorder.addEventListener('stop', async () => {
    const bytes = await new Blob(slices).arrayBuffer()
    const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))
    const recording = Array.from(hash, (byte) => byte.toString(16).padStart(2, '0')).join('')
    const body = JSON.stringify({ recording, text: await text })
    const headers = { 'Content-Type': 'application/json' }
    // If this fails, the service itself says that it heard nothing.
    await fetch('/api/heard-speech', { method: 'POST', headers, body }).catch(console.error)
  })
}

/** Settles when the recording and the recognition have both ended. */
function recognise(recorder: MediaRecorder): Promise<string> {
  const { SpeechRecognition, webkitSpeechRecognition } = window as unknown as RecognitionWindow
  const Recognition = SpeechRecognition ?? webkitSpeechRecognition
  if (!Recognition) return Promise.resolve('')
  const recognition = new Recognition()
  Object.assign(recognition, { lang: 'ru-RU', continuous: true })
  const sentences: string[] = []
  let hasFailed = false
  let heardNow: string[] = []
  recognition.addEventListener('result', (event) => {
    const results = Array.from((event as RecognitionEvent).results)
    heardNow = results.map((result) => result[0]?.transcript.trim() ?? '')
  })
  recognition.addEventListener('error', (event) => {
    // Silence alone is no failure.
    hasFailed = (event as Event & { error?: string }).error !== 'no-speech'
  })
  recorder.addEventListener('stop', () => recognition.stop())
  return new Promise((resolve) => {
    recognition.addEventListener('end', () => {
      sentences.push(...heardNow)
      heardNow = []
      // Recognition ends by itself after a pause in the speech.
      if (recorder.state === 'recording' && !hasFailed) recognition.start()
      else resolve(sentences.join(' '))
    })
    recognition.start()
  })
}

if (typeof MediaRecorder === 'function') {
  const { start } = MediaRecorder.prototype
  MediaRecorder.prototype.start = function (sliceMs) {
    listenAlong(this)
    start.call(this, sliceMs)
  }
}
