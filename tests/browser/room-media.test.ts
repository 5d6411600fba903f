/*
 * Follows photos, voice notes and visualizations from the room where they are added to the
 * service's records, through lost answers, sign-outs, changes of estimate and a phone without a
 * network. Tests intercept requests to hold, drop or falsify answers, then compare what the page
 * shows with what is stored. Estimates are found by name through storedEstimate, so each test uses
 * a name of its own. An interception or a wait for a response has to be set up before the action
 * that causes it, or the event may be missed.
 */
import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { DEMO_ADMINISTRATOR_PASSWORD } from '../../platform/service/index.ts'
import { addRoomTo, jpeg, ordersOf, startRecording, takePhoto } from './estimate-page.ts'
import {
  caughtUp,
  createGate,
  holdRequests,
  openEstimates,
  openPage,
  PHONE,
  signIn,
  signInOnPhone,
  useSite,
} from './site.ts'

const site = useSite()

/**
 * Matches uploads for any estimate and room. A single star does not cross a slash, so requests for
 * one stored photo, which have a longer path, are left alone.
 */
const PHOTOS = '**/api/admin/estimates/*/rooms/*/photos'

async function openNewRoom(estimate: string) {
  const opened = await openEstimates(site, 'anna')
  await addRoomTo(opened.page, estimate)
  return opened
}

/**
 * Sets the files directly on the input, without a file chooser. Several files handed over together
 * arrive as one selection, as when somebody marks them in a gallery.
 */
const pickPhotos = (page: Page, files: Awaited<ReturnType<typeof jpeg>>[]) =>
  page.locator('.estimate-room-photos input[type=file]').setInputFiles(files)

/**
 * Insists on exactly one order of that name, so an estimate that was stored twice fails here too.
 * Before the first save nothing is found and this throws; inside expect.poll that simply leads to
 * another attempt.
 */
const storedEstimate = (name: string) => {
  const found = ordersOf(site, name)
  expect(found).toHaveLength(1)
  return found[0] as (typeof found)[number]
}
/**
 * Looks at the first room that has media, which is enough for tests with one room. The result is
 * undefined while the service holds no media for the estimate.
 */
const photoCount = (name: string) => storedEstimate(name).media[0]?.photos.length

test('five photos of a new room arrive once while its notes are typed and the network drops', async () => {
  const { page } = await openNewRoom('Пять фото')
  // Decides the fate of the first three uploads: the first passes, the second is stored but its
  // answer is lost, the third does not reach the service. For the page the last two look the same.
  const line = [
    (route: Route) => route.continue(),
    // The service carries the request out, but nobody hears of it.
    async (route: Route) => {
      await route.fetch()
      await route.abort()
    },
    (route: Route) => route.abort(),
  ]
  // Each request takes the next entry from the list. Once the list is empty, requests pass
  // through, so the retries further down succeed.
  await page.route(PHOTOS, (route) => (line.shift() ?? ((next) => next.continue()))(route))
  const photos = await Promise.all(
    ['#aabbcc', '#bbccaa', '#ccaabb', '#ddccbb', '#bbddcc'].map((color, index) =>
      jpeg(`photo-${index}`, color),
    ),
  )
  // A file of a kind that is not accepted. It gets a row with the reason and stays there until it
  // is removed by hand, without holding up the five photos.
  const text = { name: 'notes.heic', mimeType: 'image/heic', buffer: Buffer.from('ftypheic') }
  await pickPhotos(page, [...photos, text])
  const notes = page.getByLabel('Заметки о помещении')
  const typed = 'Карниз оставить, за шкафом розетка; ключ у соседки из сорок восьмой.'
  // Typing key by key takes about a second, so answers to uploads come in while the field is in
  // use. None of them may put an older text back or drop a letter.
  await notes.pressSequentially(typed, { delay: 15 })

  const row = (name: string) => page.locator('.estimate-photo-queue-item', { hasText: name })
  await row('notes.heic').getByText('Подходят файлы JPEG, PNG и WebP.').waitFor()
  // One refused file and the two photos without an answer remain; the other three have left the
  // queue.
  expect(await page.locator('.estimate-photo-queue-item').count()).toBe(3)
  for (const name of ['photo-1', 'photo-2']) {
    await row(name).getByText('Не удалось сохранить фото.').waitFor()
    // The retry of photo-1 sends something that the service already has. The total of five further
    // down shows that it was recognised and not stored a second time.
    await row(name).getByRole('button', { name: 'Повторить' }).click()
    await row(name).waitFor({ state: 'detached' })
  }
  await row('notes.heic').getByRole('button', { name: 'Убрать' }).click()
  expect(await page.locator('.estimate-photo-cell').count()).toBe(5)
  expect(await notes.inputValue()).toBe(typed)
  await expect.poll(() => storedEstimate('Пять фото').document.rooms[0]?.notes).toBe(typed)
  expect(photoCount('Пять фото')).toBe(5)
  // One more edit after the uploads shows that their answers have not left the page with an
  // outdated state from which later changes could no longer be saved.
  await notes.fill('Ещё правка')
  await expect.poll(() => storedEstimate('Пять фото').document.rooms[0]?.notes).toBe('Ещё правка')
})

