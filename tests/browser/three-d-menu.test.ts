// The menu of the 3D editor over the page's own markup, without the editor: what it moves and opens.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { build, type Rollup } from 'vite'
import { beforeAll, expect, test } from 'vitest'
import type * as widget from '../../src/widgets/three-d-menu/index.ts'
import { openPage, PHONE, useSite } from './site.ts'

declare global {
  /** The menu's module and what the test makes with it. Only the page of this file has them. */
  var menuWidget: typeof widget
  var menu: ReturnType<typeof widget.createThreeDMenu>
  var menuState: Partial<widget.ThreeDMenuState>
}

const site = useSite()
const source = join(import.meta.dirname, '../../src')
/**
 * One page serves the whole file, so the tests depend on their order: each starts with the drawer,
 * dialogs and view that the one before has left.
 */
let page: Page
let errors: string[]

/**
 * Builds the module in memory, with nothing written to disk, as a script that puts its exports in
 * the global menuWidget. No config file is read, so the project's own build settings play no part.
 */
async function bundleMenu() {
  const entry = join(source, 'widgets/three-d-menu/index.ts')
  const lib = { entry, name: 'menuWidget', formats: ['iife' as const] }
  const options = { configFile: false as const, logLevel: 'warn' as const }
  const result = await build({ ...options, build: { lib, write: false } })
  return (result as Rollup.RollupOutput[])[0]?.output[0].code ?? ''
}

beforeAll(async () => {
  const opened = await openPage(site, `${site.web}/selftest.html`, PHONE)
  page = opened.page
  errors = opened.errors
  const markup = readFileSync(join(source, 'three-d.html'), 'utf8')
  // Scripts and links are cut out, so neither the editor nor its style sheets load. The dot does
  // not match a line break, so a script is removed only if it stands on one line.
  await page.setContent(markup.replace(/<script.*<\/script>|<link.*>/g, ''))
  for (const sheet of ['accent', 'tokens', 'ui-components', 'three-d-app']) {
    const content = readFileSync(join(source, `styles/${sheet}.css`), 'utf8')
    // An import inside an added style would be looked up from the page's address. The pattern has
    // no g flag, so it takes out one import line per sheet.
    await page.addStyleTag({ content: content.replace(/^@import .*$/m, '') })
  }
  await page.addScriptTag({ content: await bundleMenu() })
  await page.evaluate(() => {
    // Set before the menu is made, since the menu reads it through a function. That function looks
    // at the global anew on each call, so a test can change a field later.
    globalThis.menuState = { available: true, roomName: 'Кухня', area: 12.34, revision: 7 }
    globalThis.menu = menuWidget.createThreeDMenu(document, () => menuState, {
      captureAvailable: false,
    })
  })
})

const show = (name: string) => page.evaluate((name) => menu.show(name), name)
const back = () => page.evaluate(() => menu.back())
/**
 * Hidden tabs are included, because the chosen one must be found while the drawer is shut too.
 */
const openTab = () => page.getByRole('tab', { selected: true, includeHidden: true }).textContent()
const handle = () => page.locator('#editor-panel-toggle')
const isExpanded = async () => (await handle().getAttribute('aria-expanded')) === 'true'
/**
 * Ids come in document order, which need not be the order of opening.
 */
const openDialogs = () =>
  page.locator('dialog[open]').evaluateAll((dialogs) => dialogs.map(({ id }) => id))

test('each part of the page is found by its name, and its fields are the page’s own', async () => {
  expect(await page.locator('h1').textContent()).toBe('Кухня')
  // The area 12.34 is shown with one decimal and a comma.
  expect(await page.locator('.editor-room-area').textContent()).toBe('12,3 м² · 3D-помещение')
  // Plain objects inherit a property called "constructor", so a careless lookup by name could find
  // it. Here that name leaves the drawer shut, while the other three open it.
  const names: [name: string, tab: string, expanded: boolean][] = [
    ['constructor', 'Потолок и свет', false],
    ['analysis', 'Фото и ИИ', true],
    ['controls-openings', 'Комната и мебель', true],
    ['home', 'Потолок и свет', true],
  ]
  for (const [name, tab, expanded] of names) {
    await show(name)
    // The name stands on both sides so that a failure tells which entry it was.
    expect([name, await openTab(), await isExpanded()]).toEqual([name, tab, expanded])
  }
  await show('controls-profile')
  // Playwright waits for a field to be visible before it chooses, so this also proves that the
  // part has been brought into view.
  await page.locator('#profile-style').selectOption('standard')
  await page.getByRole('tab', { selected: true }).press('ArrowLeft')
  expect(await openTab()).toBe('Фото и ИИ')
  await page.getByRole('tab', { selected: true }).press('ArrowRight')
  expect(await openTab()).toBe('Потолок и свет')
})

