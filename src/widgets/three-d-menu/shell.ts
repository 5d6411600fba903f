// What the parts of the menu share. The page's own elements are found by id at the moment of use: the menu
// only moves them, and the page may build some of them anew.

import { $ } from '../dom.ts'
import type { CaptureProgress, ThreeDMenuState } from './types.ts'

export interface Shell {
  doc: Document
  getState(): Partial<ThreeDMenuState>
  /** False: this device can't go on with a camera walk. */
  canCapture: boolean
  isExpanded: boolean
  capture: CaptureProgress | null
  view: string
}

export const byId = <Found extends HTMLElement = HTMLElement>({ doc }: Shell, id: string) =>
  $<Found>(`#${id}`, doc)

export const press = (shell: Shell, id: string) => byId(shell, id)?.click()

/** Without its own heading a section can't be closed, so it stays open. */
export function openedSections(shell: Shell, ids: readonly string[]): HTMLElement[] {
  const sections = ids.map((id) => byId(shell, id)).filter((section) => section !== null)
  for (const section of sections) if (section instanceof HTMLDetailsElement) section.open = true
  return sections
}
