// Shows single rooms for `scripts/room-sheets.mjs` and the browser tests; no part of the product.

import type { showRoom } from './scene/index.ts'

type RoomName = 'living' | 'kitchen' | 'bedroom'

declare global {
  interface Window {
    openRoom(
      name: RoomName,
      options?: { isEvening?: boolean },
    ): Promise<ReturnType<typeof showRoom>>
  }
}

window.openRoom = async (name, options) => {
  const [{ showRoom }, { ROOMS }] = await Promise.all([
    import('./scene/index.ts'),
    import('./rooms.ts'),
  ])
  return showRoom(document.body, ROOMS[name], options)
}
