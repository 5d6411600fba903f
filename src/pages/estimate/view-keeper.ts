// Keeps what the employee is in the middle of while cards are built anew: open blocks, unfinished
// forms, the field with its caret, and the place on the page.

import { $ } from '../../widgets/dom.ts'
import { typedSizes } from './begun-forms.ts'
import { parseLenMm } from './numbers/lengths.ts'
import type { MeasurementMethod, RoomDom } from './rooms/room-dom.ts'
import { state } from './state.ts'

export interface EditorView {
  rooms: Map<string, RoomView>
  x: number
  y: number
  focus: FocusedField | null
}

interface RoomView {
  method: MeasurementMethod | null
  sizes: ReturnType<typeof typedSizes>
  shapeForms: FormView[]
  details: BlockView[]
}

interface FormView {
  chosen: object
  /** The texts of its fields; none when the form begins anew. */
  values: string[]
}

/** A block is found again by its whole class text and its place among those of the same text. */
interface BlockView {
  cls: string
  index: number
  open: boolean
}

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

/** A field by its own id, or by its place in an item row or a room card. */
interface FocusedField {
  scope: string | null
  index: number
  fieldId: string
  text: string
  start: number | null
  end: number | null
}

const FIELDS = 'input, select, textarea'
const FORM_FIELDS = 'input, select'

/** `roomIds` limits the view to the cards that will be built anew. */
export function captureEditorView({
  preserveForms = true,
  roomIds,
}: {
  preserveForms?: boolean
  roomIds?: readonly string[]
} = {}): EditorView {
  const cards = roomCards().filter(([id]) => !roomIds || roomIds.includes(id))
  return {
    rooms: new Map(cards.map(([id, card]) => [id, captureRoom(id, card, preserveForms)])),
    x: window.scrollX,
    y: window.scrollY,
    focus: captureFocus(),
  }
}

export function restoreEditorView({ rooms, x, y, focus }: EditorView) {
  for (const [id, card] of roomCards()) {
    const view = rooms.get(id)
    if (view) restoreRoom(card, state.roomDom.get(id), view)
  }
  if (focus) restoreFocus(focus)
  window.scrollTo(x, y)
}

function roomCards(): [string, HTMLElement][] {
  const cards = [...document.querySelectorAll<HTMLElement>('.estimate-room[data-room-id]')]
  return cards.map((card) => [card.dataset.roomId ?? '', card])
}

function captureRoom(id: string, card: HTMLElement, preserveForms: boolean): RoomView {
  const dom = state.roomDom.get(id)
  const details = blocksOf(card).map(([cls, index, block]) => ({
    cls,
    index,
    open: block.open,
  }))
  const shapeForms = dom?.shapeForms.map(({ block, chosen }) => ({
    chosen: chosen?.(preserveForms) ?? {},
    values: preserveForms ? formFields(block).map((field) => field.value) : [],
  }))
  return {
    method: dom?.onlyChosenMethod() ?? null,
    sizes: dom && preserveForms ? typedSizes(dom) : [],
    shapeForms: shapeForms ?? [],
    details,
  }
}

function restoreRoom(card: HTMLElement, dom: RoomDom | undefined, view: RoomView) {
  if (dom) {
    if (view.method) dom.selectMethod(view.method)
    // Sizes are taken once they are whole: until then only their fields have them.
    for (const { name, text, isHalfTyped } of view.sizes)
      if (isHalfTyped || parseLenMm(text) === parseLenMm(dom[name].value)) dom[name].value = text
    for (const [index, { choose }] of dom.shapeForms.entries())
      choose?.(view.shapeForms[index]?.chosen ?? {})
    dom.refreshShapeForms()
  }
  const blocks = blocksOf(card)
  for (const { cls, index, open } of view.details) {
    const block = blocks.find(([text, place]) => text === cls && place === index)?.[2]
    if (block) block.open = open
  }
  // Forms come last, when their blocks are open: their previews measure what is shown.
  for (const [index, { block }] of dom?.shapeForms.entries() ?? [])
    restoreForm(block, view.shapeForms[index]?.values ?? [])
}

function restoreForm(block: HTMLElement, values: string[]) {
  for (const [index, field] of formFields(block).entries()) {
    const [value, shown] = [values[index], field.value]
    if (value === undefined || value === shown) continue
    field.value = value
    if (field.value !== value)
      field.value = shown // The wall or corner that was chosen is gone.
    else if (field instanceof HTMLSelectElement)
      field.dispatchEvent(new Event('change', { bubbles: true }))
  }
  block.dispatchEvent(new Event('input', { bubbles: true })) // Draws the form's preview again.
}

const formFields = (block: HTMLElement) => [
  ...block.querySelectorAll<HTMLInputElement | HTMLSelectElement>(FORM_FIELDS),
]

/** All blocks that open and close, but for the room's menu: it is a passing thing, and closes. */
function blocksOf(card: HTMLElement): [cls: string, index: number, block: HTMLDetailsElement][] {
  const seen = new Map<string, number>()
  const blocks = card.querySelectorAll<HTMLDetailsElement>('details:not(.estimate-room-menu)')
  return [...blocks].map((block) => {
    const index = seen.get(block.className) ?? 0
    seen.set(block.className, index + 1)
    return [block.className, index, block]
  })
}

function captureFocus(): FocusedField | null {
  const field = document.activeElement as Field | null
  if (!field?.matches(FIELDS)) return null
  const scope = field.closest<HTMLElement>('.estimate-item-row, .estimate-room')
  if (!scope && !field.id) return null
  return {
    scope: scope && selectorOf(scope),
    index: scope ? fieldsOf(scope).indexOf(field) : -1,
    fieldId: field.id,
    text: field.value,
    start: 'selectionStart' in field ? field.selectionStart : null,
    end: 'selectionEnd' in field ? field.selectionEnd : null,
  }
}

function restoreFocus({ scope, index, fieldId, text, start, end }: FocusedField) {
  const root = scope === null ? null : $(scope)
  const field = root ? fieldsOf(root)[index] : (document.getElementById(fieldId) as Field | null)
  if (!field) return
  // Blanks at the ends are not stored, but the next word needs them.
  if (field.value.trim() === text.trim() && field.value !== text) field.value = text
  if (field !== document.activeElement) field.focus({ preventScroll: true })
  if (start === null || !('setSelectionRange' in field)) return
  if (start === field.selectionStart && end === field.selectionEnd) return
  try {
    field.setSelectionRange(start, end)
  } catch {
    // Some kinds of field have a caret that no script may place.
  }
}

const selectorOf = ({ dataset }: HTMLElement) =>
  dataset.itemId
    ? `.estimate-item-row[data-item-id="${CSS.escape(dataset.itemId)}"]`
    : `.estimate-room[data-room-id="${CSS.escape(dataset.roomId ?? '')}"]`

const fieldsOf = (scope: HTMLElement) => [...scope.querySelectorAll<Field>(FIELDS)]
