// The photo that cameras, corners, regions and pictures of the ceiling belong to.

import { setPhotoTool } from './activity.ts'
import { operations } from './operations.ts'
import { state } from './state.ts'

/** What was begun on the last photo goes. */
export function choosePhoto(filename: string | null) {
  setPhotoTool(null)
  Object.assign(state.screen, {
    photo: filename,
    referencePoints: [],
    photoWithoutSensors: null,
    maskRegion: [],
    overlayId: null,
  } satisfies Partial<typeof state.screen>)
  state.scene?.setRoll(0)
  operations.refreshPhotos()
}
