/*
 * Runs a signed-in phone against a service in the same process and checks what one inbound pass
 * leaves on the phone. A test changes the service through `desk` as somebody else would, or
 * through the phone's own `save` and `sync.run`, and then calls `sync.inbound.run()`. `line.pass`
 * stands between the two and can fail, delay or alter single answers, while `requests` records
 * what the phone asked for. Order matters: the feed is followed from the stored cursor, so a
 * change has to be made before the pass that should find it, and `expectedRevision` has to match
 * the revision reached so far.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  DEMO_MODULE,
  draftWith,
  type Passing,
  photoWith,
  type SignedInPhone,
  signedInPhone,
} from '../../../../tests/signed-in-phone.ts'
import { createSyncScheduler } from '../scheduler.ts'

// Warnings are silenced for each test; the restore afterwards also undoes spies a test sets up
// itself, such as the failing file write.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(() => vi.restoreAllMocks())

/** Saves reach the service, but their answers do not reach the phone. */
const lostSaves = async ({ method, answer }: Passing) => {
  // The answer is awaited before anything is thrown, so the service has already stored the save.
  // Throwing first would test a request that never arrived, which leaves no feed entry to confirm
  // it.
  const response = await answer()
  if (method === 'PUT') throw new TypeError('Failed to fetch')
  return response
}
const LIST = `GET /api/admin/estimates?module=${DEMO_MODULE}`

/**
 * Sorted, so that tests do not depend on the order of the list: 'Дача' comes before 'Дом' because
 * «а» precedes «о».
 */
const names = async ({ core }: SignedInPhone) => {
  const { data } = await core.listEstimates(DEMO_MODULE)
  return data.estimates?.map(({ customer }) => customer.name).sort()
}
const conflicts = ({ rows }: SignedInPhone) =>
  rows('SELECT kind, server_revision AS revision FROM conflicts')

/** A phone that has followed the service, with one estimate on both. */
async function followingPhone() {
  const phone = await signedInPhone()
  const made = await phone.desk('POST', '', { estimate: draftWith('Дом') })
  // With no cursor stored yet, this pass compares the whole list and stores one. The tests' later
  // passes therefore start from the feed, unless they delete the cursor.
  expect((await phone.core.sync.inbound.run()).kind).toBe('ok')
  const { data } = await phone.core.loadEstimate(made.id)
  if (!data.estimate) throw new Error(data.error)
  // A new estimate has revision 1 and each accepted edit adds one, so a second edit must pass 2, a
  // third 3.
  const edit = (name: string, expectedRevision = 1) =>
    phone.desk('PUT', `/${made.id}`, { expectedRevision, estimate: draftWith(name) })
  // Forgets the requests of the set-up, so that a test counts only its own.
  phone.requests.length = 0
  // `open` is the estimate as loaded at revision 1. Saving on top of it after an edit elsewhere is
  // what produces a conflict.
  return { ...phone, id: made.id, open: data.estimate, edit }
}

const asList = (body: object) => Response.json(body)
/**
 * Each answer has status 200, so only its content can tell the phone that the list is unusable.
 */
const brokenLists: [what: string, answer: () => Response][] = [
  ['without estimates', () => asList({ latestSeq: 9, accessPolicyVersion: 1 })],
  ['without a position', () => asList({ estimates: [] })],
  ['with nameless estimates', () => asList({ estimates: [{}], latestSeq: 9 })],
  ['that is cut short', () => new Response('{"estimates":[')],
]
for (const [what, answer] of brokenLists)
  test(`a list ${what} deletes nothing`, async () => {
    const phone = await followingPhone()
    // Without a cursor the pass has to ask for the whole list, which is where the broken answer is
    // put in.
    await phone.core.db.run('DELETE FROM sync_cursor')
    phone.line.pass = async (request) =>
      request.path.startsWith('/api/admin/estimates?') ? answer() : request.answer()
    // A list that can't be read must end the pass. Taken for an empty one, it would make the
    // phone's estimate look deleted on the service.
    expect((await phone.core.sync.inbound.run()).kind).toBe('unreachable')
    expect(await names(phone)).toEqual(['Дом'])
  })

