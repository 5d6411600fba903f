// The phone's estimate page as the host of its 3D pages: it stays loaded below them, lends them the
// employee's session, and hands on the system's back button and the app's coming and going.

import type { EmployeeSession } from '../../data/network-session/types.ts'
import { createThreeDFrames, type SourceRoom } from '../../widgets/three-d-frames.ts'
import { revealThreeDSourceRoom } from '../../widgets/three-d-menu/reveal.ts'
import { watchAppActivity } from '../native.ts'
import { clientLink, saveRoomFile, shareClientLink, shareRoomVideo } from './sharing.ts'
import { createProjectSheet } from './sheet.ts'
import type { RoomOperations, ThreeDHost } from './types.ts'

export function attachNativeThreeDHost(session: EmployeeSession): void {
  window.KORVANT_3D_HOST?.destroy()
  const frames = createThreeDFrames({
    onClosed(room) {
      delete window.KORVANT_HANDLE_BACK
      revealThreeDSourceRoom(room)
    },
    // The 3D pages are files of the app: only a missing one fails to load.
    onLoadFailed: () => console.error('A 3D page of the app is missing'),
  })
  const sheet = createProjectSheet(frames.isOpen)
  const close = () => {
    sheet.close()
    frames.close()
  }
  const forgetApp = watchAppActivity(frames.setAppActive)
  const host: ThreeDHost = {
    session,
    isOpen: frames.isOpen,
    close,
    closeViewer: frames.closeViewer,
    showProjectSheet: sheet.show,
    closeSheet: sheet.close,
    projectOpened: frames.followProject,
    notifyAiState: frames.notifyAiState,
    destroy() {
      close()
      forgetApp()
    },
    isActive: frames.isActive,
    share: shareClientLink,
    shareVideo: shareRoomVideo,
    saveFile: saveRoomFile,
    openViewer(token) {
      if (!frames.isOpen()) return
      clientLink(token) // Throws where no link can be made: nobody shows a room here that could not be sent.
      frames.openViewer(`./viewer.html?${new URLSearchParams({ release: token })}`)
    },
    capture: null,
    syncPhotos: null,
    listCaptures: null,
  }
  window.KORVANT_3D_HOST = host
  window.KORVANT_OPEN_3D = (address, operations = {}) => {
    takeOperations(host, operations)
    if (frames.isOpen()) return
    frames.open(address, roomIn(address))
    window.KORVANT_HANDLE_BACK = async () => {
      if (sheet.isOpen()) sheet.close()
      else await frames.back()
    }
  }
}

/** The operations belong to the room that was opened last: none of an earlier one may stay. */
function takeOperations(
  host: ThreeDHost,
  { capture = null, syncPhotos = null, listCaptures = null }: RoomOperations,
) {
  Object.assign(host, { capture, syncPhotos, listCaptures })
}

function roomIn(address: string): SourceRoom {
  const { searchParams } = new URL(address, location.href)
  return { estimateId: searchParams.get('estimate'), roomId: searchParams.get('room') }
}
