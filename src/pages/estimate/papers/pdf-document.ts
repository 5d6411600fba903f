// The estimate as a document for the client, laid out off-screen. Only what stands in an element
// marked data-pdf-atomic is printed, and no page break cuts through one.

import type { LineResult, RoomResult } from '../../../core/estimate-calculation/types.ts'
import type {
  EstimateDraft,
  EstimateItem,
  EstimateRoom,
} from '../../../core/estimate-model/types.ts'
import {
  cutoutName,
  cutoutPerimeterMm,
  cutoutSizeLabel,
  isMeasurementValid,
} from '../../../core/measurement-plan/index.ts'
import type { RoomWithAttachments } from '../../../data/data-source/contract.ts'
import { applyCompanyBranding } from '../../../widgets/company-branding.ts'
import { $, el, escapeXml } from '../../../widgets/dom.ts'
import { dotted } from '../../../widgets/parts.ts'
import { currencyMark, hasStartSizes, isBlankLine, isRoomIncluded, money } from '../facts.ts'
import { formatQtyForInput, meters, squareMeters } from '../numbers/lengths.ts'
import {
  contourFault,
  cutoutAnchorTextCm,
  cutoutsFault,
  noAreaText,
  unitNoteHtml,
} from '../rooms/scheme.ts'
import { computeLocalSummary } from '../rooms/summary.ts'
import { isSyncConflictOpen } from '../saving/conflict-host.ts'
import { openDraft, state } from '../state.ts'
import { isDetailedPlan, planSvg } from './pdf-plan.ts'

/**
 * The conflict and unconfirmed texts pass through warning(), which escapes them; the unmeasured
 * and footer texts go into the markup as they stand, so any special character in those two must
 * already be valid HTML.
 */
const TEXT = {
  conflict: '⚠ Версия с телефона, не совпадает с сервером (конфликт не решён).',
  unconfirmed: '⚠ Размеры помещения ещё не подтверждены Корвантом. Итог предварительный.',
  unmeasured: 'Помещение ещё не измерено.',
  footer:
    'Сформировано на телефоне без сети — черновой расчёт, не коммерческое предложение. Итоговая стоимость подтверждается компанией.',
}

/** Answers the document, already attached to the page; removing it is the caller's task. */
export function buildLocalPdfContainer(): HTMLElement {
  // Tables and totals both come from this filtered copy, so the sums agree with the lines that are
  // printed.
  const draft = withoutBlankLines(openDraft())
  const summary = computeLocalSummary(draft)
  // One map serves the room tables and the common works alike, so a line's id has to be unique
  // across the whole draft; of two equal ids the later result would win.
  const lineById = new Map(summary.lineResults.map((line) => [line.id, line]))
  const resultById = new Map(summary.roomResults.map((result) => [result.id, result]))
  // This narrows only the printed sections; the summary above was given all rooms of the draft.
  const rooms = draft.rooms.filter(isRoomIncluded)
  const container = el('div', { className: 'estimate-print-page' })
  // The page is assembled as one string, so each helper has to escape the user's text that it
  // inserts.
  container.innerHTML = `
    ${isSyncConflictOpen() ? warning(TEXT.conflict, 'data-pdf-atomic') : ''}
    <div class="estimate-print-shell">
      ${headerHtml()}
      ${rooms.map((room) => roomHtml(room, lineById, resultById.get(room.id))).join('')}
      ${draft.commonItems.length ? commonWorksHtml(draft.commonItems, lineById) : ''}
      ${summaryHtml(summary)}
      <p class="estimate-print-footer" data-pdf-atomic>${TEXT.footer}</p>
    </div>`
  // The eyebrow exists only once the markup above has been parsed, so the branding has to follow
  // it.
  applyCompanyBranding($('.estimate-print-eyebrow', container), state.companyBranding)
  // The photos are later shrunk to the clientHeight of their places, which is 0 for an element
  // outside the document.
  document.body.append(container)
  return container
}

/** A line that nobody filled would be printed, and make the total a draft's. One with a price counts. */
export function withoutBlankLines(draft: EstimateDraft): EstimateDraft {
  // A blank line goes when its price is null or 0 and stays at, say, 100 000 kopecks; a line that
  // is not blank stays whatever its price.
  const filled = (items: EstimateItem[]) =>
    items.filter((item) => !isBlankLine(item) || item.unitPriceKopecks)
  // Rooms and lists are copied, so the draft open in the editor keeps its blank lines.
  const rooms = draft.rooms.map((room) => ({ ...room, items: filled(room.items) }))
  return { ...draft, rooms, commonItems: filled(draft.commonItems) }
}

/**
 * A warning inside an atomic block needs no attribute; one that stands by itself must pass
 * data-pdf-atomic or it is not printed. The attribute is inserted unescaped, so pass only
 * literals.
 */
