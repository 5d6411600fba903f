// Who is signed in on the web. The session is a cookie that no script can read, so the page knows of
// it only what the service answers, and asks again while an employee works.

import { configureWebAuthentication } from '../../../data/data-source/index.ts'
import { beginSession, endSession, finishSignOut } from '../../../data/service-session.ts'
import { askAgainLater } from '../../../widgets/ask-again.ts'
import { byId } from '../../../widgets/dom.ts'
import { NO_CONNECTION, refusalOf } from '../../../widgets/failures.ts'
import { showNotice } from '../../../widgets/notices.ts'
import { addressParameter, leadTo } from '../address.ts'
import { loadModule, refreshCompany } from '../company.ts'
import { flushBeforeSwitch, loadEstimate } from '../documents.ts'
import { loadEstimatesList, renewOrders } from '../orders/list.ts'
import { refreshEstimateReleases } from '../papers/releases.ts'
import { countUnsentPhotos, sendPhotosOnceSignedIn } from '../rooms/media/upload-queue.ts'
import { offerLeftInput } from '../saving/recovery.ts'
import { retryFailedSave, scheduleSave } from '../saving/saving.ts'
import { lookForNewerVersion } from '../saving/server-changes.ts'
import { isAuthenticated, isOnWeb, signedInAs } from '../session.ts'
import { type CompanyUser, state } from '../state.ts'
import { saveStatusText, setAuthStatus } from '../status-lines.ts'
import { openThreeDFromLink } from '../three-d.ts'
import {
  acceptInvitation,
  dropInvitation,
  isInvited,
  tellInvited,
  wireInvitation,
} from './invitation.ts'
import { becomePerson, clearForNextPerson, isWorkOfNobody } from './person.ts'
import {
  askWhoIsHere,
  followOtherTabs,
  type ModuleSession,
  settleSession,
} from './session-check.ts'
import { updateAuthUi } from './signed-in-view.ts'

const CHECK_MS = 30_000

const TEXT = {
  revoked: 'Вход завершён сервером. Обратитесь к владельцу компании для восстановления доступа.',
  signedOut: 'Вход завершён. Войдите снова.',
  asCompany: 'Вы вошли в этот модуль.',
  asPerson: ({ displayName, role }: CompanyUser) =>
    `${displayName} · ${role === 'owner' ? 'владелец компании' : 'корвант'}`,
  asBefore: (person: CompanyUser | null) =>
    person ? `Вы уже вошли: ${TEXT.asPerson(person)}.` : 'Вы уже вошли в этот модуль.',
  noPassword: 'Введите пароль.',
  refused: 'Не удалось войти.',
  askToLeave:
    'Выйти из компании? Сохранённые на сервере сметы останутся и будут доступны после следующего входа.',
  photosWait: (count: number) =>
    `Ещё не отправлено фото: ${count}. Выйти? Если закрыть страницу, их придётся выбрать заново.`,
  left: 'Вы вышли из модуля.',
  leftOffline: 'Вы вышли из модуля. Связи нет: вход на сервере закроется, как только она появится.',
  workStays:
    'Смета, начатая без входа, осталась в этом браузере. Чтобы вернуться к ней, выйдите из модуля и обновите страницу.',
  otherPerson:
    'В этом браузере вошёл другой сотрудник. Несохранённый ввод прежнего ждёт его следующего входа.',
}

const signInBlock = () => byId('estimate-auth-block')
const input = (id: string) => byId<HTMLInputElement>(id)

/** Answers whether the service has told who is signed in. */
export async function wireWebAuthentication(): Promise<boolean | undefined> {
  if (!configureWebAuthentication(state.dataSource.kind, signInBlock())) return undefined
  byId('module-login-button').addEventListener('click', () => void moduleLogin())
  byId('module-logout-button').addEventListener('click', () => void moduleLogout())
  for (const id of ['company-login', 'module-password', 'company-invite-name'])
    byId(id).addEventListener('keydown', signInOnEnter)
  window.addEventListener('focus', () => void lookAround())
  window.addEventListener('online', () => void finishSignOut())
  followOtherTabs(checkModuleSession)
  setInterval(checkAgain, CHECK_MS)
  if (addressParameter('invite')) {
    // An invitation is for somebody new, whoever else works in this browser.
    wireInvitation(moduleLogin)
    updateAuthUi()
    return false
  }
  state.isSessionUnknown = true
  return checkModuleSession()
}

