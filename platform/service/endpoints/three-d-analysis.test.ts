/*
 * Runs the photo analysis on drawn and on real pictures and checks which furniture it lists, where
 * it places it and how it deals with restarts and competing edits. The tests share one service and
 * one signed-in owner, made when the module loads, and stay apart because each creates its own
 * project. The usual path is to create a project, add photos, start the analysis in the background
 * and ask until it has ended. The result is then read from the project.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { planFingerprint, planForAnalysis } from '../../../src/core/furniture-plan/index.ts'
import { newProjectDesign } from '../../../src/core/three-d-project/index.ts'
import type { PhotoAnalysis, ThreeDProject } from '../../../src/core/three-d-project/types.ts'
import { type PhotoName, photoFile, readShot } from '../../../tests/photos/marks.ts'
import { createService } from '../index.ts'
import { type Caller, MODULE, signIn } from '../test-client.ts'

const service = await createService()
const owner = await signIn(service, 'owner')
const PROJECTS = '/api/admin/three-d-projects'

/** A room as one sees it from the opposite wall, with what stands at the far one. */
async function drawnPhoto(furniture = ''): Promise<string> {
  const room = `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="600">
    <rect width="800" height="600" fill="#e8e4da"/>
    <path d="M0 0h800L660 150H140z" fill="#f7f6f3"/>
    <path d="M0 600h800L660 430H140z" fill="#b08d66"/>${furniture}</svg>`
  const bytes = await sharp(Buffer.from(room)).jpeg().toBuffer()
  return dataUrlOf(bytes)
}

const dataUrlOf = (bytes: Uint8Array) =>
  `data:image/jpeg;base64,${Buffer.from(bytes).toString('base64')}`

/**
 * Photos are sent one after another, because their order gives the numbers by which the analysis
 * names them: the first is photo 1.
 */
async function projectWith(photos: { imageDataUrl: string; view?: object }[], fields = {}) {
  const project = { ...newProjectDesign(), ...fields }
  const { body } = await owner('POST', PROJECTS, { moduleKey: MODULE, project })
  const path = `${PROJECTS}/${body.project.id}`
  for (const { imageDataUrl, view } of photos)
    await owner('POST', `${path}/photos`, { imageDataUrl, metadata: { view } })
  return path
}

