// The shape forms of a room card: circle, niches, notches and arcs typed in numbers. What a form asks
// for is worked out first; a refused form leaves the room, its history and the fields as they were.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import {
  applyCornerNotch,
  applyEdgeArc,
  applyEdgeFeature,
  contourOutline,
  MIN_EDGE_MM,
  metersToMm,
  uniqueIdPrefix,
  validateContour,
} from '../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../core/measurement-plan/types.ts'
import { drawableVertices } from '../../../core/plan-drawing.ts'
import { sentenceOf } from '../../../widgets/failures.ts'
import { lenInput, parseLenMm, parseLenOrZero } from '../lengths.ts'
import { replaceContour } from './changed-shape.ts'
import { clearRefusal, type Refusal, showRefusal } from './refusals.ts'
import type { RoomDom } from './room-dom.ts'
import { announceShape } from './scheme.ts'

const TEXT = {
  chooseArcWall: 'Выберите прямую стену для дуги.',
  badArcOffset: 'Отступ дуги от угла — число 0 или больше.',
  badChord: 'Хорда дуги — число больше нуля (или оставьте пустой — вся стена).',
  noRoomForArc: 'Дуга не помещается на этой стене — проверьте отступ и хорду.',
  badSagitta: 'Введите стрелу дуги числом больше нуля (или нажмите «Полукруг»).',
  arcFailed: 'Не удалось добавить дугу.',
  chooseWall: 'Выберите стену.',
  badFeatureSize: {
    bump: 'Введите длину и ширину выступа числом больше нуля.',
    notch: 'Введите длину и ширину выреза числом больше нуля.',
  },
  featureFailed: {
    bump: 'Не удалось добавить выступ.',
    notch: 'Не удалось добавить вырез.',
  },
  bumpInCorner: 'Выступ сразу в обе стороны угла невозможен геометрически — выберите «На стене».',
  chooseCorner: 'Выберите угол.',
  badCornerLengths: 'Введите обе длины числом больше нуля.',
  chooseContourCorner: 'Выберите угол контура.',
  badNotchLengths: 'Введите оба отступа выреза числом больше нуля (можно через запятую).',
  chooseSide: 'Выберите сторону контура.',
  badSideOffset: 'Введите отступ от начала стороны (0 или больше).',
  badSideSize: 'Введите ширину и глубину ниши/выступа числом больше нуля.',
  sideFailed: 'Не удалось добавить нишу/выступ.',
}

/** The contour that a form asks for, or what is wrong with the form. */
export type ContourPlan = { vertices: ContourVertex[]; error?: undefined } | Refusal

/**
 * The shared last step of the forms that add something to the contour. Planning has changed
 * nothing so far, so returning on a refusal is enough to leave the room as it was, and the typed
 * numbers stay to be corrected.
 */
function carryOut(room: EstimateRoom, plan: ContourPlan, inputs: HTMLInputElement[]) {
  if (plan.error !== undefined) {
    showRefusal(plan)
    return
  }
  clearRefusal()
  // The contour is replaced before the measurement is read below, because the validation error
  // wanted there belongs to the new contour.
  replaceContour(room, plan.vertices)
  for (const input of inputs) input.value = ''
  // Such a contour is kept, but the plan that says what is wrong with it may stand a screen above.
  const { validationError: error } = room.measurement
  // The message is placed by the first input, so callers must pass at least one and choose which
  // comes first. The new figures are announced only for a contour without an error.
  if (error) showRefusal({ error, near: inputs[0] })
  else announceShape(room)
}

/**
 * The geometry functions refuse by throwing. The failure is turned into the same kind of refusal
 * that the field checks return, so carryOut has a single way to handle both.
 */
function tryEdit(edit: () => ContourVertex[], fallback: string, near: HTMLElement): ContourPlan {
  try {
    return { vertices: edit() }
  } catch (failure) {
    return { error: sentenceOf(failure, fallback), near }
  }
}

// --- Whole rooms

/** Offers the room's extent as length and width; the next edit of either builds a new rectangle. */
export function unlockRectangleInputs(room: EstimateRoom, dom: RoomDom): void {
  const outline = contourOutline(drawableVertices(room.measurement.vertices))
  // Rounds to whole millimetres and then converts to metres: from −1200 to 4000 is 5200 mm,
  // offered as 5.2. It needs at least one point, since the maximum of an empty list is minus
  // infinity.
  const spanM = (mms: number[]) => Math.round(Math.max(...mms) - Math.min(...mms)) / 1000
  // Setting a value from code fires no input event, so filling the fields does not yet touch the
  // room.
  dom.lengthInput.value = lenInput(spanM(outline.map(({ xMm }) => xMm)))
  dom.widthInput.value = lenInput(spanM(outline.map(({ yMm }) => yMm)))
  dom.lengthInput.disabled = dom.widthInput.disabled = false
  dom.rectDimsHint.hidden = true
  // Comes after the fields are enabled, because a disabled input cannot take the focus.
  dom.lengthInput.focus()
}

