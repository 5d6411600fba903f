// Shows single rooms for `scripts/room-sheets.mjs` and the browser tests; no part of the product.

import type { SheetRoom } from './rooms.ts'
import type { SheetOptions, showRoom } from './scene/index.ts'

type RoomName = 'living' | 'kitchen' | 'bedroom'

declare global {
  interface Window {
    openRoom(
      room: RoomName | SheetRoom,
      options?: SheetOptions,
    ): Promise<ReturnType<typeof showRoom>>
    neutralLight(): Promise<typeof import('./scene/neutral-light.ts')>
  }
}

window.openRoom = async (room, options) => {
  // Scene and rooms load on demand, side by side. Each call runs `showRoom` anew on the page's
  // body.
  const [{ showRoom }, { ROOMS }] = await Promise.all([
    import('./scene/index.ts'),
    import('./rooms.ts'),
  ])
  // A name is looked up in `ROOMS`; an object is drawn as given, so a test can bring a room of its
  // own.
  return showRoom(document.body, typeof room === 'string' ? ROOMS[room] : room, options)
}

window.neutralLight = () => import('./scene/neutral-light.ts')
