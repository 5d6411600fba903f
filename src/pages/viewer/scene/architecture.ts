// The room as it is in the flat today, without its ceiling: measured, painted, with skirting, frames and panes.
// It is built once; no choice of the client changes it.

import { Group, type Material, Mesh } from 'three'
import { interiorAppearance } from '../../../core/three-d-room/index.ts'
import { buildBar, joinBars } from '../../../scene/edge-bars.ts'
import { library } from '../../../scene/library.ts'
import { litMaterial, withBack } from '../../../scene/lit-material.ts'
import { mergeMeshes } from '../../../scene/merging.ts'
import { type DetailBar, describeRoomDetails } from '../../../scene/room-details/index.ts'
import { buildThreeRoom, buildWalls, describeRoomScene } from '../../../scene/room-scene/index.ts'
import { floorPicture, layOnPlan } from '../../../scene/surfaces.ts'
import { fitIntoWall } from '../../../scene/wall-fittings.ts'
import type { ClientRelease } from '../release.ts'

/**
 * Shared by both builders: the first reads `interior`, the second `openingCoverings`.
 */
type Release = Pick<ClientRelease, 'roomSpec' | 'interior' | 'openingCoverings'>

export function buildArchitecture({ roomSpec, interior }: Release): Group {
  const { wall, floor } = interiorAppearance(interior)
  // `kind` and `tileMetres` are no properties of a material: one picks the floor's picture, the
  // other its scale on the plan. The rest goes to the material as it is.
  const { kind, tileMetres, ...surface } = floor
  const paint = litMaterial(wall)
  const scene = describeRoomScene(roomSpec)
  const group = buildThreeRoom(library, scene, {
    materials: {
      floor: litMaterial({ ...surface, map: floorPicture(kind) }),
      step: paint,
      obstacle: litMaterial({ color: '#e6e1d6', roughness: 0.85 }),
    },
    include: ['floor', 'step', 'obstacle'],
  })
  // This comes before the walls are added and the meshes merged: the tag of a single mesh decides
  // how its geometry is treated and whether it casts a shadow. The floor casts none. The walls
  // join the group later, so nothing here applies to them.
  for (const mesh of group.children) {
    if (!(mesh instanceof Mesh)) continue
    if (mesh.userData.tag === 'floor') layOnPlan(mesh.geometry, tileMetres)
    else mesh.geometry = withBack(mesh.geometry)
    mesh.castShadow = mesh.userData.tag !== 'floor'
  }
  group.add(...buildWalls(scene.wallFaces, { material: paint }))
  group.name = 'architecture'
  mergeMeshes(group, ['tag'])
  return group
}

/**
 * Skirting, frames, door leaves and panes go through the same `add`; what differs is the material,
 * chosen by the list or by the bar's role. Bars that share a material get the same object, not a
 * copy.
 */
export function buildDetails({ roomSpec, openingCoverings }: Release): Group {
  const paint = litMaterial({ color: '#f7f5f0', roughness: 0.55 })
  const door = litMaterial({ color: '#8a6a4f', roughness: 0.5 })
  const metal = litMaterial({ color: '#b9b9b4', roughness: 0.3, metalness: 0.8 })
  // The pane does not write its depth, so it can't hide transparent things behind it that are
  // drawn later.
  const glass = litMaterial({
    color: '#e6f1fb',
    roughness: 0.04,
    metalness: 0,
    transparent: true,
    opacity: 0.16,
    depthWrite: false,
  })
  const group = new Group()
  group.name = 'details'
  const add = (bars: readonly DetailBar[], materialOf: (bar: DetailBar) => Material) => {
    for (const bar of bars) {
      const mesh = buildBar(bar, materialOf(bar))
      // A bar may yield no mesh; it is skipped.
      if (!mesh) continue
      if (bar.role === 'glass') mesh.geometry = withBack(mesh.geometry)
      // Skirting runs along the wall and stays as built; frames, leaves, handles and panes are
      // fitted into it.
      if (bar.role !== 'skirting') fitIntoWall(mesh.geometry, bar)
      group.add(mesh)
    }
  }
  const details = describeRoomDetails(roomSpec, { openingCoverings })
  // Only the skirting is joined; the frames are added bar by bar, in the same paint.
  add([...joinBars(details.skirting), ...details.frames], () => paint)
  add(details.leaves, ({ role }) => (role === 'handle' ? metal : door))
  add(details.glass, () => glass)
  // Comes last, when the group holds the bars of all three calls.
  mergeMeshes(group, ['detailRole'])
  return group
}
