// The service goes on with a backup, and something happens to an estimate just before the phone compares
// everything, or in the middle of it.

import { expect, test } from 'vitest'
import { forgetChanges, onService, phoneWithBackup } from '../../../../tests/phone-with-backup.ts'
import { DEMO_MODULE, draftWith } from '../../../../tests/signed-in-phone.ts'

const HOUR_MS = 60 * 60_000

type Phone = Awaited<ReturnType<typeof phoneWithBackup>>

const sides = async ({ core }: Phone, id: string) => {
  const conflict = await core.getConflict?.(id)
  return [conflict?.local.customerName, conflict?.server?.customerName]
}

/** Runs once, when the service has made its list and the phone has not got it yet. */
function duringList({ line }: Phone, task: () => Promise<unknown>) {
  line.pass = async ({ path, answer }) => {
    // The answer is awaited before the task runs, so the list describes the service as it was
    // before the task, and the phone receives it only afterwards.
    const response = await answer()
    if (!path.includes('/estimates?')) return response
    // The line is opened again before the task starts: the task may send requests of its own, and
    // a later list must not start it a second time.
    line.pass = (next) => next.answer()
    await task()
    return response
  }
}

/** The employee is asked about the estimate, and the service then loses the version that he is shown. */
async function askedBeforeAccident(phone: Phone, id: string) {
  // Loaded before the office's edit, so that the save below builds on the earlier text and the
  // pass ends in a conflict: "Дом с баней" on the phone, "Дом с гаражом" on the service. The
  // returned function answers with that conflict even after the restore.
  const open = await phone.load(id)
  await phone.edit('Дом с гаражом', 1, id)
  await phone.save(draftWith('Дом с баней'), open)
  await phone.pass()
  const conflict = await phone.core.getConflict?.(id)
  expect(conflict?.server?.customerName).toBe('Дом с гаражом')
  phone.restoreService()
  return async () => {
    if (conflict) await phone.core.resolveConflict?.(id, 'server', conflict)
  }
}

// Both cases make the choice between the making of the list and its arrival. They differ in what
// makes the phone compare: the restore itself, or the 25 hours that pass after an earlier run.
for (const when of ['after an accident', 'once a day'])
  test(`a version chosen while the phone compares everything ${when} goes over nobody's work`, async () => {
    const phone = await phoneWithBackup()
    const { core, old } = phone
    const choose = await askedBeforeAccident(phone, old.id)
    if (when === 'once a day') {
      await core.db.run("DELETE FROM meta WHERE key LIKE 'last%'") // as after a comparison
      for (const name of ['Офис', 'Склад'])
        await phone.desk('POST', '', { estimate: draftWith(name) })
      await core.sync.inbound.run()
      phone.clock.ms += 25 * HOUR_MS
    }
    duringList(phone, choose)
    expect((await core.sync.inbound.run()).kind).toBe('waiting') // so that it asks again by itself
    await phone.edit('Дом с верандой', 1)
    await phone.save(draftWith('Дом у реки'), await phone.load())
    await phone.pass()
    expect(onService(phone)[0]).toEqual(['Дом с верандой', 0])
    // The revision of the chosen version dates from before the restore. Measured against it, the
    // office's later edit could pass for one already seen (isSeen in versions.ts), and the
    // question would not come.
    expect(await sides(phone, old.id)).toEqual(['Дом у реки', 'Дом с верандой'])
  })

test('a version chosen meanwhile is not replaced unasked, though only the unfinished comparison showed the accident', async () => {
  const phone = await phoneWithBackup()
  const { core, old } = phone
  const choose = await askedBeforeAccident(phone, old.id)
  forgetChanges(phone)
  duringList(phone, choose)
  expect((await core.sync.inbound.run()).kind).toBe('waiting')
  await phone.edit('Дом у реки', 1)
  await phone.edit('Дом с верандой', 2)
  forgetChanges(phone)
  await phone.pass()
  // The phone has saved nothing since the choice, and applyServerChange takes a newer version over
  // a synced copy without asking. The question shows that the change counted as coming from a
  // backup.
  expect(await sides(phone, old.id)).toEqual(['Дом с гаражом', 'Дом с верандой'])
})

