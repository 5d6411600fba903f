/*
 * Checks what a data folder holds after a restart, a crash in mid-change, a full disk, a deleted
 * folder or a file that can't be replaced. Apart from the last test, which fakes the store, the
 * tests run the service on real folders under one temporary folder. The usual path is to send
 * requests to one service, touch its files by hand, then open the same folder again and compare
 * records, state and answers. Inode numbers tell whether a file was replaced or left alone.
 */
import {
  cp,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  rm,
  rmdir,
  stat,
  symlink,
  utimes,
  writeFile,
} from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { newProjectDesign } from '../../src/core/three-d-project/index.ts'
import { createService, openService, type Service } from './index.ts'
import { caller, draft, MODULE, signIn } from './test-client.ts'
import { newProject } from './three-d/projects.ts'

/**
 * Shared by the tests: the first uses it as its data folder, the others make their own folders
 * inside it, so their names must differ.
 */
const folder = await mkdtemp(join(tmpdir(), 'service-'))
afterAll(() => rm(folder, { recursive: true }))

const project = (fields: { id: string; moduleKey?: string; revision?: number }) =>
  newProject({
    moduleKey: MODULE,
    createdBy: null,
    updatedAt: '2026-01-01T00:00:00.000Z',
    design: newProjectDesign(),
    ...fields,
  })

/**
 * The round trip through JSON drops undefined fields, so records in memory compare equal to those
 * read from disk. It also detaches the copy from later changes.
 */
const estimatesIn = ({ records }: Pick<Service, 'records'>) =>
  new Map(
    records.list('estimates').map((record) => [record.id, JSON.parse(JSON.stringify(record))]),
  )

test('the next start goes on with what was answered before', async () => {
  // Each call moves the clock on by a second, so no two moments are equal. Both services share it,
  // and time doesn't run back at the restart.
  let time = Date.now()
  const now = () => {
    time += 1000
    return new Date(time)
  }
  const before = await openService(folder, { now })
  // Taken before the sign-in and the new orders, so that it can later stand in for an outdated
  // backup.
  const formerState = await readFile(join(folder, 'state.json'))
  const owner = await signIn(before, 'owner')
  // Sent together on purpose: none of the five changes may overwrite another.
  const saved = await Promise.all(
    Array.from({ length: 5 }, (_, index) =>
      owner('POST', '/api/admin/estimates', { moduleKey: MODULE, estimate: draft(`№ ${index}`) }),
    ),
  )
  const links = '/api/admin/estimates/estimate-demo-flat/releases'
  for (let count = 0; count < 5; count += 1) await owner('POST', links)
  const mainPage = async ({ app }: Service) => (await app.request('/')).text()
  const after = await openService(folder, { now })
  expect(after.state).toEqual(JSON.parse(JSON.stringify(before.state)))
  expect(estimatesIn(after)).toEqual(estimatesIn(before))
  expect(Array.from(estimatesIn(after).keys())).toEqual(
    expect.arrayContaining(saved.map(({ body }) => body.estimate.id)),
  )
  const flat = '/api/admin/estimates/estimate-demo-flat/rooms/living-room/photos/photo-living-room'
  const administrator = caller(after, { 'x-admin-token': 'demo-admin' })
  expect((await administrator('GET', `${flat}/full`)).status).toBe(200)
  expect((await administrator('GET', links)).body).toEqual((await owner('GET', links)).body)
  expect(await mainPage(after)).toBe(await mainPage(before))

  // A broken file must stop the start instead of passing for an empty one. The change list comes
  // first because a start reads it before the state; it is removed again so that the second pass
  // gets as far as state.json.
  for (const name of ['records/change.json', 'state.json']) {
    await writeFile(join(folder, name), '{"version":1,"modu')
    await expect(openService(folder)).rejects.toThrow(`${name} не читается`)
    await rm(join(folder, name))
  }

  // Without the state, as the refusal advises, or with an older copy in its place. The orders are files of their own,
  // and the next one has the next number.
  for (const copy of [null, formerState]) {
    // Needs `force`, since the loop above has already removed the file.
    await rm(join(folder, 'state.json'), { force: true })
    if (copy) await writeFile(join(folder, 'state.json'), copy)
    const renewed = await openService(folder)
    const known = estimatesIn(renewed)
    // Entries of `before` win in the merged map, so this fails if one is missing or differs. Extra
    // ones are allowed: the second pass also finds the order made in the first.
    expect(known).toEqual(new Map([...known, ...estimatesIn(before)]))
    const body = { moduleKey: MODULE, estimate: draft() }
    const next = await (await signIn(renewed, 'owner'))('POST', '/api/admin/estimates', body)
    // The count must follow the order files, not the older state: if 7 orders are known, the next
    // is number 8, and the second pass then knows 8 and gets 9.
    expect(next.body.estimate.number).toBe(known.size + 1)
  }
})

