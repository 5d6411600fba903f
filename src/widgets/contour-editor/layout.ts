// The editor's elements, made once. What they show is set by the redraw.

import { el } from '../dom.ts'

/**
 * The diagonal hint tells the user that any pair of points may be chosen and that the unit is that
 * of the sides; it has to change together with those rules.
 */
const TEXT = {
  close: 'Закрыть без сохранения',
  canvas: 'Чертёж помещения',
  firstSteps: 'Коснитесь по очереди всех углов помещения, а в конце — снова первой точки.',
  editHint: 'Коснитесь точки или стороны. Точку можно перетащить.',
  diagonalHint:
    'Диагональ — прямая между двумя точками контура (не вдоль стены). Нужна, только если после ' +
    'сторон и подтверждённых прямых углов формы всё ещё не хватает: выберите любую пару точек из ' +
    'списка ниже, не обязательно от первой. Единицы — те же, что у сторон.',
}

/**
 * Taken from the returned object, so an element added to one of the functions below is typed for
 * users of the layout without a second list.
 */
export type Layout = ReturnType<typeof createLayout>

/**
 * Each helper returns its elements under their final names, and these are spread into one flat
 * object. Names must therefore differ between helpers, or the later one replaces the earlier.
 * Nothing is put into the document here: the overlay is the root that the caller has to insert.
 */
export function createLayout(title: string) {
  // The order in this object does not matter on the screen; the rows below decide it.
  const parts = {
    closeButton: el('button', {
      type: 'button',
      className: 'contour-editor-close',
      textContent: '×',
      ariaLabel: TEXT.close,
      title: TEXT.close,
    }),
    ...createSummaryBar(),
    ...createCanvasArea(),
    ...createDrawingControls(),
    ...createMeasureRow(),
    undo: chip('Отменить'),
    redo: chip('Повторить'),
    centre: chip('По центру'),
    zoomOut: chip('−', '', 'Уменьшить'),
    zoomIn: chip('+', '', 'Увеличить'),
    cancel: el('button', { type: 'button', className: 'text-button', textContent: 'Отмена' }),
    save: el('button', { type: 'button', className: 'primary-button', textContent: 'Готово' }),
  }
  const heading = el('h2', { className: 'contour-editor-title', textContent: title })
  const zoom = el('div', { className: 'contour-editor-zoom' }, parts.zoomOut, parts.zoomIn)
  // The rows for drawing, angles and measuring all exist at once, whatever the mode, so references
  // to their elements stay valid when the mode changes.
  const toolbar = el(
    'div',
    { className: 'contour-editor-toolbar' },
    row('mode', [parts.drawMode, parts.editMode, parts.measureMode]),
    parts.actionRow,
    parts.snapHint,
    parts.angleRow,
    parts.measureRow,
    row('history', [parts.undo, parts.redo, parts.centre, zoom]),
  )
  // The role and the modal attribute only inform assistive software; they do not move the focus
  // themselves.
  const overlay = el(
    'div',
    {
      className: 'contour-editor-overlay',
      role: 'dialog',
      ariaModal: 'true',
      ariaLabel: title,
    },
    el('header', { className: 'contour-editor-header' }, heading, parts.closeButton),
    parts.summary,
    parts.canvasWrap,
    toolbar,
    row('save', [parts.cancel, parts.save]),
  )
  return { ...parts, toolbar, overlay }
}

function createSummaryBar() {
  // A mapped array has no fixed length for the type checker, so the cast states that four strings
  // give four elements. The names follow the order of the spans below.
  const [area, perimeter, corners, error] = ['', '', '', ''].map(() => el('b')) as [
    HTMLElement,
    HTMLElement,
    HTMLElement,
    HTMLElement,
  ]
  // Returned as a whole, unlike the other three items, so that the caption can be hidden or shown
  // together with its value.
  const errorItem = el('span', {}, 'Погрешность: ', error)
  const summary = el(
    'div',
    { className: 'contour-editor-summary' },
    el('span', {}, 'Площадь: ', area),
    el('span', {}, 'Периметр: ', perimeter),
    el('span', {}, 'Углы: ', corners),
    errorItem,
  )
  return { summary, errorItem, summaryValues: { area, perimeter, corners, error } }
}

function createCanvasArea() {
  // An svg element has to be created in its own namespace; a plain createElement would make an
  // unknown HTML element that draws nothing.
  const surface = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  // On an svg element className is not a plain string that can be assigned, so the class is set as
  // an attribute.
  surface.setAttribute('class', 'contour-editor-svg')
  surface.setAttribute('role', 'img')
  surface.setAttribute('aria-label', TEXT.canvas)
  const firstSteps = el('p', { className: 'contour-editor-empty', textContent: TEXT.firstSteps })
  // The status role makes a screen reader announce a changed text, which works best when the
  // element is there before the text.
  const status = el('p', { className: 'contour-editor-status', role: 'status' })
  // Starts hidden, since its fixed text offers a step that suits only some situations.
  const statusAction = el('button', {
    type: 'button',
    className: 'contour-editor-status-action',
    textContent: 'Отключить и замкнуть',
    hidden: true,
  })
  const statusArea = el('div', { className: 'contour-editor-status-area' }, statusAction, status)
  const canvasWrap = el(
    'div',
    { className: 'contour-editor-canvas-wrap' },
    surface as unknown as HTMLElement,
    firstSteps,
    statusArea,
  )
  return { surface, firstSteps, status, statusAction, statusArea, canvasWrap }
}

