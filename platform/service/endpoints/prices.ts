// The endpoints of the price lists: the owner keeps the company's, an employee their own prices.

import { setImmediate } from 'node:timers/promises'
import { PRICE_LIST_LIMITS } from '../../../src/core/price-list.ts'
import type { Fields } from '../../../src/core/unknown-values.ts'
import { companyAccount } from '../credentials.ts'
import { createFairTurns } from '../fair-turns.ts'
import { type Call, refuse, type Service, textIn } from '../http.ts'
import { readPriceFile, writePriceFile } from '../price-files.ts'
import {
  BAD_CATALOG,
  catalogFor,
  isPrice,
  personalPrices,
  readPrices,
  sentWorks,
} from '../price-lists.ts'
import type { Account, CompanyModule, PersonalPrices, ServiceState } from '../state.ts'
import { moduleOf } from './company.ts'

/**
 * The limits named in these texts are wording only. The checks use isPrice and PRICE_LIST_LIMITS,
 * so a changed limit has to be changed here as well.
 */
const TEXT = {
  outdated: 'Цены изменены в другом окне. Откройте экран заново, чтобы увидеть новые.',
  badPrice: 'Цена должна быть от 0 до 10 000 000, не больше двух знаков после запятой.',
  ownerHasNone: 'У владельца нет личных цен: он меняет цены компании.',
  unknownFormat: 'Подходят только файлы CSV и XLSX.',
  tooLarge: 'Файл должен быть не больше 512 КБ.',
}

/** Reading a file takes a while and changes nothing, so nobody's save waits for it. */
export function addPriceFiles({ app, state }: Service) {
  // Made once, when the endpoints are added, so that all imports share it. Made inside the
  // handler, it would have no other request to take turns with.
  const inTurn = createFairTurns()

  app.post('/api/company/prices/import', async (call) => {
    const account = companyAccount(call, 'owner')
    if (account instanceof Response) return account
    const body = call.get('body')
    const { format } = body
    if (format !== 'csv' && format !== 'xlsx') return refuse(call, 400, TEXT.unknownFormat)
    const bytes = Buffer.from(textIn(body, 'base64'), 'base64')
    // The limit is for the decoded file; as base64 the same file is about a third longer, so 300
    // KB arrive as 400 KB of text.
    if (bytes.length > PRICE_LIST_LIMITS.fileBytes) return refuse(call, 400, TEXT.tooLarge)
    const content = await inTurn(account.moduleKey, async () => {
      await setImmediate() // Between two files everybody else is answered.
      // The module is looked up when the turn comes, so a file that had to wait is read against
      // the prices of that moment.
      return readPriceFile(bytes, format, moduleOf(state, account).prices)
    })
    // The prices read go back to the caller and are not stored; they become the company's only
    // when a PUT sends them.
    return content.error === undefined ? call.json(content.value) : refuse(call, 400, content.error)
  })
}

/**
 * Both requests that change prices pass openPrices first and answer with pricesFor afterwards, so
 * the caller receives the revisions its next save has to name.
 */
export function addPrices({ app, state }: Service) {
  app.get('/api/company/prices', (call) => {
    const account = companyAccount(call, 'any')
    if (account instanceof Response) return account
    return call.json(pricesFor(moduleOf(state, account), account))
  })

  app.put('/api/company/prices', (call) => {
    const opened = openPrices(call, state)
    if (opened instanceof Response) return opened
    const { module, account } = opened
    // Both functions check the whole request before they store anything and return null once it is
    // stored, so a refusal never leaves half a list behind.
    const refusal =
      account.role === 'owner'
        ? saveCompanyPrices(call, module)
        : savePersonalPrices(call, module, account)
    return refusal ?? call.json(pricesFor(module, account))
  })

  app.delete('/api/company/prices', (call) => {
    const opened = openPrices(call, state)
    if (opened instanceof Response) return opened
    const { module, account } = opened
    if (account.role === 'owner') return refuse(call, 403, TEXT.ownerHasNone)
    // An empty list is stored instead of removing the record, so the revision goes on counting,
    // from 3 to 4 for example. If it began again, a long outdated copy could match once more.
    keepPersonalPrices(module, account, [])
    return call.json(pricesFor(module, account))
  })

  app.get('/api/company/prices/export', async (call) => {
    const account = companyAccount(call, 'owner')
    if (account instanceof Response) return account
    const format = call.req.query('format')
    if (format !== 'csv' && format !== 'xlsx') return refuse(call, 400, TEXT.unknownFormat)
    return call.json(await writePriceFile(moduleOf(state, account).prices, format))
  })
}

