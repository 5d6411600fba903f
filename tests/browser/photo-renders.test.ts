// The designed ceiling on photos of the real room: it lies where the room's is, an order is carried out
// once whatever the connection does, and what belongs to one photo never lands on another.

import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { projectPoint, viewOf } from '../../src/core/camera-solve/projection.ts'
import type { Point3 } from '../../src/core/catalog-model/types.ts'
import type { ThreeDProject } from '../../src/core/three-d-project/types.ts'
import { FIRST_PAUSE_MS } from '../../src/widgets/ask-again.ts'
import { photoFile, readShot } from '../photos/marks.ts'
import { workWithoutEstimates } from './editor-page.ts'
import { holdRequests, MODULE, openPage, signIn, useSite } from './site.ts'

declare global {
  interface Window {
    /** Graphics contexts that the page has not given back. */
    heldContexts(): number
    /** Pictures that the page keeps in the browser's memory. */
    heldPictures(): number
  }
}

const site = useSite()
const PROJECTS = '/api/admin/three-d-projects'
const LINE = '#project-photo-status'
/** The photos are small, since there is no graphics card. */
const PHOTO_WIDTH = 400
/**
 * Repeated so that a leak adds up: one context kept for each frame would end three above the
 * start.
 */
const FRAMES = 3

let page: Page
let errors: string[]
/**
 * Replaced by the service's answer after each change made here. The page keeps its own copy and
 * learns nothing of these changes.
 */
let project: ThreeDProject
let photos: Record<'window' | 'entrance', string>

// countHeld must be registered before the page loads, or contexts made at the start would go
// uncounted. The project comes first, too, because its id is part of the address.
beforeAll(async () => {
  const opened = await openPage(site, site.blank, {
    viewport: { width: 420, height: 640 },
  })
  ;({ page, errors } = opened)
  await signIn(site, opened.context, 'owner')
  await workWithoutEstimates(page)
  await page.addInitScript(countHeld)
  await addProject()
  await page.goto(`${site.web}/three-d.html?module=${MODULE}&project=${project.id}`)
  await page.locator('#project-status', { hasText: 'Открыт' }).waitFor({ state: 'attached' })
  await page.locator('#controls-photos > summary').click()
  await page.locator('#controls-photo-render > summary').click()
})

// Errors are dropped, not checked, since several tests cut requests off on purpose. The first
// test, which cuts none, checks them itself.
beforeEach(() => {
  errors.length = 0
})

function countHeld() {
  // A canvas hands out the same context at repeated calls, and the set counts it once. It also
  // keeps a hold on the context, so garbage collection cannot lower the number: only a context
  // that was really given up counts as lost.
  const contexts = new Set<WebGL2RenderingContext>()
  const { getContext } = HTMLCanvasElement.prototype
  HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, ...args: [string]) {
    const context = getContext.apply(this, args)
    if (context instanceof WebGL2RenderingContext) contexts.add(context)
    return context
  } as typeof getContext
  window.heldContexts = () => [...contexts].filter((context) => !context.isContextLost()).length
  const pictures = new Set<string>()
  const { createObjectURL, revokeObjectURL } = URL
  URL.createObjectURL = (file) => {
    // An address counts as held until it is revoked, whether or not an image still shows it.
    const address = createObjectURL(file)
    pictures.add(address)
    return address
  }
  URL.revokeObjectURL = (address) => {
    pictures.delete(address)
    revokeObjectURL(address)
  }
  window.heldPictures = () => pictures.size
}

async function ask(method: string, path: string, data?: object) {
  // These requests share the browser's cookies, so they are signed in as the owner, and they
  // bypass the routes set on the page: a held or aborted address still answers here.
  const answer = await page.request.fetch(`${site.web}${path}`, { method, data })
  return answer.json()
}

