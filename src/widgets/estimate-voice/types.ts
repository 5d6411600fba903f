// What passes between the dialog, its review and the page that opens it.

import type { EstimateRoom } from '../../core/estimate-model/types.ts'
import type { WalkedCutout, WalkedWall } from '../../core/measurement-plan/types.ts'
import type { VoiceItem } from '../../data/voice-proposal.ts'

export interface VoiceOptions {
  room: EstimateRoom
  /** The same room in the open estimate, which may hold a new record of it by now. */
  getRoom(): EstimateRoom
  context(): VoiceContext
  /** Throws a Russian sentence when the room is gone. */
  onApply(changes: VoiceChange[]): void
}

export interface VoiceContext {
  moduleKey: string
  /** Null until the estimate is stored for the first time. */
  estimateId: string | null
  authHeaders(): Record<string, string>
  currency: string
}

/** What the review needs of the dialog around it. */
export interface ReviewSession extends VoiceOptions {
  /** The room as it was when the dialog opened. */
  baseline: EstimateRoom
  openedEstimateId: string | null
  say(text: string): void
  close(): void
}

/** One ticked row of the review. */
export type VoiceChange =
  | { key: 'roomName' | 'ceilingSelection' | 'notes'; value: string }
  | { key: 'heightMm'; value: number }
  | { key: 'rectangle'; value: { lengthMm: number; widthMm: number } }
  | { key: 'cornerNotch'; value: DictatedNotch }
  | { key: 'edgeFeature'; value: DictatedEdgeFeature }
  | { key: 'walkContour'; value: { walls: WalkedWall[]; cutouts: WalkedCutout[] } }
  | { key: 'item'; value: VoiceItem }

interface DictatedNotch {
  cornerIndex: number
  alongPrevMm: number
  alongNextMm: number
}

interface DictatedEdgeFeature {
  edgeIndex: number
  offsetFromStartMm: number
  widthMm: number
  depthMm: number
  kind: 'notch' | 'bump'
}
