// The request of each outbox row. A photo's body is built only now, and a photo that the service
// cannot take is refused on the phone, without sending megabytes first.

import { PHOTO_LIMITS } from '../../../core/photo-limits.ts'
import { sha256OfBase64 } from '../../base64.ts'
import type { SyncSession } from '../../network-session/types.ts'
import type { LocalRepository, OutboxRow } from '../../phone-store/types.ts'
import { transferTimeoutMs } from '../../transfer-time.ts'
import { estimatePath } from '../feed/pass.ts'
import type { Answer } from './outcomes.ts'

export const MAX_PHOTO_UPLOAD_BYTES = PHOTO_LIMITS.bytes

const TEXT = {
  noFile: 'Файл фото на телефоне не найден — отправить нечего.',
  tooLarge: `Фото больше ${PHOTO_LIMITS.megabytes} МБ — сервер его не примет. Удалите его и сделайте снимок заново.`,
}

export type ReadAttachment = LocalRepository['readAttachment']

/** Rejects when no answer came. */
export async function sendRow(
  row: OutboxRow,
  session: SyncSession,
  readAttachment?: ReadAttachment,
): Promise<Answer> {
  const path = estimatePath(row.estimate_id)
  const headers = { 'Idempotency-Key': row.op_id }
  const jsonHeaders = { ...headers, 'Content-Type': 'application/json' }
  if (row.op === 'estimate.upsert')
    return session.send(path, { method: 'PUT', headers: jsonHeaders, body: row.payload_json ?? '' })
  if (row.op === 'estimate.delete')
    return session.send(`${path}?expectedRevision=${row.base_revision}`, {
      method: 'DELETE',
      headers,
    })

  const { photoId, roomId, sha256, capture } = JSON.parse(row.payload_json ?? '')
  const photosPath = `${path}/rooms/${encodeURIComponent(roomId)}/photos`
  if (row.op === 'photo.delete')
    return session.send(`${photosPath}/${encodeURIComponent(photoId)}`, {
      method: 'DELETE',
      headers,
    })

  const file = await readAttachment?.(photoId)
  if (!file) return refusal(TEXT.noFile)
  if (Math.floor((file.base64.length * 3) / 4) > MAX_PHOTO_UPLOAD_BYTES)
    return refusal(TEXT.tooLarge)
  const imageDataUrl = `data:${file.mime || 'image/jpeg'};base64,${file.base64}`
  // A photo that came from the service was stored without its digest.
  const digest = sha256 ?? (await sha256OfBase64(file.base64))
  const body = JSON.stringify({ photoId, sha256: digest, imageDataUrl, capture })
  const timeoutMs = transferTimeoutMs(body.length)
  return session.send(photosPath, { method: 'POST', headers: jsonHeaders, body, timeoutMs })
}

function refusal(error: string): Answer {
  return { status: -1, data: { error } }
}
