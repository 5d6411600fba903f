// The canvas of a room as the workshop cuts it: with the measured columns that go through it, and its levels.

import { raw } from 'hono/html'
import { ceilingSheets, designRoom } from '../../../src/core/design-commands/index.ts'
import type { PlanLevel } from '../../../src/core/drawn-plan/letters.ts'
import { paperPlanSvg } from '../../../src/core/drawn-plan/paper.ts'
import type { EstimateRoom, RoomMeasurement } from '../../../src/core/estimate-model/types.ts'
import { formatLengthInput } from '../../../src/core/measurement-plan/index.ts'
import type { Cutout, Point } from '../../../src/core/measurement-plan/types.ts'
import { obstacleAsHole } from '../../../src/core/new-contour/as-holes.ts'
import { buildRoomSpec, roomOutline } from '../../../src/core/room-spec/index.ts'
import { distanceToBoundary, lerp } from '../../../src/core/room-spec/polygons.ts'
import type {
  CeilingStep,
  ObstacleType,
  PlanPoint,
  RoomObstacle,
  RoomSpec,
} from '../../../src/core/room-spec/types.ts'
import type { ClientSelection } from '../../../src/core/three-d-project/types.ts'
import { obstaclesThroughCeiling } from '../../../src/core/three-d-room/index.ts'
import type { Markup } from './layout.ts'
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
  atDrop: (name: string, drop: string) => `${name} (при опуске ${drop}\u00A0см)`,
}

export interface Canvas {
  /** With the columns among its cut-outs. */
  measurement: RoomMeasurement
  levels: PlanLevel[]
  /** Levels or columns don't fit the room as it is measured now, and are missing here. */
  isIncomplete: boolean
}

/** A client may have chosen a canvas so low that it goes round more than the ceiling does. */
export function canvasOf(
  { measurement, ceilingZones = [], obstacles = [] }: EstimateRoom,
  choice?: ClientSelection,
): Canvas {
  const { spec } = buildRoomSpec({ measurement, ceilingZones, obstacles })
  const columns = spec ? columnsThrough(spec, obstacles, choice) : []
  return {
    measurement: { ...measurement, cutouts: [...(measurement.cutouts ?? []), ...columns] },
    levels: spec ? levelsIn(spec) : [],
    isIncomplete: !spec && ceilingZones.length + obstacles.length > 0,
  }
}

function columnsThrough(
  spec: RoomSpec,
  obstacles: readonly RoomObstacle[],
  choice?: ClientSelection,
): Cutout[] {
  const through = new Set(obstaclesThroughCeiling(spec).map(({ id }) => id))
  const drop = choice?.design.drop ?? 0
  // The choice's own warnings are as old as its measurement.
  const holes = choice ? ceilingSheets({ drop }, designRoom(spec)).flatMap((one) => one.holes) : []
  const atDrop = new Set(holes.map(({ obstacleId }) => obstacleId))
  return obstacles
    .filter(({ id }) => through.has(id) || atDrop.has(id))
    .map((obstacle) => {
      const name = OBSTACLE_NAMES[obstacle.type]
      const isThrough = through.has(obstacle.id)
      return obstacleAsHole(obstacle, isThrough ? name : TEXT.atDrop(name, cm(1000 * drop)))
    })
}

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

/** In centimetres to the millimetre, with letters for the sizes below it. */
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