test('photos go on to their own estimate when another one is opened', async () => {
  const { page } = await openNewRoom('Первая смета')
  const letGo = await holdRequests(page, PHOTOS)
  await pickPhotos(page, [await jpeg('one'), await jpeg('two', '#ddeeff')])
  await page.getByText('Загрузка и подготовка…').waitFor()
  // The estimate itself must have reached the service before the page moves on; the held photos
  // belong to it.
  await expect
    .poll(() => site.service.records.list('estimates').at(-1)?.document.customer.name)
    .toBe('Первая смета')
  await page.getByRole('button', { name: '‹ Помещения' }).click()
  await page.getByRole('button', { name: '‹ Смета' }).click()
  await page.getByRole('button', { name: '‹ Объекты' }).click()
  await addRoomTo(page, 'Вторая смета')
  // The uploads are released while the second estimate is open. Both photos must be stored with
  // the first one, and no cell may appear in the room now on the screen.
  letGo()
  await expect.poll(() => photoCount('Первая смета')).toBe(2)
  expect(await page.locator('.estimate-photo-cell').count()).toBe(0)
  await pickPhotos(page, [await jpeg('three')])
  await page.locator('.estimate-photo-cell').waitFor()
  await expect.poll(() => photoCount('Вторая смета')).toBe(1)
})

test('an order with a refused photo does not count as sent, nor do all orders, until the photo is', async () => {
  const { page } = await openNewRoom('Фото не принято')
  const sign = () => page.locator('.ui-sync').getAttribute('data-state')
  const refusal = { status: 413, json: { error: 'Фото слишком большое.' } }
  // Only the first upload is refused. The route then expires, so the retry at the end of the test
  // reaches the service.
  await page.route(PHOTOS, (route) => route.fulfill(refusal), { times: 1 })
  await pickPhotos(page, [await jpeg('one')])
  await expect.poll(sign).toBe('error')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('orders'))
  const other = page.locator('.estimate-order-card:not(.is-active)').first()
  // With another order open the sign speaks for that order and turns good. Back in the list it
  // speaks for all orders, and the refused photo counts again.
  await other.getByRole('button').first().click()
  await expect.poll(sign).toBe('ok')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('orders'))
  await expect.poll(sign).toBe('error')

  await page.locator('.estimate-order-open', { hasText: 'Фото не принято' }).dispatchEvent('click')
  await page.locator('.estimate-photo-queue-item .text-button').first().dispatchEvent('click')
  await expect.poll(() => photoCount('Фото не принято')).toBe(1)
  await expect.poll(sign).toBe('ok')
})

