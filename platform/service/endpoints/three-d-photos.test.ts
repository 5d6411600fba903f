/*
 * Drives the photo routes of 3D projects through a service that is started once for the file. The
 * tests send pictures drawn on the spot, then check hints, previews, limits and the photos that
 * come over from an estimate. Records stay from one test to the next: the last two use the same
 * bedroom, so the last one receives the project that the one before it made. What it compares is
 * therefore taken from the project itself and not from fixed numbers.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { newProjectDesign } from '../../../src/core/three-d-project/index.ts'
import { createService } from '../index.ts'
import { caller, MODULE, signIn } from '../test-client.ts'

const service = await createService()
const owner = await signIn(service, 'owner')
const PROJECTS = '/api/admin/three-d-projects'

/**
 * The picture depends on nothing but its arguments, so two calls give the same bytes. The test of
 * returned photos relies on this to send one picture under several ids.
 */
async function picture(format: 'jpeg' | 'gif', width = 40) {
  const bytes = await sharp({ create: { width, height: 200, channels: 3, background: '#888' } })
    .toFormat(format)
    .toBuffer()
  return `data:image/${format};base64,${bytes.toString('base64')}`
}

async function newProject() {
  const { body } = await owner('POST', PROJECTS, {
    moduleKey: MODULE,
    project: newProjectDesign(),
  })
  const path = `${PROJECTS}/${body.project.id}`
  return { path, add: (fields: object) => owner('POST', `${path}/photos`, fields) }
}

test('a photo comes with its hint, is shown to members in a size for screens, and goes', async () => {
  const { path, add } = await newProject()
  const view = { kind: 'wall', from: 'A', to: 'B' }
  const added = await add({ imageDataUrl: await picture('jpeg', 2500), metadata: { view } })
  expect(added).toMatchObject({ status: 201, body: { project: { revision: 2 } } })
  const [photo] = added.body.project.referencePhotos
  expect(photo).toMatchObject({ view })

  const photoPath = `${path}/photos/${photo.filename}`
  const preview = await owner('GET', `${photoPath}/preview`)
  // 2500 pixels wide and 200 high were sent, so the width is what meets the bound of 1920.
  expect((await sharp(preview.body).metadata()).width).toBe(1920)
  expect((await caller(service)('GET', `${photoPath}/preview`)).status).toBe(401)

  const hint = (view: unknown) => owner('PUT', `${photoPath}/view`, { view })
  // The refused hint makes no version; the count of revisions at the end depends on that.
  expect((await hint({ kind: 'corner', at: '7' })).status).toBe(400)
  const cleared = (await hint(null)).body.project
  expect(cleared.referencePhotos).toEqual([{ filename: photo.filename, addedAt: photo.addedAt }])

  const removed = await owner('DELETE', photoPath)
  // Created as 1, the photo added 2, the hint cleared 3, the photo deleted 4.
  expect(removed.body.project).toMatchObject({ referencePhotos: [], revision: 4 })
  expect((await owner('DELETE', photoPath)).status).toBe(404)
})

test('only eight pictures of the three kinds', async () => {
  const { add } = await newProject()
  expect((await add({ imageDataUrl: await picture('gif') })).status).toBe(400)
  const imageDataUrl = await picture('jpeg')
  const statuses = []
  // One after another, as each request has to see the photos stored before it. The same picture
  // may be added repeatedly, so the limit is what stops the ninth.
  for (let count = 0; count < 9; count += 1) statuses.push((await add({ imageDataUrl })).status)
  expect(statuses).toEqual([...Array(8).fill(201), 400])
})

test('a photo of the estimate that somebody took out does not come again', async () => {
  const room = { estimateId: 'estimate-demo-flat', roomId: 'living-room' }
  const { project } = (await owner('POST', `${PROJECTS}/from-estimate`, room)).body
  const path = `${PROJECTS}/${project.id}`
  const [photo, ...others] = project.referencePhotos
  expect(photo).toBeDefined()
  // Deleting makes a new version, and the next request has to name it, or it would be refused as
  // outdated.
  const { revision } = (await owner('DELETE', `${path}/photos/${photo.filename}`)).body.project
  const again = await owner('POST', `${path}/photos-from-estimate`, { expectedRevision: revision })
  expect(again.body.project.referencePhotos).toEqual(others)
})

test('a hint goes on naming its wall when the room has got a corner more', async () => {
  const room = { estimateId: 'estimate-demo-flat', roomId: 'bedroom' }
  const { project } = (await owner('POST', `${PROJECTS}/from-estimate`, room)).body
  const path = `${PROJECTS}/${project.id}`
  const view = { kind: 'wall', from: 'B', to: 'C' }
  await owner('PUT', `${path}/photos/${project.referencePhotos[0].filename}/view`, { view })

  const order = `/api/admin/estimates/${room.estimateId}`
  const { estimate } = (await owner('GET', order)).body
  const { measurement } = estimate.rooms.find(({ id }: { id: string }) => id === room.roomId)
  // The new corner goes in after the first one, so the old B and C become C and D. The hint for
  // the wall B–C must follow them to C–D.
  measurement.vertices.splice(1, 0, { id: 'new', xMm: 3000, yMm: 0 })
  const body = { moduleKey: MODULE, expectedRevision: estimate.revision, estimate }
  expect((await owner('PUT', order, body)).status).toBe(200)
  // With null no revision is compared; the hint above has already moved it on.
  const synced = await owner('POST', `${path}/sync-from-estimate`, { expectedRevision: null })
  expect(synced.body.project.referencePhotos[0].view).toEqual({ kind: 'wall', from: 'C', to: 'D' })
})

test('a photo that was deleted on the phone and brought back stays the one that the project has', async () => {
  const room = { estimateId: 'estimate-demo-flat', roomId: 'bedroom' }
  const photos = `/api/admin/estimates/${room.estimateId}/rooms/${room.roomId}/photos`
  const imageDataUrl = await picture('jpeg')
  const send = (photoId: string) => owner('POST', photos, { photoId, imageDataUrl })
  await send('photo-before')
  const { id } = (await owner('POST', `${PROJECTS}/from-estimate`, room)).body.project
  const path = `${PROJECTS}/${id}`
  const take = async () => (await owner('POST', `${path}/photos-from-estimate`, {})).body.project
  // Taken once before anything is compared, so that the photo sent above is in the project.
  const project = await take()
  await owner('DELETE', `${photos}/photo-before`)
  await send('photo-after')
  // The same bytes come back under another id. The whole project is compared, so neither a second
  // photo nor a new version may appear.
  expect(await take()).toEqual(project)

  const { filename } = project.referencePhotos.at(-1)
  const { referencePhotos } = (await owner('DELETE', `${path}/photos/${filename}`)).body.project
  // The photo now goes by its second id in the estimate, and taking it out of the project has to
  // hold for that one too.
  expect((await take()).referencePhotos).toEqual(referencePhotos)
  // The same picture once more is a photo of its own.
  await send('photo-twice')
  // One photo was taken out and the further one came in, so the number is what it was before.
  expect((await take()).referencePhotos).toHaveLength(project.referencePhotos.length)

  // A photo that was deleted for good has lost its file.
  await owner('DELETE', `${photos}/photo-twice`)
  // Changes the stored records directly, to stand for files that are gone. A picture sent next
  // cannot be recognised by its content and has to come in as a new photo: one more than before.
  for (const photo of service.records.find('three-d-projects', id)?.photos ?? [])
    photo.file = 'lost'
  await send('photo-new')
  expect((await take()).referencePhotos).toHaveLength(project.referencePhotos.length + 1)
})
