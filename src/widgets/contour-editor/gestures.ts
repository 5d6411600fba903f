// Fingers on the canvas. A gesture is always in one named state; only a press that neither moved nor
// lasted counts as a tap, so that moving the view never leaves a stray corner behind.

import {
  clampScale,
  findNearestEdge,
  findNearestPointIndex,
  type Position,
} from '../../core/contour-sketch/index.ts'
import { chooseSide, toggleRightAngle } from './dimensions.ts'
import { addPointAt, clearSelection, closeContour, dropPoint } from './edits.ts'
import { displayPoints, type EditorState, type Gesture, presentSketch } from './state.ts'
import { bringUnder, screenToSketch, sketchToScreen } from './view.ts'

const POINT_HIT_RADIUS_PX = 22
const EDGE_HIT_RADIUS_PX = 16
const TAP_MOVE_THRESHOLD_PX = 8
const TAP_MAX_DURATION_MS = 600
const CLOSE_FIRST_POINT_RADIUS_PX = 26

export interface Finger {
  id: number
  at: Position
  timeMs: number
}

// Each of the four answers whether there is something new to draw.

export function onPointerDown(state: EditorState, { id, at, timeMs }: Finger): boolean {
  state.activePointers.set(id, at)
  const { size } = state.activePointers
  if (size > 2) return false
  state.gesture = size === 2 ? startPinch(state) : startPointing(state, at, timeMs)
  return size === 2
}

export function onPointerMove(state: EditorState, { id, at }: Finger): boolean {
  if (!state.activePointers.has(id)) return false
  state.activePointers.set(id, at)
  if (state.gesture.kind === 'pointing') state.gesture = leavePointing(state, state.gesture, at)
  const { gesture } = state
  if (gesture.kind === 'dragging') state.gesture = { ...gesture, at: screenToSketch(state, at) }
  else if (gesture.kind === 'panning') bringUnder(state, gesture.held, at)
  else if (gesture.kind === 'pinching') pinch(state, gesture)
  else return false
  return true
}

export function onPointerUp(state: EditorState, { id, timeMs }: Finger): boolean {
  if (!state.activePointers.delete(id)) return false
  const { gesture } = state
  // Two of three fingers go on pinching; the last one left over does nothing.
  if (gesture.kind === 'pinching' && state.activePointers.size >= 2) return false
  state.gesture = { kind: 'idle' }
  if (gesture.kind === 'idle' || gesture.kind === 'pinching') return false
  if (gesture.kind === 'dragging') dropPoint(state, gesture.pointId, gesture.at)
  if (gesture.kind === 'pointing' && timeMs - gesture.startedAt <= TAP_MAX_DURATION_MS)
    handleTap(state, gesture.start)
  return true
}

/** The system took the finger away: nothing of the gesture counts but the view that it reached. */
export function onPointerCancel(state: EditorState, { id }: Finger): boolean {
  state.activePointers.delete(id)
  state.gesture = { kind: 'idle' }
  return true
}

// --- From one state to the next

function startPointing(state: EditorState, start: Position, startedAt: number): Gesture {
  const hit = state.mode === 'edit' ? hitTestAt(state, start) : null
  const pointId = hit?.type === 'point' ? (displayPoints(state)[hit.index]?.id ?? null) : null
  return { kind: 'pointing', start, startedAt, pointId }
}

function leavePointing(
  state: EditorState,
  pointing: Extract<Gesture, { kind: 'pointing' }>,
  at: Position,
): Gesture {
  const { start, pointId } = pointing
  if (distance(start, at) <= TAP_MOVE_THRESHOLD_PX) return pointing
  if (pointId !== null) return { kind: 'dragging', pointId, at: screenToSketch(state, at) }
  return { kind: 'panning', held: screenToSketch(state, start) }
}

function startPinch(state: EditorState): Gesture {
  const { distance: startDistance, mid } = spread(state)
  const held = screenToSketch(state, mid)
  return { kind: 'pinching', held, startDistance, startScale: state.scale }
}

function pinch(state: EditorState, gesture: Extract<Gesture, { kind: 'pinching' }>) {
  const { held, startDistance, startScale } = gesture
  const { distance, mid } = spread(state)
  state.scale = clampScale((startScale * distance) / startDistance)
  bringUnder(state, held, mid)
}

/** Distance and middle of the two fingers that have been down the longest. */
function spread({ activePointers }: EditorState) {
  const [a, b] = [...activePointers.values()] as [Position, Position]
  return { distance: distance(a, b) || 1, mid: { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 } }
}

const distance = (a: Position, b: Position) => Math.hypot(b.x - a.x, b.y - a.y)

// --- A tap

export type Hit =
  | { type: 'point'; index: number }
  | { type: 'edge'; index: number; point: Position }
  | { type: 'empty' }

/** A corner wins over a side that passes closer: it is the smaller target. */
export function hitTestAt(state: EditorState, at: Position): Hit {
  const drawn = { ...presentSketch(state), points: [...displayPoints(state)] }
  const place = screenToSketch(state, at)
  const index = findNearestPointIndex(drawn, place, POINT_HIT_RADIUS_PX / state.scale)
  if (index !== null) return { type: 'point', index }
  const edge = findNearestEdge(drawn, place, EDGE_HIT_RADIUS_PX / state.scale)
  return edge ? { type: 'edge', index: edge.edgeIndex, point: edge.point } : { type: 'empty' }
}

export function handleTap(state: EditorState, at: Position) {
  if (state.mode === 'draw') tapToDraw(state, at)
  else if (state.mode === 'edit') tapToSelect(state, hitTestAt(state, at))
  else tapToMeasure(state, hitTestAt(state, at))
}

function tapToDraw(state: EditorState, at: Position) {
  const { points, closed } = presentSketch(state)
  if (closed) return
  const isOn = (point: Position | undefined, radiusPx: number) =>
    point !== undefined && distance(sketchToScreen(state, point), at) <= radiusPx
  if (points.length >= 3 && isOn(points[0], CLOSE_FIRST_POINT_RADIUS_PX)) closeContour(state)
  // The second half of a double tap would set a corner that hides below the first.
  else if (!isOn(points.at(-1), TAP_MOVE_THRESHOLD_PX)) addPointAt(state, screenToSketch(state, at))
}

function tapToSelect(state: EditorState, hit: Hit) {
  clearSelection(state)
  if (hit.type === 'point') state.selectedPointId = displayPoints(state)[hit.index]?.id ?? null
  if (hit.type === 'edge') state.selectedEdgeSelection = { edgeIndex: hit.index, point: hit.point }
}

function tapToMeasure(state: EditorState, hit: Hit) {
  if (hit.type === 'edge') chooseSide(state, hit.index)
  const point = hit.type === 'point' ? displayPoints(state)[hit.index] : undefined
  if (point) toggleRightAngle(state, point.id)
}
