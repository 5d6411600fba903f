// Every field that shows a number, found by the page itself: a press and the next digits mean the same in all of
// them. An empty canvas stands in for the scenes.

import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { leaveSceneEmpty, workWithoutEstimates } from './editor-page.ts'
import { openOrders, saveStatus } from './estimate-page.ts'
import { LAPTOP, MODULE, openPage, PHONE, signIn, useSite } from './site.ts'

const site = useSite()

/** How many fields of one kind are tried: a price list has a hundred of them. */
const ALIKE = 3

/** The fields in sight that somebody could press. */
async function shownFields(page: Page): Promise<{ field: Locator; isNumber: boolean }[]> {
  // Sections lie within sections: each round opens those one level deeper.
  for (let depth = 0; depth < 3; depth += 1)
    await page.evaluate(() => {
      // Only sections in sight are opened, so the inner ones have to wait for the next round. A
      // section with a popover directly inside is a menu and stays shut.
      for (const section of document.querySelectorAll('details'))
        if (section.checkVisibility() && !section.querySelector(':scope > [class*="popover"]'))
          section.open = true
    })
  const found = await page.evaluate((alike) => {
    const counts = new Map<string, number>()
    // Answers an entry for every input, even those not to be tried: the position in this list is
    // what finds the field again below, and leaving some out here would shift it.
    return [...document.querySelectorAll('input')].map((field) => {
      // Fields are alike when their parent's class and their own id or role agree. With a limit of
      // 3, the fourth of a kind is counted but not tried.
      const kind = `${field.parentElement?.className} ${field.id || field.dataset.role}`
      const isShown = field.checkVisibility({ visibilityProperty: true }) && !field.disabled
      const isText = isShown && /^(text|number|tel|search)$/.test(field.type) && field.value !== ''
      if (isText) counts.set(kind, (counts.get(kind) ?? 0) + 1)
      const isTried = isText && (counts.get(kind) ?? 0) <= alike
      // "12,5" and "-3" pass for numbers; "+7 900" does not, because of its plus sign and its
      // space.
      return { isTried, isNumber: /^-?[\d.,]+$/.test(field.value) }
    })
  }, ALIKE)
  const fields = page.locator('input')
  // The positions are looked up again at each use, so they hold only while the page neither adds
  // nor removes inputs.
  return found.flatMap(({ isTried, isNumber }, index) =>
    isTried ? [{ field: fields.nth(index), isNumber }] : [],
  )
}

/**
 * Answers the selected text, or an empty one where there is only a cursor: in "4.25" a selection
 * from 2 to 4 gives "25", and from 2 to 2 gives nothing.
 */
const chosenPart = (field: Locator) =>
  field.evaluate((element) => {
    const { type, value, selectionStart, selectionEnd } = element as HTMLInputElement
    // Browsers give no selection positions for fields of this type, so the text is taken from the
    // document's selection.
    if (type === 'number') return getSelection()?.toString()
    return value.slice(selectionStart ?? 0, selectionEnd ?? 0)
  })

const openEstimate = async () => {
  const { page } = await openOrders(site, 'owner')
  await page.goto(`${site.web}/estimate.html?estimate=estimate-demo-flat`)
  await saveStatus(page, 'Открыто')
  return page
}

/**
 * Answers a function, so that the table of screens can name a tab without a page being opened
 * before its test runs.
 */
const openRoom = (tab: string) => async () => {
  const page = await openEstimate()
  await page.evaluate(() => {
    const room = document.querySelector<HTMLElement>('[data-room-id]')?.dataset.roomId
    if (room) window.KORVANT_ESTIMATE_MENU?.openRoom(room)
  })
  await page.getByRole('tab', { name: tab }).click()
  return page
}

/**
 * The tab stays on a blank page during the sign-in and the preparations, so that they are in place
 * before the editor loads.
 */
async function openEditor() {
  const { page, context } = await openPage(site, site.blank, LAPTOP)
  await signIn(site, context, 'owner')
  await leaveSceneEmpty(page)
  await workWithoutEstimates(page)
  await page.goto(`${site.web}/three-d.html?module=${MODULE}`)
  await page.locator('#three-d-scene canvas').waitFor()
  return page
}

/**
 * Nobody signs in here: the client's page is opened by the public token alone. The site's data
 * must hold at least one release for it.
 */
async function openClientsRoom() {
  const [release] = site.service.records.list('three-d-releases')
  const { page } = await openPage(site, site.blank, PHONE)
  await leaveSceneEmpty(page)
  await page.goto(`${site.web}/viewer.html?release=${release?.publicToken}`)
  await page.getByRole('button', { name: 'Настроить', exact: true }).click()
  return page
}

/**
 * The smallest count of numbers keeps a screen honest: if its fields were not found, the loop over
 * them would have nothing to check and would pass.
 */
