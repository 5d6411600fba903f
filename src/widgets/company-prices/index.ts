// The price screen: the owner keeps the company's price list, an employee personal prices. They reach
// only new lines of estimates.

import { type CompanyScreenOptions, openOnTap } from '../company-common.ts'
import { accountRow, type CompanyScreen } from '../company-navigation/index.ts'
import { el } from '../dom.ts'
import { type CatalogFile, downloadCatalog } from './files.ts'
import type { CompanyPrices } from './record.ts'
import { createPriceScreen } from './screen.ts'

export { type CatalogFile, downloadCatalog, fileBase64 } from './files.ts'
export { priceGroup } from './groups.ts'
export type { CompanyPrices } from './record.ts'

interface CompanyPricesOptions extends CompanyScreenOptions {
  /** Awaited after each save, also when the screen has been left. */
  onSaved?(saved: CompanyPrices): Promise<unknown>
  /** The caller's way to hand an exported file over. */
  saveFile?(file: CatalogFile): Promise<unknown>
}

const priceTitle = (role: string) => (role === 'owner' ? 'Цены компании' : 'Мои цены')

export function mountCompanyPrices(options: CompanyPricesOptions) {
  const { parent, profile, beforeOpen = async () => true } = options
  const row = el('button', { type: 'button', dataset: { accountRoute: 'prices' } })
  parent.append(row)
  let screen: CompanyScreen | undefined
  let titleOfRow = ''

  function refresh() {
    const role = profile()?.role ?? ''
    row.hidden = role !== 'owner' && role !== 'estimator'
    const title = priceTitle(role)
    // The account screen writes into the row how many prices are filled: only a new title may replace that.
    if (title !== titleOfRow) accountRow(row, title, 'Цены для новых смет')
    titleOfRow = title
    if (row.hidden) screen?.close()
  }

  openOnTap(row, async () => {
    if (row.hidden || !(await beforeOpen())) return
    const user = profile()
    if (!user) return
    screen?.remove()
    const opened = createPriceScreen({
      title: priceTitle(user.role),
      request: options.request,
      onSaved: options.onSaved ?? (async () => {}),
      saveFile: options.saveFile ?? downloadCatalog,
      isSameAccount: () => profile()?.id === user.id && profile()?.role === user.role,
      isLatest: () => screen === opened,
    })
    screen = opened
    opened.show()
  })
  refresh()
  return { refresh, close: () => screen?.close() }
}
