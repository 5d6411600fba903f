// The editor's requests to the company's service: in the name of whoever is signed in around the page,
// or alone with the session's cookie and the owner's password.

import type { ThreeDProject } from '../../core/three-d-project/types.ts'
import type { SourceResult } from '../../data/data-source/contract.ts'
import { isServiceStatus, requestService, type ServiceRequest } from '../../data/service-request.ts'
import { byId } from '../../widgets/dom.ts'
import { refusalOf } from '../../widgets/failures.ts'
import { operations } from './operations.ts'
import { state } from './state.ts'

export const PROJECTS = '/api/admin/three-d-projects'

/** Letters that no request header can carry: the keyboard was left in Russian. */
const UNSENDABLE = /[^\x20-\x7e]/

const typedToken = () => byId<HTMLInputElement>('project-token').value.trim()

export const isTokenUnsendable = () => UNSENDABLE.test(typedToken())

/** Typed by the owner for this visit, and kept nowhere. */
export const ownerToken = () => (isTokenUnsendable() ? '' : typedToken())

/** Only tells what to offer: the service checks each request itself. */
export const isAuthenticated = () =>
  state.page.bridge
    ? Boolean(state.page.bridge.session?.profile)
    : ownerToken() !== '' || state.access.isEmployee

export const authHeaders = (): Record<string, string> => {
  const token = ownerToken()
  return token ? { 'x-admin-token': token } : {}
}

/** Never throws; `status` 0 is no answer at all. */
export async function request<Data extends object>(path: string, options: ServiceRequest = {}) {
  const send = state.page.bridge?.fetch
  const answer = await requestService<Data>(path, { ...options, headers: authHeaders(), send })
  if (isServiceStatus(answer, 401) && state.access.isEmployee) operations.endAccess()
  return answer
}

interface ProjectRequest extends ServiceRequest {
  /** The project that is asked about: its answer need not name it. Null: one that is made by this request. */
  about: string | null
}

export async function requestAbout<Data extends { project?: ThreeDProject }>(
  path: string,
  { about, ...options }: ProjectRequest,
): Promise<SourceResult<Data>> {
  const answer = await request<Data>(path, options)
  const { project } = answer.data
  if (project && about) answer.data.project = { ...project, id: project.id ?? about }
  return answer
}

/** A success that names no project counts as a gateway's failure: nobody knows what became of the change. */
export async function requestChange<Data extends { project: ThreeDProject }>(
  path: string,
  options: ProjectRequest,
): Promise<SourceResult<Data>> {
  const answer = await requestAbout<Data>(path, options)
  return answer.ok && !answer.data.project?.id ? { ok: false, status: 502, data: {} } : answer
}

/** The whole address of a file that the service offers. */
export const resourceUrl = (path: string): string => state.page.bridge?.resourceUrl(path) ?? path

/** Answers the data of a success; throws the refusal. */
export async function ask<Data extends object>(
  path: string,
  options: ServiceRequest,
  sentence: string,
) {
  const answer = await request<Data>(path, options)
  if (!answer.ok) throw new Error(refusalOf(answer, sentence))
  return answer.data
}
