// What the corner form asks for, and what the room would become. Nothing here changes the room.

import { contourPreviewSvg } from '../../../../core/drawn-plan/screen.ts'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import {
  applyContourOperation,
  cutoutsTotals,
  validateCutouts,
} from '../../../../core/measurement-plan/index.ts'
import type {
  ContourOperation,
  ContourOperationAnswer,
  ContourVertex,
  MeasurementSummary,
} from '../../../../core/measurement-plan/types.ts'
import { plainNumber } from '../../../../core/typed-number.ts'
import { escapeXml } from '../../../../widgets/dom.ts'
import { setHtml } from '../../../../widgets/parts.ts'
import {
  formatSignedDelta,
  meters,
  parseDecimal,
  parseLenMm,
  squareMeters,
} from '../../numbers/lengths.ts'

const TEXT = {
  noWall: 'Выберите стену.',
  noDistance: 'Введите расстояние от угла.',
  noCorner: 'Выберите угол.',
  noRadius: 'Введите радиус.',
  noLegAndAngle: 'Введите катет и угол среза.',
  noLegs: 'Введите оба катета.',
  previewComes: 'Предпросмотр появится здесь.',
  unchanged: 'Контур не изменён.',
  dashes: 'Пунктир — как сейчас.',
  mendCutout: 'Поправьте вырез в блоке «+ Вырезы».',
}

export type CornerMode = 'chamfer' | 'fillet' | 'remove' | 'point'

/**
 * The fields are read as raw strings at every preview. Only mode and chamferBy live outside the
 * DOM, because they are picked with buttons; whoever changes them has to redraw the form.
 */
export interface CornerOperationForm {
  mode: CornerMode
  chamferBy: 'legs' | 'angle'
  cornerSelect: HTMLSelectElement
  alongPrevInput: HTMLInputElement
  alongNextInput: HTMLInputElement
  legInput: HTMLInputElement
  legSideSelect: HTMLSelectElement
  angleInput: HTMLInputElement
  radiusInput: HTMLInputElement
  pointWallSelect: HTMLSelectElement
  pointDistanceInput: HTMLInputElement
  preview: HTMLElement
  applyButton: HTMLButtonElement
  refresh(): void
}

/** The operation, or what is still missing for it. */
type CornerRequest =
  { operation: ContourOperation; pending?: undefined } | { pending: string; operation?: undefined }

/**
 * Checks run from the general to the particular, and the first gap decides the hint. Only presence
 * and readability are settled here; whether the sizes fit the walls is left to
 * applyContourOperation.
 */
export function cornerOperationFromInputs(
  { measurement }: EstimateRoom,
  ui: CornerOperationForm,
): CornerRequest {
  // Adding a point works on a wall, so it must branch off before the corner is demanded.
  if (ui.mode === 'point') return pointRequest(measurement.vertices, ui)
  const cornerIndex = indexOf(ui.cornerSelect.value, measurement.vertices)
  if (cornerIndex === null) return { pending: TEXT.noCorner }
  if (ui.mode === 'remove') return { operation: { type: 'remove-corner', cornerIndex } }
  if (ui.mode === 'fillet') {
    const radiusMm = parseLenMm(ui.radiusInput.value)
    if (radiusMm === null) return { pending: TEXT.noRadius }
    return { operation: { type: 'fillet', cornerIndex, radiusMm } }
  }
  return ui.chamferBy === 'angle'
    ? chamferByAngleRequest(cornerIndex, ui)
    : chamferByLegsRequest(cornerIndex, ui)
}

function pointRequest(vertices: ContourVertex[], ui: CornerOperationForm): CornerRequest {
  // '0:b' gives edge 0 measured from its far end, '0:f' the same edge from its start. An unchosen
  // wall is '', which splits into one empty piece and ends as the "choose a wall" hint.
  const [index = '', sense] = ui.pointWallSelect.value.split(':')
  const edgeIndex = indexOf(index, vertices)
  if (edgeIndex === null) return { pending: TEXT.noWall }
  const distanceMm = parseLenMm(ui.pointDistanceInput.value)
  if (distanceMm === null) return { pending: TEXT.noDistance }
  return { operation: { type: 'add-point', edgeIndex, distanceMm, fromEnd: sense === 'b' } }
}

function chamferByAngleRequest(cornerIndex: number, ui: CornerOperationForm): CornerRequest {
  const legMm = parseLenMm(ui.legInput.value)
  // An angle is no length, so it goes through parseDecimal and is untouched by the unit that
  // lengths are typed in.
  const angleDeg = parseDecimal(plainNumber(ui.angleInput.value, ['°']))
  if (legMm === null || angleDeg === null) return { pending: TEXT.noLegAndAngle }
  // Whatever is not 'next', an empty select included, counts as the previous wall.
  const legSide = ui.legSideSelect.value === 'next' ? 'next' : 'prev'
  return { operation: { type: 'chamfer-angle', cornerIndex, legMm, legSide, angleDeg } }
}

