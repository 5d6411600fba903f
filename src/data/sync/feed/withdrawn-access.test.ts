// The access to an estimate is withdrawn and given back. To the phone that looks much like a service that goes on
// with a backup.

import { expect, test } from 'vitest'
import { forgetChanges, onService, phoneWithBackup } from '../../../../tests/phone-with-backup.ts'
import { DEMO_MODULE, draftWith, signedInPhone } from '../../../../tests/signed-in-phone.ts'

const DAY_MS = 24 * 60 * 60_000

test('an estimate that the employee may no longer see goes, and comes back with the access', async () => {
  const phone = await phoneWithBackup()
  const owner = phone.service.state.accounts.find(({ login }) => login === 'owner')
  if (!owner) throw new Error('The demo company has no owner')
  const names = async () =>
    (await phone.core.listEstimates(DEMO_MODULE)).data.estimates?.map(
      ({ customer }) => customer.name,
    )
  for (const [role, seen] of [
    ['estimator', []],
    ['owner', ['Дом']],
  ] as const) {
    owner.role = role
    phone.clock.ms += DAY_MS
    await phone.pass()
    await phone.pass()
    expect(await names()).toEqual(seen)
  }
  // The estimate left the phone's list, but that must not travel to the service as a deletion.
  expect(onService(phone)).toEqual([['Дом', 0]])
})

test('whoever asks for it loses sight of withdrawn estimates without a question, and has them back at once', async () => {
  const phone = await phoneWithBackup()
  const owner = phone.service.state.accounts.find(({ login }) => login === 'owner')
  if (!owner) throw new Error('The demo company has no owner')
  owner.role = 'estimator'
  phone.clock.ms += DAY_MS
  await phone.pass()
  // The first round asks again while the access is still missing: the list stays empty, so the
  // state read below is undefined. The second finds the estimate back without any wait on the
  // clock.
  for (const [role, state] of [
    ['estimator', undefined],
    ['owner', 'synced'],
  ] as const) {
    owner.role = role
    await phone.core.sync.inbound.run(true)
    const { data } = await phone.core.listEstimates(DEMO_MODULE)
    expect(data.estimates?.[0]?.syncState).toBe(state)
  }
  // The text that comes back is the same work as the phone's copy, so applyServerChange has
  // nothing to put aside as lost.
  expect(await phone.rows('SELECT * FROM conflict_archive')).toEqual([])
})

test('an estimator who stood in for the owner is not asked about estimates that she has only read', async () => {
  const { service } = await phoneWithBackup()
  const anna = service.state.accounts.find(({ login }) => login === 'anna')
  if (!anna) throw new Error('The demo company has no estimator')
  // Only the service of the first phone is used. Anna gets a phone of her own, which receives the
  // estimate during her time as owner and never edits it.
  const phone = await signedInPhone({ service, login: 'anna' })
  for (const [role, count] of [
    ['owner', 1],
    ['estimator', 0],
  ] as const) {
    anna.role = role
    phone.clock.ms += DAY_MS
    for (let round = 0; round < 2; round += 1) {
      await phone.core.sync.inbound.run()
      await phone.core.sync.run()
    }
    // Had hasUnsentWork found something, applyDeletion would have stored a conflict and left the
    // row undeleted. A count of 0 in the second round shows that reading alone does not count as
    // work.
    expect((await phone.core.listEstimates(DEMO_MODULE)).data.estimates).toHaveLength(count)
  }
})

test('who may no longer see an estimate sends none of its photos, until the access is back', async () => {
  const phone = await phoneWithBackup()
  for (const text of ['one', 'two']) await phone.addPhoto(await phone.load(), text)
  await phone.pass()
  phone.restoreService()
  const owner = phone.service.state.accounts.find(({ login }) => login === 'owner')
  if (!owner) throw new Error('The demo company has no owner')
  owner.role = 'estimator'
  phone.requests.length = 0
  await phone.pass()
  // The pattern lets through POST, PUT and PATCH requests to estimates, so an upload of a photo
  // would show up here. The single PUT is the phone's attempt to deliver the estimate, which is
  // refused.
  const sent = phone.requests.filter((request) => /^P.*estimates/.test(request))
  expect(sent).toEqual([`PUT /api/admin/estimates/${phone.old.id}`])
  expect(await phone.core.sync.statusFor(phone.old.id)).toMatchObject({
    state: 'error',
    detail: 'Смета не найдена.',
  })
  owner.role = 'owner'
  await phone.core.sync.inbound.run(true)
  await phone.pass()
  // Both photos were missing from the backup. They have to go out again once the estimate is
  // accepted, hence 2.
  expect(onService(phone)).toEqual([['Дом', 2]])
  expect(await phone.state(phone.old.id)).toBe('synced')
})

