// Whoever sees badly, has large fingers in gloves or no mouse: what each page shows in its main states can be
// read in both themes, has names, is large enough, and gives the focus back when a dialog closes.

import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type Axe from 'axe-core'
import type { Frame, Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { editorIn, leaveSceneEmpty } from './editor-page.ts'
import { customerName, expectInReach } from './estimate-page.ts'
import { openEstimates, openPage, PHONE, useSite } from './site.ts'

declare global {
  /** The checker's own script puts this into the pages that this file checks. */
  var axe: typeof Axe
}

const site = useSite()
const MODULE = 'demo-taliven-nord'
const checker = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** The last look, light and in the company's own colour, is checked for everything, the others for contrast only. */
const LOOKS = [
  { theme: 'dark', accent: '#0b0b14' },
  { theme: 'light', accent: '#fff3a0' },
  { theme: 'dark' },
  { theme: 'light' },
]

/** What would hinder somebody on the current screen, in any of the looks. */
async function faults(view: Frame): Promise<string[]> {
  // A document keeps the checker until it is left, so several states of one page need it put in
  // once. The closing 0 gives evaluate a plain number to hand back instead of whatever the script
  // itself ends with.
  if (!(await view.evaluate(() => 'axe' in window))) await view.evaluate(`${checker};0`)
  const found: string[] = []
  // The looks go one after another because each of them changes the same root element. The last
  // one leaves the page light and with its own colour.
  for (const look of LOOKS) found.push(...(await view.evaluate(findFaults, look)))
  return found
}

/** Runs within the page. */
async function findFaults({ theme, accent }: { theme: string; accent?: string }) {
  const { dataset, style } = document.documentElement
  // Pages keep their colour in one of two variables. The one that is set on the root element
  // itself is replaced; where --blue is not set there, --accent is.
  const variable = style.getPropertyValue('--blue') ? '--blue' : '--accent'
  const own = style.getPropertyValue(variable)
  dataset.theme = theme
  if (accent) style.setProperty(variable, accent)
  // In the plain light look the condition is undefined, and spreading that adds nothing, so the
  // checker runs its full set of rules. In the three other looks it runs the contrast rule alone.
  const { violations } = await axe.run(document, {
    resultTypes: ['violations'],
    // Names and roles are the same in each look: the last one checks them.
    ...((theme === 'dark' || accent) && { runOnly: ['color-contrast'] }),
  })
  // The colour is put back before the next look reads it as the page's own. Without this, the look
  // after an accent would be checked in that accent.
  style.setProperty(variable, own)
  const found = violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) =>
      nodes.map(({ target, any }) => `${theme}: ${target} ${any[0]?.message ?? id}`),
    )
  // Sizes and overflow do not depend on the colours, so they are measured once for each state, in
  // the last look.
  if (theme === 'dark' || accent) return found
  const { scrollWidth } = document.documentElement
  if (scrollWidth > innerWidth) found.push(`slides sideways: ${scrollWidth} px`)
  for (const cell of document.querySelectorAll('td'))
    if (cell.scrollWidth > cell.clientWidth)
      found.push(`touches the next number: ${cell.textContent}`)
  const controls = document.querySelectorAll<HTMLElement>('button, select, summary, .button')
  for (const control of controls) {
    const { width, height } = control.getBoundingClientRect()
    const isShown = width > 0 && control.checkVisibility({ visibilityProperty: true })
    // The smaller side decides: 60 × 40 px is reported, 48 × 47.5 px is not. Controls without a
    // width or with hidden visibility are left out, as nobody can press them.
    if (isShown && Math.min(width, height) < 47.5)
      found.push(
        `${width} × ${height} px: ${control.id || control.textContent || control.ariaLabel}`,
      )
  }
  return found
}

/**
 * The name of a state serves the failure message. Its function starts from where the step before
 * has left the page, so the steps cannot be reordered freely.
 */
type Step = [state: string, reach: (view: Frame) => Promise<unknown>]

/**
 * The same words may also stand in a hidden part of the page, so only visible matches count, and
 * the first of them is pressed.
 */
const press = (text: string) => (view: Frame) =>
  view.getByText(text).filter({ visible: true }).first().click()
const openTab = (name: string) => (view: Frame) => view.getByRole('tab', { name }).click()

/** Closes what is open, and says what has the focus then. */
async function leave(view: Frame) {
  // Escape goes to the element with the focus, as from a keyboard. If nothing has the focus
  // afterwards, the second locator finds no element and the test fails by waiting in vain.
  await view.locator(':focus').press('Escape')
  return view.locator(':focus').evaluate((element) => element.ariaLabel ?? element.textContent)
}

async function expectAccessible(view: Frame, steps: Step[]) {
  for (const [state, reach] of steps) {
    await reach(view)
    await view.locator('[aria-busy="true"]').waitFor({ state: 'detached' }) // busy parts are pale on purpose
    // The state stands on both sides so that a failure names it: without faults ['prices'] equals
    // ['prices'], and each fault adds one more entry to the left.
    expect([state, ...(await faults(view))]).toEqual([state])
  }
}

