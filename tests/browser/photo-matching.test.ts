// Photos of a real room and the room as it was measured: whoever clicks a few corners finds the drawn lines
// on the photo's own edges. The corners are found on the photo by the colours of their marks.

import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { signIn as signInTo } from '../../platform/service/test-client.ts'
import type { ThreeDProject } from '../../src/core/three-d-project/types.ts'
import { type PhotoName, photoFile, readShot } from '../photos/marks.ts'
import { workWithoutEstimates } from './editor-page.ts'
import { holdRequests, MODULE, openPage, pressTwice, signIn, useSite } from './site.ts'

/**
 * One stroked path as the canvas got it. The color is the key by which the tests tell the
 * ceiling's outline from the lines of click errors, since both come from the same canvas.
 */
interface DrawnPath {
  color: string
  places: [x: number, y: number][]
}

declare global {
  interface Window {
    /** The lines that the layer over the photo has drawn last, in pixels of the page from the scene's corner. */
    drawn: DrawnPath[]
    /** The words that the layer has drawn last. */
    written: string[]
    /** How often the layer was drawn. */
    drawings: number
  }
}

const site = useSite()
/**
 * A canvas gives an opaque color back as lowercase hex and a translucent one as rgba() with
 * spaces, so both constants must be spelled just so: recorded colors are compared as plain text.
 */
const CEILING = '#00e6ff'
const CLICK_ERROR = 'rgba(255, 255, 255, 0.55)'
/**
 * Width forced on the scene; with the 3/4 in openProject it becomes 900 by 675.
 */
const SHOWN_PX = 900
/**
 * Errors are given as if the photo's longer side had this many pixels. A photo shown 900 wide
 * turns a limit of 3 into 3 * 900 / 1600, about 1.7 pixels on the screen.
 */
const FULL_PX = 1600

/**
 * The tests share this page and project and run in order: photos, points and open tools that one
 * test leaves behind are where the next one starts. A test run alone does not find the same state.
 */
let page: Page
let errors: string[]
let project: ThreeDProject

// One page serves the whole file.
beforeAll(async () => {
  // Playwright refuses touchscreen.tap on a page whose context lacks hasTouch, and the region test
  // taps.
  const opened = await openPage(site, site.blank, {
    viewport: { width: 1440, height: 1000 },
    hasTouch: true,
  })
  ;({ page, errors } = opened)
  await signIn(site, opened.context, 'owner')
  await workWithoutEstimates(page)
  // Order matters from here: the recorder must be registered before the first page load, and
  // addWalkPhoto sets the project whose id openProject puts into the address. The recorder is
  // installed anew at each load, so a reload also empties its lists.
  await page.addInitScript(recordDrawing)
  await addWalkPhoto()
  await openProject()
})

// An error raised in one test is noticed here, before the next. Tests that provoke refused
// requests therefore empty the array at their end, in place, so that it stays the one openPage
// handed out.
beforeEach(() => {
  expect(errors).toEqual([])
})

/** Keeps what is drawn over the photo. Runs before the page's own scripts. */
function recordDrawing() {
  // Playwright sends this function to the page as text, so it can use nothing from this module,
  // not even the constants above.
  const { prototype } = CanvasRenderingContext2D
  // The native methods are kept before Object.assign replaces them; otherwise the wrappers would
  // call themselves without end.
  const { beginPath, moveTo, lineTo, stroke, clearRect, fillText } = prototype
  let places: [number, number][] = []
  window.drawn = []
  window.written = []
  window.drawings = 0
  const note = (x: number, y: number) => places.push([x, y])
  Object.assign(prototype, {
    // Clearing counts as the start of a new drawing: the lists then hold what came since the last
    // clearing, and the counter goes up by one. The prototype is patched, so other 2D canvases on
    // the page would be recorded, too.
    clearRect(this: CanvasRenderingContext2D, ...box: [number, number, number, number]) {
      window.drawn = []
      window.written = []
      window.drawings += 1
      clearRect.apply(this, box)
    },
    beginPath(this: CanvasRenderingContext2D) {
      // A new array, not an emptied one: paths already in window.drawn still point to the old
      // array and would lose their places.
      places = []
      beginPath.apply(this)
    },
    moveTo(this: CanvasRenderingContext2D, x: number, y: number) {
      note(x, y)
      moveTo.call(this, x, y)
    },
    lineTo(this: CanvasRenderingContext2D, x: number, y: number) {
      note(x, y)
      lineTo.call(this, x, y)
    },
    stroke(this: CanvasRenderingContext2D) {
      // Recorded at the stroke, because only then is the color of the path settled; a path that is
      // begun but not stroked leaves no entry.
      window.drawn.push({ color: String(this.strokeStyle), places })
      stroke.apply(this, [] as never)
    },
    fillText(this: CanvasRenderingContext2D, text: string, x: number, y: number) {
      window.written.push(text)
      fillText.call(this, text, x, y)
    },
  })
}

