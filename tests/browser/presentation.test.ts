// What an employee shows of a 3D project: pictures, the printed sheet, and a version for the client. A
// version is there for its client whole, or not at all.

import { buffer } from 'node:stream/consumers'
import type { BrowserContext, Page, Route } from 'playwright-core'
import sharp from 'sharp'
import { beforeAll, expect, test } from 'vitest'
import type { ThreeDProject } from '../../src/core/three-d-project/types.ts'
import { countFrames, stillness } from './drawn-room.ts'
import { workWithoutEstimates } from './editor-page.ts'
import { MODULE, openPage, PHONE, signIn, useSite } from './site.ts'

const site = useSite()
const PROJECTS = '/api/admin/three-d-projects'
const RENDERS = '**/api/admin/three-d-releases/*/renders'

let page: Page
let context: BrowserContext
/**
 * The tests share this list. A test that checks it empties it with splice(0), so errors it
 * expected are not held against the next one.
 */
let errors: string[]
/**
 * Read once during the setup and not again: the tests compare the page with this name and
 * revision, and build a colleague's edit from it.
 */
let project: ThreeDProject

// Each picture costs seconds without a graphics card: one page serves the whole file.
beforeAll(async () => {
  const screen = { viewport: { width: 420, height: 640 }, deviceScaleFactor: 2 }
  ;({ page, context, errors } = await openPage(site, site.blank, screen))
  // Requests made through the context share its cookies, so signing in has to come before the
  // projects are listed. openEditor() in turn needs the id out of that list.
  await signIn(site, context, 'owner')
  ;[project] = await storedProjects()
  await workWithoutEstimates(page)
  await countFrames(page)
  await openEditor()
})

async function openEditor() {
  await page.goto(`${site.web}/three-d.html?module=${MODULE}&project=${project.id}`)
  await said('project-status', 'Открыт проект')
  // Notices would pass by themselves, but no test here waits for that.
  await page.addStyleTag({ content: '.ui-notices { display: none }' })
  await page.getByText('Презентация для клиента').click()
}

async function storedProjects() {
  const answer = await context.request.get(`${site.web}${PROJECTS}?module=${MODULE}`)
  return (await answer.json()).projects
}

/**
 * The text need only be a part of the line, and the line need only be in the document, so one that
 * is out of sight counts too.
 */
const said = (line: string, text: string) =>
  page.locator(`#${line}`, { hasText: text }).waitFor({ state: 'attached' })
const press = (name: string) => page.getByRole('button', { name }).click()
const isLocked = () => page.locator('.three-d-panel').evaluate((panel: HTMLElement) => panel.inert)

/** What the scene shows, once it stands still. */
async function shownRoom(): Promise<string> {
  // The callers compare these strings for equality, so a frame taken while the scene still moves
  // would make them fail.
  await stillness(page)
  return page.evaluate(
    () => document.querySelector<HTMLCanvasElement>('#three-d-scene canvas')?.toDataURL() ?? '',
  )
}

async function download(button: string) {
  // The wait has to begin before the press, or a quick download could start unnoticed. The size is
  // then read from the bytes of the file itself.
  const [file] = await Promise.all([page.waitForEvent('download'), press(button)])
  const { width, height } = await sharp(await buffer(await file.createReadStream())).metadata()
  return { name: file.suggestedFilename(), size: [width, height] }
}

