// The guided walk through a room with the phone's camera. The native side leads the employee and keeps
// every frame; this chooses those that become photos of the room and reads them.

import { Capacitor, registerPlugin } from '@capacitor/core'
import {
  type CaptureFrame,
  type CaptureSession,
  chooseFramesByPriority,
  describeCaptureSession,
  frameCaptureMetadata,
  isCaptureFinished,
  unimportedFrames,
} from '../core/capture/frames.ts'
import type { CaptureMetadata } from '../core/capture/record.ts'
import type { EstimateRoom } from '../core/estimate-model/types.ts'
import type { SavedCapture } from './three-d-host/types.ts'

interface RoomPlace {
  estimateId: string
  roomId: string
}

export interface RouteCaptureRequest extends RoomPlace {
  room: Pick<EstimateRoom, 'id' | 'name' | 'measurement'>
  /** How many photos the room may still get. */
  photoLimit: number
  existingPhotos: readonly { capture?: CaptureMetadata }[]
  /** Opens a walk that is over, instead of beginning a new one. */
  savedSessionId?: string | undefined
}

export interface RouteCaptureOutcome {
  result: CaptureSession
  /** The camera of another app may answer pictures without data about them, and no `describe`. */
  photos: (Blob | { blob: Blob; capture?: CaptureMetadata })[]
  describe?(added: number, options?: { limitReached?: boolean }): string
  /** After a finished walk: how many frames are no photos yet, and how many of them come now. */
  pending?: number
  selected?: number
}

interface RoomCapturePlugin {
  /** Goes on where an unfinished walk has stopped; settles when the employee leaves the camera. */
  startCaptureSession(
    request: RoomPlace & { room: RouteCaptureRequest['room']; resume: true },
  ): Promise<CaptureSession | undefined>
  openSavedSession(request: RoomPlace & { sessionId: string }): Promise<CaptureSession | undefined>
  listSavedSessions(request: RoomPlace): Promise<{ sessions?: SavedCapture[] } | undefined>
}

const PLUGIN = 'RoomCapture'

const TEXT = {
  otherRoom: 'Проход принадлежит другому помещению.',
  unread: (status: number) => `кадр не прочитан (${status})`,
  empty: 'Сохранённый кадр пуст; откройте проход для проверки.',
}

const plugin = registerPlugin<RoomCapturePlugin>(PLUGIN)

async function captureRoom({
  estimateId,
  roomId,
  room,
  photoLimit,
  existingPhotos,
  savedSessionId: sessionId,
}: RouteCaptureRequest): Promise<RouteCaptureOutcome> {
  const place = { estimateId, roomId }
  const result = sessionId
    ? await plugin.openSavedSession({ ...place, sessionId })
    : await plugin.startCaptureSession({ ...place, room, resume: true })
  if (result?.estimateId !== estimateId || result.roomId !== roomId) throw new Error(TEXT.otherRoom)
  const describe: RouteCaptureOutcome['describe'] = (added, options) =>
    describeCaptureSession(result, added, options)
  if (!isCaptureFinished(result)) return { result, photos: [], describe }

  const pending = unimportedFrames(result, existingPhotos)
  const selected = chooseFramesByPriority(pending, photoLimit)
  const photos: RouteCaptureOutcome['photos'] = []
  for (const frame of selected)
    photos.push({
      blob: await readCaptureFrame(frame),
      capture: frameCaptureMetadata(result, frame),
    })
  return { result, photos, describe, pending: pending.length, selected: selected.length }
}

async function readCaptureFrame({ path }: CaptureFrame): Promise<Blob> {
  const response = await fetch(Capacitor.convertFileSrc(path))
  if (!response.ok) throw new Error(TEXT.unread(response.status))
  const bytes = await response.arrayBuffer()
  if (bytes.byteLength === 0) throw new Error(TEXT.empty)
  return new Blob([bytes], { type: 'image/jpeg' })
}

if (
  Capacitor.isNativePlatform() &&
  Capacitor.getPlatform() === 'android' &&
  Capacitor.isPluginAvailable(PLUGIN)
) {
  window.KORVANT_CAPTURE_ROOM = captureRoom
  window.KORVANT_LIST_CAPTURES = async ({ estimateId, roomId }) =>
    (await plugin.listSavedSessions({ estimateId, roomId }))?.sessions ?? []
}