/** The estimate's room gets a photo of the phone's guided walk, and the project takes it over. */
async function addWalkPhoto() {
  // This goes straight to the service, without the browser, so the photo is there before the page
  // first loads.
  const owner = await signInTo(site.service, 'owner')
  const projects = await owner('GET', `/api/admin/three-d-projects?module=${MODULE}`)
  ;[project] = projects.body.projects
  const { estimateId, roomId } = project.source ?? {}
  // The capture data of the phone travels with the picture. The test of the guided walk rests on
  // it: with it two points are enough for a camera, where the other photos need four.
  const { capture } = await readShot('walk.jpg')
  const imageDataUrl = `data:image/jpeg;base64,${photoFile('walk.jpg').toString('base64')}`
  const photos = `/api/admin/estimates/${estimateId}/rooms/${roomId}/photos`
  expect((await owner('POST', photos, { imageDataUrl, capture })).status).toBe(201)
  // The project copies from its estimate, so this request must follow the one that puts the photo
  // there. It also makes this photo the project's first, as PHOTO_NUMBERS expects.
  const taken = `/api/admin/three-d-projects/${project.id}/photos-from-estimate`
  expect((await owner('POST', taken, {})).status).toBe(200)
}

async function openProject() {
  await page.goto(`${site.web}/three-d.html?module=${MODULE}&project=${project.id}`)
  await said('project-status', 'Открыт проект')
  // A page load throws added styles away, so the size is set again at each opening. Click places
  // and error limits count on it.
  await page.addStyleTag({
    content: `#three-d-scene { width: ${SHOWN_PX}px; height: ${(SHOWN_PX * 3) / 4}px }`,
  })
  // Playwright clicks only what is visible, and controls inside a closed details element are not.
  await page.evaluate(() => {
    window.KORVANT_DEBUG_UI = true
    for (const section of document.querySelectorAll('details')) section.open = true
  })
}

const cameraText = () => page.locator('#reference-point-status').textContent()
/**
 * Anchored at the end: the text passes only if nothing follows this sentence. A camera that is in
 * doubt gets a further sentence there, as in the test with four points.
 */
const ENDS_WITHOUT_DOUBT = /«Сохранить проект»\.$/

const press = (id: string) => page.locator(`#${id}`).click()

/**
 * Waiting for "attached" is enough, since a status line may be out of sight. The text is matched
 * as a part of the line, so callers give only its telling words.
 */
const said = (line: string, text: string) =>
  page.locator(`#${line}`, { hasText: text }).waitFor({ state: 'attached' })

/**
 * Places in the list of photos, where index 0 is none of these. The walk's photo is there from the
 * start; 2 and 3 exist only once the first test has uploaded its two files in that order.
 */
const PHOTO_NUMBERS: Record<PhotoName, number> = {
  'walk.jpg': 1,
  'window.jpg': 2,
  'entrance.jpg': 3,
}

async function choose(photo: PhotoName) {
  await page.locator('#photo-render-source').selectOption({ index: PHOTO_NUMBERS[photo] })
  await page
    .locator('#photo-render-source-note', { hasText: `фото ${PHOTO_NUMBERS[photo]}` })
    .waitFor()
}

/** Where the photo is shown: it fills the scene's width or its height. */
async function shownPhoto(photo: PhotoName) {
  const { width, height } = await readShot(photo)
  const box = await page.locator('#three-d-scene').boundingBox()
  if (!box) throw new Error('The scene is not shown.')
  const scale = Math.min(box.width / width, box.height / height)
  const [left, top] = [(box.width - width * scale) / 2, (box.height - height * scale) / 2]
  return { x: box.x, y: box.y, left, top, width: width * scale, height: height * scale }
}

interface ClickOptions {
  /** Clicks on the middle of the mark, not on the nearest whole pixel. */
  isExact?: boolean
  /**
   * Pixels of the page by which the click misses the mark, to the right if positive.
   */
  beside?: number
  /** Clicks twice, which marks this corner only, not the next one there, too. */
  isDouble?: boolean
}

