// A site of its own for each test file: the built pages with a fresh company's service behind them.

import {
  type Browser,
  type BrowserContext,
  chromium,
  type LaunchOptions,
  type Locator,
  type Page,
} from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, inject } from 'vitest'
import { serve } from '../../platform/server/index.ts'
import { createService, type Service, serviceMiddleware } from '../../platform/service/index.ts'
import { MODULE } from '../../platform/service/test-client.ts'
import { findBrowser } from '../../scripts/install.mjs'

export { MODULE }

export const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }
/** This phone keeps its pages, and so starts without a network; the others save the time that this takes. */
export const OFFLINE_PHONE = { ...PHONE, serviceWorkers: 'allow' } as const
export const LAPTOP = { viewport: { width: 1280, height: 800 } }

/** How long to wait for what may never come. Without a graphics card a room's first picture may take half a minute. */
export const HANGING_MS = 120_000

type ContextOptions = Parameters<Browser['newContext']>[0]

export interface Site {
  web: string
  phone: string
  /** An address that loads no page: to sign in before the first one, and for "back" to lead to. */
  blank: string
  service: Service
  browser: Browser
}

/**
 * One browser serves all files, which run one after the other: side by side they would wait for each other's pictures.
 * Rooms are drawn by Mesa, which remembers the shaders of earlier runs, everything else as without a graphics card; a
 * machine that lacks Mesa does it in Chromium's own, slower way.
 */
const BROWSER: LaunchOptions = {
  executablePath: findBrowser(),
  args: [
    '--use-gl=angle',
    '--use-angle=gl-egl',
    '--ignore-gpu-blocklist',
    '--disable-gpu-compositing',
    '--disable-gpu-rasterization',
    // Mesa gives small pieces of memory back at each frame: kept, they need not be cleared again.
    '--enable-features=PartitionAllocLargeEmptySlotSpanRing',
    ...(process.env.CHROMIUM_FLAGS?.split(' ') ?? []),
  ],
  env: { ...process.env, EGL_PLATFORM: 'surfaceless', LIBGL_ALWAYS_SOFTWARE: '1' },
}

let browser: Promise<Browser> | undefined

async function builtPages(): Promise<{ web: string; phone: string }> {
  const answer = await fetch(inject('pages'))
  if (!answer.ok) throw new Error(await answer.text())
  return answer.json()
}

/** Call it at the top of a test file; the answer is filled before the first test. */
export function useSite(): Site {
  const site = {} as Site
  let close: (() => Promise<void>) | undefined
  beforeAll(async () => {
    browser ??= chromium.launch(BROWSER)
    const opened: { service?: Promise<Service> } = {}
    const server = await serve({
      ...(await builtPages()),
      service: (origins) => {
        opened.service = createService({ appOrigins: [origins.phone] })
        return serviceMiddleware(opened.service)
      },
    })
    Object.assign(site, {
      web: server.web,
      phone: `${server.phone}/phone`,
      blank: `${server.web}/mobile-config.js`,
      service: await opened.service,
      browser: await browser,
    })
    close = async () => {
      await closeAll(site.browser.contexts())
      await server.close()
    }
  })
  afterAll(() => close?.())
  // What a test has opened ends with it: a page left open goes on drawing beside all later ones.
  let lasting: BrowserContext[] = []
  beforeEach(() => {
    lasting = site.browser.contexts()
  })
  afterEach(() => closeAll(site.browser.contexts().filter((context) => !lasting.includes(context))))
  return site
}

async function closeAll(contexts: readonly BrowserContext[]) {
  const close = async (context: BrowserContext) => {
    // A closing page may still wait for an answer that the test gives in the service's place.
    const answered = [context, ...context.pages()]
    await Promise.all(answered.map((one) => one.unrouteAll({ behavior: 'ignoreErrors' })))
    await context.close()
  }
  await Promise.all(contexts.map(close))
}

export async function signIn({ web }: Site, { request }: BrowserContext, login: string) {
  const data = { moduleKey: MODULE, login, password: `demo-${login}` }
  await request.post(`${web}/api/module-login`, { data })
}