test('the drawer follows the finger, and a short way is a tap', async () => {
  // Playwright's own touchscreen can only tap, so a drag is sent through the browser's debugging
  // protocol.
  const session = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: object[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: touchPoints as [] })
  // A positive number moves the finger up, a negative one down. Returns whether the drawer is open
  // afterwards.
  const drag = async (upPx: number) => {
    await handle().hover() // once the drawer stands still
    const box = await handle().boundingBox()
    const [x, y] = [(box?.x ?? 0) + 10, (box?.y ?? 0) + 10]
    await touch('touchStart', { x, y })
    await touch('touchMove', { x, y: y - upPx })
    await touch('touchEnd')
    return isExpanded()
  }
  await show('room')
  // Starting open: 30 px down shuts it, 30 px up opens it, and 30 px up again changes nothing. The
  // last way, 20 px up, is short enough to be a tap, so it toggles the open drawer shut instead of
  // leaving it open.
  expect(await drag(-30)).toBe(false)
  expect(await drag(30)).toBe(true)
  expect(await drag(30)).toBe(true)
  expect(await drag(20)).toBe(false)
  // Installed before the tap, so that the 600 ms below can pass without real waiting.
  await page.clock.install()
  await handle().tap()
  expect(await isExpanded()).toBe(true)
  await page.clock.runFor(600) // A click so soon after would count as the tap's own.
  await handle().press('Enter')
  expect(await isExpanded()).toBe(false)
})

test('a tap on the handle presses nothing that the drawer brings under the finger', async () => {
  // Opens first and then shuts, so it needs a closed drawer at the start and leaves one at the
  // end.
  for (const isOpening of [true, false]) {
    expect(await isExpanded()).toBe(!isOpening)
    // A handle keeps the array alive in the page: it is returned empty, fills during the tap and
    // is read afterwards.
    const pressed = await page.evaluateHandle(() => {
      const pressed: string[] = []
      // On a slow phone the drawer has arrived before the click comes.
      const arrive = () => {
        for (const moving of document.getAnimations()) moving.finish()
      }
      // After a touch, pointerup comes before mousedown and click. Ending the animations here puts
      // the drawer in its final place before those two find their target.
      window.addEventListener('pointerup', arrive, { once: true })
      for (const kind of ['mousedown', 'click'])
        document.addEventListener(kind, ({ target }) => pressed.push((target as Element).id))
      return pressed
    })
    await handle().tap()
    expect(await isExpanded()).toBe(isOpening)
    // An element without an id gives an empty string, which stays in the list and fails the check
    // as well.
    const others = (await pressed.jsonValue()).filter((id) => id !== 'editor-panel-toggle')
    expect(others).toEqual([])
  }
})

test('the keyboard makes the drawer lower: the field that it was opened for stays in sight', async () => {
  await show('controls-objects')
  const field = page.locator('#obstacle-depth')
  await field.focus()
  // The lower height plays the part of the keyboard.
  await page.setViewportSize({ width: 390, height: 464 })
  await page.evaluate(async () => {
    // One frame passes first, so that animations started by the new size are there to be listed
    // and awaited.
    await new Promise(requestAnimationFrame)
    await Promise.all(document.getAnimations().map((moving) => moving.finished))
  })
  const box = await field.boundingBox()
  expect((box?.y ?? 0) + (box?.height ?? 0)).toBeLessThanOrEqual(464)
  // Puts the size and the tab back for the tests that follow on the same page.
  await page.setViewportSize(PHONE.viewport)
  await show('home')
})

