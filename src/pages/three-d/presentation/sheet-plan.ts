// The plan of the ceiling on the project sheet: walls with their openings, cut-outs, whatever stands in the room,
// niche and lamps.

import { wallPoint } from '../../../core/camera-solve/index.ts'
import { itemCorners, lightLineEndpoints } from '../../../core/plan-items.ts'
import { pointOnWall } from '../../../core/room-spec/index.ts'
import { type Box, boxesOverlap, boxOf } from '../../../core/room-spec/polygons.ts'
import type { PlanPoint } from '../../../core/room-spec/types.ts'
import {
  ceilingCoverage,
  contourBounds,
  nicheSides,
  type ProjectDesign,
  type ProjectRoom,
  planItems,
  roomCorners,
  roomPerimeter,
} from '../../../core/three-d-project/index.ts'
import type { ProjectOpening } from '../../../core/three-d-room/index.ts'
import { metres } from './specification.ts'

const WIDTH = 680
const HEIGHT = 430
const PADDING = 52
const SPOT_RADIUS = 5
/** A corner's number that would come nearer to the last one is left out, since it would cover it. */
const BETWEEN_NUMBERS = 20
/** From a corner to its number. */
const ASIDE = 8
/** The size of a digit in the style below. */
const DIGIT = { width: 11, height: 14 }

const TEXT = {
  plan: 'План потолка',
  canvas: (area: string) => `Полотно: ${area} м²`,
  perimeter: (length: string) => `Периметр: ${length} м`,
}

/** Inside the drawing, since a PDF draws it as a picture of its own. On paper it is a third as large. */
const LOOK = `
.plan-drawing { overflow: visible; font: 700 19px sans-serif }
.plan-drawing text { fill: var(--accent-text) }
.plan-drawing .dimension { fill: #475569 }
.plan-drawing .contour { fill: #e6f1fd; stroke: var(--accent-text); stroke-width: 3 }
.plan-drawing .cutout { fill: #fff; stroke: var(--accent-text); stroke-width: 2 }
.plan-drawing .furniture { fill: #cbd5e1; stroke: #64748b; stroke-width: 2 }
.plan-drawing .opening { stroke: #fff; stroke-width: 7 }
.plan-drawing .niche { stroke: #334155; stroke-width: 4; stroke-dasharray: 5 4 }
.plan-drawing .spot { fill: #f5a524 }
.plan-drawing .light-line { stroke: #f97316; stroke-width: 6; stroke-linecap: round }
`

type Place = [x: string, y: string]
type Line = [from: PlanPoint, to: PlanPoint]

export function reportPlanSvg(design: Readonly<ProjectDesign>, room: ProjectRoom): string {
  const { contour, curtainNiche, fixturePositions, lightLines } = design
  const place = placing(contour)
  const path = (name: string, points: readonly PlanPoint[]) =>
    `<path class="${name}" d="M${points.map((point) => place(point).join(' ')).join('L')}Z"/>`
  const line = (name: string, [from, to]: Readonly<Line>) => {
    const [[x1, y1], [x2, y2]] = [place(from), place(to)]
    return `<line class="${name}" x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}"/>`
  }
  const niche = curtainNiche ? nicheSides(room, curtainNiche) : []
  // Holes are drawn over furniture: a cupboard may stand round a pipe, and its hole is cut by this plan.
  const cutouts = (room.roomSpec?.cutouts ?? []).map(({ polygon }) => polygon)
  const shapes = [
    path('contour', contour),
    // Measured columns and cupboards, too: lamps keep away from them.
    ...planItems(room).map((item) => path('furniture', itemCorners(item))),
    ...cutouts.map((polygon) => path('cutout', polygon)),
    ...openingLines(room).map((ends) => line('opening', ends)),
    ...niche.map((side) => line('niche', side)),
    ...fixturePositions.map((point) => {
      const [x, y] = place(point)
      return `<circle class="spot" cx="${x}" cy="${y}" r="${SPOT_RADIUS}"/>`
    }),
    ...lightLines.map((light) => line('light-line', lightLineEndpoints(light))),
    ...cornerNumbers(
      roomCorners(room).map(place),
      cutouts.map((polygon) => boxOf(polygon.map(place).map(toPoint))),
    ),
    dimension(PADDING, TEXT.canvas(metres(ceilingCoverage(room).materialArea))),
    dimension(WIDTH - 190, TEXT.perimeter(metres(roomPerimeter(room)))),
  ]
  return `<svg class="plan-drawing" viewBox="0 0 ${WIDTH} ${HEIGHT}" role="img" aria-label="${TEXT.plan}"><style>${LOOK}</style>${shapes.join('')}</svg>`
}

