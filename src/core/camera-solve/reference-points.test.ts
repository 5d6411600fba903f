/*
 * Checks how points of a room are built, named and looked up, and how the hints of a guided
 * capture become a camera to start from. One measured room, with an arc and a lower ceiling zone,
 * gives the contour, and the pool is built from it once for the first tests. Points are then found
 * by id, since an arc shifts the numbers of the corners behind it. The last group passes sensor
 * angles and vertex ids in and compares the seed camera and target ids with that contour.
 */
import { describe, expect, test } from 'vitest'
import { roomOutline } from '../room-spec/index.ts'
import { built, level, vertices } from '../room-spec/sample-rooms.ts'
import {
  captureCameraHints,
  REFERENCE_TARGET_ID_PATTERN,
  referencePointPool,
  referenceTargetForVertex,
  resolveReferencePoint,
} from './index.ts'

const WINDOW_ID = '1f0e8f4a-5b1c-4c53-9a35-0c7f8f0d1e2a'
/** The wall from v1 is an arc, and the one from v3 starts under a lower ceiling. */
const roomSpec = built({
  measurement: {
    heightMm: 2700,
    vertices: vertices('0 0, 3000 0, 3000 4000, 0 4000', { 1: [500, 'out'] }),
  },
  ceilingZones: [level('low', 2500, '0 2000, 1000 2000, 1000 4000, 0 4000')],
})
const contour = roomOutline(roomSpec)
const room = { contour, height: 2.7, roomSpec }
const pool = referencePointPool({
  ...room,
  openings: [
    { id: WINDOW_ID, type: 'window', wallIndex: 0, offset: 0.3, width: 1, height: 1.2, sill: 0.9 },
  ],
})

describe('points to click', () => {
  test('corners are numbered along the contour, named by the measured room', () => {
    const last = contour.length - 1
    // The arc's points sit between v1 and v2, so v3 is the last point of the contour and not
    // number 3.
    expect(contour.length).toBeGreaterThan(5)
    expect(resolveReferencePoint(pool, 'ceiling-corner-0')).toEqual({
      id: 'ceiling-corner-0',
      x: 0,
      y: 2.7,
      z: 0,
      label: 'Потолок, угол A',
      vertexId: 'v0',
      letter: 'A',
    })
    // The height comes from the first segment of the wall that starts at v3: 2.5 m under the low
    // zone, not the room's 2.7 m.
    expect(resolveReferencePoint(pool, `ceiling-corner-${last}`)?.y).toBe(2.5)
    expect(resolveReferencePoint(pool, `floor-corner-${last}`)?.label).toBe('Пол, угол D')
    expect(referenceTargetForVertex('v3', roomSpec, contour)).toBe(`ceiling-corner-${last}`)
    expect(referenceTargetForVertex('v9', roomSpec, contour)).toBeNull()
  })

  test('points that an arc adds have a number alone', () => {
    // Index 2 is the first point after v1 and matches no vertex, so the label falls back to index
    // + 1 while the id keeps the 2.
    const onArc = resolveReferencePoint(pool, 'floor-corner-2')
    expect(onArc?.label).toBe('Пол, угол 3')
    expect(onArc).not.toHaveProperty('vertexId')
  })

  test('a window stands where it is drawn, even beyond the end of its wall', () => {
    // `offset` is the window's middle: 0.3 − 0.5 = −0.2 and 0.3 + 0.5 = 0.8. The top is 0.9 + 1.2
    // = 2.1.
    const corners = pool.slice(-4).map(({ x, y, z, label }) => [x, y, z, label])
    expect(corners).toEqual([
      [expect.closeTo(-0.2, 9), expect.closeTo(2.1, 9), 0, 'Окно, верх-лево'],
      [expect.closeTo(0.8, 9), expect.closeTo(2.1, 9), 0, 'Окно, верх-право'],
      [expect.closeTo(-0.2, 9), 0.9, 0, 'Окно, низ-лево'],
      [expect.closeTo(0.8, 9), 0.9, 0, 'Окно, низ-право'],
    ])
  })

  test('left is left for whoever stands in the room, however it was measured', () => {
    const window = { id: WINDOW_ID, type: 'window' as const, wallIndex: 0, offset: 2 }
    const openings = [{ ...window, width: 1, height: 1.2, sill: 0.9 }]
    // From above, with z down: looking from (2, 3) at the wall z = 0, smaller x is on the left.
    const rooms = ['0 0, 4 0, 4 4, 0 4', '4 0, 0 0, 0 4, 4 4'].map((corners) =>
      corners.split(', ').map((corner) => {
        const [x = 0, z = 0] = corner.split(' ').map(Number)
        return { x, z }
      }),
    )
    // In the second room wall 0 runs from x = 4 to 0, so its start side falls on 4 − 1.5 = 2.5 and
    // its end side on 4 − 2.5 = 1.5. The words for left and right have to swap there, though the
    // ids do not.
    for (const contour of rooms) {
      const points = referencePointPool({ contour, height: 2.7, openings })
      expect(points.find(({ label }) => label === 'Окно, верх-лево')?.x).toBe(1.5)
    }
  })

  test('ids have one form', () => {
    const ids = ['ceiling-corner-7', 'FLOOR-CORNER-12', `opening-${WINDOW_ID}-br`]
    expect(ids.every((id) => REFERENCE_TARGET_ID_PATTERN.test(id))).toBe(true)
    const others = ['ceiling-corner-100', 'opening-1f0e8f4a-br', 'floor-corner-1 ']
    expect(others.some((id) => REFERENCE_TARGET_ID_PATTERN.test(id))).toBe(false)
  })
})

