// Brings one save to its store, however the connection behaves. What may have arrived unnoticed is looked
// for instead of sent twice, and a revision that only photos have raised is caught up with.

import type { EstimateDraft } from '../../core/estimate-model/types.ts'
import type {
  EstimateListRow,
  SaveRequest,
  SourceResult,
  StoredEstimate,
} from '../../data/data-source/contract.ts'
import { draftFingerprint } from '../../data/data-source/decisions.ts'
import { opId } from '../../data/ids.ts'
import { isChangedOnlyBeside } from './revision.ts'
import { authHeaders } from './session.ts'
import { state } from './state.ts'

/** Photos may go on arriving while a save tries to catch up with them. */
const MAX_CATCH_UPS = 5

/** With 409 it holds the version that somebody else has made. */
export type SaveAnswer = SourceResult<{ estimate: StoredEstimate }>

export const isDeleted = ({ status, data }: SaveAnswer) =>
  status === 409 && data.code === 'estimate_deleted'

/** `mayBeCreated`: a creation of this estimate went unanswered. */
export async function deliver(request: SaveRequest, mayBeCreated: boolean): Promise<SaveAnswer> {
  if (request.id || !mayBeCreated || state.dataSource.kind !== 'web') return saveOver(request)
  const { ok, status, data } = await state.dataSource.listEstimates(request.moduleKey, {
    authHeaders,
  })
  if (!ok) return { ok, status, data: { error: data.error ?? '' } }
  const created = data.estimates?.find((order) => sharesParts(order, request.draft))
  if (!created) return saveOver(request)
  return saveOver({ ...request, id: created.id, expectedRevision: 1, idempotencyKey: opId() })
}

/** Ids are random: whoever shares one with the draft was made from it. */
function sharesParts(order: EstimateListRow, draft: EstimateDraft): boolean {
  const own = new Set(partIds(draft))
  return partIds(order as Partial<EstimateDraft>).some((id) => own.has(id))
}

const partIds = ({ rooms = [], commonItems = [] }: Partial<EstimateDraft>) =>
  [...rooms, ...rooms.flatMap(({ items = [] }) => items), ...commonItems].map(({ id }) => id)

async function saveOver(request: SaveRequest, catchUps = 0): Promise<SaveAnswer> {
  const { dataSource } = state
  const answer = await dataSource.saveEstimate(request)
  if (answer.status !== 409 || isDeleted(answer) || !request.id) return answer
  if (catchUps === MAX_CATCH_UPS) return answer
  const current = await dataSource.loadEstimate(request.id, { authHeaders })
  const { estimate } = current.data
  // Without the present version nobody knows whose change it was.
  if (!estimate) return current.status === 404 ? answer : current
  if (!isChangedOnlyBeside(estimate)) {
    // An earlier try may have arrived, and only its answer was lost.
    const isStored = draftFingerprint(estimate) === draftFingerprint(request.draft)
    return isStored ? current : { ...answer, data: { ...answer.data, estimate } }
  }
  const { revision: expectedRevision } = estimate
  return saveOver({ ...request, expectedRevision, idempotencyKey: opId() }, catchUps + 1)
}
