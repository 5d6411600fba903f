// Cut-outs and furniture keep their places when a room is measured again, and somebody is asked to look at them.

import { expect, test } from 'vitest'
import { openRoom } from '../../src/core/estimate-model/sample.ts'
import type { EstimateRoom } from '../../src/core/estimate-model/types.ts'
import type { RoomObstacle } from '../../src/core/room-spec/types.ts'
import { pipe, rectangle } from '../../src/pages/estimate/rooms/sample-room.ts'
import { saveStatus } from './estimate-page.ts'
import { MODULE, openEstimates, stopTime, useSite } from './site.ts'

const site = useSite()

const square = { rightAngle: true, confirmed: true } as const
const measured = (lengthMm: number) => ({ lengthMm, source: 'measured' as const })
const corners = rectangle(4200, 3000).map((corner, index) => ({ ...corner, id: `p${index + 1}` }))
/**
 * The drawing counts in centimetres and the corners in millimetres, so 4200 becomes 420. Two
 * measured sides and four right angles settle the whole rectangle, and `nextSeq` is 5 because p1
 * to p4 are taken.
 */
const drawn: Partial<EstimateRoom> = {
  activeMeasurementSource: 'sketch',
  contourSketch: {
    points: corners.map(({ id, xMm, yMm }) => ({ id, x: xMm / 10, y: yMm / 10 })),
    closed: true,
    nextSeq: 5,
  },
  contourMeasurement: {
    edges: { 'p1|p2': measured(4200), 'p2|p3': measured(3000) },
    angles: { p1: square, p2: square, p3: square, p4: square },
    confirmed: true,
  },
}
/** A kitchen with a pipe that was placed from the upper and the right wall. */
const kitchen = openRoom(corners, {
  ...drawn,
  cutouts: [pipe({ xMm: 4000, anchorEdgeIds: ['p1', 'p2'] })],
})

async function openKitchen(room = kitchen) {
  const { page, context, errors } = await openEstimates(site, 'anna')
  const data = { moduleKey: MODULE, estimate: { customer: { name: 'Орлова' }, rooms: [room] } }
  const created = await context.request.post(`${site.web}/api/admin/estimates`, { data })
  await page.goto(`${site.web}/estimate.html?estimate=${(await created.json()).estimate.id}`)
  await saveStatus(page, 'Открыто')
  await page.evaluate((id) => window.KORVANT_ESTIMATE_MENU?.openRoom(id), room.id)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
  // Looking also clicks the notice away, so a true answer means that the question came since the
  // last look. No notice, or one with another text, gives false.
  const isAsked = () =>
    page.evaluate(async () => {
      await new Promise((go) => setTimeout(go)) // The page learns a moment later that a field was left.
      const notice = document.querySelector<HTMLElement>('.ui-notice')
      notice?.click()
      return notice?.textContent?.startsWith('Контур построен заново. Проверьте вырезы') ?? false
    })
  const correctInDrawing = async (side: string, formerCm: string, lengthCm: string) => {
    await press('Нарисовать')
    await press('Размеры')
    const length = page.getByLabel(`Длина стороны ${side}`)
    // Right after the opening a press counts as the second one on the button that opened the editor.
    const chooseSide = async () => {
      await page.locator('.contour-editor-svg').getByText(formerCm).first().tap({ force: true })
      return length.count()
    }
    // The tap is repeated until the field for the side is there, since an early one may be
    // swallowed.
    await expect.poll(chooseSide).toBe(1)
    await length.fill(lengthCm)
    await page.keyboard.press('Enter')
    await press('Подтвердить замер')
    await press('Готово')
  }
  return { page, errors, press, isAsked, correctInDrawing }
}

