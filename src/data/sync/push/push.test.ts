/*
 * Runs whole synchronisation passes of a signed-in phone against a service in memory, and checks
 * what ends up on both sides. Tests steer a pass through line.pass, which sees each request and
 * may answer it, lose the answer or replace it, and through clock.ms, which moves only when a test
 * moves it. A colleague's work comes in through phone.desk. Where request.answer() is called
 * before a failure is returned, the service has done the work and only the phone doesn't know.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  DEMO_MODULE,
  draftWith,
  type Passing,
  photoWith,
  signedInPhone,
} from '../../../../tests/signed-in-phone.ts'
import { roomWith } from '../../../core/estimate-model/sample.ts'
import type { OutboxOperation } from '../../phone-store/types.ts'
import { recordConflict } from '../outbox/index.ts'
import { claimOp } from './claims.ts'
import { photoUploadTimeoutMs } from './index.ts'
import { outcomeOf } from './outcomes.ts'

// Otherwise the console.error silenced in one test would stay silent in those after it.
afterEach(() => vi.restoreAllMocks())

const revision = { estimate: { revision: 3 } }
/**
 * Expected is the action, followed by the kind of its stop or of its conflict. A plain "complete"
 * or "fail" has neither.
 */
const outcomes: [op: OutboxOperation, status: number, data: object, expected: string][] = [
  ['estimate.upsert', 200, revision, 'complete'],
  ['estimate.upsert', 201, {}, 'retry unreachable'],
  ['photo.upload', 200, { estimate: { revision: 2.5 } }, 'retry unreachable'],
  ['photo.delete', 404, {}, 'complete'],
  ['estimate.delete', 404, {}, 'complete'],
  ['estimate.delete', 200, {}, 'complete'],
  ['estimate.upsert', 404, {}, 'fail'],
  ['photo.upload', -1, { error: 'Нет файла.' }, 'fail'],
  ['photo.upload', 409, { code: 'estimate_deleted' }, 'conflict deleted_on_server'],
  ['photo.upload', 409, { code: 'photo_id_reused' }, 'fail'],
  ['photo.upload', 401, {}, 'retry auth'],
  ['photo.upload', 503, {}, 'retry unreachable'],
  ['estimate.upsert', 408, {}, 'retry unreachable'],
  ['estimate.upsert', 403, {}, 'newKey forbidden'],
  ['estimate.upsert', 409, { code: 'idempotency_key_reused' }, 'fail'],
  ['estimate.upsert', 409, { code: 'estimate_deleted' }, 'conflict deleted_on_server'],
  ['estimate.upsert', 409, {}, 'conflict revision'],
  ['estimate.delete', 409, {}, 'conflict delete_rejected'],
  ['estimate.upsert', 429, {}, 'retry unreachable'],
  ['estimate.upsert', 400, { error: 'Укажите название.' }, 'fail'],
]
for (const [op, status, data, expected] of outcomes)
  test(`${op} answered ${status} ${JSON.stringify(data)}: ${expected}`, () => {
    const outcome = outcomeOf(op, { status, data })
    // The stop is looked for first, then the conflict's kind; with neither, the space left at the
    // end is trimmed off.
    const detail = 'stop' in outcome ? outcome.stop.kind : 'kind' in outcome ? outcome.kind : ''
    expect(`${outcome.action} ${detail}`.trim()).toBe(expected)
  })

/**
 * Rejects as fetch does when the network fails, so the caller gets no status to go by.
 */
const lost = async () => {
  throw new TypeError('Failed to fetch')
}
const isSave = ({ method }: Passing) => method === 'PUT'
/**
 * Matches uploads only: the deletion of a photo has another method.
 */
const isUpload = ({ method, path }: Passing) => method === 'POST' && path.endsWith('/photos')

