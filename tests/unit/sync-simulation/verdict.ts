// After the day: whether anything typed is lost, anything is doubled, or anybody sees something else
// than the others.

import { normalise } from '../../../platform/service/endpoints/estimates.ts'
import { DEMO_MODULE } from '../../../platform/service/index.ts'
import { selectRows } from '../../../src/data/phone-store/rows.ts'
import type { AttachmentRow, EstimateRow } from '../../../src/data/phone-store/types.ts'
import { DELIVERABLE } from '../../../src/data/sync/push/claims.ts'
import { readStatus } from '../../../src/data/sync/status.ts'
import { databaseOf, isInUse, isSignedOut, type Phone } from './phone.ts'
import { maySee, textsIn, type World } from './world.ts'

/**
 * The service's copy and the phone's copy both pass through here, so they are compared in one
 * normalised form. A document that normalise refuses yields its error instead of JSON.
 */
const canonical = (document: unknown): string => {
  const { value, error } = normalise(document)
  return error ?? JSON.stringify(value)
}

/**
 * One shape for three kinds of row. photoId is set for photos alone, and state holds a sync state,
 * an upload state, or an outbox operation and its state joined by a space.
 */
export interface Unrest {
  estimateId: string
  photoId: string | null
  state: string
  error: string | null
}

/** What keeps this phone from being at rest. */
export function unrest(phone: Phone): Promise<Unrest[]> {
  // The columns take their names from the first SELECT, so the other two must keep its order.
  // Outbox rows count even when their estimate is deleted. A photo counts only while its estimate
  // is there and its room still stands in the document, since photos of removed rooms have nothing
  // left to wait for.
  return selectRows(
    databaseOf(phone),
    `SELECT id AS estimateId, NULL AS photoId, sync_state AS state, NULL AS error FROM estimates
       WHERE deleted_at IS NULL AND sync_state <> 'synced'
     UNION ALL
     SELECT estimate_id, NULL, op || ' ' || state, last_error FROM outbox
       WHERE state IN ('queued', 'sending')
     UNION ALL
     SELECT estimates.id, attachments.id, upload_state, upload_error FROM attachments
       JOIN estimates ON estimates.id = estimate_id AND estimates.deleted_at IS NULL
       WHERE kind = 'photo' AND upload_state <> 'uploaded'
         AND room_id IN (SELECT json_extract(value, '$.id') FROM json_each(doc_json, '$.rooms'))`,
  )
}

/** Estimates whose rooms don't open in 3D. */
export async function lockedFor3D(phone: Phone): Promise<string[]> {
  const db = databaseOf(phone)
  const sql = 'SELECT id FROM estimates WHERE deleted_at IS NULL'
  const locked: string[] = []
  for (const { id } of await selectRows<{ id: string }>(db, sql)) {
    const status = await readStatus(db, id)
    const { photos = 0, uploaded = 0, failed = 0 } = status?.attachments ?? {}
    // An estimate without a status counts as locked, because undefined is not 'synced'. With 3
    // photos of which 2 are uploaded it is locked as well, even if its state is 'synced'.
    if (status?.state !== 'synced' || uploaded < photos || failed > 0) locked.push(id)
  }
  return locked
}

/** What the phone could have sent without asking anybody. */
export function unsent(phone: Phone): Promise<object[]> {
  // The condition comes from the push code itself, so this check follows whatever that code
  // regards as deliverable.
  const sql = `SELECT estimate_id, op, state, last_error FROM outbox WHERE ${DELIVERABLE}`
  return selectRows(databaseOf(phone), sql)
}

/** The phones and estimates that tell of a service restored from a backup. */
export async function toldOfBackup(phones: Phone[]): Promise<string[]> {
  // The match hangs on the opening words of the message: if they are reworded, this finds nothing
  // and reports no error.
  const sql = "SELECT estimate_id AS id FROM conflicts WHERE message LIKE 'Сервер вернулся%'"
  const told = phones
    .filter((phone) => !isSignedOut(phone))
    .map(async (phone) =>
      (await selectRows<{ id: string }>(databaseOf(phone), sql)).map(
        ({ id }) => `${phone.name} ${id}`,
      ),
    )
  return (await Promise.all(told)).flat()
}

