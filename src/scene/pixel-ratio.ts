// How finely the scene is drawn: on a slow phone a moving room is coarser rather than jerky, and fine again
// once it stands still.

const SLOW_FRAME_MS = 40
/** One slow frame may be a new shader or somebody else's work. */
const SLOW_FRAMES = 4
const COARSER = 0.75
const COARSEST = 1
/** With frames as quick as this, finer ones would not be slow either. */
const EASY_FRAME_MS = SLOW_FRAME_MS * COARSER ** 2
/** So many frames make a pace. */
const PACE_FRAMES = 8

export function createPixelRatio(full: number) {
  let current = full
  /** What the camera's next way begins with, instead of jerking first each time. */
  let onTheWay = full
  let slow = 0
  let paceMs = SLOW_FRAME_MS
  return {
    current: () => current,

    /** `ms`: from one frame to the next while something moves; `isCamera`: the whole picture does. */
    moved(ms: number, isCamera = true) {
      if (isCamera) {
        current = Math.min(current, onTheWay)
        paceMs += (ms - paceMs) / PACE_FRAMES
      }
      slow = ms > SLOW_FRAME_MS ? slow + 1 : 0
      if (slow < SLOW_FRAMES) return
      slow = 0
      current = Math.max(Math.min(COARSEST, full), current * COARSER)
      onTheWay = current
    },

    /** True when the picture that is shown must be drawn once more. */
    rested(): boolean {
      const wasCoarse = current < full
      if (wasCoarse && paceMs < EASY_FRAME_MS) onTheWay = Math.min(full, onTheWay / COARSER)
      current = full
      slow = 0
      return wasCoarse
    },
  }
}
