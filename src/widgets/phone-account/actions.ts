// What the buttons of the phone's account do. One action runs at a time, and the workspace takes no
// input meanwhile, so that no edit comes between the last save and a change of the account.

import { createLatest, type Latest } from '../../data/latest.ts'
import type { SessionProfile } from '../../data/network-session/types.ts'
import type { SyncPassResult } from '../../data/sync/types.ts'
import { el } from '../dom.ts'
import type { PanelElements } from './elements.ts'
import type { PhoneAccountOptions } from './options.ts'
import { companyOf, localOnlyLabel, logoutQuestion } from './texts.ts'

const TEXT = {
  wait: 'Подождите…',
  failed: 'Действие не выполнено. Данные сохранены.',
  syncing: 'Синхронизация идёт. Можно продолжать работу.',
  synced: 'Синхронизация выполнена: отправлено и получено.',
  notSynced: 'Синхронизация не завершена. Сметы сохранены на телефоне.',
  tick: 'Отметьте сметы, которые нужно отправить.',
  nothingToSend: 'Нет смет для отправки.',
  tickOne: 'Выберите хотя бы одну смету.',
  sendCancelled: 'Отправка отменена. Сметы остались на телефоне.',
  copiedOnce:
    'Каждая смета копируется один раз: что изменено в оригинале позже, остаётся только в нём.',
  alreadyCopied: 'Эта работа уже скопирована, повторных копий нет.',
  copied: (count: number) =>
    `Скопировано смет: ${count}. Перезапустите приложение, чтобы открыть их.`,
  copyFailed: (reason: string) => `${reason} Повторите копирование из экрана аккаунта.`,
}

interface ActionOptions extends PhoneAccountOptions {
  elements: PanelElements
  syncScreen: HTMLElement
  /** Repeats the panel's status line on the sync screen. */
  actionStatus: HTMLElement
  refresh(): void
}

/**
 * Wires the listeners once onto the elements it is given and hands back their panel; a second call
 * with the same elements would make each press act twice.
 */
