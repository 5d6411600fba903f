// The panels of the 3D editor: what is typed and pressed in them, and what the room makes of it. An empty
// canvas stands in for the scene, which would need seconds for each picture here.

import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { leaveSceneEmpty, workWithoutEstimates } from './editor-page.ts'
import { LAPTOP, MODULE, openPage, pressTwice, signIn, useSite } from './site.ts'

/**
 * The tests reach the service behind the page through this object too, and so can compare a panel
 * with the stored records or change a record behind the page's back.
 */
const site = useSite()

/**
 * Sign-in, empty scene and missing estimates are all arranged before the address is opened, so
 * that they hold while the page loads. The query is appended as it is and has to begin with "&",
 * as in "&project=…".
 */
async function openEditor(query = '') {
  const { page, context, errors } = await openPage(site, site.blank, LAPTOP)
  await signIn(site, context, 'owner')
  await leaveSceneEmpty(page)
  await workWithoutEstimates(page)
  await page.goto(`${site.web}/three-d.html?module=${MODULE}${query}`)
  await page.locator('#three-d-scene canvas').waitFor()
  return { page, errors }
}

/**
 * A click on a summary toggles its section: called twice with one title, this shuts the section
 * again. The title may be a part of the heading's text.
 */
const openSection = (page: Page, title: string) =>
  page.locator('summary', { hasText: title }).click()
/**
 * innerText keeps the line breaks of the layout; the expectation with "стена AB\n0.80 × 2.15 м"
 * further down rests on that.
 */
const textOf = (page: Page, id: string) => page.locator(`#${id}`).innerText()

test('a size may pass through one that does not fit, and a comma is a decimal sign', async () => {
  const { page, errors } = await openEditor()
  const area = () => page.locator('#three-d-summary b').innerText()
  // Other forms on the page have a field with this caption, too. The room's own comes first, here
  // and wherever first() follows a caption of a size.
  const width = page.getByLabel('Ширина, м').first()
  // Key by key, so that the editor meets every value on the way: "4,25" passes through "4", "4,"
  // and "4,2". A fill would set the whole text at once.
  const type = async (typed: string) => {
    await width.click()
    await width.press('Control+a')
    await width.pressSequentially(typed)
  }
  await openSection(page, 'Мебель и конструкции')
  await page.getByLabel('Шаблон предмета').selectOption('Диван')
  await page.getByRole('button', { name: 'Добавить предмет' }).click()

  // The room is 5 × 4 m before this. With a width of 1 m the sofa would stand outside, so the
  // field keeps the "1" while the area stays at 5 × 4 = 20 m².
  await type('1')
  expect([await width.inputValue(), await area()]).toEqual(['1', '20.0 м²'])
  expect(await textOf(page, 'object-status')).toContain('мебель выйдет за границу')
  // Typed on without selecting, so "1" becomes "12". That fits: 12 × 4 = 48 m², and the complaint
  // goes away.
  await width.pressSequentially('2')
  expect([await width.inputValue(), await area()]).toEqual(['12', '48.0 м²'])
  expect(await textOf(page, 'object-status')).toBe('')

  await type('4,25')
  expect([await width.inputValue(), await area()]).toEqual(['4.25', '17.0 м²'])
  // A width of 2 is not taken over either. Enter ends the typing, and the field falls back to the
  // last width that was accepted, 4.25.
  await type('2')
  await width.press('Enter')
  expect(await width.inputValue()).toBe('4.25')
  // An emptied field is no width of zero: as soon as another field is filled in, the last accepted
  // width returns, and 4.25 × 4 = 17 m² still stands.
  await width.fill('')
  await page.getByLabel('Высота, м').first().fill('3')
  expect([await width.inputValue(), await area()]).toEqual(['4.25', '17.0 м²'])
  expect(errors).toEqual([])
})

