/*
 * Drives the estimate page as a person would and checks that a room's outline, the canvas quantity
 * that follows it and the service's record agree. The tests start from a rectangle typed in
 * centimetres, then cut a corner, undo steps or edit the length key by key. What the page shows is
 * read from its fields at once; stored values come from the service's records, and so only after a
 * wait for the save status.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { addPipe, saveStatus } from './estimate-page.ts'
import { openEstimates, useSite } from './site.ts'

const site = useSite()

/** Begins an order with one room and a canvas that follows its area. */
async function measureRoom(customer: string, lengthCm: number, widthCm: number) {
  const { page, errors } = await openEstimates(site, 'anna')
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.getByLabel('Название объекта / клиент').fill(customer)
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  const length = page.getByLabel('Длина, см', { exact: true }).first()
  await length.fill(`${lengthCm}`)
  await page.getByLabel('Ширина, см', { exact: true }).first().fill(`${widthCm}`)
  await page.getByRole('tab', { name: 'Смета' }).click()
  await page.getByText('+ Добавить', { exact: true }).click()
  await page.getByRole('button', { name: 'Полотно', exact: true }).click()
  await page.getByRole('tab', { name: 'Замер' }).click()
  // The quantity is read at once: the service's answer would bring it later.
  const canvas = () => page.locator('.estimate-item-row').getByLabel('Кол-во').inputValue()
  return { page, errors, length, canvas }
}

/** Fills in the form that cuts a corner; the test presses its button. */
async function openCornerCut(page: Page, [toA, toC]: [number, number]) {
  await page.getByText('Усложнить форму').click()
  const corners = page.locator('.estimate-room-corners')
  await corners.locator('summary').click()
  await corners.locator('select').first().selectOption({ label: 'Угол B' })
  await corners.getByLabel('Катет к A, см').fill(`${toA}`)
  await corners.getByLabel('Катет к C, см').fill(`${toC}`)
  return corners
}

test('a shape typed in numbers is stored as it was shown, and undone to where nobody had measured', async () => {
  const { page, errors, length, canvas } = await measureRoom('Иванова', 500, 400)
  const corners = await openCornerCut(page, [40, 30])
  // The legs take a triangle of 0.4 × 0.3 / 2 = 0.06 m² from 20 m². The outline loses 0.4 + 0.3 m
  // and gains a slanted wall of 0.5 m, so 18 m becomes 17.80 m.
  expect(await corners.innerText()).toContain('площадь 19.94 м² (−0.06), периметр 17.80 м (−0.20)')
  await corners.getByRole('button', { name: 'Применить' }).click()
  expect([await canvas(), await length.isDisabled()]).toEqual(['19.94', true])

  const niche = page.locator('.estimate-room-shape-form', { hasText: 'на стене (не в углу)' })
  await niche.locator('select').first().selectOption({ label: 'C → D' })
  await addPipe(page)
  // The pipe's hole has a radius of 200 mm: π × 0.2² ≈ 0.126 m², and 19.94 − 0.126 rounds to
  // 19.81.
  expect(await canvas()).toBe('19.81')
  expect(await niche.locator('select').first().inputValue()).toBe('2') // A hole moves no wall.
  await saveStatus(page, /^Сохранено/)
  // Looks up the last estimate afresh at each call, so wait for the save status first: until then
  // it may still give the earlier document.
  const storedRoom = () => site.service.records.list('estimates').at(-1)?.document.rooms[0]
  expect(storedRoom()?.measurement.vertices).toHaveLength(5)
  expect(storedRoom()?.measurement.calculated).toMatchObject({
    areaMm2: 19_940_000 - Math.PI * 200 ** 2,
    cutoutCount: 1,
  })

  await corners.locator('summary').click()
  const undo = corners.getByRole('button', { name: 'Отменить последнее изменение' })
  // The first undo takes back the cut and unlocks the length at 500; the second takes back the
  // typed size itself.
  await undo.click()
  expect([await length.isDisabled(), await length.inputValue()]).toEqual([false, '500'])
  await undo.click()
  expect(await length.inputValue()).toBe('')
  await saveStatus(page, /^Сохранено/)
  expect(storedRoom()?.dimensionsConfirmed).toBe(false)
  expect(errors).toEqual([])
})

