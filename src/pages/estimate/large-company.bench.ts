// A company after two years beside one that has just begun: how long its people wait. The line is as slow as it
// is in a new building. A list may take as long as its packed size needs there; nothing else may grow with it.

import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { typePrices } from '../../../tests/browser/estimate-page.ts'
import {
  LAPTOP,
  openEstimates,
  openPage,
  PHONE,
  type Site,
  signInOnPhone,
  useSite,
} from '../../../tests/browser/site.ts'
import { growCompany, LARGEST } from '../../../tests/large-company.ts'

/**
 * Both the throttled line and the allowance in reportList use this rate, so the two can't drift
 * apart.
 */
const BYTES_PER_MS = 125
/**
 * Latency is in milliseconds, but throughput is in bytes per second, hence the factor: 125 × 1000
 * = 125,000 bytes a second each way.
 */
const SLOW_LINE = {
  offline: false,
  latency: 300,
  downloadThroughput: BYTES_PER_MS * 1000,
  uploadThroughput: BYTES_PER_MS * 1000,
}
/** How many times as long as with fifteen orders it may take. */
const AIM_TIMES = 5
/**
 * Stricter than the other aim, because the extra bytes of a longer list are already allowed for
 * before the ratio is taken.
 */
const AIM_TIMES_OF_SIZE = 2
const ROUNDS = 5
const FLAT = 'Клиент 1'

/**
 * All tests share these two sites, which are filled once, so what one test saves is still there
 * for the next.
 */
const [small, large] = [useSite(), useSite()]
beforeAll(() => {
  growCompany(small.service, { orders: 15, projects: 15 })
  growCompany(large.service)
})

/**
 * The median, so one stray round doesn't decide: 900, 310, 300, 320, 305 gives 310. It sorts a
 * copy. Of an even count it takes the upper middle value, and an empty list gives undefined in
 * spite of the cast.
 */
const middle = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] as number

