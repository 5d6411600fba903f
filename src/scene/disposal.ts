// Frees what built groups hold on the graphics card. Pictures that the whole page shares stay.

import { type BufferGeometry, Light, type Material, type Object3D, Texture } from 'three'

const shared = new WeakSet<Texture>()

/** Marks a picture that is made once for the page: `disposeTree` leaves it whole. */
export function shareTexture<Shared extends Texture>(texture: Shared): Shared {
  shared.add(texture)
  return texture
}

export function disposeTree(root: Object3D): void {
  root.traverse((node) => {
    const { geometry, material } = node as { geometry?: BufferGeometry; material?: Material }
    geometry?.dispose()
    for (const one of [material ?? []].flat()) disposeMaterial(one)
    if (node instanceof Light) node.dispose()
  })
}

function disposeMaterial(material: Material): void {
  for (const value of Object.values(material))
    if (value instanceof Texture && !shared.has(value)) value.dispose()
  material.dispose()
}
