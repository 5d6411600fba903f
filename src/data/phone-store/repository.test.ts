/*
 * Runs the phone store against a test database and checks what it answers, what it leaves in the
 * tables and which events it sends. A test usually saves a draft through the helper, then reads
 * the tables directly or asks the store again. States that would come from the service, from a
 * damaged text or from an earlier version are written with plain SQL between two calls. Each test
 * opens a store of its own, so statements without a WHERE touch just the estimates of that test.
 */
import { expect, test, vi } from 'vitest'
import { draftWith, named, openTestStore } from '../../../tests/phone-store.ts'
import { isUnmeasuredRoom } from '../../core/estimate-model/index.ts'
import type { EstimateDraft, EstimateRoom } from '../../core/estimate-model/types.ts'
import { draftFrom } from '../document-fields.ts'

/** An estimate that the service has at revision 5, saved once on this phone. */
async function openKnownEstimate() {
  const opened = await openTestStore()
  const { data } = await opened.save(named('Первая'))
  const id = data.estimate?.id ?? ''
  // One save has made local revision 1, so a synced version of 1 says that the service has exactly
  // what the phone has.
  await opened.db.run(
    `UPDATE estimates SET server_revision = 5, synced_local_version = 1, sync_state = 'synced'`,
  )
  await opened.db.run("UPDATE outbox SET state = 'applied'")
  // Empties the array in place, because the store goes on pushing into the same one. The tests
  // then count just the events of their own steps.
  opened.events.length = 0
  return { ...opened, id }
}

test('a new estimate is stored as typed, queued, and answered with its totals', async () => {
  const { store, save, events, rows } = await openTestStore()
  const draft = draftWith()
  // A photo entry that arrives inside a draft is no attachment of this estimate. The answer takes
  // its photos from the attachments table, so the list comes back empty.
  const rooms = draft.rooms.map((room) => ({ ...room, localPhotos: [{ id: 'elsewhere' }] }))
  const { ok, data } = await save({ ...draft, rooms })
  expect(ok).toBe(true)
  expect(data.estimate).toMatchObject({
    revision: 1,
    syncState: 'pending',
    syncLabel: 'Ожидает отправки',
    summary: { totalKopecks: 600_000 },
    rooms: [{ localPhotos: [], localVoiceNotes: [] }],
  })
  const id = data.estimate?.id ?? ''
  expect(events).toEqual([{ estimateId: id }])
  const [row] = await rows('SELECT doc_json FROM estimates')
  // Compared with the draft before the foreign photo was put in: the photo list must not get into
  // the stored document.
  expect(JSON.parse(String(row?.doc_json))).toEqual(draft)
  expect((await store.loadEstimate(id)).data.estimate).toEqual(data.estimate)
  expect((await store.listEstimates('m')).data.estimates).toMatchObject([
    { id, customer: { name: 'Иванов' }, summary: { totalKopecks: 600_000 } },
  ])
})

const line = draftWith().rooms[0]?.items[0]
const refusals: [what: string, draft: ReturnType<typeof draftWith>, error: string][] = [
  [
    'a priced line without a name',
    draftWith({ commonItems: line ? [{ ...line, label: ' ' }] : [] }),
    'Общие работы по объекту, строка 1: у строки нет названия',
  ],
  [
    'an impossible sum',
    draftWith({
      commonItems: line ? [{ ...line, quantity: 1e6, unitPriceKopecks: 1e9 }] : [],
    }),
    'Сумма строк сметы больше 100 млрд',
  ],
  ['an empty currency', draftWith({ currency: '' }), 'Проверьте валюту сметы.'],
]
// The impossible sum is 1e6 × 1e9 = 1e15 kopecks, which is 10 trillion roubles against a limit of
// 100 billion. Each case must fail before the first write, hence the empty table.
for (const [what, draft, error] of refusals)
  test(`${what} is refused and nothing is stored`, async () => {
    const { save, rows } = await openTestStore()
    const answer = await save(draft)
    expect(answer.status).toBe(400)
    expect(answer.data.error).toContain(error)
    expect(await rows('SELECT id FROM estimates')).toEqual([])
  })

test('a save that cannot be queued leaves no trace of itself', async () => {
  const opened = await openTestStore()
  const { data } = await opened.save(named('Было'))
  const id = data.estimate?.id ?? ''
  // Without its table the queueing step throws, though the estimate itself could be written. Both
  // belong to one transaction, so the old name and revision 1 must still be there afterwards.
  await opened.db.execute('DROP TABLE outbox;')
  const answer = await opened.save(named('Стало'), id)
  expect(answer).toMatchObject({ ok: false, status: 0 })
  expect(answer.data.error).toMatch(/^Не удалось сохранить на телефоне: .*outbox/)
  expect(await opened.rows('SELECT customer_name, local_revision FROM estimates')).toEqual([
    { customer_name: 'Было', local_revision: 1 },
  ])
})

