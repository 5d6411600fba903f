// An estimate on paper: the same document for the employee who prints it and for the client who
// opens a link. Only the employee sees what is still open.

import { html } from 'hono/html'
import { estimateCurrencyLabel, formatMoney } from '../../../src/core/estimate-calculation/index.ts'
import {
  hasNobodysSizes,
  isUnmeasuredRoom,
  measurementIsValid,
} from '../../../src/core/estimate-model/index.ts'
import type {
  EstimateDraft,
  EstimateItem,
  EstimateRoom,
  EstimateSummary,
} from '../../../src/core/estimate-model/types.ts'
import type { CompanyProfile } from '../../../src/data/data-source/contract.ts'
import { branding, type Markup } from './layout.ts'
import { roomPlan } from './plan.ts'
import { canvasWishes, ceilingHeights, cuttingSizes } from './workshop.ts'

interface PrintedEstimate {
  estimate: EstimateDraft & { number: number; summary: EstimateSummary }
  profile: CompanyProfile
  /** ISO time. */
  date: string
  audience: 'employee' | 'client'
  /** Address of the picture that was chosen for a room. */
  pictures: Record<string, string>
  /** Addresses of the room's photos. */
  photosOf?: (roomId: string) => string[]
}

const decimals = new Intl.NumberFormat('ru-RU', { maximumFractionDigits: 2 })
/** Between a number and its sign: neither stands alone on a line. */
const NBSP = '\u00A0'
const days = new Intl.DateTimeFormat('ru-RU', { dateStyle: 'long', timeZone: 'Europe/Moscow' })
/** Tells two prints of one day apart: a room may have been measured anew between them. */
const minutes = new Intl.DateTimeFormat('ru-RU', {
  dateStyle: 'long',
  timeStyle: 'short',
  timeZone: 'Europe/Moscow',
})

export function estimateDocument(printed: PrintedEstimate): Markup {
  const { estimate, profile, date, audience } = printed
  const { customer, number, summary, commonItems } = estimate
  const place = [customer.address, customer.phone].filter(Boolean).join(' · ')
  const dates = audience === 'employee' ? minutes : days
  return html`<main class="sheet">
    ${branding(profile)}
    <header>
      <p class="muted">Смета № ${number} от ${dates.format(new Date(date))}</p>
      <h1>${customer.name}</h1>
      ${place && html`<p>${place}</p>`}
      ${customer.employee && html`<p class="muted">Замер: ${customer.employee}</p>`}
      ${
        audience === 'employee' &&
        !summary.isComplete &&
        html`<p class="warning">Черновик — итог неполный</p>`
      }
    </header>
    ${estimate.rooms
      .filter((room) => room.includeInEstimate)
      .map((room) => roomSection(room, printed))}
    ${
      commonItems.length > 0 &&
      html`<section class="room">
      <h2>Общие работы по объекту</h2>
      ${worksTable(commonItems, estimate)}
    </section>`
    }
    ${totals(estimate)}
    <p class="screen-only">
      <button type="button" onclick="print()">Напечатать или сохранить PDF</button>
    </p>
  </main>`
}

function roomSection(
  room: EstimateRoom,
  { estimate, audience, pictures, photosOf }: PrintedEstimate,
): Markup {
  const { measurement, ceilingSelection } = room
  const { calculated } = measurement
  const picture = pictures[room.id]
  const photos = photosOf?.(room.id) ?? []
  const result = estimate.summary.roomResults.find(({ id }) => id === room.id)
  const money = moneyOf(estimate)
  const isMeasured = !hasNobodysSizes(room)
  const isForWorkshop = audience === 'employee'
  const heights = isForWorkshop && ceilingHeights(room)
  const wishes = isForWorkshop && room.production && canvasWishes(room.production, measurement)
  return html`<section class="room">
    <h2>${room.name}</h2>
    <div class="plan ${isForWorkshop && 'for-workshop'}">
      ${isMeasured && roomPlan(measurement, isForWorkshop)}
      <dl>
        ${
          isMeasured &&
          calculated &&
          html`<dt>Площадь</dt>
          <dd>${decimals.format(calculated.areaMm2 / 1e6)}${NBSP}м²</dd>
          <dt>Периметр</dt>
          <dd>${decimals.format(calculated.perimeterMm / 1000)}${NBSP}м</dd>`
        }
        ${
          heights &&
          html`<dt>Высота</dt>
          <dd>${heights}</dd>`
        }
        ${
          isForWorkshop &&
          isMeasured &&
          html`<dt>План</dt>
          <dd>вид сверху</dd>`
        }
        ${
          ceilingSelection &&
          html`<dt>Потолок</dt>
          <dd>${ceilingSelection}</dd>`
        }
      </dl>
    </div>
    ${wishes && html`<p>Для цеха: ${wishes}</p>`}
    ${
      isForWorkshop &&
      isMeasured &&
      calculated &&
      html`<dl class="sizes">
      ${cuttingSizes(measurement).map(
        ([title, sizes]) =>
          html`<dt>${title}</dt>
            <dd>${sizes}</dd>`,
      )}
    </dl>`
    }
    ${isForWorkshop && roomWarnings(room).map((text) => html`<p class="warning">${text}</p>`)}
    ${
      picture &&
      html`<img class="future" src="${picture}" alt="Будущий потолок помещения «${room.name}»" />`
    }
    ${
      photos.length > 0 &&
      html`<div class="photos">
      ${photos.map((address) => html`<img src="${address}" alt="Фото помещения «${room.name}»" />`)}
    </div>`
    }
    ${worksTable(room.items, estimate)}
    ${
      result &&
      result.discountKopecks > 0 &&
      html`<p>
      Сумма: ${money(result.subtotalKopecks)} · скидка на помещение:
      −${money(result.discountKopecks)} · итого по помещению:
      <strong>${money(result.totalKopecks)}</strong>
    </p>`
    }
  </section>`
}

