// The service goes on with a backup: what the phones hold of the time since comes back to it.

import { expect, test } from 'vitest'
import { backupOf, restoreBackup } from '../../../../platform/service/test-client.ts'
import { onService, phoneWithBackup } from '../../../../tests/phone-with-backup.ts'
import {
  DEMO_MODULE,
  draftWith,
  type SignedInPhone,
  signedInPhone,
} from '../../../../tests/signed-in-phone.ts'
import type { StoredEstimate } from '../../data-source/contract.ts'

const DAY_MS = 24 * 60 * 60_000

// The expected 2 photos of 'Дача' are one added on this phone and one from the colleague, so the
// phone must send back files that it had merely downloaded.
test('estimates made since come back, with own and downloaded photos', async () => {
  const phone = await phoneWithBackup()
  const made = await phone.save(draftWith('Дача'))
  await phone.addPhoto(made)
  await phone.core.sync.run()
  const colleague = await signedInPhone({ service: phone.service })
  await colleague.core.sync.inbound.run()
  await colleague.addPhoto({ ...made, rooms: made.rooms }, 'from a colleague')
  await colleague.core.sync.run()
  // Reads the colleague's photo before the restore. Without this step the phone would have just
  // its own photo to bring back.
  await phone.core.sync.inbound.run()

  phone.restoreService()
  // Shows that the backup really lacks 'Дача'; otherwise the check after the pass would prove
  // nothing.
  expect(onService(phone)).toEqual([['Дом', 0]])
  expect(await phone.pass()).toBe('ok')
  expect(onService(phone)).toEqual([
    ['Дом', 0],
    ['Дача', 2],
  ])
  // The colleague holds the same, and is asked nothing.
  await colleague.core.sync.inbound.run()
  await colleague.core.sync.run()
  expect(await colleague.rows('SELECT * FROM conflicts')).toEqual([])
  expect(onService(phone)).toHaveLength(2)
})

// No inbound run happens before the restore, so the phone has no entry read from the feed to
// compare with and has to notice the loss by its own delivery.
test('a phone that has only sent since, and read nothing, misses its last delivery in the feed', async () => {
  const phone = await phoneWithBackup()
  await phone.save(draftWith('Дача'))
  await phone.core.sync.run()
  phone.restoreService()
  await phone.pass()
  expect(onService(phone)).toHaveLength(2)
})

// The second argument of `edit` is the revision that the change expects. The phone hears of
// revision 2, while the restored service is back at 1 with the older name.
test('an older version there is a question, with both in sight', async () => {
  const phone = await phoneWithBackup()
  await phone.edit('Дом с лестницей', 1)
  await phone.core.sync.inbound.run()
  phone.restoreService()
  await phone.pass()
  const conflict = await phone.core.getConflict?.(phone.old.id)
  expect([conflict?.local.customerName, conflict?.server?.customerName]).toEqual([
    'Дом с лестницей',
    'Дом',
  ])
  // Choosing 'mine' has to send the newer version over the restored one, which the check of the
  // service then confirms.
  if (conflict) await phone.core.resolveConflict?.(phone.old.id, 'mine', conflict)
  await phone.pass()
  expect(onService(phone)).toEqual([['Дом с лестницей', 0]])
})

/**
 * Each case leaves one change waiting on the phone, made on top of a revision that the restored
 * service no longer has.
 */
const waiting: [what: string, wait: (phone: SignedInPhone, open: StoredEstimate) => unknown][] = [
  ['a save', (phone, open) => phone.save(draftWith('Дом с баней'), open)],
  ['a deletion', ({ core }, { id }) => core.deleteEstimate(id)],
  ['a photo', (phone, open) => phone.addPhoto(open)],
]
for (const [what, wait] of waiting)
  test(`${what} never goes over what others have brought to the same revision since`, async () => {
    const phone = await phoneWithBackup()
    await phone.edit('Дом с лестницей', 1)
    await phone.pass()
    const { data } = await phone.core.loadEstimate(phone.old.id)
    if (data.estimate) await wait(phone, data.estimate)
    phone.restoreService()
    // After the restore the service is at revision 1, and this edit makes another revision 2. The
    // waiting change also builds on a revision 2, so comparing numbers alone would let it through
    // over 'Дом с гаражом'.
    await phone.edit('Дом с гаражом', 1)
    await phone.pass()
    expect(onService(phone)).toEqual([['Дом с гаражом', 0]])
    // Just the save changes the name on the phone. With a waiting deletion or photo the local side
    // still shows the version heard before the restore.
    expect(await phone.core.getConflict?.(phone.old.id)).toMatchObject({
      local: { customerName: what === 'a save' ? 'Дом с баней' : 'Дом с лестницей' },
      server: { customerName: 'Дом с гаражом' },
    })
  })

