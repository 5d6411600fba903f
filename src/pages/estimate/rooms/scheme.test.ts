/*
 * Checks the drawings and sentences made from a room by comparing the finished markup. Rooms come
 * from the sample builders, which run the geometry check, so each one already holds its figures
 * and verdicts when it is rendered. `labelsOf` then reads the lengths and letters inside the SVG,
 * and `wordsOf` the text around it. The unit comes from `localStorage`: a test that wants metres
 * stubs it before rendering, and the stub is lifted after each test.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { miniContourSvg } from '../../../core/drawn-plan/screen.ts'
import { buildCircle } from '../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../core/measurement-plan/types.ts'
import { roomPreviewText } from './figures.ts'
import { schemeSvg } from './plan-svg.ts'
import { roomThreeDPreviewSvg } from './room-preview.ts'
import { newRoom, pipe, rectangle, roomOf, wordsOf } from './sample-room.ts'
import { cutoutAnchorText, cutoutAnchorTextCm, schemeHeader, schemePanelHtml } from './scheme.ts'
import { roomsGeometryTotals } from './summary.ts'

const useMeters = () => vi.stubGlobal('localStorage', { getItem: () => 'm' })
afterEach(() => void vi.unstubAllGlobals())

/**
 * Keeps the order of the markup, on which the tests rely when they pick a label by its index.
 */
const labelsOf = (svg: string) => [...svg.matchAll(/<text[^>]*>([^<]*)</g)].map(([, text]) => text)
/**
 * The arc goes on the first corner and so bends the wall A–B. It is `unknown` to let broken arcs
 * through as well.
 */
const withArc = (vertices: ContourVertex[], arc: unknown) =>
  vertices.map((vertex, index) => (index === 0 ? { ...vertex, arc } : vertex)) as ContourVertex[]

describe('a room of 5 × 4 m', () => {
  // Shared by the tests of this block, so none of them may change it; the one that needs another
  // height builds its own room.
  const room = roomOf(rectangle(5000, 4000))

  test('is drawn with its lengths, letters and one reference diagonal', () => {
    const html = schemePanelHtml(room)
    // The plan adds 1600 to both sides of the room: 5000 + 1600 and 4000 + 1600.
    expect(html).toContain('viewBox="0 0 6600 5600"')
    expect(html).toContain('stroke-width="30"')
    // The diagonal comes first, then the walls, then the letters. √(500² + 400²) is 640.3 cm.
    expect(labelsOf(html)).toEqual(['640,3', '500', '400', '500', '400', 'A', 'B', 'C', 'D'])
    expect(schemeHeader(room)).toBe('Схема · 20.00 м² · 18.00 м')
    const words = wordsOf(html)
    expect(words).toContain('Длины на схеме — в сантиметрах.')
    expect(words).toContain('Площадь: 20.00 м² · Периметр: 18.00 м')
    expect(words).toContain('Диагонали: A–C 6.40 м (вычислено)')
    expect(words).toContain('C: 5.00 м, 4.00 м')
    expect(words).not.toContain('⚠')
  })

  test('follows a device set to metres', () => {
    useMeters()
    const html = schemePanelHtml(room)
    expect(labelsOf(html).slice(0, 3)).toEqual(['6.40 м', '5.00 м', '4.00 м'])
    expect(html).not.toContain('в сантиметрах')
    // √(5.5² + 3²) is 6.26498 m, just under the half. Rounding to whole millimetres and then up
    // would give 6.27, so the plan and the sentence must both say 6.26.
    const half = schemePanelHtml(roomOf(rectangle(5500, 3000))) // 6.265 m
    expect([labelsOf(half)[0], wordsOf(half)]).toEqual([
      '6.26 м',
      expect.stringContaining('A–C 6.26 м'),
    ])
  })

  test('is shown in space with its walls, ceiling and holes', () => {
    const svg = roomThreeDPreviewSvg(room)
    // The spots span −4000 to 5000 across and −2700 to 4050 down. The margin is 8% of 9000, that
    // is 720, on each side.
    expect(svg).toContain('viewBox="-4720 -3420 10440 8190"')
    expect(svg).toContain('d="M0,-2700L5000,-450L1000,1350L-4000,-900Z"')
    expect(svg.match(/<polygon/g)).toHaveLength(4)
    expect(wordsOf(svg)).toBe('Предпросмотр по замеру')
    const low = roomOf(rectangle(5000, 4000), { cutouts: [pipe()] })
    low.measurement.heightMm = null
    const flat = roomThreeDPreviewSvg(low)
    expect(flat).not.toContain('<polygon')
    // One closed ring for the ceiling and one for the pipe.
    expect(flat.match(/Z/g)).toHaveLength(2)
    expect(wordsOf(flat)).toBe('Контур по замеру · высота не указана')
  })
})

