// Drawn pictures of a furnished room, as one would see it with the nearer walls taken away. They stand
// in for the frames that the editor sends with a client's version.

import sharp from 'sharp'
import {
  describeFurniture,
  furniturePartAppearance,
  type ProjectItem,
} from '../../../src/core/furniture-shapes/index.ts'
import { ceilingHeightAt, ceilingPolygons, roomOutline } from '../../../src/core/room-spec/index.ts'
import { lerp } from '../../../src/core/room-spec/polygons.ts'
import type { PlanPoint, RoomSpec, SpecWall } from '../../../src/core/room-spec/types.ts'
import { box, moved, type Triangles, turnedY } from './shapes.ts'
import { channelsOf, cross, dot, faceNormal, minus, unit, type Vector } from './vectors.ts'

/**
 * A flat polygon of one colour, with y pointing up. Its corners must run around the edge in order,
 * since they go into an SVG polygon as they stand. One normal serves the whole face, both for
 * hiding it and for shading it.
 */
interface Face {
  corners: Vector[]
  /** Where the face's front looks: from behind it is not drawn. */
  normal: Vector
  color: string
}

export interface DrawnView {
  /**
   * Must differ from `target` and must not lie straight above or below it: the cross product with
   * the vertical would then be zero and give no direction to the right.
   */
  eye: Vector
  target: Vector
  /** Larger brings the room nearer. */
  zoom: number
  furniture: readonly ProjectItem[]
  lamps: readonly PlanPoint[]
}

/**
 * The scale of the picture depends on the height alone, so a larger width shows more at the sides
 * without enlarging anything.
 */
const SIZE = { width: 1600, height: 1000 }
/**
 * Made a unit vector so that its dot product with a unit normal stays between -1 and 1, on which
 * the range of `shade` relies.
 */
const SUN: Vector = unit([0.35, 0.85, 0.4])

