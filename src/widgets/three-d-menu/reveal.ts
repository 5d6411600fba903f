// Leads back from 3D to the estimate: to the room whose project was open.

import type { SourceRoom } from '../three-d-frames.ts'

/** Answers whether the estimate page has this room and could show it. */
export function revealThreeDSourceRoom(
  { roomId }: SourceRoom,
  doc: Document = document,
  menu: Window['KORVANT_ESTIMATE_MENU'] = window.KORVANT_ESTIMATE_MENU,
): boolean {
  if (!roomId) return false
  const cards = [...doc.querySelectorAll<HTMLElement>('.estimate-room')]
  const section = cards
    .find(({ dataset }) => dataset.roomId === roomId)
    ?.querySelector('[data-mobile-room-section="visualization"]')
  if (!section || !menu?.reveal) return false
  menu.reveal(section)
  return true
}
