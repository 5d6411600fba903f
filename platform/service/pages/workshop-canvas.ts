// The canvas of a room as the workshop cuts it: with the measured columns that go through it, and its levels.

import { raw } from 'hono/html'
import { ceilingSheets, designRoom, USUAL_DROP_M } from '../../../src/core/design-commands/index.ts'
import type { PlanLevel } from '../../../src/core/drawn-plan/letters.ts'
import { paperPlanSvg } from '../../../src/core/drawn-plan/paper.ts'
import type { EstimateRoom, RoomMeasurement } from '../../../src/core/estimate-model/types.ts'
import { formatLengthInput } from '../../../src/core/measurement-plan/index.ts'
import type { Cutout, Point } from '../../../src/core/measurement-plan/types.ts'
import { obstacleAsHole } from '../../../src/core/new-contour/as-holes.ts'
import { itemReachesCeiling } from '../../../src/core/room-rules.ts'
import { buildRoomSpec, DEFAULT_HEIGHT_MM, roomOutline } from '../../../src/core/room-spec/index.ts'
import { distanceToBoundary, lerp } from '../../../src/core/room-spec/polygons.ts'
import type {
  CeilingStep,
  ObstacleType,
  PlanPoint,
  RoomObstacle,
  RoomSpec,
  SpecObstacle,
} from '../../../src/core/room-spec/types.ts'
import type { ClientSelection } from '../../../src/core/three-d-project/types.ts'
import { type Markup, NBSP } from './layout.ts'
import { COLORS } from './plan.ts'

const OBSTACLE_NAMES: Record<ObstacleType, string> = {
  box: 'Короб',
  column: 'Колонна',
  wardrobe: 'Шкаф',
}

/** Corners of levels lie on whole millimetres, and so a hair beside a slanted wall. */
export const ON_WALL_MM = 2

const TEXT = {
  incomplete:
    'Уровни потолка или колонны не подходят к нынешнему замеру, поэтому здесь их нет. Уточните у замерщика.',
  atDrop: (name: string, drop: string) => `${name} (при опуске ${drop}${NBSP}см)`,
}

export interface Canvas {
  /** With the columns among its cut-outs. */
  measurement: RoomMeasurement
  levels: PlanLevel[]
  /** Levels or columns don't fit the room as it is measured now, and are missing here. */
  isIncomplete: boolean
}

/** A client may have chosen a canvas so low that it goes round more than the ceiling does. */
export function canvasOf(room: EstimateRoom, choice?: ClientSelection): Canvas {
  const { measurement, ceilingZones = [], obstacles = [] } = room
  const spec = specOf(room)
  const columns = spec ? columnsThrough(spec, obstacles, choice) : []
  return {
    measurement: { ...measurement, cutouts: [...(measurement.cutouts ?? []), ...columns] },
    levels: spec ? levelsIn(spec) : [],
    isIncomplete: !spec && ceilingZones.length + obstacles.length > 0,
  }
}

/**
 * The plan is the same at any height of the ceiling. So what was measured higher than the ceiling is now ends there,
 * and a ceiling as high as one of its levels counts as a hair higher: else the room couldn't be built.
 */
function specOf({ measurement, ceilingZones = [], obstacles = [] }: EstimateRoom) {
  // Low things fit any room, which then tells the ceiling above each. One that nobody has measured is above them all.
  // A cupboard may end below the main ceiling, and stand half under a lower one: then somebody has to look.
  const { heightMm: mainMm } = measurement
  const low = obstacles.map((one) =>
    mainMm && (one.type !== 'wardrobe' || one.heightMm > mainMm) ? { ...one, heightMm: 1 } : one,
  )
  const build = (heightMm: number) =>
    buildRoomSpec({ measurement: { ...measurement, heightMm }, ceilingZones, obstacles: low }).spec
  const heightMm = measurement.heightMm ?? DEFAULT_HEIGHT_MM
  const spec = build(heightMm) ?? build(1 + Math.max(heightMm, ...low.map((one) => one.heightMm)))
  return (
    spec && {
      ...spec,
      obstacles: spec.obstacles.map((one, index) => ({
        ...one,
        height: Math.min((obstacles[index]?.heightMm ?? 0) / 1000, one.ceiling),
      })),
    }
  )
}

function columnsThrough(
  spec: RoomSpec,
  obstacles: readonly RoomObstacle[],
  choice?: ClientSelection,
): Cutout[] {
  const through = spec.obstacles.filter(reachesCeiling)
  const drop = choice?.design.drop ?? USUAL_DROP_M
  // Worked out anew, since the choice's own warnings are as old as its measurement.
  const atDrop = ceilingSheets({ drop }, designRoom(spec)).flatMap(({ holes }) => holes)
  return obstacles.flatMap((obstacle) => {
    const { id, type, attach } = obstacle
    const name = OBSTACLE_NAMES[type]
    if (through.some((one) => one.id === id)) return obstacleAsHole(obstacle, name)
    // Until the client has chosen, nobody knows how low the canvas will hang: what stands may fit below it.
    const mayBeCut = choice !== undefined || attach === 'ceiling'
    const isCut = mayBeCut && atDrop.some(({ obstacleId }) => obstacleId === id)
    return isCut ? obstacleAsHole(obstacle, TEXT.atDrop(name, cm(1000 * drop))) : []
  })
}

/** A column was measured up to the ceiling, whose height may have been corrected since; a cupboard has its own. */
const reachesCeiling = ({ type, attach, height, ceiling }: SpecObstacle) =>
  attach === 'floor' &&
  itemReachesCeiling({ height }, ceiling, type === 'wardrobe' ? undefined : USUAL_DROP_M)

function levelsIn(spec: RoomSpec): PlanLevel[] {
  const outline = roomOutline(spec)
  const isAtWall = ({ a, b }: CeilingStep) =>
    distanceToBoundary(lerp(a, b, 0.5), outline) < ON_WALL_MM / 1000
  return spec.ceilingZones.flatMap(({ id, height, boundary }) => {
    if (!boundary) return []
    const steps = spec.steps.filter((step) => step.zoneId === id && !isAtWall(step))
    return {
      height: `h ${cm(1000 * height)}`,
      boundary: boundary.map(toPoint),
      steps: steps.map(({ a, b }) => ({ from: toPoint(a), to: toPoint(b) })),
    }
  })
}

const toPoint = ({ x, z }: PlanPoint): Point => ({ xMm: 1000 * x, yMm: 1000 * z })

export const canvasWarnings = ({ isIncomplete }: Canvas): string[] =>
  isIncomplete ? [TEXT.incomplete] : []

/** Lengths are in centimetres to the millimetre, with letters for the sizes below the plan. */
export const canvasPlan = ({ measurement, levels }: Canvas): Markup =>
  raw(
    paperPlanSvg(measurement.vertices, {
      sheet: { width: 1, height: 1, letter: 0.032 },
      lenText: cm,
      cutouts: measurement.cutouts ?? [],
      levels,
      colors: COLORS,
      isNamed: true,
      margin: 0.12,
    }),
  )

const cm = (mm: number) => formatLengthInput(mm, 'cm')