// --- "+ Ниша/вырез": on a wall, flush with one of its corners, or into a corner

export function addRectangleFeatureAction(room: EstimateRoom, dom: RoomDom): void {
  // Every anchor other than "corner" is planned as a feature on a wall.
  const plan =
    dom.featureAnchorSelect.value === 'corner'
      ? planCornerFeature(room, dom)
      : planWallFeature(room, dom)
  // All four inputs are emptied whichever plan was used, so numbers typed for the other anchor do
  // not linger.
  carryOut(room, plan, [
    dom.featureLengthInput,
    dom.featureWidthInput,
    dom.featureAlongPrevInput,
    dom.featureAlongNextInput,
  ])
}

/**
 * Works out the contour without changing the room or the page. The wall is checked before the
 * sizes, so the user hears about one problem at a time, starting with the choice that the rest
 * depends on.
 */
export function planWallFeature({ measurement }: EstimateRoom, dom: RoomDom): ContourPlan {
  const { vertices } = measurement
  const kind = featureKind(dom.featureKindSelect)
  const { edgeIndex, isFromEnd } = readWallChoice(dom.wallAnchorSelect)
  const lengthMm = parseLenMm(dom.featureLengthInput.value)
  const widthMm = parseLenMm(dom.featureWidthInput.value)
  if (!Number.isInteger(edgeIndex)) return { error: TEXT.chooseWall, field: dom.wallAnchorSelect }
  if (lengthMm === null || widthMm === null) {
    // Points at the first field that cannot be read; when both are wrong, that is the length.
    const field = lengthMm === null ? dom.featureLengthInput : dom.featureWidthInput
    return { error: TEXT.badFeatureSize[kind], field }
  }
  const wallMm = wallLengthMm(vertices, edgeIndex)
  if (wallMm === null) return { error: TEXT.chooseWall, field: dom.wallAnchorSelect }
  // The names shift here: the form's length runs along the wall and becomes the feature's width,
  // and the form's width becomes its depth. From the far end of a 5000 mm wall, a length of 1200
  // starts at 3800. A length greater than the wall starts at 0 and is left for applyEdgeFeature to
  // judge.
  const feature = {
    offsetFromStartMm: isFromEnd ? Math.max(0, wallMm - lengthMm) : 0,
    widthMm: lengthMm,
    depthMm: widthMm,
    kind,
    idPrefix: uniqueIdPrefix(vertices, 'e'),
  }
  const edit = () => applyEdgeFeature(vertices, edgeIndex, feature)
  return tryEdit(edit, TEXT.featureFailed[kind], dom.featureLengthInput)
}

export function planCornerFeature(room: EstimateRoom, dom: RoomDom): ContourPlan {
  // Checked before any number is read, since no sizes could make this combination work.
  if (featureKind(dom.featureKindSelect) === 'bump')
    return { error: TEXT.bumpInCorner, near: dom.featureCornerSelect }
  return planNotch(room, {
    corner: dom.featureCornerSelect,
    alongPrev: dom.featureAlongPrevInput,
    alongNext: dom.featureAlongNextInput,
    chooseCorner: TEXT.chooseCorner,
    badLengths: TEXT.badCornerLengths,
  })
}

// --- The two blocks with one kind of change each

export function addNotchAction(room: EstimateRoom, dom: RoomDom): void {
  // The same plan as for a corner feature, but with this block's own fields and wording.
  const { cornerSelect: corner, alongPrevInput: alongPrev, alongNextInput: alongNext } = dom
  const texts = { chooseCorner: TEXT.chooseContourCorner, badLengths: TEXT.badNotchLengths }
  const plan = planNotch(room, { corner, alongPrev, alongNext, ...texts })
  carryOut(room, plan, [alongPrev, alongNext])
}

/**
 * What differs between the two blocks that cut a corner: their controls and their messages.
 * planNotch needs nothing else from the page.
 */
interface NotchForm {
  corner: HTMLSelectElement
  alongPrev: HTMLInputElement
  alongNext: HTMLInputElement
  chooseCorner: string
  badLengths: string
}

