// A rectangle that is typed in numbers over another one is the same room, measured again: it runs the same way
// round from the same corner, so that holes stay inside, and each wall keeps what stands at it.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { buildRectangle, metersToMm } from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { type CornerNames, namesIn } from '../../../../core/new-contour/corner-names.ts'
import { rectangleDimsFromRoom } from '../../facts.ts'
import { nameCorners } from './contour-history.ts'

type Contour = readonly ContourVertex[]
type Size = { lengthMm: number; widthMm: number }

const sizeOf = (vertices: Contour) =>
  rectangleDimsFromRoom({ measurement: { vertices: [...vertices] } })

/** Over any other shape it is built from scratch. */
export function typedRectangle(former: Contour, size: Size): ContourVertex[] {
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
  if (isTurned(formerSize, { lengthMm, widthMm })) return null
  const typed = typedRectangle(former, { lengthMm, widthMm })
  const isThere = ({ id, xMm, yMm }: ContourVertex) =>
    typed.some((corner) => corner.id === id && corner.xMm === xMm && corner.yMm === yMm)
  return corners.every(isThere) ? namesIn(former, typed) : null
}

/** It was typed before the room was drawn from another corner: its length is the drawing's width. */
function isTurned(former: { lengthM: number; widthM: number }, { lengthMm, widthMm }: Size) {
  const [formerLengthMm, formerWidthMm] = [metersToMm(former.lengthM), metersToMm(former.widthM)]
  const apartMm = (oneMm: number, otherMm: number) =>
    Math.abs(oneMm - formerLengthMm) + Math.abs(otherMm - formerWidthMm)
  return apartMm(widthMm, lengthMm) < apartMm(lengthMm, widthMm)
}

/** To be called between keeping the room's contour and giving it the typed one. */
export function keepWalls(room: EstimateRoom, typed: Contour) {
  if (sizeOf(room.measurement.vertices))
    nameCorners(room, namesIn(typed, room.measurement.vertices))
}