function chamferByLegsRequest(cornerIndex: number, ui: CornerOperationForm): CornerRequest {
  const alongPrevMm = parseLenMm(ui.alongPrevInput.value)
  const alongNextMm = parseLenMm(ui.alongNextInput.value)
  // One leg alone is not enough: the hint stays until both can be read.
  if (alongPrevMm === null || alongNextMm === null) return { pending: TEXT.noLegs }
  return { operation: { type: 'chamfer', cornerIndex, alongPrevMm, alongNextMm } }
}

/** Shows the room before and after; answers the new contour only when it may be applied. */
export function renderCornerOperationPreview(
  room: EstimateRoom,
  ui: CornerOperationForm,
): Extract<ContourOperationAnswer, { ok: true }> | null {
  const { html, answer } = cornerPreview(room, cornerOperationFromInputs(room, ui))
  // Button and answer are set from the same result, so the button is enabled only while there is a
  // contour to apply.
  ui.applyButton.disabled = answer === null
  setHtml(ui.preview, html)
  return answer
}

/**
 * Pure: it returns html and answer and touches no element, which lets the tests call it directly.
 * There are three outcomes, a hint, a refusal and a drawing with figures, and only the last
 * carries an answer.
 */
export function cornerPreview({ measurement }: EstimateRoom, request: CornerRequest) {
  // Pending texts come from the constants above and go into the markup unescaped; a text that
  // quotes typed input would have to pass through escapeXml first.
  if (request.pending !== undefined)
    return { html: `<p class="hint">${request.pending} ${TEXT.previewComes}</p>`, answer: null }
  const answer = applyContourOperation(measurement.vertices, request.operation)
  if (!answer.ok) {
    const text = escapeXml(`${answer.error} ${TEXT.unchanged}`)
    return { html: `<p class="estimate-error" role="alert">${text}</p>`, answer: null }
  }
  // Both contours are passed, so that the present outline can be drawn dashed against the new one.
  const drawing = contourPreviewSvg(measurement.vertices, answer.vertices, measurement.cutouts)
  const html = `<div class="estimate-scheme-svg estimate-corner-preview-svg">${drawing}</div>${figuresHtml(measurement, answer)}`
  return { html, answer }
}

function figuresHtml(
  { calculated, cutouts = [] }: EstimateRoom['measurement'],
  { vertices, summary }: { vertices: ContourVertex[]; summary: MeasurementSummary },
): string {
  // The summary measures the bare contour. Cut-outs are taken off here, so that the figure can be
  // compared with the room's calculated area, which is already net of them.
  const areaMm2 = summary.areaMm2 - cutoutsTotals(cutouts).areaMm2
  const { perimeterMm, arcLengthMm } = summary
  // unit turns millimetres into what is shown: 1e6 for m², 1000 for m. A perimeter going from
  // 18000 to 17800 gives (−200) / 1000 = −0.20. A room without calculated figures has nothing to
  // compare with, and the bracket is dropped.
  const change = (now: number, before: number | undefined, unit: number) =>
    before === undefined ? '' : ` (${formatSignedDelta((now - before) / unit, 2)})`
  const arcs = calculated && arcLengthMm > 0 ? `, из них дуги ${meters(arcLengthMm)} м` : ''
  const text =
    `Станет: площадь <b>${squareMeters(areaMm2)}</b> м²${change(areaMm2, calculated?.areaMm2, 1e6)}, ` +
    `периметр <b>${meters(perimeterMm)}</b> м${change(perimeterMm, calculated?.perimeterMm, 1000)}${arcs}. ${TEXT.dashes}`
  // The present cut-outs are tested against the new contour. A misfit adds only a warning;
  // cornerPreview still returns the answer, so the operation can be applied and the cut-out mended
  // afterwards.
  const holes = validateCutouts(vertices, cutouts)
  const warning = holes.ok
    ? ''
    : `<p class="estimate-scheme-error">⚠ После этого: ${escapeXml(holes.error)} ${TEXT.mendCutout}</p>`
  return `<p class="estimate-scheme-totals">${text}</p>${warning}`
}

/** The position of an existing vertex, or null. */
function indexOf(value: string, vertices: ContourVertex[]): number | null {
  // Number('') is 0 and would silently pick the first vertex, so an empty value is made NaN.
  // Looking up NaN, or 7 in a room of four corners, finds no vertex and gives null.
  const index = value === '' ? Number.NaN : Number(value)
  return vertices[index] ? index : null
}
