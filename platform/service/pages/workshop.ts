// What the workshop cuts a canvas by. The plan shows the shape; these lines hold every size of it to the
// millimetre, so that nobody has to measure the drawing or call the measurer.

import { ROOM_MOUNT_NAMES } from '../../../src/core/estimate-model/index.ts'
import type {
  EstimateRoom,
  RoomMeasurement,
  RoomProduction,
} from '../../../src/core/estimate-model/types.ts'
import {
  circleDiameterMm,
  contourEdges,
  cutoutAnchorDistances,
  cutoutSizeLabel,
  cuttingDiagonals,
  edgeLabel,
  formatLengthInput,
  vertexLabel,
  wallDirectionDeg,
} from '../../../src/core/measurement-plan/index.ts'
import type { ContourVertex, Cutout, Point } from '../../../src/core/measurement-plan/types.ts'

type Row = [title: string, sizes: string]

const NBSP = '\u00A0'
const cm = (mm: number) => formatLengthInput(mm, 'cm')
const listed = (sizes: string[]) => sizes.join(`${NBSP}· `)

/** The seam's wall is named by the letters of the plan. An arc has none to run along. */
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

export function cuttingSizes({ vertices, cutouts = [] }: RoomMeasurement): Row[] {
  return [
    ...contourSizes(vertices),
    ...cutouts.map((cutout, index) => cutoutSizes(vertices, cutout, index)),
  ]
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
    // Whoever took it for the centre would cut half a column off.
    ...walls.map(
      (wall) => `край от ${wall.name}${NBSP}${cm(Math.max(0, wall.distanceMm))}${NBSP}см`,
    ),
  ]
  // Two straight walls fix a place; a round room has none.
  if (walls.length < 2) {
    const [fromA, fromB] = vertices.map((corner) => cm(distanceMm(corner, cutout)))
    facts.push(`центр от A ${fromA}${NBSP}см, от B ${fromB}${NBSP}см`)
  }
  const [wall] = walls
  if (cutout.shape !== 'circle') {
    const chords = vertices.map(({ id, xMm, yMm }) => ({ id, xMm, yMm }))
    const turn = (cutout.rotationDeg ?? 0) - wallDirectionDeg(chords, wall?.edgeIndex ?? 0)
    const degrees = Math.round((((turn % 180) + 180) % 180) * 10) / 10
    // Along a wall or across it is seen on the plan.
    if (degrees % 90 !== 0)
      facts.push(`под углом ${String(degrees).replace('.', ',')}° к ${wall?.name ?? 'хорде AB'}`)
  }
  return [`Вырез ${index + 1}`, facts.filter(Boolean).join(', ')]
}

const distanceMm = (from: Point | undefined, to: Point | undefined) =>
  from && to ? Math.hypot(to.xMm - from.xMm, to.yMm - from.yMm) : 0