async function click(
  photo: PhotoName,
  corner: string,
  { isExact = false, beside = 0, isDouble = false }: ClickOptions = {},
) {
  const { corners } = await readShot(photo)
  const at = corners.get(corner)
  if (!at) throw new Error(`${corner} is not on ${photo}`)
  // The marks name an opening by its source, the page by its id in the project. With an opening of
  // source "window" and id 7, "opening-window-tl" becomes "opening-7-tl"; names such as
  // "ceiling-corner-1" do not match and stay as they are.
  const target = corner.replace(/^opening-([a-z]+)-/, (_match, sourceId) => {
    const opening = project.openings.find((one) => 'sourceId' in one && one.sourceId === sourceId)
    return `opening-${opening?.id}-`
  })
  const { x, y, left, top, width, height } = await shownPhoto(photo)
  // Marks are fractions of the photo's width and height, so they hold at whatever size it is
  // shown.
  const place = [x + left + at.x * width + beside, y + top + at.y * height]
  // Rounding moves a click by up to half a pixel along each axis, which is about 0.9 on a photo
  // 900 wide when counted in FULL_PX. Many points even this out, few do not, hence isExact.
  const [placeX = 0, placeY = 0] = isExact ? place : place.map(Math.round)
  // The point is chosen before the click, so the result does not hang on which point the page
  // would propose next.
  await page.locator('#reference-point-target').selectOption(target)
  if (isDouble) await pressTwice(page, { x: placeX, y: placeY })
  else await page.mouse.click(placeX, placeY)
}

async function frames(count = 2) {
  // The first frame's callback may run before the page's own drawing in that frame. The second
  // begins only after all callbacks of the first are done.
  for (let frame = 0; frame < count; frame += 1)
    await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(resolve)))
}

/** How far the drawn ceiling's corners lie from those on the photo, in pixels of the whole photo. */
async function ceilingErrors(photo: PhotoName): Promise<number[]> {
  await frames()
  const drawn = await page.evaluate(() => window.drawn)
  // All ends of lines in the ceiling's color go into one list, without regard to which line they
  // belong to. Each marked corner is then measured against the nearest end.
  const ends = drawn.filter(({ color }) => color === CEILING).flatMap(({ places }) => places)
  const { left, top, width, height } = await shownPhoto(photo)
  const { corners } = await readShot(photo)
  return [...corners]
    .filter(([corner]) => corner.startsWith('ceiling-'))
    .map(([, at]) => {
      const [x, y] = [left + at.x * width, top + at.y * height]
      // With no ceiling line drawn the minimum is Infinity, so an absent outline fails the "less
      // than" checks instead of passing them.
      const nearest = Math.min(...ends.map(([endX, endY]) => Math.hypot(endX - x, endY - y)))
      // Scaling by the longer side makes upright and wide photos comparable: one pixel off on a
      // photo shown 900 wide counts as 1600 / 900, about 1.8.
      return (nearest * FULL_PX) / Math.max(width, height)
    })
}

test('after a failed photo the next try sends only what is missing', async () => {
  let count = 0
  // Request 1 goes through, request 2 is refused, request 3 is the second try. Had that try sent
  // the first photo again, the count at the end would be 4.
  await page.route('**/photos', async (route) => {
    count += 1
    if (count === 2) await route.fulfill({ status: 400, json: { error: 'Места нет.' } })
    else await route.continue()
  })
  await page.locator('#project-photo-files').setInputFiles([
    { name: 'wall_p02-p03.jpg', mimeType: 'image/jpeg', buffer: photoFile('window.jpg') },
    { name: 'entrance.jpg', mimeType: 'image/jpeg', buffer: photoFile('entrance.jpg') },
  ])
  await press('upload-project-photos')
  await said('project-photo-status', 'Места нет.')
  const views = page.getByTitle('Что на фото')
  expect(await views.count()).toBe(2)
  // The file name gives the view: p02 and p03 come out as the corners B and C, numbers starting at
  // 1 and letters at A.
  expect(await views.nth(1).inputValue()).toBe('wall:B:C')
  await press('upload-project-photos')
  await said('project-photo-status', 'Добавлено фото: 3.')
  expect(count).toBe(3)
  await page.unroute('**/photos')
  errors.length = 0 // The browser reports each refused request as an error.
})

