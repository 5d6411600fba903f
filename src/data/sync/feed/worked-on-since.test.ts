// The service goes on with a backup, and somebody works on the older version before a phone that holds the newer
// one has reported.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { backupOf, restoreBackup } from '../../../../platform/service/test-client.ts'
import { forgetChanges, onService, phoneWithBackup } from '../../../../tests/phone-with-backup.ts'
import {
  DEMO_MODULE,
  draftWith,
  type SignedInPhone,
  signedInPhone,
} from '../../../../tests/signed-in-phone.ts'
import type { StoredEstimate } from '../../data-source/contract.ts'

// The `void` matters: Vitest takes a function returned by beforeEach for a clean-up step, and
// spyOn returns a function. Without it the muted warn would itself be called after each test.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(() => vi.restoreAllMocks())

const HOUR_MS = 60 * 60_000

/**
 * Gives the names on both sides of an open question, the phone's first and the service's second.
 * With no question open both are undefined, so a test that expects two names also fails when the
 * phone has taken or sent a version unasked.
 */
const sides = async ({ core }: SignedInPhone, id: string) => {
  const conflict = await core.getConflict?.(id)
  return [conflict?.local.customerName, conflict?.server?.customerName]
}

/** Sees only what she has made herself: an estimate of the time before the backup. */
async function estimator() {
  let own = ''
  const phone = await phoneWithBackup(async (signedIn) => {
    // The role changes before the save, so the estimate is made and sent by an account that is an
    // estimator already. The id gets out of the callback through `own`, which is filled once
    // phoneWithBackup has resolved.
    const account = signedIn.service.state.accounts.find(({ login }) => login === 'owner')
    if (account) account.role = 'estimator'
    own = (await signedIn.save(draftWith('Квартира'))).id
    await signedIn.core.sync.run()
  })
  // The revision that the next change to the other estimate has to build on. An accepted edit
  // raises it by one: beginning at 1, three changes name 1, 2 and 3.
  let changesElsewhere = phone.old.revision
  const workElsewhere = async (count: number) => {
    for (let change = 0; change < count; change += 1) {
      await phone.edit('Дом', changesElsewhere)
      changesElsewhere += 1
    }
  }
  // The counter has to go back together with the service. Left where it was, say at 151, the next
  // edit would name a revision that the restored estimate has not reached.
  const restoreService = () => {
    phone.restoreService()
    changesElsewhere = phone.old.revision
  }
  // The order counts: `restoreService` stands after the spread and so takes the place of the
  // phone's own, which knows nothing of the counter.
  return { ...phone, own, workElsewhere, restoreService }
}

/** A new estimate can't be sent, and the comparison waits for it: the phone takes the others' versions from the list. */
async function listBesideUnsent({ save, line, core }: SignedInPhone) {
  await save(draftWith('Дача'))
  // Nothing here takes this handler off again. Saves go on failing in the test that called, so the
  // new estimate stays unsent through the accident and the later inbound runs as well.
  line.pass = async ({ method, answer }) => {
    if (method === 'PUT') throw new TypeError('Failed to fetch')
    return answer()
  }
  await core.sync.run()
  expect((await core.sync.inbound.run()).kind).toBe('waiting')
}

for (const [office, count] of [
  ['a quiet', 0],
  ['a busy', 150],
] as const)
  test(`what an estimator has saved in ${office} office is not replaced by a version that she never saw`, async () => {
    const phone = await estimator()
    await phone.workElsewhere(1)
    await phone.save(draftWith('Квартира с балконом'), await phone.load(phone.own))
    await phone.pass()
    await phone.workElsewhere(count)
    await phone.pass()

    // Back to revision 1 of her estimate, while the phone holds its own revision 2. The two edits
    // below make 2 and 3, so by number alone the service's version looks like a plain successor of
    // hers. The changes elsewhere, one more than before the accident, carry the feed past the
    // place where the phone left it.
    phone.restoreService()
    await phone.edit('Квартира с нишей', 1, phone.own)
    await phone.workElsewhere(count + 1)
    await phone.edit('Квартира с аркой', 2, phone.own)
    await phone.core.sync.inbound.run()
    expect(await sides(phone, phone.own)).toEqual(['Квартира с балконом', 'Квартира с аркой'])
  })

