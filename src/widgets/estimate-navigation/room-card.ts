// Turns a room's card, one long form, into four tabs. Its elements keep their handlers and move as
// they are; everything else finds them by class wherever they stand.

import { $, el } from '../dom.ts'
import { fitPlanLabels } from '../plan-labels.ts'
import { ROOM_PARTS, type RoomPart, type Shell } from './shell.ts'

const TEXT = {
  open: 'Открыть помещение',
  open3D: 'Открыть 3D',
  toWorks: 'Далее: общие работы',
}

/**
 * Does nothing to a card that already has its panels, so it can be called again without doubling
 * buttons or listeners.
 */
export function divideCard(card: HTMLElement, { moves }: Shell) {
  const more = $<HTMLDetailsElement>('.estimate-room-more', card)
  if (!more || $('[data-mobile-room-section]', card)) return
  const id = card.dataset.roomId as string
  const openButton = el('button', { type: 'button', className: 'mobile-room-open' }, TEXT.open)
  openButton.addEventListener('click', () => moves.openRoom(id))
  more.open = true
  // Must come before the panels are built: the layout carries `data-room-part="measure"`, and
  // buildPanel finds it by that inside the card.
  card.append(openButton, buildMeasureLayout(card))
  more.append(...ROOM_PARTS.map(({ key }) => buildPanel(card, key)))
  // Needs the panels to stand in the card, because it looks up the one for `visualization`.
  moveThreeDButton(card)
  const worksButton = el('button', {
    type: 'button',
    className: 'ui-btn ui-btn--secondary',
    textContent: TEXT.toWorks,
    dataset: { addNextRoom: '' },
  })
  worksButton.addEventListener('click', () => moves.show('work'))
  more.append(worksButton) // It floats over what stands before it.
}

/**
 * Takes the measurement fields out of their old places and returns a layout that is not yet in the
 * card; the caller has to append it. A card without a plan gets the fields alone.
 */
function buildMeasureLayout(card: HTMLElement) {
  const plan = $('.estimate-room-scheme', card)
  const fields = el('div', { className: 'mobile-room-measure-fields' })
  fields.append(...card.querySelectorAll('.estimate-room-measurement'))
  const layout = el('div', {
    className: 'mobile-room-measure-layout',
    dataset: { roomPart: 'measure' },
  })
  if (plan) layout.append(plan)
  layout.append(fields)
  return layout
}

/** Each part of the card names its tab itself. */
function buildPanel(card: HTMLElement, key: RoomPart['key']) {
  const panel = el('section', {
    id: `room-panel-${card.dataset.roomId}-${key}`,
    role: 'tabpanel',
    dataset: { mobileRoomSection: key },
    attrs: { 'aria-labelledby': `room-tab-${key}` },
  })
  // Appending moves the elements and keeps their order in the card. A key that no element bears
  // leaves an empty panel, which its tab can still point at.
  panel.append(...card.querySelectorAll(`[data-room-part="${key}"]`))
  return panel
}

function moveThreeDButton(card: HTMLElement) {
  const button = $('[data-three-d-room]', card)
  if (!button) return
  button.textContent = TEXT.open3D
  const notes = card.querySelectorAll('.estimate-three-d-note')
  // The button comes first, then the notes, both above whatever the panel already holds.
  $('[data-mobile-room-section="visualization"]', card)?.prepend(button, ...notes)
}

/**
 * Looks at the open card alone; with no room open it finds nothing.
 */
export function fitSchemeLabels({ doc }: Shell) {
  const plans = '.mobile-room-selected .estimate-room-scheme svg'
  for (const plan of doc.querySelectorAll<SVGSVGElement>(plans)) fitPlanLabels(plan)
}
