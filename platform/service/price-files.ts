// The price list as a table for spreadsheet programs. What they do to a file on its way (another
// encoding, other separators, numbers in their own form) must not change a work or a price.

import { Worker } from 'node:worker_threads'
import { unzipSync, zipSync } from 'fflate'
import type { SheetData } from 'read-excel-file/node'
import writeXlsxFile from 'write-excel-file/node'
import {
  estimateCurrencyLabel,
  kopecksToRubles,
  rublesToKopecks,
  validEstimateCurrency,
} from '../../src/core/estimate-calculation/index.ts'
import { QUANTITY_SOURCE_NAMES, readPriceKopecks } from '../../src/core/price-list.ts'
import type { Checked } from '../../src/core/unknown-values.ts'
import type { CeilingSolution, PriceCatalogItem } from '../../src/data/data-source/contract.ts'
import { type PriceContent, readPrices, solutionError, workError } from './price-lists.ts'
import {
  changedText,
  MAX_ROWS,
  readTextTable,
  unshielded,
  withLostSign,
  writeTextTable,
} from './spreadsheet-text.ts'
import type { StoredPrices } from './state.ts'

/** The size of a workbook's tables. A full price list has some 300 KB; unpacking holds up everybody. */
const MAX_UNPACKED_BYTES = 2 * 1024 * 1024
/**
 * Bounds the heap of the reading thread alone. A workbook that needs more ends that thread with an
 * error, and the service goes on.
 */
const MAX_READING_MB = 64
/** A full list takes a tenth of a second; a file of "<" alone would take hours. */
const MAX_READING_MS = 5000
const WORKBOOK_READER = new URL('./workbook-reader.mjs', import.meta.url)

export type PriceFileFormat = 'csv' | 'xlsx'
type Cell = string | number | null

/**
 * The order of these keys is the order of the columns in a written file, and rowsOf fills its rows
 * by position to match. Reading goes by the titles, so a file may have its columns moved. The
 * widths matter to workbooks only.
 */
const COLUMNS = {
  type: { title: 'Тип', width: 20 },
  id: { title: 'ID', width: 24 },
  name: { title: 'Название', width: 34 },
  unit: { title: 'Единица', width: 10 },
  quantitySource: { title: 'Количество', width: 24 },
  price: { title: 'Цена', width: 12 },
  currency: { title: 'Валюта', width: 9 },
  description: { title: 'Описание', width: 60 },
  aiInstruction: { title: 'Инструкция', width: 60 },
}
type Column = keyof typeof COLUMNS
const COLUMN_NAMES = Object.keys(COLUMNS) as Column[]

/**
 * These words are written into the type cell and looked up again on reading. A changed word makes
 * files that were exported before it unreadable.
 */
const TYPES = { roomItems: 'Работа в помещении', commonItems: 'Общая работа', solutions: 'Решение' }
type Section = keyof typeof TYPES

const TEXT = {
  notATable: 'Файл не читается. Выгрузите каталог и заполните выгруженный файл.',
  unreadableHead:
    'В первой строке нужны заголовки выгруженного файла. Выгрузите каталог и внесите цены в него. Если заголовки уже на месте, сохраните файл как CSV в UTF-8.',
  noColumn: (title: string) =>
    `В файле нет столбца «${title}». Сохраните заголовки выгруженного файла.`,
  atLine: (line: number, error: string) => `Строка ${line}: ${error}`,
  badType: `тип должен быть «${Object.values(TYPES).join('», «')}».`,
  badPrice: 'цена должна быть числом от 0 до 10 000 000, не больше двух знаков после запятой.',
  commonSource: `количество общей работы вводят в смете вручную. Очистите ячейку «${COLUMNS.quantitySource.title}» или поставьте тип «${TYPES.roomItems}».`,
  badCurrency: 'неизвестная валюта.',
  otherCurrency: 'в файле несколько валют, а в каталоге может быть одна.',
  dateCell: 'программа таблиц превратила текст в дату. Сделайте ячейку текстовой и исправьте её.',
}

export async function writePriceFile(prices: StoredPrices, format: PriceFileFormat) {
  const titles = COLUMN_NAMES.map((column) => COLUMNS[column].title)
  const rows = rowsOf(prices)
  const bytes =
    format === 'csv' ? writeTextTable([titles, ...rows]) : await writeWorkbook(titles, rows)
  return {
    filename: `ceny-${prices.currency}.${format}`,
    base64: bytes.toString('base64'),
    mime:
      format === 'csv'
        ? 'text/csv;charset=utf-8'
        : 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  }
}