test('a lost answer leads to the same delivery again, and to one estimate on the service', async () => {
  const phone = await signedInPhone()
  const { core, line, clock, service } = phone
  const sent: string[] = []
  // The service answers before the loss, so it has stored the save by then. The first two answers
  // are lost, and the third gets through.
  line.pass = async (request) => {
    const response = await request.answer()
    if (!isSave(request)) return response
    // Key and body together: a change in either would make a second entry in the set below.
    sent.push(`${request.key} ${request.body}`)
    return sent.length < 3 ? lost() : response
  }
  const { id } = await phone.save(draftWith('Дом'))
  await phone.addPhoto({ ...draftWith('Дом'), id, revision: 1 })
  // Each delay is added to the clock before its pass. The first loss sets a wait of 5000 ms, so
  // 4999 is too early and one more is enough; the second loss doubles it to 10,000.
  for (const [delayMs, kind] of [
    [0, 'unreachable'],
    [4999, 'waiting'],
    [1, 'unreachable'],
    [9999, 'waiting'],
    [1, 'ok'],
  ] as const) {
    clock.ms += delayMs
    expect((await core.sync.run()).kind).toBe(kind)
  }
  expect(new Set(sent).size).toBe(1)
  // One estimate although the save arrived three times. Its revision is 2 because the save made 1
  // and the photo raised it.
  expect(
    service.records.list('estimates').map((estimate) => [estimate.id, estimate.revision]),
  ).toEqual([[id, 2]])
  expect(await phone.state(id)).toBe('synced')
})

test('a clock that is set back by days holds nothing back', async () => {
  const phone = await signedInPhone()
  const { core, line, clock } = phone
  const { id } = await phone.save(draftWith('Дом'))
  line.pass = (request) => (isSave(request) ? lost() : request.answer())
  await core.sync.run()
  line.pass = ({ answer }) => answer()
  // The retry was set for shortly after the old time, so it now lies about three days ahead. That
  // is longer than maxBackoffMs, so isTooEarly doesn't believe it and the row goes at once.
  clock.ms -= 3 * 86_400_000
  await core.sync.run()
  expect(await phone.state(id)).toBe('synced')
})

test('a save is sent as it stands when it goes, and one made meanwhile follows it', async () => {
  const phone = await signedInPhone()
  const first = await phone.save(draftWith('Дом'))
  const second = await phone.save(draftWith('Дом 2'), first)
  // The third save is made while the second is on its way. The check for its text keeps this to
  // one time, as the request that follows carries the third name.
  phone.line.pass = async (request) => {
    if (isSave(request) && request.body.includes('Дом 2'))
      await phone.save(draftWith('Дом 3'), second)
    return request.answer()
  }
  await phone.core.sync.run()
  const [stored] = phone.service.records.list('estimates')
  // Revision 2 shows two deliveries for three saves: the first two went as one, and the third
  // followed in the same pass.
  expect(stored).toMatchObject({ revision: 2, document: { customer: { name: 'Дом 3' } } })
})

test('refused access waits under a new key, and the next attempt carries what is stored by then', async () => {
  const phone = await signedInPhone()
  const open = await phone.save(draftWith('Дом'))
  const keys: (string | null)[] = []
  phone.line.pass = async (request) => {
    if (isSave(request)) keys.push(request.key)
    // The key is noted first, so the first save finds one key and is refused, while the second
    // finds two and gets through.
    return keys.length === 1 ? Response.json({ error: 'Нет.' }, { status: 403 }) : request.answer()
  }
  expect(await phone.core.sync.run()).toEqual({
    kind: 'forbidden',
    message: 'Нет доступа к компании: Нет. Изменения сохранены и уйдут, когда доступ вернётся.',
  })
  await phone.save(draftWith('Новее'), open)
  // A newer save doesn't shorten the wait that the refusal has set; the pass reports waiting until
  // 30 seconds have gone by.
  expect((await phone.core.sync.run()).kind).toBe('waiting')
  phone.clock.ms += 30_000
  expect((await phone.core.sync.run()).kind).toBe('ok')
  // The contents have changed since the refusal, so they must not go under the key that was used
  // for the older ones.
  expect(keys[0]).not.toBe(keys[1])
  expect(phone.service.records.list('estimates')[0]?.document.customer.name).toBe('Новее')
})

test('a save that was chosen to go waits for the question that came up meanwhile', async () => {
  const phone = await signedInPhone()
  const { core, clock } = phone
  const { id: estimateId } = await phone.save(draftWith('Дом'))
  // Read before the conflict is recorded, as pushEstimate may hold a row that was chosen a moment
  // too early.
  const [row] = await phone.rows('SELECT * FROM outbox')
  const now = () => clock.ms
  const found = {
    estimateId,
    opId: 'inbound',
    kind: 'revision',
    server: null,
    message: '',
  } as const
  await recordConflict(core.db, { ...found, now })
  const work = {
    db: core.db,
    transaction: core.transaction,
    now,
    newOpId: () => '',
    maxBackoffMs: 0,
  }
  // claimOp has to look for a conflict itself and leave the row queued. On null, pushEstimate goes
  // round again and then stops at the conflict.
  expect(await claimOp(work, row as never)).toBe(null)
  expect(await phone.rows('SELECT state FROM outbox')).toEqual([{ state: 'queued' }])
})

