/*
 * Checks the printed estimate through the service's HTTP interface: orders are posted by a
 * signed-in employee, and the resulting pages are compared as text or as HTML. The helpers at the
 * end form one chain: create an order, build its print address, fetch the page, then strip it down
 * to words. Tests that look at classes or attributes stop before the stripping. A test makes its
 * own service, so orders and deletions in one do not reach another.
 */
import { expect, test } from 'vitest'
import { lineWith } from '../../../src/core/estimate-model/sample.ts'
import { createService } from '../index.ts'
import { type Answer, type Caller, caller, draft, MODULE, signIn } from '../test-client.ts'

/**
 * Coordinates are in millimetres.
 */
const corner = (id: string, xMm: number, yMm: number) => ({ id, xMm, yMm })
/**
 * Three corners only; the fourth, D, is added where the contour is used, which closes a square of
 * 3 by 3 metres.
 */
const square = [corner('A', 0, 0), corner('B', 3000, 0), corner('C', 3000, 3000)]
/** Its contour is the one that each new room begins with. */
const unmeasured = {
  name: 'Балкон',
  dimensionsConfirmed: false,
  measurement: { vertices: [...square, corner('D', 0, 3000)] },
}

// The room's 6,000 ₽ less 10 % is 5,400 ₽; the order's 5 % is taken from that, 270 ₽, and leaves
// 5,130 ₽. The second room has a valid contour, yet the workshop's sheet must give an area for the
// first room alone.
test('paper names discounts, what the workshop needs, and no size that nobody measured', async () => {
  const owner = await signIn(await createService(), 'owner')
  const { customer, rooms } = draft()
  // Edges are counted from 0, so edge 1 runs from B to C and is printed as BC.
  const production = { canvasWidthCm: 320, mount: 'clip', seamEdgeIndex: 1 }
  const estimate = {
    customer,
    rooms: [...rooms.map((room) => ({ ...room, discount: percent(10), production })), unmeasured],
    discount: percent(5),
  }
  expect(await printed(owner, estimate)).toContain('Сумма 5 400 ₽ Скидка 5 % −270 ₽ Итого 5 130 ₽')
  const text = await printed(owner, estimate, WORKSHOP)
  expect(text.match(/Площадь [\d,]+ м²/g)).toEqual(['Площадь 12 м²'])
  expect(text).toContain('Балкон Размеры ещё не введены.')
  const workshop = 'Для цеха: ширина полотна 320 см · крепление «Клипса» · швы параллельно BC'
  expect(text).toContain(workshop)
  expect(text).toMatch(/ A B C D Площадь 12 м²/)
  // With no rooms and no common lines there is no section to carry a total, and the workshop's
  // sheet must not fall back to printing one by itself.
  expect(await printed(owner, { customer }, WORKSHOP)).not.toContain('Итого')
})

test('the client’s sheet is the one that opens, and one word of its address is the workshop’s', async () => {
  const service = await createService()
  const [owner, anna] = [await signIn(service, 'owner'), await signIn(service, 'anna')]
  const { customer, rooms } = draft()
  const address = await addressOf(owner, { customer, rooms: [...rooms, unmeasured] })
  const page = textOf(await owner('GET', address))
  // The page's HTML writes `&` as `&amp;`, so the link is turned back before it is compared with a
  // plain address.
  const link = page.match(/href="([^"]*)">Лист для цеха/)?.[1]?.replaceAll('&amp;', '&')
  // The link is relative: only the part from the question mark on, with the workshop's word added.
  expect(link).toBe(address.replace(/.*(?=\?)/, '') + WORKSHOP)
  // The client's sheet comes first and the workshop's second; the pairs of booleans below follow
  // this order.
  const sheets = [wordsOf(page), wordsOf(textOf(await owner('GET', address + WORKSHOP)))]
  expect(sheets.map((text) => /Диагонали/.test(text))).toEqual([false, true])
  expect(sheets.map((text) => /, версия 1 /.test(text))).toEqual([true, false])
  expect(sheets.map((text) => /Черновик — итог неполный/.test(text))).toEqual([true, false])
  for (const text of sheets) expect(text).toContain('Балкон Размеры ещё не')
  // Both sheets are guarded alike: somebody signed in without access to the order gets 404, and a
  // caller who is not signed in gets 401.
  for (const sheet of ['', WORKSHOP])
    expect([
      (await anna('GET', address + sheet)).status,
      (await caller(service)('GET', address + sheet)).status,
    ]).toEqual([404, 401])
})

test('behind the client’s link stands the version that the office’s list calls it by', async () => {
  const owner = await signIn(await createService(), 'owner')
  const estimate = draft()
  const created = await owner('POST', '/api/admin/estimates', { moduleKey: MODULE, estimate })
  const path = `/api/admin/estimates/${created.body.estimate.id}`
  const edited = { ...estimate, advanceKopecks: 100 }
  // The order is created as revision 1, and this change makes it 2. The release made afterwards
  // must carry 2, both in its record and on the page.
  await owner('PUT', path, { moduleKey: MODULE, estimate: edited, expectedRevision: 1 })
  const { release } = (await owner('POST', `${path}/releases`)).body
  expect(release.revision).toBe(2)
  const text = wordsOf(textOf(await owner('GET', release.url)))
  expect(text).toContain(', версия 2 ')
  expect(text).not.toContain('Лист для цеха')
})

