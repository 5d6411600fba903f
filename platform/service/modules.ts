// The company's module record, which every page reads first, signed in or not.

import type { ModuleRecord } from '../../src/data/data-source/contract.ts'
import { type Credential, mayEnter } from './credentials.ts'
import { refuse, type Service } from './http.ts'
import { catalogFor } from './price-lists.ts'
import type { CompanyModule } from './state.ts'
import { findModule } from './web-sessions.ts'

const TEXT = { noModule: 'Модуль не найден.' }

export function addModules({ app, state }: Service) {
  app.get('/api/modules/:key', (call) => {
    // The lookup needs no sign-in: an unknown key gives 404, and a known one is answered even when
    // the caller has no credentials.
    const module = findModule(state, call.req.param('key'))
    if (!module) return refuse(call, 404, TEXT.noModule)
    return call.json(moduleRecord(module, call.get('credentials')))
  })
}

/** What depends on the caller: their own prices, and whether they may order AI work. */
export function moduleRecord(module: CompanyModule, credentials: Credential[]): ModuleRecord {
  const { companyName, contacts, logoDataUrl } = module.profile
  // One caller may hold several credentials. Only an estimator's account in this same module
  // selects a personal catalog; for an owner, another company's estimator or a stranger this is
  // undefined, and `catalogFor` gets undefined.
  const estimator = credentials
    .flatMap((credential) => (credential.kind === 'account' ? [credential.account] : []))
    .find((account) => account.moduleKey === module.key && account.role === 'estimator')
  // `aiAuthorized` needs both the company's permission and a caller who may enter this module.
  // Solutions are copied field by field, so whatever else a price list holds about them stays out
  // of this public answer.
  return {
    companyName,
    companyProfile: { companyName, contacts, logoDataUrl },
    theme: module.theme,
    estimateItemCatalog: catalogFor(module, estimator),
    estimateCurrency: module.prices.currency,
    ceilingPresets: [],
    catalog: module.prices.solutions.map(({ id, name, description }) => ({
      id,
      name,
      description,
    })),
    threeDCatalog: [],
    voiceEstimateEnabled: module.voiceEstimateEnabled,
    fieldEstimateEnabled: module.fieldEstimateEnabled,
    aiAuthorized: module.aiAllowed && mayEnter(credentials, module.key),
  }
}
