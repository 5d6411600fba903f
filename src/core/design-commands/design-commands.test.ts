/*
 * Runs lamp layout, design validation, commands, presets, warnings and project variants against
 * small sample rooms and compares the exact records or the Russian sentences that come back. Most
 * tests build a room, take its default design, change one thing and pass the result to the
 * function under test. Rooms are measured in millimetres, while designs, lamps and models use
 * metres, so the same wall shows up as 6000 in a plan and as 6 in a position. Several expectations
 * tie functions to each other: a lamp that the layout places must pass validation, and a preset, a
 * command and a project variant must end in the same lamps.
 */
import { describe, expect, test } from 'vitest'
import { snapWallPlacement } from '../room-geometry.ts'
import { built, level, vertices } from '../room-spec/sample-rooms.ts'
import {
  aiCeilingSolutions,
  applyCommand,
  CEILING_PRESETS,
  type CeilingDesign,
  ceilingSheets,
  defaultDesign,
  designRoom,
  designWarnings,
  type Fixture,
  freePlacement,
  itemFits,
  itemsForNewDesign,
  type LineFixture,
  layoutItems,
  mountedPlacement,
  presetAvailable,
  presetDesign,
  type Scheme,
  validateDesign,
  variantsForProject,
} from './index.ts'
import { catalog, furnished, placement, rectangleRoom } from './sample-rooms.ts'

/**
 * Shared by several groups below, so no test may change it.
 */
const hall = furnished(6, 3)
/**
 * Reduces lamps to their coordinates, so that a comparison covers places and order but not ids or
 * names.
 */
const places = (items: { x: number; z: number }[]) => items.map(({ x, z }) => [x, z])

describe('lamps stand where the service lays them out too', () => {
  test('six spots in 6 × 3 m', () => {
    expect(places(layoutItems('spots', hall))).toEqual([
      [0.875, 0.688],
      [4.125, 0.688],
      [5.375, 0.688],
      [2.875, 1.438],
      [4.875, 1.938],
      [1.125, 2.063],
    ])
  })
  // Each lamp reads as "id angle length", a spot as its id alone. A room of 0.5 × 0.5 m gets none,
  // because 30 cm of clearance from opposite walls already takes 0.6 m. Where the second rail of a
  // track does not fit, one rail with an id of its own remains.
  const cases: [scheme: Scheme, width: number, depth: number, lamps: string[]][] = [
    ['spots', 0.5, 0.5, []],
    ['lines', 6, 3, ['line-1 0 4', 'line-2 0 4']],
    ['single-line', 6, 3, ['line-1 0 4']],
    ['cross', 6, 3, ['line-1 0 4', 'line-2 90 2.4']],
    ['track', 4, 4, ['line-1 0 3.4', 'line-2 90 3.4']],
    ['track', 3, 1.1, ['track-1 0 2.4']],
    ['lines', 3, 1.1, ['line-1 0 2.4']],
    ['luminous', 6, 3, []],
  ]
  test.each(cases)('%s in %d × %d m', (scheme, width, depth, lamps) => {
    const items = layoutItems(scheme, furnished(width, depth))
    const texts = items.map((item) =>
      item.type === 'spot' ? item.id : `${item.id} ${item.angle} ${item.length}`,
    )
    expect(texts).toEqual(lamps)
  })
  test('as many spots as the distance between them allows', () => {
    // Too high a wish is no error: the layout returns the lamps that fit, 7 of 12 here.
    expect(layoutItems('spots', furnished(2, 2), { spotCount: 12 })).toHaveLength(7)
  })
  test('to the millimetre, also where a place lies between two', () => {
    expect(layoutItems('spots', furnished(2.04, 3))[0]?.x).toBe(0.468)
  })
  test('whoever changes an answer changes nothing for the next one', () => {
    // Writes into the returned lamps on purpose. If the layout handed out objects that it also
    // keeps, the second call would show x = 0.
    for (const item of layoutItems('spots', hall)) item.x = 0
    expect(layoutItems('spots', hall)[0]?.x).toBe(0.875)
  })
})

