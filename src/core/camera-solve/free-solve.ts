// Finds a photo's camera from clicked room points alone: where it stood, where it looked and how wide
// its view was. Also what every solve shares: misses, errors and the camera to begin with.

import { clamp, rounded } from '../numbers.ts'
import { pointInPolygon } from '../plan-items.ts'
import { boxOf } from '../room-spec/polygons.ts'
import { listOf } from '../unknown-values.ts'
import { costOf, leastSquaresFit } from './least-squares.ts'
import {
  type CameraParams,
  cameraFromParams,
  clampFov,
  forwardFromAngles,
  ndcFromPhotoPoint,
  paramsFromCamera,
  projector,
  type View,
  viewOf,
} from './projection.ts'
import type {
  CameraSolveResult,
  Correspondence,
  PhotoCamera,
  ReprojectionError,
  RoomShape,
  SolvedCamera,
} from './types.ts'

export const FREE_SOLVE_POINTS = 4
/** Shares of the photo. */
const CONVERGED_RMS = 0.05
/** Above this error another start may meet the clicks better. */
const GOOD_RMS = 0.01

const LOWEST_CAMERA = 0.1
const FROM_FLOOR_AND_CEILING = 0.3
const DEFAULT_FOV = 60

const TEXT = {
  fewPoints: 'Нужно не менее 4 эталонных точек.',
  noAspect: 'Неизвестны пропорции исходного фото.',
}

interface FreeSolve extends RoomShape {
  correspondences: readonly Correspondence[]
  /** The photo's width over its height. */
  aspect: number
  /** Its roll stays as it is. */
  seedCamera?: PhotoCamera | null | undefined
}

export function solveCameraFromReferencePoints(request: FreeSolve): CameraSolveResult {
  const { correspondences, aspect, height } = request
  if (listOf(correspondences).length < FREE_SOLVE_POINTS) return { error: TEXT.fewPoints }
  if (!(aspect > 0)) return { error: TEXT.noAspect }
  const { seedCamera } = request
  const roll = Number.isFinite(seedCamera?.roll) ? (seedCamera?.roll ?? 0) : 0
  const starts = [defaultSeedCamera(request), ...seedsTowardsCorners(request)]
  const solved: SolvedCamera[] = []
  // Points on one wall also fit a mirrored camera behind it, and a view saved from outside ends there.
  for (const start of seedCamera ? [seedCamera, ...starts] : starts) {
    const next = solveFrom({ ...start, roll }, request)
    if (meetsClicks(next) && !isOutside(next.camera.position, request)) return next
    solved.push(next)
  }
  // Somebody may have stood in the doorway.
  const inDoorway = solved.find(
    (one) => meetsClicks(one) && one.camera.position[1] > 0 && one.camera.position[1] < height,
  )
  return inDoorway ?? (solved[0] as SolvedCamera)
}

function solveFrom(
  seed: PhotoCamera & { roll: number },
  { correspondences, aspect }: FreeSolve,
): SolvedCamera {
  const { roll } = seed
  const fit = leastSquaresFit(
    paramsFromCamera(seed),
    (params) => residuals(params, correspondences, aspect, roll),
    ([x, y, z, yaw, pitch, fov]): CameraParams => [x, y, z, yaw, pitch, clampFov(fov)],
  )
  const project = projector(viewFromParams(fit.params, aspect, roll))
  const depths = correspondences.map(({ world }) => project(world).depth)
  const camera = cameraFromParams(fit.params, targetDistance(depths))
  const errors = errorsOf(fit.residuals)
  return {
    camera: roll === 0 ? camera : { ...camera, roll },
    iterations: fit.iterations,
    ...roundedErrors(errors),
    converged: errors.rmsError < CONVERGED_RMS,
    anyBehindCamera: depths.some((depth) => depth <= 0),
  }
}

const meetsClicks = ({ rmsError, anyBehindCamera }: SolvedCamera) =>
  rmsError <= GOOD_RMS && !anyBehindCamera

