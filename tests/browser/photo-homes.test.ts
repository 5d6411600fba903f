// Photos and voice notes stay with the room and the estimate in which they were made.

import type { BrowserContext, Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { DEMO_ADMINISTRATOR_PASSWORD } from '../../platform/service/index.ts'
import {
  addRoomTo,
  beginDrawing,
  customerName,
  jpeg,
  ordersOf,
  saveStatus,
  startRecording,
  takePhoto,
  watchScreen,
} from './estimate-page.ts'
import {
  caughtUp,
  holdRequests,
  openEstimates,
  openPage,
  PHONE,
  pressTwice,
  signInOnPhone,
  stopTime,
  useSite,
} from './site.ts'

const site = useSite()

const photos = (page: Page) => page.locator('.estimate-photo-cell')

type StoredEstimate = ReturnType<typeof ordersOf>[number]

/**
 * Counts what has reached the service, not what the page shows. With no estimate or no photos yet
 * it gives 0, so it can be polled from the start.
 */
const photoCount = (name: string) => ordersOf(site, name)[0]?.media[0]?.photos.length ?? 0

type Copies = Record<string, string>

/** What the browser's own storage has of unsaved input. */
const copiesIn = (page: Page): Promise<Copies> =>
  page.evaluate(() =>
    Object.fromEntries(
      Object.entries(localStorage).filter(([key]) => key.startsWith('estimate-draft')),
    ),
  )

/** Ends the page and opens a new one. `written`: what storage had written to disk when the end came suddenly. */
async function restart(page: Page, context: BrowserContext, written?: Copies) {
  // The new page belongs to the same context and so finds the same storage, as an app does that is
  // started again.
  await page.close()
  const next = await context.newPage()
  if (written) {
    // Opens a mere script of the same origin: its localStorage can be reached there while the app
    // itself isn't running and can't read or write drafts in between.
    await next.goto(`${site.phone}/mobile-config.js`)
    const later = Object.keys(await copiesIn(next))
    // Puts the drafts back to the given state. Keys that are there now go first, or a draft
    // written after the snapshot would survive; then the snapshot is written. An empty object thus
    // leaves no drafts at all, while leaving the argument out changes nothing.
    await next.evaluate(
      ([keys, copies]) => {
        for (const key of keys) localStorage.removeItem(key)
        Object.assign(localStorage, copies)
      },
      [later, written] as const,
    )
  }
  await next.goto(`${site.phone}/estimate.html`)
  return next
}

/** Opens the photos of the estimate's only room. */
async function openRoomPhotos(page: Page, estimate: string) {
  // Waits for the list to be filled, though perhaps out of sight, before the search is used on it.
  await page.locator('.estimate-order-card').first().waitFor({ state: 'attached' })
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('orders'))
  await page.getByPlaceholder('Поиск по имени').fill(estimate)
  await page.locator('.estimate-order-open', { hasText: estimate }).click()
  await page.getByText('Помещение 1').filter({ visible: true }).first().click()
  await page.getByRole('tab', { name: 'Фото' }).click()
}

test('a photo that is older than the name of its estimate outlives the app, however suddenly it ends', async () => {
  const { page: first, context } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await signInOnPhone(first, 'anna')
  await addRoomTo(first, '')
  await takePhoto(first)
  await first.getByText('Сначала нужно сохранить смету').waitFor()
  expect(await photos(first).count()).toBe(1)
  // The copy may be written a little after the photo appears, so the snapshot is taken only when
  // there is something in it.
  await expect.poll(() => copiesIn(first)).not.toEqual({})
  const copies = await copiesIn(first)

  let page = first
  // Three endings in turn: storage as it was left, storage as in the snapshot, and storage with no
  // draft at all. Each round closes the page of the round before, and the photo has to be offered
  // again even when localStorage knows nothing of it.
  for (const written of [undefined, copies, {}]) {
    page = await restart(page, context, written)
    await page.getByRole('button', { name: 'Восстановить' }).click()
    await photos(page).waitFor({ state: 'attached' })
  }
  await customerName(page).fill('Фото раньше имени')
  await saveStatus(page, 'Сохранено на телефоне · версия 1')
  // Now the estimate is saved under a name. With the drafts wiped, the photo must come from the
  // stored estimate, and nothing may be offered for restoring.
  const last = await restart(page, context, {})
  await openRoomPhotos(last, 'Фото раньше имени')
  await photos(last).waitFor()
  expect(await photos(last).count()).toBe(1)
  expect(await last.getByRole('button', { name: 'Восстановить' }).count()).toBe(0)
  // The one photo arrives once at the service, despite four restarts.
  await expect.poll(() => photoCount('Фото раньше имени')).toBe(1)
})