test.each([
  '0 646, 3390 0, 3577 3080, 580 2734',
  '0 147, 3519 0, 4247 3419, 519 3153',
  '0 853, 3981 0, 4953 3881, 981 2447',
])('the system accepts its own lamp, rounded a hair too near a slanted wall: %s', (plan) => {
  const measurement = { mode: 'contour', vertices: vertices(plan), heightMm: 2700 }
  const room = designRoom(built({ measurement }))
  const items = itemsForNewDesign('single-line', room)
  // Shows first that the rounded lamp really fails the plain fit test. Without this the acceptance
  // below would prove nothing, since it is the comparison with the planned place in validateDesign
  // that lets the lamp through.
  expect(items.map((item) => itemFits(item, room))).toEqual([false])
  const design = { ...defaultDesign(room), scheme: 'single-line', items }
  expect(validateDesign(design, room).error).toBeUndefined()
})

describe('a design from outside', () => {
  // Needs tidying in three ways: a colour in capitals, a drop above the limit of 0.25 by less than
  // rounding can show, and a member that designs do not have. It must still pass, whereas 0.2501
  // is refused below.
  const good = { ...defaultDesign(hall), color: '#F6F4EE', drop: 0.2500000001, extra: 1 }

  test('comes back in one form, members in their order', () => {
    const { design } = validateDesign({ ...good, edge: 'shadow', placements: [] }, hall)
    // Compares text, because toEqual would ignore the order of the members. The empty list of
    // placements has to survive as well, not turn into a missing member.
    expect(JSON.stringify(design)).toBe(
      JSON.stringify({
        ...defaultDesign(hall),
        drop: 0.25,
        edge: 'shadow',
        placements: [],
      }),
    )
  })
  const items = good.items
  // Each change is laid over the good design, so one thing is wrong at a time. "A lamp twice"
  // keeps the count at six and thus gets past the check of the number; the lamp it displaced, the
  // first, is then the one reported missing. The lamp at x = 0.29 is 1 cm inside the 30 cm that
  // walls need. "constructor" guards against looking a finish up among inherited members.
  const cases: [what: string, change: unknown, error: string][] = [
    ['an edge of null', { edge: null }, 'неизвестное примыкание'],
    ['another finish', { finish: 'constructor' }, 'неизвестная поверхность'],
    ['curtains', { windowCovering: 'silk' }, 'рулонные полосатые'],
    ['a short colour', { color: '#fff' }, 'как #rrggbb'],
    ['a low canvas', { drop: 0.2501 }, 'опуск — от 4 до 25 см'],
    ['no number', { drop: Number.NaN }, 'опуск — от 4 до 25 см'],
    ['seven spots', { spotCount: 7 }, 'одно из 2, 4, 6, 8, 10, 12'],
    ['a hot lamp', { temperature: 9000 }, 'от 2700 до 5000 К'],
    ['"yes"', { day: 'yes' }, 'да или нет'],
    ['no lamps', { items: null }, 'должны быть списком'],
    ['a lamp too few', { items: items.slice(1) }, 'состав светильников'],
    ['a lamp twice', { items: [...items.slice(1), items[1]] }, 'нет светильника «Светильник 1»'],
    ['lamps of null', { items: items.map(() => null) }, 'нет светильника'],
    [
      'a lamp nowhere',
      { items: [{ ...items[0], x: '1' }, ...items.slice(1)] },
      'неверные координаты',
    ],
    [
      'a lamp at the wall',
      { items: [{ ...items[0], x: 0.29 }, ...items.slice(1)] },
      '«Светильник 1» не помещается: он должен быть внутри комнаты, не ближе 30 см к стене, 20 см к переходу уровней и 10 см к коробу или шкафу до потолка.',
    ],
    ['models of null', { placements: null }, 'до 30 размещений'],
    ['a model of null', { placements: [null] }, 'уникальный постоянный id'],
    [
      'a model named like a lamp',
      { placements: [placement('chest', [1, 0, 1], { id: 'spot-1' })] },
      'уникальный постоянный id',
    ],
    [
      'an unknown model',
      { placements: [placement('piano', [1, 0, 1])] },
      'версия модели отсутствует',
    ],
    [
      'a mirrored model',
      { placements: [placement('chest', [1, 0, 1], { scale: { x: -1, y: 1, z: 1 } })] },
      'без зеркальности',
    ],
  ]
  // The cases hold only a telling part of each sentence, hence toContain.
  test.each(cases)('%s: refused', (_what, change, error) =>
    expect(validateDesign({ ...good, ...(change as object) }, hall).error).toContain(error),
  )
  // An empty list is an object to JavaScript too, but must not count as a design.
  test.each([null, undefined, 5, 'matte', []])('%j: refused', (value) =>
    expect(validateDesign(value, hall).error).toBe('Дизайн потолка: неверный формат.'),
  )
})