describe('hints of a guided capture', () => {
  const camera = { fovYDeg: 60, elevationDeg: 10, rollDeg: -3 }
  const target = {
    standAtVertexId: 'v0',
    aimAtVertexId: 'v2',
    expectedVisibleVertexIds: ['v3', 'gone', 'v1'],
  }

  test('start at the corner, looking the way the employee was asked to', () => {
    const hints = captureCameraHints({ camera, target }, room)
    expect(hints).toMatchObject({ fov: 60, pitch: expect.closeTo(0.1745, 4), roll: -3 })
    // "gone" names no vertex and is dropped; the others keep the order of the request.
    expect(hints?.targetIds).toEqual([`ceiling-corner-${contour.length - 1}`, 'ceiling-corner-1'])
    const { position, target: aim, fov, roll } = hints?.seedCamera ?? {}
    expect([fov, roll]).toEqual([60, -3])
    // The way from v0 to v2 is (3, 4) / 5, so 0.35 m along it gives 0.21 and 0.28.
    expect(position).toEqual([expect.closeTo(0.21, 9), 1.5, expect.closeTo(0.28, 9)])
    // Four metres along a ray pitched up by 10° rise by 4 × sin 10° ≈ 0.695.
    expect((aim?.[1] ?? 0) - 1.5).toBeCloseTo(0.695, 3)
  })

  test('step aside where the way ahead leaves the room', () => {
    const notch = [
      [0, 0],
      [2, 0],
      [2, 2],
      [4, 2],
      [4, 4],
      [0, 4],
    ].map(([x = 0, z = 0]) => ({ x, z }))
    // Going 0.35 m straight from (2, 0) towards (4, 4) ends near (2.16, 0.31), outside the room,
    // which stops at x = 2 while z is below 2.
    const spec = {
      vertices: [
        { id: 'v0', label: 'A', x: 2, z: 0 },
        { id: 'v2', label: 'C', x: 4, z: 4 },
      ],
    }
    const seed = captureCameraHints(
      { camera, target },
      { contour: notch, height: 1.2, roomSpec: spec },
    )
    // The defaults 9 and 0 fail the checks below if no position came back.
    const [x = 9, y, z = 0] = seed?.seedCamera?.position ?? []
    expect(x).toBeLessThanOrEqual(2)
    expect(z).toBeGreaterThan(0)
    expect(y).toBe(1)
  })

  test('a project without a measured room keeps the sensors alone', () => {
    const hints = captureCameraHints({ camera, target }, { contour, height: 2.7 })
    expect(hints).toEqual({ fov: 60, pitch: expect.closeTo(0.1745, 4), roll: -3, targetIds: [] })
  })

  // The bounds differ: 20° of view and a roll of −180° still count, an elevation of −85° no longer
  // does. A number in a string is not converted.
  test.each([
    [{ fovYDeg: 20 }, true],
    [{ fovYDeg: 19.9 }, false],
    [{ fovYDeg: '60' }, false],
    [{ elevationDeg: -84.9 }, true],
    [{ elevationDeg: -85 }, false],
    [{ rollDeg: -180 }, true],
    [{ rollDeg: 180.5 }, false],
    [{ rollDeg: undefined }, false],
  ])('%o is believed: %s', (change, isBelieved) => {
    expect(captureCameraHints({ camera: { ...camera, ...change } }, room) !== null).toBe(isBelieved)
  })
})
