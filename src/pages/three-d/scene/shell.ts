// The room as it was before the ceiling: floor, walls with their skirting, steps between ceiling heights and
// whatever was measured standing in it.

import { Group, Mesh } from 'three'
import { type Interior, interiorAppearance } from '../../../core/three-d-room/index.ts'
import { type Bar, buildBar, joinBars } from '../../../scene/edge-bars.ts'
import { library } from '../../../scene/library.ts'
import { litMaterial, withBack } from '../../../scene/lit-material.ts'
import { mergeMeshes } from '../../../scene/merging.ts'
import { DETAIL, describeRoomDetails } from '../../../scene/room-details/index.ts'
import {
  buildThreeRoom,
  buildWalls,
  DEFAULT_COLORS,
  type RoomScene,
} from '../../../scene/room-scene/index.ts'
import { floorPicture, layOnPlan } from '../../../scene/surfaces.ts'
import { DROP_M, WALL_M } from './pieces.ts'
import type { RoomShape } from './room-shape.ts'

export function buildShell({ spec, description }: RoomShape, interior: Interior): Group {
  const { wall, floor } = interiorAppearance(interior)
  const { kind, tileMetres, ...surface } = floor
  // The canvas hangs a little lower than the ceiling was, and each step ends at it.
  const steps = description.steps.map((step) => ({ ...step, y0: step.y0 - DROP_M }))
  const group = buildThreeRoom(
    library,
    { ...description, steps },
    {
      materials: {
        floor: litMaterial({ ...surface, map: floorPicture(kind) }),
        step: litMaterial(wall),
        obstacle: litMaterial({ color: DEFAULT_COLORS.obstacle, roughness: 0.85 }),
      },
      include: ['floor', 'step', 'obstacle'],
    },
  )
  for (const mesh of group.children) {
    if (!(mesh instanceof Mesh)) continue
    // The floor has no back: from below one looks at the ceiling.
    if (mesh.userData.tag === 'floor') layOnPlan(mesh.geometry, tileMetres)
    else mesh.geometry = withBack(mesh.geometry)
  }
  mergeMeshes(group)

  const material = litMaterial(wall)
  const walls = new Map(
    buildWalls(description.wallFaces, { material, thickness: WALL_M }).map((body) => {
      const { wallId } = body.userData
      const own = new Group().add(body)
      own.userData.wallId = wallId
      return [wallId, own]
    }),
  )
  const paint = litMaterial({ color: '#f7f7f5', roughness: 0.62 })
  // Skirting lies on the face of the wall, half the wall's thickness inside the measured line.
  const skirting = spec
    ? describeRoomDetails(spec).skirting.map((bar) => ({ ...bar, inset: bar.inset + WALL_M / 2 }))
    : drawnSkirting(description)
  for (const bar of joinBars(skirting)) {
    const mesh = buildBar(bar, paint)
    if (mesh) walls.get(bar.wallId)?.add(mesh)
  }
  for (const own of walls.values()) mergeMeshes(own)
  return walls.size > 0 ? group.add(...walls.values()) : group
}

/** On both faces: while the contour crosses itself, nobody can say which of them looks into the room. */
const drawnSkirting = ({ wallFaces }: RoomScene): (Bar & { wallId: string })[] =>
  wallFaces
    .filter(({ y0 }) => y0 === 0)
    .map(({ wallId, a, b }) => ({
      wallId,
      a,
      b,
      y0: 0,
      y1: DETAIL.skirting.height,
      depth: WALL_M + 2 * DETAIL.skirting.depth,
    }))
