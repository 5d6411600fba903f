// The size of a room that is drawn in its project, and the walls and floor that are there already.

import {
  clamp,
  contourBounds,
  type ProjectDesign,
  rectangleContour,
  roomContentsProblem,
} from '../../../core/three-d-project/index.ts'
import { normaliseInterior } from '../../../core/three-d-room/index.ts'
import { byId } from '../../../widgets/dom.ts'
import { operations } from '../operations.ts'
import { edit } from '../project/record.ts'
import { state } from '../state.ts'
import { reshaped } from './contour.ts'
import { followTyping, input, metresText, select, showChoice, showNumber, typed } from './fields.ts'

type Entered = Readonly<ProjectDesign>

export function wireRoom() {
  // Width and length share one handler because either number rebuilds the whole contour from both
  // fields.
  for (const id of ['room-width', 'room-length']) followTyping(input(id), resizeRoom, showSize)
  followTyping(input('room-height'), applyHeight, showSize)
  byId('reset-rectangle').addEventListener('click', () => resizeRoom(state.design))
  for (const id of ['wall-finish', 'floor-finish'])
    select(id).addEventListener('input', applyFinish)
}

export function refreshRoom() {
  showSize()
  showChoice(select('wall-finish'), state.design.interior.wall)
  showChoice(select('floor-finish'), state.design.interior.floor)
}

/**
 * Width and length are the extents of the contour's bounds, so a room with a corner cut out still
 * shows its outer size: x from -2.5 to 2.5 reads as 5.
 */
function showSize() {
  const { contour, height } = state.design
  const { minX, maxX, minZ, maxZ } = contourBounds(contour)
  showNumber(input('room-width'), maxX - minX, metresText)
  showNumber(input('room-length'), maxZ - minZ, metresText)
  showNumber(input('room-height'), height)
}

/** False: something in the room is in the way, and the status line says what. */
function resizeRoom(entered: Entered): boolean {
  // Zero counts as empty here too. Returning true leaves the design alone without reporting a
  // refusal.
  const [width, length] = [typed('room-width'), typed('room-length')]
  // An emptied field waits for its number.
  if (!width || !length) return true
  const contour = rectangleContour(clamp(width, 1.5, 20, 5), clamp(length, 1.5, 20, 4))
  return applySize(reshaped(contour, entered), entered)
}

function applyHeight(entered: Entered): boolean {
  const height = typed('room-height')
  return !height || applySize({ height: clamp(height, 2, 6, 2.7) }, entered)
}

/**
 * The change is tried on a merged copy of the current design first, and only a result without a
 * problem reaches `edit`. The status line is written either way, so a size that fits also clears
 * an earlier refusal.
 */
function applySize(change: Partial<ProjectDesign>, entered: Entered): boolean {
  const problem = roomContentsProblem({ ...state.design, ...change })
  operations.say('object-status', problem, problem ? 'refused' : undefined)
  if (!problem) edit(change, entered)
  return !problem
}

function applyFinish() {
  // Both finishes are read even when one changed, because the interior is handed over as one
  // value.
  edit({
    interior: normaliseInterior({ wall: typed('wall-finish'), floor: typed('floor-finish') }),
  })
}
