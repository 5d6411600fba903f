// Orders of a service that leaves out what is empty. Where nothing tells that it was, they are kept out, and the
// employee hears of it.

import { expect, test } from 'vitest'
import {
  DEMO_MODULE,
  draftWith,
  type Passing,
  type SignedInPhone,
  signedInPhone,
} from '../../../../tests/signed-in-phone.ts'
import { tersely } from '../../../../tests/terse-answers.ts'
import type { Fields } from '../../../core/unknown-values.ts'
import { createSyncScheduler } from '../scheduler.ts'

const names = async ({ core }: SignedInPhone) =>
  (await core.listEstimates(DEMO_MODULE)).data.estimates
    ?.map(({ customer }) => customer.name)
    .sort()

test('all of an estimate comes and goes though its empty parts are left out', async () => {
  const phone = await signedInPhone()
  phone.line.pass = async (request) => tersely(await request.answer(), request)
  // Both runs must end as ok: an estimate taken for damaged would make the inbound one partial and
  // fail the test here.
  const sync = async () => {
    expect(await phone.core.sync.run()).toMatchObject({ kind: 'ok' })
    expect(await phone.core.sync.inbound.run()).toMatchObject({ kind: 'ok' })
  }
  await sync() // The company has no estimates yet.
  const { id } = await phone.desk('POST', '', { estimate: draftWith('Дом') })
  await phone.core.db.run('DELETE FROM sync_cursor')
  await sync() // The estimate comes with the whole list.
  await phone.desk('PUT', `/${id}`, { expectedRevision: 1, estimate: draftWith('Дом 2') })
  await sync() // The feed tells of its new version.
  // The second round saves and adds a photo on top of what the first has delivered, so a version
  // that the phone has sent itself must also load and save again.
  for (const notes of ['Ключ у соседки', 'Код 12']) {
    const { estimate } = (await phone.core.loadEstimate(id)).data
    if (!estimate) throw new Error('The estimate has not come')
    // The empty list and the null must be back in the loaded document, though the line leaves out
    // what is empty.
    expect(estimate).toMatchObject({ customer: { name: 'Дом 2' }, commonItems: [], discount: null })
    await phone.save({ ...estimate, notes }, estimate)
    await phone.addPhoto(estimate, notes)
    await sync()
    expect(await phone.state(id)).toBe('synced')
  }
  const [stored] = phone.service.records.list('estimates')
  expect(stored?.document).toMatchObject({ ...draftWith('Дом 2'), notes: 'Код 12', rooms: [{}] })
  // The revision is read from the service's record, because the saves above have moved it on from
  // the one the test knew.
  await phone.desk('DELETE', `/${id}?expectedRevision=${stored?.revision}`)
  await sync()
  // 25 hours, or 90,000,000 ms, make the phone ask for the list again. The sync before has already
  // taken the deletion, so the phone holds no estimate of the service and a missing list may count
  // as empty. Otherwise the pass would end as unreachable.
  phone.clock.ms += 25 * 60 * 60 * 1000
  await sync() // The list of no estimates is left out.
  expect(await names(phone)).toEqual([])
})

test('an estimate that does not come whole is told of, and asked for until it does', async () => {
  const phone = await signedInPhone()
  const { core, session, service } = phone
  let isWhole = false
  let refused = ''
  const loseWorks = async (request: Passing) => {
    if (refused && request.path.endsWith(refused)) return Response.json({}, { status: 500 })
    const response = await request.answer()
    const answer = await response.json()
    // An answer holds one estimate or a list of them; flat() brings both into one array, and an
    // absent part adds nothing. The objects are still those of the answer, so the delete below
    // changes what is sent on.
    const estimates: Fields[] = [answer.estimate ?? [], answer.estimates ?? []].flat()
    for (const estimate of estimates)
      if (!isWhole && (estimate.customer as Fields).name === 'Дача') delete estimate.commonItems
    return Response.json(answer, response)
  }
  phone.line.pass = loseWorks
  // Delays are only collected, and no task ever runs: each pass here comes from a direct call of
  // check.
  const timers: number[] = []
  const { check } = createSyncScheduler({
    sync: core.sync.engine as never,
    inbound: core.sync.inbound,
    session,
    target: new EventTarget(),
    online: () => true,
    setTimer: (_task, delayMs) => timers.push(delayMs),
  })
  // Works worth 2 × 5,000 = 10,000 kopecks, so taking the missing list for an empty one would lose
  // money from the estimate.
  const works = [{ id: 'rail', label: 'Карниз', unit: 'м', quantity: 2, unitPriceKopecks: 5_000 }]
  await check()
  const { id } = await phone.desk('POST', '', {
    estimate: draftWith('Дача', { commonItems: works as never }),
  })
  const message =
    'Отправка выполнена. Получить изменения с сервера не удалось: Сервер прислал смету не полностью.'
  for (const name of ['Дом', 'Сад', 'Баня']) {
    await phone.desk('POST', '', { estimate: draftWith(name) })
    // In the third round the service fails at this estimate instead of sending it damaged. That
    // must not end the pass: the result stays partial, and the new estimate still arrives.
    refused = name === 'Баня' ? id : ''
    phone.requests.length = 0
    expect(await check(true)).toMatchObject({ kind: 'partial', message })
    // One request in each pass: where the feed step has already asked in vain, fetchIncomplete
    // skips the estimate.
    expect(phone.requests.filter((request) => request.endsWith(id))).toHaveLength(1)
    expect(await names(phone)).toContain(name)
  }
  isWhole = true
  refused = ''
  // No new change is made to the estimate before this check; it is asked for because the phone has
  // kept its id as incomplete.
  expect(await check()).toMatchObject({ kind: 'ok' })
  expect(await names(phone)).toEqual(['Баня', 'Дача', 'Дом', 'Сад'])
  phone.requests.length = 0
  await check()
  // Once it has come whole, its id is forgotten and nothing asks for it again.
  expect(phone.requests.filter((request) => request.endsWith(id))).toEqual([])
  expect(timers).toEqual([])
  expect(service.records.list('estimates')).toHaveLength(4)
})