test('as many lamps hang as were chosen, though the room was too small for them while it was typed', async () => {
  const { page, errors } = await openEditor()
  const summary = page.locator('#three-d-summary')
  const type = async (caption: string, typed: string) => {
    const field = page.getByLabel(caption).first()
    await field.press('Control+a')
    await field.pressSequentially(typed)
  }
  // Chosen while the room is still large enough for all eight. The choice has to outlive the sizes
  // typed next.
  await page.getByLabel('Точечные светильники').selectOption('8 точек')
  // On the way to 1.8 × 2 m the room gets too small for eight lamps, and six of them remain. The
  // summary names both numbers, the hung and the chosen.
  await type('Длина, м', '1.8')
  await type('Ширина, м', '2')
  await summary.getByText('6 из 8 точек').waitFor()
  // Typing 2.4 passes through "2" once more. If the editor had put the six in place of the chosen
  // eight, two lamps would be missing now. The exact match is needed because "6 из 8 точек"
  // contains "8 точек" as well.
  await type('Ширина, м', '2.4')
  await summary.getByText('8 точек', { exact: true }).waitFor()
  expect(errors).toEqual([])
})

test('a size that is deleted and typed again leaves the lamps where they hung', async () => {
  const { page, errors } = await openEditor()
  await page.getByLabel('Точечные светильники').selectOption('8 точек')
  await openSection(page, 'Проекты и сохранение')
  // Counts along with the service. Waiting for the message with the next number keeps the message
  // of the save before, which may still be on the page, from being taken for the new one.
  let version = 0
  // Reads the lamps from the stored record rather than from the page, and takes the last project
  // in the list for the one just saved.
  const savedLamps = async () => {
    version += 1
    await page.getByRole('button', { name: 'Сохранить проект' }).click()
    await page.getByText(`Проект сохранён · версия ${version}.`).waitFor()
    return site.service.records.list('three-d-projects').at(-1)?.design.fixturePositions
  }
  // Both sizes are filled in at once, without values between, so the lamps saved next are those of
  // a finished room of 4.2 × 3.6 m.
  await page.getByLabel('Ширина, м').first().fill('4.2')
  await page.getByLabel('Длина, м').first().fill('3.6')
  const before = await savedLamps()
  expect(before).toHaveLength(8)
  await openSection(page, 'Контур комнаты')
  // Each field gets the very value it already has. Point 2 lies at X 2.1 because the room is 4.2 m
  // wide and its middle is at 0.
  for (const [caption, size] of [
    ['Ширина, м', '4.2'],
    ['Длина, м', '3.6'],
    ['X точки 2, м', '2.1'],
  ] as const) {
    const field = page.getByLabel(caption).first()
    // With the caret at the end, one Backspace for each character empties the field: "4.2" goes
    // through "4." and "4" to nothing. The lamps must not be hung anew for any of these rooms.
    await field.press('End')
    for (const _letter of size) await field.press('Backspace')
    await field.pressSequentially(size)
    // Leaving the field ends the typing, so the save that follows sees a finished value.
    await field.press('Tab')
    // The caption is passed along as the message, to tell which of the three fields has moved the
    // lamps.
    expect(await savedLamps(), caption).toEqual(before)
  }
  expect(errors).toEqual([])
})

test('beside the panel to walk with the room has most of the window, however low that is', async () => {
  const { page } = await openEditor()
  await page.getByRole('button', { name: 'Изнутри комнаты' }).click()
  // Playwright gives a corner and a size; the comparison below needs the right and bottom edges as
  // well.
  const place = async (part: string) => {
    const { x = 0, y = 0, width = 0, height = 0 } = (await page.locator(part).boundingBox()) ?? {}
    return { right: x + width, bottom: y + height, x, y, width }
  }
  for (const [width, height] of [
    [1280, 800],
    [800, 480],
    [667, 375],
    [390, 844],
  ] as const) {
    await page.setViewportSize({ width, height })
    const [panel, room] = [await place('#walk-controls'), await place('#three-d-scene')]
    // The panel may stand to the left of the room or above it. Either one is enough, and touching
    // edges still count as apart.
    const isApart = panel.right <= room.x || panel.bottom <= room.y
    // The width of the window stands on both sides only to name the failing size. At 667 px, for
    // example, the room has to be wider than 333.5 px.
    expect({ width, isApart, isWide: room.width > width / 2 }).toEqual({
      width,
      isApart: true,
      isWide: true,
    })
  }
})

