// What a printed estimate comes to: each room, the works for the whole object, and the order. Every number
// that a sum is made of stands on the paper, so that anybody can count it again.

import { html } from 'hono/html'
import {
  estimateCurrencyLabel,
  formatMoney,
  itemsSumKopecks,
} from '../../../src/core/estimate-calculation/index.ts'
import type { EstimateDiscount } from '../../../src/core/estimate-calculation/types.ts'
import type {
  EstimateDraft,
  EstimateItem,
  EstimateRoom,
  EstimateSummary,
} from '../../../src/core/estimate-model/types.ts'
import { type Markup, NBSP } from './layout.ts'

export type CountedEstimate = EstimateDraft & { summary: EstimateSummary }

/** Quantities as they are stored: a line's sum is counted by all decimals of its quantity. */
export const quantities = new Intl.NumberFormat('ru-RU', { maximumFractionDigits: 20 })

export const draftNote = ({ summary }: CountedEstimate): Markup | false =>
  !summary.isComplete &&
  html`<p class="warning">Черновик — итог неполный${unpriced(summary.missingPriceCount)}</p>`

/** On a phone the sums lie several screens below the client's name. */
export const totalAhead = (estimate: CountedEstimate): Markup =>
  html`<p class="total screen-only">Итого ${moneyOf(estimate)(estimate.summary.totalKopecks)}</p>`

export function roomSum(
  { id, items, discount }: EstimateRoom,
  estimate: CountedEstimate,
): Markup | false {
  const result = estimate.summary.roomResults.find((room) => room.id === id)
  if (!result || items.length === 0 || isOnlyPart(estimate)) return false
  const money = moneyOf(estimate)
  const { subtotalKopecks, discountKopecks, totalKopecks } = result
  const discounted: Sum[] = [
    ['Сумма', money(subtotalKopecks)],
    [roomDiscountTitle(discount), `−${money(discountKopecks)}`],
  ]
  return sums([
    ...(discountKopecks > 0 ? discounted : []),
    [`Итого по помещению${unpriced(unpricedCount(items))}`, money(totalKopecks), 'bold'],
  ])
}

export function commonWorksSum(estimate: CountedEstimate): Markup | false {
  const { commonItems } = estimate
  if (commonItems.length === 1 || isOnlyPart(estimate)) return false
  const total = moneyOf(estimate)(itemsSumKopecks(commonItems))
  return sums([[`Итого по общим работам${unpriced(unpricedCount(commonItems))}`, total, 'bold']])
}

/** The sum of a single part would be the total, which stands right below. */
const isOnlyPart = (estimate: CountedEstimate) =>
  printedRooms(estimate).length + (estimate.commonItems.length > 0 ? 1 : 0) === 1

export const printedRooms = ({ rooms }: EstimateDraft) =>
  rooms.filter((room) => room.includeInEstimate)

/** `draft` stands here, too: somebody may hold only the last sheet. */
export function totals(estimate: CountedEstimate, draft: Markup | false): Markup {
  const { summary } = estimate
  const money = moneyOf(estimate)
  const { subtotalKopecks, roomsDiscountKopecks, discountKopecks } = summary
  const [onlyRoom] = isOnlyPart(estimate) ? printedRooms(estimate) : []
  // Each of several rooms has its discount above its own sum, and these sums are what one adds up here.
  const sumKopecks = onlyRoom ? subtotalKopecks : subtotalKopecks - roomsDiscountKopecks
  const discounts: Sum[] = []
  if (onlyRoom && roomsDiscountKopecks > 0)
    discounts.push([roomDiscountTitle(onlyRoom.discount), `−${money(roomsDiscountKopecks)}`])
  if (discountKopecks > 0)
    discounts.push([`Скидка${percentOf(estimate.discount)}`, `−${money(discountKopecks)}`])
  const problem = summary.discountError ?? summary.remainderError
  return html`<div class="totals">
    ${draft}
    ${discounts.length > 0 && sums([['Сумма', money(sumKopecks)], ...discounts])}
    ${sums([['Итого', money(summary.totalKopecks), 'total']])}
    ${
      summary.advanceKopecks > 0 &&
      sums([
        ['Аванс', money(summary.advanceKopecks)],
        ['Остаток', money(summary.remainderKopecks), 'bold'],
      ])
    }
    ${problem && html`<p class="warning">${problem}</p>`}
  </div>`
}

type Sum = [title: string, amount: string, style?: string]

const sums = (rows: Sum[]) =>
  html`<dl class="sums">
    ${rows.map(
      ([title, amount, style = '']) =>
        html`<dt class="${style}">${title}</dt>
          <dd class="${style}">${amount}</dd>`,
    )}
  </dl>`

export function moneyOf({ currency }: Pick<EstimateDraft, 'currency'>) {
  const mark = estimateCurrencyLabel(currency)
  return (kopecks: number | null) =>
    kopecks === null ? '—' : `${formatMoney(kopecks)}${NBSP}${mark}`
}

const unpricedCount = (items: EstimateItem[]) =>
  items.filter(({ unitPriceKopecks }) => unitPriceKopecks === null).length

const unpriced = (count: number) =>
  count > 0 ? `${NBSP}· позиций${NBSP}без${NBSP}цены:${NBSP}${count}` : ''

const roomDiscountTitle = (discount: EstimateDiscount | null) =>
  `Скидка на помещение${percentOf(discount)}`

const percentOf = (discount: EstimateDiscount | null) =>
  discount?.type === 'percent' ? ` ${quantities.format(discount.percent)}${NBSP}%` : ''
