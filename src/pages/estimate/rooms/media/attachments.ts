// Photos, pictures and notes are stored apart from the document, by the id of their room. Their answers
// may come when the room has another record by now, or when another estimate is open (file-home.ts).

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { PHOTO_LIMITS } from '../../../../core/photo-limits.ts'
import { isRecordList } from '../../../../core/unknown-values.ts'
import type {
  LocalPhoto,
  RoomAttachments,
  RoomWithAttachments,
  SourceResult,
  StoredEstimate,
} from '../../../../data/data-source/contract.ts'
import { setText } from '../../../../widgets/parts.ts'
import { edited, progressed } from '../../edits.ts'
import { roomById } from '../../facts.ts'
import { noteSeenPhotos, reportRevision, serviceReturns } from '../../saving/revision.ts'
import { cancelAutosave, saveNow, whyNotSaved } from '../../saving/saving.ts'
import { isOnWeb } from '../../session.ts'
import { state } from '../../state.ts'
import { setSaveStatus } from '../../status-lines.ts'
import { estimateIdOf, type FileHome, isHomeOpen, roomAt } from './file-home.ts'

export const MAX_ROOM_PHOTOS = PHOTO_LIMITS.inRoom
export const ROOM_IS_FULL = `Достигнут лимит ${MAX_ROOM_PHOTOS} фото на помещение.`
const MIN_CAPTURE_VERTICES = 3
const LOOK_AGAIN_MS = 60

const TEXT = {
  conflict: 'Смета изменена в другой вкладке — обновите страницу.',
}

/** Ask for the room anew after each wait: its record may have been replaced. */
export const roomWithAttachments = (id: string): RoomWithAttachments | undefined => roomById(id)

/** A round room has nothing that a walk could follow. */
export const roomHasCaptureContour = ({ measurement }: Pick<EstimateRoom, 'measurement'>) =>
  measurement.vertices.length >= MIN_CAPTURE_VERTICES

// ---- The estimate that a file belongs to ----

/** The service finds a photo's room in the stored estimate, so a new room is stored first. */
async function ensureRoomSaved(home: FileHome): Promise<boolean> {
  const isSaved = () => state.savedRoomIds.has(home.roomId) && !state.conflict
  /** Waits without a limit of its own: each request ends by itself, and whoever types on keeps the saves going. */
  const runningSave = async () => {
    while ((state.saving || state.resavePending) && roomAt(home) && !isSaved())
      await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS))
  }
  await runningSave()
  if (!roomAt(home)) return false
  if (isSaved()) return true
  if (state.conflict) return false // A save might write over what nobody has looked at.
  cancelAutosave()
  // A phone keeps photos even without the client's name: only a page on the web says again that it is missing.
  await saveNow({ isAsked: isOnWeb() })
  await runningSave()
  return roomAt(home) !== undefined && isSaved()
}

/** The stored estimate that has this room. Null: it could not be stored, or the room is gone. */
export async function storedEstimateOf(home: FileHome): Promise<string | null> {
  if (await ensureRoomSaved(home)) return estimateIdOf(home)
  return isHomeOpen(home) ? null : estimateIdOf(home)
}

/** Whether the file's room was taken out of the open estimate. */
export const isDiscarded = (home: FileHome) => isHomeOpen(home) && !roomAt(home)

/** `nameFirst`: what to say when only the name is missing. */
export function whyRoomNotSaved(nameFirst: string): string {
  if (state.conflict) return TEXT.conflict
  const { reason, isAboutInput } = whyNotSaved()
  return isAboutInput || !reason ? nameFirst : reason
}

// ---- What the phone keeps ----

type PhoneField = 'localPhotos' | 'localVoiceNotes'

/**
 * Puts a file in its place by the time when it was added, as the phone's store lists them. Where the estimate was read
 * anew meanwhile, the room has the file already.
 */
export function addToRoom(home: FileHome, field: PhoneField, file: LocalPhoto) {
  const others = filesOf(home, field).filter(({ id }) => id !== file.id)
  const later = others.findIndex(({ addedAt }) => addedAt > file.addedAt)
  setFiles(home, field, others.toSpliced(later < 0 ? others.length : later, 0, file))
}

export const removeFromRoom = (home: FileHome, field: PhoneField, fileId: string) =>
  setFiles(
    home,
    field,
    filesOf(home, field).filter(({ id }) => id !== fileId),
  )

