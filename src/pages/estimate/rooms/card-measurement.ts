// The measurement block of a room card: how the room is measured, its sizes and height, and the forms
// that make its shape less simple.

import { drawableVertices } from '../../../core/drawn-plan/screen.ts'
import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import {
  circleDiameterMm,
  contourOutline,
  MIN_EDGE_MM,
} from '../../../core/measurement-plan/index.ts'
import { el } from '../../../widgets/dom.ts'
import { getLengthUnit } from '../../../widgets/length-unit.ts'
import { actionButton, fieldRow, markChosen, numberField } from '../../../widgets/parts.ts'
import { isUnmeasuredRoom } from '../facts.ts'
import { lenInputMm, lenLabel, parseLenMm } from '../numbers/lengths.ts'
import { sizeOf } from '../numbers/places.ts'
import { faultAt } from '../numbers/typed.ts'
import {
  type Act,
  type MeasurementMethod,
  type RoomDom,
  type ShapeForm,
  SIZE_FIELDS,
} from './room-dom.ts'
import { createHeightField } from './settings.ts'
import { createArcForm } from './shape/arcs.ts'
import { refreshSizeFields, reopenedShapes, takesLengthAndWidth } from './shape/changed-shape.ts'
import { createCornerOperationsBlock } from './shape/corners.ts'
import { createCutoutsBlock } from './shape/cutouts.ts'
import { openRoomSketchEditor } from './shape/drawing.ts'
import { createFeatureForm } from './shape/niches.ts'
import { createNotchForm } from './shape/notches.ts'
import { showRefusal } from './shape/refusals.ts'
import { createEdgeForm } from './shape/side-niches.ts'
import { wireSizeField } from './shape/size-entry.ts'

/**
 * Both badDiameter texts spell out the smallest diameter, 5 cm and 0.05 m, while the check itself
 * compares with MIN_EDGE_MM. Whoever changes that constant has to change the two texts as well.
 * The keys cm and m must cover what getLengthUnit returns.
 */
const TEXT = {
  locked:
    'Форма уже не простой прямоугольник (вырез, выступ, дуга или нарисованный контур) — поэтому длина и ширина заблокированы, чтобы случайно не стереть эти изменения.',
  unlock: 'Задать длину и ширину заново (контур построится с нуля)',
  badSide: 'Введите длину и ширину числом больше нуля.',
  badDiameter: {
    cm: 'Введите диаметр в сантиметрах, не меньше 5: 4,2 м — это 420.',
    m: 'Введите диаметр в метрах, не меньше 0,05.',
  },
  arcsWillGo:
    'В этом помещении есть дуги — «Нарисовать» их пока не поддерживает: если подтвердить нарисованный контур, дуги пропадут.',
}

/** The note about a refused size moves what stands below it: it waits until the tap that left the field is over. */
const NOTE_DELAY_MS = 300

/** The method is not stored: the contour tells how the room was measured. A marked size has to be in sight. */
export function measurementMethodOf(room: EstimateRoom): MeasurementMethod {
  // Looked at before anything else, so that a refused diameter opens the circle block even when
  // the room would answer 'rectangle' below. With several faults the first one in the order of
  // SIZE_FIELDS decides.
  const marked = SIZE_FIELDS.find((field) => faultAt(sizeOf(room, field)))
  if (marked) return marked === 'diameterInput' ? 'circle' : 'rectangle'
  // An unmeasured room stops here, so the vertices it happens to hold choose no method.
  if (isUnmeasuredRoom(room)) return 'rectangle'
  if (room.activeMeasurementSource === 'sketch') return 'draw'
  // Asked before the sketch points: a contour that is a circle shows its diameter even if points
  // of a drawing are still stored with the room.
  if (circleDiameterMm(room.measurement.vertices) !== null) return 'circle'
  return room.contourSketch?.points?.length ? 'draw' : 'rectangle'
}

/**
 * Builds the blocks, stacks them under the method buttons and joins their handles into one object
 * for the card. All three method blocks are in the page at once; createMethodChoice hides two of
 * them.
 */
