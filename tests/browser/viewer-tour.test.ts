// The room that shows itself: the tour obeys every touch, its video can be watched, and what is kept of the view
// holds what was seen. One page serves the whole file, with a small picture, since each frame is drawn without a
// graphics card.

import { buffer } from 'node:stream/consumers'
import type { Locator, Page } from 'playwright-core'
import sharp from 'sharp'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { PASS_CLASSES } from '../../src/core/pass-export/index.ts'
import { VIDEO_LIMIT_BYTES } from '../../src/scene/room-video.ts'
import { countFrames, stillness, watchCamera } from './drawn-room.ts'
import { holdRequests, openPage, restHand, useSite } from './site.ts'

const site = useSite()
/**
 * At half a device pixel per CSS pixel the screen has only 160 × 240 pixels to draw.
 */
const SMALL_PHONE = {
  viewport: { width: 320, height: 480 },
  deviceScaleFactor: 0.5,
  hasTouch: true,
  isMobile: true,
}

let page: Page
let errors: string[]

// The scripts are added before the viewer is opened, because an init script runs only in documents
// loaded after it was registered.
beforeAll(async () => {
  ;({ page, errors } = await openPage(site, site.blank, SMALL_PHONE))
  await countFrames(page)
  await page.addInitScript(watchCamera)
  await page.addInitScript(() => {
    // Half a minute of walking is long for a test: the page's clock runs four times as fast.
    const now = performance.now.bind(performance)
    performance.now = () => 4 * now()
    // The recorder's own limits are for phones that can draw.
    const later = window.setTimeout
    // Waits under five seconds stay as they are and longer ones grow twentyfold, so ten seconds
    // become two hundred. Short delays of the interface keep their pace.
    const wait = (task: () => void, ms = 0) => later(task, ms < 5000 ? ms : 20 * ms)
    window.setTimeout = wait as typeof window.setTimeout
    // The viewer runs as over the estimate page: its host takes steps back, but sends no videos on.
    window.KORVANT_VIEWER = {
      // This host has no shareVideo at first. One test relies on that to see the refusal to share,
      // and adds the method afterwards.
      fetch: (address: string) => fetch(address, { credentials: 'omit' }),
      resourceUrl: (path: string) => path,
      close: () => document.body.replaceChildren(),
    } as Window['KORVANT_VIEWER']
  })
  const [release] = site.service.records.list('three-d-releases')
  await page.goto(`${site.web}/viewer.html?release=${release?.publicToken}&passes`)
  // Waiting for attachment is enough here, as the element need not be visible.
  await page.locator('#perf', { hasText: 'Комната открылась' }).waitFor({ state: 'attached' })
  await press('Настроить')
  await page.getByLabel('Поверхность').selectOption('Матовое')
  await press('Мой выбор')
})