function roomWarnings(room: EstimateRoom): string[] {
  if (isUnmeasuredRoom(room)) return ['Размеры ещё не введены.']
  const { measurement, dimensionsConfirmed } = room
  const warnings: string[] = []
  if (!dimensionsConfirmed) warnings.push('Размеры помещения ещё не подтверждены.')
  if (!measurementIsValid(measurement))
    warnings.push(
      measurement.validationError ?? measurement.cutoutsError ?? 'Контур помещения некорректен.',
    )
  return warnings
}

function worksTable(items: EstimateItem[], estimate: PrintedEstimate['estimate']): Markup {
  if (items.length === 0) return html`<p class="muted">Позиций нет.</p>`
  const money = moneyOf(estimate)
  const lines = new Map(estimate.summary.lineResults.map((line) => [line.id, line]))
  return html`<table class="works">
    <thead>
      <tr>
        <th>Позиция</th>
        <th>Ед.</th>
        <th>Кол-во</th>
        <th>Цена</th>
        <th>Сумма</th>
      </tr>
    </thead>
    <tbody>
      ${items.map(
        ({ id, label, notes, quantity, unit, unitPriceKopecks }) =>
          html`<tr>
            <td>${label}${notes && html`<small>${notes}</small>`}</td>
            <td>${unit}</td>
            <td>${decimals.format(quantity)}</td>
            <td>${unitPriceKopecks === null ? 'не задана' : money(unitPriceKopecks)}</td>
            <td>${money(lines.get(id)?.totalKopecks ?? null)}</td>
          </tr>`,
      )}
    </tbody>
  </table>`
}

function totals(estimate: PrintedEstimate['estimate']): Markup {
  const { summary } = estimate
  const money = moneyOf(estimate)
  const rows: [title: string, amount: string, style?: string][] = []
  const { subtotalKopecks, roomsDiscountKopecks, discountKopecks } = summary
  if (roomsDiscountKopecks + discountKopecks > 0) rows.push(['Подытог', money(subtotalKopecks)])
  if (roomsDiscountKopecks > 0)
    rows.push(['Скидки на помещения', `−${money(roomsDiscountKopecks)}`])
  if (discountKopecks > 0) rows.push(['Скидка', `−${money(discountKopecks)}`])
  rows.push(['Итого', money(summary.totalKopecks), 'total'])
  if (summary.advanceKopecks > 0)
    rows.push(
      ['Аванс', money(summary.advanceKopecks)],
      ['Остаток', money(summary.remainderKopecks)],
    )
  const problem = summary.discountError ?? summary.remainderError
  return html`<dl class="totals">
      ${rows.map(
        ([title, amount, style = '']) =>
          html`<dt class="${style}">${title}</dt>
            <dd class="${style}">${amount}</dd>`,
      )}
    </dl>
    ${problem && html`<p class="warning">${problem}</p>`}`
}

function moneyOf({ currency }: Pick<EstimateDraft, 'currency'>) {
  const mark = estimateCurrencyLabel(currency)
  return (kopecks: number | null) =>
    kopecks === null ? '—' : `${formatMoney(kopecks)}${NBSP}${mark}`
}
