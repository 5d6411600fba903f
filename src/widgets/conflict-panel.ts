// The choice between the phone's and the service's version of an estimate: both in short, one button for each way
// out. Mounting it again for the same conflict shows how they stand by now; buttons and status stay as they are.

import type { MountConflictPanelOptions, PhoneDataSource } from '../data/phone-store/types.ts'
import type { ConflictAction, ConflictDescription } from '../data/sync/types.ts'
import { versionsOf } from './conflict-versions.ts'
import { $, el, scrollToElement } from './dom.ts'
import { showNotice } from './notices.ts'
import { setText } from './parts.ts'

type Core = Pick<PhoneDataSource, 'getConflict' | 'resolveConflict' | 'sync'>

const TEXT = {
  title: 'Конфликт с сервером — отправка этой сметы остановлена',
  pdf: 'PDF без сети печатает версию телефона — она не совпадает с сервером.',
  inputNotStored:
    'Не удалось сохранить последний ввод — выбор не выполнен. Данные на телефоне не изменены.',
  failed: 'Не удалось выполнить выбор. Данные на телефоне не изменены.',
  notice: 'Конфликт с сервером: нажмите, чтобы сравнить версии и выбрать одну.',
}

const COPY_QUESTION =
  'Сохранить вашу версию отдельной новой сметой вместе с фото и заметками? Исходная смета станет как на сервере.'

function questionFor({ kind, actions }: ConflictDescription, action: ConflictAction): string {
  if (action === 'copy') return COPY_QUESTION
  // A damaged version can't be copied, so its conflict lacks this action.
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
  // Looked up after the wait: another mounting may have put a panel there meanwhile.
  const shown = $('.estimate-conflict-panel', host)
  const key = conflict && [estimateId, conflict.detectedAt, conflict.kind].join(':')
  if (shown && conflict && shown.dataset.key === key) {
    showNewer.get(shown)?.(conflict)
    return shown
  }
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

/** Brings a panel up to date: the versions change while somebody goes on measuring. */
const showNewer = new WeakMap<HTMLElement, (conflict: ConflictDescription) => void>()

function createPanel(
  core: Core,
  options: MountConflictPanelOptions,
  found: ConflictDescription,
): HTMLElement {
  let conflict = found
  const message = el('p')
  // Whoever listens to the page hears the versions once, not after each number that is typed.
  const versions = el('div', { className: 'estimate-conflict-versions', ariaLive: 'off' })
  const status = el('p', { role: 'status' })
  const buttons = new Map(
    found.actions.map(({ action }) => {
      const button = el('button', { type: 'button', className: 'secondary-button' })
      button.addEventListener('click', () => void choose(action))
      return [action, button] as const
    }),
  )
  const panel = el(
    'section',
    { className: 'estimate-recovery-banner estimate-conflict-panel', role: 'alert' },
    el('p', {}, el('strong', {}, TEXT.title)),
    message,
    versions,
    el('div', { className: 'estimate-recovery-actions' }, ...buttons.values()),
    status,
  )
  const enable = (enabled: boolean) => {
    for (const button of buttons.values()) button.disabled = !enabled
  }

  const show = (newer: ConflictDescription) => {
    conflict = newer
    setText(message, `${newer.message} ${TEXT.pdf}`)
    versions.replaceChildren(...versionsOf(newer))
    for (const { action, label } of newer.actions) {
      const button = buttons.get(action)
      if (button) setText(button, label)
    }
  }
  show(found)
  showNewer.set(panel, show)

  async function choose(action: ConflictAction) {
    if (!confirm(questionFor(conflict, action))) return
    enable(false)
    try {
      status.textContent = await resolve(action, conflict)
    } catch (error) {
      console.warn('[conflict-panel]', error)
      status.textContent = (error as Error).message || TEXT.failed
    } finally {
      options.afterChoice?.()
    }
    enable(true)
  }

  /** Answers why nothing was changed; an empty text once the choice is stored. */
  async function resolve(
    action: ConflictAction,
    { detectedAt, serverRevision, kind }: ConflictDescription,
  ): Promise<string> {
    if (options.beforeResolve && !(await options.beforeResolve())) return TEXT.inputNotStored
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
