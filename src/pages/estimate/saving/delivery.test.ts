// Saves of the web page over the company's real service, beside photos and other people.

import { expect, test } from 'vitest'
import { DEMO_MODULE } from '../../../../platform/service/index.ts'
import {
  direct,
  instead,
  type Line,
  loseAnswers,
  settle,
  typeAndSave,
  useEstimateOnService,
} from '../../../../tests/estimate-on-service.ts'
import { draftWith, photoWith } from '../../../../tests/signed-in-phone.ts'
import { seededRandom } from '../../../core/contour-measurement/sample-rooms.ts'
import { lineWith } from '../../../core/estimate-model/sample.ts'
import type {
  EstimateDraft,
  EstimateItem,
  EstimateRoom,
} from '../../../core/estimate-model/types.ts'
import { operations } from '../operations.ts'
import { takeRouteAnswer } from '../rooms/media/attachments.ts'
import { openDraft, state } from '../state.ts'
import { reportRevision } from './revision.ts'
import { saveNow, scheduleSave } from './saving.ts'

const page = useEstimateOnService()
const { elsewhere, storedNames } = page

test('after a failure of the service newer input goes out at once', async () => {
  await typeAndSave('Дом')
  // Holds until it is replaced, so «Дом 2» is refused by the service and stays unsaved on the
  // page.
  page.line = async () => Response.json({}, { status: 500 })
  await typeAndSave('Дом 2')
  const sent: unknown[] = []
  // Notes the customer's name in each request before passing it on. A request without a body would
  // fail at the parsing, so this line is fit for saves alone.
  page.line = async (answer, { body }) => {
    sent.push(JSON.parse(String(body)).estimate.customer.name)
    return answer()
  }
  await typeAndSave('Дом 3')
  // One request, not two: the newer draft replaces «Дом 2» instead of queueing behind it.
  expect([sent, storedNames()]).toEqual([['Дом 3'], ['Дом 3']])
})

test('what was refused while nobody heard it does not hold up its correction', async () => {
  await typeAndSave('Дом')
  page.line = loseAnswers
  // A currency that the service refuses, sent while answers get lost: the page can't learn that
  // this draft will never be stored.
  openDraft().currency = 'такой валюты нет'
  await typeAndSave('Дом 2')
  page.line = direct
  openDraft().currency = 'RUB'
  await typeAndSave('Дом 3')
  // The correction is still waiting for its timer here; `saveNow` sends it without the test
  // sitting out the delay.
  expect(state.saveTimer).not.toBeNull()
  await saveNow()
  expect(storedNames()).toEqual(['Дом 3'])
})

const photo = { imageDataUrl: `data:image/jpeg;base64,${photoWith('')}` }

test('a photo that arrives beside a save, unheard, stops nothing', async () => {
  await typeAndSave('Дом')
  await elsewhere('POST', `/rooms/${openDraft().rooms[0]?.id}/photos`, photo)
  await typeAndSave('Дом с фото')
  expect(storedNames()).toEqual(['Дом с фото'])
  // The revisions add up: 1 is the first save, 2 the photo that the page never heard of, 3 the
  // save made beside it.
  expect(state).toMatchObject({ revision: 3, conflict: false, hasUnsaved: false })
})

test('nor does one whose estimate can not be read just then', async () => {
  await typeAndSave('Дом')
  await elsewhere('POST', `/rooms/${openDraft().rooms[0]?.id}/photos`, photo)
  // Only reading fails, while saves get through. `deliver` then answers with the failed reading
  // instead of a 409 without a version, so the page keeps its input unsaved and calls nothing a
  // conflict.
  page.line = async (answer, { method }) =>
    method === 'GET' ? new Response('<h1>502</h1>', { status: 502 }) : answer()
  await typeAndSave('Дом с фото')
  expect(state).toMatchObject({ conflict: false, hasUnsaved: true })
  page.line = direct
  await typeAndSave('Дом с двумя фото')
  expect(storedNames()).toEqual(['Дом с двумя фото'])
  expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
})

test("a colleague's change is met as a conflict, with a photo after it too", async () => {
  await typeAndSave('Дом')
  const { estimate } = await elsewhere('GET', '')
  // Revision 1 is what the page's own first save left, so the colleague's change is accepted and
  // becomes revision 2.
  const change = { moduleKey: DEMO_MODULE, expectedRevision: 1 }
  Object.assign(estimate.customer, { name: 'Наш дом' })
  await elsewhere('PUT', '', { ...change, estimate })
  const own = await elsewhere('POST', `/rooms/${openDraft().rooms[0]?.id}/photos`, photo)
  // The photo's answer already contains the colleague's name under a newer revision. If that
  // number alone counted as the page's own, «Мой дом» would overwrite «Наш дом» with nobody asked.
  reportRevision(own.estimate)
  await typeAndSave('Мой дом')
  expect(storedNames()).toEqual(['Наш дом'])
  expect(state).toMatchObject({ conflict: true, hasUnsaved: true })
})

test('an estimate that a colleague deletes is called deleted, and its input is offered', async () => {
  await typeAndSave('Дом')
  await elsewhere('DELETE', '?expectedRevision=1')
  // The refusal says that the estimate is deleted, and `deliver` passes it on as it is, without
  // looking for a version beside it.
  await typeAndSave('Мой дом')
  expect(operations.offerInputOfDeleted).toHaveBeenCalledExactlyOnceWith(state.id)
})

