// The one queue through which every write of a database passes, so that two transactions never meet
// on its single connection. It is not re-entrant: a task that waits for another task of the same
// queue would wait for ever.

import { createTurns, type InTurn } from '../../core/turns.ts'
import type { DatabaseAdapter } from './rows.ts'

export interface StoreChain {
  /** Runs the task once every earlier one has settled; a failed task never blocks the next. */
  exclusive: InTurn
  /** The same, inside an immediate transaction: all of the task's changes are stored, or none. */
  transaction: InTurn
}

export function createStoreChain(db: DatabaseAdapter, onRollback?: () => void): StoreChain {
  const exclusive = createTurns()
  return {
    exclusive,
    transaction: (task) =>
      exclusive(async () => {
        await begin()
        try {
          const result = await task()
          await db.execute('COMMIT;')
          return result
        } catch (error) {
          // SQLite may have rolled back by itself (a full disk): only the first failure is reported.
          await rollBack()
          throw error
        }
      }),
  }

  /**
   * Nobody else can be in a transaction here. One that is still open was left by a rollback that
   * failed, and without a second attempt it would make every later save fail as well.
   */
  async function begin(): Promise<void> {
    try {
      await db.execute('BEGIN IMMEDIATE;')
    } catch (error) {
      if (!(await rollBack())) throw error
      await db.execute('BEGIN IMMEDIATE;')
    }
  }

  async function rollBack(): Promise<boolean> {
    const isDone = await db.execute('ROLLBACK;').then(
      () => true,
      () => false,
    )
    onRollback?.()
    return isDone
  }
}
