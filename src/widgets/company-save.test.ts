/*
 * Runs the real saver against a service in memory that holds one record and can lose its answers.
 * A test queues a loss, saves names through the form and compares what is rejected, returned and
 * stored. The form sends revision 1 every time, so a later save gets through only if the saver has
 * learned the stored revision itself.
 */
import { expect, test } from 'vitest'
import type { ServiceRequest } from '../data/service-request.ts'
import { type CompanyScreenOptions, RequestFailure } from './company-common.ts'
import { createRecordSaver } from './company-save.ts'

interface StoredName {
  revision: number
  name: string
}

const NOT_SAVED = 'Не удалось сохранить. Попробуйте ещё раз.'

/** A service with one record, and a line that loses answers: before or after it has stored them. */
function openForm({ knowsRepeats = false, isProvable = true }) {
  let record: StoredName = { revision: 1, name: 'Было' }
  const answers = new Map<string, StoredName>()
  // One entry is used up by each saving request; reads are never lost.
  const losses: ('before' | 'after' | 'with 500 after' | 'and repeated')[] = []
  const fail = (status: number, error?: string) => {
    // The saver must not show this message: without an error in data it falls back to NOT_SAVED.
    throw new RequestFailure({ status, data: error ? { error } : {} }, 'Не удалось открыть.')
  }
  const request = async (_path: string, options: ServiceRequest = {}) => {
    if (!options.method) return record
    const body = options.body as StoredName
    const key = options.headers?.['Idempotency-Key'] ?? ''
    const loss = losses.shift()
    if (loss === 'before') fail(0)
    // A known key gets its first answer again, with no check of the revision.
    const known = knowsRepeats && answers.get(key)
    if (!known) {
      if (body.revision !== record.revision) fail(409, 'Изменено в другом окне.')
      record = { revision: record.revision + 1, name: body.name }
      answers.set(key, record)
    }
    // The record is stored by now, yet the answer is a refusal, as for the second of two equal
    // requests.
    if (loss === 'and repeated') fail(409, 'Изменено в другом окне.')
    if (loss) fail(loss === 'after' ? 0 : 500)
    return known || record
  }
  const save = createRecordSaver<StoredName, StoredName>({
    path: '/record',
    request: request as CompanyScreenOptions['request'],
    // Only names are compared, since storing has raised the revision.
    says: (stored, { body }) => stored.name === body.name,
    isProvable: () => isProvable,
    over: ({ revision }, body) => ({ ...body, revision }),
    notSaved: NOT_SAVED,
  })
  return {
    losses,
    type: (name: string) => save('PUT', { revision: 1, name }),
    stored: () => record,
    change: (name: string) => {
      record = { revision: record.revision + 1, name }
    },
  }
}

for (const knowsRepeats of [true, false])
  for (const loss of ['before', 'after', 'with 500 after'] as const)
    test(`a save lost ${loss} it was stored is nobody else's, where repeats are ${knowsRepeats ? 'known' : 'new requests'}`, async () => {
      const form = openForm({ knowsRepeats })
      form.losses.push(loss)
      await expect(form.type('Первое')).rejects.toThrow(NOT_SAVED)
      // Revision 3 proves that both were stored: the first name made 2, the second 3.
      expect(await form.type('Второе')).toEqual({ revision: 3, name: 'Второе' })
    })

test('what is sent again as it was is stored once, also where the record can’t prove it', async () => {
  const form = openForm({ isProvable: false })
  form.losses.push('after')
  await expect(form.type('Первое')).rejects.toThrow(NOT_SAVED)
  // Still revision 2: the repeat goes out under its old key and is answered from answers.
  expect(await form.type('Первое')).toEqual({ revision: 2, name: 'Первое' })
})

test('a save that the browser has repeated by itself is stored, though the second one is refused', async () => {
  const form = openForm({ knowsRepeats: false })
  form.losses.push('and repeated')
  expect(await form.type('Первое')).toEqual({ revision: 2, name: 'Первое' })
})

test('what others have changed since is still refused', async () => {
  const form = openForm({ knowsRepeats: false })
  form.losses.push('after')
  await expect(form.type('Первое')).rejects.toThrow(NOT_SAVED)
  form.change('Чужое')
  // The first name meets the lost save, the second goes out with nothing lost; both must be
  // refused.
  for (const name of ['Второе', 'Третье'])
    await expect(form.type(name)).rejects.toThrow('Изменено в другом окне.')
  expect(form.stored().name).toBe('Чужое')
})
