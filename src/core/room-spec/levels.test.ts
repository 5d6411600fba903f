/*
 * Checks the ceiling areas and seams by working them out a second, independent way. Sample rooms
 * are given in millimetres and built into specs in metres; their areas are then compared with sums
 * over thin strips, which need only the points where a line crosses an outline. The helpers at the
 * end form that second calculation and share no clipping code with the module under test. Other
 * tests triangulate the ceiling pieces and follow a seam past a hole.
 */
import earcut from 'earcut'
import { describe, expect, test } from 'vitest'
import {
  type CeilingLevel,
  ceilingPolygons,
  ceilingSteps,
  type PlanPoint,
  roomOutline,
  signedArea,
} from './index.ts'
import { built, cutout, level, vertices } from './sample-rooms.ts'

/**
 * The keys serve as test names. The rooms differ in what makes cutting hard: slanted walls,
 * separate arms, curved walls, and holes that lie across a level's border or the room's wall.
 */
const ROOMS: Record<string, unknown> = {
  'slanted walls, two levels side by side, holes across their borders': {
    measurement: {
      heightMm: 2800,
      vertices: vertices('0 0, 5200 400, 6100 3900, 2500 4700, -300 2600'),
      cutouts: [
        cutout('circle', '2000 2000', '500 × 500'),
        cutout('rect', '3000 3200', '700 × 300', 25),
        cutout('ellipse', '900 900', '600 × 300', -40),
      ],
    },
    ceilingZones: [
      level('left', 2500, '900 900, 2000 900, 2000 3000, 900 3000'),
      level('right', 2400, '2000 900, 3900 900, 3900 3000, 2000 3000'),
    ],
  },
  'three arms, two of them under one level that runs across': {
    measurement: {
      heightMm: 2700,
      vertices: vertices(
        '0 0, 5700 0, 5700 4600, 4600 4600, 4600 1900, 3400 1900, 3400 4700, 2300 4700, 2300 1000, 1100 1000, 1100 4100, 0 4100',
      ),
      cutouts: [cutout('ellipse', '2800 4000', '700 × 850', -125)],
    },
    ceilingZones: [level('across', 2500, '3000 3600, 5000 3400, 5200 3800, 3200 4000')],
  },
  'a bay and an inward curve, one level, one hole': {
    measurement: {
      heightMm: 2700,
      vertices: vertices('0 0, 5000 0, 5000 4000, 0 4000', { 0: [900, 'out'], 2: [600, 'in'] }),
      cutouts: [cutout('circle', '2500 100', '600 × 600')],
    },
    ceilingZones: [level('middle', 2900, '1000 500, 4000 500, 3500 2500, 1500 2500')],
  },
}

describe('areas agree with summing thin strips', () => {
  for (const [name, room] of Object.entries(ROOMS))
    test(name, () => {
      const spec = built(room)
      // The base ceiling has no boundary and drops out here, so boundary number i belongs to strip
      // area i + 1.
      const boundaries = spec.ceilingZones.flatMap((zone) => (zone.boundary ? [zone.boundary] : []))
      const holes = spec.cutouts.map((hole) => hole.polygon)

      const pieces = ceilingPolygons(spec).map(piecesArea)
      // Uses the default outline, whose arcs are broken into the same straight pieces as the
      // ceiling polygons; a finer outline would give a slightly different area.
      const strips = stripAreas(roomOutline(spec), boundaries, holes)
      pieces.forEach((area, index) => {
        // Two digits allow a difference below 0.005, which leaves room for the error of the
        // strips. The fallback −1 cannot match an area, so a missing entry fails.
        expect(area).toBeCloseTo(strips[index] ?? -1, 2)
      })

      // The record's own areas take arcs exactly and holes from the base ceiling only.
      const fine = stripAreas(roomOutline(spec, { stepRad: 0.01 }), boundaries, [])
      // The first zone is the base ceiling. Its area already excludes the holes, so cutoutArea is
      // added back before comparing with strips that were measured without holes.
      const [base = 0, ...levels] = spec.ceilingZones.map((zone) => zone.area)
      expect(base + spec.cutoutArea).toBeCloseTo(fine[0] ?? -1, 2)
      levels.forEach((area, index) => {
        expect(area).toBeCloseTo(fine[index + 1] ?? -1, 2)
      })
      expect(spec.ceilingArea).toBeCloseTo(spec.area - spec.cutoutArea, 9)
    })
})

test('every piece of a ceiling can be filled with triangles that stay inside the walls', () => {
  // The holes are removed first, so each polygon should lie within the walls and the levels alone.
  for (const room of Object.values(ROOMS))
    for (const { polygons } of ceilingPolygons({ ...built(room), cutouts: [] }))
      for (const polygon of polygons) {
        // earcut takes a flat list of coordinates and returns corner indices, three to a triangle.
        const corners = earcut(polygon.flatMap(({ x, z }) => [x, z])).map((at) => polygon[at])
        const triangles = Array.from({ length: corners.length / 3 }, (_, index) =>
          corners.slice(index * 3, index * 3 + 3).filter((point) => point !== undefined),
        )
        // Triangles reaching outside the polygon or overlapping would add up to more than its
        // area, and gaps would give less.
        expect(piecesArea({ polygons: triangles })).toBeCloseTo(piecesArea({ polygons: [polygon] }))
      }
})