test('furniture moves up to the wall, and what is half typed stays meanwhile', async () => {
  const { page, errors } = await openEditor()
  await openSection(page, 'Мебель и конструкции')
  const add = page.getByRole('button', { name: 'Добавить предмет' })
  // Hovering scrolls the button into view. Without that the click would scroll, and the two
  // positions compared below would differ though the panel itself had not moved.
  await add.hover()
  const place = await add.boundingBox()
  await add.click()
  const form = page.locator('#object-editor')
  const status = () => textOf(page, 'object-status')
  expect(await status()).toContain('поставлен на свободное место')
  expect(await add.boundingBox()).toEqual(place) // The button has not moved: the next piece is added there, too.

  // Typed, but not confirmed with the form's button: the eight steps to the right must not wipe it
  // out.
  await form.getByLabel('Глубина, м').fill('0.5')
  const right = page.getByRole('button', { name: 'На 25 см вправо' }).first()
  for (let step = 0; step < 8; step += 1) await right.click()
  expect(await status()).toBe('Предмет остановлен у стены.')
  // The room is 5 m wide, so its wall stands at X 2.5. Half of the 1.2 m wide piece is 0.6, which
  // leaves 2.5 − 0.6 = 1.9 for its middle.
  expect(await form.getByLabel('X, м').inputValue()).toBe('1.9')
  expect(await form.getByLabel('Глубина, м').inputValue()).toBe('0.5')
  await form.getByRole('button', { name: 'Применить' }).click()
  expect(await textOf(page, 'obstacle-list')).toContain('1.2 × 0.5 × 2.4 м · X 1.9, Z 0')

  // Nine metres fit nowhere in a room of 5 × 4 m, so the turn is refused; the form goes on showing
  // the 90° that was asked for.
  await form.getByLabel('Ширина, м').fill('9')
  await form.getByRole('button', { name: 'Повернуть на 90°' }).click()
  expect(await status()).toContain('внутри контура комнаты')
  expect(await form.getByLabel('Угол, °').inputValue()).toBe('90')
  await form.getByLabel('Глубина, м').fill('0.6')
  expect(await form.getByLabel('Угол, °').inputValue()).toBe('0') // Nobody typed the refused angle.
  // Cancelling brings back the width from before the 9, not the refused one.
  await form.getByRole('button', { name: 'Отмена' }).click()
  expect(await form.getByLabel('Ширина, м').inputValue()).toBe('1.2')

  // What was typed beside a refused turn counts, at the form's own button and at the next move.
  await form.getByLabel('X, м').fill('0')
  // 4.4 m fit along the 5 m of the room but not across its 4 m. So the turn fails, while the width
  // alone is accepted at the old angle.
  await form.getByLabel('Ширина, м').fill('4.4')
  await form.getByRole('button', { name: 'Повернуть на 90°' }).click()
  await form.getByRole('button', { name: 'Применить' }).click()
  expect(await textOf(page, 'obstacle-list')).toContain('4.4 × 0.5 × 2.4 м · X 0, Z 0')
  // The same with the next move in place of the form's button. At 4.5 m the middle can go no
  // farther than 2.5 − 2.25 = 0.25, which is just the one step of 25 cm.
  await form.getByLabel('Ширина, м').fill('4.5')
  await form.getByRole('button', { name: 'Повернуть на 90°' }).click()
  await right.click()
  expect(await textOf(page, 'obstacle-list')).toContain('4.5 × 0.5 × 2.4 м · X 0.25, Z 0')
  await form.getByLabel('Ширина, м').fill('1.2')

  // Whoever goes on to the next piece means what was typed for this one.
  await form.getByLabel('Ширина, м').fill('0.9')
  // One press does two things: the first piece takes over its 0.9 m, and the form goes on to the
  // new piece with its own 1.2 m.
  await page.getByRole('button', { name: 'Добавить предмет' }).click()
  expect(await textOf(page, 'obstacle-list')).toContain('0.9 × 0.5 × 2.4 м')
  expect(await form.getByLabel('Ширина, м').inputValue()).toBe('1.2')
  // Here the typed width cannot be taken over. The new piece is added all the same, and the
  // message has to name the one that stayed as it was.
  await form.getByLabel('Ширина, м').fill('9')
  await page.getByRole('button', { name: 'Добавить предмет' }).click()
  expect(await status()).toMatch(/^Предмет поставлен .* Предмет «Шкаф» остался как был/)
  // This time the form's own button has told of the refusal, so the message on adding must end
  // without repeating it; hence the "$" in the pattern.
  await form.getByLabel('Ширина, м').fill('9')
  await form.getByRole('button', { name: 'Применить' }).click()
  await page.getByRole('button', { name: 'Добавить предмет' }).click()
  expect(await status()).toMatch(/^Предмет поставлен .* — ниже\.$/) // The refusal was read already.
  // Choosing another piece from the list tells of the refusal, too, but does not hold the user
  // back: the form already shows the chosen piece with its 0.9 m.
  await form.getByLabel('Ширина, м').fill('9')
  await page.getByRole('button', { name: '0.9 × 0.5 × 2.4 м' }).click()
  expect(await status()).toContain('внутри контура комнаты')
  expect(await form.getByLabel('Ширина, м').inputValue()).toBe('0.9')
  // Other pieces are still in the list, yet the form closes instead of going on to one of them.
  await form.getByRole('button', { name: 'Удалить предмет' }).click()
  expect(await form.isVisible()).toBe(false)
  expect(errors).toEqual([])
})

