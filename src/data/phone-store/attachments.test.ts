/*
 * Drives a phone store from openTestStore through adding, reading, removing, cleaning up and
 * queueing attachments. Each test starts from openWithEstimate, which saves one estimate and names
 * the room that the files go to. The results are then looked up in the map of files, the database
 * rows and the list of events. Failures are provoked by taking the outbox table away, replacing
 * db.query or deleting a file from the map, which shows whether files and rows still agree
 * afterwards.
 */
import { expect, test, vi } from 'vitest'
import { draftWith, openTestStore } from '../../../tests/phone-store.ts'

/**
 * Four base64 characters hold three bytes, hence the bytes: 3 expected below.
 */
const imageDataUrl = 'data:image/jpeg;base64,AAAA'

async function openWithEstimate(options: Parameters<typeof openTestStore>[0] = {}) {
  const opened = await openTestStore(options)
  const { data } = await opened.save(draftWith())
  const room = { estimateId: data.estimate?.id ?? '', roomId: 'room-1' }
  // Drops what saving the estimate reported, so that a test sees just the events of its own calls.
  opened.events.length = 0
  return { ...opened, room }
}

test('a photo is kept with its capture, queued, and shown by the next load', async () => {
  const { store, room, files, events, rows } = await openWithEstimate()
  const capture = { waypointType: 'WALL', camera: { fovYDeg: 55 } }
  const { data } = await store.addPhoto({ ...room, imageDataUrl, capture })
  expect(data.photo).toMatchObject({ bytes: 3, capture, uploadLabel: 'ожидает отправки' })
  expect(events).toEqual([{ estimateId: room.estimateId }])
  const loaded = (await store.loadEstimate(room.estimateId)).data.estimate
  // The loaded photo must repeat the fields that addPhoto answered, including capture, label and
  // address, so the two ways of building a photo cannot drift apart.
  expect(loaded?.rooms[0]).toMatchObject({ localPhotos: [{ ...data.photo, origin: 'local' }] })
  const [upload] = await rows("SELECT payload_json FROM outbox WHERE op = 'photo.upload'")
  expect(JSON.parse(String(upload?.payload_json))).toEqual({
    photoId: data.photo?.id,
    roomId: 'room-1',
    sha256: '709e80c88487a2411e1ee4dfb9f22a861492d20c4765150c0c794abd70f8147c',
    capture,
  })
  expect(await store.readAttachment(data.photo?.id ?? '')).toEqual({
    mime: 'image/jpeg',
    base64: 'AAAA',
  })
  expect([...files.keys()]).toEqual([
    `korvant-attachments/${room.estimateId}/room-1/${data.photo?.id}.jpg`,
  ])
})

test('without an account a photo is neither hashed nor queued', async () => {
  const { store, room, rows } = await openWithEstimate({ sync: false })
  const { data } = await store.addPhoto({ ...room, imageDataUrl })
  // The exact list of keys shows that capture, uploadState and uploadLabel are left out
  // altogether, not present with an undefined value.
  expect(Object.keys(data.photo ?? {})).toEqual(['id', 'mime', 'bytes', 'addedAt', 'url'])
  expect(await rows('SELECT sha256 FROM attachments')).toEqual([{ sha256: null }])
  expect(await rows('SELECT * FROM outbox')).toEqual([])
})

/**
 * Each request replaces one field of a valid photo. The first fails while the data URL is read,
 * the other two when the folder is worked out, so in no case has a file been written.
 */
const badPhotos: [what: string, request: object, error: string][] = [
  ['no picture', { imageDataUrl: 'blob:1' }, 'Ожидался data URL.'],
  ['an id that leads out of the folder', { roomId: '../..' }, 'недопустимое имя'],
  ['an id with a folder in it', { roomId: 'a\\b' }, 'недопустимое имя'],
]
for (const [what, request, error] of badPhotos)
  test(`${what} is refused and nothing of the photo stays`, async () => {
    const { store, room, files, rows } = await openWithEstimate()
    const answer = await store.addPhoto({ ...room, imageDataUrl, ...request })
    expect(answer.status).toBe(0)
    expect(answer.data.error).toContain(`Не удалось сохранить фото: ${error}`)
    expect([files.size, await rows('SELECT * FROM attachments')]).toEqual([0, []])
  })

test('a photo whose row is refused takes its file along', async () => {
  const { store, room, files, db } = await openWithEstimate()
  // Without the outbox the queueing fails after the file has been written, which is the case where
  // storeFile has to take the file back.
  await db.execute('DROP TABLE outbox;')
  expect((await store.addPhoto({ ...room, imageDataUrl })).ok).toBe(false)
  expect(files.size).toBe(0)
})

test('a file that is stored counts as stored, though its room cannot be looked up', async () => {
  const { store, room, db, files } = await openWithEstimate({ sync: false })
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { query } = db
  // Just the query that reads the estimate's document fails; the rest go to the real database.
  // Adding must then warn and still answer ok.
  db.query = (sql, parameters) =>
    sql.includes('doc_json') ? Promise.reject(new Error('занято')) : query(sql, parameters)
  expect((await store.addPhoto({ ...room, imageDataUrl })).ok).toBe(true)
  expect((await store.addVoiceNote({ ...room, blob: new Blob(['звук']) })).ok).toBe(true)
  // Two files and two warnings: one of each for the photo and for the voice note.
  expect([files.size, warnings.mock.calls.length]).toEqual([2, 2])
  warnings.mockRestore()
})

