/*
 * Pins down what `requestService` makes of good, foreign, slow and missing answers, and how
 * `fateOf` sorts the outcome. Each request meets a stubbed `fetch`, and the tests about waiting
 * also run on a fake clock. Failures are expected as resolved answers with `ok: false`, never as
 * rejections.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fateOf, isServiceStatus, requestService } from './service-request.ts'

// Without this, a fake clock or a stubbed `fetch` would leak into the next test.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Status 0 stands for no answer at all, even where the connection did deliver a 200.
 */
const NO_ANSWER = { ok: false, status: 0, data: {} }

/** Silent for ever, as a connection that has died unnoticed. */
const silentService = (_address: string, { signal }: RequestInit) =>
  new Promise<Response>((_resolve, reject) => {
    // Rejects on abort as the real `fetch` does; otherwise the promise would never settle.
    signal?.addEventListener('abort', () => reject(signal.reason))
  })

test('the sign-in page of a guest network is no answer of the service', async () => {
  vi.stubGlobal('fetch', async () => new Response('<h1>Wi-Fi</h1>'))
  expect(await requestService('/api/module-session')).toEqual(NO_ANSWER)
})

const successes: [body: string | null, says: string, isEnough: boolean][] = [
  [null, 'no body', true],
  ['OK', 'one word', true],
  ['"ok"', 'one word of JSON', true],
  ['<h1>Wi-Fi</h1>', "a guest network's page", false],
]
test.each(successes)(
  '%s: %s is enough where nothing but the success counts: %s',
  async (body, _, isEnough) => {
    // A `Response` with status 204 must not have a body, so only the null row gets it.
    vi.stubGlobal('fetch', async () => new Response(body, { status: body === null ? 204 : 200 }))
    const { ok, data } = await requestService('/api/module-logout', { needsNoWords: true })
    expect([ok, data]).toEqual([isEnough, {}])
    // The same four bodies count as no answer once the caller needs words.
    expect(await requestService('/api/estimates/1/releases')).toEqual(NO_ANSWER)
  },
)

test('where no words are needed, a refusal without them is not taken for a gateway page', async () => {
  // Answers two things: whether the number is taken as the service's own, and whether the request
  // counts as refused.
  const isRefusal = async (body: string, needsNoWords: boolean) => {
    vi.stubGlobal('fetch', async () => new Response(body, { status: 410 }))
    const answer = await requestService('/api/company/invitations/accept', { needsNoWords })
    return [isServiceStatus(answer, 410), fateOf(answer) === 'refused']
  }
  // An empty body is a refusal only for a caller who needs no words; a page of HTML isn't one even
  // then.
  expect(await isRefusal('', true)).toEqual([true, true])
  expect(await isRefusal('', false)).toEqual([false, false])
  expect(await isRefusal('<h1>Wi-Fi</h1>', true)).toEqual([false, false])
})

test('a silent connection ends by itself, later for a longer body', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', silentService)
  const ended: string[] = []
  // Both start at the same moment and aren't awaited, since nothing ends until the clock is moved.
  // The short one has to give up within 20.1 s, the long one after that but within 30.1 s.
  for (const [name, length] of [['short', 0] as const, ['long', 320_000] as const])
    void requestService('/api/x', { method: 'POST', body: { text: 'x'.repeat(length) } }).then(
      (answer) => ended.push(`${name} ${answer.status}`),
    )
  await vi.advanceTimersByTimeAsync(20_100)
  expect(ended).toEqual(['short 0'])
  await vi.advanceTimersByTimeAsync(10_000)
  expect(ended).toEqual(['short 0', 'long 0'])
})

/** Sends a piece every 15 s, and ends only when all of them are there. */
const slowService = (pieces: string[], isWhole: boolean) => {
  // The response is handed out at once and its body follows piece by piece, so the headers arrive
  // long before the end.
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>()
  const writer = writable.getWriter()
  const send = async (piece: string, index: number) => {
    await writer.write(new TextEncoder().encode(piece))
    // When the answer isn't whole the stream stays open after its last piece: the line is silent,
    // not closed.
    if (isWhole && index === pieces.length - 1) await writer.close()
  }
  for (const [index, piece] of pieces.entries())
    setTimeout(() => void send(piece, index), index * 15_000)
  return async (_address: string, { signal }: RequestInit) => {
    // A stream of our own knows nothing of the request's signal, so the abort is passed on by hand
    // to make the reading fail.
    signal?.addEventListener('abort', () => void writer.abort(signal.reason))
    return new Response(readable)
  }
}

