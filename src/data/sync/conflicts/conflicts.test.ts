/*
 * Lets a simulated phone and service disagree about an estimate, settles the conflict and checks
 * what both sides hold afterwards. In most tests clash builds the disagreement and returns the
 * conflict with a choose function bound to it, and onService then syncs several times and lists
 * the estimates of the service. Desk calls change the service directly, so the phone learns of
 * them when it next syncs. Each test works on a phone of its own.
 */
import { expect, test, vi } from 'vitest'
import { draftWith, type SignedInPhone, signedInPhone } from '../../../../tests/signed-in-phone.ts'
import { startMeasurement } from '../../../core/estimate-model/index.ts'
import { draftOf, roomWith } from '../../../core/estimate-model/sample.ts'
import type { ConflictKind } from '../../phone-store/types.ts'
import type { ConflictAction, ConflictDescription } from '../types.ts'

/** An estimate with two photos and a note that went two ways. */
async function clash(kind: ConflictKind) {
  const phone = await signedInPhone()
  // The desk creates revision 1 and the inbound run brings it to the phone; both sides then change
  // that same revision.
  const made = await phone.desk('POST', '', { estimate: draftWith('Дом') })
  await phone.core.sync.inbound.run()
  const { data } = await phone.core.loadEstimate(made.id)
  if (!data.estimate) throw new Error(data.error)
  const { id } = made
  await phone.addPhoto(data.estimate, 'one')
  await phone.addPhoto(data.estimate, 'two')
  const blob = new Blob(['voice'], { type: 'audio/webm' })
  await phone.core.addVoiceNote({ estimateId: id, roomId: 'kitchen', blob })
  // Nothing is sent between here and the sync below, so the photos and this text are still waiting
  // when the desk makes its change.
  await phone.save(draftWith('Мой дом'), data.estimate)
  if (kind === 'delete_rejected') await phone.core.deleteEstimate(id)
  if (kind === 'deleted_on_server') await phone.desk('DELETE', `/${id}?expectedRevision=1`)
  else {
    // Raises the service to revision 2, while the phone's work still rests on revision 1.
    const estimate = draftWith('Дом с сервера')
    await phone.desk('PUT', `/${id}`, { expectedRevision: 1, estimate })
  }
  // With the waiting save cancelled, it is the deletion that meets revision 2, as this kind of
  // conflict needs.
  if (kind === 'delete_rejected')
    await phone.core.db.run("UPDATE outbox SET state = 'cancelled' WHERE op = 'estimate.upsert'")
  await phone.core.sync.run()
  const conflict = await phone.core.getConflict?.(id)
  if (!conflict) throw new Error('No conflict')
  // By default the choice is made on the conflict as it was first described; a test may pass
  // another description, for instance an outdated one.
  const choose = (action: ConflictAction, expected = conflict) =>
    phone.core.resolveConflict?.(id, action, expected)
  return { ...phone, id, conflict, choose }
}

/** Name and number of photos of each estimate on the service, after all is sent. */
async function onService({ core, service, clock }: SignedInPhone) {
  // One pass may not be enough, since a choice queues new deliveries. The clock moves on a minute
  // after each pass, so work put off for a short while gets its turn.
  for (let pass = 0; pass < 3; pass += 1) {
    await core.sync.run(true)
    await core.sync.inbound.run()
    clock.ms += 60_000
  }
  // Photos are counted in the first media entry alone. The default sort compares the pairs as
  // text, so expected lists must stand in that order: 'Дом с сервера,2' comes before 'Мой дом,2'.
  return service.records
    .list('estimates')
    .map(({ document, media }) => [document.customer.name, media[0]?.photos.length ?? 0])
    .sort()
}

/**
 * The phone's customer name with the suffix that copyEstimate appends.
 */
const COPY = 'Мой дом (копия с телефона)'
/**
 * The flag tells whether the original estimate is gone, so a copy of one deleted on the service
 * has true and still leaves one estimate. For delete_rejected, 'mine' means the deletion, which
 * leaves none. Photos taken on the phone survive the choice of the server's text, because that
 * version still has their room.
 */
