// "Готово" in the contour editor: whether the room takes the contour of a solved drawing or keeps its own, and
// what is asked before.

import type { SolvedContour } from '../../../../core/contour-measurement/types.ts'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import {
  isLegacyLetterRename,
  measurementSummary,
  vertexIndexById,
} from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { contentText } from '../../../../data/data-source/fingerprint.ts'
import { describeDoubts } from '../../../../widgets/contour-editor/index.ts'
import type { Drawing } from '../../../../widgets/contour-editor/state.ts'
import { getLengthUnit } from '../../../../widgets/length-unit.ts'
import { hasStartSizes } from '../../facts.ts'
import { fixed2 } from '../../numbers/lengths.ts'
import {
  isSameContour,
  isSameDrawing,
  solveDrawing,
  solvedContour,
  toVertex,
} from './solved-drawing.ts'

const TEXT = {
  askToTake: (areaM2: number) =>
    `Размеры рассчитаны, но замер не подтверждён. Взять его в смету? Площадь — ${fixed2(areaM2)} м².`,
  askForArea: (drawnM2: number, billedM2: number) =>
    `По чертежу площадь — ${fixed2(drawnM2)} м², а в смете стоит ${fixed2(billedM2)} м². Взять в смету площадь по чертежу?`,
}

interface FinishedDrawing {
  /** As the editor began with it. */
  opened: Drawing
  drawing: Drawing
  solved: SolvedContour
}

/** "left": the room keeps its contour, and the drawing stays confirmed beside it. */
export type Verdict = 'taken' | 'left' | 'refused'

export function judgeDrawing(room: EstimateRoom, finished: FinishedDrawing): Verdict {
  const { opened, drawing, solved } = finished
  const { vertices, cutouts } = room.measurement
  const drawn = solved.points.map(toVertex)
  const isVouchedFor = room.dimensionsConfirmed !== false
  const isOfDrawing = room.activeMeasurementSource !== 'legacy'
  const areaM2 = (contour: ContourVertex[]) => measurementSummary(contour, cutouts).areaM2Display
  const askForArea = () => ask(finished, TEXT.askForArea(areaM2(drawn), areaM2(vertices)))

  if (!hasStartSizes(room) && isSameContour(vertices, drawn))
    return isOfDrawing && isVouchedFor && isEqual(vertices, drawn) ? 'left' : 'taken'
  if (!isOfDrawing && hasChangedSince(opened, vertices))
    return isVouchedFor && isOnlyChecked(finished, vertices) ? 'left' : askForArea()

  const { confirmed } = drawing.measurement
  const isUntouched = isSameDrawing(opened, drawing)
  if (confirmed && !isUntouched) return 'taken'
  if (!confirmed || !isVouchedFor) return ask(finished, TEXT.askToTake(areaM2(drawn)))
  // After an undo the room's contour may be one that the drawing only nearly gives.
  return areaM2(drawn) === areaM2(vertices) ? 'left' : askForArea()
}

/** The room was measured in a drawing, and has got a shape or sizes of its own. */
function hasChangedSince(opened: Drawing, present: ContourVertex[]) {
  const wasMeasured = Object.keys(opened.measurement.edges).length > 0
  return wasMeasured && !isSameContour(solveDrawing(opened)?.points ?? [], present)
}

function ask({ drawing, solved }: FinishedDrawing, question: string): Verdict {
  const { confirmed } = drawing.measurement
  const doubts = confirmed ? '' : describeDoubts(solved, { ...drawing, unit: getLengthUnit() })
  return confirm(`${doubts} ${question}`.trim()) ? 'taken' : 'refused'
}

/**
 * The confirmed drawing still gives the contour that it gave before the room got a niche, an arc or other sizes. Where
 * the room has none of its corners left, "Готово" may be meant to bring it back.
 */
function isOnlyChecked({ opened, solved }: FinishedDrawing, present: ContourVertex[]) {
  const before = solvedContour(opened)
  const drawn = solved.points.map(toVertex)
  return before !== null && isEqual(before, drawn) && !isReplaced(drawn, present)
}

/** The room has no corner of the drawing left. A contour that was typed in the same sizes only has other names. */
const isReplaced = (drawn: ContourVertex[], present: ContourVertex[]) =>
  !drawn.some(({ id }) => vertexIndexById(present, id) >= 0) &&
  !isLegacyLetterRename(present, drawn)

/** The same corners in the same places, with the same names. */
const isEqual = (one: ContourVertex[], other: ContourVertex[]) =>
  contentText(one) === contentText(other)
