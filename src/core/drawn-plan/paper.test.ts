/*
 * Draws plans of awkward rooms with `paperPlanSvg` and reads the finished SVG back to see where
 * texts and leaders ended up. `writtenOn` and `leadersOn` find them by regular expressions and
 * shift them from the paper into the room's own millimetres, so that they can be compared with
 * walls, corners and holes directly. Both take the start of the first path for the contour's first
 * corner, and count on a drawing in the room's scale. Nothing is rendered: the size of a text is
 * estimated from its font size and number of characters. Contours that make no proper room are
 * only asked for a sheet with usable measures.
 */
import { expect, test } from 'vitest'
import { distanceMm } from '../measurement-plan/contour.ts'
import { contourEdges, cutoutOutline } from '../measurement-plan/index.ts'
import type { ContourVertex, Cutout, Point } from '../measurement-plan/types.ts'
import { cutout, vertices } from '../room-spec/sample-rooms.ts'
import { between } from './cover.ts'
import { paperPlanSvg } from './paper.ts'

type Arcs = Parameters<typeof vertices>[1]
type Hole = Parameters<typeof cutout>
const RECTANGLE = '0 0, 5200 0, 5200 3800, 0 3800'
const L_SHAPE = '0 0, 5000 0, 5000 2500, 3000 2500, 3000 4000, 0 4000'

/**
 * Holes are the arguments of `cutout`: shape, middle, size. Arcs are keyed by the index of the
 * wall's first corner: in the room with a pipe between chord and arc, wall 1 runs along x = 4000
 * and bulges out by 400, so a pipe at 4150 lies beyond the chord but still in the room.
 */
const rooms: [what: string, plan: string, holes: Hole[], arcs?: Arcs][] = [
  [
    'a ledge of 20 × 12 cm',
    '0 0, 2000 0, 2000 120, 2200 120, 2200 0, 5000 0, 5000 4000, 0 4000',
    [],
  ],
  [
    'an upright corridor with a pipe',
    '0 0, 1100 0, 1100 12000, 0 12000',
    [['circle', '80 6000', '110 × 110']],
  ],
  ['a pipe at a wall’s middle', RECTANGLE, [['circle', '2600 60', '60 × 60']]],
  ['a column at a wall’s middle', RECTANGLE, [['rect', '5000 1900', '400 × 600']]],
  [
    'two pipes, one above the other',
    RECTANGLE,
    [
      ['circle', '60 1900', '32 × 32'],
      ['circle', '60 1980', '32 × 32'],
    ],
  ],
  [
    'two pipes beside an inner corner',
    L_SHAPE,
    [
      ['rect', '2900 2400', '32 × 32'],
      ['rect', '2820 2400', '32 × 32'],
    ],
  ],
  [
    'a pipe between chord and arc',
    '0 0, 4000 0, 4000 3500, 0 3500',
    [['circle', '4150 1750', '80 × 80']],
    { 1: [400, 'out'] },
  ],
  [
    'a chimney in a long room',
    '0 0, 14010 0, 14010 5390, 8600 5390, 8600 4790, 6780 4790, 6780 5410, 0 5410',
    [],
  ],
  [
    'niches in a row',
    '0 0, 7500 0, 7500 5000, 6500 5000, 6500 4500, 5700 4500, 5700 5000, 4700 5000, 4700 4500, 3900 4500, 3900 5000, 2900 5000, 2900 4500, 2100 4500, 2100 5000, 1100 5000, 1100 4500, 300 4500, 300 5000, 0 5000',
    [],
  ],
  ['a round room', '0 2000, 4000 2000', [], { 0: [2000, 'out'], 1: [2000, 'out'] }],
]
/**
 * A wall of 5200 mm reads "5,20 м" for the client and "520" for the workshop; 2505 mm would be
 * "250,5" there.
 */
const papers: [who: string, isNamed: boolean, letter: number, lenText: (mm: number) => string][] = [
  ['client', false, 0.042, (mm) => `${(mm / 1000).toFixed(2).replace('.', ',')} м`],
  ['workshop', true, 0.032, (mm) => String(Math.round(mm) / 10).replace('.', ',')],
]
/**
 * Both names stand first because the title's two %s take the leading arguments. Two papers and ten
 * rooms make twenty cases.
 */
const cases = papers.flatMap((paper) =>
  rooms.map((room) => [paper[0], room[0], paper, room] as const),
)

