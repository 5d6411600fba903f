// The corner operations of a room card: cut a corner off, round it, remove it, add a point.

export type CornerMode = 'chamfer' | 'fillet' | 'remove' | 'point'

/** The block's form; `mode` and `chamferBy` are kept while the cards are built anew. */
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