test('a window is added, gets blinds, becomes narrower and goes', async () => {
  const { page, errors } = await openEditor()
  await openSection(page, 'Окна и двери')
  const status = () => textOf(page, 'opening-status')
  const blinds = page.locator('#opening-covering-list')
  expect(await blinds.innerText()).toContain('Добавьте окно')
  // The same form is refused with 0.6 and accepted with 2: after a refusal the other fields need
  // not be filled in again.
  await page.locator('#opening-offset').fill('0.6')
  await page.locator('#add-opening').click()
  expect(await status()).toContain('не помещается на стене длиной 5.00 м')
  await page.locator('#opening-offset').fill('2')
  await page.locator('#add-opening').click()
  expect(await status()).toBe('Окно добавлено.')

  await blinds.getByLabel('Число створок').selectOption('3')
  await blinds.getByLabel('Оформление').selectOption('Рулонные полосатые')
  const second = blinds.getByLabel('Штора 2')
  await second.focus()
  // One percent for each press, 42 to 45, and for the second blind alone. The pattern allows no
  // further percentage between the three.
  for (let step = 0; step < 3; step += 1) await second.press('ArrowRight')
  expect(await blinds.innerText()).toMatch(/42 %[^%]+45 %[^%]+42 %/)

  await page.getByTitle('Изменить').click()
  await page.locator('#opening-width').fill('0.4')
  await page.locator('#opening-width').press('Enter')
  expect(await textOf(page, 'opening-list')).toContain('0.4 × 1.2 м · от пола 0.9 м')
  // Three sashes were chosen for the wider window. At 0.4 m only two remain, and the sliders have
  // to follow.
  expect(await blinds.getByRole('slider').count()).toBe(2)

  await page.locator('#opening-offset').fill('4')
  await page.locator('#add-opening').click()
  await page.getByTitle('Изменить').first().click()
  await page.locator('#opening-height').fill('1.3')
  // Going on to the other window without confirming: the first one takes over its 1.3 m, while the
  // form now shows the 1.2 m of the second.
  await page.getByTitle('Изменить').last().click()
  expect(await textOf(page, 'opening-list')).toContain('0.4 × 1.3 м · от пола 0.9 м')
  expect(await page.locator('#opening-height').inputValue()).toBe('1.2')
  // After this one window is left, and the next click relies on it: Playwright refuses to click
  // when a locator matches two elements.
  await page.getByTitle('Удалить', { exact: true }).last().click()
  await page.getByTitle('Удалить', { exact: true }).click()
  expect(await blinds.innerText()).toContain('Добавьте окно')
  expect(errors).toEqual([])
})