test("others' changes arrive, and what the phone has not sent is never overwritten", async () => {
  const phone = await followingPhone()
  await phone.edit('Дом 2')
  const second = await phone.desk('POST', '', { estimate: draftWith('Дача') })
  const pass = await phone.core.sync.inbound.run()
  // The edit and the new estimate make two applied entries; nothing on the phone was unsent, so
  // neither is a conflict.
  expect(pass).toMatchObject({ kind: 'ok', counts: { applied: 2, conflict: 0 } })
  expect(pass.changed?.sort()).toEqual([phone.id, second.id].sort())
  expect(await names(phone)).toEqual(['Дача', 'Дом 2'])

  // Loaded again after the pass, so the phone's save rests on revision 2. The desk then goes from
  // 2 to 3, and 3 is the revision the conflict names.
  const { data } = await phone.core.loadEstimate(phone.id)
  await phone.save(draftWith('Мой дом'), data.estimate)
  await phone.edit('Дом 3', 2)
  expect((await phone.core.sync.inbound.run()).counts).toMatchObject({ applied: 0, conflict: 1 })
  expect(await names(phone)).toEqual(['Дача', 'Мой дом'])
  expect(await conflicts(phone)).toEqual([{ kind: 'revision', revision: 3 }])
})

test('a voice note is no reason to ask about a change in its room, a deletion that waits is one', async () => {
  const phone = await followingPhone()
  const blob = new Blob(['voice'], { type: 'audio/webm' })
  await phone.core.addVoiceNote({ estimateId: phone.id, roomId: 'kitchen', blob })
  await phone.edit('Дом 2')
  await phone.core.sync.inbound.run()
  expect(await conflicts(phone)).toEqual([])
  // Unlike the voice note, a deletion that waits to be sent contradicts the next change elsewhere,
  // so revision 3 becomes a question instead of bringing the estimate back or vanishing unseen.
  await phone.core.deleteEstimate(phone.id)
  await phone.edit('Дом 3', 2)
  await phone.core.sync.inbound.run()
  expect(await conflicts(phone)).toEqual([{ kind: 'revision', revision: 3 }])
})

test('an open question names the newest version, also one that says what the phone had before or has now', async () => {
  const phone = await followingPhone()
  await phone.save(draftWith('Мой дом'), phone.open)
  // The index gives the expected revision: 0, 1 and 2 send 1, 2 and 3 and produce revisions 2, 3
  // and 4. The second name equals what the phone had before its save, the third what it has now;
  // neither may leave the question at an older version.
  for (const [revision, name] of ['Дом 2', 'Дом', 'Мой дом'].entries()) {
    await phone.edit(name, revision + 1)
    await phone.core.sync.inbound.run()
    expect(await phone.core.getConflict?.(phone.id)).toMatchObject({
      serverRevision: revision + 2,
      server: { customerName: name },
    })
  }
})

test('the feed confirms a sending whose answer was lost, without asking for the estimate', async () => {
  const phone = await followingPhone()
  await phone.save(draftWith('Мой дом'), phone.open)
  phone.line.pass = lostSaves
  await phone.core.sync.run()
  phone.requests.length = 0
  // The entry carries the key of the operation still marked as sending, so it counts as `own` and
  // the revision needs no reading of the estimate. `lostSaves` is still in place but stops only
  // PUT requests.
  expect((await phone.core.sync.inbound.run()).counts?.own).toBe(1)
  expect(phone.requests.filter((request) => request.includes(`${phone.id}`))).toHaveLength(1) // for its photos
  expect(await phone.state(phone.id)).toBe('synced')
})

test('a deletion elsewhere takes the estimate along, unless something on the phone would go with it', async () => {
  const phone = await followingPhone()
  const blob = new Blob(['voice'], { type: 'audio/webm' })
  // The note exists only on this phone. It is what separates the two deletions below: this
  // estimate stays with a question, the other one goes.
  await phone.core.addVoiceNote({ estimateId: phone.id, roomId: 'kitchen', blob })
  const other = await phone.desk('POST', '', { estimate: draftWith('Дача') })
  await phone.core.sync.inbound.run()
  await phone.desk('DELETE', `/${phone.id}?expectedRevision=1`)
  await phone.desk('DELETE', `/${other.id}?expectedRevision=1`)
  await phone.core.sync.inbound.run()
  expect(await names(phone)).toEqual(['Дом'])
  expect(await conflicts(phone)).toEqual([{ kind: 'deleted_on_server', revision: 2 }])
})