test('ten corners: the outline lies on the photo’s edges, after saving and opening again too', async () => {
  await choose('window.jpg')
  await press('toggle-reference-points')
  await said('reference-point-status', 'Минимум 4 разные точки')
  const { corners } = await readShot('window.jpg')
  expect(corners.size).toBe(10)
  for (const corner of corners.keys()) await click('window.jpg', corner)
  await press('solve-reference-camera')
  await said('reference-point-status', 'Камера рассчитана по 10 точкам')
  expect(await cameraText()).toMatch(ENDS_WITHOUT_DOUBT)
  expect(Math.max(...(await ceilingErrors('window.jpg')))).toBeLessThan(3)

  await press('save-project')
  await said('project-status', 'Проект сохранён')
  // Measured again because saving must not move the lines.
  expect(Math.max(...(await ceilingErrors('window.jpg')))).toBeLessThan(3)

  // The reload drops everything the page had in memory, so the outline found after this can only
  // come from what was saved.
  await openProject()
  await choose('window.jpg')
  await press('toggle-photo-overlay')
  await said('project-photo-status', 'Совмещение активно')
  // The overlay opens with a view that is far off. Without this check, the good fit below could
  // not be credited to applying the saved alignment.
  expect(Math.max(...(await ceilingErrors('window.jpg')))).toBeGreaterThan(50)
  await press('apply-photo-alignment')
  expect(Math.max(...(await ceilingErrors('window.jpg')))).toBeLessThan(3)
})

test('a point that is to be clicked anew stays chosen, whatever the page draws meanwhile', async () => {
  await press('toggle-reference-points')
  const target = page.locator('#reference-point-target')
  await target.selectOption('ceiling-corner-1')
  // Editing the name makes the page update itself while a point is chosen; the two frames give a
  // reset of the list time to show.
  await page.locator('#project-name').fill('Студия у парка')
  await frames()
  expect(await target.inputValue()).toBe('ceiling-corner-1')
})

test('a wrong click shows by the longest line', async () => {
  // This corner is already among the ten, so the click replaces its point, and the count of lines
  // below stays at 10.
  await click('window.jpg', 'opening-window-tl', { beside: 40 })
  await frames()
  const lengths = await page.evaluate(
    (color) =>
      window.drawn
        .filter((path) => path.color === color)
        .map(({ places: [from, to] }) =>
          from && to ? Math.hypot(from[0] - to[0], from[1] - to[1]) : 0,
        ),
    CLICK_ERROR,
  )
  // One line runs from a click to where the camera puts that point. The miss of 40 pixels must
  // stay with its own line (over 35) and not spread to the other nine (under 3).
  expect(lengths).toHaveLength(10)
  expect(lengths.at(-1)).toBeGreaterThan(35) // The corrected point is the last one.
  expect(Math.max(...lengths.slice(0, -1))).toBeLessThan(3)
})

test('a click that is taken back is for the same point again, unless another was chosen since', async () => {
  const target = page.locator('#reference-point-target')
  const status = page.locator('#reference-point-status')
  // Both corners are marked already and are only clicked anew, which is why the count stays at 10.
  // Taking back then goes from the newest click to the older one: first the window's corner, then
  // the ceiling's.
  await click('window.jpg', 'ceiling-corner-1')
  await click('window.jpg', 'opening-window-tl')
  expect(await status.textContent()).toContain('Отмечено точек: 10.')
  await press('undo-reference-point')
  expect(await target.inputValue()).toMatch(/^opening-.*-tl$/)
  expect(await status.textContent()).toBe('')
  await press('undo-reference-point')
  expect(await target.inputValue()).toBe('ceiling-corner-1')
  // The choice made by hand comes after the last undo, so the next undo takes back a point but
  // must leave the choice alone.
  await target.selectOption('ceiling-corner-2')
  await press('undo-reference-point')
  expect(await target.inputValue()).toBe('ceiling-corner-2')
})

