// The map of the estimate page: what it starts, and in which order. The only file of the page that
// runs code when it is loaded.

import { selectDataSource } from '../../data/data-source/index.ts'
import { moduleInAddress } from '../../data/module-key.ts'
import { keepFocusOnBusyButtons } from '../../widgets/busy-buttons.ts'
import { byId, retryPictures } from '../../widgets/dom.ts'
import { attachEstimateMenu } from '../../widgets/estimate-navigation/index.ts'
import { mountNotices } from '../../widgets/notices.ts'
import { mountCompanyScreens, mountLocalAccount, mountWebAccount } from './account/screens.ts'
import { openEstimateFromLink, wireWebAuthentication } from './account/sign-in.ts'
import { addressParameter, followDestination, leadTo, linkInAddress } from './address.ts'
import {
  loadModule,
  refreshAiViews,
  refreshCompany,
  refreshCompanyAfterPass,
  showAccessScreen,
} from './company.ts'
import { wireStaticEvents } from './controls.ts'
import { offerInputOfDeleted } from './deletion.ts'
import * as documents from './documents.ts'
import { redrawEditor } from './editor.ts'
import { followers } from './edits.ts'
import { menuOptions } from './menu.ts'
import { operations } from './operations.ts'
import * as orders from './orders/list.ts'
import { upsertCurrentEstimateOption } from './orders/select.ts'
import { recomputeAndRender } from './recount.ts'
import { refuseWhileRecording } from './rooms/media/voice-notes.ts'
import { takeBackRefusals } from './rooms/three-d-project.ts'
import { settleConflict } from './saving/conflict-host.ts'
import { readLastEstimateId } from './saving/copies.ts'
import { guardUnsavedInput } from './saving/leaving.ts'
import { keepAside, offerLeftInput } from './saving/recovery.ts'
import { scheduleSave } from './saving/saving.ts'
import {
  refreshLocalSyncMetadata,
  reloadIfChangedFromServer,
  takeOthersWork,
} from './saving/server-changes.ts'
import { isOnPhone, isOnWeb } from './session.ts'
import { keepsDocument, state } from './state.ts'
import * as status from './status.ts'
import { setSaveStatus } from './status-lines.ts'
import { mountWebThreeD } from './three-d.ts'

const TEXT = {
  storeClosed: 'Не удалось открыть постоянное хранилище на телефоне',
  unknownStoreError: 'Неизвестная ошибка SQLite.',
  nothingLost:
    'Уже сохранённые сметы не тронуты — редактор не открывается с пустым тестовым режимом вместо них, чтобы случайно не создать смету, которая никуда не сохранится.',
  notOpened: 'Не удалось открыть последнюю смету. Остальные сметы доступны в списке.',
  notStarted: 'Не удалось открыть «Замер и смету»',
  unexpected: 'Непредвиденная ошибка. Попробуйте ещё раз.',
}

// What follows each change of the open estimate.
Object.assign(followers, {
  recount: recomputeAndRender,
  save: scheduleSave,
  keepAside,
  redraw: redrawEditor,
  showProgress: () => void status.renderSyncStatus(),
} satisfies typeof followers)

Object.assign(operations, {
  followStoredEstimate: documents.followStoredEstimate,
  takeOthersWork,
  offerInputOfDeleted: (id) => void offerInputOfDeleted(id),
  leaveForNewEstimate: documents.leaveForNewEstimate,
  settleConflict: (id) => void settleConflict(id),
  upsertCurrentEstimateOption,
  refreshCompany,
  ordersCache: orders.ordersCache,
  upsertOrdersCacheEntry: orders.upsertOrdersCacheEntry,
  renderOrderCards: orders.renderOrderCards,
} satisfies typeof operations)

// Read first: on a phone the first empty estimate takes both names out of the address.
const asked = { estimate: addressParameter('estimate'), room: addressParameter('room') }
state.moduleKey = moduleInAddress()
guardUnsavedInput()
boot().catch((error: Error) => {
  console.error(error)
  showAccessScreen(TEXT.notStarted, [error.message || TEXT.unexpected])
})