test('photos still waiting for their turn are not sent by whoever signs in from another tab', async () => {
  const { page, context } = await openNewRoom('Фото Анны')
  const sent: Route[] = []
  // Uploads are collected and left without an answer. Two photos were picked but one request
  // arrives, which shows that the second waits for the first.
  await page.route(PHOTOS, (route) => void sent.push(route))
  await pickPhotos(page, [await jpeg('one'), await jpeg('two', '#ddeeff')])
  await expect.poll(() => sent.length).toBe(1)

  // Keeps hold of the page's question about who is signed in. Everything between the sign-in in
  // the other tab and the answer to this question is the interval under test.
  const asked = new Promise<Route>((resolve) => {
    void page.route('**/api/module-session', resolve, { times: 1 })
  })
  await signIn(site, context, 'owner')
  const other = await context.newPage()
  await other.goto(site.blank)
  // Another tab of the same browser context announces the changed session. The page has to react
  // to the message, as nobody touches it.
  await other.evaluate(() => new BroadcastChannel('company-session').postMessage('session'))
  const whoIsHere = await asked
  const answer = page.waitForResponse(PHOTOS)
  // The first photo is answered while the page does not yet know who is signed in. That answer
  // would normally start the second upload, which would then go out under the owner's session.
  await sent[0]?.continue()
  await (await answer).finished()
  await caughtUp(page)
  await whoIsHere.continue()
  await page.getByText('владелец компании').waitFor({ state: 'attached' })
  // Checked after the page shows the owner: the first request is still the only one, so the second
  // photo was held back.
  expect(sent).toHaveLength(1)
})

test('who signs out is asked about photos that only this page has, and may stay for them', async () => {
  const { page } = await openNewRoom('Фото в пути')
  const letGo = await holdRequests(page, PHOTOS)
  await pickPhotos(page, [await jpeg('one'), await jpeg('two', '#ddeeff')])
  await page.getByText('Загрузка и подготовка…').waitFor()
  const questions: string[] = []
  page.on('dialog', (question) => {
    questions.push(question.message())
    // The second question is declined and the others are accepted. Signing out asks twice here,
    // and the second question is the one about photos; declining it keeps the employee signed in.
    void (questions.length === 2 ? question.dismiss() : question.accept())
  })
  const signOut = () => page.locator('#module-logout-button').dispatchEvent('click')
  await signOut()
  await expect.poll(() => questions.length).toBe(2)
  // Both photos count as not sent: the one whose request is held as well as the one still waiting
  // behind it.
  expect(questions[1]).toBe(
    'Ещё не отправлено фото: 2. Выйти? Если закрыть страницу, их придётся выбрать заново.',
  )
  letGo()
  await expect.poll(() => photoCount('Фото в пути')).toBe(2)
  await page.locator('.estimate-photo-queue-item').waitFor({ state: 'detached' })
  await signOut()
  await page.getByText('Вы вышли из модуля.').waitFor({ state: 'attached' })
  // The second attempt adds a single question. With both photos stored there is nothing left to
  // warn about, so the one about photos must not come again.
  expect(questions).toHaveLength(3)
})

test.each(['refused', 'taken'])(
  'photos go on once somebody who has signed out is back, though the first one was %s meanwhile',
  async (first) => {
    const name = `Фото до выхода: ${first}`
    const { page } = await openNewRoom(name)
    // Two gates fix the order of events: the first opens when the upload has reached this handler,
    // the second when the employee has signed out. Without them the upload could finish before the
    // sign-out.
    const [sent, signedOut] = [createGate(), createGate()]
    await page.route(
      PHOTOS,
      async (route) => {
        // For "taken" the service stores the photo now, and the page hears of it after the
        // sign-out. For "refused" the request itself goes on after the sign-out, when the session
        // it relies on has ended.
        const response = first === 'taken' ? await route.fetch() : undefined
        sent.open()
        await signedOut.opened
        await (response ? route.fulfill({ response }) : route.continue())
      },
      { times: 1 },
    )
    await pickPhotos(page, [await jpeg('one'), await jpeg('two', '#ddeeff')])
    await sent.opened
    page.on('dialog', (question) => question.accept())
    await page.locator('#module-logout-button').dispatchEvent('click')
    await page.getByText('Вы вышли из модуля.').waitFor({ state: 'attached' })
    const answered = page.waitForResponse(PHOTOS)
    signedOut.open()
    await (await answered).finished()
    await caughtUp(page)
    // Somebody looks the password up in another window, and comes back.
    await page.evaluate(() => window.dispatchEvent(new Event('focus')))
    await page.getByRole('button', { name: 'Войти в компанию' }).click()
    await page.locator('#company-login').fill('anna')
    await page.locator('#module-password').fill('demo-anna')
    await page.keyboard.press('Enter')
    // Two photos in both cases: a refused first photo must be sent again, and one that was already
    // taken must not be stored twice.
    await expect.poll(() => photoCount(name)).toBe(2)
  },
)

