// What stands in a room, as a measurer knows it: by its distances from two walls. These are true whatever the plan
// says, and tell where on it each thing belongs.

import type { EstimateRoom } from '../../../src/core/estimate-model/types.ts'
import {
  cutoutCenterFromWalls,
  cutoutWallDistanceMm,
  wallDirectionDeg,
} from '../../../src/core/measurement-plan/index.ts'
import type { ContourVertex, Cutout, Point } from '../../../src/core/measurement-plan/types.ts'
import { obstacleAsHole, pointAsHole } from '../../../src/core/new-contour/as-holes.ts'
import { pointInPolygon } from '../../../src/core/room-spec/index.ts'
import { toPlan } from '../../../src/core/room-spec/outline.ts'

type Contour = readonly ContourVertex[]
export type Wall = readonly [from: Point, to: Point]

interface Place {
  /** Where these two walls truly run: a niche or a step may leave pieces of them. */
  walls: readonly [Wall, Wall]
  distancesMm: readonly [number, number]
}

export interface Thing {
  kind: 'pipe' | 'column' | 'level' | 'seam'
  id: string
  form: Pick<Cutout, 'shape' | 'widthMm' | 'heightMm'>
  /** A level of the ceiling has one for each of its corners. */
  places: Place[]
}

/** The workshop cuts a hole so exactly. */
const MAX_OFF_MM = 25
const found = { origin: 'manual', confirmed: true } as const

export function wallAt(corners: Contour, index: number): Wall {
  const [from, to] = [0, 1].map((end) => corners.at((index + end) % corners.length))
  if (!from || !to) throw new Error('The room lacks a wall')
  return [from, to]
}

/** The walls that are pieces of this one, in a contour of which these are the true corners. */
function piecesOf([from, to]: Wall, corners: Contour): number[] {
  const [alongMm, downMm] = [to.xMm - from.xMm, to.yMm - from.yMm]
  const asideMm = ({ xMm, yMm }: Point) =>
    Math.abs(alongMm * (yMm - from.yMm) - downMm * (xMm - from.xMm)) / Math.hypot(alongMm, downMm)
  return [...corners.keys()].filter(
    (index) => !corners[index]?.arc && wallAt(corners, index).every((end) => asideMm(end) < 2),
  )
}

/** Where a thing belongs in a contour. Throws if one of its walls has gone. */
function placesIn(contour: Contour, corners: Contour, { form, places }: Thing) {
  return places.map(({ walls, distancesMm }) => {
    const [first = -1, second = -1] = walls.map((wall) => piecesOf(wall, corners)[0] ?? -1)
    const turned = { ...form, rotationDeg: wallDirectionDeg(contour, first) }
    const centre = cutoutCenterFromWalls(contour, turned, [
      { edgeIndex: first, distanceMm: distancesMm[0] },
      { edgeIndex: second, distanceMm: distancesMm[1] },
    ])
    const anchorEdgeIds = [first, second].flatMap((wall) => contour[wall]?.id ?? [])
    return { ...turned, ...centre, anchorEdgeIds }
  })
}

/** Puts a thing where it belongs, as whoever was asked to look at it does. */
export function put(room: EstimateRoom, corners: Contour, thing: Thing): void {
  const { measurement, obstacles = [], ceilingZones = [] } = room
  const { vertices, cutouts = [] } = measurement
  const { id, kind, places } = thing
  if (kind === 'seam') {
    const [seamEdgeIndex = 0] = places.flatMap(({ walls }) => piecesOf(walls[0], corners))
    const seamEdgeId = vertices[seamEdgeIndex]?.id ?? ''
    room.production = { canvasWidthCm: 320, mount: null, seamEdgeIndex, seamEdgeId }
    return
  }
  const placed = placesIn(vertices, corners, thing)
  const [first] = placed
  if (!first) return
  const withThing = <Item extends { id: string }>(list: Item[], item: Item) =>
    list.some((one) => one.id === id)
      ? list.map((one) => (one.id === id ? item : one))
      : [...list, item]
  if (kind === 'pipe') measurement.cutouts = withThing(cutouts, { id, label: '', ...first })
  else if (kind === 'column') {
    const { xMm, yMm, rotationDeg, widthMm, heightMm: depthMm } = first
    const column = { ...found, id, type: 'column', attach: 'floor', heightMm: 2700 } as const
    const place = { xMm, yMm, rotationDeg, widthMm, depthMm }
    room.obstacles = withThing(obstacles, { ...column, ...place })
  } else {
    const boundary = placed.map(({ xMm, yMm }, index) => ({ id: `k${index}`, xMm, yMm }))
    room.ceilingZones = withThing(ceilingZones, { ...found, id, heightMm: 2500, boundary })
  }
}

/** Null: nothing is left of one of its walls, and nobody could tell. */
export function isInPlace(room: EstimateRoom, corners: Contour, thing: Thing): boolean | null {
  const { vertices, cutouts } = room.measurement
  const { id, kind, places } = thing
  const pieces = places.map(({ walls }) => walls.map((wall) => piecesOf(wall, corners)))
  if (pieces.flat().some((walls) => walls.length === 0)) return null
  if (kind === 'seam') {
    const wall = vertices.findIndex((corner) => corner.id === room.production?.seamEdgeId)
    return pieces[0]?.[0]?.includes(wall) ?? false
  }
  const column = room.obstacles?.find((one) => one.id === id)
  const level = room.ceilingZones?.find((one) => one.id === id)
  const holes = level
    ? level.boundary.flatMap((point) => ('xMm' in point ? pointAsHole('', point) : []))
    : [column ? obstacleAsHole(column) : cutouts?.find((one) => one.id === id)]
  return places.every(({ distancesMm }, place) =>
    distancesMm.every((distanceMm, wall) =>
      pieces[place]?.[wall]?.some((piece) => {
        const hole = holes[place]
        const presentMm = hole && cutoutWallDistanceMm(vertices, hole, piece)
        return Math.abs((presentMm ?? Number.NaN) - distanceMm) <= MAX_OFF_MM
      }),
    ),
  )
}

/** Whether all that stands in the room would still stand inside one with these corners, and have its walls. */
export function hasRoomFor(things: readonly Thing[], corners: Contour): boolean {
  const outline = corners.map(toPlan)
  return things.every((thing) => {
    const walls = thing.places.flatMap((place) => place.walls)
    if (walls.some((wall) => piecesOf(wall, corners).length === 0)) return false
    if (thing.kind === 'seam') return true
    const places = placesIn(corners, corners, thing)
    const middleOf = (axis: 'xMm' | 'yMm') =>
      places.reduce((sum, place) => sum + place[axis], 0) / places.length
    const middle = { xMm: middleOf('xMm'), yMm: middleOf('yMm') }
    const reachMm = Math.min(thing.form.widthMm, thing.form.heightMm) / 2
    const ends = places.flatMap(({ xMm, yMm }) =>
      [-1, 1].flatMap((x) =>
        [-1, 1].map((y) => ({ xMm: xMm + x * reachMm, yMm: yMm + y * reachMm })),
      ),
    )
    // Whatever touches a wall ends on the outline itself.
    const inner = ends.map(({ xMm, yMm }) => ({
      xMm: middle.xMm + 0.95 * (xMm - middle.xMm),
      yMm: middle.yMm + 0.95 * (yMm - middle.yMm),
    }))
    return [middle, ...inner].every((point) => pointInPolygon(toPlan(point), outline))
  })
}