test('while a slider moves only the lines are drawn, once for each frame', async () => {
  // The loop runs wholly inside the page. Steps sent one by one from the test would let further
  // frames pass between them, and drawings could no longer be matched to steps.
  const { drawings, rendered } = await page.evaluate(async () => {
    const canvas = document.querySelector<HTMLCanvasElement>('#three-d-scene > canvas')
    const slider = document.querySelector<HTMLInputElement>('#photo-camera-fov')
    if (!canvas || !slider) throw new Error('The page has no scene.')
    // The scene's canvas carries a frame counter in its data. If it is the same after the loop,
    // the room itself was not rendered, only the lines above it.
    const before = canvas.dataset.frames
    window.drawings = 0
    for (let step = 0; step < 30; step += 1) {
      slider.value = String(40 + step)
      // The event is handled at once, so a frame the page requests for it is queued before the one
      // awaited next. Thirty values, 40 to 69, thus give thirty drawings if each is drawn once.
      slider.dispatchEvent(new Event('input', { bubbles: true }))
      await new Promise((resolve) => requestAnimationFrame(resolve))
    }
    return { drawings: window.drawings, rendered: canvas.dataset.frames !== before }
  })
  expect(rendered).toBe(false)
  expect(drawings).toBe(30)
})

test('four exact clicks are enough, three are not', async () => {
  await choose('entrance.jpg')
  await press('toggle-reference-points')
  const corners = ['opening-entrance-tl', 'opening-entrance-tr', 'opening-entrance-bl']
  for (const corner of corners)
    await click('entrance.jpg', corner, { isExact: true, isDouble: true })
  await press('solve-reference-camera')
  // The refusal names 3 points, which also shows that the double clicks marked no corner beyond
  // their own.
  await said('reference-point-status', 'Нужно минимум 4 разные точки, отмечено 3.')
  await click('entrance.jpg', 'opening-entrance-br', { isExact: true })
  await press('solve-reference-camera')
  await said('reference-point-status', 'Камера рассчитана по 4 точкам')
  // All on one wall: with less exact clicks, another lens from another place would show them the same.
  expect(await cameraText()).toContain('«Сохранить проект». Все точки одинаково далеки от камеры: ')
  // Stricter than the limit of 3 elsewhere, since exact clicks carry no rounding.
  expect(Math.max(...(await ceilingErrors('entrance.jpg')))).toBeLessThan(1)
})

test('a photo of the guided walk needs two clicks', async () => {
  await choose('walk.jpg')
  await press('toggle-reference-points')
  await said('reference-point-status', 'Минимум 2 разные точки')
  const [first] = await page.locator('#reference-point-target option').allTextContents()
  // Corners are counted from 0 but lettered from A, so B is ceiling-corner-1.
  expect(first).toBe('Подсказка: Потолок, угол B')
  expect(await page.locator('#reference-point-target').inputValue()).toBe('ceiling-corner-1')
  // The ceiling's corners, by which the outline is judged, are left out.
  for (const corner of ['opening-window-tr', 'opening-balcony-tl'])
    await click('walk.jpg', corner, { isExact: true })
  await press('solve-reference-camera')
  await said('reference-point-status', 'Камера рассчитана по 2 точкам')
  // These are on one wall, too, but the phone knew its lens.
  expect(await cameraText()).toMatch(ENDS_WITHOUT_DOUBT)
  expect(Math.max(...(await ceilingErrors('walk.jpg')))).toBeLessThan(3)
})

test('a region to protect is outlined, counted and taken away', async () => {
  await press('toggle-protection-mask')
  await said('project-photo-status', 'Кликайте по контуру')
  const { x, y, left, top } = await shownPhoto('walk.jpg')
  const clickAt = (right: number, down: number) =>
    page.mouse.click(x + left + right, y + top + down)
  // Were this click counted, the two that follow would make three points and the region would be
  // finished instead of refused.
  await clickAt(-20, 50) // This click falls beside the photo.
  await clickAt(50, 50)
  await clickAt(150, 50)
  await press('finish-protection-mask-region')
  await said('project-photo-status', 'Нужно минимум 3 точки для области.')
  // Two clicks on one place must add a single point, hence 3 and not 4 below.
  await pressTwice(page, { x: x + left + 100, y: y + top + 150 })
  await press('finish-protection-mask-region')
  const list = page.locator('#protection-mask-list')
  expect(await list.textContent()).toContain('Область 1 · 3 точек')
  await list.getByTitle('Удалить область').click()
  expect(await list.textContent()).toContain('не отмечены')

  // A quick finger outlines something small.
  for (const aside of [0, 12, 24]) await page.touchscreen.tap(x + left + 50 + aside, y + top + 50)
  // The taps lie 12 pixels apart and follow each other quickly, yet they count as three points.
  // Only a repeat on the same place, as above, is taken as one.
  await press('finish-protection-mask-region')
  expect(await list.textContent()).toContain('Область 1 · 3 точек')
  await list.getByTitle('Удалить область').click()
})