test('what a new phone has got in a busy office is not replaced by a version that it never saw', async () => {
  const { service, own, edit, workElsewhere, restoreService } = await estimator()
  await edit('Квартира с балконом', 1, own)
  await workElsewhere(60)
  // This phone signs in after the edit, so the first thing it gets is revision 2, and it has made
  // nothing itself. What it holds must still become the local side of a question, since the
  // service lost that version.
  const phone = await signedInPhone({ service })
  await phone.core.sync.inbound.run()

  restoreService()
  await workElsewhere(90)
  // From the restored revision 1 the loop makes 2 and then 3, named after the revision each was
  // built on. 'Квартира 2' is therefore revision 3, the latest.
  for (const revision of [1, 2]) await edit(`Квартира ${revision}`, revision, own)
  await phone.core.sync.inbound.run()
  expect(await sides(phone, own)).toEqual(['Квартира с балконом', 'Квартира 2'])
})

test('what an estimator has delivered is missed in the feed before a later version takes its place', async () => {
  const phone = await estimator()
  await phone.workElsewhere(150)
  await phone.pass()
  await phone.save(draftWith('Квартира с балконом'), await phone.load(phone.own))
  // Only the outgoing run: the save is delivered, but the phone has not read the feed since. Its
  // last look at the feed is older than its delivery when the accident comes.
  await phone.core.sync.run()

  phone.restoreService()
  await phone.edit('Квартира с нишей', 1, phone.own)
  // The colleague's first version lies between the accident and 160 other changes, the second
  // between those and 150 more. Her lost delivery has to be noticed before the later one, revision
  // 3, is taken over her revision 2.
  await phone.workElsewhere(160)
  await phone.edit('Квартира с аркой', 2, phone.own)
  await phone.workElsewhere(150)
  await phone.core.sync.inbound.run()
  expect(await sides(phone, phone.own)).toEqual(['Квартира с балконом', 'Квартира с аркой'])
})

test('a photo that an estimator has delivered does not go unasked when an older version of its estimate is deleted', async () => {
  const phone = await estimator()
  await phone.edit('Квартира с балконом', 1, phone.own)
  await phone.addPhoto(await phone.load(phone.own))
  await phone.core.sync.run()

  phone.restoreService()
  // Revision 1 is what the backup holds; the renamed estimate with the photo was later. The
  // deletion therefore concerns a version older than the one the phone has, and the phone must ask
  // instead of dropping the photo with it.
  await phone.desk('DELETE', `/${phone.own}?expectedRevision=1`)
  await phone.workElsewhere(150)
  await phone.pass()
  expect((await phone.core.getConflict?.(phone.own))?.kind).toBe('deleted_on_server')
})

