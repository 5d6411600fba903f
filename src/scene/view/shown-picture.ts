// What stands on the canvas: the next picture is drawn only where it would be another one.

import { Matrix4, type PerspectiveCamera } from 'three'

/** In metres, or of a turn: what is computed anew each time comes out so much differently. */
const NOTHING = 1e-6

export function createShownPicture(camera: PerspectiveCamera) {
  const place = new Matrix4()
  const lens = new Matrix4()
  let changes = 0
  let shownChanges: number | null = null

  /** The camera stands elsewhere by now, or looks elsewhere. */
  function hasMoved(): boolean {
    camera.updateMatrixWorld()
    return shownChanges !== null && !isSame(place, camera.matrixWorld)
  }

  return {
    hasMoved,

    /** Something in it looks different; the camera is looked at anyway. */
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

    /** The canvas may be empty. */
    forget() {
      shownChanges = null
    },
  }
}

const isSame = (one: Matrix4, other: Matrix4) =>
  one.elements.every((value, index) => Math.abs(value - (other.elements[index] ?? 0)) < NOTHING)
