// What a stored ceiling level, opening or obstacle may hold, and how its faults are worded. The form
// check before saving and the check against the room's geometry share these rules.

import { HEIGHT_LIMITS_MM } from '../measurement-plan/index.ts'
import { type Checked, cutText, type Fields, fieldsOf } from '../unknown-values.ts'
import type { ObstacleType, OpeningType } from './types.ts'

/**
 * The badType message prints this list in the order given here, so reordering it changes a text
 * that tests compare whole.
 */
export const OPENING_TYPES: readonly OpeningType[] = [
  'door',
  'window',
  'glass_door',
  'glass_door_balcony',
]
export const OBSTACLE_TYPES: readonly ObstacleType[] = ['box', 'column', 'wardrobe']
/**
 * Three points are the fewest that can enclose an area. Only the count is tested against this, so
 * three identical points still pass.
 */
const MIN_BOUNDARY_POINTS = 3
const MAX_NOTE_LENGTH = 200

/** How messages name the records of each stored list. */
export const FEATURE_KINDS = {
  ceilingZones: { list: 'Уровни потолка', one: 'Уровень потолка' },
  openings: { list: 'Проёмы', one: 'Проём' },
  obstacles: { list: 'Препятствия', one: 'Препятствие' },
} as const
export type FeatureKind = keyof typeof FEATURE_KINDS

/**
 * Each entry is a whole sentence built from a kind or a finished label, and is exported so that
 * both checks word the same fault identically.
 */
export const FAULT = {
  notAList: (kind: FeatureKind) => `${FEATURE_KINDS[kind].list} должны быть списком.`,
  repeatedId: (label: string) => `${label}: id повторяется.`,
  badType: (label: string, types: readonly string[]) =>
    `${label}: неизвестный тип (${types.join(', ')}).`,
  badOffset: (label: string) =>
    `${label}: отступ (offsetMm) — неотрицательное целое число миллиметров, либо centered: true.`,
  badBoundaryPoint: (label: string) =>
    `${label}: точка границы — либо { vertexId }, либо { id, xMm, yMm } в целых миллиметрах.`,
}

/**
 * Fragments that complete "label: …", so the caller supplies the label, the colon and the space.
 */
const TEXT = {
  noId: 'нет id.',
  levelHeight: 'высота должна быть от 1,5 до 6 м (целые миллиметры).',
  shortBoundary: `граница должна содержать минимум ${MIN_BOUNDARY_POINTS} точки.`,
  width: 'ширина должна быть положительным целым числом миллиметров.',
  height: 'высота должна быть положительным целым числом миллиметров.',
  noSill: 'для окна нужна высота подоконника (sillMm).',
  sill: 'высота низа проёма (sillMm) — неотрицательное целое число миллиметров.',
  centre: 'целое число миллиметров (центр препятствия на плане).',
  size: 'положительное целое число миллиметров.',
}

/**
 * Names a record by position when its id cannot be used yet; the index counts from zero, so index
 * 0 reads as №1.
 */
export function numberedLabel(kind: FeatureKind, index: number): string {
  return `${FEATURE_KINDS[kind].one} №${index + 1}`
}

export function namedLabel(kind: FeatureKind, id: string): string {
  return `${FEATURE_KINDS[kind].one} «${id}»`
}

/**
 * Only the empty string is refused: nothing is trimmed, so a single space counts as text.
 */
export function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}

/**
 * Number.isInteger converts nothing, so '5', NaN and Infinity fail, while 5.0 passes because it is
 * the same number as 5.
 */
export function isInteger(value: unknown): value is number {
  return Number.isInteger(value)
}

export function isPositiveInteger(value: unknown): value is number {
  return isInteger(value) && value > 0
}

export function isNotNegativeInteger(value: unknown): value is number {
  return isInteger(value) && value >= 0
}

/**
 * Compares by value instead of looking up a key, so an inherited property name such as
 * 'constructor' is not taken for a known type.
 */
export function isOneOf<Known extends string>(
  known: readonly Known[],
  value: unknown,
): value is Known {
  return known.some((one) => one === value)
}

/**
 * Both limits are themselves allowed. The message spells out its range as plain text, so it has to
 * be changed together with HEIGHT_LIMITS_MM.
 */
export function readLevelHeightMm({ heightMm }: Fields, label: string): Checked<number> {
  const { min, max } = HEIGHT_LIMITS_MM
  const fits = isInteger(heightMm) && heightMm >= min && heightMm <= max
  return fits ? { value: heightMm } : { error: `${label}: ${TEXT.levelHeight}` }
}