test('a room that nobody measured shows no sizes anywhere', () => {
  // Its contour of 3 × 3 m is calculated all the same, which is why the checks look for a stray
  // 3.00.
  const room = newRoom()
  expect(schemeHeader(room)).toBe('Схема · размеры не введены')
  expect(schemePanelHtml(room)).not.toMatch(/<svg|3\.00/)
  expect(roomThreeDPreviewSvg(room)).not.toContain('<svg')
})

test('nor does one whose drawing was begun and never confirmed', () => {
  const points = [{ id: 'p1', x: 0, y: 0 }]
  // The measurement of 3 × 3 m stays beside the sketch, so the area of 0 below shows that it is
  // left out of the sum.
  const room = { ...newRoom(), contourSketch: { points, closed: false, nextSeq: 2 } }
  expect(schemeHeader(room)).toBe('Схема · чертёж не подтверждён')
  expect(schemePanelHtml(room)).not.toMatch(/<svg|3\.00/)
  expect(roomPreviewText(room)).toMatch(/^чертёж не подтверждён · /)
  expect(roomsGeometryTotals([room]).areaMm2).toBe(0)
})

test('metres typed as centimetres ask about the units', () => {
  // 5.2 and 3.8 taken as centimetres make 52 and 38 mm, shown as 0.05 and 0.04 m.
  const words = wordsOf(schemePanelHtml(roomOf(rectangle(52, 38))))
  expect(words).toContain('⚠ Помещение получилось 0.05 × 0.04 м.')
  expect(words).toContain('5,2 м — это 520, а не 5,2.')
  // Still only 38 mm wide, yet not asked about: one longer side is enough.
  expect(wordsOf(schemePanelHtml(roomOf(rectangle(201, 38))))).not.toContain('проверьте единицы')
})

test('a side above 40 m asks about the units', () => {
  // Exactly 40 m is still accepted.
  expect(wordsOf(schemePanelHtml(roomOf(rectangle(40_000, 3000))))).not.toContain(
    'проверьте единицы',
  )
  expect(wordsOf(schemePanelHtml(roomOf(rectangle(45_000, 3000))))).toContain(
    '⚠ Помещение получилось 45.0 × 3.0 м. Если это не так — проверьте единицы. Размеры вводятся в сантиметрах',
  )
})

test('a circle of 42 m is told as long and as wide as its diameter', () => {
  const words = wordsOf(schemePanelHtml(roomOf(buildCircle({ diameterMm: 42_000 }))))
  expect(words).toContain('⚠ Помещение получилось 42.0 × 42.0 м.')
})

