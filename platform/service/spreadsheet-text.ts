// Text tables as spreadsheet programs write them: in UTF-8 or in the old Russian encoding, with the
// separator and the decimal comma of their country.

import Papa from 'papaparse'

const BYTE_ORDER_MARK = '\uFEFF'
const SEPARATORS = [';', ',', '\t']

/** A full list has a few hundred. Some programs write as many empty rows as fit into the file. */
export const MAX_ROWS = 60_000

/** A cell that begins so would be run as a formula by the program that opens the file. */
const FORMULA = /^'*[=+\-@\t\r]/
const SHIELDED_FORMULA = /^''*[=+\-@\t\r]/

const OLD_ENCODING = new TextDecoder('windows-1251')
const OLD_LETTERS = new Set(
  OLD_ENCODING.decode(Uint8Array.from({ length: 256 }, (_, code) => code)),
)

interface TextTable {
  /** Formulas are still shielded. */
  cells: string[][]
  /** The file could not hold every letter. */
  isLossy: boolean
}

export function writeTextTable(cells: (string | number | null)[][]): Buffer {
  const shielded = cells.map((row) =>
    row.map((cell) =>
      typeof cell === 'number'
        ? String(cell).replace('.', ',')
        : (cell ?? '').replace(FORMULA, (start) => `'${start}`),
    ),
  )
  return Buffer.from(BYTE_ORDER_MARK + Papa.unparse(shielded, { delimiter: ';' }))
}

/** A table that is too long is read just so far that it shows. */
export function readTextTable(bytes: Uint8Array): TextTable {
  let text: string
  let isLossy = false
  try {
    text = new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    text = OLD_ENCODING.decode(bytes)
    isLossy = true
  }
  // A file that two programs have written may end its lines in two ways.
  text = text.replace(/\r\n?/g, '\n')
  const firstLine = text.slice(0, text.search(/\n|$/))
  const [delimiter = ';'] = SEPARATORS.toSorted(
    (one, other) => firstLine.split(other).length - firstLine.split(one).length,
  )
  const options = { delimiter, newline: '\n', preview: MAX_ROWS + 1 } as const
  return { cells: Papa.parse<string[]>(text, options).data, isLossy }
}

/** A workbook has shielded cells too, once a program has made it of a text table. */
export const unshielded = (cell: string) => (SHIELDED_FORMULA.test(cell) ? cell.slice(1) : cell)

/** The text before, where a program has only written it in its own way; otherwise the new one. */
export function changedText(cell: string, before: unknown, isLossy: boolean): string {
  const text = unshielded(cell)
  if (typeof before !== 'string') return text
  const isSame =
    cell === before ||
    numberIn(text) === numberIn(before) ||
    differsInLostLetters(text, before, isLossy)
  return isSame ? before : text
}

/** A name of digits loses its zeros: "007" comes back as 7. Other texts equal nothing. */
const numberIn = (text: string) => (text.trim() ? Number(text.replace(',', '.')) : Number.NaN)

/** "210,00 ₽" comes back from the old encoding as "210,00 ?", also in what was made of that file. */
export function withLostSign(price: string, sign: string): string {
  const isLost = [...sign].some((letter) => !OLD_LETTERS.has(letter))
  return isLost ? price.replace(/(?<=\d\s*)\?(?=\s*$)/, sign) : price
}

/** "м²" comes back from the old encoding as "м2" or "м?", and as "м?" in what was made of that file. */
function differsInLostLetters(text: string, before: string, isLossy: boolean): boolean {
  const [letters, lettersBefore] = [[...text], [...before]]
  return (
    letters.length === lettersBefore.length &&
    lettersBefore.every(
      (letter, index) =>
        letter === letters[index] ||
        (!OLD_LETTERS.has(letter) && (isLossy || letters[index] === '?')),
    )
  )
}
