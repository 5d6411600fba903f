// The data source of a browser on the company's service: every operation is one request.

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
  const response = await send(path, authHeaders).catch((cause) => {
    throw new Error(TEXT.noConnection, { cause }) // The browser's own sentence is English.
  })
  const record = await bodyOf(response)
  if (!response.ok) throw new Error(String(record.error || TEXT.noModule))
  return record as unknown as ModuleRecord
}

function estimatePath(id: string): string {
  return `${ESTIMATES}/${encodeURIComponent(id)}`
}

async function request<Data extends object>(
  path: string,
  authHeaders?: AuthHeaders,
  options?: RequestInit,
): Promise<SourceResult<Data>> {
  let response: Response
  try {
    response = await send(path, authHeaders, options)
  } catch {
    return {
      ok: false,
      status: 0,
      data: { error: TEXT.noConnection } as SourceResult<Data>['data'],
    }
  }
  const data = (await bodyOf(response)) as SourceResult<Data>['data']
  return { ok: response.ok, status: response.status, data }
}

function send(path: string, authHeaders?: AuthHeaders, options?: RequestInit): Promise<Response> {
  return fetch(apiUrl(path), {
    credentials: 'same-origin',
    ...(authHeaders && { headers: authHeaders() }),
    ...options,
  })
}

/** An answer that is no JSON, such as a proxy's error page, counts as an empty record. */
async function bodyOf(response: Response): Promise<Record<string, unknown>> {
  try {
    return (await response.json()) ?? {}
  } catch {
    return {}
  }
}
