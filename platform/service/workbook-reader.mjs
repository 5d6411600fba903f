// Reads a workbook on a thread of its own. A single cell far away from the others makes the library fill all
// rows and columns before it: a file of 4 KB would take all of the server's memory with it.

import { parentPort, workerData } from 'node:worker_threads'
import { strFromU8, unzipSync } from 'fflate'
import { readSheet } from 'read-excel-file/node'

const workbook = Buffer.from(workerData.workbook)
const cells = (await readSheet(workbook, { trim: false })).slice(0, workerData.mostRows)
// The library takes a formula that failed, or was never counted, for an empty cell.
for (const [row, column] of formulasWithoutValue(firstSheet(unzipSync(workbook))))
  if (cells[row]?.[column] === null) cells[row][column] = Number.NaN
parentPort?.postMessage(cells)

/** Finds the sheet that the library reads. Programs put their own prefix before each name, or none. */
function firstSheet(files) {
  const textOf = (name) => strFromU8(files[name])
  const [, id] = /<(?:\w+:)?sheet\s[^<]*?:id=["'](.*?)["']/.exec(textOf('xl/workbook.xml'))
  const relations = textOf('xl/_rels/workbook.xml.rels').match(/<(?:\w+:)?Relationship\s[^<]*/g)
  const relation = relations.find((one) => /\sId=["'](.*?)["']/.exec(one)?.[1] === id)
  const [, path] = /\sTarget=["'](.*?)["']/.exec(relation)
  return textOf(path.startsWith('/') ? path.slice(1) : `xl/${path}`)
}

function* formulasWithoutValue(sheet) {
  for (const cell of sheet.split(/<(?:\w+:)?c\s/).slice(1)) {
    const [attributes] = cell.split('>', 1)
    const type = /\bt=["'](\w+)/.exec(attributes)?.[1]
    const isFormula = /^[^<>]*[^<>/]>\s*<(?:\w+:)?f\b/.test(cell)
    // A formula may have given an empty text.
    const value = type === 'str' ? /<(?:\w+:)?v\b/ : /<(?:\w+:)?v\b[^<>]*>\s*[^<\s]/
    if (type === 'e' || (isFormula && !value.test(cell))) yield placeOf(attributes)
  }
}

function placeOf(attributes) {
  const [, letters, row] = /\br=["']([A-Z]+)(\d+)/.exec(attributes)
  const column = [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0)
  return [row - 1, column - 1]
}
