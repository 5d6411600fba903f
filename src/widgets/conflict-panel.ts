// The choice between the phone's and the service's version of an estimate: both in short, one button
// for each way out. Mounting it again for the same conflict leaves the shown panel alone.

import { estimateCurrencyLabel, roundQuantity } from '../core/estimate-calculation/index.ts'
import type { MountConflictPanelOptions, PhoneDataSource } from '../data/phone-store/types.ts'
import type {
  ConflictAction,
  ConflictDescription,
  ConflictVersionSummary,
} from '../data/sync/types.ts'
import { $, el, scrollToElement } from './dom.ts'
import { showNotice } from './notices.ts'

type Core = Pick<PhoneDataSource, 'getConflict' | 'resolveConflict' | 'sync'>

const TEXT = {
  title: 'Конфликт с сервером — отправка этой сметы остановлена',
  pdf: 'PDF без сети печатает версию телефона — она не совпадает с сервером.',
  onPhone: 'На телефоне',
  deletedOnServer: 'На сервере (удалена)',
  onServer: (revision: number | null) => `На сервере (версия ${revision ?? '?'})`,
  noVersion: 'Нет (удалена на сервере или ещё не получена).',
  inputNotStored:
    'Не удалось сохранить последний ввод — выбор не выполнен. Данные на телефоне не изменены.',
  failed: 'Не удалось выполнить выбор. Данные на телефоне не изменены.',
  notice: 'Конфликт с сервером: нажмите, чтобы сравнить версии и выбрать одну.',
  phone: 'Телефон',
  address: 'Адрес',
  date: 'Дата замера',
  employee: 'Замерщик',
  advance: 'Аванс',
  notes: 'Заметки',
  roomNotes: (room: string) => `${room}, заметки`,
}

const COPY_QUESTION =
  'Сохранить вашу версию отдельной новой сметой вместе с фото и заметками? Исходная смета станет как на сервере.'

function questionFor({ kind, actions }: ConflictDescription, action: ConflictAction): string {
  if (action === 'copy') return COPY_QUESTION
  // A damaged version can't be copied.
  const noWayBack = actions.some(({ action }) => action === 'copy')
    ? 'Открыть архив в приложении нельзя: чтобы ничего не потерять, сохраните свою версию отдельной сметой.'
    : 'Открыть архив в приложении нельзя.'
  if (kind === 'deleted_on_server' && action === 'server')
    return `Согласиться с удалением? Смета пропадёт с телефона, ваша версия сохранится в архиве на телефоне. ${noWayBack}`
  if (kind === 'delete_rejected' && action === 'mine')
    return 'Удалить смету и на сервере, несмотря на изменения там?'
  return action === 'mine'
    ? `Отправить вашу версию поверх показанной версии сервера? Версия сервера сохранится в архиве на телефоне. Если сервер успел измениться ещё раз — снова появится выбор. ${noWayBack}`
    : `Заменить смету на телефоне версией сервера? Ваша версия сохранится в архиве на телефоне. ${noWayBack}`
}

export async function mountConflictPanel(
  core: Core,
  options: MountConflictPanelOptions,
): Promise<HTMLElement | null> {
  const { host, estimateId } = options
  const conflict = (await core.getConflict?.(estimateId).catch(reportUnread)) ?? null
  // Looked up after the wait: another mounting may have put one there meanwhile.
  const shown = $('.estimate-conflict-panel', host)
  const key = conflict && [estimateId, conflict.detectedAt, conflict.kind].join(':')
  if (key && shown?.dataset.key === key) return shown
  shown?.remove()
  if (!conflict || !key) return null
  const panel = createPanel(core, options, conflict)
  panel.dataset.key = key
  host.prepend(panel)
  // Below a drawing or a 3D project nobody sees the page move: the choice is there on the way back.
  if (document.body.classList.contains('is-covered')) panel.scrollIntoView()
  else if (!isInSight(panel)) showNotice(TEXT.notice, () => scrollToElement(panel, 'start'))
  return panel
}

function isInSight(panel: HTMLElement): boolean {
  const { top, bottom } = panel.getBoundingClientRect()
  return bottom > 0 && top < innerHeight
}

function reportUnread(error: unknown) {
  console.warn('[conflict-panel] Конфликт не прочитан', error)
  return null
}

