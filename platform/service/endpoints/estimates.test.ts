/*
 * Drives the estimate endpoints over HTTP as an owner, an estimator in the browser and the same
 * estimator on a phone. All tests share one service and its starting data, so each works on
 * estimates with ids of its own, and what earlier tests have saved is still there for later ones.
 * Together they follow an estimate from saving through revisions, repeated requests and visibility
 * to the phones' feed and the client's link.
 */
import { expect, test } from 'vitest'
import { createService } from '../index.ts'
import { type Caller, caller, draft, MODULE, signIn, signInPhone } from '../test-client.ts'

const service = await createService()
const owner = await signIn(service, 'owner')
const anna = await signIn(service, 'anna')
const phone = (await signInPhone(service, 'anna')).call

/**
 * An `expectedRevision` of 0 creates the estimate under the given id. With a key, a repeated
 * request can be recognised.
 */
const save = (
  call: Caller,
  id: string,
  expectedRevision: number,
  estimate: unknown,
  key?: string,
) =>
  call(
    'PUT',
    `/api/admin/estimates/${id}`,
    { moduleKey: MODULE, expectedRevision, estimate },
    key ? { 'Idempotency-Key': key } : {},
  )

test('a saved estimate carries the totals of the service, not those that were sent', async () => {
  // The total and the revision are wrong on purpose; neither may come back in the answer.
  const estimate = { ...draft(), summary: { totalKopecks: 1 }, revision: 99 }
  const created = await owner('POST', '/api/admin/estimates', { moduleKey: MODULE, estimate })
  expect(created.status).toBe(201)
  // The number follows the last one in the starting data, so this has to stay the first estimate
  // created in this file. The room was sent without media and gets empty ones.
  expect(created.body.estimate).toMatchObject({
    revision: 1,
    number: 6,
    summary: { totalKopecks: 600_000, isComplete: true },
    rooms: [{ id: 'room-1', photos: [], visualization: { generations: [], needsReview: false } }],
  })
  const refused = await owner('POST', '/api/admin/estimates', {
    moduleKey: MODULE,
    estimate: { ...draft(), currency: 'rub' },
  })
  expect(refused).toMatchObject({ status: 400, body: { error: 'Проверьте валюту сметы.' } })
})

test('each save needs the revision before it; a deleted estimate stays deleted', async () => {
  // Played in order on one id. Revision 3 of an unknown estimate is not found, and 0 creates it. A
  // second 0 meets revision 1 and conflicts; 1 is then accepted and makes 2. The same 1 is now
  // outdated, and 2 makes 3.
  const steps: [expectedRevision: number, status: number, revision?: number][] = [
    [3, 404],
    [0, 201, 1],
    [0, 409],
    [1, 200, 2],
    [1, 409],
    [2, 200, 3],
  ]
  for (const [expectedRevision, status, revision] of steps) {
    const answer = await save(anna, 'estimate-steps', expectedRevision, draft())
    // A refusal carries no estimate, so its revision is undefined, just like the entry left out of
    // the step.
    expect([answer.status, answer.body.estimate?.revision]).toEqual([status, revision])
  }
  const remove = (revision: number) =>
    phone('DELETE', `/api/admin/estimates/estimate-steps?expectedRevision=${revision}`)
  expect((await remove(2)).status).toBe(409)
  expect(await remove(3)).toMatchObject({ status: 200, body: {} })
  // A second deletion finds nothing, while the saves below learn that the estimate was deleted.
  expect((await remove(3)).status).toBe(404)
  expect((await anna('GET', '/api/admin/estimates/estimate-steps')).status).toBe(404)
  // Revision 0 would create an estimate under an unknown id. The id of a deleted one remains
  // known, so an old copy on a phone cannot bring it back.
  for (const revision of [0, 3])
    expect(await save(anna, 'estimate-steps', revision, draft())).toMatchObject({
      status: 409,
      body: { code: 'estimate_deleted' },
    })
})

test('a repeated request gets its first answer and changes nothing', async () => {
  const first = await save(phone, 'estimate-lost', 0, draft(), 'op-1')
  // Two repeats at the same moment, so neither can count on the other being finished.
  const [again, alongside] = await Promise.all([
    save(phone, 'estimate-lost', 0, draft(), 'op-1'),
    save(phone, 'estimate-lost', 0, draft(), 'op-1'),
  ])
  for (const answer of [again, alongside]) {
    // The status is repeated as well: judged afresh, revision 0 of an existing estimate would be a
    // 409.
    expect(answer.status).toBe(201)
    expect(answer.body).toEqual(first.body)
  }
  // The key is the same but the body is not, so this is a reused key and no repeat.
  expect(await save(phone, 'estimate-lost', 1, draft(), 'op-1')).toMatchObject({
    status: 409,
    body: { code: 'idempotency_key_reused' },
  })
  const { body } = await owner('GET', '/api/admin/estimates/estimate-lost')
  expect(body.estimate.revision).toBe(1)
  const create = () =>
    anna(
      'POST',
      '/api/admin/estimates',
      { moduleKey: MODULE, estimate: draft() },
      { 'Idempotency-Key': 'web-1' },
    )
  // Each creation draws a random id, so equal bodies show that the second request created nothing.
  expect((await create()).body).toEqual((await create()).body)
  // The same key from another account is another request.
  expect((await save(owner, 'estimate-lost', 1, draft(), 'op-1')).status).toBe(200)
})

