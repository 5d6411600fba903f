// The company's record as the phone keeps it in the profile, so that names, prices and catalogues
// are there without a network.

import type { CeilingSolution } from '../data-source/contract.ts'
import type { ProfileKeeper } from './profile-keeper.ts'
import { type CompanySnapshot, type EmployeeSession, SessionError } from './types.ts'

const TEXT = {
  signIn: 'Нужен вход.',
  accountChanged: 'Account changed while refreshing company.',
}

export function createCompanySnapshot(
  keeper: ProfileKeeper,
  request: EmployeeSession['request'],
): Pick<EmployeeSession, 'updateCompany' | 'cacheCompanyPrices' | 'cacheCompanyProfile'> {
  async function merge(fields: Partial<CompanySnapshot>): Promise<CompanySnapshot> {
    if (!keeper.current) throw new SessionError(TEXT.signIn)
    const { company } = await keeper.change((profile) => ({
      ...profile,
      company: { ...profile.company, ...fields },
    }))
    return company
  }

  return {
    async updateCompany() {
      const { scopeKey, moduleKey } = keeper.current ?? {}
      await request('/api/mobile/ping')
      const record = await request(`/api/modules/${encodeURIComponent(moduleKey ?? '')}`)
      if (!scopeKey || !moduleKey || keeper.current?.scopeKey !== scopeKey)
        throw new SessionError(TEXT.accountChanged)
      const company = await merge({ ...record, moduleKey })
      return keeper.current?.scopeKey === scopeKey ? company : null
    },

    cacheCompanyPrices(catalog, { currency, solutions } = {}) {
      return merge({
        estimateItemCatalog: catalog,
        ...(currency && { estimateCurrency: currency }),
        ...(solutions && { catalog: (solutions as CeilingSolution[]).map(shownSolution) }),
      })
    },

    cacheCompanyProfile(companyProfile) {
      return merge({ companyName: companyProfile.companyName, companyProfile })
    },
  }
}

/** The instructions for the AI stay on the service. */
function shownSolution({ id, name, description }: CeilingSolution): CeilingSolution {
  return { id, name, description }
}
