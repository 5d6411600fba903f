// A day of a company with bad luck: phones and a desk edit the same estimates, requests are lost,
// apps are closed at any moment, access is taken away and given back. In the evening nothing that somebody
// typed, photographed or said may be missing, nothing may be there twice, and all must see the same.
//
// SIMULATION_DAYS=500 plays more days than every run does, SIMULATION_SEED=7 begins with another.

import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { backupOf } from '../../platform/service/test-client.ts'
import { loseFiles, misplacedFiles, removeFile } from './sync-simulation/files.ts'
import {
  act,
  actAtDesk,
  choose,
  deleteTexts,
  type Employee,
  takeUpDrafts,
  type,
} from './sync-simulation/people.ts'
import { createPhone, isSignedOut, type Phone, signIn } from './sync-simulation/phone.ts'
import {
  doubled,
  lockedFor3D,
  lostTexts,
  onPhone,
  onService,
  textsOnPhone,
  toldOfBackup,
  unrest,
  unsent,
} from './sync-simulation/verdict.ts'
import {
  createWorld,
  digestInOrder,
  forgetChanges,
  lastChange,
  passTime,
  proceedOne,
  restoreService,
  settled,
  startTimer,
  textsIn,
  type World,
  workElsewhere,
} from './sync-simulation/world.ts'

const DAYS = Number(process.env.SIMULATION_DAYS ?? 6)
const FIRST_SEED = Number(process.env.SIMULATION_SEED ?? 1)
const STEPS = 8000
/** How often the phones' questions are looked at: few are answered sooner. */
const STEPS_BETWEEN_LOOKS = 50
const EVENING_ROUNDS = 40
const UNTOUCHED_MINUTES = 60
const DAY_MS = 24 * 60 * 60_000
/** As long as it takes to get a backup and start the service with it. */
const MENDING_MS = 5 * 60_000

const totals: Record<string, number> = {}

beforeEach(() => {
  let ids = 0
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.spyOn(crypto.subtle, 'digest').mockImplementation(digestInOrder)
  vi.spyOn(crypto, 'randomUUID').mockImplementation(() => {
    ids += 1
    return `00000000-0000-4000-8000-${String(ids).padStart(12, '0')}`
  })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})
afterAll(() => console.log('simulation:', JSON.stringify(totals)))

for (let seed = FIRST_SEED; seed < FIRST_SEED + DAYS; seed += 1)
  test(`day ${seed}: nothing is lost, doubled or stuck`, async () => {
    const world = await createWorld(seed)
    const employees: Employee[] = []
    for (const [name, login] of [
      ['a', 'owner'],
      ['b', 'anna'],
      ['c', 'owner'],
      ['d', 'boris'],
    ] as const) {
      const phone = createPhone(world, name, login)
      employees.push({ phone, open: null, isOutdated: false, isBusy: false })
    }
    setRole(world, 'owner')
    await day(world, employees)
    await evening(world, employees)

    const phones = employees.map(({ phone }) => phone)
    for (const phone of phones) {
      expect(await onPhone(phone), phone.name).toEqual(onService(world, phone.login))
      expect(await lockedFor3D(phone), phone.name).toEqual([])
    }
    expect(doubled(world)).toEqual([])
    expect(await misplacedFiles(world, phones)).toEqual([])
    const lost = await lostTexts(world, phones)
    for (const [what, count] of Object.entries(world.figures))
      totals[what] = (totals[what] ?? 0) + count
    totals.typed = (totals.typed ?? 0) + world.kept.size
    totals['texts lost'] = (totals['texts lost'] ?? 0) + lost.length
    expect(lost).toEqual([])
  })

async function day(world: World, employees: Employee[]) {
  for (const { phone } of employees) run(phone.start())
  const accidentAt = world.chance(0.5) ? Math.floor(STEPS * (0.3 + 0.6 * world.random())) : null
  const backupAt = Math.floor((accidentAt ?? 0) * world.random())
  let backup = ''
  for (let step = 0; step < STEPS; step += 1) {
    if (step % STEPS_BETWEEN_LOOKS === 0) await checkQuestions(world, employees)
    if (step === backupAt) backup = backupOf(world.service)
    if (step === accidentAt) await loseData(world, employees, backup)
    const roll = world.random()
    const employee = world.pick(employees) as Employee
    if (roll < 0.05) begin(world, employee)
    else if (roll < 0.055) run(actAtDesk(world, () => pause(world)))
    else if (roll < 0.058) await closeApp(world, employee)
    else if (roll < 0.063) workElsewhere(world)
    else if (roll < 0.075) passTime(world, world.random() * 60_000)
    else if (roll < 0.0755) passTime(world, 20 * 60_000)
    else if (roll < 0.077) employee.phone.setOnline(!employee.phone.isOnline)
    else if (roll < 0.0775) employee.phone.isRefused = !employee.phone.isRefused
    else if (roll < 0.078) setAccess(world, world.chance(0.5))
    else if (roll < 0.0785) setRole(world, world.chance(0.5) ? 'owner' : 'estimator')
    else if (roll < 0.0795) forgetChanges(world)
    else if (!(await proceedOne(world))) passTime(world, 5000)
  }
}

/** As long as no backup was restored, nobody may be told of one. */
async function checkQuestions(world: World, employees: Employee[]) {
  if (!world.isFromBackup)
    expect(await toldOfBackup(employees.map(({ phone }) => phone))).toEqual([])
}

/** An employee does one thing after the other; the phone works beside that. */
function begin(world: World, employee: Employee) {
  const { phone } = employee
  if (employee.isBusy || !phone.core) return
  const { page } = phone
  employee.isBusy = true
  watch(employee)
  const done = act(world, employee).finally(() => {
    if (phone.page === page) employee.isBusy = false
  })
  run(done)
}

