// The 3D editor in a tab of its own and over the estimate page: what was changed is there again after the
// page was closed, saved or not.

import type { Frame, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { ThreeDProject } from '../../src/core/three-d-project/types.ts'
import { editorIn, leaveSceneEmpty, workWithoutEstimates } from './editor-page.ts'
import { holdRequests, MODULE, openPage, signIn, useSite } from './site.ts'

const site = useSite()
/** Without a graphics card each pixel of the room costs time. */
const SMALL = { viewport: { width: 420, height: 640 } }
const PROJECTS = '/api/admin/three-d-projects'

async function openSignedIn() {
  const opened = await openPage(site, site.blank, SMALL)
  await signIn(site, opened.context, 'owner')
  return opened
}

/** The stored projects, the newest first. */
async function storedProjects(page: Page) {
  // `page.request` shares its cookies with the browser context, so this asks as the employee who
  // was signed in there.
  const answer = await page.request.get(`${site.web}${PROJECTS}?module=${MODULE}`)
  return (await answer.json()).projects
}

/** Agrees to all of the browser's own questions, and answers their texts as they come. */
function agreeToAll(page: Page): string[] {
  // The caller gets this array while it is still empty, and the listener goes on filling it. Read
  // it only after the step that should have asked.
  const questions: string[] = []
  page.on('dialog', (question) => {
    questions.push(question.message())
    void question.accept()
  })
  return questions
}

/**
 * Waits until the text is in the status element, whether or not that is visible, since the status
 * may sit in a closed part of the screen. It takes a page or a frame because the editor runs both
 * alone and inside the estimate page.
 */
const said = (view: Page | Frame, text: string | RegExp) =>
  view.locator('#project-status', { hasText: text }).waitFor({ state: 'attached' })

test('alone: a new project is saved, opened again by its link, and saved as its next version', async () => {
  const { page, errors } = await openSignedIn()
  await workWithoutEstimates(page)
  await page.goto(`${site.web}/three-d.html?module=${MODULE}`)
  await page.locator('#three-d-scene canvas').waitFor()
  await page.getByLabel('Покрытие').selectOption('Белый глянцевый')
  await page.getByText('Мебель и конструкции').click()
  await page.getByRole('button', { name: 'Добавить предмет' }).click()
  await page.getByText('Проекты и сохранение').click()
  await page.getByLabel('Название проекта').fill('Кухня у окна')
  await page.getByRole('button', { name: 'Сохранить проект' }).click()
  await said(page, 'Проект сохранён · версия 1.')

  // The newest project comes first, so this is the one just saved. Its id is needed for the link.
  const [{ id }] = await storedProjects(page)
  await page.goto(`${site.web}/three-d.html?module=${MODULE}&project=${id}`)
  await said(page, 'Открыт проект «Кухня у окна».')
  // The option was chosen by its label, but `inputValue` gives the value behind it.
  expect(await page.getByLabel('Покрытие').inputValue()).toBe('glossy')
  expect(await page.locator('#obstacle-list').textContent()).toContain('Шкаф')
  await page.getByText('Проекты и сохранение').click()
  await page.getByLabel('Название проекта').fill('Кухня')
  await page.getByRole('button', { name: 'Сохранить проект' }).click()
  await said(page, 'Проект сохранён · версия 2.')
  // The same id with revision 2 shows that the second save changed the stored project and did not
  // add another.
  expect((await storedProjects(page))[0]).toMatchObject({ id, name: 'Кухня', revision: 2 })
  expect(errors).toEqual([])
})

// The editor is opened three times. The first visit ends with a new name that is only typed, the
// second restores it and fails to save it, and the third restores it again and saves it. The draft
// therefore has to survive both a page that was left and a failed save.
test('over the estimate: unsaved edits outlive a closed page and a lost connection', async () => {
  const { page, context } = await openSignedIn()
  const questions = agreeToAll(page)
  const [project] = await storedProjects(page)
  const openEditor = async () => {
    await page.goto(`${site.web}/estimate.html?threeD=1&project=${project.id}`)
    const frame = await editorIn(page)
    await frame.locator('#three-d-scene canvas').waitFor()
    return frame
  }
  const expectClosed = () => page.locator('iframe').waitFor({ state: 'detached' })

  const first = await openEditor()
  await said(first, `Открыт проект «${project.name}».`)
  await first.getByLabel('Действия с 3D').click()
  await first.getByRole('button', { name: 'Сохранить проект' }).click()
  await first.getByLabel('Название проекта').fill('Зал')
  // The draft has to be in `localStorage`, under a key that ends with the project's id, before the
  // next `openEditor` leaves this page. Going on sooner could lose the typed name and make the
  // test fail by chance.
  await first.waitForFunction(
    (id) => Object.keys(localStorage).some((key) => key.endsWith(id)),
    project.id,
  )

  const second = await openEditor()
  await said(second, 'Черновик восстановлен.')
  expect(await second.locator('#project-name').inputValue()).toBe('Зал')
  // The save is held on its way so that the connection can be cut while the editor is waiting for
  // the answer. The returned function lets the request go.
  const endWait = await holdRequests(page, '**/api/admin/three-d-projects/*')
  await second.locator('#back-to-visualizer').click()
  await said(second, 'Сохраняем проект…')
  // Offline first, release second: in the other order the save could still reach the service and
  // succeed.
  await context.setOffline(true)
  endWait()
  await said(second, 'Изменения остаются в редакторе.')
  // The save has failed, and the editor has stayed open. This second step back brings the question
  // that starts with «Сохранить не»; once it is agreed to, the editor closes with the draft still
  // unsaved.
  await second.locator('#back-to-visualizer').click()
  await expectClosed()
  await context.setOffline(false)

  const third = await openEditor()
  await said(third, 'Черновик восстановлен.')
  await third.locator('#back-to-visualizer').click()
  await expectClosed()
  // `split(' ', 2)` drops everything after the second word, so «Сохранить изменения 3D…» is
  // compared as «Сохранить изменения». In order: the second opening, its two steps back, the third
  // opening and its step back. The first opening had no draft to ask about.
  expect(questions.map((question) => question.split(' ', 2).join(' '))).toEqual([
    'Восстановить несохранённые',
    'Сохранить изменения',
    'Сохранить не',
    'Восстановить несохранённые',
    'Сохранить изменения',
  ])
  // One revision more, although saving was tried twice: the try without a connection has stored
  // nothing.
  expect((await storedProjects(page))[0]).toMatchObject({
    name: 'Зал',
    revision: project.revision + 1,
  })
})

test('over all estimates: a new project asks before it goes, and edits are offered where they were left', async () => {
  const { page } = await openSignedIn()
  await leaveSceneEmpty(page)
  const questions = agreeToAll(page)
  const [{ id }] = await storedProjects(page)
  await page.goto(`${site.web}/estimate.html?threeD=1`)
  const frame = await editorIn(page)
  await frame.locator('#project-select').selectOption(id)
  // The address follows the chosen project. Waiting for it here makes sure that the new name is
  // typed into this project and not into the one before it.
  await page.waitForURL(`**project=${id}`)
  await frame.getByLabel('Название проекта').fill('Гостиная')
  await frame.getByRole('button', { name: 'Новый', exact: true }).click()
  // A new project has no id until it is saved, so the parameter leaves the address. «Гостиная» was
  // never saved and stays behind as the draft of the old project.
  await page.waitForURL((address) => !address.searchParams.has('project'))
  await frame.getByLabel('Название проекта').fill('Балкон')
  await frame.getByRole('button', { name: 'Закрыть' }).click()
  await frame.locator('#back-to-visualizer').click()
  await page.locator('iframe').waitFor({ state: 'detached' })
  expect((await storedProjects(page))[0].name).toBe('Балкон')

  await page.goto(`${site.web}/estimate.html?threeD=1`)
  const again = await editorIn(page)
  await again.locator('#project-select').selectOption(id)
  await said(again, 'Черновик восстановлен.')
  // Restoring does not use up the draft: nothing was saved since, so after the reload it is
  // offered again. That is why the list below ends with the same question twice.
  await page.reload()
  const reloaded = await editorIn(page)
  await said(reloaded, 'Черновик восстановлен.')
  expect(await reloaded.locator('#project-name').inputValue()).toBe('Гостиная')
  expect(questions.map((question) => question.split(' ', 2).join(' '))).toEqual([
    'Есть несохранённые',
    'Сохранить изменения',
    'Восстановить несохранённые',
    'Восстановить несохранённые',
  ])
})

test('whoever leaves is asked about what was changed during the save, and about photos that nobody has sent', async () => {
  const { page } = await openSignedIn()
  await leaveSceneEmpty(page)
  const questions = agreeToAll(page)
  const [{ id }] = await storedProjects(page)
  await page.goto(`${site.web}/estimate.html?threeD=1&project=${id}`)
  const frame = await editorIn(page)
  await said(frame, 'Открыт проект')
  // Sets the name by script, because `fill` would wait for the field to become visible. A value
  // set this way fires no event, so `input` is sent by hand for the editor to notice the change.
  const rename = (name: string) =>
    frame.locator('#project-name').evaluate((field: HTMLInputElement, value) => {
      field.value = value
      field.dispatchEvent(new Event('input'))
    }, name)
  await frame
    .locator('#project-photo-files')
    .setInputFiles({ name: 'a.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('a') })
  await rename('Кухня')
  await page.route(
    `**/three-d-projects/${id}`,
    async (route) => {
      // The request already carries «Кухня» when the field changes, so the stored name is out of
      // date as soon as the save ends. The route works once, and the second save passes untouched
      // with the newer name.
      await rename('Кухня-гостиная')
      await route.continue()
    },
    { times: 1 },
  )
  // One click leads to all three questions: to save, to save again what was changed meanwhile, and
  // to leave although the chosen photo has not been sent.
  await frame.locator('#back-to-visualizer').click()
  await page.locator('iframe').waitFor({ state: 'detached' })
  expect(questions.map((question) => question.split(' ', 3).join(' '))).toEqual([
    'Сохранить изменения 3D',
    'Сохранить изменения 3D',
    'Ещё не отправлено',
  ])
  expect((await storedProjects(page))[0].name).toBe('Кухня-гостиная')
})

test('whoever leaves is asked about a size that was only typed, and one that does not fit holds nobody', async () => {
  const { page } = await openSignedIn()
  await leaveSceneEmpty(page)
  const questions = agreeToAll(page)
  const project = (await storedProjects(page)).find((one: ThreeDProject) => one.roomSpec)
  // Opens the project anew, goes to the first piece in its list and types a width. `fill` leaves
  // the focus in the field, so the size is typed but not yet confirmed by leaving the field.
  const typeWidth = async (width: string) => {
    await page.goto(`${site.web}/estimate.html?threeD=1&project=${project.id}`)
    const frame = await editorIn(page)
    await said(frame, 'Открыт проект')
    await frame.getByRole('button', { name: 'Настройки помещения' }).click()
    await frame.getByRole('tab', { name: 'Комната и мебель' }).click()
    await frame.locator('#obstacle-list .three-d-row-text').first().click()
    await frame.locator('#edit-obstacle-width').fill(width)
    return frame
  }
  const stepBack = (frame: Frame) => frame.locator('#back-to-visualizer').click()
  const closed = () => page.locator('iframe').waitFor({ state: 'detached' })

  await typeWidth('0.66')
  await page.reload()
  // `splice(0)` also empties the list, so the count at the end covers only what is asked after
  // this line.
  expect(questions.splice(0)).toHaveLength(1)

  await stepBack(await typeWidth('0.77'))
  await closed()
  const [stored] = await storedProjects(page)
  // The saved project has become the newest, and the first row of the list is its first obstacle.
  // The width typed last must be there as the number 0.77.
  expect([stored.id, stored.obstacles[0].width]).toEqual([project.id, 0.77])

  const frame = await typeWidth('99')
  // The first step back is stopped by the message about the size, and the second one closes the
  // editor. A width that cannot be saved must not lock anybody in.
  await stepBack(frame)
  await said(frame, 'внутри контура комнаты')
  await stepBack(frame)
  await closed()
  expect(questions).toHaveLength(2)
})

test('whoever leaves before the measured room has come is asked nothing: no other could be saved there', async () => {
  const { page } = await openSignedIn()
  await leaveSceneEmpty(page)
  const questions = agreeToAll(page)
  const { source } = (await storedProjects(page)).find((one: ThreeDProject) => one.source)
  await page.goto(`${site.web}/estimate.html?estimate=${source.estimateId}`)
  await page.locator('.estimate-room').first().waitFor({ state: 'attached' })
  await page.evaluate((id) => window.KORVANT_ESTIMATE_MENU?.openRoom(id), source.roomId)
  await page.getByRole('tab', { name: '3D' }).click()
  // The release function is not kept, so the list of projects stays unanswered for the rest of the
  // test. Whatever is changed below is changed before the measured room is there.
  await holdRequests(page, `**${PROJECTS}?*`)
  await page.getByRole('button', { name: 'Открыть 3D', exact: true }).click()
  const frame = await editorIn(page)
  await frame.locator('#scene-cover', { hasText: 'Открываем проект…' }).waitFor()
  await frame.getByRole('button', { name: 'Настройки помещения' }).click()
  await frame.getByLabel('Покрытие').selectOption('Белый глянцевый')
  // `dispatchEvent` gives false once a listener has called `preventDefault` on a cancelable event.
  // True therefore means that the page would let itself be closed without a question.
  const mayEnd = await frame.evaluate(() =>
    dispatchEvent(new Event('beforeunload', { cancelable: true })),
  )
  expect(mayEnd).toBe(true)
  await frame.locator('#back-to-visualizer').click()
  await page.locator('iframe').waitFor({ state: 'detached' })
  expect(questions).toEqual([])
})

test('at a desk a section of the room opens beside the piece that is being edited', async () => {
  const { page } = await openSignedIn()
  await leaveSceneEmpty(page)
  // `openSignedIn` starts with a narrow window, so the size of a desk has to be set before the
  // editor opens.
  await page.setViewportSize({ width: 1366, height: 768 })
  const { id } = (await storedProjects(page)).find((one: ThreeDProject) => one.obstacles.length > 9)
  await page.goto(`${site.web}/estimate.html?threeD=1&project=${id}`)
  const frame = await editorIn(page)
  await said(frame, 'Открыт проект')
  await frame.getByRole('button', { name: 'Настройки помещения' }).click()
  await frame.getByRole('tab', { name: 'Комната и мебель' }).click()
  await frame.locator('#obstacle-list').getByText('Кресло').click()
  // Names the fields that can really be seen, in the order of this list. A field counts if it is
  // the topmost element at its own centre: one at x 100 that is 80 wide is probed at 140. If it is
  // covered or scrolled away, something else or null is found there.
  const inSight = () =>
    frame.evaluate(() =>
      ['floor-finish', 'edit-obstacle-x'].filter((id) => {
        const field = document.getElementById(id) as HTMLElement
        const { x, y, width, height } = field.getBoundingClientRect()
        return document.elementFromPoint(x + width / 2, y + height / 2) === field
      }),
    )
  await expect.poll(inSight).toEqual(['edit-obstacle-x'])
  await frame.getByText('Отделка для визуализации').click()
  // Both names are expected: opening the section must show its own field without pushing the
  // edited piece out of sight.
  await expect.poll(inSight).toEqual(['floor-finish', 'edit-obstacle-x'])
})

/**
 * Each entry holds the start of the test's name, the step that causes the trouble, and the text to
 * be shown. Title and explanation are joined by `\s+` because `innerText` puts line breaks between
 * blocks.
 */
const hindrances: [name: string, prepare: (page: Page) => Promise<unknown>, said: RegExp][] = [
  [
    'a device without 3D graphics',
    (page) =>
      page.addInitScript(() => {
        // A browser also answers null when it cannot give the kind of context asked for. The init
        // script runs before the page's own scripts, so they never see the real method.
        HTMLCanvasElement.prototype.getContext = () => null
      }),
    /Не удалось открыть проект\s+На этом устройстве не запускается 3D-графика/,
  ],
  [
    'a library that does not come',
    (page) =>
      page.route('**/assets/*.js', async (route) => {
        const response = await route.fetch()
        // The script is recognised by its list of exports and not by its file name: `export{a as
        // startScene}` matches. `[^}]*` keeps the search inside the braces.
        const isScene = /export\s*\{[^}]*\bstartScene\b/.test(await response.text())
        // Only this script fails, as if the network had dropped it. The others are passed on from
        // the answer already fetched, so the page itself still starts.
        await (isScene ? route.abort() : route.fulfill({ response }))
      }),
    /Не удалось запустить 3D-проект\s+Не удалось загрузить графический модуль/,
  ],
  [
    'a service that is down',
    (page) =>
      page.route('**/api/modules/*', (route) => route.fulfill({ status: 502, body: '<h1>Bad' })),
    /Не удалось открыть проект\s+Сервер временно недоступен/,
  ],
]
// `prepare` has to run before `goto`, since its routes and init scripts touch only what is loaded
// afterwards.
for (const [name, prepare, text] of hindrances)
  test(`${name} is named instead of an empty editor`, async () => {
    const { page } = await openSignedIn()
    await workWithoutEstimates(page)
    await prepare(page)
    await page.goto(`${site.web}/three-d.html?module=${MODULE}`)
    await page.locator('#three-d-access:visible').waitFor()
    expect(await page.locator('#three-d-access').innerText()).toMatch(text)
  })
