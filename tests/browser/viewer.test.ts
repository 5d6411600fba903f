// The client's room as a stranger opens it: it stands there, changes at a tap, and what is sent is what is
// stored. Drawing it takes seconds without a graphics card, so one page serves most of the questions.

import type { Locator, Page, Request, Route } from 'playwright-core'
import sharp from 'sharp'
import type { WebGLRenderer } from 'three'
import { beforeAll, expect, test } from 'vitest'
import {
  CEILING_PRESETS,
  designRoom,
  presetDesign,
  variantsForProject,
} from '../../src/core/design-commands/index.ts'
import { built, vertices } from '../../src/core/room-spec/sample-rooms.ts'
import { countFrames, makeSmallAgain, stillness, watchCamera } from './drawn-room.ts'
import { holdRequests, LAPTOP, openPage, pressTwice, restHand, signIn, useSite } from './site.ts'

/**
 * The init script in beforeAll fills this in; litPrograms and floorInMirror read it. On a page
 * opened without that script it stays undefined.
 */
declare global {
  interface Window {
    renderer: WebGLRenderer
  }
}

const site = useSite()
const SMALL_PHONE = { viewport: { width: 360, height: 640 }, hasTouch: true, isMobile: true }
/**
 * The route patterns made from this end in a single star, which does not match a slash. They catch
 * the request for a release and leave a path below it, such as one that ends in /selection, to its
 * own route.
 */
const RELEASES = '/api/three-d-releases/'

/**
 * One page is shared from the first test to the one about headers, so those tests depend on their
 * order: each starts from the design, the tab and the undo history that the one before has left.
 */
let page: Page
let errors: string[]
let token: string
/**
 * Requests of the shared page, oldest first. The saving test looks for the last selection sent,
 * and the test about headers goes through the whole list.
 */
const asked: Request[] = []

// What has to watch the page is put in place first, and the room is opened last. A listener added
// after openRoom would miss the requests for the release and its models.
beforeAll(async () => {
  const [release] = site.service.records.list('three-d-releases')
  token = release?.publicToken ?? ''
  // An employee may be signed in where the link is tried: the service must not hear of it.
  const opened = await openPage(site, site.blank, SMALL_PHONE)
  ;({ page, errors } = opened)
  // Signing in comes before the room is opened, so that there is a session which the page could
  // give away. Without it the later check for missing cookies would prove nothing.
  await signIn(site, opened.context, 'owner')
  await countFrames(page)
  // An init script runs in every new document before the page's own scripts, so it works again
  // after the reload in the saving test. Three.js announces both renderers and scenes on this
  // target: scenes are passed over, and ??= keeps the first renderer.
  await page.addInitScript(() => {
    window.__THREE_DEVTOOLS__ = new EventTarget()
    window.__THREE_DEVTOOLS__.addEventListener('observe', (event) => {
      const { detail } = event as CustomEvent
      if (!detail.isScene) window.renderer ??= detail
    })
  })
  page.on('request', (request) => asked.push(request))
  await openRoom()
})

async function openRoom() {
  await page.goto(`${site.web}/viewer.html?release=${token}`)
  // The state 'attached' asks only that the text is in the document, not that it can be seen.
  await page.locator('#perf', { hasText: 'Комната открылась' }).waitFor({ state: 'attached' })
}

/**
 * These read the text from the document whether or not it is on view, so a test may ask for the
 * message or the design while another tab is open.
 */
const said = () => page.locator('#status').textContent()
const chosen = () => page.locator('#current-design').textContent()
/**
 * The exact name keeps a tab from being mixed up with a button whose longer name contains the same
 * word.
 */
const openTab = (name: string) => page.getByRole('button', { name, exact: true }).tap()

/** How many of the graphics card's programs know the lights of the room. */
const litPrograms = () =>
  page.evaluate(
    () =>
      window.renderer.info.programs?.filter(({ cacheKey }) => cacheKey.startsWith('physical'))
        .length,
  )

/** Questions about the panel alone need no pictures, which take most of this file's time. */
const setDrawing = (isActive: boolean) =>
  page.evaluate((active) => window.KORVANT_SET_3D_ACTIVE?.(active), isActive)

/** Until a test needs a picture, a low and still one will do. */
async function rest() {
  // A window 200 pixels lower than the phone leaves less to draw. A test that needs the full
  // height again has to set it, and one that needs fresh pictures has to call setDrawing(true).
  await page.setViewportSize({ width: 360, height: 440 })
  await setDrawing(false)
}

/** How bright the room is, or another part of the page. */
async function brightness(take = () => page.locator('#viewport').screenshot()) {
  // The picture is taken after the drawing has come to rest; in the middle of a change the same
  // room would give a different figure each time.
  await stillness(page)
  const { channels } = await sharp(await take()).stats()
  // The mean of the red channel, from 0 to 255, becomes a percentage: a mean of 102 gives 40. The
  // limits in the tests that call this are therefore percentage points.
  return (channels[0]?.mean ?? 0) / 2.55
}

/** A card is seen if nothing covers it down to its words. */
const isSeen = (card: Locator) =>
  card.evaluate((button) => {
    // The point tested lies in the middle of the card, 4 pixels above its lower edge. Outside the
    // window elementFromPoint gives null, and contains(null) is false, so a card that is scrolled
    // away counts as not seen.
    const { left, right, bottom } = button.getBoundingClientRect()
    return button.contains(document.elementFromPoint((left + right) / 2, bottom - 4))
  })