test('one damaged estimate fails by itself; the others go', async () => {
  const phone = await signedInPhone()
  const damaged = await phone.save(draftWith('Повреждена'))
  const sound = await phone.save(draftWith('Цела'))
  // A lone brace is no valid JSON, so this document can't be read when its turn comes.
  await phone.core.db.run("UPDATE estimates SET doc_json = '{' WHERE id = ?", [damaged.id])
  // The pass is still ok, because a failed row carries no stop; the trouble shows only in the
  // state of the damaged estimate.
  expect((await phone.core.sync.run()).kind).toBe('ok')
  expect([await phone.state(damaged.id), await phone.state(sound.id)]).toEqual(['error', 'synced'])
})

/**
 * isStored tells whether the service takes the picture in before it answers 500, and failures how
 * many uploads get that answer. A hundred is more than the test ever makes, so that picture never
 * gets through.
 */
const uploads: [what: string, isStored: boolean, failures: number][] = [
  ['that the service chokes on', false, 100],
  ['whose answer was lost', true, 1],
]
for (const [what, isStored, failures] of uploads)
  test(`a picture ${what} neither holds back what is typed nor clashes with it`, async () => {
    const phone = await signedInPhone()
    const open = await phone.save(draftWith('Дом'))
    await phone.core.sync.run()
    const photo = await phone.addPhoto(open)
    let attempts = 0
    phone.line.pass = async (request) => {
      if (!isUpload(request) || !request.body.includes(photo)) return request.answer()
      if (isStored) await request.answer()
      attempts += 1
      return attempts > failures ? request.answer() : Response.json({}, { status: 500 })
    }
    expect((await phone.core.sync.run()).kind).toBe('unreachable')
    // Saved while the photo waits for its next try. The clock stands still for the next pass, so
    // the save has to get past the waiting photo.
    await phone.save(draftWith('Новее'), open)
    await phone.core.sync.run()
    await phone.core.sync.inbound.run()
    // Now the photo is due again, and in the second case it reaches a service that has had it all
    // along.
    phone.clock.ms += 5000
    await phone.core.sync.run()
    // The stored picture raised the revision unheard, yet that must not pass for somebody else's
    // edit.
    expect(await phone.rows('SELECT kind FROM conflicts')).toEqual([])
    expect(phone.service.records.list('estimates')[0]?.document.customer.name).toBe('Новее')
  })

test('a forced pass ends, and delivers a save over the revision that a photo on its way has raised', async () => {
  const phone = await signedInPhone()
  const open = await phone.save(draftWith('Дом'))
  await phone.core.sync.run()
  await phone.addPhoto(open)
  // Every upload is stored and then answered 500, so the phone never hears of the revision it has
  // raised.
  phone.line.pass = async (request) => {
    const response = await request.answer()
    return isUpload(request) ? Response.json({}, { status: 500 }) : response
  }
  await phone.core.sync.run()
  await phone.save(draftWith('Новее'), open)
  phone.requests.length = 0
  // Force ignores the waiting time, so only the set of rows already tried keeps the photo from
  // being picked again without end. Its stop is kept meanwhile, which is why the pass ends as
  // unreachable although the save went out.
  expect((await phone.core.sync.run(true)).kind).toBe('unreachable')
  // The save was made over revision 1, which the stored photo has raised since, so it takes a
  // second PUT to get it in.
  expect(phone.requests.filter((request) => request.startsWith('PUT'))).toHaveLength(2)
  expect(phone.service.records.list('estimates')[0]?.document.customer.name).toBe('Новее')
})

