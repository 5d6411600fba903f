// The ceiling levels, openings and obstacles stored with an estimate room. Their form is checked
// before saving and refuses it; their geometry is only judged, and nothing is moved to make it fit.

import { MAX_VERTEX_ID_LENGTH, validateContour } from '../measurement-plan/index.ts'
import { type Checked, type Fields, fieldsOf, isRecordList } from '../unknown-values.ts'
import { buildRoomSpec } from './build.ts'
import {
  cutNote,
  FAULT,
  FEATURE_KINDS,
  type FeatureKind,
  isInteger,
  isNotNegativeInteger,
  isOneOf,
  isText,
  namedLabel,
  numberedLabel,
  OBSTACLE_TYPES,
  OPENING_TYPES,
  readBoundary,
  readLevelHeightMm,
  readObstacleBox,
  readOpeningSize,
  readSillMm,
  takenAtStart,
} from './feature-rules.ts'
import type {
  CeilingZone,
  FeatureOrigin,
  FeaturesVerdict,
  RoomFeatures,
  RoomObstacle,
  RoomOpening,
  ZonePoint,
} from './types.ts'

/**
 * The keys of the three lists match those of FEATURE_KINDS, so a kind can index this object
 * directly. Each limit is itself allowed: 12 levels pass and 13 do not.
 */
export const ROOM_FEATURE_LIMITS = {
  ceilingZones: 12,
  /** Points in the boundary of one level. */
  zonePoints: 16,
  openings: 40,
  obstacles: 40,
} as const

/**
 * The anchors make the whole id match, so a blank or a Cyrillic letter anywhere refuses it.
 */
const FEATURE_ID_PATTERN = /^[A-Za-z0-9_-]{1,40}$/
const FEATURE_ORIGINS: readonly FeatureOrigin[] = ['manual', 'device', 'scan']
const MAX_TURN_DEG = 360

/**
 * The list limits are inserted from ROOM_FEATURE_LIMITS, but the 20 in the vertex id texts and the
 * 360 in the rotation text are written by hand and have to follow MAX_VERTEX_ID_LENGTH and
 * MAX_TURN_DEG.
 */
const TEXT = {
  tooMany: (kind: FeatureKind) =>
    `${FEATURE_KINDS[kind].list}: не больше ${ROOM_FEATURE_LIMITS[kind]} в одном помещении.`,
  notRecords: (kind: FeatureKind) =>
    `${FEATURE_KINDS[kind].list}: каждая запись должна быть объектом.`,
  badId: 'нужен id (латинские буквы, цифры, «-», «_», до 40 символов).',
  longBoundary: `в границе не больше ${ROOM_FEATURE_LIMITS.zonePoints} точек.`,
  badVertexId: 'vertexId — id вершины контура (строка до 20 символов).',
  repeatedPoint: (id: string) => `id точки «${id}» повторяется.`,
  noWall: 'нужна стена (wallId — id её начальной вершины, строка до 20 символов).',
  badFromVertex: 'fromVertexId — id вершины на конце стены (строка до 20 символов).',
  badAttach: 'attach — floor или ceiling.',
  badRotation: 'rotationDeg — число градусов от −360 до 360.',
  badOrigin: `неизвестный источник (origin): ${FEATURE_ORIGINS.join(', ')}.`,
  badConfirmed: 'confirmed должен быть true или false.',
  contourInvalid: 'Контур помещения некорректен — уровни, проёмы и препятствия не проверены.',
}

/** The stored form: known fields only, in a fixed order, since the room's fingerprint covers them. */
export function canonicalRoomFeatures(room: unknown): Checked<RoomFeatures> {
  const lists = fieldsOf(room)
  // All three lists are checked for shape and length before any record is read. A broken obstacles
  // list is therefore reported even when the first level is faulty too.
  const zones = readRecords(lists, 'ceilingZones')
  if (zones.error !== undefined) return zones
  const openings = readRecords(lists, 'openings')
  if (openings.error !== undefined) return openings
  const obstacles = readRecords(lists, 'obstacles')
  if (obstacles.error !== undefined) return obstacles

  // From here records are read one by one, levels first, and the first fault refuses the whole
  // room; no partial result is returned.
  const ceilingZones = canonicalEach('ceilingZones', zones.value, canonicalZone)
  if (ceilingZones.error !== undefined) return ceilingZones
  const canonicalOpenings = canonicalEach('openings', openings.value, canonicalOpening)
  if (canonicalOpenings.error !== undefined) return canonicalOpenings
  const canonicalObstacles = canonicalEach('obstacles', obstacles.value, canonicalObstacle)
  if (canonicalObstacles.error !== undefined) return canonicalObstacles
  return {
    value: {
      ceilingZones: ceilingZones.value,
      openings: canonicalOpenings.value,
      obstacles: canonicalObstacles.value,
    },
  }
}

