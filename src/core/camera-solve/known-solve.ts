// Finds a photo's camera when the phone's sensors have told its field of view, pitch and roll: two
// clicked points then do for the rest. Where sensors and clicks disagree, everything is solved freely.

import { fieldsOf, listOf } from '../unknown-values.ts'
import {
  defaultSeedCamera,
  FREE_SOLVE_POINTS,
  isOutside,
  reprojectionErrorForCamera,
  residuals,
  solveCameraFromReferencePoints,
  viewFromParams,
} from './free-solve.ts'
import { type CapturedRoom, captureCameraHints } from './hints.ts'
import { derivatives, leastSquaresFit, rankOf } from './least-squares.ts'
import { type CameraParams, cameraFromParams, paramsFromCamera, projector } from './projection.ts'
import type {
  CameraSolveResult,
  CaptureHints,
  Correspondence,
  PhotoCamera,
  PhotoPoint,
  ReprojectionError,
  SensorVerdict,
  SolvedCamera,
} from './types.ts'

const LOWEST_ROOM = 0.2
/** A fit may be caught by a wrong yaw; these starts get it free. */
const YAW_CHANGES = [0, -0.3, 0.3]
const TARGET_DISTANCE = 4
/** Shares of the photo. */
const MAX_POINT_ERROR = 0.01
/**
 * Two clicks at x 0.50 and 0.51 of the same height are 0.01 apart: too close to tell the camera's
 * place, however well they are met.
 */
const LEAST_SPREAD = 0.02
/**
 * Applies to slopes already scaled to length 1, so it does not depend on the units of metres or
 * radians.
 */
const RANK_TOLERANCE = 0.000001

const TEXT = {
  noAspect: 'Неизвестны пропорции исходного фото.',
  noRoom: 'Неизвестна геометрия помещения.',
  fewPoints: 'Отметьте не менее 2 разных углов.',
  badPoints: 'Проверьте координаты отмеченных точек.',
  noSensors: 'Нет достоверных параметров камеры. Добавьте не менее 4 точек.',
  mismatch:
    'Параметры камеры не совпали с фото. Добавьте ещё точку; для свободного подбора нужны 4.',
}

interface KnownSolve extends CapturedRoom {
  correspondences: readonly Correspondence[]
  /** Judge the result, but take no part in the fit. */
  controlPoints?: readonly Correspondence[]
  aspect: number
  /** The photo's capture record. */
  capture: unknown
  /**
   * Only its position and yaw begin the sensor-led fit; pitch, field of view and roll come from
   * the capture.
   */
  seedCamera?: PhotoCamera | null | undefined
}

/** Position and yaw; the sensors tell the rest. */
type Place = readonly [x: number, y: number, z: number, yaw: number]

type Candidate = SolvedCamera & SensorVerdict

/**
 * Fits position and yaw with the sensor values held fixed, and answers with that camera only if
 * the clicks determine it and every point is met. Otherwise four or more clicks go to the free
 * solve, and fewer bring back the best camera found together with an error and a request for more
 * points.
 */
