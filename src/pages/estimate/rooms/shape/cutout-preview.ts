// What the cut-out form asks for, and what the room would become with it. A cut-out that does not fit
// is shown but never handed on, and nothing here changes the room.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import {
  cutoutAreaMm2,
  cutoutCenterFromWalls,
  cutoutPerimeterMm,
  cutoutSizeLabel,
  evaluateMeasurementGeometry,
  MAX_CUTOUT_LABEL_LENGTH,
  MAX_CUTOUTS,
  metersToMm,
  wallDirectionDeg,
} from '../../../../core/measurement-plan/index.ts'
import type {
  CalculatedFigures,
  Cutout,
  CutoutShape,
} from '../../../../core/measurement-plan/types.ts'
import { localId } from '../../../../data/ids.ts'
import { $, escapeXml } from '../../../../widgets/dom.ts'
import { sentenceOf } from '../../../../widgets/failures.ts'
import { getLengthUnit } from '../../../../widgets/length-unit.ts'
import { setHtml } from '../../../../widgets/parts.ts'
import { fitPlanLabels } from '../../../../widgets/plan-labels.ts'
import {
  formatSignedDelta,
  meters,
  parseLenMm,
  parseLenOrZero,
  squareMeters,
} from '../../numbers/lengths.ts'
import { schemeSvg } from '../plan-svg.ts'

/**
 * newCutoutId cuts every new id down to this length before it looks for duplicates.
 */
const MAX_ID_LENGTH = 40

const TEXT = {
  tooMany: `В помещении уже ${MAX_CUTOUTS} вырезов — больше нельзя.`,
  noDiameter: 'Введите диаметр.',
  noSize: 'Введите ширину и глубину.',
  noWalls: 'Выберите две стены.',
  noDistances: 'Введите отступы от обеих стен.',
  notPlaced: 'Не удалось поставить вырез.',
  previewComes: 'Предпросмотр появится здесь.',
  mendSizes: ' — поправьте размеры или отступы.',
  dashes: 'Пунктир — этот вырез.',
}

/**
 * shape and the three edit fields are state kept beside the DOM. They belong together: the
 * snapshot and the first wall mean something only while editingId names a cut-out of the room.
 */
export interface CutoutForm {
  shape: CutoutShape
  /** The cut-out being changed, or null while a new one is typed. */
  editingId: string | null
  /** The geometry fields as they were when the change began. */
  editSnapshot: string | null
  /** The first wall as it was chosen when the change began. */
  editWall1: string | null
  labelInput: HTMLInputElement
  diameterInput: HTMLInputElement
  widthInput: HTMLInputElement
  depthInput: HTMLInputElement
  wall1Select: HTMLSelectElement
  distance1Input: HTMLInputElement
  wall2Select: HTMLSelectElement
  distance2Input: HTMLInputElement
  preview: HTMLElement
  applyButton: HTMLButtonElement
  refresh(): void
}

/** The cut-out as it would be stored and the room's whole list with it; else what is in the way. */
type CutoutProposal =
  | { cutout: Cutout; list: Cutout[]; index: number; pending?: undefined; error?: undefined }
  | { pending: string; error?: undefined }
  | { error: string; pending?: undefined }

/**
 * Builds the proposal without touching the room. The order of checks decides which message is
 * seen: an unchanged geometry first, then the limit, then size, walls and distances in
 * placeCutout.
 */
export function cutoutFromInputs(room: EstimateRoom, ui: CutoutForm): CutoutProposal {
  const cutouts = room.measurement.cutouts ?? []
  // While a new one is typed, editingId is null and matches no id. The index is then −1, edited is
  // undefined, and the cut-out counts as new; so does an id that has left the list.
  const index = cutouts.findIndex(({ id }) => id === ui.editingId)
  const edited = cutouts[index]
  // Spaces are trimmed before the length is limited, so they do not use up the room for the name.
  const label = ui.labelInput.value.trim().slice(0, MAX_CUTOUT_LABEL_LENGTH)
  // A new name alone moves nothing, even when the walls were changed since.
  if (edited && cutoutGeometryInputs(ui) === ui.editSnapshot) {
    const cutout = { ...edited, label }
    // with() returns a new array, so the list stored in the room stays as it is until the proposal
    // is applied.
    return { cutout, list: cutouts.with(index, cutout), index }
  }
  // Changing an existing cut-out does not lengthen the list, so the limit holds only for new ones.
  if (!edited && cutouts.length >= MAX_CUTOUTS) return { pending: TEXT.tooMany }
  const placed = placeCutout(room, ui, edited)
  // A placed cut-out has neither key, so their presence alone tells the outcomes apart.
  if ('pending' in placed || 'error' in placed) return placed
  // A changed cut-out keeps its id, and a new one gets an id that is not yet used in this room.
  const cutout = { id: edited?.id ?? newCutoutId(room), label, ...placed }
  return edited
    ? { cutout, list: cutouts.with(index, cutout), index }
    : { cutout, list: [...cutouts, cutout], index: cutouts.length }
}

