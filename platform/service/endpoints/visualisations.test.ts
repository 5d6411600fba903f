/*
 * Orders pictures for a room of the demo estimate, then checks their progress, their pixels and
 * which one is chosen. The service takes its time from a clock held here, so a test moves a
 * generation on by adding milliseconds instead of waiting. The tests share one estimate, room and
 * photo, and each order adds to the same list of generations, so they read the current state first
 * and don't count on a fresh one. An order answers with the whole estimate, from which latest
 * takes the newest generation and resultOf its outcome.
 */
import sharp, { type Sharp } from 'sharp'
import { expect, test } from 'vitest'
import { drawRoom } from '../demo/pictures.ts'
import { createService } from '../index.ts'
import { type Caller, caller, MODULE, signIn } from '../test-client.ts'

/**
 * An object, so that the service's now() sees each change. Time stands still unless a test moves
 * it.
 */
const clock = { ms: Date.parse('2026-03-01T10:00:00.000Z') }
const service = await createService({ now: () => new Date(clock.ms) })
const owner = await signIn(service, 'owner')
const FLAT = '/api/admin/estimates/estimate-demo-flat'
const ROOM = `${FLAT}/rooms/living-room`

/** Adds a small photo, since several are painted anew. */
async function addPhoto(picture: Sharp): Promise<string> {
  const bytes = await picture.resize(480).jpeg({ quality: 90 }).toBuffer()
  const imageDataUrl = `data:image/jpeg;base64,${bytes.toString('base64')}`
  const { body } = await owner('POST', `${ROOM}/photos`, { imageDataUrl })
  return body.estimate.rooms[0].photos.at(-1).id
}
/**
 * Uploaded once, before the tests, and used by orders that name no other photo.
 */
const PHOTO = await addPhoto(sharp(await drawRoom('#c9d3cf')))

let keys = 0
const order = (fields: object = {}, path = `${ROOM}/visualization`, call: Caller = owner) => {
  // Every call gets a key of its own, so orders aren't taken for repeats. A test that wants a
  // repeat passes its own key, which wins because the fields are spread last.
  keys += 1
  const details = { features: [], notes: '', buildNotes: '' }
  const body = { photoId: PHOTO, solutionId: 'ceiling-classic', roomDetails: details }
  return call('POST', path, { ...body, idempotencyKey: `viz-${keys}`, ...fields })
}

/**
 * Null takes the choice away.
 */
const select = (generationId: string | null) =>
  owner('POST', `${ROOM}/visualization/select`, { generationId })

// biome-ignore lint/suspicious/noExplicitAny: an answer of the service
const latest = ({ body }: { body: any }) => {
  const { visualization } = body.estimate.rooms[0]
  // The newest generation is the last in the list.
  return { ...visualization, last: visualization.generations.at(-1) }
}

async function resultOf(answer: Parameters<typeof latest>[0]) {
  // Enough for a generation to end, in success or failure. The clock isn't set back, so later
  // tests start from the later time.
  clock.ms += 5000
  const { generationId } = latest(answer).last
  const { status, body } = await owner('GET', `/api/generations/${generationId}?module=${MODULE}`)
  expect(status).toBe(200)
  return body
}

/** The mean colour of a piece of the picture, given in shares of its sides. */
async function colorAt(picture: Uint8Array, x: number, y: number): Promise<number[]> {
  const { width, height } = await sharp(picture).metadata()
  // The piece is 20 by 10 and must fit: in a picture of 480 by 360 the floor at 0.5 and 0.95 gives
  // left 240 and top 342, which ends at 352.
  const place = { left: Math.round(x * width), top: Math.round(y * height), width: 20, height: 10 }
  // Cut into a buffer first, since stats() of sharp looks at the original input and not at the
  // cut.
  const { channels } = await sharp(await sharp(picture).extract(place).toBuffer()).stats()
  return channels.map(({ mean }) => Math.round(mean))
}

/**
 * The largest difference in one channel, so a shift in a single colour isn't averaged away.
 */
const gap = (one: number[], other: number[]) =>
  Math.max(...one.map((value, index) => Math.abs(value - (other[index] ?? 0))))

async function pictureAt(address: string): Promise<Uint8Array> {
  const { headers, body } = await caller(service)('GET', address) // an image asks without a sign-in
  expect(headers.get('content-type')).toBe('image/jpeg')
  return body
}

