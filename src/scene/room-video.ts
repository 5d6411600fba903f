// Films what a canvas shows into a small file, without sound, with the browser's own encoder. It draws nothing
// itself: whoever draws the canvas hands each frame on in the same turn.

export const VIDEO_LIMIT_BYTES = 12 * 1024 * 1024

const TEXT = {
  unavailable: 'Запись видео недоступна на этом устройстве. Автоматический показ работает.',
  unsupported: 'Устройство не поддерживает запись комнаты.',
  notStarted: 'Не удалось начать запись видео на этом устройстве.',
  broken: 'Не удалось записать видео. Комната остаётся доступной.',
  tooLarge: 'Ролик получился слишком большим. Запустите запись снова.',
  tooLong: 'Запись остановлена по времени. Запустите её снова.',
  noFrame: 'Не удалось снять кадр комнаты. Запись остановлена.',
  notFinished: 'Устройство не завершило запись. Попробуйте ещё раз.',
  notStopped: 'Не удалось завершить запись.',
  empty: 'Видео пустое. Попробуйте запись ещё раз.',
}

/** Every phone can send the first one on; the others are for browsers that can't make it. */
const TYPES = ['video/mp4;codecs=avc1.42E01E', 'video/webm;codecs=vp8', 'video/webm']
const FRAMES_PER_SECOND = 20
const BETWEEN_FRAMES_MS = 49
const BITS_PER_SECOND = 1_600_000
const SLICE_MS = 1000
const LONGEST_MS = 60_000
const FINISHING_MS = 5000
const LONG_SIDE = 720
const GROUND = '#e8edf3'

type Recorder = typeof MediaRecorder
type Timer = ReturnType<typeof setTimeout>

interface Options {
  document?: Pick<Document, 'createElement'>
  Recorder?: Recorder
  setTimer?(act: () => void, ms: number): Timer
  clearTimer?(timer: Timer | undefined): void
  /** Called once, with a sentence, when the recording ends by itself; `result` is rejected with the same one. */
  onFailure?(reason: string): void
}

export interface RoomVideo {
  /** Null when the recording was given up. */
  result: Promise<Blob | null>
  /** Call it right after each drawing of the canvas, with the page's time. */
  frame(timeMs: number): void
  pause(): void
  resume(): void
  stop(options?: { discard?: boolean }): Promise<Blob | null>
  dispose(): void
}

/** Null where no video can be made. */
export function supportedVideoType(
  recorder: Partial<Recorder> | undefined = globalThis.MediaRecorder,
): string | null {
  return TYPES.find((type) => recorder?.isTypeSupported?.(type)) ?? null
}

