// Ids made on this device, unique without asking anybody.

import { hexOf } from './base64.ts'

export function localId(prefix: string): string {
  const source: Partial<Crypto> | undefined = globalThis.crypto
  return `${prefix}-${source?.randomUUID?.() ?? timedRandomText()}`
}

/**
 * What the phone calls an estimate that was made in this document of the editor: photos are kept under it
 * before the estimate has a name and is stored itself.
 */
export const newEstimateId = (document: string) => document.replace(/^document/, 'estimate')

export const documentOfNew = (estimateId: string) => estimateId.replace(/^estimate/, 'document')

/** The id of an outbox operation, which is also the idempotency key of its delivery. */
export function opId(): string {
  return localId('op')
}

/** A random UUID: the service takes nothing else for what stands in a 3D project. */
export function newItemId(): string {
  const source: Partial<Crypto> | undefined = globalThis.crypto
  if (source?.randomUUID) return source.randomUUID()
  const bytes = randomBytes(16)
  bytes[6] = ((bytes[6] ?? 0) & 0x0f) | 0x40
  bytes[8] = ((bytes[8] ?? 0) & 0x3f) | 0x80
  return hexOf(bytes).replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

/** Old web views and pages on a plain HTTP address have no random UUIDs. */
function timedRandomText(): string {
  return `${Date.now().toString(36)}-${hexOf(randomBytes(10))}`
}

function randomBytes(count: number): Uint8Array {
  const source: Partial<Crypto> | undefined = globalThis.crypto
  const bytes = new Uint8Array(count)
  return source?.getRandomValues?.(bytes) ?? bytes.map(() => Math.floor(Math.random() * 256))
}
