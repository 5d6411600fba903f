// What the simulated phone's camera sees: the measured room, empty and evenly lit.

import type { RoomSpec } from '../../src/core/room-spec/types.ts'
import { library } from '../../src/scene/library.ts'
import { buildRoomGroup } from '../../src/scene/room-scene/index.ts'
import { createView } from '../../src/scene/view/index.ts'
import type { Waypoint } from './walk-route.ts'

/**
 * Looked up by a part's tag; a part whose tag is not listed here is coloured as a wall.
 */
const COLORS: Record<string, string> = { floor: '#a98a68', ceiling: '#fbfaf7' }
/** From which side the light seems to come, so that the joints of the walls are seen. */
const BRIGHTEST_RAD = 0.3

/**
 * The view draws into an element that is never put on the page; `show` copies each picture to the
 * caller's canvas. The caller must call `close` when done.
 */
export function openLens(spec: RoomSpec) {
  const view = createView({ container: document.createElement('div'), maxPixelRatio: 1 })
  const room = buildRoomGroup(library, spec)
  for (const part of room.children)
    if (part instanceof library.Mesh) {
      const { tag, wallId } = part.userData
      const emissive = COLORS[tag] ?? wallColor(spec, wallId)
      const side = library.DoubleSide
      // The base colour is black and the visible colour is emitted, so surfaces look the same
      // whatever lights the scene has. Both sides are drawn, whichever way a face points.
      part.material = new library.MeshStandardMaterial({ color: '#000000', emissive, side })
    }
  view.scene.add(room)

  return {
    show(canvas: HTMLCanvasElement, { position, lookAt, camera }: Waypoint) {
      const { width, height, fovYDeg } = camera
      Object.assign(canvas, { width, height })
      view.camera.fov = fovYDeg
      view.camera.position.set(...position)
      view.camera.lookAt(...lookAt)
      view.still(width, height, (picture) =>
        canvas.getContext('2d')?.drawImage(picture, 0, 0, width, height),
      )
    },
    close: view.dispose,
  }
}

/**
 * Wall number i runs from vertex i to the next, and the remainder leads the last wall back to the
 * first vertex. A wall along +x has direction 0 and gets shade 190 + 42 · cos(-0.3), rounded to
 * 230; one along +z gets 202. An unknown wall counts as direction 0.
 */
function wallColor({ vertices, walls }: RoomSpec, wallId: string): string {
  const index = walls.findIndex(({ id }) => id === wallId)
  const [a, b] = [vertices[index], vertices[(index + 1) % vertices.length]]
  const direction = a && b ? Math.atan2(b.z - a.z, b.x - a.x) : 0
  const shade = Math.round(190 + 42 * Math.cos(direction - BRIGHTEST_RAD))
  return `rgb(${shade}, ${shade - 4}, ${shade - 12})`
}
