// The simulated company: its service, the clock, and every wait of every phone. Whatever a phone waits
// for lies in one list, out of which chance takes the next, so that a seed always plays the same day.

import { createHash, scryptSync } from 'node:crypto'
import { vi } from 'vitest'
import { memoryDatabase } from '../../../platform/phone-shell/sqlite.ts'
import { createService, DEMO_MODULE, type Service } from '../../../platform/service/index.ts'
import type { Account } from '../../../platform/service/state.ts'
import { restoreBackup } from '../../../platform/service/test-client.ts'
import { seededRandom } from '../../../src/core/contour-measurement/sample-rooms.ts'

/** More than the feed shows on one page. */
const CHANGES_ELSEWHERE = 110

export interface Wait {
  page: Page
  isRequest: boolean
  proceed(): Promise<void>
}

/** One loaded page of the phone's app; killed, it never hears of anything again. */
export interface Page {
  isDead: boolean
}

interface Timer {
  at: number
  page: Page | null
  task(): void
}

/** A photo or voice note, unlike all others, so that its copies are known wherever they lie. */
export interface KeptFile {
  kind: 'photo' | 'audio'
  text: string
  base64: string
  sha256: string
  roomId: string
  /** The estimate that it was made for, and the copies that took it along. */
  homes: Set<string>
  /** The estimates out of which somebody took it; the app may have been closed over that. */
  removedFrom: Set<string>
  /** The service has it: whoever deletes its room there deletes it too. */
  isUploaded: boolean
  /** Somebody has deleted its estimate while the service had it. */
  isDeletedThere: boolean
  /** Whoever holds its phone has let its room or its estimate go, or only a lost state of the service had it. */
  isLetGo: boolean
}

export interface World {
  service: Service
  clock: { ms: number }
  waits: Wait[]
  timers: Set<Timer>
  /** Texts that somebody was told are saved. */
  kept: Map<string, string>
  /** Estimates that somebody deleted on purpose, and their texts. */
  deletions: Set<string>
  deleted: Set<string>
  /** Texts that went with the service's data, before any phone had them. */
  gone: Set<string>
  /** Photos and voice notes that somebody was told are stored. */
  files: KeptFile[]
  isFromBackup: boolean
  figures: Record<string, number>
  /** Shares of the requests that are lost before or after taking effect, or fail inside. */
  faults: { before: number; failing: number; after: number }
  /** On the way stands a gateway, which answers itself when the service's answer is lost. */
  hasGateway: boolean
  /** A text that nobody has typed before. */
  newText(author: string): string
  random(): number
  chance(probability: number): boolean
  pick<Item>(items: readonly Item[]): Item | undefined
  count(what: string): void
}

export async function createWorld(seed: number): Promise<World> {
  const random = seededRandom(seed)
  const clock = { ms: Date.parse('2026-05-04T08:00:00Z') }
  vi.setSystemTime(clock.ms)
  await memoryDatabase() // loads the engine, which takes its own time
  const service = await createService({ now: () => new Date(clock.ms) })
  for (const account of service.state.accounts) account.passwordHash = cheapHash(account.login)
  const figures: Record<string, number> = {}
  let texts = 0
  return {
    newText(author) {
      texts += 1
      return `${author}${texts}`
    },
    service,
    clock,
    waits: [],
    timers: new Set(),
    kept: new Map(),
    deletions: new Set(),
    deleted: new Set(),
    gone: new Set(),
    files: [],
    isFromBackup: false,
    figures,
    faults: { before: 0.05, failing: 0.03, after: 0.08 },
    hasGateway: random() < 0.5,
    random,
    chance: (probability) => random() < probability,
    pick: (items) => items[Math.floor(random() * items.length)],
    count(what) {
      figures[what] = (figures[what] ?? 0) + 1
    },
  }
}

/** Signing in takes a tenth of a second by design, which a day of faults cannot pay. */
function cheapHash(login: string): string {
  const salt = Buffer.from('salt')
  const key = scryptSync(passwordOf(login), salt, 32, { N: 2 })
  return `scrypt$2$${salt.toString('base64url')}$${key.toString('base64url')}`
}

export const passwordOf = (login: string) => `demo-${login}`

const never = new Promise<never>(() => {})

/** The wait ends when chance takes it out of the list, and never once the page is dead. */
export function waitFor<Result>(
  world: World,
  page: Page,
  work: () => Promise<Result>,
  isRequest = false,
): Promise<Result> {
  if (page.isDead) return never
  return new Promise<Result>((resolve, reject) => {
    world.waits.push({
      page,
      isRequest,
      proceed: () =>
        work().then(
          (result) => void (page.isDead || resolve(result)),
          (error) => void (page.isDead || reject(error)),
        ),
    })
  })
}