function signInOnEnter(event: KeyboardEvent) {
  if (event.key !== 'Enter') return
  event.preventDefault()
  event.stopPropagation()
  void (isInvited() ? acceptInvitation(moduleLogin) : moduleLogin())
}

function checkAgain() {
  if (state.employeeSessionActive && !document.hidden) void checkModuleSession()
}

/** Other tabs and people change what this page shows: orders, prices, and who is signed in. */
async function lookAround() {
  const asker = signedInAs()
  if (state.employeeSessionActive) await checkModuleSession()
  // After a change of person all of this has been loaded just now.
  if (asker !== signedInAs() || !isAuthenticated()) return
  void refreshCompany()
  renewOrders()
  void refreshEstimateReleases()
  void lookForNewerVersion()
}

// ---- The session as the service sees it ----

const checkModuleSession = async (): Promise<boolean> => isOnWeb() && askWhoIsHere(applySession)

/** The person whose session ended while they worked; undefined: they left by themselves, or have come back. */
let interrupted: CompanyUser | null | undefined

/** After an interruption the same person goes on in their estimate; for anybody else the address is emptied. */
function resumeEstimate() {
  if (interrupted !== undefined && interrupted?.id !== state.companyUser?.id) leadTo()
  interrupted = undefined
}

function applySession({ loggedIn, moduleKey, user }: Partial<ModuleSession>) {
  const { isSessionUnknown: isFirst, isSessionInDoubt: wasInDoubt } = state
  const { employeeSessionActive: wasActive, companyUser: former, id, destination } = state
  const isActive = loggedIn === true && moduleKey === state.moduleKey
  state.isSessionInDoubt = false
  // What was typed before the first answer goes on as this person's.
  const { isOther, isOtherPerson, leavesWork } = becomePerson((isActive && user) || null, {
    isActive,
    keepsInput: isFirst,
  })
  if (wasActive && isOther) {
    interrupted = former
    const { estimateIdFromLink, threeD } = destination
    leadTo({ estimateIdFromLink: id ?? estimateIdFromLink, threeD })
  }
  if (state.companyAccessRevoked) setAuthStatus(wasInDoubt ? TEXT.signedOut : TEXT.revoked)
  updateAuthUi()
  if (isOther && state.draft) void refreshCompany() // Prices may be personal.
  // An empty editor alone would look as if the work were lost.
  if (wasActive && !isActive) window.KORVANT_COMPANY_NAV?.open()
  if (!isFirst && !isOther && wasActive === isActive) {
    if (wasInDoubt) retryFailedSave()
    return
  }
  if (isActive) welcome()
  else if (isFirst) showNobody()
  else void loadEstimatesList()
  if (isActive && wasActive && isOtherPerson) showNotice(TEXT.otherPerson)
  if (isActive && leavesWork) void tellOnceOpened(TEXT.workStays)
}

function welcome() {
  showWhoIsSignedIn()
  if (!state.draft) return // Start-up loads the list and opens the link itself.
  takeUpNewEstimate()
  sendPhotosOnceSignedIn()
  void loadEstimatesList()
  resumeEstimate()
  void openEstimateFromLink()
}

function showNobody() {
  if (!state.draft) return
  setAuthStatus('')
  takeUpNewEstimate()
  void loadEstimatesList()
}

function takeUpNewEstimate() {
  if (state.hasUnsaved) scheduleSave()
  // Left input is offered before the first edit writes over it.
  else if (state.id === null) void offerLeftInput()
}

const showWhoIsSignedIn = () =>
  setAuthStatus(state.companyUser ? TEXT.asPerson(state.companyUser) : TEXT.asCompany)

// ---- Signing in and out ----

/** `usedInvitation`: the service's words about an invitation that was used before. */
export async function moduleLogin(usedInvitation?: string) {
  if (!isOnWeb()) return
  const password = input('module-password').value
  const button = byId<HTMLButtonElement>('module-login-button')
  button.disabled = true
  try {
    const refusal = password
      ? await signIn(input('company-login').value, password)
      : TEXT.noPassword
    if (refusal && refusal !== NO_CONNECTION && usedInvitation) await goOnAsBefore(usedInvitation)
    else if (refusal) refuse(refusal)
  } finally {
    button.disabled = false
  }
}

