/*
 * Checks the plan that planForAnalysis builds, from a drawn contour in metres or a measured room
 * in millimetres, and what is derived from it: the fingerprint, the walls' sides and names, and
 * the SVG. Measured rooms pass through linked, which takes geometry and specification from one
 * built room. Hashes and pixel positions are literals, so a change in rounding, order or scale
 * shows here.
 */
import { describe, expect, test } from 'vitest'
import { built, level, vertices } from '../room-spec/sample-rooms.ts'
import { linkedProjectGeometry } from '../three-d-room/index.ts'
import {
  normaliseWallLabel,
  planFingerprint,
  planForAnalysis,
  planSvg,
  wallLeftIsFrom,
} from './index.ts'
import { points, room } from './sample-rooms.ts'

/**
 * Handing over roomSpec with three or more corners makes planForAnalysis use the measured corners,
 * walls and openings instead of the contour's.
 */
const linked = (measurement: object, features: object = {}) => {
  const roomSpec = built({ measurement: { heightMm: 2700, ...measurement }, ...features })
  return planForAnalysis({ ...linkedProjectGeometry(roomSpec), roomSpec })
}

describe('the fingerprint is what the service computes', () => {
  const door = { type: 'door', wallIndex: 0, offset: 1, width: 0.8, height: 2 }
  const fingerprint = (height: unknown, offset = 1, contour = '0 0, 3 0, 3 4, 0 4') =>
    planFingerprint(
      planForAnalysis({ contour: points(contour), height, openings: [{ ...door, offset }] }),
    )
  test('of a room with a door, and of nothing', () => {
    // The hash covers the exact JSON text, so moving a member or rounding otherwise breaks it even
    // when the plan means the same.
    expect(fingerprint(2.7)).toBe('0c629e3d')
    expect(planFingerprint(planForAnalysis({ contour: null, height: undefined }))).toBe('64fc7660')
  })
  test('it changes with a centimetre, not with less', () => {
    expect(fingerprint(2.71)).not.toBe('0c629e3d')
    expect(fingerprint(2.7, 1.01)).not.toBe('0c629e3d')
    // 3.004 becomes 3.00 in the vertices and the polygon before hashing, and wall lengths are not
    // hashed.
    expect(fingerprint(2.7, 1, '0 0, 3.004 0, 3 4, 0 4')).toBe('0c629e3d')
  })
  test('a lower ceiling over a part of the room changes it too', () => {
    const contour = { vertices: vertices('0 0, 3000 0, 3000 4000, 0 4000') }
    const ceilingZones = [level('low', 2500, '0 0, 1000 0, 1000 1000, 0 1000')]
    expect(planFingerprint(linked(contour, { ceilingZones }))).not.toBe(
      planFingerprint(linked(contour)),
    )
  })
  test('a service may tell the members of a level in another order, have more of them, and leave out a null', () => {
    const contour = { vertices: vertices('0 0, 3000 0, 3000 4000, 0 4000') }
    const plan = linked(contour, {
      ceilingZones: [level('low', 2500, '0 0, 1000 0, 1000 1000, 0 1000')],
    })
    // Writes the same record differently: nulls go, members run backwards and an extra one comes
    // first. planFingerprint picks known members in a fixed order and puts a missing boundary back
    // as null; any other dropped null would change the hash.
    const turned = (value: unknown): unknown => {
      if (Array.isArray(value)) return value.map(turned)
      if (value === null || typeof value !== 'object') return value
      const members = Object.entries(value)
        .filter(([, member]) => member !== null)
        .map(([name, member]) => [name, turned(member)])
      return Object.fromEntries([['more', true], ...members.reverse()])
    }
    const ceilingZones = turned(plan.ceilingZones) as typeof plan.ceilingZones
    expect(planFingerprint({ ...plan, ceilingZones })).toBe(planFingerprint(plan))
  })
})

