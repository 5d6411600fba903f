// A list of what was marked on a photo, each entry with a button that takes it away; an empty one says so.

import { el } from '../../../widgets/dom.ts'
import { setText } from '../../../widgets/parts.ts'
import { createRows, type Row } from '../editing/rows.ts'

type RowButton = Parameters<typeof createRows>[1][number]

export function createNotedRows(parent: HTMLElement, button: RowButton) {
  const note = el('p', { className: 'hint' })
  const list = el('div')
  const showRows = createRows(list, [button])
  parent.replaceChildren(note, list)
  return (rows: readonly Omit<Row, 'details'>[], emptyText: string) => {
    showRows(rows.map((row) => ({ ...row, details: '' })))
    setText(note, emptyText)
    note.hidden = rows.length > 0
  }
}
