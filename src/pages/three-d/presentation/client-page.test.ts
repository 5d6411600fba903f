/*
 * Checks the sentences that tell an employee how the client's page differs from the project: in
 * its lights, in the age of its room and in the picture chosen for it. Each test writes the
 * design, the stored project or the page into the shared state and then reads the news, which
 * takes no arguments. An empty string means there is nothing to tell.
 */
import { expect, test } from 'vitest'
import { leaveAsFound } from '../../../../tests/state-as-found.ts'
import { bridgeTo } from '../../../../tests/three-d-project-page.ts'
import { catalog as models } from '../../../core/design-commands/sample-rooms.ts'
import {
  ceilingText,
  newProjectDesign,
  rectangleContour,
} from '../../../core/three-d-project/index.ts'
import type {
  PhotoRender,
  ProjectDesign,
  SourceState,
} from '../../../core/three-d-project/types.ts'
import { settled } from '../project/settled.ts'
import { type CatalogFixture, writableState as state } from '../state.ts'
import { clientPageNews, clientPictureNews, clientRoomNews } from './client-page.ts'

// Every test below overwrites parts of this one shared state.
leaveAsFound(state)

const line = { id: 'line', x: 0, z: 0, length: 1, angle: 0 }
const curtainNiche = { wallIndex: 0, depth: 0.2, drop: 0.1 }
/**
 * Patterns of the form `^[^.]*…\.$` allow a single sentence, so they also prove that no second
 * notice was added. Those without anchors check just the part they name.
 */
const cases: [fixtureId: string | null, light: Partial<ProjectDesign>, news: RegExp][] = [
  [null, {}, /^$/],
  ['spot', {}, /^$/],
  ['chandelier', {}, /вместо выбранного светильника показаны точечные/],
  ['chandelier', { spots: 0 }, /вместо выбранного светильника показаны точечные/],
  ['chandelier', { spots: 0, led: true }, /^[^.]*не показано: светильники проекта\.$/],
  ['surface', {}, /^[^.]*вместо накладных светильников показаны встроенные белые\.$/],
  ['surface', { spots: 0 }, /^[^.]*показаны точечные/],
  ['panel', {}, /^[^.]*вместо выбранного светильника показаны точечные\.$/],
  [
    'spot',
    { contour: rectangleContour(2.5, 1.5) },
    /^[^.]*светильники стоят иначе, чем в проекте\.$/,
  ],
  ['spot', { spots: 0 }, /^[^.]*показаны точечные светильники, которых в проекте нет\.$/],
  ['spot', { led: true, curtainNiche }, /^[^.]*не показано: LED-подсветка, ниша под карниз\.$/],
  [
    'spot',
    { lightLines: [line], spots: 0 },
    /^[^.]*линии света другие: их число, длина и места не из проекта\.$/,
  ],
  ['spot', { lightLines: [line] }, /линии света другие.*не показано: светильники проекта\.$/],
  ['led', { led: true }, /^[^.]*не показано: LED-подсветка\.$/],
  ['led', { spots: 0, led: true }, /^$/],
]
test.each(cases)('%s with %j', (fixtureId, light, news) => {
  const flat = ['spot', 'chandelier', 'led'].map((id) => ({ id, category: id }))
  // The first sample model lends its fields to both `surface` and `panel`. They differ in id and
  // in the width of 600 mm, and that alone changes the expected news from built-in white lamps to
  // spots.
  const [hangingLamp] = models
  const surface = { ...hangingLamp, id: 'surface', category: 'spot' }
  const panel = { ...surface, id: 'panel', widthMm: 600 }
  state.page = { ...state.page, catalog: [...flat, surface, panel] as CatalogFixture[] }
  // The light comes last, so a case can override anything in the new design, its contour included.
  state.design = settled({ ...newProjectDesign(), fixtureId, ...light })
  expect(clientPageNews()).toMatch(news)
})

/**
 * The state of the estimate and the age of the released version vary separately. With a changed
 * estimate the advice is to update the room first; with a current one and an old release, to fix a
 * new version.
 */
const rooms: [status: SourceState['status'], stale: boolean, news: RegExp][] = [
  ['unmeasured', false, /^Замер изменился\.$/],
  ['ok', false, /^$/],
  ['changed', true, /^Замер изменился\. Кнопка «Обновить 3D из сметы»/],
  ['ok', true, /прежнему замеру\. Зафиксируйте новую версию/], // Only the version behind the link is outdated.
]
test.each(rooms)(
  'the estimate is %s, an outdated room behind the link: %s',
  (status, stale, news) => {
    const release = { id: 'r', createdAt: '', sourceRevision: 1, publicToken: 't', stale }
    // The message is empty when the estimate is in order, so any text in that case comes from the
    // release alone.
    const sourceState = { status, message: status === 'ok' ? '' : 'Замер изменился.' }
    state.stored = { ...state.stored, sourceState, clientReleases: [release] }
    expect(clientRoomNews()).toMatch(news)
  },
)

const ordered = { ...newProjectDesign(), fixtureId: 'spot', lightLines: [line] }
/**
 * Name, profile style and the id of a light line don't alter the ceiling as ordered, so a line
 * drawn anew in the same place is no news. Material, fixture, spots, LED and the length of a line
 * do.
 */
const changes: [change: Partial<ProjectDesign>, isTold: boolean][] = [
  [{}, false],
  [{ name: 'Зал', profileStyle: 'standard', lightLines: [{ ...line, id: 'drawn anew' }] }, false],
  [{ material: 'glossy' }, true],
  [{ fixtureId: 'chandelier' }, true],
  [{ spots: 8 }, true],
  [{ led: true }, true],
  [{ lightLines: [{ ...line, length: 2 }] }, true],
]
test.each(changes)('a picture was chosen for the client, then came %j', (change, isTold) => {
  // The picture keeps the ceiling it was ordered for as text; the news depends on whether the
  // present design still gives the same text.
  const render = { approvedAt: 'today', orderedFor: ceilingText(ordered) } as PhotoRender
  state.design = { ...ordered, ...change }
  state.page.bridge = bridgeTo(fetch)
  // Stores the given pictures before asking, so each call replaces those of the call before.
  const newsOf = (...photoRenders: PhotoRender[]) => {
    state.stored = { ...state.stored, photoRenders }
    return clientPictureNews()
  }
  expect(newsOf(render) !== '').toBe(isTold)
  // With a bridge present the page lists the picture among what it doesn't show, whether or not
  // the design has changed.
  expect(clientPageNews()).toMatch(/не показано: .*ИИ-визуализация\.$/)
  // One copy lacks the description of its ceiling, the other its approval. Neither can be called
  // outdated, so together they give no news.
  const { orderedFor: _unknown, ...older } = render
  const { approvedAt: _never, ...other } = render
  expect(newsOf(other, older)).toBe('')
  // Alone in its tab the version opens with the picture.
  state.page.bridge = undefined
  expect(clientPageNews()).not.toMatch(/ИИ-визуализация/)
})
