// Brings one save to its store, however the connection behaves. A new estimate that may have arrived unnoticed
// is looked for instead of made twice, and a refusal brings the version along that stands in the way.

import type { EstimateDraft } from '../../../core/estimate-model/types.ts'
import { fieldsOf, listOf } from '../../../core/unknown-values.ts'
import type {
  EstimateListRow,
  SaveRequest,
  SourceResult,
  StoredEstimate,
} from '../../../data/data-source/contract.ts'
import { isSameDocument } from '../../../data/data-source/fingerprint.ts'
import { receivedEstimate } from '../../../data/received-estimate.ts'
import { isServiceStatus } from '../../../data/service-request.ts'
import { orderNumberOf } from '../facts.ts'
import { authHeaders, isOnWeb, isPersonKnown, signedInAs, WHO_IS_UNKNOWN } from '../session.ts'
import { state } from '../state.ts'
import { isAsSent, isFromBackup, isRevisionInDoubt, readEstimate } from './revision.ts'

/** With status 409 it holds the version that the store has. */
export type SaveAnswer = SourceResult<{ estimate: StoredEstimate }>

export const isDeleted = ({ status, data }: SaveAnswer) =>
  status === 409 && data.code === 'estimate_deleted'

/** `isLeaving`: the page goes out of sight, and may not live long enough for a question before the save. */
export async function deliver(request: SaveRequest, isLeaving = false): Promise<SaveAnswer> {
  const { dataSource, mayBeCreated } = state
  const author = signedInAs()
  if (request.id === null && mayBeCreated && isOnWeb()) {
    const list = await dataSource.listEstimates(request.moduleKey, { authHeaders })
    const { data } = list
    if (!list.ok) return { ...list, data: { error: data.error ?? '' } }
    const created = data.estimates?.find((order) => isCreatedHere(order, request.draft))
    if (created) return versionBeside(request, created.id)
    // Another tab has signed somebody else in since: the new estimate would become theirs.
    if (author !== signedInAs() || !isPersonKnown())
      return { ok: false, status: 0, data: { error: WHO_IS_UNKNOWN } }
  }
  if (request.id && isOnWeb() && !isLeaving && isRevisionInDoubt()) {
    const refusal = await lookBefore(request.id)
    if (refusal) return refusal
  }
  const answer = await dataSource.saveEstimate(request)
  if (!isServiceStatus(answer, 409) || isDeleted(answer) || !request.id) return answer
  return versionBeside(request, request.id, answer)
}

/**
 * The service compares only numbers: restored from a backup and worked on since, it would let the save go over
 * other people's work, with nobody asked. Null: the save may go out.
 */
async function lookBefore(id: string): Promise<SaveAnswer | null> {
  const current = await readEstimate(id)
  const { estimate } = current.data
  // Nobody knows what stands there, unless the service calls it gone: then it says so to the save, too.
  if (!estimate) return isServiceStatus(current, 404) ? null : current
  return isFromBackup(estimate) ? { ok: false, status: 409, data: { estimate } } : null
}

/** `refusal`: what the service has said to the request. */
async function versionBeside(
  { draft, expectedRevision }: SaveRequest,
  id: string,
  refusal: SaveAnswer = { ok: false, status: 409, data: {} },
): Promise<SaveAnswer> {
  const current = await readEstimate(id)
  const { estimate } = current.data
  // Without the present version nobody knows whose change it was.
  if (!estimate) return isServiceStatus(current, 404) ? refusal : current
  // An earlier try has arrived, and only its answer was lost.
  if (isSameDocument(estimate, draft)) return current
  // Another server has answered, which lags behind: it still has the version that the refused save was made over.
  if (estimate.revision === expectedRevision && !isFromBackup(estimate))
    return { ...refusal, status: 503 }
  return { ...refusal, data: { ...refusal.data, estimate } }
}

// ---- A new estimate that nobody has heard of ----

/** Ids are random: an order that shares one with the draft was made from it. One without any has to fit as a whole. */
function isCreatedHere(order: EstimateListRow, draft: EstimateDraft): boolean {
  const own = new Set(partIds(draft))
  if (partIds(order).some((id) => own.has(id))) return true
  const isNew = (orderNumberOf(order) ?? Infinity) > (state.creation?.lastNumber ?? 0)
  const estimate = receivedEstimate(order)
  return isNew && order.revision === 1 && estimate !== null && isAsSent(estimate)
}

function partIds({ rooms, commonItems }: { rooms?: unknown; commonItems?: unknown }): unknown[] {
  const owners = listOf(rooms).map(fieldsOf)
  const parts = [...owners, ...owners.flatMap(({ items }) => listOf(items)), ...listOf(commonItems)]
  return parts.flatMap((part) => fieldsOf(part).id ?? [])
}