export function createPanelActions(options: ActionOptions) {
  const { session, core, beforeSwitch, transfer, environment, elements } = options
  const { actionStatus, refresh } = options
  const { panel, status, options: list, selection } = elements
  // Shared by the runner and the sync passes. The runner calls it as an action starts, so a pass
  // still under way from an earlier press learns that its result is no longer wanted.
  const latestAction = createLatest()
  const run = createRunner(options, latestAction)
  const say = (text: string) => {
    status.textContent = text
  }

  const accountOf = (profile: SessionProfile) =>
    `«${companyOf(profile)}» (${profile.user.login ?? ''}) на ${environment}`

  /** `beforeSwitch` may refuse; then the panel only shows the present state again. */
  const guarded = (action: (profile: SessionProfile | null) => Promise<void>) => () =>
    run(async () => {
      // The profile is read after `beforeSwitch` has finished, not at the press, so the action
      // gets the one that holds by then. It may be null, as at a login.
      if (await beforeSwitch()) await action(session.profile)
      else refresh()
    })
  const withProfile = (action: (profile: SessionProfile) => Promise<void>) =>
    guarded(async (profile) => {
      if (profile) await action(profile)
      else refresh()
    })

  /** On a weak network a pass takes minutes, in which everybody goes on working. */
  async function startPass(outcome: (pass: SyncPassResult) => Promise<string>) {
    // This runs before the first await, while the runner still holds the panel, so the runner's
    // last step copies this text to the sync screen too.
    say(TEXT.syncing)
    // Asked for before the wait: an action started during the pass then outdates this one.
    const isWanted = latestAction()
    // A failed check becomes a result of kind "error", so `outcome` still runs and can ask what
    // has arrived. Without a sync the chain ends in undefined, which counts as an idle pass with
    // no message.
    const pass = await core.sync?.check(true).catch((error): SyncPassResult => {
      console.warn('[phone-account]', error)
      return { kind: 'error', message: (error as Error).message }
    })
    const text = await outcome(pass ?? { kind: 'idle', message: '' }).catch((error) => {
      console.warn('[phone-account]', error)
      return TEXT.notSynced
    })
    if (!isWanted()) return
    // Comes before the text, since the panel's state is written into the same status line.
    refresh()
    if (!session.status.revoked) say(text) // Of a closed access the panel tells more.
    // The runner has normally finished by now and copies nothing more, so the sync screen's line
    // is set here.
    actionStatus.textContent = status.textContent
  }

  const syncNow = guarded(async () => {
    // Not awaited: the runner ends at once and gives the workspace back while the pass goes on.
    void startPass(async (pass) => {
      if (!isSent(pass)) return pass.message || TEXT.notSynced
      return (await isAnythingLeft()) ? TEXT.notSynced : pass.message || TEXT.synced
    })
  })

  /** A pass comes to its end also beside an order that was refused, is in conflict or is held back. */
  async function isAnythingLeft(): Promise<boolean> {
    const summary = await core.sync?.summary()
    if (!summary) return false
    const { counts, deletionsPending, photosRefused } = summary
    const left = [counts.error, counts.conflict, counts.pending, deletionsPending, photosRefused]
    // One count above zero is enough: 0, 0, 2, 0, 0 gives true, five zeros give false.
    return left.some(Boolean)
  }

  async function hasArrived(estimateId: string): Promise<boolean> {
    const status = await core.sync?.statusFor(estimateId)
    // With 3 of 4 photos uploaded the estimate has not arrived; with 0 of 0 it has. An estimate
    // without a status has not arrived either.
    return status?.state === 'synced' && status.attachments.uploaded === status.attachments.photos
  }

  const listLocalOnly = withProfile(async ({ moduleKey }) => {
    const entries = await core.listLocalOnly(moduleKey)
    list.replaceChildren(
      ...entries.map((entry) =>
        el('label', {}, el('input', { type: 'checkbox', value: entry.id }), localOnlyLabel(entry)),
      ),
    )
    selection.hidden = entries.length === 0
    say(entries.length ? TEXT.tick : TEXT.nothingToSend)
  })

  const sendSelected = () =>
    run(async () => {
      // The ticks are read before `beforeSwitch`, so an empty choice is answered without starting
      // that step. This is why the action uses `run` directly and not `withProfile`.
      const ids = [...list.querySelectorAll<HTMLInputElement>('input:checked')].map(
        ({ value }) => value,
      )
      if (!ids.length) return say(TEXT.tickOne)
      const profile = (await beforeSwitch()) ? session.profile : null
      if (!profile) return refresh()
      const question = `Отправить выбранные сметы (${ids.length}) и их фото в ${accountOf(profile)}? Остальные сметы останутся только на телефоне.`
      if (!confirm(question)) return say(TEXT.sendCancelled)
      const queued = await core.enqueueLocalOnly(profile.moduleKey, ids)
      // Hidden after the queueing has succeeded: if that throws, the list stays open with its
      // ticks.
      selection.hidden = true
      void startPass(async (pass) => {
        // Asks after each chosen estimate instead of trusting the pass as a whole, which also
        // covers other work. If 2 of 3 have arrived, the text names the number queued and a
        // reason, not a success.
        const arrived = await Promise.all(ids.map(hasArrived))
        if (arrived.every(Boolean)) return `Поставлено в очередь и отправлено: ${queued}.`
        const reason = (!isSent(pass) && pass.message) || TEXT.notSynced
        return `Поставлено в очередь: ${queued}. ${reason}`
      })
    })

  const refreshCompany = withProfile(async ({ moduleKey }) => {
    await session.updateCompany()
    // Reads the profile from the session again, because the argument was taken before the update.
    // The cache must be written before the reload, which drops what this page holds in memory.
    if (session.profile) await core.cacheCompany(moduleKey, session.profile.company)
    location.reload()
  })

  const copyOldWork = withProfile(async (profile) => {
    const question = `Копировать старую локальную работу в ${accountOf(profile)}? Оригиналы останутся. На сервер копии уйдут только по кнопке «Отправить сметы и фото, сохранённые только на телефоне». ${TEXT.copiedOnce}`
    if (!confirm(question)) return refresh()
    const { alreadyCopied, count } = await transfer(profile)
    refresh()
    say(alreadyCopied ? TEXT.alreadyCopied : TEXT.copied(count))
  })

  const logout = withProfile(async ({ moduleKey }) => {
    const { data } = await core.listEstimates(moduleKey)
    // A summary that fails does not stop the logout; the question then counts 0 pending. A failing
    // list of estimates does stop it, with the workspace still shown.
    const summary = await core.sync?.summary().catch(() => undefined)
    const work = { estimates: data.estimates ?? [], pending: summary?.counts.pending ?? 0 }
    if (!confirm(logoutQuestion(work))) return refresh()
    const workspace = document.getElementById('estimate-workspace')
    workspace?.classList.add('is-hidden')
    try {
      await session.logout()
    } catch (error) {
      // The workspace stays closed to whom the service has shut out.
      workspace?.classList.toggle('is-hidden', session.status.revoked)
      // Passed on so that the runner shows the failure; it also skips the fresh start below.
      throw error
    }
    startAgain()
  })

  async function copyAtLogin() {
    const { profile } = session
    if (!profile) return
    const question = `Копировать старую локальную работу в ${accountOf(profile)}? Оригиналы останутся. На сервер копии сами не отправляются. ${TEXT.copiedOnce}`
    if (!confirm(question)) return
    try {
      await transfer(profile)
    } catch (error) {
      // Caught here, so that a failed copy does not turn a successful login into a failed action.
      // An alert waits to be read, whereas the status line would vanish with the page that is
      // about to be replaced.
      alert(TEXT.copyFailed((error as Error).message))
    }
  }

  elements.form.addEventListener('submit', (event) => {
    event.preventDefault()
    const { fields } = elements
    const choice = fields.transferChoice.value
    const form = {
      moduleKey: fields.moduleKey.value,
      login: fields.login.value,
      password: fields.password.value,
    }
    // Emptied as soon as it is copied, so the password does not stay in the field when the login
    // is refused, fails or is dropped because another action runs.
    fields.password.value = ''
    void guarded(async () => {
      await session.login(form)
      refresh()
      if (choice === 'copy') await copyAtLogin()
      startAgain()
    })()
  })
  const clicks: [HTMLElement, () => unknown][] = [
    [elements.syncNow, syncNow],
    [elements.sendLocal, listLocalOnly],
    [elements.sendSelected, sendSelected],
    [elements.refresh, refreshCompany],
    [elements.copy, copyOldWork],
    [elements.logout, logout],
  ]
  for (const [button, action] of clicks) button.addEventListener('click', () => void action())
  elements.cancelSelection.addEventListener('click', () => {
    selection.hidden = true
    refresh()
  })
  return panel
}