async function boot() {
  keepFocusOnBusyButtons()
  mountNotices(byId('room-added-notices'))
  state.dataSource = await selectDataSource()
  const { kind, storageError, persistent } = state.dataSource
  if (kind === 'local-error') {
    const reason = storageError || TEXT.unknownStoreError
    showAccessScreen(TEXT.storeClosed, [reason, TEXT.nothingLost], 'local-storage-retry')
    return
  }
  listenToWindow()
  const hasSessionAnswer = await mountAccount()
  attachEstimateMenu(menuOptions)
  state.dataSource.sync?.subscribe(followSync)

  // Read before the first empty estimate forgets it.
  const lastId = !asked.estimate && persistent ? readLastEstimateId() : null
  if (isOnWeb()) leadTo(linkInAddress())
  documents.newEstimateDraft()
  const isUntouched = keepsDocument()
  wireStaticEvents(asked.estimate)
  if (!asked.estimate) {
    byId<HTMLDetailsElement>('customer-block').open = true
    if (!isOnWeb() || hasSessionAnswer) void offerLeftInput()
  }
  await loadModule()
  // What the address names does not wait for the list, which grows with the company.
  state.estimateLinkReady = true
  void openEstimateFromLink()
  await orders.loadEstimatesList()
  window.KORVANT_ESTIMATE_MENU?.refresh()
  // Whoever has begun to work meanwhile stays in their estimate.
  if (!isOnWeb() && isUntouched() && !state.hasUnsaved)
    await openAskedOrLast(lastId).catch(startWithoutEstimate)
}

/** True when the service has told whether somebody is signed in. */
async function mountAccount(): Promise<boolean> {
  const source = state.dataSource
  if (isOnWeb()) {
    mountWebThreeD()
    mountCompanyScreens()
  }
  const hasSessionAnswer = await wireWebAuthentication()
  if (isOnWeb()) mountWebAccount()
  // The employee's own module: requests, lists and copies are all kept under its key.
  if (isOnPhone() && source.moduleKey) state.moduleKey = source.moduleKey
  source.mountSessionPanel?.(async () => !refuseWhileRecording() && documents.flushBeforeSwitch())
  mountLocalAccount()
  const signIn = byId('orders-sign-in')
  signIn.addEventListener('click', () => window.KORVANT_COMPANY_NAV?.open())
  // Work begun on a phone without a sign-in stays there. After a sign-in the page starts anew.
  if (source.networkSession?.profile === null) signIn.classList.remove('is-hidden')
  return hasSessionAnswer === true
}

async function openAskedOrLast(lastId: string | null) {
  // An employee whose access was withdrawn sees the phone's account alone.
  if (state.dataSource.networkSession?.status.revoked) return
  const id = asked.estimate ?? lastId
  // Where the last estimate can't be opened, the order list says why: an update without a network sets it aside.
  if (id) await documents.loadEstimate(id, { isAsked: id === asked.estimate })
  const buttons = [...document.querySelectorAll<HTMLElement>('.estimate-room [data-three-d-room]')]
  const room = buttons.find(({ dataset }) => dataset.threeDRoom === asked.room)
  if (room && asked.room) window.KORVANT_ESTIMATE_MENU?.openRoom(asked.room)
  else if (lastId && state.id === lastId) window.KORVANT_ESTIMATE_MENU?.show('orders')
}

/** An estimate that cannot be shown must not close the page, which would open it at every start. */
function startWithoutEstimate(error: Error) {
  console.error(error)
  documents.newEstimateDraft()
  setSaveStatus(TEXT.notOpened)
}

function listenToWindow() {
  window.addEventListener('company-prices-changed', () => void loadModule())
  window.addEventListener('company-profile-changed', () => void loadModule())
  window.addEventListener('offline', () => {
    state.companyStatusReachable = false
    refreshAiViews()
    void status.renderSyncStatus()
  })
  window.addEventListener('online', () => {
    void refreshCompany()
    void status.renderSyncStatus()
    takeBackRefusals()
    retryPictures()
  })
  window.addEventListener('popstate', followDestination)
}

/** The marks of the order cards follow each pass, not each step of one. */
function followSync() {
  void status.renderSyncStatus()
  takeBackRefusals()
  refreshAiViews()
  // Asked during a pass, too: once a photo begins to go out, no later report names what has changed.
  void reloadIfChangedFromServer()
  if (state.dataSource.sync?.busy) return
  void orders.loadEstimatesList()
  refreshCompanyAfterPass()
  refreshLocalSyncMetadata().catch(() => {}) // The next pass brings the marks again.
}
