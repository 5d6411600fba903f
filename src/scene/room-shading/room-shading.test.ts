/*
 * Checks where shades lie, how wide they are and which way they face, using small rooms whose
 * numbers can be worked out by hand. Plans and openings are given in millimetres, while every
 * strip comes back in metres. A plan becomes a spec, its ceiling edges become strips, and these
 * are either measured directly or first passed through the joining or the turning step. The
 * cutting of spans, the pads under furniture and the buffers are tested on plain values.
 */
import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { buildCircle } from '../../core/measurement-plan/index.ts'
import type { RoomSpec } from '../../core/room-spec/index.ts'
import { pointInPolygon } from '../../core/room-spec/polygons.ts'
import { built, opening, vertices } from '../../core/room-spec/sample-rooms.ts'
import { ceilingEdges } from '../../core/three-d-room/index.ts'
import { cutSpans, type ShadeStrip, shadePads, shadeStrips, stripBuffers } from './index.ts'
import { facingRoom, joinedShades } from './joined.ts'
import { shadesAtOpenings } from './openings.ts'

type Hole = Parameters<typeof opening>

/** 4 × 3 m unless another plan is given; the openings stand in the wall along x. */
const room = (holes: Hole[] = [], plan = '0 0, 4000 0, 4000 3000, 0 3000') =>
  built({
    measurement: { mode: 'contour', heightMm: 2700, vertices: vertices(plan) },
    openings: holes.map((hole, index) => ({ ...opening(...hole), id: `o${index}` })),
  })

/**
 * Spreading the spec hands over its openings and vertices. Without the vertices no piece would
 * know its place on the wall, and no opening would cut a shade.
 */
const stripsOf = (spec: RoomSpec, drop = 0) =>
  shadeStrips(ceilingEdges(spec), spec.walls, { drop, ...spec })

/**
 * Rounds to millimetres, so that floating-point noise doesn't fail an exact comparison.
 */
const short = (value: number) => Number(value.toFixed(3))
/** Where the shades of one kind begin and end along the wall with the openings. */
const spans = (strips: ShadeStrip[], kind: string, height: number) =>
  strips
    .filter(({ kind: own, corners: [a, b, c] }) => {
      // The wall along x has z = 0 and its shades are lifted 0.004 off it. The upright corner
      // shades lie there too, but the height test drops them: they span the full 2.7, not 0.45.
      const isOnWall = [a, b].every(([, , z]) => Math.abs(z) < 0.01)
      return own === kind && isOnWall && Math.abs(Math.abs(c[1] - a[1]) - height) < 0.001
    })
    .map(({ corners: [a, b] }) => [a[0], b[0]].map(short))

test('a plain room is shaded along every joint and in every corner', () => {
  const kinds = stripsOf(room()).map(({ kind }) => kind)
  const count = (kind: string) => kinds.filter((own) => own === kind).length
  expect(['floor', 'ceiling', 'wall', 'wallTop'].map(count)).toEqual([4, 4, 12, 4])
  expect(stripsOf(room(), 1.85)).toEqual([]) // The shades of floor and ceiling would meet.
})

// Each hole is 0.06 wider on both sides, so a door from 1.0 to 1.8 cuts 0.94 to 1.86. It ends at
// 2.0, below the top band that starts at 2.25; the window's head at 2.3 reaches into that band,
// but its sill at 0.9 clears the lower one.
test('wall shades stop at the frames of what stands in their height', () => {
  const cases: [hole: Hole, low: number[][], top: number[][]][] = [
    [
      ['door', 1000, 800, 0, 2000],
      [
        [0, 0.94],
        [1.86, 4],
      ],
      [[0, 4]],
    ],
    [
      ['window', 1000, 1500, 900, 1400],
      [[0, 4]],
      [
        [0, 0.94],
        [2.56, 4],
      ],
    ],
  ]
  for (const [hole, low, top] of cases) {
    const strips = stripsOf(room([hole]))
    expect(spans(strips, 'wall', 0.45)).toEqual(low)
    expect(spans(strips, 'wallTop', 0.45)).toEqual(top)
  }
})

