// The room's settings: whether it counts in the estimate, its ceiling height, what the workshop needs
// and the room's own discount. Each control writes its own field of the room.

import { ROOM_MOUNT_NAMES, ROOM_MOUNT_TYPES } from '../../../core/estimate-model/index.ts'
import type {
  EstimateRoom,
  RoomMountType,
  RoomProduction,
} from '../../../core/estimate-model/types.ts'
import { edgeLabel, HEIGHT_LIMITS_MM } from '../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../core/measurement-plan/types.ts'
import { plainNumber } from '../../../core/typed-number.ts'
import type { Checked } from '../../../core/unknown-values.ts'
import { el, wrapField } from '../../../widgets/dom.ts'
import { getLengthUnit } from '../../../widgets/length-unit.ts'
import { fieldRow, fillSelect, numberField, setCaption } from '../../../widgets/parts.ts'
import { edited } from '../edits.ts'
import { currencyMark, isRoomIncluded } from '../facts.ts'
import { type DiscountMode, discountText, faultOf, typedDiscount } from '../numbers/discount.ts'
import { lenInputMm, lenLabel, parseLenMm } from '../numbers/lengths.ts'
import { canvasOf, discountOf, heightOf, type NumberPlace } from '../numbers/places.ts'
import { faultAt, noteLength, noteTyped, showDoubt, showTyped } from '../numbers/typed.ts'
import { setSaveStatus } from '../status-lines.ts'
import { afterHeightChange } from './shape/changed-shape.ts'
import { rememberFirstEntry } from './shape/choices.ts'

/**
 * Both ends are allowed, and the comparison is made after rounding to whole centimetres.
 */
const CANVAS_LIMITS_CM = { min: 50, max: 1000 }

/**
 * The height bounds are written out in these sentences, while readHeightMm compares with
 * HEIGHT_LIMITS_MM, so a change to one calls for a change to the other.
 */
const TEXT = {
  include: 'Включить в смету',
  excluded:
    'Помещение не входит в итог, печать и версию для клиента. Оно остаётся в заказе — галочку можно вернуть.',
  badHeight: {
    cm: 'Высота потолка должна быть от 150 до 600 см.',
    m: 'Высота потолка должна быть от 1,5 до 6 м.',
  },
  badCanvas: 'Ширина полотна — число сантиметров, например 320.',
  notSet: 'не указано',
}

// --- Whether the room counts

export function createIncludeRow(room: EstimateRoom) {
  const checkbox = el('input', { type: 'checkbox', checked: isRoomIncluded(room) })
  const includeRow = el(
    'label',
    { className: 'estimate-room-include', dataset: { roomPart: 'estimate' } },
    checkbox,
    TEXT.include,
  )
  // The note gets its starting state here. The checkbox handler below writes the room's field and
  // does not touch the note, so whoever holds the returned element keeps it in step.
  const excludedNote = el('p', {
    className: 'estimate-room-excluded-note',
    dataset: { roomPart: 'estimate' },
    textContent: TEXT.excluded,
    hidden: isRoomIncluded(room),
  })
  checkbox.addEventListener('change', () => {
    room.includeInEstimate = checkbox.checked
    edited()
  })
  return { includeRow, excludedNote }
}

// --- Ceiling height

export function createHeightField(room: EstimateRoom): Node {
  const { measurement } = room
  const caption = `${lenLabel('Высота потолка')} (необязательно)`
  const { wrap, input } = numberField(caption, lenInputMm(2750))
  // A function and not a value: the field may be reset long after it was built, and must then show
  // the height stored at that moment, in the unit of that moment.
  const storedText = () => lenInputMm(measurement.heightMm)
  input.value = storedText()
  // Comes before the unit changes: an unfinished length would be read in the new one.
  input.addEventListener('drop-typed', () => {
    input.value = storedText()
  })
  const placeOf = (heightMm: number | null) => heightOf(room, heightMm)
  // The height is stored before afterHeightChange runs, and edited comes last, so both work with
  // the new value.
  onceTyped(input, readHeightMm, { storedText, placeOf }, (heightMm) => {
    measurement.heightMm = heightMm
    afterHeightChange(room)
    edited('text')
  })
  const place = document.createDocumentFragment()
  place.append(wrap)
  showDoubt(heightOf(room), input)
  return place
}