/** All texts that the phone could show or send, now or after a choice. */
export async function textsOnPhone(phone: Phone): Promise<string[]> {
  if (!isInUse(phone)) return []
  // The words are taken from raw JSON, so property names and ids come along with the typed texts.
  // That does no harm when looking up a known text, but the result is no list of what people
  // typed.
  const documents = await selectRows<{ text: string }>(
    databaseOf(phone),
    `SELECT doc_json AS text FROM estimates WHERE deleted_at IS NULL
     UNION ALL SELECT payload_json FROM outbox WHERE state IN ('queued', 'sending')
     UNION ALL SELECT server_doc_json FROM conflicts`,
  )
  return documents.flatMap(({ text }) => textsIn(text))
}

/**
 * Starts from the texts that somebody was told are saved and strikes out those found in the notes
 * on the service or in a phone's conflict archive, then those deleted on purpose or gone with the
 * service's data. What remains is lost, and is reported with the place noted for it.
 */
export async function lostTexts(world: World, phones: Phone[]): Promise<string[]> {
  const found = new Set(
    world.service.records.list('estimates').flatMap(({ document }) => textsIn(document.notes)),
  )
  for (const phone of phones) {
    const archive = await selectRows<{ discarded: string | null; kept: string | null }>(
      databaseOf(phone),
      'SELECT discarded_doc_json AS discarded, kept_doc_json AS kept FROM conflict_archive',
    )
    // Either side of an archived conflict may be null; it is then read as an empty document, which
    // has no notes and adds no words.
    for (const { discarded, kept } of archive)
      for (const text of [discarded, kept])
        for (const word of textsIn(JSON.parse(text ?? '{}').notes)) found.add(word)
  }
  return [...world.kept]
    .filter(([text]) => !found.has(text) && !world.deleted.has(text) && !world.gone.has(text))
    .map(([text, where]) => `${text} (${where})`)
}

/** What is there twice. Names of new estimates are unique; a copy made of a conflict carries its own mark. */
export function doubled({ service }: World): string[] {
  const names = service.records.list('estimates').map(({ document }) => document.customer.name)
  // The estimate's id is part of the key, so a photo shared by two estimates is no double, while
  // the same photo in two rooms of one estimate is.
  const photos = service.records
    .list('estimates')
    .flatMap(({ id, media }) =>
      media.flatMap((room) => room.photos.map(({ sha256 }) => `${id} ${sha256}`)),
    )
  // Keeps each entry that has an equal one before it: of a, b, a the last a is reported, and a
  // name that is there three times is reported twice.
  return [
    ...names.filter((name) => name.startsWith('new ') && !name.includes('копия')),
    ...photos,
  ].filter((name, index, all) => all.indexOf(name) !== index)
}

/** What the service has, as far as this employee may see it. */
export function onService(world: World, login: string): Record<string, unknown> {
  return Object.fromEntries(
    world.service.records
      .list('estimates')
      .filter(({ moduleKey }) => moduleKey === DEMO_MODULE)
      .filter(({ createdBy }) => maySee(world, login, createdBy))
      .map(({ id, revision, number, document, media }) => {
        // The service keeps media of deleted rooms, so photos are counted only for rooms that the
        // document still has. onPhone applies the same rule; a change to one side alone would show
        // up as a difference.
        const rooms = new Set(document.rooms.map((room) => room.id))
        const photos = media
          .filter(({ roomId }) => rooms.has(roomId))
          .flatMap((room) => room.photos.map((photo) => photo.id))
        return [id, { revision, number, document: canonical(document), photos: photos.sort() }]
      })
      .sort(),
  )
}

/**
 * Gives the same shape as onService, keyed by estimate id, so that the two can be compared
 * directly. Photo ids are sorted on both sides because their order carries no meaning here.
 */
export async function onPhone(phone: Phone): Promise<Record<string, unknown>> {
  const db = databaseOf(phone)
  const estimates = await selectRows<EstimateRow>(
    db,
    'SELECT * FROM estimates WHERE deleted_at IS NULL',
  )
  // Rows are taken whatever their upload state, so a photo that has not reached the service
  // appears here and not there.
  const photos = await selectRows<AttachmentRow>(
    db,
    "SELECT * FROM attachments WHERE kind = 'photo'",
  )
  return Object.fromEntries(
    estimates
      .map(({ id, server_revision, server_number, doc_json }) => {
        const document = JSON.parse(doc_json)
        const rooms = new Set(document.rooms.map((room: { id: string }) => room.id))
        const own = photos.filter((photo) => photo.estimate_id === id && rooms.has(photo.room_id))
        return [
          id,
          {
            revision: server_revision,
            number: server_number,
            document: canonical(document),
            photos: own.map((photo) => photo.id).sort(),
          },
        ]
      })
      .sort(),
  )
}
