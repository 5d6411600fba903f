/*
 * Sends one price list through writePriceFile and readPriceFile and, on the way, changes the file
 * as spreadsheet programs or their users might. A file that only looks different must give the
 * same content again, and one with a fault must be refused with a message that names its place.
 * The prices constant is both the exported list and the known list that reading compares with, so
 * the lines quoted in errors follow from its order. The timers stay faked for the whole run, so
 * the time limit on reading a workbook does not strike.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { readSheet } from 'read-excel-file/node'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import writeXlsxFile, { type SheetData } from 'write-excel-file/node'
import { DEMO_CATALOG } from './demo/company.ts'
import { type PriceFileFormat, readPriceFile, writePriceFile } from './price-files.ts'
import { readTextTable } from './spreadsheet-text.ts'
import type { StoredPrices } from './state.ts'

// A busy machine may take longer for a sound workbook than the service waits for one.
beforeAll(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterAll(() => void vi.useRealTimers())

const [canvas, profile] = DEMO_CATALOG.roomItems
if (!canvas || !profile) throw new Error('The demo has works')

const prices: StoredPrices = {
  revision: 4,
  currency: 'RUB',
  catalog: {
    roomItems: [
      { ...canvas, unitPriceKopecks: 69_050 },
      { ...profile, label: '+ Профиль; "тёмный", 2 м', unitPriceKopecks: 123_456_789 },
      { id: 'no-source', label: "'-Без способа", unit: 'м²', unitPriceKopecks: 0 },
    ],
    commonItems: [
      { id: 'visit', label: 'Выезд — замер', unit: 'услуга', unitPriceKopecks: null },
      { id: 'digits', label: '007', unit: 'шт.', unitPriceKopecks: 5 },
    ],
  },
  solutions: [
    { id: 's-1', name: 'Сатин', description: 'Первая строка\n=вторая', aiInstruction: '' },
    Object.assign({ id: 's-2', name: 'Тень', description: '', aiInstruction: 'Шов' }, { order: 7 }),
  ],
}
const { revision: _, ...content } = prices

async function exported(format: PriceFileFormat) {
  return Buffer.from((await writePriceFile(prices, format)).base64, 'base64')
}

function read(file: Buffer | string, format: PriceFileFormat = 'csv') {
  return readPriceFile(Buffer.from(file as string), format, prices)
}

test('a price list comes back unchanged', async () => {
  const csv = (await exported('csv')).toString()
  // Writes one byte for each letter, as Windows-1251 does: "Ц" is 0x426, so 0x426 - 0x410 + 0xC0 =
  // 0xD6. That encoding has no "²", so "м²" leaves as "м2" and still has to come back as "м²".
  const oldLetters = (text: string) =>
    Buffer.from(
      [...text.replace('\uFEFF', '').replaceAll('²', '2')].map((letter) => {
        const code = letter.charCodeAt(0)
        if (code < 128) return code
        if (letter === 'ё') return 0xb8
        return letter === '—' ? 0x97 : code - 0x410 + 0xc0
      }),
    )
  const workbook = await exported('xlsx')
  const cells = (await readSheet(workbook, { trim: false })) as SheetData
  const savedAgain = await writeXlsxFile(cells).toBuffer()
  // Turns cells of digits into numbers, as a program does on opening a text table: "690,5" becomes
  // 690.5, and a name such as "007" would become 7.
  const numbersOf = (row: string[]) =>
    row.map((cell) => (/^[\d,]+$/.test(cell) ? Number(cell.replace(',', '.')) : cell))
  const ofText = await writeXlsxFile(
    readTextTable(Buffer.from(csv)).cells.map(numbersOf),
  ).toBuffer()
  let line = 0
  // Shortens the second line end, the fifth and so on, so both kinds stand in one file.
  const mixedEnds = csv.replace(/\r\n/g, (end) => (line++ % 3 === 1 ? '\n' : end))
  const files: [how: string, file: Buffer, format: PriceFileFormat][] = [
    ['CSV as exported', Buffer.from(csv), 'csv'],
    [
      'without the byte order mark, with other line ends',
      Buffer.from(csv.slice(1).replace(/\r\n/g, '\n')),
      'csv',
    ],
    ['with lines that two programs ended', Buffer.from(mixedEnds), 'csv'],
    ['in the old Russian encoding', oldLetters(csv), 'csv'],
    [
      'prices with groups and a sign',
      Buffer.from(csv.replace('1234567,89', '1 234 567,89 ₽')),
      'csv',
    ],
    ['with a sign that was lost', oldLetters(csv.replace('690,5', '690,50 ?')), 'csv'],
    [
      'made of a file in which letters were lost',
      Buffer.from(csv.replace('690,5', '690,50 ?').replaceAll('²', '?')),
      'csv',
    ],
    ['workbook as exported', workbook, 'xlsx'],
    ['workbook saved by another program', savedAgain, 'xlsx'],
    ['text table saved as a workbook', ofText, 'xlsx'],
  ]
  // The name of the case is compared along with the answer, so a failure tells which file it was.
  for (const [how, file, format] of files)
    expect([how, await read(file, format)]).toEqual([how, { value: content }])
})

test('no cell of the text table can be run as a formula', async () => {
  const cells = (await exported('csv')).toString().split(/;|\r\n/)
  expect(cells.filter((cell) => /^"?[=+\-@]/.test(cell))).toEqual([])
})

/**
 * Writes the tags as <x:row> and </x:row>. The lookahead leaves the <?xml line alone.
 */