describe('a model of the catalogue', () => {
  // Takes the stretch from x = 2 to 2.9 m of the wall at z = 0, up to 2 m high. The chests and
  // mirrors at x = 2.4 below are placed against it.
  const door = {
    id: 'door',
    type: 'door',
    wallId: 'v0',
    offsetMm: 2000,
    widthMm: 900,
    heightMm: 2000,
    sillMm: 0,
  }
  const sofa = { type: 'sofa', x: 4.5, z: 2.4, width: 2, depth: 0.9, height: 0.85, rotationY: 0 }
  // The second sofa has no size. The first case puts a chest at the same x = 1 and expects it to
  // fit, so such a piece must not block anything.
  const room = furnished(6, 3, { openings: [door] }, [sofa, { type: 'sofa', x: 1 }])
  // Height of the canvas at the default drop: 2.62 m. A lamp has to hang from there, not from the
  // ceiling at 2.7 m.
  const canvas = 2.7 - 0.08
  const toWall = { rotationY: 180 }
  // Pairs that differ in one number mark the limits: a chest at z = 0.25 blocks the door and one
  // at 0.31 does not. A mirror at 1 m covers the door, while one at 2 m with half the height
  // starts where the door ends.
  const cases: [what: string, model: ReturnType<typeof placement>, fits: boolean][] = [
    ['a chest on the floor', placement('chest', [1, 0, 1.5]), true],
    ['a chest 3 mm above it', placement('chest', [1, 0.003, 1.5]), false],
    ['a chest through the wall', placement('chest', [0.3, 0, 1.5]), false],
    ['a chest before the door', placement('chest', [2.4, 0, 0.25]), false],
    ['a chest a step before the door', placement('chest', [2.4, 0, 0.31]), true],
    ['a chest in the sofa', placement('chest', [4.5, 0, 2]), false],
    ['a lamp at the canvas', placement('lamp', [4.5, canvas, 2]), true],
    ['a lamp at the old ceiling', placement('lamp', [4.5, 2.7, 2]), false],
    ['a mirror on its wall', placement('mirror', [5, 1, 0], toWall), true],
    ['a mirror that looks at it', placement('mirror', [5, 1, 0]), false],
    ['a mirror over the door', placement('mirror', [2.4, 1, 0], toWall), false],
    [
      'a mirror above the door',
      placement('mirror', [2.4, 2, 0], { ...toWall, scale: { x: 1, y: 0.5, z: 1 } }),
      true,
    ],
  ]
  test.each(cases)('%s', (_what, model, fits) => {
    const { error } = validateDesign({ ...defaultDesign(room), placements: [model] }, room)
    if (fits) expect(error).toBeUndefined()
    else expect(error).toMatch(/не помещается: проверьте/)
  })
  test('two models may touch, not meet', () => {
    // The second chest needs its own id, or the check for unique ids would refuse the design
    // before the boxes are compared. Centres 0.8 m apart make the chests touch; 1 cm less makes
    // them overlap.
    const beside = (x: number) => ({
      ...defaultDesign(room),
      placements: [placement('chest', [1, 0, 1.5]), placement('chest', [x, 0, 1.5], { id: 'b' })],
    })
    expect(validateDesign(beside(1.8), room).error).toBeUndefined()
    expect(validateDesign(beside(1.79), room).error).toBe('Предметы пересекаются.')
  })
  test('a mirror snaps to the nearest wall, its back to it', () => {
    // Relies on the mirror being the third model of the sample catalogue.
    const [, , mirror] = room.catalog
    if (!mirror) throw new Error('no mirror')
    const snapped = snapWallPlacement(placement('mirror', [5.7, 1, 1.2]), mirror, room)
    // Only the distance to the wall changes: x goes from 5.7 to 6, while height and place along
    // the wall stay.
    expect(snapped.position).toEqual({ x: 6, y: 1, z: 1.2 })
    const design = { ...defaultDesign(room), placements: [snapped] }
    expect(validateDesign(design, room).error).toBeUndefined()
  })
  test('a mirror that finds its own place does not stick out beyond the end of a wall', () => {
    // The wall at z = 0 is broken by a niche from x = 2 to 3.8. The wardrobe below fills the niche
    // up to the ceiling, so the mirror cannot use the wall at its back.
    const niche = vertices('0 0, 2000 0, 2000 -600, 3800 -600, 3800 0, 5200 0, 5200 1400, 0 1400')
    const measurement = { mode: 'contour', vertices: niche, heightMm: 2700 }
    const wardrobe = { type: 'wardrobe', x: 2.9, z: -0.3, width: 1.8, depth: 0.6, height: 2.7 }
    const hallway = designRoom(built({ measurement }), catalog, { sceneObstacles: [wardrobe] })
    const [, , mirror] = hallway.catalog
    if (!mirror) throw new Error('no mirror')
    const design = defaultDesign(hallway)
    const thin = placement('mirror', [2.6, 1.5, 0.4], { scale: { x: 1, y: 1, z: 0.2 } })
    const wanted = mountedPlacement(thin, mirror, design, hallway)
    // The nearest point of a wall is the corner at x = 2, where half of the mirror would hang over
    // the niche. The search has to move it along the wall, to x = 1.7 or less.
    expect(wanted.position).toMatchObject({ x: 2, z: 0 })
    // If no place is found, x becomes 0 and passes the comparison, but z stays undefined and fails
    // the test.
    const { x = 0, z } = freePlacement(wanted, mirror, design, hallway, 1.5)?.position ?? {}
    expect([x <= 1.7, z]).toEqual([true, 0])
  })
})