/** The measured room as somebody's own drawing, so that its walls may move. */
async function addProject() {
  const { projects } = await ask('GET', `${PROJECTS}?module=${MODULE}`)
  // Only the contour and the height are taken over, so the new project has no tie to the source of
  // the first one.
  const { contour, height } = projects[0]
  const design = { contour, height, name: 'Студия', material: 'matte', spots: 4, led: false }
  const made = await ask('POST', PROJECTS, { moduleKey: MODULE, project: design })
  const path = `${PROJECTS}/${made.project.id}`
  // One after the other, not at once: the names are read below by their order in the project, the
  // window's photo first.
  for (const name of ['window.jpg', 'entrance.jpg'] as const) {
    const photo = await sharp(photoFile(name)).resize(PHOTO_WIDTH).jpeg().toBuffer()
    const imageDataUrl = `data:image/jpeg;base64,${photo.toString('base64')}`
    ;({ project } = await ask('POST', `${path}/photos`, { imageDataUrl }))
  }
  const [window = '', entrance = ''] = project.referencePhotos.map(({ filename }) => filename)
  photos = { window, entrance }
  // The cameras come from the marks, so both photos are aligned without a single click.
  const photoAlignments = [
    { sourceFilename: window, camera: (await readShot('window.jpg')).camera },
    { sourceFilename: entrance, camera: (await readShot('entrance.jpg')).camera },
  ]
  await save({ photoAlignments })
}

/** Saves the project as a colleague would, in a page of their own. */
async function save(changes: Partial<ThreeDProject>) {
  // The stored state is read just before writing, so the expected revision is the current one and
  // the save goes through. The page is left with an older revision, which the test of a
  // colleague's save relies on.
  const stored = await storedProject()
  const { revision: expectedRevision } = stored
  const body = { moduleKey: MODULE, expectedRevision, project: { ...stored, ...changes } }
  ;({ project } = await ask('PUT', `${PROJECTS}/${project.id}`, body))
}

async function storedProject(): Promise<ThreeDProject> {
  const { projects } = await ask('GET', `${PROJECTS}?module=${MODULE}`)
  return projects.find(({ id }: ThreeDProject) => id === project.id)
}

const said = (text: string) => page.locator(LINE, { hasText: text }).waitFor({ state: 'attached' })
const choose = (name: keyof typeof photos) =>
  page.locator('#photo-render-source').selectOption(photos[name])
const makeFrame = () => page.locator('#create-measured-overlay').click()
const frames = () => page.locator('#measurement-overlay-list .photo-render-result')
const order = () => page.locator('#create-photo-render').click()

test('a frame changes the photo where the ceiling is, and nowhere else', async () => {
  await choose('window')
  await makeFrame()
  await said('Проверочный кадр готов и сохранён.')
  const [frame] = (await storedProject()).measurementOverlays ?? []
  const path = `${site.web}${PROJECTS}/${project.id}`
  // Both pictures are decoded to plain RGB. Their files may differ in format or have an alpha
  // channel, while the comparison below needs exactly three bytes for each pixel.
  const read = async (address: string) =>
    sharp(await (await page.request.get(`${path}/${address}`)).body())
      .removeAlpha()
      .raw()
      .toBuffer({ resolveWithObject: true })
  const before = await read(`photos/${photos.window}/preview`)
  const after = await read(`measurement-overlays/${frame?.id}/image`)
  const { width, height } = after.info
  expect([width, height]).toEqual([PHOTO_WIDTH, 300])

  const view = viewOf((await readShot('window.jpg')).camera, width / height)
  const isChanged = (point: Point3) => {
    const { x, y } = projectPoint(view, point)
    // Projected places run from -1 to 1 with y pointing up, while rows count downwards. In the
    // picture of 400 by 300, (0, 0) becomes column 200, row 150, and y = 1 becomes row 0.
    const [column, row] = [((x + 1) / 2) * width, ((1 - y) / 2) * height].map(Math.round)
    // Rows lie one after the other: column 200 in row 150 starts at byte (150 * 400 + 200) * 3 =
    // 180600.
    const at = ((row ?? 0) * width + (column ?? 0)) * 3
    return !before.data.subarray(at, at + 3).equals(after.data.subarray(at, at + 3))
  }
  // The wall from the second corner to the third; its middle is the place that is tested.
  const [, from, to] = project.contour
  if (!from || !to) throw new Error('The demo room has lost its corners.')
  const [x, z] = [(from.x + to.x) / 2, (from.z + to.z) / 2]
  const onWall = (below: number) => isChanged({ x, y: project.height - below, z })
  // Going down the wall from the ceiling, 0.04 is covered by the new ceiling, while 0.12 and 1
  // keep the photo's pixels byte for byte.
  expect([onWall(0.04), onWall(0.12), onWall(1)]).toEqual([true, false, false])
  expect(errors).toEqual([])
})

