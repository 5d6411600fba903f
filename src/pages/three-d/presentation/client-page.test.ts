import { afterEach, expect, test } from 'vitest'
import { newProjectDesign } from '../../../core/three-d-project/index.ts'
import type { ProjectDesign } from '../../../core/three-d-project/types.ts'
import { type CatalogFixture, state } from '../state.ts'
import { clientPageNews } from './client-page.ts'

const before = { ...state }
afterEach(() => Object.assign(state, before))

const line = { id: 'line', x: 0, z: 0, length: 1, angle: 0 }
const cases: [fixtureId: string | null, light: Partial<ProjectDesign>, news: RegExp][] = [
  [null, {}, /^$/],
  ['spot', {}, /^$/],
  ['chandelier', {}, /вместо выбранного светильника показаны точечные/],
  ['chandelier', { spots: 0 }, /показаны точечные/],
  ['spot', { lightLines: [line] }, /линии света стоят иначе/],
  ['led', { spots: 0, led: true }, /^$/],
]
test.each(cases)('%s with %j', (fixtureId, light, news) => {
  const catalog = ['spot', 'chandelier', 'led'].map(
    (id) => ({ id, category: id }) as CatalogFixture,
  )
  state.page = { ...state.page, catalog }
  state.design = { ...newProjectDesign(), fixtureId, ...light }
  expect(clientPageNews()).toMatch(news)
})
