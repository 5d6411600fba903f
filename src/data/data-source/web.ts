// The data source of a browser on the company's service: every operation is one request.

import { requestService, type ServiceRequest } from '../service-request.ts'
import type {
  AuthHeaders,
  DataSource,
  ModuleRecord,
  SaveRequest,
  SourceResult,
} from './contract.ts'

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
    saveEstimate,
    loadEstimate: (id, { authHeaders } = {}) => ask(estimatePath(id), authHeaders),
    listEstimates: (moduleKey, { authHeaders } = {}) =>
      ask(`${ESTIMATES}?module=${encodeURIComponent(moduleKey)}`, authHeaders),
  }
}

async function getCompany(
  moduleKey: string,
  { authHeaders }: { authHeaders?: AuthHeaders } = {},
): Promise<ModuleRecord> {
  const path = `/api/modules/${encodeURIComponent(moduleKey)}`
  const { ok, data } = await ask<ModuleRecord>(path, authHeaders)
  if (!ok) throw new Error(String(data.error || TEXT.noModule))
  return data as ModuleRecord
}

function saveEstimate(request: SaveRequest): ReturnType<DataSource['saveEstimate']> {
  const { moduleKey, id, draft: estimate, expectedRevision, idempotencyKey, authHeaders } = request
  return id
    ? ask(estimatePath(id), authHeaders, {
        method: 'PUT',
        idempotencyKey,
        body: { moduleKey, estimate, expectedRevision },
      })
    : ask(ESTIMATES, authHeaders, {
        method: 'POST',
        idempotencyKey,
        body: { moduleKey, estimate },
      })
}

function estimatePath(id: string): string {
  return `${ESTIMATES}/${encodeURIComponent(id)}`
}

async function ask<Data extends object>(
  path: string,
  authHeaders?: AuthHeaders,
  request?: ServiceRequest,
): Promise<SourceResult<Data>> {
  const answer = await requestService<Data>(path, { ...request, headers: authHeaders?.() })
  if (answer.status === 0) answer.data.error = TEXT.noConnection
  return answer
}
