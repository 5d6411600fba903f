// The photos and voice notes of the day: who made which for which room, and what became of them by somebody's
// will. Each is unlike all others, so that its copies are known wherever they lie.

import { createHash } from 'node:crypto'
import sharp from 'sharp'
import { PHOTO_LIMITS } from '../../../src/core/photo-limits.ts'
import { selectRows } from '../../../src/data/phone-store/rows.ts'
import { databaseOf, isInUse, type Phone } from './phone.ts'
import {
  heldPhotos,
  type KeptFile,
  maySee,
  type ServedPhoto,
  servedPhotos,
  type World,
} from './world.ts'

const picture = sharp({
  create: { width: 16, height: 16, channels: 3, background: '#c9d3cf' },
})
  .jpeg()
  .toBuffer()

// ---- What employees do ----

interface Place {
  estimateId: string
  roomId: string
}

/** Answers whether somebody else has deleted the room meanwhile. */
export async function addFile(
  world: World,
  phone: Phone,
  place: Place,
  kind: KeptFile['kind'] = world.chance(0.7) ? 'photo' : 'audio',
): Promise<boolean> {
  const { core, name } = phone
  const text = world.newText(name)
  const bytes = await bytesOf(text)
  const base64 = bytes.toString('base64')
  const answer =
    kind === 'photo'
      ? await core?.addPhoto({ ...place, imageDataUrl: `data:image/jpeg;base64,${base64}` })
      : await core?.addVoiceNote({ ...place, blob: blobOf(bytes), mime: 'audio/webm' })
  if (!answer?.ok) throw new Error(answer?.data.error)
  world.files.push({
    kind,
    text,
    base64,
    sha256: createHash('sha256').update(bytes).digest('hex'),
    roomId: place.roomId,
    homes: new Set([place.estimateId]),
    removedFrom: new Set(),
    isUploaded: false,
    isDeletedThere: false,
    isLetGo: false,
  })
  world.count(kind === 'photo' ? 'photos' : 'notes')
  return answer.data.isRoomGone === true
}

/** A guided walk takes a photo for each place in the room that the phone knows to be free. */
export async function takeWalk(world: World, phone: Phone, place: Place): Promise<boolean> {
  const inRoom = (await filesOnPhone(world, phone, place.estimateId)).filter(
    ({ kind, roomId }) => kind === 'photo' && roomId === place.roomId,
  )
  let isRoomGone = false
  for (let count = inRoom.length; count < PHOTO_LIMITS.inRoom; count += 1)
    isRoomGone = (await addFile(world, phone, place, 'photo')) || isRoomGone
  return isRoomGone
}

/** Readers of pictures stop at the end mark; the text after it makes each file another one. */
const bytesOf = async (text: string) => Buffer.concat([await picture, Buffer.from(text)])

/** A blob that is read at once: a real one is read on another thread, whose order no seed decides. */
const blobOf = (bytes: Buffer) =>
  Object.assign(new Blob([new Uint8Array(bytes)]), {
    arrayBuffer: async () => new Uint8Array(bytes).buffer,
  })

/** Removes the file with the id `wanted`, otherwise any. */
export async function removeFile(world: World, phone: Phone, estimateId: string, wanted?: string) {
  const all = await filesOnPhone(world, phone, estimateId)
  const row = wanted ? all.find(({ id }) => id === wanted) : world.pick(all)
  if (!row) return
  row.file?.removedFrom.add(estimateId)
  if (row.kind === 'photo') await phone.core?.removePhoto({ photoId: row.id })
  else await phone.core?.removeVoiceNote({ noteId: row.id })
}

/** The employee has decided about the estimate, or deleted a room: what the phone no longer shows may go. */
export async function letGo(world: World, phone: Phone, estimateId: string) {
  const rooms = new Set(await roomsOnPhone(phone, estimateId))
  for (const { file, roomId } of await filesOnPhone(world, phone, estimateId))
    if (file && !rooms.has(roomId)) file.isLetGo = true
}

/** Call it before the deletion; answers what to do once the service has carried it out. */
export function photosToGo(world: World, estimateId: string): () => void {
  const photos = servedPhotos(world).filter((photo) => photo.estimateId === estimateId)
  return () => {
    for (const file of world.files) if (photos.some(isOf(file))) file.isDeletedThere = true
  }
}

export async function takeAlong(world: World, phone: Phone, copyId: string) {
  for (const { file } of await filesOnPhone(world, phone, copyId)) file?.homes.add(copyId)
}

