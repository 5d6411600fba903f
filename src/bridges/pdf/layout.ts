// Measures the document to be printed: what may not be cut, where tables repeat their header, and the
// marked elements that appear at all.

import { type Span, type TableSpan, UNPREPARED } from './pages.ts'

export const MARK = '[data-pdf-atomic]'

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
    const firstRow = table.tBodies[0]?.rows[0]
    if (!table.tHead || !firstRow) return []
    const header = spanOf(table.tHead)
    const [bodyTop, bottom] = [spanOf(firstRow).top, spanOf(table).bottom]
    const start = { top: header.top, bottom: spanOf(firstRow).bottom }
    const span = { headerTop: header.top, headerBottom: header.bottom, bodyTop, bottom }
    return [{ span, start }]
  })
  return {
    width: box.width,
    height: Math.ceil(box.height * 2) / 2,
    blocks: [
      ...marked.map(spanOf),
      ...closingBlock(container, spanOf),
      ...tables.map(({ start }) => start),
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

/** The totals and the closing text stay on one page. */
function closingBlock(container: HTMLElement, spanOf: (element: Element) => Span): Span[] {
  const summary = container.querySelector('.estimate-print-summary')
  const footer = container.querySelector('.estimate-print-footer')
  if (!summary || !footer) return []
  return [{ top: spanOf(summary).top, bottom: spanOf(footer).bottom }]
}
