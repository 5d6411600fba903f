// Writes the lines in which the parts of the page speak, and lets the work behind a button report there.

import { byId, el } from '../../widgets/dom.ts'
import { sentenceOf } from '../../widgets/failures.ts'
import { hideNotice, showNotice } from '../../widgets/notices.ts'
import type { StatusKind, StatusLine } from './operations.ts'

export function say(line: StatusLine, text: string, kind?: StatusKind, wayHere = '') {
  const element = byId(line)
  hideNotice(element.textContent)
  element.textContent = text
  if (wayHere) element.append(el('span', {}, wayHere)) // The styles hide it in the line itself.
  if (kind) element.dataset.kind = kind
  else delete element.dataset.kind
  // In a frame no notice appears: the menu shows each line anew.
  if (text && !isInSight(element)) showNotice(`${text}${wayHere}`)
}

/** Takes back what no longer holds, unless the line says something else by now. */
export function unsay(line: StatusLine, ...texts: string[]) {
  if (texts.includes(byId(line).textContent)) say(line, '')
}

export const isSilent = (line: StatusLine) => !byId(line).textContent

/** The line stands in its section, which may be closed or scrolled away. */
function isInSight(element: HTMLElement): boolean {
  // A closed section has a size all the same.
  if (!element.checkVisibility()) return false
  const { top, bottom } = element.getBoundingClientRect()
  // On a laptop the panel scrolls by itself.
  const panel = element.closest('.three-d-panel')?.getBoundingClientRect()
  return (
    top >= Math.max(0, panel?.top ?? 0) &&
    bottom <= Math.min(innerHeight, panel?.bottom ?? innerHeight)
  )
}

/** Runs the work when the button is pressed; what it throws is said in the line. */
export function onPress(
  id: string,
  work: () => unknown,
  line: StatusLine = 'project-status',
  otherwise?: string,
) {
  byId(id).addEventListener('click', () => void report(work, line, otherwise))
}

export async function report(work: () => unknown, line: StatusLine, otherwise?: string) {
  try {
    await work()
  } catch (error) {
    say(line, sentenceOf(error, otherwise), 'refused')
  }
}
