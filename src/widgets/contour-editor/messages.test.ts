/*
 * Builds rooms from known corners, lets evaluateMeasurement judge their readings and checks the
 * Russian sentence that describeEvalMessage makes of the result. Most cases concern the warning
 * about a weakly held shape: when it appears, which point it names and how large a shift it gives.
 * Some rooms have readings altered in the record after it is built, so that has to happen before
 * the evaluation. The last test covers how a small correction is worded.
 */
import { expect, test } from 'vitest'
import { evaluateMeasurement } from '../../core/contour-measurement/index.ts'
import {
  inCm,
  measuredRoom,
  pairsOf,
  type SampleRoom,
} from '../../core/contour-measurement/sample-rooms.ts'
import { describeEvalMessage } from './messages.ts'

/**
 * The fourth corner, D, lies 220 mm off the line between its neighbours in the first row and
 * exactly on it in the second, where the same slip moves it much further.
 */
const shakyPoints: [what: string, place: [x: number, y: number], shift: string][] = [
  ['a little off the line between its neighbours', [2500, 2780], 'точку D примерно на 5 см'],
  ['in the middle of a straight wall', [2500, 3000], 'точку D примерно на 20 см'],
]
for (const [what, place, shift] of shakyPoints)
  test(`how far a slip of the tape moves a point ${what}`, () => {
    // Diagonals are pairs of point numbers counted from 1. These two leave D held by nothing but
    // its two sides and the diagonal between C and E.
    const { points, record } = measuredRoom(
      [[0, 0], [5000, 0], [5000, 3000], place, [0, 3000]],
      [
        [1, 3],
        [3, 5],
      ],
    )
    const sketch = { points, closed: true, nextSeq: 6 }
    const room = { sketch, measurement: record, unit: 'cm' as const }
    expect(describeEvalMessage(evaluateMeasurement(points, true, record), room)).toContain(
      `ошибка рулетки в 5 мм может сдвинуть ${shift}.`,
    )
  })

/**
 * Matches a message without any warning sign, but not an empty one.
 */
const SILENT = /^[^⚠]+$/
/**
 * Each row adds at most one hold on the wall beside the bay: nothing, the diagonal from 5 to 7, or
 * the right angle at 6.
 */
const bays: [held: string, diagonals: [number, number][], rightAngles: number[], told: RegExp][] = [
  ['not at all', [], [1, 7, 8], /⚠.* сдвинуть точку E примерно на 22 см/],
  ['by a diagonal', [[5, 7]], [1, 7, 8], SILENT],
  ['by a right angle', [], [1, 6, 7, 8], SILENT],
]
test.each(bays)(
  'two readings 1 cm too long bend the wall beside a bay that is held %s',
  (_held, diagonals, rightAngles, told) => {
    const { points, record } = measuredRoom(
      [
        [0, 0],
        [700, 0],
        [1500, -800],
        [3900, -800],
        [4700, 0],
        [5400, 0],
        [5400, 4100],
        [0, 4100],
      ],
      [[2, 5], [3, 5], ...diagonals],
      rightAngles,
    )
    // Both readings end at p5: the side goes from 700 to 710 mm and the diagonal from 4000 to 4010
    // mm.
    for (const lengths of [record.edges, record.diagonals])
      for (const key of ['p5|p6', 'p2|p5']) if (lengths?.[key]) lengths[key].lengthMm += 10
    const sketch = { points, closed: true, nextSeq: 9 }
    const room = { sketch, measurement: record, unit: 'cm' as const }
    expect(describeEvalMessage(evaluateMeasurement(points, true, record), room)).toMatch(told)
  },
)

const BAY = '365,329 315,401 94,401 43,329 0,329 0,0 404,0 404,329'
const L_SHAPE = '248,73 122,73 122,388 0,388 0,0 248,0'
/**
 * The letter ranges follow the rooms: eight corners reach H, six reach F. Where a range starts at
 * B, the advice must not send the measurer to A.
 */
const doubts: [what: string, room: SampleRoom, told: RegExp][] = [
  [
    'just as many numbers as it needs',
    measuredRoom(inCm(BAY), pairsOf('3,6'), [5, 6, 7, 8]),
    /⚠ Проверить форму нечем: добавьте ещё одну диагональ к точке [A-H]\.$/,
  ],
  [
    'one more, though it was measured from a short slanted wall',
    measuredRoom(inCm(BAY), pairsOf('3,6 2,5'), [5, 6, 7, 8]),
    SILENT,
  ],
  [
    'the numbers of another room, too',
    measuredRoom(inCm(L_SHAPE), [], [2, 3, 5]),
    /⚠.* сдвинуть точку [A-F] примерно на \d\d см/,
  ],
  [
    'no number to spare, and only diagonals through walls left at A',
    measuredRoom(inCm(L_SHAPE), pairsOf('1,5 3,6'), [3]),
    /⚠ Проверить форму нечем: добавьте ещё одну диагональ к точке [B-F]\.$/,
  ],
  [
    'an unsure corner A, but only diagonals through walls left there',
    measuredRoom(inCm(L_SHAPE), pairsOf('1,5 2,4 2,5 3,5'), [3]),
    /⚠.* сдвинуть точку A .* диагональ к точке [B-F] /,
  ],
]
test.each(doubts)('what is told of a room that has %s', (_, { points, record }, told) => {
  const room = {
    sketch: { points, closed: true, nextSeq: 9 },
    measurement: record,
    unit: 'cm' as const,
  }
  expect(describeEvalMessage(evaluateMeasurement(points, true, record), room)).toMatch(told)
})

test('a correction that two decimals would hide is told to the millimetre', () => {
  const corners: [number, number][] = [
    [0, 0],
    [4196, 0],
    [4196, 3000],
    [0, 3000],
  ]
  const { points, record } = measuredRoom(corners, [], 'all')
  // The opposite side is 4196 mm, so this reading is 16 mm too long. The fit meets halfway at
  // 4204, which in metres with two decimals looks the same as 4196.
  record.edges['p3|p4'] = { lengthMm: 4212, source: 'measured' }
  const room = {
    sketch: { points, closed: true, nextSeq: 5 },
    measurement: record,
    unit: 'm' as const,
  }
  expect(describeEvalMessage(evaluateMeasurement(points, true, record), room)).toContain(
    'сторона AB 4,196 м → 4,204 м; сторона CD 4,21 м → 4,20 м.',
  )
})