/** Lets go of the files that no phone shows any more: only these may be gone with the service's data. */
export async function loseFiles(world: World, phones: Phone[]) {
  const held = new Set<string | undefined>(heldPhotos(world))
  for (const phone of phones.filter(isInUse)) {
    const sql = `SELECT rel_path AS path FROM attachments
       WHERE estimate_id NOT IN (SELECT id FROM estimates WHERE deleted_at IS NOT NULL)`
    for (const { path } of await selectRows<{ path: string }>(databaseOf(phone), sql))
      held.add(phone.files.get(path))
  }
  for (const file of world.files)
    if (!held.has(file.sha256) && !held.has(file.base64)) file.isLetGo = true
}

interface FileOnPhone {
  id: string
  kind: KeptFile['kind']
  roomId: string
  file: KeptFile | undefined
}

async function filesOnPhone(
  { files }: World,
  phone: Phone,
  estimateId: string,
): Promise<FileOnPhone[]> {
  const rows = await selectRows<Omit<FileOnPhone, 'file'> & { path: string }>(
    databaseOf(phone),
    `SELECT id, kind, room_id AS roomId, rel_path AS path FROM attachments WHERE estimate_id = ?`,
    [estimateId],
  )
  return rows.map(({ path, ...row }) => {
    const base64 = phone.files.get(path)
    return { ...row, file: files.find((file) => file.base64 === base64) }
  })
}

async function roomsOnPhone(phone: Phone, estimateId: string): Promise<string[]> {
  const rows = await selectRows<{ id: string }>(
    databaseOf(phone),
    `SELECT json_extract(value, '$.id') AS id FROM estimates, json_each(doc_json, '$.rooms')
     WHERE estimates.id = ? AND deleted_at IS NULL`,
    [estimateId],
  )
  return rows.map(({ id }) => id)
}

// ---- In the evening ----

/**
 * Each file lies once in every home whose room is still there, and nowhere else. A photo that was deleted with its
 * estimate comes back with it only where a phone that holds the photo may see the estimate: sent anew by an owner,
 * it is no estimator's any more.
 */
export async function misplacedFiles(world: World, phones: Phone[]): Promise<string[]> {
  const estimates = world.service.records.list('estimates')
  const rooms = new Set(
    estimates.flatMap(({ id, document }) => document.rooms.map((room) => `${id} ${room.id}`)),
  )
  const notes = await notesOnPhones(world, phones)
  const photos = servedPhotos(world)
  const isInReach = (file: KeptFile, estimateId: string) => {
    const createdBy = estimates.find(({ id }) => id === estimateId)?.createdBy ?? null
    return phones.some(
      ({ login, files }) =>
        maySee(world, login, createdBy) && [...files.values()].includes(file.base64),
    )
  }
  return world.files.flatMap((file) => {
    const own = file.kind === 'audio' ? notes.get(file) : photos.filter(isOf(file)).map(placeOf)
    const faults = faultsOf(
      file,
      (own ?? []).filter((place) => rooms.has(place)),
      rooms,
      isInReach,
    )
    return faults.map((fault) => `${file.kind} ${file.text} of ${[...file.homes]}: ${fault}`)
  })
}

function faultsOf(
  file: KeptFile,
  found: string[],
  rooms: Set<string>,
  isInReach: (file: KeptFile, estimateId: string) => boolean,
): string[] {
  const { homes, roomId, removedFrom, isUploaded, isDeletedThere, isLetGo } = file
  const missing = [...homes].filter((id) => {
    const place = `${id} ${roomId}`
    const mayLack = removedFrom.has(id) || isLetGo || (isDeletedThere && !isInReach(file, id))
    return rooms.has(place) && !found.includes(place) && !mayLack
  })
  const isByWill = removedFrom.size > 0 || isLetGo || isUploaded
  return [
    ...missing.map((id) => `missing in ${id}`),
    ...found.filter((place, index) => found.indexOf(place) !== index).map((at) => `twice in ${at}`),
    ...found
      .filter((place) => ![...homes].some((id) => place === `${id} ${roomId}`))
      .map((place) => `also in ${place}`),
    ...(found.length === 0 && !isByWill ? ['gone, and nobody was asked'] : []),
  ]
}

const isOf =
  ({ sha256 }: KeptFile) =>
  (photo: ServedPhoto) =>
    photo.sha256 === sha256
const placeOf = ({ estimateId, roomId }: ServedPhoto) => `${estimateId} ${roomId}`

async function notesOnPhones(world: World, phones: Phone[]): Promise<Map<KeptFile, string[]>> {
  const places = new Map<KeptFile, string[]>()
  for (const phone of phones)
    for (const { id } of world.service.records.list('estimates'))
      for (const { file, roomId } of await filesOnPhone(world, phone, id))
        if (file) places.set(file, [...(places.get(file) ?? []), `${id} ${roomId}`])
  return places
}