export function createMeasurementBlock(room: EstimateRoom, act: Act) {
  const rectangle = createRectangleBlock(room, act)
  const circle = createCircleBlock(act)
  const sketch = createSketchRow()
  const complex = createComplexShapeSection(room)
  // Has to come after the three blocks: createMethodChoice picks a method while it is being built
  // and sets hidden on each of them straight away.
  const methods = createMethodChoice(room, act, {
    rectangle: rectangle.block,
    circle: circle.block,
    draw: sketch.sketchRow,
  })
  const measurementBlock = el(
    'div',
    { className: 'estimate-room-measurement' },
    el('h3', { textContent: 'Способ замера' }),
    methods.block,
    sketch.dom.sketchArcWarning,
    rectangle.block,
    circle.block,
    sketch.sketchRow,
    createHeightField(room),
    complex.section,
  )
  // The handles are spread into one flat object, so a name used by two blocks would silently keep
  // only the later one.
  const dom = {
    ...methods.dom,
    ...rectangle.dom,
    ...circle.dom,
    ...sketch.dom,
    ...complex.dom,
  }
  return { measurementBlock, dom }
}

function createMethodChoice(
  room: EstimateRoom,
  act: Act,
  blocks: Record<MeasurementMethod, HTMLElement>,
) {
  const buttons = {
    rectangle: actionButton('Прямоугольник'),
    circle: actionButton('Круг'),
    draw: actionButton('Нарисовать'),
  }
  // The keys of buttons serve as the list of methods, and each must also be a key of blocks. Their
  // order is the order of the buttons on the page.
  const methods = Object.keys(buttons) as MeasurementMethod[]
  // The method on screen lives only in this variable. It can differ from what the contour says,
  // since tapping a button changes no measurement.
  let shown: MeasurementMethod = 'rectangle'
  const selectMethod = (chosen: MeasurementMethod) => {
    shown = chosen
    for (const method of methods) {
      markChosen(buttons[method], method === chosen)
      blocks[method].hidden = method !== chosen
    }
  }
  buttons.rectangle.addEventListener('click', () => selectMethod('rectangle'))
  buttons.circle.addEventListener('click', () => selectMethod('circle'))
  buttons.draw.addEventListener(
    'click',
    act((_room, dom) => {
      // Read before selectMethod overwrites shown with 'draw'. The callback puts this method back
      // through the handles it is given, not through the captured ones, so it also reaches a card
      // that was built anew in the meantime.
      const before = shown
      selectMethod('draw')
      openRoomSketchEditor(room, dom, (present) => present.selectMethod(before))
    }),
  )
  selectMethod(measurementMethodOf(room))
  const block = el('div', { className: 'estimate-method-choices' }, ...Object.values(buttons))
  // Answers a method only while it is the user's choice alone. A rectangular room where "Круг" was
  // tapped gives 'circle'; once its contour is a circle, measurementMethodOf agrees and the answer
  // is null. The room is read again at each call.
  const onlyChosenMethod = () => (shown === measurementMethodOf(room) ? null : shown)
  return { block, dom: { selectMethod, onlyChosenMethod } }
}

function createRectangleBlock(room: EstimateRoom, act: Act) {
  const length = numberField(lenLabel('Длина'), `например ${lenInputMm(5200)}`)
  const width = numberField(lenLabel('Ширина'), `например ${lenInputMm(3800)}`)
  // Read once, while the card is built. After that the fields and the hint are reached through the
  // returned handles, as unlockRectangleInputs does.
  const isLocked = !takesLengthAndWidth(room)
  for (const { input } of [length, width]) {
    input.disabled = isLocked
    // A limit of 1 mm refuses zero and whatever does not parse.
    explainOnceLeft(input, 1, TEXT.badSide)
  }
  wireSizeField(length.input, 'lengthInput', act)
  wireSizeField(width.input, 'widthInput', act)
  const unlockButton = actionButton(TEXT.unlock, 'text-button')
  unlockButton.addEventListener('click', act(unlockRectangleInputs))
  const rectDimsHint = el(
    'div',
    { className: 'estimate-rect-dims-hint', hidden: !isLocked },
    el('p', { textContent: TEXT.locked }),
    unlockButton,
  )
  const block = el(
    'div',
    {},
    el('h4', { textContent: 'Прямоугольник' }),
    fieldRow(length.wrap, width.wrap),
    rectDimsHint,
  )
  return { block, dom: { lengthInput: length.input, widthInput: width.input, rectDimsHint } }
}