test('an estimate that the service has lost goes out anew, whatever is chosen while the phone compares everything', async () => {
  const phone = await phoneWithBackup()
  const { id } = await phone.save(draftWith('Дача'))
  await phone.pass()
  // The argument is awaited first, so the pass inside askedBeforeAccident runs over the open line
  // and only the next list is held up.
  duringList(phone, await askedBeforeAccident(phone, id))
  await phone.pass()
  await phone.pass()
  // "Дом" is what the backup still holds. "Дача" is missing from it, and the phone sends that
  // estimate again with the text chosen in the conflict, "Дом с гаражом".
  expect(onService(phone)).toEqual([
    ['Дом', 0],
    ['Дом с гаражом', 0],
  ])
})

test('an estimate that is withdrawn goes, whatever is chosen while the phone compares everything', async () => {
  const phone = await phoneWithBackup()
  const { core, service, old } = phone
  const owner = service.state.accounts.find(({ login }) => login === 'owner')
  if (!owner) throw new Error('The demo company has no owner')
  const own = await phone.save(draftWith('Дача'))
  const open = await phone.load()
  await phone.edit('Дом с гаражом', 1)
  await phone.save(draftWith('Дом с баней'), open)
  await phone.pass()
  const conflict = await core.getConflict?.(old.id)
  owner.role = 'estimator'
  forgetChanges(phone)
  duringList(phone, async () => {
    if (conflict) await core.resolveConflict?.(old.id, 'server', conflict)
  })
  await phone.pass()
  phone.clock.ms += 25 * HOUR_MS
  await phone.save(draftWith('Дача у реки'), await phone.load(own.id))
  await phone.edit('Дача с баней', 1, own.id)
  await core.sync.inbound.run()
  // The messages in versions.ts begin differently: "Сервер вернулся" after a restore, "Смета
  // изменена на сервере" after edits on both sides. The match shows that an estimate missing from
  // the list was not taken for a sign of a backup.
  expect((await core.getConflict?.(own.id))?.message).toMatch(/^Смета изменена на сервере/)
})

test('what the phone has heard before it slept through the accident is not taken for newer than the list', async () => {
  const phone = await phoneWithBackup()
  const { core, clock, line, old } = phone
  await phone.edit('Дом с гаражом', 1)
  await phone.pass()
  await phone.save(draftWith('Дом с баней'), await phone.load())
  const made = await phone.save(draftWith('Дача'))
  line.pass = async ({ path, answer }) => {
    const response = await answer()
    // The answer exists before the restore, so the phone hears about "Дача" from a service that
    // has lost it by the time the answer arrives.
    if (path.endsWith(made.id)) {
      phone.restoreService()
      line.pass = (next) => next.answer()
    }
    return response
  }
  await core.sync.run()
  // So that the phone asks again by itself.
  expect((await core.sync.inbound.run()).kind).toBe('waiting')
  clock.ms += 15_000
  await phone.pass()
  expect(onService(phone)).toEqual([
    ['Дом', 0],
    ['Дача', 0],
  ])
  expect(await sides(phone, old.id)).toEqual(['Дом с баней', 'Дом'])
})

/**
 * Each row holds the words for the title, the act whose answer gets lost, and what the service
 * must hold in the end. One photo, not two, shows that sending it again added nothing.
 */
