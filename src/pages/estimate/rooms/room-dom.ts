// The handles of one rendered room card. Other files refresh parts of the card through them; only a
// redraw of the whole estimate builds cards anew.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import type { CutoutShape } from '../../../core/measurement-plan/types.ts'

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

  /** The forms that change the room's shape, each with its own fields. */
  refreshShapeForms(): void
  /** What is chosen in two of them, kept while the cards are built anew. */
  cornerOperationUI: CornerOperationForm
  cutoutUI: CutoutForm
  refreshCornerOperations(): void
  refreshCutouts(): void
}

/** Makes a listener that hands an action the room and the handles of its card. */
export type Act = (action: (room: EstimateRoom, dom: RoomDom) => void) => () => void

export const SIZE_FIELDS = ['lengthInput', 'widthInput', 'diameterInput'] as const
export type SizeField = (typeof SIZE_FIELDS)[number]

export type MeasurementMethod = 'rectangle' | 'circle' | 'draw'

export type CornerMode = 'chamfer' | 'fillet' | 'remove' | 'point'

/** The form of the corner operations; `mode` and `chamferBy` are kept while the cards are built anew. */
export interface CornerOperationForm {
  mode: CornerMode
  chamferBy: 'legs' | 'angle'
  cornerSelect: HTMLSelectElement
  alongPrevInput: HTMLInputElement
  alongNextInput: HTMLInputElement
  legInput: HTMLInputElement
  legSideSelect: HTMLSelectElement
  angleInput: HTMLInputElement
  radiusInput: HTMLInputElement
  pointWallSelect: HTMLSelectElement
  pointDistanceInput: HTMLInputElement
  preview: HTMLElement
  applyButton: HTMLButtonElement
  refresh(): void
}

/** The form of the cut-outs; its first four fields are kept while the cards are built anew. */
export interface CutoutForm {
  shape: CutoutShape
  /** The cut-out being changed, or null while a new one is typed. */
  editingId: string | null
  /** The geometry fields as they were when the change began. */
  editSnapshot: string | null
  /** The first wall as it was chosen when the change began. */
  editWall1: string | null
  labelInput: HTMLInputElement
  diameterInput: HTMLInputElement
  widthInput: HTMLInputElement
  depthInput: HTMLInputElement
  wall1Select: HTMLSelectElement
  distance1Input: HTMLInputElement
  wall2Select: HTMLSelectElement
  distance2Input: HTMLInputElement
  preview: HTMLElement
  applyButton: HTMLButtonElement
  refresh(): void
}