/** Whether nothing has stopped the sending: the pass's message then tells only of what was received. */
const isSent = ({ kind }: SyncPassResult) => kind === 'ok' || kind === 'partial'

/** The address may name an estimate that only the former store holds. */
function startAgain() {
  const address = new URL(location.href)
  address.searchParams.delete('estimate')
  // Without a fragment the browser loads the page anew even if the rest of the address is
  // unchanged; with one it might merely scroll. `?estimate=7&a=1#b` becomes `?a=1`.
  address.hash = ''
  location.replace(address)
}

function createRunner(
  { session, elements, syncScreen, actionStatus }: ActionOptions,
  latestAction: Latest,
) {
  const { panel, status } = elements
  let running = false
  const buttons = () => [panel, syncScreen].flatMap((root) => [...root.querySelectorAll('button')])
  /** The pressed button may stand a screen below the line that tells what comes of it. */
  const tell = (text: string, isFailure = false) => {
    for (const line of [status, actionStatus]) {
      line.textContent = text
      line.classList.toggle('estimate-error', isFailure)
      line.scrollIntoView({ block: 'nearest' })
    }
  }

  return async (action: () => Promise<void> | void) => {
    // A press during another action is dropped, not queued. No await stands between this test and
    // the next line, so two presses cannot both pass.
    if (running) return
    running = true
    latestAction()
    const workspace = document.getElementById('estimate-workspace')
    // Kept because something else may have put the workspace out of reach already; the end
    // restores that state instead of opening it.
    const wasInert = workspace?.inert ?? false
    if (workspace) workspace.inert = true
    // Remembers just the buttons that were enabled, so that the end does not switch on one that
    // was disabled beforehand.
    const disabled = buttons().filter((button) => !button.disabled)
    for (const button of disabled) button.disabled = true
    tell(TEXT.wait)
    let isFailure = false
    try {
      await action()
    } catch (error) {
      isFailure = true
      const { message } = error as Error
      // The session's own notice goes before the error's message. The error ends here, so callers
      // may leave the promise unawaited.
      status.textContent = session.recoveryNotice || message || TEXT.failed
    } finally {
      running = false
      if (workspace) workspace.inert = wasInert
      for (const button of disabled) button.disabled = false
      // Repeats whatever the action or the error left in the status line on both lines, and clears
      // the error mark after a success.
      tell(status.textContent ?? '', isFailure)
    }
  }
}
