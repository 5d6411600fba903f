// The works of an estimate on paper: with prices for whoever pays them, without for whoever does them.

import { html } from 'hono/html'
import type { EstimateItem } from '../../../src/core/estimate-model/types.ts'
import { type CountedEstimate, moneyOf, quantities } from './estimate-sums.ts'
import { type Markup, NBSP } from './layout.ts'

/** Right behind a quantity a unit such as "100 м" would make another number of it. */
const isPack = (unit: string) => /^\d/.test(unit)

/** `closing` counts the lines and stays with the last one. */
export function worksTable(
  items: EstimateItem[],
  estimate: CountedEstimate,
  closing: (Markup | false)[],
): Markup {
  if (items.length === 0)
    return html`<div class="lines"><p class="muted">Позиций нет.</p>${closing}</div>`
  const rows = items.map((item) => workRow(item, estimate))
  return html`<div class="lines">
      <table class="works">
        <thead>
          <tr>
            <th class="work">Позиция</th>
            <th class="unit">Ед.</th>
            <th class="quantity">Кол-во</th>
            <th class="rate">Цена</th>
            <th class="sum">Сумма</th>
          </tr>
        </thead>
        <tbody>
          ${rows.slice(0, -1)}
        </tbody>
        <tbody class="closing">
          ${rows.at(-1)}
          ${closing.some(Boolean) && html`<tr><td colspan="5">${closing}</td></tr>`}
        </tbody>
      </table>
    </div>`
}

/** No prices: who hangs a ceiling shows this sheet to people. */
export const worksToDo = (items: readonly EstimateItem[]): Markup | false =>
  items.length > 0 &&
  html`<ul class="to-do">
      ${items.map(
        ({ label, notes, quantity, unit }) =>
          html`<li>
            <span>${label}${notes && html`<small>${notes}</small>`}</span>
            <span>${quantities.format(quantity)}${NBSP}${isPack(unit) && `×${NBSP}`}${unit}</span>
          </li>`,
      )}
    </ul>`

function workRow(item: EstimateItem, estimate: CountedEstimate): Markup {
  const { id, label, notes, quantity, unit, unitPriceKopecks } = item
  const money = moneyOf(estimate)
  const line = estimate.summary.lineResults.find((result) => result.id === id)
  return html`<tr>
    <td class="work"><span>${label}</span>${notes && html` <small>${notes}</small>`}</td>
    <td class="unit ${isPack(unit) && 'pack'}">${unit}</td>
    <td class="quantity">${quantities.format(quantity)}</td>
    ${
      unitPriceKopecks === null
        ? html`<td class="rate">цена не задана</td>`
        : html`<td class="rate price">${money(unitPriceKopecks)}</td>`
    }
    <td class="sum">${money(line?.totalKopecks ?? null)}</td>
  </tr>`
}
