// A day as its reader has it: who opens a link in Kamchatka is nine hours ahead of Moscow. Without scripts, in
// Moscow's time.

import { html } from 'hono/html'
import type { Markup } from './layout.ts'

type Parts = Pick<Intl.DateTimeFormatOptions, 'dateStyle' | 'timeStyle'>

/** `time` is ISO. */
export function localDate(time: string, parts: Parts): Markup {
  const inMoscow = new Intl.DateTimeFormat('ru-RU', { ...parts, timeZone: 'Europe/Moscow' })
  return html`<time datetime="${time}" data-parts="${JSON.stringify(parts)}">${inMoscow.format(new Date(time))}</time><script>
      {
        const time = document.currentScript.previousElementSibling
        const local = new Intl.DateTimeFormat('ru-RU', JSON.parse(time.dataset.parts))
        time.textContent = local.format(new Date(time.dateTime))
      }
    </script>`
}