test.each(cases)(
  'for the %s each length of %s is there and hides nothing',
  (_who, _what, paper, room) => {
    const [, isNamed, letter, lenText] = paper
    const [, plan, holes, arcs] = room
    const contour = vertices(plan, arcs) as ContourVertex[]
    const cutouts = holes.map((hole) => cutout(...hole) as Cutout)
    const sheet = { width: 1, height: 1, letter }
    const drawing = paperPlanSvg(contour, { sheet, margin: 0.12, lenText, cutouts, isNamed })
    const texts = writtenOn(drawing, contour)
    const sides = contourEdges(contour)
    const lengths = texts.filter(({ of }) => of === 'wall' || of === 'arc').map(({ text }) => text)
    // Sorted lists are compared, so the order of drawing is free, but equal walls each need their
    // text: a rectangle must show both its 5200s.
    const expected = sides.map(({ arc, lengthMm }) => (arc ? '⌒ ' : '') + lenText(lengthMm))
    expect(lengths.sort()).toEqual(expected.sort())
    // Letters of corners and numbers of holes appear on the named paper only. The total also rules
    // out any text beyond these.
    expect(texts).toHaveLength(sides.length + (isNamed ? contour.length + cutouts.length : 0))

    for (const text of texts) {
      // Told apart by identity, not by wording, so two equal lengths may not overlap either.
      expect(texts.filter((other) => other !== text && isOver(text, other))).toEqual([])
      expect(text.isWhole).toBe(true)
      for (const hole of cutouts)
        expect(cutoutOutline(hole).some((point) => covers(text, point))).toBe(false)
    }
    // Straight walls are probed at every hundredth, both ends included: each 50 mm on a wall of 5
    // m.
    for (const { from, to, lengthMm } of sides.filter(({ arc }) => !arc)) {
      const points = Array.from({ length: 101 }, (_, index) => between(from, to, index / 100))
      const covering = texts.filter((text) => points.some((point) => covers(text, point)))
      // A wall may be covered only by a text that reads as its own length, and the next check
      // keeps even that one off both corners.
      expect(covering.filter(({ text }) => text !== lenText(lengthMm))).toEqual([])
      expect(covering.some((text) => covers(text, from) || covers(text, to))).toBe(false)
    }
    // A leader that passes a corner would seem to name the wall behind it.
    for (const points of leadersOn(drawing, contour))
      expect(contour.filter((corner) => points.some((point) => isNear(point, corner)))).toEqual([])
  },
)

test('a length stays in its wall’s middle where nothing stands, and steps aside for a pipe alone', () => {
  const contour = vertices(RECTANGLE) as ContourVertex[]
  const plan = { sheet: { width: 1, height: 1, letter: 0.032 }, margin: 0.12, isNamed: true }
  // This pipe reaches from y = 30 to 90 around x = 2600, right where the upper wall's length would
  // stand.
  const pipe = cutout('circle', '2600 60', '60 × 60') as Cutout
  const drawing = paperPlanSvg(contour, { ...plan, lenText: String, cutouts: [pipe] })
  const places = writtenOn(drawing, contour).filter(({ of }) => of === 'wall')
  // Rounded, as the places were shifted to the paper and back through decimals.
  const onWalls = places.map(({ x, y }) => [Math.round(x), Math.round(y)])
  expect(onWalls).toEqual(
    expect.arrayContaining([
      [0, 1900],
      [5200, 1900],
      [2600, 3800],
    ]),
  )
  // The upper length has to stay on its wall, at y = 0, and may only slide along it.
  expect(onWalls.filter(([x, y]) => y === 0 && x !== 2600)).toHaveLength(1)
})

test('no length of a diagonal points to where it crosses another', () => {
  const corridor = vertices('0 0, 1100 0, 1100 9000, 0 9000') as ContourVertex[]
  // The diagonal of 1100 × 9000. Both diagonals, 0 to 2 and 1 to 3, meet at 550, 4500, where a
  // leader's beginning could mean either.
  const lengthMm = 9067
  const diagonals = [0, 1].map((a) => ({ a, b: a + 2, lengthMm, source: 'measured' as const }))
  const plan = { sheet: { width: 1, height: 1, letter: 0.032 }, margin: 0.12, isNamed: true }
  const drawing = paperPlanSvg(corridor, { ...plan, lenText: String, cutouts: [], diagonals })
  const crossing = { xMm: 550, yMm: 4500 }
  const starts = leadersOn(drawing, corridor).flatMap(([start]) => start ?? [])
  expect(starts.filter((start) => distanceMm(start, crossing) < 500)).toEqual([])
})

/**
 * Contours with zero lengths, no area or crossing walls, where a division by a length could put
 * NaN into the drawing. The tangle's corners come from remainders, so each run gets the same ones:
 * index 4 gives "52 908".
 */
