// Reads the review's rows: what was dictated, as the employee has corrected it, against the room as it is
// now. A refusal is the sentence for the employee.

import { rublesToKopecks } from '../../core/estimate-calculation/index.ts'
import { rectangleDimsFromRoom } from '../../core/estimate-model/index.ts'
import type { EstimateRoom } from '../../core/estimate-model/types.ts'
import { HEIGHT_LIMITS_MM, metersToMm } from '../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../core/measurement-plan/types.ts'
import { plainNumber } from '../../core/typed-number.ts'
import { type Checked, fieldsOf, isNumber } from '../../core/unknown-values.ts'
import type { VoiceFeature, VoiceItem, VoiceProposal } from '../../data/voice-proposal.ts'
import type { VoiceChange } from './types.ts'

/**
 * Both ends of these ranges are allowed, here 0.5 m and 50 m.
 */
const SIDE_LIMITS_MM = { min: 500, max: 50_000 }
const FEATURE_LIMITS_MM = { min: 10, max: 10_000 }
const OFFSET_LIMITS_MM = { min: 0, max: 30_000 }
const MAX_QUANTITY = 10_000
/**
 * One million rubles.
 */
const MAX_PRICE_KOPECKS = 100_000_000

const TEXT = {
  badHeight: 'Высота должна быть от 1,5 до 6 м.',
  fieldChanged: (label: string) => `Поле «${label}» изменилось после записи. Проверьте его снова.`,
  complexContour: 'Сложный контур нельзя заменить голосом.',
  sizesChanged: 'Размеры изменились после записи. Проверьте их снова.',
  badSides: 'Введите длину и ширину от 0,5 до 50 м.',
  contourChanged: 'Контур изменился после записи — добавьте вырез/выступ вручную.',
  shapeChanged: 'Форма помещения изменилась после записи. Проверьте вырез/выступ заново.',
  choosePlace: 'Выберите угол/сторону для выреза.',
  badCorner: 'Отступы выреза в углу — от 1 см до 10 м.',
  badOffset: 'Отступ от начала стороны — от 0 до 30 м.',
  badFeature: 'Ширина и глубина ниши/выступа — от 1 см до 10 м.',
  unnamedWorks: 'Работы без названия пропущены: добавьте их вручную.',
  badQuantity: (label: string) => `Проверьте количество для «${label}».`,
  badPrice: (label: string) => `Проверьте цену для «${label}».`,
  lineExists: (label: string) =>
    `Строка «${label}» уже есть в помещении. Снимите галочку или измените строку вручную.`,
}

// --- Plain fields

export interface ScalarField {
  key: 'roomName' | 'ceilingSelection' | 'heightMm' | 'notes'
  label: string
  valueIn(room: EstimateRoom): string | number | null
}

/**
 * The `|| ''` and `|| null` make a missing value and an empty one equal, so that a field nobody
 * touched does not count as changed.
 */
export const SCALAR_FIELDS: ScalarField[] = [
  { key: 'roomName', label: 'Название помещения', valueIn: ({ name }) => name || '' },
  {
    key: 'ceilingSelection',
    label: 'Материал потолка',
    valueIn: ({ ceilingSelection }) => ceilingSelection || '',
  },
  {
    key: 'heightMm',
    label: 'Высота, м',
    valueIn: ({ measurement }) => measurement.heightMm || null,
  },
  { key: 'notes', label: 'Заметки о помещении', valueIn: ({ notes }) => notes || '' },
]

export function readScalar(
  { key, label, valueIn }: ScalarField,
  text: string,
  room: EstimateRoom,
  baseline: EstimateRoom,
): Checked<VoiceChange> {
  // Other fields borrow the lower limit merely to pass the check on the next line; the number goes
  // no further. For a height, «2,75» becomes 2750 and passes, «27» becomes 27,000 and is refused.
  const heightMm = key === 'heightMm' ? parseMetersToMm(text) : HEIGHT_LIMITS_MM.min
  if (!isWithin(heightMm, HEIGHT_LIMITS_MM)) return { error: TEXT.badHeight }
  // Compares the room now with the room at opening. The typed text plays no part, so a correction
  // in the review is no conflict.
  if (valueIn(room) !== valueIn(baseline)) return { error: TEXT.fieldChanged(label) }
  return { value: key === 'heightMm' ? { key, value: heightMm } : { key, value: text.trim() } }
}