test('a photo without an address keeps neither a save nor the estimate from succeeding', async () => {
  const { store, save, fileStore } = await openTestStore()
  const { data } = await save(draftWith())
  const estimateId = data.estimate?.id ?? ''
  const imageDataUrl = 'data:image/jpeg;base64,AAAA'
  await store.addPhoto({ estimateId, roomId: 'room-1', imageDataUrl })
  // Replaced after the photo was added, so just the later lookups of its address fail. The photo
  // stays in the room with an empty url, and neither the save nor the opening is refused.
  fileStore.readUrl = () => Promise.reject(new Error('нет файла'))
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await save(draftWith(), estimateId)).toMatchObject({
    ok: true,
    data: { estimate: { revision: 2, rooms: [{ localPhotos: [{ url: '' }] }] } },
  })
  expect((await store.loadEstimate(estimateId)).ok).toBe(true)
  warnings.mockRestore()
})

test('an editor with an older version loses neither its input nor the newer document', async () => {
  const { store, save, id, rows, events } = await openKnownEstimate()
  // This save expects revision 1, finds it and makes revision 2. The next one still expects 1, so
  // it comes from an older version: it is stored as revision 3, with a conflict beside it.
  await save(named('Новая'), id, 1)
  const answer = await save(named('Из старого окна'), id, 1)
  expect(answer.data.estimate).toMatchObject({
    revision: 3,
    syncState: 'conflict',
    customer: { name: 'Из старого окна' },
  })
  const [conflict] = await rows('SELECT * FROM conflicts')
  expect(conflict).toMatchObject({ op_id: 'stale-editor', kind: 'revision', server_revision: 5 })
  // The server side of this conflict holds the document that the save replaced on this phone, so
  // the newer text can still be chosen.
  expect(JSON.parse(String(conflict?.server_doc_json)).customer.name).toBe('Новая')
  expect(JSON.parse(String(conflict?.local_doc_json)).customer.name).toBe('Из старого окна')
  // Both saves are announced, the one in conflict too.
  expect(events).toHaveLength(2)
  // An open conflict blocks the deletion, since deleting would drop the choice between the two
  // versions.
  expect(await store.deleteEstimate(id)).toMatchObject({ ok: false, status: 409 })
})

test('a save without an expected revision never counts as one from an older version', async () => {
  const { save, id, rows } = await openKnownEstimate()
  // The third name follows a revision that the second has just made. With no expected revision
  // there is nothing to compare, so neither save is taken for a stale one.
  for (const name of ['Вторая', 'Третья']) await save(named(name), id)
  expect(await rows('SELECT * FROM conflicts')).toEqual([])
})

test('an estimate deleted on the service while it was edited comes back with a conflict', async () => {
  const { save, id, db, rows, events } = await openKnownEstimate()
  // Set in the table and not through deleteEstimate, so the outbox holds no deletion made on this
  // phone. That is how a deletion from the service differs from one by the employee, as in the
  // next test.
  await db.run("UPDATE estimates SET deleted_at = 't'")
  const answer = await save(named('Ещё правлю'), id, 1)
  expect(answer.data.estimate).toMatchObject({ syncState: 'conflict', revision: 2 })
  expect(await rows('SELECT kind FROM conflicts')).toEqual([{ kind: 'deleted_on_server' }])
  // Unlike the save from an older editor, this one sends no event.
  expect(events).toEqual([])
})

test('an estimate that the employee deleted stays deleted', async () => {
  const { store, save, id, events } = await openKnownEstimate()
  // The estimate has a server revision, so the service must hear of the deletion and it is queued.
  expect(await store.deleteEstimate(id)).toMatchObject({ data: { queued: true } })
  expect(events).toEqual([{ estimateId: id, deleted: true }])
  // The row is still in the table with its deletion time, yet a late save from an open editor must
  // not bring it back.
  expect(await save(named('Поздно'), id, 1)).toMatchObject({
    status: 404,
    data: { error: 'Смета не найдена на этом телефоне.' },
  })
  expect((await store.listEstimates('m')).data.estimates).toEqual([])
})