/** Offers the room's extent as length and width; the next edit of either builds a new rectangle. */
export function unlockRectangleInputs(room: EstimateRoom, dom: RoomDom): void {
  // Takes the extent of the outline, not single sides: an L-shaped room whose corners lie between
  // 0 and 5000 in x and between 0 and 4000 in y offers 5000 and 4000. The outline needs at least
  // one point for the spans to be numbers.
  const outline = contourOutline(drawableVertices(room.measurement.vertices))
  const spanMm = (mms: number[]) => Math.max(...mms) - Math.min(...mms)
  dom.lengthInput.value = lenInputMm(spanMm(outline.map(({ xMm }) => xMm)))
  dom.widthInput.value = lenInputMm(spanMm(outline.map(({ yMm }) => yMm)))
  // The mark is tied to this very array of vertices, not to the room, so a contour in a new array
  // does not inherit it. It goes in before refreshSizeFields runs, and the focus follows after,
  // because a disabled input cannot take focus.
  reopenedShapes.add(room.measurement.vertices)
  refreshSizeFields(dom, room)
  dom.lengthInput.focus()
  dom.lengthInput.select()
}

function createCircleBlock(act: Act) {
  const { wrap, input } = numberField(lenLabel('Диаметр'))
  wireSizeField(input, 'diameterInput', act)
  // The text is picked for the unit in use while the card is built; another unit shows its own
  // text only in a newly built card.
  explainOnceLeft(input, MIN_EDGE_MM, TEXT.badDiameter[getLengthUnit()])
  const block = el('div', {}, el('h4', { textContent: 'Круг' }), wrap)
  return { block, dom: { diameterInput: input } }
}

/** Waits until the field is left: while it is typed, every length passes through shorter ones that are no mistake. */
function explainOnceLeft(input: HTMLInputElement, leastMm: number, error: string) {
  // Reads the field when the timer fires, so a size corrected within the delay draws no note. Text
  // that parses to null counts as 0 and is refused, but an empty field stays silent: it is merely
  // not filled in yet.
  const explain = () => {
    const isRefused = (parseLenMm(input.value) ?? 0) < leastMm
    if (isRefused && input.value.trim()) showRefusal({ error, field: input })
  }
  input.addEventListener('change', () => setTimeout(explain, NOTE_DELAY_MS))
}

function createSketchRow() {
  const sketchStatus = el('p', { className: 'estimate-room-sketch-status' })
  // The warning stands outside the row, which shows only when the editor already covers the page.
  const sketchArcWarning = el('p', {
    className: 'hint estimate-room-sketch-warning',
    textContent: TEXT.arcsWillGo,
  })
  const sketchRow = el('div', { className: 'estimate-room-sketch-row' }, sketchStatus)
  return { sketchRow, dom: { sketchStatus, sketchArcWarning } }
}

function createComplexShapeSection(room: EstimateRoom) {
  // The order here is the order on the page. Each entry brings its block for the page and its ui,
  // whose refresh is called below, so a new form has only to be added to this list.
  const shapeForms: ShapeForm[] = [
    createFeatureForm(room),
    createArcForm(room),
    createNotchForm(room),
    createEdgeForm(room),
    createCornerOperationsBlock(room),
    createCutoutsBlock(room),
  ]
  const section = el(
    'details',
    { className: 'estimate-room-complex-shape' },
    el('summary', { textContent: 'Усложнить форму' }),
    ...shapeForms.map(({ block }) => block),
  )
  const dom = {
    shapeForms,
    refreshShapeForms() {
      for (const { ui } of shapeForms) ui.refresh()
    },
  }
  return { section, dom }
}