function createPanel(
  core: Core,
  options: MountConflictPanelOptions,
  conflict: ConflictDescription,
): HTMLElement {
  const { kind, serverRevision, local, server, message } = conflict
  const isDeleted = kind === 'deleted_on_server'
  const status = el('p', { role: 'status' })
  const buttons = conflict.actions.map(({ action, label }) => {
    const button = el('button', { type: 'button', className: 'secondary-button' }, label)
    button.addEventListener('click', () => void choose(action))
    return button
  })
  const panel = el(
    'section',
    { className: 'estimate-recovery-banner estimate-conflict-panel', role: 'alert' },
    el('p', {}, el('strong', {}, TEXT.title)),
    el('p', {}, `${message} ${TEXT.pdf}`),
    el(
      'div',
      { className: 'estimate-conflict-versions' },
      versionCard(TEXT.onPhone, local, server),
      isDeleted
        ? versionCard(TEXT.deletedOnServer, null)
        : versionCard(TEXT.onServer(serverRevision), server, local),
    ),
    el('div', { className: 'estimate-recovery-actions' }, ...buttons),
    status,
  )
  const enable = (enabled: boolean) => {
    for (const button of buttons) button.disabled = !enabled
  }

  async function choose(action: ConflictAction) {
    if (!confirm(questionFor(conflict, action))) return
    enable(false)
    try {
      status.textContent = await resolve(action)
    } catch (error) {
      console.warn('[conflict-panel]', error)
      status.textContent = (error as Error).message || TEXT.failed
    } finally {
      options.afterChoice?.()
    }
    enable(true)
  }

  /** Answers what to say when nothing was changed. */
  async function resolve(action: ConflictAction): Promise<string> {
    if (options.beforeResolve && !(await options.beforeResolve())) return TEXT.inputNotStored
    const { detectedAt } = conflict
    const result = await core.resolveConflict?.(options.estimateId, action, {
      detectedAt,
      serverRevision,
      kind,
    })
    if (!result) return TEXT.failed
    if (result.ok) {
      panel.remove()
      try {
        await options.onResolved?.(result)
      } finally {
        // The choice is stored, whatever the page makes of it; the service must hear of it.
        await core.sync?.check(true)
      }
      return ''
    }
    if (!result.stale) return result.error
    panel.remove()
    const fresh = await mountConflictPanel(core, options)
    const freshStatus = fresh && $('[role="status"]', fresh)
    if (freshStatus) freshStatus.textContent = result.error
    return result.error
  }
  return panel
}

/** Marks the lines in which the version differs from the other one. */
function versionCard(
  title: string,
  version: ConflictVersionSummary | null,
  other: ConflictVersionSummary | null = null,
): HTMLElement {
  const lines = version ? versionLines(version) : [TEXT.noVersion]
  const otherLines = other ? versionLines(other) : lines
  const differences = version && other ? differingDetails(version, other) : []
  return el(
    'div',
    { className: 'estimate-conflict-version' },
    el('h3', {}, title),
    ...lines.map((line) =>
      el('p', { className: otherLines.includes(line) ? '' : 'is-different' }, line),
    ),
    ...differences.map((line) => el('p', { className: 'is-different' }, line)),
  )
}

export function versionLines(version: ConflictVersionSummary): string[] {
  const { customerName, totalKopecks, currency, rooms, commonItems } = version
  return [
    `Объект: ${customerName || 'Без названия'}`,
    `Итог: ${totalKopecks === null ? '—' : moneyText(totalKopecks, currency)}`,
    ...rooms.map(
      ({ name, areaM2, perimeterM, items }) =>
        `${name}: ${sizeText(areaM2, 'м²')}, периметр ${sizeText(perimeterM, 'м')}, строк работ ${items}`,
    ),
    `Общих работ: ${commonItems}`,
  ]
}

/** Whatever else would be lost with this version; equal details would only hide it. */
export function differingDetails(
  version: ConflictVersionSummary,
  other: ConflictVersionSummary,
): string[] {
  const [own, others] = [detailsOf(version), detailsOf(other)]
  return [...new Set([...own.keys(), ...others.keys()])]
    .filter((name) => (own.get(name) ?? '') !== (others.get(name) ?? ''))
    .map((name) => `${name}: ${own.get(name) || '—'}`)
}

function detailsOf(version: ConflictVersionSummary): Map<string, string> {
  const { customer, advanceKopecks, currency, notes, rooms } = version
  const details = new Map([
    [TEXT.phone, customer.phone],
    [TEXT.address, customer.address],
    [TEXT.date, customer.date.split('-').reverse().join('.')],
    [TEXT.employee, customer.employee],
    [TEXT.advance, advanceKopecks ? moneyText(advanceKopecks, currency) : ''],
    [TEXT.notes, notes],
  ])
  for (const room of rooms) {
    const name = TEXT.roomNotes(room.name)
    const texts = [details.get(name), room.notes] // Two rooms may have one name.
    details.set(name, texts.filter(Boolean).join('; '))
  }
  return details
}

const moneyText = (kopecks: number, currency: string) =>
  `${(kopecks / 100).toLocaleString('ru-RU', { maximumFractionDigits: 2 })} ${estimateCurrencyLabel(currency)}`

const sizeText = (value: number | null, unit: string) =>
  value === null ? '—' : `${roundQuantity(value).toFixed(2).replace('.', ',')} ${unit}`