test('an answer that goes on arriving is waited for, until the line falls silent', async () => {
  vi.useFakeTimers()
  const ended: string[] = []
  for (const isWhole of [true, false]) {
    // The second pass replaces the stub, so this works only while `requestService` calls `fetch`
    // before it first waits.
    vi.stubGlobal('fetch', slowService(isWhole ? ['{', '"a":', '1', '}'] : ['{', '"a"'], isWhole))
    void requestService('/api/x').then(({ status }) => ended.push(`${isWhole} ${status}`))
  }
  // The broken answer sends its last piece at 15 s and is given up after 20 s of silence, at 35 s.
  // The whole one sends at 0, 15, 30 and 45 s: it takes longer than 20 s in all, but no gap does,
  // so it ends with 200.
  await vi.advanceTimersByTimeAsync(34_900)
  expect(ended).toEqual([])
  await vi.advanceTimersByTimeAsync(200)
  expect(ended).toEqual(['false 0'])
  await vi.advanceTimersByTimeAsync(10_000)
  expect(ended).toEqual(['false 0', 'true 200'])
})

test('who asked can end the request', async () => {
  vi.stubGlobal('fetch', silentService)
  const asker = new AbortController()
  const answer = requestService('/api/x', { signal: asker.signal })
  asker.abort()
  expect(await answer).toEqual(NO_ANSWER)
})

/**
 * Every row of `fates` has to place each of these numbers exactly once, or the comparison fails.
 */
const STATUSES = [0, 400, 401, 403, 404, 408, 409, 413, 429, 500, 501, 502, 504, 520, 524]

/**
 * A gateway's 401, 403 or 404 only delays the request, as the service itself hasn't spoken. On a
 * repetition 401, 403 and 429 leave open whether the first try was carried out. At the fifth try
 * all that would be unanswered becomes stuck, while clear refusals stay refusals.
 */
const fates: [what: string, answer: object, tries: number, fates: Record<string, number[]>][] = [
  [
    'a first try',
    {},
    1,
    {
      refused: [400, 401, 403, 404, 409, 413],
      delayed: [429],
      unanswered: [0, 408, 501, 502, 504, 520, 524],
      stuck: [500],
    },
  ],
  [
    "a gateway's page",
    { isForeign: true },
    1,
    {
      refused: [400, 409, 413],
      delayed: [401, 403, 404, 429],
      unanswered: [0, 408, 501, 502, 504, 520, 524],
      stuck: [500],
    },
  ],
  [
    'a repetition, which tells nothing of the first try,',
    {},
    2,
    {
      refused: [400, 404, 409, 413],
      unanswered: [0, 401, 403, 408, 429, 501, 502, 504, 520, 524],
      stuck: [500],
    },
  ],
  [
    'the fifth try',
    {},
    5,
    {
      refused: [400, 404, 409, 413],
      stuck: [0, 401, 403, 408, 429, 500, 501, 502, 504, 520, 524],
    },
  ],
]
for (const [what, answer, tries, expected] of fates)
  test(`the number of ${what} tells what became of the request`, () => {
    const fateAt = (status: number) => fateOf({ ...answer, ok: false, status }, tries)
    const found = STATUSES.map((status) => [status, fateAt(status)] as const)
    // Turns the table round, from numbers listed under a fate to one pair for each number.
    const wanted = Object.entries(expected).flatMap(([fate, statuses]) =>
      statuses.map((status) => [status, fate] as const),
    )
    expect(new Map(found)).toEqual(new Map(wanted))
  })

test("a gateway's page keeps its number, and says nothing else", async () => {
  vi.stubGlobal('fetch', async () => new Response('<h1>Not found</h1>', { status: 404 }))
  const answer = await requestService('/api/x')
  expect(answer).toEqual({ ok: false, status: 404, data: {}, isForeign: true })
  // The number alone would match; `isForeign` is what rules it out, so a 404 from a gateway isn't
  // read as a missing record.
  expect(isServiceStatus(answer, 404)).toBe(false)
  expect(isServiceStatus({ status: 404 }, 404)).toBe(true)
})

test('an error that is no text is no reason to show', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ error: { code: 7 } }, { status: 400 }))
  // The body is still JSON, so the answer keeps its status and isn't marked as foreign; only the
  // unusable `error` is dropped.
  expect(await requestService('/api/x')).toEqual({ ok: false, status: 400, data: {} })
})
