// What those who cut and hang a ceiling know of it, since they have nothing but their sheet. The plan shows the
// shape; these lines hold every size of it to the millimetre, so that nobody has to measure the drawing or call the
// measurer.

import { html } from 'hono/html'
import { findUnsureCorner } from '../../../src/core/contour-measurement/index.ts'
import { OBSTACLE_WARNING } from '../../../src/core/design-commands/canvas.ts'
import { describeChoice } from '../../../src/core/design-commands/index.ts'
import type { PlanLevel } from '../../../src/core/drawn-plan/letters.ts'
import { ROOM_MOUNT_NAMES } from '../../../src/core/estimate-model/index.ts'
import type {
  EstimateRoom,
  RoomMeasurement,
  RoomProduction,
} from '../../../src/core/estimate-model/types.ts'
import {
  circleDiameterMm,
  contourEdges,
  contourOrientation,
  cutoutAnchorDistances,
  cutoutSizeLabel,
  cuttingDiagonals,
  edgeLabel,
  formatLengthInput,
  vertexLabel,
  wallDirectionDeg,
} from '../../../src/core/measurement-plan/index.ts'
import type {
  ContourVertex,
  Cutout,
  CutoutAnchor,
  Point,
} from '../../../src/core/measurement-plan/types.ts'
import { pointAsHole } from '../../../src/core/new-contour/as-holes.ts'
import type { ClientSelection } from '../../../src/core/three-d-project/types.ts'
import { type Markup, NBSP } from './layout.ts'
import { localDate } from './local-date.ts'
import { ON_WALL_MM } from './workshop-canvas.ts'

type Row = [title: string, sizes: string]

const TEXT = {
  unsure: (corner: string) =>
    `Форма определена ненадёжно: до раскроя измерьте ещё одну диагональ к углу ${corner}.`,
}

const cm = (mm: number) => formatLengthInput(mm, 'cm')
const listed = (sizes: string[]) => sizes.join(`${NBSP}· `)

