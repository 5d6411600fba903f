// The forms under "Усложнить форму" that add a niche, a notch or an arc. They only hold what is typed:
// shape.ts reads them through the card's handles and does the work.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { vertexLabel } from '../../../core/measurement-plan/index.ts'
import { el, wrapField } from '../../../widgets/dom.ts'
import { getLengthUnit } from '../../../widgets/length-unit.ts'
import {
  actionButton,
  fieldRow,
  fillSelect,
  markChosen,
  numberField,
  setCaption,
} from '../../../widgets/parts.ts'
import { lenInput, lenLabel } from '../lengths.ts'
import type { RoomDom } from './room-dom.ts'
import {
  addArcAction,
  addEdgeFeatureAction,
  addNotchAction,
  addRectangleFeatureAction,
  fillSemicircleSagitta,
} from './shape.ts'
import { createUndoButton, undoContourAction } from './undo.ts'

const TEXT = {
  feature: '+ Ниша/вырез',
  arc: '+ Дуга (радиусная стена, эркер)',
  notch: 'Вырез/ниша в углу (Г-образная комната)',
  edge: 'Ниша/выступ на стене (не в углу)',
  arcHint:
    'Хорда — прямая между концами дуги, стрела — насколько дуга отходит от этой прямой посередине. Для всей стены отступ и хорду можно не заполнять. «Полукруг» ставит стрелу в половину хорды.',
}

/** Makes a listener that hands an action the room and the handles of its card. */
export type Act = (action: (room: EstimateRoom, dom: RoomDom) => void) => () => void

const lengthField = (caption: string, placeholder = '') =>
  numberField(lenLabel(caption), placeholder)

/** An example in the device's unit: metres in a field of centimetres would be typed as they stand. */
const example = (meters: string) => (getLengthUnit() === 'm' ? meters : lenInput(Number(meters)))

/**
 * The action goes through act, so it gets the room and the handles at the click, not while the
 * form is built. The undo button stands beside it unless the caller passes false, as
 * createEdgeForm does.
 */
function actions(act: Act, addText: string, add: Parameters<Act>[0], hasUndo = true) {
  const addButton = actionButton(addText, 'secondary-button')
  addButton.addEventListener('click', act(add))
  const bar = el('div', { className: 'estimate-action-row' }, addButton)
  if (hasUndo) bar.append(createUndoButton(act(undoContourAction)))
  return bar
}

/** Buttons of which one is chosen; the choice stands in a hidden list, where shape.ts reads it. */
function createChoice(
  choices: { value: string; label: string; text?: string }[],
  choose?: (value: string) => void,
) {
  // The list is never seen, yet it holds the one true value. Its option text may be shorter than
  // the caption on the button, which is why a choice can carry both label and text.
  const select = el('select', { hidden: true })
  fillSelect(
    select,
    choices.map(({ value, label, text = label }) => ({ value, text })),
  )
  const buttons = choices.map(({ value, label }) => {
    const button = actionButton(label)
    // A given choose replaces show altogether, so it must call show itself; otherwise neither the
    // list nor the marked button would follow the click. show is declared further down, which
    // works because the listener runs only after createChoice has finished.
    button.addEventListener('click', () => (choose ?? show)(value))
    return button
  })
  // Setting the value from code fires no change event, so show cannot call itself through the
  // listener below.
  const show = (value: string) => {
    select.value = value
    for (const [index, button] of buttons.entries())
      markChosen(button, choices[index]?.value === value)
  }
  // For code that sets the list and sends a change event: the buttons then follow as if one had
  // been clicked. A click on a button sends no such event.
  select.addEventListener('change', () => (choose ?? show)(select.value))
  const choiceRow = el('div', { className: 'estimate-method-choices' }, ...buttons, select)
  return { choiceRow, select, buttons, show }
}

// --- "+ Ниша/вырез"

const FEATURE_KINDS = [
  { value: 'bump', label: 'Ниша (наружу)' },
  { value: 'notch', label: 'Вырез (внутрь)' },
]
const FEATURE_ANCHORS = [
  { value: 'wall', label: 'На стене' },
  { value: 'corner', label: 'В углу (обе стороны)', text: 'В углу' },
]

