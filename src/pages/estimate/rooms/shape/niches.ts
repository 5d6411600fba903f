// The form "+ Ниша/вырез": flush with one corner of a wall, or cut into a corner along both of its walls.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import {
  applyEdgeFeature,
  uniqueIdPrefix,
  vertexLabel,
} from '../../../../core/measurement-plan/index.ts'
import { el, wrapField } from '../../../../widgets/dom.ts'
import { fieldRow, setCaption } from '../../../../widgets/parts.ts'
import { lenLabel, parseLenMm } from '../../numbers/lengths.ts'
import { renderCornerOptions, renderWallAnchorOptions } from './choices.ts'
import {
  type ContourPlan,
  carryOut,
  createChoice,
  featureKind,
  formActions,
  lengthField,
  planNotch,
  readWallChoice,
  tryEdit,
  wallLengthMm,
} from './shape-forms.ts'

const TEXT = {
  title: '+ Ниша/вырез',
  chooseWall: 'Выберите стену.',
  badSize: {
    bump: 'Введите длину и ширину выступа числом больше нуля.',
    notch: 'Введите длину и ширину выреза числом больше нуля.',
  },
  failed: {
    bump: 'Не удалось добавить выступ.',
    notch: 'Не удалось добавить вырез.',
  },
  bumpInCorner: 'Выступ сразу в обе стороны угла невозможен геометрически — выберите «На стене».',
  chooseCorner: 'Выберите угол.',
  badCornerLengths: 'Введите обе длины числом больше нуля.',
}

const KINDS = [
  { value: 'bump', label: 'Ниша (наружу)' },
  { value: 'notch', label: 'Вырез (внутрь)' },
]
const ANCHORS = [
  { value: 'wall', label: 'На стене' },
  { value: 'corner', label: 'В углу (обе стороны)', text: 'В углу' },
]

/**
 * The controls that the planning functions read, plus `refresh`, which rebuilds the wall and
 * corner options from the room. Passing this object around lets planWallFeature and
 * planCornerFeature work from whatever the fields hold at that moment.
 */
export interface FeatureForm {
  featureKindSelect: HTMLSelectElement
  featureAnchorSelect: HTMLSelectElement
  wallAnchorSelect: HTMLSelectElement
  featureLengthInput: HTMLInputElement
  featureWidthInput: HTMLInputElement
  featureCornerSelect: HTMLSelectElement
  featureAlongPrevInput: HTMLInputElement
  featureAlongNextInput: HTMLInputElement
  refresh(): void
}

/**
 * Builds the block for the page and the `ui` handle for its owner. The two choices depend on each
 * other: the kind decides whether the corner is on offer, the anchor decides which group of fields
 * is visible. The lengths are read when the action runs, not while somebody types.
 */
export function createFeatureForm(room: EstimateRoom) {
  const { wallFields, cornerFields, fields } = createFields()
  const kind = createChoice(KINDS, selectKind)
  const anchor = createChoice(ANCHORS, selectAnchor)
  // The second entry of ANCHORS, the corner: reordering that list would make selectKind disable
  // the wrong button.
  const cornerButton = anchor.buttons[1] as HTMLButtonElement

  function selectKind(value: string) {
    kind.show(value)
    // Only a niche can lie in a corner: what juts out does so from one wall.
    cornerButton.disabled = value === 'bump'
    // Disabling the button does not undo a choice already made, so a corner chosen for a notch
    // falls back to the wall when the kind turns to a bump.
    if (value === 'bump' && anchor.select.value === 'corner') selectAnchor('wall')
  }
  function selectAnchor(value: string) {
    anchor.show(value)
    // Hiding a field leaves its value in place: lengths typed for the wall are still there after a
    // look at the corner fields.
    for (const field of wallFields) field.hidden = value !== 'wall'
    for (const field of cornerFields) field.hidden = value !== 'corner'
  }
  // selectKind reads the anchor, so the anchor is set first. Together the two calls start the form
  // with the corner fields hidden and the corner button disabled.
  selectAnchor('wall')
  selectKind('bump')

  const ui: FeatureForm = {
    featureKindSelect: kind.select,
    featureAnchorSelect: anchor.select,
    ...fields,
    refresh() {
      // The options come before the captions: these depend on the selected corner, which
      // rebuilding the list may change.
      renderWallAnchorOptions(fields.wallAnchorSelect, room)
      renderCornerOptions(fields.featureCornerSelect, room)
      updateCornerFeatureLabels(room, ui)
    },
  }
  fields.featureCornerSelect.addEventListener('change', () => updateCornerFeatureLabels(room, ui))
  const block = el(
    'details',
    { className: 'estimate-room-feature' },
    el('summary', { textContent: TEXT.title }),
    kind.choiceRow,
    anchor.choiceRow,
    ...wallFields,
    ...cornerFields,
    formActions(room, 'Добавить', () => addRectangleFeatureAction(room, ui)),
  )
  ui.refresh()
  return { block, ui }
}

