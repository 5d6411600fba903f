// Where doors and windows may stand in a room that is drawn in its project.

import { dist } from '../room-spec/polygons.ts'
import type { ProjectGeometry, ProjectOpening } from './types.ts'

/** How much stays free at both ends of the wall, and below the ceiling. */
export const OPENING_MARGIN_M = 0.05

/** Judges openings that an older project has stored, too: any of their numbers may be missing. */
export function openingFits(
  { wallIndex, offset, width, height, sill }: ProjectOpening,
  { contour, height: ceiling }: Readonly<Pick<ProjectGeometry, 'contour' | 'height'>>,
): boolean {
  const [start, end] = [contour[wallIndex], contour[(wallIndex + 1) % contour.length]]
  if (!start || !end || ![offset, width, height, sill].every(Number.isFinite)) return false
  return (
    width > 0 &&
    height > 0 &&
    sill >= 0 &&
    sill + height <= ceiling - OPENING_MARGIN_M &&
    offset - width / 2 >= OPENING_MARGIN_M &&
    offset + width / 2 <= dist(start, end) - OPENING_MARGIN_M
  )
}

/** Openings that merely touch stand beside each other. */
export const overlapsOpening = (
  candidate: ProjectOpening,
  openings: readonly ProjectOpening[],
  ignoredId: string | null = null,
) =>
  openings.some(
    ({ id, wallIndex, offset, width }) =>
      id !== ignoredId &&
      wallIndex === candidate.wallIndex &&
      offset - width / 2 < candidate.offset + candidate.width / 2 &&
      candidate.offset - candidate.width / 2 < offset + width / 2,
  )