for (const [noticed, hasPhoto, isForgotten] of [
  ['in the feed', false, false],
  ['in the feed, which has forgotten it since', false, true],
  ['by a photo that waits, and the feed has forgotten it since', true, true],
] as const)
  test(`a comparison that broke off is made up for: the accident was noticed ${noticed}`, async () => {
    const phone = await phoneWithBackup()
    await phone.save(draftWith('Дом с баней'), await phone.load())
    await phone.pass()
    if (hasPhoto) await phone.addPhoto(await phone.load())
    phone.restoreService()
    await phone.edit('Дом 1', 1)
    // Cuts the comparison off at a different point in each case: with a waiting photo at the feed,
    // otherwise at the list. The pass has to end as 'unreachable', or the break did not happen and
    // the rest would prove nothing.
    phone.line.pass = async ({ path, answer }) => {
      if (path.includes(hasPhoto ? '/changes' : '/estimates?'))
        throw new TypeError('Failed to fetch')
      return answer()
    }
    expect(await phone.pass()).toBe('unreachable')
    phone.line.pass = ({ answer }) => answer()
    await phone.edit('Дом 2', 2)
    // Another version has come since, and in two of the cases the feed no longer tells of the
    // accident. What was noticed before the break has to be remembered by the phone itself.
    if (isForgotten) forgetChanges(phone)
    await phone.pass()
    expect(await sides(phone, phone.old.id)).toEqual(['Дом с баней', 'Дом 2'])
    const conflict = await phone.core.getConflict?.(phone.old.id)
    // Answering 'mine' sends the phone's version out in the next pass. The pair checked after it
    // is the name and the number of photos, so the waiting photo has to arrive too: 1 with a
    // photo, 0 without.
    if (conflict) await phone.core.resolveConflict?.(phone.old.id, 'mine', conflict)
    await phone.pass()
    expect(onService(phone)).toEqual([['Дом с баней', Number(hasPhoto)]])

    // That accident is over: a colleague's next version is nothing to ask about.
    const [there] = phone.service.records.list('estimates')
    // The revision is read from the service, as the answer to the question has raised it by then.
    // The phone now has no work of its own, so the colleague's version must simply come in.
    await phone.edit('Дом с гаражом', there?.revision ?? 0)
    forgetChanges(phone)
    await phone.pass()
    expect((await phone.load()).customer.name).toBe('Дом с гаражом')
  })

test('a list that came just before an accident does not undo the comparison after it', async () => {
  const phone = await phoneWithBackup()
  await phone.edit('Дом с баней', 1)
  await phone.pass()
  phone.clock.ms += 24 * HOUR_MS
  // Lets the service go back once only. Without the flag, a further list request in the same run
  // would restore it again.
  let isFromBackup = false
  phone.line.pass = async ({ path, answer }) => {
    // The answer is fetched before the service is restored, so the list still tells of 'Дом с
    // баней' while later requests meet 'Дом'. Restoring first would give a list that agrees with
    // the backup, and the case would be gone.
    const response = await answer()
    if (path.includes('/estimates?') && !isFromBackup) {
      isFromBackup = true
      phone.restoreService()
    }
    return response
  }
  await phone.core.sync.inbound.run()
  expect(await sides(phone, phone.old.id)).toEqual(['Дом с баней', 'Дом'])
})

test('a delivery since the accident does not hide that an earlier one was lost', async () => {
  const phone = await phoneWithBackup()
  await phone.save(draftWith('Дом с баней'), await phone.load())
  await phone.core.sync.run()
  phone.restoreService()
  // The lost save was revision 2; these edits make 2 and 3 anew. The photo is then delivered on
  // top, and that fresh success must not pass for proof that the save is still there.
  for (const revision of [1, 2]) await phone.edit(`Дом ${revision}`, revision)
  await phone.addPhoto(await phone.load())
  await phone.pass()
  expect(await sides(phone, phone.old.id)).toEqual(['Дом с баней', 'Дом 2'])
})

for (const [what, hasOther] of [
  ['another estimate is from the backup', true],
  ['a change has no entry', false],
])
  test(`a phone with no entry to know the feed by sees that ${what}, before it takes a version`, async () => {
    const phone = await phoneWithBackup((signedIn) =>
      signedIn.desk('POST', '', { estimate: draftWith('Дача') }),
    )
    const other = phone.service.records.list('estimates')[1]?.id
    if (hasOther) await phone.edit('Дача с баней', 1, other)
    else await phone.desk('POST', '', { estimate: draftWith('Гараж') })
    await phone.edit('Дом с баней', 1)
    await phone.pass()
    await phone.core.db.run("DELETE FROM meta WHERE key = 'last_change'") // as after a busy hour

    // Both cases make two changes after the first backup and three after the restore, so the feed
    // is longer than it was and its length gives nothing away. The first case has the other
    // estimate back in its old state, the second has a change that was never repeated.
    phone.restoreService()
    await phone.edit('Дом с гаражом', 1)
    if (hasOther) await phone.desk('POST', '', { estimate: draftWith('Офис') })
    else await phone.edit('Дом с аркой', 2)
    // Revision 2 follows from one edit since the restore, 3 from two. The result is revision 3 or
    // 4, in both cases above the 2 that the phone holds.
    await phone.edit('Дом с верандой', hasOther ? 2 : 3)
    await phone.core.sync.inbound.run()
    expect(await sides(phone, phone.old.id)).toEqual(['Дом с баней', 'Дом с верандой'])
  })

