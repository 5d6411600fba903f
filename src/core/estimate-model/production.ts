// What the workshop needs for a room's ceiling sheet. The seam follows a wall by the lasting id of
// its start vertex: an old index after an edit would silently turn the sheet.

import type { ContourVertex } from '../measurement-plan/types.ts'
import { wallIn } from '../new-contour/moved-walls.ts'
import { type Fields, isPlainRecord } from '../unknown-values.ts'
import { hasText, isIntegerWithin, numberOf } from './conversions.ts'
import type { MeasurementPlan, RoomMountType, RoomProduction } from './types.ts'

const MIN_CANVAS_CM = 50
const MAX_CANVAS_CM = 1000

export const ROOM_MOUNT_TYPES: readonly RoomMountType[] = Object.freeze([
  'harpoon',
  'invisible',
  'glazing-bead',
  'clip',
  'shadow',
  'floating',
] as const)

export const ROOM_MOUNT_NAMES: Record<RoomMountType, string> = {
  harpoon: 'Гарпун',
  invisible: 'Невидимый',
  'glazing-bead': 'Штапик',
  clip: 'Клипса',
  shadow: 'Теневой',
  floating: 'Парящий',
}

type Seam = Pick<RoomProduction, 'seamEdgeIndex' | 'seamEdgeId'>

/** The vertex count in place of the vertices is enough to check a seam, but gives it no id. */
export function normaliseRoomProduction(
  payload: unknown,
  vertices: readonly ContourVertex[] | number,
): RoomProduction | null {
  if (!isPlainRecord(payload)) return null
  const widthCm = numberOf(payload.canvasWidthCm)
  const canvasWidthCm =
    widthCm >= MIN_CANVAS_CM && widthCm <= MAX_CANVAS_CM ? Math.round(widthCm) : null
  const mount = ROOM_MOUNT_TYPES.find((type) => type === payload.mount) ?? null
  const seam = readSeam(payload, vertices)
  if (canvasWidthCm === null && mount === null && seam.seamEdgeIndex === null) return null
  return { canvasWidthCm, mount, ...seam }
}

/**
 * The production data for a contour that has taken the place of another: the seam stays with its wall. The
 * solver names the corners after the sketch's points, where a seam may still know an old letter.
 */
export function carrySeamOver<Production>(
  production: Production,
  before: readonly ContourVertex[],
  after: readonly ContourVertex[],
  { isLegacyLetterRename }: Pick<MeasurementPlan, 'isLegacyLetterRename'>,
): Production {
  // In an older order without the corner's id the seam's place in the contour is all there is: it stays.
  if (!isPlainRecord(production) || !hasText(production.seamEdgeId)) return production
  const { seamEdgeIndex: wall } = readSeam(production, before)
  if (wall === null) return production
  const index = isLegacyLetterRename(before, after) ? wall : wallIn(after, before, wall)
  return { ...production, seamEdgeId: undefined, ...seamAt(index, after) }
}

function readSeam(payload: Fields, vertices: readonly ContourVertex[] | number): Seam {
  const { seamEdgeId, seamEdgeIndex } = payload
  if (typeof vertices !== 'number' && typeof seamEdgeId === 'string' && seamEdgeId !== '')
    return seamAt(
      vertices.findIndex(({ id }) => id === seamEdgeId),
      vertices,
    )
  const isGiven = typeof seamEdgeIndex === 'number' || hasText(seamEdgeIndex)
  return seamAt(isGiven ? numberOf(seamEdgeIndex) : -1, vertices)
}

function seamAt(index: number, vertices: readonly ContourVertex[] | number): Seam {
  const count = typeof vertices === 'number' ? vertices : vertices.length
  if (!isIntegerWithin(index, 0, count - 1)) return { seamEdgeIndex: null }
  const seamEdgeId = typeof vertices === 'number' ? undefined : vertices[index]?.id
  return { seamEdgeIndex: index, ...(seamEdgeId !== undefined && { seamEdgeId }) }
}