test('who photographs before naming the client is told once that the order waits for the name', async () => {
  const { page } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await addRoomTo(page, '')
  const notice = page.locator('.ui-notice', { hasText: 'Укажите название объекта' })
  await notice.waitFor()
  await stopTime(page)
  await notice.waitFor({ state: 'detached' })
  await takePhoto(page)
  await page.getByText('Сначала нужно сохранить смету').waitFor()
  // The notice has been shown and has gone; the photo must not bring it back.
  expect(await notice.count()).toBe(0)
})

test('a drawing that was open at a sudden end comes back as an order of its own, beside the one made of it since', async () => {
  const { page, context } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await signInOnPhone(page, 'anna')
  await addRoomTo(page, '')
  await takePhoto(page)
  await photos(page).waitFor()
  await page.getByRole('tab', { name: 'Замер' }).click()
  await beginDrawing(page)
  // Taken while the drawing is open and the order has no name. All that follows, up to the
  // restart, is unknown to this snapshot.
  const copies = await copiesIn(page)
  await page.getByRole('button', { name: 'Готово' }).click()
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('customer'))
  await customerName(page).fill('Петров')
  await saveStatus(page, 'Сохранено на телефоне · версия 1')
  // The photo must have arrived with this order before the restart brings back a draft from the
  // time when the order had no name.
  await expect.poll(() => photoCount('Петров')).toBe(1)

  // The old draft returns beside the order that has been made of it since. Restoring it must not
  // write over that order.
  const next = await restart(page, context, copies)
  await next.waitForURL(/estimate=/) // The order is open; its line may already tell of a later version.
  await next.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('orders'))
  await next.getByRole('button', { name: '+ Новый замер' }).click()
  await next.getByRole('button', { name: 'Восстановить' }).click()
  await next.locator('.estimate-room').waitFor({ state: 'attached' }) // Filled in earlier, the name would be replaced.
  await customerName(next).fill('Сидоров')
  await saveStatus(next, 'Сохранено на телефоне · версия 1')
  await expect.poll(() => ordersOf(site, 'Сидоров').length).toBe(1)
  // The photo stays with the order that was stored first. The restored one gets neither it nor a
  // second copy.
  expect([photoCount('Петров'), photoCount('Сидоров')]).toEqual([1, 0])
})

/** A colleague at a desk changes the version that the service has. `newId`: stores the change as a new estimate. */
async function changeAtDesk(
  name: string,
  change: (document: StoredEstimate['document']) => object,
  newId?: string,
) {
  // Looks the estimate up by name among those of the service and takes the first hit, so each test
  // uses a name of its own.
  const [stored] = ordersOf(site, name)
  if (!stored) throw new Error(`The service lacks ${name}`)
  const { document, moduleKey } = stored
  // With a new id the document is stored beside the old one, and the expected revision is 0.
  // Without it the current revision is given, so the change replaces the stored version.
  const response = await fetch(`${site.web}/api/admin/estimates/${newId ?? stored.id}`, {
    method: 'PUT',
    headers: {
      'Content-Type': 'application/json',
      'x-admin-token': DEMO_ADMINISTRATOR_PASSWORD,
    },
    body: JSON.stringify({
      moduleKey,
      expectedRevision: newId ? 0 : stored.revision,
      estimate: change(document),
    }),
  })
  // A refused change ends the test here, with the reason, and not in some later wait.
  if (!response.ok) throw new Error(await response.text())
}

