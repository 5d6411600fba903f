// A service that says no more than it has to: it leaves out what is empty, and the id of an estimate that the question
// has named.

import { type Fields, isPlainRecord } from '../src/core/unknown-values.ts'

const isEmpty = (value: unknown) =>
  value === null || value === '' || (Array.isArray(value) && value.length === 0)

export const withoutEmpty = (record: object): Fields =>
  JSON.parse(JSON.stringify(record, (_name, value) => (isEmpty(value) ? undefined : value)))

export async function tersely(response: Response, { method }: { method?: string | undefined }) {
  const answer = withoutEmpty(await response.json())
  const { estimate } = answer
  // A new estimate keeps its id: no question has named it yet.
  const isNew = isPlainRecord(estimate) && method === 'POST' && estimate.revision === 1
  if (isPlainRecord(estimate) && !isNew) delete estimate.id
  return Response.json(answer, response)
}
