// The 3D editor as an employee has it open in a browser: its own code for saving, drafts, photos and updates,
// loaded anew at each visit, in front of the real service and behind a line that loses what it carries.

import { vi } from 'vitest'
import { DEMO_MODULE } from '../../../platform/service/index.ts'
import type { Bridge } from '../../../src/pages/three-d/state.ts'
import { memoryStorage } from '../../memory-storage.ts'
import { bridgeTo, silentOperations, stubBrowser } from '../../three-d-project-page.ts'
import { type Page, passwordOf, type World, waitFor } from '../sync-simulation/world.ts'
import { inBrief } from './stranger.ts'

/** Each gateway has a status of its own, and may give up after the service has stored something. */
const GATEWAY_GAVE_UP = [408, 500, 502, 504, 524]

/** What outlives a visit. */
export interface Browser {
  world: World
  /** The service is another company's, and says only what it has to. */
  isBrief: boolean
  cookie: string
  stored: ReturnType<typeof memoryStorage>
  /** The page's field for photos, and the project that they were chosen for. */
  picker: { files: File[]; value: string; projectId: string | null }
}

export type Visit = Awaited<ReturnType<typeof openPage>>

export async function openBrowser(world: World, isBrief: boolean): Promise<Browser> {
  const answer = await world.service.app.request('/api/module-login', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({
      moduleKey: DEMO_MODULE,
      login: 'owner',
      password: passwordOf('owner'),
    }),
  })
  const cookie = answer.headers.get('set-cookie')?.split(';')[0] ?? ''
  const picker = {
    files: [] as File[],
    projectId: null,
    set value(_: string) {
      picker.files = []
    },
  }
  const stored = memoryStorage()
  stubBrowser(stored, () => true, { 'project-photo-files': picker })
  stubFiles()
  return { world, isBrief, cookie, stored, picker }
}

export function stubFiles() {
  vi.stubGlobal('FileReader', Reader)
  vi.stubGlobal('Image', UnreadPicture)
}

class Reader {
  result = ''
  onload = () => {}
  async readAsDataURL(file: Blob) {
    const bytes = Buffer.from(await file.arrayBuffer())
    this.result = `data:${file.type};base64,${bytes.toString('base64')}`
    this.onload()
  }
}

/** A picture whose size is unknown here; the service takes it all the same. */
class UnreadPicture {
  onerror = () => {}
  set src(_: string) {
    queueMicrotask(() => this.onerror())
  }
}

/** Loads all modules anew, since a page has its state in them. */
export async function loadPage(
  fetch: NonNullable<Bridge['fetch']>,
  projectId: string | null,
  source: Partial<Bridge['source']> = {},
) {
  vi.resetModules()
  const { state } = await import('../../../src/pages/three-d/state.ts')
  const { operations } = await import('../../../src/pages/three-d/operations.ts')
  const arrival = await import('../../../src/pages/three-d/project/arrival.ts')
  const drafts = await import('../../../src/pages/three-d/project/drafts.ts')
  const link = await import('../../../src/pages/three-d/project/estimate-link.ts')
  const list = await import('../../../src/pages/three-d/project/list.ts')
  const opening = await import('../../../src/pages/three-d/project/opening.ts')
  const record = await import('../../../src/pages/three-d/project/record.ts')
  const saving = await import('../../../src/pages/three-d/project/saving.ts')
  const versions = await import('../../../src/pages/three-d/project/versions.ts')
  const uploading = await import('../../../src/pages/three-d/photos/uploading.ts')
  const said: Record<string, string> = {}
  Object.assign(operations, silentOperations(said), { reloadProjects: list.reloadListQuietly })
  Object.assign(state.page, {
    bridge: bridgeTo(fetch, source),
    moduleKey: DEMO_MODULE,
    isSceneReady: true,
    pendingProjectId: projectId,
  })
  record.takeNewProject()
  return {
    said,
    state,
    operations,
    ...arrival,
    ...drafts,
    ...link,
    ...opening,
    ...record,
    ...saving,
    ...versions,
    ...uploading,
  }
}

export async function openPage(
  browser: Browser,
  projectId: string | null,
  source: Partial<Bridge['source']> = {},
) {
  const page: Page = { isDead: false }
  const loaded = await loadPage(
    (path, options) => send(browser, page, path, options),
    projectId,
    source,
  )
  browser.picker.files = []
  return { ...loaded, page, picker: browser.picker }
}

function send(browser: Browser, page: Page, path: string, options: RequestInit = {}) {
  const headers = new Headers(options.headers)
  headers.set('cookie', browser.cookie)
  const work = () => exchange(browser, path, { ...options, headers })
  return waitFor(browser.world, page, work, true)
}

/** A line or a gateway gives up before the service has heard of a request, or after it has carried it out. */
async function exchange(
  { world, isBrief }: Browser,
  path: string,
  options: RequestInit,
): Promise<Response> {
  const { signal: _, ...request } = options
  const { before, failing, after } = world.faults
  const fault = world.random()
  const giveUp = () => {
    const status = world.pick([0, ...GATEWAY_GAVE_UP]) ?? 0
    world.count(status === 0 ? 'lost' : `HTTP ${status}`)
    if (status === 0) throw new TypeError('Failed to fetch')
    return new Response('<h1>Bad gateway</h1>', { status })
  }
  if (fault < before) return giveUp()
  if (fault < before + failing) return Response.json({ error: 'Сбой.' }, { status: 500 })
  const answer = await carryOut(world, path, request)
  if (fault < before + failing + after) return giveUp()
  if (isBrief) return inBrief(path, answer)
  const { status, headers } = answer
  return new Response(await answer.arrayBuffer(), { status, headers })
}

/** A browser repeats by itself a save that broke off, and not every service knows it again by its key. */
async function carryOut(world: World, path: string, request: RequestInit): Promise<Response> {
  const { service, chance } = world
  if (request.method !== 'PUT' || !chance(0.2)) return service.app.request(path, request)
  const headers = new Headers(request.headers)
  headers.delete('idempotency-key')
  await service.app.request(path, { ...request, headers })
  world.count('repeated saves')
  return service.app.request(path, { ...request, headers })
}