/**
 * Call it when a file was stored in a room that somebody else had deleted meanwhile. This page still shows the room:
 * its version is stored too, and the employee chooses.
 */
export function bringRoomBack(home: FileHome) {
  if (roomAt(home)) edited('text')
}

const filesOf = (home: FileHome, field: PhoneField): LocalPhoto[] => roomAt(home)?.[field] ?? []

function setFiles(home: FileHome, field: PhoneField, files: LocalPhoto[]) {
  const room = roomAt(home)
  if (room) room[field] = files
  refreshLocalAttachments(home)
}

// ---- What the service says of photos and pictures ----

type ServiceField = 'photos' | 'visualization'
export type EstimateAnswer = Pick<StoredEstimate, 'id' | 'revision' | 'rooms'>

/** The newest revision that each list was taken from: answers may overtake each other. */
const newest: Record<ServiceField, { estimateId: string; revision: number; returns: number }> = {
  photos: { estimateId: '', revision: 0, returns: 0 },
  visualization: { estimateId: '', revision: 0, returns: 0 },
}

/**
 * Takes one field of the answer to a request beside the saves, which was about that estimate. Nothing else of the
 * document changes by it. False: the answer tells nothing.
 */
export function takeRouteAnswer(
  estimateId: string,
  { ok, data }: SourceResult<{ estimate: EstimateAnswer }>,
  field: ServiceField,
): boolean {
  if (!ok || !isRecordList(data.estimate?.rooms)) return false
  const estimate = { ...data.estimate, id: data.estimate.id ?? estimateId }
  reportRevision(estimate)
  takeField(estimate, field)
  return true
}

/** Call it when the estimate was opened or stored. */
export function followStoredRooms(estimate: EstimateAnswer) {
  if (!isOnWeb()) return
  takeField(estimate, 'photos')
  takeField(estimate, 'visualization')
}

function takeField({ id: estimateId, revision, rooms }: EstimateAnswer, field: ServiceField) {
  const last = newest[field]
  const returns = serviceReturns()
  if (estimateId !== state.id) return
  const isComparable = last.estimateId === estimateId && last.returns === returns
  if (isComparable && revision < last.revision) return
  newest[field] = { estimateId, revision, returns }
  for (const answer of rooms) {
    const room = roomWithAttachments(answer.id)
    const content = answer[field] ?? emptyField(field)
    if (!room) continue
    if (field === 'photos') noteSeenPhotos([answer])
    if (JSON.stringify(room[field]) === JSON.stringify(content)) continue
    Object.assign(room, { [field]: content })
    refreshRoomPhotos(room.id)
  }
}

const emptyField = (field: ServiceField): RoomAttachments[ServiceField] =>
  field === 'photos' ? [] : { generations: [], selectedGenerationId: null, needsReview: false }

/** The service's path of a room, or of one of its photos. */
export const mediaPath = (estimateId: string, roomId: string, ...rest: string[]) =>
  ['/api/admin/estimates', estimateId, 'rooms', roomId, ...rest]
    .map((part, index) => (index === 0 ? part : encodeURIComponent(part)))
    .join('/')

// ---- On the screen ----

/** Draws the photos anew, and with them the choice of a source for the next picture. */
export const refreshRoomPhotos = (roomId: string) => state.roomDom.get(roomId)?.refreshPhotos()

export const refreshRoomVisualization = (roomId: string) =>
  state.roomDom.get(roomId)?.refreshVisualization()

export function refreshLocalAttachments(home: FileHome) {
  domOf(home)?.refreshLocalAttachments?.()
  progressed() // The sync indicator counts the photos; the next exchange may be far off.
}

const domOf = (home: FileHome) => (isHomeOpen(home) ? state.roomDom.get(home.roomId) : undefined)

/** Shows a message at the buttons or, to whoever has gone on to another screen, there. */
function report(line: HTMLElement | undefined, message: string) {
  if (line) setText(line, message)
  // An emptied line is out of sight as well, and has no news to tell.
  if (message && !line?.checkVisibility()) setSaveStatus(message)
}

export const reportPhotoStatus = (home: FileHome, message: string) =>
  report(domOf(home)?.photoStatus, message)

/** Puts the newer message only where the former one still stands. */
export function correctPhotoStatus(home: FileHome, former: string, message: string) {
  const line = domOf(home)?.photoStatus
  if (line?.textContent === former) setText(line, message)
}

export const reportVoiceStatus = (home: FileHome, message: string) =>
  report(domOf(home)?.voiceStatus, message)
