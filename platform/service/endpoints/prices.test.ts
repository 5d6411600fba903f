/*
 * Sends price-list and company-profile requests to a service built anew for each test, through
 * callers signed in as the owner and as anna. A price test reads the current list, sends back a
 * changed copy, then checks the status and what the accounts see. Each copy carries the revisions
 * it was read with, so the order of saves matters: a copy read before a successful save is
 * outdated after it. The logo tests follow the same pattern with the profile's own revision.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { drawInTurn } from '../images.ts'
import { createService } from '../index.ts'
import { type Caller, MODULE, signIn } from '../test-client.ts'

const PRICES = '/api/company/prices'
const priceOf = (prices: { catalog: { roomItems: { id: string; unitPriceKopecks: number }[] } }) =>
  prices.catalog.roomItems.find(({ id }) => id === 'room-canvas')?.unitPriceKopecks

async function signedIn() {
  const service = await createService()
  return { owner: await signIn(service, 'owner'), anna: await signIn(service, 'anna') }
}

/**
 * Copies deeply, so that the answer passed in can be sent again later as the older one. The price
 * is unknown on purpose: the refusal test puts strings and fractions here. It changes the first
 * room work, which has to be room-canvas for priceOf to see the change.
 */
function withPrice(prices: object, unitPriceKopecks: unknown) {
  const copy = structuredClone(prices) as { catalog: { roomItems: object[] } }
  Object.assign(copy.catalog.roomItems[0] ?? {}, { unitPriceKopecks })
  return copy
}

test('an estimator’s prices are their own, until the company’s currency changes', async () => {
  const { owner, anna } = await signedIn()
  const before = (await anna('GET', PRICES)).body
  expect(before).toMatchObject({ personal: true, revision: 1, personalRevision: 0 })
  const saved = await anna('PUT', PRICES, withPrice(before, 75_000))
  expect(saved.body.personalRevision).toBe(1)
  expect(priceOf(saved.body)).toBe(75_000)
  // The copy still says personalRevision 0, while the save above made it 1.
  expect((await anna('PUT', PRICES, withPrice(before, 76_000))).status).toBe(409)
  // Null is no catalogue, and no wish to lose one's own prices either.
  expect((await anna('PUT', PRICES, { ...saved.body, catalog: null })).status).toBe(400)
  const companyPrices = (await owner('GET', PRICES)).body
  expect(priceOf(companyPrices)).toBe(69_000)
  const recordOf = async (call: Caller) => {
    const { estimateItemCatalog } = (await call('GET', `/api/modules/${MODULE}`)).body
    return priceOf({ catalog: estimateItemCatalog })
  }
  expect([await recordOf(anna), await recordOf(owner)]).toEqual([75_000, 69_000])

  // Works without a price of their own follow the company.
  await owner('PUT', PRICES, withPrice(companyPrices, 80_000))
  expect(priceOf((await anna('GET', PRICES)).body)).toBe(75_000)
  // The copy was read at revision 1 and the save to 80 000 made it 2, so the revision is set by
  // hand; otherwise the answer would be 409.
  const inTenge = { ...withPrice(companyPrices, 450_000), revision: 2, currency: 'KZT' }
  expect((await owner('PUT', PRICES, inTenge)).status).toBe(200)
  const after = (await anna('GET', PRICES)).body
  // Emptying anna's prices counts as a change of them, so her revision goes from 1 to 2 although
  // she saved nothing.
  expect([priceOf(after), after.currency, after.personalRevision]).toEqual([450_000, 'KZT', 2])
})