test('the first tap on a solution changes the ceiling', async () => {
  expect(await page.title()).toBe('Студия · Ваша комната — варианты потолка')
  expect(await page.locator('#company').textContent()).toBe('Тавелон')
  expect(await page.locator('#room-info').textContent()).toBe(
    'По замеру · 27,6 м² · потолок 2,80 и 2,60 м',
  )
  expect(await page.locator('#loading').isVisible()).toBe(false)
  // The number is kept because stillness has to return a higher one after the solution is tapped;
  // the same number would mean that the tap led to no new picture.
  const before = await stillness(page)
  expect(await litPrograms()).toBe(1) // Each one more keeps an old phone busy for seconds before the first picture.
  // The custom property --n is read from each card's own style. As a set drops duplicates, its
  // size equals the number of cards only if no two cards share a value.
  const pictures = await page
    .locator('#presets > button')
    .evaluateAll((cards) =>
      cards.map((card) => (card as HTMLElement).style.getPropertyValue('--n')),
    )
  expect(new Set(pictures).size).toBe(pictures.length)
  // The sign that the room turns looks like a button: who presses it stays where he is, and so does the sign.
  const picture = () => page.locator('#viewport').screenshot()
  // Both are taken before the tap. The pictures are then compared byte for byte, which works
  // because each of them is taken from a room at rest.
  const [asOpened, sign] = [await picture(), await page.locator('#turn-sign').boundingBox()]
  if (!sign) throw new Error('The sign is not shown.')
  await page.touchscreen.tap(sign.x + sign.width / 2, sign.y + sign.height / 2)
  await stillness(page)
  expect((await picture()).equals(asOpened)).toBe(true)
  const solution = page.getByRole('button', { name: 'Теневой контур' })
  await solution.tap()
  expect(await solution.getAttribute('aria-pressed')).toBe('true')
  expect(await chosen()).toBe('полотно матовое, точечные светильники, теневой контур, опуск 8 см')
  expect(await stillness(page)).toBeGreaterThan(before)
  await rest()
})

/** Drags the slider of the ceiling's height over these centimetres, and lets it go. */
const dragDrop = (values: string[]) =>
  page.locator('#drop').evaluate((slider: HTMLInputElement, values) => {
    // Each value sends an 'input' event and the end sends a single 'change', as a finger on the
    // slider does. With 9, 14 and 20 there are three inputs and one change, which the page has to
    // count as one step of its history.
    for (const value of values) {
      slider.value = value
      slider.dispatchEvent(new Event('input', { bubbles: true }))
    }
    slider.dispatchEvent(new Event('change', { bubbles: true }))
  }, values)

/**
 * The tab for settings and the catalogue's section must be open already. The section is opened
 * once, in the test with the mirror, and the saving test relies on its still being open.
 */
async function putIn(label: string, place: Record<'x' | 'y' | 'z', number>) {
  await page.getByLabel('Модель').selectOption({ label })
  for (const [axis, metres] of Object.entries(place))
    await page.locator(`#catalog-${axis}`).fill(String(metres))
  // Two quick presses of this button put in one piece only, as the saving test shows, and that
  // test calls putIn twice in a row. Hence the pause before the press.
  await restHand(page)
  await page.getByRole('button', { name: 'Добавить предмет' }).tap()
  // A piece that is refused leaves a sentence in the status line, so an empty line means that it
  // was put in.
  expect(await said()).toBe('')
}

test('each control changes the design, one step back undoes a whole drag', async () => {
  await openTab('Настроить')
  expect(await page.getByRole('group', { name: 'Схема света' }).innerText()).toBe(
    'Точечные\nПарящий\nДве линии\nОдна линия\nПерекрестие\nТрек\nСветовой',
  )
  await page.getByRole('button', { name: 'Одна линия' }).tap()
  await page.getByLabel('Поверхность').selectOption('Глянцевое')
  // The design is noted after the light and the surface are changed and before the drag. One step
  // back from 20 cm must lead exactly here, and not to 14 or 9 cm.
  const first = await chosen()
  await dragDrop(['9', '14', '20'])
  expect(await chosen()).toBe('полотно глянцевое, одна световая линия, теневой контур, опуск 20 см')
  expect(await page.locator('#drop-value').textContent()).toBe('20 см')
  await openTab('Мой выбор')
  const undo = page.getByRole('button', { name: 'Отменить выбор' })
  await undo.tap()
  expect(await chosen()).toBe(first)
  // The loop goes back past this test's own steps and also takes back the solution that the first
  // test left chosen. That is why the design below is the one of the first variant again.
  while (await undo.isEnabled()) await undo.tap()
  // The last tap disables the button that had the focus. The focus must then move to the
  // description of the design, and not get lost.
  expect(await page.locator(':focus').getAttribute('id')).toBe('current-design')
  expect(await chosen()).toBe('полотно сатиновое, точечные светильники, опуск 8 см')
  expect(await page.locator('#variants .active').textContent()).toContain('Вариант 1')
})

test('a card of the project is chosen as long as canvas and light are those that it names', async () => {
  const cards = page.getByRole('group', { name: 'Вариант потолка' })
  const chosenCards = () => cards.getByRole('button', { pressed: true }).allInnerTexts()
  const undo = page.getByRole('button', { name: 'Отменить выбор' })
  await openTab('Настроить')
  // Brightness and daylight are changed first because they belong to neither canvas nor light
  // scheme: the card must stay chosen. The solution tapped afterwards changes both, and no card
  // may be chosen then.
  await page.locator('#brightness').fill('50')
  await page.getByRole('button', { name: '☀ День' }).tap()
  await openTab('Решения')
  expect(await chosenCards()).toEqual([expect.stringContaining('Вариант 1')])
  await page.getByRole('button', { name: 'Глянец и свет' }).tap()
  expect(await chosenCards()).toEqual([])
  await openTab('Мой выбор')
  // One step back removes the solution but leaves the changes to brightness and daylight, and that
  // is enough for the card to be chosen again.
  await undo.tap()
  await openTab('Решения')
  expect(await chosenCards()).toEqual([expect.stringContaining('Вариант 1')])
  await openTab('Мой выбор')
  // The history is emptied for the next test, which counts its own two steps back to a disabled
  // button.
  while (await undo.isEnabled()) await undo.tap()
})

