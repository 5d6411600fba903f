// Has the service place the corrected furniture list on the plan, and puts the result into the room.

import { planFingerprint } from '../../../core/furniture-plan/index.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { lock } from '../activity.ts'
import { operations } from '../operations.ts'
import { onUpdatedVersion } from '../project/estimate-link.ts'
import { isDirty } from '../project/record.ts'
import { change } from '../project/versions.ts'
import { PROJECTS, requestChange } from '../service.ts'
import { state } from '../state.ts'
import { analysisPlan } from './facts.ts'
import { correctedRows, settleCorrections } from './furniture-corrections.ts'
import { addAllSuggestions } from './suggestions.ts'

const TEXT = {
  saveFirst: 'Сначала сохраните изменения проекта, затем повторите расстановку.',
  notPlaced: 'Не удалось расставить.',
}

/** Throws a sentence for the employee. */
export async function placeFurnitureList(): Promise<void> {
  const { id } = state.stored
  if (id === null) return
  // The answer replaces the room's furniture: a version published meanwhile would show the client old and new.
  const unlock = lock('update')
  try {
    const entries = correctedRows()
    const answer = await change(() => sendList(id, entries), TEXT.notPlaced)
    if (!answer) return
    settleCorrections(entries)
    // The table was drawn when the answer came, and then took the placed list for somebody else's.
    operations.refresh()
    addAllSuggestions({ replace: true })
  } finally {
    unlock()
  }
}

const sendList = (id: string, entries: ReturnType<typeof correctedRows>) =>
  onUpdatedVersion(async (expectedRevision) => {
    if (isDirty()) throw new Error(TEXT.saveFirst)
    const items = entries.map(({ row }) => row)
    const body = { items, planFingerprint: planFingerprint(analysisPlan()), expectedRevision }
    const path = `${PROJECTS}/${id}/furniture-list`
    const options = { method: 'PUT', body, about: id }
    const answer = await requestChange<{ project: ThreeDProject }>(path, options)
    // The service may leave the placed list out of its answer. It is needed: an empty one empties the room.
    const { photoAnalysis } = answer.data.project ?? {}
    if (photoAnalysis) photoAnalysis.items ??= items
    return answer
  })