test('an owner who signs in as an estimator is not asked about the estimates that she has worked on', async () => {
  const phone = await phoneWithBackup()
  const owner = phone.service.state.accounts.find(({ login }) => login === 'owner')
  if (!owner) throw new Error('The demo company has no owner')
  // This save is delivered by the pass below, before the role changes. Work that the service
  // already has must not raise a question when the estimate disappears.
  await phone.save(draftWith('Дом с баней'), await phone.load())
  await phone.pass()
  owner.role = 'estimator'
  await phone.session.logout()
  await phone.session.login({ moduleKey: DEMO_MODULE, login: 'owner', password: 'demo-owner' })
  phone.clock.ms += DAY_MS
  for (let round = 0; round < 2; round += 1) await phone.pass()
  expect((await phone.core.listEstimates(DEMO_MODULE)).data.estimates).toEqual([])
})

test('a photo whose removal was refused with the access is there again with it', async () => {
  const phone = await phoneWithBackup()
  const { accounts, modules } = phone.service.state
  const owner = accounts.find(({ login }) => login === 'owner')
  const module = modules.find(({ key }) => key === DEMO_MODULE)
  if (!owner || !module) throw new Error('The demo company has no owner')
  const photoId = await phone.addPhoto(await phone.load())
  await phone.pass()
  // The removal is made on the phone only and has not been sent when the access goes, so the
  // service still has the photo.
  await phone.core.removePhoto({ photoId })
  for (const role of ['estimator', 'owner'] as const) {
    owner.role = role
    module.latestSeq += 5
    module.changes = [] // The phone was away for longer than the feed reaches back.
    await phone.pass()
  }
  // When applyServerChange brings back an estimate that was marked as deleted, it clears
  // photos_checked_revision, and the photos are matched with the service's again. The photo
  // returns under its old id.
  expect(await phone.rows('SELECT id FROM attachments')).toEqual([{ id: photoId }])
})

test('a photo that did not fit after an accident goes out once the access to its estimate is back', async () => {
  const phone = await phoneWithBackup()
  await phone.addPhoto(await phone.load())
  await phone.pass()
  phone.restoreService()
  const owner = phone.service.state.accounts.find(({ login }) => login === 'owner')
  if (!owner) throw new Error('The demo company has no owner')
  // The refusal is made up on the line without calling answer(), so the service never sees the
  // photo. All other requests go through as usual.
  phone.line.pass = async ({ method, path, answer }) =>
    method === 'POST' && path.endsWith('/photos')
      ? Response.json({ error: 'В комнате может быть не больше 8 фото.' }, { status: 400 })
      : answer()
  await phone.pass()
  const status = await phone.core.sync.statusFor(phone.old.id)
  expect(status?.attachments.refusal).toBe('В комнате может быть не больше 8 фото.')
  phone.line.pass = ({ answer }) => answer()
  for (const role of ['estimator', 'owner'] as const) {
    owner.role = role
    phone.clock.ms += DAY_MS
    for (let round = 0; round < 3; round += 1) await phone.pass()
  }
  // storeServerEstimate calls queuePhotosAgain for an estimate that comes back, which gives an
  // upload that was given up another chance. The employee does nothing for it here.
  expect(await phone.rows('SELECT upload_state FROM attachments')).toEqual([
    { upload_state: 'uploaded' },
  ])
  expect(onService(phone)).toEqual([['Дом', 1]])
})

test('what was refused while the access was withdrawn goes out when the employee asks for it', async () => {
  const phone = await phoneWithBackup()
  const owner = phone.service.state.accounts.find(({ login }) => login === 'owner')
  if (!owner) throw new Error('The demo company has no owner')
  // Loaded while the access is still there, so that the save below has a version to build on.
  const { data } = await phone.core.loadEstimate(phone.old.id)
  owner.role = 'estimator'
  const saved = await phone.save(draftWith('Дом 2'), data.estimate)
  await phone.addPhoto(saved)
  await phone.core.sync.run()
  expect(await phone.state(phone.old.id)).toBe('error')
  owner.role = 'owner'
  // The clock has not moved since the refusal, so no daily comparison is due: the employee's
  // request, the true passed here, is what gets the save and its photo moving again.
  await phone.core.sync.inbound.run(true)
  await phone.core.sync.run()
  expect(onService(phone)).toEqual([['Дом 2', 1]])
  expect(await phone.state(phone.old.id)).toBe('synced')
})