test('a ceiling that is pulled down stays above what hangs on the wall', async () => {
  await openTab('Настроить')
  await page.getByText('Предметы каталога').tap()
  // The mirror is 80 cm across with its middle at 2.3 m, so its top is at 2.7 m. Under the 2.80 m
  // ceiling a drop of 9 cm leaves 2.71 m and fits; 20 cm leaves 2.60 m and does not.
  await putIn('Зеркало круглое, 80 см · Зеркала', { x: 3, y: 2.3, z: 4.5 })
  await dragDrop(['9', '20'])
  expect(await said()).toContain('не помещается')
  // The refused 20 cm does not throw away the whole drag: the last height that fitted stays.
  expect(await chosen()).toContain('опуск 9 см')
  await openTab('Мой выбор')
  const undo = page.getByRole('button', { name: 'Отменить выбор' })
  // The first step back undoes the drag, from 9 to 8 cm, and the second takes the mirror away. The
  // refused height must not have left a step of its own, or the button would still be enabled.
  await undo.tap()
  expect(await chosen()).toContain('опуск 8 см')
  await undo.tap()
  expect(await undo.isDisabled()).toBe(true)
})

/** Where a lamp stands on the screen while the room is seen from above. */
async function placeOnPlan({ x, z }: { x: number; z: number }) {
  const box = await page.locator('canvas').boundingBox()
  const bar = await page.getByLabel('Ракурс').boundingBox()
  const [release] = site.service.records.list('three-d-releases')
  if (!box || !bar || !release?.roomSpec) throw new Error('no plan')
  const { minX, maxX, minZ, maxZ, maxY } = release.roomSpec.bounds
  // The camera hangs above the highest point of the room by 1.15 times its longer side. This
  // repeats the page's own arithmetic, so a change to the plan's camera there has to be made here
  // as well.
  const camera = maxY + 1.15 * Math.max(maxX - minX, maxZ - minZ)
  // Half the canvas height spans 25 degrees, half the angle of view, at the distance from the
  // camera down to 2.6 m. With a canvas 640 pixels high and the camera at 10 m this is 320 / 0.466
  // / 7.4, about 93 pixels per metre.
  const pixelsPerMetre = box.height / 2 / Math.tan((25 * Math.PI) / 180) / (camera - 2.6)
  // Across, the middle of the room lies in the middle of the canvas. Down the screen it lies
  // halfway between the top of the canvas and the view selector, so the room is centred in the
  // part that the controls leave free.
  return {
    x: box.x + box.width / 2 + (x - (minX + maxX) / 2) * pixelsPerMetre,
    y: (box.y + bar.y) / 2 + (z - (minZ + maxZ) / 2) * pixelsPerMetre,
  }
}

test('a lamp moves under the finger, and jumps back from where it can’t hang', async () => {
  await page.setViewportSize(SMALL_PHONE.viewport)
  await setDrawing(true)
  await page.getByLabel('Ракурс').selectOption('План')
  // The lamp is taken from the first variant as the service holds it. It matches the picture only
  // because the tests before have undone their changes.
  const [lamp] = site.service.records.list('three-d-releases')[0]?.variants[0]?.design.items ?? []
  if (!lamp) throw new Error('no lamp')
  // Both places are worked out before the button goes down, so no question to the page comes
  // between press and release.
  const drag = async (from: { x: number; z: number }, to: { x: number; z: number }) => {
    const [start, end] = [await placeOnPlan(from), await placeOnPlan(to)]
    await page.mouse.move(start.x, start.y)
    await page.mouse.down()
    await page.mouse.move(end.x, end.y)
    await page.mouse.up()
  }
  const undo = page.getByRole('button', { name: 'Отменить выбор' })
  // Half a metre before zero on the z axis is outside the room. The refusal must also leave no
  // step in the history, which the disabled button shows.
  await drag(lamp, { x: lamp.x, z: -0.5 })
  expect(await said()).toContain('не помещается: он должен быть внутри комнаты')
  expect(await undo.isDisabled()).toBe(true)
  // A move of 20 cm is allowed and makes exactly one step. Undoing it also brings the lamp back to
  // where the pictures below expect it.
  await drag(lamp, { x: lamp.x + 0.2, z: lamp.z })
  expect(await said()).toBe('')
  await undo.tap()
  expect(await undo.isDisabled()).toBe(true)

  // A touch that the device takes for a palm moves no lamp.
  await page.locator('.viewer-refused').waitFor({ state: 'detached' }) // The mark of a refusal fades by itself.
  await stillness(page)
  const before = await page.locator('canvas').screenshot()
  const { x, y } = await placeOnPlan(lamp)
  // Without the last call, these 20 pixels would be an ordinary drag of the lamp. After the cancel
  // the picture must equal the earlier one byte for byte, so the lamp has to be back in its place
  // and not merely missing from the history.
  const touch = await fingers()
  await touch('touchStart', [x, y])
  await touch('touchMove', [x + 20, y])
  await touch('touchCancel')
  expect(await undo.isDisabled()).toBe(true)
  await stillness(page)
  expect((await page.locator('canvas').screenshot()).equals(before)).toBe(true)

  // The first of two fingers that zoom the plan may come down on a lamp.
  await zoomFrom(await placeOnPlan(lamp))
  await stillness(page)
  // The picture must differ this time, which proves that the zoom took place. The disabled button
  // then shows that the first finger's pull of 20 pixels was not kept as a move of the lamp.
  expect((await page.locator('canvas').screenshot()).equals(before)).toBe(false)
  expect(await undo.isDisabled()).toBe(true)

  // A lamp that is taken while the plan still glides hangs where the hand brings it back to.
  for (const view of ['Общий вид', 'План']) await page.getByLabel('Ракурс').selectOption(view)
  const start = await placeOnPlan(lamp)
  // A pull of two pixels near the left edge comes before the lamp is taken. There is no wait for
  // stillness in between, because the plan would then have settled and the case would not be
  // tested.
  await page.mouse.move(12, start.y)
  await page.mouse.down()
  await page.mouse.move(14, start.y)
  await page.mouse.up()
  await page.mouse.move(start.x, start.y)
  await page.mouse.down()
  // The lamp goes 12 pixels aside and back to the start, with a rest after each move so that the
  // plan has stopped gliding before it is let go. Ending where it began, it must leave neither a
  // message nor a step.
  for (const aside of [12, 0]) {
    await page.mouse.move(start.x + aside, start.y)
    await stillness(page)
  }
  await page.mouse.up()
  expect([await said(), await undo.isDisabled()]).toEqual(['', true])
  await page.getByLabel('Ракурс').selectOption('Общий вид')
  await rest()
})

