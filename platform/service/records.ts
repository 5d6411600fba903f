// Records that are large or many and change on their own, such as an estimate. Each is stored as a file
// of its own, so a change to one writes no other. Put a new record in the old one's place and never
// change one that is stored: it returns when the new one cannot be written.

import type { RecordKinds } from './state.ts'

export type RecordKind = keyof RecordKinds

export interface Records {
  list<Kind extends RecordKind>(kind: Kind): RecordKinds[Kind][]
  find<Kind extends RecordKind>(kind: Kind, id: string): RecordKinds[Kind] | undefined
  put<Kind extends RecordKind>(kind: Kind, record: RecordKinds[Kind]): void
  remove(kind: RecordKind, id: string): void
}

export interface StoredRecord {
  kind: RecordKind
  record: RecordKinds[RecordKind]
}

export interface ChangedRecord {
  kind: RecordKind
  id: string
  /** Null: removed. */
  text: string | null
}

export interface RecordStore extends Records {
  /** What changed since it was last stored. */
  changes(): ChangedRecord[]
  /** Call it when the changes are stored. */
  settle(): void
  /** Call it when the changes have failed. */
  undo(): void
}

export function createRecords(stored: StoredRecord[] = []): RecordStore {
  const all = new Map(stored.map((entry) => [nameOf(entry.kind, entry.record.id), entry]))
  const before = new Map<string, { kind: RecordKind; id: string; entry?: StoredRecord }>()

  function change(kind: RecordKind, id: string, record?: RecordKinds[RecordKind]) {
    const name = nameOf(kind, id)
    const entry = all.get(name)
    if (!before.has(name)) before.set(name, { kind, id, ...(entry && { entry }) })
    if (record) all.set(name, { kind, record })
    else all.delete(name)
  }

  return {
    list: <Kind extends RecordKind>(kind: Kind) =>
      Array.from(all.values())
        .filter((entry) => entry.kind === kind)
        .map(({ record }) => record as RecordKinds[Kind]),
    find: <Kind extends RecordKind>(kind: Kind, id: string) =>
      all.get(nameOf(kind, id))?.record as RecordKinds[Kind] | undefined,
    put: (kind, record) => change(kind, record.id, record),
    remove: (kind, id) => change(kind, id),
    changes: () =>
      Array.from(before, ([name, { kind, id }]) => {
        const record = all.get(name)?.record
        return { kind, id, text: record ? JSON.stringify(record) : null }
      }),
    settle: () => before.clear(),
    undo() {
      for (const [name, { entry }] of before) {
        if (entry) all.set(name, entry)
        else all.delete(name)
      }
      before.clear()
    },
  }
}

const nameOf = (kind: RecordKind, id: string) => `${kind}/${id}`
