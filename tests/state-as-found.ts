import { afterEach } from 'vitest'

/** Tests that run in one worker share a page's record: the next one finds it as this one did. */
export function leaveAsFound(state: object) {
  const found = { ...state }
  afterEach(() => {
    Object.assign(state, found)
  })
}