/** How much of the next picture in a mirror has the colour of the wooden floor. */
const floorInMirror = () =>
  page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const { renderer } = window
        const { render } = renderer
        // The renderer's method is replaced for a short time: each call still draws, and then
        // looks whether it drew into a target. Drawing to the screen has none, so the hook stays
        // until a mirror is drawn.
        renderer.render = (scene, camera) => {
          render.call(renderer, scene, camera)
          const mirror = renderer.getRenderTarget()
          if (!mirror) return
          // The usual method is put back before the pixels are read, so one picture is measured
          // and later ones are drawn without the hook.
          renderer.render = render
          const { width, height } = mirror
          const pixels = new Float32Array(4 * width * height)
          const gl = renderer.getContext() as WebGL2RenderingContext
          // The frame buffer in which the samples of each pixel have become one.
          const { __webglFramebuffer: picture } = renderer.properties.get(mirror) as {
            __webglFramebuffer: WebGLFramebuffer
          }
          gl.bindFramebuffer(gl.READ_FRAMEBUFFER, picture)
          gl.readPixels(0, 0, width, height, gl.RGBA, gl.FLOAT, pixels)
          // The binding is undone, because three.js draws on with the same context.
          gl.bindFramebuffer(gl.READ_FRAMEBUFFER, null)
          // There are four numbers to a pixel, so an index divisible by 4 is red and the one two
          // further on is blue. Red that exceeds blue by more than 0.1 counts as wood. In a mirror
          // of 256 by 256, 3000 such pixels give about 0.046.
          const isWarm = (red: number, at: number) =>
            at % 4 === 0 && red - (pixels[at + 2] ?? 0) > 0.1
          resolve(pixels.filter(isWarm).length / width / height)
        }
      }),
  )

test('a glossy ceiling shows the room, however clearly', async () => {
  await setDrawing(true)
  await openTab('Настроить')
  await page.getByLabel('Поверхность').selectOption('Глянцевое')
  const rooms = new Set<string>()
  for (const mode of ['Чётче', 'Облегчённое']) {
    // This promise is not awaited yet: the hook has to be in place before the mode is changed, or
    // the picture that the change causes could be missed. The result is awaited after the choice.
    const floor = floorInMirror()
    await page.getByLabel('Отражение комнаты').selectOption(mode)
    expect(await floor).toBeGreaterThan(0.03) // The ceiling's own white back does not cover the room in the mirror.
    await stillness(page)
    rooms.add((await page.locator('#viewport').screenshot()).toString('base64'))
  }
  // The two modes must give two different pictures; if the choice had no effect, the set would
  // hold one.
  expect(rooms.size).toBe(2)
  // A ceiling that mirrors the room has no general light or grey over it as well: without the mirror it is brighter.
  await page.setViewportSize(SMALL_PHONE.viewport)
  // A strip of 50 pixels across the upper part of the page, where the ceiling is at this window
  // size. The height set just above is needed for it, as the coordinates are fixed.
  const ceiling = () => page.screenshot({ clip: { x: 0, y: 56, width: 360, height: 50 } })
  const mirror = page.getByLabel('Отражение комнаты')
  // The last number is how many percentage points brighter the strip has to be without the mirror.
  // The dark gloss has the widest margin, 7 points against about 2 for the light canvases.
  const canvases: [finish: string, color: string, darkerBy: number][] = [
    ['Глянцевое', '#f6f4ee', 1.8],
    ['Глянцевое', '#101010', 7],
    ['Сатиновое', '#f6f4ee', 2],
  ]
  for (const [finish, color, darkerBy] of canvases) {
    await page.getByLabel('Поверхность').selectOption(finish)
    await page.getByLabel('Оттенок полотна').fill(color)
    await mirror.selectOption('auto')
    const mirrored = await brightness(ceiling)
    await mirror.selectOption('off')
    expect(await brightness(ceiling), `${finish} ${color}`).toBeGreaterThan(mirrored + darkerBy)
  }
  await openTab('Мой выбор')
  const undo = page.getByRole('button', { name: 'Отменить выбор' })
  // The canvases and colours tried here are taken back, so that the tests that follow start from
  // the first variant.
  while (await undo.isEnabled()) await undo.tap()
  await rest()
})

test('beside the steps the view keeps its arrow, and a sign says that the room turns', async () => {
  const browser = await page.context().newCDPSession(page)
  // This sets the browser's own standard letter size, as a visitor may do in the settings, and not
  // a style of the page. It outlasts the loop, so it is put back to 16 at the end.
  const setLetters = (standard: number) =>
    browser.send('Page.setFontSizes', { fontSizes: { standard } })
  const windows: [width: number, height: number, letters: number][] = [
    [360, 740, 16],
    [375, 812, 17],
    [390, 844, 18],
    [360, 740, 21],
    [800, 480, 21],
    [568, 320, 16],
  ]
  for (const [width, height, letters] of windows) {
    await page.setViewportSize({ width, height })
    await setLetters(letters)
    await openTab('Мой выбор')
    const seen = await page.getByLabel('Ракурс').evaluate((view) => {
      const { right, top } = view.getBoundingClientRect()
      // The arrow is at the right end of the selector. If something lies over the point 4 pixels
      // in from the edge and 24 down, elementFromPoint returns that element and the comparison
      // fails.
      const hasArrow = document.elementFromPoint(right - 4, top + 24) === view
      // Earlier tests have touched the picture, and the sign is for those who have not. Without
      // this class removed its width could not be judged.
      document.getElementById('viewport')?.classList.remove('is-touched')
      const sign = document.getElementById('turn-sign')?.getBoundingClientRect()
      return { hasArrow, hasSign: sign?.width === 84 }
    })
    // Width and letters stand on both sides so that a failure names the window it happened in.
    expect({ width, letters, ...seen }).toEqual({ width, letters, hasArrow: true, hasSign: true })
  }
  await setLetters(16)
})

