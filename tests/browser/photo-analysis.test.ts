// Furniture recognised on a project's photos, corrected in its table and taken into the room, while
// colleagues, walls and the service itself change meanwhile. An empty canvas stands in for the scene.

import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { newProjectDesign } from '../../src/core/three-d-project/index.ts'
import { leaveSceneEmpty, workWithoutEstimates } from './editor-page.ts'
import { caughtUp, LAPTOP, MODULE, openPage, signIn, stopTime, useSite } from './site.ts'

const site = useSite()
const PROJECTS = '/api/admin/three-d-projects'
/**
 * The step by which the tests move the stopped clock to bring on the page's next question about
 * the job; it shows as 4 seconds in the status text.
 */
const POLL_MS = 4000

/** A sofa at the far wall. */
const PHOTO = `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="600">
  <rect width="800" height="600" fill="#e8e4da"/>
  <path d="M0 0h800L660 150H140z" fill="#f7f6f3"/>
  <path d="M0 600h800L660 430H140z" fill="#b08d66"/>
  <rect x="300" y="355" width="210" height="95" fill="#4a6d8f"/></svg>`

/**
 * Creates a project through the API and attaches the same picture as many times as asked. The
 * returned path serves both for requests and, through its end, as the source of the project's id.
 */
async function createProject({ request }: Page, name: string, photos: number) {
  const project = { ...newProjectDesign(), name }
  const data = { moduleKey: MODULE, project }
  const { project: created } = await (await request.post(site.web + PROJECTS, { data })).json()
  const jpeg = await sharp(Buffer.from(PHOTO)).jpeg().toBuffer()
  const imageDataUrl = `data:image/jpeg;base64,${jpeg.toString('base64')}`
  // The wall named here is the one at which the recognised sofa is expected later, A–B.
  const metadata = { view: { kind: 'wall', from: 'A', to: 'B' } }
  const path = `${site.web}${PROJECTS}/${created.id}`
  for (let count = 0; count < photos; count += 1)
    await request.post(`${path}/photos`, { data: { imageDataUrl, metadata } })
  return path
}

/**
 * Cuts the id off the end of the path: 36 characters are the length of a UUID written with
 * hyphens.
 */
const idOf = (path: string) => path.slice(-36)

async function openEditor() {
  const { page, context, errors } = await openPage(site, site.blank, LAPTOP)
  await signIn(site, context, 'owner')
  // This and the next step prepare a still blank page; they have to come before the editor is
  // loaded below.
  await leaveSceneEmpty(page)
  await workWithoutEstimates(page)
  const other = await createProject(page, 'Спальня', 0)
  const path = await createProject(page, 'Гостиная', 2)
  await page.goto(`${site.web}/three-d.html?module=${MODULE}&project=${idOf(path)}`)
  await page.locator('#project-status', { hasText: 'Открыт проект' }).waitFor({ state: 'attached' })
  return { page, errors, path, other }
}