test('walls look into the room, whichever way its corners run', () => {
  for (const contour of ['0 0, 3 0, 3 4, 0 4', '0 4, 3 4, 3 0, 0 0'])
    for (const wall of planForAnalysis({ contour: points(contour), height: 2.7 }).walls) {
      const middle = { x: (wall.from.x + wall.to.x) / 2, z: (wall.from.z + wall.to.z) / 2 }
      // The centre is (1.5, 2), so this is the distance to it along inward: 2 m from the short
      // walls, 1.5 m from the long ones. A normal pointing out would make it negative.
      const towardsCentre = (1.5 - middle.x) * wall.inward.x + (2 - middle.z) * wall.inward.z
      expect(towardsCentre).toBeGreaterThan(1)
      expect(wallLeftIsFrom(wall)).toBe(contour.startsWith('0 0'))
    }
})

// Corner 1 bulges B–C outwards by 500 mm. A measured opening's offset is where it starts, so 500
// mm gives 0.5 m, with no half width taken off as for a drawn one.
test('a measured room brings its letters, arcs and doors', () => {
  const plan = linked(
    { vertices: vertices('0 0, 4000 0, 4000 3000, 0 3000', { 1: [500, 'out'] }) },
    {
      openings: [
        {
          id: 'o',
          type: 'glass_door_balcony',
          wallId: 'v2',
          offsetMm: 500,
          widthMm: 1800,
          heightMm: 2200,
        },
      ],
    },
  )
  expect(plan.walls.map(({ label, arc }) => [label, arc])).toEqual([
    ['A–B', false],
    ['B–C', true],
    ['C–D', false],
    ['D–A', false],
  ])
  expect(plan.walls[1]?.length).toBeGreaterThan(3)
  expect(plan.polygon.length).toBeGreaterThan(4)
  expect(plan.openings).toEqual([
    { wall: 'C–D', type: 'glass_door_balcony', from: 0.5, width: 1.8, height: 2.2 },
  ])
})

// Letters without a separator must be exactly two, since ABC or ZAA could be split in two ways.
test.each([
  ['AB', 'A–B'],
  ['a-b', 'A–B'],
  [' A – B ', 'A–B'],
  ['AA-AB', 'AA–AB'],
  ['ABC', null],
  ['A', null],
  ['ZAA', null],
  ['А–Б', null], // Cyrillic
  ['', null],
  [12, null],
])('the wall %j is %j', (written, label) => expect(normaliseWallLabel(written)).toBe(label))

describe('the drawing', () => {
  test('has every corner, door and length where it belongs', () => {
    const svg = planSvg(room('0 0, 3 0, 3 4, 0 4', ['door AB 1 0.8']))
    // 720 pixels for 4 metres.
    expect(svg).toMatch(/^<svg xmlns="[^"]+" width="720" height="960" viewBox="0 0 720 960"><rect /)
    // At 180 pixels a metre and a 90 pixel margin, corner (3, 4) lands on 630, 810, and the door
    // from 0.6 to 1.4 m spans 198 to 342.
    expect(svg).toContain('<polygon points="90.0,90.0 630.0,90.0 630.0,810.0 90.0,810.0" ')
    expect(svg).toContain('<line x1="198.0" y1="90.0" x2="342.0" y2="90.0" stroke="#e07b00"')
    expect(svg.match(/<circle /g)).toHaveLength(4)
    expect(svg.match(/>(?:3|4)\.00 m</g)).toHaveLength(4)
    expect(svg).toContain('>Floor plan, top view, ceiling 2.70 m.</text>')
  })
  test('stays a picture without a room, and with markup in a name', () => {
    // Without corners there are no extremes to fit the picture to, and Math.min of nothing is
    // Infinity.
    expect(planSvg(planForAnalysis({ contour: [], height: 0 }))).not.toMatch(/NaN|Infinity/)
    const plan = room('0 0, 3 0, 3 4, 0 4', ['door AB 1 0.8'])
    const openings = plan.openings.map((opening) => ({ ...opening, type: '<script>"&' }))
    expect(planSvg({ ...plan, openings })).toContain('>&lt;script&gt;&quot;&amp;</text>')
  })
})
