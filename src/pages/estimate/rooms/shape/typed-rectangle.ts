// A rectangle that is typed in numbers over another one is the same room, measured again: it runs the same way
// round from the same corner, so that holes stay inside, and each wall keeps what stands at it.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { buildRectangle, metersToMm } from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { type CornerNames, namesIn } from '../../../../core/new-contour/corner-names.ts'
import { rectangleDimsFromRoom } from '../../facts.ts'
import { giveContour, nameCorners } from './contour-history.ts'
import { isSameContour, solvedContour } from './solved-drawing.ts'

type Contour = readonly ContourVertex[]
type Size = { lengthMm: number; widthMm: number }

const sizeOf = (vertices: Contour) =>
  rectangleDimsFromRoom({ measurement: { vertices: [...vertices] } })

/** Over a room of another shape the rectangle runs as the room was drawn, or is built from scratch. */
export function typedRectangle(room: EstimateRoom, size: Size): ContourVertex[] {
  const { vertices } = room.measurement
  return rectangleOver(sizeOf(vertices) ? vertices : (drawnContour(room) ?? []), size)
}

function rectangleOver(former: Contour, size: Size): ContourVertex[] {
  const typed = buildRectangle(size)
  const [a, b, c] = former
  if (!a || !b || !c || !sizeOf(former)) return typed
  const along = Math.sign(b.xMm - a.xMm)
  const across = Math.sign(c.yMm - b.yMm)
  return typed.map(({ id, xMm, yMm }) => ({
    id,
    xMm: a.xMm + along * xMm,
    yMm: a.yMm + across * yMm,
  }))
}

/**
 * What the former contour calls the corners of the rectangle that was typed over it. Niches and cut corners
 * that the room has got since leave at least three of them.
 */
export function formerNames(former: Contour, vertices: Contour): CornerNames | null {
  const corners = vertices.filter(({ id }) => 'ABCD'.includes(id))
  const formerSize = sizeOf(former)
  if (!formerSize || corners.length < 3) return null
  const spanMm = (places: number[]) => Math.max(...places) - Math.min(...places)
  const lengthMm = spanMm(corners.map(({ xMm }) => xMm))
  const widthMm = spanMm(corners.map(({ yMm }) => yMm))
  // A foreign document may hold a rectangle without an area.
  if (!lengthMm || !widthMm || isTurned(formerSize, { lengthMm, widthMm })) return null
  const typed = rectangleOver(former, { lengthMm, widthMm })
  const isThere = ({ id, xMm, yMm }: ContourVertex) =>
    typed.some((corner) => corner.id === id && corner.xMm === xMm && corner.yMm === yMm)
  return corners.every(isThere) ? namesIn(former, typed) : null
}

/** The rectangle was typed before the room was drawn from another corner: its length is the drawing's width. */
function isTurned(former: { lengthM: number; widthM: number }, { lengthMm, widthMm }: Size) {
  const [formerLengthMm, formerWidthMm] = [metersToMm(former.lengthM), metersToMm(former.widthM)]
  const apartMm = (oneMm: number, otherMm: number) =>
    Math.abs(oneMm - formerLengthMm) + Math.abs(otherMm - formerWidthMm)
  return apartMm(widthMm, lengthMm) < apartMm(lengthMm, widthMm)
}

/**
 * Gives the room the typed rectangle, once its contour has been kept. Sizes as in its confirmed drawing are the
 * measured ones: its corners come with them, by whose names doors and diagonals are known.
 */
export function giveRectangle(room: EstimateRoom, typed: ContourVertex[]) {
  const drawn = drawnContour(room)
  const isDrawn = drawn !== null && isSameContour(drawn, typed)
  const vertices = isDrawn ? drawn : typed
  const before = room.measurement.vertices
  const isFromScratch = sizeOf(before) === null
  if (!isFromScratch) nameCorners(room, namesIn(vertices, before))
  giveContour(room, vertices, isDrawn ? 'contour' : 'rectangle', { isFromScratch })
  room.activeMeasurementSource = isDrawn ? 'sketch' : 'legacy'
}

const drawnContour = ({ contourSketch: sketch, contourMeasurement: measurement }: EstimateRoom) =>
  sketch && measurement ? solvedContour({ sketch, measurement }) : null