/** Signs in on the phone's open page, which then starts anew with that person's work. */
export async function signInOnPhone(page: Page, login: string, earlierWork = 'keep') {
  await page.locator('.estimate-app').waitFor()
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  await page.getByLabel('Код компании').fill(MODULE)
  await page.getByLabel('Логин сотрудника').fill(login)
  await page.getByLabel('Старые локальные сметы и фото').selectOption(earlierWork)
  const password = page.getByRole('textbox', { name: 'Пароль' })
  await password.fill(`demo-${login}`)
  const reloaded = page.waitForEvent('load')
  await password.press('Enter')
  await reloaded
  await page.locator('.estimate-app').waitFor()
}

/** Sets the letters as somebody does in the browser's own settings: media queries follow only these. */
export async function setLetters(page: Page, standard: number) {
  const browser = await page.context().newCDPSession(page)
  await browser.send('Page.setFontSizes', { fontSizes: { standard } })
}

/** From now on time passes only by `page.clock.runFor`, on all pages of the context, until `page.clock.resume`. */
export async function stopTime(page: Page) {
  await page.clock.install()
  await page.clock.pauseAt(Date.now() + 60_000) // The clock can't go back, however long the call takes.
}

/** Waits until the page has dealt with all that has reached it: the answer to this request comes after that. */
export const caughtUp = (page: Page) =>
  page.evaluate(async () => void (await (await fetch(location.href)).text()))

/** Presses a key: in 3D a quick second press in one place does nothing, but after a key each press counts. */
export const restHand = (page: Page) => page.keyboard.press('Shift')

/** Both presses name their own time: a busy machine may let more pass between them than any hand. */
export async function pressTwice(page: Page, target: Locator | { x: number; y: number }) {
  const { x, y } = 'hover' in target ? await middleOf(target) : target
  const browser = await page.context().newCDPSession(page)
  const now = Date.now() / 1000
  for (const clickCount of [1, 2])
    for (const type of ['mousePressed', 'mouseReleased'] as const) {
      const press = {
        type,
        x,
        y,
        button: 'left',
        clickCount,
        timestamp: now + clickCount / 20,
      } as const
      await browser.send('Input.dispatchMouseEvent', press)
    }
  await browser.detach()
}

async function middleOf(target: Locator) {
  await target.hover()
  const box = await target.boundingBox()
  if (!box) throw new Error('It is not shown.')
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
}

/** A wait for `opened` lasts until the test calls `open`. */
export function createGate() {
  let open = () => {}
  const opened = new Promise<void>((resolve) => {
    open = resolve
  })
  return { opened, open }
}

/** Requests to this address wait until the answer is called. */
export async function holdRequests(page: Page, address: string | RegExp): Promise<() => void> {
  const gate = createGate()
  await page.route(address, async (route) => {
    await gate.opened
    await route.continue()
  })
  return gate.open
}

/** Opens the estimate page as one of the demo company's people; "back" has a page to lead to. */
export async function openEstimates(site: Site, login: string, options: ContextOptions = PHONE) {
  const opened = await openPage(site, site.blank, options)
  await signIn(site, opened.context, login)
  await opened.page.goto(`${site.web}/estimate.html`)
  return opened
}

/** Opens a page in a fresh profile; `errors` collects what the page reports as failed. */
export async function openPage(
  site: Site,
  address: string,
  options: ContextOptions = LAPTOP,
): Promise<{ page: Page; context: BrowserContext; errors: string[] }> {
  const context = await site.browser.newContext({
    locale: 'ru-RU',
    timezoneId: 'Europe/Moscow',
    serviceWorkers: 'block',
    ...options,
  })
  context.setDefaultTimeout(HANGING_MS)
  const page = await context.newPage()
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(error.message))
  page.on('console', (message) => {
    if (message.type() === 'error') errors.push(`${message.text()} ${message.location().url}`)
  })
  await page.goto(address)
  return { page, context, errors }
}