export function isOutside(
  [x, y, z]: PhotoCamera['position'],
  { contour, height }: RoomShape,
): boolean {
  return !pointInPolygon({ x, z }, [...contour]) || y <= LOWEST_CAMERA || y >= height
}

/** One in ten photos taken from a corner is missed when the fit begins in the middle of the room. */
function seedsTowardsCorners(request: FreeSolve): PhotoCamera[] {
  const middle = defaultSeedCamera(request)
  const [x, y, z] = middle.position
  const { minX, maxX, minZ, maxZ } = boxOf(request.contour)
  return [minX, maxX].flatMap((cornerX) =>
    [minZ, maxZ].map((cornerZ) => ({
      ...middle,
      position: [(x + cornerX) / 2, y, (z + cornerZ) / 2] as PhotoCamera['position'],
    })),
  )
}

/** Judges a camera that is already there. */
export function reprojectionErrorForCamera(
  camera: PhotoCamera,
  aspect: number,
  correspondences: readonly Correspondence[],
): ReprojectionError {
  return roundedErrors(errorsOf(missesOf(viewOf(camera, aspect), correspondences)))
}

/** Two numbers for each point: how far right of the click and how far above it the point falls. */
export function residuals(
  params: CameraParams,
  correspondences: readonly Correspondence[],
  aspect: number,
  roll = 0,
): number[] {
  return missesOf(viewFromParams(params, aspect, roll), correspondences)
}

export function viewFromParams(params: CameraParams, aspect: number, roll = 0): View {
  const [x, y, z, yaw, pitch, fov] = params
  return { position: { x, y, z }, forward: forwardFromAngles(yaw, pitch), fov, aspect, roll }
}

/**
 * Stands in the middle of the room: points on one plane, as ceiling corners are, also fit a mirrored
 * camera above the ceiling, and the fit ends at the one on whose side it begins.
 */
export function defaultSeedCamera({
  contour,
  height,
  correspondences,
}: RoomShape & { correspondences: readonly Correspondence[] }): PhotoCamera {
  const worlds = correspondences.map(({ world }) => world)
  const y = Math.max(FROM_FLOOR_AND_CEILING, Math.min(height - FROM_FLOOR_AND_CEILING, height / 2))
  return {
    position: [mean(contour, ({ x }) => x), y, mean(contour, ({ z }) => z)],
    target: [mean(worlds, ({ x }) => x), mean(worlds, ({ y }) => y), mean(worlds, ({ z }) => z)],
    fov: DEFAULT_FOV,
  }
}

function missesOf(view: View, correspondences: readonly Correspondence[]): number[] {
  const project = projector(view)
  const misses: number[] = []
  for (const { world, photo } of correspondences) {
    const projected = project(world)
    const clicked = ndcFromPhotoPoint(photo)
    misses.push(projected.x - clicked.x, projected.y - clicked.y)
  }
  return misses
}

/** The photo is 2 wide and 2 high in the residuals' unit. */
function errorsOf(misses: readonly number[]): ReprojectionError {
  const perPointError: number[] = []
  for (let k = 0; k < misses.length; k += 2)
    perPointError.push(Math.sqrt(costOf(misses.slice(k, k + 2))) / 2)
  const rmsError = Math.sqrt(costOf(perPointError) / (perPointError.length || 1))
  return { perPointError, rmsError }
}

function roundedErrors({ perPointError, rmsError }: ReprojectionError): ReprojectionError {
  return {
    rmsError: rounded(rmsError, 4),
    perPointError: perPointError.map((error) => rounded(error, 4)),
  }
}

/** Where the orbit camera will turn: about as far away as the points are. */
function targetDistance(depths: readonly number[]): number {
  const inFront = depths.filter((depth) => depth > 0)
  return inFront.length > 0
    ? clamp(
        mean(inFront, (depth) => depth),
        1,
        15,
      )
    : 4
}

function mean<Item>(items: readonly Item[], figureOf: (item: Item) => number): number {
  return items.reduce((sum, item) => sum + figureOf(item), 0) / items.length
}