test('pictures are taken in full size, and leave the scene as it was, also when they fail', async () => {
  const before = await shownRoom()
  const box = await page.locator('#three-d-scene').boundingBox()
  // The snapshot follows the screen: at a scale factor of 2 each CSS pixel gives two. The height
  // is rounded before it is doubled, so 300.4 gives 300 and then 600, not 601.
  expect(await download('Скачать снимок')).toEqual({
    name: 'студия-вера-нестерова-3d.png',
    size: [2 * (box?.width ?? 0), 2 * Math.round(box?.height ?? 0)],
  })
  // Unlike the snapshot, these views have a fixed size, whatever the viewport and its scale.
  for (const [button, view] of [
    ['Скачать общий вид', 'общий-вид'],
    ['Скачать потолок', 'потолок'],
    ['Скачать деталь', 'деталь'],
  ] as const)
    expect(await download(button)).toEqual({
      name: `проект-потолка-${view}.png`,
      size: [1600, 1000],
    })
  expect(await shownRoom()).toBe(before)

  await page.evaluate(() => {
    const { toBlob } = HTMLCanvasElement.prototype
    HTMLCanvasElement.prototype.toBlob = () => {
      HTMLCanvasElement.prototype.toBlob = toBlob
      throw new Error('Out of memory')
    }
  })
  await press('Скачать потолок')
  await said('object-status', 'Не удалось подготовить кадр.')
  expect(await isLocked()).toBe(false)
  expect(await shownRoom()).toBe(before)
  expect(errors.splice(0)).toEqual([expect.stringContaining('Out of memory')])
})

/** How many sheets of paper a printed page takes. */
async function sheetsOf(printed: Page) {
  // In latin1 each byte becomes one character, so the binary parts of the PDF cannot upset the
  // search.
  const paper = (await printed.pdf({ preferCSSPageSize: true })).toString('latin1')
  // The \b leaves out "/Type /Pages", the node that holds the pages together. With no match the
  // result is undefined, which equals no expected count.
  return paper.match(/\/Type \/Page\b/g)?.length
}

test('the sheet stands on one page of A4, whatever the project is called', async () => {
  const name = page.locator('#project-name')
  // A value set by script fires no event, so the page would not notice the new name without this
  // one.
  await name.evaluate((field: HTMLInputElement) => {
    field.value = '<b>Зал</b> & "кухня"'
    field.dispatchEvent(new Event('input'))
  })
  const [sheet] = await Promise.all([page.waitForEvent('popup'), press('Открыть лист проекта')])
  const heading = sheet.getByRole('heading', { name: '<b>Зал</b> & "кухня"' })
  await heading.waitFor()
  expect(await sheet.title()).toBe('<b>Зал</b> & "кухня"')
  const picture = sheet.getByAltText('3D-визуализация комнаты')
  expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1400)
  expect(await sheetsOf(sheet)).toBe(1)
  await sheet.setViewportSize(PHONE.viewport)
  expect((await heading.boundingBox())?.height).toBeLessThan(40) // on one line
  await sheet.close()

  await press('Зафиксировать версию')
  await said('project-status', 'Сначала сохраните текущие правки')
  // With the stored name back there is no edit left to save. The next test publishes from this
  // same page and would otherwise be refused like the press above.
  await name.evaluate((field: HTMLInputElement, stored) => {
    field.value = stored
    field.dispatchEvent(new Event('input'))
  }, project.name)
})

/** The public address of a new version, out of the answer to the request for it. */
async function publicAddressOf(asked: Promise<{ json(): Promise<unknown> }>) {
  const { release } = (await (await asked).json()) as { release: { publicToken: string } }
  return `${site.web}/api/three-d-releases/${release.publicToken}`
}
/**
 * Call this before the press that publishes, as it only sees answers that arrive after it. The
 * pattern ends in /releases, so uploads of pictures do not match.
 */
const newVersion = () => publicAddressOf(page.waitForResponse(`**${PROJECTS}/*/releases`))
/**
 * Asked through the context and not the page, so it passes by the page's routes and still works
 * once the page is closed.
 */
const statusOf = async (address: string) => (await context.request.get(address)).status()
const shownLinks = () =>
  page.locator('#controls-presentation a:visible').evaluateAll((links) => links.map(({ id }) => id))

