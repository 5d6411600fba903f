// The box with the company's logo and contacts on what clients see.

import type { CompanyProfile } from '../data/data-source/contract.ts'
import { el } from './dom.ts'

/** Anything but picture data could fetch from an address, and tell it who reads the estimate. */
const PNG_DATA = /^data:image\/png;base64,[A-Za-z0-9+/]+={0,2}$/

/** Puts the box right after the target, in place of an earlier one. */
export function applyCompanyBranding(
  target: Element | null,
  profile: Partial<CompanyProfile> | null | undefined,
) {
  if (!target) return
  target.parentElement?.querySelector('[data-company-branding]')?.remove()
  const { companyName, contacts, logoDataUrl } = profile ?? {}
  if (!contacts && !logoDataUrl) return
  const box = el('div', { className: 'company-branding', dataset: { companyBranding: '' } })
  if (logoDataUrl && PNG_DATA.test(logoDataUrl))
    box.append(el('img', { src: logoDataUrl, alt: companyName || 'Логотип компании' }))
  if (contacts) box.append(el('p', {}, contacts))
  target.after(box)
}