// --- Shape

/** An undo leaves a clean rectangle behind that is stored as a contour. */
export const isRectangle = (room: EstimateRoom) =>
  room.measurement.mode === 'rectangle' || rectangleDimsFromRoom(room) !== null

/**
 * The order and the ids of the vertices count too: the same outline begun at another corner is a
 * different contour. A missing arc and a null one agree, because JSON writes undefined in a list
 * as null.
 */
export const isSameContour = (one: readonly ContourVertex[], other: readonly ContourVertex[]) =>
  contourText(one) === contourText(other)

/** A record from the service may name its fields in another order, and an absent arc as null. */
const contourText = (vertices: readonly ContourVertex[]) =>
  JSON.stringify(vertices.map(({ id, xMm, yMm, arc }) => [id, xMm, yMm, arc?.sagittaMm, arc?.side]))

/**
 * The shape and its changes are checked before the numbers, so nobody is sent to correct sides
 * that could not be applied anyway. «5,2» and «0,5» give 5200 and 500; an empty field gives 0 and
 * is refused.
 */
export function readRectangle(
  [length, width]: [string, string],
  room: EstimateRoom,
  baseline: EstimateRoom,
): Checked<VoiceChange> {
  if (!isRectangle(room)) return { error: TEXT.complexContour }
  if (!isSameContour(room.measurement.vertices, baseline.measurement.vertices))
    return { error: TEXT.sizesChanged }
  const [lengthMm, widthMm] = [parseMetersToMm(length), parseMetersToMm(width)]
  if (!isWithin(lengthMm, SIDE_LIMITS_MM) || !isWithin(widthMm, SIDE_LIMITS_MM))
    return { error: TEXT.badSides }
  return { value: { key: 'rectangle', value: { lengthMm, widthMm } } }
}

/** `place` is the chosen corner or side of the `reference`, the contour that the choice was offered for. */
export function readFeature(
  feature: VoiceFeature,
  place: number,
  texts: string[],
  room: EstimateRoom,
  reference: readonly ContourVertex[],
): Checked<VoiceChange> {
  if (!isRectangle(room)) return { error: TEXT.contourChanged }
  // `place` is an index into `reference`. Since the two contours are equal here, it points at the
  // same corner or side of the room.
  if (!isSameContour(room.measurement.vertices, reference)) return { error: TEXT.shapeChanged }
  // Turns away NaN, -1 or a number past the end, such as 4 in a contour of four vertices.
  if (!reference[place]) return { error: TEXT.choosePlace }
  // What the texts mean depends on the place: in a corner the distances along the previous and the
  // next side, on a wall the offset, the width and the depth. A missing text becomes NaN and is
  // refused, while an empty one is 0. `map` also passes an index, so parseMetersToMm must not gain
  // a second parameter unnoticed.
  const [first = NaN, second = NaN, third = NaN] = texts.map(parseMetersToMm)
  if (feature.location === 'corner') {
    if (!isWithin(first, FEATURE_LIMITS_MM) || !isWithin(second, FEATURE_LIMITS_MM))
      return { error: TEXT.badCorner }
    const notch = { cornerIndex: place, alongPrevMm: first, alongNextMm: second }
    return { value: { key: 'cornerNotch', value: notch } }
  }
  // The offset may be 0, for a feature that begins at the corner; width and depth need at least 10
  // mm.
  if (!isWithin(first, OFFSET_LIMITS_MM)) return { error: TEXT.badOffset }
  if (!isWithin(second, FEATURE_LIMITS_MM) || !isWithin(third, FEATURE_LIMITS_MM))
    return { error: TEXT.badFeature }
  const size = { offsetFromStartMm: first, widthMm: second, depthMm: third }
  // Whatever is not `bump`, a missing kind included, counts as a notch.
  const kind = feature.kind === 'bump' ? 'bump' : 'notch'
  return { value: { key: 'edgeFeature', value: { edgeIndex: place, ...size, kind } } }
}