const choices: [
  kind: ConflictKind,
  action: ConflictAction,
  deleted: boolean,
  expected: [name: string, photos: number][],
][] = [
  ['revision', 'mine', false, [['Мой дом', 2]]],
  ['revision', 'server', false, [['Дом с сервера', 2]]],
  [
    'revision',
    'copy',
    false,
    [
      ['Дом с сервера', 2],
      [COPY, 2],
    ],
  ],
  ['delete_rejected', 'mine', true, []],
  ['delete_rejected', 'server', false, [['Дом с сервера', 2]]],
  ['deleted_on_server', 'server', true, []],
  ['deleted_on_server', 'copy', true, [[COPY, 2]]],
]
for (const [kind, action, deleted, expected] of choices)
  test(`${kind}, ${action}: both sides agree on ${JSON.stringify(expected)}`, async () => {
    const phone = await clash(kind)
    expect(phone.conflict.kind).toBe(kind)
    const resolution = await phone.choose(action)
    expect(resolution).toMatchObject({ ok: true, deleted })
    // The first choice has settled the conflict, so repeating it must be answered with an error
    // and not carried out twice.
    expect(await phone.choose(action)).toEqual({ error: 'Конфликт уже решён.' })
    expect(await onService(phone)).toEqual(expected)
    // One synced row for each expected estimate also proves that no further undeleted row stays
    // behind on the phone.
    const states = await phone.rows('SELECT sync_state FROM estimates WHERE deleted_at IS NULL')
    expect(states).toEqual(expected.map(() => ({ sync_state: 'synced' })))
    const [archived] = await phone.rows('SELECT choice, discarded_doc_json FROM conflict_archive')
    expect(archived?.choice).toBe(action)
    // The archive keeps the version that lost: the server's after 'mine', the phone's after
    // 'server' and also after 'copy', where the original gives way to the server's.
    const given = action === 'mine' ? 'Дом с сервера' : 'Мой дом'
    expect(archived?.discarded_doc_json).toContain(given)
    if (action !== 'copy') return
    // The voice note is looked up on the phone, because onService counts photos and copyAttachment
    // queues no upload for audio.
    const notes = await phone.rows(
      "SELECT kind FROM attachments WHERE estimate_id = ? AND kind = 'audio'",
      [resolution?.ok ? resolution.copyId : null],
    )
    expect(notes).toHaveLength(1)
  })

for (const when of ['waits', 'is on its way'])
  test(`taking back a version whose sending ${when} leaves both sides with it`, async () => {
    const phone = await clash('revision')
    // Loaded before the choice, so a later save from it stands for a page that has not yet heard
    // of the choice.
    const { data } = await phone.core.loadEstimate(phone.id)
    await phone.choose('mine')
    // Typed before the choice reached the page.
    const saveFromOlder = () => phone.save(draftWith('Мой дом 2'), data.estimate)
    if (when === 'waits') await saveFromOlder()
    phone.line.pass = async (request) => {
      // The newer text is stored before the service answers the PUT, so the answer finds the phone
      // already changed.
      if (request.method === 'PUT' && when !== 'waits') await saveFromOlder()
      return request.answer()
    }
    await phone.core.sync.run()
    phone.line.pass = ({ answer }) => answer()
    const conflict = await phone.core.getConflict?.(phone.id)
    // The other side is now the version chosen a moment ago, no longer the desk's 'Дом с сервера'.
    // Choosing 'server' therefore takes 'Мой дом' back.
    expect(conflict?.server?.customerName).toBe('Мой дом')
    expect(await phone.choose('server', conflict ?? undefined)).toMatchObject({ ok: true })
    expect(await onService(phone)).toEqual([['Мой дом', 2]])
    expect(await phone.state(phone.id)).toBe('synced')
  })

test('a choice holds also after the service was restored from a backup', async () => {
  const phone = await signedInPhone()
  let open = await phone.save(draftWith('Дом'))
  // Each save is sent before the next one, so the phone comes to know a higher revision than the 1
  // that is set below.
  for (const name of ['Дом 2', 'Дом 3']) {
    await phone.core.sync.run()
    open = await phone.save(draftWith(name), open)
  }
  await phone.core.sync.run()
  const [restored] = phone.service.records.list('estimates')
  // Only the number goes back. The choice must then be accepted on a revision lower than the one
  // the phone had seen.
  if (restored) restored.revision = 1
  await phone.save(draftWith('Мой дом'), open)
  phone.clock.ms += 60_000
  await phone.core.sync.run()
  const conflict = await phone.core.getConflict?.(open.id)
  await phone.core.resolveConflict?.(open.id, 'mine', conflict as ConflictDescription)
  expect(await onService(phone)).toEqual([['Мой дом', 0]])
  expect(await phone.state(open.id)).toBe('synced')
})

test('a version that cannot be read is never the one that stays', async () => {
  const phone = await clash('revision')
  // A lone brace cannot be parsed, so refusalOf turns down both actions that would keep the
  // phone's text, and 'server' alone is offered.
  await phone.core.db.run("UPDATE estimates SET doc_json = '{'")
  const conflict = await phone.core.getConflict?.(phone.id)
  expect(conflict?.actions.map(({ action }) => action)).toEqual(['server'])
  expect(conflict?.message).toContain('Версия на телефоне повреждена')
  for (const action of ['mine', 'copy'] as const)
    expect(await phone.choose(action)).toEqual({
      error: 'Версия на телефоне повреждена, оставить или скопировать её нельзя.',
    })
  expect(await phone.choose('server')).toMatchObject({ ok: true })
  expect(await onService(phone)).toEqual([['Дом с сервера', 2]])
})

