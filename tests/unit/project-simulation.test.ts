// A day in the 3D editor with bad luck: answers are lost, gateways give up after the service has stored
// something, colleagues save the same projects, rooms are measured anew, and the page is closed at any moment.
// In the evening all that was reported as stored is there, once, and what was not is offered as a draft.
//
// SIMULATION_DAYS=300 plays more days than every run does, SIMULATION_SEED=7 begins with another.

import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Browser, openBrowser, openPage, type Visit } from './project-simulation/page.ts'
import {
  actElsewhere,
  createEstimate,
  createLedger,
  furnish,
  type Ledger,
  measureAnew,
  press,
  save,
  saveAs,
  textOf,
  thingIn,
} from './project-simulation/people.ts'
import { createWorld, passTime, proceedOne, settled, type World } from './sync-simulation/world.ts'

const DAYS = Number(process.env.SIMULATION_DAYS ?? 4)
const FIRST_SEED = Number(process.env.SIMULATION_SEED ?? 1)
const STEPS = 400

const totals: Record<string, number> = {}

beforeEach(() => {
  let ids = 0
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.spyOn(crypto, 'randomUUID').mockImplementation(() => {
    ids += 1
    // New ids begin with a 1, since the demo's furniture has ids of zeros.
    return `10000000-0000-4000-8000-${String(ids).padStart(12, '0')}`
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})
afterAll(() => {
  vi.resetModules() // The next file in this worker gets a page that nobody has used.
  console.log('3D simulation:', JSON.stringify(totals))
})

interface Day {
  world: World
  browser: Browser
  ledger: Ledger
  estimateId: string
  /** The page in the tab that is in sight. */
  visit: Visit
  /** The page in the tab behind it; every other day there is none. */
  hidden: Visit | null
  /** The employee waits for what a button does. */
  isBusy: boolean
  faults: string[]
}

for (let seed = FIRST_SEED; seed < FIRST_SEED + DAYS; seed += 1)
  test(`day ${seed} in 3D: nothing is lost, doubled or stuck`, async () => {
    const world = await createWorld(seed)
    world.faults = { before: 0.06, failing: 0.04, after: 0.2 }
    const estimateId = await createEstimate(world)
    const browser = await openBrowser(world, seed % 4 < 2)
    const hidden = seed % 2 === 0 ? await openPage(browser, null) : null
    const visit = await openPage(browser, null)
    const day: Day = {
      world,
      browser,
      estimateId,
      visit,
      hidden,
      ledger: createLedger(),
      isBusy: false,
      faults: [],
    }
    run(day, () => visit.loadProjects())
    for (let step = 0; step < STEPS; step += 1) await live(day)
    await evening(day)

    expect(day.faults).toEqual([])
    const there = await thingsOnService(day)
    expect(repeated(there)).toEqual([])
    expect(missing(day, there)).toEqual([])
    expect([...day.ledger.nobodys].filter((piece) => there.join().includes(piece))).toEqual([])
    for (const [what, count] of Object.entries(world.figures))
      totals[what] = (totals[what] ?? 0) + count
  })

async function live(day: Day) {
  const { world, ledger, visit } = day
  await settledPage()
  const roll = world.random()
  if (roll < 0.25) furnish(world, ledger, visit)
  else if (roll < 0.4) run(day, () => press(world, ledger, visit))
  else if (roll < 0.43) await actElsewhere(world, ledger)
  else if (roll < 0.45) await measureAnew(world, day.estimateId)
  else if (roll < 0.47) await comeAgain(day)
  else if (roll < 0.51) lookAtOtherTab(day)
  else if (roll < 0.6) passSecond(day)
  else await proceedOne(world)
}

/** Waits for several turns, since the page reads an answer piece by piece. */
async function settledPage() {
  for (let turns = 0; turns < 8; turns += 1) await settled()
}

function run(day: Day, work: () => Promise<unknown>) {
  if (day.isBusy) return
  const { world, visit, faults } = day
  day.isBusy = true
  visit.said['project-status'] = ''
  work()
    .then(() => judge(day, visit.said['project-status'] ?? ''))
    .catch((error: Error) => {
      world.count('refusals')
      // The page refuses in sentences; all else is a fault.
      if (error.constructor !== Error) faults.push(String(error))
      judge(day, error.message)
    })
    .finally(() => {
      if (day.visit === visit) day.isBusy = false
    })
}

/** Nobody is told of a colleague's work where there is none. Between two tabs each is the other's colleague. */
function judge({ visit, hidden, browser, ledger, faults }: Day, text: string) {
  if (hidden) return
  const { id, revision } = visit.state.stored
  const isForeignAfter = (version: number) =>
    (ledger.foreign.get(id ?? '') ?? []).some((other) => other > version)
  const setAside = storedTexts(browser)
    .filter(([key]) => key.includes(`${id}:revision:`))
    .map(([key]) => Number.parseInt(key.split(':revision:')[1] ?? '', 10))
  // The colleague's version may be the one that has just been opened.
  const known = (revision ?? 0) - (text.includes('Открыта новая версия') ? 1 : 0)
  if (text.includes('в другом месте') && !isForeignAfter(known)) faults.push(text)
  if (text.includes('Прежний черновик') && !isForeignAfter(Math.max(...setAside))) faults.push(text)
}

const storedTexts = ({ stored }: Browser) =>
  Array.from({ length: stored.length }, (_, index) => stored.key(index) ?? '').map(
    (key) => [key, stored.getItem(key) ?? ''] as const,
  )

/** A second passes, in which the page writes its drafts. */
function passSecond({ world, ledger, visit }: Day) {
  passTime(world, 1000)
  if (!visit.keepDraft() || !visit.isDirty()) return
  for (const piece of visit.state.design.obstacles) ledger.drafted.add(piece.id)
}

/** Goes to the other tab, where the same project is often open. */
function lookAtOtherTab(day: Day) {
  const { world, visit, hidden } = day
  if (!hidden || day.isBusy) return
  changeTabs(day)
  const { id } = visit.state.stored
  if (hidden.isWorkUnsaved()) return
  run(day, async () => {
    await hidden.loadProjects()
    if (id && id !== hidden.state.stored.id && world.chance(0.5)) await hidden.openListed(id)
  })
}

function changeTabs(day: Day) {
  const { visit, hidden, browser } = day
  browser.picker.files = [] // Each tab has a field for photos of its own.
  passSecond(day)
  Object.assign(day, { visit: hidden, hidden: visit })
  passSecond(day)
  day.world.count('other tab')
}

/** The page is loaded anew, or ended by itself before; what was on its way may arrive all the same. */
async function comeAgain(day: Day) {
  const { world, browser, visit } = day
  if (world.chance(0.5)) passSecond(day)
  visit.page.isDead = true
  const own = world.waits.filter(({ page }) => page === visit.page)
  world.waits = world.waits.filter(({ page }) => page !== visit.page)
  for (const { proceed } of own) if (world.chance(0.5)) await proceed()
  const { id, source } = visit.state.stored
  day.visit = await openPage(browser, id, world.chance(0.5) ? source : {})
  day.isBusy = false
  run(day, () => day.visit.loadProjects())
  world.count('visits')
}

// ---- The evening ----

/** The line is good again, and whoever opens each project once more is offered all drafts. */
async function evening(day: Day) {
  const { world, browser } = day
  world.faults = { before: 0, failing: 0, after: 0 }
  await drain(day)
  await finish(day)
  if (day.hidden) {
    changeTabs(day)
    await finish(day)
  }
  for (const { id } of world.service.records.list('three-d-projects')) {
    const reopen = async () => {
      day.visit = await openPage(browser, id)
      await done(day, () => day.visit.loadProjects())
      await finish(day)
    }
    await reopen()
    while (day.visit.draftAside(id)) {
      await done(day, () => day.visit.saveDraftAside())
      world.count('drafts as variants')
      await reopen()
    }
  }
}

/** Saves what is unsaved; where a colleague was faster, as a variant, as the page advises. */
async function finish(day: Day) {
  const { world, ledger, visit } = day
  if (visit.state.page.pendingProjectId) await done(day, () => visit.loadProjects())
  for (let tries = 0; visit.isWorkUnsaved() && tries < 3; tries += 1)
    await done(day, () => save(world, visit).catch(() => saveAs(world, ledger, visit)))
  expect(visit.isWorkUnsaved(), visit.said['project-status']).toBe(false)
  const { id } = visit.state.stored
  if (!id) return
  await done(day, visit.takeNewerVersion)
  expect(visit.state.stored.revision).toBe(
    world.service.records.find('three-d-projects', id)?.revision,
  )
}

async function done(day: Day, work: () => Promise<unknown>) {
  run(day, work)
  await drain(day)
}

async function drain(day: Day) {
  do await settledPage()
  while (await proceedOne(day.world))
  expect(day.isBusy).toBe(false)
}

// ---- The verdict ----

async function thingsOnService({ world, ledger }: Day): Promise<string[]> {
  const { records, files } = world.service
  const projects = records.list('three-d-projects')
  const things = projects.map(async ({ id, design, photos }) => {
    const texts = photos.map(async ({ file }) => textOf(new Blob([await files.read(file)])))
    const pieces = design.obstacles.map((piece) => piece.id)
    return [...pieces, ...(await Promise.all(texts))].map((thing) => thingIn(id, thing))
  })
  const names = projects.map(({ design }) => design.name)
  return [
    ...(await Promise.all(things)).flat(),
    ...names.filter((name) => ledger.names.includes(name)),
  ]
}

const repeated = (things: readonly string[]) =>
  things.filter((thing, index) => things.indexOf(thing) !== index)

/** What was reported as stored is in its project; what was only typed may be in a variant of it. */
function missing({ world, ledger }: Day, there: readonly string[]): string[] {
  const inNewProject = (thing: string) => thingIn(null, thing.split(' ')[1] ?? '')
  const reported = [...world.kept.keys()].filter(
    (thing) =>
      !there.includes(thing) &&
      !world.deleted.has(thing) &&
      !world.deleted.has(inNewProject(thing)),
  )
  const known = [...there, ...world.deleted].join()
  return [...reported, ...[...ledger.drafted].filter((piece) => !known.includes(piece))]
}
