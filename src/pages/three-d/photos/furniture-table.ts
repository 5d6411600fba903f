// The list of recognised furniture as a table to correct, or to write from scratch: which piece stands at
// which wall. The service places the list on the plan anew, and the room takes the result.

import {
  ANALYSIS_KINDS,
  type AnalysisPlan,
  photoViewCaption,
  TABLE_KINDS,
  type WallItemRow,
} from '../../../core/furniture-plan/index.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { createKeptList } from '../../../widgets/kept-list.ts'
import { actionButton, type Choice, fillSelect, setText } from '../../../widgets/parts.ts'
import { report } from '../say.ts'
import { state } from '../state.ts'
import { analysisPlan } from './facts.ts'
import {
  addRow,
  changeRow,
  correctedRows,
  dropCorrections,
  type Entry,
  followAnalysis,
  removeRow,
} from './furniture-corrections.ts'
import { placeFurnitureList } from './furniture-placing.ts'

const TEXT = {
  title: 'Исправить список мебели',
  help: 'Размеры и связи — правее, прокрутите таблицу. Проценты — слева направо, если смотреть на стену из комнаты. Размеры и отступы в метрах. Номер строки связывает стул со столом. После правки нажмите «Расставить по списку»: нового запроса к модели не будет.',
  photo: (number: number, caption: string) => `Фото ${number}: ${caption}`,
  field: (header: string, row: number) => `${header}, строка ${row}`,
  remove: 'Удалить',
  add: 'Добавить строку',
  place: 'Расставить по списку',
  otherAnalysis: 'Анализ обновился, а в таблице остались ваши правки.',
  takeOther: 'Заменить мои правки новым списком',

  notPlaced: 'Не удалось расставить.',
}

// ---- Columns ----

interface Surroundings {
  /**
   * The list as corrected so far, in table order, so that a row can offer the others as its table
   * or as what it faces.
   */
  rows: readonly WallItemRow[]
  plan: AnalysisPlan
}

/**
 * Works in both directions: `field` is the member shown in the editor and the one written back,
 * and `type` decides the kind of editor and how its text is read.
 */
interface Column {
  header: string
  field: keyof WallItemRow
  /**
   * A 'fixed' field is read-only: other rows refer to a row by its id, so it must not be typed
   * over.
   */
  type: 'choice' | 'number' | 'color' | 'text' | 'fixed'
  /**
   * Asked again at each refresh, because the rows and walls on offer change while the table
   * stands.
   */
  choices?(around: Surroundings): Choice[]
  /** Shown while the row has no value, but not written into it. */
  usual?: string
}

const number = (header: string, field: keyof WallItemRow): Column => ({
  header,
  field,
  type: 'number',
})
const choice = (
  header: string,
  field: keyof WallItemRow,
  choices: (around: Surroundings) => Choice[],
): Column => ({ header, field, type: 'choice', choices })

/**
 * Keys become the stored values and texts are only shown; an empty key therefore stores an empty
 * string for "Авто".
 */
const choicesOf = (texts: Record<string, string>) => () =>
  Object.entries(texts).map(([value, text]) => ({ value, text }))
const wallChoices = ({ plan }: Surroundings) =>
  plan.walls.map(({ label }) => ({ value: label, text: label }))
/**
 * The value is the id rather than the place, so a chosen reference still holds when rows above are
 * deleted.
 */
const rowChoices = (rows: readonly WallItemRow[]) =>
  rows.map(({ id = '', label }) => ({ value: id, text: label || id }))

/**
 * Header cells and the cells of each row are both mapped from this list, so its order is the order
 * on the page and the two cannot drift apart.
 */
