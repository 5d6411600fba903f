// The scheme panel of a room card: the plan, what it measures, and every warning that keeps the
// estimate incomplete. All of it is markup text, so the PDF and the forms show the same.

import { drawableVertices } from '../../../core/drawn-plan/screen.ts'
import { contourSpan, isTinySpan } from '../../../core/estimate-model/index.ts'
import type { EstimateRoom, RoomMeasurement } from '../../../core/estimate-model/types.ts'
import {
  circleDiameterMm,
  contourEdges,
  cutoutAnchorDistances,
  cutoutName,
  cutoutPerimeterMm,
  cutoutSizeLabel,
  formatLengthLabel,
  vertexLabel,
} from '../../../core/measurement-plan/index.ts'
import type { ContourVertex, Cutout } from '../../../core/measurement-plan/types.ts'
import { roomSchemeDiagonals, type SchemeDiagonal } from '../../../core/room-diagonals.ts'
import { $, escapeXml } from '../../../widgets/dom.ts'
import { getLengthUnit } from '../../../widgets/length-unit.ts'
import { hideNotice, showNotice } from '../../../widgets/notices.ts'
import { hasRoomFeatures, hasStartSizes, isUnmeasuredRoom } from '../facts.ts'
import { lenText, meters, squareMeters } from '../numbers/lengths.ts'
import { schemeSvg } from './plan-svg.ts'

/** A longer room almost always means that sizes were typed in the wrong unit. */
export const OVERSIZE_SIDE_MM = 40_000

const TEXT = {
  unmeasuredHeader: 'Схема · размеры не введены',
  unmeasured:
    'Размеры ещё не введены — укажите длину и ширину, диаметр или нарисуйте контур. Схема появится здесь.',
  unconfirmedHeader: 'Схема · чертёж не подтверждён',
  unconfirmed:
    'Чертёж ещё не подтверждён — откройте его кнопкой «Нарисовать» и подтвердите замер. Схема появится здесь.',
  checkCutouts: 'Схема · проверьте вырезы',
  checkContour: 'Схема · проверьте контур',
  lengthsIn: {
    cm: 'Длины на схеме — в сантиметрах.',
    m: '', // Each length names its unit.
  },
  noAreaForCutouts: 'Площадь не посчитана — вырез не помещается в контур.',
  noArea: 'Площадь и периметр не посчитаны — контур некорректен.',
  badContour: 'Контур некорректен.',
  contourKept:
    'Черновик сохранён; расчёт по контуру временно не обновляется, но уже указанные строки по-прежнему учтены в итоге — смета помечена как незавершённая, пока контур не исправлен.',
  badCutouts: 'Вырезы не сходятся с контуром.',
  mendCutouts:
    'Площадь за вычетом вырезов не посчитана, количество по площади не обновляется, смета помечена как незавершённая. Исправьте или удалите вырез в блоке «+ Вырезы».',
  featuresApart: 'Уровни потолка, проёмы и препятствия этого помещения не сходятся с контуром: ',
  badFeatures: 'Не согласованы с контуром помещения.',
  featuresKept:
    'Данные сохранены и не изменены, на смету это не влияет; 3D по этому помещению не построится, пока не исправлено.',
  unitHint: {
    cm: 'Размеры вводятся в сантиметрах: 5,2 м — это 520, а не 5200.',
    m: 'Размеры вводятся в метрах: 5,2 м — это 5.2.',
  },
  tinyHint: {
    cm: 'Размеры вводятся в сантиметрах: 5,2 м — это 520, а не 5,2.',
    m: 'Размеры вводятся в метрах: 5,2 м — это 5.2.',
  },
  tinyKeepsDraft: 'Пока размеры такие, итог считается неполным.',
  tooLongFor3d: '3D-проект для помещения больше 40 м не строится.',
  points: 'Координаты точек',
}

/** Replaces the panel's content and the heading of the block around it. */
export function renderRoomSchemeInto(panel: HTMLElement, room: EstimateRoom): void {
  // The heading belongs to the block around the panel, so only its text is changed; the element
  // itself outlives every redraw. It is set as plain text, which is why schemeHeader returns no
  // markup.
  const header = panel.parentElement && $('summary', panel.parentElement)
  if (header) header.textContent = schemeHeader(room)
  // Must be read before the markup is replaced: the new list of points is another element and
  // starts closed, so a list the user had opened would fold up at each redraw.
  const arePointsOpen = $<HTMLDetailsElement>('details', panel)?.open ?? false
  holdTypedField(() => {
    panel.innerHTML = schemePanelHtml(room)
  })
  // Looked up again because the element found above went with the old markup. There is none when
  // the room has only start sizes, as the panel is then a single paragraph.
  const points = $<HTMLDetailsElement>('details', panel)
  if (points) points.open = arePointsOpen
}

