/*
 * Runs a room of 4 by 3 m and a round hole through the geometry verdict, then through the validity
 * check and the summary built on the same figures. The verdict tests compare strictly, so a key
 * that is present but undefined would fail them. Pure functions work on shared fixtures here: a
 * variant is made by copying, and the tests depend on no order.
 */
import { expect, test } from 'vitest'
import { buildRectangle } from './contour.ts'
import { evaluateMeasurementGeometry, isMeasurementValid } from './evaluation.ts'
import { measurementSummary } from './figures.ts'
import type { ContourVertex, Cutout } from './types.ts'

const rectangle = buildRectangle({ lengthMm: 4000, widthMm: 3000 })
const pipe: Cutout = {
  id: 'c',
  shape: 'circle',
  label: '',
  xMm: 2000,
  yMm: 1500,
  widthMm: 200,
  heightMm: 200,
}

// A value that is no array counts as no holes at all. The two hole fields must then be missing,
// not null.
test('a room without holes carries no word about holes', () => {
  for (const none of [undefined, [], 'нет'])
    expect(evaluateMeasurementGeometry(rectangle, none)).toStrictEqual({
      validationStatus: 'ok',
      validationError: null,
      calculated: { areaMm2: 12e6, perimeterMm: 14000, arcLengthMm: 0, cornerCount: 4 },
    })
})

test('a hole takes its area and leaves the perimeter', () => {
  const { calculated, ...verdict } = evaluateMeasurementGeometry(rectangle, [pipe])
  expect(verdict).toStrictEqual({
    validationStatus: 'ok',
    validationError: null,
    cutoutsStatus: 'ok',
    cutoutsError: null,
  })
  // The radius is 100 mm, so the hole takes π × 100² = 31415.93 mm² from 12,000,000 and has an
  // edge of 2π × 100 = 628.32 mm, reported apart from the walls.
  expect(calculated).toStrictEqual({
    areaMm2: expect.closeTo(11968584.07, 2),
    perimeterMm: 14000,
    arcLengthMm: 0,
    cornerCount: 4,
    grossAreaMm2: 12e6,
    cutoutAreaMm2: expect.closeTo(31415.93, 2),
    cutoutPerimeterMm: expect.closeTo(628.32, 2),
    cutoutCount: 1,
  })
})

test('a fault in the contour or in a hole leaves no figures', () => {
  // In this order the sides from 0 to 2 and from 1 to 3 are the rectangle's diagonals, which cross
  // in the middle.
  const crossed = [0, 2, 1, 3].map((index) => rectangle[index]) as ContourVertex[]
  expect(evaluateMeasurementGeometry(crossed, [pipe])).toStrictEqual({
    validationStatus: 'self_intersecting',
    validationError: 'Контур пересекает сам себя.',
    cutoutsStatus: 'contour_invalid',
    cutoutsError: 'Вырезы не проверены: сначала исправьте контур.',
    calculated: null,
  })
  // Centred on the wall at x = 0, half of the circle lies outside. The contour stays valid, yet
  // the figures go as well.
  const throughWall = evaluateMeasurementGeometry(rectangle, [{ ...pipe, xMm: 0 }])
  expect(throughWall).toMatchObject({
    validationStatus: 'ok',
    cutoutsStatus: 'cutout_outside',
    calculated: null,
  })
  expect(isMeasurementValid(throughWall)).toBe(false)
})

test('a stored measurement counts as valid by both of its verdicts', () => {
  // Without holes no verdict on them is stored, so an empty value counts as valid.
  for (const cutoutsStatus of [undefined, null, '', 'ok'])
    expect(isMeasurementValid({ validationStatus: 'ok', cutoutsStatus })).toBe(true)
  expect(isMeasurementValid({ validationStatus: 'ok', cutoutsStatus: 'contour_invalid' })).toBe(
    false,
  )
  expect(isMeasurementValid({ validationStatus: 'degenerate_area' })).toBe(false)
  expect(isMeasurementValid(null)).toBe(false)
})

test('the summary shows metres with two decimals', () => {
  expect(measurementSummary(rectangle, [pipe])).toMatchObject({
    areaM2Display: 11.97,
    perimeterM: 14,
    perimeterMDisplay: 14,
    arcLengthMDisplay: 0,
  })
  // Seven exact values and three for display; the four hole fields appear only when there is a
  // hole.
  expect(Object.keys(measurementSummary(rectangle))).toHaveLength(10)
  // 17.775 m² are billed as 17.78, though their product with 100 is a hair below a half.
  const room = buildRectangle({ lengthMm: 4500, widthMm: 3950 })
  expect(measurementSummary(room).areaM2Display).toBe(17.78)
})
