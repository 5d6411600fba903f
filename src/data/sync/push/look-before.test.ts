// A delivery that never gets an answer, and what changes before the phone repeats it.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { backupOf, restoreBackup } from '../../../../platform/service/test-client.ts'
import { onService, phoneWithBackup } from '../../../../tests/phone-with-backup.ts'
import {
  draftWith,
  photoWith,
  type SignedInPhone,
  signedInPhone,
} from '../../../../tests/signed-in-phone.ts'
import type { EstimateDraft } from '../../../core/estimate-model/types.ts'
import { PHOTO_LIMITS } from '../../../core/photo-limits.ts'
import type { StoredEstimate } from '../../data-source/contract.ts'

// The void matters: the mock is itself a function, and Vitest would call a function returned from
// beforeEach as its cleanup.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(() => vi.restoreAllMocks())

/**
 * As long as the push engine's default limit for the pause between attempts. The tests put the
 * clock forward by this before they expect a repeat.
 */
const RETRY_MS = 300_000

// Both rounds use one phone, and the clock moves on after the first has finished. At 299 seconds
// the save goes straight out; at exactly 300 the phone first reads, so the limit itself already
// counts as a long pause.
test('only after a pause in which a backup may have been restored does a save look first', async () => {
  const phone = await phoneWithBackup()
  const methods: string[][] = []
  for (const [name, pauseMs] of [
    ['Дом у реки', 299_000],
    ['Дом у озера', 300_000],
  ] as const) {
    phone.clock.ms += pauseMs
    // Empties the array in place, so that each round counts only its own requests.
    phone.requests.length = 0
    await phone.save(draftWith(name), await phone.load())
    await phone.core.sync.run()
    methods.push(phone.requests.map((request) => request.split(' ')[0] ?? ''))
  }
  expect(methods).toEqual([['PUT'], ['GET', 'PUT']])
})

const acts: [what: string, act: (phone: SignedInPhone, open: StoredEstimate) => unknown][] = [
  ['a photo', (phone, open) => phone.addPhoto(open)],
  ['a deletion', ({ core }, { id }) => core.deleteEstimate(id)],
]
for (const [what, act] of acts)
  test(`${what} goes over nobody's work though the service was restored within a minute`, async () => {
    const phone = await phoneWithBackup()
    const open = await phone.save(draftWith('Дом у реки'), await phone.load())
    await phone.pass()
    phone.restoreService()
    phone.clock.ms -= 4 * 60_000
    // The numbers alone would mislead the phone here: its own save took the estimate from revision
    // 1 to 2, the restore took it back to 1, and this edit makes a different revision 2.
    await phone.edit('Дом с баней', 1)
    await act(phone, open)
    await phone.pass()
    // The colleague's estimate still stands, without the photo and not deleted, and the phone asks
    // instead of sending.
    expect([onService(phone), await phone.state(open.id)]).toEqual([
      [['Дом с баней', 0]],
      'conflict',
    ])
  })

/**
 * isKnown: the first save was delivered before the trouble starts. isStored: the service takes the
 * held save, and only its answer is lost.
 */
