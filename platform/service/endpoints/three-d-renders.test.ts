/*
 * Orders pictures of a ceiling through the service's routes and checks what is stored, refused and
 * painted. The tests share one service and one signed-in owner, but newProject gives each its own
 * project, with helpers that remember its path and photo. With its photo a project stands at
 * revision 2, and the tests count on from there, since saves and frames must name the current
 * revision. What was painted is judged by the mean colour of small pieces, compared with the photo
 * that was sent.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { ceilingText, newProjectDesign } from '../../../src/core/three-d-project/index.ts'
import { drawRoom } from '../demo/pictures.ts'
import { createService } from '../index.ts'
import { caller, MODULE, signIn } from '../test-client.ts'

const service = await createService()
const owner = await signIn(service, 'owner')
const PROJECTS = '/api/admin/three-d-projects'

const ROOM = await sharp(await drawRoom('#c9d3cf'))
  .resize(480)
  .jpeg()
  .toBuffer()
/**
 * One flat colour, in which no ceiling is found. It also serves where any readable picture will
 * do.
 */
const GREY = await sharp({
  create: { width: 480, height: 360, channels: 3, background: '#303236' },
})
  .jpeg()
  .toBuffer()
const dataUrl = (bytes: Buffer, type: string) =>
  `data:image/${type};base64,${bytes.toString('base64')}`

async function newProject(photo = ROOM) {
  const project = newProjectDesign()
  const { body } = await owner('POST', PROJECTS, { moduleKey: MODULE, project })
  const path = `${PROJECTS}/${body.project.id}`
  const imageDataUrl = dataUrl(photo, 'jpeg')
  const added = (await owner('POST', `${path}/photos`, { imageDataUrl })).body.project
  const [{ filename: sourceFilename }] = added.referencePhotos
  return {
    path,
    sourceFilename,
    // Sends the whole project each time: the defaults with the given fields over them. A field
    // from an earlier save falls back to its default unless it is given again.
    save: (fields: object, expectedRevision: number) =>
      owner('PUT', path, {
        moduleKey: MODULE,
        expectedRevision,
        project: { ...project, ...fields },
      }),
    // Without a requestId the service makes one up, so such an order never counts as a repeat.
    order: (fields: object) =>
      owner('POST', `${path}/photo-renders`, { sourceFilename, ...fields }),
    /** The photo as the page has it, with a new ceiling drawn over the old one. */
    async addFrame(fields: object = {}) {
      // The frame is drawn on the preview because the service compares it with the preview too,
      // and not with the full photo.
      const preview = (await owner('GET', `${path}/photos/${sourceFilename}/preview`)).body
      // The ceiling narrows from the full width at the top to 120–360 at a height of 84. The
      // circle stands for a lamp.
      const ceiling = `<svg xmlns="http://www.w3.org/2000/svg" width="480" height="360">
        <path d="M0 0h480L360 84H120z" fill="#dfe3ea"/><circle cx="240" cy="40" r="9" fill="#fff"/></svg>`
      const frame = await sharp(preview)
        .composite([{ input: Buffer.from(ceiling) }])
        .png()
        .toBuffer()
      // The given fields come last, so a test that has saved something first can name a later
      // revision. The requestId is new each time, so a repeat can't be recognised by it.
      return owner('POST', `${path}/measurement-overlays`, {
        sourceFilename,
        expectedRevision: 2,
        requestId: crypto.randomUUID(),
        imageDataUrl: dataUrl(frame, 'png'),
        fixtureFallback: false,
        ...fields,
      })
    },
  }
}

/** The mean colour of a small piece, given in shares of the picture's sides. */
async function colorAt(picture: Uint8Array, x: number, y: number): Promise<number[]> {
  const { width, height } = await sharp(picture).metadata()
  // In a picture of 480 by 360 the shares 0.35 and 0.08 give left 168 and top 29. The whole piece
  // of 8 by 8 must lie inside, or sharp refuses to cut it.
  const place = { left: Math.round(x * width), top: Math.round(y * height), width: 8, height: 8 }
  // The piece goes through a buffer first, since stats() of sharp measures the original input and
  // would pass over the cut.
  const { channels } = await sharp(await sharp(picture).extract(place).toBuffer()).stats()
  return channels.map(({ mean }) => mean)
}
/**
 * The largest difference in one channel: [100, 120, 90] and [104, 119, 90] are 4 apart.
 */