test.each(['given up', 'kept'])(
  'a refused photo that was %s makes the phone ask for no others once its estimate is deleted',
  async (photo) => {
    const phone = await followingPhone()
    // Removes the rooms while the phone still has the old document, so the photo added next
    // belongs to a room the service no longer knows. The revision is now 2, which the deletion
    // below expects.
    await phone.desk('PUT', `/${phone.id}`, {
      expectedRevision: 1,
      estimate: draftWith('Дом', { rooms: [] }),
    })
    const photoId = await phone.addPhoto(phone.open)
    await phone.core.sync.run() // refused, since its room is gone
    if (photo === 'given up') await phone.core.removePhoto({ photoId })
    await phone.desk('DELETE', `/${phone.id}?expectedRevision=2`)
    await phone.core.sync.inbound.run()
    // Exactly one day is enough, because a comparison counts as recent only while its age is below
    // 24 hours. The next pass compares everything and renews that time.
    phone.clock.ms += 24 * 60 * 60_000
    await phone.core.sync.inbound.run()
    phone.requests.length = 0
    // Forced right after a comparison, the pass asks for the list only if a refused operation
    // suggests that an estimate may be back. The refused photo of a deleted estimate must not
    // count as such a hint.
    await phone.core.sync.inbound.run(true)
    expect(phone.requests).not.toContain(LIST)
  },
)

test('an estimate comes back with the access to it', async () => {
  const phone = await followingPhone()
  const owner = phone.service.state.accounts.find(({ login }) => login === 'owner')
  const module = phone.service.state.modules.find(({ key }) => key === DEMO_MODULE)
  if (!owner || !module) throw new Error('The demo company is missing')
  const change = (role: 'owner' | 'estimator') => {
    owner.role = role
    // The position rises while the changes are emptied, so the feed has a gap no entry can fill
    // and the phone can't learn of the new role from entries alone.
    module.latestSeq += 1
    module.changes = [] // the phone has to compare everything
  }
  change('estimator')
  await phone.core.sync.inbound.run()
  expect(await names(phone)).toEqual([])
  change('owner')
  expect((await phone.core.sync.inbound.run()).changed).toEqual([phone.id])
  expect(await names(phone)).toEqual(['Дом'])
})

test('the first synchronisation asks once for all estimates', async () => {
  const phone = await signedInPhone()
  for (let count = 0; count < 5; count += 1)
    await phone.desk('POST', '', { estimate: draftWith(`Дом ${count}`) })
  const pass = await phone.core.sync.inbound.run()
  expect(pass).toMatchObject({ kind: 'ok', counts: { applied: 5 } })
  // The list alone must be enough: five further requests, one for each estimate, would show up
  // here.
  expect(phone.requests.filter((request) => request.startsWith('GET /api/admin'))).toEqual([LIST])
  // Five creations move the feed on by at least five. A lower cursor would make the next pass go
  // through entries the list already covered.
  const [cursor] = await phone.rows('SELECT server_cursor FROM sync_cursor')
  expect(Number(cursor?.server_cursor)).toBeGreaterThanOrEqual(5)
})

test('the page hears of estimates before their photos are fetched, and the pass is not over then', async () => {
  const phone = await signedInPhone()
  const { id } = await phone.desk('POST', '', { estimate: draftWith('Дом') })
  const imageDataUrl = `data:image/jpeg;base64,${photoWith('slow')}`
  await phone.desk('POST', `/${id}/rooms/kitchen/photos`, { imageDataUrl })
  const { sync } = phone.core
  let reports = 0
  sync.subscribe(() => {
    reports += 1
  })
  const meanwhile: unknown[] = []
  phone.line.pass = async (request) => {
    // Takes a snapshot at the moment the full photo is asked for: one report so far, the estimate
    // already listed, the pass still running and its result not yet recorded.
    if (request.path.endsWith('/full'))
      meanwhile.push(reports, await names(phone), sync.inbound.isRunning, sync.lastPass.kind)
    return request.answer()
  }
  expect((await sync.inbound.run()).counts?.photos).toBe(1)
  expect(meanwhile).toEqual([1, ['Дом'], true, 'idle'])
})

test('an estimate that is younger than the list of its pass gets its number too', async () => {
  const phone = await signedInPhone()
  phone.line.pass = async (request) => {
    // Waits until the list has been asked for and the feed is next, so the new estimate is missing
    // from the list but present in the feed.
    const hasList = phone.requests.some((asked) => asked.includes('/estimates?'))
    if (!hasList || !request.path.startsWith('/api/mobile/changes')) return request.answer()
    // Replaced before saving, so this hook acts once and the requests of `sync.run` do not enter
    // it again. It also loses the answer to the save, which leaves the inbound pass to supply the
    // number.
    phone.line.pass = lostSaves
    await phone.save(draftWith('Дом'))
    await phone.core.sync.run()
    return request.answer()
  }
  await phone.core.sync.inbound.run()
  expect(await phone.rows('SELECT server_number AS number FROM estimates')).toEqual([
    { number: expect.any(Number) },
  ])
})

