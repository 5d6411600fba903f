// The room stands there before its panes and curtains do.

import type { Mesh, MeshStandardMaterial, Object3D } from 'three'

/**
 * Draws without what one looks through. Where there is no graphics card, and on some phones, that needs a program of
 * its own, for which the client would wait half as long again.
 */
export function drawSolid<Drawn>(scene: Object3D, draw: () => Drawn): Drawn {
  const clear: Object3D[] = []
  scene.traverseVisible((node) => {
    const { material } = node as Mesh<never, MeshStandardMaterial>
    if (material?.isMeshStandardMaterial && material.transparent) clear.push(node)
  })
  for (const node of clear) node.visible = false
  try {
    return draw()
  } finally {
    for (const node of clear) node.visible = true
  }
}
