import { expect, test } from 'vitest'
import { createService } from '../index.ts'
import { draft, MODULE, signIn } from '../test-client.ts'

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
  const created = await owner('POST', '/api/admin/estimates', { moduleKey: MODULE, estimate })
  const { id } = created.body.estimate
  const { body } = await owner('GET', `/estimate-print.html?module=${MODULE}&estimate=${id}`)
  const text = new TextDecoder()
    .decode(body)
    .replace(/<[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
  expect(text).toContain('Подытог 6 000 ₽ Скидки на помещения −600 ₽ Скидка −270 ₽ Итого 5 130 ₽')
  expect(text.match(/Площадь [\d,]+ м²/g)).toEqual(['Площадь 12 м²'])
  expect(text).toContain('Балкон Размеры ещё не введены.')
  const workshop = 'Для цеха: ширина полотна 320 см · крепление «Клипса» · швы параллельно BC'
  expect(text).toContain(workshop)
  expect(text).toMatch(/ A B C D Площадь 12 м²/)
})

const percent = (percent: number) => ({ type: 'percent', percent })