/** The file's content in the place of the known prices; nothing is stored. */
export async function readPriceFile(
  bytes: Buffer,
  format: PriceFileFormat,
  known: StoredPrices,
): Promise<Checked<PriceContent>> {
  const table = format === 'csv' ? readTextTable(bytes) : await readWorkbook(bytes)
  // The head counts as a row: a table needs one line below it, and MAX_ROWS includes it.
  const isTable = table && table.cells.length >= 2 && table.cells.length <= MAX_ROWS
  if (!isTable) return { error: TEXT.notATable }
  const [head = [], ...lines] = table.cells
  const titles = head.map((cell) => String(cell).trim().toLowerCase())
  // Where each known column stands in this file, or -1. Further columns are ignored, and of two
  // with the same title the first is taken.
  const places = COLUMN_NAMES.map((column) => titles.indexOf(COLUMNS[column].title.toLowerCase()))
  // "ID" can be read in every encoding.
  if (places.filter((place) => place !== -1).length <= 1) return { error: TEXT.unreadableHead }
  // When nothing is missing, indexOf gives -1, and the name at -1 is undefined.
  const missing = COLUMN_NAMES[places.indexOf(-1)]
  if (missing) return { error: TEXT.noColumn(COLUMNS[missing].title) }

  const content = { roomItems: [], commonItems: [], solutions: [] } as Record<Section, object[]>
  const worksIds = new Set()
  // Works of both kinds share one set, so a room work and a common work cannot have the same id. A
  // solution may have the id of a work.
  const usedIds = { roomItems: worksIds, commonItems: worksIds, solutions: new Set() }
  let currency: string | null = null
  for (const [index, line] of lines.entries()) {
    const cells = places.map((place) => line[place] ?? '')
    if (cells.every((cell) => readText(cell).trim() === '')) continue
    const row = readRow(cells, known, table.isLossy)
    if (row.error !== undefined) return { error: TEXT.atLine(index + 2, row.error) }
    const { section, entry } = row.value
    // A row without a currency agrees with any other. The first currency named holds for the whole
    // file: RUB, then an empty cell, then USD fails at the third row. A fault in the work itself
    // is told before one in the currency.
    const error =
      (section === 'solutions' ? solutionError : workError)({ ...entry }, usedIds[section]) ??
      (currency && row.value.currency && row.value.currency !== currency
        ? TEXT.otherCurrency
        : null)
    if (error) return { error: TEXT.atLine(index + 2, error) }
    currency ??= row.value.currency
    content[section].push(entry)
  }
  const { solutions, ...catalog } = content
  // A file that names no currency keeps the known one.
  return readPrices({ currency: currency ?? known.currency, catalog, solutions }, known)
}

function rowsOf({ catalog, solutions, currency }: StoredPrices): Cell[][] {
  // Nine cells in the order of COLUMNS. A missing price stays an empty cell, since 0 would mean
  // that the work is free. A common work's source is left out, as readRow refuses every source but
  // a manual one there.
  const work = (section: Section) => (item: PriceCatalogItem) => [
    TYPES[section],
    item.id,
    item.label,
    item.unit,
    section === 'roomItems' && item.quantitySource
      ? (QUANTITY_SOURCE_NAMES[item.quantitySource] ?? '')
      : null,
    item.unitPriceKopecks === null ? null : kopecksToRubles(item.unitPriceKopecks),
    currency,
    null,
    null,
  ]
  const solution = ({ id, name, description, aiInstruction = '' }: CeilingSolution) => [
    ...[TYPES.solutions, id, name],
    ...[null, null, null, null],
    ...[description, aiInstruction],
  ]
  return [
    ...catalog.roomItems.map(work('roomItems')),
    ...catalog.commonItems.map(work('commonItems')),
    ...solutions.map(solution),
  ]
}

interface ReadRow {
  section: Section
  entry: object
  currency: string | null
}

/** An id that the catalogue knows keeps whatever the table has no column for. */
function readRow(cells: unknown[], known: StoredPrices, isLossy: boolean): Checked<ReadRow> {
  // Has to come before the cells become texts, or a date would pass for a name or an id.
  if (cells.some((cell) => cell instanceof Date)) return { error: TEXT.dateCell }
  const texts = cells.map(readText)
  const rawCellOf = (column: Column) => texts[COLUMN_NAMES.indexOf(column)] ?? ''
  const cellOf = (column: Column) => unshielded(rawCellOf(column))
  const section = keyOf(TYPES, cellOf('type'))
  if (!section) return { error: TEXT.badType }
  // The id is looked up only among entries of the row's own type. A work moved to another type
  // therefore brings along nothing but its cells.
  const entries: { id: string }[] =
    section === 'solutions' ? known.solutions : known.catalog[section]
  const id = cellOf('id').trim()
  const before: Record<string, unknown> = { ...entries.find((entry) => entry.id === id) }
  // Gets the cell as it was read, along with the stored text, so that a change made by a program
  // can be told from one made by a person: "м2" for a stored "м²" is no new unit. A work keeps its
  // name under label, hence the second parameter.
  const textOf = (column: Column, field: string = column) =>
    changedText(rawCellOf(column), before[field], isLossy)
  if (section === 'solutions') {
    const entry = {
      ...before,
      id: id || `s-${crypto.randomUUID().slice(0, 24)}`,
      name: textOf('name'),
      description: textOf('description'),
      aiInstruction: textOf('aiInstruction'),
    }
    return { value: { section, entry, currency: null } }
  }

  const currency = cellOf('currency').trim().toUpperCase() || null
  // Taken from the cells and not from the texts: a number has to stay a number, and there a
  // formula without a value would already look like an empty cell, that is, like no price.
  const price = cells[COLUMN_NAMES.indexOf('price')]
  const unitPriceKopecks = readPrice(price, currency ?? known.currency)
  if (unitPriceKopecks === undefined) return { error: TEXT.badPrice }
  if (currency !== null && !validEstimateCurrency(currency)) return { error: TEXT.badCurrency }
  const source = cellOf('quantitySource').trim()
  // An unknown source stays as it is written, for the check of the work to refuse.
  const quantitySource = keyOf(QUANTITY_SOURCE_NAMES, source) ?? source
  const isCommon = section === 'commonItems'
  if (isCommon && quantitySource && quantitySource !== 'manual') return { error: TEXT.commonSource }
  // The stored fields come first, so the columns overwrite them. An emptied source cell of a room
  // work keeps the stored source.
  const entry = {
    ...before,
    id: id || crypto.randomUUID(),
    label: textOf('name', 'label'),
    unit: textOf('unit'),
    // A common work may have been stored with a source: an emptied cell ends that.
    quantitySource: isCommon ? undefined : quantitySource || before.quantitySource,
    unitPriceKopecks,
  }
  return { value: { section, entry, currency } }
}

