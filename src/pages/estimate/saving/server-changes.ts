// What others have changed in the open estimate. Input that is not stored yet always goes first: the
// store then records a conflict that shows both versions.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import type {
  RoomWithAttachments,
  SourceResult,
  StoredEstimate,
} from '../../../data/data-source/contract.ts'
import { contentText } from '../../../data/data-source/fingerprint.ts'
import { createLatest } from '../../../data/latest.ts'
import { isServiceStatus } from '../../../data/service-request.ts'
import { isFormBegun, lookAgain, roomBeingMeasured } from '../begun-forms.ts'
import { leaveDeletedEstimate, offerInputOfDeleted } from '../deletion.ts'
import { orderNumberOf, roomById } from '../facts.ts'
import { showCurrentEstimateOption } from '../orders/select.ts'
import { isFileInTheMaking } from '../rooms/media/file-home.ts'
import { isFileWaitingOutside } from '../rooms/media/unstored-files.ts'
import { authHeaders, isOnPhone } from '../session.ts'
import { keepsDocument, openDraft, state } from '../state.ts'
import { setQuietStatus, setSaveStatus } from '../status-lines.ts'
import { stopInConflict } from './conflict.ts'
import { takeNewerVersion } from './newer-version.ts'
import { warnOfNewerVersion, withdrawOffer } from './recovery-offer.ts'
import { isAsSent, isFromBackup, ownPartsBeside, readEstimate } from './revision.ts'
import { hasPendingInput } from './saving.ts'

const TEXT = {
  deleted: 'Смета удалена на сервере.',
  updated: (revision: number) => `Обновлено с сервера · версия ${revision}`,
  newer: (revision: number) =>
    `Смету изменили в другом месте. Открыта новая версия ${revision}: проверьте её и повторите.`,
  newerAndUnsaved:
    'Смету изменили в другом месте, а ваши последние правки ещё не сохранены. Повторите после сохранения.',
}

/** The changes that were opened last: reports of a synchronisation go on after its end, and would open them again. */
let takenChanges: string[] | undefined
const latestChange = createLatest()

/** A later pass no longer names the estimate, so its change waits here until nobody is typing. */
export async function reloadIfChangedFromServer(): Promise<void> {
  const { dataSource, id } = state
  const changes = dataSource.sync?.lastChanged
  if (id === null || changes === takenChanges || !changes?.includes(id)) return
  takenChanges = changes
  const isNewest = latestChange()
  const isWanted = () => isNewest() && state.id === id
  while (isWanted()) {
    const { editSeq } = state
    const answer = isInUse() ? null : await dataSource.loadEstimate(id, { authHeaders })
    const isFileWaiting = () =>
      answer !== null && isFileWaitingOutside(answer.data.estimate?.rooms ?? [])
    const isFree = isWanted() && state.editSeq === editSeq && !isInUse()
    if (answer && isFree && !isFileWaiting()) return takeChange(answer)
    // The waiting file may need somebody to make room on the phone: until then the estimate is not read again.
    do await lookAgain()
    while (isWanted() && isFileWaiting())
  }
}

/** Nobody tells a browser of changes: whoever comes back to the page sees them before typing over them. */
export async function lookForNewerVersion(): Promise<void> {
  await lookAgain() // The press that has brought the page back takes effect first.
  const isStillOpen = keepsDocument()
  const { id, editSeq } = state
  if (id === null || isInUse()) return
  const answer = await readEstimate(id)
  if (!isStillOpen() || state.editSeq !== editSeq || isInUse()) return
  if (isServiceStatus(answer, 404)) return offerInputOfDeleted(id)
  const { estimate } = answer.data
  if (estimate) withdrawOffer(({ offer }) => offer.isDeletion === true)
  if (!estimate) return
  if (isFromBackup(estimate)) stopInConflict(estimate)
  else if (estimate.revision > (state.revision ?? 0)) showVersion(estimate)
}

const isSomethingBegun = () => isFormBegun() || isFileInTheMaking()

const isInUse = () => hasPendingInput() || isSomethingBegun()

