// The plan of a measured room with its lengths in the device's unit.

import { roomPlanSvg } from '../../../core/drawn-plan/screen.ts'
import type { ContourVertex, Cutout } from '../../../core/measurement-plan/types.ts'
import type { SchemeDiagonal } from '../../../core/room-diagonals.ts'
import { lenText } from '../numbers/lengths.ts'

export const schemeSvg = (
  vertices: readonly ContourVertex[],
  diagonals: readonly SchemeDiagonal[] = [],
  cutouts: readonly Cutout[] = [],
  highlightIndex = -1,
): string => roomPlanSvg(vertices, { lenText, diagonals, cutouts, highlightIndex })