test('on a laptop a narrow photo has its legend, too', async () => {
  const scene = page.locator('#three-d-scene')
  // The inline width outranks the added style sheet; removing it at the end brings the 900 pixels
  // back for the following tests.
  await scene.evaluate((box) => box.style.setProperty('width', '500px'))
  // The overlay follows the new size later. Read too early, the words could still be those of the
  // wide drawing.
  await page.waitForFunction(
    () => document.querySelector<HTMLCanvasElement>('.photo-alignment-overlay')?.width === 500,
  )
  expect(await page.evaluate(() => window.written)).toContain('Бирюзовый — контур потолка')
  await scene.evaluate((box) => box.style.removeProperty('width'))
})

test('a camera that points have found is replaced only after a question', async () => {
  await choose('entrance.jpg')
  const questions: string[] = []
  // The handler must be there before the press, since Playwright dismisses a dialog that has no
  // listener. It answers one question only, so the second press needs its own.
  page.once('dialog', (question) => {
    questions.push(question.message())
    void question.dismiss()
  })
  await press('save-photo-alignment')
  await press('toggle-reference-points') // The button opens the photo, with the points that led to its camera.
  await said('reference-point-status', 'Минимум 4 разные точки')
  // All four points are still listed: saying no to the question left them alone.
  expect(await page.locator('#reference-point-list b').count()).toBe(4)
  page.once('dialog', (question) => {
    questions.push(question.message())
    void question.accept()
  })
  await press('save-photo-alignment')
  await said('project-photo-status', 'Ракурс сохранён в черновике.')
  const question = expect.stringContaining('Точки пропадут.')
  expect(questions).toEqual([question, question])
  await choose('walk.jpg')
})

test('a photo that was removed without an answer goes at the next try', async () => {
  await page
    .locator('#project-photo-files')
    .setInputFiles([{ name: 'one.jpg', mimeType: 'image/jpeg', buffer: photoFile('entrance.jpg') }])
  await press('upload-project-photos')
  await said('project-photo-status', 'Добавлено фото: 4.')
  const remove = () => page.getByRole('button', { name: 'Убрать', exact: true }).last().click()
  await page.route('**/photos/*', async (route) => {
    // The service carries out the removal, then the answer is dropped. At the next try the photo
    // is already gone there, and the page must take that as done.
    await route.fetch()
    await route.abort()
  })
  await remove()
  await said('project-photo-status', 'Не удалось связаться с сервером.')
  await page.unroute('**/photos/*')
  await remove()
  await said('project-photo-status', 'Осталось фото: 3.')
  errors.length = 0 // The browser reports each refused request as an error.
})

test('another photo chosen while one is loading gets nothing of it', async () => {
  const scene = page.locator('#three-d-scene')
  await choose('entrance.jpg')
  const letGo = await holdRequests(page, '**/preview')
  await page.locator('#photo-render-source').selectOption({ index: PHOTO_NUMBERS['window.jpg'] })
  await press('toggle-photo-overlay')
  // Requests from now on pass freely, while the one for the window's photo stays held. So the
  // photo chosen last loads first, and the older one arrives late.
  await page.unroute('**/preview')
  await choose('walk.jpg')
  // The wait starts before the request is let go; otherwise the answer could be over before anyone
  // listens.
  const late = page.waitForResponse('**/preview')
  letGo()
  await (await late).finished()
  // Nothing is meant to happen, so there is no sign to wait for. The frames give the late picture
  // time to do harm if it could.
  await frames(20)
  expect(await scene.getAttribute('class')).not.toContain('is-photo-alignment')
  expect(await page.locator('#project-photo-status').textContent()).not.toMatch(/совмещен/i)
  expect(await page.locator('#photo-render-source-note').textContent()).toContain('фото 1')

  // The photo goes with its project, and the next one begins with its own view.
  await press('toggle-photo-overlay')
  await page.locator('#three-d-scene.is-photo-alignment').waitFor()
  page.once('dialog', (question) => void question.accept())
  await press('new-project')
  expect(await scene.getAttribute('class')).not.toContain('is-photo-alignment')
  expect(await page.locator('#project-photo-list').textContent()).toBe('Фото пока не добавлены.')
  expect(await page.locator('#photo-render-source-preview').isVisible()).toBe(false)
})