test('arcs are drawn with their bulge and told by chord and sagitta', () => {
  const bay = schemePanelHtml(
    roomOf(withArc(rectangle(5000, 4000), { sagittaMm: 1000, side: 'out' })),
  )
  // The bulge adds its sagitta to the height: 4000 + 1000 + 1600.
  expect(bay).toContain('viewBox="0 0 6600 6600"')
  expect(labelsOf(bay)[1]).toMatch(/^⌒ 5/)
  // The radius is (2500² + 1000²) / (2 × 1000) = 3625 mm.
  expect(wordsOf(bay)).toContain('Дуга A–B (наружу): хорда 5.00 м, стрела 1.00 м, радиус 3.63 м')
  const round = wordsOf(schemePanelHtml(roomOf(buildCircle({ diameterMm: 3000 }))))
  expect(round).toContain('Круглое помещение: диаметр 3.00 м')
  expect(round).not.toMatch(/Дуга|Диагонали/)
})

test('a broken arc leaves a straight wall on the plan and its fault in words', () => {
  // A sagitta of 3 mm is refused, but the room must still be drawn.
  const room = roomOf(withArc(rectangle(5000, 4000), { sagittaMm: 3, side: 'out' }))
  const html = schemePanelHtml(room)
  expect(html).not.toMatch(/NaN|⌒/)
  expect(schemeHeader(room)).toBe('Схема · проверьте контур')
  expect(wordsOf(html)).toContain('⚠ Дуга: стрела должна быть')
  expect(wordsOf(html)).toContain('Черновик сохранён;')
})

test('a cut-out outside the room is drawn whole and keeps the area back', () => {
  const label = '<b>Труба</b>'
  // The centre lies at 4000, beyond the wall at 3000. The label holds markup to show that it comes
  // out as text.
  const room = roomOf(rectangle(3000, 3000), { cutouts: [pipe({ xMm: 4000, label })] })
  const html = schemePanelHtml(room)
  expect(schemeHeader(room)).toBe('Схема · проверьте вырезы')
  expect(labelsOf(html).at(-1)).toBe('1')
  expect(html).toContain('1. &lt;b&gt;Труба&lt;/b&gt;: круг ⌀ 10 см')
  const words = wordsOf(html)
  expect(words).toContain('Площадь не посчитана — вырез не помещается в контур.')
  expect(words).toContain('Исправьте или удалите вырез в блоке «+ Вырезы».')
})

test('cut-outs are told by their distances from the walls', () => {
  const vertices = rectangle(3000, 4000)
  const box = pipe({ xMm: 850, yMm: 550, anchorEdgeIds: ['A', 'D'] })
  // Measured from the pipe's edge, not its centre: 550 − 50 = 500 mm from A–B and 850 − 50 = 800
  // mm from D–A.
  expect(cutoutAnchorText(vertices, box)).toBe('от A–B 50 · от D–A 80')
  expect(cutoutAnchorTextCm(vertices, box)).toBe('от A–B 50 см, от D–A 80 см')
  // C–D ends at the inner corner: its line runs on behind the pipe.
  const angled = [0, 4000, 4000, 2000, 2000, 0].map((xMm, index) => ({
    id: 'ABCDEF'.charAt(index),
    xMm,
    yMm: [0, 0, 2000, 2000, 4000, 4000][index] ?? 0,
  }))
  // The line of C–D is only 25 cm away, but that wall stops at x = 2000 and the pipe stands at
  // 1500. E–F is taken instead: 4000 − 2300 − 50 = 1650 mm.
  expect(cutoutAnchorText(angled, pipe({ xMm: 1500, yMm: 2300 }))).toBe('от D–E 45 · от E–F 165')
  // A round room has no wall to measure from.
  const round = schemePanelHtml(
    roomOf(buildCircle({ diameterMm: 3000 }), { cutouts: [pipe({ yMm: 0 })] }),
  )
  // The way round is π × 100 mm, about 0.31 m. An empty label gives way to the cut-out's number.
  expect(wordsOf(round)).toContain('1. Вырез 1: круг ⌀ 10 см, обход 0.31 м')
})

test('without corners there is nothing to draw', () => {
  expect([schemeSvg([]), miniContourSvg([])]).toEqual(['', ''])
})
