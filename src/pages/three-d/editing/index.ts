// The panels in which an employee changes the room, its ceiling, light and furniture. Each reads the
// design and changes it through `edit`; the scene beside them ends in the same functions.

import type { ProjectDesign } from '../../../core/three-d-project/types.ts'
import { state } from '../state.ts'
import { clearNicheForm, refreshCeiling, wireCeiling } from './ceiling.ts'
import { refreshContour, wireContour } from './contour.ts'
import { refreshCoverings, wireCoverings } from './coverings.ts'
import { takeDecimalCommas } from './fields.ts'
import { refreshFurniture, wireFurniture } from './furniture.ts'
import { clearLightLineForm, refreshLightLines, wireLightLines } from './light-lines.ts'
import { refreshLighting, wireLighting } from './lighting.ts'
import { refreshOpenings, wireOpenings } from './openings.ts'
import { refreshRoom, wireRoom } from './room.ts'
import { refreshSummary } from './summary.ts'

export {
  constrainedItem,
  dropItem,
  moveItem,
  selectItem,
  setTransformMode,
  slidingItem,
} from './items.ts'

/** Once, when the scene stands. */
export function wireEditing() {
  takeDecimalCommas()
  wireRoom()
  wireContour()
  wireOpenings()
  wireCoverings()
  wireCeiling()
  wireLighting()
  wireLightLines()
  wireFurniture()
}

/** `previous` is the design that was shown before; null: another project. */
export function refreshEditing(previous: Readonly<ProjectDesign> | null) {
  if (previous === null && state.stored.id === null) {
    clearNicheForm()
    clearLightLineForm()
  }
  refreshRoom()
  refreshContour()
  refreshOpenings()
  refreshCoverings()
  refreshCeiling()
  refreshLighting()
  refreshLightLines()
  refreshFurniture()
  refreshSummary()
}
