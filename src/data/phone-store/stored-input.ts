// Remembers how far the input of each document in the editor is stored. The web view may write its own
// local storage to disk a minute late: after a sudden end the page finds a copy of input there that was
// stored long ago, and has to tell it from a lost one.

import type { InputMark } from '../data-source/contract.ts'
import { readMark, writeMark } from './marks.ts'
import type { DatabaseAdapter } from './types.ts'

const PREFIX = 'input:'

/** Only one of the last documents can have left a copy, however long the app has rested since. */
const REMEMBERED = 100

/** Inside the transaction that stores the input itself. */
export async function rememberInput(db: DatabaseAdapter, { document, seq }: InputMark) {
  await writeMark(db, PREFIX + document, String(seq)) // The newest mark is the last row.
  await db.run(
    `DELETE FROM meta WHERE key LIKE '${PREFIX}%' AND rowid <= (
       SELECT rowid FROM meta WHERE key LIKE '${PREFIX}%'
       ORDER BY rowid DESC LIMIT 1 OFFSET ${REMEMBERED})`,
  )
}

/** Null also when the mark can't be read: the copy is then offered, which loses nothing. */
export async function storedInput(db: DatabaseAdapter, document: string): Promise<number | null> {
  try {
    const stored = await readMark(db, PREFIX + document)
    return stored && Number(stored.value)
  } catch (error) {
    console.warn('[phone-store] Отметка сохранённого ввода не прочитана', error)
    return null
  }
}