test('a step back closes one thing at a time', async () => {
  // Expects the list of actions to be shut: a press on its summary while it is open would close
  // it.
  const choose = async (entry: string) => {
    await page.locator('#editor-actions summary').click()
    await page.locator('#editor-actions').getByText(entry, { exact: true }).click()
  }
  await choose('На весь экран')
  await page.locator('#editor-actions summary').click()
  await show('project')
  await page.locator('#project-name').fill('К'.repeat(100))
  await page.evaluate(() => {
    // A click from script reaches the entry even with the project dialog open over it.
    const entries = [...document.querySelectorAll<HTMLElement>('#editor-actions button')]
    entries.find(({ textContent }) => textContent === 'Сохранить как…')?.click()
  })
  expect(await openDialogs()).toEqual(['editor-project', 'editor-copy'])
  // The ending " — вариант" has 10 characters, so 90 of the 100 letters are kept and the whole
  // stays at 100.
  expect(await page.locator('#editor-copy-name').inputValue()).toBe(`${'К'.repeat(90)} — вариант`)

  // The listener is put in before Enter is pressed; awaiting it here would wait for an event that
  // nothing has caused yet.
  const saved = page.evaluate(
    () =>
      new Promise((resolve) =>
        document.addEventListener('save-project-as', (event) =>
          resolve((event as CustomEvent).detail),
        ),
      ),
  )
  await page.locator('#editor-copy-name').fill('Вариант')
  await page.locator('#editor-copy-name').press('Enter')
  expect(await saved).toEqual({ name: 'Вариант' })

  // Array items are evaluated from left to right, so the dialogs are read after the step back.
  // Saving has not closed the copy's dialog, which is why it is the first to go.
  expect([await back(), await openDialogs()]).toEqual([true, ['editor-project']])
  expect([await back(), await openDialogs()]).toEqual([true, []])
  const isWhole = () =>
    page.evaluate(() => document.documentElement.classList.contains('editor-scene-expanded'))
  expect([await isWhole(), await back(), await isWhole()]).toEqual([true, true, false])

  await choose('На весь экран')
  await choose('Настройки вида')
  // Choosing the view settings leaves the full screen by itself, so nothing is left to close and
  // the next step back returns false.
  expect([await isWhole(), await openTab()]).toEqual([false, 'Фото и ИИ'])
  expect(await back()).toBe(false)
})

test('what the page says is seen over the closed drawer, and a release of this very design', async () => {
  // Changes a line's text and kind just as the page would; the menu has to notice by itself.
  const write = (id: string, text: string, kind = '') =>
    page.locator(`#${id}`).evaluate(
      (line, [text, kind]) => {
        line.textContent = text
        line.dataset.kind = kind
      },
      [text, kind] as [string, string],
    )
  const status = page.locator('.editor-status')
  await write('object-status', 'Не помещается.', 'refused')
  await expect.poll(() => status.textContent()).toBe('Не помещается.')
  expect(await status.getAttribute('data-kind')).toBe('refused')
  await write('three-d-summary', '12,3 м²')
  // The summary came later, yet it must not push out the refusal.
  expect(await status.textContent()).toBe('Не помещается.')
  // Whoever touches the room wants to see it, but a refusal that comes in the middle of that must be read.
  const touchRoom = () => page.locator('#three-d-scene').dispatchEvent('pointerdown')
  await touchRoom()
  expect(await status.textContent()).toBe('Не помещается.')
  // Ending the animation stands for the time it takes to read the refusal. Only then does it make
  // way.
  await status.evaluate((line) => {
    for (const fading of line.getAnimations()) fading.finish()
  })
  await expect.poll(() => status.textContent()).toBe('')
  await write('object-status', 'Предмет добавлен.')
  await expect.poll(() => status.textContent()).toBe('Предмет добавлен.')
  await touchRoom()
  // An ordinary message, unlike a refusal, goes at the first touch.
  expect(await status.textContent()).toBe('')

  // An open drawer leaves half of the scene: there even lasting words make way, until it shuts.
  await write('project-status', 'Замер изменился.', 'lasting')
  await expect.poll(() => status.isVisible()).toBe(true)
  await touchRoom()
  // Neither an emptied line nor a new summary may take the place of the lasting message, which has
  // also outlived the touch.
  await write('object-status', '')
  await write('three-d-summary', '12,4 м²')
  for (const isOpen of [false, true, false]) {
    // Presses the handle only if the drawer is not yet in the wanted state, so the loop does not
    // depend on how it began.
    if ((await isExpanded()) !== isOpen) await handle().press('Enter')
    expect([isOpen, await status.isVisible()]).toEqual([isOpen, !isOpen])
  }
  expect(await status.textContent()).toBe('Замер изменился.')
  await write('object-status', 'Предмет добавлен.')
  await expect.poll(() => status.textContent()).toBe('Предмет добавлен.')

  const ready = () => page.locator('#editor-presentation-button').getAttribute('data-ready')
  expect(await ready()).toBe('false')
  await page.locator('#viewer-release-link').evaluate((link) => {
    // The link's revision "7" equals the revision 7 in menuState, and the link is no longer
    // hidden: together they make the button ready.
    link.dataset.sourceRevision = '7'
    link.classList.remove('is-hidden')
  })
  await expect.poll(ready).toBe('true')
  await page.evaluate(() => {
    // Unsaved changes mean that the release no longer shows this design. The change is seen once
    // setCapture has run, so it is checked without polling.
    menuState.dirty = true
    menu.setCapture({ done: 2, total: 5 })
  })
  expect(await ready()).toBe('false')
  const card = page.locator('.editor-capture-card')
  expect(await card.locator('p').textContent()).toBe('Проход камерой: 2 из 5')
  expect(await card.locator('button').isDisabled()).toBe(true)
  // The list has been filling since the page was opened, so this covers every test above, not just
  // this one.
  expect(errors).toEqual([])
})
