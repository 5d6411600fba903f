// Saves one of the company's records from its form, however the connection behaves. A save whose answer was
// lost is no change by others: what has been typed since goes out over it.

import { contentText } from '../data/data-source/fingerprint.ts'
import { opId } from '../data/ids.ts'
import { type Fate, fateOf } from '../data/service-request.ts'
import { type CompanyScreenOptions, RequestFailure } from './company-common.ts'
import { messageOf } from './failures.ts'

type Method = 'PUT' | 'DELETE'

export interface SentRecord<Body> {
  method: Method
  body: Body
}

interface RecordSaverOptions<Stored, Body> {
  path: string
  request: CompanyScreenOptions['request']
  /** Whether the record stands as it was sent. */
  says(stored: Stored, sent: SentRecord<Body>): boolean
  /** False: the record may look as it was sent, though something else was stored. */
  isProvable(sent: SentRecord<Body>): boolean
  /** The body with the revision of the stored record, so that it may replace that record. */
  over(stored: Stored, body: Body): Body
  notSaved: string
}

interface Write<Body> extends SentRecord<Body> {
  key: string
  tries: number
  fate?: Fate
  status?: number
  refusal?: Error
}

/** Answers the function that saves; it rejects with the sentence to show. */
export function createRecordSaver<Stored extends object, Body extends object>({
  path,
  request,
  says,
  isProvable,
  over,
  notSaved,
}: RecordSaverOptions<Stored, Body>): (method: Method, body: Body) => Promise<Stored> {
  /** The save that may have been stored, though no answer has told so. */
  let lost: Write<Body> | null = null

  async function send(write: Write<Body>): Promise<Stored> {
    const { method, body, key } = write
    try {
      return await request<Stored>(path, { method, body, headers: { 'Idempotency-Key': key } })
    } catch (error) {
      const answer = error instanceof RequestFailure ? error.answer : null
      write.tries += 1
      write.status = answer?.status ?? 0
      write.fate = fateOf(answer ?? { status: 0 }, write.tries)
      write.refusal = new Error(answer ? answer.data.error || notSaved : messageOf(error))
      throw write.refusal
    }
  }

  /** What the lost save has become; null: it was never stored. */
  async function settle(write: Write<Body>): Promise<Stored | null> {
    if (write.fate === 'unanswered') {
      try {
        return await send(write)
      } catch (error) {
        if (write.fate === 'unanswered') throw error
        if (write.fate === 'refused' && write.status !== 409) return null
      }
    }
    const stored = await request<Stored>(path)
    if (says(stored, write)) return stored
    if (write.status !== 409) return null
    lost = null // Others have changed the record: the next save is refused for that alone.
    throw write.refusal
  }

  return async (method, body) => {
    const before = lost
    const stored = before && (await settle(before))
    lost = null
    if (stored && isSame([before?.method, before?.body], [method, body])) return stored
    const write: Write<Body> = {
      method,
      // A form may go on changing its record in place.
      body: structuredClone(stored ? over(stored, body) : body),
      key: opId(),
      tries: 0,
    }
    try {
      return await send(write)
    } catch (error) {
      // A browser repeats by itself a save that broke off, and the first of the two may have been stored.
      const mayBeStored = write.status === 409 && isProvable(write)
      if (mayBeStored || write.fate === 'unanswered' || write.fate === 'stuck') lost = write
      const saved = mayBeStored && (await settle(write))
      if (!saved) throw error
      lost = null
      return saved
    }
  }
}

export const isSame = (one: unknown, other: unknown) => contentText(one) === contentText(other)