/** Keeps a field in which somebody types where it is on the screen, while the plan above it grows. */
function holdTypedField(change: () => void) {
  // Without a focused input the position counts as 0 both before and after the change, so nothing
  // scrolls. With one, a field at 300 px that lands at 420 px gives a difference of 120, and
  // scrolling by 120 brings it back to 300.
  const { activeElement: field } = document
  const top = () => (field?.matches('input') ? field.getBoundingClientRect().top : 0)
  // The order matters: measure, change, measure again. The second reading makes the browser lay
  // out the new markup at once, so the correction happens in the same step as the change.
  const before = top()
  change()
  const moved = top() - before
  if (moved) window.scrollBy(0, moved)
}

/** Shows the new figures in a notice: a form's button may stand two screens below the plan. */
export function announceShape(room: EstimateRoom) {
  // The text is stored and not rebuilt later, because by the time the notice is withdrawn the room
  // may already give another heading.
  announced = schemeHeader(room)
  showNotice(announced)
}

/**
 * Shared by announceShape and withdrawAnnouncedShape. There is one value for all rooms, so it
 * holds the latest announcement, whichever room that was about.
 */
let announced = ''

/** Call it when the shape changes again: beside its new figures the announced ones would be wrong. */
export const withdrawAnnouncedShape = () => hideNotice(announced)

/**
 * The order of the checks decides which heading wins. Missing sizes come before an unconfirmed
 * drawing, and both come before the totals, so start sizes are never shown as measured figures
 * even if the room has calculated ones.
 */
export function schemeHeader(room: EstimateRoom): string {
  const { calculated, validationStatus } = room.measurement
  if (isUnmeasuredRoom(room)) return TEXT.unmeasuredHeader
  if (hasStartSizes(room)) return TEXT.unconfirmedHeader
  if (calculated)
    return `Схема · ${squareMeters(calculated.areaMm2)} м² · ${meters(calculated.perimeterMm)} м`
  // Without totals, a contour that is itself in order leaves the cut-outs as the cause; any other
  // status points to the contour. noAreaText splits the cases the same way, so heading and panel
  // name the same cause.
  return validationStatus === 'ok' ? TEXT.checkCutouts : TEXT.checkContour
}

/**
 * Joins independent pieces of markup, each of which is an empty string when it has nothing to say.
 * A new piece should follow that rule, so that no condition is needed here.
 */
export function schemePanelHtml(room: EstimateRoom): string {
  // Start sizes are no measurement, so the function stops before any plan, total or warning is
  // built and only tells the user what to do next.
  if (hasStartSizes(room)) {
    const text = isUnmeasuredRoom(room) ? TEXT.unmeasured : TEXT.unconfirmed
    return `<p class="estimate-scheme-empty">${text}</p>`
  }
  const { measurement } = room
  const { vertices, cutouts } = measurement
  // Worked out once and given to both the plan and the legend, so that the two list the same
  // diagonals.
  const diagonals = roomSchemeDiagonals(room)
  return [
    `<div class="estimate-scheme-svg">${schemeSvg(vertices, diagonals, cutouts)}</div>`,
    unitNoteHtml('estimate-scheme-unit'),
    totalsHtml(measurement),
    oversizeWarningHtml(measurement),
    diagonalsLegendHtml(diagonals),
    arcsLegendHtml(vertices),
    cutoutsLegendHtml(measurement),
    contourWarningHtml(measurement),
    cutoutsWarningHtml(measurement),
    featuresWarningHtml(room),
    pointsHtml(vertices),
  ].join('')
}

// --- Legends

export function unitNoteHtml(className: string): string {
  // An empty note is returned as it stands, without a paragraph around it.
  const note = TEXT.lengthsIn[getLengthUnit()]
  return note && `<p class="${className}">${note}</p>`
}

export function cutoutsLegendHtml({ vertices, cutouts = [] }: RoomMeasurement): string {
  if (cutouts.length === 0) return ''
  // cutoutLine gives plain text, so it is escaped here, line by line. The line breaks are added
  // after that; escaping the joined text would turn them into visible characters.
  const lines = cutouts.map((cutout, index) => escapeXml(cutoutLine(vertices, cutout, index)))
  return `<p class="estimate-scheme-totals estimate-scheme-cutouts">${['Вырезы:', ...lines].join('<br>')}</p>`
}

