// The lists of what stands in the room, each entry with its buttons, and the forms that add an entry or
// change one of the list.

import { byId, el } from '../../../widgets/dom.ts'
import { createKeptList } from '../../../widgets/kept-list.ts'
import { setText } from '../../../widgets/parts.ts'

const TEXT = {
  apply: 'Применить изменения',
}

export interface Row {
  id: string
  title: string
  details: string
  /** It is selected, or its values stand in the form. */
  isMarked?: boolean
  /** It was measured, and nobody changes it here. */
  isFixed?: boolean
}

interface RowButton {
  text: string
  title: string
  /** What a screen reader calls the button, where the title says too little without the sign on it. */
  name?: string
  /** People press it again and again: each press counts, however soon it comes. */
  isRepeated?: boolean
  press(id: string): void
}

/** With `select`, the two lines of an entry are a button too. */
export const createRows = (
  list: HTMLElement,
  buttons: readonly RowButton[],
  select?: (id: string) => void,
): ((rows: readonly Row[]) => void) =>
  createKeptList<Row>(
    list,
    ({ id }) => id,
    ({ id, isFixed }) => {
      const [title, details] = [el('b'), el('span')]
      const text = select
        ? el('button', { type: 'button', onclick: () => select(id) }, title, details)
        : el('p', {}, title, details)
      text.className = 'three-d-row-text'
      const pressable = isFixed ? [] : buttons
      const signs = pressable.map(({ text, title, isRepeated, press }) => {
        const attrs: Record<string, string> = isRepeated ? { 'data-repeats': '' } : {}
        return el('button', { type: 'button', title, attrs, onclick: () => press(id) }, text)
      })
      const element = el('div', { className: 'three-d-row' }, text, ...signs)
      return {
        element,
        refresh(row) {
          setText(title, row.title)
          setText(details, row.details)
          for (const [index, { title, name = title }] of pressable.entries())
            (signs[index] as HTMLElement).ariaLabel = `${name}: ${row.title}`
          element.classList.toggle('is-active', row.isMarked === true)
          if (select) text.ariaPressed = String(row.isMarked === true)
        },
      }
    },
  )

/** Whether the form adds an entry or changes one shows in its buttons. */
export function showFormState(
  { apply, cancel, add }: { apply: string; cancel: string; add: string },
  isEditing: boolean,
) {
  setText(byId(apply), isEditing ? TEXT.apply : add)
  byId(cancel).classList.toggle('is-hidden', !isEditing)
}