test('each printed line adds up, and a discount that does not count has its reason', async () => {
  const owner = await signIn(await createService(), 'owner')
  const [room] = draft().rooms
  // 2.375 × 12,000 ₽ = 28,500 ₽. With the quantity rounded to 2.38 the line would come to 28,560
  // ₽, so all three decimals have to be printed.
  const items = [lineWith({ quantity: 2.375, unitPriceKopecks: 1_200_000 })]
  // 90,000 ₽, more than the room's 28,500 ₽: the discount is left out, its reason is printed, and
  // the total stays whole.
  const discount = { type: 'amount', kopecks: 9_000_000 }
  const estimate = { customer: { name: 'Петров' }, rooms: [{ ...room, items, discount }] }
  const text = await printed(owner, estimate)
  expect(text).toContain('2,375 12 000 ₽ 28 500 ₽')
  expect(text).toContain('Скидка на помещение не может быть больше суммы помещения')
  expect(text).toContain('Итого 28 500 ₽')
})

test('each part of the paper has its sum, and the last sheet alone tells of a missing price', async () => {
  const owner = await signIn(await createService(), 'owner')
  const { customer, rooms } = draft()
  const unpriced = lineWith({ unitPriceKopecks: null })
  const [room] = rooms.map(({ items, ...room }) => ({ ...room, items: [...items, unpriced] }))
  // A sample line costs 1 ₽ a unit, so these come to 3 + 2 = 5 ₽. With the room's 6,000 ₽ the
  // total is 6,005 ₽, and the two lines without a price, one in each part, are counted together
  // only in the last note.
  const commonItems = [lineWith({ quantity: 3 }), lineWith({ quantity: 2 }), unpriced]
  const text = await printed(owner, { customer, rooms: [room], commonItems })
  expect(text).toContain('м² 1 цена не задана — Итого по помещению · позиций без цены: 1 6 000 ₽')
  expect(text).toContain('Итого по общим работам · позиций без цены: 1 5 ₽')
  expect(text).toContain('Черновик — итог неполный · позиций без цены: 2 Итого 6 005 ₽')
})

test('paper asks for what remains after the advance, not for the whole total', async () => {
  const owner = await signIn(await createService(), 'owner')
  // 150,000 kopecks are 1,500 ₽, which leaves 4,500 ₽ of 6,000 ₽.
  const text = await printed(owner, { ...draft(), advanceKopecks: 150_000 })
  expect(text).toContain('Итого 6 000 ₽ Аванс 1 500 ₽ Остаток 4 500 ₽')
})

test('a room of one line is one block with the total, or its name could end a sheet alone', async () => {
  const owner = await signIn(await createService(), 'owner')
  // The `s` flag lets the dots cross line breaks. Heading, table and total have to stand in this
  // order inside the section that is kept together.
  expect(await pageOf(owner, draft())).toMatch(
    /<section class="room[^"]* together">.*<h2>Комната.*<table.*Итого.*<\/section>/s,
  )
})

test('a sum that stands right below another one is not printed twice', async () => {
  const owner = await signIn(await createService(), 'owner')
  const { customer, rooms } = draft()
  const [line] = [lineWith({ quantity: 3 })]
  // Collects the printed sums in page order. `Сумма` counts only when a number follows, which
  // leaves out the column heading of the same name.
  const sumsOf = async (estimate: object) =>
    (await printed(owner, { customer, ...estimate })).match(/(?:Итого|Сумма(?= \d)|Скидк)[^₽]*₽/g)
  // The first total stands below the client's name.
  expect(await sumsOf({ rooms })).toEqual(['Итого 6 000 ₽', 'Итого 6 000 ₽'])
  // 10 % of 6,000 ₽ is 600 ₽. The room's own result equals the order's total right below it, so
  // 5,400 ₽ appears once at the end, not twice.
  expect(await sumsOf({ rooms: [{ ...rooms[0], discount: percent(10) }] })).toEqual([
    'Итого 5 400 ₽',
    'Сумма 6 000 ₽',
    'Скидка на помещение 10 % −600 ₽',
    'Итого 5 400 ₽',
  ])
  // Here the room's 6,000 ₽ and the total of 6,003 ₽ differ, so the room keeps its own line.
  expect(await sumsOf({ rooms, commonItems: [line] })).toEqual([
    'Итого 6 003 ₽',
    'Итого по помещению 6 000 ₽',
    'Итого 6 003 ₽',
  ])
})

test('on the screen the total stands below the client’s name, on no paper and on no workshop’s sheet', async () => {
  const owner = await signIn(await createService(), 'owner')
  // The dots stand for the spaces inside the sum, which may be non-breaking ones: this page is
  // matched before `wordsOf` evens them out.
  const ahead = /<p class="total screen-only">Итого 6.000.₽<\/p>\s*<\/header>/
  expect(await pageOf(owner, draft())).toMatch(ahead)
  expect(await pageOf(owner, draft(), WORKSHOP)).not.toContain('Итого')
})