// With their frames the first two openings cover 0.14 to 1.06 and 0.94 to 2.56, which gives three
// columns. Both heads are at 2.3, so the shade fades to 0.4 / 0.45 = 0.889. In the shared column
// the lowest sill is the door's 0, hence no shade below.
test('above windows and under low ones the shade goes on, once where two share a frame', () => {
  const strips = shadesAtOpenings(
    room([
      ['glass_door_balcony', 200, 800, 0, 2300],
      ['window', 1000, 1500, 300, 2000],
      ['door', 3000, 800, 0, 2000], // Its lintel lies below the shade.
    ]),
    0,
  )
  const shown = strips.map(({ kind, corners: [a, b, c], v }) => [
    ...[kind, short(a[0]), short(b[0]), short(c[1] - a[1]), short(v[2])],
  ])
  expect(shown).toEqual([
    ['wallTop', 0.14, 0.94, -0.4, 0.889],
    ['wallTop', 0.94, 1.06, -0.4, 0.889],
    ['wallTop', 1.06, 2.56, -0.4, 0.889],
    ['wall', 1.06, 2.56, 0.3, 0.667],
  ])
})

test('a corner is shaded up to the door beside it', () => {
  const widths = (offsetMm: number) =>
    stripsOf(room([['door', offsetMm, 800, 0, 2000]]))
      .filter(({ kind, corners: [a, b, c] }) => {
        // An upright first edge marks a corner shade; the next line keeps the one on the wall
        // along x at its start.
        const isUpright = kind === 'wall' && a[0] === b[0] && a[2] === b[2]
        return isUpright && c[2] === a[2] && a[2] < 1 && a[0] < 1
      })
      .map(({ corners: [a, , c] }) => short(Math.abs(c[0] - a[0])))
  expect(widths(200)).toEqual([0.14])
  // The frame begins at -0.01, which leaves no free length at all.
  expect(widths(50)).toEqual([])
})

test('an outward corner has no upright shades', () => {
  const corner = room([], '0 0, 4000 0, 4000 2000, 2000 2000, 2000 4000, 0 4000')
  const upright = stripsOf(corner).filter(
    ({ kind, corners: [a, b] }) => kind === 'wall' && a[1] !== b[1],
  )
  // Five of the six corners turn inward, with two shades each.
  expect(upright).toHaveLength(10)
})

/** The share of the floor near the walls that is shaded never, once, twice … */
function floorCover(strips: readonly ShadeStrip[], places: [x: number, z: number][]) {
  const floor = strips
    .filter(({ kind }) => kind === 'floor')
    .map(({ corners }) => corners.map(([x, , z]) => ({ x, z })))
  return places.map(([x, z]) => floor.filter((shade) => pointInPolygon({ x, z }, shade)).length)
}

test('the shades of two walls meet in each corner but a square one, and on a curved wall without pleats', () => {
  const corner = room([], '0 0, 4000 0, 4000 2000, 2000 2000, 2000 4000, 0 4000')
  // These places lie diagonally past the corner at (2, 2), the farthest about 0.42 away and so
  // still within reach.
  const wedge: [number, number][] = [1.9, 1.8, 1.7].map((x) => [x, x])
  expect(floorCover(stripsOf(corner), wedge)).toEqual([0, 0, 0])
  expect(floorCover(joinedShades(stripsOf(corner)), wedge)).toEqual([1, 1, 1])
  // With no outward corner the ceiling strips are cut nowhere but at their two ends, and come back
  // whole.
  expect(joinedShades(stripsOf(room()))).toEqual(stripsOf(room()))

  const wide = room([], '0 0, 4000 0, 4000 2000, 3000 3000, 0 3000')
  // Both places lie close to the bisector of the 135° corner at (4, 2), where square ends overlap.
  const middle: [number, number][] = [0.1, 0.3].map((away) => [4 - 0.92 * away, 2 - 0.38 * away])
  expect(floorCover(stripsOf(wide), middle)).toEqual([2, 2])
  expect(floorCover(joinedShades(stripsOf(wide)), middle)).toEqual([1, 1])

  const round = built({
    measurement: {
      mode: 'contour',
      heightMm: 2700,
      vertices: buildCircle({ diameterMm: 4000 }),
    },
  })
  const ring = Array.from({ length: 500 }, (_, index): [number, number] => {
    // 79.577 is 500 / 2π, so the places go round once, 0.4 inside the wall.
    const angle = index / 79.577 + 0.001
    return [2 + 1.6 * Math.cos(angle), 1.6 * Math.sin(angle)]
  })
  expect(new Set(floorCover(stripsOf(round), ring))).toContain(2)
  expect(new Set(floorCover(joinedShades(stripsOf(round)), ring))).toEqual(new Set([1]))
})

