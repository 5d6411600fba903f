// The handles of one rendered room card. Other files refresh parts of the card through them; only a
// redraw of the whole estimate builds cards anew.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'

export interface RoomDom {
  /** The record that the card was made of. */
  room: EstimateRoom
  card: HTMLElement
  /** Shown on a collapsed card; the navigation shell quotes it. */
  roomPreview: HTMLElement
  setRoomCollapsed(collapsed: boolean): void
  confirmBadge: HTMLElement
  excludedNote: HTMLElement

  /** Shows the fields of this method. */
  selectMethod(method: MeasurementMethod): void
  /** The shown method, when nothing has been measured by it yet. */
  onlyChosenMethod(): MeasurementMethod | null
  lengthInput: HTMLInputElement
  widthInput: HTMLInputElement
  /** Says why length and width are locked. */
  rectDimsHint: HTMLElement
  diameterInput: HTMLInputElement
  sketchStatus: HTMLElement
  /** Warns that drawing loses arcs. */
  sketchArcWarning: HTMLElement

  schemeContainer: HTMLElement
  itemsContainer: HTMLElement
  addItemControl: HTMLDetailsElement
  roomTotals: HTMLElement
  roomDiscountError: HTMLElement
  roomDiscountValueInput: HTMLInputElement
  renderSeamOptions(): void

  /** The room's photos on the service, and with them the pictures made of them. */
  refreshPhotos(): void
  refreshVisualization(): void
  /** The photo for the next picture with what was drawn on it; null when nothing was. */
  getMarkupImage(): string | null
  // Photos and notes that the phone keeps; only there.
  refreshLocalAttachments?(): void
  photoStatus?: HTMLElement
  voiceStatus?: HTMLElement

  /** In the order of their blocks. */
  shapeForms: readonly ShapeForm[]
  refreshShapeForms(): void
}

/**
 * One of the forms that change the room's shape. It owns its fields: the card only places its block, and refreshes
 * it when the shape has changed. When the card is built anew, its successor gets what was typed, and what was chosen.
 */
export interface ShapeForm {
  block: HTMLElement
  ui: { refresh(): void }
  /** Choices that no field holds. `areFieldsKept`: whether the fields will have their texts again. */
  chosen?(areFieldsKept: boolean): object
  choose?(chosen: object): void
}

/** Makes a listener that hands an action the room and the handles of its card. */
export type Act = (action: (room: EstimateRoom, dom: RoomDom) => void) => () => void

export const SIZE_FIELDS = ['lengthInput', 'widthInput', 'diameterInput'] as const
export type SizeField = (typeof SIZE_FIELDS)[number]

export type MeasurementMethod = 'rectangle' | 'circle' | 'draw'