test('recognised furniture is corrected and stands in the room, whatever happens meanwhile', async () => {
  const { page, errors, path, other } = await openEditor()
  const panel = page.locator('#photo-analysis')
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const said = (text: string | RegExp) =>
    page.locator('#project-photo-status', { hasText: text }).waitFor()
  const section = (title: string) => page.locator('summary', { hasText: title }).click()
  const furniture = () => page.locator('#obstacle-list').textContent()
  const analyse = async () => {
    await button('Проанализировать фото').click()
    await said('Распознаю мебель на фото (demo-1)… прошло 0 с.')
  }
  const nextAnswer = () => page.clock.runFor(POLL_MS)
  const save = async () => {
    await page.evaluate(() => document.getElementById('save-project')?.click())
    await page.locator('#project-status', { hasText: 'сохранён' }).waitFor({ state: 'attached' })
  }
  await section('Фото и визуализация')
  // From here the page's time moves only when the test moves it, so the seconds in the status
  // texts are exact.
  await stopTime(page)

  // The service has forgotten the job; before that, one answer was lost on the way.
  const state = '**/photo-analysis'
  // Counts questions about the state and lets the starting POST through. The first question is cut
  // off, the second is told that no job is known: the page has to survive the one and give up on
  // the other.
  let asked = 0
  await page.route(state, async (route) => {
    if (route.request().method() === 'POST') return route.continue()
    asked += 1
    if (asked === 1) return route.abort()
    return route.fulfill({ json: { status: 'idle' } })
  })
  await analyse()
  await nextAnswer()
  // The lost answer doesn't end the waiting; the counter simply goes on to 4 seconds.
  await said('прошло 4 с.')
  await nextAnswer()
  await said('Анализ прервался (сервер перезапускался). Запустите ещё раз.')
  await page.unroute(state)

  // Somebody looks at another project and comes back: the result is there, and nowhere else.
  await analyse()
  const open = (id: string) => page.locator('#project-select').selectOption(id, { force: true })
  await section('Проекты и сохранение')
  // The other project is opened while the analysis is running, and the clock then passes the
  // moment of the next question.
  await open(idOf(other))
  await nextAnswer()
  await caughtUp(page)
  expect(await page.locator('.photo-analysis__result').innerText()).toBe('')
  // Asks the service directly, past the page, whose clock stands still and whose open project is a
  // different one.
  const jobState = async () =>
    (await (await page.request.get(`${path}/photo-analysis`)).json()).status
  await expect.poll(jobState).toBe('done')
  await open(idOf(path))
  await panel.getByText('Диван · у стены A–B').waitFor()
  await analyse()
  // The job must be done before the clock moves. Then a single step of 4000 ms brings the result,
  // and the message can say exactly 4 seconds.
  await expect.poll(jobState).toBe('done')
  await nextAnswer()
  await said('Готово за 4 с (demo-1). Обработано фото: 2, с подсказкой «что на фото»: 2.')
  // The rest needs timers that run by themselves again.
  await page.clock.resume()
  expect(await panel.innerText()).toContain('Диван · у стены A–B')

  await button('Добавить в черновик').click()
  expect(await furniture()).toContain('Диван')
  // The same piece would go to the same place a second time, so it is refused as overlapping.
  await button('Добавить в черновик').click()
  await said('Черновой предмет пересекается с уже добавленной мебелью.')
  const questions: string[] = []
  page.once('dialog', (question) => {
    questions.push(question.message())
    void question.dismiss()
  })
  await button('Заменить мебель распознанной').click()
  // Comparing the whole list proves that exactly one question was asked. It was answered with no,
  // so the sofa stays as an unsaved change, which the next attempt to arrange runs into.
  expect(questions).toEqual(['Убрать из комнаты всю мебель и поставить распознанную?'])
  await section('Исправить список мебели')
  await button('Расставить по списку').click()
  await said('Сначала сохраните изменения проекта')
  await save()

  // What is typed in the table outlives every drawing of the page, and a colleague's save.
  const name = page.getByLabel('Название, строка 1')
  await name.fill('Угловой диван')
  // The width is left empty on purpose; the list is sent with this gap in it.
  await page.getByLabel('Ширина, строка 1').fill('')
  await button('Добавить строку').click()
  await page.getByLabel('Вид, строка 2').selectOption('Обеденный стол')
  await page.getByLabel('Отступ, строка 2').fill('1.2')
  expect(await page.getByLabel('У стола №, строка 1').innerText()).toContain('Диван')
  const { projects } = await (
    await page.request.get(`${site.web}${PROJECTS}?module=${MODULE}`)
  ).json()
  const project = projects.find(({ id }: { id: string }) => path.endsWith(id))
  // The colleague's version starts from the project as the service now has it, so it is accepted
  // there and leaves the page with an outdated one.
  const theirs = { ...project, name: 'Гостиная с эркером' }
  await page.request.put(path, { data: { moduleKey: MODULE, project: theirs } })
  await button('Расставить по списку').click()
  await said('Проект изменён в другом месте.')
  expect(await name.inputValue()).toBe('Угловой диван')

  // Opened anew, the project is the colleague's version, and the corrections are still to be sent.
  await page.evaluate(() => document.getElementById('load-projects')?.click())
  await page
    .locator('#project-select option', { hasText: 'с эркером' })
    .waitFor({ state: 'attached' })
  // Goes by way of the other project, so that the first one is loaded afresh with the colleague's
  // change.
  await open(idOf(other))
  await open(idOf(path))
  expect(await name.inputValue()).toBe('Угловой диван')
  await page.route('**/furniture-list', async (route) => {
    // The request does reach the service, and only its answer is lost. Sending the same list again
    // must therefore work although the service has already dealt with it.
    await route.fetch()
    await route.abort()
  })
  await button('Расставить по списку').click()
  await said('Не удалось связаться с сервером.')
  await page.unroute('**/furniture-list')
  await button('Расставить по списку').click()
  await said('Мебель заменена распознанной: 2. Проверьте и нажмите «Сохранить проект».')
  expect(await panel.innerText()).toContain('Список с ручными поправками')
  expect(await furniture()).toMatch(/Диван.*Обеденный стол/)

  // A wall moves: what was recognised stands in a room that is no more.
  const stale = panel.getByText('Замер изменился после анализа')
  // Makes sure that the warning isn't there beforehand, so its appearance below comes from the
  // wall.
  expect(await stale.count()).toBe(0)
  await page.locator('#room-width').fill('5.5')
  await stale.waitFor()
  expect(await button('Добавить все').count()).toBe(0)
  expect(await button('Добавить в черновик').first().isDisabled()).toBe(true)
  // Back at the width that was analysed, the result fits the room again and the buttons return
  // without a new analysis.
  await page.locator('#room-width').fill('5')
  await button('Добавить все').waitFor()

  // Without places along the wall nothing can be put in; the list is still the one that was sent, and no news.
  await save()
  for (const row of [1, 2]) await page.getByLabel(`От, %, строка ${row}`).fill('')
  await button('Расставить по списку').click()
  await said('Нет предметов, которые помещаются в комнату.')
  expect(await panel.getByText('Анализ обновился').isVisible()).toBe(false)
  expect(await name.inputValue()).toBe('Угловой диван')
  // The colleague's save and the requests cut off on purpose leave errors with 409 or ERR_FAILED.
  // Whatever remains after leaving these out fails the test.
  expect(errors.filter((error) => !/409|ERR_FAILED/.test(error))).toEqual([])
})
