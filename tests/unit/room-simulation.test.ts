// Rooms are measured, measured again, and get the steps, niches and cut corners that they truly have. What stands in
// them stays as far from its walls as it was measured, or somebody is asked to look at it.
//
// SIMULATION_ROOMS=3000 plays more rooms than every run does, and shows the figures; SIMULATION_SEED=7 begins with
// another.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { seededRandom } from '../../src/core/contour-measurement/sample-rooms.ts'
import { emptyDraft } from '../../src/pages/estimate/facts.ts'
import { newRoom, rectangle, roomOf } from '../../src/pages/estimate/rooms/sample-room.ts'
import { forgetEnteredContour } from '../../src/pages/estimate/rooms/shape/size-entry.ts'
import { state } from '../../src/pages/estimate/state.ts'
import { hideNotice, mountNotices } from '../../src/widgets/notices.ts'
import { leaveAsFound } from '../state-as-found.ts'
import { ACTS, between, draw, Impossible, pick, type World } from './room-simulation/acts.ts'
import { hasRoomFor, isInPlace, put, type Thing, wallAt } from './room-simulation/things.ts'

const { SIMULATION_ROOMS, SIMULATION_SEED } = process.env
/**
 * Unless set otherwise, each of the two cases plays seeds 301 to 360 with up to five acts in a
 * room, so at most 300 acts.
 */
const ROOMS = Number(SIMULATION_ROOMS ?? 60)
const FIRST_SEED = Number(SIMULATION_SEED ?? 301)
const ACTS_IN_ROOM = 5

const PIPE = { shape: 'circle', widthMm: 100, heightMm: 100 } as const
const COLUMN = { shape: 'rect', widthMm: 400, heightMm: 250 } as const
/**
 * The places of a level are the corner points of its outline, so its form has no size.
 */
const POINT = { shape: 'circle', widthMm: 0, heightMm: 0 } as const

leaveAsFound(state)

/** What the page shows above its foot. */
const notices = new Set<unknown>()

beforeEach(() => {
  const createElement = () => {
    const element = Object.assign(new EventTarget(), {
      dataset: {},
      append() {},
      remove: () => notices.delete(element),
    })
    return element
  }
  vi.stubGlobal('document', { getElementById: () => ({}), createElement })
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('confirm', () => true)
  vi.stubGlobal(
    'MutationObserver',
    class {
      observe() {}
    },
  )
  // Nothing here moves these timers on, so a notice meant to vanish after a while stays until it
  // is hidden, and `judge` can still read it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Together with `remove` above, this keeps `notices` equal to what the stack would show.
  const stack: Partial<HTMLElement> = { prepend: (notice) => notices.add(notice) }
  mountNotices(stack as HTMLElement)
})
afterEach(() => {
  // Hidden while the fake timers and stubbed globals that it was made with are still in place;
  // they are given back afterwards.
  hideNotice()
  mountNotices(undefined as unknown as HTMLElement)
  vi.useRealTimers()
  vi.unstubAllGlobals()
  state.roomUndo.clear()
})

test.each([
  ['read rightly', 0],
  ['misread now and then', 0.15],
])('what stands in a room stays there, or somebody is asked: lengths are %s', (what, slips) => {
  const tally: Tally = { figures: {}, verdicts: 0, silent: [], acts: 0, inVain: 0 }
  for (let seed = FIRST_SEED; seed < FIRST_SEED + ROOMS; seed += 1) playRoom(seed, slips, tally)
  const { figures, verdicts, silent, acts, inVain } = tally
  if (SIMULATION_ROOMS) {
    console.log(
      `${what}: right / asked about / silently wrong; ${acts} acts, ${inVain} asked in vain`,
    )
    console.table(figures)
  }
  // A drawing that takes back other shapes, or a length that is wrong as well, may leave no sure sign of a wall.
  expect(silent.length, silent.join('\n')).toBeLessThan(verdicts / 500)
  // Who is asked each time looks no more.
  expect(inVain).toBeLessThan(acts / 20)
})

interface Tally {
  /**
   * By act, or "all", and then by kind of thing. Each cell is a text of three counts: right /
   * asked about / silently wrong.
   */
  figures: Record<string, Record<string, string>>
  /**
   * One for each thing that could be judged after an act. Fewer than one in 500 may be silently
   * wrong: of 2000 verdicts, three pass and four fail.
   */
  verdicts: number
  silent: string[]
  acts: number
  /**
   * Acts after which somebody was asked though no judged thing was out of place. Of 300 acts, 14
   * may be so, 15 may not.
   */
  inVain: number
}

function playRoom(seed: number, slips: number, tally: Tally) {
  const world = createWorld(seed, slips)
  const { room, random, former } = world
  const done: string[] = []
  for (let turn = 0; turn < ACTS_IN_ROOM; turn += 1) {
    const act = pick(random, Object.keys(ACTS))
    // Read before the act, which may give the world other corners.
    const { corners } = world
    // Clears the question of the previous act, so that `judge` reads just what this one caused.
    hideNotice()
    try {
      ACTS[act]?.(world)
    } catch (error) {
      // An act that this room does not allow still uses up its turn, but is neither listed nor
      // judged.
      if (error instanceof Impossible) continue
      throw error
    }
    const last = state.roomUndo.get(room.id)?.at(-1)
    // Ties the newest undo step to the corners that were true before the act. A step noted earlier
    // keeps its corners, since after an undo an older step is on top again.
    if (last && !former.has(last)) former.set(last, corners)
    done.push(act)
    judge(world, done, `room ${seed}`, tally)
  }
}