// The phone's own save and the later edit both turn revision 1 into 2. Nothing waits to be sent,
// so the difference must be found while reading.
test('a phone that only reads notices somebody else at the revision of its own save', async () => {
  const phone = await phoneWithBackup()
  const { data } = await phone.core.loadEstimate(phone.old.id)
  await phone.save(draftWith('Дом с баней'), data.estimate)
  await phone.pass()
  phone.restoreService()
  await phone.edit('Дом с гаражом', 1)
  await phone.core.sync.inbound.run()
  expect(await phone.state(phone.old.id)).toBe('conflict')
})

test('a version that was chosen in a question is not given up for what somebody else has brought to its revision', async () => {
  const phone = await phoneWithBackup()
  await phone.save(draftWith('Дом с баней'), await phone.load())
  await phone.edit('Дом с лестницей', 1)
  await phone.core.sync.run()
  const question = await phone.core.getConflict?.(phone.old.id)
  // Taking the service's side brings 'Дом с лестницей' to the phone at revision 2 through the
  // question. That version has to be remembered as well as one from the feed, or the other
  // revision 2 below would pass unnoticed.
  if (question) await phone.core.resolveConflict?.(phone.old.id, 'server', question)
  phone.restoreService()
  await phone.edit('Дом с гаражом', 1)
  await phone.core.sync.inbound.run()
  expect(await phone.core.getConflict?.(phone.old.id)).toMatchObject({
    local: { customerName: 'Дом с лестницей' },
    server: { customerName: 'Дом с гаражом' },
  })
})

test('a save whose revision the feed gives to somebody else is not replaced by what came after', async () => {
  const phone = await phoneWithBackup()
  const { data } = await phone.core.loadEstimate(phone.old.id)
  await phone.save(draftWith('Дом с баней'), data.estimate)
  await phone.core.sync.run()
  await phone.core.db.run("DELETE FROM meta WHERE key LIKE 'unnamed%'") // as after a later delivery
  phone.restoreService()
  // Makes revisions 2 and 3 after the restore. The phone's save was also 2, so 3 looks like a
  // plain next step unless the phone sees that the 2 before it was somebody else's.
  for (const revision of [1, 2]) await phone.edit(`Дом ${revision}`, revision)
  await phone.core.sync.inbound.run()
  expect(await phone.core.getConflict?.(phone.old.id)).toMatchObject({
    local: { customerName: 'Дом с баней' },
    server: { customerName: 'Дом 2' },
  })
})

// The first case lets every GET under `/api/` lag, with 5 and then 12 seconds between the steps.
// The second lags in the list alone and moves the clock by a day, so that a comparison with the
// whole list is due.
for (const [where, sinceMs, betweenMs, lags] of [
  ['everywhere', 5000, 12_000, '/api/'],
  ['in a list of all that takes minutes to come', DAY_MS, 0, '/estimates?'],
] as const)
  test(`a second server that lags behind is no restored backup: ${where}`, async () => {
    const phone = await phoneWithBackup()
    const gone = await phone.save(draftWith('Гараж'))
    await phone.pass()
    // This state still has 'Гараж' and lacks everything done below: the deletion, the new name and
    // 'Дача'. An answer made from it looks just like one from a restored backup.
    const earlier = backupOf(phone.service)
    phone.clock.ms += sinceMs
    await phone.core.deleteEstimate(gone.id)
    await phone.core.sync.run()
    phone.clock.ms += betweenMs // The last delivery alone is new.
    const { data } = await phone.core.loadEstimate(phone.old.id)
    await phone.save(draftWith('Дом 2'), data.estimate)
    await phone.save(draftWith('Дача'))
    phone.line.pass = async ({ method, path, answer }) => {
      if (method !== 'GET' || !path.includes(lags)) return answer()
      const now = backupOf(phone.service)
      const { phoneSessions } = phone.service.state
      // The service is put into the earlier state for this one answer and back into the present
      // one right after it. The current sessions are carried over, so the phone stays signed in.
      // Other methods than GET reach the present state.
      restoreBackup(phone.service, earlier)
      phone.service.state.phoneSessions = phoneSessions
      const response = await answer()
      restoreBackup(phone.service, now)
      if (!path.includes('/estimates?')) return response
      // The clock moves on by 3 minutes while the list is being read, so what was recent when it
      // began is no longer so at its end.
      return comingSlowly(response, () => {
        phone.clock.ms += 3 * 60_000
      })
    }
    await phone.pass()
    await phone.pass()
    // The last pass gets current answers. Had the phone taken the lag for a backup, 'Гараж' would
    // have come back or a conflict would be left.
    phone.line.pass = ({ answer }) => answer()
    await phone.pass()
    expect(await phone.rows('SELECT * FROM conflicts')).toEqual([])
    expect(onService(phone)).toEqual([
      ['Дом 2', 0],
      ['Дача', 0],
    ])
    const orders = await phone.core.listEstimates(DEMO_MODULE)
    expect(orders.data.estimates?.map(({ customer }) => customer.name)).toEqual(['Дача', 'Дом 2'])
  })

