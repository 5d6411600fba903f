import { expect, test } from 'vitest'
import { lineWith } from '../../../src/core/estimate-model/sample.ts'
import { createService } from '../index.ts'
import { type Answer, type Caller, caller, draft, MODULE, signIn } from '../test-client.ts'

const corner = (id: string, xMm: number, yMm: number) => ({ id, xMm, yMm })
const square = [corner('A', 0, 0), corner('B', 3000, 0), corner('C', 3000, 3000)]
/** Its contour is the one that each new room begins with. */
const unmeasured = {
  name: 'Балкон',
  dimensionsConfirmed: false,
  measurement: { vertices: [...square, corner('D', 0, 3000)] },
}

test('paper names discounts, what the workshop needs, and no size that nobody measured', async () => {
  const owner = await signIn(await createService(), 'owner')
  const { customer, rooms } = draft()
  const production = { canvasWidthCm: 320, mount: 'clip', seamEdgeIndex: 1 }
  const estimate = {
    customer,
    rooms: [...rooms.map((room) => ({ ...room, discount: percent(10), production })), unmeasured],
    discount: percent(5),
  }
  const text = await printed(owner, estimate, WORKSHOP)
  expect(text).toContain(
    'Подытог 6 000 ₽ Скидки на помещения −600 ₽ Скидка 5 % −270 ₽ Итого 5 130 ₽',
  )
  expect(text.match(/Площадь [\d,]+ м²/g)).toEqual(['Площадь 12 м²'])
  expect(text).toContain('Балкон Размеры ещё не введены.')
  const workshop = 'Для цеха: ширина полотна 320 см · крепление «Клипса» · швы параллельно BC'
  expect(text).toContain(workshop)
  expect(text).toMatch(/ A B C D Площадь 12 м²/)
})

test('the client’s sheet is the one that opens, and one word of its address is the workshop’s', async () => {
  const service = await createService()
  const [owner, anna] = [await signIn(service, 'owner'), await signIn(service, 'anna')]
  const { customer, rooms } = draft()
  const address = await addressOf(owner, { customer, rooms: [...rooms, unmeasured] })
  const page = textOf(await owner('GET', address))
  const link = page.match(/href="([^"]*)">Лист для цеха/)?.[1]?.replaceAll('&amp;', '&')
  expect(link).toBe(address.replace(/.*(?=\?)/, '') + WORKSHOP)
  const sheets = [wordsOf(page), wordsOf(textOf(await owner('GET', address + WORKSHOP)))]
  expect(sheets.map((text) => /Диагонали/.test(text))).toEqual([false, true])
  expect(sheets.map((text) => /, версия 1 /.test(text))).toEqual([true, false])
  for (const text of sheets) expect(text).toMatch(/Черновик — итог неполный.*Балкон Размеры ещё не/)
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
  const items = [lineWith({ quantity: 2.375, unitPriceKopecks: 1_200_000 })]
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
  const commonItems = [lineWith({ quantity: 3 }), lineWith({ quantity: 2 }), unpriced]
  const text = await printed(owner, { customer, rooms: [room], commonItems })
  expect(text).toContain('м² 1 цена не задана — Итого по помещению · позиций без цены: 1 6 000 ₽')
  expect(text).toContain('Итого по общим работам · позиций без цены: 1 5 ₽')
  expect(text).toContain('Черновик — итог неполный · позиций без цены: 2 Итого 6 005 ₽')
})

test('paper asks for what remains after the advance, not for the whole total', async () => {
  const owner = await signIn(await createService(), 'owner')
  const text = await printed(owner, { ...draft(), advanceKopecks: 150_000 })
  expect(text).toContain('Итого 6 000 ₽ Аванс 1 500 ₽ Остаток 4 500 ₽')
})

test('a room of one line is one block with the total, or its name could end a sheet alone', async () => {
  const owner = await signIn(await createService(), 'owner')
  expect(await pageOf(owner, draft())).toMatch(
    /<section class="room[^"]* together">.*<h2>Комната.*<table.*Итого.*<\/section>/s,
  )
})

const WORKSHOP = '&workshop'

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

const textOf = ({ body }: Answer) => new TextDecoder().decode(body)
const wordsOf = (page: string) => page.replace(/<[^>]*>/g, ' ').replace(/\s+/g, ' ')

const percent = (percent: number) => ({ type: 'percent', percent })