test('a cut corner is gone once the length is typed anew, also when it is the same, and not before', async () => {
  const { page, errors, length, canvas } = await measureRoom('Сидорова', 500, 400)
  const corners = await openCornerCut(page, [200, 200])
  await corners.getByRole('button', { name: 'Применить' }).click()
  const anew = page.getByRole('button', { name: 'Задать длину и ширину заново' })
  // The cut takes 2 × 2 / 2 = 2 m², which leaves 18 of 20. An emptied field keeps 18 as a draft, a
  // full 500 gives the whole rectangle, and deleting it brings 18 back: the cut shape is still
  // held while the field is being edited.
  const steps: [keys: string[], area: string, isOpen: boolean, badge: string][] = [
    [['End', 'Backspace', 'Backspace', 'Backspace'], '18', true, 'Черновик'],
    [['5', '0', '0'], '20', true, 'Размеры подтверждены'],
    [['Backspace', 'Backspace', 'Backspace'], '18', true, 'Черновик'],
  ]
  const isNow = async (area: string, isOpen: boolean, badge: string) => {
    expect.soft([await canvas(), await length.isEnabled()]).toEqual([area, isOpen])
    expect.soft(await page.locator('.estimate-room-confirm-badge').innerText()).toContain(badge)
  }
  // This press must also put the focus into the length field, since the keys below go to whatever
  // has the focus.
  await anew.click()
  for (const [keys, ...expected] of steps) {
    for (const key of keys) await page.keyboard.press(key)
    await isNow(...expected)
  }
  // Whoever leaves the field empty keeps the cut corner.
  await page.getByRole('heading', { name: 'Прямоугольник' }).click()
  await anew.click()
  await isNow('18', true, 'Размеры подтверждены')
  // This equals the length already measured, yet typing it counts as a new size and drops the cut.
  await length.fill('500')
  await isNow('20', true, 'Размеры подтверждены')

  await corners.locator('summary').click()
  const undo = corners.getByRole('button', { name: 'Отменить последнее изменение' })
  // Each press takes back one step, first the retyped length, then the cut, which leaves a plain
  // rectangle with an open length field.
  for (const _ of ['typed anew', 'cut']) await undo.click()
  await length.fill('510') // What the undo's notice says of the shape would be wrong now.
  expect(await page.locator('.ui-notice').allInnerTexts()).toEqual([])
  expect(errors).toEqual([])
})

test('a size deleted letter by letter leaves the measured room and its price as they were', async () => {
  const { page, errors, length } = await measureRoom('Петрова', 520, 380)

  const storedOnceSaid = async (status: string | RegExp) => {
    await page.clock.runFor(1000)
    await saveStatus(page, status)
    const room = site.service.records.list('estimates').at(-1)?.document.rooms[0]
    // The first wall runs along x from 0, so the second corner's x is the length: 52 cm is stored
    // as 520.
    const lengthMm = room?.measurement.vertices[1]?.xMm
    return [lengthMm, room?.items[0]?.quantity, room?.dimensionsConfirmed]
  }
  await saveStatus(page, /^Сохранено/) // A timer that runs by now would go off beside the page's new clock.
  await page.clock.install()
  await length.click()
  await page.keyboard.press('End')
  // Each row goes on from the one before. The width stays 380 cm, so 52 cm gives 0.52 × 3.8 =
  // 1.976, stored as 1.98. An emptied field falls back to the measured 5200 mm, unconfirmed.
  // Shift+Tab selects the field's text, so `6` replaces the `5` and gives 60 mm, not 560; `6x` is
  // no number and keeps the 60.
  const steps: [key: string, lengthMm: number, quantity: number, isConfirmed: boolean][] = [
    ['Backspace', 520, 1.98, true],
    ['Backspace', 50, 0.19, false], // 5 cm may be the start of a longer size, as long as nobody leaves the field
    ['Backspace', 5200, 19.76, false],
    ['5', 50, 0.19, false],
    ['2', 520, 1.98, true],
    ['0', 5200, 19.76, true],
    ['Backspace', 520, 1.98, true],
    ['Backspace', 50, 0.19, false],
    ['Tab', 50, 0.19, true],
    ['Shift+Tab', 50, 0.19, true],
    ['6', 60, 0.23, false],
    ['x', 60, 0.23, false],
  ]
  for (const [key, ...expected] of steps) {
    await page.keyboard.press(key)
    expect.soft(await storedOnceSaid(/^Сохранено/), key).toEqual(expected)
  }
  // A size that can't be read leaves the room unconfirmed.
  await page.keyboard.press('Tab')
  expect(await storedOnceSaid('Введите длину и ширину числом')).toEqual([60, 0.23, false])
  expect(errors).toEqual([])
})
