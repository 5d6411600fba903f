// The card of one room: puts its blocks together, keeps their handles for the files that refresh them
// in place, and fills in what follows the room.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { el, scrollToElement } from '../../../widgets/dom.ts'
import { actionButton } from '../../../widgets/parts.ts'
import { isThreeDOffered } from '../session.ts'
import { state } from '../state.ts'
import { createMaterialsSection } from './card-materials.ts'
import { createMeasurementBlock } from './card-measurement.ts'
import { createDictateButton } from './dictation.ts'
import { updateRoomPreview, updateRoomTotals } from './figures.ts'
import { duplicateRoom, removeRoom } from './lifecycle.ts'
import { renderRoomMenu } from './lines/items.ts'
import { renderRoomItems } from './lines/late-rows.ts'
import { createNameField } from './name-field.ts'
import type { Act, RoomDom } from './room-dom.ts'
import { renderRoomSchemeInto } from './scheme.ts'
import { createIncludeRow } from './settings.ts'
import {
  renderConfirmBadge,
  renderSketchStatus,
  showDoubtfulSizes,
  writeSizeFields,
} from './shape/changed-shape.ts'
import { openThreeDProjectForRoom } from './three-d-project.ts'

const TEXT = {
  expand: 'Развернуть помещение',
  collapse: 'Свернуть помещение',
  threeD: 'Создать 3D-проект из замера этого помещения или открыть уже созданный',
}

/**
 * Builds the blocks, gathers their handles in one RoomDom, registers it under the room's id and
 * only then fills in what depends on the room. Rendering the same room again replaces its earlier
 * handles.
 */
export function renderRoom(room: EstimateRoom): HTMLElement {
  // Refers to dom, which is declared further down. That holds as long as the wrapped actions run
  // on events only; one called while the blocks are being built would throw, because dom has no
  // value yet.
  const act: Act = (action) => () => action(room, dom)
  const heading = createHeading(room)
  const { includeRow, excludedNote } = createIncludeRow(room)
  const confirmBadge = el('p', { className: 'estimate-room-confirm-badge' })
  const measurement = createMeasurementBlock(room, act)
  const scheme = createSchemeSection()
  const materials = createMaterialsSection(room)
  const footer = createFooter(room)
  const card = el(
    'article',
    { className: 'estimate-room', dataset: { roomId: room.id } },
    heading.headingRow,
    includeRow,
    excludedNote,
    confirmBadge,
    measurement.measurementBlock,
    scheme.schemeSection,
    materials.materialsSection,
    ...footer.elements,
  )
  const setRoomCollapsed = (isCollapsed: boolean) => showCollapsed(card, heading, isCollapsed)
  // The spread groups come last, so a handle in them with the same name as one above would replace
  // it.
  const dom: RoomDom = {
    room,
    card,
    confirmBadge,
    excludedNote,
    setRoomCollapsed,
    roomPreview: heading.roomPreview,
    schemeContainer: scheme.schemeContainer,
    ...measurement.dom,
    ...materials.dom,
  }
  // Must come before fillCard: updateRoomPreview and updateRoomTotals are given the room alone,
  // with no handles.
  state.roomDom.set(room.id, dom)
  wireCollapsing(heading, footer.doneButton, dom)
  fillCard(room, dom)
  return card
}

/** Fills in what is also refreshed in place later; the card's own fields hold their values already. */
function fillCard(room: EstimateRoom, dom: RoomDom) {
  // The set of collapsed rooms lies outside the card, so a card built anew opens or stays shut as
  // the old one did.
  dom.setRoomCollapsed(state.collapsedRoomIds.has(room.id))
  updateRoomPreview(room)
  updateRoomTotals(room)
  writeSizeFields(dom, room)
  showDoubtfulSizes(dom, room)
  renderConfirmBadge(dom, room)
  renderSketchStatus(dom, room)
  renderRoomItems(dom.itemsContainer, room)
  renderRoomMenu(dom, room)
  renderRoomSchemeInto(dom.schemeContainer, room)
}

// --- Heading row

type Heading = ReturnType<typeof createHeading>

/**
 * Both buttons start without text. showCollapsed sets the arrow and the label of the first; the
 * preview gets its content when the card is filled.
 */
function createHeading(room: EstimateRoom) {
  const collapseButton = actionButton('', 'estimate-room-collapse')
  const roomPreview = actionButton('', 'estimate-room-preview')
  const headingRow = el(
    'div',
    { className: 'estimate-room-heading' },
    collapseButton,
    createNameField(room),
    createRoomMenu(room),
    createDictateButton(room),
    roomPreview,
  )
  return { headingRow, collapseButton, roomPreview }
}