const COLUMNS: readonly Column[] = [
  choice('Вид', 'kind', () =>
    Object.entries(ANALYSIS_KINDS).map(([value, { label }]) => ({ value, text: label })),
  ),
  choice('Стена', 'wall', wallChoices),
  number('От, %', 'from'),
  number('До, %', 'to'),
  number('Отступ', 'distance'),
  { header: 'Цвет', field: 'color', type: 'color', usual: '#777777' },
  { header: 'Номер', field: 'id', type: 'fixed' },
  { header: 'Название', field: 'label', type: 'text' },
  number('Ширина', 'width'),
  number('Глубина', 'depth'),
  number('Высота', 'height'),
  number('Низ от пола', 'elevation'),
  { header: 'Столешница', field: 'topColor', type: 'color', usual: '#dddddd' },
  choice('Направление', 'orientation', choicesOf({ along: 'Вдоль', across: 'Поперёк' })),
  choice('Фасад', 'faces', choicesOf({ room: 'В комнату', wall: 'К стене' })),
  choice('У стола №', 'at', ({ rows }) => [
    { value: '', text: 'Авто' },
    ...rowChoices(rows.filter(({ kind }) => kind && TABLE_KINDS.includes(kind))),
  ]),
  choice(
    'Сторона стола',
    'side',
    choicesOf({ '': 'Авто', front: 'Спереди', back: 'Сзади', left: 'Слева', right: 'Справа' }),
  ),
  choice('Смотрит на №', 'facesId', ({ rows }) => [
    { value: '', text: 'Не задано' },
    ...rowChoices(rows),
  ]),
  choice('Примыкает к стене', 'anchorWall', (around) => [
    { value: '', text: 'Нет' },
    ...wallChoices(around),
  ]),
  number('Фото №', 'photo'),
]

// ---- The table ----

interface ShownRow extends Entry {
  /** The row's number, from 1. */
  place: number
  around: Surroundings
}

/**
 * Undefined until wireFurnitureTable has run; refreshes before that do nothing.
 */
let table: ReturnType<typeof createTable> | undefined

export function wireFurnitureTable() {
  table = createTable()
  const { addButton, placeButton, takeButton, section } = table
  // Refreshes skip the rows of a closed table, so opening it has to fill them in.
  section.addEventListener('toggle', refreshFurnitureTable)
  addButton.addEventListener('click', () => redraw(addRow))
  placeButton.addEventListener('click', () => void placeList(placeButton))
  // With the corrections gone, the refresh that follows makes followAnalysis take the analysis's
  // list, which also hides the note.
  takeButton.addEventListener('click', () => redraw(dropCorrections))
  byId('photo-analysis').prepend(section)
}

/**
 * Corrections do not announce their changes, so the refresh must come after the change and not
 * before it.
 */
function redraw(change: () => void) {
  change()
  refreshFurnitureTable()
}

/** The menu around a framed page comes later; there the table is a part of its own. */
function joinMenu(section: HTMLElement) {
  // Tried at each refresh, since `ui` may still be absent at the earlier ones; a section that
  // already has an id is left where it is.
  const { ui } = state.page.bridge ?? {}
  if (ui && section.id === '') ui.mountSubmenu(section, 'analysis', 'furniture-corrections')
}

function createTable() {
  const [photos, body] = [el('p', { className: 'hint' }), el('tbody')]
  const addButton = actionButton(TEXT.add, 'secondary-button')
  const placeButton = actionButton(TEXT.place, 'secondary-button')
  const takeButton = actionButton(TEXT.takeOther, 'secondary-button')
  const overtaken = el(
    'p',
    { className: 'furniture-list__note' },
    el('span', {}, TEXT.otherAnalysis),
    takeButton,
  )
  const headers = COLUMNS.map(({ header }) => el('th', { scope: 'col' }, header))
  // The extra cell heads the column of delete buttons, which has no entry in COLUMNS.
  const grid = el('table', {}, el('thead', {}, el('tr', {}, ...headers, el('td'))), body)
  const scroll = { tabIndex: 0, role: 'region', ariaLabel: TEXT.title }
  const section = el(
    'details',
    // Whoever corrects a row need not hear the whole list again.
    { className: 'furniture-list', ariaLive: 'off' },
    el('summary', {}, TEXT.title),
    el('p', { className: 'hint' }, TEXT.help),
    photos,
    overtaken,
    el('div', { className: 'furniture-list__scroll', ...scroll }, grid),
    el('div', { className: 'furniture-list__buttons' }, addButton, placeButton),
  )
  // Rows are matched by key and not by place: when the first of three is deleted, the others
  // become 1 and 2 but keep the keys that their listeners hold.
  const showRows = createKeptList<ShownRow>(body, ({ key }) => String(key), createRow)
  return { section, photos, overtaken, addButton, placeButton, takeButton, showRows }
}

