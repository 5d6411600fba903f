// Between a measured room and the plain geometry of older projects: one contour, one height, openings
// by the number of their wall. What the plain form can't carry is named, never lost silently.

import {
  type OutlineOptions,
  type RoomSpec,
  roomOutline,
  type SpecOpening,
} from '../room-spec/index.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { OPENING_MARGIN_M, openingFits, overlapsOpening } from './openings.ts'
import type { ProjectGeometry, ProjectOpening } from './types.ts'

/** The service refuses a linked project with more. */
export const LINKED_CONTOUR_MAX_POINTS = 240

const LEGACY_OPENING_LIMIT = 12
const SLACK = 1e-9

export interface ArcStep {
  /** Angle between the points of an arc. */
  arcStepRad?: number | undefined
}

export const outlineOptions = ({ arcStepRad }: ArcStep): OutlineOptions =>
  arcStepRad === undefined ? {} : { stepRad: arcStepRad }

const toMm = (metres: number) => Math.round(metres * 1000)
const toMillimetre = (metres: number) => toMm(metres) / 1000 || 0

interface LegacyProject {
  contour: unknown
  height: number
  openings?: unknown
  name?: string
}

/** The project's own geometry as a room of the estimate, for the builder of the room specification. */
export function legacyProjectRoom({ contour, height, openings = [], name = '' }: LegacyProject) {
  const points: PlanPoint[] = Array.isArray(contour) ? contour : []
  const skippedOpenings: string[] = []
  const accepted: ProjectOpening[] = []
  for (const opening of Array.isArray(openings) ? (openings as ProjectOpening[]) : []) {
    const fits = openingFits(opening, { contour: points, height })
    if (fits && !overlapsOpening(opening, accepted)) accepted.push(opening)
    else skippedOpenings.push(opening.id)
  }
  const room = {
    id: 'legacy',
    name,
    measurement: {
      mode: 'contour',
      vertices: points.map(({ x, z }, index) => ({
        id: `v${index + 1}`,
        xMm: toMm(x),
        yMm: toMm(z),
      })),
      heightMm: toMm(height),
    },
    openings: accepted.map((opening) => ({
      id: opening.id,
      type: opening.type === 'door' ? 'door' : 'window',
      wallId: `v${opening.wallIndex + 1}`,
      offsetMm: Math.max(0, toMm(opening.offset - opening.width / 2)),
      widthMm: toMm(opening.width),
      heightMm: toMm(opening.height),
      sillMm: toMm(opening.sill),
    })),
  }
  return { room, skippedOpenings }
}

interface LinkedOptions extends ArcStep {
  newId?: () => string
}

/** The plain form of a measured room, for the consumers that still read it. */
export function linkedProjectGeometry(
  spec: RoomSpec,
  { newId, ...arcStep }: LinkedOptions = {},
): ProjectGeometry & { omittedOpenings: string[] } {
  const openings: ProjectOpening[] = []
  const omittedOpenings: string[] = []
  // Numbers of contour sides are numbers of walls only while no wall is an arc.
  const hasArcs = spec.walls.some(({ arc }) => arc)
  for (const opening of spec.openings) {
    const wall = spec.walls.find(({ id }) => id === opening.wallId)
    const fits = wall && !hasArcs && openings.length < LEGACY_OPENING_LIMIT
    if (fits && linkedOpeningFits(opening, wall.length, spec.height))
      openings.push(plainOpening(opening, wall.index, newId))
    else omittedOpenings.push(opening.id)
  }
  const contour = roomOutline(spec, outlineOptions(arcStep)).map(({ x, z }) => ({
    x: toMillimetre(x),
    z: toMillimetre(z),
  }))
  return { contour, height: spec.height, openings, omittedOpenings }
}

const linkedOpeningFits = (
  { offset, width, height, sill }: SpecOpening,
  wallLength: number,
  roomHeight: number,
) =>
  offset >= OPENING_MARGIN_M - SLACK &&
  offset + width <= wallLength - OPENING_MARGIN_M + SLACK &&
  sill + height <= roomHeight - OPENING_MARGIN_M + SLACK &&
  width >= 0.3 &&
  width <= 8 &&
  height >= 0.3 &&
  height <= 5

const plainOpening = (
  { id, type, offset, width, height, sill }: SpecOpening,
  wallIndex: number,
  newId: () => string = () => id,
): ProjectOpening => ({
  id: newId(),
  sourceId: id,
  type: type === 'window' ? 'window' : 'door',
  wallIndex,
  offset: toMillimetre(offset + width / 2),
  width: toMillimetre(width),
  height: toMillimetre(height),
  sill: toMillimetre(sill),
})