function createActionRow() {
  // The row is filled from this object's values, so the order written here is the order on the
  // screen. The snap button has no text yet because its text is left to the redraw.
  const chips = {
    snap: chip(''),
    close: chip('Замкнуть контур', 'primary'),
    reopen: chip('Открыть контур для дорисовки'),
    deletePoint: chip('Удалить точку', 'danger'),
    insertPoint: chip('Добавить точку на стороне', 'primary'),
  }
  const editHint = el('p', { className: 'hint', textContent: TEXT.editHint })
  return { ...chips, editHint, actionRow: row('action', [...Object.values(chips), editHint]) }
}

function createDrawingControls() {
  // The visible caption is a plain span that is not tied to the field, so the field carries the
  // same words as its own label.
  const angleInput = numberField('угол, °', 'Угол последней стороны, °')
  const angleError = fieldError()
  const applyAngle = chip('Применить угол', 'primary')
  const angleCaption = el('span', { textContent: 'Угол последней стороны, °' })
  return {
    drawMode: chip('Рисовать'),
    editMode: chip('Редактировать'),
    measureMode: chip('Размеры'),
    ...createActionRow(),
    snapHint: el('p', { className: 'contour-editor-row contour-editor-snap-hint hint' }),
    angleRow: row('angle', [angleCaption, angleInput, applyAngle, angleError]),
    angleInput,
    angleError,
    applyAngle,
  }
}

function createMeasureRow() {
  const parts = {
    allAnglesRight: chip('Все углы прямые (если это так)'),
    ...createSidePanel(),
    confirm: chip('Подтвердить замер', 'primary'),
    ...createDiagonalPanel(),
  }
  // The diagonal comes last, after the sides and their confirmation, in keeping with its hint: it
  // is needed only when they do not settle the shape.
  const { allAnglesRight, sidePanel, confirm, diagonalPanel } = parts
  return {
    ...parts,
    measureRow: row('measure', [allAnglesRight, sidePanel, confirm, diagonalPanel]),
  }
}

function createSidePanel() {
  // A screen reader announces the new side when this text changes, after finishing what it is
  // saying.
  const sideLabel = el('p', {
    className: 'contour-editor-measure-edge-label',
    attrs: { 'aria-live': 'polite' },
  })
  // Placeholder and label are empty at first and have to be filled before the field makes sense to
  // a screen reader.
  const sideInput = numberField('', '')
  sideInput.className = 'contour-editor-measure-input'
  // This only changes what the Enter key of an on-screen keyboard shows; going on to the next side
  // needs a handler of its own.
  sideInput.enterKeyHint = 'next'
  const sideError = fieldError()
  const skip = chip('Пропустить')
  const next = chip('Далее', 'primary')
  const unitHint = el('p', { className: 'hint' })
  const unitToggle = chip('')
  // Added to the list, because assigning className would drop the chip's own class.
  unitToggle.classList.add('contour-editor-unit-toggle')
  const sidePanel = el(
    'div',
    { className: 'contour-editor-measure-panel' },
    sideLabel,
    el('div', { className: 'contour-editor-field-row' }, sideInput, skip, next),
    sideError,
    el('div', { className: 'contour-editor-unit-row' }, unitHint, unitToggle),
  )
  return { sidePanel, sideLabel, sideInput, sideError, skip, next, unitHint, unitToggle }
}

function createDiagonalPanel() {
  // The browser opens and closes the panel when this element is pressed, so no handler is needed
  // for it. Its text and the options of the list below are empty at first.
  const diagonalSummary = el('summary', {})
  const diagonalSelect = el('select', { ariaLabel: 'Выберите диагональ' })
  const diagonalInput = numberField('', 'Длина диагонали')
  const diagonalError = fieldError()
  const saveDiagonal = chip('Сохранить диагональ', 'primary')
  const diagonalPanel = el(
    'details',
    { className: 'contour-editor-diagonal-panel' },
    diagonalSummary,
    el('p', { className: 'hint', textContent: TEXT.diagonalHint }),
    el(
      'div',
      { className: 'contour-editor-field-row' },
      diagonalSelect,
      diagonalInput,
      saveDiagonal,
    ),
    diagonalError,
  )
  return {
    diagonalPanel,
    diagonalSummary,
    diagonalSelect,
    diagonalInput,
    diagonalError,
    saveDiagonal,
  }
}

/**
 * The name becomes a second class: "save" gives "contour-editor-row contour-editor-save-row", so
 * styles can address all rows or a single one.
 */
const row = (name: string, children: Node[]) =>
  el('div', { className: `contour-editor-row contour-editor-${name}-row` }, ...children)

/**
 * The label is for chips whose text is a mere sign, such as "+": it serves as the accessible name
 * and as the tooltip. To pass one without a kind, the kind is given as an empty string.
 */
function chip(text: string, kind: 'primary' | 'danger' | '' = '', label = '') {
  // An empty kind adds nothing, since the inner expression is then the empty string itself;
  // "danger" gives "contour-editor-chip contour-editor-chip-danger".
  const className = `contour-editor-chip${kind && ` contour-editor-chip-${kind}`}`
  const button = el('button', { type: 'button', className, textContent: text })
  if (label) Object.assign(button, { ariaLabel: label, title: label })
  return button
}

/**
 * A text field with a decimal keypad, and not a number field, whose value reads as empty when the
 * browser does not accept what was typed, such as a decimal comma in some locales.
 */
const numberField = (placeholder: string, label: string) =>
  el('input', {
    type: 'text',
    inputMode: 'decimal',
    autocomplete: 'off',
    placeholder,
    ariaLabel: label,
  })

const fieldError = () => el('p', { className: 'estimate-error contour-editor-field-error' })
