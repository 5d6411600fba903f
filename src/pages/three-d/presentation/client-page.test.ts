import { expect, test } from 'vitest'
import { leaveAsFound } from '../../../../tests/state-as-found.ts'
import { catalog as models } from '../../../core/design-commands/sample-rooms.ts'
import { newProjectDesign } from '../../../core/three-d-project/index.ts'
import type { ProjectDesign, SourceState } from '../../../core/three-d-project/types.ts'
import { type CatalogFixture, writableState as state } from '../state.ts'
import { clientPageNews, clientRoomNews } from './client-page.ts'

leaveAsFound(state)

const line = { id: 'line', x: 0, z: 0, length: 1, angle: 0 }
const curtainNiche = { wallIndex: 0, depth: 0.2, drop: 0.1 }
const cases: [fixtureId: string | null, light: Partial<ProjectDesign>, news: RegExp][] = [
  [null, {}, /^$/],
  ['spot', {}, /^$/],
  ['chandelier', {}, /вместо выбранного светильника показаны точечные/],
  ['chandelier', { spots: 0 }, /вместо выбранного светильника показаны точечные/],
  ['chandelier', { spots: 0, led: true }, /^[^.]*не показано: светильники проекта\.$/],
  ['surface', {}, /^[^.]*вместо накладных светильников показаны встроенные белые\.$/],
  ['surface', { spots: 0 }, /^[^.]*показаны точечные/],
  ['panel', {}, /^[^.]*вместо выбранного светильника показаны точечные\.$/],
  ['spot', { spots: 0 }, /^[^.]*показаны точечные светильники, которых в проекте нет\.$/],
  ['spot', { led: true, curtainNiche }, /^[^.]*не показано: LED-подсветка, ниша под карниз\.$/],
  ['spot', { lightLines: [line], spots: 0 }, /^[^.]*линии света стоят иначе, чем в проекте\.$/],
  ['spot', { lightLines: [line] }, /линии света стоят иначе.*не показано: светильники проекта\.$/],
  ['led', { led: true }, /^[^.]*не показано: LED-подсветка\.$/],
  ['led', { spots: 0, led: true }, /^$/],
]
test.each(cases)('%s with %j', (fixtureId, light, news) => {
  const flat = ['spot', 'chandelier', 'led'].map((id) => ({ id, category: id }))
  const [hangingLamp] = models
  const surface = { ...hangingLamp, id: 'surface', category: 'spot' }
  const panel = { ...surface, id: 'panel', widthMm: 600 }
  state.page = { ...state.page, catalog: [...flat, surface, panel] as CatalogFixture[] }
  state.design = { ...newProjectDesign(), fixtureId, ...light }
  expect(clientPageNews()).toMatch(news)
})

const rooms: [status: SourceState['status'], stale: boolean, news: RegExp][] = [
  ['ok', false, /^$/],
  ['changed', true, /^Замер изменился\. Кнопка «Обновить 3D из сметы»/],
  ['ok', true, /прежнему замеру\. Зафиксируйте новую версию/], // Only the project is up to date.
]
test.each(rooms)(
  'the estimate is %s, an outdated room behind the link: %s',
  (status, stale, news) => {
    const release = { id: 'r', createdAt: '', sourceRevision: 1, publicToken: 't', stale }
    const sourceState = { status, message: status === 'ok' ? '' : 'Замер изменился.' }
    state.stored = { ...state.stored, sourceState, clientReleases: [release] }
    expect(clientRoomNews()).toMatch(news)
  },
)