/** Whether the features still fit the room as it is measured now. */
export function validateRoomFeatures(room: unknown): FeaturesVerdict {
  // A room or measurement that is null yields no vertices and ends as 'unchecked' below instead of
  // throwing.
  const { vertices } = fieldsOf(fieldsOf(room).measurement)
  if (!validateContour(vertices ?? []).ok)
    return { status: 'unchecked', error: TEXT.contourInvalid }
  // The order matters: ?? evaluates buildRoomSpec only when crowdedList found nothing, so an
  // oversized list never reaches the builder.
  const error = crowdedList(fieldsOf(room)) ?? buildRoomSpec(room).error ?? null
  return error === null ? { status: 'ok', error } : { status: 'invalid', error }
}

/** Lists beyond the limits were never saved by us, and building a room of them may take minutes. */
function crowdedList(lists: Fields): string | null {
  // This order decides which list is named when several are too long, and it is the same order as
  // in canonicalRoomFeatures.
  const kinds = ['ceilingZones', 'openings', 'obstacles'] as const
  const crowded = kinds.find((kind) => {
    const list = lists[kind]
    // A value that is not an array is passed over here, since this check is only about size.
    return Array.isArray(list) && list.length > ROOM_FEATURE_LIMITS[kind]
  })
  if (crowded) return TEXT.tooMany(crowded)
  // The number of levels is already known to be within its limit, so this loop stays short, and
  // only the length of each boundary is read.
  const levels = Array.isArray(lists.ceilingZones) ? lists.ceilingZones.map(fieldsOf) : []
  // A level without a usable id is skipped because the message could not name it.
  for (const { id, boundary } of levels)
    if (isText(id) && Array.isArray(boundary) && boundary.length > ROOM_FEATURE_LIMITS.zonePoints)
      return `${namedLabel('ceilingZones', id)}: ${TEXT.longBoundary}`
  return null
}

/**
 * A missing or null list counts as empty. The length is compared before isRecordList looks at the
 * records, so an overlong list is refused by its size alone.
 */
function readRecords(lists: Fields, kind: FeatureKind): Checked<Fields[]> {
  const list = lists[kind] ?? []
  if (!Array.isArray(list)) return { error: FAULT.notAList(kind) }
  if (list.length > ROOM_FEATURE_LIMITS[kind]) return { error: TEXT.tooMany(kind) }
  return isRecordList(list) ? { value: list } : { error: TEXT.notRecords(kind) }
}

/**
 * The stricter counterpart of readEach: ids have to match FEATURE_ID_PATTERN, and the reader is
 * not shown the features accepted so far. The order of the records is kept.
 */
function canonicalEach<Feature>(
  kind: FeatureKind,
  items: readonly Fields[],
  read: (item: Fields, id: string, label: string) => Checked<Feature>,
): Checked<Feature[]> {
  const takenIds = takenAtStart(kind)
  const features: Feature[] = []
  for (const [index, item] of items.entries()) {
    const numbered = numberedLabel(kind, index)
    const { id } = item
    if (!isFeatureId(id)) return { error: `${numbered}: ${TEXT.badId}` }
    // The number is added to the id because two records share that id, and the id alone would not
    // tell which one to correct. The second of two doors reads as «Проём №2 «o»».
    if (takenIds.has(id)) return { error: FAULT.repeatedId(`${numbered} «${id}»`) }
    takenIds.add(id)
    const feature = read(item, id, namedLabel(kind, id))
    if (feature.error !== undefined) return feature
    features.push(feature.value)
  }
  return { value: features }
}

/**
 * Height, boundary and metadata are checked in that order, and the first fault is returned as it
 * is, already carrying the level's label.
 */
function canonicalZone(item: Fields, id: string, label: string): Checked<CeilingZone> {
  const heightMm = readLevelHeightMm(item, label)
  if (heightMm.error !== undefined) return heightMm
  const boundary = canonicalBoundary(item, label)
  if (boundary.error !== undefined) return boundary
  const meta = featureMeta(item, label)
  if (meta.error !== undefined) return meta
  return { value: { id, heightMm: heightMm.value, boundary: boundary.value, ...meta.value } }
}

function canonicalBoundary(item: Fields, label: string): Checked<ZonePoint[]> {
  const stored = readBoundary(item, label)
  if (stored.error !== undefined) return stored
  // Checked before the loop, so the points of an overlong boundary are not read.
  if (stored.value.length > ROOM_FEATURE_LIMITS.zonePoints)
    return { error: `${label}: ${TEXT.longBoundary}` }
  // Belongs to this one boundary, so two levels may use the same point ids.
  const takenIds = new Set<string>()
  const boundary: ZonePoint[] = []
  for (const point of stored.value) {
    const { vertexId, id, xMm, yMm } = fieldsOf(point)
    // A vertexId takes precedence: any id or coordinates beside it are dropped. A null one counts
    // as absent, and the point is then read as free coordinates.
    if (vertexId !== undefined && vertexId !== null) {
      if (!isVertexRef(vertexId)) return { error: `${label}: ${TEXT.badVertexId}` }
      // References are not entered in takenIds, so naming the same vertex twice is not refused at
      // this stage.
      boundary.push({ vertexId })
      continue
    }
    // Entries that are not objects, such as null or 1, have none of these fields and so end here
    // with the same message.
    if (!isInteger(xMm) || !isInteger(yMm) || !isFeatureId(id))
      return { error: FAULT.badBoundaryPoint(label) }
    if (takenIds.has(id)) return { error: `${label}: ${TEXT.repeatedPoint(id)}` }
    takenIds.add(id)
    boundary.push({ id, xMm, yMm })
  }
  return { value: boundary }
}

