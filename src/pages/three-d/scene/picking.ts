// What lies under a pointer. Whatever is hidden for the present view never catches it.

import { type Intersection, Mesh, type Object3D, type Ray, Raycaster, Vector2 } from 'three'
import type { View } from '../../../scene/view/index.ts'

export type Picking = ReturnType<typeof createPicking>

type Place = Pick<MouseEvent, 'clientX' | 'clientY'>

export function createPicking({ camera, renderer }: View, room: Object3D) {
  const raycaster = new Raycaster()

  function rayAt({ clientX, clientY }: Place): Ray {
    const { left, top, width, height } = renderer.domElement.getBoundingClientRect()
    // Three wants -1 to 1 across the canvas: with left 100 and width 800, a pointer at 300 gives 2
    // * 200 / 800 - 1 = -0.5. The y below is turned round, because page coordinates grow
    // downwards.
    const x = (2 * (clientX - left)) / width - 1
    const y = 1 - (2 * (clientY - top)) / height
    raycaster.setFromCamera(new Vector2(x, y), camera)
    // This is the raycaster's own ray, which the next call overwrites; whoever keeps it must copy
    // it.
    return raycaster.ray
  }

  /** The nearest first. */
  function hitsAt(place: Place): Intersection[] {
    rayAt(place)
    return raycaster
      .intersectObject(room, true)
      .filter(({ object }) => object instanceof Mesh && isShown(object))
  }

  return {
    rayAt,
    surfaceAt(place: Place) {
      const [hit] = hitsAt(place)
      return hit && { point: hit.point, itemId: itemIdOf(hit.object) }
    },
    /** The nearest item, also behind a wall that stands in the way. */
    itemAt(place: Place) {
      for (const { object, point } of hitsAt(place)) {
        const id = itemIdOf(object)
        if (id !== null) return { id, point, direction: raycaster.ray.direction }
      }
      return null
    },
  }
}

function isShown(object: Object3D | null): boolean {
  // The raycaster pays no heed to visibility, so a mesh counts as shown only if its ancestors are
  // visible too.
  return object === null || (object.visible && isShown(object.parent))
}

function itemIdOf(object: Object3D | null): string | null {
  // A mesh without an id of its own takes that of its nearest marked ancestor.
  return object && (object.userData.itemId ?? itemIdOf(object.parent))
}
