// The telephone numbers in what a company has written about itself, as links that dial them.

import { html } from 'hono/html'
import { partsWithPhones } from '../../../src/core/phone-numbers.ts'

export const withPhoneLinks = (text: string) =>
  partsWithPhones(text).map(({ text, address }) =>
    address ? html`<a href="${address}">${text}</a>` : text,
  )
