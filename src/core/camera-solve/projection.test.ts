/*
 * Checks the camera projection against pixels computed by the sample photo's helper, then at the
 * places where the arithmetic is delicate: depth near zero, a vertical look, a zero direction and
 * the limits of the field of view. Conversions between angles, directions and photo points are
 * checked by going there and back.
 */
import { describe, expect, test } from 'vitest'
import {
  anglesFromForward,
  cameraUpFromForward,
  forwardFromAngles,
  ndcFromPhotoPoint,
  photoPointFromNdc,
  projectPoint,
} from './index.ts'
import { cameraFromParams } from './projection.ts'
import { pixelOf, type Shot } from './sample-photo.ts'

const ahead = { x: 0, y: 0, z: 1 }
/**
 * With 90° and a square photo the view's half-width equals the depth, so x is simply the sideways
 * distance over the depth.
 */
const view = { position: { x: 0, y: 0, z: 0 }, forward: ahead, fov: 90, aspect: 1 }

test('points fall where a pinhole camera puts them, however it is turned', () => {
  const size = { widthPx: 1600, heightPx: 1200, fovDeg: 63 }
  const point = { x: 2, y: 0.4, z: 3 }
  for (const yawDeg of [10, 40, 70])
    for (const pitchDeg of [-35, 0, 20])
      for (const rollDeg of [-120, -5, 0, 30]) {
        const shot: Shot = { at: [0.5, 1.5, 0.2], yawDeg, pitchDeg, rollDeg, ...size }
        const [x, y, z] = shot.at
        // Yaw and pitch go in as radians, while roll and the field of view stay in degrees.
        const forward = forwardFromAngles((yawDeg * Math.PI) / 180, (pitchDeg * Math.PI) / 180)
        const projected = photoPointFromNdc(
          projectPoint(
            { position: { x, y, z }, forward, fov: 63, aspect: 4 / 3, roll: rollDeg },
            point,
          ),
        )
        // A point without a pixel becomes NaN below, which fails the comparison instead of passing
        // unnoticed.
        const pixel = pixelOf(shot, point)
        expect(projected.x * 1600).toBeCloseTo(pixel?.x ?? Number.NaN, 6)
        expect(projected.y * 1200).toBeCloseTo(pixel?.y ?? Number.NaN, 6)
      }
})

describe('at the edge of sight', () => {
  // Looking along +z, right is -x. Depths nearer to zero than 0.001 are expected to count as 0.001
  // with their sign: 1 / 0.001 = 1000, and -0.0005 gives -1000, not -2000.
  const cases: [where: string, point: [number, number, number], x: number, isVisible: boolean][] = [
    ['on the right edge', [-1, 0, 1], 1, true],
    ['in the plane of the camera', [-1, 0, 0], 1000, false],
    ['a hair behind that plane', [-1, 0, -0.0005], -1000, false],
    ['behind, mirrored', [-1, 0, -2], -0.5, false],
  ]
  test.each(cases)('%s', (_where, [x, y, z], expected, isVisible) => {
    const projected = projectPoint(view, { x, y, z })
    expect(projected.x).toBeCloseTo(expected, 9)
    expect(projected.visible).toBe(isVisible)
  })
})

// A vertical look is parallel to the world's up, so the usual cross product of the two vanishes
// and gives no sideways direction.
test.each([-1, 1])('looking straight up or down has an up vector too', (y) => {
  const up = cameraUpFromForward({ x: 0, y, z: 0 }, 30)
  expect(Math.hypot(up.x, up.y, up.z)).toBeCloseTo(1, 12)
  expect(up.y).toBeCloseTo(0, 12)
  // The point is 2 deep and 1 aside along both x and z, so the size is 1 / 2 whichever of these
  // axes counts as right.
  const { x } = projectPoint({ ...view, forward: { x: 0, y, z: 0 } }, { x: 1, y: 2 * y, z: 1 })
  expect(Math.abs(x)).toBeCloseTo(0.5, 12)
})

test('angles and photo points come back as they were', () => {
  // A yaw of -2.5 lies beyond a quarter turn, where a plain arctangent of the ratio would lose the
  // quadrant.
  const angles = anglesFromForward(forwardFromAngles(-2.5, 0.7))
  expect(angles.yaw).toBeCloseTo(-2.5, 12)
  expect(angles.pitch).toBeCloseTo(0.7, 12)
  expect(anglesFromForward({ x: 0, y: 0, z: 0 })).toEqual({ yaw: 0, pitch: 0 })
  // Photo points count down from the top left corner, the other system up from the middle.
  expect(ndcFromPhotoPoint({ x: 0, y: 0 })).toEqual({ x: -1, y: 1 })
  expect(photoPointFromNdc({ x: -1, y: 1 })).toEqual({ x: 0, y: 0 })
})

test.each([
  [120, 100],
  [12.3456, 20],
  [61.238, 61.24],
])('a stored camera is rounded, its view kept in bounds: %d°', (fov, stored) => {
  // The target lies 4 ahead along z, 2 + 4 = 6; positions keep three decimals and the field of
  // view two.
  expect(cameraFromParams([1.23456, 1.5, 2, 0, 0, fov], 4)).toEqual({
    position: [1.235, 1.5, 2],
    target: [1.235, 1.5, 6],
    fov: stored,
  })
})