// The second name equals the text from before the save. It covers a refused save that changed
// nothing, which must be settled in the same way as one with a new text.
for (const [typed, name] of [
  ['something new', 'Дом 2'],
  ['what was there before', 'Дом'],
] as const)
  test(`a save that was refused is no failure any more once the office has typed the same: ${typed}`, async () => {
    const phone = await phoneWithBackup()
    const owner = phone.service.state.accounts.find(({ login }) => login === 'owner')
    if (!owner) throw new Error('The demo company has no owner')
    owner.role = 'estimator'
    await phone.save(draftWith(name), await phone.load())
    await phone.core.sync.run()
    expect(await phone.state(phone.old.id)).toBe('error')
    owner.role = 'owner'
    await phone.edit(name, 1)
    await phone.pass()
    // For the same work storeServerEstimate marks the phone's version as synced and cancels the
    // failed upsert. If that row stayed, the estimate would go on showing an error for a text that
    // the service has.
    expect(await phone.state(phone.old.id)).toBe('synced')
  })

test('what the service has lost while the access was withdrawn stays in the archive', async () => {
  const phone = await phoneWithBackup()
  await phone.save(draftWith('Дом с баней'), await phone.load())
  await phone.pass()
  phone.restoreService()
  const owner = phone.service.state.accounts.find(({ login }) => login === 'owner')
  if (!owner) throw new Error('The demo company has no owner')
  for (const role of ['estimator', 'owner'] as const) {
    owner.role = role
    phone.clock.ms += DAY_MS
    for (let round = 0; round < 2; round += 1) await phone.pass()
  }
  expect((await phone.load()).customer.name).toBe('Дом')
  const archive = await phone.rows('SELECT discarded_doc_json AS document FROM conflict_archive')
  // The phone now shows "Дом" from the backup, and its own later text was replaced without a
  // question. The archive is the one place checked here that still holds it, and it must hold it
  // once.
  expect(archive.map(({ document }) => JSON.parse(String(document)).customer.name)).toEqual([
    'Дом с баней',
  ])
})

test.each(['a comparison', 'a phone that was away'])(
  'unsent work on an estimate that counts as deleted after %s is compared when the employee asks for it',
  async (found) => {
    const phone = await phoneWithBackup()
    const owner = phone.service.state.accounts.find(({ login }) => login === 'owner')
    if (!owner) throw new Error('The demo company has no owner')
    await phone.save(draftWith('Дом 2'), await phone.load())
    owner.role = 'estimator'
    // Two ways to learn that the estimate is gone: the comparison that is due after a day, or a
    // feed that can no longer tell what changed.
    if (found === 'a comparison') phone.clock.ms += DAY_MS
    else forgetChanges(phone)
    await phone.core.sync.inbound.run()
    await phone.pass()
    // The save of "Дом 2" never reached the service, so the apparent deletion becomes a question
    // and the row stays.
    expect(await phone.rows('SELECT kind FROM conflicts')).toEqual([{ kind: 'deleted_on_server' }])
    phone.requests.length = 0
    await phone.core.sync.inbound.run(true)
    // The filter would also catch a request for the whole list. The single GET shows that the
    // phone asks just about the estimate in question.
    const asked = phone.requests.filter((request) => request.includes('/estimates'))
    expect(asked).toEqual([`GET /api/admin/estimates/${phone.old.id}`])
    owner.role = 'owner'
    await phone.core.sync.inbound.run(true)
    // With the access back the service has "Дом" and the phone "Дом 2". The estimate is already in
    // conflict, so hasUnsentWork holds and the question about a deletion gives way to one between
    // two versions.
    expect(await phone.rows('SELECT kind FROM conflicts')).toEqual([{ kind: 'revision' }])
  },
)

for (const when of ['when the employee asks for it', 'within a day'])
  test(`a photo that was refused with the access after a newer save had gone out follows ${when}`, async () => {
    const phone = await phoneWithBackup()
    const { core, line } = phone
    const owner = phone.service.state.accounts.find(({ login }) => login === 'owner')
    if (!owner) throw new Error('The demo company has no owner')
    await phone.addPhoto(await phone.load())
    await phone.save(draftWith('Дом 2'), await phone.load())
    line.pass = async ({ method, answer }) => {
      const response = await answer()
      // The role changes only after the PUT has been answered, so the save is accepted and the
      // photo that follows it is refused.
      if (method === 'PUT') owner.role = 'estimator'
      return response
    }
    await core.sync.run()
    expect((await core.sync.statusFor(phone.old.id))?.attachments.refusal).toBe('Смета не найдена.')
    line.pass = ({ answer }) => answer()
    owner.role = 'owner'
    if (when === 'within a day') phone.clock.ms += DAY_MS
    // The employee's request passes true and needs no wait. In the other case false is passed, and
    // the day added to the clock has to be enough.
    await core.sync.inbound.run(when !== 'within a day')
    await core.sync.run()
    expect(onService(phone)).toEqual([['Дом 2', 1]])
  })