async function openPhone() {
  const { page } = await openEstimates(site, 'owner', { ...PHONE, reducedMotion: 'reduce' })
  return page
}

test('the estimate page, from the list to the drawing of a room', async () => {
  const page = await openPhone()
  await expectAccessible(page.mainFrame(), [
    ['orders', press('Остальные заказы')],
    ['estimate', press('Квартира Соколовых')],
    ['measurement', press('Гостиная')],
    ['prices', openTab('Смета')],
    ['photos', openTab('Фото')],
    ['pictures', openTab('3D')],
    ['dictation', press('Надиктовать')],
  ])
  // The focus has to be back on the button that opened the dialog. The button's text may hold more
  // than this word, hence toContain.
  expect(await leave(page.mainFrame())).toContain('Надиктовать')
  // The steps before ended on the 3D tab, while the drawing is opened from this one.
  await openTab('Замер')(page.mainFrame())
  await expectAccessible(page.mainFrame(), [['drawing', press('Нарисовать')]])
  expect(await leave(page.mainFrame())).toBe('Нарисовать')
})

test('the 3D editor, the client’s room and the pages on paper', async () => {
  const page = await openPhone()
  await leaveSceneEmpty(page)
  const [project] = site.service.records.list('three-d-projects')
  const [release] = site.service.records.list('three-d-releases')
  const open = (address: string) => () => page.goto(`${site.web}/${address}`)
  await expectAccessible(page.mainFrame(), [
    ['main page', open('')],
    ['estimate on paper', open(`estimate-print.html?module=${MODULE}&estimate=estimate-demo-flat`)],
  ])

  await page.goto(`${site.web}/three-d.html?module=${MODULE}&project=${project?.id}`)
  const editor = await editorIn(page)
  // The status line tells that the project has been opened; checking sooner would judge a page
  // that is still loading.
  await editor.locator('.editor-status', { hasText: 'Открыт проект' }).waitFor()
  await expectAccessible(editor, [
    ['ceiling', press('Настройки помещения')],
    ['furniture', openTab('Комната и мебель')],
    ['photos', openTab('Фото и ИИ')],
    ['presentation', press('Презентация для клиента')],
  ])
  expect(await leave(editor)).toBe('Презентация для клиента')
  await editor.getByLabel('Действия с 3D').click()
  await expectAccessible(editor, [['projects', press('Сохранить проект')]])
  expect(await leave(editor)).toBe('Действия с 3D')

  await page.goto(`${site.web}/viewer.html?release=${release?.publicToken}`)
  await page.locator('body.is-ready').waitFor()
  await expectAccessible(page.mainFrame(), [
    ['solutions', press('Решения')],
    ['settings', press('Настроить')],
    ['choice', press('Мой выбор')],
  ])
  await page.getByText('Выбрать этот вариант').press('Enter') // The button is disabled while it sends.
  await page.getByText('Ваш выбор сохранён').waitFor()
  // A disabled button cannot keep the focus, so this holds only if the page gives it back once the
  // answer has come.
  expect(await page.locator(':focus').getAttribute('id')).toBe('save')
})

test('on a phone at 200 % the client’s estimate keeps its words whole', async () => {
  const [release] = site.service.records.list('estimate-releases')
  const address = `${site.web}/estimate-release.html?release=${release?.token}`
  // Zooming to 200 % halves the width in CSS pixels: a phone 360 px wide then has 180 px for the
  // page.
  const { page } = await openPage(site, address, { viewport: { width: 180, height: 320 } })
  for (const word of ['Тавелон', 'Площадь', 'Итого']) {
    const box = await page.getByText(word, { exact: true }).first().boundingBox()
    // A word broken over several lines makes a taller box, and 50 px is the limit here. An
    // invisible word has no box at all: the value is then null, not true, and the test fails too.
    expect([word, box && box.height < 50]).toEqual([word, true])
  }
})

/** A phone on its side, an open keyboard, a laptop at 400 %. */
const LOW_WINDOWS = [
  [640, 360],
  [360, 320],
  [320, 256],
] as const