test('a removed photo takes its files along, and a failed removal leaves all in place', async () => {
  const { store, room, files, db, rows } = await openWithEstimate()
  const { data } = await store.addPhoto({ ...room, imageDataUrl })
  const photoId = data.photo?.id ?? ''
  // addPhoto stores no thumbnail path, so the test plants a thumbnail file and names it in the row
  // by hand.
  files.set('thumb.jpg', 'AAAA')
  await db.run("UPDATE attachments SET thumb_rel_path = 'thumb.jpg'")
  // Renaming keeps the queue's contents, so the same removal can be tried again once the table is
  // back. The first attempt fails in the transaction, before a file is touched.
  await db.execute('ALTER TABLE outbox RENAME TO away;')
  expect((await store.removePhoto({ photoId })).ok).toBe(false)
  expect(files.size).toBe(2)
  await db.execute('ALTER TABLE away RENAME TO outbox;')
  expect(await store.removePhoto({ photoId })).toEqual({ ok: true, status: 200, data: {} })
  expect([files.size, await rows('SELECT * FROM attachments')]).toEqual([0, []])
  // The row is gone by now, and removing a missing photo still counts as success.
  expect((await store.removePhoto({ photoId })).ok).toBe(true)
})

/**
 * The codec after the semicolon is cut off before the lookup, and a type that is not in the table
 * gets jpg, even for sound.
 */
const notes: [recorded: string, extension: string][] = [
  ['audio/webm;codecs=opus', 'webm'],
  ['audio/mp4', 'm4a'],
  ['audio/unknown', 'jpg'],
]
for (const [mime, extension] of notes)
  test(`a voice note recorded as ${mime} stays on the phone as .${extension}`, async () => {
    const { store, room, files, events } = await openWithEstimate()
    const { data } = await store.addVoiceNote({ ...room, blob: new Blob(['звук']), mime })
    // The four Cyrillic letters take two bytes each in UTF-8, which makes 8.
    expect(data.note).toMatchObject({ mime, bytes: 8 })
    expect([...files.keys()][0]).toMatch(new RegExp(`\\.${extension}$`))
    const loaded = (await store.loadEstimate(room.estimateId)).data.estimate
    expect(loaded?.rooms[0]).toMatchObject({
      localVoiceNotes: [{ uploadLabel: 'только на телефоне' }],
    })
    // A note gets no queue entry even with an account, so there is nothing to announce.
    expect(events).toEqual([])
    await store.removeVoiceNote({ noteId: data.note?.id ?? '' })
    expect(files.size).toBe(0)
  })

test('the clean-up removes files that no row names, and only those', async () => {
  const { store, room, files, db } = await openWithEstimate()
  const { data } = await store.addPhoto({ ...room, imageDataUrl })
  const folder = 'korvant-attachments/e/r'
  await db.run(`INSERT INTO access_review_attachments (id) VALUES ('reviewed')`)
  // What must survive: the photo itself, a thumbnail whose name without "-thumb" is the photo's
  // id, a file named by the review table, and two files lying above the room folders, where the
  // clean-up looks for folders alone.
  const kept = [
    [...files.keys()][0] ?? '',
    `${folder}/${data.photo?.id}-thumb.jpg`,
    `${folder}/reviewed.jpg`,
    'korvant-attachments/stray.jpg',
    'korvant-attachments/e/stray.jpg',
  ]
  for (const path of [...kept, `${folder}/lost.webm`, `${folder}/lost-thumb.jpg`]) {
    files.set(path, 'AAAA')
  }
  expect(await store.reconcileOrphanAttachments()).toEqual({ removed: 2 })
  expect([...files.keys()].sort()).toEqual(kept.sort())
})

test('photos kept on the phone are sent once, and an unreadable one says where it is', async () => {
  const { store, room, files, db, rows, events } = await openWithEstimate()
  await store.addPhoto({ ...room, imageDataUrl })
  await store.addPhoto({ ...room, imageDataUrl })
  // Puts both photos into the state of ones added without an account: no queue entry, no hash,
  // marked as local.
  await db.run("DELETE FROM outbox WHERE op = 'photo.upload'")
  await db.run("UPDATE attachments SET upload_state = 'local', sha256 = NULL")
  expect(await store.countLocalOnly('m')).toBe(2)
  expect(await store.listLocalOnly('m')).toMatchObject([{ id: room.estimateId, name: 'Иванов' }])
  // The cast gets a number past the compiler, so the check of the ids at run time is what answers.
  await expect(store.enqueueLocalOnly('m', [7] as never)).rejects.toThrow(TypeError)

  const [path = ''] = [...files.keys()]
  // One of the two files is missing. The count stays at 2 afterwards, so the readable photo is not
  // queued alone.
  files.delete(path)
  await expect(store.enqueueLocalOnly('m')).rejects.toThrow('Фото сметы «Иванов» не читается')
  expect(await store.countLocalOnly('m')).toBe(2)

  files.set(path, 'AAAA')
  events.length = 0
  // An empty list selects no estimate, while leaving the list out takes both photos.
  expect(await store.enqueueLocalOnly('m', [])).toBe(0)
  expect(await store.enqueueLocalOnly('m')).toBe(2)
  expect(await store.enqueueLocalOnly('m')).toBe(0)
  // One event covers both photos, and the calls that queued nothing add none.
  expect(events).toEqual([{ bulk: true }])
  expect(await rows("SELECT state FROM outbox WHERE op = 'photo.upload'")).toHaveLength(2)
})