/**
 * Two choices steer this form: the kind limits the anchor, and the anchor decides which fields are
 * in sight. The two select functions are handed to createChoice before kind and anchor exist, so
 * they may run only once both are assigned.
 */
export function createFeatureForm(room: EstimateRoom, act: Act) {
  const { wallFields, cornerFields, fields } = createFeatureFields()
  const kind = createChoice(FEATURE_KINDS, selectFeatureKind)
  const anchor = createChoice(FEATURE_ANCHORS, selectFeatureAnchor)
  // Index 1 is the corner entry of FEATURE_ANCHORS; reordering that list would disable the wrong
  // button.
  const cornerButton = anchor.buttons[1] as HTMLButtonElement

  function selectFeatureKind(value: string) {
    kind.show(value)
    // No niche can stand out of both walls of a corner.
    cornerButton.disabled = value === 'bump'
    // Without this step a switch to the niche would leave the corner chosen behind a disabled
    // button, with the corner fields still open. Going back to the cut-out does not bring the
    // corner back.
    if (value === 'bump' && anchor.select.value === 'corner') selectFeatureAnchor('wall')
  }
  function selectFeatureAnchor(value: string) {
    anchor.show(value)
    // Only the visibility changes. What was typed in the hidden fields stays there, so a reader of
    // the form has to go by the chosen anchor.
    for (const field of wallFields) field.hidden = value !== 'wall'
    for (const field of cornerFields) field.hidden = value !== 'corner'
  }
  // Both calls are needed. The second touches the anchor only when a corner was chosen, so by
  // itself it would not hide the corner fields at the start.
  selectFeatureAnchor('wall')
  selectFeatureKind('bump')

  // Handed out with the handles as well, because filling the list of corners from code fires no
  // change event and the captions would keep the old names.
  const updateCornerFeatureLabels = () => nameCornerFields(room, fields)
  fields.featureCornerSelect.addEventListener('change', updateCornerFeatureLabels)
  const form = el(
    'details',
    { className: 'estimate-room-feature' },
    el('summary', { textContent: TEXT.feature }),
    kind.choiceRow,
    anchor.choiceRow,
    ...wallFields,
    ...cornerFields,
    actions(act, 'Добавить', addRectangleFeatureAction),
  )
  const choices = { featureKindSelect: kind.select, featureAnchorSelect: anchor.select }
  return { form, dom: { ...choices, ...fields, updateCornerFeatureLabels } }
}

/**
 * Gives each control twice: inside its wrapper, which the form shows or hides, and bare, under the
 * name by which the card's handles know it. Both lists start empty, since walls and corners depend
 * on the room's contour.
 */
function createFeatureFields() {
  const [wallAnchorSelect, featureCornerSelect] = [el('select'), el('select')]
  const [length, width] = [lengthField('Длина'), lengthField('Ширина')]
  const alongPrev = lengthField('Длина к пред. стороне')
  const alongNext = lengthField('Длина к след. стороне')
  return {
    wallFields: [wrapField('Стена', wallAnchorSelect), fieldRow(length.wrap, width.wrap)],
    cornerFields: [
      wrapField('Угол', featureCornerSelect),
      fieldRow(alongPrev.wrap, alongNext.wrap),
    ],
    fields: {
      wallAnchorSelect,
      featureCornerSelect,
      featureLengthInput: length.input,
      featureWidthInput: width.input,
      featureAlongPrevInput: alongPrev.input,
      featureAlongNextInput: alongNext.input,
    },
  }
}

/** Names the corners towards which the two lengths of a corner notch are measured. */
function nameCornerFields(
  { measurement }: EstimateRoom,
  fields: ReturnType<typeof createFeatureFields>['fields'],
) {
  const { length: count } = measurement.vertices
  const corner = fields.featureCornerSelect.selectedIndex
  // An empty list has the index -1, and a list filled for an older contour may be longer than the
  // vertices. In both cases the captions stay as they are. The options must stand in the order of
  // the vertices, since the index is used for both.
  if (corner < 0 || corner >= count) return
  const caption = (index: number) => lenLabel(`Длина к ${vertexLabel(index % count)}`)
  // Adding count before the remainder keeps the index from going below zero. With 4 corners,
  // corner 0 lies between 3 % 4 = 3 and 1; corner 3 lies between 6 % 4 = 2 and 4 % 4 = 0.
  setCaption(fields.featureAlongPrevInput, caption(corner + count - 1))
  setCaption(fields.featureAlongNextInput, caption(corner + 1))
}