test('a save and its answer are there both or neither, wherever the service ends', async () => {
  const flat = 'estimate-demo-flat'
  const revisionIn = ({ records }: Service) => records.find('estimates', flat)?.revision
  /** A save that ran twice would be refused as outdated. */
  const body = { moduleKey: MODULE, expectedRevision: 1, estimate: draft() }
  const own = { 'x-admin-token': 'demo-admin', 'Idempotency-Key': 'op-1' }
  const save = (service: Service) =>
    caller(service, own)('PUT', `/api/admin/estimates/${flat}`, body)
  const [before, after] = [join(folder, 'before'), join(folder, 'after')]
  await openService(before)
  // Copied before the save, so the two folders differ afterwards by exactly what the save wrote.
  await cp(before, after, { recursive: true })
  const saved = await save(await openService(after))
  expect(saved.status).toBe(200)
  const written: string[] = []
  for (const name of await readdir(after, { recursive: true })) {
    if (!name.endsWith('.json')) continue
    const former = await readFile(join(before, name)).catch(() => null)
    if (!former?.equals(await readFile(join(after, name)))) written.push(name)
  }
  // The order, the kept answer and the state.
  expect(written).toHaveLength(3)

  const list = JSON.stringify(written.map((name) => ({ name, isRemoved: false })))
  // Null is an end before the change list was there; a number is how many files had already
  // reached their places after it.
  for (const inPlace of [null, 0, 1, 2, 3]) {
    const ended = join(folder, `ended-${inPlace}`)
    await cp(before, ended, { recursive: true })
    for (const [index, name] of written.entries()) {
      // With `inPlace` 1, the first file has its final name and the other two still end in .new;
      // with null, all three do.
      const place = join(ended, inPlace !== null && index < inPlace ? name : `${name}.new`)
      await cp(join(after, name), place)
    }
    if (inPlace !== null) await writeFile(join(ended, 'records/change.json'), list)
    const service = await openService(ended)
    // The list decides: without it the start drops the .new files and revision 1 stays, with it
    // the start completes the change to revision 2.
    expect([inPlace, revisionIn(service)]).toEqual([inPlace, inPlace === null ? 1 : 2])
    // After null this save really runs. In the other cases it must be answered from the kept
    // answer, as `expectedRevision` 1 no longer fits.
    const again = await save(service)
    expect([again.status, revisionIn(service)]).toEqual([200, 2])
    if (inPlace !== null) expect(again.body).toEqual(saved.body)
  }
})

