/*
 * Draws sample rooms as SVG for paper and reads the texts back out with regular expressions, to
 * see which lengths and numbers remain and where they stand. Positions in the drawing are plan
 * millimetres shifted by the margin, so plan and drawing can be compared by adding 0.12 of the
 * larger side. The last test asks `cornerLetters` directly, without a drawing. The patterns rely
 * on the order of attributes in the SVG, so a change there must be followed here.
 */
import { expect, test } from 'vitest'
import type { Cutout } from './measurement-plan/types.ts'
import { roomPlanSvg } from './plan-drawing.ts'
import { cornerLetters } from './plan-letters.ts'
import { cutout, vertices } from './room-spec/sample-rooms.ts'

type Arcs = Parameters<typeof vertices>[1]
const paper = { ceiling: '', wall: '', isNamed: false }

/**
 * The ledge has eight sides but six lengths: its two sides of 12 cm go without text. Each half of
 * the circle measures π × 2000 = 6283.
 */
const rooms: [what: string, plan: string, arcs: Arcs, lengths: number[]][] = [
  ['a rectangle', '0 0, 5000 0, 5000 4000, 0 4000', {}, [4000, 4000, 5000, 5000]],
  [
    'a ledge of 20 × 12 cm',
    '0 0, 2000 0, 2000 120, 2200 120, 2200 0, 5000 0, 5000 4000, 0 4000',
    {},
    [200, 2000, 2800, 4000, 4000, 5000],
  ],
  ['a circle', '0 2000, 4000 2000', { 0: [2000, 'out'], 1: [2000, 'out'] }, [6283, 6283]],
]
test.each(rooms)('on paper no length of %s covers another', (_what, plan, arcs, lengths) => {
  const room = vertices(plan, arcs) as Parameters<typeof roomPlanSvg>[0]
  const drawing = roomPlanSvg(room, { paper, lenText: (mm) => String(Math.round(mm)) })
  const written = Array.from(drawing.matchAll(/(\d+)<\/text>/g), ([, text]) => Number(text))
  // Sorted as numbers, since the plain sort compares texts and would put 200 after 2000.
  expect(written.sort((one, other) => one - other)).toEqual(lengths)
})

test('on the workshop’s paper neither a number nor a length lies over a thin pipe', () => {
  const room = vertices('0 0, 5000 0, 5000 4000, 0 4000') as Parameters<typeof roomPlanSvg>[0]
  const pipe = { ...cutout('circle', '2500 80', '100 × 100'), label: '' } as Cutout
  const named = { ...paper, isNamed: true }
  const drawing = roomPlanSvg(room, { paper: named, lenText: String, cutouts: [pipe] })
  // The first stroke width belongs to the whole drawing: the white edge round its letters. Without
  // a match all three are undefined, and the comparison fails on NaN.
  const [, edge, y, size] =
    drawing.match(
      /stroke-width="([^"]+)".*data-of="cutout"[^>]* y="([^"]+)" font-size="([^"]+)"/,
    ) ?? []
  const [topOfRoom, heightOfDigit] = [0.12 * 5000, 0.72 * Number(size)]
  // The pipe's top is 80 − 50 = 30 below the wall. The text is centred on `y`, so half its height
  // and half the white edge reach below it.
  expect(Number(y) + (heightOfDigit + Number(edge)) / 2).toBeLessThan(topOfRoom + 30)
  // Two walls measure 5000, but only one length remains; the pipe stands at the middle of the
  // other wall, where its length would go.
  expect(drawing.match(/>5000</g)).toHaveLength(1)
})

const holes: [what: string, places: string[], size: string][] = [
  ['two pipes, one above the other', ['60 1000', '60 1080'], '32 × 32'],
  ['two pipes beside an inner corner', ['2900 2400', '2820 2400'], '32 × 32'],
  ['a column in the middle of a wall', ['4700 1250'], '400 × 600'],
]
test.each(holes)('on the workshop’s paper no text covers %s', (_what, places, holeSize) => {
  const plan = '0 0, 5000 0, 5000 2500, 3000 2500, 3000 4000, 0 4000'
  const room = vertices(plan) as Parameters<typeof roomPlanSvg>[0]
  const cutouts = places.map((place) => cutout('rect', place, holeSize) as Cutout)
  const named = { ...paper, isNamed: true }
  const drawing = roomPlanSvg(room, { paper: named, lenText: String, cutouts })
  const edge = Number(drawing.match(/stroke-width="([^"]+)"/)?.[1])
  const texts = drawing.matchAll(/ x="([^"]+)" y="([^"]+)" font-size="([^"]+)"[^>]*>([^<]+)</g)
  const margin = 0.12 * 5000
  // A text covers a hole when their boxes overlap in both directions; doubled distances between
  // centres are compared with whole sizes. A character counts as 0.55 of the letter size wide and
  // 0.72 high. For one letter of size 200 with an edge of 140 beside a pipe of 32, that is nearer
  // than 141 across and 158 down.
  const covering = Array.from(texts).filter(([, x, y, size, text = '']) =>
    cutouts.some(
      ({ xMm, yMm, widthMm, heightMm }) =>
        2 * Math.abs(xMm + margin - Number(x)) <
          widthMm + 0.55 * Number(size) * text.length + edge &&
        2 * Math.abs(yMm + margin - Number(y)) < heightMm + 0.72 * Number(size) + edge,
    ),
  )
  expect(covering.map(([, , , , text]) => text)).toEqual([])
  // Each hole must keep its number, so the test cannot pass by leaving numbers out.
  expect(drawing.match(/data-of="cutout"/g)).toHaveLength(places.length)
})

test('each corner of a small ledge has a letter that can be read', () => {
  const ledge = vertices('0 0, 2000 0, 2000 120, 2200 120, 2200 0, 5000 0, 5000 4000, 0 4000')
  // 200 is the letter size a named sheet gives a room 5000 wide (0.04 × 5000). Corners of the
  // ledge lie only 120 apart, so letters all shifted alike would stand closer than the 150 asked
  // for.
  const letters = cornerLetters(ledge, 200)
  for (const { text, middle } of letters)
    for (const other of letters.filter((letter) => letter.text !== text)) {
      const { xMm, yMm } = other.middle
      expect(Math.hypot(xMm - middle.xMm, yMm - middle.yMm)).toBeGreaterThan(150)
    }
})
