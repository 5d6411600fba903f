// The company whose project this is: its name and colours, the fixtures that it sells, and whether its
// people can have pictures made by AI right now.

import { type AiAvailabilityResult, aiAvailability } from '../../core/company-status.ts'
import { isLampCategory } from '../../core/three-d-project/lamp-kinds.ts'
import { fieldsOf, isPlainRecord, listOf } from '../../core/unknown-values.ts'
import type { ModuleRecord, SourceResult } from '../../data/data-source/contract.ts'
import { fateOf } from '../../data/service-request.ts'
import { askAgainLater, FIRST_PAUSE_MS } from '../../widgets/ask-again.ts'
import { applyCompanyTheme } from '../../widgets/company-theme.ts'
import { byId, el } from '../../widgets/dom.ts'
import { refusalOf } from '../../widgets/failures.ts'
import { fillSelect } from '../../widgets/parts.ts'
import { formatPrice } from './facts.ts'
import { isAuthenticated, ownerToken, request } from './service.ts'
import { type CatalogFixture, state } from './state.ts'

const TEXT = {
  noModule: 'Модуль не найден.',
  noService: 'Сервер временно недоступен. Попробуйте позже.',
  eyebrow: (name: string) => `${name.toLocaleUpperCase('ru-RU')} · 3D-КОНФИГУРАТОР`,
  fixture: ({ name, price, currency, unit }: CatalogFixture) =>
    `${name} · ${formatPrice(price, currency)}/${unit}`,
  noFixtures: 'Каталог компании пока не добавлен',
  checkingAi: 'Проверяем доступность ИИ-визуализации.',
}

/** For the page's start, which can't do without it: a lost answer is asked for once more. */
export const loadFirstCompany = (): Promise<ModuleRecord> =>
  loadCompany().catch(async (error: Error) => {
    if (isRefused(error)) throw error
    await new Promise((resolve) => setTimeout(resolve, FIRST_PAUSE_MS))
    return loadCompany()
  })

/** Throws a sentence for the employee. */
async function loadCompany(): Promise<ModuleRecord> {
  const token = ownerToken()
  const answer = await request<ModuleRecord>(`/api/modules/${state.page.moduleKey}`)
  const company = answer.data as ModuleRecord
  const refusal = answer.status === 404 ? TEXT.noModule : TEXT.noService
  if (!answer.ok || !company.companyName)
    throw new Error(refusalOf(answer, refusal), { cause: answer })
  remember(company, token)
  return company
}

/** What the service has refused it would refuse again. */
const isRefused = ({ cause }: Error) => fateOf(cause as SourceResult) === 'refused'

export function showCompany(company: ModuleRecord) {
  byId('three-d-eyebrow').textContent = TEXT.eyebrow(company.companyName)
  applyCompanyTheme(fieldsOf(company.theme))
  state.page.catalog = listOf(company.threeDCatalog).filter(isFixture)
  const select = byId<HTMLSelectElement>('fixture-select')
  const choices = state.page.catalog.map((fixture) => ({
    value: fixture.id,
    text: TEXT.fixture(fixture),
  }))
  select.disabled = choices.length === 0
  fillSelect(select, choices.length > 0 ? choices : [{ value: '', text: TEXT.noFixtures }])
  select.value = state.design.fixtureId ?? ''
}

/** What hangs from anything but the ceiling is no lamp of this page. */
function isFixture(value: unknown): value is CatalogFixture {
  if (!isPlainRecord(value) || !isLampCategory(value.category)) return false
  return !value.model || fieldsOf(fieldsOf(value.model).mount).type === 'ceiling'
}

// ---- Pictures by AI ----

/** Drops the answer when the owner's password was changed meanwhile: it tells nothing of the new one. */
function remember(company: ModuleRecord | null, token: string) {
  if (token !== ownerToken()) return
  state.access.isReachable = company !== null
  if (company) state.access.company = company
}

export function aiState(): Pick<AiAvailabilityResult, 'available' | 'text'> {
  const { company, isReachable } = state.access
  const known = state.page.bridge?.readAiState()
  if (known) return known
  // The page is still starting: nothing is known of the sign-in or the connection.
  if (!company && !state.page.isSceneReady) return { available: false, text: TEXT.checkingAi }
  const authorized = company?.aiAuthorized
  return aiAvailability({
    // Only what the service allows with a typed password shows whether it is right.
    authenticated: state.access.isEmployee || (isAuthenticated() && authorized === true),
    authorized,
    reachable: isReachable && navigator.onLine !== false,
  })
}

/** Asks anew what AI may do here. A failure shows in the line about AI, and nowhere else. */
export async function refreshAiState(): Promise<void> {
  const { bridge } = state.page
  const token = ownerToken()
  if (bridge?.refreshAiState) await Promise.resolve(bridge.refreshAiState()).catch(() => {})
  else
    await loadCompany().catch((error: Error) => {
      remember(null, token)
      if (!isRefused(error)) askAgainLater(refreshAiState)
    })
  showAiState()
}

/** Only one thing is made by AI at a time. Afterwards it is asked anew whether AI can be used. */
export async function whileAiWorks(work: () => Promise<void>): Promise<void> {
  state.access.isAiAtWork = true
  showAiState()
  try {
    await work()
  } finally {
    state.access.isAiAtWork = false
    showAiState()
    void refreshAiState()
  }
}

export function showAiState() {
  const { available, text } = aiState()
  const photos = state.stored.referencePhotos.length
  const isFree = available && !state.access.isAiAtWork
  const renderButton = byId<HTMLButtonElement>('create-photo-render')
  renderButton.disabled = !isFree || photos === 0
  // On the phone the analysis itself brings the photos of the walk.
  const fewest = state.page.bridge ? 0 : 2
  byId<HTMLButtonElement>('analyze-project-photos').disabled = !isFree || photos < fewest
  const line = document.getElementById('three-d-ai-availability') ?? createAiLine(renderButton)
  if (line.textContent !== text) line.textContent = text
}

function createAiLine(before: HTMLElement) {
  const line = el('p', { id: 'three-d-ai-availability', className: 'hint', role: 'status' })
  before.before(line)
  return line
}
