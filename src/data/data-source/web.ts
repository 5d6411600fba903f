// The data source of a browser on the company's service: every operation is one request.

import { isWholeEstimate } from '../received-estimate.ts'
import { requestService, type ServiceRequest } from '../service-request.ts'
import type {
  AuthHeaders,
  DataSource,
  ModuleRecord,
  SaveRequest,
  SourceResult,
  StoredEstimate,
} from './contract.ts'

const TEXT = {
  noConnection: 'Нет соединения с сервером.',
  noModule: 'Модуль не найден.',
  notWhole: 'Сервер прислал смету не полностью.',
}

const ESTIMATES = '/api/admin/estimates'

export function createWebDataSource(): DataSource {
  return {
    kind: 'web',
    persistent: true,
    getCompany,
    saveEstimate,
    loadEstimate: (id, { authHeaders } = {}) => askForEstimate(estimatePath(id), authHeaders),
    listEstimates: (moduleKey, { authHeaders } = {}) =>
      ask(`${ESTIMATES}?module=${encodeURIComponent(moduleKey)}`, authHeaders),
  }
}

async function getCompany(
  moduleKey: string,
  { authHeaders }: { authHeaders?: AuthHeaders } = {},
): Promise<ModuleRecord> {
  const path = `/api/modules/${encodeURIComponent(moduleKey)}`
  const { ok, status, data, isForeign } = await ask<ModuleRecord>(path, authHeaders)
  const usualReason = status === 404 ? TEXT.noModule : TEXT.noConnection
  if (!ok) throw Object.assign(new Error(String(data.error || usualReason)), { status, isForeign })
  return data as ModuleRecord
}

function saveEstimate(request: SaveRequest): ReturnType<DataSource['saveEstimate']> {
  const { moduleKey, id, draft: estimate, expectedRevision, idempotencyKey, authHeaders } = request
  return id
    ? askForEstimate(estimatePath(id), authHeaders, {
        method: 'PUT',
        idempotencyKey,
        body: { moduleKey, estimate, expectedRevision },
      })
    : askForEstimate(ESTIMATES, authHeaders, {
        method: 'POST',
        idempotencyKey,
        body: { moduleKey, estimate },
      })
}

function estimatePath(id: string): string {
  return `${ESTIMATES}/${encodeURIComponent(id)}`
}

/** What a gateway has spoiled tells no more than its own page: nobody knows what the service has done. */
async function askForEstimate(
  ...request: Parameters<typeof ask>
): Promise<SourceResult<{ estimate: StoredEstimate }>> {
  const answer = await ask<{ estimate: StoredEstimate }>(...request)
  if (!answer.ok || isWholeEstimate(answer.data.estimate)) return answer
  return { ok: false, status: 502, data: { error: TEXT.notWhole } }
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
