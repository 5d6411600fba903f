// The project's furniture in the scene. A piece that was only moved keeps its meshes.

import { type Group, MathUtils, type Object3D } from 'three'
import type { ProjectItem } from '../../../core/furniture-shapes/types.ts'
import { ceilingAt, type ItemPlace, type ProjectRoom } from '../../../core/three-d-project/index.ts'
import { buildStandingFurniture } from '../../../scene/furniture.ts'

/** Level with the walls' own tops, a cupboard at the wall would flicker through them from above. */
const BELOW_WALL_TOPS_M = 0.002

export type ShownFurniture = ReturnType<typeof createFurniture>

export function createFurniture(parent: Object3D, retire: (object: Object3D) => void) {
  let shown = new Map<string, { group: Group; looks: string }>()

  function show(room: ProjectRoom) {
    const next: typeof shown = new Map()
    for (const item of room.obstacles) {
      const ceiling = ceilingAt(room, item) - BELOW_WALL_TOPS_M
      const looks = looksOf(item, ceiling)
      const last = shown.get(item.id)
      const group = last?.looks === looks ? last.group : buildStandingFurniture(item, { ceiling })
      group.userData.itemId = item.id
      parent.add(group)
      next.set(item.id, { group, looks })
      place(group, item)
    }
    for (const [id, { group }] of shown) if (next.get(id)?.group !== group) retire(group)
    shown = next
  }

  const groupOf = (id: string | null) => (id === null ? undefined : shown.get(id)?.group)

  return {
    show,
    groupOf,
    /** Only in the scene: the design has it where it was. */
    move({ id, ...item }: ProjectItem) {
      const group = groupOf(id)
      if (group) place(group, item)
    },
    /** All others are shown. */
    hide(items: readonly ProjectItem[]) {
      const hidden = new Set(items.map(({ id }) => id))
      for (const [id, { group }] of shown) group.visible = !hidden.has(id)
    },
  }
}

/** Only what hangs from the ceiling or reaches it looks different under another one. */
function looksOf({ x, z, rotationY, ...looks }: ProjectItem, ceiling: number): string {
  const { type, elevation, height } = looks
  const isAtCeiling = type === 'box' || elevation + height > ceiling
  return JSON.stringify([looks, isAtCeiling && ceiling])
}

export function place(group: Object3D, { x, z, rotationY = 0 }: ItemPlace) {
  group.position.set(x, 0, z)
  group.rotation.set(0, MathUtils.degToRad(rotationY), 0)
}
