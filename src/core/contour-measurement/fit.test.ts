/*
 * Holds the fast fit and suspect search against plain versions of the same calculation, then
 * checks when a fit's answer replaces the one the caller already had. Both fits start from the
 * same true corners and get the same constraints, so a difference comes from the calculation
 * alone.
 */
import { expect, test } from 'vitest'
import { collectFitConstraints } from './constraints.ts'
import { fitMeasurement } from './fit.ts'
import { leastSquaresFit } from './least-squares.ts'
import { plainLeastSquaresFit, plainSuspectSearch } from './plain-fit.ts'
import { setEdgeLength } from './record.ts'
import { measuredRoom, randomRoom } from './sample-rooms.ts'
import { findSuspectMeasurement, fitLimitMm, fitWithinLimits } from './suspects.ts'
import type { MeasurementEvaluation } from './types.ts'

test('a length may be corrected by 1 %, but by 3 to 10 cm at most', () => {
  // One per cent of 2000 is 20, raised to 30; of 5000 it is 50, kept; of 20,000 it is 200, cut to
  // 100.
  expect([2000, 5000, 20_000].map(fitLimitMm)).toEqual([30, 50, 100])
})

test('the fast fit and suspect search answer as the plain ones do', () => {
  const seen = { free: 0, fitted: 0, named: 0, unclear: 0 }
  for (let seed = 1; seed <= 120; seed++) {
    const { points, record, corners } = randomRoom(seed, {
      corners: 4 + 2 * (seed % 3),
      isSquare: seed % 2 === 0,
      spareDiagonals: seed % 4,
      tapeErrorMm: 5,
      blunderMm: [0, 60, 300, -500, 900][seed % 5] ?? 0,
    })
    const all = collectFitConstraints(points, record)
    // Sides come first in the list, so every seventh room loses its first side. This lets some
    // rooms stay movable.
    const constraints = seed % 7 === 0 ? all.slice(1) : all
    const fast = leastSquaresFit(corners, constraints)
    const plain = plainLeastSquaresFit(corners, constraints)
    // The seed is compared along with the result so that a failure names the room.
    expect([seed, fast.rigid]).toEqual([seed, plain.rigid])
    if (!fast.rigid) seen.free++
    else if (fitWithinLimits(plain, constraints)) {
      seen.fitted++
      // The ratio is compared, not the difference, so the tolerance is relative to the size of the
      // sensitivity.
      expect(fast.sensitivity / plain.sensitivity).toBeCloseTo(1, 3)
      for (const [index, { x, y }] of fast.points.entries()) {
        expect(x).toBeCloseTo(plain.points[index]?.x ?? Number.NaN, 2)
        expect(y).toBeCloseTo(plain.points[index]?.y ?? Number.NaN, 2)
      }
    } else {
      const suspect = findSuspectMeasurement(constraints, fast)
      const expected = plainSuspectSearch(constraints, plain)
      // When neither search names a number, both keys are undefined and count as agreement.
      expect([seed, suspect?.constraint.key]).toEqual([seed, expected?.constraint.key])
      if (suspect) seen.named++
      else seen.unclear++
    }
  }
  // The rooms have to bring every kind of answer, or the comparison shows nothing.
  expect(Math.min(...Object.values(seen))).toBeGreaterThan(2)
})

const searches: [spareDiagonals: number, isNamed: boolean][] = [
  [40, true],
  [600, false], // Nobody measures so many diagonals, and the search would take seconds.
]
test.each(searches)(
  'a wrong number beside %i diagonals is looked for: %s',
  (spareDiagonals, isNamed) => {
    const wishes = { corners: 40, isSquare: false, spareDiagonals, blunderMm: 900 }
    const { points, record, corners } = randomRoom(1, wishes)
    const constraints = collectFitConstraints(points, record)
    const fit = leastSquaresFit(corners, constraints)
    expect(findSuspectMeasurement(constraints, fit) !== null).toBe(isNamed)
  },
)

const fallback: MeasurementEvaluation = { status: 'needs-diagonals', message: 'Мало размеров.' }

test('the fallback stands unless the fit knows better', () => {
  const { points, record, corners } = measuredRoom(
    [
      [0, 0],
      [3000, 0],
      [3000, 2000],
      [0, 2000],
    ],
    [],
    'all',
  )
  // Without right angles the four sides give four equations, while a shape of four corners needs 2
  // × 4 − 3 = 5.
  const free = { ...record, angles: {} }
  // Opposite walls now differ by 200 mm, far more than corrections of some 30 mm each can close.
  const wrong = setEdgeLength(record, 'p1', 'p2', 3200)
  const lost = corners.map((corner) => ({ ...corner, x: Number.NaN }))
  expect(fitMeasurement(points, free, corners, fallback)).toBe(fallback)
  expect(fitMeasurement(points, record, lost, fallback)).toBe(fallback)
  expect(fitMeasurement(points, record, corners, fallback).message).toBe('Форма рассчитана.')
  expect(fitMeasurement(points, wrong, corners, fallback)).toEqual({
    status: 'conflict',
    conflictKind: 'fit',
    message:
      'Размеры не сходятся даже с поправками — ошибка больше, чем погрешность рулетки. Перемерьте стороны и диагонали.',
  })
  // A fallback that is already a conflict is kept, whereas the milder one above gave way to the
  // fit's own conflict.
  const closure: MeasurementEvaluation = { status: 'conflict', message: 'Не сходятся.' }
  expect(fitMeasurement(points, wrong, corners, closure)).toBe(closure)
})
