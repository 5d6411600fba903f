// The 3D pages over the estimate page, in the app and in a browser. Small pages stand in for the editor and
// the viewer here: they write down what the page below them asks.

import type { Locator, Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { saveStatus, takePhoto } from './estimate-page.ts'
import {
  holdRequests,
  openEstimates,
  openPage,
  PHONE,
  pressTwice,
  signInOnPhone,
  useSite,
} from './site.ts'

declare global {
  /** What was asked of the framed pages. Only the pages of this file have it. */
  var asked: string[]
}

const site = useSite()

/**
 * The names without their common prefix. Each small page defines a function called KORVANT_ plus
 * the name for every one of them.
 */
const HOOKS = ['SET_3D_ACTIVE', 'DISPOSE_3D', 'REFRESH_SELECTIONS']

/**
 * Must run before the first 3D frame is opened, because a route answers only requests made after
 * it is set. The one button fills the whole frame, so a press anywhere in it asks the host to
 * close. Each hook adds a line to the parent's list, for example "viewer SET_3D_ACTIVE false"; a
 * hook called without an argument leaves just "viewer DISPOSE_3D", since the empty end is trimmed.
 */
async function useSmallPages(page: Page) {
  for (const name of ['three-d', 'viewer'])
    await page.route(`**/${name}.html*`, (route) =>
      route.fulfill({
        contentType: 'text/html',
        body: `<title>${name}</title><button style="position: fixed; inset: 0; width: 100%"
          onclick="parent.KORVANT_WEB_3D_HOST.close()">‹</button><script type="module">
          parent.asked ??= []
          for (const hook of ${JSON.stringify(HOOKS)})
            window['KORVANT_' + hook] = (on) => parent.asked.push([name, hook, on ?? ''].join(' ').trim())
          const name = '${name}'
        </script>`,
      }),
    )
}

/** Expects what was asked of the framed pages since the last time. */
async function expectAsked(page: Page, expected: string[]) {
  // The list does not exist until the first frame has loaded, and undefined >= count is false, so
  // this goes on waiting until then.
  await page.waitForFunction((count) => globalThis.asked?.length >= count, expected.length)
  // splice(0) hands over the whole list and empties it. Extra, repeated or reordered entries
  // therefore fail the comparison, and the next call starts from nothing.
  expect(await page.evaluate(() => asked.splice(0))).toEqual(expected)
}
/**
 * Looks only at frames that are direct children of the body, so frames inside a dialog are not
 * counted. Titles come in document order.
 */
const frameTitles = (page: Page) =>
  page
    .locator('body > iframe')
    .evaluateAll((frames) => frames.map((frame) => frame.getAttribute('title')))

/**
 * Long enough for openViewer to take it; the word "short" in the next test is refused.
 */
const TOKEN = 'release-0123456789'

// Follows two layers up and down again: estimate, editor, viewer, then back. After each step the
// exact list of hook calls is compared, so every expectation also proves that nothing else was
// asked in between.
test('in the app the frame on top draws and takes the steps back, down to the estimate', async () => {
  const { page, errors } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await useSmallPages(page)
  await page.locator('.estimate-app').waitFor()
  // Plays the phone's shell by sending a "phone:" event to the window. The void keeps the boolean
  // result of dispatchEvent out of the answer.
  const tell = (name: string, detail = {}) =>
    page.evaluate(
      ([type, detail]) => void dispatchEvent(new CustomEvent(`phone:${type}`, { detail })),
      [name, detail] as const,
    )
  const open = () =>
    page.evaluate(() => window.KORVANT_OPEN_3D?.('./three-d.html?estimate=e&room=r'))
  const asks = (...expected: string[]) => expectAsked(page, expected)

  await open()
  await asks('three-d SET_3D_ACTIVE true')
  // A second request while the editor is already up must not stack another frame: one title is
  // expected below.
  await open()
  expect(await frameTitles(page)).toEqual(['3D-проект помещения'])
  // closest begins with the shell itself, so it does not matter whether inert is set on the shell
  // or on something around it.
  expect(
    await page.locator('#estimate-shell').evaluate((shell) => shell.closest('[inert]')),
  ).not.toBe(null)

  expect(
    await page.evaluate(() => {
      // Caught inside the page, because an error that crosses evaluate gets Playwright's own words
      // added to its message and would no longer equal the text below.
      try {
        return window.KORVANT_3D_HOST?.openViewer('short')
      } catch (error) {
        return (error as Error).message
      }
    }),
  ).toBe('Неверная версия комнаты.')
  await page.evaluate((token) => window.KORVANT_3D_HOST?.openViewer(token), TOKEN)
  // The editor beneath is told twice that it is not active. Both entries have to be listed, since
  // the whole list is compared.
  await asks(
    'three-d SET_3D_ACTIVE false',
    'three-d SET_3D_ACTIVE false',
    'viewer SET_3D_ACTIVE true',
  )
  // In the background neither frame may draw. On return the viewer alone is woken, because it is
  // on top, and the editor stays at false.
  await tell('pause')
  await asks('three-d SET_3D_ACTIVE false', 'viewer SET_3D_ACTIVE false')
  await tell('appStateChange', { isActive: true })
  await asks('three-d SET_3D_ACTIVE false', 'viewer SET_3D_ACTIVE true')

  // One step back takes off one layer: the viewer is disposed of first, and then the editor is
  // made active and told to refresh its selections.
  await tell('backButton')
  await asks('viewer DISPOSE_3D', 'three-d SET_3D_ACTIVE true', 'three-d REFRESH_SELECTIONS')
  await tell('backButton')
  await asks('three-d DISPOSE_3D')
  expect(await frameTitles(page)).toEqual([])
  // With the last frame gone the host must give up the back step and the inert mark, or the
  // estimate would stay out of reach.
  expect(await page.evaluate(() => window.KORVANT_HANDLE_BACK)).toBeUndefined()
  expect(await page.locator('#estimate-shell').evaluate((shell) => shell.closest('[inert]'))).toBe(
    null,
  )
  expect(errors).toEqual([])
})

test('only the link of a released room is sent on, and a sheet as a PDF without running its scripts', async () => {
  const { page, errors } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await useSmallPages(page)
  await page.locator('.estimate-app').waitFor()
  await page.evaluate(() => window.KORVANT_OPEN_3D?.('./three-d.html'))
  const link = `${site.web}/viewer.html?release=${TOKEN}`
  // Turns the promise into a plain word: "sent" when it resolves, the error's message when it
  // rejects.
  const share = (address: string) =>
    page.evaluate(
      (address) =>
        window.KORVANT_3D_HOST?.share(address).then(
          () => 'sent',
          (error: Error) => error.message,
        ),
      address,
    )
  for (const other of [`${link}&x=1`, link.replace('127.0.0.1', 'example.org')])
    expect(await share(other)).toBe('Можно отправить только ссылку этой версии комнаты.')
  // Not awaited yet, because the dialog has to be read and closed before the outcome is asked for.
  // Closing it counts as sent here, while closing the file dialog below rejects with AbortError.
  const sent = share(link)
  const shareSheet = page.getByRole('dialog').filter({ hasText: 'Отправить комнату клиенту' })
  expect(await shareSheet.locator('a').first().getAttribute('href')).toBe(link)
  await shareSheet.getByText('Закрыть').click()
  expect(await sent).toBe('sent')

  // The name carries a step up to another folder; the download must keep just the last part,
  // "Потолок.png". The catch passes on the error's name, which can be compared after crossing
  // evaluate.
  const saved = page.evaluate(() =>
    window.KORVANT_3D_HOST?.saveFile(new Blob(['a']), '../Потолок.png').catch(({ name }) => name),
  )
  const fileSheet = page.getByRole('dialog').filter({ hasText: 'Сохранить или отправить файл' })
  expect(await fileSheet.getByText('Скачать').getAttribute('download')).toBe('Потолок.png')
  await fileSheet.getByText('Закрыть').click()
  expect(await saved).toBe('AbortError')

  const show = (view: object) =>
    page.evaluate((view) => window.KORVANT_3D_HOST?.showProjectSheet(view), view)
  const overlay = page.getByRole('dialog', { name: 'Лист проекта' })
  // The loading call returns an id that the finished sheet has to bring back. Here the sheet is
  // left first, so the late html with the old id returns undefined and opens no dialog.
  const late = await show({ loading: true })
  await overlay.getByText('Подготавливаем лист проекта…').waitFor()
  await overlay.getByText('← Назад').click()
  expect(await show({ html: '<p>Поздно</p>', requestId: late })).toBeUndefined()
  expect(await overlay.count()).toBe(0)

  const requestId = await show({ loading: true })
  // The script tries to mark the parent's host, which shows later whether it ran. The print button
  // is there to be hidden in the overlay.
  const html = `<!doctype html><html><head><title>Лист</title></head><body style="margin:0">
    <script>parent.KORVANT_3D_HOST.stolen = true</script>
    <button class="print">Печать</button><h1 data-pdf-atomic>Гостиная</h1></body></html>`
  // The colon and the quotes in the title must not reach the file name: "Кухня: «север»" becomes
  // "Кухня север".
  await show({ html, title: 'Кухня: «север» у Марины Юрьевны Беловой', requestId })
  const sheet = overlay.frameLocator('iframe')
  await sheet.getByText('Гостиная').waitFor()
  expect(await sheet.getByText('Печать').isVisible()).toBe(false)
  await overlay.getByText('Поделиться PDF').click()
  const pdfSheet = page.getByRole('dialog').filter({ hasText: 'Поделиться сметой' })
  await pdfSheet.getByText('Кухня север у Марины Юрьевны Беловой.pdf').first().waitFor()
  await pdfSheet.getByText('Закрыть').click()
  // Closing the share dialog leads back to the sheet, not all the way to the editor.
  await overlay.getByText('Поделиться PDF').waitFor()
  expect(await page.evaluate(() => 'stolen' in (window.KORVANT_3D_HOST ?? {}))).toBe(false)
  // The browser reports a script stopped by a sandbox with a message that says "sandboxed". That
  // one is expected here, and any other error still fails.
  expect(errors.filter((error) => !error.includes('sandboxed'))).toEqual([])
})

test('a room opens in 3D in the app once the service has its measurement', async () => {
  const { page, context } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await signInOnPhone(page, 'owner')
  await useSmallPages(page)
  await page.getByText('Совпадает с сервером').first().waitFor() // The phone has the estimates.
  await page.goto(`${site.phone}/estimate.html?estimate=estimate-demo-flat`)
  await openFirstRoom(page)
  const openButton = page.getByRole('button', { name: 'Открыть 3D', exact: true })
  const api = '**/api/**'
  // Taking a route away gives the page no event, unlike setOffline(false), after which the browser
  // itself reports the network. So the page is made to look again by hand.
  const lookAgain = () => document.dispatchEvent(new Event('visibilitychange'))
  // Each entry holds the warning, the way to lose the connection and the way to get it back.
  const losses: [warning: string, lose: () => Promise<unknown>, find: () => Promise<unknown>][] = [
    ['⚠ Нет сети', () => context.setOffline(true), () => context.setOffline(false)],
    [
      '⚠ Сервер недоступен',
      () => context.route(api, (route) => route.abort()),
      () => context.unroute(api).then(() => page.evaluate(lookAgain)),
    ],
  ]
  // The warning must be gone before the next round, so that each round sees its own warning and
  // the last one leaves the connection working for the opening below.
  for (const [warning, lose, find] of losses) {
    await lose()
    await openButton.click()
    await page.getByText(warning).waitFor()
    await find()
    await page.getByText(warning).waitFor({ state: 'hidden' })
  }
  await openButton.click()
  await page.locator('iframe[title="3D-проект помещения"]').waitFor()
  const address = await page.locator('body > iframe').getAttribute('src')
  expect(address).toMatch(/module=demo-taliven-nord&project=[\w-]+&estimate=[\w-]+&room=/)
  // Closing returns to the same tab of the room that 3D was opened from.
  await page.evaluate(() => window.KORVANT_3D_HOST?.close())
  expect(await page.getByRole('tab', { selected: true }).textContent()).toBe('3D')

  // The room's photos are sent before it opens, and a slow line takes a while.
  const sendPhotos = await holdRequests(page, /\/photos$/)
  // The hold on photo requests has to stand before the picture is taken, or the photo could be
  // sent before the waiting message is seen.
  await page.getByRole('tab', { name: 'Фото' }).click()
  await takePhoto(page)
  await page.getByText('Фото сохранено на телефоне.').waitFor()
  await page.getByRole('tab', { name: '3D' }).click()
  await openButton.click()
  await page.getByText(/^Отправляем фото сметы: 2 из 3\. 3D откроется само\.$/).waitFor()
  // Nothing is pressed after this: the frame has to come by itself, as the message promised.
  sendPhotos()
  await page.locator('iframe[title="3D-проект помещения"]').waitFor()
  await page.evaluate(() => window.KORVANT_3D_HOST?.close())

  // Two rooms in a row: a walk in the one that opens must not lead into the other.
  const rooms = await page.evaluate(() => {
    // The real function is kept and called from the wrapper, so rooms still open while their
    // addresses are written down.
    const open = window.KORVANT_OPEN_3D
    window.KORVANT_OPEN_3D = (address, operations) => {
      Object.assign(window, { asked: [...(window.asked ?? []), address] })
      open?.(address, operations)
    }
    const buttons = [...document.querySelectorAll<HTMLElement>('[data-three-d-room]')].slice(0, 2)
    // Both presses happen in one go, with no chance for an answer to the first to arrive between
    // them.
    for (const button of buttons) button.click()
    return buttons.map(({ dataset }) => dataset.threeDRoom)
  })
  await page.locator('iframe[title="3D-проект помещения"]').waitFor()
  // Buttons are disabled while a room is on its way. Waiting for none to be disabled lets a wrong
  // second opening show up before the list is read.
  await page.waitForFunction(() => !document.querySelector('[data-three-d-room]:disabled'))
  // The list also holds hook calls from the small page, and the filter leaves just the addresses.
  // They may be relative, hence the base given to URL below.
  const opened = await page.evaluate(() => asked.filter((entry) => entry.includes('estimate=')))
  expect(opened.map((entry) => new URL(entry, site.phone).searchParams.get('room'))).toEqual([
    rooms[1],
  ])
})

/**
 * Needs an estimate that is already open. The card is awaited as attached, not visible, and the
 * room is opened through the page's menu object, so it works even where the card is out of sight.
 * It ends on the last tab, which holds the button that opens 3D.
 */
async function openFirstRoom(page: Page) {
  await page.locator('.estimate-room').first().waitFor({ state: 'attached' })
  await page.evaluate(() => {
    const card = document.querySelector<HTMLElement>('.estimate-room')
    window.KORVANT_ESTIMATE_MENU?.openRoom(card?.dataset.roomId ?? '')
  })
  await page.getByRole('tab').last().click()
}

test('in a browser the address leads back into 3D, until the employee leaves it', async () => {
  const { page, context, errors } = await openEstimates(site, 'owner')
  await useSmallPages(page)
  await page.locator('.estimate-order-open').first().click()
  await page.waitForURL(/estimate=/)
  await openFirstRoom(page)
  const frame = page.locator('iframe[title="3D-проект помещения"]')
  // Returns the frame's address, so later openings can be compared with the first: an equal
  // address means the same project and room.
  const open = async () => {
    await page.getByRole('button', { name: 'Открыть 3D', exact: true }).click()
    await frame.waitFor()
    expect(page.url()).toMatch(/threeD=1/)
    return frame.getAttribute('src')
  }
  const opened = await open()
  await page.goBack()
  await frame.waitFor({ state: 'detached' })
  // Polled, because the address may settle a moment after the frame is gone.
  await expect.poll(() => page.url()).not.toMatch(/threeD|project/)

  expect(await open()).toBe(opened)
  // The frame is closed by the reload and comes back from the address alone, without a press.
  await page.reload()
  await frame.waitFor()
  expect(await frame.getAttribute('src')).toBe(opened)

  // The session ends elsewhere; the same person signs in again.
  const signInAnew = async (login: string) => {
    await context.clearCookies()
    // Clearing cookies tells the page nothing. The focus event makes it check, and the frame must
    // go before the sign-in form is used.
    await page.evaluate(() => void dispatchEvent(new Event('focus')))
    await frame.waitFor({ state: 'detached' })
    await page.getByLabel('Логин', { exact: true }).fill(login)
    await page.getByRole('textbox', { name: 'Пароль' }).fill(`demo-${login}`)
    await page.getByRole('button', { name: 'Войти', exact: true }).click()
  }
  await signInAnew('owner')
  await frame.waitFor()
  expect(await frame.getAttribute('src')).toBe(opened)
  // The next person is not led to edits that are not theirs.
  await signInAnew('anna')
  // Waits until the new person's name is in the page, so the checks below look at their screen and
  // not at the sign-in form.
  await page.getByText('Анна Ковалёва').first().waitFor({ state: 'attached' })
  await expect.poll(() => page.url()).not.toMatch(/threeD|project/)
  expect(await frame.count()).toBe(0)
  expect(errors).toEqual([])
})

test('3D in a frame that others have made is not opened again by a reload', async () => {
  const { page } = await openEstimates(site, 'owner')
  // Runs before the page's own scripts, but only from the next load on, which is the goto below.
  await page.addInitScript(() => {
    const open = () => document.body.append('opened by others')
    const attach = () => ({ open, close() {}, notifyAiState() {} })
    Object.defineProperty(window, 'KORVANT_ATTACH_WEB_3D_HOST', { get: () => attach, set() {} })
  })
  await page.locator('.estimate-order-open').first().click()
  await page.waitForURL(/estimate=/)
  // The mark is put in by hand. It is obeyed once and then dropped, while the estimate's own part
  // of the address stays.
  await page.goto(`${page.url()}&threeD=1`)
  await page.getByText('opened by others').waitFor()
  expect(page.url()).toMatch(/estimate=/)
  expect(page.url()).not.toMatch(/threeD/)
})

test('in a browser the client’s room has a tab of its own, or a frame where none may open', async () => {
  const { page, context } = await openEstimates(site, 'owner')
  await useSmallPages(page)
  await page.locator('.estimate-order-open').first().click()
  await openFirstRoom(page)
  await page.getByRole('button', { name: 'Открыть 3D', exact: true }).click()
  await page.frameLocator('body > iframe').getByRole('button').waitFor()
  const openViewer = () =>
    page.evaluate((token) => window.KORVANT_WEB_3D_HOST?.openViewer(token), TOKEN)
  // The wait for the new tab has to begin before the call that opens it, or the event could be
  // missed.
  const [tab] = await Promise.all([context.waitForEvent('page'), openViewer()])
  await tab.waitForURL(`${site.web}/viewer.html?release=${TOKEN}`)
  // The client's page must get no handle on the employee's page.
  expect(await tab.evaluate(() => window.opener)).toBe(null)
  expect(await frameTitles(page)).toEqual(['3D-проект помещения'])
  await page.evaluate(() => {
    // This is what a browser that blocks new windows returns. The viewer then comes as a second
    // frame after the editor's.
    window.open = () => null
  })
  await openViewer()
  expect(await frameTitles(page)).toEqual(['3D-проект помещения', 'Комната клиента'])
})

test('a double press on the way out of 3D leaves 3D only, and the next press counts at once', async () => {
  const { page } = await openEstimates(site, 'owner')
  await useSmallPages(page)
  // The device has slept since this page was loaded.
  await page.evaluate(() => {
    // One hour is 3,600,000 ms. With the origin moved back, timeOrigin plus an event's timeStamp
    // lies an hour behind Date.now(), as it does when the page's clock stood still during sleep.
    const value = performance.timeOrigin - 3_600_000
    Object.defineProperty(performance, 'timeOrigin', { value })
  })
  await page.locator('.estimate-order-open').first().click()
  await openFirstRoom(page)
  const openButton = page.getByRole('button', { name: 'Открыть 3D', exact: true })
  const photos = page.getByRole('tab', { name: 'Фото' })
  const frame = page.locator('iframe[title="3D-проект помещения"]')
  const openAndLeaveOver = async (covered: Locator) => {
    // The middle is measured before 3D covers the element. With left 100 and width 80, x is 140.
    const [x, y] = await covered.evaluate((element) => {
      const { left, top, width, height } = element.getBoundingClientRect()
      return [left + width / 2, top + height / 2] as const
    })
    await openButton.click()
    // Without this wait the first press could still land on the estimate.
    await page.frameLocator('body > iframe').getByRole('button').waitFor()
    // The first press hits the button that fills the frame and closes 3D. The second falls on
    // whatever lies at that point underneath and must do nothing there.
    await pressTwice(page, { x, y })
    await frame.waitFor({ state: 'detached' })
  }
  const chosenTab = () => page.getByRole('tab', { selected: true }).textContent()

  await openAndLeaveOver(openButton)
  // One click without a retry: the guard against the second press must not swallow a press
  // elsewhere.
  await photos.click()
  expect(await chosenTab()).toBe('Фото')
  expect(await frame.count()).toBe(0)

  await page.getByRole('tab', { name: '3D' }).click()
  await openAndLeaveOver(photos)
  // Had the second press counted, the photo tab would be chosen now.
  expect(await chosenTab()).toBe('3D')
  const pressAgain = async () => {
    await photos.click()
    return chosenTab()
  }
  // Here the press falls on the very spot that was guarded, so it is repeated until it counts.
  await expect.poll(pressAgain).toBe('Фото')
})

test('a room that is left before its 3D project has come does not open over the next screen', async () => {
  const { page } = await openEstimates(site, 'owner')
  await useSmallPages(page)
  await page.locator('.estimate-order-open').first().click()
  await openFirstRoom(page)
  // The promise's own resolve serves as the route handler. It receives the request and does not
  // answer it, so the project stays on its way until continue is called.
  const asked = new Promise<Route>((ask) => void page.route('**/from-estimate', ask))
  await page.getByRole('button', { name: 'Открыть 3D', exact: true }).click()
  const request = await asked
  await page.goBack()
  await page.getByRole('button', { name: 'Открыть помещение' }).first().waitFor()
  await request.continue()
  // An enabled button means the answer has been dealt with. Checking for frames sooner would prove
  // nothing.
  await page.waitForFunction(() => !document.querySelector('[data-three-d-room]:disabled'))
  expect(await frameTitles(page)).toEqual([])
})

test('an error page that comes in place of the editor does not stay over the estimate', async () => {
  const { page } = await openEstimates(site, 'owner')
  // The error page comes with status 200: not every browser tells a page the status of an answer.
  await page.route('**/three-d.html*', (route) =>
    route.fulfill({ contentType: 'text/html', body: '<h1>502 Bad Gateway</h1>' }),
  )
  await page.locator('.estimate-order-open').first().click()
  await openFirstRoom(page)
  await page.getByRole('button', { name: 'Открыть 3D', exact: true }).click()
  await saveStatus(page, /^Не удалось загрузить 3D/)
  expect(await frameTitles(page)).toEqual([])

  // Once the editor has opened, nobody is told any more that it did not.
  await page.unroute('**/three-d.html*')
  await page.getByRole('button', { name: 'Открыть 3D', exact: true }).click()
  // The lookahead takes any status that does not begin with the failure text, an empty one too.
  await saveStatus(page, /^(?!Не удалось)/)
})
