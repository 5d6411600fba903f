// The rows in which the employee ticks and corrects what was dictated. Nothing reaches the room without a
// tick and the press of the button below them.

import {
  estimateCurrencyLabel,
  formatMoney,
  kopecksToRubles,
} from '../../core/estimate-calculation/index.ts'
import { hasStartSizes } from '../../core/estimate-model/index.ts'
import type { EstimateRoom } from '../../core/estimate-model/types.ts'
import type { Checked } from '../../core/unknown-values.ts'
import type { VoiceAnswer, VoiceItem, VoiceProposal } from '../../data/voice-proposal.ts'
import { el } from '../dom.ts'
import { sentenceOf } from '../failures.ts'
import { actionButton } from '../parts.ts'
import {
  hasLine,
  isRectangle,
  isSameContour,
  readItem,
  readRectangle,
  readScalar,
  SCALAR_FIELDS,
  type ScalarField,
} from './readers.ts'
import { createRow, field, metersInput, type Row, valuesLine, warning } from './rows.ts'
import { renderFeature, renderWalk } from './shape-rows.ts'
import type { ReviewSession, VoiceChange } from './types.ts'

const TEXT = {
  heading: 'Проверьте данные',
  now: (label: string, value: string) => `${label} · сейчас: ${value}`,
  changed: ' · изменено после записи',
  rectangle: 'Прямоугольник',
  length: 'Длина, м',
  width: 'Ширина, м',
  complexContour:
    'У помещения сложный контур. Размеры голосом его не заменят; используйте редактор контура.',
  noPrice: 'цена не названа',
  ownLine: ' · своя строка',
  quantity: 'Количество',
  transcript: 'Текст записи',
  apply: 'Применить выбранное',
  otherEstimate: 'Открыта другая смета. Повторите запись в нужной смете.',
  nothingTicked: 'Отметьте данные, которые нужно перенести.',
  notApplied: 'Не удалось применить данные.',
}

/**
 * Builds the whole review once and hands its elements to the caller. Each part is either a Row,
 * which can be ticked and read, or a plain element such as a heading or warning. Ticks are set
 * only here, at rendering, and a single warning in the proposal leaves every row unticked.
 */
export function renderReview(
  { proposal, transcript }: VoiceAnswer,
  session: ReviewSession,
): HTMLElement[] {
  const { warnings, items } = proposal
  // Rendered ahead of the list because renderFeature needs its row: a feature without a named
  // offset is centred on the dictated side once that row is ticked.
  const rectangle = renderRectangle(proposal, session)
  const parts = [
    ...SCALAR_FIELDS.flatMap((scalar) => renderScalar(scalar, proposal, session)),
    ...rectangle,
    ...renderFeature(proposal.feature, session, rectangle.find(isRow)),
    ...renderWalk(proposal),
    ...items.map((item) => renderItem(item, proposal, session)),
  ]
  // Rows keep their order on the page, so the changes reach onApply in the same order: plain
  // fields, rectangle, feature, walk, works.
  const rows = parts.filter(isRow)
  const applyButton = actionButton(TEXT.apply, 'secondary-button')
  applyButton.addEventListener('click', () => apply(rows, session))
  return [
    el('h3', { tabIndex: -1 }, TEXT.heading),
    ...(warnings.length > 0 ? [warning(warnings.join(' '))] : []),
    ...parts.map((part) => (isRow(part) ? part.element : part)),
    el(
      'details',
      { className: 'estimate-voice-transcript' },
      el('summary', {}, TEXT.transcript),
      el('p', {}, transcript),
    ),
    el('div', { className: 'estimate-voice-apply' }, applyButton),
  ]
}

const isRow = (part: Row | HTMLElement): part is Row => 'read' in part

// --- Plain fields

function renderScalar(
  scalar: ScalarField,
  { warnings, ...proposal }: VoiceProposal,
  { getRoom, baseline }: ReviewSession,
): Row[] {
  const { key, label, valueIn } = scalar
  const proposed = proposal[key]
  // A zero is not caught here and still gets its row; only a value that was not dictated, or is
  // empty, is dropped.
  if (proposed === null || proposed === undefined || proposed === '') return []
  // The first is the value when the dialog opened, the second the value now. They differ when the
  // room was edited in between, which the label then says and which keeps the row unticked.
  const [opening, current] = [valueIn(baseline), valueIn(getRoom())]
  const isHeight = key === 'heightMm'
  const input = isHeight
    ? metersInput(label, Number(proposed))
    : field(label, { value: String(proposed) })
  const shown = isHeight ? metersLabel(current) : String(current || '—')
  const isKept = current === opening
  // A tick set beforehand must not overwrite anything: an empty name is filled with the dictated
  // one, while a different name already there waits for the employee's own tick.
  const isFree = opening === null || opening === '' || opening === proposed
  return [
    createRow({
      label: TEXT.now(label, shown) + (isKept ? '' : TEXT.changed),
      isTicked: warnings.length === 0 && isKept && isFree,
      fields: [input],
      // Runs at the press of the button, so it takes the text as corrected by then and asks for
      // the room afresh instead of keeping the one seen at rendering.
      read: () => readScalar(scalar, input.value, getRoom(), baseline),
    }),
  ]
}

