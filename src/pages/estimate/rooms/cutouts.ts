// The cut-outs of a room card: holes in the ceiling around pipes, columns and boxes.

import type { CutoutShape } from '../../../core/measurement-plan/types.ts'

/** The block's form; its first four fields are kept while the cards are built anew. */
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
