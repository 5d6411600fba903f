/*
 * Feeds wrong, missing and extreme input to the readers of project values and compares what they
 * keep. Single values go first, then furniture, wall parts and lamps, and at last whole records
 * through `readProjectDesign`. The cases share a contour of 4 by 3 m, whose sides have the indexes
 * 0 to 3, and an id source that gives one constant, so that made ids can be compared.
 */
import { describe, expect, test } from 'vitest'
import {
  clamp,
  newProjectDesign,
  normaliseClientObstacle,
  normaliseCurtainNiche,
  normaliseDegrees,
  normaliseFixturePositions,
  normaliseOpening,
  readProjectDesign,
  rectangleContour,
  sentContour,
} from './index.ts'

const NEW_ID = '00000000-0000-4000-8000-000000000000'
const newId = () => NEW_ID
const contour = rectangleContour(4, 3)

// `Number('')` is 0, which the minimum lifts to 1.5; `4,5` and undefined give NaN and so take the
// fallback 5.
test.each([
  ['', 1.5],
  ['4,5', 5],
  ['25', 20],
  [undefined, 5],
])('a typed width of %j counts as %d', (typed, width) =>
  expect(clamp(typed, 1.5, 20, 5)).toBe(width),
)

// Only the distance between the outermost corners is compared, so the contour may be shifted as
// long as no wall changes its length.
test.each([6.25, 4.01, 5])('a wall of %d m is stored with that length', (width) => {
  const xs = sentContour(rectangleContour(width, 3)).map(({ x }) => x)
  expect(Math.max(...xs) - Math.min(...xs)).toBeCloseTo(width, 9)
})

// The range is half open: 180 becomes -180. For -190 the remainder is -10, a full turn makes it
// 350, and less 180 that is 170.
test.each([
  [190, -170],
  [-190, 170],
  [180, -180],
  [-180, -180],
  [540, -180],
  [12.3456, 12.35],
  ['quarter', 0],
])('a turn of %j is kept as %d', (degrees, kept) => expect(normaliseDegrees(degrees)).toBe(kept))

describe('furniture', () => {
  // Letters are needed here, since an id of digits alone would not show whether capitals are
  // lowered.
  const upper = NEW_ID.replaceAll('0', 'A')
  // Each case names just the members that matter to it. `constructor` is found on every plain
  // object, so a bare lookup by name would take it for a known type. An emptied width counts as 0
  // and becomes the minimum 0.2, not the sofa's own 2.2.
  const cases: [what: string, item: unknown, kept: object][] = [
    ['nothing', null, { type: 'box', width: 1.2, height: 0.25, id: NEW_ID }],
    ['an unknown type', { type: 'lamp' }, { type: 'box', color: '#4b5664' }],
    ['a name of every object', { type: 'constructor' }, { type: 'box' }],
    ['a sofa without sizes', { type: 'sofa' }, { width: 2.2, depth: 0.9, height: 0.85 }],
    ['an emptied width', { type: 'sofa', width: '' }, { width: 0.2 }],
    ['a huge one', { width: 25 }, { width: 10 }],
    ['capitals', { id: upper, color: '#ABCDEF' }, { id: upper.toLowerCase(), color: '#abcdef' }],
    ['a colour by name', { type: 'sofa', color: 'red' }, { color: '#718397', topColor: '#e6e3db' }],
    ['a wall cabinet', { type: 'kitchen_wall' }, { elevation: 1.55, templateId: null }],
  ]
  test.each(cases)('%s', (_what, item, kept) =>
    expect(normaliseClientObstacle(item, newId)).toMatchObject(kept),
  )
})

// Wall 7 is limited to the last index, 3, and 1.5 is rounded up to 2.
test('openings and niches stay on walls that exist', () => {
  expect(normaliseOpening({ wallIndex: 7 }, contour, newId)).toMatchObject({
    type: 'window',
    wallIndex: 3,
    width: 1.2,
    sill: 0.9,
  })
  expect(normaliseOpening({ type: 'door', wallIndex: 1.5 }, contour, newId)).toMatchObject({
    wallIndex: 2,
    height: 2.1,
    sill: 0,
  })
  expect(normaliseCurtainNiche({ wallIndex: 7 }, contour)).toEqual({
    wallIndex: 3,
    depth: 0.15,
    drop: 0.08,
  })
  expect(normaliseCurtainNiche('niche', contour)).toBeNull()
})

// The cut to ten comes before the broken place is dropped, hence nine; in the other order ten
// would be left.
test('of twelve lamp places the first ten count, less the broken one', () => {
  const places = Array.from({ length: 12 }, (_, index) =>
    index === 1 ? { z: 1 } : { x: 1.006, z: index },
  )
  const kept = normaliseFixturePositions(places)
  expect([kept.length, kept[0]]).toEqual([9, { x: 1.01, z: 0 }])
})

describe('a whole project', () => {
  test('reads back as it was sent', () => {
    const design = {
      ...newProjectDesign(),
      name: 'Кухня',
      obstacles: [normaliseClientObstacle({}, newId)],
    }
    expect(readProjectDesign(JSON.parse(JSON.stringify(design)), newId).value).toEqual(design)
  })
  test('names of a service become ids: the same at each reading, and one for each thing', () => {
    // Already a UUID, so it must come through unchanged.
    const made = '10000000-0000-4000-8000-000000000001'
    const things = (...ids: unknown[]) => ids.map((id) => ({ id }))
    const project = {
      contour,
      openings: things('window', 'window', 1, made),
      obstacles: things(1, 'window'),
      lightLines: things(1),
      openingCoverings: [{ openingId: 1 }, { openingId: made }],
    }
    // A random source on purpose: equal results of two readings then show that the new ids follow
    // from the record itself.
    const read = (record: object) => readProjectDesign(record, () => crypto.randomUUID()).value
    const design = read(project)
    const { openings = [], obstacles = [], lightLines = [], openingCoverings } = design ?? {}
    const ids = [...openings, ...obstacles, ...lightLines].map(({ id }) => id)
    // Four openings, two obstacles and one light line: seven ids, although the names `window` and
    // 1 recur within and across the lists.
    expect(new Set(ids).size).toBe(7)
    for (const id of ids) expect(id).toMatch(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/)
    expect(openings[3]?.id).toBe(made)
    // A covering must follow its opening to the new id: the name 1 belongs to the third opening.
    expect(openingCoverings?.map(({ openingId }) => openingId)).toEqual([openings[2]?.id, made])
    expect(read(project)).toEqual(design)
    expect(read(JSON.parse(JSON.stringify(design)))).toEqual(design)

    // One of the ids is the service's own by now: whoever has its old name gets another one.
    const [first] = openings
    const next = read({ ...project, openings: [...things('window'), first] })?.openings
    expect(next?.[1]?.id).toBe(first?.id)
    expect(next?.[0]?.id).not.toBe(first?.id)
  })
  test.each([
    null,
    {},
    { contour: 'x' },
    { contour: [{ x: 0, z: 0 }] },
    { contour: [null, 1, 'a'] },
  ])('without a usable contour it is refused: %j', (project) =>
    expect(readProjectDesign(project, newId).error).toMatch(/нет контура/),
  )
  test('any other wrong member is replaced', () => {
    // Every member gets an object of no use; the good contour is spread in last, as without it the
    // whole project would be refused.
    const hostile = Object.fromEntries(
      Object.keys(newProjectDesign()).map((key) => [key, { a: 1 }]),
    )
    const { value } = readProjectDesign({ ...hostile, contour }, newId)
    expect(value).toMatchObject({ name: 'Новый замер', material: 'matte', spots: 0, obstacles: [] })
  })
})
