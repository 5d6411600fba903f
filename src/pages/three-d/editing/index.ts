// The panels in which an employee changes the room, its ceiling, light and furniture. Each reads the
// design and changes it through `edit`; the scene beside them ends in the same functions.

import { asked, isSameVisit, type Question } from '../project/questions.ts'
import { clearNicheForm, refreshCeiling, wireCeiling } from './ceiling.ts'
import { refreshContour, wireContour } from './contour.ts'
import { refreshCoverings, wireCoverings } from './coverings.ts'
import { refreshFurniture, wireFurniture } from './furniture.ts'
import { clearLightLineForm, refreshLightLines, wireLightLines } from './light-lines.ts'
import { refreshLighting, wireLighting } from './lighting.ts'
import { refreshOpenings, wireOpenings } from './openings.ts'
import { refreshRoom, wireRoom } from './room.ts'
import { refreshSummary } from './summary.ts'

export { takeItem } from './furniture.ts'
export {
  constrainedItem,
  dropItem,
  selectItem,
  setTransformMode,
  slidingItem,
} from './items.ts'

/** Runs once, when the scene stands. */
export function wireEditing() {
  wireRoom()
  wireContour()
  wireOpenings()
  wireCoverings()
  wireCeiling()
  wireLighting()
  wireLightLines()
  wireFurniture()
}

/** The project for which the forms for a new niche and a new line of light were last filled. */
let begunFor: Question | null = null

export function refreshEditing() {
  if (!begunFor || !isSameVisit(begunFor)) {
    begunFor = asked()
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