/** Removes all rooms at a desk. Afterwards the phone has heard of that version, and keeps it waiting. */
async function emptyAtDesk(name: string, page: Page) {
  // The name of the customer is kept, because the estimate is still looked up by it. The new
  // address serves as a mark: once the phone's list shows it, the phone has heard of this version.
  await changeAtDesk(name, ({ customer, ...others }) => ({
    ...others,
    rooms: [],
    notes: 'Без комнат',
    customer: { ...customer, address: 'Садовая, 3' },
  }))
  // Makes the phone ask for changes now instead of at its next turn.
  await page.evaluate(() => void dispatchEvent(new Event('online')))
  const card = page.locator('.estimate-order-card', { hasText: 'Садовая, 3' })
  await card.filter({ hasText: name }).waitFor({ state: 'attached' })
  await caughtUp(page)
}

/** Types into a field on a screen of the page that is not open. */
const typeOutOfSight = (field: Locator, text: string) =>
  field.evaluate((field: HTMLInputElement, text) => {
    // Filling a field in the usual way waits until it is visible, which it never is on a closed
    // screen. The event has to follow the assignment, which by itself tells the page nothing.
    field.value = text
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }, text)

test('a room that a colleague deletes stays until its recording is stored, and the employee chooses', async () => {
  const { page, context } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await context.grantPermissions(['microphone'], { origin: new URL(site.phone).origin })
  await signInOnPhone(page, 'anna')
  await addRoomTo(page, 'Запись в удалённом')
  const advance = page.locator('#advance-amount')
  // Not a number, on purpose: what was typed has to survive the conflict and the copy just as it
  // stands.
  await typeOutOfSight(advance, '3ю5')
  await page.locator('#common-items-block .estimate-add-item-custom').dispatchEvent('click')
  const line = page.locator('#common-items-list .estimate-item-row')
  await typeOutOfSight(line.getByLabel('Название'), 'Люстра')
  await saveStatus(page, 'Сохранено на телефоне')
  const works = () => ordersOf(site, 'Запись в удалённом')[0]?.document.commonItems
  // The service must have the line before the desk changes the document, or the two versions would
  // differ in more than the rooms.
  await expect.poll(works).toHaveLength(1)
  // The recording has to be running when the rooms are deleted, since it is what keeps the room on
  // the phone.
  await startRecording(page, /Записать голосовую/)
  await emptyAtDesk('Запись в удалённом', page)
  await page
    .getByRole('button', { name: /Остановить запись/ })
    .first()
    .click()
  await page.locator('.estimate-voice-note').waitFor()
  await page.getByText('Конфликт с сервером: нажмите').click()
  page.on('dialog', (question) => void question.accept())
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('work'))
  const price = line.getByLabel('Цена, ₽')
  // The price is typed and the field keeps the focus, so the choice meets input that has not been
  // left yet.
  await price.fill('900')
  // On some phones a press on a button leaves the focus in the field.
  await page.getByRole('button', { name: 'Сохранить мою как копию' }).dispatchEvent('click')
  await page.getByText('Конфликт решён').first().waitFor({ state: 'attached' })
  // Typed after the choice, into the same line as before. The quantity checked next shows that the
  // line is still whole.
  await typeOutOfSight(price, '700')
  expect(await line.getByLabel('Кол-во').inputValue()).toBe('1')
  // The employee's version lives on under the old name with an addition, and the recording is
  // looked for there.
  await openRoomPhotos(page, 'Запись в удалённом (копия с телефона)')
  await page.locator('.estimate-voice-note').waitFor()
  // The unreadable amount is back as typed, while no field in the list of works is marked as
  // invalid.
  expect(await advance.inputValue()).toBe('3ю5')
  expect(await page.locator('#common-items-list [aria-invalid=true]').count()).toBe(0)
})