// --- "+ Дуга"

export function createArcForm(act: Act) {
  const side = createChoice([
    { value: 'out', label: 'Наружу (эркер)', text: 'Наружу' },
    { value: 'in', label: 'Внутрь' },
  ])
  // No choose is given here, so the buttons call show directly. This first call is what marks a
  // button; the list alone would leave them all unmarked.
  side.show('out')
  const arcWallSelect = el('select')
  // Offset and chord may stay empty, and their placeholders say what that means: from the very
  // corner, and the whole wall. The sagitta has no such default, hence no placeholder.
  const offset = lengthField('Отступ от угла', 'от самого угла')
  const chord = lengthField('Хорда', 'вся стена')
  const sagitta = lengthField('Стрела')
  const semicircleButton = actionButton('Полукруг', 'secondary-button')
  semicircleButton.addEventListener('click', act(fillSemicircleSagitta))

  const form = el(
    'details',
    { className: 'estimate-room-feature estimate-room-arc' },
    el('summary', { textContent: TEXT.arc }),
    side.choiceRow,
    wrapField('Стена', arcWallSelect),
    fieldRow(offset.wrap, chord.wrap),
    fieldRow(sagitta.wrap, semicircleButton),
    el('p', { className: 'hint', textContent: TEXT.arcHint }),
    actions(act, 'Добавить дугу', addArcAction),
  )
  const dom = {
    arcWallSelect,
    arcSideSelect: side.select,
    arcOffsetInput: offset.input,
    arcChordInput: chord.input,
    arcSagittaInput: sagitta.input,
  }
  return { form, dom }
}

// --- A notch in a corner, a niche on a wall

const formBlock = (title: string, ...content: Node[]) =>
  el('div', { className: 'estimate-room-shape-form' }, el('h4', { textContent: title }), ...content)

export function createNotchForm(act: Act) {
  const cornerSelect = el('select')
  // The example is given in metres with a dot, since outside metres it passes through Number,
  // which makes NaN of a decimal comma.
  const alongPrev = lengthField('Вглубь к пред. стороне', example('1'))
  const alongNext = lengthField('Вглубь к след. стороне', example('2'))
  const form = formBlock(
    TEXT.notch,
    wrapField('Угол', cornerSelect),
    fieldRow(alongPrev.wrap, alongNext.wrap),
    actions(act, 'Добавить вырез', addNotchAction),
  )
  // These names lack the feature prefix that createFeatureForm uses for its own pair, so the
  // handles of both forms fit into one object without overwriting each other.
  const inputs = { alongPrevInput: alongPrev.input, alongNextInput: alongNext.input }
  return { form, dom: { cornerSelect, ...inputs } }
}

export function createEdgeForm(act: Act) {
  const [edgeSelect, edgeKindSelect] = [el('select'), el('select')]
  const offset = lengthField('Отступ от начала стороны', example('1.5'))
  const width = lengthField('Ширина', example('1'))
  const depth = lengthField('Глубина', example('0.2'))
  // The values mean the same as in FEATURE_KINDS, bump outwards and notch inwards, but the
  // captions do not: "Ниша" is the notch here and the bump there. Go by the value, never by the
  // word. The first option is the one chosen at the start, so this form begins with the notch
  // while the feature form begins with the bump.
  fillSelect(edgeKindSelect, [
    { value: 'notch', text: 'Ниша (внутрь)' },
    { value: 'bump', text: 'Выступ (наружу)' },
  ])
  const form = formBlock(
    TEXT.edge,
    wrapField('Сторона', edgeSelect),
    offset.wrap,
    fieldRow(width.wrap, depth.wrap),
    wrapField('Тип', edgeKindSelect),
    actions(act, 'Добавить нишу/выступ', addEdgeFeatureAction, false),
  )
  const dom = {
    edgeSelect,
    edgeKindSelect,
    edgeOffsetInput: offset.input,
    edgeWidthInput: width.input,
    edgeDepthInput: depth.input,
  }
  return { form, dom }
}