const repeated: [what: string, act: (phone: Phone) => Promise<unknown>, left: unknown[]][] = [
  [
    'photo',
    async (phone) => phone.addPhoto(await phone.load()),
    [
      ['Дом', 1],
      ['Дача с баней', 0],
    ],
  ],
  [
    'photo of an estimate that a colleague has deleted since',
    async (phone) => phone.addPhoto(await phone.load()),
    [['Дача с баней', 0]],
  ],
  [
    'photo of an estimate that was saved just before and that a colleague has deleted since',
    async (phone) => {
      // The save is delivered while the line still works, so that only the photo's answer is lost
      // later.
      const saved = await phone.save(draftWith('Дом у реки'), await phone.load())
      await phone.core.sync.run()
      await phone.addPhoto(saved)
    },
    [['Дача с баней', 0]],
  ],
  ['deletion', ({ core, old }) => core.deleteEstimate(old.id), [['Дача с баней', 0]]],
]
for (const [what, act, left] of repeated)
  test(`a ${what} whose answer came only after a comparison is no restored backup`, async () => {
    const phone = await phoneWithBackup()
    const { core, clock, line } = phone
    const other = await phone.desk('POST', '', { estimate: draftWith('Дача') })
    await phone.pass()
    await act(phone)
    line.pass = async ({ method, answer }) => {
      const response = await answer()
      // The service has already done the work when this is thrown, so the phone takes a finished
      // request for a failed one. A broken connection makes fetch reject with a TypeError too.
      if (method !== 'GET') throw new TypeError('Failed to fetch')
      return response
    }
    await core.sync.run()
    line.pass = ({ answer }) => answer()
    const there = phone.service.records.find('estimates', phone.old.id)
    if (what.includes('colleague'))
      await phone.desk('DELETE', `/${phone.old.id}?expectedRevision=${there?.revision}`)
    await core.db.run('DELETE FROM sync_cursor') // as after a long absence
    await core.sync.inbound.run()
    clock.ms += 60_000
    await phone.pass()
    clock.ms += 60_000
    await phone.save(draftWith('Дача у реки'), await phone.load(other.id))
    await phone.edit('Дача с баней', 1, other.id)
    await core.sync.inbound.run()
    expect(onService(phone)).toEqual(left)
    expect((await core.getConflict?.(other.id))?.message).toMatch(/^Смета изменена на сервере/)
  })

test('what a comparison has settled while a photo was about to leave is not awaited in the feed again', async () => {
  const phone = await phoneWithBackup()
  const { core, clock, line, old } = phone
  const other = await phone.desk('POST', '', { estimate: draftWith('Дача') })
  await phone.pass()
  await phone.addPhoto(await phone.load())
  await core.sync.run()
  clock.ms += 60_000
  await phone.addPhoto(await phone.load())
  await phone.save(draftWith('Дача у реки'), await phone.load(other.id))
  line.pass = async ({ method, path, answer }) => {
    const response = await answer()
    // Two moments are caught in turn: the phone's question about the estimate, where a whole
    // comparison is slipped in, and then the photo's upload, where the office edits the other
    // estimate and the phone reads the feed.
    const isQuestion = method === 'GET' && path.endsWith(old.id)
    if (!isQuestion && !path.endsWith('/photos')) return response
    // The nested run sends requests over the same line, and this handler would catch them as well.
    // After the question it is put back to wait for the upload; after the upload the line stays
    // open.
    const { pass } = line
    line.pass = (next) => next.answer()
    if (isQuestion)
      await core.db.run('DELETE FROM sync_cursor') // as after a long absence
    else await phone.edit('Дача с баней', 1, other.id)
    await core.sync.inbound.run()
    if (isQuestion) line.pass = pass
    return response
  }
  await core.sync.run()
  expect((await core.getConflict?.(other.id))?.message).toMatch(/^Смета изменена на сервере/)
})

test('an accident shows also where only estimates that the phone cannot see have changed for a while', async () => {
  const phone = await phoneWithBackup()
  const { core, service, old } = phone
  const workElsewhere = () => {
    const module = service.state.modules.find(({ key }) => key === DEMO_MODULE)
    if (!module) throw new Error('The demo company is missing')
    // Only the service's counter moves, and no change is recorded with it, which is how work on
    // estimates hidden from this phone looks from outside.
    module.latestSeq += 60
  }
  await phone.edit('Дом с гаражом', 1)
  workElsewhere()
  await core.db.run('DELETE FROM sync_cursor') // as after a long absence
  await core.db.run("DELETE FROM meta WHERE key = 'last_change'")
  await phone.pass()
  phone.restoreService()
  await phone.edit('Дом с баней', 1)
  workElsewhere()
  await phone.edit('Дом с верандой', 2)
  await phone.pass()
  // The phone never saved anything here, so unsent work cannot be the reason for the question.
  // Without the sign of a backup, "Дом с верандой" would simply have replaced "Дом с гаражом" as a
  // newer version.
  expect(await sides(phone, old.id)).toEqual(['Дом с гаражом', 'Дом с верандой'])
})
