import { expect, test } from 'vitest'
import { lineWith } from '../../../src/core/estimate-model/sample.ts'
import { createService } from '../index.ts'
import { type Caller, draft, MODULE, signIn } from '../test-client.ts'

test('paper names discounts, what the workshop needs, and no size that nobody measured', async () => {
  const owner = await signIn(await createService(), 'owner')
  const { customer, rooms } = draft()
  const corner = (id: string, xMm: number, yMm: number) => ({ id, xMm, yMm })
  const square = [corner('A', 0, 0), corner('B', 3000, 0), corner('C', 3000, 3000)]
  const unmeasured = {
    name: 'Балкон',
    dimensionsConfirmed: false,
    measurement: { vertices: [...square, corner('D', 0, 3000)] },
  }
  const production = { canvasWidthCm: 320, mount: 'clip', seamEdgeIndex: 1 }
  const estimate = {
    customer,
    rooms: [...rooms.map((room) => ({ ...room, discount: percent(10), production })), unmeasured],
    discount: percent(5),
  }
  const text = await printed(owner, estimate)
  expect(text).toContain(
    'Подытог 6 000 ₽ Скидки на помещения −600 ₽ Скидка 5 % −270 ₽ Итого 5 130 ₽',
  )
  expect(text.match(/Площадь [\d,]+ м²/g)).toEqual(['Площадь 12 м²'])
  expect(text).toContain('Балкон Размеры ещё не введены.')
  const workshop = 'Для цеха: ширина полотна 320 см · крепление «Клипса» · швы параллельно BC'
  expect(text).toContain(workshop)
  expect(text).toMatch(/ A B C D Площадь 12 м²/)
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
  expect(text).toContain('м² 1 цена не задана — Итого по помещению: 6 000 ₽ · позиций без цены: 1')
  expect(text).toContain('Итого по общим работам: 5 ₽ · позиций без цены: 1')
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
    /<div class="closing">\s*<div class="about.*<h2>Комната.*<table.*Итого/s,
  )
})

const printed = async (owner: Caller, estimate: object): Promise<string> =>
  (await pageOf(owner, estimate)).replace(/<[^>]*>/g, ' ').replace(/\s+/g, ' ')

async function pageOf(owner: Caller, estimate: object): Promise<string> {
  const created = await owner('POST', '/api/admin/estimates', { moduleKey: MODULE, estimate })
  const { id } = created.body.estimate
  const { body } = await owner('GET', `/estimate-print.html?module=${MODULE}&estimate=${id}`)
  return new TextDecoder().decode(body)
}

const percent = (percent: number) => ({ type: 'percent', percent })
