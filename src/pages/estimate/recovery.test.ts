import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { emptyDraft } from './facts.ts'
import { readLocalDraft, writeLastEstimateId, writeLocalDraft } from './recovery.ts'
import { state } from './state.ts'

const copies = new Map<string, string>()
const startingState = { ...state }

beforeEach(() => {
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => copies.get(key) ?? null,
    setItem: (key: string, text: string) => copies.set(key, text),
  })
  Object.assign(state, { moduleKey: 'demo', draft: emptyDraft(), id: 'e1' })
})

afterEach(() => {
  copies.clear()
  vi.unstubAllGlobals()
  Object.assign(state, startingState)
})

const anna = { id: 12, displayName: 'Анна', role: 'estimator' }

test.each([
  { who: 'an employee on the web', source: { kind: 'web' }, user: anna, scope: 'user:12:' },
  { who: 'nobody on the web', source: { kind: 'web' }, user: null, scope: '' },
  {
    who: 'an account on the phone',
    source: { kind: 'local', scopeKey: 'a7' },
    user: null,
    scope: 'a7:',
  },
  {
    who: 'a phone without an account',
    source: { kind: 'local', scopeKey: 'legacy' },
    user: null,
    scope: '',
  },
])('copies of $who never meet those of others', ({ source, user, scope }) => {
  Object.assign(state, { dataSource: source, companyUser: user })
  writeLocalDraft()
  state.id = null
  writeLocalDraft()
  expect([...copies.keys()]).toEqual([
    `estimate-draft:${scope}demo:e1`,
    `estimate-draft:${scope}demo:new`,
  ])
})

test('a damaged copy counts as absent and stays where it is', () => {
  Object.assign(state, { dataSource: { kind: 'web' } })
  for (const text of ['{"draft":', 'null', '{"draft":{"customer":{"name":"Анна"},"rooms":[1]}}']) {
    copies.set('estimate-draft:demo:e1', text)
    expect(readLocalDraft('e1')).toBeNull()
    expect(copies.get('estimate-draft:demo:e1')).toBe(text)
  }
})

test('closed storage disturbs nobody', () => {
  Object.assign(state, { dataSource: { kind: 'web' } })
  vi.stubGlobal('localStorage', undefined)
  writeLocalDraft()
  writeLastEstimateId('e1')
  expect(readLocalDraft('e1')).toBeNull()
})
