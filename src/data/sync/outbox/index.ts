// What waits to be sent to the service: one row for every change, written in the transaction that
// stores the change itself. Nothing here opens a transaction or talks to the network.

export { followBase, followPhotosOnly, followVersion, keepBase, moveBase } from './base.ts'
export { cancelRow, cancelRows } from './cancelling.ts'
export { markOpApplied, markOpFailed, setUploadState } from './confirming.ts'
export { archiveLost, recordConflict } from './conflict.ts'
export { queueLostEstimate, queueLostPhotos, queueRefusedAgain, takeAsSent } from './lost.ts'
export { queuePhotosAgain, roomIdsIn } from './photos-again.ts'
export {
  queueEstimateDelete,
  queueEstimateUpsert,
  queuePhotoDelete,
  queuePhotoUpload,
} from './queue.ts'
export {
  HAS_REFUSED,
  hasConflict,
  isDeletedHere,
  isEstimateTracked,
  isLocalVersionSynced,
  refreshSyncState,
  SYNC_STATE_LABELS,
} from './state.ts'