test('a start reads and removes no files but its own', async () => {
  const ownFolder = join(folder, 'shared')
  await openService(ownFolder)
  // Near misses of the service's own names: the right ending in the wrong folder, a folder that
  // ends in .new, or a record's name with a foreign prefix. None holds JSON, so reading one as a
  // record would fail the start.
  const others = [
    'letter.new',
    'change.json',
    'notes/plan.json.new',
    'files/.DS_Store',
    'files/album.new/photo.jpg',
    'records/.DS_Store',
    'records/estimates/.DS_Store',
    `records/estimates/._${'0'.repeat(64)}.json`,
    'records/three-d-projects/kept copy.json',
    'records/three-d-projects/kept copy.json.new',
  ]
  await mkdir(join(ownFolder, 'notes'))
  await mkdir(join(ownFolder, 'files/album.new'))
  // Old enough that a cleanup going by age would take them too.
  const longAgo = new Date('2026-01-01')
  for (const name of others) {
    await writeFile(join(ownFolder, name), 'somebody’s')
    await utimes(join(ownFolder, name), longAgo, longAgo)
  }
  await openService(ownFolder)
  expect(await readdir(ownFolder, { recursive: true })).toEqual(expect.arrayContaining(others))
})

test('a change writes no other project or order, and they go with their company', async () => {
  const ownFolder = join(folder, 'projects')
  const service = await openService(ownFolder)
  // UUIDs serve unchanged as file names, which lets the paths be spelled out below.
  const [first, second] = [crypto.randomUUID(), crypto.randomUUID()]
  const put = (id: string, moduleKey: string, revision: number) =>
    service.change(() =>
      service.records.put('three-d-projects', project({ id, moduleKey, revision })),
    )
  /** A file that is written anew is another one on the disk. */
  const files = async () => {
    const names = await readdir(ownFolder, { recursive: true })
    const known = names.filter((name) => name.endsWith('.json'))
    return new Map(await Promise.all(known.map(async (name) => [name, await inode(name)] as const)))
  }
  const inode = async (name: string) => (await stat(join(ownFolder, name))).ino
  const demo = Array.from((await files()).keys())
  await put(first, MODULE, 1)
  // No module has this key, so the next start has to drop the record.
  await put(second, 'closed-company', 1)
  const before = await files()
  await put(first, MODULE, 2)
  // Compares with `before` each time, so the list grows: the first project's file shows up again
  // after the order is saved. Deleted files don't appear.
  const rewritten = async () =>
    Array.from(await files()).flatMap(([name, at]) => (before.get(name) === at ? [] : [name]))
  expect(before.size).toBe(demo.length + 2)
  expect(await rewritten()).toEqual([`records/three-d-projects/${first}.json`])
  const order = { moduleKey: MODULE, expectedRevision: 1, estimate: draft() }
  const owner = caller(service, { 'x-admin-token': 'demo-admin' })
  await owner('PUT', '/api/admin/estimates/estimate-demo-flat', order)
  // The order's id is no UUID, so its file is named by a hash and only the folder can be matched.
  // Without an Idempotency-Key no answer file is added.
  expect((await rewritten()).sort()).toEqual([
    expect.stringMatching(/^records.estimates/),
    `records/three-d-projects/${first}.json`,
    'state.json',
  ])

  const { records } = await openService(ownFolder)
  expect(records.find('three-d-projects', first)).toMatchObject({ revision: 2 })
  expect(records.find('three-d-projects', second)).toBeUndefined()
  await service.change(() => service.records.remove('three-d-projects', first))
  // The second project's file went at the reopening, the first one's with this removal.
  expect(Array.from((await files()).keys())).toEqual(demo)
})

test('a full disk leaves nothing half-written, and neither does the start after a crash', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const ownFolder = join(folder, 'full')
  const service = await openService(ownFolder)
  const halfWritten = async () =>
    (await readdir(ownFolder, { recursive: true })).filter((name) => name.endsWith('.new'))
  const owner = caller(service, { 'x-admin-token': 'demo-admin' })
  const body = { moduleKey: MODULE, estimate: draft() }
  // Writes the order and its answer beside the state.
  const save = () =>
    owner('POST', '/api/admin/estimates', body, { 'Idempotency-Key': crypto.randomUUID() })
  // Writing through this link fails as on a full disk. The state comes last in a change, so the
  // order and its answer are already written beside their places by then.
  await symlink('/dev/full', join(ownFolder, 'state.json.new'))
  expect((await save()).status).toBe(500)
  expect(await halfWritten()).toEqual([])
  // Succeeds only because the failed attempt also cleared away the link.
  expect((await save()).status).toBe(201)
  log.mockRestore()

  // Has the form of an answer's own name, so the start may remove it.
  await writeFile(join(ownFolder, 'answers', `${'0'.repeat(64)}.json.new`), 'half')
  const stateFile = join(ownFolder, 'state.json')
  const before = await stat(stateFile)
  await openService(ownFolder)
  expect(await halfWritten()).toEqual([])
  // A start with nothing to change leaves the state file as it is.
  expect((await stat(stateFile)).ino).toBe(before.ino)
})