test('work kept only on the phone stays there until the employee sends it', async () => {
  const { store, db, save, events, rows } = await openTestStore()
  const { data } = await save(draftWith())
  const id = data.estimate?.id ?? ''
  // With no outbox row and the state 'local', the estimate looks like work that was never meant
  // for the service.
  await db.run('DELETE FROM outbox')
  await db.run("UPDATE estimates SET sync_state = 'local'")
  events.length = 0
  // The save keeps the state 'local' and adds neither an outbox row nor an event; otherwise an
  // edit alone would send the estimate.
  expect((await save(draftWith(), id)).data.estimate).toMatchObject({ syncState: 'local' })
  expect([events, await rows('SELECT * FROM outbox')]).toEqual([[], []])
  expect(await store.countLocalOnly('m')).toBe(1)
  // Sending is one bulk event, however many ids are given. From then on a save is queued and
  // announced like that of any other estimate.
  expect(await store.enqueueLocalOnly('m', [id])).toBe(1)
  expect((await save(draftWith(), id)).data.estimate).toMatchObject({ syncState: 'pending' })
  expect(events).toEqual([{ bulk: true }, { estimateId: id }])
})

const NO_ROOMS = JSON.stringify({ ...named('Битая'), rooms: [null] })
const NO_ITEMS = JSON.stringify({
  ...named('Битая'),
  rooms: [{ id: 'r', name: 'Зал', items: 'x' }],
})
const NUMBER_AS_PHONE = JSON.stringify(
  draftWith({ customer: { name: 'Битая', phone: 7 } as never }),
)
const NULL_CORNER = JSON.stringify({
  ...named('Битая'),
  rooms: [{ id: 'r', name: 'Зал', measurement: { vertices: [null] } }],
})
/**
 * Status 422 stands for a text that parses but has a damaged part, which the message names. Status
 * 0 stands for a document that cannot be read at all: half a text does not parse, and null parses
 * but is no estimate.
 */
const damages: [what: string, docJson: string, status: number, listed: string][] = [
  ['a damaged room list', NO_ROOMS, 422, 'Список помещений повреждён.'],
  ['a damaged list of works', NO_ITEMS, 422, 'Список работ помещения «Зал» повреждён.'],
  ['a number for a phone', NUMBER_AS_PHONE, 422, 'Данные клиента повреждены.'],
  ['a missing corner', NULL_CORNER, 422, 'Замер помещения «Зал» повреждён.'],
  ['half a text', '{"currency":"RU', 0, 'Не удалось прочитать смету: '],
  ['no document at all', 'null', 0, 'Не удалось прочитать смету: данные сметы повреждены.'],
]
for (const [what, docJson, status, listed] of damages)
  test(`${what} is named in the list, not opened, not changed, and hurts nobody else`, async () => {
    const { store, db, save, rows } = await openTestStore()
    await save(named('Целая'))
    const { data } = await save(named('Битая'))
    const id = data.estimate?.id ?? ''
    // The customer_name column keeps its value, which is why the list can still name a customer
    // whose document is unreadable. The revision stays the same too; that hides nothing here,
    // because no list has been read before.
    await db.run('UPDATE estimates SET doc_json = ? WHERE id = ?', [docJson, id])
    const { data: list } = await store.listEstimates('m')
    const broken = list.estimates?.find((entry) => entry.id === id)
    expect(broken).toMatchObject({ damaged: true, customer: { name: 'Битая' } })
    expect(broken?.readError).toContain(listed)
    expect(list.estimates?.filter(({ damaged }) => !damaged)).toHaveLength(1)
    expect(await store.loadEstimate(id)).toMatchObject({ ok: false, status })
    // Neither the list nor the refused opening may repair or overwrite the text, so it must be the
    // same to the letter.
    expect(await rows('SELECT doc_json FROM estimates WHERE id = ?', [id])).toEqual([
      { doc_json: docJson },
    ])
  })

test('the list reads a document again only when it has changed', async () => {
  const opened = await openTestStore()
  const read: unknown[][] = []
  // Taken before the method is replaced, so that the wrapper calls the real query and not itself.
  const { query } = opened.db
  opened.db.query = (sql, parameters = []) => {
    // Matches the one query that fetches documents by id. Its parameters are the ids, so their
    // count is the number of documents read.
    if (sql.includes('doc_json') && sql.includes('IN (')) read.push(parameters)
    return query(sql, parameters)
  }
  const first = (await opened.save(named('Первая'))).data.estimate?.id ?? ''
  await opened.save(named('Вторая'))
  await opened.store.listEstimates('m')
  await opened.save(named('Первая, правка'), first)
  const { data } = await opened.store.listEstimates('m')
  // The first list reads both documents. The edit raises one estimate to revision 2, so the second
  // list reads that one and takes the other from memory.
  expect(read.map((ids) => ids.length)).toEqual([2, 1])
  expect(data.estimates?.map(({ customer }) => customer.name).sort()).toEqual([
    'Вторая',
    'Первая, правка',
  ])
})

