/*
 * Covers the normalisers of room geometry: finished measurements, cut-outs, contour sketches and
 * the lengths typed onto a sketch. Two outcomes are told apart throughout the measurement cases: a
 * payload of the wrong shape is refused with a sentence, while well-formed but impossible geometry
 * is stored with a status and without figures. Typed lengths are checked against the sketch they
 * belong to, so those cases pass a sketch along with the payload.
 */
import { describe, expect, test } from 'vitest'
import * as measurementPlan from '../measurement-plan/index.ts'
import {
  normaliseContourMeasurement,
  normaliseContourSketch,
  normaliseCutouts,
  normaliseMeasurement,
} from './index.ts'
import { sketch, typedLengths } from './sample.ts'

const square = measurementPlan.buildRectangle({ lengthMm: 3000, widthMm: 3000 })
/**
 * Changes the first corner only and leaves the other three as they were built.
 */
const corner = (changes: object) => [{ ...square[0], ...changes }, ...square.slice(1)]
/**
 * The two sizes differ on purpose, to show which one a circle keeps.
 */
const pipe = { id: 'c1', shape: 'circle', xMm: 1000, yMm: 1000, widthMm: 600, heightMm: 400 }

describe('a measurement', () => {
  // Coordinates are rounded, with -2.5 going up to -2, and null is read as 0. When two corners
  // share the id 'C', the first keeps it and the later one gets another. A sent status of 'ok' is
  // worked out afresh. A cut-out in the wrong place leaves the contour 'ok' but still removes the
  // figures.
  const stored: [payload: object, result: object][] = [
    [
      { vertices: corner({ xMm: '-2.5' }) },
      { vertices: [{ xMm: -2 }, {}, {}, {}], heightMm: null },
    ],
    [
      { vertices: corner({ xMm: null }) },
      { vertices: [{ xMm: 0 }, {}, {}, {}], mode: 'rectangle' },
    ],
    [
      { vertices: corner({ id: 'C' }) },
      { vertices: [{ id: 'C' }, {}, { id: expect.any(String) }, {}] },
    ],
    [{ vertices: square.slice(2) }, { validationStatus: 'too_few_points', calculated: null }],
    [
      { vertices: square, heightMm: 1499.5, mode: 'contour' },
      { heightMm: 1500, mode: 'contour' },
    ],
    [
      { vertices: corner({ xMm: 3000, yMm: 3000 }), validationStatus: 'ok', calculated: {} },
      { validationStatus: expect.not.stringMatching(/^ok$/), calculated: null },
    ],
    [
      { vertices: square, cutouts: [{ ...pipe, xMm: 0 }] },
      { validationStatus: 'ok', cutoutsStatus: 'cutout_outside', calculated: null },
    ],
  ]
  test.each(stored)('%#: %o', (payload, result) => {
    // Lists must agree in length even here, so each {} stands for a corner that has to exist but
    // may hold anything.
    expect(normaliseMeasurement(payload, measurementPlan).value).toMatchObject(result)
  })

  // Malformed arcs are neither repaired nor dropped: 'OUT' keeps its capitals and 300.5 its
  // fraction. Something that is no arc object gets NaN as its sagitta. Dropping the arc would turn
  // the wall straight without a word.
  test.each([
    [
      { sagittaMm: 300, side: 'OUT' },
      { sagittaMm: 300, side: 'OUT' },
    ],
    [
      { sagittaMm: 300.5, side: 'out' },
      { sagittaMm: 300.5, side: 'out' },
    ],
    ['out', { sagittaMm: Number.NaN, side: 'out' }],
    ['', { sagittaMm: Number.NaN, side: '' }],
    [[], { sagittaMm: Number.NaN, side: expect.not.stringMatching(/^(in|out)$/) }],
  ])('keeps the malformed arc %o and flags it', (arc, kept) => {
    const { value } = normaliseMeasurement({ vertices: corner({ arc }) }, measurementPlan)
    expect(value?.vertices[0]?.arc).toEqual(kept)
    // The flag is what tells a kept malformed arc from a usable one.
    expect(value?.validationStatus).toBe('invalid_arc')
  })

  const badCutout = 'Вырез 1: неверный формат.'
  // A single point is refused, whereas the two points in the table above are stored as too few.
  // The height is rounded before its range is checked: 1499.5 passes as 1500, and 6000.5 fails.
  // The 21 zeros are malformed too, but their number is reported first.
  const refused: [payload: unknown, error: string][] = [
    [null, 'Нужны данные замера помещения.'],
    [{ vertices: [square[0]] }, 'Контур замера должен содержать минимум 3 точки.'],
    [{ vertices: [null, ...square] }, 'Координаты точек контура должны быть числами.'],
    [{ vertices: square, heightMm: 6000.5 }, 'Высота потолка должна быть от 1.5 до 6 м.'],
    [{ vertices: square, cutouts: {} }, 'Вырезы потолка должны быть списком.'],
    [
      { vertices: square, cutouts: Array(21).fill(0) },
      'В помещении не может быть больше 20 вырезов.',
    ],
    [{ vertices: square, cutouts: [[]] }, badCutout],
  ]
  test.each(refused)('%# is refused: %o', (payload, error) => {
    expect(normaliseMeasurement(payload, measurementPlan)).toEqual({ error })
  })
})

