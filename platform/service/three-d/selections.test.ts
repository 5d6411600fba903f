/*
 * Checks which sentences a company gets about a client's choice, and which choices a release keeps
 * as more come in. Both tests put choices in with `withSelection`, starting from one shared
 * release; it answers a copy each time, so neither test alters what the other starts from. The
 * times are in UTC while days are counted in Moscow, which decides some of the results.
 */
import { expect, test } from 'vitest'
import type { CatalogPlacement, CeilingDesign } from '../../../src/core/design-commands/types.ts'
import type { ReleaseSelection, ThreeDReleaseRecord } from '../state.ts'
import { selectionsOf, withSelection } from './releases.ts'
import { publicSelections } from './selections.ts'

const project = { temperature: 3000, items: [] as object[] } as CeilingDesign
/**
 * The mirror stands first, and models are named in this order, not in the order they were placed.
 */
const emptyRelease = {
  variants: [{ design: project }],
  placementCatalog: [
    { id: 'mirror', name: 'Зеркало, круглое' },
    { id: 'plant', name: 'Растение' },
  ],
} as ThreeDReleaseRecord
const chosen = (design: object, createdAt = '2026-12-30T08:00:00Z') =>
  ({ variantId: 'v', design, createdAt, warnings: [] as object[] }) as ReleaseSelection

const line = (length: number) => ({ type: 'line', length })
/**
 * One number sets all three scales, and a separate `y` makes the sentence list all of them: 1.5
 * and 2 give 1,5 × 2 × 1,5.
 */
const model = (modelId: string, x = 1, y = x) =>
  ({ modelId, scale: { x, y, z: x } }) as CatalogPlacement
const told: [design: object, reasons: string[]][] = [
  [project, []],
  [{ ...project, temperature: 4500 }, ['Клиент выбрал свет 4500 К.']],
  [{ ...project, items: [line(4), line(3.6)] }, ['Длина света: 4 + 3,6 м.']],
  [{ ...project, items: [{ type: 'spot' }], windowCovering: 'none' }, ['Окна: без штор.']],
  [
    { ...project, placements: [model('plant'), model('mirror', 2), model('plant')] },
    ['Клиент поставил: Зеркало, круглое (масштаб 2); 2 × Растение.'],
  ],
  [
    { ...project, placements: [model('plant'), model('plant', 1.5, 2)] },
    ['Клиент поставил: Растение; Растение (масштаб 1,5 × 2 × 1,5).'],
  ],
  // A choice of an earlier version.
  [{ temperature: 3000 }, []],
]
test.each(told)('of %j the company hears what it has to order', (design, reasons) => {
  const release = withSelection(emptyRelease, chosen(design))
  const [selection] = publicSelections(release, false)
  expect(selection?.warnings.map(({ reason }) => reason)).toEqual(reasons)
})

test('what was agreed on keeps its date, however often and whatever is chosen later', () => {
  // Designs are compared as JSON, so an equal `drop` makes the same choice and another one a
  // different choice.
  const at = (day: number, hour: number, drop: number) =>
    chosen({ drop }, `2026-12-${day}T${String(hour).padStart(2, '0')}:00:00Z`)
  const agreed = [at(28, 9, 0.1), at(29, 8, 0.1)]
  // The last one is of the next day in Moscow.
  const later = [at(29, 9, 0.1), at(29, 22, 0.1)]
  // 29T09 takes the place of 29T08, the same choice on the same day. 29T22 is already 01:00 of the
  // 30th in Moscow and so is kept beside it.
  const release = [...agreed, ...later].reduce(withSelection, emptyRelease)
  const dates = selectionsOf(release).map(({ createdAt }) => createdAt.slice(8, 13))
  expect(dates).toEqual(['29T22', '29T09', '28T09'])

  // The latest hour is 19, 22:00 in Moscow, so all 23 fall on one day. With the three before they
  // make 26; the six that go are the day's own oldest.
  const many = Array.from({ length: 23 }, (_, index) => at(31, index % 20, index))
  const full = selectionsOf(many.reduce(withSelection, release))
  expect(full).toHaveLength(20)
  expect(full.slice(-3).map(({ createdAt }) => createdAt.slice(8, 13))).toEqual(dates)
})