/** Lets all pages run on until each of them waits for something. */
export const settled = () => new Promise<void>((resolve) => setImmediate(resolve))

export async function proceedOne(world: World): Promise<boolean> {
  await settled()
  const wait = world.pick(world.waits)
  if (!wait) return false
  world.waits.splice(world.waits.indexOf(wait), 1)
  await wait.proceed()
  return true
}

export function startTimer(
  { timers, clock }: World,
  delayMs: number,
  timer: Omit<Timer, 'at'>,
): Timer {
  const started = { ...timer, at: clock.ms + delayMs }
  timers.add(started)
  return started
}

export function passTime({ timers, clock }: World, ms: number) {
  clock.ms += ms
  vi.setSystemTime(clock.ms)
  for (const timer of [...timers]) {
    if (timer.at > clock.ms) continue
    timers.delete(timer)
    if (!timer.page?.isDead) timer.task()
  }
}

/** The web view's digests run on other threads, whose order no seed decides. */
export const digestInOrder = async (_: AlgorithmIdentifier, data: BufferSource) => {
  const bytes = ArrayBuffer.isView(data)
    ? new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
    : new Uint8Array(data)
  return new Uint8Array(createHash('sha256').update(bytes).digest()).buffer
}

/**
 * Phones that were away for long find the feed's beginning gone. After an accident nothing else could tell
 * them of it.
 */
export function forgetChanges(world: World) {
  if (world.isFromBackup) return
  const module = companyOf(world)
  module.latestSeq += 1
  module.changes = []
}

/**
 * A busy office changes other estimates more often than one of the phones saves. None of them may see these,
 * but each change takes a place in the feed.
 */
export function workElsewhere(world: World) {
  const module = companyOf(world)
  for (let count = 0; count < CHANGES_ELSEWHERE; count += 1) {
    module.latestSeq += 1
    const change = { seq: module.latestSeq, estimateId: 'elsewhere', kind: 'upsert' } as const
    module.changes.push({ ...change, revision: count + 2 })
  }
}

/** The disk broke, and the service goes on with a copy: it knows nothing of what came since. */
export function restoreService(world: World, backup: string) {
  const { service, count, chance } = world
  world.isFromBackup = true
  const { phoneSessions } = service.state
  // Photos that were deleted with their room or estimate before the restoring stay deleted by somebody.
  const served = new Set(servedPhotos(world).map(({ sha256 }) => sha256))
  restoreBackup(service, backup)
  if (chance(0.5)) service.state.phoneSessions = phoneSessions
  // A photo whose room has come back since the copy counts as held, too: the copy has it without that room.
  const held = new Set(heldPhotos(world))
  for (const file of world.files)
    if (served.has(file.sha256)) file.isUploaded = held.has(file.sha256)
  noteUploads(world)
  count('backups restored')
}

/** All photos that the service has, also those of deleted rooms. */
export const heldPhotos = ({ service }: World): string[] =>
  service.records
    .list('estimates')
    .flatMap(({ media }) => media.flatMap(({ photos }) => photos.map(({ sha256 }) => sha256)))

export interface ServedPhoto {
  sha256: string
  estimateId: string
  roomId: string
}

/** The photos that the service shows: those of deleted rooms wait there, unseen. */
export const servedPhotos = ({ service }: World): ServedPhoto[] =>
  service.records
    .list('estimates')
    .flatMap(({ id: estimateId, document, media }) =>
      media
        .filter(({ roomId }) => document.rooms.some((room) => room.id === roomId))
        .flatMap(({ roomId, photos }) =>
          photos.map(({ sha256 }) => ({ sha256, estimateId, roomId })),
        ),
    )

export function noteUploads(world: World) {
  const served = new Set(servedPhotos(world).map(({ sha256 }) => sha256))
  for (const file of world.files) file.isUploaded ||= served.has(file.sha256)
}

/** The position of the service's feed: it moves with every change of an estimate. */
export const lastChange = (world: World) => companyOf(world).latestSeq

export function accountOf({ service }: World, login: string): Account {
  const account = service.state.accounts.find(
    (entry) => entry.login === login && entry.moduleKey === DEMO_MODULE,
  )
  if (!account) throw new Error(`The demo company has no ${login}`)
  return account
}

/** Estimators see only what they have made themselves. */
export function maySee(world: World, login: string, createdBy: string | null): boolean {
  const { id, role, disabledAt } = accountOf(world, login)
  return !disabledAt && (role === 'owner' || createdBy === id)
}

function companyOf({ service }: World) {
  const module = service.state.modules.find(({ key }) => key === DEMO_MODULE)
  if (!module) throw new Error('The demo company is missing')
  return module
}

export const textsIn = (notes: unknown): string[] => String(notes ?? '').match(/\w+/g) ?? []