test('whatever the window, the company’s telephone number stands in it once', async () => {
  for (const [width, height] of [
    [1366, 768],
    [1366, 480],
    [800, 480],
    [390, 844],
  ] as const) {
    await page.setViewportSize({ width, height })
    // The number may stand in the document in more than one place; what counts is how many of them
    // are visible at this size.
    const numbers = page.getByText('+7 (812) 000-12-34').filter({ visible: true })
    expect([width, height, await numbers.count()]).toEqual([width, height, 1])
  }
  const call = page.getByRole('link', { name: '+7 (812) 000-12-34' })
  expect(await call.getAttribute('href')).toBe('tel:+78120001234')
  await rest()
})

test('on paper stands the room, with the words for its ceiling', async () => {
  // Switching the media to print changes the styles but does not send the events of printing, so
  // both are sent by hand.
  const tell = (event: string) => page.evaluate((name) => dispatchEvent(new Event(name)), event)
  await tell('beforeprint')
  await page.emulateMedia({ media: 'print' })
  const sheet = page.locator('.viewer-paper')
  // Picture and words are read while the sheet exists: it is gone again after 'afterprint', as the
  // last check demands.
  const [picture, words] = [await sheet.locator('canvas').screenshot(), await sheet.textContent()]
  await page.emulateMedia({ media: null })
  await tell('afterprint')
  // A blank sheet or one plain colour would have a deviation near zero, so more than 10 means that
  // there is something in the picture.
  expect((await sharp(picture).stats()).channels[0]?.stdev).toBeGreaterThan(10)
  expect(words).toBe(await chosen())
  expect(await sheet.count()).toBe(0)
})

async function fingers() {
  const session = await page.context().newCDPSession(page)
  type Change = 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel'
  // Each call names the places of those fingers that are on the glass, and a finger's position in
  // the list is its id. An end or a cancel is called without places, which lifts them all.
  return (type: Change, ...places: number[][]) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: places.map(([x = 0, y = 0], id) => ({ x, y, id })),
    })
}

/** One finger comes down and pulls, then a second one, and both go apart. */
async function zoomFrom({ x, y }: { x: number; y: number }) {
  const touch = await fingers()
  await touch('touchStart', [x, y])
  await touch('touchMove', [x + 20, y])
  await touch('touchStart', [x + 20, y], [x + 20, y + 60])
  // The fingers were 60 pixels apart and are now 140, which asks for a zoom of about 2.3 times.
  // The finger that pulled first keeps id 0 throughout.
  await touch('touchMove', [x + 20, y - 20], [x + 20, y + 120])
  await touch('touchEnd')
}

/**
 * Each case is a name for the failure message, the answer that the page gets instead of the
 * service's, and the words that it must show. None of the three lets the request reach the
 * service.
 */
const answers: [name: string, answer: (route: Route) => Promise<void>, text: string][] = [
  ['no connection', (route) => route.abort(), 'Проверьте связь'],
  [
    'a sign-in page of some hotel',
    (route) => route.fulfill({ contentType: 'text/html', body: '<h1>Wi-Fi</h1>' }),
    'Не удалось сохранить выбор.',
  ],
  [
    'a refusal',
    (route) => route.fulfill({ status: 400, json: { error: 'Предметы пересекаются.' } }),
    'Предметы пересекаются.',
  ],
]

test('nothing is called saved that was not stored', async () => {
  for (const [name, answer, text] of answers) {
    await page.route('**/selection', answer)
    await page.getByRole('button', { name: 'Выбрать этот вариант' }).tap()
    const line = page.locator('#status.error', { hasText: text })
    // A plain timeout would not say which of the answers went unnoticed, so the error is replaced
    // by one with the case's name.
    await line.waitFor().catch(() => {
      throw new Error(`${name}: no word of it`)
    })
    expect(await line.textContent()).not.toContain('сохранён')
    await page.unroute('**/selection')
    await openTab('Решения')
  }
  expect(storedChoice()).toBeUndefined()
})

/**
 * This looks into the service's own records and not at the page, so it tells what was really
 * stored. It is undefined as long as no choice has arrived.
 */
const storedChoice = () =>
  site.service.records.list('three-d-releases').find(({ publicToken }) => publicToken === token)
    ?.selection

