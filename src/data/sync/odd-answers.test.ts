// A service that changes, breaks, or sits behind proxies: each member of each answer is left out, emptied
// or replaced once. Nothing that somebody made may go for it, and with good answers all goes on.

import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  DEMO_MODULE,
  draftWith,
  type Passing,
  type SignedInPhone,
  signedInPhone,
} from '../../../tests/signed-in-phone.ts'
import { lineWith, roomWith } from '../../core/estimate-model/sample.ts'
import { type Fields, isObject } from '../../core/unknown-values.ts'

const DAY_MS = 24 * 60 * 60_000
/**
 * Matches a path that ends in an id. The class has no slash or question mark, so neither
 * `/estimates?…` nor an id followed by `/photos` counts as a request for an estimate.
 */
const ESTIMATE = /estimates\/[\w-]+$/
/**
 * The first member is more than a title: the test compares it with 'list' and looks for 'photo' in
 * it to prepare the case, so renaming an entry can change what is tested.
 */
const answers: [what: string, isMeant: (request: Passing) => boolean][] = [
  ['renewal of the login', ({ path }) => path.startsWith('/api/mobile/refresh')],
  ['greeting', ({ path }) => path === '/api/mobile/ping'],
  ['changes', ({ path }) => path.startsWith('/api/mobile/changes')],
  ['list', ({ path }) => path.includes('/estimates?')],
  ['estimate', ({ path, method }) => method === 'GET' && ESTIMATE.test(path)],
  ['answer to a save', ({ path, method }) => method === 'PUT' && ESTIMATE.test(path)],
  ['answer to a photo', ({ path, method }) => method === 'POST' && path.endsWith('/photos')],
]

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(() => vi.restoreAllMocks())

let changes = 0
afterAll(() => console.log(`odd answers: ${changes}`))

/** The members of a record, and those of the first entry of each list. */
function pathsIn(value: unknown, depth = 3): string[][] {
  // Three levels deep, the first entry standing for its list: `{a: [{b: 1}, {b: 2}]}` gives `a`,
  // `a.0` and `a.0.b`. An empty list gives its own name alone.
  if (!isObject(value) || depth === 0) return []
  const names = Array.isArray(value) ? (value.length > 0 ? ['0'] : []) : Object.keys(value)
  return names.flatMap((name) => [
    [name],
    ...pathsIn(value[name], depth - 1).map((path) => [name, ...path]),
  ])
}

const LEFT_OUT = undefined
/**
 * The last value is always of another type: a string becomes a number, all else becomes a string.
 * Each path thus gives three cases.
 */
const oddValues = (value: unknown) => [LEFT_OUT, null, typeof value === 'string' ? 7 : 'нет']

function changed(answer: object, path: string[], odd: unknown): object {
  // Works on a copy, so the answer handed in stays whole. A path whose parent is not in this
  // answer throws, which the caller counts on. In a list, undefined is assigned instead of
  // deleted, and JSON turns it into null.
  const copy = structuredClone(answer)
  const parent = path.slice(0, -1).reduce((at: Fields, name) => at[name] as Fields, copy as Fields)
  const name = path.at(-1) as string
  if (odd === LEFT_OUT && !Array.isArray(parent)) delete parent[name]
  else parent[name] = odd
  return copy
}

/** Gives each record of the answer a new member, with another value each time. */
function withNewMembers(value: unknown, count: number): unknown {
  if (Array.isArray(value)) return value.map((entry) => withNewMembers(entry, count))
  if (!isObject(value)) return value
  const members = Object.entries(value).map(([name, inner]) => [name, withNewMembers(inner, count)])
  return { ...Object.fromEntries(members), newMember: count }
}

/**
 * Makes a new Response on each call, because a body can be read only once and the same page may
 * answer several requests.
 */
const page = (status: number) => () => new Response('<h1>Шлюз</h1>', { status })

/**
 * Two rooms with one line each make the two lines that troubleIn counts later. The shared estimate
 * is fetched by the sync, while the phone's own is only saved and goes out with the first sync of
 * the test.
 */
async function company() {
  const phone = await signedInPhone()
  const rooms = ['kitchen', 'hall'].map((id) =>
    roomWith({ id, name: id, items: [lineWith({ id: `${id}-line` })] }),
  )
  const shared = await phone.desk('POST', '', { estimate: draftWith('Общая', { rooms } as never) })
  await sync(phone)
  const own = await phone.save(draftWith('Своя', { rooms } as never))
  return { phone, shared: shared.id, own: own.id }
}

async function sync(phone: SignedInPhone) {
  await phone.core.sync.run(true)
  await phone.core.sync.inbound.run(true)
}