const gap = (one: number[], other: number[]) =>
  Math.max(...one.map((value, index) => Math.abs(value - (other[index] ?? 0))))

/**
 * Asks without signing in, as the address of a painted picture is enough to see it.
 */
const pictureAt = async (url: string) => (await caller(service)('GET', url)).body

test('a frame is kept once, belongs to its version, and changes none', async () => {
  const { path, addFrame } = await newProject()
  const { body } = await addFrame()
  expect(body).toMatchObject({ repeated: false, project: { revision: 2 } })
  expect(Object.keys(body.overlay)).not.toContain('file')
  const image = `${path}/measurement-overlays/${body.overlay.id}/image`
  expect((await sharp((await owner('GET', image)).body).metadata()).format).toBe('png')
  // Unlike a painted picture, a frame is shown only to somebody signed in.
  expect((await caller(service)('GET', image)).status).toBe(401)

  // The same pixels sent under a new requestId give the frame that is already there.
  expect((await addFrame()).body).toMatchObject({
    repeated: true,
    overlay: { id: body.overlay.id },
  })
  // An old revision is refused even though these very pixels are known.
  expect((await addFrame({ expectedRevision: 1 })).status).toBe(409)
  const gone = await owner('DELETE', `${path}/measurement-overlays/${body.overlay.id}`)
  expect(gone.body.project).toMatchObject({ measurementOverlays: [], revision: 2 })
})

test('a moved wall makes frames stale, and a stale one makes no picture', async () => {
  const { addFrame, save, order } = await newProject()
  const { id: overlayId } = (await addFrame()).body.overlay
  // Another canvas leaves the measurement as it was, so the frame stays good. The lower ceiling
  // after it does not.
  const repainted = (await save({ material: 'satin' }, 2)).body.project
  expect(repainted.measurementOverlays).toMatchObject([{ stale: false }])
  const lowered = (await save({ height: 2.5 }, 3)).body.project
  expect(lowered.measurementOverlays).toMatchObject([{ stale: true }])
  const refused = await order({ overlayId, requestId: 'one' })
  expect(refused).toMatchObject({ status: 409, body: { error: expect.stringContaining('Замер') } })
  // The same pixels now show the new measurement.
  expect((await addFrame({ expectedRevision: 4 })).body).toMatchObject({ repeated: false })
})

test('an order is carried out once, on the measured ceiling only, and spares what is protected', async () => {
  const { addFrame, save, order, sourceFilename } = await newProject()
  const corners = [
    [0.5, 0.02],
    [0.7, 0.02],
    [0.7, 0.15],
    [0.5, 0.15],
  ]
  const points = corners.map(([x, y]) => ({ x, y }))
  // This save makes revision 3, which the frame has to name.
  await save({ protectionMasks: [{ sourceFilename, regions: [{ points }] }] }, 2)
  const { id: overlayId } = (await addFrame({ expectedRevision: 3 })).body.overlay
  const request = { overlayId, requestId: 'lost' }
  // Both are under way at once. The second finds the first still running and gets 409 instead of a
  // second picture.
  const [first, meanwhile] = await Promise.all([order(request), order(request)])
  expect([first.status, meanwhile.status]).toEqual([200, 409])
  const again = await order(request)
  // The revision went from 3 to 4 once, for the one picture that was stored.
  expect(again.body).toMatchObject({ repeated: true, project: { revision: 4 } })
  expect(again.body.project.photoRenders).toEqual(first.body.project.photoRenders)
  const [render] = again.body.project.photoRenders
  expect(render).toMatchObject({ usedMeasurementOverlay: true, measurementOverlayId: overlayId })

  const picture = await pictureAt(render.url)
  // Compared with the photo as sent. Parts that weren't painted still differ a little after being
  // packed as JPEG again, so the limit there is 4 and not 0.
  const change = async (x: number, y: number) =>
    gap(await colorAt(picture, x, y), await colorAt(ROOM, x, y))
  // At this height the drawn ceiling begins at about 0.09 of the width, so 0.35 lies on it, and
  // left of the protected box, which begins at 0.5.
  expect(await change(0.35, 0.08)).toBeGreaterThan(6) // the ceiling
  expect(await change(0.6, 0.08)).toBeLessThan(4) // protected
  expect(await change(0.5, 0.7)).toBeLessThan(4) // the sofa
})