async function takeChange({ ok, status, data }: SourceResult<{ estimate: StoredEstimate }>) {
  const { estimate } = data
  if (ok && estimate) showVersion(estimate)
  else if (status === 404) await leaveDeletedEstimate(TEXT.deleted)
  else takenChanges = undefined // The next report tries again.
}

/** Shows the other version, beside which goes on what was typed here. False: the two can't stand together. */
export function takeOthersWork(estimate: StoredEstimate): boolean {
  const own = ownPartsBeside(estimate)
  if (!own || (isSomethingBegun() && hasLostRoom(estimate))) return false
  if (isMeasuredTwice(estimate, own)) return false
  showVersion(estimate, own)
  return true
}

/** What was begun may belong to the room that the other version lacks, and would go with it. */
const hasLostRoom = ({ rooms }: StoredEstimate) =>
  [...state.savedRoomIds].some((id) => !rooms.some((room) => room.id === id))

/** What is being drawn or typed would replace sizes that nobody here has seen. */
function isMeasuredTwice({ rooms }: StoredEstimate, own: ReadonlySet<string>): boolean {
  const id = roomBeingMeasured()
  if (id === null || own.has(id)) return false
  return sizesOf(rooms.find((room) => room.id === id)) !== sizesOf(roomById(id))
}

const sizesOf = (room: EstimateRoom | undefined) =>
  contentText([room?.measurement, room?.contourSketch, room?.contourMeasurement])

function showVersion(estimate: StoredEstimate, own?: ReadonlySet<string>) {
  const { revision, syncState } = estimate
  const isNewer = revision !== state.revision
  const isChanged = takeNewerVersion(estimate, own)
  if (isChanged) warnOfNewerVersion(revision)
  // Photos are seen where they stand, and of a conflict its panel tells.
  const tell = isChanged && syncState !== 'conflict' ? setSaveStatus : setQuietStatus
  // The estimate may have been opened after the change, and its own save is no news from the service.
  if (isChanged || isNewer) tell(TEXT.updated(revision))
}

/**
 * Asked before figures go out to a client, with everything stored: they must be those that their maker
 * has seen. A newer version takes the editor, and the answer says so. Null: nothing has changed.
 */
export async function openNewerVersion(): Promise<string | null> {
  const isStillOpen = keepsDocument()
  const { id, revision } = state
  if (id === null) return null
  const answer = await readEstimate(id)
  if (!isStillOpen()) return null
  if (isServiceStatus(answer, 404)) {
    void offerInputOfDeleted(id)
    return TEXT.deleted
  }
  const { estimate } = answer.data
  if (!estimate) return null
  if (isFromBackup(estimate)) return stopInConflict(estimate)
  if (estimate.revision <= (revision ?? 0) || isAsSent(estimate)) return null
  // What was typed meanwhile is not thrown away: its own save tells of the other version.
  if (hasPendingInput()) return TEXT.newerAndUnsaved
  showVersion(estimate)
  return TEXT.newer(estimate.revision)
}

/** Refreshes the upload marks of photos and the order's number; the editor stays as it is. */
export async function refreshLocalSyncMetadata(): Promise<void> {
  const isStillOpen = keepsDocument()
  const { dataSource, id } = state
  if (!isOnPhone() || id === null) return
  const { data } = await dataSource.loadEstimate(id, { authHeaders })
  if (!data.estimate || !isStillOpen()) return
  state.number = orderNumberOf(data.estimate) ?? state.number
  const loaded = photosById(data.estimate.rooms)
  for (const room of openDraft().rooms as RoomWithAttachments[]) {
    for (const photo of room.localPhotos ?? []) {
      const { uploadState, uploadLabel, uploadError } = loaded.get(photo.id) ?? photo
      Object.assign(photo, { uploadState, uploadLabel, uploadError })
    }
    state.roomDom.get(room.id)?.refreshLocalAttachments?.()
  }
  showCurrentEstimateOption()
}

const photosById = (rooms: RoomWithAttachments[]) =>
  new Map(rooms.flatMap(({ localPhotos = [] }) => localPhotos.map((photo) => [photo.id, photo])))
