// What the page says of the open project where all of it is stored: it was opened, or saved. Once something is
// changed, that must not read like the answer to whoever is about to save.

import { byId } from '../../../widgets/dom.ts'
import { operations } from '../operations.ts'
import { isWorkUnsaved } from './record.ts'

const UNSAVED = 'Есть несохранённые изменения.'

let greeting = ''

/** Answers the sentence with which the status line is to begin, and remembers it for `tellUnsaved`. */
export function untilChanged(text: string): string {
  greeting = text
  return text
}

/**
 * For somebody who is about to save: where something is unsaved, the line says so in place of the greeting. Whatever
 * else it says stays, and so does how it is shown.
 */
export function tellUnsaved() {
  const isUnsaved = isWorkUnsaved() || operations.isTypedInForm()
  const [last, next] = isUnsaved ? [greeting, UNSAVED] : [UNSAVED, greeting]
  const said = byId('project-status').firstChild
  if (last && said?.textContent?.startsWith(last))
    said.textContent = `${next}${said.textContent.slice(last.length)}`
}
