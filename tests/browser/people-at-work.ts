// People with an order open before them, in a browser or on a phone, each on a line that may lose, delay and
// repeat answers.

import type { BrowserContext, Page, Route } from 'playwright-core'
import type { EstimateDraft } from '../../src/core/estimate-model/types.ts'
import { caughtUp, openPage, PHONE, type Site, signIn, signInOnPhone } from './site.ts'

// ---- What a page shows, and what is done there ----

/** Each value that somebody may change, by its part and name. */
export type Cells = Record<string, string>

function cellsOnPage(): Cells {
  const value = (selector: string, from: ParentNode = document) =>
    from.querySelector<HTMLInputElement>(selector)?.value.trim() ?? ''
  const mark = document.querySelector('[data-action="markSent"]')?.textContent ?? ''
  const cells: Cells = {
    name: value('#customer-name'),
    phone: value('#customer-phone'),
    address: value('#customer-address'),
    notes: value('#estimate-notes'),
    advance: value('#advance-amount').replace(/\s/g, '') || '0',
    sent: String(mark.startsWith('Снять')),
  }
  const addLines = (owner: string, from: ParentNode) => {
    for (const row of from.querySelectorAll<HTMLElement>('[data-item-id]')) {
      const name = `${row.dataset.itemId} ${value('[data-role="label"]', row)}`
      cells[`${owner}|${name}`] = value('[data-role="price"]', row)
    }
  }
  for (const card of document.querySelectorAll<HTMLElement>('.estimate-room')) {
    const id = card.dataset.roomId ?? ''
    cells[`${id}|name`] = value('.estimate-room-name', card)
    addLines(id, card)
  }
  const common = document.querySelector('#common-items-list')
  if (common) addLines('common', common)
  return cells
}

/** The same values, out of a stored document. */
export function cellsIn({
  customer,
  notes,
  advanceKopecks,
  rooms,
  commonItems,
}: EstimateDraft): Cells {
  const money = (kopecks: number | null) => (kopecks === null ? '' : String(kopecks / 100))
  const lines = (owner: string, items: EstimateDraft['commonItems']) =>
    items.map(({ id, label, unitPriceKopecks }) => [
      `${owner}|${id} ${label}`,
      money(unitPriceKopecks),
    ])
  return {
    name: customer.name,
    phone: customer.phone,
    address: customer.address,
    notes,
    advance: money(advanceKopecks),
    sent: String(customer.sentToClient ?? false),
    ...Object.fromEntries(
      rooms.flatMap(({ id, name, items }) => [[`${id}|name`, name], ...lines(id, items)]),
    ),
    ...Object.fromEntries(lines('common', commonItems)),
  }
}

export const partOf = (cell: string) => cell.split('|')[0] ?? ''

export type Deed =
  | { kind: 'type'; selector: string; text: string }
  | { kind: 'price'; chance: number; text: string }
  | { kind: 'line'; chance: number; label: string; text: string }
  | { kind: 'copy' | 'remove'; chance: number }
  | { kind: 'mark' }

export function carryOut(deed: Deed) {
  const type = (field: HTMLInputElement | null | undefined, text: string) => {
    if (!field) return
    field.value = text
    field.dispatchEvent(new Event('input', { bubbles: true }))
    field.dispatchEvent(new Event('change', { bubbles: true }))
  }
  const pick = <Found>(found: Iterable<Found>, chance: number) => {
    const all = [...found]
    return all[Math.floor(chance * all.length)]
  }
  const cards = document.querySelectorAll<HTMLElement>('.estimate-room')
  if (deed.kind === 'type') type(document.querySelector<HTMLInputElement>(deed.selector), deed.text)
  if (deed.kind === 'price') {
    const fields = document.querySelectorAll<HTMLInputElement>('[data-role="price"]')
    type(pick(fields, deed.chance), deed.text)
  }
  if (deed.kind === 'line') {
    const buttons = document.querySelectorAll<HTMLElement>('.estimate-add-item-custom')
    pick(buttons, deed.chance)?.click()
    const labels = [...document.querySelectorAll<HTMLInputElement>('[data-role="label"]')]
    const label = labels.findLast(({ value }) => value === '')
    type(label, deed.label)
    const row = label?.closest('[data-item-id]')
    type(row?.querySelector<HTMLInputElement>('[data-role="price"]'), deed.text)
  }
  if (deed.kind === 'copy' || (deed.kind === 'remove' && cards.length > 1)) {
    const menu = '.estimate-room-menu-popover button'
    const buttons = pick(cards, deed.chance)?.querySelectorAll<HTMLElement>(menu)
    buttons?.[deed.kind === 'copy' ? 0 : 1]?.click()
  }
  if (deed.kind === 'mark') document.querySelector<HTMLElement>('[data-action="markSent"]')?.click()
}

/** Chooses a version: both questions have the button for the own one first. Answers what was asked, if anything. */
export function answerFirst(isMine: boolean): string {
  const panel = document.querySelector('.estimate-recovery-banner')
  const text = panel?.textContent ?? ''
  panel?.querySelectorAll('button')[isMine ? 0 : 1]?.click()
  return text
}