test('the choice sent is the choice stored, and is there after a reload', async () => {
  await page.getByRole('button', { name: 'Вариант 2' }).tap()
  await openTab('Настроить')
  for (const x of [5, 4.2]) await putIn('Комнатное растение в кашпо · Растения', { x, y: 0, z: 1 })
  // The fields still name the last piece's place; the next piece finds its own. A double press puts in one piece only.
  await restHand(page)
  await pressTwice(page, page.getByRole('button', { name: 'Добавить предмет' }))
  expect(await said()).toBe('')
  await page.getByRole('button', { name: 'Выбрать этот вариант' }).tap()
  await page.locator('#status.saved').waitFor()
  expect(await said()).toBe(
    'Ваш выбор сохранён: Вариант 2 — полотно матовое, парящий потолок, опуск 12 см. Менеджер его увидит.',
  )
  // The last request is the one wanted, as the test before has left failed ones in the list.
  const sent = asked.findLast((request) => request.url().endsWith('/selection'))?.postDataJSON()
  const { variantId, design } = storedChoice() ?? {}
  // As text, the two must agree in the order of their keys too, and not only in their values.
  expect(JSON.stringify({ variantId, design })).toBe(JSON.stringify(sent))
  // Two pieces come from putIn and one from the double press.
  expect(design?.placements).toHaveLength(3)

  const slider = page.locator('#brightness')
  // The page has to compare the design with the one saved, and not just remember that something
  // was touched: going from 100 to 50 brings the notice, and going back to 100 removes it.
  await slider.fill('50')
  expect(await said()).toBe('Есть изменения — нажмите «Выбрать этот вариант», чтобы сохранить.')
  await slider.fill('100')
  expect(await said()).toBe('')

  // The service has stored the choice, but nobody heard: back at the earlier choice, that one is not safe either.
  await page.route('**/selection', async (route) => {
    await route.fetch()
    await route.abort()
  })
  await slider.fill('50')
  await page.getByRole('button', { name: 'Выбрать этот вариант' }).tap()
  await page.locator('#status.error').waitFor()
  await page.unroute('**/selection')
  await slider.fill('100')
  expect(await said()).toContain('нажмите «Выбрать этот вариант»')
  // A newer service may know finishes that this page does not.
  await page.route('**/selection', async (route) => {
    const json = await (await route.fetch()).json()
    json.selection.design.finish = 'velvet'
    await route.fulfill({ json })
  })
  await restHand(page)
  await page.getByRole('button', { name: 'Выбрать этот вариант' }).tap()
  await page.locator('#status.saved', { hasText: 'Вариант 2 — полотно матовое' }).waitFor()
  await page.unroute('**/selection')

  // After this the message comes from the stored choice and not from the page's memory, and it now
  // begins with the time of saving. The three pieces must be in the list again.
  await openRoom()
  expect(await said()).toMatch(/^Ваш выбор от .+ сохранён: Вариант 2 — полотно матовое, парящий/)
  expect(await page.locator('#catalog-placement option').count()).toBe(3)
})

test('a lost graphics context is told of, and the room comes back as bright', async () => {
  await openTab('Решения')
  await page.getByRole('button', { name: 'Теневой контур' }).tap()
  const before = await brightness()
  const lose = (method: 'loseContext' | 'restoreContext') =>
    page.locator('canvas').evaluate((canvas: HTMLCanvasElement, method) => {
      const held = window as unknown as { lost?: WEBGL_lose_context | null }
      // The extension is kept on the window because getExtension gives null once the context is
      // lost. Restoring it needs the object that was fetched before the loss.
      held.lost ??= canvas.getContext('webgl2')?.getExtension('WEBGL_lose_context') ?? null
      held.lost?.[method]()
    }, method)
  await lose('loseContext')
  // The choice is not sent yet, and can still be sent without a picture.
  await page.getByText('Ваш вариант ещё можно отправить').waitFor()
  expect(await page.getByRole('button', { name: 'Выбрать этот вариант' }).isEnabled()).toBe(true)
  await lose('restoreContext')
  await page.locator('#loading').waitFor({ state: 'hidden' })
  // A room that was black before and after would also show no difference, so the first picture has
  // to be properly lit.
  expect(before).toBeGreaterThan(40)
  expect(Math.abs((await brightness()) - before)).toBeLessThan(2)
})

test('room, choice and models were asked for by nobody', async () => {
  const own = asked.filter((request) => /three-d-releases|\.glb/.test(request.url()))
  // At least one model must have been asked for, or the loop below could pass without having
  // looked at one.
  expect(own.some((request) => request.url().includes('.glb'))).toBe(true)
  for (const request of own) {
    // allHeaders is needed here, since the simpler headers() leaves out cookies.
    const headers = await request.allHeaders()
    expect([request.url(), headers.cookie, headers.authorization]).toEqual([
      request.url(),
      undefined,
      undefined,
    ])
  }
  // The aborted saves above leave their own errors, which are left out by these two words;
  // anything else that the page complained of fails the test.
  expect(errors.filter((error) => !/selection|Failed to fetch/.test(error))).toEqual([])
})

test('over another page nothing is drawn unseen, and the way back asks for what is unsaved', async () => {
  const opened = await openPage(site, site.blank, SMALL_PHONE)
  // The answers to the coming dialogs, taken from the front. With the list empty, shift gives
  // undefined and the dialog is dismissed.
  const answers: boolean[] = []
  // A set keeps the order in which its members first came, so index 1 is the second distinct
  // question, however often both are asked.
  const questions = new Set<string>()
  opened.page.on('dialog', (dialog) => {
    questions.add(dialog.message())
    return answers.shift() ? dialog.accept() : dialog.dismiss()
  })
  // The stored choice gets a date that can't be read. The page must then say that it is saved
  // without naming a time, which is the sentence waited for below. A choice must have been stored
  // by an earlier test.
  await opened.page.route(`**${RELEASES}*`, async (route) => {
    const json = await (await route.fetch()).json()
    json.release.selection.createdAt = 'вчера'
    await route.fulfill({ json })
  })
  await opened.page.evaluate((address) => {
    const close = () => document.body.append('closed. ')
    // The host objects are put on the outer window before the frame is added, so they are there
    // when the viewer starts. With isActive false nothing is to be drawn, and closing leaves a
    // word in the page that can be counted.
    const hosts = {
      KORVANT_WEB_3D_HOST: { close, closeViewer: close },
      KORVANT_3D_HOST: { isActive: () => false },
    }
    Object.assign(window, hosts)
    const frame = Object.assign(document.createElement('iframe'), { src: address })
    Object.assign(frame.style, { position: 'fixed', inset: '0', width: '100%', height: '100%' })
    document.body.append(frame)
  }, `./viewer.html?release=${token}`)
  const frame = opened.page.frameLocator('iframe')
  const back = frame.getByRole('button', { name: '← К проекту' })
  await frame.getByText('Ваш выбор сохранён: Вариант 2').waitFor()
  expect(await isSeen(frame.getByRole('button', { name: 'Вариант 2' }))).toBe(true)

  // Whoever has enlarged the page makes it small again over the picture, too.
  await makeSmallAgain(opened.page, { x: 180, y: 280 })

  await frame.getByRole('button', { name: 'Теневой контур' }).tap()
  // The very object in the records is remembered. As long as toBe finds it again, no save has
  // replaced it.
  const chosenBefore = storedChoice()
  // Only a save that fails leads to a second question.
  const ways: [answers: boolean[], isOffline: boolean, timesLeft: number][] = [
    [[false], false, 0],
    [[true, false], true, 0],
    [[true, true], true, 1],
    [[true], false, 2],
  ]
  for (const [given, isOffline, timesLeft] of ways) {
    expect(storedChoice()).toBe(chosenBefore)
    answers.push(...given)
    // The pass before may have cut off the saves, and that must not carry over into one that is
    // meant to be online.
    await opened.page.unroute('**/selection')
    if (isOffline) await opened.page.route('**/selection', (route) => route.abort())
    await restHand(opened.page)
    await back.tap()
    // An empty list shows that exactly the expected questions were answered before the closings
    // are counted.
    await expect.poll(() => answers).toEqual([])
    await expect
      .poll(() => opened.page.evaluate(() => document.body.textContent.split('closed').length - 1))
      .toBe(timesLeft)
  }
  expect([...questions][1]).toBe('Выбор клиента не отправлен и пропадёт. Всё равно вернуться?')

  // Not every host can close the room alone.
  await opened.page.evaluate(() => {
    // With closeViewer gone the page must fall back on close. The marker is written first, so that
    // the new word can be told from the earlier ones.
    delete window.KORVANT_WEB_3D_HOST?.closeViewer
    document.body.append('without it: ')
  })
  await restHand(opened.page)
  await back.tap()
  await opened.page.getByText('without it: closed.').waitFor()
  // The line that tells of an opened room is still empty, which shows that none was drawn under
  // the inactive host.
  expect(await frame.locator('#perf').textContent()).toBe('')
  // The last way did save: the design with spots and a shadow edge replaced the choice remembered
  // above.
  expect(storedChoice()?.design).toMatchObject({ scheme: 'spots', edge: 'shadow' })
})

