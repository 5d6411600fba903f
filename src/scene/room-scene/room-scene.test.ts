/*
 * Checks the measured room in two stages, first as a plain description and then as meshes. Sample
 * rooms are given in millimetres, while the expected results are in metres. The description is
 * compared by ids and heights, with the faces of the first wall turned into short strings. The
 * meshes are checked by their marks, by the direction of their normals and by the signed volume of
 * closed bodies, which shows a hole or a face turned over. The walls from `buildWalls` start from
 * the same described faces and must come out as one body for each wall.
 */
import { Box3, type BufferGeometry, type Mesh, MeshBasicMaterial, Vector3 } from 'three'
import { describe, expect, test } from 'vitest'
import { built, cutout, level, opening, vertices } from '../../core/room-spec/sample-rooms.ts'
import { library } from '../library.ts'
import { buildRoomGroup, buildThreeRoom, buildWalls, describeRoomScene } from './index.ts'

const RECTANGLE = '0 0, 5000 0, 5000 4000, 0 4000'
/**
 * `more` is spread last, so a `measurement` in it replaces the default one whole and has to repeat
 * the mode, vertices and height.
 */
const room = (more: object = {}, points: unknown = vertices(RECTANGLE)) =>
  built({ measurement: { mode: 'contour', vertices: points, heightMm: 2700 }, ...more })

/** "from–to low–high", metres along the first wall. */
const firstWall = (spec: ReturnType<typeof room>) =>
  describeRoomScene(spec)
    .wallFaces.filter(({ wallId }) => wallId === 'v0')
    .map(({ a, b, y0, y1 }) => `${a.x}–${b.x} ${y0}–${y1}`)

describe('what there is to draw', () => {
  test('an empty room: floor, four walls, one ceiling', () => {
    const { floor, wallFaces, ceilings, steps, openings, obstacles } = describeRoomScene(room())
    expect(floor.polygon).toHaveLength(4)
    expect(wallFaces.map(({ id, y0, y1 }) => [id, y0, y1])).toEqual(
      ['v0', 'v1', 'v2', 'v3'].map((id) => [`wall:${id}`, 0, 2.7]),
    )
    expect(ceilings.map(({ id }) => id)).toEqual(['ceiling:base:0'])
    expect([steps, openings, obstacles]).toEqual([[], [], []])
  })

  // In the first row the door starts at 500 and is 900 wide, hence the piece 0.5–1.4; being 2000
  // high, it leaves only 2–2.7 above it. The window from 900 to 2300 leaves a face below and one
  // above.
  const walls: [what: string, features: object, faces: string[]][] = [
    [
      'a door and a window',
      { openings: [opening('door', 500, 900, 0, 2000), opening('window', 2000, 1500, 900, 1400)] },
      [
        '0–0.5 0–2.7',
        '0.5–1.4 2–2.7',
        '1.4–2 0–2.7',
        '2–3.5 0–0.9',
        '2–3.5 2.3–2.7',
        '3.5–5 0–2.7',
      ],
    ],
    [
      'a door as high as the room',
      { openings: [opening('door', 500, 900, 0, 2700)] },
      ['0–0.5 0–2.7', '1.4–5 0–2.7'],
    ],
    [
      'a lower ceiling over a part of it',
      { ceilingZones: [level('low', 2400, '3000 0, 5000 0, 5000 4000, 3000 4000')] },
      ['0–3 0–2.7', '3–5 0–2.4'],
    ],
  ]
  // Each row is registered as a test of its own, so one failing row does not hide the others.
  for (const [what, features, faces] of walls)
    test(`a wall with ${what}`, () => expect(firstWall(room(features))).toEqual(faces))

  test('an arc is cut into as many faces as its angle asks for', () => {
    const round = room({}, vertices(RECTANGLE, { 0: [600, 'out'] }))
    const faces = describeRoomScene(round).wallFaces.filter(({ wallId }) => wallId === 'v0')
    const angle = round.walls[0]?.arc?.theta ?? 0
    // π/36 is 5°, the step when none is given. A remainder still needs a face of its own, hence
    // the rounding up.
    expect(faces).toHaveLength(Math.ceil(angle / (Math.PI / 36)))
    // The three straight walls give one face each, so five in all means that the arc still has two
    // at this coarse step.
    expect(describeRoomScene(round, { arcStepRad: 4 }).wallFaces).toHaveLength(5)
  })

  test('a box hangs from the ceiling, a column stands on the floor', () => {
    const obstacle = (type: string, attach: string, heightMm: number) => ({
      id: type,
      type,
      attach,
      xMm: 2000,
      yMm: 2000,
      widthMm: 400,
      depthMm: 400,
      heightMm,
      rotationDeg: 0,
      origin: 'manual',
      confirmed: true,
    })
    const { obstacles } = describeRoomScene(
      room({ obstacles: [obstacle('box', 'ceiling', 300), obstacle('column', 'floor', 2700)] }),
    )
    // The lower edge of the box is the difference 2.7 - 0.3, which floating point need not hit
    // exactly, so it is compared as rounded text. The upper edges are not calculated from a
    // difference and can be compared as numbers.
    expect(obstacles.map(({ type, y0, y1 }) => [type, y0.toFixed(2), y1])).toEqual([
      ['box', '2.40', 2.7],
      ['column', '0.00', 2.7],
    ])
  })
})

