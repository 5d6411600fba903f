// What a service begins with that nobody has used yet.

import { newEstimate, normalise } from '../endpoints/estimates.ts'
import { readPhoto, storePhoto } from '../endpoints/photos.ts'
import { releaseOf } from '../endpoints/releases.ts'
import { emptyVisualization } from '../generations.ts'
import { DAY_S, type Service, secondsFrom } from '../http.ts'
import { hashOf } from '../secrets.ts'
import { emptyState, findModule, type RoomMedia, type ServiceState } from '../state.ts'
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
import { addDemoProject } from './three-d.ts'

export {
  DEMO_ADMINISTRATOR_PASSWORD,
  DEMO_LOGINS,
  DEMO_MODULE,
  DEMO_SHARED_PASSWORD,
} from './company.ts'

/**
 * One picture is drawn per colour, and addEstimate hands them out by position. An order with more
 * photographed rooms than colours here would make mediaWithPhoto throw.
 */
const WALL_COLORS = ['#c9d3cf', '#d9cdbb']

/** Hashing and drawing take a third of a second, which not every test should pay. */
let costly: ReturnType<typeof prepare> | null = null

/**
 * The names on the left follow the order of the list on the right, and the rest element gathers
 * the pictures, so these have to stay last.
 */
async function prepare() {
  const [accounts, sharedPasswordHash, logo, ...photos] = await Promise.all([
    demoAccounts('2026-01-15T09:00:00.000Z'),
    hashDemoPassword(DEMO_SHARED_PASSWORD),
    drawLogo(),
    ...WALL_COLORS.map(drawRoom),
  ])
  return { accounts, sharedPasswordHash, logo, photos }
}

export async function demoState(): Promise<ServiceState> {
  // Keeps the promise and not its result, so callers that arrive while the work is running wait
  // for the same run.
  costly ??= prepare()
  const { accounts, sharedPasswordHash, logo } = await costly
  return {
    ...emptyState(),
    accounts: structuredClone(accounts),
    modules: demoModules(logo, sharedPasswordHash),
  }
}

/**
 * Can be called again on a service that already has some of the orders: only missing ids are
 * added. The orders go one at a time, because each takes the next change number of the same
 * company.
 */
export async function addDemoWork(service: Service) {
  costly ??= prepare()
  const { photos } = await costly
  const missing = DEMO_ESTIMATES.filter(({ id }) => !service.records.find('estimates', id))
  for (const estimate of missing) await addEstimate(service, estimate, photos)
  await addDemoProject(service)
}

/**
 * Takes an order through the endpoints' own functions, normalise, newEstimate and releaseOf, so
 * that it has the form they produce. Photos are attached before the record is stored and before
 * the release is made from it.
 */
async function addEstimate(
  { state, records, files, now }: Service,
  { id, createdBy, daysAgo, photographedRooms, isReleased, payload }: DemoEstimate,
  photos: Uint8Array[],
) {
  const module = findModule(state, DEMO_MODULE)
  // The first ten characters of this time serve as the customer's date, which keeps the two on the
  // same day.
  const createdAt = secondsFrom(now(), -daysAgo * DAY_S)
  const customer = { ...payload.customer, date: createdAt.slice(0, 10) }
  const document = normalise({ ...payload, customer })
  if (!module || document.error !== undefined) throw new Error(`${id}: ${document.error}`)
  const record = newEstimate(module, document.value, { id, createdBy, createdAt })
  for (const [index, roomId] of photographedRooms.entries())
    record.media.push(await mediaWithPhoto(files, roomId, photos[index], createdAt))
  records.put('estimates', record)
  if (isReleased) records.put('estimate-releases', releaseOf(module, record, createdAt))
  // Raised first, so that the change carries the new number and `latestSeq` equals that of the
  // last change.
  module.latestSeq += 1
  module.changes.push({ seq: module.latestSeq, estimateId: id, kind: 'upsert', revision: 1 })
}

/**
 * The drawn bytes pass through readPhoto as base64, and the hash is taken of what that returns.
 * Missing bytes throw just like unreadable ones, so no room is left quietly without its photo. The
 * photo's id comes from the room: `photo-bedroom`.
 */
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