// Four cases: the last contents come from the phone or from a colleague, and the phone hears of
// the new photo either before its own save goes out or only through it.
for (const maker of ['the phone', 'the desk'])
  for (const first of ['the save', 'the feed'])
    test(`a colleague's photo leaves an edit of what ${maker} made no conflict, with ${first} first`, async () => {
      const phone = await signedInPhone()
      const { sync } = phone.core
      const { id } = await phone.save(draftWith('Дом'))
      await sync.run()
      if (maker === 'the desk') {
        // This brings the estimate to revision 2, and the feed hands it to the phone, so the edit
        // below starts from a document that the phone didn't write.
        await phone.desk('PUT', `/${id}`, { expectedRevision: 1, estimate: draftWith('Дом 2') })
        await sync.inbound.run()
      }
      await phone.save(draftWith('Новее'), (await phone.core.loadEstimate(id)).data.estimate)
      const imageDataUrl = `data:image/jpeg;base64,${photoWith('')}`
      // Raises the revision without touching the document, from 1 to 2, or from 2 to 3 after the
      // desk's edit. The phone's save is still based on the lower number.
      await phone.desk('POST', `/${id}/rooms/kitchen/photos`, { imageDataUrl })
      if (first === 'the feed') await sync.inbound.run()
      await sync.run()
      await sync.inbound.run()
      expect(await phone.rows('SELECT kind FROM conflicts')).toEqual([])
      expect(phone.service.records.list('estimates')[0]?.document.customer.name).toBe('Новее')
    })

test('a photo taken while the estimate was deleted elsewhere brings it back with a choice', async () => {
  const phone = await signedInPhone()
  const open = await phone.save(draftWith('Дом'))
  await phone.core.sync.run()
  await phone.core.sync.inbound.run()
  await phone.desk('DELETE', `/${open.id}?expectedRevision=1`)
  // The phone learns of the deletion before the photo is taken, so the photo is added to an
  // estimate it already knows to be gone.
  await phone.core.sync.inbound.run()
  await phone.addPhoto(open)
  await phone.core.sync.run()
  // The same kind that outcomeOf gives for an upload into a deleted estimate, so the picture isn't
  // simply marked as failed.
  expect(await phone.core.getConflict?.(open.id)).toMatchObject({ kind: 'deleted_on_server' })
})

test('a photo that the service has already hides no edit made meanwhile', async () => {
  const phone = await signedInPhone()
  const { core, line, clock } = phone
  const open = await phone.save(draftWith('Дом'))
  await core.sync.run()
  await phone.addPhoto(open)
  line.pass = async (request) => {
    const response = await request.answer()
    // The photo is stored and has made revision 2, but the phone is told 403 and will send it
    // again under a new key.
    return isUpload(request) ? Response.json({ error: 'Нет.' }, { status: 403 }) : response
  }
  await core.sync.run()
  line.pass = ({ answer }) => answer()
  await core.sync.inbound.run()
  // Accepted only over revision 2, which proves that the refused upload did arrive. The edit makes
  // revision 3.
  await phone.desk('PUT', `/${open.id}`, { estimate: draftWith('Новее'), expectedRevision: 2 })
  clock.ms += 30_000
  // The photo goes again and meets a service that has it. If the phone took the revision in that
  // answer as known, the feed would have nothing newer to bring, and the colleague's edit would
  // stay unseen.
  await core.sync.run()
  await core.sync.inbound.run()
  const { data } = await core.loadEstimate(open.id)
  expect(data.estimate?.customer.name).toBe('Новее')
})

test('photos refused with their estimate go out once it is mended', async () => {
  const phone = await signedInPhone()
  // A room without a name gets the whole estimate refused, and the photo behind it can't go
  // either.
  const rooms = draftWith('Дом').rooms.map((room) => ({ ...room, name: '' }))
  const open = await phone.save(draftWith('Дом', { rooms }))
  await phone.addPhoto(open)
  await phone.core.sync.run()
  expect(await phone.state(open.id)).toBe('error')
  // Only the estimate is mended here; the photo has to go out again by itself, without being added
  // anew.
  await phone.save(draftWith('Дом'), open)
  await phone.core.sync.run()
  expect(await phone.state(open.id)).toBe('synced')
  expect(phone.service.records.list('estimates')[0]?.media[0]?.photos).toHaveLength(1)
})

