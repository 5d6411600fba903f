// Questions about the project's photos that several of these files ask. They read the state and change
// nothing.

import { referencePointPool } from '../../../core/camera-solve/index.ts'
import type { PoolPoint } from '../../../core/camera-solve/types.ts'
import { planForAnalysis } from '../../../core/furniture-plan/index.ts'
import {
  type PhotoAlignment,
  type ReferencePhoto,
  roomHeight,
} from '../../../core/three-d-project/index.ts'
import { fieldsOf, listOf } from '../../../core/unknown-values.ts'
import { projectRoom } from '../facts.ts'
import { state } from '../state.ts'

const TEXT = {
  frame: 'Кадр съёмки',
  overview: (from: string) => `Кадр съёмки: общий вид из ${from}`,
  overviewTo: (from: string, to: string) => `Кадр съёмки: общий вид из ${from} на ${to}`,
  wall: (from: string, to: string) => `Кадр съёмки: стена ${from}–${to}`,
  named: (label: string) => `Кадр съёмки: ${label}`,
  placed: (label: string, wall: string | number, offset: number) =>
    `${label} · стена ${wall} · отступ ${offset.toFixed(2)} м`,
}

export const chosenPhoto = (): ReferencePhoto | null =>
  state.stored.referencePhotos.find(({ filename }) => filename === state.screen.photo) ?? null

/** The camera that was found for the photo. */
export const alignmentOf = (filename: string | null): PhotoAlignment | null =>
  state.design.photoAlignments.find(({ sourceFilename }) => sourceFilename === filename) ?? null

/** What an AI picture must leave as this photo has it. */
export const regionsOf = (filename: string | null) =>
  state.design.protectionMasks.find(({ sourceFilename }) => sourceFilename === filename)?.regions ??
  []

export function analysisPlan() {
  const { contour, openings } = state.design
  const { roomSpec } = state.stored
  return planForAnalysis({ contour, height: roomHeight(projectRoom()), roomSpec, openings })
}

type PoolSource = readonly unknown[]

let pool: { source: PoolSource; points: readonly PoolPoint[] } | null = null

/** The room's corners that can be found on a photo; each frame of the matching layer asks for them. */
export function referencePool(): readonly PoolPoint[] {
  const { contour, height, openings } = state.design
  const { roomSpec } = state.stored
  const source = [contour, height, openings, roomSpec]
  if (!pool || source.some((member, index) => member !== pool?.source[index])) {
    const room = { contour, height: roomHeight(projectRoom()), openings, roomSpec }
    const points = referencePointPool(room)
    pool = { source, points: (roomSpec ? points.filter(isMeasuredCorner) : points).map(toldApart) }
  }
  return pool.points
}

/** The points of an arc are no corners that anybody could see. */
const isMeasuredCorner = ({ id, vertexId }: PoolPoint) =>
  vertexId !== undefined || id.startsWith('opening-')

/** Two windows have the same words for their corners: then the wall tells them apart. */
function toldApart(point: PoolPoint, _index: number, points: readonly PoolPoint[]): PoolPoint {
  const isAlone = points.filter(({ label }) => label === point.label).length === 1
  const opening = state.design.openings.find(({ id }) => point.id.startsWith(`opening-${id}-`))
  if (isAlone || !opening) return point
  const measured = state.stored.roomSpec?.openings.find(({ id }) => id === opening.sourceId)
  const wall = measured?.wallLabel ?? opening.wallIndex + 1
  return { ...point, label: TEXT.placed(point.label, wall, opening.offset) }
}

/** The letters of the measured corners with these ids; unknown ones are left out. */
export function cornerLabels(vertexIds: unknown): string[] {
  const vertices = state.stored.roomSpec?.vertices ?? []
  return listOf(vertexIds)
    .map((id) => vertices.find((vertex) => vertex.id === id)?.label)
    .filter((label) => !!label) as string[]
}

/** Of a photo from a walk through the room; an empty text for any other. */
export function captureCaption({ capture }: ReferencePhoto): string {
  if (!capture) return ''
  const { standAtVertexId, aimAtVertexId, wallVertexIds } = fieldsOf(capture.target)
  const [stand] = cornerLabels([standAtVertexId])
  const [aim] = cornerLabels([aimAtVertexId])
  if (capture.waypointType === 'OVERVIEW' && stand)
    return aim ? TEXT.overviewTo(stand, aim) : TEXT.overview(stand)
  const wall = cornerLabels(wallVertexIds)
  const [first, last] = [wall[0], wall.at(-1)]
  if (wall.length >= 2 && first && last) return TEXT.wall(first, last)
  return typeof capture.label === 'string' && capture.label ? TEXT.named(capture.label) : TEXT.frame
}