const metersFormat = new Intl.NumberFormat('ru-RU', { maximumFractionDigits: 3 })

/**
 * Takes millimetres, so 2700 becomes «2,7 м». Anything but a finite number becomes a dash.
 */
const metersLabel = (mm: unknown) =>
  typeof mm === 'number' && Number.isFinite(mm) ? `${metersFormat.format(mm / 1000)} м` : '—'

// --- The rectangle

function renderRectangle(
  { warnings, lengthMm, widthMm }: VoiceProposal,
  { getRoom, baseline }: ReviewSession,
): (Row | HTMLElement)[] {
  // One named side is enough for a row, where the other field stays empty to be filled in. A zero
  // counts as not named.
  if (!lengthMm && !widthMm) return []
  const room = getRoom()
  const inputs = [metersInput(TEXT.length, lengthMm), metersInput(TEXT.width, widthMm)] as const
  const isPlain = isRectangle(room)
  const isKept = isSameContour(room.measurement.vertices, baseline.measurement.vertices)
  // Sizes that somebody has confirmed are never replaced by a tick set beforehand. It also takes
  // both sides, a rectangular room and a contour unchanged since the dialog opened.
  const isUnconfirmed = room.dimensionsConfirmed === false
  const row = createRow({
    label: TEXT.now(TEXT.rectangle, sizesLabel(baseline)),
    isTicked:
      warnings.length === 0 && isUnconfirmed && Boolean(lengthMm && widthMm) && isPlain && isKept,
    fields: [valuesLine('', inputs)],
    read: () => readRectangle([inputs[0].value, inputs[1].value], getRoom(), baseline),
  })
  return isPlain ? [row] : [row, warning(TEXT.complexContour)]
}

function sizesLabel(room: EstimateRoom): string {
  if (hasStartSizes(room)) return '—'
  const [a, b, c] = room.measurement.vertices
  // Length is the x distance between the first two corners, width the y distance between the
  // second and third: (0, 0), (4000, 0), (4000, 3000) gives «4 м × 3 м». A missing corner gives a
  // dash.
  const side = (from?: number, to?: number) =>
    metersLabel(from === undefined || to === undefined ? null : Math.abs(to - from))
  return `${side(a?.xMm, b?.xMm)} × ${side(b?.yMm, c?.yMm)}`
}

// --- Works

function renderItem(
  item: VoiceItem,
  { warnings }: VoiceProposal,
  { getRoom, context }: ReviewSession,
): Row {
  // A null price was not named and leaves its field empty, whereas a price of 0 is shown as a
  // price.
  const { label, quantity, unit, unitPriceKopecks: kopecks, catalogMatched } = item
  const mark = estimateCurrencyLabel(context().currency)
  const price = kopecks === null ? TEXT.noPrice : `${formatMoney(kopecks)} ${mark}/ед.`
  const quantityInput = field(TEXT.quantity, { value: String(quantity), inputMode: 'decimal' })
  const priceInput = field(`Цена за единицу, ${mark}`, {
    value: kopecks === null ? '' : String(kopecksToRubles(kopecks)),
    inputMode: 'decimal',
    placeholder: `Цена, ${mark}`,
  })
  // The label keeps the dictated quantity and price even after the fields are edited; what is
  // applied comes from the fields. A work outside the catalogue, or one that hasLine already finds
  // in the room, starts unticked.
  return createRow({
    label: `${label} · ${quantity} ${unit} · ${price}${catalogMatched ? '' : TEXT.ownLine}`,
    isTicked: warnings.length === 0 && catalogMatched && !hasLine(getRoom(), label),
    fields: [valuesLine('', [quantityInput, priceInput])],
    read: () =>
      readItem(item, { quantity: quantityInput.value, price: priceInput.value }, getRoom()),
  })
}

// --- Applying

function apply(rows: Row[], session: ReviewSession) {
  // A refusal leaves the dialog open with its rows and corrections, so the employee can mend them
  // and press again.
  const refusal = tryToApply(rows, session)
  if (refusal) session.say(refusal)
  else session.close()
}

/** Reads all rows before anything reaches the room. Answers why nothing has, or null. */
function tryToApply(rows: Row[], session: ReviewSession): string | null {
  const { openedEstimateId, context, onApply } = session
  // Null means that the estimate had not been stored when the dialog opened. It may have received
  // its id since, so there is nothing to compare and the check is skipped.
  if (openedEstimateId !== null && context().estimateId !== openedEstimateId)
    return TEXT.otherEstimate
  const changes: VoiceChange[] = []
  for (const row of rows) {
    if (!row.checkbox.checked) continue
    const { value, error }: Checked<VoiceChange> = row.read()
    // The first bad row ends the reading. The changes gathered before it are dropped with the
    // list, since onApply is called once, after the loop.
    if (error !== undefined) {
      row.refuse()
      return error
    }
    changes.push(value)
  }
  if (changes.length === 0) return TEXT.nothingTicked
  try {
    onApply(changes)
    return null
  } catch (failure) {
    return sentenceOf(failure, TEXT.notApplied)
  }
}