test('a save takes along what was typed into an open form, and outlives an expired sign-in', async () => {
  const { page, errors } = await openEditor()
  await openSection(page, 'Мебель и конструкции')
  await page.locator('#obstacle-width').fill('0.8')
  await page.locator('#obstacle-width').press('Enter')
  await openSection(page, 'Проекты и сохранение')
  const save = page.getByRole('button', { name: 'Сохранить проект' })
  // Fills in the open form and leaves its own button alone, so that the save has to fetch the
  // value itself.
  const typeAndSave = async (width: string) => {
    await page.locator('#edit-obstacle-width').fill(width)
    await save.click()
  }
  const status = page.locator('#project-status')
  // A width that does not fit stops the save, and the reason appears beside the save button. The
  // next save is version 1, so no number was used up.
  await typeAndSave('9')
  await status.filter({ hasText: 'внутри контура комнаты' }).waitFor()
  await typeAndSave('0.9')
  await status.filter({ hasText: 'Проект сохранён · версия 1.' }).waitFor()
  await page.locator('#obstacle-list').getByText('Шкаф').click()
  // An empty width counts as nothing typed: the project is saved, and the piece keeps its 0.9 m,
  // as the list shows further down.
  await typeAndSave('')
  await status.filter({ hasText: 'Проект сохранён · версия 2.' }).waitFor()
  // Who has read the refusal at the form's own button saves all the rest.
  await page.locator('#obstacle-list').getByText('Шкаф').click()
  await page.locator('#edit-obstacle-width').fill('9')
  await page.locator('#edit-obstacle-width').press('Enter')
  expect(await textOf(page, 'object-status')).toContain('внутри контура комнаты')
  await save.click()
  await status.filter({ hasText: 'Проект сохранён · версия 3.' }).waitFor()
  expect(await textOf(page, 'obstacle-list')).toContain('0.9 × 0.6 × 2.4 м')
  // Asked here and not at the end, before the sign-in is taken away on purpose.
  expect(errors).toEqual([])

  // The sessions vanish on the service only. The page learns of it from its next save.
  site.service.state.webSessions = []
  await page.getByLabel('Название проекта').fill('Кухня')
  await save.click()
  await status.filter({ hasText: 'Войдите' }).waitFor()
  await page.getByLabel('Пароль модуля').fill('demo-company')
  await page.getByLabel('Пароль модуля').press('Enter')
  await page.locator('#module-auth-status', { hasText: 'Вы вошли' }).waitFor()
  // Signing in does not repeat the refused save; it is pressed again. Version 4 shows that the
  // refused one was not counted.
  await save.click()
  await status.filter({ hasText: 'Проект сохранён · версия 4.' }).waitFor()
})

test('a line of light begins in the middle of a measured room, and each added one is counted', async () => {
  const measured = site.service.records.list('three-d-projects').find(({ room }) => room)
  const { page, errors } = await openEditor(`&project=${measured?.id}`)
  // The status lies in a section that has not been opened, so waiting for it to be visible would
  // be in vain; its presence in the page is enough.
  await page.locator('#project-status', { hasText: 'Открыт проект' }).waitFor({ state: 'attached' })
  const status = () => page.locator('#object-status').textContent()
  const add = page.getByRole('button', { name: 'Добавить световую линию' })
  // A window this low has no space for the whole panel, so the opened section has to be scrolled
  // up before its button can be seen.
  await page.setViewportSize({ width: 1280, height: 520 })
  await openSection(page, 'Световые линии')
  // The heading has come to the top, with its content below it.
  await expect
    .poll(() => add.evaluate((button) => button.getBoundingClientRect().bottom < innerHeight))
    .toBe(true)
  await add.click()
  await page.getByLabel('Длина, м').last().fill('0.9')
  await add.click()
  // The total is told when a line has been added, and left out below, where an existing one is
  // merely changed.
  expect(await status()).toBe('Световая линия обновлена. Всего линий: 2.')
  await page.getByTitle('Изменить').first().click()
  await page.getByRole('button', { name: 'Применить изменения' }).click()
  expect(await status()).toBe('Световая линия обновлена.')
  expect(errors).toEqual([])
})

