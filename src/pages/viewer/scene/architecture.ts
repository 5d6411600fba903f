// The room as it is in the flat today, without its ceiling: measured, painted, with skirting, frames and panes.
// It is built once; no choice of the client changes it.

import { DoubleSide, Group, type Material, Mesh, MeshStandardMaterial } from 'three'
import { interiorAppearance } from '../../../core/three-d-room/index.ts'
import { buildBar, joinBars } from '../../../scene/edge-bars.ts'
import { library } from '../../../scene/library.ts'
import { mergeMeshes } from '../../../scene/merging.ts'
import { type DetailBar, describeRoomDetails } from '../../../scene/room-details/index.ts'
import { buildThreeRoom, buildWalls, describeRoomScene } from '../../../scene/room-scene/index.ts'
import { floorPicture, layOnPlan, layOnWalls } from '../../../scene/surfaces.ts'
import type { ClientRelease } from '../release.ts'
import { noiseTexture } from './pictures.ts'
import { fitIntoWall, hideWithWall } from './wall-fittings.ts'

const NOISE_M = 0.35

type Release = Pick<ClientRelease, 'roomSpec' | 'interior' | 'openingCoverings'>

export function buildArchitecture({ roomSpec, interior }: Release): Group {
  const { wall, floor } = interiorAppearance(interior)
  const { kind, tileMetres, ...surface } = floor
  const side = DoubleSide
  // Seen from outside, as on a turned plan, a wall lets one look in; it holds the sun off all the same.
  const paint = { ...wall, shadowSide: DoubleSide }
  const scene = describeRoomScene(roomSpec)
  const group = buildThreeRoom(library, scene, {
    materials: {
      floor: new MeshStandardMaterial({ ...surface, map: floorPicture(kind) }),
      step: new MeshStandardMaterial({ ...wall, side }),
      obstacle: new MeshStandardMaterial({ color: '#e6e1d6', roughness: 0.85, side }),
    },
    include: ['floor', 'step', 'obstacle'],
  })
  const relief = { bumpMap: noiseTexture(), bumpScale: 0.002 }
  const material = new MeshStandardMaterial({ ...paint, ...relief })
  group.add(...buildWalls(scene.wallFaces, { material }))
  group.name = 'architecture'
  for (const mesh of group.children) {
    if (!(mesh instanceof Mesh)) continue
    const isFloor = mesh.userData.tag === 'floor'
    mesh.castShadow = !isFloor
    if (isFloor) layOnPlan(mesh.geometry, tileMetres)
    else layOnWalls(mesh.geometry, NOISE_M)
  }
  mergeMeshes(group, ['tag'])
  return group
}

export function buildDetails({ roomSpec, openingCoverings }: Release): Group {
  const paint = new MeshStandardMaterial({ color: '#f7f5f0', roughness: 0.55 })
  const door = new MeshStandardMaterial({ color: '#8a6a4f', roughness: 0.5 })
  const metal = new MeshStandardMaterial({ color: '#b9b9b4', roughness: 0.3, metalness: 0.8 })
  const glass = new MeshStandardMaterial({
    ...{ color: '#e6f1fb', roughness: 0.04, metalness: 0, side: DoubleSide },
    ...{ transparent: true, opacity: 0.16, depthWrite: false, forceSinglePass: true },
  })
  for (const material of [paint, door, metal, glass]) hideWithWall(material)
  const group = new Group()
  group.name = 'details'
  const add = (bars: readonly DetailBar[], materialOf: (bar: DetailBar) => Material) => {
    for (const bar of bars) {
      const mesh = buildBar(bar, materialOf(bar))
      if (!mesh) continue
      fitIntoWall(mesh, bar.role === 'skirting' ? undefined : bar)
      group.add(mesh)
    }
  }
  const details = describeRoomDetails(roomSpec, { openingCoverings })
  add([...joinBars(details.skirting), ...details.frames], () => paint)
  add(details.leaves, ({ role }) => (role === 'handle' ? metal : door))
  add(details.glass, () => glass)
  mergeMeshes(group, ['detailRole'])
  return group
}
