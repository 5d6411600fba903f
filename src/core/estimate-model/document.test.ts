/*
 * Runs payloads through the normaliser and checks either the stored fields or the sentence that
 * refuses them. The sample builders supply a valid starting point, and each case changes only what
 * it is about. The first tests treat the document as a whole: its defaults, the order of its
 * checks and its discount. The later ones go down to single lines, reached through a room or the
 * common works, and end with the separate search for unnamed lines in a raw draft.
 */
import { describe, expect, test } from 'vitest'
import { unnamedItemError } from './index.ts'
import { estimateWith, lineWith, normalise, roomWith } from './sample.ts'

/**
 * Matches a lower-case version 4 UUID, the form expected of an id that replaces a malformed one.
 */
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/
/**
 * Starts in lower case because the address of the line and a colon are put before it.
 */
const unnamed =
  'у строки нет названия, но указаны количество, цена или примечание. Впишите название или удалите строку'
const noCustomer = 'Укажите название объекта или имя клиента.'
const rooms = (count: number) => Array.from({ length: count }, () => roomWith({}))

test('a customer name is enough, and everything else gets its default', () => {
  // toEqual fails on an unexpected field that is defined, so this also proves that the summary
  // sent in the payload is not carried over.
  expect(normalise(estimateWith({ summary: { totalKopecks: 1 } }))).toEqual({
    value: {
      currency: 'RUB',
      customer: { name: 'Дом', phone: '', address: '', date: '', employee: '' },
      rooms: [],
      commonItems: [],
      discount: null,
      advanceKopecks: 0,
      notes: '',
    },
  })
})

// Where a payload holds two faults, the second is there to show that it does not win. Swapping the
// two checks in normaliseEstimate changes the sentence and fails the case.
describe('the first fault in the order of the checks is the answer', () => {
  const badLine = lineWith({ quantity: -1 })
  const badAmount = 'Скидка в рублях должна быть неотрицательным целым числом копеек.'
  // Thirty rooms and one with a blank name make 31, yet the name is reported, because rooms are
  // checked one by one before they are counted. One bad line and 200 empty ones make 201, over the
  // limit of 200 even though empty lines are not stored. A quantity of 1e6 at 1e9 kopecks is
  // within the limits of a line, but the product, 1e15 kopecks or 10 trillion roubles, is over the
  // limit for the sum.
  const cases: [fault: string, payload: unknown, error: string][] = [
    ['no object', [], 'Неверный формат сметы.'],
    ['currency before customer', { currency: 'rub' }, 'Проверьте валюту сметы.'],
    ['an empty currency', estimateWith({ currency: '' }), 'Проверьте валюту сметы.'],
    ['customer before rooms', { rooms: [null] }, noCustomer],
    ['customer that is a list', { customer: ['Дом'] }, noCustomer],
    [
      'a faulty room before the number of rooms',
      estimateWith({ rooms: [...rooms(30), roomWith({ name: ' ' })], commonItems: [badLine] }),
      'Укажите название помещения.',
    ],
    [
      'the number of rooms before common lines',
      estimateWith({ rooms: rooms(31), commonItems: [badLine] }),
      'Слишком много помещений в одной смете (максимум 30).',
    ],
    [
      'the number of common lines, empty ones counted, before the lines',
      estimateWith({ commonItems: [badLine, ...Array(200).fill({})] }),
      'Слишком много строк в общих работах по объекту.',
    ],
    [
      'common lines before the sum of all lines',
      estimateWith({
        rooms: [roomWith({ items: [lineWith({ quantity: 1e6, unitPriceKopecks: 1e9 })] })],
        commonItems: [{}, badLine],
      }),
      'Общие работы по объекту, строка 2 («Полотно»): количество должно быть числом от 0 до 1 000 000.',
    ],
    [
      'the sum of all lines, excluded rooms counted, before the discount',
      estimateWith({
        rooms: [
          roomWith({
            includeInEstimate: false,
            items: [lineWith({ quantity: 1e6, unitPriceKopecks: 1e9 })],
          }),
        ],
        discount: { type: 'amount', kopecks: -1 },
      }),
      'Сумма строк сметы больше 100 млрд ₽ — проверьте количество и цены.',
    ],
    [
      'the discount before the advance',
      estimateWith({ discount: { type: 'amount', kopecks: 1.5 }, advanceKopecks: 10.5 }),
      badAmount,
    ],
    [
      'the advance before repeated ids',
      estimateWith({
        advanceKopecks: 10.5,
        commonItems: [lineWith({ id: 'a' }), lineWith({ id: 'a' })],
      }),
      'Аванс должен быть неотрицательным целым числом копеек.',
    ],
    [
      'repeated rooms before repeated lines',
      estimateWith({
        rooms: [roomWith({ id: 'a' }), roomWith({ id: 'a', items: [lineWith({ id: 'b' })] })],
        commonItems: [lineWith({ id: 'b' })],
      }),
      'Обнаружены помещения с одинаковым идентификатором. Обновите страницу и повторите правку.',
    ],
    [
      'a line of a room repeated in the common lines',
      estimateWith({
        rooms: [roomWith({ id: 'b', items: [lineWith({ id: 'b' })] })],
        commonItems: [lineWith({ id: 'b' })],
      }),
      'Обнаружены строки сметы с одинаковым идентификатором. Обновите страницу и повторите правку.',
    ],
  ]
  test.each(cases)('%s', (_fault, payload, error) => {
    expect(normalise(payload)).toEqual({ error })
  })
})

