/*
 * Checks when an order counts as complete and what a client gets to see of it. Each payload is
 * first normalised like a real estimate and then summed up with the real calculation, so the tests
 * cover the two steps together. The samples at the top are shared: one priced line, a sound room
 * that holds it, and a room with many faults that is left out of the estimate.
 */
import { expect, test } from 'vitest'
import * as estimateCalculation from '../estimate-calculation/index.ts'
import { buildRectangle } from '../measurement-plan/index.ts'
import { clientEstimateView, computeEstimateSummary } from './index.ts'
import { estimateWith, lineWith, normalise, roomWith } from './sample.ts'

/**
 * Throws when the sample is refused, so that a mistake in a payload shows up as such and not as a
 * strange total.
 */
function estimateOf(payload: Record<string, unknown>) {
  const { value } = normalise(estimateWith(payload))
  if (!value) throw new Error('The sample was refused.')
  return { ...value, summary: computeEstimateSummary(value, estimateCalculation) }
}

/**
 * The expected totals count on this line costing 1000 kopecks altogether.
 */
const line = lineWith({ id: 'sheet', unitPriceKopecks: 1000 })
const kitchen = roomWith({ id: 'kitchen', items: [line] })
/**
 * The side from (0, 0) to (900, 900) crosses the one from (900, 0) to (0, 900) at (450, 450),
 * which makes the contour invalid.
 */
const crossed = [
  { xMm: 0, yMm: 0 },
  { xMm: 900, yMm: 900 },
  { xMm: 900, yMm: 0 },
  { xMm: 0, yMm: 900 },
]
/**
 * Several things here would each keep a counted room's order incomplete: unconfirmed dimensions, a
 * crossed contour and a lamp without a price.
 */
const hopeless = roomWith({
  id: 'balcony',
  includeInEstimate: false,
  dimensionsConfirmed: false,
  measurement: { vertices: crossed },
  discount: { type: 'amount', kopecks: 1 },
  items: [lineWith({ id: 'lamp', unitPriceKopecks: null })],
})

test('a room that is left out neither costs anything nor keeps the order incomplete', () => {
  // The advance equals the total, the highest that still leaves a valid remainder, 0.
  const { summary } = estimateOf({ rooms: [kitchen, hopeless], advanceKopecks: 1000 })
  expect(summary).toMatchObject({
    totalKopecks: 1000,
    remainderKopecks: 0,
    isComplete: true,
    excludedRooms: ['balcony'],
    roomDiscountErrors: [],
    invalidMeasurementRooms: [],
  })
  // `toMatchObject` ignores the order of the fields, so the order of the first three is pinned
  // separately.
  expect(Object.keys(summary).slice(0, 3)).toEqual([
    'subtotalKopecks',
    'roomsDiscountKopecks',
    'discountKopecks',
  ])
})

// Each row brings one obstacle and names the fields that should reveal it. The tiny room has no
// list of its own, so its row shows that the contour itself is not reported as invalid.
test.each<[obstacle: string, payload: Record<string, unknown>, fields: object]>([
  ['no counted room', { rooms: [hopeless], commonItems: [line] }, { totalKopecks: 1000 }],
  [
    'a room without lines',
    { rooms: [kitchen, roomWith({ id: 'hall' })] },
    { roomsWithoutItems: ['hall'] },
  ],
  [
    'unconfirmed dimensions',
    { rooms: [{ ...kitchen, dimensionsConfirmed: false }] },
    { unconfirmedMeasurementRooms: ['kitchen'] },
  ],
  [
    'a room of 10 × 15 cm, typed in metres',
    {
      rooms: [
        { ...kitchen, measurement: { vertices: buildRectangle({ lengthMm: 100, widthMm: 150 }) } },
      ],
    },
    { invalidMeasurementRooms: [] },
  ],
  [
    'an invalid contour',
    { rooms: [{ ...kitchen, measurement: { vertices: crossed } }] },
    { invalidMeasurementRooms: ['kitchen'] },
  ],
  [
    'a refused room discount',
    { rooms: [{ ...kitchen, discount: { type: 'amount', kopecks: 1001 } }] },
    { roomDiscountErrors: [{ id: 'kitchen', error: expect.stringContaining('Скидка') }] },
  ],
  [
    'only free lines',
    { rooms: [{ ...kitchen, items: [lineWith({ unitPriceKopecks: 0 })] }] },
    { totalKopecks: 0, remainderError: null },
  ],
  [
    'an advance above the total',
    { rooms: [kitchen], advanceKopecks: 1001 },
    { remainderKopecks: null, remainderError: expect.stringContaining('Аванс') },
  ],
])('%s keeps the order incomplete', (_obstacle, payload, fields) => {
  expect(estimateOf(payload).summary).toMatchObject({ ...fields, isComplete: false })
})

test('a client sees no trace of the rooms that are left out', () => {
  const whole = estimateOf({ rooms: [kitchen] })
  // With nothing to hide the very same object comes back, not a copy.
  expect(clientEstimateView(whole)).toBe(whole)
  const view = clientEstimateView(estimateOf({ rooms: [hopeless, kitchen] }))
  expect(view.rooms.map(({ id }) => id)).toEqual(['kitchen'])
  // The hidden room may leave no mark on any field, so the summary has to equal that of an order
  // which never had it.
  expect(view.summary).toEqual(whole.summary)
})
