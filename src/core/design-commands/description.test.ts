import { expect, test } from 'vitest'
import { describeChoice, describeDesign } from './description.ts'
import type { CeilingDesign, Fixture } from './types.ts'

const spot = { type: 'spot' } as Fixture
const rail = { type: 'track' } as Fixture
const cases: [design: Partial<CeilingDesign>, choice: string][] = [
  // Two rails that cross are still a track, which costs half as much as lines of light.
  [
    { finish: 'matte', scheme: 'track', items: [rail, rail], drop: 0.08, color: '#ffffff' },
    'полотно матовое, трековое освещение, опуск 8 см, оттенок #ffffff.',
  ],
  [
    { finish: 'glossy', scheme: 'spots', items: [spot], spotCount: 6, edge: 'shadow', drop: 0.1 },
    'полотно глянцевое, точечные светильники, теневой контур (1), опуск 10 см, оттенок —.',
  ],
  // Designs of an earlier version, and of a later one.
  [
    { scheme: 'spots', spotCount: 6 },
    'полотно —, точечные светильники (6), опуск 0 см, оттенок —.',
  ],
  [{ finish: 'toString' as 'matte' }, 'полотно —, —, опуск 0 см, оттенок —.'],
]
test.each(cases)('the company reads of %j what the client does, and more', (design, choice) => {
  expect(describeChoice('Вариант 1', design)).toBe(`Вариант 1: ${choice}`)
  const forClient = choice.replace(/ \(\d\)|, оттенок.*/g, '')
  expect(describeDesign(design)).toBe(forClient)
})