describe('warnings and holes', () => {
  const cabinet = (heightMm: number) => ({
    id: 'c',
    type: 'wardrobe',
    attach: 'floor',
    xMm: 3000,
    yMm: 300,
    widthMm: 1000,
    depthMm: 600,
    heightMm,
    rotationDeg: 0,
  })
  // Whether a cabinet is a blocker does not depend on the drop chosen. The lowest canvas hangs at
  // 2.7 − 0.25 = 2.45 m, which a cabinet of 2.5 m can reach and one of 2.4 m cannot. A hole
  // appears only when the canvas is really lower than the cabinet: at 2.45 m, not at 2.55 m.
  const cases: [heightMm: number, drop: number, isBlocker: boolean, holes: number][] = [
    [2500, 0.25, true, 1],
    [2500, 0.15, true, 0],
    [2400, 0.25, false, 0],
  ]
  test.each(cases)(
    'a cabinet of %d mm under a canvas at −%d m',
    (heightMm, drop, isBlocker, holes) => {
      const room = furnished(6, 3, { obstacles: [cabinet(heightMm)] })
      expect(room.blockers).toHaveLength(Number(isBlocker))
      const design = { ...defaultDesign(room), drop }
      expect(ceilingSheets(design, room).flatMap((sheet) => sheet.holes)).toHaveLength(holes)
      // One warning belongs to one hole, so both share the expected number.
      expect(designWarnings(design, room)).toHaveLength(holes)
    },
  )
  test.each([
    [3500, []],
    [2500, [expect.stringContaining('2.32 м при опуске 8 см')]],
  ])('a door %d mm along a wall that runs under two ceilings', (offsetMm, reasons) => {
    // 2.35 m high. At 3500 mm it stands wholly under the canvas at 2.62 m. At 2500 mm it reaches
    // from 2.5 to 3.4 m and so crosses the step at 3 m; the lower canvas, 2.4 − 0.08 = 2.32 m,
    // then decides.
    const door = { id: 'd', type: 'door', wallId: 'v0', widthMm: 900, heightMm: 2350, sillMm: 0 }
    const room = furnished(6, 3, {
      openings: [{ ...door, offsetMm }],
      ceilingZones: [level('low', 2400, '0 0, 3000 0, 3000 3000, 0 3000')],
    })
    const warnings = designWarnings(defaultDesign(room), room)
    expect(warnings.map(({ reason }) => reason)).toEqual(reasons)
  })
  test('a door higher than the canvas, a lamp in a lamp', () => {
    const high = {
      id: 'd',
      type: 'door',
      wallId: 'v0',
      offsetMm: 2000,
      widthMm: 900,
      heightMm: 2640,
      sillMm: 0,
    }
    const room = furnished(6, 3, { openings: [high] })
    const [spot] = layoutItems('spots', room)
    // Goes to designWarnings without validation. The lamp takes the x and z of the first spot, so
    // that the two must meet.
    const design = {
      ...defaultDesign(room),
      placements: [placement('lamp', [spot?.x ?? 0, 2.62, spot?.z ?? 0])],
    }
    // The order counts as well: openings come before models.
    expect(designWarnings(design as CeilingDesign, room).map(({ reason }) => reason)).toEqual([
      expect.stringMatching(
        /^Проём на стене .+: верх 2\.64 м выше полотна \(2\.62 м при опуске 8 см\)\.$/,
      ),
      '«lamp» пересекается со светом схемы: Светильник 1. Переместите предмет или измените схему света.',
    ])
  })
})