const prefixed = (sheet: string) => sheet.replace(/<(\/?)(?=\w)/g, '<$1x:')

// Undefined means that the file is refused, null that the work has no price, and 0 that it costs
// nothing. F is the sixth column, the price, and row 2 is the first work.
test.each<[what: string, cell: string, price: number | null | undefined]>([
  ['an error', '<c r="F2" t="e"><f>NA()</f><v>#N/A</v></c>', undefined],
  ['an error that was copied as a value', '<c r="F2" s="0" t="e"><v>#REF!</v></c>', undefined],
  ['a formula that was never counted', '<c r="F2"><f>2*300</f></c>', undefined],
  ['the same from another program', '<c r="F2"><f>2*300</f><v /> </c>', undefined],
  ['a text that was never counted', '<c r="F2" t="str"><f>2*300</f></c>', undefined],
  ['a counted formula', '<c r="F2"><f aca="false">2*300</f><v>600</v></c>', 60_000],
  ['a formula that gives nothing to pay', '<c r="F2"><f t="shared" si="0"/><v>0</v></c>', 0],
  ['a formula that gives an empty text', '<c r="F2" t="str"><f>""</f><v></v></c>', null],
  ['an empty cell', '<c r="F2" s="0"/>', null],
])('the price of a workbook is %s', async (_what, cell, price) => {
  const { 'xl/worksheets/sheet1.xml': sheet, ...parts } = unzipSync(await exported('xlsx'))
  if (!sheet) throw new Error('The workbook has a sheet')
  // Somebody has dragged the formula on beyond the list.
  const below = '<row r="9"><c r="F9" t="e"><f>NA()</f><v>#N/A</v></c></row></sheetData>'
  // The list ends at row 8, so the failed formula in row 9 stands in a row that is otherwise empty
  // and must not refuse the file.
  const changed = strFromU8(sheet)
    .replace(/<c r="F2".*?<\/c>/, cell)
    .replace('</sheetData>', below)
  for (const text of [changed, prefixed(changed)]) {
    const file = zipSync({ ...parts, 'xl/worksheets/sheet1.xml': strToU8(text) })
    const { value, error } = await read(Buffer.from(file), 'xlsx')
    expect(value?.catalog.roomItems[0]?.unitPriceKopecks).toBe(price)
    if (price === undefined) expect(error).toMatch(/^Строка 2: цена/)
  }
})

test('a file with a fault is refused with the line to mend', async () => {
  const csv = (await exported('csv')).toString()
  const faults: [file: string | Buffer, error: RegExp][] = [
    [csv.replace('690,5', '690,505'), /^Строка 2: цена/],
    [csv.replace('690,5', '1,234.50'), /^Строка 2: цена/],
    [csv.replace('no-source', 'room-canvas'), /^Строка 4: идентификатор повторяется/],
    [csv.replace('Площадь', 'Объём'), /^Строка 2: неизвестный способ/],
    [csv.replace('замер;услуга;', '$&Площадь'), /^Строка 5: количество общей работы/],
    [csv.replace('RUB', 'USD'), /^Строка 3: в файле несколько валют/],
    [csv.replace('Общая работа', 'Разное'), /^Строка 5: тип/],
    [csv.replace('Цена', 'Стоимость'), /столбца «Цена»/],
    [csv.replace('690,5', '?'), /^Строка 2: цена/],
    [csv.replaceAll('RUB', 'USD').replace('690,5', '690,5 ?'), /^Строка 2: цена/],
    [`Прайс-лист\r\n${csv}`, /^В первой строке нужны заголовки/],
    ['Наименование;Ед.;Стоимость\r\nПолотно;м²;690', /^В первой строке нужны заголовки/],
    [Buffer.from(csv, 'utf16le'), /заголовки уже на месте, сохраните файл как CSV в UTF-8/],
    // Of an old encoding that is not read, only the Latin letters are right.
    [Buffer.from(csv.replace(/[^\0-~]/g, '\x80'), 'latin1'), /^В первой строке нужны заголовки/],
    ['PK\u0003\u0004', /не читается/],
  ]
  for (const [file, error] of faults) expect((await read(file)).error).toMatch(error)
  expect((await read(csv, 'xlsx')).error).toMatch(/не читается/)
})

test('the file of a list whose common work is counted by area is taken, and ends that', async () => {
  const [visit, ...others] = prices.catalog.commonItems
  if (!visit) throw new Error('The list has common works')
  const commonItems = [{ ...visit, quantitySource: 'area' as const }, ...others]
  const known = { ...prices, catalog: { ...prices.catalog, commonItems } }
  for (const format of ['csv', 'xlsx'] as const) {
    const { base64 } = await writePriceFile(known, format)
    const answer = await readPriceFile(Buffer.from(base64, 'base64'), format, known)
    // The column is written empty for a common work, so the source is gone on return. toEqual
    // treats a field that is undefined like one that is absent.
    expect(answer).toEqual({ value: content })
  }
})

test('a row without an id is a new work', async () => {
  const csv = (await exported('csv')).toString()
  const answer = await read(`${csv}\r\nОбщая работа;;Уборка;услуга;;1500;RUB;;`)
  expect(answer.value?.catalog.commonItems.at(-1)).toEqual({
    id: expect.stringMatching(/^[\da-f-]{36}$/),
    label: 'Уборка',
    unit: 'услуга',
    unitPriceKopecks: 150_000,
  })
})