test('an order whose answer got lost is not carried out twice', async () => {
  const orders: Record<string, string>[] = []
  await page.route('**/photo-renders', async (route) => {
    orders.push(route.request().postDataJSON())
    // The first order is carried out by the service but its answer is dropped; later ones pass
    // untouched.
    if (orders.length > 1) return route.continue()
    await route.fetch()
    await route.abort()
  })
  await page.getByRole('button', { name: 'Использовать для варианта' }).click()
  await order()
  await said('Не удалось связаться с сервером.')
  await order()
  await said('Этот вариант уже был создан по предыдущей попытке')
  // The repeated order is equal down to its requestId, by which it can be known as the same. The
  // single stored render then shows that no second one was made.
  expect(orders[1]).toEqual(orders[0])
  expect((await storedProject()).photoRenders).toHaveLength(1)

  await page.getByRole('button', { name: 'Сравнить с оригиналом' }).click()
  const compared = page.locator('.photo-render-compare__column img')
  // An image element exists before its picture has arrived; a natural width above 0 shows that it
  // has loaded.
  await page.waitForFunction(
    () =>
      [...document.querySelectorAll<HTMLImageElement>('.photo-render-compare__column img')].filter(
        ({ naturalWidth }) => naturalWidth > 0,
      ).length === 3,
  )
  expect(await compared.count()).toBe(3)
  await page.getByRole('button', { name: 'Выбрать для клиента' }).click()
  await said('Вариант выбран для клиентской версии.')

  // A ready ceiling makes another order, without the chosen frame, which shows another light.
  await page.locator('#photo-render-ceiling').selectOption('classic')
  await order()
  await said('Вариант готов.')
  await page.unroute('**/photo-renders')
  expect(orders[2]).toMatchObject({ ceilingPresetId: 'classic' })
  expect(orders[2]).not.toHaveProperty('overlayId')
  expect(orders[2]?.requestId).not.toBe(orders[0]?.requestId)
})

test('another photo chosen meanwhile gets nothing of the first one', async () => {
  const asked = page.waitForRequest('**/measurement-overlays')
  const release = await holdRequests(page, '**/measurement-overlays')
  await choose('entrance')
  await makeFrame()
  // The photo is changed only once the request is on its way, so the order surely belongs to the
  // entrance.
  await asked
  await choose('window')
  release()
  // The button is enabled again when the held order is over. Earlier, the checks below would pass
  // just because nothing had arrived yet.
  await page.locator('#create-measured-overlay:enabled').waitFor()
  await page.unroute('**/measurement-overlays')
  // This is the window's own frame from the first test. The new one shows up under the entrance,
  // and the stored list has both, each with its own photo.
  expect(await frames().count()).toBe(1)
  expect(await page.locator(LINE).textContent()).toBe('')
  await choose('entrance')
  expect(await frames().count()).toBe(1)
  const { measurementOverlays = [] } = await storedProject()
  expect(measurementOverlays.map(({ sourceFilename }) => sourceFilename)).toEqual([
    photos.window,
    photos.entrance,
  ])
})

