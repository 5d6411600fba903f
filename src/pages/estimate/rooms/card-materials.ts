// The materials section of a room card: ceiling, notes, priced lines, the workshop's data and the
// places of the room's pictures. Each part names the tab that shows it.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { el, wrapField } from '../../../widgets/dom.ts'
import { operations } from '../operations.ts'
import { state } from '../state.ts'
import { createAddItemControl } from './items.ts'
import { createProductionSection, createRoomDiscount } from './settings.ts'

const heading = (textContent: string) => el('h3', { textContent })

export function createMaterialsSection(room: EstimateRoom) {
  const items = createItemsBlock(room)
  const { productionSection, renderSeamOptions } = createProductionSection(room)
  const pictures = createPictureBlocks()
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
    operations.scheduleSave()
  })
  const field = wrapField('Материал/вариант потолка', input)
  field.dataset.roomPart = 'estimate'
  return field
}

function createNotesField(room: EstimateRoom) {
  const area = el('textarea', { rows: 2, maxLength: 1000, value: room.notes ?? '' })
  area.addEventListener('input', () => {
    room.notes = area.value
    operations.scheduleSave()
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
  const lines = { itemsContainer, addItemControl, roomTotals }
  return { itemsBlock, dom: { ...lines, roomDiscountValueInput, roomDiscountError } }
}

/** Of the pictures only the 3D preview is there yet; the other places stay out of sight. */
function createPictureBlocks() {
  const [photosContainer, vizContainer] = [el('div'), el('div', { hidden: true })]
  const photosBlock = el(
    'section',
    {
      className: 'estimate-room-section estimate-room-photos',
      dataset: { roomPart: 'photos' },
      hidden: true,
    },
    heading('Фото помещения'),
    photosContainer,
  )
  const visualizationBlock = el(
    'section',
    {
      className: 'estimate-room-section estimate-room-visualization',
      dataset: { roomPart: 'visualization' },
    },
    el('div', { className: 'estimate-room-three-d-preview' }), // The navigation shell draws it.
    el('h3', { textContent: 'Визуализация для клиента', hidden: true }),
    vizContainer,
  )
  const blocks = [photosBlock, visualizationBlock]
  const localAttachmentsContainer = state.dataSource.kind === 'local' ? el('div') : null
  if (localAttachmentsContainer)
    blocks.push(
      el(
        'section',
        {
          className: 'estimate-room-section estimate-room-local-attachments',
          dataset: { roomPart: 'photos' },
          hidden: true,
        },
        heading('Фото и заметки (на телефоне)'),
        localAttachmentsContainer,
      ),
    )
  return { blocks, dom: { photosContainer, vizContainer, localAttachmentsContainer } }
}
