// One saved order as a card: the client, what was measured, the total, a call and a route.

import { miniContourSvg } from '../../../core/drawn-plan/screen.ts'
import { estimateCurrencyLabel, formatMoney } from '../../../core/estimate-calculation/index.ts'
import { isNativeApp, routeHrefForAddress } from '../../../data/app-links.ts'
import type { EstimateListRow, ListedRoom } from '../../../data/data-source/contract.ts'
import { estimateOrderDateLabel } from '../../../data/data-source/decisions.ts'
import { escapeXml, iconHtml } from '../../../widgets/dom.ts'
import { hasStartSizes, orderNumberOf } from '../facts.ts'
import { roomsSizeText } from '../rooms/figures.ts'

const SHOWN_ROOMS = 4

const TEXT = {
  unnamed: 'Без названия',
  sent: 'Отправлена клиенту',
  draft: 'Черновик',
  noAddress: 'Адрес не указан',
  damaged: 'Смета повреждена, открыть не получится',
  choose: 'Нажмите, чтобы сравнить её с версией сервера.',
  call: 'Позвонить',
  route: 'Маршрут',
  noRoute: 'Маршрут недоступен',
  needsAddress: 'Уточните адрес: улица и дом',
}

/** One order that cannot be drawn must not take the others from the screen. */
export function orderCardMarkup(order: EstimateListRow): string {
  try {
    return cardHtml(order)
  } catch (error) {
    console.error(error)
    // The flag makes the second pass leave out the thumbnails and totals, the parts that read the
    // rooms and the summary. Title, address and actions are built again as before.
    return cardHtml({ ...order, damaged: true })
  }
}

function cardHtml(order: EstimateListRow): string {
  const isDamaged = order.damaged === true
  // A damaged order in conflict stays open to a press, because that leads to the choice between
  // its versions.
  const isClosed = isDamaged && !isInConflict(order)
  return `<div class="estimate-order-card" data-id="${escapeXml(order.id)}" data-damaged="${isDamaged}">
<div class="estimate-order-open" role="button" tabindex="${isClosed ? -1 : 0}"${isClosed ? ' aria-disabled="true"' : ''}>
${isDamaged ? '' : thumbsHtml(order.rooms ?? [])}
<div class="estimate-order-body">${titleHtml(order)}${metaHtml(order)}${isDamaged ? damageHtml(order) : totalsHtml(order)}</div>
</div>
<div class="estimate-order-actions" data-stop>${callHtml(order)}${routeHtml(order)}</div>
</div>`
}

/** Two versions wait for a choice, on the phone. */
export const isInConflict = ({ syncState }: EstimateListRow) => syncState === 'conflict'

export function estimateOptionLabel(
  name: string,
  measurementDate: string | undefined,
  number: number | null | undefined,
): string {
  // The result is plain text, not escaped as the card's title is; whoever puts it into markup must
  // escape it.
  const date = estimateOrderDateLabel({ customer: { date: measurementDate } })
  return `${numberText({ number })}${name || TEXT.unnamed} · ${date}`
}

/** Finds an order by what people have read on its card: "№ 4", "семенов", or an address without its commas. */
export function isFoundBy(typed: string, order: EstimateListRow): boolean {
  const { name, address, phone } = order.customer
  const number = orderNumberOf(order)
  const query = plainWords(typed)
  // Undefined unless the query is only "№" with or without digits. A lone "№" gives an empty text
  // and finds every order; "№ 4" is compared whole, so it does not find 14 by its number, though
  // the words below may still match.
  const asked = /^№ ?(\d*)$/.exec(query)?.[1]
  if (asked === '' || asked === String(number)) return true
  // Absent fields join as empty text. An empty query is part of any text, so it finds every order.
  const words = plainWords([name, address, phone, number].join(' '))
  return words.includes(query) || isPartOfPhone(query, phone)
}

/**
 * Query and card must both pass through here to be comparable. Lower case comes first, since only
 * the small "ё" is replaced. "Ленина,15 " becomes "ленина 15", which is found in "ул. ленина 15
 * кв. 4".
 */
const plainWords = (text: string) =>
  text
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/[\s,]+/g, ' ')
    .trim()

/** Five digits and more may be a caller's number: a phone groups them its own way, "+7" in place of an 8. */
export function isPartOfPhone(typed: string, phone: string | undefined): boolean {
  // Only the usual phone punctuation is dropped; a letter or comma stays and fails the digit test
  // below.
  const digits = typed.replace(/[\s()+-]/g, '')
  const isNumber = /^\d{5,}$/.test(digits)
  // The leading 7 or 8 goes after the digits are counted: "+7 (900) 1" is five digits, "79001",
  // and its "9001" is found in "89001234567". A fragment from the middle of a number may lose its
  // first digit too, which can only widen the match.
  return isNumber && (phone ?? '').replace(/\D/g, '').includes(digits.replace(/^[78]/, ''))
}