for (const [line, taken] of [
  ['breaks off', 'Дом'],
  ['holds', 'Дом с гаражом'],
])
  test(`a version is taken with its own entry, by which the phone will know the feed: the line ${line}`, async () => {
    const phone = await phoneWithBackup()
    await phone.edit('Дом с баней', 1)
    let hasGoneOn = false
    phone.line.pass = async ({ path, answer }) => {
      // This check stands before the flag is set, so the request for the estimate is itself still
      // answered, with revision 3 made a moment earlier. Only requests after it fail. The phone
      // then keeps 'Дом', as it could not read the entry that belongs to the version it was given.
      if (hasGoneOn && line === 'breaks off') throw new TypeError('Failed to fetch')
      if (!hasGoneOn && path.endsWith(phone.old.id)) {
        hasGoneOn = true
        await phone.edit('Дом с гаражом', 2)
      }
      return answer()
    }
    await phone.core.sync.inbound.run()
    expect((await phone.load()).customer.name).toBe(taken)
  })

for (const [what, isPhoto] of [
  ['photo', true],
  ['save', false],
] as const)
  test(`a ${what} whose answer was lost lets no later save go over what others have made of the estimate`, async () => {
    const phone = await phoneWithBackup()
    let open = await phone.load()
    if (isPhoto) await phone.addPhoto(open)
    else open = await phone.save(draftWith('Дом с баней'), open)
    phone.line.pass = async ({ method, path, answer }) => {
      // The service handles the request before the error is thrown: the photo or save is stored,
      // and just the phone does not learn of it. Throwing first would test a delivery that never
      // took place.
      const response = await answer()
      // The estimate, which is asked for next, does not get through either.
      if (method !== 'GET' || path.endsWith(open.id)) throw new TypeError('Failed to fetch')
      return response
    }
    await meetAfterAccident(phone, open)
    expect(await sides(phone, phone.old.id)).toEqual(['Дом с верандой', 'Дом с гаражом'])
  })

// The lost save and the colleague's edit after the restore each turn revision 1 into 2, so the
// number cannot tell them apart. Here reads get through and only answers to saves are lost, unlike
// in the test before.
test('a save whose answer was lost is known by its time, too', async () => {
  const phone = await phoneWithBackup()
  const saved = await phone.save(draftWith('Дом с баней'), await phone.load())
  phone.line.pass = async ({ method, answer }) => {
    const response = await answer()
    if (method === 'PUT') throw new TypeError('Failed to fetch')
    return response
  }
  await meetAfterAccident(phone, saved)
  expect(onService(phone)).toEqual([['Дом с гаражом', 0]])
  expect(await sides(phone, phone.old.id)).toEqual(['Дом с верандой', 'Дом с гаражом'])
})