/** Above 0 when the faces of a closed body look outwards. */
function volumeOf(geometry: BufferGeometry): number {
  const { position } = geometry.attributes
  // A geometry without an index uses its points in order, three to a triangle.
  const index = geometry.index?.array ?? Array.from({ length: position?.count ?? 0 }, (_, at) => at)
  const corners = Array.from(index, (at) =>
    new Vector3().fromBufferAttribute(position as never, at),
  )
  let volume = 0
  for (let at = 0; at < corners.length; at += 3) {
    const [a, b, c] = corners.slice(at, at + 3) as [Vector3, Vector3, Vector3]
    // This is the signed volume of the tetrahedron between the origin and the triangle. In a
    // closed body the parts outside it cancel out, wherever the origin lies; with all faces turned
    // inwards the sum is negative.
    volume += a.dot(b.clone().cross(c)) / 6
  }
  return volume
}

describe('the room as meshes', () => {
  const spec = room({
    openings: [opening('door', 500, 900, 0, 2000)],
    ceilingZones: [level('low', 2400, '3000 0, 5000 0, 5000 4000, 3000 4000')],
    measurement: {
      mode: 'contour',
      vertices: vertices(RECTANGLE),
      heightMm: 2700,
      cutouts: [cutout('circle', '1500 2000', '600 × 600')],
    },
  })
  const meshes = (options: object = {}) =>
    buildRoomGroup(library, spec, options).children as Mesh<BufferGeometry>[]

  test('every face keeps its marks; only wanted ones are built', () => {
    const tags = meshes().map(({ userData }) => userData.tag)
    expect(new Set(tags)).toEqual(new Set(['floor', 'wall', 'ceiling', 'step', 'opening']))
    const wall = new MeshBasicMaterial()
    const some = meshes({ include: ['floor', 'wall'], materials: { wall } })
    // The floor is one. The first wall gives four faces, cut at 0.5 and 1.4 by the door and at 3
    // by the lower ceiling. The wall opposite gives two, and the walls at the sides one each: 1 +
    // 4 + 2 + 1 + 1 = 9.
    expect(some).toHaveLength(9)
    expect(some[1]).toMatchObject({
      name: 'wall:v0',
      material: wall,
      castShadow: false,
      receiveShadow: true,
      userData: { layer: 'architecture', tag: 'wall', id: 'wall:v0', wallId: 'v0' },
    })
  })

  test('floors look up, ceilings down, walls and steps into the room', () => {
    for (const { geometry, userData } of meshes()) {
      // The faces are flat, so the normal of the first point stands for the whole face.
      const normal = new Vector3().fromBufferAttribute(geometry.getAttribute('normal') as never, 0)
      const middle = new Box3().setFromBufferAttribute(geometry.getAttribute('position') as never)
      // From the middle of the face to a point in the middle of the room, 1.2 above the floor.
      // That lies below both ceilings, so the vector points down from them and up from the floor.
      const inwards = new Vector3(2.5, 1.2, 2).sub(middle.getCenter(new Vector3()))
      // The step stands at x = 3 and must look towards the lower part beyond it, while the middle
      // of the room at x = 2.5 lies behind it. The general check would therefore fail for a
      // correct step.
      if (userData.tag === 'step')
        expect(normal.x).toBeCloseTo(1) // towards the lower ceiling
      else expect(normal.dot(inwards), userData.id).toBeGreaterThan(0)
    }
  })

  test('thick walls are closed boxes round the measured line', () => {
    const [wall] = meshes({ include: ['wall'], wallThickness: 0.09 })
    const box = new Box3().setFromBufferAttribute(wall?.geometry.getAttribute('position') as never)
    // The first face is the piece before the door, 0 to 0.5 along z = 0, and half of 0.09 lies on
    // each side of the line. Rounding to text also hides the loss from 32-bit positions.
    expect(box.min.toArray().map((value) => value.toFixed(3))).toEqual(['0.000', '0.000', '-0.045'])
    expect(box.max.toArray().map((value) => value.toFixed(3))).toEqual(['0.500', '2.700', '0.045'])
    expect(volumeOf(wall?.geometry as BufferGeometry)).toBeCloseTo(0.5 * 2.7 * 0.09)
  })

  // The last number is the front area that remains, and the test multiplies it by the thickness.
  // With door and window it is 13.5 - 1.8 - 2.1 = 9.6, which makes 0.864 at a thickness of 0.09.
  const walls: [what: string, features: object, corners: string, volume: number][] = [
    [
      'with door and window',
      { openings: [opening('door', 500, 900, 0, 2000), opening('window', 2000, 1500, 900, 1400)] },
      RECTANGLE,
      5 * 2.7 - 0.9 * 2 - 1.5 * 1.4,
    ],
    [
      'with an opening up to the ceiling',
      { openings: [opening('door', 500, 900, 0, 2700)] },
      RECTANGLE,
      4.1 * 2.7,
    ],
  ]
  for (const [what, features, corners, area] of walls)
    test(`a wall ${what} is one closed body`, () => {
      const { wallFaces } = describeRoomScene(room(features, vertices(corners)))
      const material = new MeshBasicMaterial()
      const [wall, ...others] = buildWalls(wallFaces, { material, thickness: 0.09 })
      // Four walls give four meshes, although the first one is described by several faces.
      expect(others).toHaveLength(3)
      expect(wall?.userData).toEqual({
        layer: 'architecture',
        tag: 'wall',
        id: 'wall:v0',
        wallId: 'v0',
      })
      expect(volumeOf(wall?.geometry as BufferGeometry)).toBeCloseTo(area * 0.09)
      const [sheet] = buildWalls(wallFaces, { material })
      // Without a thickness the wall is expected as a closed sheet of 2 mm, for 9.6 a volume of
      // 0.0192. The default tolerance of 0.005 would be too coarse for so small a number, hence
      // the four digits.
      expect(volumeOf(sheet?.geometry as BufferGeometry)).toBeCloseTo(area * 0.002, 4)
    })

  test('a description made by hand is drawn too', () => {
    const layer = 'architecture'
    // The points (0, 0), (1, 1) and (2, 4) do not lie on one line, so they form a real triangle.
    const polygon = [0, 1, 2].map((x) => ({ x, z: x * x }))
    const [a, b] = [
      { x: 0, z: 0 },
      { x: 1, z: 0 },
    ]
    // This has no `bounds`, no fingerprint and a wall without `inward`, which the types allow; the
    // builder must manage without them.
    const group = buildThreeRoom(library, {
      schemaVersion: 1,
      fingerprint: null,
      ceilings: [],
      steps: [],
      openings: [],
      obstacles: [],
      floor: { layer, tag: 'floor', id: 'floor', y: 0, polygon },
      wallFaces: [
        { layer, tag: 'wall', id: 'wall:v1', wallId: 'v1', inward: null, a, b, y0: 0, y1: 2 },
      ],
    })
    expect(group.children).toHaveLength(2)
  })
})