for (const [when, laterMs] of [
  ['a minute later', 60_000],
  ['with the clock set back meanwhile', -3_600_000],
] as const)
  test(`deliveries that arrived in another order than their answers are no restored backup, ${when}`, async () => {
    const phone = await phoneWithBackup()
    const { core, clock, line, old, desk } = phone
    const other = await desk('POST', '', { estimate: draftWith('Дача') })
    const elsewhere = await desk('POST', '', { estimate: draftWith('Гараж') })
    await phone.pass()
    await phone.addPhoto(await phone.load())
    await phone.save(draftWith('Дача с баней'), await phone.load(other.id))
    // The photo is stopped before it reaches the service, while the PUT does arrive and loses just
    // its answer. The phone sees two failures, but the service has taken one of the two changes.
    line.pass = async ({ method, path, answer }) => {
      if (path.endsWith('/photos')) throw new TypeError('The photo is lost')
      const response = await answer()
      if (method === 'PUT') throw new TypeError('The answer is lost')
      return response
    }
    await core.sync.run()
    line.pass = ({ answer }) => answer()
    // More than the feed shows on one page.
    for (let change = 1; change <= 110; change += 1) await phone.edit('Гараж', change, elsewhere.id)
    clock.ms += laterMs
    // Both are repeated now. The save reached the service before the 110 edits and the photo comes
    // after them, so the order of arrival differs from what the answers suggest.
    await core.sync.run()
    await phone.save(draftWith('Дом с баней'), await phone.load())
    // Expecting revision 2 works because the photo has raised this estimate from 1. The phone's
    // save is still unsent, which makes this an ordinary conflict.
    await phone.edit('Дом с гаражом', 2)
    await core.sync.inbound.run()
    // The beginning of the message tells the cause: an ordinary change on the service, not a
    // restored backup.
    expect((await core.getConflict?.(old.id))?.message).toMatch(/^Смета изменена на сервере/)
  })

// In the first case the new estimate is made early, is lost on its way and is repeated two hours
// later. In the second it is made after the clock went back an hour, so its delivery seems older
// than the one before it.
test.each([
  ['repeated after it was lost on its way', true, 7_200_000],
  ['sent with the clock set back', false, -3_600_000],
])(
  'a backup lacks an estimate that was %s: it is missed in the feed',
  async (_, isRepeated, laterMs) => {
    const phone = await phoneWithBackup()
    const { core, line, clock, service } = phone
    await phone.save(draftWith('Дом 2'), await phone.load())
    const made = isRepeated && (await phone.save(draftWith('Новая')))
    // Throwing before `answer()` means that the new estimate never arrives. Throwing after it
    // means that the service has the change and the phone does not know.
    line.pass = async ({ method, path, answer }) => {
      if (made && path.includes(made.id)) throw new TypeError('The new estimate is lost')
      const response = await answer()
      if (made && method === 'PUT') throw new TypeError('The answer is lost')
      return response
    }
    await core.sync.run()
    line.pass = ({ answer }) => answer()
    // Taken between the two runs, so it holds 'Дом 2' but not 'Новая'.
    const backup = backupOf(service)
    clock.ms += laterMs
    if (!isRepeated) await phone.save(draftWith('Новая'))
    await core.sync.run()
    const { phoneSessions } = service.state
    restoreBackup(service, backup)
    Object.assign(service.state, { phoneSessions })
    clock.ms += 300_000
    await phone.pass()
    expect(onService(phone).map(([name]) => name)).toEqual(['Дом 2', 'Новая'])
  },
)