/**
 * Only the number of points is settled here. The points stay unknown, and whoever takes the result
 * has to check each one.
 */
export function readBoundary({ boundary }: Fields, label: string): Checked<unknown[]> {
  if (Array.isArray(boundary) && boundary.length >= MIN_BOUNDARY_POINTS) return { value: boundary }
  return { error: `${label}: ${TEXT.shortBoundary}` }
}

/**
 * Width is tested before height, so a record with both wrong reports the width alone.
 */
export function readOpeningSize(
  { widthMm, heightMm }: Fields,
  label: string,
): Checked<{ widthMm: number; heightMm: number }> {
  if (!isPositiveInteger(widthMm)) return { error: `${label}: ${TEXT.width}` }
  if (!isPositiveInteger(heightMm)) return { error: `${label}: ${TEXT.height}` }
  return { value: { widthMm, heightMm } }
}

/** Only a window has to name its sill: everything else stands on the floor. */
export function readSillMm({ type, sillMm }: Fields, label: string): Checked<number> {
  // A null sill is treated like a missing one. A door without it gets 0, a window without it is an
  // error, and a window with an explicit 0 is accepted.
  if (sillMm === undefined || sillMm === null)
    return type === 'window' ? { error: `${label}: ${TEXT.noSill}` } : { value: 0 }
  return isNotNegativeInteger(sillMm) ? { value: sillMm } : { error: `${label}: ${TEXT.sill}` }
}

export interface ObstacleBox {
  xMm: number
  yMm: number
  widthMm: number
  depthMm: number
  heightMm: number
}

/**
 * The position may be zero or negative, but each size has to be at least 1. The first bad field in
 * the order below is the one named: depth 0 with height 0 reports depthMm.
 */
export function readObstacleBox(item: Fields, label: string): Checked<ObstacleBox> {
  const { xMm, yMm, widthMm, depthMm, heightMm } = item
  const bad = (key: keyof ObstacleBox, text: string) => ({ error: `${label}: ${key} — ${text}` })
  if (!isInteger(xMm)) return bad('xMm', TEXT.centre)
  if (!isInteger(yMm)) return bad('yMm', TEXT.centre)
  if (!isPositiveInteger(widthMm)) return bad('widthMm', TEXT.size)
  if (!isPositiveInteger(depthMm)) return bad('depthMm', TEXT.size)
  if (!isPositiveInteger(heightMm)) return bad('heightMm', TEXT.size)
  return { value: { xMm, yMm, widthMm, depthMm, heightMm } }
}

/** The list as the room's geometry is built from it: looser than the stored form. */
export function readEach<Feature>(
  stored: unknown,
  kind: FeatureKind,
  read: (item: Fields, id: string, label: string, accepted: readonly Feature[]) => Checked<Feature>,
): Checked<Feature[]> {
  const items = stored ?? []
  if (!Array.isArray(items)) return { error: FAULT.notAList(kind) }
  // May already hold an id before the first record is read, so even a lone record can count as
  // repeated.
  const takenIds = takenAtStart(kind)
  const features: Feature[] = []
  for (const [index, value] of items.entries()) {
    const item = fieldsOf(value)
    // This has to come before the label, which quotes the id; until then the record can only be
    // named by its number.
    if (!isText(item.id)) return { error: `${numberedLabel(kind, index)}: ${TEXT.noId}` }
    const label = namedLabel(kind, item.id)
    if (takenIds.has(item.id)) return { error: FAULT.repeatedId(label) }
    takenIds.add(item.id)
    // The same array is passed each time and grows between calls, so the reader sees the features
    // accepted before this one and should not alter it.
    const feature = read(item, item.id, label, features)
    // The first fault ends the whole list, and the features already read are dropped.
    if (feature.error !== undefined) return feature
    features.push(feature.value)
  }
  return { value: features }
}

/** The base ceiling owns its id among the levels. */
export function takenAtStart(kind: FeatureKind): Set<string> {
  // A new set is made on each call, because callers add ids to it while reading; a shared one
  // would carry ids over from one room to the next.
  return new Set(kind === 'ceilingZones' ? ['base'] : [])
}

/**
 * Any string is passed on as it is, known origin or not; a missing or non-text origin becomes
 * 'manual'.
 */
export function originOf({ origin }: Fields): string {
  return typeof origin === 'string' ? origin : 'manual'
}

/**
 * Only a literal false counts as unconfirmed, so a missing or null flag reads as confirmed.
 */
export function isConfirmed({ confirmed }: Fields): boolean {
  return confirmed !== false
}

export function cutNote(note: string): string {
  return cutText(note, MAX_NOTE_LENGTH)
}
