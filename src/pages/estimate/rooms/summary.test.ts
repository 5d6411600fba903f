/*
 * Compares the page's own recount of an estimate with the shared summary function, and checks that
 * the texts on the cards, in the heading and on the scheme follow from the same measurements.
 * Rooms come from the sample helpers. The later tests change a contour, a cut-out or an opening by
 * hand and then call the revalidation themselves, because the stored verdicts do not follow such a
 * change on their own. The page state is shared by the module, so it is emptied at the end.
 */
import { afterAll, expect, test } from 'vitest'
import * as estimateCalculation from '../../../core/estimate-calculation/index.ts'
import { computeEstimateSummary } from '../../../core/estimate-model/index.ts'
import type { EstimateItem } from '../../../core/estimate-model/types.ts'
import { emptyDraft } from '../facts.ts'
import { state } from '../state.ts'
import { roomPreviewText, roomsPreviewText } from './figures.ts'
import { newRoom, pipe, rectangle, roomOf } from './sample-room.ts'
import { schemeHeader, schemePanelHtml } from './scheme.ts'
import { revalidateMeasurement } from './shape/verdicts.ts'
import { computeLocalSummary } from './summary.ts'

afterAll(() => void Object.assign(state, { draft: null, localSummary: null }))

/**
 * One square metre costs 1000 ₽ here. The id is made of the quantity, so two sheets of equal
 * quantity would share an id.
 */
const sheet = (quantity: number): EstimateItem => ({
  id: `sheet-${quantity}`,
  priceItemId: null,
  label: 'Полотно',
  unit: 'м²',
  notes: '',
  quantity,
  quantitySource: 'manual',
  unitPriceKopecks: 100_000,
})

test('the page counts as the service does, and takes the advance from the document', () => {
  const kitchen = roomOf(rectangle(5000, 2500), {
    id: 'kitchen',
    items: [sheet(12.5)],
    discount: { type: 'percent', percent: 10 },
  })
  const draft = { ...emptyDraft(), rooms: [kitchen, newRoom()], advanceKopecks: 500_000 }
  state.draft = draft
  state.localSummary = computeLocalSummary(draft)
  const { advanceKopecks, ...summary } = computeEstimateSummary(draft, estimateCalculation)
  expect(state.localSummary).toEqual(summary)
  expect(advanceKopecks).toBe(500_000)
  // 12.5 m² × 100,000 kopecks is 1,250,000; less 10 % that leaves 1,125,000, and less the advance
  // 625,000. The new room adds nothing.
  expect(summary).toMatchObject({ totalKopecks: 1_125_000, remainderKopecks: 625_000 })

  expect(roomPreviewText(kitchen)).toBe('12,50 м² · 1 позиция · 11\u00A0250 ₽ · со скидкой')
  expect(roomPreviewText({ ...newRoom(), includeInEstimate: false })).toBe(
    'размеры не введены · 0 позиций · 0 ₽ · черновик · не в смете',
  )
})

test('an area reads the same on the card, on the plan and in the line that is billed by it', () => {
  const room = roomOf(rectangle(2010, 1500)) // 3.015 m²; the machine's number lies just below
  const { calculated } = room.measurement
  const billed = estimateCalculation.deriveLinkedQuantity({ quantitySource: 'area', calculated })
  // Cutting the raw number to two digits would give 3.01, so the bill and both texts have to round
  // alike.
  expect(billed).toBe(3.02)
  expect(roomPreviewText(room)).toContain('3,02 м²')
  expect(schemeHeader(room)).toContain('3.02 м²')
})

test('the heading counts every room, but the sizes of measured ones only', () => {
  expect(roomsPreviewText([])).toBe('')
  // Being left out of the estimate does not take a room out of the heading. The perimeter is 2 ×
  // (5 + 2.5) = 15 m, and the start sizes of the new room are not added.
  const measured = roomOf(rectangle(5000, 2500), { includeInEstimate: false })
  expect(roomsPreviewText([measured, newRoom()])).toBe('2 шт. · 12,50 м² · 15,00 м периметр')
})

test('with its last cut-out a room loses the verdict on it', () => {
  const room = roomOf(rectangle(3000, 3000), { cutouts: [pipe({ xMm: 9000 })] })
  expect(room.measurement).toMatchObject({ cutoutsStatus: 'cutout_outside', calculated: null })
  // An empty list counts as no cut-outs: revalidation drops the key along with the old verdict,
  // then measures the full 3 × 3 m.
  room.measurement.cutouts = []
  revalidateMeasurement(room)
  expect(room.measurement).not.toHaveProperty('cutouts')
  expect(room.measurement).not.toHaveProperty('cutoutsStatus')
  expect(room.measurement.calculated?.areaMm2).toBe(9_000_000)
})

test('features that no longer fit are kept, and the scheme says so', () => {
  const door = {
    id: 'door',
    type: 'door' as const,
    wallId: 'A',
    offsetMm: 100,
    widthMm: 900,
    heightMm: 2000,
    sillMm: 0,
    origin: 'manual' as const,
    confirmed: true,
  }
  const room = roomOf(rectangle(3000, 3000), { openings: [door] })
  expect(room.featuresValidation).toEqual({ status: 'ok', error: null })
  // The door ends 100 + 900 = 1000 mm along its wall, which fits 3000 mm but not 800 mm.
  room.measurement.vertices = rectangle(800, 3000)
  revalidateMeasurement(room)
  expect(room.featuresValidation?.status).toBe('invalid')
  expect(room.openings).toEqual([door])
  expect(schemePanelHtml(room)).toContain('data-features-warning')
  // Without any features there is nothing to judge, so the verdict goes too instead of staying
  // invalid.
  delete room.openings
  revalidateMeasurement(room)
  expect(room).not.toHaveProperty('featuresValidation')
})