// ---- People and their lines ----

export type Line = 'good' | 'lost' | 'unheard' | 'late' | 'repeated' | number
/** A number is the status with which a gateway answers, although the service has heard the request. */
export const LINES: Line[] = [
  'good',
  'good',
  'lost',
  'lost',
  'unheard',
  'late',
  'repeated',
  504,
  520,
  500,
]
/** The statuses of a gateway that lets nothing pass. */
export const CLOSED = [429, 404, 403]

export interface Person {
  name: string
  page: Page
  context: BrowserContext
  isPhone: boolean
  line: Line
  late: (() => void)[]
  /** Told what becomes of each write. */
  log(text: string): void
  /** Requests on their way, but for those that are held back. */
  asking: number
  /** All requests until now. */
  asked: number
}

export async function openPerson(
  site: Site,
  name: string,
  { login, isPhone = false, log }: { login: string; isPhone?: boolean; log: Person['log'] },
): Promise<Person> {
  const address = isPhone ? `${site.phone}/estimate.html` : site.blank
  const { page, context } = await openPage(site, address, PHONE)
  if (isPhone) await signInOnPhone(page, login)
  else await signIn(site, context, login)
  const person: Person = {
    name,
    page,
    context,
    isPhone,
    log,
    line: 'good',
    late: [],
    asking: 0,
    asked: 0,
  }
  page.on('dialog', (dialog) => void dialog.accept().catch(() => {}))
  await page.clock.install()
  await context.route(/\/api\/admin\/estimates/, (route) => pass(person, route))
  return person
}

async function pass(person: Person, route: Route) {
  const { line, name, log } = person
  const request = route.request()
  const isWrite = ['PUT', 'POST'].includes(request.method())
  const spoiled = { status: Number(line), body: '<h1>Шлюз</h1>' }
  person.asking += 1
  person.asked += 1
  try {
    if (line === 'unheard') return await route.abort()
    if (CLOSED.includes(Number(line))) return await route.fulfill(spoiled)
    if (line === 'repeated' && isWrite) await route.fetch()
    const response = await route.fetch()
    if (isWrite) {
      const { expectedRevision } = request.postDataJSON()
      log(`${name} ${request.method()} over ${expectedRevision}: ${response.status()} ${line}`)
    }
    if (line === 'late') await holdBack(person)
    if (line === 'lost' && isWrite) return await route.abort()
    if (typeof line === 'number' && isWrite) return await route.fulfill(spoiled)
    await route.fulfill({ response })
  } catch {
    // The page has gone meanwhile.
  } finally {
    person.asking -= 1
  }
}

async function holdBack(person: Person) {
  person.asking -= 1
  await new Promise<void>((go) => person.late.push(go))
  person.asking += 1
}

export function setLine(person: Person, line: Line) {
  person.line = line
  for (const go of person.late.splice(0)) go()
}

export const statusOf = ({ page }: Person) =>
  page.evaluate(() => document.querySelector('#save-status')?.textContent ?? '')

/** The line on synchronisation names the version that the page goes by. */
export const syncStatusOf = ({ page }: Person) =>
  page.evaluate(() => document.querySelector('#sync-status')?.textContent ?? '')

/** The sign alone tells of a conflict: the status line may have other news by now, but would have told of a failure. */
export async function isInConflict(person: Person) {
  const sign = await person.page.locator('.ui-sync').getAttribute('data-state')
  return sign === 'error' && !/не удалось|ошибка/i.test(await statusOf(person))
}

export const cellsOf = ({ page }: Person) => page.evaluate(cellsOnPage)

/** Carries out the deed, and answers what the page shows before and after, with nobody else's work in between. */
export const cellsAround = ({ page }: Person, deed: Deed) =>
  page.evaluate<[before: Cells, after: Cells]>(`(() => {
    const cellsNow = ${cellsOnPage}
    const before = cellsNow()
    ;(${carryOut})(${JSON.stringify(deed)})
    return [before, cellsNow()]
  })()`)

/** Whether the browser has unsaved input of the order. The page offers it once the page that was left has ended. */
export const hasLeftInput = ({ page }: Person, id: string) =>
  page.evaluate(
    (id) =>
      Object.keys(localStorage).some(
        (key) => key.startsWith('estimate-draft:') && key.includes(`:${id}:`),
      ),
    id,
  )

/** Lets time pass, and waits for all that the page asks for meanwhile. One answer may lead to the next question. */
export async function passTime(person: Person, ms: number) {
  await person.page.clock.runFor(ms)
  for (let asked = -1; asked !== person.asked; ) {
    asked = person.asked
    while (person.asking > 0) await new Promise((next) => setTimeout(next))
    await caughtUp(person.page)
  }
}

/** Somebody looks at the page again, and the network is back. */
export const comeBack = ({ page }: Person) =>
  page.evaluate(() => {
    window.dispatchEvent(new Event('focus'))
    window.dispatchEvent(new Event('online'))
  })