const broken: [what: string, plan: string, arcs: Arcs][] = [
  ['an arc between two equal corners', '0 0, 0 0, 3000 3000, 0 3000', { 0: [300, 'out'] }],
  ['a single point', '0 0', {}],
  ['all corners in one place', '5 5, 5 5, 5 5', {}],
  ['walls that cross', '0 0, 3000 3000, 3000 0, 0 3000', {}],
  [
    'a tangle of 200 walls',
    Array.from(
      { length: 200 },
      (_, index) => `${(13 * index) % 3000} ${(977 * index) % 3000}`,
    ).join(),
    {},
  ],
]
test.each(broken)('%s is drawn all the same', (_what, plan, arcs) => {
  const sheet = { width: 370, height: 236, letter: 13 }
  const rest = { margin: 0.12, lenText: String, cutouts: [], isNamed: true }
  const drawing = paperPlanSvg(vertices(plan, arcs) as ContourVertex[], { sheet, ...rest })
  // Only digits and dots match, so NaN, Infinity or a negative measure fails.
  expect(drawing).toMatch(/viewBox="0 0 [\d.]+ [\d.]+"/)
})

/** Points of each leader, from a little beyond its beginning, where the corner may stand that it names. */
function leadersOn(drawing: string, [corner]: ContourVertex[]): Point[][] {
  // Where the first corner lies on the paper. With it at 600, 400 and the corner itself at 0, 0, a
  // paper point 3200, 400 is 2600, 0 in the room.
  const [left = 0, top = 0] =
    drawing
      .match(/d="M([\d.]+) ([\d.]+)/)
      ?.slice(1)
      .map(Number) ?? []
  const place = (x?: string, y?: string) => ({
    xMm: Number(x) - left + (corner?.xMm ?? 0),
    yMm: Number(y) - top + (corner?.yMm ?? 0),
  })
  // Fits only lines with exactly these attributes in this order; when the markup of leaders
  // changes in `paperPlanSvg`, this has to follow.
  const lines = drawing.matchAll(
    /<line x1="([^"]+)" y1="([^"]+)" x2="([^"]+)" y2="([^"]+)" stroke="[^"]+" stroke-width="[^"]+"\/>/g,
  )
  return Array.from(lines, ([, x1, y1, x2, y2]) =>
    Array.from({ length: 100 }, (_, index) =>
      between(place(x1, y1), place(x2, y2), (index + 1) / 100),
    ),
  )
}

const isNear = (one: Point, other: Point) =>
  Math.hypot(one.xMm - other.xMm, one.yMm - other.yMm) < 20

/**
 * `x` and `y` are the text's middle in the room's millimetres; `isWhole` tells whether it lies
 * entirely on the paper.
 */
interface Written {
  of: string
  text: string
  x: number
  y: number
  halfWidth: number
  halfHeight: number
  isWhole: boolean
}

/** The texts in the room's own measure. One on its wall has a white edge, which hides as much as letters do. */
function writtenOn(drawing: string, [corner]: ContourVertex[]): Written[] {
  const numbers = (found: RegExp) => drawing.match(found)?.slice(1).map(Number) ?? []
  const [left = 0, top = 0] = numbers(/d="M([\d.]+) ([\d.]+)/)
  const [width = 0, height = 0] = numbers(/viewBox="0 0 ([\d.]+) ([\d.]+)"/)
  const [edge = 0] = numbers(/<g stroke="#fff" stroke-width="([\d.]+)"/)
  // Texts before the end of the first group are those with the white edge. Half of a stroke lies
  // outside the letters, hence `edge / 2` below.
  const endOfEdges = drawing.indexOf('</g>')
  const texts = drawing.matchAll(
    /data-of="(\w+)" x="([^"]+)" y="([^"]+)" font-size="([^"]+)"[^>]*>([^<]+)</g,
  )
  return Array.from(texts, ({ index, 1: of = '', 2: x, 3: y, 4: size, 5: text = '' }) => {
    const around = index < endOfEdges ? edge / 2 : 0
    // Takes a character as 0.52 of the font size wide: four digits at size 100 reach 104 to each
    // side of the middle.
    const halfWidth = 0.26 * Number(size) * text.length + around
    const halfHeight = 0.35 * Number(size) + around
    // Checked in the paper's coordinates, before the shift, because the viewBox begins at 0 0.
    const isWhole =
      Number(x) >= halfWidth &&
      Number(x) + halfWidth <= width &&
      Number(y) >= halfHeight &&
      Number(y) + halfHeight <= height
    const place = {
      x: Number(x) - left + (corner?.xMm ?? 0),
      y: Number(y) - top + (corner?.yMm ?? 0),
    }
    return { of, text, ...place, halfWidth, halfHeight, isWhole }
  })
}

/**
 * Strict, so a point on the very edge of a text is not covered; likewise, texts that merely touch
 * don't overlap in `isOver`.
 */
const covers = ({ x, y, halfWidth, halfHeight }: Written, { xMm, yMm }: Point) =>
  Math.abs(x - xMm) < halfWidth && Math.abs(y - yMm) < halfHeight

const isOver = (one: Written, other: Written) =>
  Math.abs(one.x - other.x) < one.halfWidth + other.halfWidth &&
  Math.abs(one.y - other.y) < one.halfHeight + other.halfHeight