/** NaN stands for a formula without a value, which counts as an empty cell everywhere but in a price. */
const readText = (cell: unknown) => (Number.isNaN(cell) ? '' : String(cell).replace(/\r\n?/g, '\n'))

/** Undefined: not a price. A program that counts may miss a whole kopeck by a hair. */
function readPrice(cell: unknown, currency: string): number | null | undefined {
  if (typeof cell !== 'number') {
    const text = withLostSign(String(cell ?? ''), estimateCurrencyLabel(currency))
    return readPriceKopecks(text, currency)
  }
  // Converts to kopecks and back, and refuses what does not return to the same number.
  // 0.30000000000000004 passes as 30 kopecks; 690.505 is half a kopeck off, far more than the
  // margin. NaN fails the comparison, so it is refused too.
  const kopecks = rublesToKopecks(cell)
  const isExact = kopecks !== null && Math.abs(kopecksToRubles(kopecks) - cell) < 1e-6
  return isExact ? kopecks : undefined
}

function keyOf<Key extends string>(names: Record<Key, string>, name: string): Key | undefined {
  const wanted = name.trim().toLowerCase()
  return (Object.keys(names) as Key[]).find((key) => names[key].toLowerCase() === wanted)
}

async function writeWorkbook(titles: string[], rows: Cell[][]): Promise<Buffer> {
  const head = titles.map((value) => ({ value, fontWeight: 'bold' as const }))
  return writeXlsxFile([head, ...rows], {
    sheet: 'Каталог',
    columns: COLUMN_NAMES.map((column) => ({ width: COLUMNS[column].width })),
    stickyRowsCount: 1,
  }).toBuffer()
}

async function readWorkbook(bytes: Buffer) {
  try {
    // Whatever goes wrong here, from a broken archive to tables that are too large or a reader
    // that ran out of time, ends as null and gets the one answer.
    return { cells: await readSheet(withinBounds(bytes)), isLossy: false }
  } catch {
    return null // not a workbook; the answer says so
  }
}

function readSheet(workbook: Buffer): Promise<SheetData> {
  return new Promise((resolve, reject) => {
    // Parsing in a thread of its own leaves the service free for others. One row more than allowed
    // is asked for, so that a sheet that is too long can still be seen to be so.
    const reader = new Worker(WORKBOOK_READER, {
      workerData: { workbook, mostRows: MAX_ROWS + 1 },
      resourceLimits: { maxOldGenerationSizeMb: MAX_READING_MB },
    })
    reader.once('message', resolve)
    reader.once('error', reject)
    // Stopping the thread leads to its exit event, where the promise is rejected.
    const tooLong = setTimeout(() => void reader.terminate(), MAX_READING_MS)
    // Exit follows every ending. After a message or an error the promise is already settled, and
    // this reject does nothing; it counts when the thread ended without an answer.
    reader.once('exit', () => {
      clearTimeout(tooLong)
      reject(new Error('The workbook was not read to its end'))
    })
  })
}

/** The workbook's tables and nothing else. Throws when they are larger than any price list. */
function withinBounds(bytes: Buffer): Buffer {
  let size = 0
  const tables = unzipSync(bytes, {
    // Runs for each entry before that entry is unpacked, so pictures and the like never are. The
    // limit holds for the sum: two tables of 1.2 MB each are refused at the second.
    filter({ name, originalSize }) {
      if (!/\.(xml|rels)$/.test(name)) return false
      size += originalSize
      if (size > MAX_UNPACKED_BYTES) throw new Error(`${name} is too large`)
      return true
    },
  })
  // Packed without compression, since the reading thread unpacks it again at once.
  return Buffer.from(zipSync(tables, { level: 0 }))
}
