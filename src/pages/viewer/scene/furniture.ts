// The project's furniture with its soft shadows. A lower canvas cuts only what reaches up to it; all other
// pieces keep their meshes.

import { Group, type Object3D } from 'three'
import { describeFurniture } from '../../../core/furniture-shapes/index.ts'
import { itemCorners } from '../../../core/room-geometry.ts'
import { buildStandingFurniture } from '../../../scene/furniture.ts'
import type { OpenedRoom } from '../state.ts'

/** Furniture ends this far under the canvas. */
const UNDER_CANVAS_M = 0.004

export function createFurniture(
  { sceneObstacles, lowestCeilingOver }: OpenedRoom['context'],
  retire: (piece: Object3D) => void,
) {
  const group = new Group()
  group.name = 'furniture'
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
        const next = buildStandingFurniture(piece.item, { ceiling })
        if (piece.built) retire(piece.built)
        group.add(next)
        Object.assign(piece, { looks, built: next })
      }
    },
  }
}
