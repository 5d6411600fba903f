// Data folders of former versions. All held the kept answers in their state; the first one's held the estimates and
// the clients' links, too.

import type { StoredRecord } from './records.ts'
import { type EstimateRecord, emptyState, type ReleaseRecord, type ServiceState } from './state.ts'

export interface FormerAnswer {
  caller: string
  key: string
  method: string
  path: string
  bodyHash: string
  status: number
  /** Among the pictures. */
  file: string
  at: string
}

export interface StateWithAnswers extends ServiceState {
  answers?: FormerAnswer[]
}

export interface FormerState extends Omit<StateWithAnswers, 'version'> {
  version: 1
  estimates: EstimateRecord[]
  releases: Omit<ReleaseRecord, 'moduleKey'>[]
}

export function partFormerState({ estimates = [], releases = [], ...rest }: Partial<FormerState>): {
  state: StateWithAnswers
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
