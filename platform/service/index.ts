// The company's HTTP service, played locally. Its state lives in one object, so a test holds a fresh
// one of its own and asks it with `app.request()`, without a port.

import { Hono } from 'hono'
import { type KeepState, oneChangeAtATime } from './changes.ts'
import { addCompany } from './company.ts'
import { DEMO_ADMINISTRATOR_PASSWORD, demoState } from './demo/index.ts'
import { addEstimates } from './estimates.ts'
import { addFeed } from './feed.ts'
import type { App, Service } from './http.ts'
import { addModules } from './modules.ts'
import { addPages } from './pages/index.ts'
import { addPhoneSessions } from './phone-sessions.ts'
import { addPhotos } from './photos.ts'
import { addPrices } from './prices.ts'
import { addReleases } from './releases.ts'
import { prepareRequests } from './requests.ts'
import type { ServiceState } from './state.ts'
import { type FileStore, memoryFiles, openStorage } from './storage.ts'
import { addWebSessions } from './web-sessions.ts'

export * from './demo/index.ts'
export type { Service } from './http.ts'
export { serviceMiddleware } from './middleware.ts'

export interface ServiceOptions {
  /** The demo companies when absent. */
  state?: ServiceState
  /** Pictures; in memory when absent. */
  files?: FileStore
  now?: () => Date
  /** Called with the whole state after each change; the answer waits for it. */
  onChange?: KeepState
  /** Origins of the phone app's pages, which may call with a bearer token. */
  appOrigins?: readonly string[]
  /** The header `x-admin-token` that opens every company. */
  administratorPassword?: string
}

export async function createService(options: ServiceOptions = {}): Promise<Service> {
  const { files = memoryFiles(), now = () => new Date(), onChange = () => {} } = options
  const app: App = new Hono()
  const service: Service = {
    app,
    state: options.state ?? (await demoState(files, now())),
    files,
    now,
    administratorPassword: options.administratorPassword ?? DEMO_ADMINISTRATOR_PASSWORD,
  }
  prepareRequests(app, service, options.appOrigins ?? [])
  oneChangeAtATime(app, service, onChange)
  addWebSessions(service)
  addPhoneSessions(service)
  addModules(service)
  addEstimates(service)
  addPhotos(service)
  addReleases(service)
  addFeed(service)
  addCompany(service)
  addPrices(service)
  addPages(service)
  return service
}

/** A service that keeps its data in a folder and goes on with what it finds there. */
export async function openService(
  folder: string,
  options: Omit<ServiceOptions, 'state' | 'files' | 'onChange'> = {},
): Promise<Service> {
  const { state, files, save } = await openStorage(folder)
  const service = await createService({
    ...options,
    files,
    onChange: save,
    ...(state && { state }),
  })
  if (!state) await save(service.state)
  return service
}
