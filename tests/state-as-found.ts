import { afterAll } from 'vitest'

/** Test files that run in one worker share a page's record: the next one finds it as this one did. */
export function leaveAsFound(state: object) {
  const found = { ...state }
  afterAll(() => {
    Object.assign(state, found)
  })
}
