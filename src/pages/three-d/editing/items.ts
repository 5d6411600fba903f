// Selecting, moving and removing the project's furniture. The list, the form and the scene all end here.

import type { ProjectItem } from '../../../core/furniture-shapes/types.ts'
import type { PlanPoint } from '../../../core/room-spec/types.ts'
import {
  type ItemPlace,
  movedItem,
  onMillimetres,
  pulledItem,
  wasStopped,
  withEntry,
} from '../../../core/three-d-project/index.ts'
import { byId, scrollToElement } from '../../../widgets/dom.ts'
import { projectRoom } from '../facts.ts'
import { operations } from '../operations.ts'
import { edit } from '../project/record.ts'
import { state } from '../state.ts'

const TEXT = {
  stopped: 'Предмет остановлен у стены.',
  move: 'Передвиньте предмет по полу.',
  turn: 'Поверните предмет за кольцо вокруг вертикальной оси.',
}

const itemById = (id: string | null) => state.design.obstacles.find((item) => item.id === id)

/**
 * An id that no item has clears the selection. While a finger is at work in the scene the form stays where it
 * is: a drawer that opens would pull the scene away from under it.
 */
export function selectItem(id: string | null, { opensForm = true } = {}) {
  const chosen = itemById(id)?.id ?? null
  if (chosen !== state.screen.selectedItemId) {
    const refusal = operations.applyItemForm() // Or what was typed for the last item would be lost.
    state.screen.selectedItemId = chosen
    operations.say('object-status', refusal, refusal ? 'refused' : undefined)
  }
  showSelection()
  if (state.screen.selectedItemId && opensForm) openForm()
}

function showSelection() {
  operations.refreshNow()
  state.scene?.showSelection()
}

function openForm() {
  const form = byId('object-editor')
  byId<HTMLDetailsElement>('controls-objects').open = true
  // Only a hidden tab is shown: one that is shown anew begins at its top.
  if (form.getClientRects().length === 0) state.page.bridge?.ui?.show('controls-objects')
  scrollToElement(form, 'nearest')
}

/** Where the item may stand when it is pulled to this place; the design stays as it is. */
export const constrainedItem = (item: ProjectItem, place: ItemPlace): ProjectItem =>
  movedItem(projectRoom(), item, place)

/** The same for an item that is pulled by finger or mouse: where a wall stops it, it goes on along the wall. */
export const slidingItem = (item: ProjectItem, place: PlanPoint): ProjectItem =>
  pulledItem(projectRoom(), item, place)

/**
 * Ends a move. The item was kept inside the room all the way, so only the place that it was pulled to tells whether a
 * wall has stopped it. `refusal`: what `takeItem` has answered.
 */
export function dropItem(item: ProjectItem, pulledTo: ItemPlace, refusal = '') {
  if (!itemById(item.id)) return
  const moved = constrainedItem(item, pulledTo)
  const text = wasStopped(moved, pulledTo) ? TEXT.stopped : ''
  operations.say('object-status', refusal || text, refusal ? 'refused' : undefined)
  replaceItem(onMillimetres(projectRoom(), moved))
}

/** Selects the new item without opening its form: whoever furnishes a room goes on to the next template. */
export function addItem(item: ProjectItem) {
  edit({ obstacles: [...state.design.obstacles, item] })
  selectItem(item.id, { opensForm: false })
}

export const replaceItem = (item: ProjectItem) =>
  edit({ obstacles: withEntry(state.design.obstacles, item) })

export function deleteSelectedItem() {
  const { selectedItemId } = state.screen
  if (selectedItemId === null) return
  state.screen.selectedItemId = null
  operations.say('object-status', '')
  edit({ obstacles: state.design.obstacles.filter(({ id }) => id !== selectedItemId) })
  showSelection()
}

/** Whether the handles of the selected item in the scene move or turn it. */
export function setTransformMode(mode: 'translate' | 'rotate') {
  state.screen.transformMode = mode
  if (!state.scene) return
  state.scene.showSelection()
  operations.say('object-status', mode === 'rotate' ? TEXT.turn : TEXT.move)
}
