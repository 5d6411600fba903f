// Reads the members of a project, whatever somebody typed, stored or sent: each wrong value is limited
// or replaced, never a reason to lose the rest.

import { isFurnitureType, type ProjectItem, WORKTOP_COLOR } from '../furniture-shapes/index.ts'
import { toHundredth } from '../numbers.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import type { ProjectOpening } from '../three-d-room/types.ts'
import {
  fieldsOf,
  isColor,
  isObject,
  isPlainRecord,
  isRecordList,
  listOf,
} from '../unknown-values.ts'
import { isOwnId } from './own-ids.ts'
import { templateFor } from './templates.ts'
import type { CurtainNiche, PhotoAnalysis, ProjectLightLine } from './types.ts'

/** Makes random UUIDs: this folder has no source of chance. */
export type NewId = () => string

/** How many recessed lamps a project may ask for; 0 is a ceiling without any. */
export const SPOT_CHOICES: readonly number[] = [0, 4, 6, 8, 10]
export const SHORTEST_LIGHT_LINE_M = 0.3

/** An emptied field counts as 0; a text that is no number takes the fallback. */
export function clamp(value: unknown, min: number, max: number, fallback: number): number {
  const number = Number(value)
  return Number.isFinite(number) ? Math.min(max, Math.max(min, number)) : fallback
}

/** From −180 up to 180. */
export function normaliseDegrees(value: unknown): number {
  const degrees = Number(value)
  if (!Number.isFinite(degrees)) return 0
  return toHundredth(((((degrees + 180) % 360) + 360) % 360) - 180)
}

const readId = (value: unknown, newId: NewId) => (isOwnId(value) ? value.toLowerCase() : newId())

const readColor = (value: unknown, fallback: string) =>
  isColor(value) ? value.toLowerCase() : fallback

export function normaliseClientObstacle(value: unknown, newId: NewId): ProjectItem {
  const item = fieldsOf(value)
  const type = isFurnitureType(item.type) ? item.type : 'box'
  const template = templateFor(type)
  return {
    id: readId(item.id, newId),
    type,
    x: clamp(item.x, -20, 20, 0),
    z: clamp(item.z, -20, 20, 0),
    width: clamp(item.width, 0.2, 10, template.width),
    depth: clamp(item.depth, 0.2, 10, template.depth),
    height: clamp(item.height, 0.2, 6, template.height),
    rotationY: normaliseDegrees(item.rotationY),
    elevation: clamp(item.elevation, 0, 6, template.elevation),
    topColor: readColor(item.topColor, WORKTOP_COLOR),
    color: readColor(item.color, template.color),
    templateId: typeof item.templateId === 'string' ? item.templateId : null,
  }
}

const readWall = (value: unknown, { length }: readonly PlanPoint[]) =>
  Math.floor(clamp(value, 0, Math.max(0, length - 1), 0) + 0.5)

/** The opening's wall becomes one of this contour's. */
export function normaliseOpening(
  value: unknown,
  contour: readonly PlanPoint[],
  newId: NewId,
): ProjectOpening {
  const item = fieldsOf(value)
  const type = item.type === 'door' ? 'door' : 'window'
  const [width, height, sill] = type === 'door' ? [0.9, 2.1, 0] : [1.2, 1.2, 0.9]
  return {
    id: readId(item.id, newId),
    type,
    wallIndex: readWall(item.wallIndex, contour),
    offset: clamp(item.offset, 0, 30, 1.2),
    width: clamp(item.width, 0.3, 8, width),
    height: clamp(item.height, 0.3, 5, height),
    sill: clamp(item.sill, 0, 5, sill),
  }
}

export function normaliseLightLine(value: unknown, newId: NewId): ProjectLightLine {
  const line = fieldsOf(value)
  return {
    id: readId(line.id, newId),
    x: clamp(line.x, -20, 20, 0),
    z: clamp(line.z, -20, 20, 0),
    length: clamp(line.length, SHORTEST_LIGHT_LINE_M, 12, 1.5),
    angle: normaliseDegrees(line.angle),
  }
}

export function normaliseCurtainNiche(
  value: unknown,
  contour: readonly PlanPoint[],
): CurtainNiche | null {
  if (!isObject(value)) return null
  return {
    wallIndex: readWall(value.wallIndex, contour),
    depth: clamp(value.depth, 0.05, 0.8, 0.15),
    drop: clamp(value.drop, 0.02, 0.5, 0.08),
  }
}

export const normaliseFixturePositions = (value: unknown): PlanPoint[] =>
  listOf(value)
    .slice(0, Math.max(...SPOT_CHOICES))
    .map(fieldsOf)
    .map(({ x, z }) => ({ x: Number(x ?? Number.NaN), z: Number(z ?? Number.NaN) }))
    .filter(({ x, z }) => Number.isFinite(x) && Number.isFinite(z))
    .map(({ x, z }) => ({ x: toHundredth(x), z: toHundredth(z) }))

/** Undefined for an analysis that nobody could draw: the photos can be analysed anew. */
export function readPhotoAnalysis(value: unknown): PhotoAnalysis | undefined {
  if (!isPlainRecord(value)) return undefined
  const { furniture = [], items = [], walls = [] } = value
  const isWhole =
    [furniture, items, walls].every(isRecordList) &&
    listOf(walls).every((entry) =>
      ['wall', 'text'].every((name) => typeof fieldsOf(entry)[name] === 'string'),
    )
  return isWhole ? ({ ...value, furniture } as unknown as PhotoAnalysis) : undefined
}
