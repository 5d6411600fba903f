/*
 * Applies each edit of a side or corner to small rooms and compares the resulting vertices, areas
 * and perimeters. Edits return a new list, which is why one room can serve many tests. New
 * vertices carry a letter and a number that tell which edit made them, and these ids show which
 * corners were kept, replaced or dropped. Some impossible edits throw at once, while a niche that
 * runs into another wall is found only by validating the result.
 */
import { expect, test } from 'vitest'
import {
  applyCornerNotch,
  applyEdgeArc,
  applyEdgeFeature,
  buildCircle,
  buildRectangle,
  type ContourVertex,
  contourAreaMm2,
  contourPerimeterMm,
  insertVertexAfter,
  removeVertex,
  validateContour,
} from './index.ts'

/**
 * Side 0 runs from A to B along y = 0, and side 3 from D back to A. The tests share this room, so
 * an edit that changed it in place would spoil later ones.
 */
const ROOM = buildRectangle({ lengthMm: 4000, widthMm: 3000 })

/** "id x y" for each vertex, with an asterisk where an arc starts. */
const outline = (vertices: ContourVertex[]) =>
  vertices.map(({ id, xMm, yMm, arc }) => `${id} ${xMm} ${yMm}${arc ? '*' : ''}`)
/**
 * Names the points A, B, C in turn; there are letters for seven.
 */
const contour = (...points: [xMm: number, yMm: number][]): ContourVertex[] =>
  points.map(([xMm, yMm], index) => ({ id: 'ABCDEFG'.charAt(index), xMm, yMm }))
const niche = (offsetFromStartMm: number, widthMm = 1000, depthMm = 500) => ({
  offsetFromStartMm,
  widthMm,
  depthMm,
  kind: 'notch' as const,
})

test('a corner notch makes an L-shaped room with the same perimeter', () => {
  const room = buildRectangle({ lengthMm: 5000, widthMm: 4000 })
  // Corner 2 is C at (5000, 4000). Going 1000 back towards B gives n1, going 2000 on towards D
  // gives n2, and n3 is the new inner corner.
  const notched = applyCornerNotch(room, 2, { alongPrevMm: 1000, alongNextMm: 2000 })
  expect(outline(notched)).toEqual([
    'A 0 0',
    'B 5000 0',
    'n1 5000 3000',
    'n3 3000 3000',
    'n2 3000 4000',
    'D 0 4000',
  ])
  // The notch takes 1000 × 2000 mm² from 20e6. Its two new sides are as long as the two stretches
  // of wall they replace.
  expect([contourAreaMm2(notched), contourPerimeterMm(notched)]).toEqual([18e6, 18_000])
  expect(room).toEqual(buildRectangle({ lengthMm: 5000, widthMm: 4000 }))
})

test('a niche goes into the room, a bump out of it, whichever way the walls are listed', () => {
  // Here the same side has the room on its other hand, so inward must follow from the orientation
  // of the contour and not from the direction of the side alone.
  const mirrored = contour([0, 0], [4000, 0], [4000, -3000], [0, -3000])
  for (const room of [ROOM, mirrored]) {
    const withNiche = applyEdgeFeature(room, 0, niche(1000, 1500))
    const withBump = applyEdgeFeature(room, 0, { ...niche(1000, 1500), kind: 'bump' })
    // The feature measures 1500 × 500 = 0.75e6 mm², taken from or added to 12e6. Its two flanks
    // add 2 × 500 mm to the perimeter of 14,000.
    expect([withNiche, withBump].map(contourAreaMm2)).toEqual([11.25e6, 12.75e6])
    expect(contourPerimeterMm(withNiche)).toBe(15_000)
  }
  expect(outline(applyEdgeFeature(ROOM, 0, niche(1000, 1500)))).toEqual([
    'A 0 0',
    'e1 1000 0',
    'e2 1000 500',
    'e3 2500 500',
    'e4 2500 0',
    ...outline(ROOM).slice(1),
  ])
})

test('a niche beside a square corner takes the corner away, a bump keeps it', () => {
  // A niche that starts at A has its flank on the wall from D, so that wall now simply ends at e2
  // and both A and e1 are gone. A bump needs A, as its flank leads on outwards from there. A niche
  // over the full 4000 mm drops both A and B.
  const cases: [edge: number, feature: Parameters<typeof applyEdgeFeature>[2], result: string[]][] =
    [
      [
        0,
        niche(0),
        ['e2 0 500', 'e3 1000 500', 'e4 1000 0', 'B 4000 0', 'C 4000 3000', 'D 0 3000'],
      ],
      [
        0,
        { ...niche(0), kind: 'bump' },
        ['A 0 0', 'e2 0 -500', 'e3 1000 -500', 'e4 1000 0', 'B 4000 0', 'C 4000 3000', 'D 0 3000'],
      ],
      // The last side ends in the first vertex of the list.
      [
        3,
        niche(2000),
        ['B 4000 0', 'C 4000 3000', 'D 0 3000', 'e1 0 1000', 'e2 500 1000', 'e3 500 0'],
      ],
      [0, niche(0, 4000), ['e2 0 500', 'e3 4000 500', 'C 4000 3000', 'D 0 3000']],
    ]
  for (const [edge, feature, result] of cases)
    expect(outline(applyEdgeFeature(ROOM, edge, feature))).toEqual(result)
})

