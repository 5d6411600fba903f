// The company's HTTP service, played locally. Its state lives in one object, so a test holds a fresh
// one of its own and asks it with `app.request()`, without a port.

import { Hono } from 'hono'
import { createAnswers, type ReadAnswer } from './answers.ts'
import { createChange, type Keep } from './changes.ts'
import { addDemoWork, DEMO_ADMINISTRATOR_PASSWORD, demoState } from './demo/index.ts'
import { addAssets } from './endpoints/assets.ts'
import { addCompany, addLogoReading } from './endpoints/company.ts'
import { addDictation } from './endpoints/dictation.ts'
import { addEstimates } from './endpoints/estimates.ts'
import { addFeed } from './endpoints/feed.ts'
import { addInvitations } from './endpoints/invitations.ts'
import { addModules } from './endpoints/modules.ts'
import { addPhoneSessions } from './endpoints/phone-sessions.ts'
import { addPhotoReading, addPhotos } from './endpoints/photos.ts'
import { addPriceFiles, addPrices } from './endpoints/prices.ts'
import { addReleases } from './endpoints/releases.ts'
import { addThreeDAnalysis } from './endpoints/three-d-analysis.ts'
import { addThreeDFromEstimate } from './endpoints/three-d-from-estimate.ts'
import { addThreeDOverlays } from './endpoints/three-d-overlays.ts'
import { addThreeDPhotos } from './endpoints/three-d-photos.ts'
import { addThreeDProjects } from './endpoints/three-d-projects.ts'
import { addThreeDReleases } from './endpoints/three-d-releases.ts'
import { addThreeDRenders } from './endpoints/three-d-renders.ts'
import { addVisualisations } from './endpoints/visualisations.ts'
import { addWebSessions } from './endpoints/web-sessions.ts'
import type { App, Service } from './http.ts'
import { addPages } from './pages/index.ts'
import { createRecords, type Records, type StoredRecord } from './records.ts'
import { oneChangeAtATime } from './repeats.ts'
import { prepareRequests } from './requests.ts'
import { findModule, type ServiceState } from './state.ts'
import { type FileStore, memoryFiles, openStorage, type Storage } from './storage.ts'

export * from './demo/index.ts'
export type { Service } from './http.ts'
export { serviceMiddleware } from './middleware.ts'

interface ServiceOptions {
  /** The demo companies when absent. */
  state?: ServiceState
  records?: StoredRecord[]
  /** Pictures; in memory when absent. */
  files?: FileStore
  now?: () => Date
  /** Reads the answers that `keep` has stored; without it they stay in memory. */
  readAnswer?: ReadAnswer
  /** Called with each change; the answer waits for it. Without it nothing outlives the service. */
  keep?: Keep
  /** Origins of the phone app's pages, which may call with a bearer token. */
  appOrigins?: readonly string[]
  /** The header `x-admin-token` that opens every company. */
  administratorPassword?: string
  phonePage?: string
}

export async function createService(options: ServiceOptions = {}): Promise<Service> {
  const { files = memoryFiles(), now = () => new Date(), keep = null } = options
  const app: App = new Hono()
  const state = options.state ?? (await demoState())
  const records = createRecords(options.records)
  const answers = createAnswers(options.readAnswer)
  skipKnownNumbers(state, records)
  const service: Service = {
    app,
    state,
    records,
    answers,
    files,
    change: createChange({ state, records, answers }, keep, options.state !== undefined),
    now,
    administratorPassword: options.administratorPassword ?? DEMO_ADMINISTRATOR_PASSWORD,
    phonePage: options.phonePage ?? null,
  }
  prepareRequests(app, service, options.appOrigins ?? [])
  // These endpoints hash passwords, paint or read files, and take their turn only when they have something to store.
  addWebSessions(service)
  addPhoneSessions(service)
  addInvitations(service)
  addVisualisations(service)
  addThreeDRenders(service)
  addDictation(service)
  addPriceFiles(service)
  addPhotoReading(service)
  addLogoReading(service)
  oneChangeAtATime(app, service)
  addModules(service)
  addEstimates(service)
  addPhotos(service)
  addReleases(service)
  addThreeDProjects(service)
  addThreeDFromEstimate(service)
  addThreeDPhotos(service)
  addThreeDAnalysis(service)
  addThreeDOverlays(service)
  addThreeDReleases(service)
  addAssets(service)
  addFeed(service)
  addCompany(service)
  addPrices(service)
  addPages(service)
  // Stores what a new service begins with.
  await service.change(() => (options.state ? undefined : addDemoWork(service)))
  return service
}

/** A folder that has lost its state, or got an older one back, still has its orders. */
function skipKnownNumbers(state: ServiceState, records: Records) {
  for (const { moduleKey, number } of records.list('estimates')) {
    const module = findModule(state, moduleKey)
    if (module) module.lastNumber = Math.max(module.lastNumber, number)
  }
}

/** A service that keeps its data in a folder and goes on with what it finds there. */
export async function openService(
  folder: string,
  options: Omit<ServiceOptions, keyof Storage> = {},
): Promise<Service> {
  const { state, ...storage } = await openStorage(folder)
  return createService({ ...options, ...storage, ...(state && { state }) })
}
