/*
 * Checks what the workshop reads off a room: cut-outs for obstacles, ceiling levels and the
 * warning when these don't fit the measurement. Rooms are built from short corner lists, go
 * through canvasOf, and the result is compared as data, as printed sizes from cuttingSizes or as
 * the drawing from canvasPlan. For levels the check runs backwards: placeOf turns the printed text
 * into points again, which must land on the corners the level was made from.
 */
import { expect, test } from 'vitest'
import type { EstimateRoom } from '../../../src/core/estimate-model/types.ts'
import { contourOrientation, vertexLabel } from '../../../src/core/measurement-plan/index.ts'
import type { ContourVertex, Point } from '../../../src/core/measurement-plan/types.ts'
import { level, places, vertices } from '../../../src/core/room-spec/sample-rooms.ts'
import type { ClientSelection } from '../../../src/core/three-d-project/types.ts'
import { clientChoice, cuttingSizes } from './workshop.ts'
import { canvasOf, canvasPlan, canvasWarnings } from './workshop-canvas.ts'

/**
 * Corners are lettered in this order, A to E, in millimetres. CD, from 6200 3200 to 4900 4600, is
 * the one slanted wall, and the printed places below depend on these letters.
 */
const STUDIO = '0 0, 6200 0, 6200 3200, 4900 4600, 0 4600'
const roomOf = (plan: string, more: object) =>
  ({ measurement: { vertices: vertices(plan), heightMm: 2800 }, ...more }) as EstimateRoom
/**
 * The position is the middle of the footprint. By default the column is exactly as high as the
 * room of roomOf, 2800 mm, so it goes through the ceiling; a test overrides just what it is about.
 */
const column = (id: string, more: object = {}) => ({
  id,
  type: 'column',
  attach: 'floor',
  xMm: 3200,
  yMm: 1500,
  widthMm: 300,
  depthMm: 400,
  heightMm: 2800,
  rotationDeg: 0,
  ...more,
})

/**
 * The dashes count the level's edges that don't run along a wall. For "a step with a corner" the
 * edges on AB and EA are left out, and two of four remain.
 */
const steps: [what: string, boundary: string, dashes: number, printed: string][] = [
  [
    'a slanted step',
    '0 0, 1900 0, 2300 4600, 0 4600',
    1,
    'угол A · на AB 190 см от A · на DE 230 см от E · угол E',
  ],
  [
    'a step with a corner',
    '0 0, 1900 0, 1900 1500, 0 1500',
    2,
    'угол A · на AB 190 см от A · 150 см от AB и 190 см от EA · на EA 150 см от A',
  ],
  [
    'a level in the middle',
    '1000 1000, 3000 1200, 2900 2500, 1100 2400',
    4,
    '100 см от AB и 100 см от EA · 120 см от AB и 300 см от EA · 210 см от DE и 289,5 см от CD · 110 см от EA и 220 см от DE',
  ],
  // The level's corner lies half a millimetre beside the slanted wall: no step runs along that.
  [
    'a level at a slanted wall',
    '6200 3200, 5603 3842, 5000 2500',
    2,
    'угол C · на CD 87,7 см от C · 120 см от BC и 135,6 см от CD',
  ],
]
test.each(steps)(
  '%s can be drawn on the canvas by its printed places',
  (_, zone, dashes, printed) => {
    const canvas = canvasOf(roomOf(STUDIO, { ceilingZones: [level('low', 2600, zone)] }))
    const room = canvas.measurement.vertices
    // Each row is a pair of name and text, so the rows become a lookup by name. The level's key
    // comes from its height: 2600 mm is written "h 260".
    const sizes = Object.fromEntries(cuttingSizes(canvas.measurement, canvas.levels))
    const text = sizes['Уровень h 260']?.replaceAll('\u00A0', ' ')
    expect(text).toBe(printed)
    const corners = text?.split(' · ') ?? []
    // The printed places stand in the order of the zone's corners, so the index pairs them. A
    // missing place becomes an empty text, on which placeOf throws.
    const errors = places(zone).map(({ xMm, yMm }, index) => {
      const drawn = placeOf(corners[index] ?? '', room)
      return Math.hypot(drawn.xMm - xMm, drawn.yMm - yMm)
    })
    // Sizes are printed to the millimetre, so a small miss is left over. The corner 5603 3842,
    // printed as 87.7 cm from C, comes back near 5603.2 3842.7, about 0.7 mm off.
    expect(Math.max(...errors)).toBeLessThan(2)
    const drawing = String(canvasPlan(canvas))
    expect(drawing.match(/stroke-dasharray/g)).toHaveLength(dashes)
    expect(drawing).toContain('>h 260<')
  },
)

