// How finely the scene is drawn: on a slow phone a moving room is coarser rather than jerky, and fine again
// once it stands still.

const SLOW_FRAME_MS = 40
/** Frames must be slow for so long, and two at least: a single one may be a new shader or somebody else's work. */
const SLOW_MS = 200
const COARSER = 0.75
/** The largest step, for the slowest phones. */
const MUCH_COARSER = 0.5
const COARSEST = 0.7
/** With frames as quick as this, finer ones would not be slow either. */
const EASY_FRAME_MS = SLOW_FRAME_MS * COARSER ** 2
/** The pace is the mean of about so many frames. */
const PACE_FRAMES = 8

export function createPixelRatio(full: number) {
  let current = full
  /** The ratio with which the camera's next way begins, instead of jerking first each time. */
  let onTheWay = full
  let slowMs = 0
  let paceMs = SLOW_FRAME_MS
  let isKept = false
  return {
    current: () => current,

    /** While somebody keeps the pictures, all of them are fine ones. */
    keep(isOn: boolean) {
      isKept = isOn
      if (isOn) current = full
    },

    /**
     * Call it before each picture of something that moves. `ms`: what the last one took, null for the first;
     * `isCamera`: the whole picture moves.
     */
    moved(ms: number | null, isCamera = true) {
      if (isKept) return
      if (isCamera) current = Math.min(current, onTheWay)
      if (ms === null) return
      if (isCamera) paceMs += (ms - paceMs) / PACE_FRAMES
      slowMs = ms > SLOW_FRAME_MS ? slowMs + Math.min(ms, SLOW_MS / 2) : 0
      if (slowMs < SLOW_MS) return
      slowMs = 0
      const step = Math.min(COARSER, Math.max(MUCH_COARSER, Math.sqrt(SLOW_FRAME_MS / ms)))
      current = Math.max(Math.min(COARSEST, full), current * step)
      if (isCamera) onTheWay = current // Other changes don't count: they are slow by shaders and shadows.
    },

    rested() {
      const wasCoarse = current < full
      if (wasCoarse && paceMs < EASY_FRAME_MS) onTheWay = Math.min(full, onTheWay / COARSER)
      current = full
      slowMs = 0
    },
  }
}
