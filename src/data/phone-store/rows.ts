// Reading rows of the phone's database with their types.

import type { DatabaseAdapter, SqlValue } from './types.ts'

export async function selectRows<Row extends object>(
  db: DatabaseAdapter,
  sql: string,
  parameters: SqlValue[] = [],
): Promise<Row[]> {
  const { values } = await db.query(sql, parameters)
  return (values ?? []) as Row[]
}

export async function selectRow<Row extends object>(
  db: DatabaseAdapter,
  sql: string,
  parameters: SqlValue[] = [],
): Promise<Row | null> {
  const [row] = await selectRows<Row>(db, sql, parameters)
  return row ?? null
}