test('a picture has the lamps of its frame and the canvas of its order', async () => {
  const { addFrame, save, order } = await newProject()
  const later = { ...newProjectDesign(), spots: 8, material: 'glossy' as const }
  // The newest picture stands first, so index 0 is the one just ordered.
  const orderedFor = async ({ body }: Awaited<ReturnType<typeof addFrame>>) =>
    (await order({ overlayId: body.overlay.id })).body.project.photoRenders[0].orderedFor
  const earlier = await addFrame()
  await save(later, 2)
  // The frame was drawn with 6 lamps before the project got 8, so the text has the new glossy
  // canvas but the old 6.
  expect(await orderedFor(earlier)).toBe(ceilingText({ ...later, spots: 6 }))
  // The lamps hang where this photo doesn't reach.
  expect(await orderedFor(await addFrame({ expectedRevision: 4 }))).toBe(ceilingText(later))
})

test('without a ceiling there is no picture, and no new version', async () => {
  const { path, order } = await newProject(GREY)
  const refused = await order({ requestId: 'dark' })
  expect(refused.status).toBe(400)
  expect(refused.body.error).toContain('не нашлось потолка')
  const { projects } = (await owner('GET', `${PROJECTS}?module=${MODULE}`)).body
  const project = projects.find(({ id }: { id: string }) => path.endsWith(id))
  // The project is read anew: a failed painting stores no picture and leaves the revision at 2.
  expect(project).toMatchObject({ photoRenders: [], revision: 2 })

  const seenFromAbove = await newProject()
  const { sourceFilename } = seenFromAbove
  // The camera looks steeply down from a height of 9 to 1. Its rays don't rise, so none meets a
  // ceiling, though the same photo without a camera can be painted.
  const camera = { position: [4, 9, 6], target: [0, 1, 0], fov: 44 }
  await seenFromAbove.save({ photoAlignments: [{ sourceFilename, camera }] }, 2)
  expect((await seenFromAbove.order({ requestId: 'above' })).status).toBe(400)
})

test('a version with a picture by AI waits for the choice of one', async () => {
  const { path, order } = await newProject()
  await order({ ceilingPresetId: 'classic', requestId: 'one' })
  const { project } = (await order({ ceilingPresetId: 'cross', requestId: 'two' })).body
  const [newest, older] = project.photoRenders
  expect(newest.ceilingPreset).toEqual({ id: 'cross' })
  expect(newest.orderedFor).toBe(ceilingText(newProjectDesign()))
  const release = () => owner('POST', `${path}/releases`, { mode: 'measured-ai' })
  expect((await release()).status).toBe(409)
  const approve = (id: string) => owner('POST', `${path}/photo-renders/${id}/approve`)
  // Both are approved in turn, and the second approval takes the mark from the first.
  await approve(newest.id)
  const approved = (await approve(older.id)).body.project
  expect(approved.photoRenders.map((render: object) => 'approvedAt' in render)).toEqual([
    false,
    true,
  ])
  // Approving the chosen one again changes nothing, so the revision stays.
  expect((await approve(older.id)).body.project.revision).toBe(approved.revision)
  const { id, publicToken } = (await release()).body.release

  const imageDataUrl = dataUrl(await sharp(GREY).png().toBuffer(), 'png')
  // The page opens only when all three kinds are in.
  for (const kind of ['general', 'ceiling', 'detail'])
    await owner('POST', `/api/admin/three-d-releases/${id}/renders`, { kind, imageDataUrl })
  const page = await owner('GET', `/presentation.html?release=${publicToken}`)
  // Takes the first service address on the page, up to the closing quote. It must lead to the
  // approved picture, though a newer one exists.
  const [first = ''] = new TextDecoder().decode(page.body).match(/\/api[^"]+/) ?? []
  expect((await owner('GET', first)).body).toEqual((await owner('GET', older.url)).body)
})
