/*
 * Checks that an open sync conflict belongs to the estimate it was mounted for: once state.id
 * changes, isSyncConflictOpen answers false without another refresh.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { isSyncConflictOpen, refreshConflictPanel } from './conflict-host.ts'
import { type PageDataSource, state } from './state.ts'

/**
 * A shallow copy is enough, as the test replaces top-level values of the state.
 */
const startingState = { ...state }

afterEach(() => {
  vi.unstubAllGlobals()
  Object.assign(state, startingState)
})

test('the conflict of one estimate is not that of the next', async () => {
  vi.stubGlobal('document', { getElementById: () => ({}) })
  const mountConflictPanel: PageDataSource['mountConflictPanel'] = async () => ({}) as HTMLElement
  Object.assign(state, { id: 'quarrelled', dataSource: { mountConflictPanel } })
  await refreshConflictPanel()
  expect(isSyncConflictOpen()).toBe(true)
  state.id = 'peaceful'
  expect(isSyncConflictOpen()).toBe(false)
})