test("the service's photos come and go; a full phone says so and tries again", async () => {
  const phone = await followingPhone()
  const other = await signedInPhone({ service: phone.service })
  await other.core.sync.inbound.run()
  const photo = await other.addPhoto({ ...phone.open, id: phone.id })
  await other.core.sync.run()

  // Only the first write fails. The retry writes the photo and its thumbnail, which makes three
  // writes in all.
  const write = vi.spyOn(phone.files, 'write').mockRejectedValueOnce(new Error('Нет места'))
  expect(await phone.core.sync.inbound.run()).toMatchObject({
    kind: 'storage',
    message: expect.stringContaining('Нет места. Освободите место'),
  })
  expect(await phone.core.sync.inbound.run()).toMatchObject({ kind: 'ok', counts: { photos: 1 } })
  expect(write).toHaveBeenCalledTimes(3)
  expect([...phone.files.files.keys()].map((path) => path.split('/').at(-1))).toEqual([
    `${photo}.jpg`,
    `${photo}-thumb.jpg`,
  ])

  await phone.desk('DELETE', `/${phone.id}/rooms/kitchen/photos/${photo}`)
  await phone.core.sync.inbound.run()
  // Both files and the row have to go; a row without files, or files without a row, would fail one
  // of these two checks.
  expect(phone.files.files.size).toBe(0)
  expect(await phone.rows('SELECT id FROM attachments')).toEqual([])
})

test('a photo that does not get through keeps neither the others nor the numbers away', async () => {
  const phone = await followingPhone()
  const other = await signedInPhone({ service: phone.service })
  await other.core.sync.inbound.run()
  const estimate = { ...phone.open, id: phone.id }
  const lost = await other.addPhoto(estimate, 'one')
  const second = await other.addPhoto(estimate, 'two')
  await other.core.sync.run()
  // Takes the number away, so the pass has to fetch it again and the test can see whether the
  // failed photo prevented that.
  await phone.core.db.run('UPDATE estimates SET server_number = NULL')

  phone.line.pass = async (request) => {
    if (request.path.includes(`${lost}/full`)) throw new TypeError('Failed to fetch')
    return request.answer()
  }
  expect((await phone.core.sync.inbound.run()).kind).toBe('ok')
  expect(await phone.rows('SELECT id FROM attachments')).toEqual([{ id: second }])
  expect(await phone.rows('SELECT server_number IS NULL AS missing FROM estimates')).toEqual([
    { missing: 0 },
  ])
  phone.line.pass = ({ answer }) => answer()
  // One and not two: the photo that got through before is not fetched again.
  expect((await phone.core.sync.inbound.run()).counts?.photos).toBe(1)
})

/**
 * Valid JSON with a corner that is null, so parsing succeeds and only a look at the content finds
 * the damage. The other case, a lone brace, already fails to parse.
 */
const NULL_CORNER = JSON.stringify({
  ...draftWith('Дом'),
  rooms: [{ id: 'kitchen', measurement: { vertices: [null] } }],
})
for (const docJson of ['{', NULL_CORNER])
  test(`the service's version replaces the damaged document ${docJson.slice(0, 9)}`, async () => {
    const phone = await followingPhone()
    const blob = new Blob(['voice'], { type: 'audio/webm' })
    await phone.core.addVoiceNote({ estimateId: phone.id, roomId: 'deleted since', blob })
    // Both counters rise by one, so their difference stays the same: an estimate without unsent
    // changes still has none, and one with an unsent save keeps it. Raising only the local one
    // would make the damage itself look like the employee's work.
    const damage = () =>
      phone.core.db.run(
        'UPDATE estimates SET doc_json = ?, local_revision = local_revision + 1,synced_local_version = synced_local_version + 1',
        [docJson],
      )
    await damage()
    await phone.core.listEstimates(DEMO_MODULE)
    expect((await phone.core.sync.inbound.run()).changed).toEqual([phone.id])
    expect((await phone.core.loadEstimate(phone.id)).ok).toBe(true)

    // With unsent work beside the damaged document nothing is decided for the employee.
    const { data } = await phone.core.loadEstimate(phone.id)
    await phone.save(draftWith('Мой дом'), data.estimate)
    await damage()
    await phone.core.listEstimates(DEMO_MODULE)
    expect((await phone.core.sync.inbound.run()).changed).toEqual([])
    // The save was never sent, so the service is still at revision 1 and accepts this edit. The
    // pass then has to ask, although the phone's own document is unreadable.
    await phone.edit('Дом 2')
    expect((await phone.core.sync.inbound.run()).counts?.conflict).toBe(1)
  })

