// What waits to be sent to the service: one row for every change, written in the transaction that
// stores the change itself. Nothing here opens a transaction or talks to the network.

export { type RecordedConflict, recordConflict } from './outbox/conflict.ts'
export { markOpApplied, markOpFailed } from './outbox/outcomes.ts'
export { queuePhotosAgain } from './outbox/photos-again.ts'
export {
  queueEstimateDelete,
  queueEstimateUpsert,
  queuePhotoDelete,
  queuePhotoUpload,
} from './outbox/queue.ts'
export {
  hasConflict,
  isEstimateTracked,
  isLocalVersionSynced,
  refreshSyncState,
  SYNC_STATE_LABELS,
} from './outbox/state.ts'