test('cut-outs get ids of their own, and a circle one size', () => {
  // Unknown and non-text walls are dropped, and of the three that remain only the first two are
  // kept.
  const anchorEdgeIds = ['no such wall', 7, 'A', 'B', 'C']
  // Both cut-outs come with the id 'c1'. The first keeps it, the second gets a new one, and the
  // height of 400 gives way to the width of 600.
  const { value } = normaliseCutouts([pipe, { ...pipe, anchorEdgeIds }], measurementPlan)
  expect(value).toEqual([
    { ...pipe, label: '', heightMm: 600, rotationDeg: 0 },
    expect.objectContaining({
      id: expect.stringMatching(/^cut-[0-9a-f]{8}$/),
      anchorEdgeIds: ['A', 'B'],
    }),
  ])
  // The label, when there is one, takes the place of the numbered address in the message.
  const named = [{ ...pipe, shape: 'square', label: 'Труба' }]
  expect(normaliseCutouts(named, measurementPlan).error).toMatch(/^Труба: ./)
})

describe('a sketch', () => {
  const [first] = sketch.points
  // Gives x as text, so these points also rely on numbers being read from strings.
  const points = (count: number) =>
    Array.from({ length: count }, (_, index) => ({ id: `p${index}`, x: '1', y: index }))
  // No sketch at all is a valid answer and stays null. The nextSeq of '7' is not taken over: one
  // point gives 2, and an empty sketch gives 1.
  test.each<[payload: unknown, sketch: object | null]>([
    [null, null],
    [{ points: [] }, { points: [], closed: false, nextSeq: 1 }],
    [
      { points: [first], nextSeq: '7' },
      { points: [first], closed: false, nextSeq: 2 },
    ],
    [{ ...sketch, closed: 'false' }, sketch],
  ])('%#: %o', (payload, stored) => {
    expect(normaliseContourSketch(payload)).toEqual({ value: stored })
  })

  // The id is checked before the coordinates, as the point with both wrong shows. A missing,
  // malformed or repeated id shares one message. A closed value of 1 counts as closed, so two
  // points are too few.
  test.each<[payload: unknown, error: string]>([
    [[], ' должен быть объектом.'],
    [{}, ': нужен список точек.'],
    [{ points: points(65) }, ': не может быть больше 64 точек.'],
    [{ points: [null] }, ': точка должна быть объектом.'],
    [{ points: [{ ...first, id: 'a b', x: 'x' }] }, ': у точки нет уникального id.'],
    [{ points: [first, first] }, ': у точки нет уникального id.'],
    [{ points: [{ ...first, x: 'x' }] }, ': координаты точки должны быть числами.'],
    [{ points: points(2), closed: 1 }, ': замкнутый контур должен содержать минимум 3 точки.'],
  ])('%# is refused: %o', (payload, error) => {
    expect(normaliseContourSketch(payload)).toEqual({ error: `Черновой набросок контура${error}` })
  })
})

