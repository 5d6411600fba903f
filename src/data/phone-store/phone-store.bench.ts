// A thousand orders on one phone, the engine of the tests behind the store.

import { expect, test } from 'vitest'
import { draftWith, openTestStore } from '../../../tests/phone-store.ts'

/**
 * Each order holds 60 lines, so the store carries 60,000 of them before anything is timed.
 */
const ORDERS = 1_000

/** Five rooms with twelve lines each, as a flat has them. */
function usualDraft() {
  const draft = draftWith()
  const [room] = draft.rooms
  const [item] = room?.items ?? []
  if (!room || !item) throw new Error('The draft has no line')
  const items = Array.from({ length: 12 }, (_, index) => ({ ...item, id: `line-${index}` }))
  const rooms = Array.from({ length: 5 }, (_, index) => ({ ...room, id: `room-${index}`, items }))
  return { ...draft, rooms }
}

/**
 * The aim is only printed; the test fails at ten times that time. With an aim of 20 ms a run of
 * 150 ms passes and one of 200 ms does not.
 */
async function measure(what: string, aimMs: number, work: () => Promise<unknown>) {
  const start = performance.now()
  await work()
  const ms = performance.now() - start
  console.log(`bench: ${what}: ${ms.toFixed(1)} ms (aim: ${aimMs} ms)`)
  expect(ms).toBeLessThan(aimMs * 10)
}

test('a thousand orders', async () => {
  const { db, save } = await openTestStore()
  const draft = usualDraft()
  for (let index = 0; index < ORDERS; index += 1) await save(draft)

  let next = await openTestStore({ db })
  // Reads the variable next at each call, so after the reassignment below it lists from the newly
  // opened store.
  const list = () => next.store.listEstimates('m')
  await measure('opening a store of 1,000 orders and listing them', 300, async () => {
    // The order list of a new store knows no documents yet, so this one reads all 1,000, in ten
    // queries of 100.
    next = await openTestStore({ db })
    await list()
  })
  await measure('an order list with nothing new', 20, list)
  const id = (await list()).data.estimates?.[0]?.id ?? ''
  await measure('saving one of them', 10, () => next.save(draft, id))
  // Only the saved order has a new revision, so one document is read.
  await measure('the order list after a save', 20, list)
})
