// Measures the document to be printed: what may not be cut, where tables repeat their header, and the
// marked elements that appear at all.

import { type Span, type TableSpan, UNPREPARED } from './pages.ts'

export const MARK = '[data-pdf-atomic]'
const HEADING = 'h1, h2, h3'

export interface Entry extends Span {
  el: HTMLElement
  left: number
  width: number
}

export interface DocumentLayout {
  width: number
  height: number
  blocks: Span[]
  tables: TableSpan[]
  /** The outermost marked elements. */
  entries: Entry[]
}

const snap = (value: number) => Math.round(value * 2) / 2

export function measureLayout(container: HTMLElement): DocumentLayout {
  const box = container.getBoundingClientRect()
  if (!box.width || !box.height) throw new Error(UNPREPARED)
  const spanOf = (element: Element): Span => {
    const { top, bottom } = element.getBoundingClientRect()
    return { top: snap(top - box.top), bottom: snap(bottom - box.top) }
  }
  const marked = [...container.querySelectorAll<HTMLElement>(MARK)]
  const tables = [...container.querySelectorAll('table')].flatMap((table) => {
    const rows = Array.from(table.tBodies[0]?.rows ?? [], spanOf)
    const [firstRow, lastRow] = [rows[0], rows.at(-1)]
    if (!table.tHead || !firstRow || !lastRow) return []
    const header = spanOf(table.tHead)
    const sum = table.nextElementSibling?.closest(`p${MARK}`)
    const start = { top: spanOf(nameAbove(table) ?? table.tHead).top, bottom: firstRow.bottom }
    const end = { top: lastRow.top, bottom: sum ? spanOf(sum).bottom : lastRow.bottom }
    const [bodyTop, bottom] = [firstRow.top, spanOf(table).bottom]
    const span = { headerTop: header.top, headerBottom: header.bottom, bodyTop, bottom }
    return [{ span, ends: [start, end] }]
  })
  const emptyTables = Array.from(container.querySelectorAll('.estimate-print-empty'), (line) => ({
    top: spanOf(nameAbove(line) ?? line).top,
    bottom: spanOf(line).bottom,
  }))
  return {
    width: box.width,
    height: Math.ceil(box.height * 2) / 2,
    blocks: [
      ...marked.map(spanOf),
      ...closingBlock(container, marked, spanOf),
      ...tables.flatMap(({ ends }) => ends),
      ...emptyTables,
    ],
    tables: tables.map(({ span }) => span),
    entries: marked
      .filter((element) => !element.parentElement?.closest(MARK))
      .map((element) => {
        const { left, width } = element.getBoundingClientRect()
        return { ...spanOf(element), el: element, left: left - box.left, width }
      }),
  }
}

/** The name above a table: a heading, or a block with a heading but no drawing. With one it can stand by itself. */
function nameAbove(table: Element): Element | null {
  const above = table.previousElementSibling
  if (above?.matches(HEADING)) return above
  return above?.querySelector(HEADING) && !above.querySelector('svg, img') ? above : null
}

/** The totals and the closing text stay on one page, with the last of what they count. */
function closingBlock(
  container: HTMLElement,
  marked: readonly HTMLElement[],
  spanOf: (element: Element) => Span,
): Span[] {
  const summary = container.querySelector<HTMLElement>('.estimate-print-summary')
  const footer = container.querySelector('.estimate-print-footer')
  if (!summary || !footer) return []
  const last = marked[marked.indexOf(summary) - 1] ?? summary
  return [{ top: spanOf(last).top, bottom: spanOf(footer).bottom }]
}
