/*
 * Checks the room recorder against a made-up device, so no real encoder, canvas or clock takes
 * part. `device` builds the fakes and hands back the levers: a test starts a recording, then fires
 * the encoder's events and the waiting timers by hand. Nothing happens between those calls, so
 * their order in a test is the order the recorder sees. Afterwards the tests read the shared fakes
 * to see what was drawn, stopped, cleared or reported.
 */
import { expect, test, vi } from 'vitest'
import { createRoomVideo, supportedVideoType, VIDEO_LIMIT_BYTES } from './room-video.ts'

const WEBM = ['video/webm']

/** A device whose encoder and clock do what the test says. */
function device({ types = WEBM, width = 600, height = 400, refuses = '' } = {}) {
  // Keyed by duration, which also serves as the timer's handle. That works while the waits differ,
  // as 60 000 and 5000 do; two of equal length would overwrite each other.
  const timers = new Map<number, { act: () => void; ms: number }>()
  const track = { stop: vi.fn() }
  const context = { fillRect: vi.fn(), drawImage: vi.fn(), fillStyle: '' }
  const copy = {
    width: 0,
    height: 0,
    getContext: () => context,
    captureStream: () => ({ getTracks: () => [track] }),
  }
  let recorder!: FakeRecorder
  class FakeRecorder {
    static isTypeSupported = (type: string) => types.includes(type)
    state = 'inactive'
    ondataavailable = (_event: { data: Blob }) => {}
    onstop = () => {}
    onerror = () => {}
    mimeType: string
    constructor(_stream: unknown, options: { mimeType: string }) {
      this.mimeType = options.mimeType
      recorder = this
    }
    start() {
      if (refuses === 'start') throw new Error('NotSupportedError')
      this.state = 'recording'
    }
    pause() {
      this.state = 'paused'
    }
    resume() {
      this.state = 'recording'
    }
    /**
     * Only the state changes here. A test calls `onstop` itself, and can leave it out to play an
     * encoder that never finishes.
     */
    stop() {
      if (refuses === 'stop') throw new Error('InvalidStateError')
      this.state = 'inactive'
    }
  }
  const onFailure = vi.fn()
  const options = {
    document: { createElement: () => copy } as unknown as Document,
    Recorder: FakeRecorder as unknown as typeof MediaRecorder,
    setTimer(act: () => void, ms: number) {
      timers.set(ms, { act, ms })
      return ms as unknown as ReturnType<typeof setTimeout>
    },
    clearTimer: (ms: unknown) => void timers.delete(ms as number),
    onFailure,
  }
  const source = { width, height } as HTMLCanvasElement
  return {
    timers,
    track,
    context,
    copy,
    onFailure,
    start: () => createRoomVideo(source, options),
    recorder: () => recorder,
    send: (bytes: number) => recorder.ondataavailable({ data: new Blob([new Uint8Array(bytes)]) }),
    // The entry stays in the map after it runs, so an empty map later proves that the recorder
    // cleared it.
    pass: (ms: number) => timers.get(ms)?.act(),
  }
}

// 1920 by 1080 shrinks by 720 / 1920 = 0.375 to 720 by 405, and 405 becomes the even 406. Smaller
// canvases are not enlarged, but a side is at least 2.
test.each([
  [1920, 1080, 720, 406],
  [600, 400, 600, 400],
  [1, 1, 2, 2],
])('a canvas of %d by %d is filmed in %d by %d', (width, height, copyWidth, copyHeight) => {
  const { start, copy } = device({ width, height })
  start()
  expect([copy.width, copy.height]).toEqual([copyWidth, copyHeight])
})

test('frames are copied twenty times a second, and not in a pause', () => {
  const { start, context } = device()
  const video = start()
  const copiesAfter = (time: number) => {
    video.frame(time)
    return context.drawImage.mock.calls.length
  }
  // The first frame is always due; 30 comes less than 49 ms after it and is skipped, 49 is just
  // enough.
  expect([0, 30, 49].map(copiesAfter)).toEqual([1, 1, 2])
  video.pause()
  expect(copiesAfter(200)).toBe(2)
  video.resume()
  expect(copiesAfter(300)).toBe(3)
  void video.stop()
  expect(copiesAfter(400)).toBe(3)
})

test('what was filmed comes in one piece; what was given up does not', async () => {
  const kept = device()
  const video = kept.start()
  kept.send(3)
  // Together exactly the limit, which is still allowed; one byte more is among the failures below.
  kept.send(VIDEO_LIMIT_BYTES - 3)
  const result = video.stop()
  kept.recorder().onstop()
  expect(await result).toMatchObject({ size: VIDEO_LIMIT_BYTES, type: 'video/webm' })

  const given = device()
  const discarded = given.start()
  given.send(3)
  discarded.dispose()
  // The second call finds the recording already ended and must change nothing.
  discarded.dispose()
  given.recorder().onstop()
  expect(await discarded.result).toBeNull()
  for (const { timers, track, copy, onFailure } of [kept, given]) {
    expect([timers.size, copy.width, copy.height]).toEqual([0, 0, 0])
    expect(track.stop).toHaveBeenCalled()
    expect(onFailure).not.toHaveBeenCalled()
  }
})

type Device = ReturnType<typeof device>
const failures: [reason: string, happen: (device: Device, stop: () => void) => void][] = [
  [
    'Не удалось записать видео. Комната остаётся доступной.',
    ({ recorder }) => recorder().onerror(),
  ],
  [
    'Ролик получился слишком большим. Запустите запись снова.',
    ({ send }) => send(VIDEO_LIMIT_BYTES + 1),
  ],
  ['Запись остановлена по времени. Запустите её снова.', ({ pass }) => pass(60_000)],
  [
    'Устройство не завершило запись. Попробуйте ещё раз.',
    ({ pass }, stop) => {
      // The 5000 ms timer exists only once a stop was asked for.
      stop()
      pass(5000)
    },
  ],
]
test.each(failures)('«%s» is told once and leaves nothing running', async (reason, happen) => {
  const own = device()
  const video = own.start()
  happen(own, () => void video.stop())
  await expect(video.result).rejects.toThrow(reason)
  // Late events from the encoder must not report a second time.
  own.recorder().onerror()
  own.recorder().onstop()
  expect(own.onFailure.mock.calls).toEqual([[reason]])
  expect([own.timers.size, own.copy.width, own.recorder().state]).toEqual([0, 0, 'inactive'])
  expect(own.track.stop).toHaveBeenCalled()
})

test('an encoder that gave nothing, or refuses to stop, is a failure too', async () => {
  const silent = device()
  const empty = silent.start().stop()
  silent.recorder().onstop()
  await expect(empty).rejects.toThrow('Видео пустое. Попробуйте запись ещё раз.')
  // The refusal is logged twice: failing tries to stop the recorder again, as it is still
  // recording.
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await expect(device({ refuses: 'stop' }).start().stop()).rejects.toThrow(
    'Не удалось завершить запись.',
  )
  warn.mockRestore()
})

test('a device that can’t record says so at once', () => {
  // An empty object, since undefined would fall back to the global recorder.
  expect(supportedVideoType({})).toBeNull()
  expect(() => device({ types: [] }).start()).toThrow(
    'Запись видео недоступна на этом устройстве. Автоматический показ работает.',
  )
  const { start, track, timers } = device({ refuses: 'start' })
  expect(start).toThrow('Не удалось начать запись видео на этом устройстве.')
  expect(track.stop).toHaveBeenCalled()
  // The time limit is set only after the encoder has started, so none is left here.
  expect(timers.size).toBe(0)
})