test('a measured column that goes through the ceiling is a cut-out, a lower cupboard none', () => {
  const room = roomOf(STUDIO, {
    obstacles: [column('a'), column('b', { type: 'wardrobe', heightMm: 2400, xMm: 600 })],
  })
  const { measurement } = canvasOf(room)
  const sizes = cuttingSizes(measurement).map((row) => row.join(' ').replaceAll('\u00A0', ' '))
  // The edge distances follow from the middle: 1500 − 400 / 2 = 1300 mm from AB, and 6200 − (3200
  // + 300 / 2) = 2850 mm from BC.
  expect(sizes.filter((row) => row.startsWith('Вырез'))).toEqual([
    'Вырез 1 Колонна, прямоугольник 30 × 40 см, край от AB 130 см, край от BC 285 см, 30 см вдоль AB',
  ])
})

test('what ends below the ceiling is a cut-out where the client has chosen a canvas that hangs lower', () => {
  const room = roomOf(STUDIO, {
    obstacles: [
      column('a'),
      column('b', { type: 'wardrobe', heightMm: 2700, xMm: 600 }),
      column('c', { type: 'wardrobe', heightMm: 2400, xMm: 5000 }), // The wardrobe was higher when the client chose.
    ],
  })
  // The stored warnings name all three obstacles, yet the canvas now hangs at 2800 − 150 = 2650
  // mm: the 2700 mm wardrobe is cut out and the 2400 mm one is not. Their reasons must not show up
  // in clientChoice either.
  const warnings = ['a', 'b', 'c'].map((id) => ({ what: `obstacle:${id}`, reason: `«${id}»` }))
  const choice = { createdAt: '2026-12-30', design: { drop: 0.15 }, warnings } as ClientSelection
  const labels = canvasOf(room, choice).measurement.cutouts?.map(({ label }) => label)
  expect(labels).toEqual(['Колонна', 'Шкаф (при опуске 15\u00A0см)'])
  expect(String(clientChoice(choice))).not.toMatch(/«[abc]»/)
})

/**
 * The column stays 2800 mm high while the ceiling changes. It still counts as reaching a ceiling
 * 50 mm above it, but not one 100 mm above, since the usual drop of 80 mm is the tolerance.
 */
const heights: [heightMm: number | null, what: string, isColumnCut: boolean][] = [
  [2800, 'as high as its column', true],
  [2850, 'corrected upwards', true],
  [2900, 'far above the column, which stays below the canvas', false],
  [2750, 'lower than the column', true],
  [2600, 'no higher than its lower level', true],
  [null, 'measured by nobody, and above all that stands there', false],
]
test.each(heights)(
  'a ceiling of %s mm, %s, moves nothing on the plan',
  (heightMm, _, isColumnCut) => {
    // For what hangs from the ceiling the height is measured downwards. With a drop of 80 mm the
    // 200 mm box is cut out, while the 70 mm one ends above the canvas.
    const hanging = { type: 'box', attach: 'ceiling' }
    const obstacles = [
      column('a'),
      column('b', { type: 'wardrobe', heightMm: 2550, xMm: 2600 }),
      column('e', { type: 'wardrobe', heightMm: 2900, xMm: 4400 }), // Measured below a higher ceiling.
      // Nobody has chosen a canvas yet: a new one hangs 8 cm lower.
      column('c', { ...hanging, heightMm: 200, yMm: 3000 }),
      column('d', { ...hanging, heightMm: 70, yMm: 3800 }),
    ]
    const ceilingZones = [level('low', 2600, '0 0, 1900 0, 1900 4600, 0 4600')]
    const room = roomOf(STUDIO, { obstacles, ceilingZones })
    const { measurement, levels } = canvasOf({
      ...room,
      measurement: { ...room.measurement, heightMm },
    })
    expect(measurement.cutouts?.map(({ label }) => label)).toEqual([
      ...(isColumnCut ? ['Колонна'] : []),
      'Шкаф',
      'Короб (при опуске 8\u00A0см)',
    ])
    expect(levels).toMatchObject([{ height: 'h 260', steps: [{}] }])
  },
)