test('a list read during a save that is then undone does not remember it', async () => {
  const { store, save, db } = await openTestStore()
  const id = (await save(named('Было'))).data.estimate?.id ?? ''
  const undone = store.transaction(async () => {
    const docJson = JSON.stringify(named('Отменено'))
    // Revision 2 is also the number that the save after the rollback will give. Were the list to
    // keep what it read here, it would find revision 2 known and show the undone name.
    await db.run('UPDATE estimates SET doc_json = ?, local_revision = 2', [docJson])
    // Runs inside the open transaction, so it sees the change that is about to be undone.
    await store.listEstimates('m')
    throw new Error('сбой')
  })
  await expect(undone).rejects.toThrow('сбой')
  await save(named('Стало'), id)
  const { data } = await store.listEstimates('m')
  expect(data.estimates).toMatchObject([{ customer: { name: 'Стало' } }])
})

test('the company record is there offline, and the last one cached holds', async () => {
  const { store } = await openTestStore()
  // Two first calls at once may both find no record and both insert the placeholder; the second
  // insert must give way instead of failing.
  const [offline] = await Promise.all([store.getCompany('m'), store.getCompany('m')])
  expect(offline.companyName).toBe('Локальные данные (офлайн)')
  await store.cacheCompany('m', { ...offline, companyName: 'Потолки' })
  expect((await store.getCompany('m')).companyName).toBe('Потолки')
})

test('rooms of an earlier version without works or measurement open with empty ones', async () => {
  const { store, db, save } = await openTestStore()
  const id = (await save(draftWith())).data.estimate?.id ?? ''
  const rooms = [{ id: 'r', name: 'Зал' }] as EstimateRoom[]
  // Has no currency, no common works and no items or measurement in its room. Opening fills these
  // in and does not take their absence for damage, unlike a list that is present with the wrong
  // type.
  const old = { customer: { name: 'Давний' }, rooms, advanceKopecks: 0 }
  await db.run('UPDATE estimates SET doc_json = ?', [JSON.stringify(old)])
  expect((await store.loadEstimate(id)).data.estimate).toMatchObject({
    currency: 'RUB',
    commonItems: [],
    rooms: [{ items: [] }],
    summary: { totalKopecks: 0 },
  })
  const { data } = await store.listEstimates('m')
  expect(data.estimates?.[0]?.rooms?.map((room) => isUnmeasuredRoom(room))).toEqual([true])
})

test('what a newer version wrote survives an opening and a save', async () => {
  const { store, save } = await openTestStore()
  const id =
    (await save({ ...draftWith(), warranty: { years: 5 } } as EstimateDraft)).data.estimate?.id ??
    ''
  const { data } = await store.loadEstimate(id)
  expect(data.estimate).toMatchObject({ warranty: { years: 5 } })
  // Goes the way of an editor, from the opened estimate back to a draft. A field this version does
  // not know has to pass through both conversions, or the first save would erase it.
  if (data.estimate) await save(draftFrom(data.estimate), id)
  expect((await store.loadEstimate(id)).data.estimate).toMatchObject({ warranty: { years: 5 } })
})

test('the store knows how far each document is stored, and forgets long gone ones', async () => {
  const { store, save, rows } = await openTestStore()
  const request = { moduleKey: 'm', id: null, draft: draftWith(), expectedRevision: null }
  const type = (document: string, seq: number, draft = request.draft) =>
    store.saveEstimate({ ...request, draft, input: { document, seq } })
  await type('first', 3)
  await type('first', 4)
  // A refused save stores nothing, so the document's mark stays at 4.
  await type('first', 5, draftWith({ currency: '' })) // refused
  await save(draftWith())
  expect([await store.storedInput?.('first'), await store.storedInput?.('other')]).toEqual([
    4,
    null,
  ])
  // One hundred marks are kept. The hundredth new document pushes out 'first', the oldest, while
  // 'later 0' is the oldest that still fits.
  for (let count = 0; count < 100; count += 1) await type(`later ${count}`, 1)
  expect(await store.storedInput?.('first')).toBeNull()
  expect(await store.storedInput?.('later 0')).toBe(1)
  expect(await rows('SELECT count(*) AS count FROM meta')).toEqual([{ count: 101 }]) // and the schema
})
