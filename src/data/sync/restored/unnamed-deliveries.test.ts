/*
 * Keeps marks of confirmed deliveries in an in-memory database and checks the order they are read
 * back in, the start time that outlasts single deliveries, and the amount written per delivery.
 * `send` fixes the answer time, and each test begins with a newly migrated schema.
 */
import { beforeEach, expect, test } from 'vitest'
import { memoryDatabase } from '../../../../platform/phone-shell/sqlite.ts'
import { selectRows } from '../../phone-store/rows.ts'
import { migrateSchema } from '../../phone-store/schema.ts'
import type { DatabaseAdapter } from '../../phone-store/types.ts'
import { forgetSent, rememberSent, unnamedSent } from './unnamed-deliveries.ts'

let db: DatabaseAdapter

beforeEach(async () => {
  db = await memoryDatabase()
  await migrateSchema(db)
})

const send = (opId: string, heardMs: number) =>
  rememberSent(db, { opId, isRepeated: false }, () => heardMs)

test('deliveries are awaited in the order of their answers, since the earliest', async () => {
  for (const opId of ['d', 'c']) await send(opId, 50)
  await send('b', 60)
  // 40 is below the stored 50, so the start moves back to it, while row order still puts `a` last.
  await send('a', 40) // with the clock set back
  for (const [named, left] of [
    ['of somebody else', 'dcba'],
    ['d', 'cba'],
    ['b', 'ca'],
    ['c', 'a'],
  ] as const) {
    await forgetSent(db, named)
    const unnamed = await unnamedSent(db)
    expect([unnamed.deliveries.map(({ opId }) => opId).join(''), unnamed.sinceMs]).toEqual([
      left,
      40,
    ])
  }
  // Once no delivery mark is left, the start mark goes too.
  await forgetSent(db, 'a')
  expect(await selectRows(db, 'SELECT key FROM meta')).toEqual([{ key: 'schema_version' }])
})

test('a delivery costs the same, however many the feed has yet to name', async () => {
  const { run } = db
  let written = 0
  db.run = (sql, parameters = []) => {
    written += parameters.join('').length
    return run(sql, parameters)
  }
  const costs: number[] = []
  for (let number = 10; number < 40; number += 1) {
    written = 0
    await send(`op-${number}`, 1_000 + number)
    costs.push(written)
  }
  // The first delivery also writes the start mark, so it is left out; ids and times of constant
  // length make the others comparable.
  expect(new Set(costs.slice(1)).size).toBe(1)
})