test('whoever compares ceilings stays where he is, and keeps the chosen one in sight', async () => {
  // In millimetres: along a wall of 3460 the window runs from 980 to 2480, and from the sill at
  // 850 it reaches 2300, below the ceiling at 2700.
  const opening = {
    id: 'w',
    type: 'window',
    wallId: 'v0',
    fromVertexId: 'v0',
    offsetMm: 980,
    widthMm: 1500,
    heightMm: 1450,
    sillMm: 850,
    origin: 'manual',
    confirmed: true,
  }
  const measurement = { heightMm: 2700, vertices: vertices('0 0, 3460 0, 3460 3460, 0 3460') }
  const roomSpec = built({ measurement, openings: [opening] })
  const variants = variantsForProject({}, designRoom(roomSpec))
  const { page: other } = await openPage(site, site.blank, {
    ...SMALL_PHONE,
    viewport: { width: 640, height: 400 },
  })
  // The room is exchanged on its way to the page, and the service keeps its own. With no selection
  // the page opens as for a first visit.
  await other.route(`**${RELEASES}*`, async (route) => {
    const { release } = await (await route.fetch()).json()
    const own = { roomSpec, variants, scene: {}, selection: null }
    await route.fulfill({ json: { release: { ...release, ...own } } })
  })
  // The save is answered with what was sent and does not reach the service, so the stored choice
  // stays as it is.
  await other.route('**/selection', (route) =>
    route.fulfill({ json: { selection: route.request().postDataJSON() } }),
  )
  await other.addInitScript(watchCamera)
  await other.goto(`${site.web}/viewer.html?release=${token}`)
  await other.locator('body.is-ready').waitFor()
  await other.waitForFunction(() => window.eyes)
  const place = () => other.evaluate(() => window.eyes?.position.toArray())
  const first = await place()
  const cards = other.locator('#presets > :enabled')
  // Some solutions hang lamps behind the client, who keeps his place all the same.
  for (const card of await cards.all()) {
    // The click is sent straight to the card, so Playwright does not scroll to it first or mind
    // what covers it. The card's text in the comparison tells which solution moved the camera.
    await card.dispatchEvent('click')
    expect([await card.textContent(), await place()]).toEqual([await card.textContent(), first])
  }
  await other.setViewportSize(SMALL_PHONE.viewport)
  const card = other.locator('#presets > .active')
  const before = await card.boundingBox()
  // An ordinary tap might scroll the button into view and move the cards itself. This way a
  // changed place of the card can only come from the page.
  await other.locator('#save').dispatchEvent('click')
  await other.locator('#status.saved').waitFor()
  expect(await card.boundingBox()).toEqual(before)
})

test('whoever comes back to a bathroom finds the own choice, and how many of its lamps hang', async () => {
  const roomSpec = built({
    measurement: { heightMm: 2500, vertices: vertices('0 0, 2000 0, 2000 1600, 0 1600') },
  })
  const context = designRoom(roomSpec)
  const variants = variantsForProject({}, context)
  const [first] = variants
  const gloss = CEILING_PRESETS.at(-1)
  if (!first || !gloss) throw new Error('no ceiling')
  // Twelve lamps are asked for in a room of 2 by 1.6 m, and presetDesign puts up as many as fit.
  // The number that the page must name is therefore the length of the item list, not the 12.
  const design = presetDesign({ ...first.design, spotCount: 12 }, gloss, context)
  const { page: other } = await openPage(site, site.blank, LAPTOP)
  await other.route(`**${RELEASES}*`, async (route) => {
    const { release } = await (await route.fetch()).json()
    const selection = { variantId: first.id, design }
    const own = { roomSpec, variants, scene: {}, selection }
    await route.fulfill({ json: { release: { ...release, ...own } } })
  })
  await other.goto(`${site.web}/viewer.html?release=${token}`)
  await other.locator('body.is-ready').waitFor()
  expect(await isSeen(other.getByRole('button', { name: gloss.name, pressed: true }))).toBe(true)
  await other.getByRole('button', { name: 'Настроить' }).click()
  const lamps = other.getByText(`Помещается ${design.items.length}.`)
  // The first half guards the test itself: if all twelve fitted, there would be nothing to tell
  // the visitor.
  expect([design.items.length < 12, await lamps.isVisible()]).toEqual([true, true])
})

