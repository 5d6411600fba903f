// The photo that cameras, corners, regions and pictures of the ceiling belong to.

import { setMode, setPhotoTool } from './activity.ts'
import { operations } from './operations.ts'
import { asked, isOpen } from './project/questions.ts'
import { state } from './state.ts'

let choices = 0

/** What was begun on the last photo goes. */
export function choosePhoto(filename: string | null) {
  choices += 1
  setPhotoTool(null)
  Object.assign(state.screen, {
    photo: filename,
    referencePoints: [],
    photoWithoutSensors: null,
    maskRegion: [],
    overlayId: null,
  } satisfies Partial<typeof state.screen>)
  state.scene?.setRoll(0)
  operations.say('reference-point-status', '')
  // What the AI is doing goes on, whichever photo is looked at.
  if (!state.access.isAiAtWork) operations.say('project-photo-status', '')
  operations.refresh()
}

/** The photo goes from behind the scene, and with it a region that was begun on it. */
export function endMatching() {
  if (state.work.mode === 'photo') setMode('orbit')
  state.screen.maskRegion = []
}

/** Call it before a wait; its answer tells afterwards whether nobody has chosen a photo or a project since. */
export function keepsPhoto(): () => boolean {
  const question = asked()
  const own = choices
  return () => isOpen(question) && own === choices
}
