import { expect, test } from 'vitest'
import { saveStatus } from './estimate-page.ts'
import { openEstimates, useSite } from './site.ts'

const site = useSite()

test('a shape typed in numbers is stored as it was shown, and undone to where nobody had measured', async () => {
  const { page, errors } = await openEstimates(site, 'anna')
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.getByLabel('Название объекта / клиент').fill('Иванова')
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  const length = page.getByLabel('Длина, см', { exact: true }).first()
  await length.fill('500')
  await page.getByLabel('Ширина, см', { exact: true }).first().fill('400')

  await page.getByText('Усложнить форму').click()
  const corners = page.locator('.estimate-room-corners')
  await corners.locator('summary').click()
  await corners.locator('select').first().selectOption({ label: 'Угол B' })
  await corners.getByLabel('Катет к A, см').fill('40')
  await corners.getByLabel('Катет к C, см').fill('30')
  expect(await corners.innerText()).toContain('площадь 19.94 м² (−0.06), периметр 17.80 м (−0.20)')
  await corners.getByRole('button', { name: 'Применить' }).click()
  expect(await length.isDisabled()).toBe(true)

  const cutouts = page.locator('.estimate-room-cutouts')
  await cutouts.locator('summary').click()
  await cutouts.getByLabel('Диаметр, см').fill('40')
  await cutouts.getByLabel('Отступ от неё, см').first().fill('50')
  await cutouts.getByLabel('Отступ от неё, см').last().fill('80')
  await cutouts.getByRole('button', { name: 'Добавить вырез' }).click()
  await saveStatus(page, /^Сохранено/)
  const storedRoom = () => site.service.state.estimates.at(-1)?.document.rooms[0]
  expect(storedRoom()?.measurement.vertices).toHaveLength(5)
  expect(storedRoom()?.measurement.calculated).toMatchObject({
    areaMm2: 19_940_000 - Math.PI * 200 ** 2,
    cutoutCount: 1,
  })

  await corners.locator('summary').click()
  const undo = corners.getByRole('button', { name: 'Отменить последнее изменение' })
  await undo.click()
  expect([await length.isDisabled(), await length.inputValue()]).toEqual([false, '500'])
  await undo.click()
  expect(await length.inputValue()).toBe('')
  await saveStatus(page, /^Сохранено/)
  expect(storedRoom()?.dimensionsConfirmed).toBe(false)
  expect(errors).toEqual([])
})