test('a seam loses what runs through a hole', () => {
  const seams = (cutouts: unknown[]) => {
    const spec = built({
      measurement: { vertices: vertices('0 0, 4000 0, 4000 3000, 0 3000'), cutouts },
      ceilingZones: [level('half', 2500, '0 0, 2000 0, 2000 3000, 0 3000')],
    })
    return ceilingSteps(spec).map(({ a, b }) => [a.x, a.z, b.x, b.z])
  }
  const whole = [[2, 0, 2, 3]]
  // The hole is 500 mm deep around z = 1 m, so it covers 0.75 to 1.25 and splits the seam at x = 2
  // into two parts.
  const interrupted = [
    [2, 0, 2, 0.75],
    [2, 1.25, 2, 3],
  ]
  expect(seams([])).toEqual(whole)
  expect(seams([cutout('rect', '2000 1000', '400 × 500')])).toEqual(interrupted)
  // This hole spans x from 0.8 to 1.2 m and stays clear of the seam.
  expect(seams([cutout('rect', '1000 1000', '400 × 500')])).toEqual(whole)
  // The hole's own side counts as hole.
  expect(seams([cutout('rect', '1800 1000', '400 × 500')])).toEqual(interrupted)
})

/**
 * The sign of signedArea depends on the direction of the corners, so it is dropped. The sum is the
 * covered area only if the polygons do not overlap.
 */
function piecesArea({ polygons }: Pick<CeilingLevel, 'polygons'>): number {
  return polygons.reduce((sum, polygon) => sum + Math.abs(signedArea(polygon)), 0)
}

const STRIPS = 4000
type Span = [from: number, to: number]

/** Areas of the base ceiling and of each level, from thin strips across the room. */
function stripAreas(outline: PlanPoint[], levels: PlanPoint[][], holes: PlanPoint[][]): number[] {
  const top = Math.min(...outline.map((point) => point.z))
  const width = (Math.max(...outline.map((point) => point.z)) - top) / STRIPS
  const areas = [0, ...levels.map(() => 0)]
  for (let strip = 0; strip < STRIPS; strip++) {
    // Each strip is measured along its middle line. For a room 3 m deep a strip is 0.00075 m wide,
    // and the first line runs 0.000375 m from the edge.
    const z = top + (strip + 0.5) * width
    let rest = holes.reduce((spans, hole) => without(spans, across(hole, z)), across(outline, z))
    // Each level takes its share from what earlier levels left, so an overlap counts for the first
    // one only. What remains after the last belongs to the base ceiling.
    levels.forEach((boundary, index) => {
      const outside = without(rest, across(boundary, z))
      areas[index + 1] = (areas[index + 1] ?? 0) + (lengthOf(rest) - lengthOf(outside)) * width
      rest = outside
    })
    areas[0] = (areas[0] ?? 0) + lengthOf(rest) * width
  }
  return areas
}

/**
 * Finds the stretches of a line at z that lie inside the polygon: sorted crossings alternate
 * between entering and leaving, so they are taken in pairs.
 */
function across(polygon: PlanPoint[], z: number): Span[] {
  const crossings = polygon.flatMap((a, index) => {
    const b = polygon[(index + 1) % polygon.length] ?? a
    // An edge counts only if its ends lie on different sides of the line. A corner exactly on the
    // line is thus not counted twice where the outline passes through it, and a level edge is
    // skipped before it could divide by zero.
    return a.z > z === b.z > z ? [] : [a.x + ((b.x - a.x) * (z - a.z)) / (b.z - a.z)]
  })
  crossings.sort((one, other) => one - other)
  return crossings.flatMap((from, index): Span[] =>
    index % 2 === 0 ? [[from, crossings[index + 1] ?? from]] : [],
  )
}

/**
 * Keeps what lies before and after each hole and drops spans that come out empty or reversed. [0,
 * 5] without [2, 3] gives [0, 2] and [3, 5]; without [6, 7] the second part would be [7, 5] and is
 * dropped.
 */
function without(spans: Span[], holes: Span[]): Span[] {
  return holes.reduce((rest, [from, to]) => {
    const before = rest.map(([a, b]): Span => [a, Math.min(b, from)])
    const after = rest.map(([a, b]): Span => [Math.max(a, to), b])
    return [...before, ...after].filter(([a, b]) => b > a)
  }, spans)
}

/**
 * The order of the spans does not matter, but they must not overlap, or the shared part would
 * count twice.
 */
function lengthOf(spans: Span[]): number {
  return spans.reduce((sum, [from, to]) => sum + to - from, 0)
}