/** The answer begins at once, and much happens before its end. */
function comingSlowly({ body, status, headers }: Response, flush: () => void): Response {
  return new Response(body?.pipeThrough(new TransformStream({ flush })) ?? null, {
    status,
    headers,
  })
}

// The service writes the list before the restore, but its end arrives after it. The version in it
// therefore belongs to the time before.
test('a version in a list of all is as old as the beginning of that list', async () => {
  const office = await phoneWithBackup()
  await office.edit('Дом с лестницей', 1)
  const phone = await signedInPhone({ service: office.service })
  phone.line.pass = async ({ path, answer }) => {
    const response = await answer()
    if (!path.includes('/estimates?')) return response
    // Put back at once, so that the restore happens during the first list and not again with a
    // later one.
    phone.line.pass = (next) => next.answer()
    return comingSlowly(response, () => {
      office.restoreService()
      phone.clock.ms = office.clock.ms
    })
  }
  await phone.core.sync.inbound.run()
  await phone.core.sync.inbound.run()
  // Makes revisions 2, 3 and 4 on the restored service. The phone holds the earlier revision 2, so
  // it must ask instead of simply moving on to 4.
  for (const revision of [1, 2, 3]) await office.edit(`Дом ${revision}`, revision)
  await phone.core.sync.inbound.run()
  expect(await phone.core.getConflict?.(office.old.id)).toMatchObject({
    local: { customerName: 'Дом с лестницей' },
    server: { customerName: 'Дом 3' },
  })
})

test('a version is as old as the answer that told of it, however long its photos took', async () => {
  const phone = await phoneWithBackup()
  const colleague = await signedInPhone({ service: phone.service })
  await phone.edit('Дом с лестницей', 1)
  await colleague.core.sync.inbound.run()
  await colleague.addPhoto(await phone.load())
  await colleague.core.sync.run()
  phone.line.pass = async ({ path, answer }) => {
    const response = await answer()
    // The restore falls between the answer that told of the version and the end of its photo
    // download. Dating the version by the end of the download would place it after the restore.
    if (path.endsWith('/full')) phone.restoreService()
    return response
  }
  await phone.core.sync.inbound.run()
  await phone.core.sync.inbound.run()
  for (const revision of [1, 2, 3]) await phone.edit(`Дом ${revision}`, revision)
  await phone.core.sync.inbound.run()
  expect(await phone.core.getConflict?.(phone.old.id)).toMatchObject({
    local: { customerName: 'Дом с лестницей' },
    server: { customerName: 'Дом 3' },
  })
})

// The phone heard revision 3, whose name is 'Дом' again, and the backup has revision 1 with the
// same content. The row goes down from 3 to 1 without a question.
test('where both say the same, only the revision is taken', async () => {
  const phone = await phoneWithBackup()
  await phone.edit('Дом 2', 1)
  await phone.edit('Дом', 2)
  await phone.core.sync.inbound.run()
  phone.restoreService()
  await phone.pass()
  expect(await phone.rows('SELECT server_revision, sync_state FROM estimates')).toEqual([
    { server_revision: 1, sync_state: 'synced' },
  ])
})

test('an estimator is asked about her new estimate where an owner was the first to bring it back', async () => {
  const owner = await phoneWithBackup()
  const phone = await signedInPhone({ service: owner.service, login: 'anna' })
  // Her save reaches the service, but she never learns of it. The owner can therefore download the
  // estimate while her phone still holds it as unsent.
  phone.line.pass = async ({ method, answer }) => {
    const response = await answer()
    if (method === 'PUT') throw new TypeError('The answer is lost')
    return response
  }
  const made = await phone.save(draftWith('Дача'))
  await phone.core.sync.run()
  await owner.pass()
  owner.restoreService()
  // The owner's phone brings the estimate back before hers has noticed the restore.
  await owner.pass()
  phone.line.pass = ({ answer }) => answer()
  phone.clock.ms += DAY_MS
  await phone.core.sync.run()
  await phone.core.sync.inbound.run()
  expect((await phone.core.getConflict?.(made.id))?.kind).toBe('deleted_on_server')
})

