// What is done to the projects of a day: by the employee at the page, by colleagues, and in the estimate. Each
// piece of furniture and each photo is another one than all others, so that a lost or doubled one shows.

import sharp from 'sharp'
import { DEMO_ADMINISTRATOR_PASSWORD, DEMO_MODULE } from '../../../platform/service/index.ts'
import { roomWith } from '../../../src/core/estimate-model/sample.ts'
import {
  normaliseClientObstacle,
  PROJECT_LIMITS,
  type ThreeDProject,
} from '../../../src/core/three-d-project/index.ts'
import type { World } from '../sync-simulation/world.ts'
import type { Visit } from './page.ts'

const PROJECTS = '/api/admin/three-d-projects'
const ESTIMATES = '/api/admin/estimates'

/** Names a piece or a photo together with its project, since variants share what they were made with. */
export const thingIn = (projectId: string | null, thing: string) => `${projectId} ${thing}`

export interface Ledger {
  /** Pieces that lay in a draft once: the page must bring them back. */
  drafted: Set<string>
  /** Pieces that were begun before the measured room had come. */
  nobodys: Set<string>
  /** The versions that colleagues have made, by their projects. */
  foreign: Map<string, number[]>
  /** Names of new projects and variants, each wanted once. */
  names: string[]
  /** The variant that could not be made yet: whoever tries again mostly leaves its name as it is. */
  refused: { name: string; visit: Visit; projectId: string | null } | null
}

export const createLedger = (): Ledger => ({
  drafted: new Set(),
  nobodys: new Set(),
  foreign: new Map(),
  names: [],
  refused: null,
})

// ---- At the page ----

/** Puts a piece into the room, or takes one out. */
export function furnish(world: World, ledger: Ledger, { state, edit }: Visit) {
  const { pendingProjectId, bridge } = state.page
  if (state.work.locks.size > 0) return // The page is locked.
  if (pendingProjectId) {
    // Somebody waits for the room of that project. An estimate's room takes the place of whatever is begun before it.
    if (!bridge?.source.estimateId) return
    const piece = newPiece(world)
    ledger.nobodys.add(piece.id)
    world.count("pieces in nobody's room")
    return edit({ obstacles: [piece] })
  }
  const { obstacles } = state.design
  const removed = world.pick(obstacles)
  if (removed && (obstacles.length >= PROJECT_LIMITS.obstacles - 2 || world.chance(0.1))) {
    world.deleted.add(thingIn(state.stored.id, removed.id))
    return edit({ obstacles: obstacles.filter((piece) => piece !== removed) })
  }
  edit({ obstacles: [...obstacles, newPiece(world)] })
  world.count('edits')
}

const newPiece = (world: World) =>
  normaliseClientObstacle(
    { type: 'box', x: world.random(), z: world.random(), width: 0.4, depth: 0.4, height: 0.5 },
    () => crypto.randomUUID(),
  )

/** Presses one of the buttons. What the page refuses is thrown as a sentence. */
export async function press(world: World, ledger: Ledger, visit: Visit): Promise<void> {
  const { state } = visit
  const roll = world.random()
  if (state.page.pendingProjectId) await visit.loadProjects()
  else if (roll < 0.42) await save(world, visit)
  else if (roll < 0.49) await saveAs(world, ledger, visit)
  else if (roll < 0.53) startAnew(world, ledger, visit)
  else if (roll < 0.65) await openAnother(world, visit)
  else if (roll < 0.85) await update(world, visit)
  else if (roll < 0.93) await upload(world, visit)
  else await visit.takeNewerVersion()
}

export async function save(world: World, visit: Visit) {
  await visit.saveProject()
  if (visit.said['project-status']?.startsWith('Проект сохранён')) trust(world, visit, 'saves')
}

export async function saveAs(world: World, ledger: Ledger, visit: Visit) {
  const { refused, names } = ledger
  const { id: projectId } = visit.state.stored
  const isAgain = refused?.visit === visit && refused.projectId === projectId && world.chance(0.8)
  const name = isAgain ? refused.name : `Вариант ${world.newText('v')}`
  if (!isAgain) names.push(name)
  ledger.refused = { name, visit, projectId }
  await visit.saveProjectAs(name).finally(() => {
    // The variant is open, though perhaps not with the last edits.
    if (visit.state.stored.id !== projectId) ledger.refused = null
  })
  trust(world, visit, 'variants')
}

/** Notes the saved pieces as kept: the employee was told that the service has them. */
function trust(world: World, { state }: Visit, what: string) {
  world.count(what)
  for (const { id } of state.savedDesign?.obstacles ?? [])
    world.kept.set(thingIn(state.stored.id, id), what)
}

function startAnew(world: World, ledger: Ledger, { state, startNewProject, edit }: Visit) {
  if (state.page.bridge?.source.estimateId) return
  const name = `Новый ${world.newText('n')}`
  ledger.names.push(name)
  startNewProject()
  edit({ name })
}

