// The drawing as marks in paint order: worked out from the editor's record alone, so that it can be
// told what is new on the canvas and what only moved.

import { edgeKey } from '../../core/contour-measurement/index.ts'
import type { SolvedEdgeLength } from '../../core/contour-measurement/types.ts'
import { type Position, pointLabel } from '../../core/contour-sketch/index.ts'
import { formatLengthLabel } from '../../core/measurement-plan/index.ts'
import { getLengthUnit } from '../length-unit.ts'
import { partLengths } from './crowded-lengths.ts'
import { conflictEdgeKeySet } from './messages.ts'
import {
  circleMark,
  describeLine,
  lineMark,
  listPlaces,
  type Mark,
  moveTo,
  pillLabel,
  pillWidthPx,
} from './pieces.ts'
import { diagonalPointPairs, parseDiagonalSelectValue } from './sides.ts'
import {
  type EditorState,
  presentSketch,
  type Shape,
  shownMeasurement,
  shownShape,
} from './state.ts'
import { screenToSketch } from './view.ts'

const BLUE = '#126ee8'
const ORANGE = '#e0952e'
const RED = '#d64545'
const GREEN = '#1f9d55'
const GREY = '#98a6bd'
const BROWN = '#c7752b'
const PURPLE = '#7c49b5'
const INK = '#172033'
const WHITE = '#fff'

/**
 * Every tone that lengthTone can return must be a key here, because drawSideLength looks the
 * result up directly. The diagonal look stands apart: drawDiagonal picks it itself and swaps it
 * for the conflict look.
 */
const PILL = {
  diagonal: { fill: '#f3ebfb', stroke: '#a877d6', textColor: '#66339f' },
  adjusted: { fill: '#fff4e6', stroke: ORANGE, textColor: '#b85f00' },
  derived: { fill: '#eef1f6', stroke: '#c7d0de', textColor: '#6b7a93' },
  conflict: { fill: '#fdecec', stroke: RED, textColor: '#a92f2f' },
  typed: { fill: '#eaf3ff', stroke: '#b9d4f5', textColor: INK },
}

/**
 * Both distances end up in a mark's `beside`, which enlargeDrawing adds after scaling, so a label
 * keeps the same gap from its line at every zoom.
 */
const SIDE_PILL_AWAY_PX = 15
const DIAGONAL_PILL_AWAY_PX = 12

/** What every part of the drawing is told: the record, the shape, and where its corners stand. */
interface Scene {
  state: EditorState
  shape: Shape
  /**
   * In the order of the shape's points, so a corner's index is also the index of the side that
   * starts there.
   */
  corners: (Position & { id: string })[]
  closed: boolean
  isMeasuring: boolean
  /**
   * Keys in the form that edgeKey builds, for sides and diagonals alike.
   */
  conflicts: Set<string>
  unit: ReturnType<typeof getLengthUnit>
}

/** The marks are in sketch units, so that moving and zooming the view asks for no new drawing. */
export function describeDrawing(state: EditorState): Mark[] {
  const shape = shownShape(state)
  const scene: Scene = {
    state,
    shape,
    corners: shape.points.map(({ id, x, y }) => ({ id, x, y })),
    closed: presentSketch(state).closed,
    isMeasuring: state.mode === 'measure',
    conflicts: conflictEdgeKeySet(shape.evaluation),
    unit: getLengthUnit(),
  }
  // Later marks cover earlier ones, so this order is the stacking order: the floor lies lowest and
  // the corners, which must stay visible over the line ends, come last.
  return [
    ...drawFloor(scene),
    ...drawDiagonals(scene),
    ...drawSides(scene),
    ...drawSideSelection(scene),
    ...scene.corners.map((_, index) => drawCorner(scene, index)),
  ]
}

