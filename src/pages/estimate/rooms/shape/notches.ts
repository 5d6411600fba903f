// The form that cuts a corner out of the room: it becomes L-shaped.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { el, wrapField } from '../../../../widgets/dom.ts'
import { fieldRow } from '../../../../widgets/parts.ts'
import { renderCornerOptions } from './choices.ts'
import {
  carryOut,
  example,
  formActions,
  lengthField,
  planNotch,
  titledForm,
} from './shape-forms.ts'

const TEXT = {
  title: 'Вырез/ниша в углу (Г-образная комната)',
  chooseCorner: 'Выберите угол контура.',
  badLengths: 'Введите оба отступа выреза числом больше нуля (можно через запятую).',
}

interface NotchForm {
  cornerSelect: HTMLSelectElement
  alongPrevInput: HTMLInputElement
  alongNextInput: HTMLInputElement
  refresh(): void
}

/**
 * Unlike the niche form, this one offers neither kind nor wall: a corner and two depths are
 * enough. The action gets `ui` itself, so it reads the fields as they are when it runs.
 */
export function createNotchForm(room: EstimateRoom) {
  const cornerSelect = el('select')
  const alongPrev = lengthField('Вглубь к пред. стороне', example('1'))
  const alongNext = lengthField('Вглубь к след. стороне', example('2'))
  const ui: NotchForm = {
    cornerSelect,
    alongPrevInput: alongPrev.input,
    alongNextInput: alongNext.input,
    // Has to be called again after the contour changes, or the list would go on offering the
    // corners of the former one.
    refresh: () => renderCornerOptions(cornerSelect, room),
  }
  const block = titledForm(
    TEXT.title,
    wrapField('Угол', cornerSelect),
    fieldRow(alongPrev.wrap, alongNext.wrap),
    formActions(room, 'Добавить вырез', () => addNotchAction(room, ui)),
  )
  ui.refresh()
  return { block, ui }
}

/**
 * Shares planNotch and carryOut with the corner notch of the niche form; what differs is the
 * controls and the wording of the two errors, hence the renaming to the keys that planNotch
 * expects.
 */
export function addNotchAction(room: EstimateRoom, form: NotchForm): void {
  const { cornerSelect: corner, alongPrevInput: alongPrev, alongNextInput: alongNext } = form
  const { chooseCorner, badLengths } = TEXT
  const plan = planNotch(room, { corner, alongPrev, alongNext, chooseCorner, badLengths })
  carryOut(room, plan, [alongPrev, alongNext])
}
