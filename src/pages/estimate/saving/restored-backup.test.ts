// The service goes on with an earlier copy of its data, under a page that stood open all the time.

import { beforeEach, expect, test, vi } from 'vitest'
import { DEMO_MODULE } from '../../../../platform/service/index.ts'
import { backupOf, restoreBackup } from '../../../../platform/service/test-client.ts'
import {
  direct,
  instead,
  type Line,
  loseAnswers,
  settle,
  typeAndSave,
  useEstimateOnService,
} from '../../../../tests/estimate-on-service.ts'
import { photoWith } from '../../../../tests/signed-in-phone.ts'
import { lineWith } from '../../../core/estimate-model/sample.ts'
import type { EstimateItem } from '../../../core/estimate-model/types.ts'
import { takeRouteAnswer } from '../rooms/media/attachments.ts'
import { openDraft, state } from '../state.ts'
import { copiesOf } from './copies.ts'
import { keepUnsavedInput } from './recovery.ts'
import { readEstimate } from './revision.ts'
import { saveWaitingInput, scheduleSave } from './saving.ts'

/**
 * A save that goes out this long after the store's last confirmation reads the estimate first. One
 * test stays a second below it to show a save that goes out unasked.
 */
const MENDING_MS = 5 * 60_000

/**
 * Assigning `page.line` changes what the page's own requests meet. `elsewhere` goes past that
 * line, so a colleague can save while the page is cut off.
 */
const page = useEstimateOnService()
const { elsewhere, storedNames } = page

beforeEach(() => {
  // With only Date faked, advancing the time makes confirmations old without firing a timer, and
  // real timeouts still run while a test awaits a save.
  vi.useFakeTimers({ toFake: ['Date'] })
  // Some tests set this to true and leave it so.
  Object.assign(document, { hidden: false })
  return () => void vi.useRealTimers()
})

/**
 * Moving the clock belongs to the restore: without it the page would still rely on what it heard
 * last and save without a question.
 */
function restoreService(backup: string) {
  restoreBackup(page.service, backup)
  vi.advanceTimersByTime(MENDING_MS)
}

/**
 * Takes the revision from a fresh read, so each call raises whatever the service has now by one.
 * That is how a restored service climbs back to numbers the page already knows.
 */
async function colleagueTypes(name: string) {
  const { estimate } = await elsewhere('GET', '')
  const { revision: expectedRevision } = estimate
  Object.assign(estimate.customer, { name })
  await elsewhere('PUT', '', { moduleKey: DEMO_MODULE, expectedRevision, estimate })
}

/**
 * The photo reaches the service beside the page's line, and its answer is then handed to the page
 * as if its own request had brought it. Gives back the photos that the service lists for the room.
 */
async function photograph() {
  const photo = { imageDataUrl: `data:image/jpeg;base64,${photoWith('')}` }
  const path = `/rooms/${openDraft().rooms[0]?.id}/photos`
  const data = await elsewhere('POST', path, photo)
  const { estimate } = data
  takeRouteAnswer(estimate.id, { ok: true, status: 201, data }, 'photos')
  return estimate.rooms[0]?.photos
}

/**
 * The page stands at revision 2 and the backup at 1. One save by the colleague makes it 2 again,
 * so the number alone would let the page write over it.
 */
const since: [what: string, happen: () => unknown, stored: string][] = [
  ['nothing happened', () => {}, 'Дом'],
  ['a colleague has reached the same revision', () => colleagueTypes('Наш дом'), 'Наш дом'],
  [
    'an own photo has followed that colleague',
    () => colleagueTypes('Наш дом').then(photograph),
    'Наш дом',
  ],
]
test.each(since)(
  'a save asks first where %s since, and the copy has all that was lost',
  async (_, happen, stored) => {
    await typeAndSave('Дом')
    const backup = backupOf(page.service)
    // Added after the backup, so the restored service lacks this line and the copy must name it
    // among the changes.
    openDraft().commonItems = [lineWith({ id: 'rail' }) as unknown as EstimateItem]
    await typeAndSave('Дом у реки')
    restoreService(backup)
    await happen()
    openDraft().notes = 'Ключ у соседки'
    // The name is the same as in the save before; just the notes are new. The name still has to
    // count as changed, because the restored service says something else there.
    await typeAndSave('Дом у реки')
    expect(storedNames()).toEqual([stored])
    expect(state).toMatchObject({ conflict: true, hasUnsaved: true })
    const [kept] = copiesOf(state.id)
    expect(Object.keys(kept?.copy.before ?? {})).toEqual([
      'order notes',
      'customer name',
      'common works',
    ])
    expect(Object.keys(kept?.copy.pieces ?? {})).toEqual(['rail'])
  },
)

