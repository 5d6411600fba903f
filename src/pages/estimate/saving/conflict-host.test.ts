import { afterEach, expect, test, vi } from 'vitest'
import { leaveAsFound } from '../../../../tests/state-as-found.ts'
import { type PageDataSource, state } from '../state.ts'
import { isSyncConflictOpen, refreshConflictPanel } from './conflict-host.ts'

leaveAsFound(state)
afterEach(() => void vi.unstubAllGlobals())

test('the conflict of one estimate is not that of the next', async () => {
  vi.stubGlobal('document', { getElementById: () => ({}) })
  const mountConflictPanel: PageDataSource['mountConflictPanel'] = async () => ({}) as HTMLElement
  Object.assign(state, { id: 'quarrelled', dataSource: { mountConflictPanel } })
  await refreshConflictPanel()
  expect(isSyncConflictOpen()).toBe(true)
  state.id = 'peaceful'
  expect(isSyncConflictOpen()).toBe(false)
})