/** One step enlarges all lines; what stands on them lies above and is only moved apart. */
export function enlargeDrawing(marks: Mark[], scale: number): Mark[] {
  // A mark without `at` belongs to the lines and is scaled as part of one group; a mark with `at`
  // stands on a place and keeps its own size.
  const lines = marks.filter(({ at }) => !at)
  const standing = partLengths(marks, scale).flatMap((mark) => {
    const { at, beside = HERE, attributes } = mark
    if (!at) return []
    // The place grows with the scale but the sideways shift does not. With scale 2, a label at
    // (100, 50) beside (0, -15) goes to (200, 85).
    const place = moveTo({ x: at.x * scale + beside.x, y: at.y * scale + beside.y })
    // SVG applies the last transform in the list first, so the mark's own one, such as the turn of
    // a label, still works around the mark's origin before it is moved into place.
    const transform = `${place} ${attributes.transform ?? ''}`
    return [{ ...mark, attributes: { ...attributes, transform } }]
  })
  const attributes = { transform: `scale(${scale})` }
  return [{ key: 'lines', tag: 'g', attributes, children: lines }, ...standing]
}

/**
 * The pan sits on the outermost group alone. A change of offset therefore alters one attribute,
 * and the children can be passed in again as they are.
 */
export function moveDrawing(children: Mark[], { offsetX, offsetY }: EditorState): Mark {
  const transform = moveTo({ x: offsetX, y: offsetY })
  return { key: 'drawing', tag: 'g', attributes: { transform }, children }
}

function drawFloor({ corners, closed }: Scene): Mark[] {
  if (!closed || corners.length < 2) return []
  const points = listPlaces(corners)
  return [{ key: 'floor', tag: 'polygon', attributes: { points, fill: 'rgba(18,110,232,0.10)' } }]
}

// --- Diagonals

/** Only the chosen diagonal is drawn, and any that is said to be wrong: its length is to be found at a glance. */
function drawDiagonals(scene: Scene): Mark[] {
  const { state, corners, closed, isMeasuring, conflicts } = scene
  // A triangle has no diagonals, so the first outline to get here has four corners.
  if (!isMeasuring || !closed || corners.length <= 3) return []
  const sketch = presentSketch(state)
  const chosen = parseDiagonalSelectValue(sketch, state.diagonalChoice)
  // The index pairs come from the present sketch but are used on the corners of the shown shape,
  // so both have to list the same points in the same order.
  return diagonalPointPairs(sketch).flatMap(([i, j]) => {
    const isChosen = chosen?.[0] === i && chosen[1] === j
    const isWrong = conflicts.has(edgeKey(corners[i]?.id ?? '', corners[j]?.id ?? ''))
    return isChosen || isWrong ? drawDiagonal(scene, [i, j], isWrong) : []
  })
}

function drawDiagonal(
  { state, shape, corners, unit }: Scene,
  [i, j]: [number, number],
  isWrong: boolean,
): Mark[] {
  const [from, to] = [corners[i] as Scene['corners'][0], corners[j] as Scene['corners'][0]]
  const key = edgeKey(from.id, to.id)
  const line = lineMark(`diagonal-${key}`, from, to, {
    stroke: isWrong ? RED : PURPLE,
    'stroke-width': 2,
    'stroke-dasharray': '5 5',
  })
  const typedMm = shownMeasurement(state).diagonals?.[key]?.lengthMm
  // A typed diagonal wins over the computed distance, and the text marks the computed one as such.
  const lengthMm = typedMm ?? solvedDistanceMm(shape, i, j)
  // Without a length, or with a length of zero, the line is still drawn but gets no label.
  if (!lengthMm) return [line]
  const { mid, normal, angleDeg } = describeLine(from, to)
  // The sign follows the line's direction in x; a vertical line counts as running to the right.
  const away = to.x - from.x >= 0 ? -DIAGONAL_PILL_AWAY_PX : DIAGONAL_PILL_AWAY_PX
  const text = formatLengthLabel(lengthMm, unit) + (typedMm === undefined ? ' (расчёт)' : '')
  const beside = { x: normal.x * away, y: normal.y * away }
  const look = isWrong ? PILL.conflict : PILL.diagonal
  const pill = pillLabel({ key: `length-${key}`, angleDeg, text, ...look })
  return [line, { ...pill, at: mid, beside }]
}

