/*
 * Runs the opener of 3D projects against a fake phone, made of a session and a sync store held in
 * memory. `openOn` builds both from a `Phone`, opens one room and returns the project's id or the
 * error's text, together with the requests that were sent. The table of refusals changes one
 * condition at a time and compares the text; the last test checks the request itself.
 */
import { expect, test } from 'vitest'
import type { SyncPassResult, SyncStatus } from '../../data/sync/types.ts'
import { createRoomProjectOpener } from './open-project.ts'

const SYNCED: SyncStatus = {
  state: 'synced',
  serverRevision: 7,
  detail: '',
  attachments: { photos: 5, uploaded: 5, failed: 0, localOnly: 0, audio: 0 },
}

/**
 * An omitted field stands for a phone on which opening succeeds, so a case names only what
 * differs. In `before` and `after`, null is a value of its own: the store has no status for the
 * estimate.
 */
interface Phone {
  isSignedIn?: boolean
  before?: SyncStatus | null
  after?: SyncStatus | null
  pass?: SyncPassResult
  features?: Record<string, unknown>
  answer?: { ok: boolean; status: number; data: Record<string, unknown> }
  /** How many times the measurement is still the saved one when somebody asks; then it has changed. */
  unchanged?: number
}

/** Answers the project's id or the refusal, and what went to the service. */
async function openOn(phone: Phone) {
  const sent: unknown[] = []
  // The single element is what `statusFor` answers: `before` until the forced pass, which puts
  // `after` in its place. The comparison with undefined lets a null through, where `??` would turn
  // it into `SYNCED`.
  const statuses = [phone.before === undefined ? SYNCED : phone.before]
  const open = createRoomProjectOpener({
    networkSession: {
      profile: phone.isSignedIn === false ? null : ({} as never),
      features: phone.features ?? { threeDMeasuredRevision: 1 },
      send: async (path, options) => {
        sent.push([path, JSON.parse(options?.body ?? '')])
        return phone.answer ?? { ok: true, status: 200, data: { project: { id: 'p1' } } }
      },
    },
    sync: {
      statusFor: async () => statuses[0] ?? null,
      check: async (isForced) => {
        // A failed expectation rejects the pass, so its message becomes `answer` and the
        // comparison in the test fails.
        expect(isForced).toBe(true)
        statuses[0] = phone.after === undefined ? SYNCED : phone.after
        return phone.pass ?? { kind: 'ok', message: '' }
      },
    },
  })
  // The opener asks twice, after the pass and after the service's answer. With 2 both are true;
  // with 1 the second is false; with 0 the first already is.
  let timesUnchanged = phone.unchanged ?? 2
  const request = { estimateId: 'e1', roomId: 'r1', unchanged: () => timesUnchanged-- > 0 }
  const answer = await open(request).then(
    ({ id }) => id,
    (error: Error) => error.message,
  )
  return { answer, sent }
}

/**
 * The total stays at 5, so `photos(4, 0)` leaves one photo that is neither uploaded nor failed.
 */
const photos = (uploaded: number, failed: number, refusal?: string): SyncStatus => ({
  ...SYNCED,
  attachments: { ...SYNCED.attachments, uploaded, failed, refusal },
})

const incompleteIn = (estimateId: string): SyncPassResult => ({
  kind: 'partial',
  message: 'Сервер прислал смету не полностью.',
  incomplete: [estimateId],
})

/**
 * Sentences may be fragments, as they are looked up with `toContain`.
 */
const refusals: [why: string, phone: Phone, sentence: string][] = [
  ['nobody signed in', { isSignedIn: false }, 'Войдите сотрудником перед открытием 3D.'],
  ['never sent', { before: { ...SYNCED, state: 'local' } }, 'Смета только на телефоне. Сначала'],
  ['offline', { pass: { kind: 'offline', message: 'Нет сети.' } }, 'Нет сети.'],
  ['the estimate not whole', { pass: incompleteIn('e1') }, 'Сервер прислал смету не полностью.'],
  ['no reason given', { pass: { kind: 'partial', message: '' } }, 'Нет подтверждения сервера.'],
  ['an older service', { features: { threeDMeasuredRevision: 2 } }, 'Сервер ещё не обновлён'],
  ['typed during the pass', { unchanged: 0 }, 'Замер изменился во время отправки.'],
  ['unknown to the store', { after: null }, 'Смета ещё не синхронизирована'],
  ['a conflict', { after: { ...SYNCED, state: 'conflict', detail: 'Конфликт.' } }, 'Конфликт.'],
  ['a photo on its way', { after: photos(4, 0) }, 'Дождитесь отправки и получения фото'],
  [
    'a photo that failed',
    { after: photos(4, 1, 'Не больше 8 фото.') },
    'Дождитесь отправки и получения фото помещения. Не больше 8 фото.',
  ],
  [
    'a photo that failed last',
    {
      after: { ...photos(4, 1, 'Не больше 8 фото.'), state: 'error', detail: 'Не больше 8 фото.' },
    },
    'Дождитесь отправки и получения фото помещения. Не больше 8 фото.',
  ],
  [
    'a refusal',
    { answer: { ok: false, status: 409, data: {} } },
    'Не удалось открыть 3D (HTTP 409).',
  ],
  ['typed during the request', { unchanged: 1 }, 'Замер изменился. Сохраните его'],
]
for (const [why, phone, sentence] of refusals)
  test(`no 3D project: ${why}`, async () => {
    const { answer } = await openOn(phone)
    expect(answer).toContain(sentence)
  })

test('the service is asked for the room at the revision that it has', async () => {
  const body = { estimateId: 'e1', roomId: 'r1', expectedEstimateRevision: 7 }
  // Another estimate that does not come whole, maybe for days, keeps no room of this one from opening.
  for (const phone of [{}, { pass: incompleteIn('e2') }])
    expect(await openOn(phone)).toEqual({
      answer: 'p1',
      sent: [['/api/admin/three-d-projects/from-estimate', body]],
    })
})
