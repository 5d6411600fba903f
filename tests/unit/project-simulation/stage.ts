// One company with three rooms in 3D, and the editor open in the first of them, in front of the real service.

import sharp from 'sharp'
import { vi } from 'vitest'
import {
  createService,
  DEMO_ADMINISTRATOR_PASSWORD,
  DEMO_MODULE,
  type Service,
} from '../../../platform/service/index.ts'
import { RECORD_KINDS } from '../../../platform/service/state.ts'
import { roomWith } from '../../../src/core/estimate-model/sample.ts'
import { opening } from '../../../src/core/room-spec/sample-rooms.ts'
import {
  normaliseClientObstacle,
  type ThreeDProject,
} from '../../../src/core/three-d-project/index.ts'
import type { EditorScene } from '../../../src/pages/three-d/scene-port.ts'
import type { Bridge } from '../../../src/pages/three-d/state.ts'
import { memoryStorage } from '../../memory-storage.ts'
import { bareElement, stubBrowser } from '../../three-d-project-page.ts'
import { createLine } from './line.ts'
import { loadPage, stubFiles } from './page.ts'
import { inBrief } from './stranger.ts'

const PROJECTS = '/api/admin/three-d-projects'
const ESTIMATES = '/api/admin/estimates'
const ROOMS = ['kitchen', 'hall', 'bedroom']

/**
 * Goes straight to the service as administrator, past the line, so it never waits for `proceed`.
 * Any refused request throws with its method, path and answer, so a broken preparation stops there
 * instead of showing later as a strange test result.
 */
async function call<Answer>({ app }: Service, method: string, path: string, body: object) {
  const headers = {
    'x-admin-token': DEMO_ADMINISTRATOR_PASSWORD,
    'Content-Type': 'application/json',
  }
  const answer = await app.request(path, { method, headers, body: JSON.stringify(body) })
  if (!answer.ok) throw new Error(`${method} ${path}: ${await answer.text()}`)
  return (await answer.json()) as Answer
}