function createRoomMenu(room: EstimateRoom) {
  const copyButton = actionButton('Копировать помещение', 'text-button')
  const removeButton = actionButton('Удалить помещение', 'text-button is-danger')
  const menu = el(
    'details',
    { className: 'estimate-room-menu' },
    el('summary', { textContent: '⋮', ariaLabel: 'Действия с помещением' }),
    el('div', { className: 'estimate-room-menu-popover' }, copyButton, removeButton),
  )
  const choose = (action: (room: EstimateRoom) => void) => () => {
    // A details element does not close when something inside it is clicked, so the menu is shut by
    // hand, before the action can change the list of rooms.
    menu.open = false
    action(room)
  }
  copyButton.addEventListener('click', choose(duplicateRoom))
  removeButton.addEventListener('click', choose(removeRoom))
  return menu
}

// --- Collapsing

function wireCollapsing(heading: Heading, doneButton: HTMLButtonElement, dom: RoomDom) {
  const { headingRow, collapseButton, roomPreview } = heading
  const { card, setRoomCollapsed } = dom
  // Asks the card's class at each click and keeps no flag of its own, so it stays right when
  // setRoomCollapsed was called from elsewhere.
  collapseButton.addEventListener('click', () =>
    setRoomCollapsed(!card.classList.contains('is-collapsed')),
  )
  // Only ever opens: the preview is hidden while the card is open.
  roomPreview.addEventListener('click', () => setRoomCollapsed(false))
  doneButton.addEventListener('click', () => {
    setRoomCollapsed(true)
    // The focus goes to the heading, which stands for the folded card. preventScroll leaves the
    // scrolling to the next call, which runs after the collapse has changed the card's height.
    collapseButton.focus({ preventScroll: true })
    scrollToElement(headingRow, 'nearest')
  })
}

/** Remembered for this page only; the estimate does not store it. */
function showCollapsed(card: HTMLElement, heading: Heading, isCollapsed: boolean) {
  const { collapseButton, roomPreview } = heading
  // Relies on the roomId that renderRoom puts into the card's dataset; the cast hides a missing
  // one from the type checker.
  const id = card.dataset.roomId as string
  if (isCollapsed) state.collapsedRoomIds.add(id)
  else state.collapsedRoomIds.delete(id)
  card.classList.toggle('is-collapsed', isCollapsed)
  collapseButton.textContent = isCollapsed ? '▸' : '▾'
  collapseButton.ariaLabel = isCollapsed ? TEXT.expand : TEXT.collapse
  // The attribute tells the opposite of the flag, and as a string: a collapsed card gives 'false'.
  collapseButton.ariaExpanded = String(!isCollapsed)
  roomPreview.hidden = !isCollapsed
}

// --- Scheme and footer

function createSchemeSection() {
  const schemeContainer = el('div', { className: 'estimate-scheme-panel' })
  const schemeSection = el(
    'details',
    { className: 'estimate-room-scheme', open: true },
    el('summary', { textContent: 'Схема' }),
    schemeContainer,
  )
  return { schemeSection, schemeContainer }
}

/**
 * Whether the 3D button can be used is settled once, as the card is built. The note begins hidden
 * and is handed to openThreeDProjectForRoom together with the button, so both can be changed from
 * there.
 */
function createFooter(room: EstimateRoom) {
  const threeDButton = el('button', {
    type: 'button',
    className: 'text-button',
    textContent: '3D-проект помещения',
    title: TEXT.threeD,
    disabled: !isThreeDOffered(),
    dataset: { threeDRoom: room.id },
  })
  const doneButton = actionButton('Готово', 'secondary-button')
  const footer = el('div', { className: 'estimate-room-footer' }, threeDButton, doneButton)
  const threeDNote = el('p', {
    className: 'hint estimate-three-d-note',
    dataset: { roomPart: 'visualization' },
    role: 'alert',
    hidden: true,
  })
  threeDButton.addEventListener(
    'click',
    () => void openThreeDProjectForRoom(room, threeDButton, threeDNote),
  )
  // The note stands beside the footer, not inside it, hence a list for the card to spread.
  // doneButton is given separately because wireCollapsing needs it along with the heading.
  return { elements: [footer, threeDNote], doneButton }
}