test('a niche beside a slanted wall leaves that wall as it was measured', () => {
  // Both slanted walls lean outwards, so (0, 500) lies inside the room and not on the wall. The
  // corner has to stay, with the flank as a new wall beside it.
  const trapezoid = contour([0, 0], [4000, 0], [5000, 3000], [-1000, 3000])
  const atStart = applyEdgeFeature(trapezoid, 0, niche(0))
  expect(outline(atStart).slice(0, 3)).toEqual(['A 0 0', 'e2 0 500', 'e3 1000 500'])
  const atEnd = applyEdgeFeature(trapezoid, 0, niche(3000))
  expect(outline(atEnd).slice(2, 5)).toEqual(['e2 3000 500', 'e3 4000 500', 'B 4000 0'])
  for (const room of [atStart, atEnd]) {
    expect(validateContour(room)).toEqual({ ok: true })
    // Parallel sides of 4000 and 6000 mm, 3000 apart, enclose 15e6 mm²; the niche takes its full
    // 1000 × 500.
    expect(contourAreaMm2(room)).toBe(15e6 - 0.5e6)
  }

  // 2° off square, as measured corners are: kept, the corner would bill half a metre of wall twice.
  const nearlySquare = contour([0, 0], [4000, 0], [4000, 3000], [-100, 3000])
  const notched = applyEdgeFeature(nearlySquare, 0, niche(0))
  expect(outline(notched)[0]).toBe('e2 0 500')
  // A precision of -1 allows 5 mm of difference. The rounded-off angle costs well under one, while
  // a kept corner would add about 1000.
  expect(contourPerimeterMm(notched)).toBeCloseTo(contourPerimeterMm(nearlySquare), -1)
})

test('a niche under a leaning wall ends where its back meets that wall', () => {
  // The walls lean inwards by 1 mm in 3. At a depth of 500 the left one stands at x = 500 / 3 ≈
  // 167 and the right one at 4000 - 167 = 3833, where the back of the niche must end.
  const attic = contour([0, 0], [4000, 0], [3000, 3000], [1000, 3000])
  const atStart = applyEdgeFeature(attic, 0, niche(0))
  const atEnd = applyEdgeFeature(attic, 0, niche(3000))
  expect(outline(atStart).slice(0, 3)).toEqual(['e2 167 500', 'e3 1000 500', 'e4 1000 0'])
  expect(outline(atEnd).slice(2, 5)).toEqual(['e2 3000 500', 'e3 3833 500', 'C 3000 3000'])
  // The wall already cuts a triangle of 500 by 500 / 3 mm off the niche's rectangle, so less than
  // the full rectangle is taken.
  const takenMm2 = 500 * 1000 - (500 * 500) / 3 / 2
  // The reversed list runs the same side from B to A, so its niche at offset 0 sits at the
  // right-hand corner. The tolerance of 500 mm² covers corners rounded to whole millimetres.
  for (const room of [atStart, atEnd, applyEdgeFeature(attic.toReversed(), 2, niche(0))]) {
    expect(validateContour(room)).toEqual({ ok: true })
    expect(Math.abs(9e6 - takenMm2 - contourAreaMm2(room))).toBeLessThan(500)
  }
  // So deep a niche has no place there: the slanted wall is in the way before its side begins.
  const tooDeep = applyEdgeFeature(attic, 0, niche(0, 400, 1500))
  // At a depth of 1500 the wall stands at x = 500, already past the niche's width of 400. The edit
  // itself does not throw.
  expect(validateContour(tooDeep)).toMatchObject({ code: 'self_intersecting' })
})

test('a niche as long as a slanted wall fits although the ends were rounded', () => {
  const slanted = contour([0, 0], [1414, 1414], [0, 2828]) // 1999.7 mm, measured as 2000
  // The niche ends at 2000, 0.3 mm beyond the wall, and is taken to end at the corner: no e4
  // remains. One millimetre more is refused.
  expect(applyEdgeFeature(slanted, 0, niche(1000)).map(({ id }) => id)).not.toContain('e4')
  expect(() => applyEdgeFeature(slanted, 0, niche(1001))).toThrow('не помещается')
})