/**
 * The owner gets the company's catalogue with the solutions and personalRevision 0; anybody else
 * gets the catalogue made for their account, without solutions. openPrices compares with this same
 * answer, so the revisions shown are exactly those a save must send back.
 */
function pricesFor(module: CompanyModule, account: Account) {
  const { revision, currency, solutions } = module.prices
  const personal = account.role !== 'owner'
  return {
    revision,
    personalRevision: personal ? personalPrices(module, account).revision : 0,
    personal,
    currency,
    catalog: catalogFor(module, personal ? account : undefined),
    ...(!personal && { solutions }),
  }
}

/** Whose prices the request changes, once it has shown that it knows the latest ones. */
function openPrices(call: Call, state: ServiceState) {
  const account = companyAccount(call, 'any')
  if (account instanceof Response) return account
  const module = moduleOf(state, account)
  const { revision, personalRevision } = call.get('body')
  // An owner has to know both revisions, too: whoever signed in as one in another tab would save an employee's prices
  // as the company's.
  const known = pricesFor(module, account)
  // The comparison is strict: a missing revision or the text "1" is refused like an old one. An
  // employee is also refused after the owner's save, because the company's revision has moved on.
  const isCurrent = revision === known.revision && personalRevision === known.personalRevision
  return isCurrent ? { module, account } : refuse(call, 409, TEXT.outdated)
}

function saveCompanyPrices(call: Call, module: CompanyModule): Response | null {
  const { prices } = module
  const content = readPrices(call.get('body'), prices)
  if (content.error !== undefined) return refuse(call, 400, content.error)
  // There are no exchange rates: a price in the old currency would be a wrong one.
  if (content.value.currency !== prices.currency)
    module.personalPrices = module.personalPrices.map(emptied)
  // Raising the revision, from 1 to 2 for example, makes every copy read earlier outdated, the
  // employees' included.
  module.prices = { revision: prices.revision + 1, ...content.value }
  return null
}

/** Kept is only what differs, so that the company's later prices reach the other works. */
function savePersonalPrices(call: Call, module: CompanyModule, account: Account): Response | null {
  const sent = sentWorks(call.get('body'))
  if (!sent) return refuse(call, 400, BAD_CATALOG)
  // Stored prices come first and sent ones after them, and in a Map the later entry wins. A work
  // that the request leaves out therefore keeps its stored price.
  const known: Fields[] = personalPrices(module, account).prices
  // A work sent without a price gets null and goes on to the price check, so it does not pass for
  // a work that was not sent.
  const prices = new Map(
    [...known, ...sent.roomItems, ...sent.commonItems].map(({ id, unitPriceKopecks = null }) => [
      id,
      unitPriceKopecks,
    ]),
  )
  const own: PersonalPrices['prices'] = []
  // The loop follows the company's works, not the sent ones: an unknown id in the request is
  // ignored, and a stored price of a work that is gone is dropped with this save.
  for (const item of [module.prices.catalog.roomItems, module.prices.catalog.commonItems].flat()) {
    const price = prices.has(item.id) ? prices.get(item.id) : item.unitPriceKopecks
    if (!isPrice(price)) return refuse(call, 400, `«${item.label}»: ${TEXT.badPrice}`)
    // With a company price of 69 000, a sent 75 000 is kept as the account's own, while a sent 69
    // 000 is not. Typing the company's price again thus ends an own price.
    if (price !== item.unitPriceKopecks) own.push({ id: item.id, unitPriceKopecks: price })
  }
  keepPersonalPrices(module, account, own)
  return null
}

/**
 * Replaces the account's whole record and leaves those of the others as they are. The revision
 * rises even when the new prices equal the old ones.
 */
function keepPersonalPrices(
  module: CompanyModule,
  account: Account,
  prices: PersonalPrices['prices'],
) {
  const { revision } = personalPrices(module, account)
  module.personalPrices = module.personalPrices
    .filter(({ accountId }) => accountId !== account.id)
    .concat({ accountId: account.id, revision: revision + 1, prices })
}

function emptied(personal: PersonalPrices): PersonalPrices {
  return { ...personal, revision: personal.revision + 1, prices: [] }
}