/** A room as one sees it from the opposite wall: AI finds a ceiling there. */
const jpeg = await sharp(
  Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="200" height="150">
    <rect width="200" height="150" fill="#e8e4da"/><path d="M0 0h200L165 38H35z" fill="#f7f6f3"/>
    <path d="M0 150h200L165 108H35z" fill="#b08d66"/></svg>`),
)
  .jpeg()
  .toBuffer()
const png = await sharp({ create: { width: 16, height: 10, channels: 3, background: '#888' } })
  .png()
  .toBuffer()

let files = 0

/** Readers of pictures stop at the end mark; the number after it makes each file another one. */
function newFile(bytes: Buffer, type: string): File {
  // Counted up before use, so the first file ends in " 1". Photos, canvas pictures and stills
  // share this one counter, so no two files of this module have the same bytes.
  files += 1
  return new File([new Uint8Array(Buffer.concat([bytes, Buffer.from(` ${files}`)]))], '', { type })
}

export const newPhoto = () => newFile(jpeg, 'image/jpeg')

/**
 * Pieces differ by their id alone; place and size are fixed. Tests must tell them apart by id.
 */
export const newPiece = () =>
  normaliseClientObstacle({ type: 'box', x: 1, z: 1, width: 0.4, depth: 0.4, height: 0.5 }, () =>
    crypto.randomUUID(),
  )

// ---- The company ----

const WINDOW = { ...opening('window', 1000, 1200, 800, 1400), wallId: 'A', fromVertexId: 'A' }

/**
 * Room ids and the window are the same for every height, so two estimates from here differ in
 * nothing but `heightMm`.
 */
const estimateWith = (heightMm: number) => ({
  customer: { name: 'Дом' },
  rooms: ROOMS.map((id) => {
    const room = roomWith({ id, name: id })
    return { ...room, openings: [WINDOW], measurement: { ...room.measurement, heightMm } }
  }),
})

/** Each room has a piece of furniture, two photos, a check frame and a picture by AI. */
async function furnishRoom(service: Service, id: string) {
  // The picture goes without a number here, so both photos of a room have the same bytes.
  const imageDataUrl = `data:image/jpeg;base64,${jpeg.toString('base64')}`
  for (const _ of [1, 2]) await call(service, 'POST', `${PROJECTS}/${id}/photos`, { imageDataUrl })
  // Looked up after the uploads, so that the record already lists the photos; the first of them
  // becomes the source of everything added below.
  const record = service.records.find('three-d-projects', id)
  const [photo] = record?.photos ?? []
  if (!record || !photo) throw new Error(`${id} is missing`)
  const { filename: sourceFilename, file } = photo
  const made = { sourceFilename, requestId: '', file }
  // Written straight into the records, not through the API. The spread keeps what `from-estimate`
  // and the uploads stored. The check frame and the AI picture reuse the first photo's `file`, and
  // the covering must name `WINDOW.id`, the window that the estimate gives each room.
  service.records.put('three-d-projects', {
    ...record,
    design: {
      ...record.design,
      obstacles: [newPiece()],
      openingCoverings: [{ openingId: WINDOW.id, covering: 'roller', leaves: [0.5] }],
      photoAlignments: [
        { sourceFilename, camera: { position: [0, 1.5, 0], target: [1, 1.5, 1], fov: 60 } },
      ],
    },
    measurementOverlays: [
      {
        ...made,
        id: `frame ${id}`,
        sha256: '',
        createdAt: '',
        stale: false,
        fixtureFallback: false,
      },
    ],
    photoRenders: [
      {
        ...made,
        id: `picture ${id}`,
        url: '',
        usedMeasurementOverlay: false,
        measurementOverlayFixtureFallback: false,
      },
    ],
  })
}

/** A company whose rooms have been measured anew since their 3D projects were made. */
async function createCompany() {
  const service = await createService()
  const { estimate } = await call<{ estimate: { id: string; revision: number } }>(
    ...([
      service,
      'POST',
      ESTIMATES,
      { moduleKey: DEMO_MODULE, estimate: estimateWith(2700) },
    ] as const),
  )
  const ids: string[] = []
  for (const roomId of ROOMS) {
    const source = { estimateId: estimate.id, roomId }
    const path = `${PROJECTS}/from-estimate`
    const { project } = await call<{ project: ThreeDProject }>(service, 'POST', path, source)
    await furnishRoom(service, project.id)
    ids.push(project.id)
  }
  // Has to come after the projects are made: they were built from a height of 2700 mm while the
  // estimate now says 2600, which is the difference an update from the estimate has to carry over.
  await call(service, 'PUT', `${ESTIMATES}/${estimate.id}`, {
    moduleKey: DEMO_MODULE,
    expectedRevision: estimate.revision,
    estimate: estimateWith(2600),
  })
  // Taken once everything above is stored, and kept as text: each `open` parses it again, so no
  // two services share one state object.
  const state = JSON.stringify(service.state)
  const records = RECORD_KINDS.flatMap((kind) =>
    service.records.list(kind).map((record) => ({ kind, record })),
  )
  const open = () => createService({ state: JSON.parse(state), records, files: service.files })
  return { estimateId: estimate.id, ids, open }
}

/**
 * Begun once, when this module loads, and awaited by each `openStage`. The costly preparation is
 * paid for a single time, and if it fails, every stage fails with the same error.
 */
const company = createCompany()

// ---- The page ----

export type Stage = Awaited<ReturnType<typeof openStage>>

/** Lets the page run on until it waits for somebody. */
export async function settled() {
  // Nothing here looks at the page or the line. It gives the event loop six turns, and waiting
  // promise callbacks run between them; work that needs more turns is still under way afterwards.
  // It uses `setImmediate`, which `stubPage` leaves alone.
  for (let turns = 0; turns < 6; turns += 1)
    await new Promise<void>((resolve) => setImmediate(resolve))
}

function stubPage(stored: object, answers: { restores: boolean }) {
  const picker = { files: [] as File[], value: '' }
  const elements = { 'project-photo-files': picker, 'publish-technical-only': { checked: true } }
  // `answers` is read at each question, not copied, so a test can change `restores` while the page
  // is open.
  stubBrowser(stored, () => answers.restores, elements)
  stubFiles()
  const canvas = () => ({
    ...bareElement(),
    // There is no drawing context, and `toBlob` answers at once with a new 16 by 10 PNG, whatever
    // was drawn.
    getContext: () => null,
    toBlob: (done: (blob: Blob) => void) => done(newFile(png, 'image/png')),
  })
  vi.stubGlobal('document', { ...document, createElement: canvas })
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  // Reports 200 by 150, the size of the JPEG above, for whatever it is given. The load is told in
  // a microtask, so a handler set just after `src` is still called.
  class Picture {
    naturalWidth = 200
    naturalHeight = 150
    onload = () => {}
    async decode() {}
    set src(_: string) {
      queueMicrotask(() => this.onload())
    }
  }
  // Must follow `stubFiles`, which puts in an `Image` that always fails to load.
  vi.stubGlobal('Image', Picture)
  // The timer is taken before it is replaced; otherwise the stub would call itself without end. A
  // delay of exactly 4000 ms becomes 0, while 3999 would stay as it is.
  const { setTimeout: wait } = globalThis
  // The page asks for an analysis every four seconds, the test as soon as it can.
  vi.stubGlobal('setTimeout', (task: () => void, ms = 0) => wait(task, ms === 4000 ? 0 : ms))
  return picker
}

/** `isBrief`: the page works with another company's service, which says only what it has to. */
export async function openStage(isBrief: boolean) {
  const { ids, estimateId, open } = await company
  const service = await open()
  const line = createLine()
  const stored = memoryStorage()
  const answers = { restores: true }
  // The stubs go in before `loadPage`, so that the page's modules find them from their first line
  // on.
  const picker = stubPage(stored, answers)
  // The signal is dropped, so a request that the page aborts keeps its place in the line and may
  // still be carried out.
  const send: Bridge['fetch'] = (path, { signal: _, ...options } = {}) => {
    const headers = new Headers(options.headers)
    headers.set('x-admin-token', DEMO_ADMINISTRATOR_PASSWORD)
    // Anything but a GET counts as a change, and changes are what the line can lose. The service
    // hears of the request when the line runs this function, not when the page sends it.
    return line.send((options.method ?? 'GET') !== 'GET', async () => {
      const answer = await service.app.request(path, { ...options, headers })
      if (isBrief) return inBrief(path, answer)
      const { status } = answer
      return new Response(await answer.arrayBuffer(), { status, headers: answer.headers })
    })
  }
  // `ids` follows the order of `ROOMS`, so reordering that list would swap these two.
  const [kitchen = '', hall = ''] = ids
  // This merely marks the kitchen as pending. Its project is not loaded here: a request awaited in
  // this function would hang, since nobody calls `proceed` yet.
  const page = await loadPage(send, kitchen, { estimateId, roomId: 'kitchen' })
  // These imports must come after `loadPage`, which resets the module registry. Loaded earlier, or
  // at the head of the file, they would work on another copy of `state` than the page does.
  const works = {
    ...(await import('../../../src/pages/three-d/activity.ts')),
    ...(await import('../../../src/pages/three-d/photos/analysis.ts')),
    ...(await import('../../../src/pages/three-d/photos/furniture-placing.ts')),
    ...(await import('../../../src/pages/three-d/photos/overlays.ts')),
    ...(await import('../../../src/pages/three-d/photos/photos.ts')),
    ...(await import('../../../src/pages/three-d/photos/renders.ts')),
    ...(await import('../../../src/pages/three-d/presentation/publishing.ts')),
    ...(await import('../../../src/pages/three-d/project/room-photos.ts')),
    ...(await import('../../../src/pages/three-d/project/signature.ts')),
    ...(await import('../../../src/pages/three-d/route-capture.ts')),
  }
  const { state, operations } = page
  /** All that the page has said since it opened, whichever line it stood in. */
  const heard: string[] = []
  const { say } = operations
  // The former `say` still runs first, so what it notes is kept. An empty text is passed on to it
  // but not added to `heard`.
  operations.say = (name, text) => {
    say(name, text)
    if (text) heard.push(text)
  }
  // AI counts as available from the start, and refreshing its state does nothing, so it puts no
  // request into the line.
  Object.assign(state.page.bridge as Bridge, {
    readAiState: () => ({ available: true, text: '' }),
    refreshAiState: async () => {},
  })
  /** The furniture on each picture for the client. */
  const photographed: string[] = []
  // The cast hides what this scene lacks: a page that begins to use another member passes the type
  // check and fails when it runs.
  state.scene = {
    fixturesReady: Promise.resolve(),
    followActivity() {},
    showSelection() {},
    showPreset: () => true,
    drawCeilingOver: async () => ({ hasPlainLamps: false }),
    camera: () => ({ position: [0, 1.5, 0], target: [1, 1.5, 1], fov: 42 }),
    // Notes the furniture at the moment of the call: pieces a and b give "a,b", an empty room
    // gives an empty text.
    still() {
      photographed.push(state.design.obstacles.map(({ id }) => id).join())
      return Promise.resolve(newFile(png, 'image/png'))
    },
  } as unknown as EditorScene
  return {
    ...page,
    ...works,
    service,
    line,
    stored,
    answers,
    picker,
    heard,
    photographed,
    kitchen,
    hall,
  }
}