/** One cut-out in words; its number is the one on the plan. */
export function cutoutLine(
  vertices: readonly ContourVertex[],
  cutout: Cutout,
  index: number,
  separator = ': ',
): string {
  // Empty facts are filtered out before joining, otherwise a cut-out without wall distances would
  // show two commas in a row. The printed number is the index plus one: index 0 becomes "1."
  const facts = [
    cutoutSizeLabel(cutout, getLengthUnit()),
    cutoutAnchorText(vertices, cutout), // nothing in a room without straight walls
    `обход ${meters(cutoutPerimeterMm(cutout))} м`,
  ]
  return `${index + 1}. ${cutoutName(cutout, index)}${separator}${facts.filter(Boolean).join(', ')}`
}

/** How far the cut-out lies from its walls, in the device's unit. */
export const cutoutAnchorText = (vertices: readonly ContourVertex[], cutout: Cutout) =>
  anchorTexts(vertices, cutout, lenText).join(' · ')

/** The same in centimetres, for paper. */
export const cutoutAnchorTextCm = (vertices: readonly ContourVertex[], cutout: Cutout) =>
  anchorTexts(vertices, cutout, (mm) => `${formatLengthLabel(mm, 'cm')} см`).join(', ')

/**
 * Common to the screen and paper versions, which differ in how a length is written and in the
 * separator. Each distance yields one phrase naming its wall.
 */
function anchorTexts(
  vertices: readonly ContourVertex[],
  cutout: Cutout,
  lengthText: (mm: number) => string,
): string[] {
  // A negative distance is shown as 0, so −30 mm reads as no gap at all and no minus sign gets
  // into the sentence.
  return cutoutAnchorDistances(vertices, cutout).map(
    ({ edgeIndex, distanceMm }) =>
      `от ${wallName(vertices, edgeIndex)} ${lengthText(Math.max(0, distanceMm))}`,
  )
}

/** "A–B" */
export const wallName = (vertices: readonly ContourVertex[], edgeIndex: number) =>
  `${vertexLabel(edgeIndex)}–${vertexLabel((edgeIndex + 1) % vertices.length)}`

function totalsHtml(measurement: RoomMeasurement): string {
  const paragraph = (content: string) => `<p class="estimate-scheme-totals">${content}</p>`
  const { calculated } = measurement
  // No totals means no figures: the paragraph gives the reason instead of zeros, which would look
  // like a result.
  if (!calculated) return paragraph(noAreaText(measurement))
  // The cut-out totals may be absent from the record and then count as 0, which leaves their part
  // out below. Arcs are likewise mentioned only when their length is above 0.
  const { areaMm2, perimeterMm, arcLengthMm, cutoutCount = 0 } = calculated
  const { cutoutAreaMm2 = 0, cutoutPerimeterMm: cutoutsMm = 0 } = calculated
  const parts = [
    `Площадь: <b>${squareMeters(areaMm2)}</b> м²`,
    `Периметр: <b>${meters(perimeterMm)}</b> м`,
    ...(arcLengthMm > 0 ? [`из них дуги: <b>${meters(arcLengthMm)}</b> м`] : []),
    ...(cutoutCount > 0
      ? [`вырезы: −${squareMeters(cutoutAreaMm2)} м², обход <b>${meters(cutoutsMm)}</b> м`]
      : []),
  ]
  return paragraph(parts.join(' · '))
}

export const noAreaText = ({ validationStatus }: RoomMeasurement) =>
  validationStatus === 'ok' ? TEXT.noAreaForCutouts : TEXT.noArea

function diagonalsLegendHtml(diagonals: SchemeDiagonal[]): string {
  if (diagonals.length === 0) return ''
  // Every source other than "measured" is labelled as computed.
  const parts = diagonals.map(({ a, b, lengthMm, source }) => {
    const word = source === 'measured' ? 'измерено' : 'вычислено'
    // Rounded as on the plan above, or one diagonal would have two lengths.
    return `${vertexLabel(a)}–${vertexLabel(b)} ${formatLengthLabel(lengthMm, 'm')} (${word})`
  })
  return `<p class="estimate-scheme-totals">Диагонали: ${parts.join(' · ')}</p>`
}

/**
 * A round room gets one line with its diameter. In other rooms each arc has its own line with
 * chord, sagitta and radius; a contour of straight walls gives no paragraph.
 */