// ---- Two people at work ----

const priced = (id: string, unitPriceKopecks: number) =>
  lineWith({ id, unitPriceKopecks }) as unknown as EstimateItem
/**
 * Each room starts with one line at price 0, which later marks a room that nobody has worked in.
 */
const roomOf = (id: string) => ({
  ...(draftWith('Дом').rooms[0] as EstimateRoom),
  id,
  name: id,
  items: [priced(`line-${id}`, 0)],
})

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'day %i: who works in other rooms loses nothing, on whatever line',
  async (day) => {
    // The day is the seed, so a failing day can be run again with the same choices.
    const chance = seededRandom(day)
    const pick = <Choice>(choices: readonly Choice[]) =>
      choices[Math.floor(chance() * choices.length)] as Choice
    openDraft().rooms = ['mine', 'mine-too', 'theirs', 'theirs-too'].map(roomOf)
    await typeAndSave('Дом')
    const expected = new Map<string, number>()
    let count = 0
    const work = (draft: EstimateDraft, owner: 'mine' | 'theirs') => {
      count += 1
      // Filtered before a room may be added, so a new room is not priced in the step that makes
      // it. It stays at 0 until a later step picks it.
      const own = draft.rooms.filter(({ id }) => id.startsWith(owner))
      if (chance() < 0.15) draft.rooms.push(roomOf(`${owner}-${count}`))
      const { id, items } = pick(own)
      const [line] = items
      if (line) line.unitPriceKopecks = count
      // `count` is shared by both people and starts at 1, so each price is unique and never 0. A
      // room that is picked again keeps just its last price.
      expected.set(id, count)
    }
    // `direct` stands twice, which gives an undisturbed connection two chances in five.
    const lines: Line[] = [
      direct,
      direct,
      loseAnswers,
      instead(() => new Response('<h1>502</h1>', { status: 502 })),
      async () => Response.json({}, { status: 500 }),
    ]
    for (let step = 0; step < 40; step += 1) {
      // One draw picks the deed: below 0.4 own typing, below 0.7 a save over some line, below 0.9
      // the colleague's change, otherwise a photo. A draw of 0.55, say, lets the page save.
      const deed = chance()
      if (deed < 0.4) {
        work(openDraft(), 'mine')
        scheduleSave()
      } else if (deed < 0.7) {
        page.line = pick(lines)
        await settle()
        page.line = direct
      } else if (deed < 0.9) {
        // The colleague reads the estimate anew each time and sends back the revision just read,
        // so it is the page that has to cope with being behind.
        const { estimate } = await elsewhere('GET', '')
        work(estimate, 'theirs')
        const { revision: expectedRevision } = estimate
        await elsewhere('PUT', '', { moduleKey: DEMO_MODULE, expectedRevision, estimate })
      } else await elsewhere('POST', '/rooms/theirs/photos', photo).catch(() => {}) // The room may be full.
    }
    // The last step may have left input unsaved. The connection is `direct` by now, and five tries
    // bound the loop if the page never comes to rest.
    for (let tries = 0; state.hasUnsaved && tries < 5; tries += 1) await settle()
    expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
    const stored = page.service.records.list('estimates')[0]?.document.rooms ?? []
    const prices = stored.map(({ id, items }) => [id, items[0]?.unitPriceKopecks] as const)
    expect(prices.filter(([, price]) => price)).toEqual(expect.arrayContaining([...expected]))
    // Together with the line above this means equality in any order. With `mine` at 7, `theirs` at
    // 9 and an untouched `mine-3` at 0, two pairs must remain; a lost price fails above, a surplus
    // one here.
    expect(prices.filter(([, price]) => price)).toHaveLength(expected.size)
  },
)

test.each([
  { what: 'shown, before a late answer', field: 'photos', isAsked: false },
  {
    what: 'in the answer to a picture only, so that nobody has seen it',
    field: 'visualization',
    isAsked: true,
  },
] as const)('a room is removed with a photo that was $what', async ({ field, isAsked }) => {
  openDraft().rooms = ['hall', 'bath'].map(roomOf)
  await typeAndSave('Дом')
  // The photo is added after the service has stored the save but before the page hears so: the
  // photo's answer overtakes the save's.
  page.line = async (answer, { method }) => {
    const response = await answer()
    if (method !== 'PUT') return response
    const data = await elsewhere('POST', '/rooms/bath/photos', photo)
    // `field` names the part of the answer that the page asked for, and is all that differs
    // between the two rows.
    takeRouteAnswer(data.estimate.id, { ok: true, status: 201, data }, field)
    return response
  }
  await typeAndSave('Дом 2')
  page.line = direct
  const { estimate } = await elsewhere('GET', '')
  const change = { moduleKey: DEMO_MODULE, expectedRevision: estimate.revision }
  // Another change on the service makes the page's next save meet a version that it has not read.
  await elsewhere('PUT', '', { ...change, estimate: { ...estimate, notes: 'Ключ' } })
  // Takes out `bath`, the last room and the one with the photo. Removing it goes through if the
  // photo was shown, and becomes a question if nobody could have seen it.
  openDraft().rooms.pop()
  scheduleSave()
  await settle()
  expect(state.conflict).toBe(isAsked)
})
