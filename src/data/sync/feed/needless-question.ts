// The service has refused a save, and could not be asked for what it has instead. Often that is only a photo.

import { opId } from '../../ids.ts'
import { selectRow } from '../../phone-store/rows.ts'
import type { EstimateRow, OutboxRow } from '../../phone-store/types.ts'
import {
  cancelRow,
  followPhotosOnly,
  queueEstimateUpsert,
  refreshSyncState,
} from '../outbox/index.ts'
import type { ServerEstimate } from '../server-document.ts'
import type { Pass } from './pass.ts'

type Refused = Pick<EstimateRow, 'module_key' | 'local_revision'> & Pick<OutboxRow, 'seq'>

/** Withdraws the question if the service's version has only got photos, and sends the save again over it. */
export async function withdrawNeedless(
  { db, now, changed }: Pass,
  estimateId: string,
  version: ServerEstimate,
): Promise<boolean> {
  const refused = await selectRow<Refused>(
    db,
    `SELECT seq, estimates.module_key, local_revision FROM conflicts
       JOIN outbox ON outbox.op_id = conflicts.op_id AND op = 'estimate.upsert' AND state = 'conflict'
       JOIN estimates ON estimates.id = conflicts.estimate_id
     WHERE conflicts.estimate_id = ? AND kind = 'revision' AND server_doc_json IS NULL`,
    [estimateId],
  )
  if (!refused || !(await followPhotosOnly(db, estimateId, version))) return false
  const { seq, module_key: moduleKey, local_revision: localVersion } = refused
  await db.run('DELETE FROM conflicts WHERE estimate_id = ?', [estimateId])
  await cancelRow(db, seq, now)
  await queueEstimateUpsert(db, { estimateId, moduleKey, localVersion, opId: opId(), now })
  await refreshSyncState(db, estimateId)
  changed.add(estimateId)
  return true
}
