// The room of a 3D project: what it keeps beside the measured room, and the plain geometry (one
// contour, one height, openings by wall number) of projects that no estimate stands behind.

import type { FurnitureItem } from '../furniture-shapes/types.ts'
import type { PlanPoint } from '../room-spec/types.ts'

/** How one window's blinds hang; one level for each leaf, 0 rolled up, 1 fully down. */
export interface OpeningCovering {
  openingId: string
  covering: 'none' | 'roller'
  leaves: number[]
}

/** A door or window by the number of its wall; lengths in metres. */
export interface ProjectOpening {
  id: string
  /** The measured opening that it was made from. */
  sourceId?: string
  type: 'door' | 'window'
  /** The wall from this contour point to the next. */
  wallIndex: number
  /** From the wall's start to the middle of the opening. */
  offset: number
  width: number
  height: number
  sill: number
}

export interface ProjectGeometry {
  contour: PlanPoint[]
  height: number
  openings: ProjectOpening[]
}

/** A piece of the room's outline under one ceiling height. */
export interface CeilingEdge {
  a: PlanPoint
  b: PlanPoint
  height: number
  wallId: string
}

/** A flat piece of the stretched ceiling with what is cut out of it. */
export interface CeilingPiece {
  height: number
  polygon: PlanPoint[]
  holes: PlanPoint[][]
}

/** A measured column, box or wardrobe among the project's items: never moved, never saved there. */
export interface FixedItem extends FurnitureItem {
  id: string
  fixed: true
  type: 'box' | 'wardrobe'
  rotationY: number
}
