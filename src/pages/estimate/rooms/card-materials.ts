// The materials section of a room card: ceiling, notes, priced lines, the workshop's data and the
// places of the room's pictures. Each part names the tab that shows it.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { el, wrapField } from '../../../widgets/dom.ts'
import { actionButton } from '../../../widgets/parts.ts'
import { edited } from '../edits.ts'
import { isOnPhone, isThreeDOffered } from '../session.ts'
import { createAddItemControl } from './lines/items.ts'
import { roomHasCaptureContour } from './media/attachments.ts'
import { homeOf } from './media/file-home.ts'
import { createPhoneAttachments } from './media/phone-attachments.ts'
import { captureRoomWithRoute } from './media/route-capture.ts'
import { createServerPhotos } from './media/server-photos.ts'
import { createProductionSection, createRoomDiscount } from './settings.ts'
import { createVisualizationPanel } from './visualisation/panel.ts'

const TEXT = {
  connectFor3D:
    'Для открытия 3D подключитесь к компании в аккаунте. Предпросмотр по замеру работает без сети.',
}

const heading = (textContent: string) => el('h3', { textContent })

/**
 * Builds the blocks in the order they appear and returns, beside the element, one dom object with
 * the parts and refresh functions that others need later. The pieces are merged by spreading, so
 * their names must not collide: a later one would replace an earlier one.
 */
export function createMaterialsSection(room: EstimateRoom) {
  const items = createItemsBlock(room)
  const { productionSection, renderSeamOptions } = createProductionSection(room)
  const pictures = createPictureBlocks(room)
  const materialsSection = el(
    'details',
    { className: 'estimate-room-more' },
    el('summary', { textContent: 'Материалы, позиции сметы, фото' }),
    createCeilingField(room),
    createNotesField(room),
    items.itemsBlock,
    productionSection,
    ...pictures.blocks,
  )
  return { materialsSection, dom: { ...items.dom, renderSeamOptions, ...pictures.dom } }
}

/**
 * The field writes straight into the room object it was given, and edited is told afterwards, so
 * it finds the new text in place.
 */
function createCeilingField(room: EstimateRoom) {
  const input = el('input', {
    type: 'text',
    autocomplete: 'off',
    maxLength: 200,
    placeholder: 'Например: белый матовый',
    value: room.ceilingSelection ?? '',
  })
  input.addEventListener('input', () => {
    room.ceilingSelection = input.value
    edited('text')
  })
  const field = wrapField('Материал/вариант потолка', input)
  // Names the tab this field belongs to. The notes below carry "photos" instead, though both sit
  // in the same section.
  field.dataset.roomPart = 'estimate'
  return field
}

function createNotesField(room: EstimateRoom) {
  const area = el('textarea', { rows: 2, maxLength: 1000, value: room.notes ?? '' })
  area.addEventListener('input', () => {
    room.notes = area.value
    edited('text')
  })
  const field = wrapField('Заметки о помещении', area)
  field.classList.add('estimate-room-notes')
  field.dataset.roomPart = 'photos'
  return field
}

function createItemsBlock(room: EstimateRoom) {
  const itemsContainer = el('div', { className: 'estimate-items' })
  const addItemControl = createAddItemControl()
  const { discountBlock, roomDiscountValueInput } = createRoomDiscount(room)
  // Starts empty and is handed out through dom, so a discount error can be written here without
  // building the card again.
  const roomDiscountError = el('p', { className: 'estimate-error', role: 'alert' })
  const roomTotals = el('p', { className: 'estimate-room-totals' })
  const itemsBlock = el(
    'section',
    { className: 'estimate-room-section', dataset: { roomPart: 'estimate' } },
    heading('Позиции сметы'),
    itemsContainer,
    addItemControl,
    discountBlock,
    roomDiscountError,
    roomTotals,
  )
  // The container, too, is created empty: the lines are filled in from outside through this
  // handle.
  const lines = { itemsContainer, addItemControl, roomTotals }
  return { itemsBlock, dom: { ...lines, roomDiscountValueInput, roomDiscountError } }
}

/**
 * Photos, panel and phone attachments get only the room's id, not the object, so they do not hold
 * on to a room that a restored draft has replaced.
 */
function createPictureBlocks(room: EstimateRoom) {
  const photos = createServerPhotos(room.id)
  const panel = createVisualizationPanel(room.id)
  // Null away from the phone. Then the last block is left out, and dom lacks
  // refreshLocalAttachments, photoStatus and voiceStatus, so callers must allow for their absence.
  const local = isOnPhone() ? createPhoneAttachments(room.id) : null
  const blocks = [
    pictureBlock('photos', 'photos', heading('Фото помещения'), photos.element),
    pictureBlock(
      'visualization',
      'visualization',
      ...(window.KORVANT_CAPTURE_ROOM ? [createWalkButton(room)] : []),
      el('div', { className: 'estimate-room-three-d-preview' }), // The navigation shell draws it.
      ...(isThreeDOffered() ? [] : [el('p', { className: 'hint' }, TEXT.connectFor3D)]),
      heading('Визуализация для клиента'),
      panel.element,
    ),
  ]
  if (local)
    blocks.push(
      pictureBlock(
        'local-attachments',
        'photos',
        heading('Фото и заметки (на телефоне)'),
        local.element,
      ),
    )
  // The functions are handed out without their objects, so they must work without "this".
  const dom = {
    // Refreshes the visualization panel along with the photos; refreshVisualization leaves the
    // photos alone.
    refreshPhotos() {
      photos.refresh()
      panel.refresh()
    },
    refreshVisualization: panel.refresh,
    getMarkupImage: panel.getMarkupImage,
    ...(local && {
      refreshLocalAttachments: local.refresh,
      photoStatus: local.photoStatus,
      voiceStatus: local.voiceStatus,
    }),
  }
  return { blocks, dom }
}

/**
 * The name goes into the class and roomPart into the tab marker. They can differ: the phone's
 * block is named local-attachments but appears under photos, next to the photos from the service.
 */
const pictureBlock = (name: string, roomPart: string, ...content: Node[]) =>
  el(
    'section',
    { className: `estimate-room-section estimate-room-${name}`, dataset: { roomPart } },
    ...content,
  )

/** The navigation shell enables the button as soon as the room has walls to follow. */
function createWalkButton({ id, measurement }: EstimateRoom) {
  const button = actionButton('Пройти камерой', 'secondary-button')
  // An empty value is enough: the attribute's presence marks the button for lookup.
  button.dataset.roomWalk = ''
  // Decided once, from the measurement at the time the card is built; walls added later do not
  // change it here.
  button.disabled = !roomHasCaptureContour({ measurement })
  // The home is looked up at the click, from the id alone, not when the button is made.
  button.addEventListener('click', () => void captureRoomWithRoute(homeOf(id)))
  return button
}