test('a price list beyond its limits is refused whole', async () => {
  const { owner } = await signedIn()
  const prices = (await owner('GET', PRICES)).body
  const [work] = prices.catalog.roomItems
  const withWorks = (...roomItems: object[]) => ({
    ...prices,
    catalog: { ...prices.catalog, roomItems },
  })
  // Each body keeps the current revisions, so the 400 has to come from its content and not from
  // the check for outdated prices.
  const broken: object[] = [
    withPrice(prices, -1),
    withPrice(prices, 10.5),
    withPrice(prices, '100'),
    withWorks(work, work),
    withWorks({ ...work, label: ' ' }),
    withWorks(...Array.from({ length: 61 }, (_, id) => ({ ...work, id: `work-${id}` }))),
    withWorks({ ...work, id: prices.catalog.commonItems[0].id }),
    { ...prices, solutions: [] },
    { ...prices, solutions: [{ ...prices.solutions[0], description: null }] },
    { ...prices, currency: 'rub' },
  ]
  for (const body of broken) expect((await owner('PUT', PRICES, body)).status).toBe(400)
  // The comparison includes the revision: ten refusals must not have raised it, or the later
  // bodies would have met a 409.
  expect((await owner('GET', PRICES)).body).toEqual(prices)
})

test('the profile takes any usual picture as its logo and shows it as PNG', async () => {
  const { owner } = await signedIn()
  const profile = '/api/company/profile'
  const webp = 'UklGRhoAAABXRUJQVlA4TA0AAAAvAAAAEAcQERGIiP4HAA=='
  // Revision 1 holds until the first successful save; after that the tests pass the newer one
  // through fields, which are spread last and win.
  const save = (fields: object) =>
    owner('PUT', profile, { revision: 1, companyName: 'Тавелон Север', contacts: '', ...fields })
  expect((await save({ logoDataUrl: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=' })).status).toBe(
    400,
  )
  expect((await save({ companyName: 'Т' })).status).toBe(400)
  expect((await save({ logoDataUrl: null })).status).toBe(400)
  const saved = await save({ logoDataUrl: `data:image/webp;base64,${webp}` })
  expect(saved.body.profile).toMatchObject({ revision: 2, companyName: 'Тавелон Север' })
  expect(saved.body.profile.logoDataUrl).toMatch(/^data:image\/png;base64,[A-Za-z\d+/]+={0,2}$/)
  expect((await save({})).status).toBe(409)
  // Noise compresses badly, so the 24 300 raw bytes of the picture stay long enough as PNG for
  // 5000 missing bytes to cut into the picture itself.
  const noise = { type: 'gaussian', mean: 128, sigma: 30 } as const
  const picture = sharp({
    create: { width: 90, height: 90, channels: 3, background: '#888', noise },
  })
  const saveStart = async (format: 'png' | 'jpeg', revision: number, missingBytes: number) => {
    const bytes = (await picture.toFormat(format).toBuffer()).subarray(0, -missingBytes)
    const logoDataUrl = `data:image/${format};base64,${bytes.toString('base64')}`
    return save({ revision, logoDataUrl })
  }
  expect((await saveStart('png', 2, 5000)).status).toBe(400)
  // A save without logoDataUrl leaves the stored picture alone. That revision 2 still works also
  // shows that the cut PNG changed nothing.
  const kept = await save({ revision: 2 })
  expect(kept.body.profile.logoDataUrl).toBe(saved.body.profile.logoDataUrl)
  // Some programs leave out the sign that ends a JPEG.
  expect((await saveStart('jpeg', 3, 2)).status).toBe(200)
})

test('nobody’s save waits for a logo that is being read', async () => {
  const { owner, anna } = await signedIn()
  const prices = (await anna('GET', PRICES)).body
  const answered: string[] = []
  // The real function is set only once the job below starts, hence the empty one until then.
  let endEarlier = () => {}
  const earlier = drawInTurn(
    'another company',
    () => new Promise<void>((end) => (endEarlier = end)),
  )
  const profile = { revision: 1, companyName: 'Тавелон Север', contacts: '', logoDataUrl: '' }
  // Not awaited, so that the prices are sent while this request is still under way.
  const logo = owner('PUT', '/api/company/profile', profile).then(() => answered.push('logo'))
  await anna('PUT', PRICES, withPrice(prices, 75_000))
  answered.push('prices')
  // Reached only after the prices are saved: if that save waited for the drawing, the test would
  // hang above instead of ending in the wrong order.
  endEarlier()
  await Promise.all([earlier, logo])
  expect(answered).toEqual(['prices', 'logo'])
})
