// The data source of a browser on the company's service: every operation is one request.

import { answerBody } from '../answer-body.ts'
import { apiUrl } from './api-url.ts'
import type { AuthHeaders, DataSource, ModuleRecord, SourceResult } from './contract.ts'

const TEXT = {
  noConnection: 'Нет соединения с сервером.',
  noModule: 'Модуль не найден.',
}

const ESTIMATES = '/api/admin/estimates'

export function createWebDataSource(): DataSource {
  return {
    kind: 'web',
    persistent: true,
    getCompany,
    saveEstimate: ({ moduleKey, id, draft: estimate, expectedRevision, authHeaders }) =>
      id
        ? request(estimatePath(id), authHeaders, {
            method: 'PUT',
            body: JSON.stringify({ moduleKey, estimate, expectedRevision }),
          })
        : request(ESTIMATES, authHeaders, {
            method: 'POST',
            body: JSON.stringify({ moduleKey, estimate }),
          }),
    loadEstimate: (id, { authHeaders } = {}) => request(estimatePath(id), authHeaders),
    listEstimates: (moduleKey, { authHeaders } = {}) =>
      request(`${ESTIMATES}?module=${encodeURIComponent(moduleKey)}`, authHeaders),
  }
}

async function getCompany(
  moduleKey: string,
  { authHeaders }: { authHeaders?: AuthHeaders } = {},
): Promise<ModuleRecord> {
  const path = `/api/modules/${encodeURIComponent(moduleKey)}`
  const { ok, data } = await request<ModuleRecord>(path, authHeaders)
  if (!ok) throw new Error(String(data.error || TEXT.noModule))
  return data as ModuleRecord
}

function estimatePath(id: string): string {
  return `${ESTIMATES}/${encodeURIComponent(id)}`
}

async function request<Data extends object>(
  path: string,
  authHeaders?: AuthHeaders,
  options?: RequestInit,
): Promise<SourceResult<Data>> {
  try {
    const response = await send(path, authHeaders, options)
    const data = ((await answerBody(response)) ?? {}) as SourceResult<Data>['data']
    return { ok: response.ok, status: response.status, data }
  } catch {
    return {
      ok: false,
      status: 0,
      data: { error: TEXT.noConnection } as SourceResult<Data>['data'],
    }
  }
}

function send(path: string, authHeaders?: AuthHeaders, options?: RequestInit): Promise<Response> {
  return fetch(apiUrl(path), {
    credentials: 'same-origin',
    ...(authHeaders && { headers: authHeaders() }),
    ...options,
  })
}