export function solveCameraWithKnownParameters(request: KnownSolve): CameraSolveResult {
  const { correspondences, controlPoints = [], aspect, capture, seedCamera } = request
  // Has to come first: the steps below read coordinates and the contour without checking them
  // again.
  const fault = findFault({ ...request, controlPoints })
  if (fault) return fault
  const hints = captureCameraHints(capture, request)
  if (!hints) return { error: TEXT.noSensors, needsMorePoints: true, mode: 'free' }

  // The caller's camera goes before the one guessed from the capture's corners; the middle of the
  // room is the last resort.
  const seed = seedCamera ?? hints.seedCamera ?? defaultSeedCamera(request)
  const best = bestOf(
    YAW_CHANGES.map((change) => {
      // The changes are in radians, so the side starts look about 17° to either side of the seed.
      const [x, y, z, yaw] = paramsFromCamera(seed)
      const fit = fitKnown([x, y, z, yaw + change], correspondences, aspect, hints)
      return judged(fit, hints, { ...request, controlPoints })
    }),
  )
  // Both tests are needed: the spread refuses clicks that nearly coincide, and the rank refuses
  // well-spread ones that still let the camera slide.
  const isDetermined =
    spreadOf(correspondences.map(({ photo }) => photo)) > LEAST_SPREAD &&
    knownParametersIdentifiable(best.camera, correspondences, aspect, hints)
  if (isDetermined && isAcceptable(best)) return best

  // Roll 0 makes the free solve drop the sensors' roll, which it would otherwise keep from its
  // seed. The best camera's place is still the first start tried.
  if (correspondences.length >= FREE_SOLVE_POINTS)
    return solveFreely({ ...request, controlPoints, seedCamera: { ...best.camera, roll: 0 } })
  return {
    ...best,
    converged: false,
    needsMorePoints: true,
    sensorFallback: true,
    error: TEXT.mismatch,
  }
}

export function fitKnown(
  start: Place,
  correspondences: readonly Correspondence[],
  aspect: number,
  hints: CaptureHints,
) {
  // Each point gives two misses, so two points give four equations for the four unknowns. The
  // field of view is fixed here, so no bounds are needed.
  return leastSquaresFit(start, (place) =>
    residuals(withSensors(place, hints), correspondences, aspect, hints.roll),
  )
}

/** Clicks that are met exactly may still leave the camera free to move along some path. */
export function knownParametersIdentifiable(
  camera: PhotoCamera,
  correspondences: readonly Correspondence[],
  aspect: number,
  hints: CaptureHints,
): boolean {
  const [x, y, z, yaw] = paramsFromCamera(camera)
  const place: Place = [x, y, z, yaw]
  const missesAt = (at: Place) =>
    residuals(withSensors(at, hints), correspondences, aspect, hints.roll)
  // Each unknown's slopes are scaled to length 1, so that a weak but real influence is not taken
  // for none. An unknown that moves no point keeps its zeros, which lowers the rank.
  const slopes = derivatives(missesAt, place, missesAt(place)).map((slope) => {
    const length = Math.hypot(...slope) || 1
    return slope.map((value) => value / length)
  })
  // Turns one list per unknown into one row per miss: the point at index 1 owns misses 2 and 3.
  const rows = correspondences.flatMap((_, index) =>
    [2 * index, 2 * index + 1].map((row) => slopes.map((slope) => slope[row] ?? 0)),
  )
  return rankOf(rows, RANK_TOLERANCE) === place.length
}

type Checkable = KnownSolve & { controlPoints: readonly Correspondence[] }

/**
 * Gives the first fault found, or null. Two clicks on the same spot pass here, since only their
 * number counts; their spread of 0 stops them later.
 */
function findFault(request: Checkable): CameraSolveResult | null {
  const { correspondences, controlPoints, aspect, contour, height } = request
  if (!(Number.isFinite(aspect) && aspect > 0)) return { error: TEXT.noAspect }
  const isRoom = listOf(contour).length >= 3 && Number.isFinite(height) && height > LOWEST_ROOM
  if (!isRoom) return { error: TEXT.noRoom }
  if (listOf(correspondences).length < 2) return { error: TEXT.fewPoints, needsMorePoints: true }
  const areReadable =
    Array.isArray(controlPoints) && [...correspondences, ...controlPoints].every(hasPlaces)
  return areReadable ? null : { error: TEXT.badPoints }
}

/** Stored clicks may lack parts. */
function hasPlaces(point: unknown): boolean {
  const world = fieldsOf(fieldsOf(point).world)
  const photo = fieldsOf(fieldsOf(point).photo)
  // Number.isFinite converts nothing, so a missing value, a numeric string and NaN all make the
  // point unreadable.
  return [world.x, world.y, world.z, photo.x, photo.y].every(Number.isFinite)
}