async function timeOf(work: () => Promise<unknown>) {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/**
 * The figures are printed before the check, so a failed run shows them too. The limit itself
 * fails: with an aim of 5, 1500 ms against 300 ms is too slow.
 */
function report(what: string, ms: number, smallMs: number, aim = AIM_TIMES, than = '15 orders') {
  const times = ms / smallMs
  const figures = `${ms.toFixed(0)} ms, ${than} ${smallMs.toFixed(0)} ms`
  console.log(`bench: ${what} ${figures}: ${times.toFixed(1)} times (aim: ${aim})`)
  expect(times).toBeLessThan(aim)
}

/** Slows the page's line down. Answers a count of the bytes that have come since then. */
async function slowDown(page: Page) {
  const browser = await page.context().newCDPSession(page)
  let bytes = 0
  // The encoded length is the size as transferred, which is what the line has to carry. A response
  // counts only once it has finished loading.
  browser.on('Network.loadingFinished', ({ encodedDataLength }) => {
    bytes += encodedDataLength
  })
  await browser.send('Network.enable')
  await browser.send('Network.emulateNetworkConditions', SLOW_LINE)
  return () => bytes
}

const firstOrder = (page: Page) => page.locator('.estimate-order-card').first().waitFor()

type Loaded = { ms: number; bytes: number }

/** A larger list may take the time that its additional bytes need on the line. */
function reportList(what: string, many: Loaded, few: Loaded) {
  // If the short list takes 2000 ms for 100,000 bytes and the long one has 350,000, the extra
  // 250,000 bytes add 2000 ms. The long list is then compared with 4000 ms and must stay under
  // 8000.
  const neededMs = few.ms + (many.bytes - few.bytes) / BYTES_PER_MS
  report(what, many.ms, neededMs, AIM_TIMES_OF_SIZE, 'its size needs')
}

test('the orders in a browser', async () => {
  const measure = async (site: Site) => {
    const { page } = await openEstimates(site, 'owner', LAPTOP)
    await firstOrder(page)
    // Signing in and the first load are over by now, so only the reload is slowed and measured.
    const bytes = await slowDown(page)
    const ms = await timeOf(async () => {
      await page.reload()
      await firstOrder(page)
    })
    // The count is read before the link is opened, or that page's bytes would be credited to the
    // list.
    const list = { ms, bytes: bytes() }
    const { id } = orderOf(site, FLAT)
    const linkMs = await timeOf(async () => {
      await page.goto(`${site.web}/estimate.html?estimate=${id}`)
      await page.locator('.estimate-room').first().waitFor({ state: 'attached' })
    })
    return { list, linkMs }
  }
  // One site after the other: run together, they would compete for the same machine.
  const [few, many] = [await measure(small), await measure(large)]
  reportList('1,500 orders in a browser', many.list, few.list)
  report('one of them by its link', many.linkMs, few.linkMs)
})

test('the orders on a phone', async () => {
  const measure = async (site: Site) => {
    const { page } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
    // Slowed before the sign-in, so the first time includes signing in and fetching the orders.
    const bytes = await slowDown(page)
    const ms = await timeOf(async () => {
      await signInOnPhone(page, 'owner')
      await firstOrder(page)
    })
    const first = { ms, bytes: bytes() }
    const starts: number[] = []
    for (let round = 0; round < ROUNDS; round += 1)
      starts.push(
        await timeOf(async () => {
          await page.reload()
          await firstOrder(page)
        }),
      )
    return { first, startMs: middle(starts) }
  }
  const [few, many] = [await measure(small), await measure(large)]
  reportList('1,500 orders on a new phone', many.first, few.first)
  // No allowance for size here: a later start is held to the plain ratio.
  report('the start of a phone with 1,500 orders', many.startMs, few.startMs)
})

function orderOf({ service }: Site, name: string) {
  const order = service.records
    .list('estimates')
    .find(({ document }) => document.customer.name === name)
  if (!order) throw new Error(`${name} has no order`)
  return order
}

async function openFirstRoom(site: Site, customer: string) {
  const { id, document } = orderOf(site, customer)
  const roomId = document.rooms[0]?.id ?? ''
  const { page } = await openEstimates(site, 'owner', LAPTOP)
  await page.goto(`${site.web}/estimate.html?estimate=${id}`)
  const card = page.locator(`[data-room-id="${roomId}"]`)
  await card.waitFor({ state: 'attached' })
  // The function runs inside the page, where this file's variables don't exist, so the id is
  // handed over as an argument.
  await page.evaluate((id) => window.KORVANT_ESTIMATE_MENU?.openRoom(id), roomId)
  return { page, card }
}

test('a letter typed in an estimate of 1,200 lines', async () => {
  const measure = async (site: Site, customer: string) => {
    const { card } = await openFirstRoom(site, customer)
    return typePrices(card.locator('[data-role="price"]').first())
  }
  // The line stays at full speed, as the work of the page is what counts here.
  const flatMs = await measure(small, FLAT)
  report('a letter in 1,200 lines', await measure(large, LARGEST), flatMs)
})

test('a 3D project among 200', async () => {
  const measure = async (site: Site) => {
    const { page } = await openFirstRoom(site, FLAT)
    await page.getByRole('tab', { name: '3D' }).click()
    const project = page.frameLocator('iframe[title="3D-проект помещения"]')
    const said = (text: string) =>
      project.locator('#project-status', { hasText: text }).waitFor({ state: 'attached' })
    const open = async () => {
      await page.getByRole('button', { name: 'Открыть 3D', exact: true }).click()
      await said('Открыт проект')
    }
    const leave = () => project.getByRole('link', { name: /^Вернуться/ }).click()
    await open() // The page's own files come only once.
    await leave()
    await slowDown(page)
    const [openings, saves]: [number[], number[]] = [[], []]
    for (let round = 0; round < ROUNDS; round += 1) {
      openings.push(await timeOf(open))
      // Changes the project before each save, outside the timed part.
      await project.locator('#perimeter-led').dispatchEvent('click')
      saves.push(
        await timeOf(async () => {
          await project.locator('#save-project').dispatchEvent('click')
          await said('Проект сохранён')
        }),
      )
      // Back to the room, where the next round finds the button that opens the project.
      await leave()
    }
    return { openingMs: middle(openings), saveMs: middle(saves) }
  }
  const [few, many] = [await measure(small), await measure(large)]
  report('opening one of 200 3D projects', many.openingMs, few.openingMs)
  report('saving it', many.saveMs, few.saveMs)
})