test('a photo that arrives while its estimate is opened again is there', async () => {
  const { page } = await openNewRoom('Туда и обратно')
  const letGo = await holdRequests(page, PHOTOS)
  await pickPhotos(page, [await jpeg('one')])
  await page.getByText('Загрузка и подготовка…').waitFor()
  // The address names the estimate only some time after it was created, so the identifier is read
  // after this wait.
  await page.waitForURL(/estimate=/)
  const id = new URL(page.url()).searchParams.get('estimate')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('orders'))
  // Opening a new estimate leaves the first one, so the page has to read it again when somebody
  // returns to it.
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  // The estimate is read before the photo is stored, but arrives after that.
  await page.route(
    new RegExp(`/estimates/${id}$`),
    async (route) => {
      // The order matters: the estimate is read while the upload is still held, then the upload is
      // let go and finished, and only then is the old answer delivered. It lacks the photo, so
      // showing it as it stands would make the photo vanish from the page.
      const response = await route.fetch()
      const isPhotoStored = page.waitForResponse(PHOTOS)
      letGo()
      await (await isPhotoStored).finished()
      await caughtUp(page)
      await route.fulfill({ response })
    },
    { times: 1 },
  )
  await page.locator(`[data-id="${id}"] .estimate-order-open`).dispatchEvent('click')
  await page.locator('.estimate-photo-cell').waitFor({ state: 'attached' })
  expect(photoCount('Туда и обратно')).toBe(1)
})

test('who removes a room before its photo was heard of is not asked about that photo', async () => {
  const { page } = await openNewRoom('Лишняя комната')
  page.on('dialog', (question) => void question.accept())
  // Every upload is stored while the page is told of a failure, so the service holds a photo that
  // the page still counts as unsent.
  await page.route(PHOTOS, async (route) => {
    await route.fetch()
    await route.abort()
  })
  await pickPhotos(page, [await jpeg('one')])
  await expect.poll(() => photoCount('Лишняя комната')).toBe(1)
  await page.getByLabel('Действия с помещением').press('Enter')
  await page.getByRole('button', { name: 'Удалить помещение' }).press('Enter')
  // An empty list of rooms means that the deletion itself was stored, although the service held a
  // photo in that room which the page had not heard of.
  await expect.poll(() => storedEstimate('Лишняя комната').document.rooms).toEqual([])
})

test('a picture that is not ready for ten minutes disturbs nobody', async () => {
  const { page, context } = await openNewRoom('Долгая картинка')
  await pickPhotos(page, [await jpeg('one')])
  await page.locator('.estimate-photo-cell').waitFor()
  // The page asks every two seconds for ten minutes: here its waits are 8 ms.
  await page.evaluate(() => {
    const later = window.setTimeout
    // Just the waits of exactly 2000 ms are shortened, so other timers keep their pace. 300
    // questions two seconds apart make up ten minutes; at 8 ms each the waits add up to 2.4
    // seconds.
    const hasten = (task: () => void, ms?: number) => later(task, ms === 2000 ? 8 : ms)
    window.setTimeout = hasten as typeof window.setTimeout
  })
  let questions = 0
  await page.route('**/api/generations/**', (route) => {
    questions += 1
    return route.fulfill({ json: { status: 'processing' } })
  })
  await page.getByRole('tab', { name: '3D' }).click()
  await page.getByRole('button', { name: 'Показать на фото' }).click()
  await page.getByRole('button', { name: 'Создать визуализацию' }).click()
  await page.getByText('Готовится…').waitFor()
  const said = page.locator('.visualization').getByRole('status')
  expect(await said.innerText()).toContain('Визуализация готовится')
  const browser = await context.newCDPSession(page)
  // Garbage is collected first, so the count covers the nodes that something still holds on to.
  // The DevTools session used for this requires a Chromium browser.
  const nodes = async () => {
    await browser.send('HeapProfiler.collectGarbage')
    return (await browser.send('Memory.getDOMCounters')).nodes
  }

  const wishes = page.getByPlaceholder('Особые пожелания')
  await wishes.fill('Линия ')
  const before = await nodes()
  // The questions go on while this is typed. If an answer rebuilt the form, letters or the focus
  // would be lost and the text would come out incomplete.
  await wishes.pressSequentially('света вдоль окна', { delay: 40 })
  expect(await wishes.inputValue()).toBe('Линия света вдоль окна')
  const canvas = page.locator('.visualization-markup canvas')
  await canvas.scrollIntoViewIfNeeded()
  const { x = 0, y = 0, height = 0 } = (await canvas.boundingBox()) ?? {}
  // The drawing area may take up half of the screen's height at most, which leaves room to scroll
  // past it with a finger.
  expect(height).toBeLessThanOrEqual((page.viewportSize()?.height ?? 0) / 2)
  await page.mouse.move(x + 40, y + 60)
  await page.mouse.down()
  // The stroke lasts until 300 questions have been answered, so it is under way through all of
  // them. The remainder keeps the pointer within 40 to 239 pixels of the canvas's left edge.
  while (questions < 300) await page.mouse.move(x + 40 + (questions % 200), y + 60)
  await page.mouse.up()
  await page.unroute('**/api/generations/**')
  await page.getByAltText('Визуализация').waitFor()
  expect(await said.innerText()).toBe('Визуализация готова.')
  // A single node left behind by each question would add some 300. Fewer than 50 means that the
  // waiting does not pile up elements.
  expect(Math.abs((await nodes()) - before)).toBeLessThan(50)

  const order = page.waitForRequest(/visualization$/)
  await page.getByRole('button', { name: 'Создать визуализацию' }).click()
  const body = (await order).postDataJSON()
  // The notes typed and the stroke drawn during the wait must both be part of the next order.
  expect(body.roomDetails.buildNotes).toBe('Линия света вдоль окна')
  expect(body.markupImageDataUrl).toMatch(/^data:image\/png/)
})