test('a version that others have made just before the list is not replaced by one that came after an accident', async () => {
  const { service, edit, restoreService, clock, old } = await phoneWithBackup()
  const phone = await signedInPhone({ service })
  // Counts the requests that may still pass. Infinity less one stays Infinity, so nothing is cut
  // off until the list is asked for; then 1 lets one more request through and the next throws.
  let left = Number.POSITIVE_INFINITY
  phone.line.pass = async ({ path, answer }) => {
    left -= 1
    if (left < 0) throw new TypeError('Failed to fetch')
    if (path.includes('/estimates?')) {
      await edit('Дом с баней', 1)
      left = 1 // Then the line breaks off.
    }
    return answer()
  }
  await phone.core.sync.inbound.run()
  phone.line.pass = ({ answer }) => answer()
  restoreService()
  // Each phone has its own clock, and this one has stood apart from the one that restored the
  // service. They are brought together before the phone runs again.
  phone.clock.ms = clock.ms
  for (const [revision, name] of ['Дом с гаражом', 'Дом с верандой'].entries())
    await edit(name, revision + 1)
  await phone.core.sync.inbound.run()
  expect(await sides(phone, old.id)).toEqual(['Дом с баней', 'Дом с верандой'])
})

for (const [office, count] of [
  ['a quiet', 0],
  ['a busy', 60],
] as const)
  test(`a version that came while a new estimate was on its way is not replaced unasked in ${office} office`, async () => {
    const { service, own, edit, workElsewhere, restoreService, clock } = await estimator()
    await edit('Квартира с балконом', 1, own)
    await workElsewhere(count)
    const phone = await signedInPhone({ service })
    await listBesideUnsent(phone)
    restoreService()
    phone.clock.ms = clock.ms
    // `entries()` counts from 0 and the restored estimate is at revision 1, hence the plus one:
    // the edits build on 1 and 2 and leave the service at 3.
    for (const [revision, name] of ['Квартира с нишей', 'Квартира с аркой'].entries())
      await edit(name, revision + 1, own)
    await phone.core.sync.inbound.run()
    expect(await sides(phone, own)).toEqual(['Квартира с балконом', 'Квартира с аркой'])
  })

test('a version from a list is not replaced unasked, though the feed still has the last entry that the phone knows', async () => {
  const phone = await estimator()
  await phone.edit('Квартира с балконом', 1, phone.own)
  await phone.workElsewhere(60)
  const module = phone.service.state.modules.find(({ key }) => key === DEMO_MODULE)
  if (module) module.changes = [] // The phone was away for longer than the feed reaches back.
  await listBesideUnsent(phone)
  phone.restoreService()
  await phone.workElsewhere(90)
  for (const [revision, name] of ['Квартира с нишей', 'Квартира с аркой'].entries())
    await phone.edit(name, revision + 1, phone.own)
  await phone.core.sync.inbound.run()
  expect(await sides(phone, phone.own)).toEqual(['Квартира с балконом', 'Квартира с аркой'])
})

test('an open question shows what the service has after a second accident, and keeps what it had', async () => {
  const phone = await phoneWithBackup()
  await phone.save(draftWith('Дом с баней'), await phone.load())
  await phone.pass()
  // Each round restores the same backup and makes a different revision 2. The phone's side of the
  // question must stay 'Дом с баней' while the service's side changes.
  for (const name of ['Дом с гаражом', 'Дом с верандой']) {
    phone.restoreService()
    await phone.edit(name, 1)
    await phone.pass()
    expect(await sides(phone, phone.old.id)).toEqual(['Дом с баней', name])
  }
  // Read before the question is answered, so the row comes from the second accident: 'Дом с
  // гаражом' was on the service's side and gave way to 'Дом с верандой'. The version shown now is
  // not in the archive yet.
  const archive = await phone.rows('SELECT discarded_doc_json AS document FROM conflict_archive')
  expect(archive.map(({ document }) => JSON.parse(String(document)).customer.name)).toEqual([
    'Дом с гаражом',
  ])
  const conflict = await phone.core.getConflict?.(phone.old.id)
  if (conflict) await phone.core.resolveConflict?.(phone.old.id, 'server', conflict)
  await phone.pass()
  expect((await phone.load()).customer.name).toBe('Дом с верандой')
})

