// The service runs the normaliser on whatever it is sent. One broken field at a time, anywhere in a
// full estimate, must give one sentence or a clean document.

import { expect, test } from 'vitest'
import * as estimateCalculation from '../estimate-calculation/index.ts'
import * as measurementPlan from '../measurement-plan/index.ts'
import * as roomSpec from '../room-spec/index.ts'
import { computeEstimateSummary, unnamedItemError } from './index.ts'
import { estimateWith, lineWith, normalise, roomWith, sketchedRoomWith } from './sample.ts'

const ROUNDS = 1000

/**
 * Kept as text so that each round can parse a fresh copy and damage it. One room is built from a
 * sketch and the other from a circular contour with a cut-out, an opening and an obstacle, so
 * damage can land in either kind of room.
 */
const full = JSON.stringify(
  estimateWith({
    currency: 'KZT',
    rooms: [
      sketchedRoomWith({
        id: 'hall',
        production: { canvasWidthCm: 320, mount: 'clip', seamEdgeId: 'p2' },
        items: [lineWith({ id: 'sheet', quantitySource: 'area' })],
      }),
      roomWith({
        id: 'tower',
        measurement: {
          mode: 'contour',
          vertices: measurementPlan.buildCircle({ diameterMm: 3000 }),
          heightMm: 2700,
          cutouts: [{ id: 'c1', shape: 'circle', xMm: 1500, yMm: 0, widthMm: 200, heightMm: 200 }],
        },
        ceilingZones: [],
        openings: [
          {
            id: 'o1',
            type: 'window',
            wallId: 'A',
            offsetMm: 10,
            widthMm: 90,
            heightMm: 90,
            sillMm: 9,
          },
        ],
        obstacles: [
          {
            id: 'b1',
            type: 'box',
            attach: 'floor',
            xMm: 1500,
            yMm: 0,
            widthMm: 300,
            depthMm: 300,
            heightMm: 900,
            rotationDeg: 0,
          },
        ],
        discount: { type: 'percent', percent: 5 },
        items: [lineWith({ id: 'lamp', notes: 'у окна' })],
      }),
    ],
    commonItems: [lineWith({ id: 'delivery' })],
    discount: { type: 'amount', kopecks: 5 },
    advanceKopecks: 10,
    notes: 'Позвонить',
  }),
)

/**
 * Written as JSON texts because parsing yields values in the way a request would: 1e999 becomes
 * Infinity, and "__proto__" becomes an ordinary own field. The long text and the deeply nested
 * list test size and recursion.
 */
const hostileValues = [
  'null',
  'true',
  'false',
  '0',
  '-1',
  '-0',
  '0.5',
  '1e999',
  '1e21',
  '5e-324',
  '""',
  '" "',
  '"12 "',
  '"out"',
  '"__proto__"',
  '"constructor"',
  '"\\ud83d"',
  JSON.stringify('я '.repeat(100_000)),
  '[]',
  '[null]',
  '[[7]]',
  '[1, 2]',
  `${'['.repeat(20_000)}${']'.repeat(20_000)}`,
  '{}',
  '{"toString": 1, "valueOf": 1}',
  '{"__proto__": {"id": "x"}, "constructor": 1, "length": 3}',
]

const hostileKeys = ['__proto__', 'constructor', 'toString', 'p1|__proto__', 'k'.repeat(10_000)]

/** The same numbers in every run. */
function randomSource(seed: number) {
  // The product stays below about 1.04e14, well within exact integers, so the sequence is the same
  // on any engine. Seed 20 gives 965420 first. A seed of 0 would stay 0 for ever.
  let state = seed
  return (limit: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % limit
  }
}

type Holder = Record<string, unknown>

/**
 * Collects the value itself and each object or list nested in it, depth first. Plain values
 * contribute nothing, so whatever is picked from the result can have a field changed.
 */
function holdersWithin(value: unknown): Holder[] {
  if (typeof value !== 'object' || value === null) return []
  return [value as Holder, ...Object.values(value).flatMap(holdersWithin)]
}

function damaged(random: (limit: number) => number) {
  const payload = JSON.parse(full)
  const holders = holdersWithin(payload)
  const holder = holders[random(holders.length)] as Holder
  // About one pick in six aims at a hostile key instead of an existing one. Lists are left out of
  // this and are damaged at their own indexes.
  const keys = random(6) === 0 && !Array.isArray(holder) ? hostileKeys : Object.keys(holder)
  // An empty holder makes the limit 0, the remainder NaN and the lookup undefined, so the key
  // becomes 'x'.
  const key = keys[random(keys.length)] ?? 'x'
  // The extra 1 allows an index just past the end, whose undefined text stands for removing the
  // field.
  const text = hostileValues[random(hostileValues.length + 1)]
  // Splicing closes the gap, as a shorter list from JSON would; delete would leave a hole that
  // JSON cannot express.
  if (text === undefined && Array.isArray(holder)) holder.splice(Number(key), 1)
  else if (text === undefined) delete holder[key]
  // A parsed payload holds "__proto__" as an ordinary field, which an assignment cannot make.
  else Object.defineProperty(holder, key, { value: JSON.parse(text), enumerable: true })
  holders.forEach(Object.freeze) // the normaliser must leave its input alone
  // Shortened because keys and values can run to thousands of characters. A removed field shows as
  // undefined.
  return { payload, change: `${key.slice(0, 40)} = ${text?.slice(0, 60)}` }
}

test('one broken field gives one sentence or a document that stays as it is', () => {
  const random = randomSource(20)
  const outcomes = { refused: 0, stored: 0 }
  for (let round = 0; round < ROUNDS; round += 1) {
    const { payload, change } = damaged(random)
    // The result is not compared: this call only has to get through the damaged draft without
    // throwing.
    unnamedItemError(payload)
    const { value, error } = normalise(payload, roomSpec)
    if (error !== undefined) {
      outcomes.refused += 1
      // Asks for a single line of 10 to 600 characters with at least one lower-case Russian
      // letter, which rules out a raw English exception text.
      expect(error, change).toMatch(/^(?=.*[а-я]).{10,600}$/)
      continue
    }
    outcomes.stored += 1
    // Normalising a stored document again must change nothing, ids included. Otherwise each save
    // would alter the estimate.
    expect(normalise(value, roomSpec).value, change).toEqual(value)
    const { totalKopecks } = computeEstimateSummary(value, estimateCalculation)
    // Rules out NaN, fractions and sums too large to be exact.
    expect(Number.isSafeInteger(totalKopecks), change).toBe(true)
  }
  // More than 100 of the 1000 rounds must end each way, so a normaliser that refused or accepted
  // everything would fail.
  expect(outcomes.refused).toBeGreaterThan(ROUNDS / 10)
  expect(outcomes.stored).toBeGreaterThan(ROUNDS / 10)
})