/**
 * The checks run as type, wall, size, place, sill, metadata, and only the first fault is reported.
 * A note cannot refuse the save: one that is not text or is blank is left out.
 */
function canonicalOpening(item: Fields, id: string, label: string): Checked<RoomOpening> {
  const { type, wallId, note } = item
  if (!isOneOf(OPENING_TYPES, type)) return { error: FAULT.badType(label, OPENING_TYPES) }
  if (!isVertexRef(wallId)) return { error: `${label}: ${TEXT.noWall}` }
  const size = readOpeningSize(item, label)
  if (size.error !== undefined) return size
  const place = openingPlace(item, label)
  if (place.error !== undefined) return place
  const sillMm = readSillMm(item, label)
  if (sillMm.error !== undefined) return sillMm
  const meta = featureMeta(item, label)
  if (meta.error !== undefined) return meta
  // Trimmed again after the cut, or the next save would shorten it and change the fingerprint.
  const kept = typeof note === 'string' ? cutNote(note.trim()).trim() : ''
  return {
    value: {
      id,
      type,
      wallId,
      ...place.value,
      ...size.value,
      sillMm: sillMm.value,
      ...meta.value,
      ...(kept !== '' && { note: kept }),
    },
  }
}

function openingPlace(
  { centered, offsetMm, fromVertexId }: Fields,
  label: string,
): Checked<Pick<RoomOpening, 'centered' | 'fromVertexId' | 'offsetMm'>> {
  // Only a literal true centres the opening, and it wins over the rest: { centered: true,
  // offsetMm: 0 } is stored as centered alone, and even a bad offset beside it is not looked at.
  if (centered === true) return { value: { centered } }
  if (!isNotNegativeInteger(offsetMm)) return { error: FAULT.badOffset(label) }
  // Without a named vertex the offset is stored alone, and no fromVertexId key is written for it.
  if (fromVertexId === undefined || fromVertexId === null) return { value: { offsetMm } }
  if (!isVertexRef(fromVertexId)) return { error: `${label}: ${TEXT.badFromVertex}` }
  return { value: { fromVertexId, offsetMm } }
}

/**
 * A missing or null attach becomes 'floor' and a missing or null rotation becomes 0, so both keys
 * are present in each stored obstacle.
 */
function canonicalObstacle(item: Fields, id: string, label: string): Checked<RoomObstacle> {
  const { type } = item
  if (!isOneOf(OBSTACLE_TYPES, type)) return { error: FAULT.badType(label, OBSTACLE_TYPES) }
  const box = readObstacleBox(item, label)
  if (box.error !== undefined) return box
  const attach = item.attach ?? 'floor'
  if (attach !== 'floor' && attach !== 'ceiling') return { error: `${label}: ${TEXT.badAttach}` }
  const rotationDeg = item.rotationDeg ?? 0
  // Written as a negated <= so that NaN is refused too: Math.abs(NaN) <= 360 is false, whereas a
  // plain > test would let it through. Fractions and both ends, −360 and 360, are accepted.
  if (typeof rotationDeg !== 'number' || !(Math.abs(rotationDeg) <= MAX_TURN_DEG))
    return { error: `${label}: ${TEXT.badRotation}` }
  const meta = featureMeta(item, label)
  if (meta.error !== undefined) return meta
  return { value: { id, type, attach, ...box.value, rotationDeg, ...meta.value } }
}

/** What a scan found counts only after a person has looked at it. */
function featureMeta(
  item: Fields,
  label: string,
): Checked<{ origin: FeatureOrigin; confirmed: boolean }> {
  const origin = item.origin ?? 'manual'
  if (!isOneOf(FEATURE_ORIGINS, origin)) return { error: `${label}: ${TEXT.badOrigin}` }
  // The default applies to undefined only, so an explicit null goes on to the type test and is
  // refused. With no flag, origin 'scan' gives false, while 'manual' and 'device' give true.
  const { confirmed = origin !== 'scan' } = item
  if (typeof confirmed !== 'boolean') return { error: `${label}: ${TEXT.badConfirmed}` }
  return { value: { origin, confirmed } }
}

function isFeatureId(id: unknown): id is string {
  return typeof id === 'string' && FEATURE_ID_PATTERN.test(id)
}

/** Ids are compared exactly, so nothing is trimmed; whether such a vertex exists is a question of geometry. */
function isVertexRef(id: unknown): id is string {
  // The length is counted in UTF-16 units, and an id made of blanks passes.
  return typeof id === 'string' && id.length >= 1 && id.length <= MAX_VERTEX_ID_LENGTH
}