test('a folder that is deleted while the service runs takes the next order and photo', async () => {
  const ownFolder = join(folder, 'deleted')
  const service = await openService(ownFolder)
  const owner = caller(service, { 'x-admin-token': 'demo-admin' })
  const body = { moduleKey: MODULE, estimate: draft() }
  // Takes the subfolders too, which were made when the service opened.
  await rm(ownFolder, { recursive: true })
  const photo = await service.files.write(new Uint8Array([7]))
  const saved = await owner('POST', '/api/admin/estimates', body, { 'Idempotency-Key': 'op-1' })
  expect(saved.status).toBe(201)
  const after = await openService(ownFolder)
  expect(after.records.find('estimates', saved.body.estimate.id)).toBeDefined()
  expect(await after.files.read(photo)).toEqual(new Uint8Array([7]))
})

test('what was answered holds although another program keeps a file from being replaced', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const ownFolder = join(folder, 'held')
  const service = await openService(ownFolder)
  const owner = caller(service, { 'x-admin-token': 'demo-admin' })
  const save = async () =>
    (await owner('POST', '/api/admin/estimates', { moduleKey: MODULE, estimate: draft() })).status
  const stateFile = join(ownFolder, 'state.json')
  await rm(stateFile)
  // A file can't be renamed over a folder, so the new state can't reach its place.
  await mkdir(stateFile)
  expect(await save()).toBe(201)
  await service.files.write(new Uint8Array(1))
  // The first order still waits for its place, so the next is refused; pictures are not held up.
  expect(await save()).toBe(500)
  await rmdir(stateFile)
  const after = await openService(ownFolder)
  // The refused order must be missing from both, the accepted one present in both.
  expect(estimatesIn(after)).toEqual(estimatesIn(service))
  expect(after.state).toEqual(service.state)
  expect(await save()).toBe(201)
  log.mockRestore()
})

test('what could not be stored is neither called saved nor remembered', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  let isFull = false
  const service = await createService({
    keep: () => {
      if (isFull) throw new Error('ENOSPC')
    },
  })
  const owner = await signIn(service, 'owner')
  const save = () =>
    owner(
      'PUT',
      '/api/admin/estimates/estimate-1',
      { moduleKey: MODULE, expectedRevision: 0, estimate: draft() },
      { 'Idempotency-Key': 'op-1' },
    )
  isFull = true
  // The same key again: a failed save must not leave an answer that the repeat would get.
  expect((await save()).status).toBe(500)
  expect((await save()).status).toBe(500)
  const put = () => service.records.put('three-d-projects', project({ id: 'project' }))
  await expect(service.change(put)).rejects.toThrow('Сервер не смог сохранить данные')
  // Once for each of the two saves and once for the direct change.
  expect(log).toHaveBeenCalledTimes(3)
  log.mockRestore()
  expect((await owner('GET', '/api/admin/estimates/estimate-1')).status).toBe(404)
  expect(service.records.find('three-d-projects', 'project')).toBeUndefined()
  isFull = false
  // `expectedRevision` 0 still fits and the result is revision 1, so the failed attempts left no
  // trace.
  expect(await save()).toMatchObject({ status: 201, body: { estimate: { revision: 1 } } })
})