const watched = new WeakSet<object>()

function watch(employee: Employee) {
  const { core } = employee.phone
  if (!core?.sync || watched.has(core)) return
  watched.add(core)
  core.sync.subscribe(() => {
    if (employee.open && core.sync?.lastChanged.includes(employee.open.id))
      employee.isOutdated = true
  })
}

const failures: unknown[] = []

/** What the phone refuses for want of a network is part of the day; all else is a fault. */
function run(work: Promise<unknown>) {
  work.catch((error) => {
    if ((error as Error).name !== 'SessionError') failures.push(error)
  })
}

const pause = (world: World) =>
  new Promise<void>((task) => {
    startTimer(world, world.random() * 30_000, { page: null, task })
  })

async function closeApp(world: World, employee: Employee) {
  await settled()
  await employee.phone.kill()
  world.count('apps closed')
  employee.isBusy = false
  employee.open = null
  run(employee.phone.start())
}

/** Restores the backup. Only what no phone had may be gone with the service's data. */
async function loseData(world: World, employees: Employee[], backup: string) {
  await settled()
  restoreService(world, backup)
  passTime(world, MENDING_MS)
  // An estimate that was deleted after the copy is there again, and its deletion may arrive only now.
  for (const id of world.deletions)
    if (world.service.records.find('estimates', id)) deleteTexts(world, id)
  await loseFiles(
    world,
    employees.map(({ phone }) => phone),
  )
  const left = new Set(textsIn(backup))
  for (const { phone } of employees) for (const text of await textsOnPhone(phone)) left.add(text)
  for (const text of world.kept.keys()) if (!left.has(text)) world.gone.add(text)
}

function setAccess(world: World, isOpen: boolean) {
  const anna = world.service.state.accounts.find(({ login }) => login === 'anna')
  if (anna) anna.disabledAt = isOpen ? null : new Date(world.clock.ms).toISOString()
}

function setRole(world: World, role: 'owner' | 'estimator') {
  const anna = world.service.state.accounts.find(({ login }) => login === 'anna')
  if (!anna || anna.role === role) return
  anna.role = role
  forgetChanges(world)
}

/** The network is back, Anna has access to everything, and the employees finish what the phones ask of them. */
async function evening(world: World, employees: Employee[]) {
  const phones = employees.map(({ phone }) => phone)
  world.faults = { before: 0, failing: 0, after: 0 }
  setAccess(world, true)
  setRole(world, 'owner')
  if (world.chance(0.5)) forgetChanges(world)
  for (const phone of phones) {
    phone.isRefused = false
    phone.setOnline(true)
  }
  // Phones that noticed nothing compare everything once a day, counted from the end of a comparison.
  if (world.isFromBackup) {
    await drain(world)
    passTime(world, DAY_MS)
  }
  await leftAlone(world, phones)
  let open: unknown = null
  for (let round = 0; round < EVENING_ROUNDS; round += 1) {
    const sentBefore = lastChange(world)
    await checkQuestions(world, employees)
    for (const employee of employees) await finish(world, employee)
    open = Object.fromEntries(
      await Promise.all(phones.map(async (phone) => [phone.name, await unrest(phone)] as const)),
    )
    const isAtRest = Object.values(open as object).every((rows) => rows.length === 0)
    // What the last phone has sent may give the first one something to do again.
    if (isAtRest && lastChange(world) === sentBefore) break
    passTime(world, 300_000)
  }
  expect(failures.splice(0)).toEqual([])
  expect(open).toEqual({ a: [], b: [], c: [], d: [] })
}

/** Whatever needs no decision goes out by itself, though nobody touches the phones. */
async function leftAlone(world: World, phones: Phone[]) {
  for (let minutes = 0; minutes < UNTOUCHED_MINUTES; minutes += 5) {
    await drain(world)
    passTime(world, 300_000)
  }
  await drain(world)
  for (const phone of phones) if (!isSignedOut(phone)) expect(await unsent(phone)).toEqual([])
}

async function finish(world: World, employee: Employee) {
  const { phone } = employee
  await drain(world)
  if (isSignedOut(phone)) {
    await waited(world, signIn(phone))
    await phone.kill()
    employee.open = null
    await waited(world, phone.start())
  }
  await waited(world, takeUpDrafts(world, employee))
  await waited(world, choose(world, employee))
  await waited(world, mend(world, employee))
  await waited(world, phone.scheduler?.check(true) ?? Promise.resolve())
}

/** Does only what the phone asks for: a photo too many goes, and a room gets its name. */
async function mend(world: World, employee: Employee) {
  const { phone } = employee
  const refused = (await unrest(phone)).filter(({ state }) => /error|failed/.test(state))
  for (const { estimateId, photoId, error } of refused)
    if (photoId && error?.includes('не больше 8 фото')) {
      await removeFile(world, phone, estimateId, photoId)
      world.count('photos too many')
    }
  for (const id of new Set(refused.map(({ estimateId }) => estimateId))) {
    const status = await phone.core?.sync?.engine.statusFor(id)
    if (!status?.detail.includes('Укажите название помещения')) continue
    employee.open = (await phone.core?.loadEstimate(id))?.data.estimate ?? null
    if (employee.open) await type(world, employee)
  }
}

async function drain(world: World) {
  while (await proceedOne(world)) {
    // until every page waits for a timer or for nothing
  }
}

async function waited(world: World, work: Promise<unknown>) {
  let isDone = false
  const done = work.finally(() => {
    isDone = true
  })
  done.catch(() => {})
  while (!isDone) await proceedOne(world)
  await done
  await drain(world)
}