test('an ordered picture is waited for, chosen, and goes with the estimate', async () => {
  const { revision } = (await owner('GET', FLAT)).body.estimate
  const ordered = await order({ idempotencyKey: 'viz-first' })
  expect(ordered.body.estimate.revision).toBe(revision + 1)
  const { last, selectedGenerationId, needsReview } = latest(ordered)
  expect(last).toMatchObject({ status: 'queued', resultUrl: null, solutionId: 'ceiling-classic' })
  // The new picture is the chosen one as soon as it is ordered, while it still waits in the queue.
  expect([selectedGenerationId, needsReview]).toEqual([last.generationId, false])
  // The same key brings the same answer again, with no second generation and no new revision.
  const again = await order({ idempotencyKey: 'viz-first' })
  expect([again.status, again.body]).toEqual([200, ordered.body])
  // After 1.5 seconds it is in work, and the 5 more in resultOf bring it to its end.
  clock.ms += 1500
  const status = `/api/generations/${last.generationId}?module=${MODULE}`
  expect((await owner('GET', status)).body.status).toBe('processing')
  const { status: final, resultUrl } = await resultOf(ordered)
  expect(final).toBe('demo_complete')
  expect((await pictureAt(resultUrl)).length).toBeGreaterThan(5000)

  const release = (await owner('POST', `${FLAT}/releases`)).body.release
  // The page of a release is given out with the address of the chosen picture in it.
  expect(await (await service.app.request(release.url)).text()).toContain(resultUrl)

  const { estimate } = (await owner('GET', FLAT)).body
  // Another ceiling in the estimate no longer fits the chosen picture, which is then marked for
  // review. Choosing the same picture again settles that.
  estimate.rooms[0].ceilingSelection = 'Глянец чёрный'
  const save = { moduleKey: MODULE, expectedRevision: estimate.revision, estimate }
  expect(latest(await owner('PUT', FLAT, save)).needsReview).toBe(true)
  expect(latest(await select(last.generationId)).needsReview).toBe(false)
  expect(latest(await select(null)).selectedGenerationId).toBeNull()
  expect((await select('no-such')).status).toBe(404)
})

test('only the ceiling of the photo changes, each solution in its own way', async () => {
  const photo = (await owner('GET', `${ROOM}/photos/${PHOTO}/full`)).body
  const pictures = new Map<string, Uint8Array>()
  // Ordered one after another. The Map keeps this order, and the names given to the pictures below
  // rely on it.
  for (const solutionId of ['ceiling-classic', 'ceiling-warm', 's-light-lines', 'ceiling-glossy'])
    pictures.set(
      solutionId,
      await pictureAt((await resultOf(await order({ solutionId }))).resultUrl),
    )
  const [classic, warm, lines, glossy] = [...pictures.values()] as [
    Uint8Array,
    Uint8Array,
    Uint8Array,
    Uint8Array,
  ]
  // Shares of the picture's sides. The floor must stay as in the photo, and the ceiling is where
  // the solutions differ.
  const [ceiling, floor] = [
    [0.4, 0.1],
    [0.5, 0.95],
  ] as [[number, number], [number, number]]
  for (const picture of [classic, warm, lines, glossy])
    expect(gap(await colorAt(picture, ...floor), await colorAt(photo, ...floor))).toBeLessThan(4)
  expect(gap(await colorAt(classic, ...ceiling), await colorAt(warm, ...ceiling))).toBeGreaterThan(
    8,
  )
  expect(lines).not.toEqual(classic)
  // Compares the middle of the ceiling with a place beside it. A plain ceiling is even there,
  // while a glossy one shows the window in the middle.
  const windowInCeiling = async (picture: Uint8Array) =>
    gap(await colorAt(picture, 0.5, 0.05), await colorAt(picture, 0.3, 0.05))
  expect(await windowInCeiling(classic)).toBeLessThan(2)
  expect(await windowInCeiling(glossy)).toBeGreaterThan(6)

  // Light that was drawn on the photo stands where it was drawn.
  const drawn = `<svg xmlns="http://www.w3.org/2000/svg" width="480" height="360">
    <path d="M150 40H330" stroke="#ff2f92" stroke-width="6"/></svg>`
  // PNG loses nothing, so the markup differs from the photo only where the line was drawn.
  const markup = await sharp(photo)
    .composite([{ input: Buffer.from(drawn) }])
    .png()
    .toBuffer()
  const markupImageDataUrl = `data:image/png;base64,${markup.toString('base64')}`
  const order2 = await order({ solutionId: 'ceiling-warm', markupImageDataUrl })
  const lit = await pictureAt((await resultOf(order2)).resultUrl)
  // At 480 by 360 this piece covers 230–250 across and 36–46 down. The line runs from 150 to 330
  // at a height of 37–43, so it passes through the piece.
  const strip: [number, number] = [0.48, 0.1]
  expect(gap(await colorAt(lit, ...strip), await colorAt(warm, ...strip))).toBeGreaterThan(8)

  // A touch-up takes a lamp away and leaves the rest of the picture alone.
  const ordered = await order()
  const base = await pictureAt((await resultOf(ordered)).resultUrl)
  // A box from 0.2 to 0.5 across and down to 0.12, the same height that differences looks at.
  const corners = [
    [0.2, 0],
    [0.5, 0],
    [0.5, 0.12],
    [0.2, 0.12],
  ]
  // Touches up the picture of this one order, whichever generation is chosen or newest by then.
  const touchUp = (fields: object) =>
    order(fields, `${ROOM}/visualization/${latest(ordered).last.generationId}/touch-up`)
  const region = { points: corners.map(([x, y]) => ({ x, y })) }
  const instruction = 'Убрать светильник'
  const mended = await pictureAt((await resultOf(await touchUp({ instruction, region }))).resultUrl)
  // Counts the channel values, not pixels, that differ by more than 12 in the top 12 percent of
  // the two pictures, between two shares of the width.
  const differences = async (from: number, to: number) => {
    const strip = async (picture: Uint8Array) => {
      const { width, height } = await sharp(picture).metadata()
      const place = { left: Math.round(from * width), width: Math.round((to - from) * width) }
      const cut = { ...place, top: 0, height: Math.round(height * 0.12) }
      return sharp(picture).extract(cut).raw().toBuffer()
    }
    const [one, other] = [await strip(base), await strip(mended)]
    return one.filter((value, index) => Math.abs(value - (other[index] ?? 0)) > 12).length
  }
  expect(await differences(0.2, 0.5)).toBeGreaterThan(300)
  // Starts a little to the right of the box, which ends at 0.5. Not one value may differ clearly
  // there.
  expect(await differences(0.55, 0.9)).toBe(0)
  // Two letters between spaces are too short for an instruction, and a region without points marks
  // no place.
  for (const fields of [
    { instruction: ' ой ', region },
    { instruction, region: { points: [] } },
  ])
    expect((await touchUp(fields)).status).toBe(400)
})