const unanswered: [what: string, isKnown: boolean, isStored: boolean][] = [
  ['a new estimate that never arrives', false, false],
  ['a save that never arrives', true, false],
  ['a save that did arrive', true, true],
]
for (const [what, isKnown, isStored] of unanswered)
  test(`${what} does not keep back what was typed since`, async () => {
    const phone = await signedInPhone()
    const { core, line, clock } = phone
    const made = await phone.save(draftWith('Дом'))
    if (isKnown) await core.sync.run()
    const sent: string[] = []
    // Only the save with the marked name meets the broken gateway; the newer text would get
    // through. With isStored the service handles the request first, and the phone sees the same
    // 502 either way, so it cannot tell the two cases apart.
    line.pass = async ({ method, body, key, answer }) => {
      if (method !== 'PUT' || !body.includes('<река>')) return answer()
      sent.push(`${key} ${body}`)
      if (isStored) await answer()
      return new Response('<h1>Шлюз</h1>', { status: 502 })
    }
    const open = await phone.save(draftWith('Дом <река>'), made)
    await core.sync.run()
    // Typed while the first save is still unanswered. It must not change what is repeated, because
    // the service may already hold that save.
    await phone.save(draftWith('Дом у реки'), open)
    for (let tries = 1; tries < 5; tries += 1) {
      clock.ms += RETRY_MS
      await core.sync.run()
    }
    // One attempt before the loop and four in it make five. The set has a single entry, so each
    // repeat had the same key and the same body.
    expect([sent.length, new Set(sent).size]).toEqual([5, 1])
    // A save that the service has stored gets its answer in the end; nothing else may take its place.
    if (isStored) line.pass = ({ answer }) => answer()
    // Where nothing was stored, the line still turns the old text away. The name expected below
    // can then only come from the newer save, which has to get its turn after the five attempts.
    clock.ms += RETRY_MS
    await core.sync.run()
    const [stored, ...others] = phone.service.records.list('estimates')
    // No second estimate may appear beside the first, even where the service never confirmed that
    // it was created.
    expect([stored?.document.customer.name, others]).toEqual(['Дом у реки', []])
    expect(await phone.state(open.id)).toBe('synced')
  })

for (const [choice, name] of [
  ['mine', 'Дом у реки'],
  ['server', 'Дом с баней'],
] as const)
  test(`a save that never arrives ends with the choice "${choice}" over a colleague's version`, async () => {
    const phone = await phoneWithBackup()
    const { core, line, clock, old } = phone
    // The marked save never reaches the service, as answer is not called for it. Everything else
    // passes, including the newer text.
    line.pass = async ({ method, body, answer }) =>
      method === 'PUT' && body.includes('<река>')
        ? new Response('<h1>Шлюз</h1>', { status: 502 })
        : answer()
    const open = await phone.save(draftWith('Дом <река>'), await phone.load())
    await core.sync.run()
    await phone.save(draftWith('Дом у реки'), open)
    // The colleague saves while the phone still waits for its answer, so the next pass finds two
    // versions to choose from.
    await phone.edit('Дом с баней', 1)
    await phone.pass()
    const conflict = await core.getConflict?.(old.id)
    if (conflict) await core.resolveConflict?.(old.id, choice, conflict)
    for (let tries = 1; tries < 6; tries += 1) {
      clock.ms += RETRY_MS
      await core.sync.run()
    }
    expect(phone.service.records.list('estimates')[0]?.document.customer.name).toBe(name)
    // Whichever side is chosen, the unanswered save must not linger in the outbox and keep the
    // estimate from settling.
    expect(await phone.state(old.id)).toBe('synced')
  })

test('a save that arrives only after an accident does not show the next one the way over a colleague', async () => {
  const phone = await phoneWithBackup()
  const { core, line, clock, old } = phone
  line.pass = async ({ method, answer }) => {
    // Thrown before answer is called, so no save reaches the service. A TypeError is what fetch
    // gives when the network fails.
    if (method === 'PUT') throw new TypeError('Failed to fetch')
    return answer()
  }
  const open = await phone.save(draftWith('Дом у озера'), await phone.load())
  await core.sync.run()
  await phone.save(draftWith('Дом у реки'), open)
  await phone.edit('Дом с баней', 1)
  await phone.pass()
  const conflict = await core.getConflict?.(old.id)
  if (conflict) await core.resolveConflict?.(old.id, 'mine', conflict)
  phone.restoreService()
  // The choice "mine" was made against "Дом с баней", which was revision 2. After the restore this
  // edit starts from revision 1 again and also becomes 2. If the number alone decided, the
  // permission given for the first would cover the second.
  await phone.edit('Дом с верандой', 1)
  line.pass = ({ answer }) => answer()
  clock.ms += RETRY_MS
  await phone.pass()
  const [stored] = phone.service.records.list('estimates')
  expect(stored?.document.customer.name).toBe('Дом с верандой')
  // The phone has to ask again, and show the version that is there now, not the one already
  // decided on.
  expect((await core.getConflict?.(old.id))?.server?.customerName).toBe('Дом с верандой')
})