test('a delivery that had failed before the choice is no error after it', async () => {
  const phone = await signedInPhone()
  const open = await phone.save(draftWith('Дом'))
  await phone.core.sync.run()
  await phone.save(draftWith('Мой дом'), open)
  // This is readable JSON but no estimate, so the delivery fails and the state becomes 'error'
  // before any conflict exists.
  await phone.core.db.run("UPDATE estimates SET doc_json = '{}'")
  await phone.core.sync.run()
  expect(await phone.state(open.id)).toBe('error')
  const estimate = draftWith('Дом с сервера')
  await phone.desk('PUT', `/${open.id}`, { expectedRevision: 1, estimate })
  await phone.core.sync.inbound.run()
  const conflict = await phone.core.getConflict?.(open.id)
  await phone.core.resolveConflict?.(open.id, 'server', conflict as ConflictDescription)
  // The server's text has replaced the damaged one, and the failed delivery must no longer count
  // in the state.
  expect(await phone.state(open.id)).toBe('synced')
})

for (const action of ['copy', 'server'] as const)
  test(`a photo that was refused with its room is no error of what has no such room: ${action}`, async () => {
    const phone = await signedInPhone()
    const open = await phone.save(draftWith('Дом'))
    await phone.core.sync.run()
    const estimate = draftWith('Без кухни', { rooms: [] })
    await phone.desk('PUT', `/${open.id}`, { expectedRevision: 1, estimate })
    // The photo goes to a room that the desk has just removed, so the service refuses it and the
    // phone shows an error.
    await phone.addPhoto(open)
    await phone.core.sync.run()
    expect(await phone.state(open.id)).toBe('error')
    await phone.core.sync.inbound.run()
    const conflict = await phone.core.getConflict?.(open.id)
    await phone.core.resolveConflict?.(open.id, action, conflict as ConflictDescription)
    expect(await phone.state(open.id)).toBe('synced')
    // The copy is made from the phone's document, which still has the room, so the photo lives on
    // there; with 'server' it is dropped.
    const copies = action === 'copy' ? [['Дом (копия с телефона)', 1]] : []
    expect(await onService(phone)).toEqual([['Без кухни', 0], ...copies])
    expect(await phone.state(open.id)).toBe('synced')
  })

test('a choice on an outdated comparison changes nothing', async () => {
  const phone = await clash('revision')
  // clash left the service at revision 2, so a comparison made with revision 1 is stale and the
  // conflict must stay as it was.
  const older = { ...phone.conflict, serverRevision: 1 }
  expect(await phone.choose('mine', older)).toMatchObject({ stale: true })
  expect(await phone.core.getConflict?.(phone.id)).toEqual(phone.conflict)
})

test('a copy that cannot be written changes nothing', async () => {
  const phone = await clash('revision')
  // copyEstimate inserts the new estimate before it writes any file, so the count of one below
  // shows that the insert was rolled back.
  vi.spyOn(phone.files, 'write').mockRejectedValue(new Error('Нет места'))
  await expect(phone.choose('copy')).rejects.toThrow('Нет места')
  expect(await phone.core.getConflict?.(phone.id)).toEqual(phone.conflict)
  expect(await phone.rows('SELECT count(*) AS estimates FROM estimates')).toEqual([
    { estimates: 1 },
  ])
})

test('the comparison names attachments whose room the service no longer has', async () => {
  const phone = await clash('revision')
  const measurement = startMeasurement()
  const unmeasured = { id: 'hall', name: 'Холл', measurement, dimensionsConfirmed: false }
  const { rooms } = draftOf({ customer: { name: 'Дом' }, rooms: [roomWith(unmeasured)] })
  const estimate = draftWith('Без кухни', { rooms })
  await phone.desk('PUT', `/${phone.id}`, { expectedRevision: 2, estimate })
  await phone.core.sync.inbound.run()
  const conflict = await phone.core.getConflict?.(phone.id)
  // Two photos and one voice note lie in the kitchen, which the service has just replaced with a
  // hall: three attachments.
  expect(conflict?.message).toContain('вложения удалённых помещений (3)')
  // Index 1 is 'server' in the order of CONFLICT_ACTIONS for a revision conflict; its label warns
  // of the loss.
  expect(conflict?.actions[1]?.label).toBe('Взять с сервера без этих вложений')
  expect(conflict).toMatchObject({
    local: { customerName: 'Мой дом', currency: 'RUB', rooms: [{ name: 'Кухня', areaM2: 12 }] },
    server: { customerName: 'Без кухни', rooms: [{ name: 'Холл', areaM2: null }] },
  })
})
