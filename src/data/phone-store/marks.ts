// Single texts that the store keeps beside its tables, each under a name.

import { selectRow } from './rows.ts'
import type { DatabaseAdapter } from './types.ts'

export const readMark = (db: DatabaseAdapter, name: string): Promise<{ value: string } | null> =>
  selectRow(db, 'SELECT value FROM meta WHERE key = ?', [name])

/** A mark that is written again becomes the newest. */
export const writeMark = (db: DatabaseAdapter, name: string, text: string): Promise<void> =>
  db.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', [name, text])

export const dropMark = (db: DatabaseAdapter, name: string): Promise<void> =>
  db.run('DELETE FROM meta WHERE key = ?', [name])
