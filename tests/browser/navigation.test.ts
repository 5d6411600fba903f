/*
 * Presses its way through the estimate page as a person would and checks where each step leads:
 * the browser's "back", dialogs, menus, the button that leads on, the scroll position and a
 * company screen with unsaved input. The tests share one site and ask for an opened page with a
 * login, then follow the heading or the focused element to know where they stand. All but the
 * scrolling test end by expecting that the page collected no errors.
 */
import { expect, test } from 'vitest'
import { openEstimates, PHONE, useSite } from './site.ts'

const site = useSite()

async function openEstimatePage(login: string) {
  const { page, errors } = await openEstimates(site, login)
  // A locator looks the element up anew at each use, so this one keeps telling the current
  // screen's title while the page moves on.
  const title = page.locator('.estimate-app-heading > strong')
  return { page, errors, title }
}

test('"back" closes what lies on top, walks the screens, and only then leaves the page', async () => {
  const { page, errors, title } = await openEstimatePage('anna')
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.getByLabel('Название объекта / клиент').fill('Дача')
  // The id comes into the address only after the name is typed. Waiting for it means that the
  // screens opened from here on are made with the id known, unlike the list's own step.
  await page.waitForURL(/estimate=/)
  await page.locator('#estimate-next').click() // There is no room yet, so the button adds the first one.
  expect(await title.innerText()).toBe('Помещение 1')

  const editor = page.locator('.contour-editor-overlay')
  await page.getByRole('button', { name: 'Нарисовать' }).click()
  await page.goBack()
  // The editor lay on top, so this step back may remove only the editor. The title is read below,
  // once the menu has been closed in the same way.
  await editor.waitFor({ state: 'detached' })
  const menu = page.locator('.estimate-room-menu')
  await menu.locator('summary').click()
  await page.goBack()
  // A closed menu stays in the document, so there is nothing to wait for as with the editor; its
  // open state is read instead.
  expect(await menu.evaluate((details: HTMLDetailsElement) => details.open)).toBe(false)
  expect(await title.innerText()).toBe('Помещение 1')

  // Three steps back from the room: the list of rooms, then the client's screen, which is headed
  // by the name typed above, then the list of objects.
  for (const screen of ['Помещения', 'Дача', 'Объекты']) {
    await page.goBack()
    await title.getByText(screen, { exact: true }).waitFor()
  }
  // The history's step for the list was made before the estimate had its id, and names it all the same.
  expect(page.url()).toMatch(/estimate=/)
  await page.goBack()
  await page.waitForURL(site.blank)
  expect(errors).toEqual([])
})

test('a dialog takes the focus, and gives it back however it is left', async () => {
  const { page, errors } = await openEstimatePage('anna')
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  const field = page.getByRole('button', { name: /^Дата замера/ })
  const focused = () => page.evaluate(() => document.activeElement?.textContent)
  // Functions and not promises, since each way must be carried out only after the dialog has been
  // opened for it.
  const ways: (() => Promise<unknown>)[] = [
    () => page.keyboard.press('Escape'),
    () => page.goBack(),
    () => page.mouse.click(5, 5), // beside the dialog
    // Some phones' browsers close a dialog without asking the page.
    () => page.locator('dialog').evaluate((dialog: HTMLDialogElement) => dialog.close()),
  ]
  for (const leave of ways) {
    await field.click()
    // No date is set, so the calendar's focus belongs on today: on the 7th the focused text is
    // "7". The day is asked of the page, so that the browser's own clock and time zone decide it.
    expect(await focused()).toBe(await page.evaluate(() => String(new Date().getDate())))
    await leave()
    await page.locator('dialog').waitFor({ state: 'detached' })
    // The button is found by its accessible name, which begins with "Дата замера", but its text
    // reads "Выбрать дату", and the text is what focused() answers.
    expect(await focused()).toBe('Выбрать дату')
  }
  expect(errors).toEqual([])
})

test('a keyboard leaves a menu behind it closed, and never stands on what is gone', async () => {
  const { page, errors } = await openEstimatePage('anna')
  // Without a listener Playwright dismisses a browser's question, and the room would not be
  // deleted.
  page.on('dialog', (question) => void question.accept())
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.locator('#estimate-next').click()
  const opener = page.getByLabel('Действия с помещением')
  const entry = page.getByRole('button', { name: 'Удалить помещение' })
  await opener.press('Enter')
  await entry.press('Tab')
  expect(await entry.isVisible()).toBe(false)
  await opener.press('Enter')
  await entry.press('Enter')
  // The pressed entry disappears together with its room, so the focus has to move to something
  // that is still there.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Помещения')
  expect(errors).toEqual([])
})

