// The whole design of a project, read at once: a record that can't be used leaves the open project as
// it was, instead of half of another one.

import { FINISHES } from '../design-commands/tables.ts'
import { toHundredth } from '../numbers.ts'
import { PHOTO_LIMITS } from '../photo-limits.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { normaliseInterior } from '../three-d-room/finishes.ts'
import type { OpeningCovering } from '../three-d-room/types.ts'
import { type Checked, cutText, fieldsOf, listOf } from '../unknown-values.ts'
import { withOwnIds } from './own-ids.ts'
import type { PhotoAlignment, ProjectDesign, ProtectionMask } from './types.ts'
import {
  clamp,
  type NewId,
  normaliseClientObstacle,
  normaliseCurtainNiche,
  normaliseFixturePositions,
  normaliseLightLine,
  normaliseOpening,
  SPOT_CHOICES,
} from './values.ts'

export const PROJECT_LIMITS = {
  nameLength: 100,
  obstacles: 20,
  openings: 12,
  lightLines: 12,
  photos: PHOTO_LIMITS.inRoom,
  /** The most regions of one photo that a picture by AI must leave as they are. */
  photoRegions: 6,
}

const MIN_CORNERS = 3

const TEXT = {
  newName: 'Новый замер',
  noContour: 'Проект повреждён: в нём нет контура комнаты.',
}

/** A rectangle around the plan's middle, though not to the millimetre: contours are stored in whole centimetres. */
export function rectangleContour(width: number, length: number): PlanPoint[] {
  const [left, right] = endsOf(width)
  const [far, near] = endsOf(length)
  return [
    { x: left, z: far },
    { x: right, z: far },
    { x: right, z: near },
    { x: left, z: near },
  ]
}

function endsOf(size: number): [number, number] {
  const start = toHundredth(-size / 2)
  return [start, toHundredth(start + size)]
}

export const newProjectDesign = (): ProjectDesign => ({
  name: TEXT.newName,
  fixtureId: null,
  contour: rectangleContour(5, 4),
  height: 2.7,
  material: 'matte',
  interior: { wall: 'white', floor: 'oak' },
  spots: 6,
  fixturePositions: [],
  led: false,
  lightLines: [],
  profileStyle: 'shadow',
  curtainNiche: null,
  openingCoverings: [],
  openings: [],
  obstacles: [],
  photoAlignments: [],
  protectionMasks: [],
})

/** Openings that came from a measured room keep the name of the measured one. */
const sourceOf = (value: unknown) => {
  const { sourceId } = fieldsOf(value)
  return typeof sourceId === 'string' ? { sourceId } : {}
}

export function readProjectDesign(value: unknown, newId: NewId): Checked<ProjectDesign> {
  const project = withOwnIds(fieldsOf(value))
  const contour = listOf(project.contour).map((point) => {
    const { x, z } = fieldsOf(point)
    return { x: Number(x), z: Number(z) }
  })
  if (
    contour.length < MIN_CORNERS ||
    !contour.every(({ x, z }) => Number.isFinite(x) && Number.isFinite(z))
  )
    return { error: TEXT.noContour }
  const name = typeof project.name === 'string' ? project.name.trim() : ''
  return {
    value: {
      name: cutText(name, PROJECT_LIMITS.nameLength) || TEXT.newName,
      fixtureId: typeof project.fixtureId === 'string' ? project.fixtureId || null : null,
      contour,
      height: clamp(project.height, 1.5, 6, 2.7),
      material: FINISHES.find((finish) => finish === project.material) ?? 'matte',
      interior: normaliseInterior(project.interior),
      spots: SPOT_CHOICES.find((count) => count === Number(project.spots)) ?? 0,
      fixturePositions: normaliseFixturePositions(project.fixturePositions),
      led: Boolean(project.led),
      lightLines: listOf(project.lightLines).map((line) => normaliseLightLine(line, newId)),
      profileStyle: project.profileStyle === 'standard' ? 'standard' : 'shadow',
      curtainNiche: normaliseCurtainNiche(project.curtainNiche, contour),
      openingCoverings: listOf(project.openingCoverings) as OpeningCovering[],
      openings: listOf(project.openings).map((opening) => ({
        ...normaliseOpening(opening, contour, newId),
        ...sourceOf(opening),
      })),
      obstacles: listOf(project.obstacles).map((item) => normaliseClientObstacle(item, newId)),
      photoAlignments: listOf(project.photoAlignments) as PhotoAlignment[],
      protectionMasks: listOf(project.protectionMasks) as ProtectionMask[],
    },
  }
}

/** Centimetres are enough for a contour drawn by hand; a measured one is the service's anyway. */
export const sentContour = (contour: readonly PlanPoint[]): PlanPoint[] =>
  contour.map(({ x, z }) => ({ x: toHundredth(x), z: toHundredth(z) }))

/** Two designs with the same text have the same canvas and light: a picture made for the one suits the other. */
export const ceilingText = ({ material, fixtureId, spots, led, lightLines }: ProjectDesign) =>
  JSON.stringify([
    ...[material, fixtureId, spots, led],
    ...lightLines.map(({ x, z, length, angle }) => [x, z, length, angle]),
  ])