const screens: { screen: string; fewest: number; open(): Promise<Page>; isByMouse?: true }[] = [
  { screen: 'the measured room', fewest: 1, open: openRoom('Замер') },
  { screen: 'its prices', fewest: 5, open: openRoom('Смета') },
  {
    screen: 'discount and advance',
    fewest: 2,
    async open() {
      const page = await openEstimate()
      await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('discount'))
      return page
    },
  },
  {
    screen: 'the company’s prices',
    fewest: 3,
    async open() {
      const { page } = await openOrders(site, 'owner')
      await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
      await page.getByRole('button', { name: 'Цены' }).click()
      await page.getByLabel('Полотно, ₽/м²').waitFor()
      return page
    },
  },
  { screen: 'the 3D editor', fewest: 15, open: openEditor, isByMouse: true },
  { screen: 'the client’s room', fewest: 3, open: openClientsRoom },
]
test.each(screens)(
  'a press chooses the number and the next one sets the cursor: $screen',
  async ({ open, fewest, isByMouse }) => {
    const page = await open()
    const fields = await shownFields(page)
    for (const { field, isNumber } of fields) {
      // Each press lands in another place: two quick ones in the same place choose a word.
      const press = (x: number) =>
        isByMouse ? field.click({ position: { x, y: 20 } }) : field.tap({ position: { x, y: 20 } })
      const value = await field.inputValue()
      // The field's markup stands on both sides of each comparison, so that a failure tells which
      // field it was.
      const name = await field.evaluate((element) => element.outerHTML)
      await press(60)
      // The first press selects a number whole, so that the next digits replace it; in a text it
      // only sets the cursor.
      expect([name, await chosenPart(field)]).toEqual([name, isNumber ? value : ''])
      if (!isNumber) continue
      if (isByMouse) {
        // Browsers may change a focused number field when the wheel turns over it. The frame
        // awaited below gives such a change time to show.
        await page.mouse.wheel(0, 1)
        await page.evaluate(() => new Promise(requestAnimationFrame))
        expect([name, await field.inputValue()]).toEqual([name, value])
      }
      await press(15)
      expect([name, await chosenPart(field)]).toEqual([name, ''])
    }
    expect(fields.filter(({ isNumber }) => isNumber).length).toBeGreaterThanOrEqual(fewest)
  },
)

test('neither an open menu, nor the wheel, nor a part chosen by hand comes between press and number', async () => {
  const page = await openRoom('Смета')()
  const price = page.locator('.mobile-room-selected').getByLabel('Цена, ₽').first()
  for (const [menu, typed] of [
    ['#estimate-sync-menu', '750'],
    ['.estimate-room-menu', '810'],
  ] as const) {
    await price.scrollIntoViewIfNeeded()
    await page.locator(`${menu} > summary`).filter({ visible: true }).tap()
    // Measured only now, since opening the menu may have moved the field.
    const place = await price.boundingBox()
    // A tap by coordinates goes to whatever lies there, as a finger's does, whereas the locator's
    // tap would first wait until nothing covers the field.
    await page.touchscreen.tap((place?.x ?? 0) + 20, (place?.y ?? 0) + (place?.height ?? 0) - 10)
    await page.keyboard.type(typed)
    // Just "750": had the tap only set a cursor, the digits would have been added to the old
    // price.
    expect(await price.inputValue()).toBe(typed)
    await price.blur()
  }

  // The Enter key leads to the next number and selects it: whoever presses there all the same replaces it, too.
  const line = page.locator('.mobile-room-selected .estimate-item-row').first()
  await line.getByLabel('Источник количества').selectOption('вручную')
  const quantity = line.getByLabel('Кол-во')
  // The second round starts from "12" and must end with "15"; a tap that dropped the selection
  // would leave both numbers mixed.
  for (const typed of ['12', '15']) {
    await line.getByLabel('Название').press('Enter')
    await quantity.tap()
    await page.keyboard.type(typed)
    expect(await quantity.inputValue()).toBe(typed)
  }
  // This time nothing is tapped: Enter alone has to select the price for the digits that follow.
  await page.keyboard.press('Enter')
  await page.keyboard.type('700')
  expect(await line.getByLabel('Цена, ₽').inputValue()).toBe('700')

  const editor = await openEditor()
  const width = editor.getByLabel('Ширина, м').first()
  await editor.evaluate(() => {
    // On a busy page a scrolling panel brings the next number under the wheel before the last one was let go.
    for (const field of document.querySelectorAll('input'))
      field.dispatchEvent(new WheelEvent('wheel', { bubbles: true }))
  })
  // The wheel may make a field read-only for a moment. With every field touched at once, this one
  // must still become editable again.
  await expect.poll(() => width.isEditable()).toBe(true)
  await width.fill('4.25')
  await width.blur()
  await width.click()
  await width.blur() // The field keeps its selection.
  const { x = 0, y = 0, height = 0 } = (await width.boundingBox()) ?? {}
  // Drags from right to left across the end of the number, in several moves as a hand would. How
  // many characters that takes depends on the font, hence the three accepted answers; the whole
  // "4.25" would mean that the page had overridden the choice.
  const chooseEnd = async () => {
    await editor.mouse.move(x + 75, y + height / 2)
    await editor.mouse.down()
    await editor.mouse.move(x + 30, y + height / 2, { steps: 5 })
    await editor.mouse.up()
    return chosenPart(width)
  }
  expect(['25', '.25', '5']).toContain(await chooseEnd())

  await editor.evaluate(() => {
    // Firefox tells of text selected in a field only by an event that comes before the click.
    Object.defineProperty(Selection.prototype, 'type', { value: 'None' })
    window.addEventListener('mouseup', ({ target }) => {
      if (getSelection()?.toString()) target?.dispatchEvent(new Event('select', { bubbles: true }))
    })
  })
  // Starts from the same value and without focus again, so that only the way the browser tells of
  // the selection differs from the first drag.
  await width.fill('4.25')
  await width.blur()
  expect(['25', '.25', '5']).toContain(await chooseEnd())
})