/**
 * Returns the inputs in two forms: wrapped in labelled rows, grouped by anchor so that a group can
 * be hidden as one, and bare under the names of FeatureForm, into which they are spread.
 */
function createFields() {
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
function updateCornerFeatureLabels({ measurement }: EstimateRoom, form: FeatureForm) {
  const { length: count } = measurement.vertices
  const corner = form.featureCornerSelect.selectedIndex
  // With nothing selected the index is -1, and options rendered for an earlier contour may reach
  // past the last corner; the captions then stay as they are.
  if (corner < 0 || corner >= count) return
  // The modulo closes the contour. With four corners and corner 0 selected, the previous one is (0
  // + 4 - 1) % 4 = 3; with corner 3 selected, the next is 4 % 4 = 0. Adding `count` keeps the
  // index from going negative.
  const caption = (index: number) => lenLabel(`Длина к ${vertexLabel(index % count)}`)
  setCaption(form.featureAlongPrevInput, caption(corner + count - 1))
  setCaption(form.featureAlongNextInput, caption(corner + 1))
}

export function addRectangleFeatureAction(room: EstimateRoom, form: FeatureForm): void {
  const isInCorner = form.featureAnchorSelect.value === 'corner'
  carryOut(room, isInCorner ? planCornerFeature(room, form) : planWallFeature(room, form), [
    form.featureLengthInput,
    form.featureWidthInput,
    form.featureAlongPrevInput,
    form.featureAlongNextInput,
  ])
}

export function planWallFeature({ measurement }: EstimateRoom, form: FeatureForm): ContourPlan {
  const { vertices } = measurement
  const kind = featureKind(form.featureKindSelect)
  const { edgeIndex, isFromEnd } = readWallChoice(form.wallAnchorSelect)
  const lengthMm = parseLenMm(form.featureLengthInput.value)
  const widthMm = parseLenMm(form.featureWidthInput.value)
  if (!Number.isInteger(edgeIndex)) return { error: TEXT.chooseWall, field: form.wallAnchorSelect }
  if (lengthMm === null || widthMm === null) {
    const field = lengthMm === null ? form.featureLengthInput : form.featureWidthInput
    return { error: TEXT.badSize[kind], field }
  }
  const wallMm = wallLengthMm(vertices, edgeIndex)
  if (wallMm === null) return { error: TEXT.chooseWall, field: form.wallAnchorSelect }
  // The form's length runs along the wall and becomes `widthMm`; its width becomes the depth.
  // Measured from the far end of a 4100 mm wall, a length of 600 starts at 3500. A length of 5000
  // would start at -900 and is held at 0, which leaves the excess to applyEdgeFeature.
  const feature = {
    offsetFromStartMm: isFromEnd ? Math.max(0, wallMm - lengthMm) : 0,
    widthMm: lengthMm,
    depthMm: widthMm,
    kind,
    idPrefix: uniqueIdPrefix(vertices, 'e'),
  }
  const edit = () => applyEdgeFeature(vertices, edgeIndex, feature)
  return tryEdit(edit, TEXT.failed[kind], form.featureLengthInput)
}

export function planCornerFeature(room: EstimateRoom, form: FeatureForm): ContourPlan {
  // The disabled button guards only the page. This function can be called with any form, so it
  // checks the combination again before planNotch, which is not told the kind.
  if (featureKind(form.featureKindSelect) === 'bump')
    return { error: TEXT.bumpInCorner, near: form.featureCornerSelect }
  return planNotch(room, {
    corner: form.featureCornerSelect,
    alongPrev: form.featureAlongPrevInput,
    alongNext: form.featureAlongNextInput,
    chooseCorner: TEXT.chooseCorner,
    badLengths: TEXT.badCornerLengths,
  })
}
