// One key for each thing that is asked for, however often: the service carries it out once, and answers again
// where the first answer was lost.

import { opId } from './ids.ts'

/** Remembers what was asked for last. `of` names it, with all that would make it another one. */
export function createRepeatKey(newKey = opId) {
  let open: { of: string; key: string } | null = null
  return {
    keyOf(of: string): string {
      if (open?.of !== of) open = { of, key: newKey() }
      return open.key
    },
    /** Nobody knows yet what became of it. */
    isOpen: (of: string) => open?.of === of,
    /** The next time is a new one. */
    close() {
      open = null
    },
  }
}
