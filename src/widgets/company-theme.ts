// Puts a company's colours on the page; styles/tokens.css derives everything else from them.

import { isDarkColor, lettersOnAccent } from '../core/letters-on-accent.ts'
import type { CompanyTheme } from '../data/data-source/contract.ts'

const VARIABLES: [keyof CompanyTheme, string][] = [
  ['primaryColor', '--blue'],
  ['backgroundColor', '--page'],
  ['surfaceColor', '--surface'],
  ['headerTextColor', '--ink'],
  ['mutedTextColor', '--muted'],
]
const DEFAULT_RADIUS_PX = 18

/** A company without a theme gets the pages' own colours. */
export function applyCompanyTheme(company?: CompanyTheme | null) {
  const theme = company ?? {}
  const { dataset, style } = document.documentElement
  for (const [field, variable] of VARIABLES)
    if (theme[field]) style.setProperty(variable, String(theme[field]))
  for (const [variable, value] of Object.entries(lettersOnAccent(theme.primaryColor)))
    style.setProperty(variable, value)
  // The surfaces' colour decides: on them stands what people read and press.
  dataset.ground = isDarkColor(theme.surfaceColor || theme.backgroundColor) ? 'dark' : 'light'
  style.setProperty('--radius', `${theme.borderRadius || DEFAULT_RADIUS_PX}px`)
}