test('a save that is refused over the very version that a slow second server shows waits for that server', async () => {
  const phone = await phoneWithBackup()
  const { line, service, core } = phone
  // Taken before the colleague's edit. The slow server will answer from this state, at the
  // revision that the phone's save builds on.
  const earlier = backupOf(service)
  await phone.save(draftWith('Дом у реки'), await phone.load())
  await phone.edit('Дом с баней', 1)
  let saves = 0
  line.pass = async ({ method, answer }) => {
    if (method === 'PUT') saves += 1
    // Reads come from the old state while saves meet the current one. From the tenth save on,
    // reads are truthful too, so a phone that repeated without a pause would fail the test rather
    // than loop on.
    if (method !== 'GET' || saves > 9) return answer()
    const now = backupOf(service)
    const { phoneSessions } = service.state
    restoreBackup(service, earlier)
    // The sessions stay as they are now, so that only the estimates look old and the phone is not
    // taken for signed out.
    service.state.phoneSessions = phoneSessions
    const response = await answer()
    restoreBackup(service, now)
    return response
  }
  await core.sync.run()
  // One save, then a wait. The refusal shows no newer revision than the one already known, so
  // repeating at once would only be refused again, and there is nothing to ask the employee
  // either.
  expect([saves, await phone.state(phone.old.id)]).toEqual([1, 'pending'])
})

test('a save never goes over what a colleague brings to its revision right after the phone has seen an older one', async () => {
  const phone = await phoneWithBackup()
  const { core, line, old } = phone
  await phone.edit('Дом с гаражом', 1)
  await phone.pass()
  await phone.save(draftWith('Дом с баней'), await phone.load())
  phone.restoreService()
  line.pass = async ({ method, answer }) => {
    // The colleague's edit slips in just before the service handles the save, and lifts the
    // restored revision 1 to 2. That is the number the phone's save is based on, so the service
    // would accept it.
    if (method === 'PUT') await phone.edit('Дом с верандой', 1)
    return answer()
  }
  await core.sync.run()
  line.pass = ({ answer }) => answer()
  await phone.pass()
  // The name from the backup is still there, so the edit above never took place: the phone had
  // seen the older revision and held its save back.
  expect(phone.service.records.list('estimates')[0]?.document.customer.name).toBe('Дом')
  expect(await core.getConflict?.(old.id)).toMatchObject({
    local: { customerName: 'Дом с баней' },
    server: { customerName: 'Дом' },
  })
})

test('a photo waits for the comparison where others have gone beyond a revision that the service has lost', async () => {
  const phone = await phoneWithBackup()
  await phone.edit('Дом с баней', 1)
  await phone.pass()
  await phone.addPhoto(await phone.load())
  phone.restoreService()
  // The phone knows revision 2 from before the restore. These two edits take the service from 1 to
  // 3, which looks like ordinary progress although revision 2 is now another one.
  for (const revision of [1, 2]) await phone.edit(`Дом ${revision}`, revision)
  await phone.core.sync.run()
  expect(onService(phone)).toEqual([['Дом 2', 0]])
  await phone.pass()
  expect(await phone.core.getConflict?.(phone.old.id)).toMatchObject({
    local: { customerName: 'Дом с баней' },
    server: { customerName: 'Дом 2' },
  })
})

