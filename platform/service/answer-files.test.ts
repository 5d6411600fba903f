/*
 * Opens real services on folders in a temporary directory and checks what becomes of kept answers
 * when a request is repeated, when a write or a start is cut off, as days pass and on a full disk.
 * Outcomes are read from the responses, from the service's records and from the files it leaves.
 * `save` derives both body and idempotency key from a revision, so a second call with the same
 * number is a repeat of the first. Clock and free space are functions over local variables, so a
 * test can move them while its service runs.
 */
import { cp, mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { DAY_MS } from './day-folders.ts'
import { openService, type Service } from './index.ts'
import { hashOf } from './secrets.ts'
import { SPARE_BYTES } from './storage.ts'
import { type Caller, caller, draft, MODULE, signInPhone } from './test-client.ts'

const folder = await mkdtemp(join(tmpdir(), 'answers-'))
afterAll(() => rm(folder, { recursive: true }))

const ORDERS = '/api/admin/estimates'
const FLAT = 'estimate-demo-flat'
const atDesk = (service: Service) => caller(service, { 'x-admin-token': 'demo-admin' })
/**
 * Read from the running service's own records, so it shows what a start has made of the folder
 * before any request is sent.
 */
const revisionIn = ({ records }: Service) => records.find('estimates', FLAT)?.revision

/** Done twice it would be refused as outdated. */
const saveOver = (expectedRevision: number) => ({
  moduleKey: MODULE,
  expectedRevision,
  estimate: draft(`После ${expectedRevision}`),
})
/**
 * The key must follow the revision: a new number is a new request, the same number asks for the
 * kept answer.
 */
const save = (call: Caller, revision: number) =>
  call('PUT', `${ORDERS}/${FLAT}`, saveOver(revision), { 'Idempotency-Key': `op-${revision}` })

/**
 * Paths are relative, so the same file can be compared between two copies of a folder. Folders and
 * symbolic links are left out, as `isFile` is false for them.
 */
async function filesIn(path: string): Promise<string[]> {
  const entries = await readdir(path, { recursive: true, withFileTypes: true })
  return entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name).slice(path.length + 1))
}
const answersIn = async (path: string) =>
  (await filesIn(path)).filter((name) => name.startsWith('answers'))

test('a save and its answer are there both or neither, wherever the service ends', async () => {
  const [before, after] = [join(folder, 'before'), join(folder, 'after')]
  await openService(before)
  await cp(before, after, { recursive: true })
  const saved = await save(atDesk(await openService(after)), 1)
  expect(saved.status).toBe(200)
  const written: string[] = []
  for (const name of await filesIn(after)) {
    // A file that the save has created is missing in `before`; null then counts as different, like
    // changed bytes.
    const former = await readFile(join(before, name)).catch(() => null)
    if (!former?.equals(await readFile(join(after, name)))) written.push(name)
  }
  // The loop below relies on this number: its steps 0 to 3 put none up to all three files in
  // place.
  expect(written).toHaveLength(3)

  const list = JSON.stringify(written.map((name) => ({ name, isRemoved: false })))
  // Null stands for an end before the list was written, a number for how many files had already
  // got their final names. With 1, the first file is in place and the other two still end in
  // `.new`.
  for (const inPlace of [null, 0, 1, 2, 3]) {
    const ended = join(folder, `ended-${inPlace}`)
    await cp(before, ended, { recursive: true })
    for (const [index, name] of written.entries()) {
      const place = join(ended, inPlace !== null && index < inPlace ? name : `${name}.new`)
      await mkdir(dirname(place), { recursive: true })
      await cp(join(after, name), place)
    }
    if (inPlace !== null) await writeFile(join(ended, 'records/change.json'), list)
    const service = await openService(ended)
    // The list decides: once it is there, opening the folder completes the save even with no file
    // in place. Without it the `.new` files count for nothing, and revision 1 stays.
    expect([inPlace, revisionIn(service)]).toEqual([inPlace, inPlace === null ? 1 : 2])
    const again = await save(atDesk(service), 1)
    // Without the list this save does its work for the first time; with it, the kept answer comes
    // back. Had revision 2 been stored without its answer, expecting revision 1 would be refused
    // as outdated.
    expect([again.status, revisionIn(service)]).toEqual([200, 2])
    if (inPlace !== null) expect(again.body).toEqual(saved.body)
  }
})

test('what a former version has answered is answered again', async () => {
  const ownFolder = join(folder, 'former')
  await openService(ownFolder)
  const stateFile = join(ownFolder, 'state.json')
  const state = JSON.parse(await readFile(stateFile, 'utf8'))
  // Caller and key have to be those the service derives for `atDesk`, since the answer's id is a
  // hash of both. Path and body hash describe the very request that `save` sends later.
  const answerTo = (revision: number) => ({
    ...{ caller: 'administrator', key: `op-${revision}`, method: 'PUT' },
    ...{ path: `${ORDERS}/${FLAT}`, bodyHash: hashOf(JSON.stringify(saveOver(revision))) },
    ...{ status: 200, file: crypto.randomUUID(), at: new Date().toISOString() },
  })
  // The second one was taken over by a start that was cut off, and has given way to a save since.
  const answers = [answerTo(7), answerTo(1)]
  await writeFile(stateFile, JSON.stringify({ ...state, answers }))
  // Only the text for revision 7 is written. The one for revision 1 stays missing, so its entry in
  // the list leads nowhere.
  const body = join(ownFolder, 'files', answers[0]?.file ?? '')
  await writeFile(body, '{"estimate":{"revision":8}}')

  await openService(ownFolder)
  await writeFile(stateFile, JSON.stringify({ ...state, answers })) // as if that start had ended just before
  const service = await openService(ownFolder)
  // The list is gone from the state even though the second start found the texts already moved.
  expect(JSON.parse(await readFile(stateFile, 'utf8'))).toEqual(state)
  expect(await readdir(dirname(body))).not.toContain(answers[0]?.file)
  const call = atDesk(service)
  // The record is still at revision 1, so a body with revision 8 can only be the old text.
  expect(await save(call, 7)).toMatchObject({ status: 200, body: { estimate: { revision: 8 } } })
  expect(revisionIn(service)).toBe(1)
  // With its text missing there is no answer to repeat, so this save is really carried out on
  // revision 1.
  expect((await save(call, 1)).status).toBe(200)
})