// A test that failed halfway must not stop the others, nor its own next try.
afterEach(async () => {
  if (await page.locator('#video-dialog[open]').count()) await stepBack()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const press = async (name: string) => {
  await restHand(page)
  await button(name).tap()
}
const said = () => page.locator('#status').textContent()
const progress = () =>
  page.locator('#tour-progress').evaluate((bar) => (bar as HTMLProgressElement).value)
/**
 * The start button comes back when a tour is over, and the tests take that as the sign of its end.
 */
const isOver = () => button('▶ Показать комнату').waitFor()
const stepBack = () => page.evaluate(() => window.KORVANT_HANDLE_BACK?.())
const setActive = (isActive: boolean) =>
  page.evaluate((isActive) => window.KORVANT_SET_3D_ACTIVE?.(isActive), isActive)

/**
 * Waits until the bar has passed 2 %, so whatever a test does next meets a tour that is really
 * under way.
 */
async function startAndWalk(name = '▶ Показать комнату') {
  await press(name)
  await page.waitForFunction(() => {
    const bar = document.querySelector<HTMLProgressElement>('#tour-progress')
    return bar && bar.value > 0.02
  })
}

test('a touch that changes nothing draws nothing, and a finger one picture for each of its moves', async () => {
  const before = await stillness(page)
  await press('Настроить')
  await press('Мой выбор')
  // stillness() gives the count of frames once drawing has settled. Equal counts mean that opening
  // and closing the settings drew nothing.
  expect(await stillness(page)).toBe(before)
  // The touch is sent through the browser's debugging protocol, since a plain tap can't hold a
  // finger down and move it.
  const fingers = await page.context().newCDPSession(page)
  const { y: top = 0 } = (await page.locator('canvas').boundingBox()) ?? {}
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: number[]) => {
    const touchPoints = places.map((x) => ({ x, y: top + 30 }))
    return fingers.send('Input.dispatchTouchEvent', { type, touchPoints })
  }
  await touch('touchStart', 100)
  for (const x of [160, 220]) {
    await touch('touchMove', x)
    // Settling after each move keeps the two from being merged into one frame. The count may then
    // rise by exactly two: neither putting the finger down nor lifting it draws.
    await stillness(page)
  }
  await touch('touchEnd')
  expect(await stillness(page)).toBe(before + 2)
})

const touches: [name: string, touch: () => Promise<unknown>][] = [
  ['a finger on the picture', () => page.locator('canvas').tap({ position: { x: 160, y: 30 } })],
  ['Escape', () => page.keyboard.press('Escape')],
  ['another view', () => page.getByLabel('Ракурс').selectOption('Потолок')],
  ['its own button', () => press('Завершить')],
  ['a step back', () => stepBack()],
]

test('the tour ends at any touch, and waits while nobody sees it', async () => {
  for (const [name, touch] of touches) {
    await startAndWalk()
    expect(await button('Вперёд').isVisible()).toBe(false)
    await touch()
    // The timeout alone would not tell which touch failed, so the error names it.
    await isOver().catch(() => {
      throw new Error(`${name} did not stop the tour`)
    })
  }
  await startAndWalk()
  // Hiding the room pauses a plain tour. The bar must stand still while hidden and also after the
  // return, until «Продолжить» is pressed.
  await setActive(false)
  const waiting = await progress()
  await stillness(page)
  await setActive(true)
  await stillness(page)
  expect(await progress()).toBe(waiting)
  await press('Продолжить')
  await page.waitForFunction(
    (waiting) => (document.querySelector('progress')?.value ?? 0) > waiting,
    waiting,
  )
  await press('Завершить')
  await isOver()
  // The focus has to return to the button that starts the tour, so that someone at a keyboard
  // isn't left on a control that has vanished.
  expect(await page.locator(':focus').textContent()).toBe('▶ Показать комнату')
})

test('a recording that is given up, or fails, says so and gives the panel back', async () => {
  // The panel counts as free when the tour is over, nothing is inert, the view can be chosen and
  // no video dialog is shown.
  const isFree = async () => {
    await isOver()
    expect(await page.locator('[inert]').count()).toBe(0)
    expect(await page.getByLabel('Ракурс').isEnabled()).toBe(true)
    expect(await page.locator('#video-dialog').isVisible()).toBe(false)
  }
  // Whoever doesn't wait for the recorder may see the tour end before it has been loaded.
  const bringRecorder = await holdRequests(page, '**/assets/room-video-*.js')
  await press('Записать прогулку')
  await press('Продолжить')
  await isFree()
  expect(await said()).toBe('')
  bringRecorder()

  await startAndWalk('Записать прогулку')
  // An inert attribute that is present reads as an empty string, and one that is missing as null.
  expect(await page.locator('.viewer-pages').getAttribute('inert')).toBe('')
  await press('Пауза')
  await stillness(page)
  await press('Отменить запись')
  await isFree()

  await startAndWalk('Записать прогулку')
  // Unlike a plain tour, a recording doesn't wait while the room is hidden: it is cancelled, and
  // the status says why.
  await setActive(false)
  await setActive(true)
  await isFree()
  expect(await said()).toBe('Запись отменена: комната была скрыта. Можно записать снова.')

  await page.evaluate(() => {
    const { start } = MediaRecorder.prototype
    // The failing start() puts the real one back before it throws, so only this one attempt fails
    // and later tests can record.
    MediaRecorder.prototype.start = () => {
      MediaRecorder.prototype.start = start
      throw new Error('No encoder is free')
    }
  })
  await press('Записать прогулку')
  await page.locator('#status.error').waitFor()
  expect(await said()).toBe('Не удалось начать запись видео на этом устройстве.')
  await isFree()
})

test('the recorded tour can be watched, downloaded, and opened again', async () => {
  await page.getByLabel('Ракурс').selectOption('Потолок')
  await press('Записать прогулку')
  const dialog = page.getByRole('dialog', { name: 'Прогулка по вашей комнате' })
  await dialog.waitFor()
  // The function is sent to the page as source text, so watch() may use nothing from this file
  // outside its own body.
  const video = await dialog.locator('video').evaluate(watch)
  expect(video.seconds).toBeGreaterThan(5)
  // Common video encoders halve the resolution of colour and so need an even width and height.
  expect([video.width % 2, video.height % 2]).toEqual([0, 0])
  // A picture of the room, and another one at the end of the walk.
  const shots = video.frames.map((frame) => Buffer.from(frame.split(',')[1] ?? '', 'base64'))
  const [first, last] = await Promise.all(shots.map((shot) => sharp(shot).stats()))
  // A picture of one flat colour has an entropy of 0, so this bound rules out blank frames.
  expect(first?.entropy).toBeGreaterThan(4)
  expect(last?.entropy).toBeGreaterThan(4)
  expect(shots[0]?.equals(shots[1] as Buffer)).toBe(false)

  const { name, bytes } = await download(dialog.getByText('Скачать видео'))
  expect(name).toMatch(/^komnata-\d{8}-\d{6}\.(mp4|webm)$/)
  expect(bytes.length).toBeGreaterThan(20_000)
  expect(bytes.length).toBeLessThan(VIDEO_LIMIT_BYTES)
  await press('Поделиться')
  await dialog.getByText('Этот браузер не поддерживает отправку видео.').waitFor()
  await press('Вернуться в комнату')
  expect(await page.getByLabel('Ракурс').inputValue()).toBe('room')

  await page.evaluate(() => {
    // The host can share from here on, but rejects with the error that browsers use when someone
    // closes the share sheet. That has to be reported as a cancelled sharing, with the video still
    // at hand.
    Object.assign(window.KORVANT_VIEWER ?? {}, {
      shareVideo: () => Promise.reject(new DOMException('The sheet was closed', 'AbortError')),
    })
  })
  await press('Открыть записанное видео')
  await press('Поделиться')
  await dialog.getByText('Отправка отменена. Видео осталось доступно в этом окне.').waitFor()
  await stepBack()
  await dialog.waitFor({ state: 'hidden' })
})

/** A video's length, its size, and two pictures out of it. */
async function watch(video: HTMLElement) {
  const player = video as HTMLVideoElement
  const canvas = document.createElement('canvas')
  const pictureAt = async (seconds: number) => {
    // The callback is asked for before the seek, or the frame could be shown before anyone waits
    // for it.
    const isShown = new Promise((resolve) => player.requestVideoFrameCallback(resolve))
    player.currentTime = seconds
    await new Promise((resolve) => player.addEventListener('seeked', resolve, { once: true }))
    await isShown // A place that was found is not drawn yet.
    canvas.width = player.videoWidth
    canvas.height = player.videoHeight
    canvas.getContext('2d')?.drawImage(player, 0, 0)
    return canvas.toDataURL('image/png')
  }
  // A video fresh from the recorder knows its length only once it was read to its end.
  const last = await pictureAt(1e6)
  // Must be read before the next seek. The player stops at the end when sent beyond it, so its
  // position now is the length in seconds.
  const seconds = player.currentTime
  // The end was visited first, but the early picture comes first in the list, as the caller
  // expects.
  const frames = [await pictureAt(0.5), last]
  return { seconds, width: player.videoWidth, height: player.videoHeight, frames }
}

async function download(control: Locator) {
  // The wait for the download starts before the tap, so that a quick one isn't missed.
  const [file] = await Promise.all([page.waitForEvent('download'), control.tap()])
  return { name: file.suggestedFilename(), bytes: await buffer(await file.createReadStream()) }
}

/** The archive's files lie in it one after the other, unpacked. */
function filesIn(archive: Buffer) {
  const files = new Map<string, Buffer>()
  // Walks over the zip's local headers, each with 30 fixed bytes, the name's length at 26 and the
  // packed size at 18. With the name mask.png, of 8 bytes, the contents of a first entry start at
  // 38. This holds only for entries stored without compression and without an extra field. The
  // loop ends at the central directory, which has another signature.
  for (let at = 0; archive.readUInt32LE(at) === 0x04034b50; ) {
    const nameEnd = at + 30 + archive.readUInt16LE(at + 26)
    const end = nameEnd + archive.readUInt32LE(at + 18)
    files.set(archive.toString('utf8', at + 30, nameEnd), archive.subarray(nameEnd, end))
    at = end
  }
  return files
}

test('picture and passes show the room at full size, and leave the screen as it was', async () => {
  await page.getByLabel('Ракурс').selectOption('Общий вид')
  const frame = await download(button('Сохранить кадр'))
  expect(frame.name).toMatch(/^komnata-\d{8}-\d{6}\.png$/)
  const { width, height } = await sharp(frame.bytes).metadata()
  // The longer side is 1920 whatever the screen, which has just 240 pixels there.
  expect(Math.max(width, height)).toBe(1920)

  const passes = await download(button('Проходы для ИИ'))
  expect(passes.name).toMatch(/^komnata-prohody-\d{8}-\d{6}\.zip$/)
  await page.locator('#status.saved', { hasText: `5 картинок ${width} × ${height}` }).waitFor()
  const files = filesIn(passes.bytes)
  expect([...files.keys()].join()).toBe(
    'color.png,depth.png,normal.png,edges.png,mask.png,manifest.json',
  )
  const { data: mask } = await pixelsOf(files.get('mask.png'))
  const shares = sharesOfColours(mask)
  // Looks a class up by its colour; one that doesn't occur in the mask has a share of 0.
  const shareOf = (name: keyof typeof PASS_CLASSES) => shares.get(PASS_CLASSES[name].color) ?? 0
  const known = Object.values(PASS_CLASSES).reduce(
    (sum, { color }) => sum + (shares.get(color) ?? 0),
    0,
  )
  expect(known).toBeGreaterThan(0.97) // The other pixels are blurred rims.
  for (const name of ['ceiling', 'wall', 'furniture', 'window'] as const)
    expect([name, shareOf(name) > 0.005]).toEqual([name, true])
  expect(shareOf('background')).toBeLessThan(0.001)

  await press('Настроить')
  // The room is in daylight up to here, and this button turns it to evening. The view stays the
  // same, so the mask taken by day still fits the evening picture.
  await press('☀ День')
  await press('Мой выбор')
  const evening = await download(button('Сохранить кадр'))
  for (const [hour, { bytes }] of Object.entries({ day: frame, evening })) {
    const { data } = await pixelsOf(bytes)
    const colour = usualColour(data, mask, PASS_CLASSES.ceiling.color)
    const [darkest, brightest] = [Math.min(...colour), Math.max(...colour)]
    // White means bright and nearly without tint: 230, 225, 215 passes with a spread of 15, while
    // 240, 230, 210 fails with 30.
    const isWhite = darkest >= 210 && brightest - darkest <= 20
    expect([hour, colour, isWhite]).toEqual([hour, colour, true])
  }

  const depth = await sharp(files.get('depth.png')).stats()
  // The nearest and farthest places must use most of the range from 0 to 255, or the depth would
  // be too flat to be of use.
  expect(depth.channels[0]?.min).toBeLessThan(30)
  expect(depth.channels[0]?.max).toBeGreaterThan(225)
  const camera = JSON.parse(files.get('manifest.json')?.toString() ?? '').camera
  // Under 2.8 m the view of 68° is shifted up by 11 % of its height: to show as much, a lens that looks ahead needs
  // 79°.
  expect(camera).toMatchObject({ fovDegrees: expect.closeTo(79, 0), aspect: width / height })
})

test('from outside, a wall hides the room in each picture, and on a turned plan in none', async () => {
  for (const [view, isOpen] of Object.entries({ 'Общий вид': false, План: true })) {
    await page.getByLabel('Ракурс').selectOption(view)
    await page.evaluate(() => {
      // Puts the camera beyond x = 0 and turns it by a quarter about the upright axis, so that a
      // wall stands between it and the room.
      window.eyes?.position.set(-3, 1.3, 2)
      window.eyes?.rotation.set(0, -Math.PI / 2, 0)
    })
    const files = filesIn((await download(button('Проходы для ИИ'))).bytes)
    files.delete('manifest.json')
    for (const [name, picture] of files) {
      const { width, height } = await sharp(picture).metadata()
      const middle = { left: width / 2 - 100, top: height / 2 - 100, width: 200, height: 200 }
      // The cut is written to a buffer first, because sharp takes its statistics from the input
      // and not from the result of the steps before.
      const { channels } = await sharp(await sharp(picture).extract(middle).toBuffer()).stats()
      // A wall that fills the middle gives nearly one value in each channel. A spread above 10 in
      // a single channel is enough to count as seeing into the room.
      const isVaried = channels.some(({ stdev }) => stdev > 10)
      expect([view, name, isVaried]).toEqual([view, name, isOpen])
    }
  }
})

test('a room that is closed while it is recorded leaves nothing behind', async () => {
  await startAndWalk('Записать прогулку')
  await page.evaluate(
    () =>
      new Promise((resolve) => {
        const { stop } = MediaRecorder.prototype
        // The listener is added only when the recorder is being stopped. If disposing of the scene
        // didn't stop it, the promise would never resolve and the test would time out.
        MediaRecorder.prototype.stop = function () {
          this.addEventListener('stop', () => setTimeout(resolve)) // The page hears of the end first.
          stop.call(this)
        }
        window.KORVANT_DISPOSE_3D?.()
      }),
  )
  expect(await page.locator('canvas, #video-dialog[open]').count()).toBe(0)
  // Covers everything since the page was opened, so the recorder failure forced earlier must not
  // have surfaced as a page error either.
  expect(errors).toEqual([])
})

/**
 * Without alpha each pixel takes exactly three bytes, and the two functions below count on that
 * when they step through the data.
 */
const pixelsOf = (picture?: Buffer) =>
  sharp(picture).removeAlpha().raw().toBuffer({ resolveWithObject: true })

/** The median of each channel, over all places that have this colour in the mask. */
function usualColour(pixels: Buffer, mask: Buffer, place: string): number[] {
  // Gives the byte offset of each pixel with the wanted colour. The offsets are then used in the
  // other picture, so both must have the same size.
  const places = Array.from({ length: mask.length / 3 }, (_, index) => 3 * index).filter(
    (at) => `#${mask.toString('hex', at, at + 3)}` === place,
  )
  return [0, 1, 2].map((channel) => {
    // A typed array sorts by number, where a plain one would sort as text and put 100 before 20.
    const values = Uint8Array.from(places, (at) => pixels[at + channel] ?? 0).sort()
    // Of five values this takes the third. Without any matching place the result is 0, which the
    // check for white then refuses.
    return values[values.length >> 1] ?? 0
  })
}

function sharesOfColours(pixels: Buffer) {
  const counts = new Map<string, number>()
  for (let at = 0; at < pixels.length; at += 3) {
    const colour = `#${pixels.toString('hex', at, at + 3)}`
    // Each pixel adds its part of the whole: in 300 bytes there are 100 pixels, and each counts 3
    // / 300 = 0.01. The shares add up to about 1.
    counts.set(colour, (counts.get(colour) ?? 0) + 3 / pixels.length)
  }
  return counts
}
