/*
 * Builds small rooms in memory and compares what the room-details functions describe with numbers
 * written out by hand. `room` places its holes in one wall, in millimetres, and names them o0, o1
 * and so on in the order given, so an expected id is a hole's place in the list. Results come back
 * in metres and pass through `short` before they are compared, which keeps rounding noise out of
 * exact matches. The bars of a wall are compared as an ordered list, so their order counts as much
 * as their measures.
 */
import { describe, expect, test } from 'vitest'
import { built, opening, vertices } from '../../core/room-spec/sample-rooms.ts'
import {
  describeRollerBlinds,
  describeRoomDetails,
  lightBalance,
  openingLeafCount,
  shadowLightIndices,
  sunThroughWindow,
  windowLightPanels,
} from './index.ts'

/**
 * After the kind come offset along the wall, width, height of the lower edge and height of the
 * hole: 500, 1500, 900, 1400 spans 0.5–2 m along the wall and 0.9–2.3 m upwards.
 */
type Hole = Parameters<typeof opening>

/** 3 × 3 m; the openings stand in the wall along x. */
const room = (...holes: Hole[]) =>
  built({
    measurement: {
      mode: 'contour',
      heightMm: 2700,
      vertices: vertices('0 0, 3000 0, 3000 3000, 0 3000'),
    },
    openings: holes.map((hole, index) => ({ ...opening(...hole), id: `o${index}` })),
  })
/**
 * Speaks for the first hole only. There is one number per leaf: 1 is a blind let down, 0 one
 * rolled up, and the length of the list sets the number of leaves.
 */
const roller = (...leaves: number[]) => [{ openingId: 'o0', covering: 'roller' as const, leaves }]

/**
 * Going back to a number drops trailing zeros, so 0.9700000001 reads as 0.97 and not as 0.9700.
 */
const short = (value: number) => Number(value.toFixed(4))

/** "role from–to low–high" */
function barsOf(spec: ReturnType<typeof room>, leaves?: number[]) {
  // The groups are flattened in the order of the record's keys, which the expected lists follow.
  // Wall v0 alone is kept, as the other walls have skirting too.
  const details = describeRoomDetails(spec, { openingCoverings: leaves ? roller(...leaves) : [] })
  return Object.values(details)
    .flat()
    .filter(({ wallId }) => wallId === 'v0')
    .map(
      ({ role, a, b, y0, y1 }) =>
        `${role} ${[a.x, b.x].map(short).join('–')} ${[y0, y1].map(short).join('–')}`,
    )
}

describe('details of a wall', () => {
  // Frame bars are 0.06 m wide and centred on the edge of the hole: a door from 1 to 1.8 m has
  // posts at 0.97–1.03 and 1.77–1.83, and the skirting stops at their outer sides. In the last
  // case three leaves put mullions at 0.5 and 1 m, where the width of 1.5 m alone would give a
  // single one.
  const cases: [what: string, hole: Hole, leaves: number[] | undefined, bars: string[]][] = [
    [
      'a door breaks the skirting',
      ['door', 1000, 800, 0, 2000],
      undefined,
      [
        'skirting 0–0.97 0–0.07',
        'skirting 1.83–3 0–0.07',
        'frame 0.97–1.03 0–2.03',
        'frame 1.77–1.83 0–2.03',
        'frame 1.03–1.77 1.97–2.03',
        'leaf 1.042–1.758 0.012–1.958',
        'handle 1.608–1.728 0.988–1.012',
      ],
    ],
    [
      'a window has a sill, a pane and as many mullions as its width asks for',
      ['window', 500, 1500, 900, 1400],
      undefined,
      [
        'skirting 0–3 0–0.07',
        'frame 0.47–0.53 0.9–2.33',
        'frame 1.97–2.03 0.9–2.33',
        'frame 0.53–1.97 2.27–2.33',
        'frame 0.53–1.97 0.87–0.93',
        'sill 0.47–2.03 0.87–0.9',
        'mullion 1.23–1.27 0.93–2.27',
        'glass 0.53–1.97 0.93–2.27',
      ],
    ],
    [
      'the leaves of its blinds decide about the mullions; nothing reaches past the wall',
      ['glass_door_balcony', 0, 1500, 0, 2200],
      [0, 0, 1],
      [
        'skirting 1.53–3 0–0.07',
        'frame 0–0.03 0–2.23',
        'frame 1.47–1.53 0–2.23',
        'frame 0.03–1.47 2.17–2.23',
        'mullion 0.48–0.52 0–2.17',
        'mullion 0.98–1.02 0–2.17',
        'glass 0.03–1.47 0–2.17',
      ],
    ],
  ]
  for (const [what, hole, leaves, bars] of cases)
    test(what, () => expect(barsOf(room(hole), leaves)).toEqual(bars))

  test('leaves by width', () => {
    // Widths are in metres here, unlike those of the holes.
    const counts = [0.5, 0.9, 2, 3].map((width) => openingLeafCount({ width }))
    expect(counts).toEqual([1, 1, 2, 3])
  })
})