/**
 * A text is judged when its field is left; until then `halfTyped` says that it has not been taken yet. A page that may
 * end first asks with "take-typed" for what is a value already, and leaves the rest alone.
 */
function onceTyped<Value>(
  input: HTMLInputElement,
  read: (typed: string) => Checked<Value>,
  { storedText, placeOf }: { storedText(): string; placeOf(value: Value | null): NumberPlace },
  store: (value: Value) => void,
) {
  // The only place that stores. It returns the refusal, or undefined when the value was taken, and
  // leaves it to the caller whether to say anything about it.
  const take = () => {
    const answer = read(input.value)
    if (answer.error === undefined) store(answer.value)
    return answer.error
  }
  // Typing stores nothing. The mark counts by being present, not by its content, hence the
  // comparison with undefined further down. The text is read here just for the note on the length,
  // and a refused text is passed on as null.
  input.addEventListener('input', () => {
    input.dataset.halfTyped = ''
    noteLength(placeOf(read(input.value).value ?? null), input)
  })
  input.addEventListener('take-typed', () => {
    // Blank text is left alone because the readers take it as null: a field cleared halfway
    // through retyping would otherwise wipe the stored value. A refusal is ignored here, and the
    // text stays for the user to finish.
    if (input.dataset.halfTyped !== undefined && input.value.trim()) take()
  })
  // A refused text is replaced by the stored one, so that the field never keeps showing something
  // the room does not have. The reason goes to the status line.
  input.addEventListener('change', () => {
    const error = take()
    if (error === undefined) return
    setSaveStatus(error)
    input.value = storedText()
  })
  // The mark is removed here and not on "change", because typing something and then restoring the
  // old text ends without a change event.
  input.addEventListener('blur', () => {
    delete input.dataset.halfTyped
  })
}

/** An emptied field means that the height is not known. */
export function readHeightMm(typed: string): Checked<number | null> {
  if (!typed.trim()) return { value: null }
  // Unreadable text becomes 0, which lies below the minimum and so gets the same refusal as a
  // height out of range. In centimetres 275 becomes 2750 and passes; 140 becomes 1400 and does
  // not.
  const heightMm = parseLenMm(typed) ?? 0
  const isPossible = heightMm >= HEIGHT_LIMITS_MM.min && heightMm <= HEIGHT_LIMITS_MM.max
  return isPossible ? { value: heightMm } : { error: TEXT.badHeight[getLengthUnit()] }
}

// --- What the workshop needs for the ceiling sheet

type ProductionKey = 'canvasWidthCm' | 'mount' | 'seamEdgeIndex'

/**
 * All three controls write through setProduction, which replaces the whole record, so no code
 * should hold on to the old object. renderSeamOptions is handed back because the list of sides
 * depends on the contour and has to be rebuilt when that changes.
 */
