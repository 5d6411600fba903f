// One working day on one road: a measurer without a network, the office at a laptop, the client on an old
// phone. It can be walked by hand: everything is found by what one sees.

import { buffer } from 'node:stream/consumers'
import type { FrameLocator, Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { photoFile, readShot } from '../photos/marks.ts'
import {
  LAPTOP,
  OFFLINE_PHONE,
  openEstimates,
  openPage,
  restHand,
  signInOnPhone,
  useSite,
} from './site.ts'

const site = useSite()
const OLD_PHONE = { viewport: { width: 360, height: 640 }, hasTouch: true, isMobile: true }
const CLIENT = 'Ирина Лаптева'

/**
 * Worked out by hand, a square metre of canvas at 690 ₽ and a metre of profile at 210 ₽:
 *   living room  25.92 m² 17 884.80   22.40 m 4 704.00
 *   studio       27.61 m² 19 050.90   20.81 m 4 370.10
 *   study        12.72 m²  8 776.80   15.20 m 3 192.00
 * Together 57 978.60, less 5 % (2 898.93).
 */
const TOTAL = '55 079,67 ₽'

type View = Pick<Page, 'getByLabel' | 'getByRole' | 'getByText'>

/** Only what is in sight is looked for: the page keeps its other screens, which nobody can touch. */
const button = (view: View, name: string | RegExp, exact = false) =>
  view.getByRole('button', { name, exact }).filter({ visible: true }).last()
const words = (view: View, text: string | RegExp) =>
  view.getByText(text).filter({ visible: true }).last()
const field = (view: View, label: string | RegExp) =>
  view.getByLabel(label).filter({ visible: true }).last()

/** Two quick taps in one place count as one: only a later tap presses what has come there. */
const tapUntilSeen = (tap: () => Promise<unknown>, seen: Locator) =>
  expect.poll(() => tap().then(() => seen.isVisible())).toBe(true)

async function fill(view: View, values: Record<string, string | number>) {
  for (const [label, value] of Object.entries(values)) await field(view, label).fill(String(value))
}

test('what was measured without a network is designed, chosen by the client, and seen by the office', async () => {
  const measurer = await openPage(site, `${site.phone}/estimate.html`, OFFLINE_PHONE)
  await signInOnPhone(measurer.page, 'anna')
  await measurer.page.evaluate(() => navigator.serviceWorker.ready)
  await measurer.page.getByText('Совпадает с сервером').first().waitFor()
  await measurer.context.setOffline(true)
  await measureThreeRooms(measurer.page)
  await handOverPdf(measurer.page)
  await measurer.context.setOffline(false)
  await measurer.page.getByLabel('Сохранено и отправлено').waitFor()
  await measurer.context.close()

  const office = await openEstimates(site, 'owner', LAPTOP)
  await words(office.page, TOTAL).waitFor()
  await words(office.page, CLIENT).click()
  await words(office.page, 'Студия').click()
  await office.page.getByRole('tab', { name: '3D' }).click()
  await button(office.page, 'Открыть 3D', true).click()
  const project = office.page.frameLocator('iframe[title="3D-проект помещения"]')
  await furnish(project)
  await matchPhoto(office.page, project)
  const link = await publish(project)

  const client = await openPage(site, link, OLD_PHONE)
  await choose(client.page)
  expectStored(link)

  await project.getByRole('link', { name: 'Вернуться в Студия' }).click()
  await button(office.page, 'Открыть 3D', true).click()
  await button(project, 'Презентация для клиента').click()
  await words(
    project,
    /полотно глянцевое, одна световая линия, теневой контур, опуск 15 см/,
  ).waitFor()
  const errors = [...measurer.errors, ...office.errors, ...client.errors]
  expect(errors.filter((error) => !error.includes('INTERNET_DISCONNECTED'))).toEqual([])
})

async function measureThreeRooms(page: Page) {
  await button(page, '+ Новый замер').tap()
  await fill(page, {
    'Название объекта / клиент': CLIENT,
    'Заметки к смете': 'Домофон не работает',
  })
  await button(page, 'Дата замера').tap()
  await button(page, 'Сегодня').tap()

  // The room of the photo: a rectangle that lacks a corner.
  await addRoom(page, 'Студия')
  await fill(page, { 'Длина, см': 620, 'Ширина, см': 460, 'Высота потолка, см': 280 })
  await words(page, 'Усложнить форму').tap()
  await words(page, '+ Углы: срезать').tap()
  await field(page, 'Угол').selectOption({ label: 'Угол C' })
  await fill(page, { 'Катет к B, см': 140, 'Катет к D, см': 130 })
  await button(page, 'Применить').tap()
  await words(page, 'Изменение угла применено').tap() // A tap sends away the notice, which has been read.
  await addPrices(page)
  await button(page, 'Далее: Фото').tap()
  await fill(page, { 'Заметки о помещении': 'Карниз скрытый' })
  const chooser = page.waitForEvent('filechooser')
  await button(page, 'Камера').tap()
  const photo = { name: 'room.jpg', mimeType: 'image/jpeg', buffer: photoFile('window.jpg') }
  await (await chooser).setFiles(photo)
  await words(page, 'ожидает отправки').waitFor()

  await addRoom(page, 'Кабинет')
  await fill(page, { 'Длина, см': 400, 'Ширина, см': 300 })
  await words(page, 'Усложнить форму').tap()
  await words(page, '+ Ниша/вырез').tap()
  const niche = page.getByRole('group').filter({ hasText: '+ Ниша/вырез' }).last()
  await fill(niche, { 'Длина, см': 120, 'Ширина, см': 60 })
  await button(niche, 'Добавить', true).tap()
  await addPrices(page)

  await addRoom(page, 'Гостиная')
  await drawWithFinger(page)
  await addPrices(page)
}

async function addRoom(page: Page, name: string) {
  const add = button(page, '+ Добавить помещение')
  if (!(await add.isVisible())) await button(page, '‹ Помещения').tap()
  await add.tap()
  await fill(page, { 'Название помещения': name })
}

async function drawWithFinger(page: Page) {
  await button(page, 'Нарисовать').tap()
  await words(page, 'Коснитесь по очереди всех углов').waitFor()
  const corners = [
    [60, 110],
    [290, 114],
    [286, 310],
    [180, 306],
    [176, 430],
    [64, 434],
    [60, 110],
  ]
  const tapCorner = ([x = 0, y = 0]: number[] = []) => page.touchscreen.tap(x, y)
  await tapUntilSeen(() => tapCorner(corners[0]), words(page, '1 точка'))
  for (const corner of corners.slice(1)) await tapCorner(corner)
  await button(page, 'Размеры').tap()
  await field(page, /^Длина стороны/).tap()
  for (const centimetres of [520, 380, 240, 220, 280]) {
    await page.keyboard.type(String(centimetres))
    await page.keyboard.press('Enter')
  }
  await button(page, 'Подтвердить замер').tap()
  await button(page, 'Готово').tap()
}

async function addPrices(page: Page) {
  await button(page, 'Далее: Смета').tap()
  for (const name of ['Полотно', 'Профиль']) {
    await words(page, '+ Добавить').tap()
    await button(page, name, true).tap()
  }
}

async function handOverPdf(page: Page) {
  await button(page, '‹ Помещения').tap()
  const back = button(page, '‹ Смета')
  const discount = words(page, 'Скидка и аванс')
  await tapUntilSeen(async () => (await back.isVisible()) && back.tap(), discount)
  await discount.tap()
  await words(page, 'В процентах').tap()
  await fill(page, { 'Скидка, %': 5 })
  await words(page, TOTAL).waitFor()
  await button(page, 'PDF для клиента').tap()
  const saved = page.waitForEvent('download')
  await words(page, 'Скачать').tap()
  const pdf = await buffer(await (await saved).createReadStream())
  expect(pdf.subarray(0, 5).toString()).toBe('%PDF-')
}

async function furnish(project: FrameLocator) {
  await words(project, `Открыт проект «Студия · ${CLIENT}»`).waitFor()
  await button(project, 'Настройки помещения').click()
  await field(project, 'Покрытие').selectOption('Белый сатиновый')
  await field(project, 'Точечные светильники').selectOption('4 точки')
  await project.getByRole('tab', { name: 'Комната и мебель' }).click()
  await fill(project, { 'X, м': 3, 'Z, м': 0.4 })
  await button(project, 'Добавить предмет').click()
  await words(project, 'Выбранный предмет').waitFor()
}

/** Four corners of the room, found on the photo as a person finds them. */
async function matchPhoto(page: Page, project: FrameLocator) {
  await project.getByRole('tab', { name: 'Фото и ИИ' }).click()
  await words(project, 'Визуализация на фото').click()
  await field(project, 'Исходное фото').selectOption('Фото 1')
  await words(project, 'Камера по эталонным точкам').click()
  await button(project, 'Отметить эталонные точки').click()
  const { corners, width, height } = await readShot('window.jpg')
  const scene = await project.getByLabel('Интерактивная 3D-модель').boundingBox()
  if (!scene) throw new Error('no scene')
  const scale = Math.min(scene.width / width, scene.height / height)
  const places = {
    'Потолок, угол B': 'ceiling-corner-1',
    'Потолок, угол C': 'ceiling-corner-2',
    'Потолок, угол D': 'ceiling-corner-3',
    'Пол, угол B': 'floor-corner-1',
  }
  for (const [label, corner] of Object.entries(places)) {
    const { x = 0, y = 0 } = corners.get(corner) ?? {}
    await field(project, 'Следующая точка').selectOption(label)
    await page.mouse.click(
      scene.x + scene.width / 2 + (x - 0.5) * width * scale,
      scene.y + scene.height / 2 + (y - 0.5) * height * scale,
    )
  }
  await button(project, 'Рассчитать камеру').click()
  // The room's corners lie on the photo's own.
  await words(project, /Камера рассчитана по 4 точкам: .* ≈ 0[.,]\d+% кадра/).waitFor()
  await button(project, 'Закрыть совмещение').click()
}

async function publish(project: FrameLocator): Promise<string> {
  await project.getByLabel('Действия с 3D').click()
  await button(project, 'Сохранить проект').click()
  await button(project, 'Сохранить проект').click()
  await words(project, 'Проект сохранён').waitFor()
  await button(project, 'Закрыть', true).click()
  await button(project, 'Презентация для клиента').click()
  await field(project, 'Без AI-визуализации').check()
  await button(project, 'Зафиксировать версию для клиента').click()
  await words(project, 'Версия для клиента зафиксирована').waitFor()
  const link = project.getByRole('link', { name: 'Открыть интерактивную комнату' })
  const address = await link.evaluate((link) => (link as HTMLAnchorElement).href)
  await button(project, 'Закрыть', true).click()
  return address
}

async function choose(page: Page) {
  await button(page, 'Тёплый сатин').tap()
  await restHand(page)
  await button(page, 'Одна световая ось').tap()
  await button(page, 'Настроить').tap()
  await field(page, 'Поверхность').selectOption('Глянцевое')
  await fill(page, { 'Опуск потолка': 15 })
  await field(page, 'Ракурс').selectOption('План')
  // From above the light line hangs in the middle of the picture, as far as the view's bar leaves it free.
  const { x = 0, y = 0, width = 0 } = (await page.locator('canvas').boundingBox()) ?? {}
  const { y: bar = 0 } = (await field(page, 'Ракурс').boundingBox()) ?? {}
  const middle = (y + bar) / 2
  await page.mouse.move(x + width / 2, middle)
  await page.mouse.down()
  await page.mouse.move(x + width / 2, middle - 40, { steps: 4 })
  await page.mouse.up()
  await button(page, 'Выбрать этот вариант').tap()
  await words(page, 'Ваш выбор сохранён').waitFor()
}

function expectStored(link: string) {
  const token = new URL(link).searchParams.get('release')
  const releases = site.service.records.list('three-d-releases')
  const { selection } = releases.find(({ publicToken }) => publicToken === token) ?? {}
  expect(selection?.design).toMatchObject({
    finish: 'glossy',
    scheme: 'single-line',
    edge: 'shadow',
    drop: 0.15,
    items: [{ type: 'line', x: 3.1 }],
  })
  // Up on the plan is towards the first wall; the middle of the room is at 2.3 m.
  expect(selection?.design.items[0]?.z).toBeCloseTo(1.4, 0)
}
