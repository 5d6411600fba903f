// The sentence on the status line, and the figures above a solved room.

import type { FitAdjustment } from '../../core/contour-measurement/types.ts'
import { getLengthUnit } from '../length-unit.ts'
import { plural } from '../plural.ts'
import { describeEvalMessage } from './messages.ts'
import { type EditorState, presentSketch, type Shape, shownMeasurement } from './state.ts'

const TEXT = {
  confirmed: (areaM2: number, perimeterM: number) =>
    `Замер подтверждён. Площадь ${areaM2} м², периметр ${perimeterM} м.`,
  preview: 'Предпросмотр · ',
  roughPreview: 'Предпросмотр пропорций · ',
  anglePreview: 'Предпросмотр угла · нажмите «Применить угол» или «Готово».',
  draft: (count: number, closed: boolean) =>
    `${count} ${plural(count, 'точка', 'точки', 'точек')} · контур ${closed ? 'замкнут' : 'не замкнут'} · ` +
    'черновой набросок, не измерение',
}

/**
 * Without an evaluation, which is the case outside measuring, the last action's message comes
 * first, then the hint for a half-typed angle, then the count of points.
 */
export function describeStatus(state: EditorState, shape: Shape): string {
  const sketch = presentSketch(state)
  const { evaluation, isRough, points } = shape
  if (!evaluation) {
    if (state.statusMessage) return state.statusMessage
    return state.previewSketch ? TEXT.anglePreview : TEXT.draft(points.length, sketch.closed)
  }
  const measurement = shownMeasurement(state)
  const { solved } = evaluation
  // A confirmed and solved room outranks even the last action's message; if the lengths no longer
  // solve, the confirmation alone shows nothing.
  if (measurement.confirmed && solved)
    return TEXT.confirmed(solved.areaM2Display, solved.perimeterMDisplay)
  if (state.statusMessage) return state.statusMessage
  const message = describeEvalMessage(evaluation, { sketch, measurement, unit: getLengthUnit() })
  // A half-typed length sets the prefix before roughness is looked at, so the two prefixes never
  // stand together.
  if (state.previewMeasurement) return TEXT.preview + message
  return isRough ? TEXT.roughPreview + message : message
}

/** By how much the fit had to correct a typed length at most. */
export function largestErrorPercent(adjustments: readonly FitAdjustment[] = []): number {
  // Angles count as 0, and so does a typed length of 0, which would otherwise divide by zero. 4000
  // mm fitted to 4010 gives 0.0025.
  const shares = adjustments.map((adjustment) =>
    adjustment.kind === 'angle' || adjustment.measuredMm === 0
      ? 0
      : Math.abs(adjustment.fittedMm - adjustment.measuredMm) / adjustment.measuredMm,
  )
  // The leading 0 keeps an empty list from yielding -Infinity.
  return 100 * Math.max(0, ...shares)
}

export function formatErrorPercent(percent: number): string {
  if (percent === 0) return '0%'
  // Rounding would turn 0.04 into "0%", as if nothing had been corrected.
  if (percent < 0.1) return '<0,1%'
  return `${decimalComma(Math.round(percent * 10) / 10)}%`
}

export const decimalComma = (value: number) => String(value).replace('.', ',')
