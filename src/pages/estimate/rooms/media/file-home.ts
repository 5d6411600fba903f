// Which estimate a photo or a note is from. Its room's id does not tell, since a copy of an estimate keeps
// the ids of the rooms; nor does the estimate's own, which a new one gets with its first save only.

import type { RoomWithAttachments } from '../../../../data/data-source/contract.ts'
import { newEstimateId } from '../../../../data/ids.ts'
import { roomById } from '../../facts.ts'
import { state } from '../../state.ts'

/** Take it before the first wait: another estimate may be open after that. */
export interface FileHome {
  /** The name that each document in the editor has, from its first moment on. */
  document: string
  roomId: string
}

const estimateIds = new Map<string, string>()

/** `roomId`: a room of the open estimate. */
export function homeOf(roomId: string): FileHome {
  const { id, inputDocument: document } = state
  if (id !== null) estimateIds.set(document, id)
  return { document, roomId }
}

/** Null: the estimate was never stored. */
export const estimateIdOf = ({ document }: FileHome): string | null =>
  estimateIds.get(document) ?? null

/** The id that a new estimate will get: on the phone a file is stored at once, and so before its estimate. */
export const phoneEstimateIdOf = (home: FileHome): string =>
  estimateIdOf(home) ?? newEstimateId(home.document)

/** Whether its estimate is in the editor. */
export const isHomeOpen = (home: FileHome) =>
  home.document === state.inputDocument || (state.id !== null && estimateIdOf(home) === state.id)

/** Nothing while another estimate is open, or when the room has been taken out. */
export const roomAt = (home: FileHome): RoomWithAttachments | undefined =>
  isHomeOpen(home) ? roomById(home.roomId) : undefined

export const isSameHome = (one: FileHome, other: FileHome) =>
  one.roomId === other.roomId && phoneEstimateIdOf(one) === phoneEstimateIdOf(other)

// ---- While a file is being made ----

const inTheMaking: FileHome[] = []

/** Call it before the camera or the microphone opens, and its answer once the file is stored. */
export function startMaking(home: FileHome): () => void {
  inTheMaking.push(home)
  return () => void inTheMaking.splice(inTheMaking.indexOf(home), 1)
}

/** While a file of the open estimate is being made, a version from elsewhere waits: it may lack the room. */
export const isFileInTheMaking = () => inTheMaking.some(isHomeOpen)

// ---- What becomes of a document ----

const listeners: (() => void)[] = []

/** Runs after each save. */
export const onEstimateStored = (listener: () => void) => void listeners.push(listener)

let waiting: { home: FileHome; act: () => void }[] = []

/** Runs after the next save of this file's estimate, however far off that is. */
export const onceStored = (home: FileHome, act: () => void) => void waiting.push({ home, act })

/** Call it after each save, also when the estimate was left meanwhile. */
export function noteStoredEstimate(document: string, estimateId: string) {
  estimateIds.set(document, estimateId)
  for (const listener of listeners) listener()
  const isDue = ({ home }: { home: FileHome }) => estimateIdOf(home) === estimateId
  const due = waiting.filter(isDue)
  waiting = waiting.filter((one) => !isDue(one))
  for (const { act } of due) act()
}
