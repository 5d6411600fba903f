// The project's furniture with its soft shadows. A lower canvas cuts only what reaches up to it; all other
// pieces keep their meshes.

import { Group, MathUtils, Mesh, MeshBasicMaterial, type Object3D, PlaneGeometry } from 'three'
import { describeFurniture, type FurnitureItem } from '../../../core/furniture-shapes/index.ts'
import { itemCorners } from '../../../core/room-geometry.ts'
import { buildFurniture } from '../../../scene/furniture.ts'
import { shadePads } from '../../../scene/room-shading.ts'
import type { OpenedRoom } from '../state.ts'
import { padTexture } from './pictures.ts'

/** Furniture ends this far under the canvas. */
const UNDER_CANVAS_M = 0.004

export function createFurniture(
  { sceneObstacles, lowestCeilingOver }: OpenedRoom['context'],
  retire: (piece: Object3D) => void,
) {
  const group = new Group()
  group.name = 'furniture'
  for (const pad of pads(sceneObstacles)) group.add(pad)
  const pieces = sceneObstacles.map((item) => ({
    item,
    ceiling: lowestCeilingOver(itemCorners(item)) - UNDER_CANVAS_M,
    looks: '',
    built: null as Group | null,
  }))

  return {
    group,
    show(drop: number) {
      for (const piece of pieces) {
        const ceiling = piece.ceiling - drop
        const looks = JSON.stringify(describeFurniture(piece.item, { ceiling }))
        if (looks === piece.looks) continue
        const next = buildFurniture(piece.item, { ceiling })
        if (piece.built) retire(piece.built)
        group.add(next)
        Object.assign(piece, { looks, built: next })
      }
    },
  }
}

function pads(items: readonly FurnitureItem[]): Mesh[] {
  const material = new MeshBasicMaterial({
    ...{ color: '#000000', alphaMap: padTexture(), transparent: true, opacity: 0.5 },
    ...{ depthWrite: false, toneMapped: false },
  })
  return shadePads(items).map(({ x, y, z, width, depth, rotationY }) => {
    const pad = new Mesh(new PlaneGeometry(width, depth), material)
    pad.position.set(x, y, z)
    pad.rotation.set(-Math.PI / 2, MathUtils.degToRad(rotationY), 0, 'YXZ')
    pad.userData.overlay = true
    pad.renderOrder = 2
    return pad
  })
}
