// The frame of the service's own pages. Every text goes through `html`, which escapes it.

import { html, raw } from 'hono/html'
import type { HtmlEscapedString } from 'hono/utils/html'
import { lettersOnAccent } from '../../../src/core/letters-on-accent.ts'
import { isColor } from '../../../src/core/unknown-values.ts'
import type { CompanyProfile, CompanyTheme } from '../../../src/data/data-source/contract.ts'
import { FONT_SHEET } from './font.ts'
import { withPhoneLinks } from './phone-links.ts'
import { STYLES } from './styles.ts'

/**
 * Puts a page's content into a whole HTML document and turns the company's theme into CSS
 * variables on its root element. `messagePage` is the same frame around a short text, and
 * `branding` is a block for callers to place in their content. Markup may be a promise, because
 * `html` returns one when something nested in it is asynchronous; it can be nested in another
 * template without being awaited.
 */
export type Markup = HtmlEscapedString | Promise<HtmlEscapedString>

/** Between a number and its sign: neither stands alone on a line. */
export const NBSP = '\u00A0'

/**
 * The theme stands in the `style` attribute, so it wins over the defaults that STYLES sets on
 * `:root`, and a colour that is left out keeps its default. STYLES goes in through `raw`, since
 * escaping would spoil its quotes and `>` selectors. `no-referrer` matters because the address of
 * a release carries its token, which would otherwise be passed on to other sites.
 */
export function page(title: string, theme: CompanyTheme, content: Markup): Markup {
  return html`<!doctype html>
    <html lang="ru" style="${themeStyle(theme)}">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <meta name="robots" content="noindex" />
        <meta name="referrer" content="no-referrer" />
        <link rel="icon" href="data:," />
        <title>${title}</title>
        <link rel="stylesheet" href="${FONT_SHEET}" />
        <style>
          ${raw(STYLES)}
        </style>
      </head>
      <body>
        ${content}
      </body>
    </html>`
}

/**
 * The empty theme leaves the default colours, so this also works where no company has been found.
 */
export function messagePage(title: string, text: string, content: Markup | '' = ''): Markup {
  return page(
    title,
    {},
    html`<main class="sheet message">
      <h1>${title}</h1>
      <p>${text}</p>
      ${content}
    </main>`,
  )
}

export function branding({ companyName, contacts, logoDataUrl }: CompanyProfile): Markup {
  return html`<div class="branding">
    ${logoDataUrl && html`<img src="${logoDataUrl}" alt="Логотип компании ${companyName}" />`}
    <div>
      <strong>${companyName}</strong>
      <p>${withPhoneLinks(contacts)}</p>
    </div>
  </div>`
}

/** Colours only: the company's record is no place for other rules of style. */
function themeStyle({
  primaryColor,
  backgroundColor,
  headerTextColor,
  mutedTextColor,
}: CompanyTheme) {
  const colors = Object.entries({
    '--accent': primaryColor,
    '--page': backgroundColor,
    '--text': headerTextColor,
    '--muted': mutedTextColor,
  })
  // Missing and malformed colours drop out here, and the result reads like
  // "--accent:#1565c0;--page:#ffffff". `lettersOnAccent` gets the primary colour unfiltered, and
  // its keys are written as they stand, so they have to be full names of variables.
  return [
    ...colors.filter(([, color]) => isColor(color)),
    ...Object.entries(lettersOnAccent(primaryColor)),
  ]
    .map(([name, value]) => `${name}:${value}`)
    .join(';')
}