/** A colleague changes one estimate and photographs it; the employee goes on in both, as the phone has them. */
async function work({ phone, shared, own }: Awaited<ReturnType<typeof company>>, text: string) {
  const there = phone.service.records.list('estimates').find(({ id }) => id === shared)
  if (!there) throw new Error('The shared estimate is gone')
  const estimate = { ...there.document, notes: `colleague ${text}` }
  await phone.desk('PUT', `/${shared}`, { expectedRevision: there.revision, estimate })
  // The employee's part is returned, not run, so the caller can put a sync between the two. By
  // then the phone may have taken the colleague's version or an odd answer, so the estimate is
  // loaded afresh and an emptied name is filled in.
  return async () => {
    for (const id of [shared, own]) {
      const { estimate } = (await phone.core.loadEstimate(id)).data
      if (!estimate) throw new Error(`${text}: the phone has lost an estimate`)
      const customer = { ...estimate.customer, name: estimate.customer.name || 'Без имени' }
      await phone.save({ ...estimate, customer, notes: text }, estimate)
    }
  }
}

for (const [what, isMeant] of answers)
  test(`an odd ${what} costs nobody's work`, async () => {
    const all = await company()
    const { phone } = all
    // Keeps the latest good answer of the kind under test, from which the odd ones are cut. If no
    // such request were made it would stay empty, and only the new members and the pages would be
    // tried.
    let good: object = {}
    phone.line.pass = async (request) => {
      const response = await request.answer()
      if (isMeant(request) && response.ok) good = await response.clone().json()
      return response
    }
    const makeWork = async (text: string) => {
      phone.clock.ms += 20 * 60_000 // The login has to be renewed.
      const edit = await work(all, text)
      if (what.includes('photo')) {
        const { estimate } = (await phone.core.loadEstimate(all.own)).data
        const old = estimate?.rooms.flatMap(({ localPhotos = [] }) => localPhotos) ?? []
        // Earlier photos are removed first, so the cases, which all use the same phone, do not
        // pile them up.
        for (const { id: photoId } of old) await phone.core.removePhoto({ photoId })
        if (estimate) await phone.addPhoto(estimate, text)
      }
      return edit
    }
    await (await makeWork('first'))()
    await sync(phone)
    await phone.core.db.run('DELETE FROM sync_cursor')
    await sync(phone)

    const odd = pathsIn(good).flatMap((path) => {
      const value = path.reduce((at: unknown, name) => (at as Fields)[name], good)
      return oddValues(value).map((instead): [string, (answer: object) => Response] => [
        `${path.join('.')} = ${instead}`,
        (answer) => Response.json(changed(answer, path, instead)),
      ])
    })
    const newer = (answer: object) => Response.json(withNewMembers(answer, changes))
    // The suffix is read again below: a case whose name ends with it clears the held answers
    // before each request.
    for (const memory of ['', ', forgotten']) {
      odd.push([`members that are new${memory}`, newer])
      for (const status of [200, 401, 403, 404, 408, 500, 502, 520])
        odd.push([`page ${status}${memory}`, page(status)])
    }
    const hurt: string[] = []
    for (const [how, oddly] of odd) {
      changes += 1
      const edit = await makeWork(how)
      if (what === 'list') phone.clock.ms += DAY_MS
      phone.line.pass = async (request) => {
        // A service may forget the keys of repeated requests.
        if (how.endsWith('forgotten')) phone.service.answers.held.clear()
        // The service has done its work before the answer is spoilt. A save is stored although the
        // phone is told nonsense, so sending it again must do no harm.
        const response = await request.answer()
        if (!isMeant(request) || !response.ok) return response
        try {
          return oddly(await response.clone().json())
        } catch {
          return response // This answer has no such member.
        }
      }
      await sync(phone)
      await edit()
      await sync(phone)
      phone.line.pass = ({ answer }) => answer()
      phone.clock.ms += DAY_MS
      // A question answered in one round goes out with the sync of the next. One that first turns
      // up in the third is answered but not sent, and shows as trouble.
      for (let round = 0; round < 3; round += 1) {
        await sync(phone)
        await choose(phone)
      }
      const trouble = await troubleIn(all, how)
      if (trouble.length > 0) hurt.push(`${how}: ${trouble.join(', ')}`)
    }
    expect(hurt).toEqual([])
  })

async function choose({ core }: SignedInPhone) {
  const { data } = await core.listEstimates(DEMO_MODULE)
  for (const { id, syncState } of data.estimates ?? []) {
    const conflict = syncState === 'conflict' && (await core.getConflict?.(id))
    // 'mine' makes the employee's text win over the colleague's, which is why troubleIn expects
    // exactly that text in the notes of both estimates.
    if (conflict) await core.resolveConflict?.(id, 'mine', conflict)
  }
}

async function troubleIn(
  { phone, shared, own }: Awaited<ReturnType<typeof company>>,
  text: string,
): Promise<string[]> {
  const trouble: string[] = []
  for (const [name, id] of [
    ['shared', shared],
    ['own', own],
  ] as const) {
    const there = phone.service.records.list('estimates').find((estimate) => estimate.id === id)
    // An estimate that is gone gives undefined here, which is not 2 either, so a loss is reported
    // like a wrong count.
    const lines = there?.document.rooms.flatMap(({ items }) => items).length
    if (lines !== 2) trouble.push(`${name} has ${lines} lines`)
    if (there?.document.notes !== text) trouble.push(`${name} says "${there?.document.notes}"`)
    const state = await phone.state(id)
    if (state !== 'synced') trouble.push(`${name} is ${state}`)
  }
  return trouble
}
