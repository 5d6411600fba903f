// Remembers how far the input of each document in the editor is stored. The web view may write its own
// local storage to disk a minute late: after a sudden end the page finds a copy of input there that was
// stored long ago, and has to tell it from a lost one.

import type { InputMark } from '../data-source/contract.ts'
import { selectRow } from './rows.ts'
import type { DatabaseAdapter } from './types.ts'

const PREFIX = 'input:'

/** A copy can only be left of one of the last documents, however long the app then rests. */
const REMEMBERED = 100

/** Inside the transaction that stores the input itself. */
export async function rememberInput(db: DatabaseAdapter, { document, seq }: InputMark) {
  // A replaced row becomes the newest one, so the rows stand in the order of the last saves.
  await db.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', [
    PREFIX + document,
    String(seq),
  ])
  await db.run(
    `DELETE FROM meta WHERE key LIKE '${PREFIX}%' AND rowid <= (
       SELECT rowid FROM meta WHERE key LIKE '${PREFIX}%'
       ORDER BY rowid DESC LIMIT 1 OFFSET ${REMEMBERED})`,
  )
}

/** Null also when it cannot be read: the copy is then offered, which loses nothing. */
export async function storedInput(db: DatabaseAdapter, document: string): Promise<number | null> {
  try {
    const sql = 'SELECT value FROM meta WHERE key = ?'
    const row = await selectRow<{ value: string }>(db, sql, [PREFIX + document])
    return row && Number(row.value)
  } catch (error) {
    console.warn('[phone-store] Отметка сохранённого ввода не прочитана', error)
    return null
  }
}