describe('the two variants of a published room', () => {
  // Moved 10 cm along x, so that saved places can be told from those of the layout.
  const spots = layoutItems('spots', hall, { spotCount: 4 }).map(({ x, z }) => ({ x: x + 0.1, z }))
  // The second variant must differ from the first: it is floating light, unless the first already
  // floats or has lines, and then it is spots. Light along the edge makes the first variant float
  // only if there are no spots, and it pushes out a shadow edge. Zero spots without such light
  // fall back to six.
  const cases: [project: object, first: object, second: object][] = [
    [
      { material: 'glossy', spots: 4, fixturePositions: spots },
      { finish: 'glossy', scheme: 'spots', spotCount: 4 },
      { finish: 'matte', scheme: 'floating', drop: 0.12, color: '#efe6d6' },
    ],
    [{ led: true, spots: 0 }, { scheme: 'floating' }, { finish: 'satin', scheme: 'spots' }],
    [{ profileStyle: 'shadow' }, { edge: 'shadow' }, { scheme: 'floating' }],
    [{ profileStyle: 'shadow', led: true }, expect.not.objectContaining({ edge: 'shadow' }), {}],
    [{ led: true, spots: 6 }, { scheme: 'spots' }, { scheme: 'floating' }],
    [{ lightLines: [{}] }, { scheme: 'lines' }, { scheme: 'spots', temperature: 2700 }],
    [{ spots: 0 }, { scheme: 'spots', spotCount: 6 }, { scheme: 'floating' }],
  ]
  test.each(cases)('%j', (project, first, second) => {
    const variants = variantsForProject(project, hall)
    expect(variants.map(({ design }) => design)).toMatchObject([first, second])
  })
  test('the client gets all saved places of lamps or none', () => {
    const first = (fixturePositions: object[]) =>
      places(variantsForProject({ spots: 4, fixturePositions }, hall)[0]?.design.items ?? [])
    // Adding 0.1 leaves noise in the last digits, so the expected x is rounded to the millimetre,
    // as the design has it.
    expect(first(spots)).toEqual(places(spots.map(({ x, z }) => ({ x: Number(x.toFixed(3)), z }))))
    const laidOut = places(layoutItems('spots', hall, { spotCount: 4 }))
    // One lamp 10 cm from two walls is enough to drop all four saved places.
    expect(first([{ x: 0.1, z: 0.1 }, ...spots.slice(1)])).toEqual(laidOut)
    expect(first([...spots, { x: 3, z: 1.5 }])).toEqual(laidOut) // No design of this room has five spots.
  })
})

// The third number is the expected distance between the lines in metres.
test.each([
  [6, 3, 0.9],
  [3, 6, 0.9],
  [8, 8, 0.9],
  [5, 1.9, 0.9],
  [8, 1.2, 0.6],
  // No second line fits beside the first.
  [8, 1, 0],
])('two lines of a new design share the middle of %d × %d m', (width, depth, apart) => {
  const room = furnished(width, depth)
  const parallel = CEILING_PRESETS.find(({ id }) => id === 'parallel')
  if (!parallel) throw new Error('no parallel lines')
  const design = presetDesign(defaultDesign(room), parallel, room)
  expect(validateDesign(design, room).design).toEqual(design)
  // The command and the project variant must give the same lamps as the preset, wherever the
  // client starts from.
  const chosen = applyCommand(defaultDesign(room), 'setLightScheme', { scheme: 'lines' }, room)
  expect(chosen.design?.items).toEqual(design.items)
  const [variant] = variantsForProject({ lightLines: [{}] }, room)
  expect(variant?.design.items).toEqual(design.items)
  const [first, second] = design.items as [LineFixture, LineFixture]
  const away = { x: Math.abs(second.x - first.x), z: Math.abs(second.z - first.z) }
  // Angle 0 means a line along x, so its distance to a parallel one is measured in z; for the
  // other direction the axes change places.
  const [across, along] = first.angle === 0 ? [away.z, away.x] : [away.x, away.z]
  expect(across).toBeCloseTo(apart, 1)
  // Lines at distance 0 lie one behind the other, so the checks for a pair side by side do not
  // apply.
  if (apart === 0) return
  expect(along).toBe(0)
  const middle = [(first.x + second.x) / 2, (first.z + second.z) / 2]
  expect(middle.map((place) => Number(place.toFixed(3)))).toEqual([width / 2, depth / 2])
})