test('a feed that fails before a save delays it, and costs no comparison of everything', async () => {
  const phone = await phoneWithBackup()
  const { line, clock, core, old } = phone
  await phone.addPhoto(await phone.load())
  line.pass = async ({ method, path, answer }) => {
    const response = await answer()
    // The service has already acted when the answer is dropped. Uploads and reads of this one
    // estimate get lost this way, while other reads, the feed among them, come through.
    if (method !== 'GET' || path.endsWith(old.id)) throw new TypeError('Failed to fetch')
    return response
  }
  await phone.pass() // Only the feed has told of the photo.
  phone.requests.length = 0
  // Only the feed fails; a save sent now would be accepted. The run still has to end as
  // unreachable, because the phone could not learn what had changed.
  line.pass = async ({ path, answer }) =>
    path.includes('/changes') ? Response.json({ error: 'Сбой.' }, { status: 503 }) : answer()
  await phone.save(draftWith('Дом у реки'), await phone.load())
  expect((await core.sync.run()).kind).toBe('unreachable')
  line.pass = ({ answer }) => answer()
  clock.ms += RETRY_MS
  await phone.pass()
  // The list was emptied before the failure, so this covers the failed run and the repeat: neither
  // asked for the list of estimates.
  expect(phone.requests.filter((request) => request.includes('/estimates?'))).toEqual([])
  expect(await phone.state(old.id)).toBe('synced')
})

type Obstacle = (phone: SignedInPhone, id: string) => Promise<() => Promise<unknown>>

/** Each keeps a photo out of the service, and answers how somebody at the desk clears the way again. */
const obstacles: [what: string, raise: Obstacle][] = [
  [
    'its room was gone',
    async ({ desk }, id) => {
      const put = (estimate: EstimateDraft, expectedRevision: number) =>
        desk('PUT', `/${id}`, { estimate, expectedRevision })
      // Saving without rooms raises the revision from 1 to 2, so putting the room back has to name
      // 2. This holds because the refused photo changes nothing in between.
      await put(draftWith('Дом', { rooms: [] }), 1)
      return () => put(draftWith('Дом'), 2)
    },
  ],
  [
    'its room was full',
    async ({ desk, service }, id) => {
      const photos = `/${id}/rooms/kitchen/photos`
      // Fills the kitchen to its limit with photos that differ in content. Deleting one later
      // leaves room for exactly the phone's photo.
      for (let count = 0; count < PHOTO_LIMITS.inRoom; count += 1)
        await desk('POST', photos, {
          imageDataUrl: `data:image/jpeg;base64,${photoWith(`${count}`)}`,
        })
      const [first] = service.records.find('estimates', id)?.media[0]?.photos ?? []
      return () => desk('DELETE', `${photos}/${first?.id}`)
    },
  ],
]
for (const [what, raise] of obstacles)
  test(`a photo refused while ${what} arrives afterwards, though the refusal never reached the phone`, async () => {
    const phone = await signedInPhone()
    const { core, line, clock, service } = phone
    const open = await phone.save(draftWith('Дом'))
    await core.sync.run()
    // Done at the desk after the phone's last run, so the phone adds its photo without knowing of
    // the obstacle.
    const clear = await raise(phone, open.id)
    const photo = await phone.addPhoto(open)
    line.pass = async ({ path, answer }) => {
      // The service gets the photo and refuses it, but the phone only sees a broken connection. It
      // must therefore keep the photo and try again.
      const response = await answer()
      if (path.endsWith('/photos')) throw new TypeError('Failed to fetch')
      return response
    }
    await core.sync.run()
    line.pass = ({ answer }) => answer()
    await clear()
    await core.sync.inbound.run()
    clock.ms += RETRY_MS
    await core.sync.run()
    const there = service.records.find('estimates', open.id)?.media.flatMap(({ photos }) => photos)
    // The full room holds other photos as well, so only the presence of this one is checked, under
    // the id that it got on the phone.
    expect(there?.map(({ id }) => id)).toContain(photo)
    expect(await phone.rows('SELECT upload_state FROM attachments WHERE id = ?', [photo])).toEqual([
      { upload_state: 'uploaded' },
    ])
  })