function judge({ room, corners, things }: World, done: string[], name: string, tally: Tally) {
  const texts = [...notices].map((notice) => (notice as HTMLElement).textContent)
  // The question is known by these words alone. If the page words its notice otherwise, things
  // that were asked about count as silently wrong.
  const isAsked = texts.some((text) => text?.includes('Проверьте вырезы'))
  const act = done.at(-1) ?? ''
  let wrong = 0
  for (const thing of things) {
    const { kind } = thing
    const isRight = isInPlace(room, corners, thing)
    // Null is no verdict, so the thing enters neither the figures nor the limits.
    if (isRight === null) continue
    // The card shows that no wall is chosen for the seam.
    const isSeen = isAsked || (kind === 'seam' && !room.production?.seamEdgeId)
    const column = isRight ? 0 : isSeen ? 1 : 2
    for (const row of [act, 'all']) {
      tally.figures[row] ??= {}
      // With "4 / 1 / 0" and column 1, the cell becomes "4 / 2 / 0".
      const counts = (tally.figures[row][kind] ?? '0 / 0 / 0').split(' / ').map(Number)
      tally.figures[row][kind] = counts.map((n, at) => n + Number(at === column)).join(' / ')
    }
    tally.verdicts += 1
    if (isRight) continue
    wrong += 1
    if (!isSeen) tally.silent.push(`${name}, ${thing.id}: ${done.join(', ')}`)
    // Puts the thing back where it truly stands, so that one mistake is not counted again after
    // each later act.
    put(room, corners, thing)
  }
  tally.acts += 1
  if (isAsked && wrong === 0) tally.inVain += 1
}

/** A rectangle, drawn or typed, with pipes, columns, a lower ceiling and a seam. */
function createWorld(seed: number, slips: number): World {
  // Every choice in the room draws from this one sequence, so a seed replays the same room. One
  // more draw anywhere changes what follows it.
  const random = seededRandom(seed)
  const corners = rectangle(between(random, 3000, 7000), between(random, 2500, 5000))
  const isDrawn = random() < 0.5
  const room = isDrawn ? newRoom() : roomOf(corners)
  const world: World = {
    random,
    slips,
    room,
    corners,
    things: [],
    drawn: new WeakMap(),
    former: new WeakMap(),
  }
  forgetEnteredContour(room.id)
  state.draft = { ...emptyDraft(), rooms: [room] }
  if (isDrawn) draw(world, corners)
  // Comes after `draw`, so that no act can undo the drawing of the room itself.
  state.roomUndo.clear()
  for (const kind of ['pipe', 'pipe', 'pipe', 'column', 'column', 'level', 'seam'] as const) {
    const thing = createThing(world, kind)
    // A thing that does not fit is left out and not tried again, so a room may hold fewer than
    // seven.
    if (!hasRoomFor([thing], corners)) continue
    world.things.push(thing)
    put(room, world.corners, thing)
  }
  return world
}

function createThing({ random, corners, things }: World, kind: Thing['kind']): Thing {
  // The number grows only when a thing is taken in, so a rejected one leaves its number to the
  // next and ids stay unique.
  const id = `${kind} ${things.length}`
  const wall = Math.floor(random() * corners.length)
  // Steps 3, 0 and 1 give the previous, the own and the next of four walls: for wall 0 these are
  // 3, 0 and 1.
  const [before, own, after] = [3, 0, 1].map((step) => wallAt(corners, (wall + step) % 4))
  if (!before || !own || !after) throw new Error('The room lacks a wall')
  if (kind === 'level') {
    const depthMm = between(random, 400, 900)
    const fromMm = random() < 0.5 ? 0 : between(random, 300, 700)
    // From wall to wall, or to somewhere before the next one.
    const [end, endMm] = random() < 0.3 ? [after, 0] : [before, between(random, 1200, 1800)]
    // Goes round the outline: two corners on the own wall, then two at `depthMm` from it. Measured
    // from the same wall, the near side lies at 700 mm at most and the far one at 1200 or more, so
    // the sides never cross.
    const places: Thing['places'] = [
      { walls: [own, before], distancesMm: [0, fromMm] },
      { walls: [own, end], distancesMm: [0, endMm] },
      { walls: [own, end], distancesMm: [depthMm, endMm] },
      { walls: [own, before], distancesMm: [depthMm, fromMm] },
    ]
    return { kind, id, places, form: POINT }
  }
  // Only a column may touch its wall, in about six cases of ten. Pipes and seams keep at least 50
  // mm away, and a seam takes the form of a pipe below.
  const isAtWall = kind === 'column' && random() < 0.6
  const distancesMm = [isAtWall ? 0 : between(random, 50, 1000), between(random, 50, 1200)] as const
  const places = [{ walls: [own, pick(random, [before, after])], distancesMm } as const]
  const form = kind === 'column' ? COLUMN : PIPE
  return { kind, id, places, form }
}