/** The seam's wall is named by the letters of the plan. No seam runs along an arc. */
export function canvasWishes(
  { canvasWidthCm, mount, seamEdgeIndex }: RoomProduction,
  { vertices }: RoomMeasurement,
): string {
  const hasSeam = seamEdgeIndex !== null && !vertices[seamEdgeIndex]?.arc
  return [
    canvasWidthCm !== null && `ширина полотна ${canvasWidthCm}${NBSP}см`,
    mount && `крепление «${ROOM_MOUNT_NAMES[mount]}»`,
    hasSeam && `швы параллельно ${edgeLabel(seamEdgeIndex, vertices.length)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

/** A ceiling of several levels is no single canvas. */
export function ceilingHeights({ measurement, ceilingZones = [] }: EstimateRoom): string {
  const { heightMm } = measurement
  const levels = new Set(ceilingZones.map((zone) => `местами ${cm(zone.heightMm)}${NBSP}см`))
  return [...(heightMm ? [`${cm(heightMm)}${NBSP}см`] : []), ...levels].join(', ')
}

export function cuttingSizes(
  { vertices, cutouts = [] }: RoomMeasurement,
  levels: readonly PlanLevel[] = [],
): Row[] {
  return [
    ...contourSizes(vertices),
    ...levels.map(({ height, boundary }): Row => {
      const corners = boundary.map((corner) => levelCorner(vertices, corner))
      return [`Уровень ${height}`, listed(corners)]
    }),
    ...cutouts.map((cutout, index) => cutoutSizes(vertices, cutout, index)),
  ]
}

/** Whoever confirmed a drawing with a doubtful corner was told of it, but may have measured no further diagonal. */
export function shapeWarnings({
  measurement: { vertices },
  contourSketch: sketch,
  contourMeasurement: typed,
}: EstimateRoom): string[] {
  const cornerId = sketch && typed && findUnsureCorner(vertices, sketch, typed)
  const corner = vertices.findIndex(({ id }) => id === cornerId)
  return corner < 0 ? [] : [TEXT.unsure(vertexLabel(corner))]
}

/** Tells a level's corner by the room's corner or wall that it lies on, or by two walls, as a cut-out. */
function levelCorner(vertices: readonly ContourVertex[], corner: Point): string {
  const away = (lengthMm: number, name: string) => [cm(lengthMm), 'см', 'от', name].join(NBSP)
  const fromVertex = (index: number) =>
    away(distanceMm(vertices[index], corner), vertexLabel(index))
  const own = vertices.findIndex((vertex) => distanceMm(vertex, corner) < ON_WALL_MM)
  if (own >= 0) return `угол${NBSP}${vertexLabel(own)}`
  const walls = cutoutAnchorDistances(vertices, pointAsHole('', corner))
  const wallName = ({ edgeIndex }: CutoutAnchor) => edgeLabel(edgeIndex, vertices.length)
  const [wall] = walls
  if (wall && wall.distanceMm < ON_WALL_MM) {
    const [start, end] = [wall.edgeIndex, (wall.edgeIndex + 1) % vertices.length]
    const isNearEnd = distanceMm(vertices[end], corner) < distanceMm(vertices[start], corner)
    return `на${NBSP}${wallName(wall)}${NBSP}${fromVertex(isNearEnd ? end : start)}`
  }
  // Only a round room has no two walls that cross.
  const distances =
    walls.length < 2
      ? [0, 1].map(fromVertex)
      : walls.map((each) => away(each.distanceMm, wallName(each)))
  return distances.join(' и ')
}

function contourSizes(vertices: readonly ContourVertex[]): Row[] {
  const diameterMm = circleDiameterMm(vertices)
  if (diameterMm !== null) return [['Диаметр, см', cm(diameterMm)]]
  const sides: string[] = []
  const arcs: string[] = []
  for (const { index, from, arc, lengthMm } of contourEdges(vertices)) {
    const name = edgeLabel(index, vertices.length)
    if (!arc) sides.push(`${name}${NBSP}${cm(lengthMm)}`)
    else {
      const way = from.arc?.side === 'out' ? 'наружу' : 'внутрь'
      arcs.push(`${name} ${way}: хорда ${cm(arc.chordMm)}, стрела ${cm(arc.sagittaMm)}`)
    }
  }
  const diagonals = cuttingDiagonals(vertices).map(([a, b]) => {
    const lengthMm = distanceMm(vertices[a], vertices[b])
    // After Z come AA and AB: "BAC" would be two diagonals. No line breaks after this hyphen.
    return `${vertexLabel(a)}\u2011${vertexLabel(b)}${NBSP}${cm(lengthMm)}`
  })
  const rows: Row[] = [
    ['Стороны, см', listed(sides)],
    ['Дуги, см', listed(arcs)],
    ['Диагонали, см', listed(diagonals)],
  ]
  return rows.filter(([, sizes]) => sizes)
}

function cutoutSizes(vertices: readonly ContourVertex[], cutout: Cutout, index: number): Row {
  const walls = cutoutAnchorDistances(vertices, cutout).map((anchor) => ({
    ...anchor,
    name: edgeLabel(anchor.edgeIndex, vertices.length),
  }))
  const facts = [
    cutout.label,
    cutoutSizeLabel(cutout, 'cm'),
    // The edge is named: whoever took it for the centre would cut half a column off.
    ...walls.map(
      (wall) => `край от ${wall.name}${NBSP}${cm(Math.max(0, wall.distanceMm))}${NBSP}см`,
    ),
  ]
  // Two straight walls fix a place; a round room has none.
  if (walls.length < 2) {
    const [fromA, fromB] = vertices.map((corner) => cm(distanceMm(corner, cutout)))
    facts.push(`центр от A ${fromA}${NBSP}см, от B ${fromB}${NBSP}см`)
  }
  if (cutout.shape !== 'circle')
    facts.push(cutoutDirection(vertices, cutout, walls.length > 0 ? walls : [{ edgeIndex: 0 }]))
  return [`Вырез ${index + 1}`, facts.filter(Boolean).join(', ')]
}

/** Which size runs along which wall: on the plan nobody sees 5 cm. */
function cutoutDirection(
  vertices: readonly ContourVertex[],
  { widthMm, heightMm, rotationDeg }: Cutout,
  walls: readonly { edgeIndex: number; name?: string }[],
): string {
  const chords = vertices.map(({ id, xMm, yMm }) => ({ id, xMm, yMm }))
  const sides = [widthMm, heightMm].flatMap((lengthMm, index) =>
    walls.map(({ edgeIndex, name }) => {
      const turn = (rotationDeg ?? 0) + 90 * index - wallDirectionDeg(chords, edgeIndex)
      // From the wall into the room, whichever way round its corners are named.
      const inwards = (((contourOrientation(vertices) * turn) % 180) + 180) % 180
      // No wall is measured straighter than to half a degree.
      const whole = Math.round(inwards)
      const degrees = whole % 90 === 0 ? whole % 180 : Math.round(inwards * 10) / 10
      return { lengthMm, name, degrees }
    }),
  )
  const isSquare = widthMm === heightMm
  const side = (!isSquare && sides.find(({ degrees }) => degrees === 0)) || sides[0]
  if (!side || (isSquare && side.degrees % 90 === 0)) return ''
  const { lengthMm, name, degrees } = side
  const size = isSquare ? '' : `${cm(lengthMm)}${NBSP}см `
  return degrees === 0
    ? `${size}вдоль ${name ?? 'хорды AB'}`
    : `${size}под углом ${String(degrees).replace('.', ',')}° к ${name ?? 'хорде AB'}`
}

const distanceMm = (from: Point | undefined, to: Point | undefined) =>
  from && to ? Math.hypot(to.xMm - from.xMm, to.yMm - from.yMm) : 0

// ---- What was agreed

/**
 * The date stands here because the office may have agreed on another ceiling since. What the canvas goes round is among
 * its cut-outs.
 */
export function clientChoice({
  createdAt,
  variantName,
  design,
  warnings,
}: ClientSelection): Markup {
  const others = warnings.filter(({ what }) => !what.startsWith(OBSTACLE_WARNING))
  return html`<p class="warning">Выбор клиента: ${localDate(createdAt, { dateStyle: 'long', timeStyle: 'short' })} ·
    ${[describeChoice(variantName, design, true), ...others.map(({ reason }) => reason)].join(' ')}</p>`
}

export const measurersNotes = (notes: string): Markup | false =>
  notes.trim() !== '' && html`<p class="notes"><strong>Заметки:</strong> ${notes.trim()}</p>`