/** Opens a project that is not open yet, since a list tells only of a changed choice. */
async function openAnother(world: World, { state, openListed }: Visit) {
  const other = world.pick(state.screen.projects.filter(({ id }) => id !== state.stored.id))
  if (other) await openListed(other.id)
}

async function update(world: World, visit: Visit) {
  if (visit.state.stored.sourceState?.status !== 'changed') return
  if (visit.isDirty()) await save(world, visit)
  await visit.syncFromEstimate()
  if (visit.said['project-status']?.startsWith('Размеры обновлены')) world.count('updates')
}

/** After a failure the photo is still chosen, and goes again. */
async function upload(world: World, { state, picker, uploadPhotos }: Visit) {
  const { id } = state.stored
  if (picker.files.length === 0 || picker.projectId !== id)
    picker.files = [new File([await photo(world)], 'photo.jpg', { type: 'image/jpeg' })]
  picker.projectId = id
  const [file] = picker.files
  await uploadPhotos()
  world.count('photos')
  if (file && id === state.stored.id) world.kept.set(thingIn(id, await textOf(file)), 'photo')
}

const picture = sharp({
  create: { width: 16, height: 16, channels: 3, background: '#c9d3cf' },
})
  .jpeg()
  .toBuffer()

/** Readers of pictures stop at the end mark; the text after it makes each file another one. */
const photo = async (world: World) =>
  new Uint8Array(Buffer.concat([await picture, Buffer.from(` ${world.newText('photo')}`)]))

/** The text that makes this photo another one. */
export const textOf = async (file: Blob) => (await file.text()).split(' ').at(-1) ?? ''

// ---- Elsewhere ----

async function call<Answer>(world: World, method: string, path: string, body?: object) {
  const answer = await world.service.app.request(path, {
    method,
    headers: {
      'x-admin-token': DEMO_ADMINISTRATOR_PASSWORD,
      'Content-Type': 'application/json',
    },
    ...(body && { body: JSON.stringify(body) }),
  })
  if (!answer.ok) throw new Error(`${method} ${path}: ${await answer.text()}`)
  return (await answer.json()) as Answer
}

/** A colleague changes a project, always in its newest version. */
export async function actElsewhere(world: World, { foreign }: Ledger) {
  const list = `${PROJECTS}?module=${DEMO_MODULE}`
  const { projects } = await call<{ projects: ThreeDProject[] }>(world, 'GET', list)
  const project = world.pick(projects)
  if (!project) return
  const { id, revision, obstacles, referencePhotos = [] } = project
  if (world.chance(0.5)) {
    if (referencePhotos.length === PROJECT_LIMITS.photos) return
    const imageDataUrl = `data:image/jpeg;base64,${Buffer.from(await photo(world)).toString('base64')}`
    await call(world, 'POST', `${PROJECTS}/${id}/photos`, { imageDataUrl })
    return world.count("colleagues' photos")
  }
  if (obstacles.length >= PROJECT_LIMITS.obstacles) return
  const piece = newPiece(world)
  await call(world, 'PUT', `${PROJECTS}/${id}`, {
    moduleKey: DEMO_MODULE,
    expectedRevision: revision,
    project: { ...project, obstacles: [...obstacles, piece] },
  })
  world.kept.set(thingIn(id, piece.id), 'a colleague')
  foreign.set(id, [...(foreign.get(id) ?? []), revision + 1])
  world.count("colleagues' saves")
}

const ROOMS = ['kitchen', 'hall', 'bedroom']

const estimateWith = (heightMm: number) => ({
  customer: { name: 'Дом' },
  rooms: ROOMS.map((id) => {
    const room = roomWith({ id, name: id })
    return { ...room, measurement: { ...room.measurement, heightMm } }
  }),
})

/** Creates an estimate with a 3D project for each of its rooms. */
export async function createEstimate(world: World): Promise<string> {
  const { estimate } = await call<{ estimate: { id: string } }>(world, 'POST', ESTIMATES, {
    moduleKey: DEMO_MODULE,
    estimate: estimateWith(2700),
  })
  for (const roomId of ROOMS)
    await call(world, 'POST', `${PROJECTS}/from-estimate`, { estimateId: estimate.id, roomId })
  return estimate.id
}

export async function measureAnew(world: World, estimateId: string) {
  const path = `${ESTIMATES}/${estimateId}`
  const { estimate } = await call<{ estimate: { revision: number } }>(world, 'GET', path)
  await call(world, 'PUT', path, {
    moduleKey: DEMO_MODULE,
    expectedRevision: estimate.revision,
    estimate: estimateWith(2600 + Math.floor(world.random() * 40) * 10),
  })
  world.count('measurements')
}
