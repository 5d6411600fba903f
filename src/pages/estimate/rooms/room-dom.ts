// The handles of one rendered room card. Other files refresh parts of the card through them; only a
// redraw of the whole estimate builds cards anew.

import type { CornerOperationForm } from './corners.ts'
import type { CutoutForm } from './cutouts.ts'

export interface RoomDom {
  card: HTMLElement
  /** Shown on a collapsed card; the navigation shell quotes it. */
  roomPreview: HTMLElement
  setRoomCollapsed(collapsed: boolean): void
  confirmBadge: HTMLElement
  excludedNote: HTMLElement

  lengthInput: HTMLInputElement
  widthInput: HTMLInputElement
  /** Says why length and width are locked. */
  rectDimsHint: HTMLElement
  diameterInput: HTMLInputElement
  sketchStatus: HTMLElement
  /** Warns that drawing loses arcs. */
  sketchArcWarning: HTMLElement

  // A notch in a corner.
  cornerSelect: HTMLSelectElement
  alongPrevInput: HTMLInputElement
  alongNextInput: HTMLInputElement

  // A niche or bump on a wall.
  edgeSelect: HTMLSelectElement
  edgeOffsetInput: HTMLInputElement
  edgeWidthInput: HTMLInputElement
  edgeDepthInput: HTMLInputElement
  edgeKindSelect: HTMLSelectElement

  // The form "+ Ниша/вырез", measured from a wall's end or in a corner.
  wallAnchorSelect: HTMLSelectElement
  featureKindSelect: HTMLSelectElement
  featureAnchorSelect: HTMLSelectElement
  featureLengthInput: HTMLInputElement
  featureWidthInput: HTMLInputElement
  featureCornerSelect: HTMLSelectElement
  featureAlongPrevInput: HTMLInputElement
  featureAlongNextInput: HTMLInputElement
  updateCornerFeatureLabels(): void

  // An arc on a wall.
  arcWallSelect: HTMLSelectElement
  arcSideSelect: HTMLSelectElement
  arcOffsetInput: HTMLInputElement
  arcChordInput: HTMLInputElement
  arcSagittaInput: HTMLInputElement

  schemeContainer: HTMLElement
  itemsContainer: HTMLElement
  addItemControl: HTMLDetailsElement
  roomTotals: HTMLElement
  roomDiscountError: HTMLElement
  roomDiscountValueInput: HTMLInputElement
  renderSeamOptions(): void

  photosContainer: HTMLElement
  vizContainer: HTMLElement
  /** Only on the phone. */
  localAttachmentsContainer: HTMLElement | null

  /** The forms of two blocks, kept while the cards are built anew. */
  cornerOperationUI: CornerOperationForm
  cutoutUI: CutoutForm
  refreshCornerOperations(): void
  refreshCutouts(): void
}
