// The unit of lengths belongs to the device: all of its windows follow whichever of them has changed it.

import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { estimateWith, roomWith, sketch } from '../../src/core/estimate-model/sample.ts'
import { saveStatus } from './estimate-page.ts'
import { MODULE, openEstimates, useSite } from './site.ts'

const site = useSite()

/** Opens a rectangular room with a drawing that nobody has measured; the same order stands in another window. */
async function openKitchen() {
  const { page, context, errors } = await openEstimates(site, 'anna')
  const room = roomWith({ id: 'kitchen', contourSketch: sketch })
  const data = { moduleKey: MODULE, estimate: estimateWith({ rooms: [room] }) }
  const created = await context.request.post(`${site.web}/api/admin/estimates`, { data })
  const address = `${site.web}/estimate.html?estimate=${(await created.json()).estimate.id}`
  const other = await context.newPage()
  for (const one of [other, page]) {
    await one.goto(address)
    await saveStatus(one, 'Открыто')
  }
  // The sections are opened by hand so that the fields inside them can be filled in.
  await page.evaluate(() => {
    window.KORVANT_ESTIMATE_MENU?.openRoom('kitchen')
    for (const section of document.querySelectorAll('.mobile-room-selected details'))
      (section as HTMLDetailsElement).open = true
  })
  const measurement = page.locator('.mobile-room-selected .estimate-room-measurement')
  await measurement.getByRole('button', { name: 'Прямоугольник' }).first().tap()
  return { page, other, measurement, errors }
}

test('whoever is typing a length while another window changes the unit types nothing in the new one', async () => {
  const { page, other, measurement, errors } = await openKitchen()
  let unit = 'cm'
  // Types the first half, changes the unit in the other window and waits until this one shows it.
  // The second half goes to the keyboard and not to the field, so it lands wherever the focus is
  // by then, as with somebody who types on. `unit` flips with each call, so the order of the calls
  // decides which unit each field starts in.
  const typeAcrossChange = async (field: Locator, before: string, after: string) => {
    await field.fill(before)
    unit = unit === 'cm' ? 'm' : 'cm'
    await other.locator(`#length-unit-switch [data-unit=${unit}]`).dispatchEvent('click')
    await page
      .locator(`#length-unit-switch .is-active[data-unit=${unit}]`)
      .waitFor({ state: 'attached' })
    await page.keyboard.type(after)
    return field.inputValue()
  }
  const pipe = measurement.locator('.estimate-room-cutouts').getByLabel(/^Диаметр/)
  // The 1 was meant in centimetres. It is dropped, and so is the 1 typed after the change to
  // metres; joined, they would read as 11 metres.
  expect(await typeAcrossChange(pipe, '1', '1')).toBe('')
  const height = measurement.getByLabel(/^Высота потолка/)
  await height.fill('2,75')
  await height.dispatchEvent('blur') // A phone call comes in: the field keeps the focus, and is left later.
  await pipe.focus()
  // The height taken before was 2,75 m. The 2 begun in metres and the 80 typed in centimetres are
  // both dropped, and the stored height shows as 275.
  expect(await typeAcrossChange(height, '2', '80')).toBe('275')
  // When the unit changes, half a number that the room has already taken is marked, as when the page ends there.
  const length = measurement.getByLabel(/^Длина, /).first()
  // The room took 52 cm on the way to 520. In metres that is 0,52, and the late 0 changes nothing.
  expect(await typeAcrossChange(length, '52', '0')).toBe('0,52')
  expect(await length.getAttribute('aria-invalid')).toBe('true')

  const [sizes, prices] = ['Замер', 'Смета'].map((name) => page.getByRole('tab', { name }))
  await prices?.tap()
  const canvas = page.getByLabel('Ширина полотна, см').locator('visible=true')
  expect(await typeAcrossChange(canvas, '320', '')).toBe('320') // The canvas's width is always in centimetres.
  await sizes?.tap()

  await measurement.getByRole('button', { name: 'Нарисовать' }).tap()
  const side = page.getByLabel(/^Длина стороны/)
  await page.getByRole('button', { name: 'Размеры', exact: true }).tap()
  expect(await typeAcrossChange(side, '2', '90')).toBe('')

  await side.fill('два')
  // The unit is metres by now, so this press changes to centimetres, and the message about the
  // unreadable word has to name the new unit.
  await page.getByRole('button', { name: 'Единицы: м' }).tap()
  await page.getByText('Не понял число. Вводите сантиметры').first().waitFor()
  expect(errors).toEqual([])
})

test('a change of the unit takes back the doubt about a size that was only emptied', async () => {
  const { page, measurement } = await openKitchen()
  const length = measurement.getByLabel(/^Длина, /).first()
  const badge = page.locator('.estimate-room-confirm-badge')
  // Each row goes on from the one before. Emptying 3 m and changing the unit brings back 3 and its
  // confirmation. In the second row the room has taken 2 m along the way, so 200 stays a draft.
  // The third empties that draft, and the 2 that returns is as doubtful as before.
  for (const [unit, typed, shown, isConfirmed] of [
    ['m', '', '3', true],
    ['cm', '2 м 50', '200', false],
    ['m', '', '2', false],
  ] as const) {
    await length.fill('')
    // Key by key, so that the room can take a number from the unfinished text, which filling it in
    // at once would not allow.
    await length.pressSequentially(typed)
    await length.blur()
    expect(await badge.innerText()).toContain('Черновик')
    await page.locator(`#length-unit-switch [data-unit=${unit}]`).dispatchEvent('click')
    expect(await length.inputValue()).toBe(shown)
    expect(await badge.innerText()).toContain(isConfirmed ? 'Размеры подтверждены' : 'Черновик')
  }
})
