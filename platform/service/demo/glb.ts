// Writes a binary glTF model. The demo catalogue's models are made here, so nobody's licence is asked;
// the same parts give the same bytes, and so the same version.

import { hashOf } from '../secrets.ts'
import type { Triangles } from './shapes.ts'
import { channelsOf, dot, faceNormal, unit, type Vector } from './vectors.ts'

/**
 * A part becomes one primitive with its own material. `roughness`, `metalness` and `glow` are
 * shares from 0 to 1; writeGlb fills in 0.5, 0 and 0 when they are left out.
 */
export interface Part {
  triangles: Triangles
  /** "#rrggbb" */
  color: string
  roughness?: number
  metalness?: number
  /** Share of the colour that it sends out by itself. */
  glow?: number
  /** A sheet without thickness, such as a leaf. */
  isThin?: boolean
}

/**
 * The dot product of two unit normals is the cosine of the angle between them, so a product above
 * this, about 0.766, means a turn of less than 40 degrees.
 */
const CREASE = Math.cos((40 * Math.PI) / 180)

export function writeGlb(name: string, parts: readonly Part[]) {
  const chunks: Uint8Array[] = []
  const views: object[] = []
  const accessors: object[] = []
  let length = 0

  // Appends the points as 32-bit floats and returns the index of their accessor. A point takes 12
  // bytes, so a single triangle takes 36 and offsets stay multiples of four.
  function add(points: readonly Vector[]) {
    const bytes = new Uint8Array(new Float32Array(points.flat()).buffer)
    const { min, max } = boundsOf(points)
    // The offset is the length so far, so this has to run before `length` grows below.
    views.push({ buffer: 0, byteOffset: length, byteLength: bytes.length, target: 34962 })
    accessors.push({
      bufferView: views.length - 1,
      componentType: 5126,
      type: 'VEC3',
      count: points.length,
      min: [min.x, min.y, min.z],
      max: [max.x, max.y, max.z],
    })
    chunks.push(bytes)
    length += bytes.length
    return accessors.length - 1
  }

  // Must come before `json`, because `add` fills the views, the accessors and the length that
  // `json` reads. Part 0 gets accessors 0 and 1, part 1 gets 2 and 3. The material index is the
  // part's position, so `materials` has to map the same list in the same order.
  const primitives = parts.map(({ triangles }, material) => ({
    attributes: { POSITION: add(triangles), NORMAL: add(normalsOf(triangles)) },
    material,
  }))
  const json = {
    asset: { version: '2.0', generator: 'korvant demo', copyright: 'Демо-модель проекта' },
    scene: 0,
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0, name }],
    meshes: [{ name, primitives }],
    materials: parts.map(({ color, roughness = 0.5, metalness = 0, glow = 0, isThin = false }) => ({
      pbrMetallicRoughness: {
        baseColorFactor: [...linear(color), 1],
        roughnessFactor: roughness,
        metallicFactor: metalness,
      },
      emissiveFactor: linear(color).map((channel) => channel * glow),
      doubleSided: isThin,
    })),
    buffers: [{ byteLength: length }],
    bufferViews: views,
    accessors,
  }
  const bytes = packed(Buffer.from(JSON.stringify(json)), Buffer.concat(chunks))
  return {
    bytes,
    version: hashOf(bytes).slice(0, 24),
    triangleCount: parts.reduce((sum, { triangles }) => sum + triangles.length / 3, 0),
    bounds: boundsOf(parts.flatMap(({ triangles }) => triangles)),
  }
}

/** The bounds of the numbers as the file has them, which are shorter than ours. */
function boundsOf(points: readonly Vector[]) {
  // Rounds to 32 bits as the stored numbers are: 0.1 is kept as about 0.1000000015, and a bound of
  // plain 0.1 would lie off the data. An empty list gives zeros.
  const edge = (axis: number, pick: typeof Math.min) =>
    points.reduce(
      (found, point) => pick(found, Math.fround(point[axis] ?? 0)),
      Math.fround(points[0]?.[axis] ?? 0),
    )
  const corner = (pick: typeof Math.min) => ({
    x: edge(0, pick),
    y: edge(1, pick),
    z: edge(2, pick),
  })
  return { min: corner(Math.min), max: corner(Math.max) }
}

/** Neighbouring faces that barely turn share their light, so that round bodies look round. */
function normalsOf(triangles: Triangles): Vector[] {
  // Rounding to five decimals lets corners meet despite small errors: 0.1 and 0.100001 both become
  // 10000.
  const keyOf = (corner: Vector) => corner.map((value) => Math.round(value * 1e5)).join()
  // Holds a separate array for each corner, even within one triangle. The comparison `other !==
  // own` below relies on that: it leaves out just this corner's own entry, while equal normals of
  // neighbouring triangles still count.
  const faces = triangles.map((_, index) => {
    const start = index - (index % 3)
    return faceNormal(triangles.slice(start, start + 3))
  })
  const keys = triangles.map(keyOf)
  const meeting = new Map<string, Vector[]>(keys.map((key) => [key, []]))
  for (const [index, face] of faces.entries()) meeting.get(keys[index] ?? '')?.push(face)
  return triangles.map((corner, index) => {
    const own = faces[index] ?? corner
    const alike = (meeting.get(keys[index] ?? '') ?? []).filter(
      (other) => other !== own && dot(own, other) > CREASE,
    )
    // The sum cannot cancel out to zero, since whatever is added lies within 40 degrees of `own`.
    // A corner at a sharp edge finds nothing alike and keeps the normal of its face, so boxes stay
    // crisp.
    return unit(
      alike.reduce<Vector>(
        (sum, next) => [sum[0] + next[0], sum[1] + next[1], sum[2] + next[2]],
        own,
      ),
    )
  })
}

/** The format takes colours as amounts of light. */
const linear = (color: string) =>
  channelsOf(color).map((channel) => Number(((channel / 255) ** 2.2).toFixed(4)))

function packed(json: Buffer, binary: Buffer): Uint8Array<ArrayBuffer> {
  const chunk = (type: number, data: Buffer, filler: number) => {
    // Pads to a multiple of four: 5 bytes get 3 more, 8 get none. The JSON is filled with spaces,
    // which a parser ignores, and the binary part with zeros. The chunk's header counts the padded
    // length.
    const body = Buffer.concat([data, Buffer.alloc((4 - (data.length % 4)) % 4, filler)])
    const head = Buffer.alloc(8)
    head.writeUInt32LE(body.length, 0)
    head.writeUInt32LE(type, 4)
    return Buffer.concat([head, body])
  }
  const chunks = [chunk(0x4e4f534a, json, 0x20), chunk(0x004e4942, binary, 0)]
  const head = Buffer.alloc(12)
  head.write('glTF', 0, 'latin1')
  head.writeUInt32LE(2, 4)
  // The total includes these 12 bytes of header as well as the 8-byte header inside each chunk.
  head.writeUInt32LE(12 + chunks.reduce((sum, { length }) => sum + length, 0), 8)
  return new Uint8Array(Buffer.concat([head, ...chunks]))
}