test('within half a metre of an outward corner the shade of the ceiling grows lighter', () => {
  const plans = [
    '0 0, 4000 0, 4000 2000, 2000 2000, 2000 4000, 0 4000',
    '0 0, 0 4000, 2000 4000, 2000 2000, 4000 2000, 4000 0',
  ]
  for (const plan of plans) {
    const ends = joinedShades(stripsOf(room([], plan)))
      .filter(({ kind }) => kind === 'ceiling')
      .flatMap(({ corners, v }) => corners.map(([x, , z], index) => ({ x, z, v: v[index] ?? 0 })))
    const onJoint = (away: number) =>
      ends.filter(({ x, z }) => Math.hypot(x - 2 - away, z - 2) < 0.001).map(({ v }) => short(v))
    // The joint fades as 1 - away / 0.5, so 0.24 gives 0.52. The cut at 0.52 is the first to reach
    // 0; between it and the wall's end at 2 the others are dropped.
    expect([0, 0.24, 0.52, 2].map((away) => new Set(onJoint(away)))).toEqual(
      [1, 0.52, 0, 0].map((v) => new Set([v])),
    )
  }
})

test('whichever way a room was walked, its shades are seen from inside alone', () => {
  for (const plan of ['0 0, 4000 0, 4000 3000, 0 3000', '0 0, 0 3000, 4000 3000, 4000 0']) {
    const spec = room([], plan)
    const shades = facingRoom(stripsOf(spec), spec.vertices)
    expect(shades).toHaveLength(24)
    for (const { corners } of shades) {
      const [a, b, c] = corners.map(([x, y, z]) => new Vector3(x, y, z)) as [
        Vector3,
        Vector3,
        Vector3,
      ]
      const toMiddle = new Vector3(2, 1.35, 1.5).sub(a)
      // The cross product is the front of the triangle 0, 1, 2 that the buffers draw. `sub`
      // changes its own vector, so `a` must stay untouched here.
      expect(b.sub(a).cross(c.sub(a)).dot(toMiddle)).toBeGreaterThan(0)
    }
  }
})

test('what is left of a stretch between holes', () => {
  expect(cutSpans(0, 3, [[1, 2]])).toEqual([
    [0, 1],
    [2, 3],
  ])
  // A hole that starts before the stretch leaves a left part of negative length, which the filter
  // for slivers removes.
  expect(cutSpans(0, 3, [[-1, 0.01]])).toEqual([[0.01, 3]])
  expect(cutSpans(0, 1, [[0.01, 0.99]])).toEqual([])
})

test('only what stands on the floor has a shadow under it', () => {
  const sofa = { type: 'sofa', x: 1, z: 2, width: 2, depth: 1 }
  const pads = shadePads([
    sofa,
    { ...sofa, type: 'box' },
    { ...sofa, elevation: 0.2 },
    { ...sofa, width: Number.NaN },
  ])
  expect(pads).toHaveLength(1)
  // The spread of 0.22 is added on both sides: 2 + 0.44 = 2.44, of which the sofa fills 2 / 2.44 =
  // 0.82.
  expect(pads[0]).toMatchObject({ width: 2.44, depth: 1.44, y: 0.006, rotationY: 0 })
  expect(pads[0]?.inner.map(short)).toEqual([0.82, 0.694])
})

test('strips become one geometry', () => {
  const [one, other] = stripsOf(room())
  const { position, uv, index } = stripBuffers([one, other] as ShadeStrip[])
  expect([position.length, uv.length]).toEqual([24, 16])
  // Corners aren't shared between strips, so the second one's indices start at 4.
  expect(index).toEqual([0, 1, 2, 0, 2, 3, 4, 5, 6, 4, 6, 7])
})