const warning = (text: string, attribute = '') =>
  `<p class="estimate-print-warning" ${attribute}>${escapeXml(text)}</p>`

function headerHtml(): string {
  const { name, address, phone } = openDraft().customer
  const company = state.companyBranding?.companyName || 'ЗАМЕР И СМЕТА'
  const made = `сформировано ${new Date().toLocaleString('ru-RU')}`
  return `<header class="estimate-print-header" data-pdf-atomic>
    <p class="estimate-print-eyebrow">${escapeXml(company)} · PDF БЕЗ СЕТИ</p>
    <h1>${escapeXml(name.trim() || 'без названия')}</h1>
    <p class="estimate-print-meta">${escapeXml(dotted(address || '—', phone, made))}</p>
  </header>`
}

type Lines = Map<string, LineResult>

/**
 * Heading, plan, facts and photos form one atomic block and stay on one page, while the table
 * after it can break between rows. A room without a result simply gets no discount line.
 */
function roomHtml(room: EstimateRoom, lineById: Lines, result: RoomResult | undefined): string {
  const isMeasured = !hasStartSizes(room)
  // Must follow the same test by which planSvg picks its sheet, or a 760-pixel plan would land in
  // the half-width layout. With a perimeter of 12 000 mm, a wall of 500 mm is under the 5% limit
  // of 600 and makes the room wide.
  const isWide = !isMeasured || isDetailedPlan(room)
  return `<section class="estimate-print-room">
    <div class="estimate-print-room-top ${isWide ? 'is-wide' : ''}" data-pdf-atomic>
      <h2>${escapeXml(room.name || 'Помещение')}</h2>
      <div class="estimate-print-room-body">
        <div class="estimate-print-plan">
          ${isMeasured ? planSvg(room) + unitNoteHtml('estimate-print-unit') : ''}${legendHtml(room)}
        </div>
        <div class="estimate-print-facts">
          <p class="estimate-print-totals-line">${dimensionsHtml(room)}</p>${warningsHtml(room)}
        </div>
      </div>
      ${localPhotosBlockHtml(room)}
    </div>
    ${itemsTableHtml(room.items, lineById)}
    ${roomDiscountHtml(result)}
  </section>`
}

function dimensionsHtml(room: EstimateRoom): string {
  const { calculated } = room.measurement
  const ceiling = room.ceilingSelection ? ` · ${escapeXml(room.ceilingSelection)}` : ''
  // The contour that a new room starts with is nobody's measurement.
  if (hasStartSizes(room)) return TEXT.unmeasured + ceiling
  if (!calculated) return noAreaText(room.measurement) + ceiling
  // The cut-out totals may be absent, and 0 stands in for them.
  const {
    areaMm2,
    perimeterMm,
    cutoutCount,
    cutoutAreaMm2 = 0,
    cutoutPerimeterMm: around = 0,
  } = calculated
  const cutouts = cutoutCount
    ? ` · вырезы: −${squareMeters(cutoutAreaMm2)} м², обход ${meters(around)} м`
    : ''
  return `Площадь: <strong>${squareMeters(areaMm2)} м²</strong> · Периметр: <strong>${meters(perimeterMm)} м</strong>${cutouts}${ceiling}`
}

/**
 * The warnings stand inside the room's atomic block and so carry no mark of their own. At most one
 * fault is told: a bad contour hides what is wrong with the cut-outs.
 */
function warningsHtml({ dimensionsConfirmed, measurement }: EstimateRoom): string {
  const stillCounted = (reason: string) =>
    warning(`⚠ ${reason} Позиции ниже по-прежнему учтены в итоге.`)
  // Strictly false: a room whose flag is undefined gets no warning.
  const unconfirmed = dimensionsConfirmed === false ? warning(TEXT.unconfirmed) : ''
  if (measurement.validationStatus !== 'ok')
    return unconfirmed + stillCounted(contourFault(measurement))
  if (!isMeasurementValid(measurement)) return unconfirmed + stillCounted(cutoutsFault(measurement))
  return unconfirmed
}

/**
 * Printed even for a room whose plan is left out, as long as it has cut-outs.
 */
function legendHtml({ measurement: { vertices, cutouts = [] } }: EstimateRoom): string {
  if (!cutouts.length) return ''
  const lines = cutouts.map((cutout, index) => {
    const size = `${cutoutName(cutout, index)}: ${cutoutSizeLabel(cutout, 'cm')}`
    const around = `обход ${meters(cutoutPerimeterMm(cutout))} м`
    // An empty anchor text is dropped here, otherwise the line would show two commas in a row.
    const parts = [size, cutoutAnchorTextCm(vertices, cutout), around].filter(Boolean)
    return `<p>${escapeXml(`Вырез ${index + 1}. ${parts.join(', ')}`)}</p>`
  })
  return `<div class="estimate-print-edge-legend">${lines.join('')}</div>`
}

