// The company's record as the phone keeps it in the profile, so that names, prices and catalogues
// are there without a network.

import { type Fields, fieldsOf, isPlainRecord, isRecordList } from '../../core/unknown-values.ts'
import type { CeilingSolution, CompanyProfile, PriceCatalog } from '../data-source/contract.ts'
import { request } from './requests.ts'
import type { SessionState } from './state.ts'
import { type CompanySnapshot, SessionError } from './types.ts'

const TEXT = {
  signIn: 'Нужен вход.',
  accountChanged: 'Account changed while refreshing company.',
}

/**
 * The scope is noted before the requests and compared after them, so that a record fetched for one
 * account is not written into another's profile. Answers null when the account changes during the
 * write itself.
 */
export async function updateCompany(state: SessionState): Promise<CompanySnapshot | null> {
  const { keeper } = state
  const { scopeKey, moduleKey } = keeper.current ?? {}
  // If this rejects, the record is not asked for; its answer is not used.
  await request(state, '/api/mobile/ping')
  const record = await request(state, `/api/modules/${encodeURIComponent(moduleKey ?? '')}`)
  if (!scopeKey || !moduleKey || keeper.current?.scopeKey !== scopeKey)
    throw new SessionError(TEXT.accountChanged)
  // An unusable record merges nothing, so the stored company stays and is what the caller gets.
  // The profile's own `moduleKey` wins over the one in the record.
  const company = await merge(state, isUsable(record) ? { ...record, moduleKey } : {})
  return keeper.current?.scopeKey === scopeKey ? company : null
}

/** Pages open with what is stored, also without a network: half a record would close them for days. */
function isUsable({ companyName, theme, ceilingPresets, estimateItemCatalog }: Fields): boolean {
  const { roomItems, commonItems } = fieldsOf(estimateItemCatalog)
  // A part that is missing or null passes; one of the wrong type rejects the whole record.
  return (
    typeof companyName === 'string' &&
    companyName.trim() !== '' &&
    [theme, estimateItemCatalog].every((part) => isPlainRecord(part ?? {})) &&
    [ceilingPresets, roomItems, commonItems].every((list) => isRecordList(list ?? []))
  )
}

export function cacheCompanyPrices(
  state: SessionState,
  catalog: PriceCatalog,
  { currency, solutions }: { currency?: string; solutions?: unknown[] } = {},
): Promise<CompanySnapshot> {
  // Currency and solutions that are not given leave the stored ones alone, while an empty list of
  // solutions does replace them.
  return merge(state, {
    estimateItemCatalog: catalog,
    ...(currency && { estimateCurrency: currency }),
    ...(solutions && { catalog: (solutions as CeilingSolution[]).map(shownSolution) }),
  })
}

export function cacheCompanyProfile(
  state: SessionState,
  companyProfile: CompanyProfile,
): Promise<CompanySnapshot> {
  return merge(state, { companyName: companyProfile.companyName, companyProfile })
}

/**
 * Replaces each given field whole, without merging inside it, and keeps the others. It builds on
 * the profile that `change` hands over, not on one read earlier.
 */
async function merge(
  { keeper }: SessionState,
  fields: Partial<CompanySnapshot>,
): Promise<CompanySnapshot> {
  if (!keeper.current) throw new SessionError(TEXT.signIn)
  const { company } = await keeper.change((profile) => ({
    ...profile,
    company: { ...profile.company, ...fields },
  }))
  return company
}

/** The instructions for the AI stay on the service. */
function shownSolution({ id, name, description }: CeilingSolution): CeilingSolution {
  return { id, name, description }
}