export function createProductionSection(room: EstimateRoom) {
  const setProduction = <Key extends ProductionKey>(key: Key, value: RoomProduction[Key]) => {
    room.production = changedProduction(room, key, value)
    edited('text')
  }
  const canvas = createCanvasField(room, (widthCm) => setProduction('canvasWidthCm', widthCm))

  const mountSelect = el('select')
  const mounts = ROOM_MOUNT_TYPES.map((value) => ({ value, text: ROOM_MOUNT_NAMES[value] }))
  // The empty entry stands for null in both directions: it is selected when no mount is stored,
  // and choosing it stores null.
  fillSelect(mountSelect, [{ value: '', text: TEXT.notSet }, ...mounts])
  mountSelect.value = room.production?.mount ?? ''
  mountSelect.addEventListener('change', () =>
    setProduction('mount', (mountSelect.value || null) as RoomMountType | null),
  )

  const seamSelect = el('select')
  // The option's value is text, so the first side, "0", counts as chosen; only the empty entry
  // becomes null. Testing the converted number instead would lose that side.
  seamSelect.addEventListener('change', () =>
    setProduction('seamEdgeIndex', seamSelect.value ? Number(seamSelect.value) : null),
  )

  const fields = [canvas.wrap, wrapField('Крепление', mountSelect), wrapField('Швы', seamSelect)]
  // Starts open when the stored canvas width has a fault, which would otherwise be hidden in a
  // closed block.
  const productionSection = el(
    'details',
    {
      className: 'estimate-room-production',
      dataset: { roomPart: 'estimate' },
      open: faultAt(canvasOf(room)) !== undefined,
    },
    el('summary', { textContent: 'Для цеха' }),
    fieldRow(...fields),
  )
  showDoubt(canvasOf(room), canvas.input)
  const renderSeamOptions = () => showSeam(seamSelect, room)
  renderSeamOptions()
  return { productionSection, renderSeamOptions }
}

function createCanvasField(room: EstimateRoom, store: (widthCm: number | null) => void) {
  const { wrap, input } = numberField('Ширина полотна, см', 'например 320')
  input.inputMode = 'numeric'
  input.setAttribute('list', 'canvas-width-options')
  // Both null and 0 appear as an empty field.
  const storedText = () => String(room.production?.canvasWidthCm || '')
  input.value = storedText()
  const placeOf = (widthCm: number | null) => canvasOf(room, widthCm)
  onceTyped(input, readCanvasWidthCm, { storedText, placeOf }, store)
  return { wrap, input }
}

export function readCanvasWidthCm(typed: string): Checked<number | null> {
  const text = plainNumber(typed)
  if (!text) return { value: null }
  // Rounding comes before the limits, so 49,6 becomes 50 and passes while 49,4 is refused. Text
  // that is no number gives NaN, which fails both comparisons and ends in the refusal too.
  const widthCm = Math.round(Number(text.replace(',', '.')))
  const isPossible = widthCm >= CANVAS_LIMITS_CM.min && widthCm <= CANVAS_LIMITS_CM.max
  return isPossible ? { value: widthCm } : { error: TEXT.badCanvas }
}

/** A seam is kept by the id of its side's first corner, so that it follows the side. */
export function changedProduction<Key extends ProductionKey>(
  { production, measurement }: Pick<EstimateRoom, 'production' | 'measurement'>,
  key: Key,
  value: RoomProduction[Key],
): RoomProduction | null {
  const empty = { canvasWidthCm: null, mount: null, seamEdgeIndex: null }
  // Later entries win: blanks first, then what is stored, then the new value. A room without a
  // record thus gets a complete one, and a seam id already stored survives a change of the canvas
  // or mount.
  const changed: RoomProduction = { ...empty, ...production, [key]: value }
  if (key === 'seamEdgeIndex') {
    // Clearing the seam looks up index -1, which finds no corner, so the id is deleted along with
    // the index. Leaving it would let followedSeam bring the cleared seam back.
    const corner = measurement.vertices[changed.seamEdgeIndex ?? -1]
    if (corner) changed.seamEdgeId = corner.id
    else delete changed.seamEdgeId
  }
  return unlessEmpty(changed)
}

/** The seam's side is found by its first corner, as on the service: the screen, the store and the paper agree. */
export function followedSeam(
  production: RoomProduction | null,
  vertices: readonly ContourVertex[],
): RoomProduction | null {
  // Without an id there is nothing to follow, and the record goes back unchanged with its index.
  if (!production?.seamEdgeId) return production
  const { seamEdgeId, ...rest } = production
  const index = vertices.findIndex(({ id }) => id === seamEdgeId)
  // The corner is gone, so index and id are both dropped, while the canvas width and mount stay.
  // If the seam was all there was, the result is null.
  if (index < 0) return unlessEmpty({ ...rest, seamEdgeIndex: null })
  // The same object comes back when nothing moved. If a point is inserted before corner B at index
  // 1, B is found at 2 and a copy carries the new index.
  return index === production.seamEdgeIndex ? production : { ...production, seamEdgeIndex: index }
}