test('nobody chooses a version over the head of a photo that a full phone could not store', async () => {
  const { page } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await signInOnPhone(page, 'anna')
  await addRoomTo(page, 'Полный телефон')
  await saveStatus(page, 'Сохранено на телефоне')
  await expect.poll(() => ordersOf(site, 'Полный телефон').length).toBe(1)
  // Makes the writing of files fail inside the page and returns a function that puts the original
  // call back. It stays in the page, and the handle lets the test call it later.
  const letFilesBeWritten = await page.evaluateHandle(() => {
    const phone = (window as unknown as { Capacitor: { nativePromise: unknown } }).Capacitor
    const call = phone.nativePromise as (...words: string[]) => Promise<unknown>
    // The second word names the method; only writeFile is rejected, so other calls of the phone go
    // on as before. The text of the error appears again in the message to the employee.
    phone.nativePromise = (...words: string[]) =>
      words[1] === 'writeFile' ? Promise.reject(new Error('нет места')) : call(...words)
    return () => {
      phone.nativePromise = call
    }
  })
  await takePhoto(page)
  await page.getByText('Не удалось сохранить фото: нет места').first().waitFor()
  await emptyAtDesk('Полный телефон', page)
  // The photo that could not be written still waits in the queue, although the colleague's version
  // no longer has its room.
  expect(await page.locator('.estimate-photo-queue-item').count()).toBe(1)
  await typeOutOfSight(customerName(page), 'Полный телефон, правка')
  page.on('dialog', (question) => void question.accept())
  await page.getByRole('button', { name: 'Сохранить мою как копию' }).click()
  // The first attempt is turned down: going on would leave behind a photo that is stored nowhere
  // yet.
  await saveStatus(page, 'ещё не сохранён на телефоне')
  // With writing possible again, the same button goes through, and the photo is found in the copy.
  await letFilesBeWritten.evaluate((letThem) => letThem())
  await page.getByRole('button', { name: 'Сохранить мою как копию' }).click()
  await page.getByText('Конфликт решён').first().waitFor({ state: 'attached' })
  await openRoomPhotos(page, 'Полный телефон, правка (копия с телефона)')
  await photos(page).waitFor()
})

test('a photo on its way stays with its estimate, though the open one has the same rooms', async () => {
  const { page } = await openEstimates(site, 'owner')
  await addRoomTo(page, 'Оригинал')
  await saveStatus(page, 'Сохранено · версия 1')
  // Only the name differs. The rooms are taken over as they are, ids included, so a photo assigned
  // by room alone could land in either estimate.
  const asCopy = (document: StoredEstimate['document']) => ({
    ...document,
    customer: { ...document.customer, name: 'Близнец' },
  })
  await changeAtDesk('Оригинал', asCopy, 'estimate-copy')
  // Loads the page afresh, so that the list has the estimate just stored at the service.
  await page.reload()
  await openRoomPhotos(page, 'Оригинал')
  // Keeps the uploads under way while the other estimate is opened.
  const letGo = await holdRequests(page, '**/rooms/*/photos')
  const files = [await jpeg('one'), await jpeg('two', '#ddeeff')]
  await page.locator('.estimate-room-photos input[type=file]').setInputFiles(files)
  await page.getByText('Загрузка и подготовка…').waitFor()
  await openRoomPhotos(page, 'Близнец')
  // The queue belongs to the estimate in which the files were picked, so its twin shows none of
  // it.
  expect(await page.locator('.estimate-photo-queue-item').count()).toBe(0)
  letGo()
  await expect.poll(() => photoCount('Оригинал')).toBe(2)
  // Checked after both photos have arrived, when a wrong assignment would show at the service or
  // on the open page.
  expect([photoCount('Близнец'), await photos(page).count()]).toEqual([0, 0])
})

test('a photo picked without a network waits for it, and one that a colleague deleted is gone', async () => {
  const { page, context } = await openEstimates(site, 'owner')
  await addRoomTo(page, 'Без сети')
  await saveStatus(page, 'Сохранено · версия 1')
  await context.setOffline(true)
  await page.locator('.estimate-room-photos input[type=file]').setInputFiles(await jpeg('one'))
  await page
    .locator('.estimate-photo-queue-item', { hasText: 'Не удалось сохранить фото' })
    .waitFor()
  await context.setOffline(false)
  // No button is pressed for this: the return of the network alone has to send the waiting photo.
  await photos(page).waitFor()
  const [stored] = ordersOf(site, 'Без сети')
  // Plays the colleague's deletion directly on the stored record, without a request, so the page
  // goes on showing a photo that the service no longer has.
  const media = stored?.media[0]
  if (media) media.photos = []
  page.on('dialog', (question) => void question.accept())
  await pressTwice(page, page.getByRole('button', { name: 'Удалить фото' }))
  await photos(page).waitFor({ state: 'detached' })
  // Deleting what is already gone counts as done, so no failure may be reported.
  expect(await page.locator('#save-status').textContent()).not.toContain('Не удалось')
})

