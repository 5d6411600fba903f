// Skirting, frames, leaves and blinds of a measured room as plain records. Lengths are metres.

import type { PlanPoint } from '../../core/room-spec/index.ts'

export type DetailRole = 'skirting' | 'frame' | 'sill' | 'mullion' | 'glass' | 'leaf' | 'handle'

/** A straight bar along a wall. */
export interface DetailBar {
  role: DetailRole
  wallId: string
  /** Missing for skirting. */
  openingId?: string
  /** Its ends on the wall line. */
  a: PlanPoint
  b: PlanPoint
  y0: number
  y1: number
  /** Across the wall. */
  depth: number
  /** From the wall line to the bar's middle, into the room. */
  inset: number
  /** The wall's unit vector into the room. */
  inward: PlanPoint
}

export interface RoomDetails {
  skirting: DetailBar[]
  /** Frames, sill boards and mullions. */
  frames: DetailBar[]
  /** Door leaves and their handles. */
  leaves: DetailBar[]
  glass: DetailBar[]
}

/** The blind of one window leaf. */
export interface RollerBlindPanel {
  openingId: string
  width: number
  /** From the top of the cassette to the bottom bar. */
  height: number
  /** Height of the cassette's top above the floor. */
  top: number
  position: PlanPoint
  /** A point on the wall line behind the blind. */
  a: PlanPoint
  /** The wall's unit vector into the room. */
  inward: PlanPoint
  /** Radians about the vertical axis; lays the width along the wall. */
  angle: number
}
