// What the phone's account says about its work and its saved price list.

import { estimateCurrencyLabel } from '../../core/estimate-calculation/index.ts'
import type { SessionProfile } from '../../data/network-session/types.ts'
import type { LocalOnlyEntry } from '../../data/phone-store/types.ts'
import type { SyncSummary } from '../../data/sync/types.ts'
import { dotted } from '../parts.ts'

/**
 * An empty company name also gives way to the module key, which `??` would not do.
 */
export const companyOf = ({ company, moduleKey }: SessionProfile) =>
  company.companyName || moduleKey

/**
 * A state that no estimate is in may be absent from `counts`, so a missing entry is read as 0.
 * Both the long line and the row's subtitle take their figures from here.
 */
const attentionOf = ({ counts, accessReview }: SyncSummary) => ({
  errors: counts.error ?? 0,
  conflicts: counts.conflict ?? 0,
  accessReview,
})

export function summaryLine(summary: SyncSummary, localOnly: number): string {
  const { counts, deletionsPending, lastPass } = summary
  const { errors, conflicts, accessReview } = attentionOf(summary)
  // Waiting and synced estimates are told even at 0. Each other part is a string only when its
  // count is above zero, and otherwise a falsy value in place of words.
  const parts = [
    `ожидают отправки: ${counts.pending ?? 0}`,
    `совпадают с сервером: ${counts.synced ?? 0}`,
    conflicts &&
      `конфликт с сервером: ${conflicts} (откройте смету и выберите версию; обе сохранены)`,
    errors && `ошибка отправки: ${errors}`,
    deletionsPending && `удалений ждут отправки: ${deletionsPending}`,
    localOnly && `только на телефоне: ${localOnly}`,
    accessReview &&
      `без подтверждённого доступа: ${accessReview} (подключитесь к серверу для проверки; правки и фото сохранены отдельно)`,
    refusedPhotos(summary),
  ]
  const line = `Отправка смет: ${dotted(...parts)}.`
  return lastPass.message ? `${line} ${lastPass.message}` : line
}

/** The most pressing state, for the row that leads to the sync screen. */
export const rowSubtitle = (summary: SyncSummary, localOnly: number): string =>
  dotted(stateOfEstimates(summary, localOnly), refusedPhotos(summary))

/** Refused photos are told apart: their estimate may count as sent, since a newer save has gone out after them. */
const refusedPhotos = ({ photosRefused }: SyncSummary) =>
  photosRefused > 0 && `не принято фото: ${photosRefused}`

/**
 * Only the first state that holds is told: trouble, then waiting work, then work kept on the phone
 * alone. With 2 pending and 3 local-only estimates the row speaks of the 2 and leaves the 3 to the
 * sync screen.
 */
function stateOfEstimates(summary: SyncSummary, localOnly: number): string {
  const { counts, deletionsPending } = summary
  const { errors, conflicts, accessReview } = attentionOf(summary)
  if (errors || conflicts || accessReview) {
    // Both figures stand here even when one is 0, while the access count is added only when there
    // is one.
    const line = `Требуется внимание · ошибок: ${errors} · конфликтов: ${conflicts}`
    return accessReview ? `${line} · проверить доступ: ${accessReview}` : line
  }
  if (counts.pending || deletionsPending) {
    // Deletions alone also lead here: with none pending and one deletion the row says 0 waiting
    // and 1 deletion.
    const line = `Ожидают отправки: ${counts.pending ?? 0}`
    return deletionsPending ? `${line} · удалений: ${deletionsPending}` : line
  }
  return localOnly ? `Только на телефоне: ${localOnly}` : 'Нет ожидающих отправки смет'
}

export function localOnlyLabel({ id, name, updatedAt, number }: LocalOnlyEntry): string {
  const time = updatedAt ? new Date(updatedAt).toLocaleString('ru-RU') : ''
  // An estimate without a number is told apart by the last eight characters of its id. A number of
  // 0 would still be shown as a number.
  return ` ${name} · ${time} · №${number ?? id.slice(-8)}`
}

/**
 * Covers both kinds of line in one shape: those priced in kopecks and those with a plain `price`
 * and a currency of their own.
 */
interface CatalogLine {
  label?: string
  name?: string
  unit?: string
  unitPriceKopecks?: number | null
  price?: number | null
  currency?: string
}

/** The price list as it is kept on the phone, one line a work. */
export function catalogLines({ company }: SessionProfile): string[] {
  const { estimateItemCatalog: prices, threeDCatalog, estimateCurrency } = company
  // The order on the screen is room works, common works, then the 3D catalog; a list that is
  // missing counts as empty.
  const lines = [
    ...(prices?.roomItems ?? []),
    ...(prices?.commonItems ?? []),
    ...(threeDCatalog ?? []),
  ] as CatalogLine[]
  return lines.map((line) => {
    const { unitPriceKopecks } = line
    // 12550 kopecks become 125.5 and are printed as 125.50. Without a number in kopecks the plain
    // `price` is used.
    const price = typeof unitPriceKopecks === 'number' ? unitPriceKopecks / 100 : line.price
    // A line that has the kopeck field takes the company's currency; only a line without the field
    // brings its own.
    const currency = unitPriceKopecks === undefined ? line.currency : estimateCurrency
    const parts = [line.label || line.name || '', line.unit].filter(Boolean)
    // Tested by type, so that a price of 0 is printed as 0.00, while null or a missing price
    // leaves just the name and unit.
    if (typeof price === 'number')
      parts.push(`${price.toFixed(2)} ${estimateCurrencyLabel(currency)}`)
    return parts.join(' · ')
  })
}

interface LeavingWork {
  estimates: { customer?: { name?: string } }[]
  pending: number
}

export function logoutQuestion({ estimates, pending }: LeavingWork): string {
  // At most three names are given, but the count beside them is the full one: five estimates read
  // as 5 with three names. A count of 0 below drops its whole sentence through `filter(Boolean)`,
  // so the question itself may stand alone.
  const names = estimates.slice(0, 3).map(({ customer }) => customer?.name || 'Без названия')
  return [
    estimates.length && `Смет на телефоне: ${estimates.length} (${names.join(', ')}). `,
    pending &&
      `Не отправлено на сервер: ${pending} — очередь сохранится и продолжится после входа того же сотрудника. `,
    'Выйти? Все сметы и файлы аккаунта останутся на телефоне и будут доступны после личного входа того же сотрудника.',
  ]
    .filter(Boolean)
    .join('')
}