test('a photo uploaded while the service is being asked stays', async () => {
  const phone = await followingPhone()
  await phone.addPhoto(phone.open)
  // Makes the photos count as unchecked, so the pass asks the service for the estimate again.
  await phone.core.db.run('UPDATE estimates SET photos_checked_revision = NULL')
  phone.line.pass = async (request) => {
    // The answer is taken before the upload runs, so it does not name the photo, while the phone's
    // row already says uploaded by the time it is read. Believing the answer would delete a photo
    // the service has.
    const response = await request.answer()
    if (request.path === `/api/admin/estimates/${phone.id}`) await phone.core.sync.run()
    return response
  }
  await phone.core.sync.inbound.run()
  expect(await phone.rows('SELECT upload_state FROM attachments')).toEqual([
    { upload_state: 'uploaded' },
  ])
})

test('a conflict whose other side could not be had gets it at the next pass', async () => {
  const phone = await followingPhone()
  await phone.save(draftWith('Мой дом'), phone.open)
  await phone.edit('Дом 2')
  phone.line.pass = async (request) =>
    request.method === 'GET' ? Response.json({}, { status: 503 }) : request.answer()
  // The save reaches the service and is refused for its old revision, but reading the other
  // version gets a 503. Without that version only a copy can be offered.
  await phone.core.sync.run()
  const actions = async () =>
    (await phone.core.getConflict?.(phone.id))?.actions.map(({ action }) => action)
  expect(await actions()).toEqual(['copy'])
  phone.line.pass = ({ answer }) => answer()
  await phone.core.sync.inbound.run()
  expect(await actions()).toEqual(['mine', 'server', 'copy'])
})

test('a save that was refused for a photo alone asks nobody, though the photo could not be seen at once', async () => {
  const phone = await followingPhone()
  await phone.save(draftWith('Мой дом'), phone.open)
  const imageDataUrl = `data:image/jpeg;base64,${photoWith('beside')}`
  // Adding a photo raises the revision too, so the phone's save, which rests on revision 1, is
  // refused although nobody touched the document.
  await phone.desk('POST', `/${phone.id}/rooms/kitchen/photos`, { imageDataUrl })
  phone.line.pass = async (request) =>
    request.method === 'GET' ? Response.json({}, { status: 503 }) : request.answer()
  await phone.core.sync.run()
  phone.line.pass = ({ answer }) => answer()
  await phone.core.sync.inbound.run()
  expect(await conflicts(phone)).toEqual([])
  // The pass has learned that only a photo was added, so the save goes out again by itself and the
  // employee's text ends up on the service.
  await phone.core.sync.run()
  expect(await phone.state(phone.id)).toBe('synced')
  expect(phone.service.records.find('estimates', phone.id)?.document.customer.name).toBe('Мой дом')
})

test('work set aside by an update comes back once the service lists it, which no timer asks for', async () => {
  const phone = await followingPhone()
  await phone.addPhoto(phone.open)
  const tables = ['estimates', 'attachments', 'outbox']
  // Copies the rows into the tables for review and empties the originals, so the phone shows
  // nothing while the unsent photo still waits in the copy.
  for (const table of tables) {
    await phone.core.db.run(`INSERT INTO access_review_${table} SELECT * FROM ${table}`)
    await phone.core.db.run(`DELETE FROM ${table}`)
  }
  await phone.core.db.run('DELETE FROM sync_cursor')
  phone.line.pass = async (request) => {
    const response = await request.answer()
    if (!request.path.startsWith('/api/admin/estimates?')) return response
    // An older policy version keeps the list from being accepted as proof of access, so the pass
    // ends as waiting and the estimate stays set aside.
    return Response.json({ ...(await response.json()), accessPolicyVersion: 0 })
  }
  expect((await phone.core.sync.inbound.run()).kind).toBe('waiting')
  expect((await phone.core.sync.summary()).accessReview).toBe(1)
  const { engine: sync, inbound } = phone.core.sync
  const setTimer = vi.fn(() => 0)
  // The named values follow the spread and so replace any of the same name from the phone. The
  // scheduler gets a timer that only records calls, and a waiting review must not set one.
  await createSyncScheduler({ ...phone, sync, inbound, setTimer, online: () => true }).check()
  expect(setTimer).not.toHaveBeenCalled()
  phone.line.pass = ({ answer }) => answer()
  expect((await phone.core.sync.inbound.run()).changed).toEqual([phone.id])
  expect((await phone.core.sync.run()).kind).toBe('ok')
  // The operation set aside with the estimate was sent after its return, so the photo was not
  // merely shown again but reached the service.
  expect(phone.service.records.list('estimates')[0]?.media[0]?.photos).toHaveLength(1)
})
