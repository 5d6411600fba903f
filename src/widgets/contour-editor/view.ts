// Which part of the drawing is in sight: fitting, zooming, and the way from a finger to the sketch.

import { clampScale, computeFitTransform, type Position } from '../../core/contour-sketch/index.ts'
import { displayPoints, type EditorState } from './state.ts'

const FIT_MARGIN_PX = 36
/** How far a length label stands out of the room. */
const LABEL_REACH_PX = 24
export const ZOOM_BUTTON_FACTOR = 1.3

export interface CanvasArea {
  width: number
  height: number
  /** Height of the strip at the bottom that the status line covers. */
  covered: number
}

export function screenToSketch({ scale, offsetX, offsetY }: EditorState, at: Position): Position {
  return { x: (at.x - offsetX) / scale, y: (at.y - offsetY) / scale }
}

export function sketchToScreen({ scale, offsetX, offsetY }: EditorState, at: Position): Position {
  return { x: at.x * scale + offsetX, y: at.y * scale + offsetY }
}

/** The shape stands in the middle of the canvas, or above the status line where that would hide it. */
export function fitToView(state: EditorState, { width, height, covered }: CanvasArea) {
  const points = [...displayPoints(state)]
  const fitIn = (free: number) => computeFitTransform({ points }, width, free, FIT_MARGIN_PX)
  const middle = fitIn(height)
  const lowest = Math.max(...points.map(({ y }) => y * middle.scale + middle.offsetY))
  const isHidden = lowest + LABEL_REACH_PX > height - covered
  const above = height - covered + FIT_MARGIN_PX - LABEL_REACH_PX
  Object.assign(state, isHidden ? fitIn(above) : middle)
  state.isFitted = true
  state.wantsFit = false
}

export const isInSight = (state: EditorState, { width, height, covered }: CanvasArea): boolean =>
  displayPoints(state).every((point) => {
    const { x, y } = sketchToScreen(state, point)
    return x >= 0 && x <= width && y >= 0 && y <= height - covered
  })

/** What lies under the given place stays there, also when the scale has reached its limit. */
export function zoomAround(state: EditorState, at: Position, factor: number) {
  const place = screenToSketch(state, at)
  state.scale = clampScale(state.scale * factor)
  bringUnder(state, place, at)
}

/** Moves the view until a place in the sketch lies at the given one on the canvas. */
export function bringUnder(state: EditorState, place: Position, at: Position) {
  state.offsetX = at.x - place.x * state.scale
  state.offsetY = at.y - place.y * state.scale
  state.isFitted = false
}
