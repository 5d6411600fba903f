// The lines of the room that must lie on the edges of its photo: ceiling, floor, corners and furniture,
// each where the 3D model has it. They know no camera.

import type { Point3 } from '../../../core/catalog-model/types.ts'
import { furnitureBottom, type ProjectItem } from '../../../core/furniture-shapes/index.ts'
import { itemCorners } from '../../../core/plan-items.ts'
import type { PlanPoint } from '../../../core/room-spec/types.ts'
import { ceilingAt, type ProjectRoom, perimeterEdges } from '../../../core/three-d-project/index.ts'

export interface LineStyle {
  color: string
  width: number
  isDashed?: boolean
}

export interface RoomLine extends LineStyle {
  points: Point3[]
}

const CEILING: LineStyle = { color: '#00e6ff', width: 3 }
const FLOOR: LineStyle = { color: '#7cecff', width: 1, isDashed: true }
const WARDROBE = '#ffd34d'
const FURNITURE = '#ff9d52'

const at = ({ x, z }: PlanPoint, y: number): Point3 => ({ x, y, z })

const closed = (outline: readonly PlanPoint[], y: number): Point3[] =>
  [...outline, ...outline.slice(0, 1)].map((point) => at(point, y))

export function roomLines(room: ProjectRoom): RoomLine[] {
  const { contour, obstacles } = room
  return [
    ...perimeterEdges(room).map(({ a, b, height }) => ({
      ...CEILING,
      points: [at(a, height), at(b, height)],
    })),
    { ...FLOOR, points: closed(contour, 0) },
    ...contour.map((corner) => ({
      ...FLOOR,
      points: [at(corner, 0), at(corner, ceilingAt(room, corner))],
    })),
    ...obstacles.flatMap((item) => itemLines(room, item)),
  ]
}

function itemLines(room: ProjectRoom, item: ProjectItem): RoomLine[] {
  const ceiling = ceilingAt(room, item)
  const bottom = furnitureBottom(item, ceiling)
  const top = Math.min(ceiling, bottom + item.height)
  const corners = itemCorners(item)
  const isWardrobe = item.type === 'wardrobe'
  const color = isWardrobe ? WARDROBE : FURNITURE
  // A piece that hangs is seen from below: its lower edge is drawn, too.
  const levels = bottom > 0 ? [top, bottom] : [top]
  return [
    ...levels.map((y) => ({ color, width: 2, points: closed(corners, y) })),
    ...(isWardrobe ? corners : []).map((corner) => ({
      color,
      width: 1,
      isDashed: true,
      points: [at(corner, bottom), at(corner, top)],
    })),
  ]
}