/** Whoever opens a used invitation again may still be signed in. */
async function goOnAsBefore(usedInvitation: string) {
  const leavesWork = isWorkOfNobody()
  if (!(await checkModuleSession())) refuse(NO_CONNECTION)
  else if (!state.employeeSessionActive) refuse(usedInvitation)
  else {
    input('module-password').value = '' // The form comes back with the next sign-out.
    const news = TEXT.asBefore(state.companyUser)
    void tellOnceOpened(leavesWork ? `${news} ${TEXT.workStays}` : news)
  }
}

/** Selects the password, which is nearly always what was wrong: the next key press replaces it. */
function refuse(reason: string) {
  if (isInvited()) tellInvited(reason)
  else setAuthStatus(reason, true)
  input('module-password').focus()
  input('module-password').select()
}

/** Answers why the service refused. Without authHeaders, which would carry the owner's password along. */
async function signIn(login: string, password: string): Promise<string | null> {
  const answer = await beginSession<ModuleSession>({
    moduleKey: state.moduleKey,
    login,
    password,
  })
  if (!answer.ok) return refusalOf(answer, TEXT.refused)
  const { leavesWork } = becomePerson(answer.data.user ?? null, { isActive: true })
  settleSession()
  dropInvitation()
  input('module-password').value = ''
  await loadModule()
  updateAuthUi()
  welcome()
  if (leavesWork) void tellOnceOpened(TEXT.workStays)
  return null
}

export async function moduleLogout() {
  if (!isOnWeb() || !confirm(TEXT.askToLeave)) return
  leadTo()
  if (!(await flushBeforeSwitch())) return
  const photos = countUnsentPhotos()
  if (photos > 0 && !confirm(TEXT.photosWait(photos))) return
  const ending = endSession()
  settleSession() // A check on its way would take this for a withdrawn access, and lock the page.
  state.employeeSessionActive = false
  clearForNextPerson()
  state.companyUser = null
  updateAuthUi()
  setAuthStatus(TEXT.left)
  if (!isAuthenticated()) void loadEstimatesList()
  const isHeard = await ending
  if (state.employeeSessionActive) return // Somebody has signed in meanwhile.
  if (!isHeard) setAuthStatus(TEXT.leftOffline)
  void refreshCompany()
}

// ---- What the address names ----

let linkedEstimate: ReturnType<typeof loadEstimate> | undefined

/** Opens the estimate and the 3D project that the address names, as soon as somebody may see them. */
export async function openEstimateFromLink({ isRepeated = false } = {}) {
  const { estimateLinkReady, destination, hasUnsaved } = state
  if (!estimateLinkReady || destination.openingWebLink || !isOnWeb() || !isAuthenticated()) return
  linkedEstimate = undefined
  // The address asks for nothing: an order that is being opened from the list goes on.
  if (destination.estimateIdFromLink === null && !destination.threeD) return
  // Whoever has begun to work meanwhile stays in their estimate.
  let own = leadTo({ ...(!hasUnsaved && destination), openingWebLink: true })
  const { estimateIdFromLink: id } = own
  try {
    linkedEstimate = id === null ? undefined : loadEstimate(id, { isRepeated })
    const failure = await linkedEstimate
    if (state.destination !== own) return
    if (failure === 'refused') own = leadTo({ ...own, estimateIdFromLink: null })
    // A repeated try without a connection says nothing new, and 3D would.
    if (failure !== 'lost' || !isRepeated) await openThreeDFromLink()
  } finally {
    if (state.destination === own) leadTo({ ...own, openingWebLink: false })
    // Only now: a try that comes while 3D still opens does nothing.
    if (state.destination.estimateIdFromLink) askAgainLater(openLinkAgain)
  }
}

async function openLinkAgain() {
  if (state.destination.estimateIdFromLink) await openEstimateFromLink({ isRepeated: true })
}

/** An estimate that opens takes all notices away, and one that does not has a notice of its own. */
async function tellOnceOpened(news: string) {
  const reader = signedInAs()
  const failure = await linkedEstimate
  if (reader === signedInAs()) showNotice(failure ? `${saveStatusText()} ${news}` : news)
}