test.each(['lines', 'single-line', 'cross', 'track'])(
  'one wall measured 1 cm too long leaves the lamps of a new design in the middle: %s',
  (scheme) => {
    // The far wall runs from −13 to 3997 and is 4010 mm long against 4000 at the near one.
    const plan = vertices('0 0, 4000 0, 3997 3200, -13 3200')
    const room = designRoom(built({ measurement: { vertices: plan, heightMm: 2700 } }))
    const { design } = applyCommand(defaultDesign(room), 'setLightScheme', { scheme }, room)
    const lamps = design?.items ?? []
    const middle = (axis: 'x' | 'z') =>
      lamps.reduce((sum, lamp) => sum + lamp[axis], 0) / lamps.length
    // Half way between the outermost points in x: (4000 − 13) / 2 = 1993.5 mm. The mean of the
    // lamp centres may miss it by about 1 cm, the size of the measuring error.
    expect(Math.abs(middle('x') - 1.9935)).toBeLessThan(0.011)
    expect(Math.abs(middle('z') - 1.6)).toBeLessThan(0.011)
  },
)

test('the lines of a design are as long as the layout has them, whatever was sent or stored', () => {
  const corridor = furnished(5, 1.2)
  const lengthsOf = (items: readonly Fixture[] = []) =>
    items.map((item) => item.type === 'line' && item.length)
  const lines = { scheme: 'lines' }
  const { design } = applyCommand(defaultDesign(corridor), 'setLightScheme', lines, corridor)
  const [first, second] = design?.items ?? []
  expect(lengthsOf(design?.items)).toEqual([4, 2.6])
  // Claims 4 m for the second line, for which the layout has 2.6. Validation does not refuse this
  // but puts the length of the layout back.
  const stored = { ...design, items: [first, { ...second, length: 4 }] }
  expect(validateDesign(stored, corridor).design).toEqual(design)
})

test('presets are offered where they fit', () => {
  // Collects the presets that presetAvailable turns down, so an empty list means that all of them
  // fit the room.
  const offered = (width: number, depth: number) => {
    const room = designRoom(rectangleRoom(width, depth))
    return CEILING_PRESETS.filter((preset) => !presetAvailable(preset, room)).map(({ id }) => id)
  }
  expect(offered(3, 1.1)).toEqual(['parallel', 'cross'])
  expect(offered(1.3, 1.3)).toEqual(['parallel'])
  expect(offered(5, 1.2)).toEqual([])
})

test('a line with a stub beside it is no pair of lines, but a design may go on having both', () => {
  // A corner of 0.5 × 0.35 m is cut out of the room, which leaves space for one line of 1.8 m and
  // a second of only 0.6 m.
  const plan = vertices('500 0, 2400 0, 2400 1800, 0 1800, 0 350, 500 350')
  const bathroom = designRoom(built({ measurement: { vertices: plan, heightMm: 2600 } }))
  const parallel = CEILING_PRESETS.find(({ id }) => id === 'parallel')
  expect(parallel && presetAvailable(parallel, bathroom)).toBe(false)
  // The command is less strict than the preset: it sets the scheme even though the second line is
  // a stub.
  const chosen = applyCommand(
    defaultDesign(bathroom),
    'setLightScheme',
    { scheme: 'lines' },
    bathroom,
  )
  expect(chosen.design?.items.map((item) => item.type === 'line' && item.length)).toEqual([
    1.8, 0.6,
  ])
})

test('the image service reads what the client chose', () => {
  const track = aiCeilingSolutions().find(({ id }) => id === 'ceiling-track')
  // Pins finish, colour, edge, number of tracks and light temperature in this order. A missing
  // solution fails too, as undefined matches no pattern.
  expect(track?.aiInstruction).toMatch(
    /^Install a smooth matte stretch ceiling, colour #f6f4ee\. Use a narrow black unlit shadow gap around the perimeter\. Use exactly one black surface track .* Lighting colour temperature: 3000 K\. Modify only/,
  )
})