test('a repeated save takes nothing of a colleague there, whose number an own photo had reached', async () => {
  await typeAndSave('Дом')
  const backup = backupOf(page.service)
  await typeAndSave('Дом у реки')
  page.line = unheard
  openDraft().notes = 'Ключ у соседки'
  await typeAndSave('Дом у реки')
  page.line = direct
  await photograph()
  restoreService(backup)
  // The page holds 3: its second save made 2 and the photo 3. Two saves take the restored service
  // from 1 to 3 as well, so a repeat that compared numbers alone would be accepted.
  for (const name of ['Их дом', 'Наш дом']) await colleagueTypes(name)
  await settle()
  expect(state.conflict).toBe(true)
  expect(openDraft()).toMatchObject({ customer: { name: 'Дом у реки' }, notes: 'Ключ у соседки' })
  expect(storedNames()).toEqual(['Наш дом'])
})

/**
 * Fails as fetch does without a network. `answer` is not called, so the service gets nothing of
 * the request.
 */
const unheard: Line = async () => {
  throw new TypeError('Failed to fetch')
}
/** A gateway that lets saves through, but no question about what the service has. */
const deafToQuestions: Line = async (answer, { method }) =>
  method === 'GET' ? new Response('<h1>502</h1>', { status: 502 }) : answer()

// The lost save expects revision 2, which the colleague's save has reached again after the
// restore. The first two rows repeat it from a hidden page; in the third the page is visible but
// its question gets no usable answer.
test.each([
  ['out of sight', true, direct],
  ['as the page is left', true, direct, saveWaitingInput],
  ['behind a gateway that answers in its place', false, deafToQuestions],
])('a save that is repeated %s writes over nobody', async (_, hidden, line, repeat = () => {}) => {
  await typeAndSave('Дом')
  const backup = backupOf(page.service)
  await typeAndSave('Дом у реки')
  page.line = unheard
  await typeAndSave('Дом у озера')
  restoreService(backup)
  await colleagueTypes('Наш дом')
  Object.assign(document, { hidden })
  page.line = line
  repeat()
  await settle()
  expect(storedNames()).toEqual(['Наш дом'])
  keepUnsavedInput() // As if the page ended now.
  expect(copiesOf(state.id)[0]?.copy.draft.customer.name).toBe('Дом у озера')
  page.line = direct
  await settle()
  expect(storedNames()).toEqual(['Наш дом'])
  expect(state.conflict).toBe(true)
})

/** What the page asks for from now on. */
function watchRequests() {
  // The list fills as requests go out, so call this after the saves that prepare a test. It
  // replaces any line set before.
  const methods: unknown[] = []
  page.line = (answer, { method }) => {
    methods.push(method)
    return answer()
  }
  return methods
}

test('what is typed as the page is left goes out at once', async () => {
  await typeAndSave('Дом')
  vi.advanceTimersByTime(MENDING_MS)
  const asked = watchRequests()
  openDraft().customer.name = 'Дом у реки'
  scheduleSave()
  Object.assign(document, { hidden: true })
  saveWaitingInput()
  // Stands before the first await: the save must leave within the call itself, and without a GET,
  // although the confirmation is old by now.
  expect(asked).toEqual(['PUT'])
  await settle()
})

test('who has just looked at the estimate is not made to read it again', async () => {
  await typeAndSave('Дом')
  vi.advanceTimersByTime(MENDING_MS)
  const asked = watchRequests()
  await readEstimate(state.id ?? '')
  await typeAndSave('Дом у реки')
  // The GET is the explicit read above. It renews the time of the last confirmation, so the save
  // adds just its PUT.
  expect(asked).toEqual(['GET', 'PUT'])
})

test('who goes on typing before a backup could have been restored is not made to read it either', async () => {
  await typeAndSave('Дом')
  vi.advanceTimersByTime(MENDING_MS - 1000)
  const asked = watchRequests()
  await typeAndSave('Дом у реки')
  expect(asked).toEqual(['PUT'])
})

