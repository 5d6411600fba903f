// The furniture of a 3D project and the boxes that each piece is drawn from.

import type { PlanItem } from '../plan-items.ts'

export const FURNITURE_TYPES = [
  'wardrobe',
  'box',
  'sofa',
  'bed',
  'table',
  'chair',
  'tvstand',
  'kitchen_base',
  'kitchen_wall',
  'fridge',
  'kitchen_island',
  'armchair',
  'sideboard',
  'shelf',
  'desk',
  'bar_stool',
  'dining_table',
  'coffee_table',
  'air_conditioner',
  'curtain_rail',
  'tv',
] as const

export type FurnitureType = (typeof FURNITURE_TYPES)[number]

/** What the shapes and collisions read of a piece; stored items of other versions may lack parts. */
export interface FurnitureItem extends PlanItem {
  /** An unknown type is drawn as a box. */
  type: string
  /** Of a box: how far it hangs down from the ceiling. */
  height: number
  /** Of the underside above the floor. */
  elevation?: number
  templateId?: string | null
}

/** One piece of furniture or ceiling box as a 3D project stores it, members in this order. */
export interface ProjectItem extends FurnitureItem {
  id: string
  type: FurnitureType
  x: number
  z: number
  width: number
  depth: number
  height: number
  rotationY: number
  elevation: number
  /** Of a kitchen's worktop. */
  topColor: string
  color: string
  templateId: string | null
}

export type PartRole =
  | 'body'
  | 'cushion'
  | 'seam'
  | 'linen'
  | 'pillow'
  | 'blanket'
  | 'dark'
  | 'gap'
  | 'metal'
  | 'top'
  | 'glass'
  | 'screen'

export type Triple = [x: number, y: number, z: number]

export interface FurniturePart {
  shape: 'box'
  role: PartRole
  /** Along the item's own x, y and z axes. */
  size: Triple
  /** Centre, from the item's centre on the floor. */
  at: Triple
  /** The cross-section at the bottom as a share of that at the top. */
  taper?: number
  grain?: 'vertical' | 'horizontal'
  /** Radians about the item's x axis; positive leans the top towards +z. */
  tilt?: number
}
