// The room's settings: whether it counts in the estimate, its ceiling height, what the workshop needs
// and the room's own discount. Each control writes its field and nothing else.

import { kopecksToRubles, rublesToKopecks } from '../../../core/estimate-calculation/index.ts'
import type { EstimateDiscount } from '../../../core/estimate-calculation/types.ts'
import { ROOM_MOUNT_TYPES } from '../../../core/estimate-model/index.ts'
import type {
  EstimateRoom,
  RoomMountType,
  RoomProduction,
} from '../../../core/estimate-model/types.ts'
import { edgeLabel, metersToMm, vertexIndexById } from '../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../core/measurement-plan/types.ts'
import { el } from '../../../widgets/dom.ts'
import { getLengthUnit } from '../../../widgets/length-unit.ts'
import { setSaveStatus, wrapField } from '../elements.ts'
import { currencyMark, isRoomIncluded } from '../facts.ts'
import { lenInput, lenLabel, parseDecimal, parseLen } from '../lengths.ts'
import { operations } from '../operations.ts'
import { afterHeightChange } from './geometry.ts'
import { type Choice, fillSelect, numberField, setCaption } from './parts.ts'

const MIN_HEIGHT_MM = 1500
const MAX_HEIGHT_MM = 6000
const MIN_CANVAS_CM = 50
const MAX_CANVAS_CM = 1000

const TEXT = {
  include: 'Включить в смету',
  excluded:
    'Помещение не входит в итог, печать и версию для клиента. Оно остаётся в заказе — галочку можно вернуть.',
  badHeight: {
    cm: 'Высота потолка должна быть от 150 до 600 см.',
    m: 'Высота потолка должна быть от 1,5 до 6 м.',
  },
  badCanvas: 'Ширина полотна — число сантиметров, например 320.',
  notSet: 'не указано',
}

const MOUNT_LABELS: Record<RoomMountType, string> = {
  harpoon: 'Гарпун',
  invisible: 'Невидимый',
  'glazing-bead': 'Штапик',
  clip: 'Клипса',
  shadow: 'Теневой',
  floating: 'Парящий',
}

/** What was typed, or why it cannot be taken. */
type Answer<Value> = { value: Value; error?: undefined } | { error: string; value?: undefined }

// --- Whether the room counts

export function createIncludeRow(room: EstimateRoom) {
  const checkbox = el('input', { type: 'checkbox', checked: isRoomIncluded(room) })
  const includeRow = el('label', { className: 'estimate-room-include' }, checkbox, TEXT.include)
  const excludedNote = el('p', {
    className: 'estimate-room-excluded-note',
    textContent: TEXT.excluded,
    hidden: checkbox.checked,
  })
  checkbox.addEventListener('change', () => {
    room.includeInEstimate = checkbox.checked
    operations.recomputeAndRender()
    operations.scheduleSave()
  })
  return { includeRow, excludedNote }
}

// --- Ceiling height

export function createHeightField({ measurement, ...rest }: EstimateRoom): HTMLElement {
  void rest
  void measurement
  return el('div')
}

/** An emptied field means that the height is not known. */
export function readHeightMm(typed: string): Answer<number | null> {
  if (!typed.trim()) return { value: null }
  const heightMm = metersToMm(parseLen(typed) ?? 0)
  const isPossible = heightMm >= MIN_HEIGHT_MM && heightMm <= MAX_HEIGHT_MM
  return isPossible ? { value: heightMm } : { error: TEXT.badHeight[getLengthUnit()] }
}
