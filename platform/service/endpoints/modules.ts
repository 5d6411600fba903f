// The company's module record, which every page reads first, signed in or not.

import { aiCeilingSolutions } from '../../../src/core/design-commands/index.ts'
import type { CeilingSolution, ModuleRecord } from '../../../src/data/data-source/contract.ts'
import { mayEnter } from '../credentials.ts'
import { threeDCatalog } from '../demo/catalog.ts'
import { type Credential, refuse, type Service } from '../http.ts'
import { catalogFor } from '../price-lists.ts'
import { type CompanyModule, findModule } from '../state.ts'

/**
 * The handler has one refusal, for an unknown company key. A caller who is not signed in still
 * gets the record.
 */
const TEXT = { noModule: 'Модуль не найден.' }

export function addModules({ app, state }: Service) {
  app.get('/api/modules/:key', (call) => {
    const module = findModule(state, call.req.param('key'))
    if (!module) return refuse(call, 404, TEXT.noModule)
    return call.json(moduleRecord(module, call.get('credentials')))
  })
}

/** What the AI is told stays here. */
const publicSolution = ({ id, name, description }: CeilingSolution) => ({ id, name, description })

/** What depends on the caller: their own prices, and whether they may order AI work. */
export function moduleRecord(module: CompanyModule, credentials: Credential[]): ModuleRecord {
  // The fields are named one by one, so one added to the profile later does not reach this open
  // answer by itself.
  const { companyName, contacts, logoDataUrl } = module.profile
  // Credentials of other kinds carry no account and drop out here. The role and the company must
  // both match: an owner, or an estimator of another company, leaves this undefined, and the
  // catalogue is then built for no particular employee.
  const estimator = credentials
    .flatMap((credential) => (credential.kind === 'account' ? [credential.account] : []))
    .find((account) => account.moduleKey === module.key && account.role === 'estimator')
  // Both lists of ceilings pass through publicSolution, which copies only id, name and
  // description. The AI flag needs two things at once: the company's own permission and a caller
  // who may enter this company.
  return {
    companyName,
    companyProfile: { companyName, contacts, logoDataUrl },
    theme: module.theme,
    estimateItemCatalog: catalogFor(module, estimator),
    estimateCurrency: module.prices.currency,
    ceilingPresets: aiCeilingSolutions().map(publicSolution),
    catalog: module.prices.solutions.map(publicSolution),
    threeDCatalog: threeDCatalog(),
    voiceEstimateEnabled: module.voiceEstimateEnabled,
    fieldEstimateEnabled: module.fieldEstimateEnabled,
    aiAuthorized: module.aiAllowed && mayEnter(credentials, module.key),
  }
}
