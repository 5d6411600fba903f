// Data folders of the first version: their state held the estimates and the clients' links too.

import type { StoredRecord } from './records.ts'
import { type EstimateRecord, emptyState, type ReleaseRecord, type ServiceState } from './state.ts'

export interface FormerState extends Omit<ServiceState, 'version'> {
  version: 1
  estimates: EstimateRecord[]
  releases: Omit<ReleaseRecord, 'moduleKey'>[]
}

export function partFormerState({ estimates = [], releases = [], ...rest }: Partial<FormerState>): {
  state: ServiceState
  records: StoredRecord[]
} {
  const state = { ...emptyState(), ...rest, version: 2 as const }
  const owners = new Map(
    [...estimates, ...state.deletedEstimates].map(({ id, moduleKey }) => [id, moduleKey]),
  )
  return {
    state,
    records: [
      ...estimates.map((record): StoredRecord => ({ kind: 'estimates', record })),
      ...releases.map((release): StoredRecord => {
        const moduleKey = owners.get(release.estimateId) ?? ''
        return { kind: 'estimate-releases', record: { ...release, moduleKey } }
      }),
    ],
  }
}
