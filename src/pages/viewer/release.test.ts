import { expect, test } from 'vitest'
import { readRelease } from './release.ts'

const design = { finish: 'matte' }
const cases: [selection: object | undefined, chosen: string | undefined][] = [
  [undefined, undefined],
  [{ variantId: 'variant-2', variantName: 'Вариант 2', design }, 'Вариант 2'],
  [{ variantId: 'variant-2', design }, 'Вариант 2'],
  [{ variantId: 'variant-2', variantName: { ru: 'Второй' }, design }, 'Вариант 2'],
  [{ variantId: 'variant-9', variantName: 'Вариант 9', design }, undefined],
]
test.each(cases)('of the choice %j the client reads "%s"', (selection, chosen) => {
  const variants = [1, 2].map((number) => ({ id: `variant-${number}`, name: `Вариант ${number}` }))
  const { value } = readRelease({ roomSpec: { openings: [] }, variants, selection })
  expect(value?.choice?.variantName).toBe(chosen)
})