describe('typed lengths', () => {
  const measured = { lengthMm: 3000, source: 'measured' }
  const drawn = { ...sketch, closed: true }
  const range = 'от 50 до 500000 мм.'
  const angle = { rightAngle: true, confirmed: true }

  test('are rebuilt, with any well-formed key when there is no sketch', () => {
    // Parsed from text because only then is "__proto__" an own field; in an object literal it
    // would set the prototype.
    const hostile = JSON.parse('{"__proto__": {"rightAngle": true, "confirmed": true, "x": 1}}')
    const payload = { edges: { 'z|y': { lengthMm: '3000', source: 'measured' } }, angles: hostile }
    const { value } = normaliseContourMeasurement(payload, null)
    // Compared as text so that the "__proto__" key is visible in the result. The extra field x is
    // gone, '3000' has become a number, and no diagonals key appears when none was sent.
    expect(JSON.stringify(value)).toBe(
      '{"edges":{"z|y":{"lengthMm":3000,"source":"measured"}},"angles":{"__proto__":{"rightAngle":true,"confirmed":true}},"confirmed":false}',
    )
    expect(normaliseContourMeasurement(typedLengths, drawn)).toEqual({ value: typedLengths })
  })

  // Edges are checked first, then diagonals, then angles. Within an entry the key comes before the
  // value: 'p1|p9' is reported as foreign to the sketch although its value of 1 is wrong as well.
  // Lengths are not rounded here, so 50.5 is refused. The key of a million letters is cut to 60 in
  // the message.
  test.each<[changes: object, error: string]>([
    [{ edges: null, angles: 1 }, 'нужен объект edges.'],
    [{ angles: [] }, 'нужен объект angles.'],
    [{ edges: { p1: measured } }, 'некорректный ключ стороны «p1».'],
    [{ edges: { 'p1|p9': 1 } }, 'сторона «p1|p9» не соответствует текущему наброску.'],
    [{ edges: { 'p1|p2': 1 } }, 'длина стороны «p1|p2» должна быть объектом.'],
    [
      { edges: { 'p1|p2': { lengthMm: 50.5 } } },
      `длина стороны «p1|p2» должна быть целым числом ${range}`,
    ],
    [
      { edges: { 'p1|p2': { lengthMm: 50, source: 'derived' } }, diagonals: null },
      'сторона «p1|p2» — источник длины может быть только «measured» (вычисленные значения не сохраняются).',
    ],
    [{ diagonals: null, angles: { 'a b': 1 } }, 'диагонали должны быть объектом.'],
    [{ diagonals: { p1: 1 } }, 'некорректный ключ диагонали «p1».'],
    [{ diagonals: { 'p1|p9': 1 } }, 'диагональ «p1|p9» не соответствует текущему наброску.'],
    [{ diagonals: { 'p1|p6': measured } }, '«p1|p6» соединяет соседние точки, это сторона.'],
    [
      { diagonals: { 'p1|p3': { lengthMm: 49, source: 'measured' } } },
      `диагональ «p1|p3» должна быть измеренной длиной ${range}`,
    ],
    [{ angles: { 'a b': angle } }, 'некорректный id точки «a b».'],
    [{ angles: { p9: angle } }, 'точка «p9» не соответствует текущему наброску.'],
    [
      { angles: { p1: { rightAngle: true } } },
      'подтверждение угла в точке «p1» указано некорректно.',
    ],
    [{ edges: { ['k'.repeat(1e6)]: 1 } }, `некорректный ключ стороны «${'k'.repeat(60)}…».`],
  ])('%# are refused', (changes, error) => {
    // The empty edges and angles make the payload valid, so the changes spread over them are the
    // only fault.
    const result = normaliseContourMeasurement({ edges: {}, angles: {}, ...changes }, drawn)
    expect(result).toEqual({ error: `Черновой замер: ${error}` })
  })

  test('between the first and the last point of an open sketch are a diagonal', () => {
    const payload = { edges: {}, angles: {}, diagonals: { 'p1|p6': measured } }
    // Only a closed sketch joins its last point to its first. With the contour open, 'p1|p6' spans
    // a gap and is accepted, while the closed sketch above refuses the same key as a side.
    const { value } = normaliseContourMeasurement(payload, { ...sketch, closed: false })
    expect(value?.diagonals).toEqual({ 'p1|p6': measured })
  })
})