function solvedDistanceMm({ evaluation }: Shape, i: number, j: number): number | undefined {
  // Before anything is solved the list is empty, both ends come out undefined and so does the
  // result. Points (0, 0) and (3000, 4000) give 5000 mm.
  const { [i]: from, [j]: to } = evaluation?.solved?.points ?? []
  return from && to && Math.hypot(to.xMm - from.xMm, to.yMm - from.yMm)
}

// --- Sides

function drawSides(scene: Scene): Mark[] {
  const { corners, closed } = scene
  if (corners.length < 2) return []
  const centre = findCentre(scene)
  return corners.flatMap((from, index) => {
    // The last corner has no successor. In a closed outline it joins up with the first, so five
    // corners make five sides; in an open one they make four.
    const to = corners[index + 1] ?? (closed ? corners[0] : undefined)
    if (!to) return []
    const key = edgeKey(from.id, to.id)
    const line = lineMark(`side-${key}`, from, to, sideLook(scene, index, key))
    return [line, ...drawSideLength(scene, key, from, to, centre)]
  })
}

function sideLook({ state, shape, isMeasuring, conflicts }: Scene, index: number, key: string) {
  // While measuring, the active side is the one whose length is being asked for; in edit mode it
  // is the selected one. In other modes no side is active.
  const isActive = isMeasuring
    ? state.measureActiveEdgeIndex === index
    : state.mode === 'edit' && state.selectedEdgeSelection?.edgeIndex === index
  const isDashed = shape.isRough || (isMeasuring && state.skippedEdgeKeys.has(key))
  // Being active outranks being in conflict, so a red side turns orange while it is worked on.
  return {
    stroke: isActive ? ORANGE : conflicts.has(key) ? RED : BLUE,
    'stroke-width': isActive ? 4 : 2.5,
    'stroke-linecap': 'round',
    ...(isDashed && { 'stroke-dasharray': '6 5' }),
  }
}

function drawSideLength(
  { state, shape, isMeasuring, conflicts, unit }: Scene,
  key: string,
  from: Position,
  to: Position,
  centre: Position,
): Mark[] {
  if (!isMeasuring) return []
  const solved = shape.evaluation?.solved?.edgeLengthsMm[key]
  const typedMm = shownMeasurement(state).edges[key]?.lengthMm
  // An adjusted side shows the solver's number, not the reading. With 4212 typed and 4204 fitted,
  // the label reads 4204 behind a ≈. Otherwise the typed number comes first and the solved one
  // fills the gap.
  const lengthMm = solved?.source === 'adjusted' ? solved.lengthMm : (typedMm ?? solved?.lengthMm)
  if (lengthMm === undefined) return []
  const { mid, normal, angleDeg } = describeLine(from, to)
  // A positive dot product means that the normal points to the centre, and the shift is then
  // reversed. For a middle at (50, 0), normal (0, 1) and centre (50, 50) it is 50, so the label
  // moves by (0, -15), away from the room.
  const pointsInward = normal.x * (centre.x - mid.x) + normal.y * (centre.y - mid.y) > 0
  const away = pointsInward ? -SIDE_PILL_AWAY_PX : SIDE_PILL_AWAY_PX
  const beside = { x: normal.x * away, y: normal.y * away }
  const [before, after] = [
    solved?.source === 'adjusted' ? '≈' : '',
    solved?.source === 'derived' ? ' (вычислено)' : '',
  ]
  const text = before + formatLengthLabel(lengthMm, unit) + after
  const look = PILL[lengthTone(solved, conflicts.has(key))]
  const pill = pillLabel({ key: `length-${key}`, angleDeg, text, ...look })
  // Side labels carry their wall and pill width along, because partLengths is given just the marks
  // and the scale.
  return [{ ...pill, at: mid, beside, wall: { from, to, pillPx: pillWidthPx(text) } }]
}

function lengthTone(solved: SolvedEdgeLength | undefined, isInConflict: boolean) {
  // What the solver did to the number comes before the conflict: an adjusted or derived side keeps
  // that pill even when its line is red.
  if (solved?.source === 'adjusted' || solved?.source === 'derived') return solved.source
  return isInConflict ? 'conflict' : 'typed'
}