test('a refused photo counts until its room is gone, also once a newer save has gone out', async () => {
  const phone = await signedInPhone()
  const open = await phone.save(draftWith('Дом'))
  await phone.addPhoto(open)
  // A 400 is final for a photo: it fails and no later pass repeats it, unlike the 500 in the tests
  // above.
  phone.line.pass = async (request) =>
    isUpload(request) ? Response.json({ error: 'Не то фото.' }, { status: 400 }) : request.answer()
  await phone.core.sync.run()
  const newer = await phone.save(draftWith('Новее'), open)
  await phone.core.sync.run()
  // The estimate counts as synced, since its own save went through; the refused photo is counted
  // apart, or it would go unnoticed.
  const left = { counts: { synced: 1 }, photosRefused: 1 }
  expect(await phone.core.sync.summary()).toMatchObject(left)
  // With no rooms left the photo has no place to belong to, so it drops out of the count.
  await phone.save(draftWith('Новее', { rooms: [] }), newer)
  await phone.core.sync.run()
  expect(await phone.core.sync.summary()).toMatchObject({ ...left, photosRefused: 0 })
})

test('a deletion that the service refuses for good brings the estimate back with the reason', async () => {
  const phone = await signedInPhone()
  const open = await phone.save(draftWith('Дом'))
  await phone.core.sync.run()
  await phone.core.deleteEstimate(open.id)
  // A deletion answered with 400 fails for good, unlike a 404, which would complete it.
  phone.line.pass = async (request) =>
    request.method === 'DELETE'
      ? Response.json({ error: 'Смета в работе.' }, { status: 400 })
      : request.answer()
  await phone.core.sync.run()
  const { data } = await phone.core.listEstimates(DEMO_MODULE)
  // The estimate was deleted on the phone, so being listed again means that the deletion has been
  // undone there.
  expect(data.estimates).toMatchObject([{ id: open.id, syncState: 'error' }])
  expect(await phone.core.sync.statusText(open.id)).toBe('Ошибка отправки: Смета в работе.')
})

test('all who ask during a pass share it and one more', async () => {
  const phone = await signedInPhone()
  const failures = vi.fn()
  // A listener that throws must not break the pass: its error goes to console.error, and the
  // result stays ok.
  phone.core.sync.subscribe(() => {
    throw new Error('A broken screen')
  })
  vi.spyOn(console, 'error').mockImplementation(failures)
  await phone.save(draftWith('Дом'))
  const first = phone.core.sync.run()
  // Compared as promises, not as results: a call during the pass gets the very promise of the
  // first, and so does a forced one.
  expect(phone.core.sync.run()).toBe(first)
  expect(phone.core.sync.run(true)).toBe(first)
  expect(await first).toEqual({ kind: 'ok', message: '' })
  // The further pass finds an empty outbox, so the save goes out only once.
  expect(phone.requests.filter((request) => request.startsWith('PUT'))).toHaveLength(1)
  expect(failures).toHaveBeenCalled()
})

test('a large photo gets more time, up to five minutes', () => {
  // The numbers fit 20,000 ms plus one for every 32 of size, rounded up: 33 adds 2, and 8,960,000
  // adds 280,000, which just reaches the limit of 300,000. A size of 20,000,000 would add 625,000
  // and is cut to that limit.
  expect([0, 33, 8_960_000, 20_000_000].map(photoUploadTimeoutMs)).toEqual([
    20_000, 20_002, 300_000, 300_000,
  ])
})

test('photos of a room that is gone stay on the phone, until the room comes back', async () => {
  const phone = await signedInPhone()
  const both = ['kitchen', 'hall'].map((id) => roomWith({ id, name: id }))
  const draft = (rooms: typeof both) => draftWith('Дом', { rooms } as never)
  const open = await phone.save(draft(both))
  await phone.addPhoto(open)
  // Leaves out the kitchen, the first of the two rooms, before anything has been sent.
  const without = await phone.save(draft(both.slice(1)), open)
  const photosThere = () =>
    phone.service.records.list('estimates')[0]?.media.flatMap(({ photos }) => photos).length
  await phone.core.sync.run()
  // The photo isn't even tried, and it doesn't keep the estimate from counting as synced.
  expect(phone.requests.filter((request) => request.includes('photos'))).toEqual([])
  expect(await phone.state(open.id)).toBe('synced')
  // The room returns under the same id, which is enough for the photo kept on the phone to go out
  // with the next pass.
  await phone.save(draft(both), without)
  await phone.core.sync.run()
  expect(photosThere()).toBe(1)
})