test('what an answer has lost on its way is missed by nobody', async () => {
  page.line = instead(async (answer) => {
    const { estimate } = await answer.json()
    // JSON leaves out undefined, so the page hears of an estimate without notes. They must still
    // count as known because the page had sent them; otherwise the next question would look like a
    // restored backup.
    return Response.json({ estimate: { ...estimate, notes: undefined } })
  })
  openDraft().notes = 'Ключ у соседки'
  await typeAndSave('Дом')
  page.line = direct
  vi.advanceTimersByTime(MENDING_MS)
  openDraft().notes = 'Ключ у соседа'
  await typeAndSave('Дом')
  expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
})

test('what was typed during the question does not go out behind it, out of sight', async () => {
  // Timeouts are faked here too, so that the save scheduled during the question can be run to its
  // end below.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  await typeAndSave('Дом')
  const backup = backupOf(page.service)
  await typeAndSave('Дом у реки')
  restoreService(backup)
  await colleagueTypes('Наш дом')
  const sent: unknown[] = []
  page.line = (answer, { method }) => {
    sent.push(method)
    // The first request is the question, so this input arrives while its answer is still out.
    if (sent.length === 1) scheduleSave()
    return answer()
  }
  await typeAndSave('Дом у озера')
  Object.assign(document, { hidden: true })
  await vi.runAllTimersAsync()
  expect(state.conflict).toBe(true)
  // A PUT here would mean that the scheduled save had slipped out after the conflict was found.
  expect(sent).toEqual(['GET'])
})

// The backup says 'Дом'. Where the page had saved that name again, nothing typed was lost and
// saving goes on; with another name it has to ask.
test.each([
  ['asks', 'Дом у реки', true],
  ['goes on', 'Дом', false],
])('a photo stays in sight where the page %s', async (_, name, conflict) => {
  await typeAndSave('Дом')
  const backup = backupOf(page.service)
  for (const typed of ['Дом 2', name]) await typeAndSave(typed)
  await photograph()
  restoreService(backup)
  await typeAndSave('Дом 3')
  expect(state.conflict).toBe(conflict)
  const photos = await photograph()
  // One photo, not two: the first was taken after the backup and went with the restore.
  expect(photos).toHaveLength(1)
  expect(openDraft().rooms[0]).toMatchObject({ photos })
})

test('a photo that was reported before raises no revision afterwards', async () => {
  await typeAndSave('Дом')
  const backup = backupOf(page.service)
  page.line = loseAnswers
  await typeAndSave('Дом 2')
  page.line = direct
  await photograph()
  restoreService(backup)
  await settle()
  expect(storedNames()).toEqual(['Дом 2'])
  // A photo's number left in `raisedBeside` from before the restore would be counted on top of the
  // repeated save, and a leftover 3 would turn this 2 into 3.
  expect(state).toMatchObject({ conflict: false, revision: 2 })
})

test('where the service still says the same, saving goes on at its revision', async () => {
  await typeAndSave('Дом')
  const backup = backupOf(page.service)
  for (const name of ['Дом 2', 'Дом']) await typeAndSave(name)
  restoreService(backup)
  await typeAndSave('Дом 3')
  expect(storedNames()).toEqual(['Дом 3'])
  // The page had reached 3, but the service went back to 1 with the same content, so the next save
  // makes 2.
  expect(state).toMatchObject({ conflict: false, hasUnsaved: false, revision: 2 })
})

test('a second server that lags behind for some seconds is no restored backup', async () => {
  await typeAndSave('Дом')
  const earlier = backupOf(page.service)
  await typeAndSave('Дом 2')
  vi.advanceTimersByTime(MENDING_MS)
  // The photo's answer names a newer revision just before the save, so an older one read right
  // after it points to a lagging server and is asked for again.
  await photograph()
  let reads = 0
  const lagging: Line = async (answer, { method }) => {
    // `reads` counts GETs alone: the first two get the earlier data, and from the third on the
    // answer is current.
    if (method !== 'GET' || reads++ > 1) return answer()
    const now = backupOf(page.service)
    // The earlier data is in place just while this answer is made; the present data is put back
    // before the page hears it.
    restoreBackup(page.service, earlier)
    const response = await answer()
    restoreBackup(page.service, now)
    return response
  }
  page.line = lagging
  await typeAndSave('Дом 3')
  page.line = direct
  expect(reads).toBeGreaterThan(2)
  expect(storedNames()).toEqual(['Дом 3'])
  expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
})
