// Each wall as one closed body. Boxes that only touch show their hidden ends as dotted lines, where
// rounding parts them; here neighbours share their corners.

import { BufferGeometry, Float32BufferAttribute, type Material, Mesh } from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import type { PlanPoint } from '../../core/room-spec/index.ts'
import { endsRoundCorners, faceNormal } from '../corners.ts'
import { fitIntoWall } from '../wall-fittings.ts'
import type { WallFace } from './types.ts'

interface WallOptions {
  material: Material
  /** Half of it lies on each side of the measured line. Without it the wall is thin as paper, right behind the line. */
  thickness?: number
}

/** Skirting and furniture end on the measured line: an outer face in the same place would flicker with theirs. */
const PAPER_M = 0.002

/** One mesh for each wall, marked as `buildThreeRoom` marks the single faces. */
export function buildWalls(
  wallFaces: readonly WallFace[],
  { material, thickness = 0 }: WallOptions,
): Mesh<BufferGeometry, Material>[] {
  const ids = [...new Set(wallFaces.map(({ wallId }) => wallId))]
  const walls = ids.map((id) => columnsOf(wallFaces.filter(({ wallId }) => wallId === id)))
  return ids.map((wallId, index) => {
    const others = walls.toSpliced(index, 1).flat()
    const columns = (walls[index] ?? []).map((column) => ({
      ...column,
      ...endsRoundCorners(column, others, thickness / 2),
    }))
    const mesh = new Mesh(wallGeometry(columns, thickness), material)
    mesh.name = `wall:${wallId}`
    mesh.userData = { layer: 'architecture', tag: 'wall', id: mesh.name, wallId }
    mesh.castShadow = true
    mesh.receiveShadow = true
    return mesh
  })
}

/** A stretch of the wall without an upright edge in it: its faces stand right above each other. */
interface Column {
  a: PlanPoint
  b: PlanPoint
  /** Unit vector into the room. */
  inward: PlanPoint
  faces: WallFace[]
}

/** An upright edge between two columns. */
interface Post {
  inner: PlanPoint
  outer: PlanPoint
  inward: PlanPoint
}

function wallGeometry(columns: readonly Column[], thickness: number): BufferGeometry {
  const faces = columns.flatMap((column) => column.faces)
  const levels = [...new Set(faces.flatMap(({ y0, y1 }) => [y0, y1]))].sort((a, b) => a - b)
  const isSolid = (column: number, row: number) => {
    const middle = ((levels[row] ?? Number.NaN) + (levels[row + 1] ?? Number.NaN)) / 2
    return !!columns[column]?.faces.some(({ y0, y1 }) => y0 < middle && middle < y1)
  }
  const bodies = columns.map((column, index) => {
    const body = createBody()
    const from = postBetween(columns[index - 1], column, column.a, thickness)
    const to = postBetween(column, columns[index + 1], column.b, thickness)
    const along = { x: column.b.x - column.a.x, y: 0, z: column.b.z - column.a.z }
    for (let row = 0; row < levels.length - 1; row += 1) {
      if (!isSolid(index, row)) continue
      const [low = 0, high = 0] = levels.slice(row, row + 2)
      const heights = [low, high] as const
      body.upright([from.inner, to.inner], heights, [from.inward, to.inward])
      body.upright([from.outer, to.outer], heights, [from.inward, to.inward].map(opposite))
      if (!isSolid(index - 1, row))
        body.upright([from.inner, from.outer], heights, [opposite(along)])
      if (!isSolid(index + 1, row)) body.upright([to.inner, to.outer], heights, [along])
      if (!isSolid(index, row - 1)) body.level([from, to], low, -1)
      if (!isSolid(index, row + 1)) body.level([from, to], high, 1)
    }
    const geometry = body.geometry()
    fitIntoWall(geometry, column)
    return geometry
  })
  return mergeGeometries(bodies)
}

const isSame = (one: PlanPoint, other: PlanPoint) =>
  Math.hypot(one.x - other.x, one.z - other.z) < 1e-6
const opposite = ({ x, z }: PlanPoint): PlanPoint => ({ x: -x, z: -z })

