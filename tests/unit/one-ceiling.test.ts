// A project's lamps on their whole road: laid out by the editor, printed on its sheet, photographed for the
// version, shown to the client and stored as the client's choice, on the page's and the service's own functions.

import sharp from 'sharp'
import { beforeEach, expect, test, vi } from 'vitest'
import { createService } from '../../platform/service/index.ts'
import { MODULE, signInPhone } from '../../platform/service/test-client.ts'
import {
  createDesignSession,
  designRoom,
  type Fixture,
} from '../../src/core/design-commands/index.ts'
import { roomWith } from '../../src/core/estimate-model/sample.ts'
import { toHundredth } from '../../src/core/numbers.ts'
import { level, vertices } from '../../src/core/room-spec/sample-rooms.ts'
import type { PlanPoint } from '../../src/core/room-spec/types.ts'
import { fixturePositionsFor } from '../../src/core/three-d-project/index.ts'
import type { ProjectDesign, ThreeDProject } from '../../src/core/three-d-project/types.ts'
import { projectRoom } from '../../src/pages/three-d/facts.ts'
import { publishProjectSheet } from '../../src/pages/three-d/presentation/publishing.ts'
import { reportPlanSvg } from '../../src/pages/three-d/presentation/sheet-plan.ts'
import { syncFromEstimate } from '../../src/pages/three-d/project/estimate-link.ts'
import { openProject } from '../../src/pages/three-d/project/opening.ts'
import { edit, isDirty } from '../../src/pages/three-d/project/record.ts'
import { saveProject } from '../../src/pages/three-d/project/saving.ts'
import type { EditorScene } from '../../src/pages/three-d/scene-port.ts'
import { state } from '../../src/pages/three-d/state.ts'
import { readRelease } from '../../src/pages/viewer/release.ts'
import { bridgeTo, useProjectPage } from '../three-d-project-page.ts'

/**
 * This service outlives the single test, so each test makes an estimate of its own and finds its
 * project by id.
 */
const service = await createService()
const { call, login } = await signInPhone(service, 'owner')
const PROJECTS = '/api/admin/three-d-projects'
const page = useProjectPage()

/**
 * A real picture, which the `FileReader` below hands out for whatever it is given, because the
 * scene's photographs are empty blobs.
 */
const png = await sharp({ create: { width: 16, height: 10, channels: 3, background: '#888' } })
  .png()
  .toBuffer()

/** The lamps on each picture of the version. */
let photographed: PlanPoint[][] = []

beforeEach(() => {
  const { getElementById } = document
  // Makes an element found by its id count as ticked, and gives a bare ticked object where the
  // page has none. The original function is taken out beforehand, since after the stub
  // `document.getElementById` is this one.
  const checked = (id: string) =>
    Object.assign(getElementById.call(document, id) ?? {}, { checked: true })
  vi.stubGlobal('document', { ...document, getElementById: checked })
  vi.stubGlobal(
    'FileReader',
    class {
      result = `data:image/png;base64,${png.toString('base64')}`
      onload = () => {}
      readAsDataURL() {
        // Answers a little later, as a real reader does, so a handler set after the call is still
        // heard.
        queueMicrotask(() => this.onload())
      }
    },
  )
  const headers = {
    authorization: `Bearer ${login.accessToken}`,
    'Content-Type': 'application/json',
  }
  state.page.moduleKey = MODULE
  state.page.bridge = bridgeTo(async (path, options) =>
    service.app.request(path, {
      ...options,
      headers: { ...Object.fromEntries(new Headers(options?.headers)), ...headers },
    }),
  )
  photographed = []
  state.scene = {
    fixturesReady: Promise.resolve(),
    followActivity() {},
    camera: () => ({ position: [0, 1.5, 0], target: [1, 1.5, 1], fov: 42 }),
    showPreset: () => true,
    // The picture itself is empty; what counts is which lamps the design has at the moment it is
    // taken.
    still() {
      photographed.push(state.design.fixturePositions)
      return Promise.resolve(new Blob())
    },
  } as unknown as EditorScene
})