test('the answer to one correction leaves the next one as it was typed', async () => {
  const { page } = await openNewRoom('Две правки')
  await pickPhotos(page, [await jpeg('one')])
  await page.locator('.estimate-photo-cell').waitFor()
  await page.getByRole('tab', { name: '3D' }).click()
  await page.getByRole('button', { name: 'Показать на фото' }).click()
  await page.getByRole('button', { name: 'Создать визуализацию' }).click()
  await page.getByAltText('Визуализация').waitFor()
  const form = page.locator('.visualization-touch-up')
  const opener = page
    .locator('.visualization-history')
    .getByRole('button', { name: /участок|Скрыть/ })
  // Opens the form with the same button that hides it, so it has to be closed when this is called.
  // Then it types the wish and drags a short diagonal stroke to mark the area.
  const correct = async (text: string) => {
    await opener.last().click()
    await form.getByPlaceholder('Например').fill(text)
    const canvas = form.locator('canvas')
    await canvas.scrollIntoViewIfNeeded()
    const { x = 0, y = 0 } = (await canvas.boundingBox()) ?? {}
    await page.mouse.move(x + 20, y + 20)
    await page.mouse.down()
    await page.mouse.move(x + 90, y + 70)
    await page.mouse.up()
  }
  const letAnswer = await holdRequests(page, '**/touch-up')
  await correct('Убрать светильник')
  await form.getByRole('button', { name: 'Исправить участок' }).click()
  await form.getByRole('button', { name: 'Исправляем…' }).waitFor()
  // The form is still open from the first correction. This click closes it, so that the one inside
  // correct opens it again for the second.
  await opener.last().click()
  await correct('Перенести карниз')
  letAnswer()
  // The button returns to its usual label once the first answer has been dealt with. Checking the
  // text before that would prove nothing.
  await form.getByRole('button', { name: 'Исправить участок' }).waitFor()
  expect(await form.getByPlaceholder('Например').inputValue()).toBe('Перенести карниз')
})