function planNotch({ measurement }: EstimateRoom, form: NotchForm): ContourPlan {
  const { vertices } = measurement
  const cornerIndex = readIndex(form.corner)
  const alongPrevMm = parseLenMm(form.alongPrev.value)
  const alongNextMm = parseLenMm(form.alongNext.value)
  // Catches a value that is not a number. An empty one passes, as Number makes 0 of it, and so
  // stands for the first corner.
  if (!Number.isInteger(cornerIndex)) return { error: form.chooseCorner, field: form.corner }
  if (alongPrevMm === null || alongNextMm === null) {
    const field = alongPrevMm === null ? form.alongPrev : form.alongNext
    return { error: form.badLengths, field }
  }
  const notch = { alongPrevMm, alongNextMm, idPrefix: uniqueIdPrefix(vertices, 'n') }
  const edit = () => applyCornerNotch(vertices, cornerIndex, notch)
  return tryEdit(edit, TEXT.featureFailed.notch, form.alongPrev)
}

export function addEdgeFeatureAction(room: EstimateRoom, dom: RoomDom): void {
  const { edgeOffsetInput, edgeWidthInput, edgeDepthInput } = dom
  carryOut(room, planEdgeFeature(room, dom), [edgeOffsetInput, edgeWidthInput, edgeDepthInput])
}

export function planEdgeFeature({ measurement }: EstimateRoom, dom: RoomDom): ContourPlan {
  const { vertices } = measurement
  const edgeIndex = readIndex(dom.edgeSelect)
  // This reader gives metres, unlike parseLenMm beside it, so the offset is converted when the
  // feature is built: 1.5 becomes 1500.
  const offset = parseLenOrZero(dom.edgeOffsetInput.value)
  const widthMm = parseLenMm(dom.edgeWidthInput.value)
  const depthMm = parseLenMm(dom.edgeDepthInput.value)
  if (!Number.isInteger(edgeIndex)) return { error: TEXT.chooseSide, field: dom.edgeSelect }
  // Compared with null and not tested for truth, because 0 is a valid offset: the feature then
  // begins right at the corner.
  if (offset === null) return { error: TEXT.badSideOffset, field: dom.edgeOffsetInput }
  if (widthMm === null || depthMm === null) {
    const field = widthMm === null ? dom.edgeWidthInput : dom.edgeDepthInput
    return { error: TEXT.badSideSize, field }
  }
  const feature = {
    offsetFromStartMm: metersToMm(offset),
    widthMm,
    depthMm,
    kind: featureKind(dom.edgeKindSelect),
    idPrefix: uniqueIdPrefix(vertices, 'e'),
  }
  const edit = () => applyEdgeFeature(vertices, edgeIndex, feature)
  return tryEdit(edit, TEXT.sideFailed, dom.edgeWidthInput)
}

// --- An arc on a wall, measured on site as a chord and how far the arc stands off it

interface ArcWall {
  /**
   * Also the index of the corner where the wall starts.
   */
  edgeIndex: number
  /** From the wall's start corner towards its end, or back. */
  direction: 'f' | 'b'
  /**
   * Whole millimetres, measured straight from corner to corner.
   */
  edgeLenMm: number
}

/**
 * Null when the index names no wall or when the wall is already an arc. The callers answer both
 * cases with the request to choose a straight wall.
 */
export function arcWallChoice({ measurement }: EstimateRoom, dom: RoomDom): ArcWall | null {
  const { vertices } = measurement
  const { edgeIndex, isFromEnd } = readWallChoice(dom.arcWallSelect)
  const edgeLenMm = wallLengthMm(vertices, edgeIndex)
  if (edgeLenMm === null || vertices[edgeIndex]?.arc) return null
  return { edgeIndex, direction: isFromEnd ? 'b' : 'f', edgeLenMm }
}

interface ArcPlacement {
  /** From the chosen corner to the arc's near end. */
  offsetMm: number
  /**
   * Above zero, and together with the offset no longer than the wall; readArcPlacement returns
   * nothing else.
   */
  chordMm: number
}

/** Null after it has said what is wrong. */
export function arcPlacementMm(dom: RoomDom, edgeLenMm: number): ArcPlacement | null {
  // The reading itself shows no message, so planArc can use it and pass the refusal on. This
  // wrapper is for callers that want it shown at once.
  const placement = readArcPlacement(dom, edgeLenMm)
  if (!('error' in placement)) return placement
  showRefusal(placement)
  return null
}

function readArcPlacement(dom: RoomDom, edgeLenMm: number): ArcPlacement | Refusal {
  const { arcOffsetInput, arcChordInput } = dom
  const offset = parseLenOrZero(arcOffsetInput.value)
  if (offset === null) return { error: TEXT.badArcOffset, field: arcOffsetInput }
  const offsetMm = metersToMm(offset)
  // An unreadable chord and a blank one both give null, so blankness is noted separately: it is a
  // valid request for the rest of the wall, while unreadable text is refused.
  const isWholeWall = arcChordInput.value.trim() === ''
  const typedMm = parseLenMm(arcChordInput.value)
  if (!isWholeWall && typedMm === null) return { error: TEXT.badChord, field: arcChordInput }
  // A blank chord takes what the offset leaves: 3500 on a 4000 mm wall with an offset of 500. An
  // offset of 4000 leaves 0, which the next check refuses.
  const chordMm = typedMm ?? edgeLenMm - offsetMm
  if (chordMm <= 0 || offsetMm + chordMm > edgeLenMm)
    return { error: TEXT.noRoomForArc, near: arcChordInput }
  return { offsetMm, chordMm }
}