test('an estimator sees their own estimates, everybody else all of the company', async () => {
  // Rows without a list are refused callers, whose answers hold no estimates.
  const others: [who: string, call: Caller, status: number, listed?: string[]][] = [
    ['owner', owner, 200, ['anna', 'boris', 'flat', 'office', 'studio']],
    ['shared login', await signIn(service, ''), 200, ['anna', 'boris', 'flat', 'office', 'studio']],
    [
      'administrator',
      caller(service, { 'x-admin-token': 'demo-admin' }),
      200,
      ['anna', 'boris', 'flat', 'office', 'studio'],
    ],
    ['estimator', anna, 200, ['anna']],
    ['nobody', caller(service), 401],
    ['wrong password', caller(service, { 'x-admin-token': 'admin' }), 401],
    ['another company', await signIn(service, 'owner', 'demo-3d'), 403],
  ]
  for (const [who, call, status, listed] of others) {
    const answer = await call('GET', `/api/admin/estimates?module=${MODULE}`)
    const demo = answer.body.estimates
      ?.map(({ id }: { id: string }) => id.split('estimate-demo-')[1])
      .filter(Boolean)
      .toSorted()
    // The caller's name is compared too, so that a failure tells which row it was.
    expect([who, answer.status, demo]).toEqual([who, status, listed])
  }
  const borisOrder = '/api/admin/estimates/estimate-demo-boris'
  // Somebody else's estimate is reported as missing and not as forbidden, which would give away
  // that it exists.
  expect((await anna('GET', borisOrder)).status).toBe(404)
  expect((await anna('GET', `${borisOrder}/releases`)).status).toBe(404)
  expect((await save(anna, 'estimate-demo-boris', 1, draft())).status).toBe(404)
  // Revision 0 must not create a new estimate over one that the caller cannot see.
  expect((await save(anna, 'estimate-demo-boris', 0, draft())).status).toBe(404)
})

test('the feed names the phone’s own changes and leaves out what it may not see', async () => {
  const changesAfter = async (since: number) =>
    (await phone('GET', `/api/mobile/changes?module=${MODULE}&since=${since}`)).body
  // Earlier tests have filled the feed already, so the numbers are counted from here.
  const { latestSeq: start } = await changesAfter(0)
  await save(owner, 'estimate-of-owner', 0, draft())
  await save(phone, 'estimate-of-phone', 0, draft(), 'op-feed')
  await save(owner, 'estimate-of-owner', 1, draft())
  // The three saves take start + 1 to start + 3. The phone sees the middle one, but
  // `scannedThrough` covers the hidden ones too, so it need not ask for them again.
  expect(await changesAfter(start)).toEqual({
    changes: [
      {
        seq: start + 2,
        estimateId: 'estimate-of-phone',
        kind: 'upsert',
        revision: 1,
        causedByOpId: 'op-feed',
      },
    ],
    latestSeq: start + 3,
    scannedThrough: start + 3,
    reconcileRequired: false,
  })
  // A phone that claims to be further than the feed itself cannot be served by changes and has to
  // compare everything.
  expect(await changesAfter(start + 50)).toMatchObject({ changes: [], reconcileRequired: true })
})

test('a client’s link keeps its version until it is revoked', async () => {
  const { body } = await anna('POST', '/api/admin/estimates', {
    moduleKey: MODULE,
    estimate: draft('Дача <script>alert(1)</script>'),
  })
  const path = `/api/admin/estimates/${body.estimate.id}`
  const { status } = await anna('POST', `${path}/releases`)
  expect(status).toBe(201)
  const unpriced = draft('Дача')
  // Without a price the estimate can still be saved, but no release can be made of it.
  Object.assign(unpriced.rooms[0]?.items[0] ?? {}, { unitPriceKopecks: null })
  expect((await save(anna, body.estimate.id, 1, unpriced)).status).toBe(200)
  expect((await anna('POST', `${path}/releases`)).status).toBe(409)

  const [release, ...others] = (await anna('GET', `${path}/releases`)).body.releases
  expect(others).toEqual([])
  const clientPage = async () => {
    // Requested without any credentials, as a client opens it.
    const answer = await service.app.request(release.url)
    return { status: answer.status, text: await answer.text() }
  }
  const shown = await clientPage()
  expect(shown.status).toBe(200)
  // The sum and the title are those of the first version, although the estimate has changed since.
  // The title's markup arrives escaped.
  expect(shown.text).toContain('6\u00A0000\u00A0₽')
  expect(shown.text).toContain('Дача &lt;script&gt;')
  await anna('DELETE', `${path}/releases/${release.id}`)
  expect((await clientPage()).status).toBe(410)
})