test('marks are sent on the photo that they were drawn on, or not at all', async () => {
  const { page } = await openNewRoom('Медленное фото')
  await pickPhotos(page, [await jpeg('one'), await jpeg('two', '#ddeeff')])
  await page.locator('.estimate-photo-cell').nth(1).waitFor()
  await page.getByRole('tab', { name: '3D' }).click()
  await page.getByRole('button', { name: 'Показать на фото' }).click()
  const photo = page.locator('.visualization-markup img')
  const widthOf = (image: HTMLElement) => (image as HTMLImageElement).naturalWidth
  // The natural width of an image is 0 until its data has loaded, so this waits for a real picture
  // and not just for the element.
  await expect.poll(() => photo.evaluate(widthOf)).toBeGreaterThan(0)
  const canvas = page.locator('.visualization-markup canvas')
  await page.setViewportSize({ width: 740, height: 200 })
  const sizeOf = ({ clientWidth, clientHeight }: Element) => [clientWidth, clientHeight]
  // On a low, wide screen the photo is limited by height. The canvas must shrink with it to the
  // same size, or marks would fall on other parts of the photo than those under the finger.
  expect(await canvas.evaluate(sizeOf)).toEqual(await photo.evaluate(sizeOf))
  await page.setViewportSize(PHONE.viewport)
  await page.route('**/photos/*/full', () => {}) // The full photo never comes.
  await page.locator('.visualization-sources button').nth(1).click()
  await page.getByRole('button', { name: 'Светильник', exact: true }).click()
  await canvas.click()
  const order = page.waitForRequest(/visualization$/)
  await page.getByRole('button', { name: 'Создать визуализацию' }).click()
  // The second photo was chosen but its full picture is still pending, so the mark cannot belong
  // to it for certain. The order goes out without any marked image instead of with marks on the
  // wrong one.
  expect((await order).postDataJSON()).not.toHaveProperty('markupImageDataUrl')
})

/**
 * Each entry names the case for the failure message, gives the answer that replaces the service's
 * own, and states the text the page must show. A readable JSON reason, as with the 429, is shown
 * as it is; answers without one lead to the general sentence.
 */
const refusals: [what: string, answer: (route: Route) => Promise<void>, says: string][] = [
  [
    'a gateway that takes no large files',
    (route) => route.fulfill({ status: 413, contentType: 'text/html', body: '<h1>Too large</h1>' }),
    'Не удалось сохранить фото.',
  ],
  [
    'a service that is asked too often',
    (route) => route.fulfill({ status: 429, json: { error: 'Слишком много запросов.' } }),
    'Слишком много запросов.',
  ],
  [
    'a broken service',
    (route) => route.fulfill({ status: 500, body: '' }),
    'Не удалось сохранить фото.',
  ],
  [
    'a gateway that does not wait until the photo is stored',
    async (route) => {
      // The photo is stored before the gateway gives up, so the failure reported is wrong. The
      // retry then has to end with one copy, which the count in the test below checks.
      await route.fetch()
      await route.fulfill({ status: 504, body: '' })
    },
    'Не удалось сохранить фото.',
  ],
  ['no answer', (route) => route.abort(), 'Не удалось сохранить фото.'],
  [
    'a success that names no estimate',
    async (route) => {
      await route.fetch()
      await route.fulfill({ json: {} })
    },
    'Не удалось сохранить фото.',
  ],
  [
    'an estimate without its rooms',
    async (route) => {
      const response = await route.fetch()
      const { estimate } = await response.json()
      // A property set to undefined is dropped when the answer is turned into JSON, so the page
      // receives an estimate with no rooms field at all.
      await route.fulfill({ json: { estimate: { ...estimate, rooms: undefined } } })
    },
    'Не удалось сохранить фото.',
  ],
]
test('whatever the service answers, a photo stays until it is stored', async () => {
  const { page } = await openNewRoom('Отказы')
  await pickPhotos(page, [await jpeg('one')])
  await page.locator('.estimate-photo-cell').waitFor()
  const row = page.locator('.estimate-photo-queue-item')
  for (const [index, [what, answer, says]] of refusals.entries()) {
    await page.route(PHOTOS, answer)
    // The index becomes part of the colour, so every round sends a different picture. Identical
    // ones could not be told from a repeated upload.
    await pickPhotos(page, [await jpeg(`photo-${index}`, `#aabb${index}0`)])
    await row.getByRole('button', { name: 'Повторить' }).waitFor()
    expect(await row.innerText(), what).toContain(says)
    await page.unroute(PHOTOS)
    await row.getByRole('button', { name: 'Повторить' }).click()
    await row.waitFor({ state: 'detached' })
    // One photo was stored before the loop and each round adds one: 2 after round 0, 3 after round
    // 1. A higher number would mean that a retry was stored twice.
    expect(photoCount('Отказы'), what).toBe(index + 2)
  }
})