export function localPhotosBlockHtml(room: RoomWithAttachments): string {
  const photos = room.localPhotos ?? []
  if (!photos.length) return ''
  const alt = escapeXml(`Фото помещения «${room.name}»`)
  const pictures = photos.map(
    ({ url }) => `<img src="${escapeXml(url)}" alt="${alt}" loading="lazy">`,
  )
  // shrinkPhotos finds the pictures by this class, and also turns their lazy loading into eager;
  // under another name they would keep their full size.
  return `<div class="estimate-print-photos" data-pdf-atomic>
    <p>Фото на телефоне (${photos.length}):</p>
    <div class="estimate-print-photo-grid">${pictures.join('')}</div>
  </div>`
}

export function itemsTableHtml(items: EstimateItem[], lineById: Lines): string {
  if (!items.length) return '<p class="estimate-print-empty" data-pdf-atomic>Позиций нет.</p>'
  const mark = currencyMark()
  const rows = items.map((item) => {
    // Null covers both a line without a result and a result without a total, and prints as a dash;
    // a total of 0 is printed as money.
    const total = lineById.get(item.id)?.totalKopecks ?? null
    const notes = item.notes
      ? `<div class="estimate-print-item-note">${escapeXml(item.notes)}</div>`
      : ''
    // Only null counts as not set; a price of 0 is shown as a price.
    const price =
      item.unitPriceKopecks === null
        ? '<span class="estimate-print-missing">не задана</span>'
        : money(item.unitPriceKopecks)
    // Each row is atomic by itself, so a long table breaks between rows and not through one.
    return `<tr data-pdf-atomic>
      <td>${escapeXml(item.label)}${notes}</td><td>${escapeXml(item.unit)}</td>
      <td>${formatQtyForInput(item.quantity)}</td><td>${price}</td>
      <td>${total === null ? '—' : money(total)}</td></tr>`
  })
  return `<table class="estimate-print-table">
    <thead data-pdf-atomic><tr><th>Позиция</th><th>Ед.</th><th>Кол-во</th><th>Цена, ${mark}</th><th>Сумма, ${mark}</th></tr></thead>
    <tbody>${rows.join('')}</tbody></table>`
}

/**
 * An error takes precedence over the amounts; a missing result and a zero discount both print
 * nothing.
 */
function roomDiscountHtml(result: RoomResult | undefined): string {
  if (result?.discountError) return warning(`⚠ ${result.discountError}`, 'data-pdf-atomic')
  if (!result?.discountKopecks) return ''
  const { subtotalKopecks, discountKopecks, totalKopecks } = result
  return `<p class="estimate-print-totals-line" data-pdf-atomic>Сумма: ${money(subtotalKopecks)} · скидка на помещение: −${money(discountKopecks)} · итого по помещению: <strong>${money(totalKopecks)}</strong></p>`
}

/**
 * The heading has its own atomic mark because no atomic block surrounds it here.
 */
const commonWorksHtml = (items: EstimateItem[], lineById: Lines) =>
  `<section class="estimate-print-room"><h2 data-pdf-atomic>Общие работы по объекту</h2>${itemsTableHtml(items, lineById)}</section>`

function summaryHtml(summary: ReturnType<typeof computeLocalSummary>): string {
  const { isComplete, remainderKopecks, remainderError, roomsDiscountKopecks } = summary
  const badge = isComplete
    ? '<span class="estimate-print-badge is-complete">Итог полный</span>'
    : '<span class="estimate-print-badge is-draft">Черновик — итог неполный</span>'
  // Values go into the list unescaped, since some carry markup, so each must be ready HTML.
  const rows: [term: string, value: string][] = [['Подытог', money(summary.subtotalKopecks)]]
  if (roomsDiscountKopecks) rows.push(['Скидки на помещения', `−${money(roomsDiscountKopecks)}`])
  // A zero discount shows a dash but a missing advance shows zero money. The remainder shows a
  // dash only for null, so a remainder of 0 stays visible.
  rows.push(
    ['Скидка', summary.discountKopecks ? money(summary.discountKopecks) : '—'],
    ['Итого', `<strong>${money(summary.totalKopecks)}</strong>`],
    ['Аванс', money(openDraft().advanceKopecks || 0)],
    ['Остаток', `<strong>${remainderKopecks === null ? '—' : money(remainderKopecks)}</strong>`],
  )
  const list = rows.map(([term, value]) => `<dt>${term}</dt><dd>${value}</dd>`)
  return `<div class="estimate-print-card estimate-print-summary" data-pdf-atomic>
    <h2>Итог ${badge}</h2>
    <dl class="estimate-print-summary-rows">${list.join('')}</dl>
    ${remainderError ? warning(`⚠ ${remainderError}`) : ''}
  </div>`
}