/** Throws a sentence when the device can't record. */
export function createRoomVideo(
  source: HTMLCanvasElement,
  {
    document = globalThis.document,
    Recorder = globalThis.MediaRecorder,
    setTimer = (act, ms) => setTimeout(act, ms),
    clearTimer = (timer) => clearTimeout(timer),
    onFailure = () => {},
  }: Options = {},
): RoomVideo {
  const type = supportedVideoType(Recorder)
  if (!type) throw new Error(TEXT.unavailable)
  const copy = createCopy(source, document)
  const { promise: result, resolve, reject } = withResolvers<Blob | null>()
  result.catch(() => {}) // It may fail before anybody waits for it; onFailure has told of it.
  let pieces: Blob[] = []
  let bytes = 0
  let lastFrame = Number.NEGATIVE_INFINITY
  let isDone = false
  let isDiscarded = false
  let isSettled = false
  let stream: MediaStream | undefined
  let limitTimer: Timer | undefined
  let guardTimer: Timer | undefined

  function start(mimeType: string): MediaRecorder {
    try {
      stream = copy.canvas.captureStream(FRAMES_PER_SECOND)
      const made = new Recorder(stream, { mimeType, videoBitsPerSecond: BITS_PER_SECOND })
      made.ondataavailable = ({ data }) => keep(data)
      made.onerror = () => fail(TEXT.broken)
      made.onstop = finish
      made.start(SLICE_MS)
      limitTimer = setTimer(() => fail(TEXT.tooLong), LONGEST_MS)
      return made
    } catch (cause) {
      release()
      throw new Error(TEXT.notStarted, { cause })
    }
  }
  const recorder = start(type)

  function keep(piece: Blob) {
    if (isSettled || isDiscarded || piece.size === 0) return
    bytes += piece.size
    if (bytes > VIDEO_LIMIT_BYTES) fail(TEXT.tooLarge)
    else pieces.push(piece)
  }

  function finish() {
    if (isSettled) return
    isSettled = true
    isDone = true
    release()
    const video = new Blob(pieces, { type: recorder.mimeType || (type ?? '') })
    pieces = []
    if (isDiscarded) resolve(null)
    else if (video.size === 0) reject(new Error(TEXT.empty))
    else resolve(video)
  }

  function fail(reason: string) {
    if (isSettled) return
    isSettled = true
    isDone = true
    isDiscarded = true
    pieces = []
    try {
      if (recorder.state !== 'inactive') recorder.stop()
    } catch (error) {
      console.warn('The recorder did not stop', error)
    }
    release()
    reject(new Error(reason))
    onFailure(reason)
  }

  function release() {
    clearTimer(limitTimer)
    clearTimer(guardTimer)
    for (const track of stream?.getTracks() ?? []) track.stop()
    copy.release()
  }

  function stop({ discard = false } = {}) {
    isDiscarded ||= discard
    if (isDone) return result
    isDone = true
    clearTimer(limitTimer)
    guardTimer = setTimer(() => fail(TEXT.notFinished), FINISHING_MS)
    try {
      recorder.stop()
    } catch (error) {
      console.warn(error)
      fail(TEXT.notStopped)
    }
    return result
  }

  return {
    result,
    frame(timeMs) {
      if (isDone || recorder.state !== 'recording') return
      if (timeMs - lastFrame < BETWEEN_FRAMES_MS) return
      lastFrame = timeMs
      try {
        copy.take()
      } catch (error) {
        console.warn(error)
        fail(TEXT.noFrame)
      }
    },
    pause() {
      if (!isDone && recorder.state === 'recording') recorder.pause()
    },
    resume() {
      if (!isDone && recorder.state === 'paused') recorder.resume()
    },
    stop,
    dispose: () => void stop({ discard: true }),
  }
}

/** The encoder gets a picture of one size, whatever becomes of the window. */
function createCopy(source: HTMLCanvasElement, document: Pick<Document, 'createElement'>) {
  const canvas = document.createElement('canvas')
  const shrink = Math.min(1, LONG_SIDE / Math.max(source.width, source.height))
  canvas.width = evenPixels(source.width * shrink)
  canvas.height = evenPixels(source.height * shrink)
  const context = canvas.getContext('2d')
  if (!context || !canvas.captureStream) throw new Error(TEXT.unsupported)
  return {
    canvas,
    take() {
      const { width, height } = canvas
      const scale = Math.min(width / source.width, height / source.height)
      const [drawnWidth, drawnHeight] = [source.width * scale, source.height * scale]
      context.fillStyle = GROUND
      context.fillRect(0, 0, width, height)
      const [left, top] = [(width - drawnWidth) / 2, (height - drawnHeight) / 2]
      context.drawImage(source, left, top, drawnWidth, drawnHeight)
    },
    /** An empty canvas gives its memory back. */
    release() {
      canvas.width = 0
      canvas.height = 0
    },
  }
}

/** Encoders refuse odd sizes. */
const evenPixels = (length: number) => Math.max(2, 2 * Math.round(length / 2))

function withResolvers<Value>() {
  let resolve!: (value: Value) => void
  let reject!: (reason: Error) => void
  const promise = new Promise<Value>((onValue, onError) => {
    resolve = onValue
    reject = onError
  })
  return { promise, resolve, reject }
}