type PlacedCutout = Omit<Cutout, 'id' | 'label'>

function placeCutout(
  { measurement }: EstimateRoom,
  ui: CutoutForm,
  edited: Cutout | undefined,
): PlacedCutout | { pending: string } | { error: string } {
  const { vertices } = measurement
  const { shape } = ui
  const size = readSize(ui)
  if ('pending' in size) return size
  // An empty select would become 0, the first wall, so it is turned into NaN and finds no vertex.
  const walls = [ui.wall1Select, ui.wall2Select].map(({ value }) => Number(value || Number.NaN))
  const [wall1 = Number.NaN, wall2 = Number.NaN] = walls
  // A wall is remembered by the id of its first vertex. Indexes without a vertex drop out, so
  // fewer than two ids means that a choice is missing. The same wall chosen twice passes here and
  // is refused further down, when the centre is worked out.
  const anchorEdgeIds = walls.flatMap((edgeIndex) => vertices[edgeIndex]?.id ?? [])
  if (anchorEdgeIds.length < 2) return { pending: TEXT.noWalls }
  const [distance1, distance2] = [ui.distance1Input, ui.distance2Input].map(readDistanceMm)
  // The loose comparison covers null from an unreadable field as well as the undefined that the
  // types allow for array items. A distance of 0 passes.
  if (distance1 == null || distance2 == null) return { pending: TEXT.noDistances }

  // A box keeps its own turn only while its shape and first wall are those it had when the change
  // began. A box at 12.34° that gets another depth stays at 12.34°; moved to another first wall,
  // it takes that wall's direction.
  const keepsTurn = edited?.shape === shape && ui.wall1Select.value === ui.editWall1
  const turn = keepsTurn ? (edited.rotationDeg ?? 0) : wallDirectionDeg(vertices, wall1)
  // The turn of a circle cannot be seen, so it is stored as 0 whatever the wall.
  const form = { shape, ...size, rotationDeg: shape === 'circle' ? 0 : turn }
  try {
    // The turn must be settled before this call, since the form handed over includes it. Walls
    // that give no meeting point, such as parallel ones, throw, and the catch turns the failure
    // into a sentence for the form.
    const center = cutoutCenterFromWalls(vertices, form, [
      { edgeIndex: wall1, distanceMm: distance1 },
      { edgeIndex: wall2, distanceMm: distance2 },
    ])
    return { ...form, ...center, anchorEdgeIds }
  } catch (failure) {
    return { error: sentenceOf(failure, TEXT.notPlaced) }
  }
}

function readSize(ui: CutoutForm): Pick<Cutout, 'widthMm' | 'heightMm'> | { pending: string } {
  const isCircle = ui.shape === 'circle'
  const widthMm = parseLenMm((isCircle ? ui.diameterInput : ui.widthInput).value)
  // A circle is stored with equal width and height, so a diameter of 10 cm becomes 100 by 100 mm
  // and the depth field is not read.
  const heightMm = isCircle ? widthMm : parseLenMm(ui.depthInput.value)
  if (widthMm === null || heightMm === null)
    return { pending: isCircle ? TEXT.noDiameter : TEXT.noSize }
  return { widthMm, heightMm }
}

/** A written 0 is a distance, an empty field is none. */
function readDistanceMm({ value }: HTMLInputElement): number | null {
  // The empty field has to be caught before parsing, so that it cannot pass for a distance of 0.
  // The parsed value is in metres: 20 cm is 0.2 and becomes 200 mm.
  const distance = value.trim() === '' ? null : parseLenOrZero(value)
  return distance === null ? null : metersToMm(distance)
}