// The same choice and the same saving are gone through in each low window. The smallest, 320 × 256
// px, is what a screen of 1280 × 1024 px leaves at 400 %.
test('in a low window with letters of 200 % a ceiling is chosen and sent, lamps are changed and saved', async () => {
  const page = await openPhone()
  await leaveSceneEmpty(page)
  const [project] = site.service.records.list('three-d-projects')
  const [release] = site.service.records.list('three-d-releases')
  const enlarge = (view: Frame) =>
    view.evaluate(() => {
      // This makes text grow that is sized by the root element. The style belongs to the document,
      // so it has to be set again after each page load.
      document.documentElement.style.fontSize = '200%'
    })

  await page.goto(`${site.web}/viewer.html?release=${release?.publicToken}`)
  await page.locator('body.is-ready').waitFor()
  await enlarge(page.mainFrame())
  await press('Настроить')(page.mainFrame())
  await page.getByText('Предметы каталога').click()
  const typedInto = page.locator('#catalog-z')
  await typedInto.click()
  // The field has the focus already when the window shrinks, as happens when a phone's keyboard
  // opens. The page may scroll to it a moment later, so the check after this is repeated until it
  // holds.
  await page.setViewportSize({ width: 360, height: 320 })
  await expect.poll(() => inSight(typedInto)).toBe(true)
  for (const [width, height] of LOW_WINDOWS) {
    await page.setViewportSize({ width, height })
    for (const name of ['Решения', 'Спокойная классика', 'Настроить', 'Точечные', 'Мой выбор']) {
      await page.getByRole('button', { name }).click()
      const slides = await page.evaluate(() => {
        const { scrollWidth, clientWidth } = document.documentElement
        return scrollWidth - clientWidth
      })
      // The width and the button's name are compared as well, only so that a failure says where
      // the page slides.
      expect([width, name, slides]).toEqual([width, name, 0])
    }
    await page.getByRole('button', { name: 'Выбрать этот вариант' }).click()
    const answer = page.getByText('Ваш выбор сохранён')
    await answer.waitFor()
    await expect.poll(() => inSight(answer)).toBe(true)
  }

  await page.goto(`${site.web}/three-d.html?module=${MODULE}&project=${project?.id}`)
  const editor = await editorIn(page)
  await editor.locator('.editor-status', { hasText: 'Открыт проект' }).waitFor()
  await enlarge(editor)
  await press('Настройки помещения')(editor)
  for (const [width, height] of LOW_WINDOWS) {
    await page.setViewportSize({ width, height })
    const lamps = editor.getByLabel('Точечные светильники')
    // A trial click checks that a pointer would reach the field, without pressing. Choosing an
    // option by script needs no such reach and could succeed on a covered field.
    await lamps.click({ trial: true })
    // The choice flips between two values, so each window has a real change to save: 4 becomes 6,
    // and 6 becomes 4 in the next round.
    await lamps.selectOption((await lamps.inputValue()) === '4' ? '6' : '4')
    await editor.getByLabel('Действия с 3D').click()
    await press('Сохранить проект')(editor)
    await editor.locator('#save-project').click()
    const answer = editor.locator('#project-status', { hasText: 'Проект сохранён' })
    await answer.waitFor()
    await expect.poll(() => inSight(answer)).toBe(true)
    // The dialog must be gone before the next window, where the lamps' field behind it is used
    // again.
    await editor.getByRole('button', { name: 'Закрыть', exact: true }).click()
  }
})

test('on a small phone all of an estimate stays in reach, however large its letters are', async () => {
  const page = await openPhone()
  await page.goto(`${site.web}/estimate.html?estimate=estimate-demo-flat`)
  // The array lives within the page and the handle only points to it, so reading it at the end
  // also shows errors that came later. Loading another page in between would lose it.
  const failures = await page.evaluateHandle(() => {
    const said: string[] = []
    addEventListener('error', ({ message }) => said.push(message))
    return said
  })
  await press('Клиент и адрес')(page.mainFrame())
  await expectInReach(page, [
    customerName(page),
    page.getByLabel('Заметки к смете'),
    page.locator('#estimate-next'),
  ])
  await page.getByLabel('Действия со сметой').click()
  await expectInReach(page, [page.locator('.estimate-actions-popover > :visible').last()])
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('rooms'))
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('rooms'))
  await expectInReach(page, [page.getByText('размеры не введены').filter({ visible: true })])
  expect(await failures.jsonValue()).toEqual([])
})

test('below the banner of the test mode a field with the focus is in sight', async () => {
  const { page } = await openPage(site, site.blank, PHONE)
  // Such a script runs only in documents loaded after it is added. That is why a blank page is
  // opened first and the estimate page follows.
  await page.addInitScript(() => {
    window.KORVANT_DATA_SOURCE_MODE = 'local-test'
  })
  await page.goto(`${site.web}/estimate.html`)
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await expectInReach(page, [page.getByLabel('Заметки к смете'), customerName(page)])
})

test('on a small phone the company’s screens are no wider than it, however large its letters are', async () => {
  // The long name goes into the service's state before the page is opened, so that the screens are
  // drawn with it from the start.
  for (const { profile } of site.service.state.modules)
    profile.companyName = 'Производственная компания'
  const page = await openPhone()
  await page.getByRole('button', { name: 'Аккаунт' }).click()
  await expectInReach(page, [page.getByRole('button', { name: 'Авто' })])
  await press('Цены компании')(page.mainFrame())
  await expectInReach(page, [page.locator('.company-price-unit').first()])
})

/** An element is in sight if nothing covers at least its first line. */
const inSight = (element: Locator) =>
  element.evaluate((line) => {
    const { x, y } = line.getBoundingClientRect()
    // The point lies 24 px to the right of the element's corner and 8 px below it, within a first
    // line of text. Outside the window elementFromPoint finds nothing, so an element scrolled away
    // is not in sight either.
    return document.elementFromPoint(x + 24, y + 8) === line
  })
