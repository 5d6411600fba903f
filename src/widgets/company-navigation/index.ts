// The company's account area, which covers the page it is loaded on: its screens and their place in
// the browser's history, the account screen itself, and the theme that every page shares.
// Loading it puts the stored theme on and starts the router, before any page listens to the history.

import { startRouter } from './router.ts'
import { startTheme } from './theme.ts'

export { accountRow, mountAccountEntry, mountAccountSync, updateAccountSummary } from './account.ts'
export { type CompanyScreen, createCompanyScreen } from './router.ts'
export { applyTheme, readTheme, setTheme, type Theme } from './theme.ts'

startTheme()
startRouter()
