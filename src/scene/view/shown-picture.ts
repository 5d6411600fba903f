// What stands on the canvas: the next picture is drawn only where it would be another one.

import { Matrix4, type PerspectiveCamera } from 'three'

/** In metres, or of a turn: what is computed anew each time differs by less than this. */
const NOTHING = 1e-6

export function createShownPicture(camera: PerspectiveCamera) {
  const place = new Matrix4()
  const lens = new Matrix4()
  let changes = 0
  let shownChanges: number | null = null

  /** Whether the camera stands or looks elsewhere than in the shown picture. */
  function hasMoved(): boolean {
    camera.updateMatrixWorld()
    return shownChanges !== null && !isSame(place, camera.matrixWorld)
  }

  return {
    hasMoved,

    /** Call it when something in the picture looks different; the camera is compared anyway. */
    change() {
      changes += 1
    },
    changes: () => changes,

    isOutdated: () =>
      hasMoved() || shownChanges !== changes || !isSame(lens, camera.projectionMatrix),

    drawn() {
      place.copy(camera.matrixWorld)
      lens.copy(camera.projectionMatrix)
      shownChanges = changes
    },

    /** Call it when the canvas may be empty. */
    forget() {
      shownChanges = null
    },
  }
}

const isSame = (one: Matrix4, other: Matrix4) =>
  one.elements.every((value, index) => Math.abs(value - (other.elements[index] ?? 0)) < NOTHING)