/** An opening up to the ceiling leaves a column without faces. */
function columnsOf(faces: readonly WallFace[]): Column[] {
  const columns: Column[] = []
  const begin = (a: PlanPoint, b: PlanPoint, wanted: PlanPoint | null) => {
    const column: Column = { a, b, inward: faceNormal({ a, b, inward: wanted }), faces: [] }
    columns.push(column)
    return column
  }
  for (const face of faces) {
    const last = columns.at(-1)
    if (last && isSame(last.a, face.a)) {
      last.faces.push(face)
      continue
    }
    if (last && !isSame(last.b, face.a)) begin(last.b, face.a, face.inward)
    begin(face.a, face.b, face.inward).faces.push(face)
  }
  return columns
}

/** On an arc the columns meet at a mitre, and the light runs smoothly over it. */
function postBetween(
  before: Column | undefined,
  after: Column | undefined,
  { x, z }: PlanPoint,
  thickness: number,
): Post {
  const [one, other] = [before ?? after, after ?? before]
  const sum = {
    x: (one?.inward.x ?? 0) + (other?.inward.x ?? 0),
    z: (one?.inward.z ?? 0) + (other?.inward.z ?? 0),
  }
  const length = Math.hypot(sum.x, sum.z) || 1
  const inward = { x: sum.x / length, z: sum.z / length }
  // |sum| is twice the cosine of half the angle between the columns.
  const at = (metres: number): PlanPoint => {
    const reach = (2 * metres) / length
    return { x: x + inward.x * reach, z: z + inward.z * reach }
  }
  return { inner: at(thickness / 2), outer: at(-(thickness / 2 || PAPER_M)), inward }
}

type Triple = [x: number, y: number, z: number]

/** Collects faces; each is turned so that its front looks where its light comes from. */
function createBody() {
  const position: number[] = []
  const normal: number[] = []

  function quad(corners: readonly Triple[], normals: readonly Triple[]) {
    const [p, q, r] = corners as [Triple, Triple, Triple]
    const [u, v] = [q, r].map((point) => point.map((value, axis) => value - (p[axis] ?? 0)))
    const [ux = 0, uy = 0, uz = 0] = u ?? []
    const [vx = 0, vy = 0, vz = 0] = v ?? []
    const front = [uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx]
    const looksAway = front.reduce((sum, value, axis) => sum + value * (normals[0]?.[axis] ?? 0), 0)
    for (const corner of looksAway < 0 ? [0, 2, 1, 0, 3, 2] : [0, 1, 2, 0, 2, 3]) {
      position.push(...(corners[corner] ?? []))
      normal.push(...(normals[corner] ?? []))
    }
  }

  return {
    /** `looksTo`: the direction of the face at both ends, or one for all of it. */
    upright(
      ends: [PlanPoint, PlanPoint],
      [low, high]: readonly [number, number],
      looksTo: PlanPoint[],
    ) {
      const [a, b] = ends
      const [start, end] = [looksTo[0], looksTo.at(-1)].map((towards): Triple => {
        const { x, z } = towards ?? { x: 0, z: 0 }
        const length = Math.hypot(x, z) || 1
        return [x / length, 0, z / length]
      }) as [Triple, Triple]
      quad(
        [
          [a.x, low, a.z],
          [b.x, low, b.z],
          [b.x, high, b.z],
          [a.x, high, a.z],
        ],
        [start, end, end, start],
      )
    },
    level([from, to]: [Post, Post], y: number, up: 1 | -1) {
      const corners = [from.inner, to.inner, to.outer, from.outer]
      quad(
        corners.map(({ x, z }): Triple => [x, y, z]),
        corners.map((): Triple => [0, up, 0]),
      )
    },
    geometry() {
      const geometry = new BufferGeometry()
      geometry.setAttribute('position', new Float32BufferAttribute(position, 3))
      geometry.setAttribute('normal', new Float32BufferAttribute(normal, 3))
      // No picture lies on a wall, but the frames have these coordinates, too: for another choice of attributes the
      // graphics card's driver would build the program of all lights once more, before the first picture.
      geometry.setAttribute(
        'uv',
        new Float32BufferAttribute(Array((position.length / 3) * 2).fill(0), 2),
      )
      return geometry
    },
  }
}
