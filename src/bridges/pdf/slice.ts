// Builds what one page shows as an element of its own, so that only one page is drawn at a time.

import type { DocumentLayout, Entry } from './layout.ts'
import type { Span } from './pages.ts'

export interface Slice {
  element: HTMLElement
  dispose(): void
}

export function buildSlice(container: HTMLElement, layout: DocumentLayout, span: Span): Slice {
  const page = container.ownerDocument
  const element = page.createElement('div')
  element.className = 'estimate-print-page'
  Object.assign(element.style, {
    position: 'fixed',
    top: '0',
    left: '-10000px',
    width: `${layout.width}px`,
    height: `${span.bottom - span.top}px`,
    overflow: 'hidden',
    background: '#fff',
  })
  for (const entry of layout.entries)
    if (entry.bottom > span.top && entry.top < span.bottom)
      element.append(withClassesAround(entry.el, container, placedCopy(entry, span.top)))
  page.body.append(element)
  return { element, dispose: () => element.remove() }
}

function placedCopy({ el, top, left, width }: Entry, pageTop: number): HTMLElement {
  const copy = el.matches('tr, thead') ? tableAround(el) : cloneOf(el)
  Object.assign(copy.style, {
    position: 'absolute',
    top: `${top - pageTop}px`,
    left: `${left}px`,
    width: `${width}px`,
    margin: '0',
    boxSizing: 'border-box',
  })
  return copy
}

const cloneOf = (element: HTMLElement) => element.cloneNode(true) as HTMLElement

/** A row or header alone would lose the widths that the whole table gave its columns. */
function tableAround(part: HTMLElement): HTMLElement {
  const source = part.closest('table') as HTMLTableElement
  const page = part.ownerDocument
  const table = source.cloneNode(false) as HTMLTableElement
  table.style.tableLayout = 'fixed'
  const columns = page.createElement('colgroup')
  for (const cell of source.rows[0]?.cells ?? []) {
    const column = page.createElement('col')
    column.style.width = `${cell.getBoundingClientRect().width}px`
    columns.append(column)
  }
  table.append(columns)
  if (part.tagName === 'TR') {
    const body = page.createElement('tbody')
    body.append(cloneOf(part))
    table.append(body)
  } else table.append(cloneOf(part))
  return table
}

/** Rules written for descendants of the source's ancestors go on applying to its copy. */
function withClassesAround(source: HTMLElement, container: HTMLElement, copy: HTMLElement) {
  const wrapper = container.ownerDocument.createElement('div')
  wrapper.style.display = 'contents'
  for (let up = source.parentElement; up && up !== container; up = up.parentElement)
    wrapper.classList.add(...up.classList)
  wrapper.append(copy)
  return wrapper
}