/**
 * Keeps one form for "nothing set": null, never a record full of nulls. The seam id is not looked
 * at, since it has no meaning without an index.
 */
function unlessEmpty(production: RoomProduction): RoomProduction | null {
  const { canvasWidthCm, mount, seamEdgeIndex } = production
  return canvasWidthCm === null && mount === null && seamEdgeIndex === null ? null : production
}

function showSeam(select: HTMLSelectElement, room: EstimateRoom) {
  const { vertices } = room.measurement
  // Showing the list also brings the room's record up to date with the contour. This does not call
  // edited.
  if (room.production) room.production = followedSeam(room.production, vertices)
  // Arcs are left out, but each entry keeps the side's index in the full contour: with an arc at 1
  // the values are 0, 2, 3.
  const sides = vertices.flatMap(({ arc }, index) =>
    arc ? [] : [{ value: String(index), text: `параллельно ${edgeLabel(index, vertices.length)}` }],
  )
  // The options have to exist before the value is set, as a select cannot take a value it has no
  // option for. With no seam the index below becomes the number of corners, which is out of range
  // and selects the empty entry.
  fillSelect(select, [{ value: '', text: TEXT.notSet }, ...sides])
  const index = room.production?.seamEdgeIndex ?? vertices.length
  // A side that has become an arc keeps its seam, but the list has no entry for it.
  select.value = index < vertices.length ? String(index) : ''
}

// --- The room's own discount

const DISCOUNT_TYPES: { value: DiscountMode; text: string }[] = [
  { value: 'none', text: 'без скидки' },
  { value: 'amount', text: 'в валюте сметы' },
  { value: 'percent', text: 'в процентах' },
]

export function createRoomDiscount(room: EstimateRoom) {
  const typeSelect = el('select')
  fillSelect(typeSelect, DISCOUNT_TYPES)
  const { wrap, input } = numberField('Скидка')

  // Draws everything from room.discount, so the room has to be updated before this is called.
  const renderRoomDiscountInputs = () => {
    const type = room.discount?.type ?? 'none'
    typeSelect.value = type
    wrap.hidden = type === 'none'
    setCaption(input, type === 'percent' ? 'Скидка, %' : `Скидка, ${currencyMark()}`)
    input.placeholder = type === 'percent' ? 'например 10' : 'например 1500'
    input.value = discountText(room.discount)
    showTyped(discountOf(room), input)
  }
  // The reverse direction: the fields are written to the room first, and the note is then made
  // from the stored discount and the text as typed.
  const updateRoomDiscountFromUI = () => {
    const type = typeSelect.value as DiscountMode
    room.discount = typedDiscount(type, input.value)
    noteTyped(discountOf(room), input, faultOf(type, input.value))
    edited()
  }
  const firstOf = rememberFirstEntry<string>(typeSelect)
  typeSelect.addEventListener('change', () => {
    // At this point the select already has the new type, while the room and the input still hold
    // the old one; that pair is what gets remembered. The text returns only when the user goes
    // back to the type it was entered for, so 10 percent does not turn into 10 in currency.
    const first = firstOf(room.discount?.type ?? 'none', input.value)
    input.value = first?.entry === typeSelect.value ? first.value : ''
    updateRoomDiscountFromUI()
    renderRoomDiscountInputs()
  })
  // Typing updates the room without redrawing the inputs, because a redraw would write over the
  // text under the cursor.
  input.addEventListener('input', updateRoomDiscountFromUI)
  renderRoomDiscountInputs()

  const fields = [wrapField('Скидка на помещение', typeSelect), wrap]
  const discountBlock = el('div', { className: 'estimate-room-discount' }, ...fields)
  return { discountBlock, roomDiscountValueInput: input }
}