function withSensors(place: Place, { pitch, fov }: CaptureHints): CameraParams {
  // The order must be that of CameraParams: x, y, z, yaw, pitch, field of view.
  return [...place, pitch, fov]
}

/**
 * Turns a fit into a full candidate. Its converged: true is provisional: the caller returns it
 * unchanged only after isAcceptable agrees, and otherwise overrides it.
 */
function judged(
  { params: place, iterations }: ReturnType<typeof fitKnown>,
  hints: CaptureHints,
  request: Checkable,
): Candidate {
  const { correspondences, controlPoints, aspect } = request
  const params = withSensors(place, hints)
  const camera = { ...cameraFromParams(params, TARGET_DISTANCE), roll: hints.roll }
  const project = projector(viewFromParams(params, aspect, hints.roll))
  const [x, y, z] = place
  return {
    camera,
    iterations,
    ...reprojectionErrorForCamera(camera, aspect, correspondences),
    converged: true,
    anyBehindCamera: [...correspondences, ...controlPoints].some(
      ({ world }) => !project(world).visible,
    ),
    mode: 'known',
    controlError: controlErrorOf(camera, request),
    outsideRoom: isOutside([x, y, z], request),
    needsMorePoints: false,
  }
}

/** A possible camera before an impossible one, then the one that meets the clicks best. */
function bestOf(candidates: readonly Candidate[]): Candidate {
  // An outside camera with error 0.001 loses to an inside one with 0.02. Errors are compared only
  // between two candidates of the same kind.
  const isImpossible = ({ outsideRoom, anyBehindCamera }: Candidate) =>
    outsideRoom || anyBehindCamera ? 1 : 0
  const [best] = candidates.toSorted(
    (one, other) => isImpossible(one) - isImpossible(other) || one.rmsError - other.rmsError,
  )
  // There is one candidate for each yaw change, so the list is not empty.
  return best as Candidate
}

function isAcceptable({
  outsideRoom,
  anyBehindCamera,
  perPointError,
  controlError,
}: Pick<Candidate, 'outsideRoom' | 'anyBehindCamera' | 'perPointError' | 'controlError'>) {
  // Points are judged one by one, so that a good one cannot hide a bad one: errors of 0.002 and
  // 0.012 have an rms of about 0.0086, under the limit, yet are refused.
  const errors = [...perPointError, ...(controlError?.perPointError ?? [])]
  return !outsideRoom && !anyBehindCamera && errors.every((error) => error <= MAX_POINT_ERROR)
}

/**
 * The control points take no part in this fit either, but they judge it. The free solve's own
 * looser converged flag is replaced by the per-point limit used for the sensor-led fit.
 */
function solveFreely(request: Checkable): CameraSolveResult {
  const free = solveCameraFromReferencePoints(request)
  if (!free.camera) return free
  const controlError = controlErrorOf(free.camera, request)
  const outsideRoom = isOutside(free.camera.position, request)
  const isAccepted = isAcceptable({ ...free, controlError, outsideRoom })
  return {
    ...free,
    mode: 'free',
    controlError,
    outsideRoom,
    converged: isAccepted,
    needsMorePoints: !isAccepted,
    sensorFallback: true,
  }
}

function controlErrorOf(
  camera: PhotoCamera,
  { aspect, controlPoints }: Checkable,
): ReprojectionError | null {
  // Null means that nothing was there to check, which an error of 0 would hide; isAcceptable then
  // looks at the fitted points alone.
  if (controlPoints.length === 0) return null
  return reprojectionErrorForCamera(camera, aspect, controlPoints)
}

/** The largest distance between two clicks. */
function spreadOf(clicks: readonly PhotoPoint[]): number {
  // Each click is also paired with itself, so coinciding clicks give 0. An empty list would give
  // -Infinity, but findFault has asked for at least two.
  const distances = clicks.flatMap((a) => clicks.map((b) => Math.hypot(a.x - b.x, a.y - b.y)))
  return Math.max(...distances)
}
