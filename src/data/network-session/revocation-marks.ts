// Marks of logins that the service ended. They back up the vault, which may refuse to write at that
// very moment; a local storage that fails as well must not keep anybody from working.

import type { NetworkSessionOptions } from './types.ts'

export function revocationMarks(given: NetworkSessionOptions['revocationStore']) {
  function attempt<Result>(task: (store: NonNullable<typeof given>) => Result): Result | undefined {
    try {
      return task(given ?? localStorage)
    } catch {
      return undefined
    }
  }
  const keyOf = (scopeKey: string) => `revoked:${scopeKey}`
  return {
    has: (scopeKey: string) => attempt((store) => store.getItem(keyOf(scopeKey))) === '1',
    add: (scopeKey: string) => attempt((store) => store.setItem(keyOf(scopeKey), '1')),
    remove: (scopeKey: string) => attempt((store) => store.removeItem(keyOf(scopeKey))),
  }
}
