/*
 * Photographs a known room with a pinhole camera and checks that the solvers find that camera
 * again. A `Shot` is the truth: `clicksOn` turns room points into clicks on its photo, a solver
 * answers with a camera, and `offBy` and `outlineError` measure how far that is from the shot. The
 * pinhole camera has its own arithmetic, so a mistake in the solvers' projection cannot cancel
 * itself out here. The groups go from clicks alone to clicks with sensor angles, then to requests
 * that are refused, and end with the linear equations.
 */
import { describe, expect, test } from 'vitest'
import { solveCameraFromReferencePoints, solveCameraWithKnownParameters } from './index.ts'
import { solveLinearSystem } from './least-squares.ts'
import { clicksOn, POINTS, pixelOf, ROOM, type Shot, seenIn, shotBy } from './sample-photo.ts'
import type { CameraSolveResult, PhotoCamera } from './types.ts'

const LANDSCAPE = { widthPx: 900, heightPx: 675 }
const PORTRAIT = { widthPx: 900, heightPx: 1200 }
const FROM_CORNER: Shot = { at: [0.4, 1.5, 0.4], yawDeg: 50, pitchDeg: 6, fovDeg: 65, ...LANDSCAPE }
const PORTRAIT_SHOT: Shot = {
  at: [0.5, 1.6, 3.6],
  yawDeg: 105,
  pitchDeg: 8,
  fovDeg: 70,
  ...PORTRAIT,
}
/**
 * This camera stands 2 m and 1.6 m away from the room's middle at (2.5, 2), close to the window
 * wall and looking away from it.
 */
const BESIDE_WINDOW: Shot = {
  at: [4.5, 1.5, 3.6],
  yawDeg: -100,
  pitchDeg: 10,
  fovDeg: 65,
  ...LANDSCAPE,
}

const aspectOf = ({ widthPx, heightPx }: Shot) => widthPx / heightPx

/** How far the solved camera's picture of the room lies from the photo's, on a photo 1,600 px wide. */
function outlineError(result: CameraSolveResult, shot: Shot): number {
  // Infinity fails every upper limit, so a refusal cannot pass for a good fit.
  if (!result.camera) return Number.POSITIVE_INFINITY
  const solved = shotBy(result.camera, shot)
  // Measured at each point the photo shows, not just the clicked ones, so a camera that fits its
  // clicks but draws the rest wrongly is caught.
  const errors = seenIn(shot).map((id) => {
    const point = POINTS.get(id) ?? { x: 0, y: 0, z: 0 }
    const [drawn, seen] = [pixelOf(solved, point), pixelOf(shot, point)]
    // `pixelOf` gives null for a point behind the solved camera, which counts as a miss without
    // limit.
    return drawn && seen ? Math.hypot(drawn.x - seen.x, drawn.y - seen.y) : Number.POSITIVE_INFINITY
  })
  // The worst point decides, not the mean. On a photo 900 px wide, 1 px of error counts as 1600 /
  // 900 ≈ 1.78.
  return (Math.max(...errors) * 1600) / shot.widthPx
}

/**
 * Metres in space. Without a camera the sum is NaN, and NaN is not less than any limit, so the
 * check fails.
 */
function offBy(camera: PhotoCamera | undefined, { at }: Shot): number {
  return Math.hypot(...at.map((value, axis) => value - (camera?.position[axis] ?? Number.NaN)))
}

