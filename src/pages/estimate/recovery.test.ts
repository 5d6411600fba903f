/*
 * Checks which storage key a safety copy gets, what counts as a usable copy and when leaving the
 * page writes one. A Map takes the place of localStorage, so the tests can read the keys and texts
 * directly. The editor state is one shared object: it is set to module demo and estimate e1 before
 * each test and put back afterwards. The tests about leaving also replace document and window with
 * bare event targets and fire the page events themselves.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { emptyDraft } from './facts.ts'
import {
  guardUnsavedInput,
  isDraftMeaningful,
  readLocalDraft,
  writeLastEstimateId,
  writeLocalDraft,
} from './recovery.ts'
import { state } from './state.ts'

const copies = new Map<string, string>()
/**
 * A shallow copy taken before the first test changes anything; afterEach assigns it back.
 */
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
  // Without an id the key ends in "new", so for user 12 the second copy goes to
  // estimate-draft:user:12:demo:new.
  state.id = null
  writeLocalDraft()
  expect([...copies.keys()]).toEqual([
    `estimate-draft:${scope}demo:e1`,
    `estimate-draft:${scope}demo:new`,
  ])
})

test('whatever a client dictated is worth keeping, an untouched estimate is not', () => {
  const { customer } = emptyDraft()
  // Texts are trimmed first, so a lone space counts as empty.
  expect(isDraftMeaningful({ ...emptyDraft(), notes: ' ' })).toBe(false)
  expect(isDraftMeaningful({ ...emptyDraft(), customer: { ...customer, phone: '+7' } })).toBe(true)
  expect(isDraftMeaningful({ ...emptyDraft(), notes: 'Домофон 12' })).toBe(true)
})

test('a damaged copy counts as absent and stays where it is', () => {
  Object.assign(state, { dataSource: { kind: 'web' } })
  // Three kinds of damage: text cut off so that parsing throws, valid JSON without a draft, and a
  // draft whose room is a number.
  for (const text of ['{"draft":', 'null', '{"draft":{"customer":{"name":"Анна"},"rooms":[1]}}']) {
    copies.set('estimate-draft:demo:e1', text)
    expect(readLocalDraft('e1')).toBeNull()
    expect(copies.get('estimate-draft:demo:e1')).toBe(text)
  }
})

test('closed storage disturbs nobody', () => {
  Object.assign(state, { dataSource: { kind: 'web' } })
  // Calling a method on undefined throws; the catch around every storage access turns that into
  // null.
  vi.stubGlobal('localStorage', undefined)
  writeLocalDraft()
  writeLastEstimateId('e1')
  expect(readLocalDraft('e1')).toBeNull()
})

test('unsaved input has its copy when the page goes, though another tab has removed it', () => {
  Object.assign(state, { dataSource: { kind: 'web' } })
  // The visibilitychange listener acts only while hidden is true.
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: true }))
  vi.stubGlobal('window', new EventTarget())
  guardUnsavedInput()
  const leavings: [EventTarget, string][] = [
    [document, 'visibilitychange'],
    [window, 'pagehide'],
    [window, 'beforeunload'],
  ]
  for (const [target, type] of leavings)
    for (const hasUnsaved of [true, false]) {
      state.hasUnsaved = hasUnsaved
      // Stands for the other tab's removal: a copy found afterwards can only come from the event.
      copies.clear()
      target.dispatchEvent(new Event(type))
      expect(copies.size, `${type}, unsaved: ${hasUnsaved}`).toBe(hasUnsaved ? 1 : 0)
    }
})

test('what only counts once its field is left is in the copy too', () => {
  Object.assign(state, { dataSource: { kind: 'web' }, hasUnsaved: false })
  // Leaving the field is what marks the input as unsaved. The flag starts false, so a copy appears
  // only if the blur comes before the flag is read.
  const heightField = { blur: () => void Object.assign(state, { hasUnsaved: true }), focus() {} }
  vi.stubGlobal('document', Object.assign(new EventTarget(), { activeElement: heightField }))
  vi.stubGlobal('window', new EventTarget())
  guardUnsavedInput()
  window.dispatchEvent(new Event('pagehide'))
  expect(copies.size).toBe(1)
})