describe('roller blinds', () => {
  const WINDOW: Hole = ['window', 500, 1500, 900, 1400]
  const all = { covering: 'roller' } as const
  // Two leaves share the 1.5 m of `WINDOW`, so their middles lie at 0.875 and 1.625 m, and each
  // blind is 0.04 m narrower than its 0.75 m. With a drop of 0.05 the ceiling hangs at 2.65 m,
  // level with the top of that hole, and the cassette moves down to 2.638 m.
  const cases: [what: string, hole: Hole, options: object, blinds: object[]][] = [
    ['none where nobody asked for them', WINDOW, {}, []],
    ['none against the setting', WINDOW, { covering: 'none', openingCoverings: roller(1) }, []],
    ['none on a glass door', ['glass_door', 500, 1500, 0, 2100], all, []],
    [
      'none where the ceiling leaves no room',
      ['window', 500, 900, 2500, 150],
      { ...all, drop: 0.1 },
      [],
    ],
    [
      'as the project has them; rolled up they keep their cassette',
      WINDOW,
      { openingCoverings: roller(1, 0) },
      [
        { width: 0.71, height: 1.38, top: 2.32, position: { x: 0.875, z: 0.045 } },
        { width: 0.71, height: 0.05, top: 2.32, position: { x: 1.625, z: 0.045 } },
      ],
    ],
    [
      'below a lowered ceiling',
      ['window', 500, 900, 900, 1750],
      { ...all, drop: 0.05 },
      [{ width: 0.86, height: 0.7132, top: 2.638, position: { x: 0.95, z: 0.045 } }],
    ],
  ]
  for (const [what, hole, options, blinds] of cases)
    test(what, () => {
      const panels = describeRollerBlinds(room(hole), options)
      const seen = panels.map(({ width, height, top, position: { x, z } }) => ({
        width: short(width),
        height: short(height),
        top: short(top),
        position: { x: short(x), z: short(z) },
      }))
      expect(seen).toEqual(blinds)
      // Off the wall line, a blind would vanish from a turned plan before its wall does.
      expect(panels.map(({ a }) => short(a.z))).toEqual(blinds.map(() => 0))
    })
})

describe('daylight', () => {
  test('the sun comes through the largest window, the first of equal ones', () => {
    const sun = sunThroughWindow(
      room(
        ['window', 100, 500, 900, 1000],
        ['window', 700, 900, 900, 1000],
        ['window', 1800, 900, 900, 1000],
      ),
    )
    // o1 and o2 both measure 0.9 m², so the earlier one wins. The direction has length 1, points
    // down and leads along positive z, into the room.
    expect(sun?.opening).toBe('o1')
    expect(Object.values(sun?.direction ?? {}).map(short)).toEqual([-0.2952, -0.6157, 0.7306])
    expect(sunThroughWindow(room(['door', 100, 900, 0, 2000]))).toBeNull()
  })

  test('two windows glow, however small', () => {
    const panels = windowLightPanels(
      room(
        ['window', 100, 500, 900, 1000],
        ['window', 700, 900, 900, 1000],
        ['window', 1800, 100, 900, 100],
      ),
    )
    // Largest first: 0.9 m², then 0.5 m². The third window, of 0.01 m², is left out by the limit
    // of two, not by its size, as the next check shows.
    expect(panels.map(({ openingId }) => openingId)).toEqual(['o1', 'o0'])
    expect(windowLightPanels(room(['window', 100, 100, 900, 100]))).toMatchObject([
      { width: 0.02, height: 0.02 },
    ])
  })

  // The values stand in the order of the result's keys. At night the second is 0.015 + 0.17 ×
  // brightness with six lamps, so 0.5 gives 0.1. A brightness of 3 is held at 2, and one that is
  // no number counts as 0; without lamps the last three values stay at their lowest.
  const balances: [day: boolean, brightness: unknown, lamps: number, values: number[]][] = [
    [true, 1, 6, [1, 0.55, 0.12, 0.28]],
    [false, 1, 6, [1, 0.185, 0.033, 0.065]],
    [false, 0.5, 6, [0.5, 0.1, 0.0205, 0.035]],
    [false, 3, 0, [2, 0.015, 0.008, 0.005]],
    [false, 'bright', 6, [0, 0.015, 0.008, 0.005]],
  ]
  for (const [day, brightness, lamps, values] of balances)
    test(`${lamps} lamps at ${brightness} by ${day ? 'day' : 'night'}`, () =>
      expect(Object.values(lightBalance(day, brightness, lamps)).map(short)).toEqual(values))

  test('shadows of the first spot and the farthest from it', () => {
    const at = (x: number, z: number, spot = true) => ({ x, z, spot })
    // Indices count the whole list, lamps that are no spots included. From the spot at index 1 the
    // others are 1 and 5 away, so index 3 is chosen; the lamp at (9, 9) is farther but no spot.
    expect(shadowLightIndices([at(9, 9, false), at(0, 0), at(1, 0), at(3, 4)])).toEqual([1, 3])
    expect(shadowLightIndices([at(0, 0, false), at(1, 1)])).toEqual([1])
    expect(shadowLightIndices([at(0, 0, false)])).toEqual([])
  })
})
