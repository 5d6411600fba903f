// The estimate page as its tests open and read it.

import type { Page } from 'playwright-core'
import { openEstimates, type Site } from './site.ts'

/** Waits until the person's orders are there. */
export async function openOrders(site: Site, login: 'owner' | 'anna') {
  const opened = await openEstimates(site, login)
  await opened.page.locator('.estimate-order-card').first().waitFor()
  return opened
}

export const customerName = (page: Page) => page.getByLabel('Название объекта / клиент')

/** Waits until the line tells of it, on whichever screen the line stands. */
export const saveStatus = (page: Page, text: string | RegExp) =>
  page.locator('#save-status', { hasText: text }).waitFor({ state: 'attached' })