test('a frame whose picture was lost on the way gets it by itself', async () => {
  // With Playwright's clock in the page, the pause before the next try can be skipped instead of
  // waited for.
  await page.clock.install()
  const pictures = '**/measurement-overlays/*/image'
  // Only the first request for a picture is cut off, so the page's own second try succeeds.
  await page.route(pictures, (route) => route.abort(), { times: 1 })
  await frames().getByRole('button', { name: 'Удалить' }).click()
  await frames().waitFor({ state: 'detached' })
  await makeFrame()
  const lost = frames().filter({ hasText: 'не удалось загрузить' })
  await lost.waitFor()
  await page.clock.fastForward(FIRST_PAUSE_MS)
  await lost.waitFor({ state: 'detached' })
  expect(await frames().locator('img[src]').count()).toBe(1)
})

test('frames that were thrown away leave no graphics context and no picture behind', async () => {
  const held = () => page.evaluate(() => [window.heldContexts(), window.heldPictures()])
  await frames().getByRole('button', { name: 'Удалить' }).click()
  await frames().waitFor({ state: 'detached' })
  // Counted after the last frame is gone, so the start holds only what the page keeps for itself:
  // one context, as the last check says.
  const before = await held()
  // A changed photo view has raised the project's version without the page's knowledge: that is nobody's other design.
  await ask('PUT', `${PROJECTS}/${project.id}/photos/${photos.entrance}/view`, { view: null })
  for (let count = 0; count < FRAMES; count += 1) {
    await makeFrame()
    // The picture must be in the page before its frame is deleted; otherwise the round would not
    // test that it is released.
    await frames().locator('img[src]').waitFor()
    await page.locator('#create-measured-overlay:enabled').waitFor()
    await frames().getByRole('button', { name: 'Удалить' }).click()
    await frames().waitFor({ state: 'detached' })
  }
  expect(await held()).toEqual(before)
  expect(before[0]).toBe(1)
})

test('a frame of another measure says so and cannot be used; a colleague’s save is not passed over', async () => {
  await choose('window')
  await page.getByRole('button', { name: 'Использовать для варианта' }).click()
  await page.locator('#controls-room').evaluate((section: HTMLDetailsElement) => {
    section.open = true
  })
  await page.locator('#room-height').fill('2.5')
  // The event is sent straight to the button, without Playwright's wait for it to be visible,
  // which this narrow page may not grant.
  await page.locator('#save-project').dispatchEvent('click')
  await page
    .locator('#project-status', { hasText: 'Проект сохранён' })
    .waitFor({ state: 'attached' })
  // The frame was made with the old height, so the new one makes it outdated although its picture
  // is unchanged.
  expect(await frames().innerText()).toContain('устарел, замер изменился')
  expect(await frames().getByRole('button', { name: 'Использовать' }).isDisabled()).toBe(true)

  // This changes the design itself, not just a photo's view as in the test before, so the page
  // must refuse the frame instead of building on its older state. The count stays at the one
  // outdated frame.
  await save({ material: 'glossy' })
  await choose('window')
  await makeFrame()
  await said('Проект изменён в другом месте.')
  expect(await frames().count()).toBe(1)
})

test('a picture that comes after its project was left is not shown in the next one', async () => {
  const release = await holdRequests(page, '**/photo-renders')
  const asked = page.waitForRequest('**/photo-renders')
  await order()
  await asked
  await page.locator('#new-project').dispatchEvent('click')
  // Both waits begin before the release, so neither the answer nor the page's closing request can
  // slip by unseen.
  const answered = page.waitForResponse('**/photo-renders')
  const refreshed = page.waitForRequest('**/api/modules/*') // The page makes this request last of all.
  release()
  // The order did succeed; the empty list below is thus not owed to a failure.
  expect((await answered).status()).toBe(200)
  await refreshed
  expect(await page.locator('#photo-render-results .photo-render-result').count()).toBe(0)
  expect(await page.locator(LINE).textContent()).toBe('')
})
