// What the service makes of a dictation: the changes that it proposes for one room.

import type { WalkedCutout, WalkedWall } from '../core/measurement-plan/types.ts'

export interface VoiceAnswer {
  proposal: VoiceProposal
  transcript: string
}

/** What the recording did not name is null, or an empty text. */
export interface VoiceProposal {
  /** Doubts about the recording: with any of them nothing is ticked beforehand. */
  warnings: string[]
  roomName: string | null
  ceilingSelection: string | null
  heightMm: number | null
  notes: string | null
  lengthMm: number | null
  widthMm: number | null
  feature: VoiceFeature | null
  walk: WalkedWall[] | null
  /** Niches and bumps in the walls of `walk`. */
  cutouts: WalkedCutout[] | null
  items: VoiceItem[]
}

/** One notch in a corner, or one niche or bump on a wall. */
export interface VoiceFeature {
  location: 'corner' | 'wall'
  description?: string
  alongPrevMm?: number | null
  alongNextMm?: number | null
  offsetFromStartMm?: number | null
  widthMm?: number | null
  depthMm?: number | null
  kind?: 'notch' | 'bump'
}

export interface VoiceItem {
  label: string
  quantity: number
  unit: string
  unitPriceKopecks: number | null
  /** The company's price list has this line. */
  catalogMatched: boolean
}
