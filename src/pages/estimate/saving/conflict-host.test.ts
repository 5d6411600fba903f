/*
 * Drives the conflict panel's host with a stubbed page and data source, and reads the outcome from
 * the shared `state`. Mounting a panel ties the conflict to one estimate id. The second test
 * catches the `beforeResolve` that the host hands over and calls it as a choice would, with `true`
 * expected unless something is typed while it saves.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { leaveAsFound } from '../../../../tests/state-as-found.ts'
import { emptyDraft } from '../facts.ts'
import { operations } from '../operations.ts'
import { openDraft, type PageDataSource, state } from '../state.ts'
import { isSyncConflictOpen, refreshConflictPanel } from './conflict-host.ts'
import { saveNow, scheduleSave } from './saving.ts'

leaveAsFound(state)
afterEach(() => void vi.unstubAllGlobals())

test('the conflict of one estimate is not that of the next', async () => {
  vi.stubGlobal('document', { getElementById: () => ({}) })
  const mountConflictPanel: PageDataSource['mountConflictPanel'] = async () => ({}) as HTMLElement
  Object.assign(state, { id: 'quarrelled', dataSource: { mountConflictPanel } })
  await refreshConflictPanel()
  expect(isSyncConflictOpen()).toBe(true)
  // Nothing is mounted or removed here: the answer changes just because `state.id` no longer
  // equals the id kept at mounting.
  state.id = 'peaceful'
  expect(isSyncConflictOpen()).toBe(false)
})

test.each([
  { what: 'is carried out', typedBefore: [], typed: [] },
  {
    what: 'is carried out with what was typed during a running save',
    typedBefore: ['Дом у озера'],
    typed: [],
  },
  {
    what: 'waits for another press where somebody has typed on',
    typedBefore: [],
    typed: ['Дом у реки'],
  },
])('a choice that stores the last input first $what', async ({ typedBefore, typed }) => {
  const element = { querySelectorAll: () => [] }
  const page = { hidden: true, getElementById: () => element, querySelector: () => null }
  vi.stubGlobal('document', page)
  Object.assign(operations, { upsertCurrentEstimateOption() {}, followStoredEstimate() {} })
  const type = (name: string) => {
    openDraft().customer.name = name
    scheduleSave()
  }
  let beforeResolve: (() => Promise<boolean>) | undefined
  const dataSource: Partial<PageDataSource> = {
    kind: 'local',
    persistent: true,
    async mountConflictPanel(panel) {
      beforeResolve = panel.beforeResolve
      return {} as HTMLElement
    },
    async saveEstimate({ draft }) {
      await new Promise((resolve) => setTimeout(resolve))
      // `splice` empties the list, so a second save types nothing more and the input can come to
      // rest.
      typed.splice(0).forEach(type)
      return { ok: true, status: 200, data: { estimate: { ...draft, id: 'e1', revision: 2 } } }
    },
  }
  // Taken before any save runs, because `splice` would make every row look untyped by the time of
  // the check.
  const isExpected = typed.length === 0
  Object.assign(state, { id: 'e1', revision: 1, dataSource, draft: emptyDraft() })
  await refreshConflictPanel()
  type('Дом')
  // Not awaited: this save has no answer yet when «Дом у озера» is typed, so the choice meets
  // newer input.
  if (typedBefore.length > 0) void saveNow()
  typedBefore.forEach(type)
  expect(await beforeResolve?.()).toBe(isExpected)
})
