// The sides and diagonals of a closed sketch as they are offered for measuring, with their letters.

import { edgeKey } from '../../core/contour-measurement/index.ts'
import { pointLabel } from '../../core/contour-sketch/index.ts'
import type { ContourSketch, SketchPoint } from '../../core/contour-sketch/types.ts'
import { formatLengthInput } from '../../core/measurement-plan/index.ts'
import { getLengthUnit } from '../length-unit.ts'
import { type Drawing, type EditorState, presentMeasurement, presentSketch } from './state.ts'

export interface Span {
  a: SketchPoint
  b: SketchPoint
  key: string
  /** "AB", or "A–C" for a diagonal. */
  label: string
}

export const measureEdgeCount = ({ closed, points }: ContourSketch) => (closed ? points.length : 0)

export function measureEdgeParts(sketch: ContourSketch, index: number): Span | null {
  const next = (index + 1) % measureEdgeCount(sketch)
  return spanBetween(sketch, index, next, '')
}

/** Each pair once, without the pairs that a side already joins. */
export function diagonalPointPairs(sketch: ContourSketch): [i: number, j: number][] {
  const count = measureEdgeCount(sketch)
  const pairs: [number, number][] = []
  for (let i = 0; i < count; i++)
    for (let j = i + 2; j < count; j++) if (j - i !== count - 1) pairs.push([i, j])
  return pairs
}

export const diagonalValue = ([i, j]: [number, number]) => `${i}-${j}`
export const diagonalLabel = ([i, j]: [number, number]) => `${pointLabel(i)}–${pointLabel(j)}`

export function parseDiagonalSelectValue(
  sketch: ContourSketch,
  value: string,
): [i: number, j: number] | null {
  const [, first, second] = value.match(/^(\d+)-(\d+)$/) ?? []
  const [i, j] = [Number(first), Number(second)]
  return i < j && j < measureEdgeCount(sketch) ? [i, j] : null
}

export function activeDiagonalParts(state: EditorState): Span | null {
  const sketch = presentSketch(state)
  const pair = parseDiagonalSelectValue(sketch, state.diagonalChoice)
  return pair && spanBetween(sketch, ...pair, '–')
}

export function activeSide(state: EditorState): Span | null {
  return measureEdgeParts(presentSketch(state), state.measureActiveEdgeIndex)
}

export function indexOfSide(sketch: ContourSketch, key?: string): number | null {
  const index = sketch.points.findIndex((_, side) => measureEdgeParts(sketch, side)?.key === key)
  return index === -1 ? null : index
}

/**
 * Null where the former drawing and the present one differ in the lengths of several sides, or of none. A side that
 * came or went with a corner is no side with another length.
 */
export function sideWithOtherLength(state: EditorState, former: Drawing): number | null {
  const { edges } = presentMeasurement(state)
  const { sketch, measurement } = former
  const keys = Object.keys({ ...measurement.edges, ...edges })
  const [key, ...others] = keys.filter(
    (one) => measurement.edges[one]?.lengthMm !== edges[one]?.lengthMm,
  )
  if (key === undefined || others.length > 0 || indexOfSide(sketch, key) === null) return null
  return indexOfSide(presentSketch(state), key)
}

/** The first side still to be measured; the first of all when none is missing. */
export function firstUnmeasuredEdgeIndex(state: EditorState): number {
  return Math.max(0, unmeasuredSides(state)[0] ?? 0)
}

export function unmeasuredSides(state: EditorState): number[] {
  const sketch = presentSketch(state)
  const { edges } = presentMeasurement(state)
  return sketch.points
    .map((_, index) => index)
    .filter((index) => {
      const side = measureEdgeParts(sketch, index)
      return side && !edges[side.key]
    })
}

/** Fills the side field with what is kept for the active side. */
export function syncMeasureInput(state: EditorState) {
  const count = measureEdgeCount(presentSketch(state))
  state.measureActiveEdgeIndex = count > 0 ? state.measureActiveEdgeIndex % count : 0
  const side = activeSide(state)
  state.typed.side = fieldText(side && presentMeasurement(state).edges[side.key]?.lengthMm)
}

/** Fills the diagonal field with what is kept for the chosen pair. */
export function syncDiagonalInput(state: EditorState) {
  const diagonal = activeDiagonalParts(state)
  const kept = diagonal && presentMeasurement(state).diagonals?.[diagonal.key]
  state.typed.diagonal = fieldText(kept?.lengthMm)
}

const fieldText = (lengthMm: number | null | undefined) =>
  formatLengthInput(lengthMm, getLengthUnit())

function spanBetween(sketch: ContourSketch, i: number, j: number, joint: string): Span | null {
  const [a, b] = [sketch.points[i], sketch.points[j]]
  if (!a || !b) return null
  return { a, b, key: edgeKey(a.id, b.id), label: `${pointLabel(i)}${joint}${pointLabel(j)}` }
}