test('an employee reads above the client’s sheet that its picture shows another ceiling', async () => {
  const service = await createService()
  const owner = await signIn(service, 'owner')
  const address = await addressOf(owner, draft())
  // The last record in the list is the order that `addressOf` has just created.
  const [record] = service.records.list('estimates').slice(-1)
  if (!record) throw new Error('No order')
  // Overwrites the stored order with a chosen picture and reads the page again. Only
  // `selectedFor`, the ceiling that the picture was chosen for, differs between calls; the room
  // itself stays the same, so a mismatch alone must bring the notice.
  const show = async (selectedFor: string) => {
    const picture = { token: 'picture', file: 'picture' }
    const replaced = { selectedGenerationId: null, selectedFor: null }
    const names = { requestKey: '', solutionId: '', solutionName: '', photoFile: '' }
    const orderedAt = '2026-01-01T00:00:00.000Z'
    const generation = { id: 'one', ...names, orderedAt, picture, replaced }
    const visualization = { generations: [generation], selectedGenerationId: 'one', selectedFor }
    const media = [{ roomId: 'room-1', photos: [], removedPhotoIds: [], visualization }]
    service.records.put('estimates', { ...record, media })
    return textOf(await owner('GET', address))
  }
  const notice = /screen-only">«Комната»: материал потолка изменён после выбора картинки/
  expect(await show('')).not.toMatch(notice)
  expect(await show('Глянец')).toMatch(notice)
  expect(await show('')).toContain('<figcaption>Примерный вид нового потолка</figcaption>')
})

test('what was revoked is read by those who may see the order, and by nobody from a browser’s memory', async () => {
  const service = await createService()
  const [owner, anna] = [await signIn(service, 'owner'), await signIn(service, 'anna')]
  const client = caller(service)
  const created = await owner('POST', '/api/admin/estimates', {
    moduleKey: MODULE,
    estimate: draft(),
  })
  const links = `/api/admin/estimates/${created.body.estimate.id}/releases`
  const { release } = (await owner('POST', links)).body
  // `no-store` matters for the revocation below: a copy kept by the browser would go on showing
  // the estimate.
  const open = await client('GET', release.url)
  expect([open.status, open.headers.get('cache-control')]).toEqual([200, 'no-store'])
  await owner('DELETE', `${links}/${release.id}`)
  // Answers keep the order of the callers: the client without an account, an employee without
  // access, and the owner.
  const answers = await Promise.all([client, anna, owner].map((who) => who('GET', release.url)))
  expect(answers.map(({ status }) => status)).toEqual([410, 410, 200])
  expect(answers.map((answer) => /Итого/.test(textOf(answer)))).toEqual([false, false, true])
  expect(textOf(answers[2] as Answer)).toContain(
    'Ссылка отозвана: эту версию видит только компания.',
  )
})

test('the main page leads to the demo’s own estimate, and to no client’s once that is gone', async () => {
  const service = await createService()
  const owner = await signIn(service, 'owner')
  const order = await owner('POST', '/api/admin/estimates', {
    moduleKey: MODULE,
    estimate: draft(),
  })
  // This order has an open link too, so it would be a candidate if the main page simply took
  // whatever estimate was there.
  await owner('POST', `/api/admin/estimates/${order.body.estimate.id}/releases`)
  const offersEstimate = async () =>
    textOf(await caller(service)('GET', '/')).includes('Смета глазами клиента')
  expect(await offersEstimate()).toBe(true)
  await owner('DELETE', '/api/admin/estimates/estimate-demo-flat?expectedRevision=1')
  expect(await offersEstimate()).toBe(false)
})

const WORKSHOP = '&workshop'

/**
 * Each call creates an order of its own, so two sheets printed this way belong to two orders with
 * the same content.
 */
const printed = async (owner: Caller, estimate: object, sheet = ''): Promise<string> =>
  wordsOf(await pageOf(owner, estimate, sheet))

async function pageOf(owner: Caller, estimate: object, sheet = ''): Promise<string> {
  const address = await addressOf(owner, estimate)
  return textOf(await owner('GET', address + sheet))
}

async function addressOf(owner: Caller, estimate: object): Promise<string> {
  const created = await owner('POST', '/api/admin/estimates', { moduleKey: MODULE, estimate })
  return `/estimate-print.html?module=${MODULE}&estimate=${created.body.estimate.id}`
}

/**
 * Pages arrive as bytes, unlike the parsed JSON bodies that the tests read fields from.
 */
const textOf = ({ body }: Answer) => new TextDecoder().decode(body)
/**
 * Tags become spaces so that neighbouring cells do not run together. `\s` also covers non-breaking
 * spaces, which is why the expected texts can use ordinary ones.
 */
const wordsOf = (page: string) => page.replace(/<[^>]*>/g, ' ').replace(/\s+/g, ' ')

const percent = (percent: number) => ({ type: 'percent', percent })
