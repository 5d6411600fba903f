// Questions about the open project that many parts of the editor ask. They read the state and change nothing.

import {
  estimateCurrencyLabel,
  formatMoney,
  rublesToKopecks,
  USUAL_CURRENCY,
} from '../../core/estimate-calculation/index.ts'
import type { ProjectRoom } from '../../core/three-d-project/index.ts'
import { type CatalogFixture, state } from './state.ts'

/** The room as the rules of core want it: what was measured wins over what was drawn. */
export const projectRoom = (): ProjectRoom => ({
  ...state.design,
  roomSpec: state.stored.roomSpec,
})

/** A measured room is only changed in its estimate. */
export const isLinked = () => state.stored.roomSpec !== undefined

export const fixtureById = (id: string | null): CatalogFixture | null =>
  state.page.catalog.find((fixture) => fixture.id === id) ?? null

export const selectedFixture = () => fixtureById(state.design.fixtureId)

export const selectedItem = () =>
  state.design.obstacles.find(({ id }) => id === state.screen.selectedItemId) ?? null

/** Whole roubles; of a dollar the cents count, too. */
export function formatPrice(price: number, currency = USUAL_CURRENCY): string {
  const shown = currency === 'RUB' ? Math.round(price) : price
  return `${formatMoney(rublesToKopecks(shown) ?? Number.NaN)} ${estimateCurrencyLabel(currency)}`
}

const russianDay = new Intl.DateTimeFormat('ru-RU')

export function dayOf(moment: string): string {
  const date = new Date(moment)
  return Number.isNaN(date.getTime()) ? '—' : russianDay.format(date)
}
