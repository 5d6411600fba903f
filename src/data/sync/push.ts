// Sending the phone's work to the service.

export { createSyncEngine, type SyncEngine, type SyncEngineOptions } from './push/index.ts'
export { classifyTransportFailure, PASS } from './push/messages.ts'
export { MAX_PHOTO_UPLOAD_BYTES, photoUploadTimeoutMs } from './push/requests.ts'
