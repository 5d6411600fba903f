// The state of a service that nobody has used yet.

import { newEstimate, normalise } from '../endpoints/estimates.ts'
import { readPhoto, storePhoto } from '../endpoints/photos.ts'
import { releaseOf } from '../endpoints/releases.ts'
import { emptyVisualization } from '../generations.ts'
import { DAY_S, secondsFrom } from '../http.ts'
import { hashOf } from '../secrets.ts'
import { emptyState, type RoomMedia, type ServiceState } from '../state.ts'
import type { FileStore } from '../storage.ts'
import {
  DEMO_MODULE,
  DEMO_SHARED_PASSWORD,
  demoAccounts,
  demoModules,
  hashDemoPassword,
} from './company.ts'
import { DEMO_ESTIMATES, type DemoEstimate } from './estimates.ts'
import { drawLogo, drawRoom } from './pictures.ts'

export {
  DEMO_ADMINISTRATOR_PASSWORD,
  DEMO_LOGINS,
  DEMO_MODULE,
  DEMO_SHARED_PASSWORD,
} from './company.ts'

const WALL_COLORS = ['#c9d3cf', '#d9cdbb']

/** Hashing and drawing take a third of a second, which not every test should pay. */
let costly: ReturnType<typeof prepare> | null = null

async function prepare() {
  const [accounts, sharedPasswordHash, logo, ...photos] = await Promise.all([
    demoAccounts('2026-01-15T09:00:00.000Z'),
    hashDemoPassword(DEMO_SHARED_PASSWORD),
    drawLogo(),
    ...WALL_COLORS.map(drawRoom),
  ])
  return { accounts, sharedPasswordHash, logo, photos }
}

export async function demoState(files: FileStore, now: Date): Promise<ServiceState> {
  costly ??= prepare()
  const { accounts, sharedPasswordHash, logo, photos } = await costly
  const state: ServiceState = {
    ...emptyState(),
    accounts: structuredClone(accounts),
    modules: demoModules(logo, sharedPasswordHash),
  }
  for (const estimate of DEMO_ESTIMATES) await addEstimate(state, files, estimate, photos, now)
  return state
}

async function addEstimate(
  state: ServiceState,
  files: FileStore,
  { id, createdBy, daysAgo, photographedRooms, isReleased, payload }: DemoEstimate,
  photos: Uint8Array[],
  now: Date,
) {
  const module = state.modules.find(({ key }) => key === DEMO_MODULE)
  const createdAt = secondsFrom(now, -daysAgo * DAY_S)
  const customer = { ...payload.customer, date: createdAt.slice(0, 10) }
  const document = normalise({ ...payload, customer })
  if (!module || document.error !== undefined) throw new Error(`${id}: ${document.error}`)
  const record = newEstimate(module, document.value, { id, createdBy, createdAt })
  for (const [index, roomId] of photographedRooms.entries())
    record.media.push(await mediaWithPhoto(files, roomId, photos[index], createdAt))
  state.estimates.push(record)
  if (isReleased) state.releases.push(releaseOf(module, record, createdAt))
  module.latestSeq += 1
  module.changes.push({ seq: module.latestSeq, estimateId: id, kind: 'upsert', revision: 1 })
}

async function mediaWithPhoto(
  files: FileStore,
  roomId: string,
  bytes: Uint8Array | undefined,
  addedAt: string,
): Promise<RoomMedia> {
  const picture = bytes && (await readPhoto(Buffer.from(bytes).toString('base64')))
  if (!picture) throw new Error('A demo photo cannot be read')
  const photo = { id: `photo-${roomId}`, ...(await storePhoto({ files }, picture)) }
  return {
    roomId,
    photos: [{ ...photo, sha256: hashOf(picture.bytes), addedAt }],
    removedPhotoIds: [],
    visualization: emptyVisualization(),
  }
}