test('a recording goes on under a drawing, with the button that ends it above', async () => {
  const { page, context } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await context.grantPermissions(['microphone'], { origin: new URL(site.phone).origin })
  // The page's clock comes under control before the page sets up its timers; runFor can then pass
  // 1.5 seconds at once.
  await page.clock.install()
  await addRoomTo(page, 'Запись и чертёж')
  const countLocks = await watchScreen(page)
  await startRecording(page, /Записать голосовую/)
  // One lock keeps the screen on during the recording; after the end the count has to be back at
  // 0.
  await expect.poll(countLocks).toBe(1)
  await page.getByRole('tab', { name: 'Замер' }).click()
  await page.getByRole('button', { name: 'Нарисовать' }).click()
  await page.locator('.contour-editor-overlay').waitFor()
  // That makes about three checks with the drawing on top, none of which may end the recording.
  await page.clock.runFor(1500) // The check that ends a recording by itself runs twice a second.
  await page.getByRole('button', { name: /Остановить запись/ }).click()
  await saveStatus(page, 'Голосовая заметка сохранена')
  await expect.poll(countLocks).toBe(0)
  await page.getByRole('button', { name: 'Отмена', exact: true }).click()
  await page.getByRole('tab', { name: 'Фото' }).click()
  await startRecording(page, /Записать голосовую/)
  await page.getByRole('button', { name: /Снять помещение по маршруту/ }).click()
  await saveStatus(page, 'Запись остановлена: открылась съёмка помещения.')
  await page.getByRole('button', { name: 'Прервать' }).click()

  // Holds back requests for the microphone until the returned function is called, while requests
  // with video are served at once. This brings about an order that is rare otherwise: the filming
  // is open before the microphone asked for earlier arrives.
  const letMicrophoneCome = await page.evaluateHandle(() => {
    const { mediaDevices } = navigator
    // Bound to its object, because getUserMedia fails when called without it.
    const ask = mediaDevices.getUserMedia.bind(mediaDevices)
    let come = () => {}
    const isThere = new Promise<void>((resolve) => {
      come = resolve
    })
    mediaDevices.getUserMedia = (wishes) =>
      wishes?.video ? ask(wishes) : isThere.then(() => ask(wishes))
    return () => come()
  })
  await page.getByRole('button', { name: /Записать голосовую/ }).click()
  await page.getByRole('button', { name: /Снять помещение по маршруту/ }).click()
  await page.getByRole('button', { name: 'Прервать' }).waitFor()
  // The microphone comes too late, with the filming already on screen. No recording may start now,
  // and the row has to give the reason.
  await letMicrophoneCome.evaluate((come) => come())
  await page.locator('.estimate-voice-note-row', { hasText: 'открылась съёмка' }).waitFor()
  await page.getByRole('button', { name: 'Прервать' }).click()
  // One note was ended by hand and one by the filming; the attempt without a microphone has added
  // none.
  expect(await page.locator('.estimate-voice-note').count()).toBe(2)

  await startRecording(page, /Записать голосовую/)
  await page.setViewportSize({ width: 320, height: 360 }) // The keyboard is open.
  await page.getByLabel('Заметки о помещении').click()
  await page.setViewportSize(PHONE.viewport)
  // Leaving the room doesn't end the recording, so it is still running when a second one is
  // started in the new room.
  await page.getByRole('button', { name: '‹ Помещения' }).click()
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  await page.getByRole('tab', { name: 'Фото' }).click()
  await page.getByRole('button', { name: /Записать голосовую/ }).click()
  await saveStatus(page, 'Запись остановлена: началась новая заметка.')
  // The third note is the one ended by the new recording, which is itself still running and not
  // counted.
  expect(await page.locator('.estimate-voice-note').count()).toBe(3)
})