/** The lamps' places to the centimetre, sorted, since it does not matter which lamp is which. */
const placesOf = (lamps: readonly (PlanPoint | Fixture)[]) =>
  lamps.map(({ x, z }) => `${toHundredth(x)} ${toHundredth(z)}`).sort()

interface Measured {
  /** The room's outline in millimetres. */
  plan: string
  features?: object
}

/**
 * Without an id the estimate is created; with one, the stored estimate is read first, so that its
 * other fields are sent along and its revision can be given as the expected one. The room is
 * replaced entirely and keeps the id `room`, by which `openFrom` asks for it.
 */
async function measure({ plan, features }: Measured, estimateId?: string): Promise<string> {
  const measurement = { mode: 'contour', vertices: vertices(plan), heightMm: 2700 }
  const room = roomWith({ id: 'room', measurement, dimensionsConfirmed: true, ...features })
  const path = `/api/admin/estimates${estimateId ? `/${estimateId}` : ''}`
  const before = estimateId && (await call('GET', path)).body.estimate
  const { status, body } = await call(estimateId ? 'PUT' : 'POST', path, {
    moduleKey: MODULE,
    estimate: { customer: { name: 'Дом' }, ...before, rooms: [room] },
    ...(before && { expectedRevision: before.revision }),
  })
  expect([body.error, status]).toEqual([undefined, estimateId ? 200 : 201])
  return body.estimate.id
}

async function openFrom(estimateId: string): Promise<ThreeDProject> {
  const { body } = await call('POST', `${PROJECTS}/from-estimate`, { estimateId, roomId: 'room' })
  openProject(body.project)
  return body.project
}

/** Publishes the open project, lets the client choose it, and asks all five places for their lamps. */
async function publishedLamps() {
  // A test may publish twice, and the pictures of the first version must not count for the second.
  photographed = []
  await publishProjectSheet()
  expect(page.said['project-status']).toMatch(/^Версия для клиента зафиксирована/)
  const [release] = state.stored.clientReleases
  const address = `/api/three-d-releases/${release?.publicToken}`
  const { value } = readRelease((await call('GET', address)).body.release)
  if (!value) throw new Error('the link does not open')
  const [variant] = value.variants
  const room = designRoom(value.roomSpec, value.placementCatalog, {
    snapshot: true,
    sceneObstacles: value.obstacles,
  })
  const session = createDesignSession(variant.design, room)
  if ('error' in session) throw new Error(session.error)
  const { design } = session
  const chosen = await call('POST', `${address}/selection`, { variantId: variant.id, design })
  const stored: ThreeDProject = (
    await call('GET', `${PROJECTS}?module=${MODULE}`)
  ).body.projects.find(({ id }: ThreeDProject) => id === state.stored.id)
  const sheet = reportPlanSvg(state.design, projectRoom())
  // The sheet is checked by number alone: one `spot` for each lamp in the editor.
  expect(sheet.match(/class="spot"/g) ?? []).toHaveLength(state.design.fixturePositions.length)
  return {
    editor: placesOf(state.design.fixturePositions),
    version: [...photographed.map(placesOf), placesOf(stored.fixturePositions)],
    client: [placesOf(design.items), placesOf(chosen.body.selection.design.items)],
  }
}

async function expectOneCeiling() {
  const { editor, version, client } = await publishedLamps()
  // Without this, six empty lists would pass as equal.
  expect(editor.length).toBeGreaterThan(0)
  // The six are three pictures, the stored project, the design opened for the client and the
  // stored choice. A different number of pictures fails here as well.
  expect([...version, ...client]).toEqual(Array(6).fill(editor))
  return editor.length
}

const wardrobe = {
  id: 'cupboard',
  type: 'wardrobe',
  attach: 'floor',
  rotationDeg: 0,
  xMm: 1200,
  yMm: 300,
  widthMm: 2000,
  depthMm: 600,
  heightMm: 2500,
}
const ROOM = '0 0, 5000 0, 5000 4000, 0 4000'
/**
 * Lowers a strip along the wall where x is 0: `step(600)` puts the ceiling at 2500 mm, against
 * 2700 mm in the rest, for the first 600 mm of the room.
 */