/** Length labels keep away from here, so that they stand outside the room. */
function findCentre({ state, corners, closed, isMeasuring }: Scene): Position {
  if (!isMeasuring || !closed || corners.length < 3) return screenToSketch(state, HERE) // The canvas's own corner.
  // The plain mean of the corners, not the centre of the area: (0, 0), (4, 0), (4, 2), (0, 2) give
  // (2, 1).
  const sum = (axis: 'x' | 'y') => corners.reduce((total, corner) => total + corner[axis], 0)
  return { x: sum('x') / corners.length, y: sum('y') / corners.length }
}

function drawSideSelection({ state }: Scene): Mark[] {
  if (state.mode !== 'edit' || !state.selectedEdgeSelection) return []
  const look = { fill: WHITE, stroke: ORANGE, 'stroke-width': 3 }
  return [{ ...circleMark('selected-place', 7, look), at: state.selectedEdgeSelection.point }]
}

// --- Corners

function drawCorner(scene: Scene, index: number): Mark {
  const { state, isMeasuring } = scene
  const corner = scene.corners[index] as Scene['corners'][0]
  const { id } = corner
  const { gesture } = state
  // A dragged corner follows the finger; its sides wait until it is dropped.
  const isDragged = gesture.kind === 'dragging' && gesture.pointId === id
  // The whole group hangs on this one place, so the dot, letter, badge and hints move together
  // during a drag.
  const at = isDragged ? gesture.at : corner
  const isSelected = state.mode === 'edit' && state.selectedPointId === id
  // The children are drawn around the group's origin and in this order: hints lie under the dot,
  // the letter on top.
  const children = [
    ...drawHints(scene, index),
    circleMark('dot', isSelected ? 11 : 8, {
      fill: isSelected ? ORANGE : cornerColour(scene, id),
      stroke: WHITE,
      'stroke-width': 2,
    }),
    ...(isMeasuring || !state.snappedPointIds.has(id) ? [] : [SNAP_BADGE]),
    { ...LETTER, text: pointLabel(index) },
  ]
  return { key: `corner-${id}`, tag: 'g', attributes: {}, children, at }
}

function cornerColour({ state, isMeasuring }: Scene, id: string): string {
  if (!isMeasuring) return BLUE
  return shownMeasurement(state).angles[id]?.confirmed ? GREEN : GREY
}

/** Where a tap would close the outline, and the corner whose angle the next tap settles. */
function drawHints({ state, corners, closed }: Scene, index: number): Mark[] {
  if (state.mode !== 'draw' || closed) return []
  const count = corners.length
  // Three corners are the least that enclose a floor; with snapping on, a fourth is required
  // before the first corner offers to close.
  const canClose = count >= (state.snapEnabled ? 4 : 3)
  const hints: Mark[] = []
  if (index === 0 && canClose)
    hints.push(
      circleMark('close-hint', 16, {
        fill: 'none',
        stroke: GREEN,
        'stroke-width': 2,
        'stroke-dasharray': '4 3',
        class: 'contour-editor-close-hint',
      }),
    )
  if (index === count - 1 && count >= 2)
    hints.push(
      circleMark('snap-target', 14, {
        fill: 'none',
        stroke: state.snapEnabled ? GREEN : BROWN,
        'stroke-width': 2,
        ...(!state.snapEnabled && { 'stroke-dasharray': '3 3' }),
        class: 'contour-editor-snap-target-hint',
      }),
    )
  return hints
}

/**
 * Serves both as no shift and as the canvas origin. The functions above may use it, since they run
 * after the module has loaded.
 */
const HERE = { x: 0, y: 0 }

const SNAP_BADGE: Mark = {
  key: 'square',
  tag: 'rect',
  attributes: { x: 7, y: -17, width: 9, height: 9, rx: 2, fill: GREEN },
}

/**
 * The baseline at -14 clears even the selected dot, whose radius of 11 and half stroke of 1 reach
 * up to 12.
 */
const LETTER: Mark = {
  key: 'letter',
  tag: 'text',
  attributes: {
    x: 0,
    y: -14,
    'text-anchor': 'middle',
    'font-size': 15,
    'font-weight': 700,
    fill: INK,
  },
}