test('a tap beside an open menu closes it, and presses nothing', async () => {
  const { page, title, errors } = await openEstimatePage('anna')
  await page.getByRole('button', { name: '+ Новый замер' }).tap()
  await page.locator('#estimate-next').tap()
  const menu = page.locator('.estimate-room-menu')
  const next = page.locator('#estimate-next')
  await menu.locator('summary').tap()
  await next.tap()
  expect(await menu.getAttribute('open')).toBeNull()
  // The first tap only closed the menu: had it pressed the button as well, the label would be one
  // step further. The second tap below is the one that counts.
  expect(await next.innerText()).toBe('Далее: Смета')
  await next.tap()
  expect(await next.innerText()).toBe('Далее: Фото')
  expect(await title.innerText()).toBe('Помещение 1')
  expect(errors).toEqual([])
})

test('one button leads from the client through every room to the PDF', async () => {
  const { page, errors } = await openEstimatePage('anna')
  const next = page.locator('#estimate-next')
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  const roomSteps = ['Далее: Смета', 'Далее: Фото', 'Далее: 3D', '+ Добавить помещение']
  // Eight presses: one adds the first room, four lead through it and add the second, and three
  // lead through that one as far as its 3D tab. Each label is read before it is pressed.
  for (const label of ['+ Добавить помещение', ...roomSteps, ...roomSteps.slice(0, 3)]) {
    expect(await next.innerText()).toBe(label)
    await next.click()
  }
  // Typing recounts the estimate and redraws the shell; nothing of a card may double by it.
  await page.getByRole('tab', { name: 'Замер' }).click()
  // Both rooms' cards are in the document, so the field has to be narrowed down to the visible
  // one.
  await page.getByLabel('Длина, см', { exact: true }).locator('visible=true').fill('520')
  expect(await page.locator('[role="tabpanel"]').count()).toBe(2 * 4)
  await page.getByRole('tab', { name: 'Замер' }).press('ArrowLeft')
  await page.getByRole('button', { name: 'Далее: общие работы' }).click()
  await next.click()
  expect(await next.innerText()).toBe('PDF для клиента')
  expect(await next.isDisabled()).toBe(true) // Nothing is stored yet.
  expect(errors).toEqual([])
})

test('a new room opens at its name, however far down the screen before it was read', async () => {
  const small = { ...PHONE, viewport: { width: 360, height: 640 } }
  const { page } = await openEstimates(site, 'anna', small)
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  const scrolled = () => page.evaluate(() => scrollY)
  await page.evaluate(() => scrollTo(0, document.body.scrollHeight))
  // Makes sure that the page was really scrolled; on a screen that holds everything the last check
  // would pass without proving anything.
  expect(await scrolled()).toBeGreaterThan(0)
  await page.locator('#estimate-next').click()
  await page.getByLabel('Название помещения').waitFor()
  await expect.poll(scrolled).toBe(0)
})

test('a company screen with unsaved input stays until its owner agrees', async () => {
  const { page, errors, title } = await openEstimatePage('owner')
  const heading = page.locator('.company-screen:visible').getByRole('heading').first()
  let answer = false
  const questions: string[] = []
  // The listener reads the answer when a question comes, so setting the variable later is enough
  // to change the owner's mind.
  page.on('dialog', (dialog) => {
    questions.push(dialog.message())
    void (answer ? dialog.accept() : dialog.dismiss())
  })
  await page.getByRole('button', { name: 'Аккаунт' }).click()
  await page.getByRole('button', { name: /^Компания/ }).click()
  const contacts = page.getByRole('textbox', { name: /Контакты/ })
  await contacts.fill('Новый телефон')
  // Twice, because a refused step back has used up a step of the history: only the second try
  // shows that the page has put it back.
  for (const _ of [1, 2]) {
    await page.goBack()
    expect(await heading.innerText()).toBe('Компания')
  }
  expect(await contacts.inputValue()).toBe('Новый телефон')
  answer = true
  await page.getByRole('button', { name: 'Назад' }).click()
  await heading.getByText('Аккаунт').waitFor()
  // Two refused steps back and one press of the page's own button: that button asks as well, and
  // each way asks just once.
  expect(questions).toHaveLength(3)

  await page.reload()
  expect(await title.innerText()).toBe('Объекты')
  expect(await heading.count()).toBe(0)
  expect(errors).toEqual([])
})