test('a photo outlasts a conflict over an estimate that another phone brings back without it', async () => {
  const phone = await phoneWithBackup()
  const made = await phone.save(draftWith('Дача'))
  await phone.addPhoto(made)
  await phone.pass()
  await phone.save(draftWith('Дача с баней'), { ...made, revision: 1 })
  // Expects 2 because the photo has raised the estimate from 1. The phone's own save builds on 1,
  // so the two collide.
  const change = { expectedRevision: 2, estimate: draftWith('Дача с гаражом') }
  await phone.desk('PUT', `/${made.id}`, change)
  await phone.pass()
  expect(await phone.state(made.id)).toBe('conflict')
  phone.restoreService()
  await phone.pass()
  // Expecting revision 0 creates the estimate anew on the restored service, this time without the
  // photo that the phone still holds.
  await phone.desk('PUT', `/${made.id}`, { ...change, expectedRevision: 0 })
  await phone.pass()
  const conflict = await phone.core.getConflict?.(made.id)
  if (conflict) await phone.core.resolveConflict?.(made.id, 'mine', conflict)
  await phone.pass()
  // The 1 is the point here: settling the question with 'mine' must bring the photo back along
  // with the name.
  expect(onService(phone)).toEqual([
    ['Дом', 0],
    ['Дача с баней', 1],
  ])
})

// Goes through both ways in which `finish` treats a photo that the service lacks: sent again while
// its origin is 'local', deleted once it has been seen there.
test('a photo that the service took and never showed goes out again, until somebody removes it there', async () => {
  const phone = await phoneWithBackup()
  const { data } = await phone.core.loadEstimate(phone.old.id)
  if (!data.estimate) throw new Error(data.error)
  await phone.addPhoto(data.estimate)
  await phone.core.sync.run()
  phone.restoreService()
  // Without these marks nothing on the phone tells of the backup: the estimate just has a newer version.
  await phone.core.db.run("DELETE FROM meta WHERE key <> 'schema_version'")
  // The photo had raised the estimate to 2, and these edits lead the restored service to 3. To the
  // phone that looks like normal progress, apart from the lacking photo.
  for (const revision of [1, 2]) await phone.edit(`Дом ${revision}`, revision)
  await phone.pass()
  await phone.pass()
  expect(onService(phone)).toEqual([['Дом 2', 1]])
  const [photo] = await phone.rows('SELECT id, room_id FROM attachments')
  await phone.desk('DELETE', `/${phone.old.id}/rooms/${photo?.room_id}/photos/${photo?.id}`)
  await phone.pass()
  // The row and its files must both be gone; a file left behind would show in the size.
  expect([await phone.rows('SELECT id FROM attachments'), phone.files.files.size]).toEqual([[], 0])
})

// Its deletion came after the backup, so the restored service has the estimate again at an earlier
// revision. The open question must change its kind and show that version instead of still speaking
// of a deletion.
test('whoever was asked about a deletion sees that the estimate is there again', async () => {
  const phone = await phoneWithBackup()
  const { data } = await phone.core.loadEstimate(phone.old.id)
  await phone.edit('Дом 2', 1)
  await phone.pass()
  await phone.save(draftWith('Дом 3'), data.estimate)
  await phone.desk('DELETE', `/${phone.old.id}?expectedRevision=2`)
  await phone.pass()
  expect((await phone.core.getConflict?.(phone.old.id))?.kind).toBe('deleted_on_server')
  phone.restoreService()
  await phone.pass()
  expect(await phone.core.getConflict?.(phone.old.id)).toMatchObject({
    kind: 'revision',
    server: { customerName: 'Дом' },
  })
})

test('what no feed has shown comes back within a day', async () => {
  const phone = await phoneWithBackup()
  await phone.save(draftWith('Дача'))
  await phone.pass()
  phone.restoreService()
  // New estimates fill the feed after the restore, so its length no longer gives the loss away.
  for (const name of ['Офис', 'Склад']) await phone.desk('POST', '', { estimate: draftWith(name) })
  await phone.core.db.run('DELETE FROM meta') // as after a comparison
  await phone.pass()
  // 'Дом', 'Офис' and 'Склад': a pass without the marks does not miss 'Дача' yet.
  expect(onService(phone)).toHaveLength(3)
  // Makes the daily comparison due. A live estimate of the phone that the whole list lacks then
  // counts as a sign of a backup, and 'Дача' is sent again.
  phone.clock.ms += DAY_MS
  await phone.pass()
  expect(onService(phone).map(([name]) => name)).toEqual(['Дом', 'Офис', 'Склад', 'Дача'])
})
