/*
 * Runs the chain on an in-memory database and checks which rows survive when tasks fail. openChain
 * gives each test a database of its own; wrap can alter the adapter that the chain gets, while
 * write and notes keep to the plain one and so show what the connection holds.
 */
import { expect, test } from 'vitest'
import { memoryDatabase } from '../../../platform/phone-shell/sqlite.ts'
import { createStoreChain } from './chain.ts'
import { selectRows } from './rows.ts'
import type { DatabaseAdapter } from './types.ts'

async function openChain(wrap = (db: DatabaseAdapter) => db, onRollback?: () => void) {
  const db = await memoryDatabase()
  await db.execute('CREATE TABLE notes (text TEXT) STRICT;')
  const chain = createStoreChain(wrap(db), onRollback)
  const write = (text: string) => db.run('INSERT INTO notes VALUES (?)', [text])
  const notes = async () =>
    (await selectRows<{ text: string }>(db, 'SELECT text FROM notes')).map(({ text }) => text)
  return { ...chain, write, notes }
}

test('transactions asked for at once run one after another, and a failed one leaves nothing', async () => {
  const { transaction, exclusive, write, notes } = await openChain()
  const first = transaction(async () => {
    await write('first')
    await new Promise(setImmediate) // The other tasks are asked for meanwhile.
    return 'done'
  })
  const failed = transaction(async () => {
    await write('lost')
    throw new Error('полный диск')
  })
  const last = exclusive(() => write('last'))
  await expect(failed).rejects.toThrow('полный диск')
  expect(await first).toBe('done')
  await last
  expect(await notes()).toEqual(['first', 'last'])
})

test('after a rollback that failed, later saves are stored and nobody goes on with what was undone', async () => {
  let failures = 1
  let seen: string[] = []
  const { transaction, write, notes } = await openChain(
    (db) => ({
      ...db,
      execute: async (script) => {
        // Only the first ROLLBACK throws, as failures goes from 1 to 0. The transaction stays
        // open, so the next save has to roll back a second time before it can begin.
        if (script === 'ROLLBACK;' && failures-- > 0) throw new Error('соединение занято')
        return db.execute(script)
      },
    }),
    () => {
      seen = []
    },
  )
  const failed = transaction(async () => {
    await write('lost')
    throw new Error('сбой')
  })
  await expect(failed).rejects.toThrow('сбой')
  // The undone row is still visible on this connection, because its rollback failed. The second
  // rollback must therefore call onRollback again, or seen would keep 'lost'.
  seen = await notes()
  await transaction(() => write('kept'))
  expect(seen).toEqual([])
  expect(await notes()).toEqual(['kept'])
})