test("whoever works with the owner's password sees the photos too", async () => {
  const { page } = await openPage(site, `${site.web}/estimate.html`, PHONE)
  // Writes the value and raises the change event directly, which works even when the field is not
  // in view. The password is passed as an argument because the function runs in the browser and
  // cannot see this module's constants.
  await page.locator('#field-token').evaluate((field, password) => {
    Object.assign(field, { value: password }).dispatchEvent(new Event('change', { bubbles: true }))
  }, DEMO_ADMINISTRATOR_PASSWORD)
  await addRoomTo(page, 'Смета владельца')
  await pickPhotos(page, [await jpeg('one')])
  const photo = page.locator('.estimate-photo-cell img')
  const widthOf = (image: HTMLElement) => (image as HTMLImageElement).naturalWidth
  // A width above 0 shows that the picture itself was delivered to somebody working with the
  // password, not just that a cell was drawn for it.
  await expect.poll(() => photo.evaluate(widthOf)).toBeGreaterThan(0)
})

// ---- On the phone ----

const SERVICE = /127\.0\.0\.1.*\/api\//

/**
 * Fetches each image's source and returns its content as text, in the order of the cells. A photo
 * that was taken back can then be recognised even if its address has changed.
 */
const readPictures = (images: Element[]) =>
  Promise.all(images.map(async (image) => (await fetch((image as HTMLImageElement).src)).text()))

test('what a phone has taken without a network reaches the company once', async () => {
  const { page: first, context } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await context.grantPermissions(['microphone'], { origin: new URL(site.phone).origin })
  // Set on the whole context, so it applies to every page opened in it until it is lifted. All of
  // the work below happens without the service.
  await context.route(SERVICE, (route) => route.abort())
  await addRoomTo(first, 'Дом без сети')
  await takePhoto(first)
  await first.locator('.estimate-photo-cell').waitFor()
  await startRecording(first, /Записать голосовую/)
  await first.getByRole('tab', { name: 'Замер' }).click()
  // The notice with the button that ends the recording stays when the employee goes to another tab.
  await first.getByRole('button', { name: /Остановить запись/ }).click()
  await first.getByRole('tab', { name: 'Фото' }).click()
  await first.locator('.estimate-voice-note').waitFor()
  // A round room has no walls that a guided walk could follow.
  await first.getByRole('tab', { name: 'Замер' }).click()
  await first.getByRole('button', { name: 'Круг', exact: true }).click()
  await first.getByLabel('Диаметр, см').first().fill('400')
  await first.getByRole('tab', { name: 'Фото' }).click()
  const walk = first.getByRole('button', { name: /Снять помещение по маршруту/ })
  expect(await walk.isVisible()).toBe(false)
  await first.getByRole('tab', { name: 'Замер' }).click()
  await first.getByText('Усложнить форму').click()
  // Undoing the change of shape gives the room walls again, and with them the guided walk, which
  // is used further down.
  await first.getByRole('button', { name: 'Отменить последнее изменение контура' }).first().click()
  await first.getByRole('tab', { name: 'Фото' }).click()
  // Photo and voice note are each the only copy, and one tap deletes them: they can be taken back.
  for (const [name, kept] of [
    ['Удалить фото', '.estimate-photo-cell'],
    ['Удалить', '.estimate-voice-note'],
  ] as const) {
    // The exact match matters: "Удалить" is also the beginning of "Удалить фото", and a loose
    // search could press the wrong button.
    await first.getByRole('button', { name, exact: true }).click()
    await first.locator(kept).waitFor({ state: 'detached' })
    const notice = first.locator('.estimate-room-notice', { hasText: 'удален' })
    expect(await first.locator('.ui-notice', { hasText: /^$/ }).count()).toBe(0)
    await notice.getByRole('button', { name: 'Отменить' }).click()
    await first.locator(kept).waitFor()
  }
  // The second tap of somebody impatient deletes the next photo, too.
  await takePhoto(first, '#aabb22')
  const expectPhotos = (count: number) =>
    expect.poll(() => first.locator('.estimate-photo-cell').count()).toBe(count)
  await expectPhotos(2)
  const pictures = () => first.locator('.estimate-photo-cell img').evaluateAll(readPictures)
  const inTheirOrder = await pictures()
  for (const left of [1, 0]) {
    await first.getByRole('button', { name: 'Удалить фото' }).first().click()
    await expectPhotos(left)
  }
  for (const back of [1, 2]) {
    // The last notice belongs to the latest deletion, so the photos return in reverse order. Each
    // must go back to its former place, which the count alone would not show.
    await first.getByRole('button', { name: 'Отменить' }).last().click()
    await expectPhotos(back)
  }
  expect(await pictures()).toEqual(inTheirOrder)
  await first.getByRole('button', { name: 'Удалить фото' }).first().click()
  await expectPhotos(1)
  await walk.click()
  await first.getByRole('button', { name: 'Снять всё до конца' }).click()
  await first.getByText('Все кадры добавлены в фото помещения.').waitFor()
  const photos = await first.locator('.estimate-photo-cell').count()
  // One photo was left after the deletion and the walk adds six, which makes seven. The same six
  // are found again at the end by their capture data.
  expect(photos).toBe(7)
  // Closing the page discards whatever was kept in its memory. What the new page sends must
  // therefore come from the phone's storage.
  await first.close()

  await context.unroute(SERVICE)
  const page = await context.newPage()
  page.on('dialog', (question) => void question.accept())
  await page.goto(`${site.phone}/estimate.html`)
  await signInOnPhone(page, 'anna', 'copy')
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  await page.getByRole('button', { name: /^Синхронизация/ }).click()
  await page.getByRole('button', { name: /Отправить сметы и фото/ }).click()
  await page.getByLabel('Дом без сети').check()
  await page.getByRole('button', { name: 'Отправить выбранные' }).click()
  await page.getByText('Поставлено в очередь и отправлено').last().waitFor()
  // Everything was reported as sent a moment ago. Synchronizing again gives the page a chance to
  // send it twice, which the counts below would reveal.
  await page.getByRole('button', { name: 'Синхронизировать сейчас' }).click()
  await page.getByText('Синхронизация выполнена').last().waitFor()
  const { photos: stored = [] } = storedEstimate('Дом без сети').media[0] ?? {}
  expect(stored).toHaveLength(photos)
  expect(stored.filter(({ capture }) => capture)).toHaveLength(6)
  // As many different checksums as photos means that no picture was stored twice.
  expect(new Set(stored.map(({ sha256 }) => sha256)).size).toBe(photos)
})