export async function drawRoom(
  spec: RoomSpec,
  { eye, target, zoom, furniture, lamps }: DrawnView,
): Promise<Uint8Array> {
  // Three perpendicular directions form the camera. `up` needs no `unit`, being the cross product
  // of two perpendicular unit vectors.
  const ahead = unit(minus(target, eye))
  const right = unit(cross(ahead, [0, 1, 0]))
  const up = cross(right, ahead)
  // Perspective: the farther along `ahead` a corner lies, the smaller its offset. With zoom 1, a
  // corner 5 units ahead and 1 to the right has scale 1000 / 5 = 200 and lands at x = 800 + 200 =
  // 1000. The y offset is subtracted because SVG counts downwards. Corners have to lie in front of
  // the eye, as nothing is clipped before the division.
  const onPicture = (corner: Vector) => {
    const way = minus(corner, eye)
    const scale = (zoom * SIZE.height) / dot(way, ahead)
    const [x, y] = [dot(way, right) * scale, dot(way, up) * scale]
    return `${(SIZE.width / 2 + x).toFixed(1)},${(SIZE.height / 2 - y).toFixed(1)}`
  }
  // One corner is enough, because a flat face has the eye on the same side of all its corners. A
  // face without corners falls back to the eye itself, gives 0 and is not drawn.
  const isSeen = ({ corners: [corner = eye], normal }: Face) => dot(normal, minus(eye, corner)) > 0
  const polygon = ({ corners, normal, color }: Face) => {
    // Between 0.8 and 1. The absolute value lights opposite sides alike: the floor and a ceiling
    // both get about 0.97.
    const shade = 0.8 + 0.2 * Math.abs(dot(normal, SUN))
    const paint = `color="rgb(${channelsOf(color).map((value) => Math.round(value * shade))})"`
    const points = corners.map(onPicture).join(' ')
    // The stroke has the colour of the fill and covers the hairlines that would otherwise show
    // between neighbouring triangles.
    return `<polygon points="${points}" ${paint} fill="currentColor" stroke="currentColor"/>`
  }
  const away = ([x, y, z]: Vector) => Math.hypot(x - eye[0], y - eye[1], z - eye[2])
  // SVG paints later shapes over earlier ones, so the farthest body comes first. Distance is taken
  // to the centre of a whole body, and a piece of furniture is sorted part by part.
  const bodies = [...columns(spec), ...furniture.flatMap((item) => furnitureBodies(item, spec))]
    .map((body) => ({ ...body, distance: away(body.centre) }))
    .sort((one, other) => other.distance - one.distance)
  // Room faces go first and so lie beneath every body. An eye with y below 0 looks up through the
  // floor, which faces upwards and is dropped by `isSeen`.
  const faces = [...roomFaces(spec, lamps, eye[1] < 0), ...bodies.flatMap(facesOf)]
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE.width}" height="${SIZE.height}">
    <rect width="100%" height="100%" fill="#e9edf1"/>${faces.filter(isSeen).map(polygon).join('')}</svg>`
  return sharp(Buffer.from(svg)).png().toBuffer()
}

/** The demo rooms have straight walls only. From above their ceilings are taken away. */
function roomFaces(spec: RoomSpec, lamps: readonly PlanPoint[], isFromBelow: boolean): Face[] {
  const ceiling = (points: readonly PlanPoint[], height: number, color: string): Face => ({
    corners: points.map(({ x, z }) => [x, height, z]),
    normal: [0, -1, 0],
    color,
  })
  // These faces are not sorted by distance, so their order here is the order of painting. Lamps
  // come last, or the ceiling would cover them; they also hang 0.01 below it.
  return [
    {
      corners: roomOutline(spec).map(({ x, z }) => [x, 0, z]),
      normal: [0, 1, 0],
      color: '#c2a988',
    },
    ...spec.walls.flatMap((wall) => wallFaces(spec, wall)),
    ...ceilingPolygons(spec).flatMap(({ height, polygons }) =>
      polygons.map((piece) => ceiling(piece, height, '#f6f4ee')),
    ),
    ...(isFromBelow ? spec.steps : []).map(
      ({ a, b, low, high, lowSide }): Face => ({
        corners: upright(a, b, low, high),
        normal: [-lowSide.x, 0, -lowSide.z],
        color: '#e4e0d6',
      }),
    ),
    ...lamps.map((lamp) => ceiling(disc(lamp), ceilingHeightAt(spec, lamp) - 0.01, '#ffcf70')),
  ]
}

function wallFaces(spec: RoomSpec, { id, index, length, inward, segments }: SpecWall): Face[] {
  // The remainder joins the last vertex back to the first: in a room of four, wall 3 runs from
  // vertex 3 to vertex 0. A wall whose vertex is not found yields no faces.
  const [from, to] = [spec.vertices[index], spec.vertices[(index + 1) % spec.vertices.length]]
  if (!from || !to) return []
  // `start` and `end` are distances along the wall, turned into shares for `lerp`: from 1 to 2 on
  // a wall of length 4 gives 0.25 and 0.5.
  const piece = (start: number, end: number, [low, high]: [number, number], color: string) => ({
    corners: upright(lerp(from, to, start / length), lerp(from, to, end / length), low, high),
    normal: [inward.x, 0, inward.z] as const,
    color,
  })
  const openings = spec.openings.filter(({ wallId }) => wallId === id)
  // Openings lie in the plane of the wall and are simply painted over it: the wall first, then the
  // white frame, then the inner part, 0.06 smaller on each side.
  return [
    ...segments.map(({ from: start, to: end, height }) =>
      piece(start, end, [0, height], '#eeece6'),
    ),
    ...openings.flatMap(({ type, offset, width, sill, height }) => {
      const frame = 0.06
      const [end, top] = [offset + width, sill + height]
      const inner = type === 'door' ? '#a98c6a' : '#bfdcef'
      return [
        piece(offset, end, [sill, top], '#ffffff'),
        piece(offset + frame, end - frame, [sill + frame, top - frame], inner),
      ]
    }),
  ]
}

/**
 * Goes around the rectangle. Swapping the last two corners would make the outline cross itself.
 */
const upright = (a: PlanPoint, b: PlanPoint, low: number, high: number): Vector[] => [
  [a.x, low, a.z],
  [b.x, low, b.z],
  [b.x, high, b.z],
  [a.x, high, a.z],
]

/**
 * Sixteen steps of π/8 make one full turn, with a radius of 0.08.
 */
const disc = ({ x, z }: PlanPoint): PlanPoint[] =>
  Array.from({ length: 16 }, (_, step) => ({
    x: x + 0.08 * Math.cos((step * Math.PI) / 8),
    z: z + 0.08 * Math.sin((step * Math.PI) / 8),
  }))

/**
 * `triangles` is a flat list of corners, three to a triangle. `centre` serves only for sorting by
 * distance.
 */
interface Body {
  centre: Vector
  triangles: Triangles
  color: string
}

/**
 * The box is raised by half its height to stand on the floor, and turned while still at the
 * origin. Turned after the move, it would swing around the origin of the room instead of its own
 * axis.
 */
const columns = ({ obstacles }: RoomSpec): Body[] =>
  obstacles.map(({ x, z, width, height, depth, rotation }) => ({
    centre: [x, height / 2, z],
    triangles: moved(turnedY(box([width, height, depth], [0, height / 2, 0]), -rotation), [
      x,
      0,
      z,
    ]),
    color: '#dedbd3',
  }))

/**
 * The ceiling height is taken at the item's own point, so it follows the level the item stands
 * under. `place` moves a part's centre just as it moves the part's corners, by treating it as a
 * list of one point; otherwise the sorting would use a wrong place.
 */
function furnitureBodies(item: ProjectItem, spec: RoomSpec): Body[] {
  return describeFurniture(item, { ceiling: ceilingHeightAt(spec, item) }).map((part) => {
    const place = (triangles: Triangles) =>
      moved(turnedY(triangles, item.rotationY), [item.x, 0, item.z])
    return {
      centre: place([part.at])[0] ?? part.at,
      triangles: place(box(part.size, part.at)),
      color: furniturePartAppearance(item, part).color,
    }
  })
}

/**
 * Thirty-six corners give twelve faces. The normal is worked out from the order of the corners, so
 * a triangle wound the other way would count as seen from behind and vanish.
 */
function facesOf({ triangles, color }: Body): Face[] {
  return Array.from({ length: triangles.length / 3 }, (_, index) => {
    const corners = triangles.slice(index * 3, index * 3 + 3)
    return { corners, normal: faceNormal(corners), color }
  })
}