test('answers go after a week, those to phones and to new orders after a month', async () => {
  const ownFolder = join(folder, 'old')
  let days = 0
  const begun = Date.now()
  const now = () => new Date(begun + days * 24 * 60 * 60 * 1000)
  const service = await openService(ownFolder, { now })
  const desk = atDesk(service)
  const { call: phone } = await signInPhone(service, 'owner')
  const order = { moduleKey: MODULE, estimate: draft() }
  const requests = {
    save: () => save(desk, 1),
    'save of a phone': () => save(phone, 2),
    'new order': () => desk('POST', ORDERS, order, { 'Idempotency-Key': 'new' }),
  }
  // Tells which request each answer file belongs to: whatever is new after a request was written
  // for it.
  const names = new Map<string, string>()
  for (const [what, send] of Object.entries(requests)) {
    expect((await send()).status).toBeLessThan(300)
    for (const name of await answersIn(ownFolder)) if (!names.has(name)) names.set(name, what)
  }
  // Files of the later daily saves have no entry in `names` and drop out.
  const left = async () => (await answersIn(ownFolder)).flatMap((name) => names.get(name) ?? [])
  // Keeping starts at the end of the day of the answer. What is kept for 7 days is still there on
  // day 7 and goes on day 8; what is kept for 30 goes on day 31.
  const expected: [day: number, left: string[]][] = [
    [7, ['save', 'save of a phone', 'new order']],
    [8, ['save of a phone', 'new order']],
    [30, ['save of a phone', 'new order']],
    [31, []],
  ]
  for (const [day, kept] of expected) {
    days = day
    // Its outcome doesn't matter here, so the status is left unchecked.
    await save(desk, day)
    // Removal runs in the background and the save doesn't wait for it, hence the polling.
    await expect.poll(async () => (await left()).sort()).toEqual(kept.sort())
  }
})

test('on a full disk a save takes the room of the oldest answers', async () => {
  const ownFolder = join(folder, 'full')
  let time = Date.parse('2026-05-01T12:00:00Z')
  const call = atDesk(await openService(ownFolder, { now: () => new Date(time) }))
  for (const revision of [1, 2]) {
    expect((await save(call, revision)).status).toBe(200)
    time += DAY_MS
  }
  // Paths begin with the folder of the day, so sorting by name puts the older answer first.
  const [oldest, newer] = (await answersIn(ownFolder)).sort()
  // Writing to `/dev/full` fails with ENOSPC, the error on which `withRoom` removes old answers
  // and tries again.
  await symlink('/dev/full', join(ownFolder, 'state.json.new'))
  const saved = await save(call, 3)
  expect(saved.status).toBe(200)
  const left = await answersIn(ownFolder)
  // The newer answer and that of this save. Another failed try would have taken the newer one as
  // well.
  expect(left).toHaveLength(2)
  expect(left).toContain(newer)
  expect(left).not.toContain(oldest)
  expect((await save(call, 3)).body).toEqual(saved.body)
})

test('on a full disk a photo takes only answers that nobody waits for, and none in vain', async () => {
  const ownFolder = join(folder, 'full-for-photos')
  let time = Date.parse('2026-05-01T12:00:00Z')
  let free = Number.POSITIVE_INFINITY
  const now = () => new Date(time)
  const service = await openService(ownFolder, { now, freeBytes: async () => free })
  const call = atDesk(service)
  const order = { moduleKey: MODULE, estimate: draft() }
  expect((await call('POST', ORDERS, order, { 'Idempotency-Key': 'new' })).status).toBe(201)
  for (const revision of [1, 2, 3, 4]) {
    expect((await save(call, revision)).status).toBe(200)
    time += DAY_MS
  }
  const before = (await answersIn(ownFolder)).sort()
  // It is now noon on May 5. Answers of May 1 and 2 have been over for two full days, those of May
  // 3 only from May 6. The new order is of May 1 too, but is kept longer and doesn't match.
  const oldSaves = before.filter((name) => /2026-05-0[12]-for-7/.test(name))
  expect([before.length, oldSaves.length]).toEqual([5, 2])

  const isAdded = (picture: Uint8Array) =>
    service.files.write(picture).then(
      () => true,
      () => false,
    )
  const picture = new Uint8Array(1000)
  // Both old answers together are too small for this, so the photo is refused and neither of them
  // is removed.
  free = 0
  expect(await isAdded(picture)).toBe(false)
  expect((await answersIn(ownFolder)).sort()).toEqual(before)
  // Now only little is lacking, and the oldest answer alone makes up for it; the second old one
  // has to stay.
  free = SPARE_BYTES
  expect(await isAdded(picture)).toBe(true)
  expect((await answersIn(ownFolder)).sort()).toEqual(before.filter((name) => name !== oldSaves[0]))
})