/** Half the chord is the sagitta of a semicircle. */
export function fillSemicircleSagitta(room: EstimateRoom, dom: RoomDom): void {
  // The sagitta depends on the wall and the placement, so both must be valid first. This only
  // fills in a field; the contour does not change until the arc is added.
  const wall = arcWallChoice(room, dom)
  if (!wall) {
    showRefusal({ error: TEXT.chooseArcWall, field: dom.arcWallSelect })
    return
  }
  const placement = arcPlacementMm(dom, wall.edgeLenMm)
  if (!placement) return
  clearRefusal()
  // Half the chord goes in as metres, rounded to the millimetre: 1800 gives 0.9.
  dom.arcSagittaInput.value = lenInput(Math.round(placement.chordMm / 2) / 1000)
}

export function addArcAction(room: EstimateRoom, dom: RoomDom): void {
  const { arcOffsetInput, arcChordInput, arcSagittaInput } = dom
  carryOut(room, planArc(room, dom), [arcOffsetInput, arcChordInput, arcSagittaInput])
}

export function planArc(room: EstimateRoom, dom: RoomDom): ContourPlan {
  const { vertices } = room.measurement
  const wall = arcWallChoice(room, dom)
  if (!wall) return { error: TEXT.chooseArcWall, field: dom.arcWallSelect }
  // Needs the wall's length, so it cannot run before the wall is known. The sagitta comes last,
  // which matches the order of the fields and of the possible complaints.
  const placement = readArcPlacement(dom, wall.edgeLenMm)
  if ('error' in placement) return placement
  const sagittaMm = parseLenMm(dom.arcSagittaInput.value)
  if (sagittaMm === null) return { error: TEXT.badSagitta, field: dom.arcSagittaInput }

  const { offsetMm, chordMm } = placement
  // The geometry counts from the wall's start, so an offset typed from the far corner is mirrored.
  // On a 5000 mm wall, an offset of 500 and a chord of 1800 start at 2700 and end at 4500, leaving
  // the 500 asked for.
  const bend = {
    offsetFromStartMm: wall.direction === 'b' ? wall.edgeLenMm - offsetMm - chordMm : offsetMm,
    chordMm,
    sagittaMm,
    side: dom.arcSideSelect.value === 'in' ? ('in' as const) : ('out' as const),
    idPrefix: uniqueIdPrefix(vertices, 'r'),
  }
  const edit = () => applyEdgeArc(vertices, wall.edgeIndex, bend)
  // If the edit fails, a chord below the minimum edge is the likelier cause and gets the message;
  // otherwise it goes by the sagitta.
  const near = chordMm < MIN_EDGE_MM ? dom.arcChordInput : dom.arcSagittaInput
  const plan = tryEdit(edit, TEXT.arcFailed, near)
  if (plan.error !== undefined) return plan
  // An arc through another wall is a slip of the input, and no draft worth keeping.
  const check = validateContour(plan.vertices)
  // The other forms let a contour with an error through to carryOut, which keeps it and reports
  // the fault. Here it is refused beforehand, so the room stays as it was.
  return check.ok ? plan : { error: check.error, near: dom.arcSagittaInput }
}

// --- Reading the fields

const readIndex = (select: HTMLSelectElement) => Number(select.value)

/** An empty list stands for the first wall: the geometry then says why that one does not do. */
function readWallChoice({ value }: HTMLSelectElement) {
  // The value is an index and a sense: "2:b" is wall 2 counted from its end. Any other sense, or
  // none, means from the start.
  const [index, sense] = value.split(':')
  return { edgeIndex: Number(index), isFromEnd: sense === 'b' }
}

/**
 * Anything that is not "bump" counts as a notch.
 */
const featureKind = ({ value }: HTMLSelectElement): 'bump' | 'notch' =>
  value === 'bump' ? 'bump' : 'notch'

/**
 * The last wall ends at the first corner, hence the remainder: with four corners, wall 3 runs from
 * 3 to 0. An index without a corner gives null. For a wall that is an arc this is the chord, not
 * the length along the curve.
 */
function wallLengthMm(vertices: readonly ContourVertex[], edgeIndex: number): number | null {
  const from = vertices[edgeIndex]
  const to = vertices[(edgeIndex + 1) % vertices.length]
  return from && to ? Math.round(Math.hypot(to.xMm - from.xMm, to.yMm - from.yMm)) : null
}