// Kopecks sent as text become a number, and a percentage may have a fraction. A null type means no
// discount, even with kopecks beside it.
test.each<[discount: unknown, result: object]>([
  [{ type: 'amount', kopecks: '1500' }, { discount: { type: 'amount', kopecks: 1500 } }],
  [{ type: 'percent', percent: 12.5 }, { discount: { type: 'percent', percent: 12.5 } }],
  [{ type: null, kopecks: 5 }, { discount: null }],
  [{ type: 'percent', percent: 101 }, { error: 'Скидка в процентах должна быть от 0 до 100.' }],
  [{ type: 'fixed' }, { error: 'Скидка задаётся либо в рублях, либо в процентах.' }],
])('order discount %o', (discount, result) => {
  const { value, error } = normalise(estimateWith({ discount }))
  // Reduces the outcome to the error or the discount, so the table need not spell out the rest of
  // the estimate.
  expect(error ? { error } : { discount: value?.discount }).toEqual(result)
})

describe('a line', () => {
  const badQuantity = 'количество должно быть числом от 0 до 1 000 000.'
  const badPrice = 'цена должна быть неотрицательным целым числом копеек.'
  const area = { quantitySource: 'area' }
  // A linked source replaces the typed 5 with the room's area of 12, while the unknown source
  // 'volume' falls back to manual and keeps 2.5. The long label is 201 UTF-16 units after
  // trimming, since the emoji takes two; cutting at 200 would split it, so 199 letters remain.
  const stored: [line: object, fields: object][] = [
    [lineWith({ ...area, quantity: 5 }), { quantity: 12, quantitySource: 'area' }],
    [
      lineWith({ quantitySource: 'volume', quantity: '2.5' }),
      { quantity: 2.5, quantitySource: 'manual' },
    ],
    [lineWith({ quantity: null, unitPriceKopecks: '' }), { quantity: 0, unitPriceKopecks: 0 }],
    [lineWith({ unitPriceKopecks: 1e9 }), { unitPriceKopecks: 1e9 }],
    [lineWith({ unit: ' ', priceItemId: 7 }), { unit: 'шт.', priceItemId: null }],
    [lineWith({ label: ` ${'я'.repeat(199)}😀` }), { label: 'я'.repeat(199) }],
  ]
  test.each(stored)('%o is stored with %o', (line, fields) => {
    const { value } = normalise(estimateWith({ rooms: [roomWith({ items: [line] })] }))
    // toMatchObject compares just the fields named in the table, so the others may hold whatever
    // the sample gives them.
    expect(value?.rooms[0]?.items[0]).toMatchObject(fields)
  })

  // The typed quantity is checked even when the area would replace it, so 2e6 is refused. An
  // undefined quantity is refused too, although null is stored as 0.
  const refused: [line: unknown, error: string][] = [
    [7, ': неверный формат строки сметы.'],
    [lineWith({ ...area, quantity: 2e6 }), ` («Полотно»): ${badQuantity}`],
    [lineWith({ quantity: undefined }), ` («Полотно»): ${badQuantity}`],
    [lineWith({ unitPriceKopecks: 1e9 + 1 }), ` («Полотно»): ${badPrice}`],
    [lineWith({ unitPriceKopecks: 10.5 }), ` («Полотно»): ${badPrice}`],
    [{ quantity: 'abc' }, `: ${unnamed}`],
    [{ unitPriceKopecks: 0 }, `: ${unnamed}`],
    [{ notes: 'срочно' }, `: ${unnamed}`],
  ]
  test.each(refused)('%o is refused', (line, error) => {
    const payload = estimateWith({ rooms: [roomWith({ items: [{}, line] })] })
    expect(normalise(payload)).toEqual({ error: `Кухня, строка 2${error}` })
  })

  test('without a name and data is left out, and a malformed id is replaced', () => {
    // None of these counts as data: a unit, a linked source, a quantity of '0' and an empty price.
    // Such lines vanish without an error.
    const drafts = [{ unit: 'м²', ...area }, { quantity: '0' }, { unitPriceKopecks: '' }]
    const items = [
      ...drafts,
      lineWith({ id: 'a b' }),
      lineWith({ id: 'a b' }),
      lineWith({ id: 'c' }),
    ]
    const ids = normalise(estimateWith({ commonItems: items })).value?.commonItems.map(
      ({ id }) => id,
    )
    // Two lines share the malformed id 'a b', and each gets its own replacement. Were the two
    // replacements equal, the repeated-id check would refuse the estimate and there would be no
    // ids to compare.
    expect(ids).toEqual([expect.stringMatching(UUID), expect.stringMatching(UUID), 'c'])
  })
})

test('a draft of any shape is searched for unnamed lines that hold data', () => {
  const draft = {
    rooms: [null, { items: 'x' }, { name: ' ', items: [{}, null, { notes: 'срочно' }] }],
    commonItems: [{ quantity: 1 }],
  }
  expect(unnamedItemError(draft)).toBe(`Помещение, строка 3: ${unnamed}`)
  // With rooms unreadable, the search goes on to the common works instead of stopping.
  expect(unnamedItemError({ ...draft, rooms: 5 })).toBe(
    `Общие работы по объекту, строка 1: ${unnamed}`,
  )
  expect([null, {}, { commonItems: [lineWith({}), {}] }].map(unnamedItemError)).toEqual([
    null,
    null,
    null,
  ])
})