for (const [who, isFollowing] of [
  ['a new phone', false],
  ['a phone whose place the feed has forgotten', true],
] as const)
  for (const isDeleted of [false, true])
    test(`what ${who} has just delivered is not dropped when the service ${isDeleted ? 'deleted' : 'lost'} it`, async () => {
      const phone = await signedInPhone()
      if (isFollowing) await phone.core.sync.inbound.run()
      const backup = backupOf(phone.service)
      const { id } = await phone.save(draftWith('Дача'))
      await phone.core.sync.run()
      // After this the second save bears an earlier time than the first, though it was made later.
      // The phone cannot order its deliveries by the clock alone.
      phone.clock.ms -= HOUR_MS // Somebody has set the phone's clock right.
      await phone.save(draftWith('Баня'))
      await phone.core.sync.run()
      if (isDeleted) await phone.desk('DELETE', `/${id}?expectedRevision=1`)
      else {
        // Taken out before the restore and put back after it, so that the sessions do not go back
        // to the backup with the rest and the phone stays signed in.
        const { phoneSessions } = phone.service.state
        restoreBackup(phone.service, backup)
        phone.service.state.phoneSessions = phoneSessions
      }
      forgetChanges(phone)
      await phone.core.sync.inbound.run()
      await phone.core.sync.run()
      // A deleted estimate leaves 'Баня' alone on the service and becomes a question on the phone.
      // One that the restore lost is sent again without asking, so both are there and its state is
      // 'synced'.
      expect([onService(phone).flat(), await phone.state(id)]).toEqual(
        isDeleted ? [['Баня', 0], 'conflict'] : [['Дача', 0, 'Баня', 0], 'synced'],
      )
    })

for (const [what, isFromBackup, question] of [
  ['the backup lacks is not replaced unasked', true, ['Дом с баней', 'Дом 3']],
  ['others have gone on from raises no question', false, [undefined, undefined]],
] as const)
  test(`a delivery that ${what}, though the feed has forgotten where the phone was`, async () => {
    const phone = await phoneWithBackup()
    forgetChanges(phone)
    const backup = backupOf(phone.service)
    await phone.save(draftWith('Дом с баней'), await phone.load())
    await phone.core.sync.run()
    // Both ways the service ends at revision 3. Without the restore, 'Дом 3' was built on the
    // phone's own 2; with it, on a colleague's 2, and the phone's save is in neither. Only the
    // first history may pass without a question.
    if (isFromBackup) {
      phone.restoreService(backup)
      await phone.edit('Дом 2', 1)
    }
    await phone.edit('Дом 3', 2)
    await phone.addPhoto(await phone.load())
    await phone.pass()
    expect(await sides(phone, phone.old.id)).toEqual(question)
  })

test('a photo that the backup lacks goes out again, though the feed has forgotten where the phone was', async () => {
  const phone = await phoneWithBackup()
  await phone.addPhoto(await phone.load())
  await phone.pass()
  phone.restoreService()
  forgetChanges(phone)
  // The edits keep the name, so the photo count alone decides the outcome. They also raise the
  // restored estimate to revision 3, so it does not look older than what the phone knows.
  for (const revision of [1, 2]) await phone.edit('Дом', revision)
  await phone.pass()
  expect(onService(phone)).toEqual([['Дом', 1]])
})

test('a weak line lets a phone through that was long away, and has to look for its last save in the feed', async () => {
  const phone = await phoneWithBackup()
  await phone.save(draftWith('Дом с баней'), await phone.load())
  await phone.core.sync.run()
  forgetChanges(phone)
  // The save made revision 2, so this adds 400 more, up to 402.
  for (let revision = 2; revision < 402; revision += 1) await phone.edit('Дом', revision)
  for (let pass = 0; pass < 5; pass += 1) {
    // The count begins anew with each pass. From the eleventh request for changes on, everything
    // fails, so five passes get at most 50 answers from the feed. A search that started over each
    // time would never end if it needed more than ten.
    let asked = 0
    phone.line.pass = async ({ path, answer }) => {
      asked += Number(path.includes('/changes'))
      if (asked > 10) throw new TypeError('Failed to fetch')
      return answer()
    }
    await phone.pass()
  }
  expect((await phone.load()).customer.name).toBe('Дом')
})