test('a measured room is shown and keeps its measure', async () => {
  const { page, errors } = await openEditor()
  const answer = await page.request.get(`${site.web}/api/admin/three-d-projects?module=${MODULE}`)
  // These requests share the cookies of the page and are therefore signed in as the owner.
  const { projects } = await answer.json()
  const { id, source } = projects.find(({ roomSpec }: { roomSpec?: object }) => roomSpec)
  await page.goto(`${site.web}/three-d.html?module=${MODULE}&project=${id}`)
  await page.locator('#project-status', { hasText: 'Открыт проект' }).waitFor({ state: 'attached' })
  await openSection(page, 'Окна и двери')
  await openSection(page, 'Контур комнаты')
  expect(await page.getByLabel('Ширина, м').first().isDisabled()).toBe(true)
  expect(await textOf(page, 'opening-list')).toContain('Балконная дверь · стена AB\n0.80 × 2.15 м')
  // The openings of a measured room are shown without buttons to change or delete them, just as
  // its width is locked.
  expect(await page.locator('#opening-list button').count()).toBe(0)
  expect(await page.locator('#opening-covering-list b').allInnerTexts()).toContain(
    'Балконный проём · стена AB · 0.80 м',
  )
  expect(await page.locator('#contour-svg circle').count()).toBe(5)

  // The sheet that an installer works by says when it is out of date.
  const estimate = site.service.records.find('estimates', source.estimateId)
  const room = estimate?.document.rooms.find((one) => one.id === source.roomId)
  // Changes the measurement in the stored estimate only. The project still has its earlier one,
  // and this difference is what the sheet must report.
  if (room) room.measurement.heightMm = 2400
  await openSection(page, 'Презентация для клиента')
  // Listening starts before the click, as the new window could otherwise open unnoticed.
  const opened = page.waitForEvent('popup')
  await page.getByRole('button', { name: 'Открыть лист проекта' }).click()
  await (await opened).getByText('Замер в смете изменился').waitFor()
  expect(errors).toEqual([])
})

test('a line of light that is being changed keeps its place in a room that goes on as a new project', async () => {
  const { page, errors } = await openEditor()
  await openSection(page, 'Световые линии')
  await page.locator('#light-line-x').fill('1')
  await page.locator('#add-light-line').click()
  await page.locator('#light-line-list').getByTitle('Изменить').click()
  await openSection(page, 'Проекты и сохранение')
  // The room stays as it is and becomes a new project while the form for the line is still open.
  await page.locator('#project-select').selectOption('Новый проект')
  await page.locator('#ceiling-material').selectOption('satin')
  await page.locator('#light-line-length').fill('2')
  // Only the length was typed anew. X 1 in the list shows that the form still belonged to the line
  // from before the switch.
  await page.locator('#add-light-line').click()
  expect(await textOf(page, 'light-line-list')).toContain('2 м · X 1, Z 0')
  expect(errors).toEqual([])
})

test('a double press does one thing, by mouse and by key; steps go on counting', async () => {
  const { page, errors } = await openEditor()
  await openSection(page, 'Мебель и конструкции')
  const add = page.getByRole('button', { name: 'Добавить предмет' })
  const pieces = page.locator('#obstacle-list > *')
  await pressTwice(page, add)
  expect(await pieces.count()).toBe(1)
  const angle = async () => Number(await page.getByLabel('Угол, °').last().inputValue())
  const turn = page.locator('#rotate-obstacle-right')
  await turn.click() // This turn's message is shorter than the one before: at the end of the panel all moves down.
  const once = await angle()
  expect(Math.abs(once)).toBe(90)
  // Two real steps this time: from 90° the piece turns by 180° to 270°, which the field shows as
  // −90°. Were the second press swallowed, it would show something else.
  await pressTwice(page, turn)
  expect(await angle()).toBe(-once)

  const height = page.locator('#edit-obstacle-height')
  await height.fill('1.23')
  await height.press('ArrowUp')
  // One decimal of precision allows anything less than 0.05 away from 1.25. What matters is that
  // the step from an odd 1.23 leads to a value the field itself takes for valid.
  expect(Number(await height.inputValue())).toBeCloseTo(1.25, 1)
  expect(await height.evaluate((field: HTMLInputElement) => field.validity.valid)).toBe(true)

  await page.locator('#delete-selected-obstacle').focus()
  await page.keyboard.press('Enter')
  expect(await page.locator(':focus').getAttribute('id')).toBe('obstacle-type')
  // The focus has gone to the list of types, where a second Enter adds nothing. On a button to add
  // a piece it would have brought a new one.
  await page.keyboard.press('Enter')
  expect(await pieces.count()).toBe(0)
  expect(errors).toEqual([])
})