describe('clicks alone', () => {
  // The four ends of the wall x = 5: as few clicks as a free solve accepts, and all in one plane.
  const fourCorners = ['ceiling-corner-1', 'floor-corner-1', 'ceiling-corner-2', 'floor-corner-2']
  const cases: [what: string, shot: Shot, ids: string[]][] = [
    ['four corners', { ...FROM_CORNER, at: [0.6, 1.5, 0.5], fovDeg: 75 }, fourCorners],
    ['everything in view', FROM_CORNER, seenIn(FROM_CORNER)],
    ['an upright photo', PORTRAIT_SHOT, seenIn(PORTRAIT_SHOT)],
    ['a corner that is missed from the middle of the room', BESIDE_WINDOW, seenIn(BESIDE_WINDOW)],
  ]
  test.each(cases)('exact ones give the camera back: %s', (_what, shot, ids) => {
    const correspondences = clicksOn(shot, ids)
    const result = solveCameraFromReferencePoints({
      ...ROOM,
      correspondences,
      aspect: aspectOf(shot),
    })
    expect(offBy(result.camera, shot)).toBeLessThan(0.01)
    expect(outlineError(result, shot)).toBeLessThan(1)
    // `rmsError` is compared with 0 exactly, so a tiny remainder of floating-point arithmetic must
    // not show in the result.
    expect(result).toMatchObject({ converged: true, anyBehindCamera: false, rmsError: 0 })
    expect(result.camera).not.toHaveProperty('roll')
  })

  test.each([FROM_CORNER, PORTRAIT_SHOT])(
    'ten read to half a pixel put the outline right',
    (shot) => {
      const ids = seenIn(shot).slice(0, 10)
      // `slice` would quietly return fewer ids if the shot showed fewer than ten points.
      expect(ids).toHaveLength(10)
      const correspondences = clicksOn(shot, ids, false)
      const result = solveCameraFromReferencePoints({
        ...ROOM,
        correspondences,
        aspect: aspectOf(shot),
      })
      // On these photos, 900 px wide, the limit of 3 means about 1.7 px.
      expect(outlineError(result, shot)).toBeLessThan(3)
    },
  )

  test('the roll of the camera to start from is kept', () => {
    // Roll is not among the six `CameraParams`, so the fit cannot find it; it has to come from the
    // seed camera.
    const shot = { ...FROM_CORNER, rollDeg: 5 }
    const seedCamera: PhotoCamera = { position: [1, 1.4, 1], target: [5, 1.4, 4], fov: 60, roll: 5 }
    const result = solveCameraFromReferencePoints({
      ...ROOM,
      correspondences: clicksOn(shot, seenIn(shot)),
      aspect: aspectOf(shot),
      seedCamera,
    })
    expect(offBy(result.camera, shot)).toBeLessThan(0.01)
    expect(result.camera?.roll).toBe(5)
  })
})

// The seed stands 3 m beyond the wall x = 5 and above the ceiling. The four clicks lie in that
// wall's plane, so they alone say little about which side of it the camera is on.
test('a view that was saved from outside the room leads to no mirrored camera behind the wall', () => {
  const shot = { ...FROM_CORNER, at: [2, 1.5, 1], yawDeg: 80 } satisfies Shot
  const result = solveCameraFromReferencePoints({
    ...ROOM,
    correspondences: clicksOn(
      shot,
      seenIn(shot).filter((id) => id.startsWith('opening-window')),
    ),
    aspect: aspectOf(shot),
    seedCamera: { position: [8, 4, 3], target: [2, 1.35, 2], fov: 44 },
  })
  expect(offBy(result.camera, shot)).toBeLessThan(0.01)
})

describe('clicks and sensors', () => {
  const vertices = ROOM.contour.map((place, index) => ({ id: `v${index}`, label: '', ...place }))
  // By default the sensors report the shot's true angles, under the names that a capture uses.
  const sensorsOf = ({ fovDeg, pitchDeg, rollDeg = 0 }: Shot) => ({
    camera: { fovYDeg: fovDeg, elevationDeg: pitchDeg, rollDeg },
    target: { standAtVertexId: 'v0', aimAtVertexId: 'v2' },
  })
  // `sensors` changes only what the phone reports; the clicks still come from the real shot. That
  // is how a wrong sensor is played.
  const solve = (shot: Shot, ids: string[], sensors: Partial<Shot> = {}) =>
    solveCameraWithKnownParameters({
      ...ROOM,
      roomSpec: { vertices },
      correspondences: clicksOn(shot, ids),
      aspect: aspectOf(shot),
      capture: sensorsOf({ ...shot, ...sensors }),
    })
  const tilted = { ...FROM_CORNER, rollDeg: -7 }

  // Two clicks give four numbers, just enough for position and yaw when pitch, roll and field of
  // view are known.
  test('two points are enough', () => {
    const result = solve(tilted, ['ceiling-corner-1', 'floor-corner-2'])
    expect(result).toMatchObject({ mode: 'known', converged: true, needsMorePoints: false })
    expect(offBy(result.camera, tilted)).toBeLessThan(0.01)
    expect(result.camera?.roll).toBe(-7)
  })

  test('of two places that meet both clicks, the one from where the wall was to be photographed', () => {
    const size = { widthPx: 900, heightPx: 1200 }
    const shot: Shot = { at: [0.6, 1.5, 0.2], yawDeg: 68, pitchDeg: 6, fovDeg: 75, ...size }
    // Both places fit the clicks, so the error cannot choose between them. The route does: stand
    // at v0 and photograph the wall from v1 to v2.
    const result = solveCameraWithKnownParameters({
      ...ROOM,
      roomSpec: { vertices },
      correspondences: clicksOn(shot, ['ceiling-corner-1', 'floor-corner-2']),
      aspect: aspectOf(shot),
      capture: {
        ...sensorsOf(shot),
        target: { standAtVertexId: 'v0', wallVertexIds: ['v1', 'v2'] },
      },
    })
    expect(offBy(result.camera, shot)).toBeLessThan(0.01)
  })

  // In the first case both points lie on one vertical line, so the camera can circle it, turning
  // its yaw along, without moving either click. In the second, pitch is reported as 30° instead of
  // 6°, and three clicks are one short of a free solve.
  const refused: [why: string, ids: string[], sensors: Partial<Shot>][] = [
    [
      'the camera could stand anywhere round one corner',
      ['ceiling-corner-2', 'floor-corner-2'],
      {},
    ],
    [
      'the sensors are wrong',
      ['ceiling-corner-1', 'floor-corner-2', 'ceiling-corner-2'],
      { pitchDeg: 30 },
    ],
  ]
  test.each(refused)('a further point is asked for when %s', (_why, ids, sensors) => {
    expect(solve(tilted, ids, sensors)).toMatchObject({
      error:
        'Параметры камеры не совпали с фото. Добавьте ещё точку; для свободного подбора нужны 4.',
      converged: false,
      needsMorePoints: true,
      sensorFallback: true,
    })
  })

  test('enough points do without wrong sensors', () => {
    const result = solve(FROM_CORNER, seenIn(FROM_CORNER), { pitchDeg: 30, rollDeg: 20 })
    expect(result).toMatchObject({ mode: 'free', converged: true, sensorFallback: true })
    expect(offBy(result.camera, FROM_CORNER)).toBeLessThan(0.01)
    // The reported roll of 20° must not survive the switch to the free solve.
    expect(result.camera).not.toHaveProperty('roll')
  })

  test('a control point that lies elsewhere refuses the camera', () => {
    const [wrong] = clicksOn(FROM_CORNER, ['ceiling-corner-1'])
    // The two clicks and the sensors are exact, so the camera comes out right and the control
    // point's shift of 0.02 of the photo's width remains whole as its error.
    const result = solveCameraWithKnownParameters({
      ...ROOM,
      correspondences: clicksOn(FROM_CORNER, ['ceiling-corner-2', 'floor-corner-1']),
      controlPoints: wrong
        ? [{ ...wrong, photo: { x: wrong.photo.x + 0.02, y: wrong.photo.y } }]
        : [],
      aspect: aspectOf(FROM_CORNER),
      capture: sensorsOf(FROM_CORNER),
    })
    expect(result).toMatchObject({
      converged: false,
      controlError: { rmsError: expect.closeTo(0.02, 3) },
    })
  })
})