test('a version opens for its client with its last picture, and is one however often answers are lost', async () => {
  await page.getByLabel('Без AI-визуализации').check()
  const publish = () => press('Зафиксировать версию')
  const kinds: string[] = []
  // Kinds are noted first, so the count starts at 1. The first attempt ends at request 2, which
  // never reaches the server. The second sends 3, 4 and 5 and loses the last answer. The third
  // sends 6 to 8, and all of them pass.
  const loseSome = async (route: Route) => {
    kinds.push(route.request().postDataJSON().kind)
    if (kinds.length === 5) await route.fetch() // The fifth picture is stored, though its answer gets lost.
    return [2, 5].includes(kinds.length) ? route.abort() : route.continue()
  }
  await page.route(RENDERS, loseSome)
  const [begun] = await Promise.all([newVersion(), publish()])
  await said('project-status', 'Готовим клиентские ракурсы')
  expect(await isLocked()).toBe(true)
  await said('project-status', 'Не удалось связаться с сервером')
  // One picture of three is stored by now, yet the public address has to answer as if there were
  // no version.
  expect([await isLocked(), await shownLinks(), await statusOf(begun)]).toEqual([false, [], 404])

  await publish()
  // The line still shows the failure of the first attempt. Without waiting for this text in
  // between, the next wait would be satisfied by that old message.
  await said('project-status', 'Готовим клиентские ракурсы')
  await said('project-status', 'Не удалось связаться с сервером')
  const [version] = await Promise.all([newVersion(), publish()])
  await said('project-status', 'зафиксирована с тремя ракурсами (технический план без AI)')
  const all = ['general', 'ceiling', 'detail']
  expect(kinds).toEqual(['general', 'ceiling', ...all, ...all])
  // The same address as at the first attempt: publishing again completes the version already begun
  // and does not add another.
  expect([await isLocked(), await statusOf(version), version]).toEqual([false, 200, begun])
  const links = await shownLinks()
  expect(links).toEqual([
    'release-link',
    'd2-release-link',
    'viewer-release-link',
    'viewer-passes-link',
  ])
  const token = version.split('/').at(-1)
  const viewer = page.locator('#viewer-release-link')
  expect(await viewer.getAttribute('href')).toBe(`/viewer.html?release=${token}`)
  expect(await viewer.getAttribute('data-source-revision')).toBe(String(project.revision))

  const pictures = await context.newPage()
  await pictures.goto(`${site.web}/presentation.html?release=${token}`)
  expect(await sheetsOf(pictures)).toBe(2)
  await pictures.close()

  // A colleague has saved meanwhile.
  const body = { moduleKey: MODULE, project: { ...project, led: !project.led } }
  // Saved past the page, which still holds the earlier state. Its next attempt to publish is
  // refused, and the links to the finished version must survive that.
  await context.request.put(`${site.web}${PROJECTS}/${project.id}`, { data: body })
  await publish()
  await page.locator('#project-status[data-kind="refused"]').waitFor({ state: 'attached' })
  expect([await isLocked(), await shownLinks()]).toEqual([false, links])
  // The client has chosen another ceiling than the project's.
  const { release } = await (await context.request.get(version)).json()
  const { id: variantId, name: variant, design } = release.variants[1]
  await context.request.post(`${version}/selection`, { data: { variantId, design } })
  // In the middle of an edit the page keeps its version, and the printed sheet tells of the newer one.
  const [piece] = await page.locator('#obstacle-list .three-d-row-text').all()
  await piece?.evaluate((row: HTMLElement) => row.click())
  const [sheet] = await Promise.all([page.waitForEvent('popup'), press('Открыть лист проекта')])
  await sheet.getByText('Проект изменили в другом месте.').waitFor()
  await sheet.getByText(new RegExp(`Выбор клиента: .* · ${variant}: полотно `)).waitFor()
  await sheet.close()
  // Aborted uploads and the refused attempt leave their own messages in the console. Anything else
  // in the list fails the test.
  expect(errors.splice(0).filter((error) => !/ERR_FAILED|409/.test(error))).toEqual([])
})

test('a page that is closed while it publishes leaves nothing for the client', async () => {
  await openEditor()
  await page.getByLabel('Без AI-визуализации').check()
  // The first picture has been sent by the time the second is asked for, so the page closes with
  // the version partly uploaded. The route of the test before still stands, but its count is past
  // 5 and it lets these requests through.
  const second = page.waitForRequest(
    (request) => request.url().endsWith('/renders') && request.postDataJSON().kind === 'ceiling',
  )
  const [version] = await Promise.all([newVersion(), press('Зафиксировать версию')])
  await second
  // This ends the page that all tests here share, so the test has to stay the last one.
  await page.close()
  expect(await statusOf(version)).toBe(404)
})
