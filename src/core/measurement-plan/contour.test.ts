/*
 * Pins the geometry of a room's contour to worked numbers, mostly on one 3 m square whose first
 * wall can carry an arc and which can be walked in either sense. The same small builder feeds the
 * measurements, the bulge directions and one of the SVG strings, so a wrong sign shows in several
 * tests at once. Round rooms, refused sizes, letters, the completion of ids and the recognition of
 * renamed letters follow.
 */
import { expect, test } from 'vitest'
import {
  buildCircle,
  buildRectangle,
  circleDiameterMm,
  contourEdges,
  contourSvgPath,
  vertexAt,
} from './contour.ts'
import type { Arc, ContourVertex } from './types.ts'
import {
  edgeLabel,
  ensureVertexIds,
  isLegacyLetterRename,
  newVertexId,
  uniqueIdPrefix,
  vertexLabel,
} from './vertex-names.ts'

const square = buildRectangle({ lengthMm: 3000, widthMm: 3000 })

/** The arc stands on the wall along y = 0. */
function squareWithArc(arc: Arc, clockwise = true): ContourVertex[] {
  // The anticlockwise walk starts at B and goes to A, so that the first wall still lies along y =
  // 0 and only its sense changes.
  const order = clockwise ? [0, 1, 2, 3] : [1, 0, 3, 2]
  const [first, ...others] = order.map((index) => vertexAt(square, index))
  return first ? [{ ...first, arc }, ...others] : []
}

test('an arc is measured by chord and sagitta', () => {
  const [bay] = contourEdges(squareWithArc({ sagittaMm: 300, side: 'out' }))
  // Chord 3000 and sagitta 300 give the radius (1500² + 300²) / 600 = 3900 and the angle 4 ·
  // atan(0.2) ≈ 0.78958.
  expect(bay?.arc).toMatchObject({ radiusMm: 3900, direction: 1, largeArc: false })
  expect(bay?.arc?.thetaRad).toBeCloseTo(0.78958, 5)
  expect(bay?.lengthMm).toBeCloseTo(3079.37, 2)
  expect(bay?.arc?.segmentAreaMm2).toBeCloseTo(604772.93, 2)
})

/**
 * The square lies at positive y, so outwards is −300; the centre is one radius back from there,
 * −300 + 3900 = 3600.
 */
const bulges: [side: Arc['side'], clockwise: boolean, middleYMm: number, centerYMm: number][] = [
  ['out', true, -300, 3600],
  ['in', true, 300, -3600],
  ['out', false, -300, 3600], // out of the room, whichever way the room was walked
  ['in', false, 300, -3600],
]
test.each(bulges)('an arc "%s", clockwise %s', (side, clockwise, middleYMm, centerYMm) => {
  const arc = contourEdges(squareWithArc({ sagittaMm: 300, side }, clockwise))[0]?.arc
  expect(arc?.midpoint).toEqual({ xMm: 1500, yMm: middleYMm })
  expect(arc?.center).toEqual({ xMm: 1500, yMm: centerYMm })
  // A change of the side or of the walking order alone turns the sweep round; both together
  // restore it.
  expect(arc?.direction).toBe((side === 'out') === clockwise ? 1 : -1)
})

/**
 * An odd diameter sets the large-arc flag: 3001 gives the rounded sagitta 1501, more than half the
 * chord, so each arc exceeds half a turn.
 */
const paths: [contour: ContourVertex[], path: string][] = [
  [
    squareWithArc({ sagittaMm: 300, side: 'out' }),
    'M0 0 A3900 3900 0 0 1 3000 0 L3000 3000 L0 3000 L0 0 Z',
  ],
  [buildCircle({ diameterMm: 3000 }), 'M0 0 A1500 1500 0 0 1 3000 0 A1500 1500 0 0 1 0 0 Z'],
  [
    buildCircle({ diameterMm: 3001 }),
    'M0 0 A1500.5 1500.5 0 1 1 3001 0 A1500.5 1500.5 0 1 1 0 0 Z',
  ],
  [[], ''],
]
test.each(paths)('drawing %#', (contour, path) => {
  expect(contourSvgPath(contour)).toBe(path)
})

test('a round room keeps its diameter', () => {
  const round = buildCircle({ diameterMm: 3001 })
  expect(circleDiameterMm(round)).toBe(3001)
  // Still two outward arcs, but 2 · 900 is far from the chord of 3001.
  const lens = round.map((vertex) => ({ ...vertex, arc: { sagittaMm: 900, side: 'out' as const } }))
  expect(circleDiameterMm(lens)).toBeNull()
  expect(circleDiameterMm(square)).toBeNull()
})

test('rooms of impossible size are refused', () => {
  expect(() => buildRectangle({ lengthMm: 0, widthMm: -1 })).toThrow('lengthMm должен быть')
  expect(() => buildCircle({ diameterMm: 49 })).toThrow('не меньше 50 мм')
  // Large enough, but not whole millimetres; both faults share one sentence.
  expect(() => buildCircle({ diameterMm: 50.5 })).toThrow('не меньше 50 мм')
})

test('letters go on after Z', () => {
  expect([0, 25, 26, 27, 701, 702].map(vertexLabel)).toEqual(['A', 'Z', 'AA', 'AB', 'ZZ', 'AAA'])
  expect([edgeLabel(0, 4), edgeLabel(11, 12)]).toEqual(['AB', 'LA'])
})

const idLists: [what: string, before: unknown[], after: unknown[]][] = [
  ['a repeat and a missing id', ['A', 'A', undefined], ['A', 'B', 'C']],
  ['a letter taken further down', [undefined, 'A'], [expect.stringMatching(/^v[a-z0-9]{8}$/), 'A']],
  ['a long id', ['x'.repeat(25), 'x'.repeat(21)], ['x'.repeat(20), 'B']],
  ['no texts', ['', 7], ['A', 'B']],
]
test.each(idLists)('ids are completed: %s', (_, before, after) => {
  const vertices = before.map((id) => ({ id, xMm: 5 }))
  expect(ensureVertexIds(vertices)).toEqual(after.map((id) => ({ id, xMm: 5 })))
})

test('new ids are random', () => {
  expect(newVertexId([], 'p')).toMatch(/^p[0-9a-z]{8}$/)
  expect(newVertexId([])).not.toBe(newVertexId([]))
  expect(uniqueIdPrefix([{}], 'n')).toMatch(/^n[0-9a-z]{6}_$/)
})

test('only the same contour with its letters replaced counts as renamed', () => {
  const renamed = square.map((vertex, index) => ({ ...vertex, id: `p${index + 1}` }))
  expect(isLegacyLetterRename(square, renamed)).toBe(true)
  const moved = square.map((vertex) => ({ ...vertex, xMm: vertex.xMm + 1 }))
  // The same places with letters out of order do not count as the old naming.
  const otherNames = square.map((vertex, index) => ({ ...vertex, id: 'ACBD'.charAt(index) }))
  for (const before of [moved, otherNames, square.slice(1), null])
    expect(isLegacyLetterRename(before, renamed)).toBe(false)
})
