// The first picture shows the room without panes and curtains, and its floor less sharp far away: so it comes sooner.

import type { Mesh, MeshStandardMaterial, Object3D, Texture } from 'three'

/**
 * Draws without transparent things, and the floor's picture without its sharpness at flat angles. Where there is no
 * graphics card, and on some phones, each of these needs a program of its own, for which the client would wait half as
 * long again.
 */
export function drawSolid<Drawn>(scene: Object3D, draw: () => Drawn): Drawn {
  const clear: Object3D[] = []
  const sharp = new Map<Texture, number>()
  scene.traverseVisible((node) => {
    const { material } = node as Mesh<never, MeshStandardMaterial>
    if (!material?.isMeshStandardMaterial) return
    const { transparent, map } = material
    if (transparent) clear.push(node)
    if (map && map.anisotropy > 1) sharp.set(map, map.anisotropy)
  })
  for (const node of clear) node.visible = false
  for (const picture of sharp.keys()) picture.anisotropy = 1
  try {
    return draw()
  } finally {
    for (const node of clear) node.visible = true
    for (const [picture, anisotropy] of sharp) {
      picture.anisotropy = anisotropy
      picture.needsUpdate = true
    }
  }
}