test('a full phone and a refused microphone say so, and the photo waits', async () => {
  const { page } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await addRoomTo(page, 'Полный телефон')
  await page.evaluate(() => {
    const phone = (window as never as { Capacitor: { nativePromise(...call: string[]): unknown } })
      .Capacitor
    const call = phone.nativePromise
    // Stands in for the bridge to the phone and lets one call fail: writing a file, for as long as
    // the window lacks the hasRoom mark. Other calls go to the original, so the rest of the page
    // works as usual.
    phone.nativePromise = (plugin = '', ...rest) =>
      plugin === 'Filesystem' && rest[0] === 'writeFile' && !('hasRoom' in window)
        ? Promise.reject(new Error('write failed: ENOSPC (No space left on device)'))
        : call(plugin, ...rest)
    navigator.mediaDevices.getUserMedia = () =>
      Promise.reject(new DOMException('Permission denied', 'NotAllowedError'))
  })
  await takePhoto(page)
  const row = page.locator('.estimate-photo-queue-item')
  await row.getByText('Не удалось сохранить фото: на телефоне закончилось место').waitFor()
  await page.getByRole('button', { name: /Записать голосовую/ }).click()
  await page.getByText('Нет доступа к микрофону — разрешите').first().waitFor()
  // The mark frees the storage, and the photo is not taken again. The retry succeeds only if the
  // page has kept the picture since the failed write.
  await page.evaluate(() => Object.assign(window, { hasRoom: true }))
  await row.getByRole('button', { name: 'Повторить' }).click()
  await row.waitFor({ state: 'detached' })
  expect(await page.locator('.estimate-photo-cell').count()).toBe(1)
})