/**
 * In the first room the level reaches to 4600 mm, beyond the 4000 mm depth. In the second the
 * cupboard spans 1850 to 2150 mm across the level's edge at 1900 and, at 2650 mm, is higher than
 * the level.
 */
const unfit: [what: string, plan: string, obstacles: object[]][] = [
  ['a room that was measured anew', '0 0, 6000 0, 6000 4000, 0 4000', []],
  [
    'a lower cupboard that stands half under them',
    STUDIO,
    [column('b', { type: 'wardrobe', heightMm: 2650, xMm: 2000 })],
  ],
]
test.each(unfit)('levels that no longer fit %s are missed aloud', (_, plan, obstacles) => {
  const ceilingZones = [level('low', 2600, '0 0, 1900 0, 1900 4600, 0 4600')]
  const canvas = canvasOf(roomOf(plan, { ceilingZones, obstacles }))
  expect([canvas.levels, canvasWarnings(canvas)]).toEqual([
    [],
    [expect.stringContaining('не подходят к нынешнему замеру')],
  ])
})

/** Finds the place as somebody does with a tape measure. */
function placeOf(text: string, room: readonly ContourVertex[]): Point {
  // Throws on an unknown letter, so a misprinted name fails with its text instead of giving a
  // wrong point.
  const corner = (name = '') => {
    const found = room.find((_vertex, index) => vertexLabel(index) === name)
    if (!found) throw new Error(`no corner ${name}: "${text}"`)
    return found
  }
  // Goes lengthMm from the first named corner towards the second and also returns the wall's unit
  // direction, which the crossing below needs.
  const along = ([a, b]: string, lengthMm: number) => {
    const [from, to] = [corner(a), corner(b)]
    const whole = Math.hypot(to.xMm - from.xMm, to.yMm - from.yMm)
    const [x, y] = [(to.xMm - from.xMm) / whole, (to.yMm - from.yMm) / whole]
    return { x, y, xMm: from.xMm + x * lengthMm, yMm: from.yMm + y * lengthMm }
  }
  const own = text.match(/^угол (\w)$/)
  if (own) return corner(own[1])
  // Reads each "distance from name" pair, with a decimal comma: "87,7 см от C" gives 877 mm and C.
  const lengths = Array.from(
    text.matchAll(/(\d+(?:,\d)?) см от (\w+)/g),
    ([, cm = '', name = '']) => ({
      mm: 10 * Number(cm.replace(',', '.')),
      name,
    }),
  )
  const [first = { mm: 0, name: '' }, second] = lengths
  const wall = text.match(/^на (\w\w) /)?.[1]
  if (wall) {
    // The distance counts from the named corner, which may be the wall's second letter: "на DE 230
    // см от E" is walked from E to D.
    const other = wall.replace(first.name, '')
    return along(`${first.name}${other}`, first.mm)
  }
  // Both walls' lines, moved into the room, cross there.
  const [one, two] = [first, second ?? first].map(({ name, mm }) => {
    const { x, y, xMm, yMm } = along(name, 0)
    // The direction turned by a right angle; the contour's orientation picks the sign that points
    // into the room, whichever way the corners run.
    const [nx, ny] = [-y * contourOrientation(room), x * contourOrientation(room)]
    return { nx, ny, reach: nx * xMm + ny * yMm + mm }
  }) as [Line, Line]
  // Zero for parallel walls, which have no single crossing, so a place must name two walls that
  // meet at an angle. 150 cm from AB and 190 cm from EA give −1 here and the point 1900 1500.
  const cross = one.nx * two.ny - one.ny * two.nx
  return {
    xMm: (one.reach * two.ny - two.reach * one.ny) / cross,
    yMm: (one.nx * two.reach - two.nx * one.reach) / cross,
  }
}

/**
 * The points where nx · x + ny · y equals reach; the normal has length one, so reach is in
 * millimetres.
 */
interface Line {
  nx: number
  ny: number
  reach: number
}