test('a length that leaves a pipe at another distance asks once to look at it, any other never', async () => {
  const { page, errors, press, isAsked, correctInDrawing } = await openKitchen()
  // The pipe stands at 4000 mm, measured from the upper and the right wall. Lengthening AB from
  // 420 to 430 cm moves the right wall from 20 to 30 cm away, so somebody is asked. BC moves only
  // the lower wall, from which the pipe was not measured.
  for (const [side, formerCm, lengthCm, expected] of [
    ['AB', '420', '430', true],
    ['BC', '300', '310', false],
  ] as const) {
    await correctInDrawing(side, formerCm, lengthCm)
    expect(await isAsked(), lengthCm).toBe(expected)
  }

  await press('Прямоугольник')
  const length = page.getByLabel('Длина, см', { exact: true }).first()
  await length.fill('440')
  // The unit goes to metres and back while 440 is still being entered. Clicking from a script
  // leaves the focus in the field, so it is left only below, and the question must still come
  // then.
  for (const unit of ['m', 'cm'])
    await page
      .locator(`#length-unit-switch [data-unit=${unit}]`)
      .evaluate((button: HTMLElement) => button.click())
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  expect(await isAsked()).toBe(true)

  await page.getByText('Усложнить форму').click()
  const corners = page.locator('.estimate-room-corners')
  await corners.locator('summary').click()
  for (const leg of await corners.getByLabel(/^Катет к /).all()) await leg.fill('30')
  // The length field is entered and left without a change while the shape changes. Cut corners
  // leave the walls where they are, so there is nothing to ask.
  await length.focus()
  await corners.getByRole('button', { name: 'Применить' }).tap()
  expect(await isAsked(), 'cut corner').toBe(false)
  await corners.locator('summary').click()
  await corners.getByRole('button', { name: 'Отменить последнее изменение' }).tap()

  // What counts is the size on entering the field against the size on leaving it. From 440 to 450
  // and back to 440 asks nothing, and neither does the width, which moves the lower wall. 43 asks
  // although it looks unfinished, and 430 asks again because it is compared with 43.
  const steps: [field: string, typed: string[], isAsked: boolean][] = [
    ['Длина, см', [], false],
    ['Длина, см', ['450', '440'], false],
    ['Ширина, см', ['320'], false],
    ['Длина, см', ['43'], true],
    ['Длина, см', ['430'], true],
    ['Диаметр, см', ['400'], true],
    ['Диаметр, см', ['410'], true],
  ]
  for (const [label, typed, expected] of steps) {
    if (label === 'Диаметр, см') await press('Круг')
    const field = page.getByLabel(label, { exact: true }).first()
    await field.focus()
    for (const text of typed) await field.fill(text)
    // While somebody types there is no question, even where a number on the way would move the
    // wall. It comes when the field is left.
    expect(await isAsked()).toBe(false)
    await field.blur()
    expect(await isAsked(), `${label} ${typed}`).toBe(expected)
  }
  expect(errors).toEqual([])
})

test('a column that a corrected drawing leaves at another distance is to be looked at, too', async () => {
  // The column names no walls that it was measured from, unlike the pipe. It stays at 3900 mm
  // while the right wall moves from 4200 to 4300, and that alone has to bring the question.
  const column: RoomObstacle = {
    id: 'column',
    type: 'column',
    attach: 'floor',
    origin: 'manual',
    confirmed: true,
    xMm: 3900,
    yMm: 300,
    widthMm: 400,
    depthMm: 400,
    heightMm: 2600,
    rotationDeg: 0,
  }
  const room = openRoom(corners, { ...drawn, obstacles: [column] })
  const { errors, isAsked, correctInDrawing } = await openKitchen(room)
  await correctInDrawing('AB', '420', '430')
  expect(await isAsked()).toBe(true)
  expect(errors).toEqual([])
})

test('whoever goes on at once is asked beside the next news, and once more after a drawing', async () => {
  const { page, errors, press } = await openKitchen()
  const notices = () => page.locator('.ui-notice').allInnerTexts()
  const question = expect.stringMatching(/^Контур построен заново. Проверьте вырезы/)
  await press('Прямоугольник')
  const length = page.getByLabel('Длина, см', { exact: true }).first()
  // From here on notices grow old only when the test moves the clock, so their lifetime does not
  // depend on how fast the steps run.
  await stopTime(page)
  await length.fill('450')
  // This one press leaves the field, which raises the question, and opens the editor over it.
  await press('Нарисовать')
  await page.clock.runFor(10_000)
  await press('Отмена')
  // Ten seconds in the editor have not used the question up: it is still there after the return.
  // Ten more on the page let it go. Comparing whole lists also shows that it was asked just once.
  expect(await notices()).toEqual([question])
  await page.clock.runFor(10_000)
  expect(await notices()).toEqual([])

  await page.getByText('Усложнить форму').click()
  await page.locator('.estimate-room-arc summary').click()
  await page.getByLabel('Стрела, см').fill('20')
  // The field is not left before the next press, so the new length and the arc arrive together.
  // The question then has to stand beside the news about the drawing and not be replaced by it.
  await length.fill('460')
  await press('Добавить дугу')
  expect(await notices()).toEqual([expect.stringContaining('Схема'), question])
  await press('Отменить последнее изменение контура')
  // Undoing takes the question away with the change that raised it, and only the news about the
  // drawing is left.
  expect(await notices()).toEqual([expect.stringContaining('Схема')])
  expect(errors).toEqual([])
})
