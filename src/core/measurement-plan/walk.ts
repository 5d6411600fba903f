// A room's contour from a dictated walk: wall after wall, the turn after each, niches and bumps.

import { isFiniteInt, MIN_EDGE_MM, MIN_VERTICES, vertexAt } from './contour.ts'
import { applyEdgeFeature, ensure, NO_ROOM_ON_SIDE, pointFrom } from './side-edits.ts'
import type { ContourVertex, WalkedContourInput, WalkedCutout, WalkedWall } from './types.ts'
import { validateContour } from './validation.ts'
import { vertexIndexById } from './vertex-names.ts'

export const WALK_CLOSE_TOLERANCE_MM = 50
export const MAX_WALK_WALLS = 24
export const MAX_WALK_CUTOUTS = 10

const TEXT = {
  tooFewWalls: `Нужно минимум ${MIN_VERTICES} стены, чтобы получить фигуру.`,
  tooManyWalls: `Слишком много стен за одну запись (максимум ${MAX_WALK_WALLS}).`,
  badLength: (wall: number) =>
    `Стена №${wall}: длина должна быть целым числом миллиметров, не меньше ${MIN_EDGE_MM} мм.`,
  badTurn: (wall: number) =>
    `После стены №${wall}: угол поворота должен быть больше 0° и меньше 180°.`,
  noDirection: (wall: number) => `После стены №${wall}: не указано, поворот влево или вправо.`,
  notClosed: (gapMm: number) =>
    `Фигура не замкнулась: не хватает ${gapMm} мм до начальной точки. Проверьте длины и углы стен.`,
  tooManyCutouts: `Слишком много вырезов за одну запись (максимум ${MAX_WALK_CUTOUTS}).`,
  noSuchWall: 'Вырез ссылается на несуществующую стену.',
}

export function buildWalkedContour(input?: Partial<WalkedContourInput> | null): ContourVertex[] {
  const { walls, cutouts } = input ?? {}
  ensure(Array.isArray(walls) && walls.length >= MIN_VERTICES, TEXT.tooFewWalls)
  ensure(walls.length <= MAX_WALK_WALLS, TEXT.tooManyWalls)
  const corners = walkRound(walls)
  const plan = planCutouts(walls, Array.isArray(cutouts) ? cutouts : [])
  const vertices = applyCutouts(corners, plan)
  const check = validateContour(vertices)
  if (!check.ok) throw new Error(check.error)
  return vertices
}

/** The last wall runs to the start, wherever the dictated lengths ended within the tolerance. */
function walkRound(walls: readonly WalkedWall[]): ContourVertex[] {
  const start = { xMm: 0, yMm: 0 }
  const corners: ContourVertex[] = [{ id: 'w1', ...start }]
  const end = { ...start }
  let headingDeg = 0
  for (const [index, wall] of walls.entries()) {
    const lengthMm = wall?.lengthMm
    ensure(isFiniteInt(lengthMm) && lengthMm >= MIN_EDGE_MM, TEXT.badLength(index + 1))
    const headingRad = (headingDeg * Math.PI) / 180
    end.xMm += lengthMm * Math.cos(headingRad)
    end.yMm += lengthMm * Math.sin(headingRad)
    if (index === walls.length - 1) break
    headingDeg += turnDeg(wall, index + 1)
    corners.push({ id: `w${index + 2}`, ...pointFrom(end) })
  }
  const gapMm = Math.hypot(end.xMm, end.yMm)
  // The sines of a walk that ends exactly at the tolerance add a hair to it.
  ensure(gapMm <= WALK_CLOSE_TOLERANCE_MM + 1e-6, TEXT.notClosed(Math.round(gapMm)))
  return corners
}

function turnDeg({ turnAfterDeg, turnAfterDirection }: WalkedWall, wallNumber: number): number {
  const isTurn = typeof turnAfterDeg === 'number' && turnAfterDeg > 0 && turnAfterDeg < 180
  ensure(isTurn, TEXT.badTurn(wallNumber))
  const isKnown = turnAfterDirection === 'right' || turnAfterDirection === 'left'
  ensure(isKnown, TEXT.noDirection(wallNumber))
  return turnAfterDirection === 'right' ? turnAfterDeg : -turnAfterDeg
}

interface PlannedCutout {
  cutout: WalkedCutout
  wallIndex: number
  isLastWall: boolean
  offsetMm: number
  idPrefix: string
}

/**
 * The cut-outs from the last wall to the first and from the far end of each: a niche moves only what comes after it, so
 * the offsets still to be used keep their starting point.
 */
function planCutouts(
  walls: readonly WalkedWall[],
  cutouts: readonly WalkedCutout[],
): PlannedCutout[] {
  ensure(cutouts.length <= MAX_WALK_CUTOUTS, TEXT.tooManyCutouts)
  const plan = cutouts.map((cutout, position) => {
    const wallIndex = cutout?.wallIndex
    const wall = isFiniteInt(wallIndex) ? walls[wallIndex] : undefined
    if (!wall) throw new Error(TEXT.noSuchWall)
    const { offsetFromStartMm: offset, widthMm } = cutout
    const centredMm = Math.round((wall.lengthMm - (isFiniteInt(widthMm) ? widthMm : 0)) / 2)
    return {
      cutout,
      wallIndex,
      isLastWall: wallIndex === walls.length - 1,
      offsetMm: isFiniteInt(offset) && offset >= 0 ? offset : Math.max(0, centredMm),
      idPrefix: `wc${wallIndex + 1}_${position}`,
    }
  })
  return plan.sort((a, b) => b.wallIndex - a.wallIndex || b.offsetMm - a.offsetMm)
}

function applyCutouts(corners: ContourVertex[], plan: readonly PlannedCutout[]): ContourVertex[] {
  let vertices = corners
  // A niche at the very end of the walk takes the first corner away and shortens the first wall.
  let firstWall = { startId: 'w1', takenMm: 0 }
  for (const [order, planned] of plan.entries()) {
    const { cutout, wallIndex, offsetMm, idPrefix } = planned
    const wall = wallIndex === 0 ? firstWall : { startId: `w${wallIndex + 1}`, takenMm: 0 }
    const isFree = offsetMm >= wall.takenMm && !overlaps(planned, plan[order - 1])
    ensure(isFree, NO_ROOM_ON_SIDE)
    vertices = applyEdgeFeature(vertices, vertexIndexById(vertices, wall.startId), {
      offsetFromStartMm: offsetMm - wall.takenMm,
      widthMm: cutout.widthMm,
      depthMm: cutout.depthMm,
      kind: cutout.kind === 'bump' ? 'bump' : 'notch',
      idPrefix,
    })
    if (planned.isLastWall && vertexIndexById(vertices, firstWall.startId) < 0) {
      const newStart = vertexAt(vertices, vertexIndexById(vertices, `${idPrefix}3`))
      const takenMm = Math.round(Math.hypot(newStart.xMm, newStart.yMm))
      firstWall = { startId: newStart.id, takenMm }
    }
  }
  return vertices
}

/** Two cut-outs that start at one corner would otherwise end up one inside the other. */
function overlaps(nearer: PlannedCutout, farther: PlannedCutout | undefined): boolean {
  if (farther?.wallIndex !== nearer.wallIndex) return false
  return nearer.offsetMm + nearer.cutout.widthMm > farther.offsetMm
}