const step = (x: number) => ({
  ceilingZones: [level('low', 2500, `0 0, ${x} 0, ${x} 4000, 0 4000`)],
})

const curtainNiche = { wallIndex: 0, depth: 0.8, drop: 0.1 }

/**
 * Each row ends with the number of lamps expected before the wall moves. Empty edits leave the
 * project as it was opened.
 */
const rooms: [what: string, measured: Measured, edits: Partial<ProjectDesign>, lamps: number][] = [
  ['a living room', { plan: ROOM }, {}, 6],
  ['a bathroom', { plan: '0 0, 1400 0, 1400 2000, 0 2000' }, {}, 4],
  ['two levels', { plan: ROOM, features: step(600) }, { spots: 8 }, 8],
  ['a measured wardrobe', { plan: ROOM, features: { obstacles: [wardrobe] } }, { spots: 8 }, 8],
  ['a deep niche', { plan: ROOM }, { curtainNiche }, 6],
  ['a niche that leaves no place', { plan: '0 0, 5000 0, 5000 1200, 0 1200' }, { curtainNiche }, 6],
]

test.each(rooms)('%s: everybody sees the same lamps', async (_what, measured, edits, lamps) => {
  const estimateId = await measure(measured)
  await openFrom(estimateId)
  // Opening a project is no edit, so there is nothing to save until a row's edits come.
  expect(isDirty()).toBe(false)
  if (Object.keys(edits).length > 0) {
    edit(edits)
    await saveProject()
  }
  expect(await expectOneCeiling()).toBe(lamps)

  // One wall is measured anew, and the lamps at it have to move.
  const plan = measured.plan.replaceAll(/(?<=, )(\d+)(?= )/g, (x) =>
    String(Number(x) && Number(x) - 300),
  )
  // In the new outline, x shrinks by 300 mm at the corners after the first, unless it is 0: `5000
  // 4000` becomes `4700 4000`, while `0 4000` stays. So one wall moves and the opposite one does
  // not.
  await measure({ ...measured, plan }, estimateId)
  await syncFromEstimate()
  expect(page.said['project-status']).toContain('светильники разложены заново')
  await expectOneCeiling()
})

const SMALL = { plan: '0 0, 2400 0, 2400 3000, 0 3000' }
/**
 * The numbers are the lamps asked for, those stored, and those the client sees.
 */
const saved: [what: string, measured: Measured, spots: number, kept: number, shown: number][] = [
  ['one more than the client’s page has', SMALL, 10, 10, 9],
  ['one fewer than were chosen', SMALL, 10, 9, 9],
  ['some on a step of the ceiling', { plan: ROOM, features: step(600) }, 4, 4, 4],
]
test.each(saved)(
  'publishing moves no lamp that was saved: %s',
  async (_what, measured, spots, kept, shown) => {
    const project = await openFrom(await measure(measured))
    // These lamps were laid out without regard to the ceiling's levels.
    const lamps = fixturePositionsFor(state.design, { kept: [], count: spots }).slice(0, kept)
    // The lamps are put into the record by a direct request, past the editor, and the project is
    // then opened as the service returns it.
    const old = { ...project, spots, fixturePositions: lamps }
    const body = { moduleKey: MODULE, project: old, expectedRevision: project.revision }
    openProject((await call('PUT', `${PROJECTS}/${project.id}`, body)).body.project)
    // An edit that does not concern the lamps gives `saveProject` something to store, and must
    // leave their places alone.
    edit({ material: 'glossy' })
    await saveProject()
    const { editor, version, client } = await publishedLamps()
    // Five lists this time: the editor, three pictures and the stored project, all with the places
    // saved at the start. The client's two are compared by length only, since fewer may be shown:
    // in the first row ten are saved and nine shown.
    expect([editor, ...version]).toEqual(Array(5).fill(placesOf(lamps)))
    expect(client.map(({ length }) => length)).toEqual([shown, shown])
  },
)
