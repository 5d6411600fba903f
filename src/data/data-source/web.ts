// The data source of a browser on the company's service: every operation is one request.

import type { Fields } from '../../core/unknown-values.ts'
import { NOT_WHOLE, receivedEstimate } from '../received-estimate.ts'
import { requestService, type ServiceRequest } from '../service-request.ts'
import type {
  AuthHeaders,
  DataSource,
  EstimateListRow,
  ModuleRecord,
  SaveRequest,
  SourceResult,
  StoredEstimate,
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
    loadEstimate: (id, { authHeaders } = {}) =>
      askForEstimate({ id }, estimatePath(id), authHeaders),
    listEstimates,
  }
}

async function listEstimates(
  moduleKey: string,
  { authHeaders }: { authHeaders?: AuthHeaders } = {},
): ReturnType<DataSource['listEstimates']> {
  const path = `${ESTIMATES}?module=${encodeURIComponent(moduleKey)}`
  const answer = await ask<{ estimates: EstimateListRow[]; latestSeq: number }>(path, authHeaders)
  const { estimates, latestSeq } = answer.data
  if (!answer.ok || Array.isArray(estimates)) return answer
  // Without `latestSeq` it is no empty list that was left out: a page that misses its new order creates it again.
  return Number.isInteger(latestSeq)
    ? { ...answer, data: { estimates: [] } }
    : { ok: false, status: 502, data: {} }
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
  const { rooms: _, ...draft } = estimate
  // The service keeps no line without a name.
  const sent = { ...draft, commonItems: draft.commonItems.filter(({ label }) => label.trim()) }
  return id
    ? askForEstimate({ ...sent, id }, estimatePath(id), authHeaders, {
        method: 'PUT',
        idempotencyKey,
        body: { moduleKey, estimate, expectedRevision },
      })
    : askForEstimate(sent, ESTIMATES, authHeaders, {
        method: 'POST',
        idempotencyKey,
        body: { moduleKey, estimate },
      })
}

function estimatePath(id: string): string {
  return `${ESTIMATES}/${encodeURIComponent(id)}`
}

/**
 * `asked`: what the service has been told, and need not repeat. An answer that is not whole counts as a gateway's
 * failure: nobody knows what the service has done.
 */
async function askForEstimate(
  asked: Fields,
  ...request: Parameters<typeof ask>
): Promise<SourceResult<{ estimate: StoredEstimate }>> {
  const answer = await ask<{ estimate: StoredEstimate }>(...request)
  if (!answer.ok) return answer
  const estimate = receivedEstimate(answer.data.estimate, asked) as StoredEstimate | null
  if (!estimate) return { ok: false, status: 502, data: { error: NOT_WHOLE } }
  return { ...answer, data: { ...answer.data, estimate } }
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