/** One text for all that decides about size and place; only the name is left out. */
export const cutoutGeometryInputs = (ui: CutoutForm): string =>
  JSON.stringify([
    ui.shape,
    ui.diameterInput.value,
    ui.widthInput.value,
    ui.depthInput.value,
    ui.wall1Select.value,
    ui.wall2Select.value,
    ui.distance1Input.value,
    ui.distance2Input.value,
  ])

export function newCutoutId({ measurement }: EstimateRoom): string {
  let id: string
  // The id is shortened inside the loop, before the comparison, because two long ids could become
  // equal only through the cut. The loop repeats until no cut-out of the room has the id.
  do id = localId('cut').slice(0, MAX_ID_LENGTH)
  while (measurement.cutouts?.some((cutout) => cutout.id === id))
  return id
}

/** Shows the room with the proposal; answers the new list only when it may be stored. */
export function renderCutoutPreview(room: EstimateRoom, ui: CutoutForm): { list: Cutout[] } | null {
  const { html, list } = cutoutPreview(room, cutoutFromInputs(room, ui), ui.editingId !== null)
  // The button follows the list, so only a proposal that fits can be applied.
  ui.applyButton.disabled = list === null
  setHtml(ui.preview, html)
  // Label fitting works on the drawn svg, so it has to come after setHtml. A hint or an error
  // about the walls brings no drawing, and the step is skipped.
  const plan = $<SVGSVGElement>('svg', ui.preview)
  if (plan) fitPlanLabels(plan)
  return list && { list }
}

/**
 * Turns a proposal into markup plus the list that may be stored. isEdit changes only the wording
 * of a refusal, not the outcome.
 */
export function cutoutPreview(
  { measurement }: EstimateRoom,
  proposal: CutoutProposal,
  isEdit: boolean,
): { html: string; list: Cutout[] | null } {
  const notStored = `Вырез не ${isEdit ? 'сохранён' : 'добавлен'}`
  if (proposal.pending !== undefined)
    return { html: `<p class="hint">${proposal.pending} ${TEXT.previewComes}</p>`, list: null }
  if (proposal.error !== undefined)
    return { html: alertHtml(`${proposal.error} ${notStored}.`), list: null }
  const { vertices } = measurement
  const { cutout, list, index } = proposal
  // Drawn before the fit is judged, so that a cut-out standing outside can be seen next to the
  // message about it. The index tells the drawing which one to single out.
  const drawing = schemeSvg(vertices, [], list, index)
  const html = `<div class="estimate-scheme-svg">${drawing}</div>`
  // The whole list is judged against the contour, not the proposed cut-out alone. Without
  // calculated figures the list is withheld.
  const { cutoutsError, calculated } = evaluateMeasurementGeometry(vertices, list)
  if (!calculated)
    return { html: html + alertHtml(`${cutoutsError} ${notStored}${TEXT.mendSizes}`), list: null }
  return { html: html + figuresHtml(cutout, calculated, measurement.calculated), list }
}

function figuresHtml(
  cutout: Cutout,
  { areaMm2, cutoutPerimeterMm: allMm = 0 }: CalculatedFigures,
  present: CalculatedFigures | null,
): string {
  const size = cutoutSizeLabel(cutout, getLengthUnit())
  // Three decimals, because cut-outs are small: a pipe of 10 cm covers about 0.00785 m², shown as
  // 0.008, where two decimals would round it up to 0.01.
  const area = (cutoutAreaMm2(cutout) / 1e6).toFixed(3)
  // Compared with the room as it is now, in m²: 11.92 − 12.00 gives −0.08. A room without present
  // figures shows no change. While a cut-out is being edited, its old area is already in the
  // present figure, so only the difference appears.
  const change = present ? ` (${formatSignedDelta((areaMm2 - present.areaMm2) / 1e6, 2)})` : ''
  return [
    `<p class="estimate-scheme-totals">Вырез: ${size}, площадь ${area} м², обход ${meters(cutoutPerimeterMm(cutout))} м.</p>`,
    `<p class="estimate-scheme-totals">Станет: площадь помещения <b>${squareMeters(areaMm2)}</b> м²${change}, обход всех вырезов <b>${meters(allMm)}</b> м. ${TEXT.dashes}</p>`,
  ].join('')
}

/**
 * Escaping is needed because an error may quote the name that was typed for the cut-out.
 */
const alertHtml = (text: string) => `<p class="estimate-error" role="alert">${escapeXml(text)}</p>`