for (const where of ['on her phone', 'on the web'])
  test(`an estimator is asked before an estimate that she made ${where} goes, which somebody else has sent anew in an older version`, async () => {
    const owner = await phoneWithBackup()
    const phone = await signedInPhone({ service: owner.service, login: 'anna' })
    const estimate = draftWith('Квартира')
    const request = { method: 'POST', body: JSON.stringify({ moduleKey: DEMO_MODULE, estimate }) }
    const open =
      where === 'on her phone'
        ? await phone.save(estimate)
        : ((await phone.session.send('/api/admin/estimates', request)).data
            .estimate as StoredEstimate)
    await phone.core.sync.run()
    await phone.core.sync.inbound.run()
    // The owner's phone gets the estimate here, before she renames it. This older version is what
    // it sends after the restore, since the backup was made before the estimate existed.
    await owner.pass()
    await phone.save(draftWith('Квартира с балконом'), open)
    await phone.core.sync.run()
    await phone.core.sync.inbound.run()
    owner.restoreService()
    await owner.pass()
    phone.clock.ms = owner.clock.ms
    // Incoming goes before outgoing, so she can learn what happened before her version is sent.
    // The second round shows that the question also holds when the phone tries again.
    for (let round = 0; round < 2; round += 1) {
      await phone.core.sync.inbound.run()
      await phone.core.sync.run()
    }
    await phone.core.sync.inbound.run()
    expect(await phone.core.getConflict?.(open.id)).toMatchObject({
      kind: 'deleted_on_server',
      local: { customerName: 'Квартира с балконом' },
    })
  })

test('an estimate that a colleague brings back after its deletion was agreed to has the photos that are there', async () => {
  const phone = await phoneWithBackup()
  const colleague = await signedInPhone({ service: phone.service })
  const made = await phone.save(draftWith('Дача'))
  await phone.pass()
  await colleague.core.sync.inbound.run()
  await phone.addPhoto(made)
  await phone.pass()
  await phone.save(draftWith('Дача с баней'), await phone.load(made.id))
  // Revision 2 comes from the photo, which raised the estimate from 1. The later rename has not
  // been sent, so the deletion meets unsent work and becomes a question.
  await phone.desk('DELETE', `/${made.id}?expectedRevision=2`)
  await phone.pass()
  const conflict = await phone.core.getConflict?.(made.id)
  if (conflict) await phone.core.resolveConflict?.(made.id, 'server', conflict)

  phone.restoreService()
  await phone.pass()
  colleague.clock.ms = phone.clock.ms
  await colleague.core.sync.inbound.run()
  await colleague.core.sync.run()
  await phone.pass()
  expect((await phone.load(made.id)).customer.name).toBe('Дача')
  // The number of photos is not fixed: the service must have as many as the phone has rows for.
  // Either side alone could keep or drop the photo, but they may not differ.
  const photos = await phone.rows('SELECT id FROM attachments')
  expect(onService(phone)).toEqual([
    ['Дом', 0],
    ['Дача', photos.length],
  ])
})

/** The answers get lost, the service is restored from its backup, and office and phone both work on the estimate. */
async function meetAfterAccident(
  phone: Awaited<ReturnType<typeof phoneWithBackup>>,
  open: Awaited<ReturnType<typeof phone.load>>,
) {
  // These two runs go over the broken line that the caller has set up, and the line is mended
  // before the accident. `open` is the estimate as it was before that: the save builds on it and
  // not on a fresh load, as with somebody who left it open on the screen.
  await phone.core.sync.run()
  await phone.core.sync.inbound.run()
  phone.line.pass = ({ answer }) => answer()
  phone.restoreService()
  await phone.edit('Дом с гаражом', 1)
  await phone.save(draftWith('Дом с верандой'), open)
  await phone.pass()
}