/** Hides the table while the project is new: the service places furniture only in projects that it has. */
export function refreshFurnitureTable() {
  if (!table) return
  const { id, referencePhotos } = state.stored
  table.section.hidden = id === null
  if (id === null) return
  joinMenu(table.section)
  // More than a question: where nothing was typed, followAnalysis also takes over the new list. It
  // therefore has to run before correctedRows is read, and for a closed table too.
  table.overtaken.hidden = !followAnalysis()
  const captions = referencePhotos.map(({ view }, index) =>
    TEXT.photo(index + 1, photoViewCaption(view)),
  )
  setText(table.photos, captions.join('; '))
  // A closed table is not redrawn: it has hundreds of fields, and each edit of the room comes by here.
  if (!table.section.open) return
  const entries = correctedRows()
  // One object serves all rows of this refresh, so the plan is worked out once and not per row.
  const around = { rows: entries.map(({ row }) => row), plan: analysisPlan() }
  table.showRows(entries.map((entry, index) => ({ ...entry, place: index + 1, around })))
}

/**
 * Only the key is captured here. The row's contents and place change later and come in through
 * `refresh`.
 */
function createRow({ key }: ShownRow) {
  const cells = COLUMNS.map((column) => createCell(column, key))
  const removeButton = actionButton(TEXT.remove)
  removeButton.addEventListener('click', () => redraw(() => removeRow(key)))
  const element = el(
    'tr',
    {},
    ...cells.map(({ editor }) => el('td', {}, editor)),
    el('td', {}, removeButton),
  )
  return {
    element,
    refresh({ row, place, around }: ShownRow) {
      for (const { refresh } of cells) refresh(row, place, around)
    },
  }
}

function createCell(column: Column, key: number) {
  const { header, field, type, choices, usual = '' } = column
  const editor = type === 'choice' ? el('select') : el('input', inputOf(type))
  // Stores each keystroke at once, so a redraw at any moment finds what was typed.
  editor.addEventListener('input', () => write(key, column, editor.value))
  return {
    editor,
    refresh(row: WallItemRow, place: number, around: Surroundings) {
      editor.ariaLabel = TEXT.field(header, place)
      // The options go in before the value is set, because a select can only take a value that is
      // among them.
      if (editor instanceof HTMLSelectElement) fillSelect(editor, choices?.(around) ?? [])
      // A missing value shows `usual` while the row itself stays without one. The text is then
      // replaced only if it also reads as something else: "1.50" reads as the stored 1.5, so it is
      // left as typed although "1.5" differs.
      const value = String(row[field] ?? usual)
      // A half-typed number reads as none: it must not be emptied under the finger.
      if (editor.value !== value && readEditor(column, editor.value) !== row[field])
        editor.value = value
    },
  }
}

/**
 * Steps of 0.01 admit whole centimetres where the field is in metres. The empty 'choice' entry
 * completes the lookup by type; createCell makes a select for it without asking here.
 */
const inputOf = (type: Column['type']) =>
  ({
    number: { type: 'number', step: '0.01', inputMode: 'decimal' },
    color: { type: 'color' },
    text: { type: 'text' },
    fixed: { type: 'text', readOnly: true },
    choice: {},
  })[type]

/**
 * An emptied number becomes null, because Number('') would give 0 and turn "not given" into a real
 * size or distance. The other types keep their text as it is.
 */
function readEditor({ type }: Column, typed: string): string | number | null {
  if (type !== 'number') return typed
  return typed === '' ? null : Number(typed)
}

/**
 * Typing 0.6 as the width passes { width: 0.6 } on, and changeRow merges it into the row with this
 * key, leaving its other members alone.
 */
function write(key: number, column: Column, typed: string) {
  changeRow(key, { [column.field]: readEditor(column, typed) })
  // Chairs can choose a row as their table only once its kind is one.
  if (column.field === 'kind') refreshFurnitureTable()
}

// ---- Placing the list ----

async function placeList(placeButton: HTMLButtonElement) {
  // Disabled until the placing has ended, so that a second press cannot send the list again
  // meanwhile.
  placeButton.disabled = true
  await report(placeFurnitureList, 'project-photo-status', TEXT.notPlaced)
  placeButton.disabled = false
}
