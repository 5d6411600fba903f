/*
 * Drives a service through its HTTP calls to check how photos of a room are stored, repeated,
 * removed and refused. The service and Anna's two sign-ins, on the web and on a phone, are shared,
 * so each test creates its own estimate and starts with no photos. The pictures are drawn by sharp
 * at the size a case needs. The estimate's revision serves as the witness: it rises with a real
 * change and stays where a repeated call changed nothing.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { newProjectDesign } from '../../../src/core/three-d-project/index.ts'
import { createService } from '../index.ts'
import { hashOf } from '../secrets.ts'
import { caller, draft, MODULE, signIn, signInPhone } from '../test-client.ts'

const service = await createService()
const anna = await signIn(service, 'anna')
const phone = (await signInPhone(service, 'anna')).call

/**
 * Another width gives other bytes and so another hash, which is how the tests get a second,
 * different photo. The hash is taken over the file's bytes, not over the base64 text.
 */
async function photo(width: number, height = 30) {
  const bytes = await sharp({ create: { width, height, channels: 3, background: '#888' } })
    .jpeg()
    .toBuffer()
  const imageDataUrl = `data:image/jpeg;base64,${bytes.toString('base64')}`
  return { bytes: new Uint8Array(bytes), imageDataUrl, sha256: hashOf(bytes) }
}

/**
 * The room in the path, room-1, has to be one that draft() contains, or each upload would end in
 * 404.
 */
async function estimateWithRoom() {
  const { body } = await anna('POST', '/api/admin/estimates', {
    moduleKey: MODULE,
    estimate: draft(),
  })
  const path = `/api/admin/estimates/${body.estimate.id}`
  return { path, photos: `${path}/rooms/room-1/photos` }
}

test('a photo is kept as sent, for members only', async () => {
  const { path, photos } = await estimateWithRoom()
  const { bytes, imageDataUrl } = await photo(40)
  const added = await anna('POST', photos, { imageDataUrl })
  expect(added.status).toBe(201)
  // Creation gave revision 1, and the photo is a change of its own.
  expect(added.body.estimate.revision).toBe(2)
  const [stored] = added.body.estimate.rooms[0].photos
  expect(stored).toMatchObject({ bytes: bytes.length, width: 40, height: 30 })
  const full = await anna('GET', `${photos}/${stored.id}/full`)
  expect(full.headers.get('content-type')).toBe('image/jpeg')
  expect(full.body).toEqual(bytes)
  expect((await anna('GET', `${photos}/${stored.id}/thumb`)).status).toBe(200)
  // This caller has not signed in, so even the exact path of an existing photo gives 401.
  expect((await caller(service)('GET', `${photos}/${stored.id}/full`)).status).toBe(401)

  // A save that lacks the room leaves its photos for the room's return.
  const save = (revision: number, estimate: object) =>
    anna('PUT', path, { moduleKey: MODULE, expectedRevision: revision, estimate })
  // Revision 2 becomes 3 with no rooms. The next save brings room-1 back under the same id, and
  // its photo must be there again though the draft does not mention it.
  await save(2, { ...draft(), rooms: [] })
  expect((await save(3, draft())).body.estimate.rooms[0].photos).toEqual([stored])
})

// Each case breaks one limit: 1 is under the least side of 16; 700 is more than 20 times 30, which
// is 600; 15 × 15 has a good shape but is one pixel short.
test.each([
  [1, 12_000],
  [700, 30],
  [15, 15],
])('a stripe of %i × %i pixels is no photo', async (width, height) => {
  const { photos } = await estimateWithRoom()
  const { imageDataUrl } = await photo(width, height)
  expect((await anna('POST', photos, { imageDataUrl })).status).toBe(400)
})

test('a phone may send a photo twice, and one that was removed does not return', async () => {
  const { photos } = await estimateWithRoom()
  const { imageDataUrl, sha256 } = await photo(40)
  const other = await photo(50)
  // The fields given last win, so a case overrides just what it is about and otherwise repeats the
  // same photo under the same id.
  const send = (fields: object) =>
    phone('POST', photos, { photoId: 'photo-1', sha256, imageDataUrl, ...fields })
  expect((await send({})).body.estimate.revision).toBe(2)
  // The repeat gets 200 instead of 201, and the revision stays at 2.
  expect(await send({})).toMatchObject({ status: 200, body: { estimate: { revision: 2 } } })
  expect(await send({ imageDataUrl: other.imageDataUrl, sha256: other.sha256 })).toMatchObject({
    status: 409,
    body: { code: 'photo_id_reused' },
  })
  expect((await phone('DELETE', `${photos}/photo-1`)).body.estimate.revision).toBe(3)
  expect((await phone('DELETE', `${photos}/photo-1`)).status).toBe(404)
  // The upload arrives after the removal. It is answered as done, with the deleted mark, so the
  // phone can drop its copy, and revision 3 shows that nothing was stored.
  const late = await send({})
  expect(late.body).toMatchObject({ deleted: true, estimate: { revision: 3 } })
  expect(late.body.estimate.rooms[0].photos).toEqual([])
})

test('a photo that is too large is told so, whatever its size', async () => {
  const { photos } = await estimateWithRoom()
  const { body } = await anna('POST', '/api/admin/three-d-projects', {
    moduleKey: MODULE,
    project: newProjectDesign(),
  })
  const paths = [photos, `/api/admin/three-d-projects/${body.project.id}/photos`]
  // One size is just over the limit and one is well over it. The zero bytes are no picture, so the
  // expected message also proves that size is judged before anything is decoded.
  for (const megabytes of [12.1, 16]) {
    const imageDataUrl = `data:image/jpeg;base64,${Buffer.alloc(megabytes * 2 ** 20).toString('base64')}`
    for (const path of paths)
      expect((await anna('POST', path, { imageDataUrl })).body.error).toBe('Фото больше 12 МБ.')
  }
})

test('what is no photo, came damaged or is one too many is refused', async () => {
  const { photos } = await estimateWithRoom()
  const { imageDataUrl, sha256 } = await photo(40)
  const svg = `data:image/png;base64,${Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>').toString('base64')}`
  // Among the cases are an SVG labelled as PNG, and a hash whose first character becomes x, which
  // no hex digest contains. The last case names a room that the estimate lacks.
  const refused: [body: object, status: number, path?: string][] = [
    [{ imageDataUrl: svg }, 400],
    [{}, 400],
    [{ imageDataUrl, sha256: sha256.replace(/./, 'x') }, 400],
    [{ imageDataUrl, photoId: '../../state' }, 400],
    [{ imageDataUrl }, 404, photos.replace('room-1', 'room-2')],
  ]
  for (const [body, status, path = photos] of refused)
    expect((await anna('POST', path, body)).status).toBe(status)
  // Nine uploads at once for a limit of eight: the count must hold without the callers waiting for
  // each other. Which one loses is not fixed, so the statuses are compared sorted.
  const answers = await Promise.all(
    Array.from({ length: 9 }, () => anna('POST', photos, { imageDataUrl })),
  )
  expect(answers.map(({ status }) => status).toSorted()).toEqual(
    [...Array(8).fill(201), 400].toSorted(),
  )
})
