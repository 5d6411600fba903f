// The room as a lettered plan, and the furniture that was seen on its photos. Metres, degrees.

import type { FurnitureType } from '../furniture-shapes/types.ts'
import type { PlanItem } from '../plan-items.ts'
import type { PlanPoint, RoomSpec } from '../room-spec/types.ts'

interface PlanVertex extends PlanPoint {
  label: string
}

export interface PlanWall {
  index: number
  /** The letters of its corners, "A–B". */
  label: string
  from: PlanPoint
  to: PlanPoint
  /** Along the arc, where the wall is one. */
  length: number
  inward: PlanPoint
  arc: boolean
}

export interface PlanOpening {
  /** The wall's label. */
  wall: string
  type: string
  /** From the wall's first corner to the near edge. */
  from: number
  width: number
  height: number
}

export interface AnalysisPlan {
  height: number
  /** None, where nobody measured the room. */
  ceilingZones: RoomSpec['ceilingZones']
  vertices: PlanVertex[]
  /** Each starts at the corner of its number. */
  walls: PlanWall[]
  openings: PlanOpening[]
  polygon: PlanPoint[]
}

export type AnalysisKind =
  | 'sofa'
  | 'armchair'
  | 'chair'
  | 'bed'
  | 'dining_table'
  | 'coffee_table'
  | 'desk'
  | 'kitchen_island'
  | 'wardrobe'
  | 'fridge'
  | 'kitchen_cabinets'
  | 'shelf'
  | 'tv_stand'
  | 'sideboard'
  | 'kitchen_base'
  | 'kitchen_wall'
  | 'bar_stool'
  | 'air_conditioner'
  | 'curtain_rail'
  | 'tv'

/** What is told about a piece and goes with it to its proposal, whatever was written there. */
interface Remarks {
  confidence?: string
  note?: string
  color?: string
  topColor?: string
  colorName?: string
  /** The number of the photo that shows it. */
  photo?: number | null
}

export type TableSide = 'front' | 'right' | 'back' | 'left'

/** One piece as somebody in the room sees it. An emptied number is null. */
export interface WallItemRow extends Remarks {
  id?: string
  kind?: AnalysisKind
  label?: string
  wall?: string | null
  /** Percent of the wall, from its left end as seen from inside. */
  from?: number | null
  to?: number | null
  /** Between wall and piece. */
  distance?: number | null
  width?: number | null
  depth?: number | null
  height?: number | null
  elevation?: number | null
  /** How its long side lies to the wall. */
  orientation?: 'along' | 'across'
  faces?: 'room' | 'wall'
  /** A chair's table: its id, or the number of its row from 1. */
  at?: string | number | null
  side?: TableSide | ''
  /** The row that it turns to. */
  facesId?: string
  /** A second wall that it touches. */
  anchorWall?: string
}

/** A piece on the plan, ready to become furniture of the project; of a row it keeps what was written there. */
export interface FurnitureProposal
  extends Required<PlanItem>,
    Omit<WallItemRow, keyof PlanItem | 'kind' | 'label' | 'wall' | 'height' | 'elevation'> {
  kind: AnalysisKind
  type: FurnitureType
  label: string
  /** The wall that it stands at; null when it stands free. */
  wall: string | null
  /** The wall that its row names. */
  referenceWall?: string
  placement: 'plan'
  height: number
  elevation?: number
  /** False: there is no place for it, and its position means nothing. */
  fits: boolean
  /** Why there is none. */
  reason?: string
  /** How it was moved or shortened to fit. */
  placementWarning?: string
  /** Which of its sizes were not believed. */
  sizeWarning?: string
}

export interface PlacedRow extends FurnitureProposal {
  id: string
  elevation: number
  reason: string
  sizeWarning: string
}