test('an arc bends a whole wall or a stretch of it', () => {
  const bay = { sagittaMm: 300, side: 'out' as const }
  expect(outline(applyEdgeArc(ROOM, 0, bay))).toEqual(['A 0 0*', ...outline(ROOM).slice(1)])
  // The arc belongs to the vertex where it starts, so it must be set on a copy of A.
  expect(ROOM[0]).not.toHaveProperty('arc')
  // An arc on a stretch needs a vertex at each end: r1 carries it and r2 ends it, with straight
  // wall left on both sides.
  const stretch = applyEdgeArc(ROOM, 0, { ...bay, offsetFromStartMm: 1000, chordMm: 2000 })
  expect(outline(stretch).slice(0, 4)).toEqual(['A 0 0', 'r1 1000 0*', 'r2 3000 0', 'B 4000 0'])
  // Without a chord length the arc runs to the end of the side. It ends in A, the first vertex of
  // the list, so no r2 is added.
  const toTheEnd = applyEdgeArc(ROOM, 3, { ...bay, offsetFromStartMm: 1000 })
  expect(outline(toTheEnd).slice(3)).toEqual(['D 0 3000', 'r1 0 2000*'])
})

test('single vertices come and go without touching their neighbours', () => {
  // Side 3 closes the contour, so its new vertex goes to the end of the list.
  const longer = insertVertexAfter(ROOM, 3, { xMm: 0, yMm: 1000 })
  expect(longer.slice(0, 4)).toEqual(ROOM)
  expect(longer[4]).toEqual({ id: expect.stringMatching(/^v.{8}$/), xMm: 0, yMm: 1000 })
  const triangle = removeVertex(ROOM, 1)
  expect(outline(triangle)).toEqual(['A 0 0', 'C 4000 3000', 'D 0 3000'])
  expect(() => removeVertex(triangle, 0)).toThrow('минимум 3 точки')
})

test('what cannot be done is refused in words for the employee', () => {
  const curved = applyEdgeArc(ROOM, 0, { sagittaMm: 300, side: 'out' })
  const legs = { alongPrevMm: 100, alongNextMm: 100 }
  const bay = { sagittaMm: 300, side: 'out' as const }
  // Each sentence is only a part of the message, which is enough for toThrow. Several values sit
  // just past a limit: a leg of 4000 would use up the whole wall, 3001 + 1000 overruns it by 1 mm,
  // and an offset of 3951 leaves 49 mm for the arc. On the curved room, a niche at the start of
  // side 1 or the end of side 3 would touch an end of the arc.
  const cases: [attempt: () => unknown, sentence: string][] = [
    [() => applyCornerNotch(ROOM, 4, legs), 'cornerIndex вне'],
    [() => applyCornerNotch(ROOM, 1, { ...legs, alongPrevMm: 0.5 }), 'alongPrevMm должен'],
    [() => applyCornerNotch(ROOM, 1, { ...legs, alongPrevMm: 4000 }), 'к предыдущей точке'],
    [() => applyCornerNotch(ROOM, 1, { ...legs, alongNextMm: 3000 }), 'к следующей точке'],
    [() => applyCornerNotch(curved, 1, legs), 'примыкает к дуге'],
    [() => applyEdgeFeature(ROOM, 1.5, niche(0)), 'edgeIndex вне'],
    [
      () => applyEdgeFeature(ROOM, 0, { ...niche(0), kind: 'hole' as 'bump' }),
      '"notch" или "bump"',
    ],
    [() => applyEdgeFeature(ROOM, 0, niche(-1)), 'неотрицательным'],
    [() => applyEdgeFeature(ROOM, 0, niche(0, '9' as unknown as number)), 'widthMm должен'],
    [() => applyEdgeFeature(ROOM, 0, niche(3001)), 'не помещается'],
    [() => applyEdgeFeature(curved, 0, niche(0)), 'Эта стена — дуга'],
    [() => applyEdgeFeature(curved, 1, niche(0)), 'отступите от угла'],
    [() => applyEdgeFeature(curved, 3, niche(2000)), 'отступите от угла'],
    [() => applyEdgeArc(curved, 0, bay), 'уже дуга'],
    [() => applyEdgeArc(ROOM, 0, { ...bay, offsetFromStartMm: 3951 }), 'не короче 50 мм'],
    [() => applyEdgeArc(ROOM, 0, { ...bay, chordMm: 4001 }), 'не помещается'],
    [() => applyEdgeArc(ROOM, 0, { ...bay, sagittaMm: 9 }), 'не меньше 10 мм'],
    [() => insertVertexAfter(curved, 0, { xMm: 1, yMm: 1 }), 'Эта сторона — дуга'],
    [() => insertVertexAfter(ROOM, 0, { xMm: 1, yMm: 0.5 }), 'целыми миллиметрами'],
    [() => removeVertex(curved, 1), 'примыкает дуга'],
    [() => removeVertex(buildCircle({ diameterMm: 900 }), 0), 'минимум 3 точки'],
  ]
  for (const [attempt, sentence] of cases) expect(attempt).toThrow(sentence)
})