function arcsLegendHtml(vertices: readonly ContourVertex[]): string {
  const diameterMm = circleDiameterMm(vertices)
  const lines =
    diameterMm === null
      ? contourEdges(drawableVertices(vertices)).flatMap(({ index, from, arc }) => {
          if (!arc) return []
          // The side is read from the corner where the wall starts, since that corner carries the
          // arc's record, while the sizes come from the edge. Anything but "out" is worded as
          // inward.
          const side = from.arc?.side === 'out' ? 'наружу' : 'внутрь'
          const sizes = `хорда ${meters(arc.chordMm)} м, стрела ${meters(arc.sagittaMm)} м, радиус ${meters(arc.radiusMm)} м`
          return [`Дуга ${wallName(vertices, index)} (${side}): ${sizes}`]
        })
      : [`Круглое помещение: диаметр ${meters(diameterMm)} м`]
  return lines.length > 0 ? `<p class="estimate-scheme-totals">${lines.join('<br>')}</p>` : ''
}

function pointsHtml(vertices: readonly ContourVertex[]): string {
  // Lists every stored corner in contour order, in metres. The list is closed in the markup;
  // renderRoomSchemeInto opens it again if it was open before.
  const items = vertices.map(
    ({ xMm, yMm }, index) => `<li>${vertexLabel(index)}: ${meters(xMm)} м, ${meters(yMm)} м</li>`,
  )
  return `<details class="estimate-scheme-points-details"><summary>${TEXT.points}</summary><ul class="estimate-scheme-points">${items.join('')}</ul></details>`
}

// --- Warnings

export function oversizeWarningHtml(
  measurement: Pick<RoomMeasurement, 'vertices'> | null | undefined,
): string {
  // No span means there is nothing to judge yet, so an absent measurement gives no warning.
  const span = contourSpan(measurement)
  if (!span) return ''
  const isTiny = isTinySpan(span)
  // Tiny rooms pass this line whatever the upper limit says. Exactly 40 000 mm is still accepted;
  // 5200 typed as centimetres is 52 000 mm and gets the warning.
  if (!isTiny && Math.max(...span) <= OVERSIZE_SIDE_MM) return ''
  // Tiny sizes need the second decimal: 52 mm prints as 0.05, while one decimal would turn it into
  // 0.1, nearly twice the real size.
  const size = span.map((mm) => (mm / 1000).toFixed(isTiny ? 2 : 1)).join(' × ')
  const hint = (isTiny ? TEXT.tinyHint : TEXT.unitHint)[getLengthUnit()]
  const consequence = isTiny ? TEXT.tinyKeepsDraft : TEXT.tooLongFor3d
  return warningHtml(
    `Помещение получилось ${size} м. Если это не так — проверьте единицы. ${hint} ${consequence}`,
    'data-oversize-warning',
  )
}

/**
 * Uses || and not ??, so an empty message is replaced by the general sentence as well.
 * cutoutsFault below works alike.
 */
export const contourFault = ({ validationError }: RoomMeasurement) =>
  validationError || TEXT.badContour

export const cutoutsFault = ({ cutoutsError }: RoomMeasurement) => cutoutsError || TEXT.badCutouts

function contourWarningHtml(measurement: RoomMeasurement): string {
  if (measurement.validationStatus === 'ok') return ''
  return warningHtml(`${contourFault(measurement)} ${TEXT.contourKept}`)
}

export function cutoutsWarningHtml(measurement: RoomMeasurement): string {
  const { cutoutsStatus } = measurement
  // An absent status counts as no fault, unlike the contour's status, where anything other than
  // "ok" brings up the warning.
  if (!cutoutsStatus || cutoutsStatus === 'ok') return ''
  return warningHtml(`${cutoutsFault(measurement)} ${TEXT.mendCutouts}`, 'data-cutouts-warning')
}

export function featuresWarningHtml(room: EstimateRoom): string {
  const { featuresValidation: verdict } = room
  // A verdict matters only while the room has features; one left on a room without them is not
  // shown.
  if (!hasRoomFeatures(room) || !verdict || verdict.status === 'ok') return ''
  const reason = verdict.error || TEXT.badFeatures
  return warningHtml(`${TEXT.featuresApart}${reason} ${TEXT.featuresKept}`, 'data-features-warning')
}

/**
 * The one place where warnings are escaped, so callers pass plain text and must not escape it
 * first. The attribute goes into the tag as written and has to be a fixed name from the code; it
 * gives other code a hook for finding the warning.
 */
const warningHtml = (text: string, attribute = '') =>
  `<p class="estimate-scheme-error"${attribute && ` ${attribute}`}>⚠ ${escapeXml(text)}</p>`