/** Empty when the text holds nothing to dial. */
export function telHrefForPhone(phone: string | undefined): string {
  // What remains is digits and plus signs, so callHtml can put the link into an attribute without
  // escaping.
  const digits = (phone ?? '').replace(/[^\d+]/g, '')
  return digits && `tel:${digits}`
}

function numberText(order: { number?: number | null | undefined }) {
  const number = orderNumberOf(order)
  return number === null ? '' : `№ ${number} · `
}

function titleHtml(order: EstimateListRow) {
  const { name, sentToClient } = order.customer
  // Number and name are joined first and escaped once, as one text.
  const title = escapeXml(numberText(order) + (name?.trim() || TEXT.unnamed))
  const badge = sentToClient
    ? `<span class="ui-badge ui-badge--ok">${TEXT.sent}</span>`
    : `<span class="ui-badge">${TEXT.draft}</span>`
  return `<strong class="estimate-order-title">${title}</strong>${badge}`
}

function metaHtml(order: EstimateListRow) {
  const address = escapeXml(order.customer.address?.trim() ?? '')
  // An address stands on a line of its own; the dot behind it is for screen readers.
  const place = address ? `<span>${address}</span><i> · </i>` : `${TEXT.noAddress} · `
  const date = `<time>${estimateOrderDateLabel(order)}</time>`
  const mark = order.syncLabel ? ` · ${escapeXml(order.syncLabel)}` : ''
  return `<span class="estimate-order-meta">${place}${date}${mark}</span>`
}

function damageHtml(order: EstimateListRow) {
  const { readError } = order
  const reason = readError ? `: ${readError}` : ''
  // The reason comes from the record, so the whole line is escaped after joining.
  const text = [TEXT.damaged + reason, ...(isInConflict(order) ? [TEXT.choose] : [])].join(' ')
  return `<span class="estimate-order-meta" role="status">${escapeXml(text)}</span>`
}

function totalsHtml({ rooms, summary, currency }: EstimateListRow) {
  // Without rooms the total is left out too, even if the record has a summary.
  if (!rooms) return ''
  // No summary means no price at all, while a summary without a total is shown as zero.
  const money = summary && formatMoney(summary.totalKopecks ?? 0)
  // The total stands on a line of its own; the dot before it is for screen readers.
  const total = money ? `<i> · </i><b>${money} ${estimateCurrencyLabel(currency)}</b>` : ''
  return `<span class="estimate-order-totals">${roomsSizeText(rooms)}${total}</span>`
}

function thumbsHtml(rooms: ListedRoom[]) {
  const thumbs = rooms.slice(0, SHOWN_ROOMS).map((room) => {
    // A room that still has its starting sizes keeps an empty square, so the squares still agree
    // with the number of rooms. Broken corners throw here, and orderCardMarkup catches it.
    const outline = hasStartSizes(room) ? '' : miniContourSvg(room.measurement.vertices)
    return `<span class="estimate-order-thumb">${outline}</span>`
  })
  // Four rooms or fewer give zero or less, and no counter is added.
  const others = rooms.length - SHOWN_ROOMS
  if (others > 0)
    thumbs.push(`<span class="estimate-order-thumb estimate-order-thumb-more">+${others}</span>`)
  return `<div class="estimate-order-thumbs">${thumbs.join('')}</div>`
}

function callHtml({ customer }: EstimateListRow) {
  const href = telHrefForPhone(customer.phone)
  // A phone field with words only, such as "нет", yields no button.
  if (!href) return ''
  return `<a class="estimate-order-action" href="${href}" data-stop aria-label="${TEXT.call}" title="${TEXT.call}">${iconHtml('phone')}</a>`
}

function routeHtml({ customer }: EstimateListRow) {
  // Three outcomes: no address gives nothing, an address that yields no route gives a disabled
  // icon whose title asks for street and house, and the rest give a link.
  if (!customer.address?.trim()) return ''
  const native = isNativeApp()
  const href = routeHrefForAddress(customer.address, { native })
  if (!href)
    return `<span class="estimate-order-action is-disabled" role="img" aria-disabled="true" data-stop aria-label="${TEXT.noRoute}" title="${TEXT.needsAddress}">${iconHtml('route')}</span>`
  // In a browser the route gets a tab of its own, so the order list stays open.
  const tab = native ? '' : ' target="_blank" rel="noopener"'
  return `<a class="estimate-order-action" href="${escapeXml(href)}"${tab} data-stop aria-label="${TEXT.route}" title="${TEXT.route}">${iconHtml('route')}</a>`
}