test('whatever is wrong with the link, a sentence says so', async () => {
  // This makes a route that fetches the service's real answer, lets the case spoil one part of its
  // release and hands it on, so the rest of the answer stays genuine.
  const answer = (change: (release: Record<string, unknown>) => void) => async (route: Route) => {
    const response = await route.fetch()
    const body = await response.json()
    change(body.release)
    await route.fulfill({ json: body })
  }
  const own = `?release=${token}`
  const notLoaded = 'Не удалось загрузить комнату. Проверьте связь и обновите страницу.'
  // Null means that the service answers for itself. The case with a broken variant also removes
  // the stored choice, so that the page has to open that variant.
  const cases: [query: string, change: ((route: Route) => Promise<void>) | null, text: string][] = [
    ['', null, 'Ссылка неполная: в ней нет номера версии проекта.'],
    ['?release=never-published', null, 'Версия проекта не найдена.'],
    [own, (route) => route.abort(), notLoaded],
    [own, (route) => route.fulfill({ status: 503, json: {} }), notLoaded],
    [own, (route) => route.fulfill({ contentType: 'application/json', body: '{"rel' }), notLoaded],
    [
      own,
      answer((release) => Object.assign(release, { variants: [] })),
      'У этой версии проекта нет интерактивной комнаты. Попросите менеджера прислать новую ссылку.',
    ],
    [
      own,
      answer((release) => Object.assign(release, { variants: [{ design: {} }], selection: null })),
      'Не удалось открыть варианты потолка этой версии.',
    ],
    [
      own,
      answer((release) => Object.assign(release, { roomSpec: {} })),
      'Не удалось запустить 3D. Телефону может не хватать графической памяти. Вернитесь к проекту и повторите.',
    ],
  ]
  const other = (await openPage(site, site.blank, SMALL_PHONE)).page
  for (const [query, change, text] of cases) {
    if (change) await other.route(`**${RELEASES}*`, change)
    await other.goto(`${site.web}/viewer.html${query}`)
    await other.locator('#loading', { hasText: text }).waitFor()
    // In none of the cases may a half-made picture remain behind the sentence.
    expect(await other.locator('canvas').count()).toBe(0)
    // The button for another try is offered only where it may help.
    const mayHelp = text === notLoaded || text.includes('3D')
    expect([text, await other.locator('#viewer-retry').isVisible()]).toEqual([text, mayHelp])
    await other.unroute(`**${RELEASES}*`)
  }
})

test('a page whose own script is lost on the way says so', async () => {
  const { page: other } = await openPage(site, site.blank, SMALL_PHONE)
  await other.route('**/assets/viewer-*.js', (route) => route.abort())
  // The wait is set up before the page is opened, because the request may go out at once and would
  // be missed afterwards.
  const scene = other.waitForRequest('**/assets/scene-*.js') // The scene never waits for the viewer's own script.
  await other.goto(`${site.web}/viewer.html?release=${token}`)
  await other.locator('#loading', { hasText: 'Не удалось загрузить комнату.' }).waitFor()
  await scene
  // The script is let through again before the tap, so the retry has to fetch it and fill in the
  // company's name.
  await other.unroute('**/assets/viewer-*.js')
  await other.getByRole('button', { name: 'Повторить загрузку' }).tap()
  await other.locator('#company', { hasText: 'Тавелон' }).waitFor()
})

test('a 3D part that comes after its time still opens the room', async () => {
  const { page: late } = await openPage(site, site.blank, SMALL_PHONE)
  // The clock is replaced before the page loads, so that the page's own time limit runs on it and
  // the minute below can pass at once.
  await late.clock.install()
  const letGo = await holdRequests(late, '**/assets/scene-*.js')
  await late.goto(`${site.web}/viewer.html?release=${token}`)
  // The facts about the room appear while the 3D part is still held back, so the page is already
  // waiting for that part when the clock is moved on.
  await late.locator('#room-info', { hasText: 'По замеру' }).waitFor()
  await late.clock.fastForward(60_000)
  const retry = late.getByRole('button', { name: 'Повторить загрузку' })
  await retry.waitFor()
  letGo()
  await retry.waitFor({ state: 'hidden' })
  expect(await late.locator('#loading').isVisible()).toBe(false)
  // A trial click makes the checks for a visible, enabled and uncovered button without pressing
  // it, so nothing is sent.
  await late.getByRole('button', { name: 'Выбрать этот вариант' }).click({ trial: true })
})

test('the company’s name is shown letter by letter, and of a height only what was measured', async () => {
  const { page: other } = await openPage(site, site.blank, SMALL_PHONE)
  // Put in as markup, this name would make an image in the header and the text would lose its tag.
  // The checks ask for the exact characters and for no image.
  const name = '<img src=x onerror="alert(1)"> & Ко'
  await other.route(`**${RELEASES}*`, async (route) => {
    const body = await (await route.fetch()).json()
    body.release.company = { name, profile: null }
    // The height is marked as approximate. The line about the room must then keep the area and
    // drop the ceiling heights that the first test reads there.
    body.release.roomSpec.approximate = [{ what: 'height' }]
    await route.fulfill({ json: body })
  })
  // The 3D part is kept away for good: the header must be filled without it, and the test need not
  // wait for a drawing.
  await other.route('**/assets/scene-*.js', (route) => route.abort())
  await other.goto(`${site.web}/viewer.html?release=${token}`)
  await other.locator('#loading', { hasText: 'Не удалось загрузить комнату.' }).waitFor()
  expect(await other.locator('#company').textContent()).toBe(name)
  expect(await other.locator('header img').count()).toBe(0)
  expect(await other.locator('#room-info').textContent()).toBe('По замеру · 27,6 м²')
  expect(await other.getByRole('button', { name: 'Повторить загрузку' }).isVisible()).toBe(true)
})