/** Turned as in the estimate and in the editor: an installer cuts holes by this plan. */
function placing(contour: readonly PlanPoint[]) {
  const { minX, maxX, minZ, maxZ } = contourBounds(contour)
  const scale = Math.min(
    (WIDTH - 2 * PADDING) / Math.max(0.1, maxX - minX),
    (HEIGHT - 2 * PADDING) / Math.max(0.1, maxZ - minZ),
  )
  return ({ x, z }: PlanPoint): Place => [
    (PADDING + (x - minX) * scale).toFixed(1),
    (PADDING + (z - minZ) * scale).toFixed(1),
  ]
}

/** A measured room has openings of its own, of which the project's plain ones are only some. */
function openingLines({ roomSpec, contour, openings }: ProjectRoom): Line[] {
  if (!roomSpec) return openings.flatMap((opening) => drawnOpening(contour, opening))
  return roomSpec.openings.flatMap(({ wallId, offset, width }) => {
    const [from, to] = [offset, offset + width].map((at) => pointOnWall(roomSpec, wallId, at))
    return from && to ? [[from, to]] : []
  })
}

/** An opening in a wall that has gone is not drawn. */
function drawnOpening(
  contour: readonly PlanPoint[],
  { wallIndex, offset, width }: ProjectOpening,
): Line[] {
  const at = (distance: number) => wallPoint(contour, wallIndex, distance)
  return contour[wallIndex] ? [[at(offset - width / 2), at(offset + width / 2)]] : []
}

const toPoint = ([x, z]: Place) => ({ x: Number(x), z: Number(z) })

/**
 * A number stands to the right of its corner, or to the left where it would cover a hole. One that would cover another
 * number is left out.
 */
function cornerNumbers(corners: readonly Place[], holes: readonly Box[]): string[] {
  const numbers = corners.map((place, index) => {
    const { x, z } = toPoint(place)
    const text = String(index + 1)
    const width = DIGIT.width * text.length
    const [minZ, maxZ] = [z - ASIDE - DIGIT.height, z - ASIDE]
    const from = (minX: number): Box => ({ minX, maxX: minX + width, minZ, maxZ })
    return { text, right: from(x + ASIDE), left: from(x - ASIDE - width) }
  })
  const shown: Box[] = []
  return numbers.flatMap(({ text, right, left }) => {
    const covers = (box: Box) => (other: Box) => boxesOverlap(box, other)
    const isMoved = holes.some(covers(right))
    const box = isMoved ? left : right
    // A number that has moved to the left must not stand where another corner's belongs: it would name that corner.
    const taken = isMoved ? [...holes, ...shown, ...numbers.map((one) => one.right)] : shown
    const last = shown.at(-1)
    const isNear = last && Math.hypot(box.minX - last.minX, box.maxZ - last.maxZ) < BETWEEN_NUMBERS
    if (isNear || taken.some(covers(box))) return []
    shown.push(box)
    return [`<text x="${box.minX.toFixed(1)}" y="${box.maxZ.toFixed(1)}">${text}</text>`]
  })
}

const dimension = (x: number, text: string) =>
  `<text class="dimension" x="${x}" y="${HEIGHT - 16}">${text}</text>`