async function analyse(path: string, call: Caller = owner): Promise<ThreeDProject> {
  expect((await call('POST', `${path}/photo-analysis`, { background: true })).status).toBe(200)
  // Asks every 20 ms and stops at any status but running. A job that failed also ends the loop,
  // and shows in what the caller then expects; only the test's own time limit ends a job that
  // hangs.
  for (;;) {
    const { body } = await call('GET', `${path}/photo-analysis`)
    if (body.status !== 'running') return body.project
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
}

const analysisOf = ({ photoAnalysis }: ThreeDProject) => photoAnalysis as PhotoAnalysis

test('what stands in the photos is listed, an empty room gives an empty list', async () => {
  const view = { kind: 'wall', from: 'A', to: 'B' }
  // The far wall spans x from 140 to 660 and meets the floor at y 430. The sofa, from y 355 to
  // 450, therefore stands in front of it with its feet on the floor.
  const sofa = (x: number) => `<rect x="${x}" y="355" width="210" height="95" fill="#4a6d8f"/>`
  const empty = { imageDataUrl: await drawnPhoto() }
  const nothing = await analyse(await projectWith([{ ...empty, view }, empty]))
  expect(analysisOf(nothing)).toMatchObject({ items: [], furniture: [], sourcePhotoCount: 2 })

  const middles = []
  // With a width of 210 the sofa's middle is at x 275 or 535. Measured along the far wall, 520
  // wide, that is about 26 and 76 percent, so the limits of 45 and 55 below tell left from right
  // with room for error.
  for (const x of [170, 430]) {
    const photo = { imageDataUrl: await drawnPhoto(sofa(x)), view }
    const { items, hintedPhotoCount } = analysisOf(await analyse(await projectWith([photo, empty])))
    expect(items).toMatchObject([{ kind: 'sofa', wall: 'A–B', photo: 1 }])
    // Only the first photo says which wall it shows; the empty one is sent without a view.
    expect(hintedPhotoCount).toBe(1)
    const [{ from, to } = {}] = items ?? []
    middles.push(((from ?? 0) + (to ?? 0)) / 2)
  }
  const [left = 0, right = 0] = middles
  expect(left).toBeLessThan(45)
  expect(right).toBeGreaterThan(55)
})

test('photos with a known camera put each piece where it stands', async () => {
  const room = { estimateId: 'estimate-demo-studio', roomId: 'studio' }
  const { project } = (await owner('POST', `${PROJECTS}/from-estimate`, room)).body
  const path = `${PROJECTS}/${project.id}`
  const names: PhotoName[] = ['entrance.jpg', 'walk.jpg']
  const photoAlignments = []
  // Each upload returns the project with a new state, and the PUT below has to send the latest
  // one, with both photos in it.
  let saved = project
  for (const name of names) {
    const imageDataUrl = dataUrlOf(photoFile(name))
    saved = (await owner('POST', `${path}/photos`, { imageDataUrl })).body.project
    // The cameras are matched to photos by file name, and that name is taken from the service's
    // answer, not from the test's own file.
    const { filename: sourceFilename } = saved.referencePhotos.at(-1)
    photoAlignments.push({ sourceFilename, camera: (await readShot(name)).camera })
  }
  await owner('PUT', path, { moduleKey: MODULE, project: { ...saved, photoAlignments } })
  const { furniture } = analysisOf(await analyse(path))
  // Measures from the expected place to the nearest piece of that kind that fits. If there is
  // none, Math.min without arguments gives Infinity and the check fails, as it should.
  const farFrom = (kind: string, x: number, z: number) =>
    Math.min(
      ...furniture
        .filter((piece) => piece.kind === kind && piece.fits)
        .map((piece) => Math.hypot(piece.x - x, piece.z - z)),
    )
  expect(farFrom('sofa', 3.4, 4.15)).toBeLessThan(0.7)
  expect(farFrom('dining_table', 2.55, 1.6)).toBeLessThan(0.7)
  expect(farFrom('tv', 4.1, 0.1)).toBeLessThan(0.3)
})

test('a job that a restart has ended says so, even where an older result is there', async () => {
  const photo = { imageDataUrl: await drawnPhoto() }
  const path = await projectWith([photo, photo])
  const state = async () => (await owner('GET', `${path}/photo-analysis`)).body.status
  expect(await state()).toBe('idle')
  await analyse(path)
  expect(await state()).toBe('done')

  const record = service.records.find('three-d-projects', path.split('/').at(-1) ?? '')
  if (!record) throw new Error('The project is gone')
  // The record is stored as if a job were still under way, next to the result of the analysis
  // above. No job runs in the new service, so the status must be neither running nor done.
  const restarted = await createService({
    state: service.state,
    records: [
      { kind: 'three-d-projects', record: { ...record, analysisJob: { model: 'demo-1' } } },
    ],
  })
  const again = await signIn(restarted, 'owner')
  expect((await again('GET', `${path}/photo-analysis`)).body.status).toBe('idle')
})

test('a corrected list is placed anew, unless somebody was faster', async () => {
  const path = await projectWith([])
  // The project is created from the same new design, so this plan has the fingerprint that the
  // service expects.
  const plan = planForAnalysis(newProjectDesign())
  // The second sofa names a wall that the plan does not have: it stays in the list but cannot be
  // placed, hence fits false below. The mark is passed on to the placed piece.
  const body = {
    items: [
      { id: 'a', kind: 'sofa', wall: 'A–B', from: 20, to: 70, width: null, mark: 'kept' },
      { id: 'b', kind: 'sofa', wall: 'Я–Ю', from: 0, to: 50 },
    ],
    expectedRevision: 1,
    planFingerprint: planFingerprint(plan),
  }
  const send = (more = {}) => owner('PUT', `${path}/furniture-list`, { ...body, ...more })
  // None of these three refusals raises the revision, so the plain send below still succeeds with
  // expectedRevision 1.
  expect((await send({ planFingerprint: '00000000' })).status).toBe(409)
  expect((await send({ expectedRevision: 7 })).status).toBe(409)
  expect((await send({ items: ['sofa'] })).status).toBe(400)

  const { project } = (await send()).body
  expect(project.revision).toBe(2)
  const { items, furniture, editedAt } = analysisOf(project)
  expect(items).toEqual(body.items)
  expect(furniture).toMatchObject([{ fits: true, mark: 'kept' }, { fits: false }])
  expect(editedAt).toBeDefined()

  // The save above made the revision 2. An empty list is a valid correction and clears the placed
  // furniture too.
  const emptied = await send({ items: [], expectedRevision: 2 })
  expect(analysisOf(emptied.body.project)).toMatchObject({ items: [], furniture: [], walls: [] })
})
