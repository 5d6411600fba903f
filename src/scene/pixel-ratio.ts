// How finely the scene is drawn: on a slow phone a moving room gets coarser rather than jerky, and
// fine again once it stands still.

const SLOW_FRAME_MS = 40
/** One slow frame may be a new shader or somebody else's work. */
const SLOW_FRAMES = 4
const COARSER = 0.75
const COARSEST = 1

export function createPixelRatio(full: number) {
  let current = full
  let slow = 0
  return {
    current: () => current,

    /** `ms`: from one frame to the next while the view moves. */
    moved(ms: number) {
      slow = ms > SLOW_FRAME_MS ? slow + 1 : 0
      if (slow < SLOW_FRAMES) return
      slow = 0
      current = Math.max(Math.min(COARSEST, full), current * COARSER)
    },

    /** True when the picture that is shown must be drawn once more. */
    rested(): boolean {
      const wasCoarse = current < full
      current = full
      slow = 0
      return wasCoarse
    },
  }
}