// --- Works

/** The service has listened to an AI: one line without a name would keep the whole estimate from being stored. */
export function withNamedWorks(proposal: VoiceProposal): VoiceProposal {
  // readWork gives a list of one or none, so flatMap drops the nameless works, and the difference
  // in length shows that some were lost. The proposal passed in is not altered.
  const items = proposal.items.flatMap(readWork)
  const isComplete = items.length === proposal.items.length
  const warnings = isComplete ? proposal.warnings : [...proposal.warnings, TEXT.unnamedWorks]
  return { ...proposal, items, warnings }
}

/**
 * Trusts no field of the entry. A quantity that is no number becomes 0, which readItem refuses, so
 * the employee has to fill it in; an unreadable price becomes null, which means no price.
 */
function readWork(work: unknown): VoiceItem[] {
  const { label, unit, quantity, unitPriceKopecks, catalogMatched } = fieldsOf(work)
  if (typeof label !== 'string' || !label.trim()) return []
  return [
    {
      label: label.trim(),
      unit: typeof unit === 'string' ? unit.trim() : '',
      quantity: isNumber(quantity) ? quantity : 0,
      unitPriceKopecks: isNumber(unitPriceKopecks) ? unitPriceKopecks : null,
      catalogMatched: catalogMatched === true,
    },
  ]
}

export function readItem(
  item: VoiceItem,
  typed: { quantity: string; price: string },
  room: EstimateRoom,
): Checked<VoiceChange> {
  const { label } = item
  // The comma becomes a point. Just the first one is replaced, so «1,2,3» ends as NaN and is
  // refused.
  const quantity = Number(plainNumber(typed.quantity).replace(',', '.'))
  const hundredths = quantity * 100
  // Allows for binary fractions: 0.07 * 100 is slightly over 7 and still counts as whole. 1.005
  // gives about 100.5, half a unit off, and does not.
  const isWhole = Math.abs(hundredths - Math.round(hundredths)) <= 1e-8
  // Written as a negation so that NaN, for which each comparison is false, is refused too.
  if (!(quantity > 0 && quantity <= MAX_QUANTITY && isWhole))
    return { error: TEXT.badQuantity(label) }
  const unitPriceKopecks = typed.price.trim() ? rublesToKopecks(plainNumber(typed.price)) : null
  // Null is right when the field was left empty, and then the line has no price. Null from a text
  // such as «сто» is a refusal.
  const isPrice =
    unitPriceKopecks === null
      ? typed.price.trim() === ''
      : isWithin(unitPriceKopecks, { min: 0, max: MAX_PRICE_KOPECKS })
  if (!isPrice) return { error: TEXT.badPrice(label) }
  if (hasLine(room, label)) return { error: TEXT.lineExists(label) }
  // Label, unit and `catalogMatched` stay as proposed; the two numbers are the employee's.
  return { value: { key: 'item', value: { ...item, quantity, unitPriceKopecks } } }
}

/**
 * Compares labels exactly, capitals and spaces included: «брус» is no twin of «Брус».
 */
export const hasLine = ({ items }: EstimateRoom, label: string) =>
  items.some((item) => item.label === label)

// --- Numbers

/** An empty field reads as 0, and what is no number as NaN, which no limits let through. */
export const parseMetersToMm = (text: string) =>
  metersToMm(Number(plainNumber(text, ['м']).replace(',', '.')))

/**
 * Both ends are included. NaN fails both comparisons, so text that is no number needs no check of
 * its own.
 */
const isWithin = (value: number, { min, max }: { min: number; max: number }) =>
  value >= min && value <= max