describe('refusals', () => {
  // Four clicks are the least for a free solve, so `slice(1)` below falls one short.
  const clicks = clicksOn(FROM_CORNER, seenIn(FROM_CORNER).slice(0, 4))
  const request = {
    ...ROOM,
    correspondences: clicks,
    aspect: 4 / 3,
    capture: { camera: { fovYDeg: 60, elevationDeg: 0, rollDeg: 0 } },
  }
  const unreadable = { world: { x: 0, y: 0, z: 0 }, photo: { x: Number.NaN, y: 0 } }

  test.each([
    [{ correspondences: clicks.slice(1) }, 'Нужно не менее 4 эталонных точек.'],
    [{ aspect: 0 }, 'Неизвестны пропорции исходного фото.'],
  ])('without sensors: %o', (change, error) => {
    expect(solveCameraFromReferencePoints({ ...request, ...change })).toEqual({ error })
  })

  // In the first case both the aspect and the contour are bad, and the aspect is reported: the
  // order of the checks matters. Just the message is compared, since a refusal may carry other
  // fields.
  test.each([
    [{ aspect: 0, contour: [] }, 'Неизвестны пропорции исходного фото.'],
    [{ contour: ROOM.contour.slice(2) }, 'Неизвестна геометрия помещения.'],
    [{ height: 0.2 }, 'Неизвестна геометрия помещения.'],
    [{ correspondences: clicks.slice(3) }, 'Отметьте не менее 2 разных углов.'],
    [{ controlPoints: [unreadable] }, 'Проверьте координаты отмеченных точек.'],
    [{ capture: {} }, 'Нет достоверных параметров камеры. Добавьте не менее 4 точек.'],
  ])('with sensors: %o', (change, error) => {
    expect(solveCameraWithKnownParameters({ ...request, ...change }).error).toBe(error)
  })
})

// The first system has 0 where elimination would divide first, so its rows must be swapped: 2y = 6
// gives y = 3, then 4x + 3 = 11 gives x = 2. In the second, one row is twice the other.
test('equations are solved, or known to have no single answer', () => {
  expect(
    solveLinearSystem(
      [
        [0, 2],
        [4, 1],
      ],
      [6, 11],
    ),
  ).toEqual([2, 3])
  expect(
    solveLinearSystem(
      [
        [1, 2],
        [2, 4],
      ],
      [1, 2],
    ),
  ).toBeNull()
})
