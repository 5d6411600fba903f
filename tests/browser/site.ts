// A site of its own for each test file: the built pages with a fresh company's service behind them.

import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, inject } from 'vitest'
import { serve } from '../../platform/server/index.ts'
import { createService, type Service, serviceMiddleware } from '../../platform/service/index.ts'

export const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }
export const LAPTOP = { viewport: { width: 1280, height: 800 } }

export interface Site {
  web: string
  phone: string
  service: Service
  browser: Browser
}

/** Call it at the top of a test file; the answer is filled before the first test. */
export function useSite(): Site {
  const site = {} as Site
  let close: (() => Promise<void>) | undefined
  beforeAll(async () => {
    const opened: { service?: Promise<Service> } = {}
    const server = await serve({
      ...inject('pages'),
      service: (origins) => {
        opened.service = createService({ appOrigins: [origins.phone] })
        return serviceMiddleware(opened.service)
      },
    })
    const browser = await chromium.connect(inject('browser'))
    Object.assign(site, {
      web: server.web,
      phone: `${server.phone}/phone`,
      service: await opened.service,
      browser,
    })
    close = async () => {
      await browser.close()
      await server.close()
    }
  })
  afterAll(() => close?.())
  return site
}

/** Opens a page in a fresh profile; `errors` collects what the page reports as failed. */
export async function openPage(
  site: Site,
  address: string,
  options: Parameters<Browser['newContext']>[0] = LAPTOP,
): Promise<{ page: Page; context: BrowserContext; errors: string[] }> {
  const context = await site.browser.newContext({
    locale: 'ru-RU',
    timezoneId: 'Europe/Moscow',
    ...options,
  })
  const page = await context.newPage()
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(error.message))
  page.on('console', (message) => {
    if (message.type() === 'error') errors.push(`${message.text()} ${message.location().url}`)
  })
  await page.goto(address)
  return { page, context, errors }
}
