// A guided walk through a room leaves more frames than the room may have photos. Which of them become
// photos, what each says of itself, and how the walk is summed up.

import { PHOTO_LIMITS } from '../photo-limits.ts'
import { fieldsOf } from '../unknown-values.ts'
import { type CaptureMetadata, readCaptureRecord } from './record.ts'

/** One saved frame, as the phone's camera describes it. */
export interface CaptureFrame {
  role: 'frame'
  /** Native, to a JPEG file. */
  path: string
  waypointId?: string
  waypointType?: string
  waypointLabel?: string
  /** The number of the take at this waypoint. */
  attempt?: number
  /** False for a waypoint that may be left out. */
  required?: boolean
  capturedAtEpochMs?: number
  camera?: object
  target?: object
}

export interface CaptureSession {
  estimateId: string
  roomId: string
  sessionId: string
  /** The walk is complete when either `status` or `finished` says so. */
  status?: string
  finished?: boolean
  summary?: {
    frames?: number
    requiredDone?: number
    requiredTotal?: number
    lowLightFrames?: number
  }
  /** Frames and other files. */
  attachments?: unknown[]
}

/** How far a walk has come, for whoever has started it. */
export interface CaptureProgress {
  done?: number | undefined
  total?: number | undefined
  finished?: boolean
  sessionId?: string
}

export interface RouteCaptureResult {
  /** Photos that came into the estimate. */
  added?: number
  status?: string | undefined
  finished?: boolean
  captureProgress?: CaptureProgress
  /** The same text as the message, when frames were left behind that there was a place for. */
  error?: string | undefined
  message?: string
}

/** Lower goes first. */
const WAYPOINT_PRIORITY: Record<string, number> = {
  OVERVIEW: 0,
  CEILING_LEVEL: 1,
  WALL: 2,
  OPENING: 3,
  OBSTACLE: 4,
}
const UNKNOWN_PRIORITY = 5
const OPTIONAL_PRIORITY = 9

const TEXT = {
  core: (done: number, total: number, frames: number) =>
    `обязательных пунктов ${done} из ${total}, кадров ${frames}`,
  lowLight: (frames: number) => `; при плохом свете — ${frames}`,
  unfinished: (walk: string) =>
    `Съёмка не завершена: ${walk}. Нажмите «Снять помещение», чтобы продолжить с того же места.`,
  finished: (walk: string) => `Съёмка завершена: ${walk}.`,
  someAdded: (added: number, limit: string) =>
    ` В фото помещения добавлено ${added}${limit}, остальные кадры сохранены в съёмке на телефоне.`,
  limit: ` (лимит ${PHOTO_LIMITS.inRoom} фото)`,
  allAdded: ' Все кадры добавлены в фото помещения.',
}

export const isCaptureFinished = ({ status, finished }: CaptureSession) =>
  status === 'finished' || finished === true

export function frameCaptureMetadata(
  { sessionId }: Pick<CaptureSession, 'sessionId'>,
  { waypointLabel: label, ...frame }: CaptureFrame,
): CaptureMetadata {
  return readCaptureRecord({ ...frame, label, sessionId }) ?? {}
}

export function latestFramePerWaypoint({ attachments }: CaptureSession): CaptureFrame[] {
  const frames = (attachments ?? []).filter(isFrame)
  const latest = new Map<string | undefined, CaptureFrame>()
  for (const frame of frames) {
    const known = latest.get(frame.waypointId)
    if (!known || (frame.attempt ?? 0) >= (known.attempt ?? 0)) latest.set(frame.waypointId, frame)
  }
  return frames.filter((frame) => latest.get(frame.waypointId) === frame)
}

function isFrame(file: unknown): file is CaptureFrame {
  const { role, path } = fieldsOf(file)
  return role === 'frame' && typeof path === 'string' && path !== ''
}

/** A photo without a time stands for every take of its waypoint. */
export function unimportedFrames(
  session: CaptureSession,
  photos: readonly { capture?: CaptureMetadata }[],
): CaptureFrame[] {
  // As a photo keeps it: a long id is cut, and an empty one is none.
  return latestFramePerWaypoint(session).filter((frame) => {
    const own = frameCaptureMetadata(session, frame)
    return !photos.some(
      ({ capture }) =>
        capture !== undefined &&
        capture.sessionId === own.sessionId &&
        capture.waypointId === own.waypointId &&
        (!capture.capturedAtEpochMs || capture.capturedAtEpochMs === own.capturedAtEpochMs),
    )
  })
}

/** The frames that say most about the room, in the order in which they were taken. */
export function chooseFramesByPriority(
  frames: readonly CaptureFrame[],
  photoLimit: number,
): CaptureFrame[] {
  const limit = Math.max(0, Math.floor(photoLimit) || 0)
  const chosen = new Set(frames.toSorted((a, b) => priorityOf(a) - priorityOf(b)).slice(0, limit))
  return frames.filter((frame) => chosen.has(frame))
}

function priorityOf({ required, waypointType = '' }: CaptureFrame): number {
  if (required === false) return OPTIONAL_PRIORITY
  return WAYPOINT_PRIORITY[waypointType] ?? UNKNOWN_PRIORITY
}

export function describeCaptureSession(
  session: CaptureSession,
  added: number,
  { limitReached = false } = {},
): string {
  const { requiredDone = 0, requiredTotal = 0, lowLightFrames = 0 } = session.summary ?? {}
  const frames = session.summary?.frames ?? latestFramePerWaypoint(session).length
  const core = TEXT.core(requiredDone, requiredTotal, frames)
  const walk = lowLightFrames ? core + TEXT.lowLight(lowLightFrames) : core
  if (!isCaptureFinished(session)) return TEXT.unfinished(walk)
  const rest = TEXT.someAdded(added, limitReached ? TEXT.limit : '')
  return TEXT.finished(walk) + (added < frames ? rest : TEXT.allAdded)
}