test('a photo without a ceiling gives no picture, says why, and leaves the choice as it was', async () => {
  // A good picture comes first, so there is a choice to go back to when the next order fails.
  const { resultUrl: former } = await resultOf(await order())
  const chosen = latest(await owner('GET', FLAT)).selectedGenerationId
  // A flat colour, in which no ceiling can be found.
  const floor = { width: 400, height: 300, channels: 3 as const, background: '#a98a68' }
  const ordered = await order({ photoId: await addPhoto(sharp({ create: floor })) })
  // While it is under way, the order that will fail is the chosen one like any other.
  expect(latest(ordered).selectedGenerationId).toBe(latest(ordered).last.generationId)
  expect(await resultOf(ordered)).toEqual({
    status: 'failed',
    resultUrl: null,
    error: 'Демо, без ИИ: на фото не нашлось потолка.',
  })
  const { generationId } = latest(ordered).last
  // There is no picture to touch up, so even the default order is refused.
  expect((await order({}, `${ROOM}/visualization/${generationId}/touch-up`)).status).toBe(409)
  const now = await owner('GET', FLAT)
  // The failure gives the choice back to the earlier picture. The revision is still the one that
  // the order made, so whoever has the estimate open can save it.
  expect(latest(now)).toMatchObject({ selectedGenerationId: chosen, needsReview: false })
  expect(now.body.estimate.revision).toBe(ordered.body.estimate.revision)
  const release = (await owner('POST', `${FLAT}/releases`)).body.release
  expect(await (await service.app.request(release.url)).text()).toContain(former)

  // With nothing chosen, a failed generation is refused and the choice stays empty. The last step
  // puts the former one back.
  await select(null)
  expect((await select(generationId)).status).toBe(409)
  expect(latest(await owner('GET', FLAT)).selectedGenerationId).toBeNull()
  await select(chosen)
})

test('what is not there or not theirs, nobody orders', async () => {
  const anna = await signIn(service, 'anna')
  const path = `${ROOM}/visualization`
  const wide = { width: 1601, height: 40, channels: 3 as const, background: '#fff' }
  const markup = (await sharp({ create: wide }).png().toBuffer()).toString('base64')
  // All six orders start as the list is built, and the loop only waits for their answers. Somebody
  // signed in without access gets 404, as if the room weren't there, and only a caller without a
  // sign-in gets 401.
  const refused: [answer: ReturnType<typeof order>, status: number][] = [
    [order({ photoId: 'no-such' }), 404],
    [order({ solutionId: 'ceiling-no-such' }), 404],
    [order({}, path.replace('living-room', 'no-such')), 404],
    [order({ markupImageDataUrl: `data:image/png;base64,${markup}` }), 400],
    [order({}, path, anna), 404],
    [order({}, path, caller(service)), 401],
  ]
  for (const [answer, status] of refused) expect((await answer).status).toBe(status)
  // The generation exists, yet its id alone doesn't let another account read it.
  const { generationId } = latest(await owner('GET', FLAT)).last
  expect((await anna('GET', `/api/generations/${generationId}?module=${MODULE}`)).status).toBe(404)
})
