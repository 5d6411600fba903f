// The one door for ceiling designs. Client and service run it on the same input and must come to the
// same record, member for member, or to the same sentence.

import type { CatalogModel, Point3 } from '../catalog-model/types.ts'
import { toMillimetre } from '../numbers.ts'
import {
  type PlacementBox,
  placementBox,
  placementFitsRoom,
  rotatedRectanglesOverlap,
} from '../room-geometry.ts'
import { type Checked, fieldsOf, isColor, isNumber, isPlainRecord } from '../unknown-values.ts'
import { itemFits, layoutItems } from './layout.ts'
import { LIGHT_SCHEMES } from './light-schemes.ts'
import { itemsForNewDesign } from './new-lamps.ts'
import {
  DESIGN_VERSION,
  FINISHES,
  isInRange,
  LIMITS,
  type Range,
  SCHEMES,
  SPOT_COUNTS,
  USUAL_DROP_M,
  USUAL_SPOTS,
} from './tables.ts'
import type {
  CatalogPlacement,
  CeilingDesign,
  Finish,
  Fixture,
  RoomPlacementContext,
  Scheme,
} from './types.ts'

/**
 * The sentence for too many placements has this number written out, so the two must change
 * together.
 */
const MAX_PLACEMENTS = 30
/**
 * Latin letters, digits, _ and -, 1 to 60 of them. The anchors make the whole id count, not just a
 * part of it.
 */
const ID = /^[A-Za-z0-9_-]{1,60}$/
/**
 * Used for heights only: a model standing exactly on another must not clash with it through a
 * rounding error.
 */
const TOUCHING_M = 1e-6

/**
 * Rounds because a product such as 0.29 * 100 comes out as 28.999999999999996.
 */
const cm = (metres: number) => Math.round(metres * 100)

/**
 * Limits taken from LIMITS and SPOT_COUNTS follow the tables by themselves; those for brightness,
 * placements and scale are plain text and have to be kept in step by hand. The tests compare parts
 * of these sentences.
 */
const TEXT = {
  format: 'Дизайн потолка: неверный формат.',
  edge: 'Дизайн потолка: неизвестное примыкание.',
  finish: 'Дизайн потолка: неизвестная поверхность полотна.',
  covering: 'Оформление окна: выберите без штор или рулонные полосатые.',
  color: 'Дизайн потолка: оттенок задаётся как #rrggbb.',
  drop: `Дизайн потолка: опуск — от ${cm(LIMITS.drop.min)} до ${cm(LIMITS.drop.max)} см.`,
  scheme: 'Дизайн потолка: неизвестная схема света.',
  spotCount: `Дизайн потолка: число светильников — одно из ${SPOT_COUNTS.join(', ')}.`,
  brightness: 'Дизайн потолка: яркость — от 0 до 150 %.',
  temperature: `Дизайн потолка: температура света — от ${LIMITS.temperature.min} до ${LIMITS.temperature.max} К.`,
  day: 'Дизайн потолка: «день / вечер» — да или нет.',
  items: 'Дизайн потолка: светильники должны быть списком.',
  noRoomForScheme: 'Схема света не помещается в комнате.',
  otherItems: 'Дизайн потолка: состав светильников не соответствует схеме света.',
  noItem: (name: string) => `Дизайн потолка: нет светильника «${name}».`,
  itemPlace: (name: string) => `Дизайн потолка: у «${name}» неверные координаты.`,
  itemDoesNotFit: (name: string) =>
    `«${name}» не помещается: он должен быть внутри комнаты, не ближе ${cm(LIMITS.wallClearance)} см к стене, ${cm(LIMITS.stepClearance)} см к переходу уровней и ${cm(LIMITS.obstacleClearance)} см к коробу или шкафу до потолка.`,
  placements: 'Предметы: допускается до 30 размещений.',
  placementId: 'Предмет: нужен уникальный постоянный id.',
  noModel: 'Предмет: версия модели отсутствует в этой версии проекта.',
  placementPlace: 'Предмет: проверьте положение, поворот и масштаб (0,1–10, без зеркальности).',
  placementDoesNotFit: ({ name, mount }: CatalogModel) =>
    `«${name}» не помещается: проверьте контур, высоту, крепление, стены, проёмы и конструкции.${
      mount.type === 'wall' ? ' Настенные модели крепятся только к прямым стенам.' : ''
    }`,
  placementsClash: 'Предметы пересекаются.',
}

/**
 * Each side names the other's member as undefined, so callers can read both without a cast, and a
 * check of `error` tells TypeScript which side they have.
 */
export type DesignAnswer =
  { design: CeilingDesign; error?: undefined } | { error: string; design?: undefined }

/**
 * The lamps depend on the room, and a small one may get fewer than spotCount says; the count stays
 * as the wish. Optional members are left out, not set to undefined.
 */
export const defaultDesign = (room: RoomPlacementContext): CeilingDesign => ({
  version: DESIGN_VERSION,
  finish: 'matte',
  color: '#f6f4ee',
  drop: USUAL_DROP_M,
  scheme: 'spots',
  spotCount: USUAL_SPOTS,
  brightness: 1,
  temperature: 3000,
  day: true,
  items: itemsForNewDesign('spots', room),
})

/**
 * Stops at the first error, so the order of the checks decides which sentence is shown. On success
 * it builds a new record from known members, which drops extra ones and fixes the order.
 */
export function validateDesign(value: unknown, room: RoomPlacementContext): DesignAnswer {
  if (!isPlainRecord(value)) return { error: TEXT.format }
  const given = value as Partial<CeilingDesign>
  // Has to come first: the steps below look the scheme up in a table and search `items` as a list,
  // and the cast after this line holds only because of it.
  const error = memberError(given)
  if (error) return { error }
  const design = given as CeilingDesign
  const items = readItems(design, room)
  if (items.error !== undefined) return items
  // Needs the checked lamps, as models may not take their ids, and the drop, as it sets the height
  // of the canvas.
  const placements = readPlacements(value.placements, items.value, design.drop, room)
  if (placements.error !== undefined) return placements
  const { finish, color, drop, scheme, spotCount, brightness, temperature, day } = design
  // Optional members are spread in only when present, so a missing one leaves no key behind. An
  // empty list of placements is truthy and stays.
  return {
    design: {
      version: DESIGN_VERSION,
      finish,
      color: color.toLowerCase(),
      drop: toMillimetre(drop),
      scheme,
      spotCount,
      brightness: toMillimetre(brightness),
      temperature: Math.round(temperature),
      day,
      items: items.value,
      ...(design.edge && { edge: design.edge }),
      ...(design.windowCovering && { windowCovering: design.windowCovering }),
      ...(placements.value && { placements: placements.value }),
    },
  }
}

/**
 * Gives the sentence for the first bad member, or null. Only undefined counts as absent, so an
 * edge of null is refused. Of the lamps it checks no more than that they are a list; readItems
 * looks into them.
 */
function memberError(given: Partial<CeilingDesign>): string | null {
  const { edge, windowCovering, color } = given
  if (edge !== undefined && edge !== 'shadow') return TEXT.edge
  if (!FINISHES.includes(given.finish as Finish)) return TEXT.finish
  if (windowCovering !== undefined && windowCovering !== 'none' && windowCovering !== 'roller')
    return TEXT.covering
  if (!isColor(color)) return TEXT.color
  if (!isInRange(given.drop, LIMITS.drop)) return TEXT.drop
  if (!SCHEMES.includes(given.scheme as Scheme)) return TEXT.scheme
  if (!SPOT_COUNTS.includes(given.spotCount as number)) return TEXT.spotCount
  if (!isInRange(given.brightness, LIMITS.brightness)) return TEXT.brightness
  if (!isInRange(given.temperature, LIMITS.temperature)) return TEXT.temperature
  if (typeof given.day !== 'boolean') return TEXT.day
  return Array.isArray(given.items) ? null : TEXT.items
}

/** Only the places are the design's own; all else of a lamp comes from the layout. */
function readItems(design: CeilingDesign, room: RoomPlacementContext): Checked<Fixture[]> {
  const { scheme } = design
  const given: unknown[] = design.items
  const layout = layoutOf(design, room)
  // A scheme has its own minimum for stored designs; a layout below it means that the room cannot
  // take the scheme at all.
  if (layout.length < LIGHT_SCHEMES[scheme].fewest.stored) return { error: TEXT.noRoomForScheme }
  if (given.length !== layout.length) return { error: TEXT.otherItems }
  const items: Fixture[] = []
  // Goes through the layout, not the given list, so the result has the order of the layout. As
  // both have the same length, a lamp given twice means that another is missing, and that one is
  // named in the error.
  for (const planned of layout) {
    const entry = fieldsOf(given.find((one) => fieldsOf(one).id === planned.id))
    if (entry.type !== planned.type) return { error: TEXT.noItem(planned.name) }
    const { x, z } = entry
    if (!isNumber(x) || !isNumber(z)) return { error: TEXT.itemPlace(planned.name) }
    // Rounds before the fit test, so that the place tested is the place stored.
    const item = { ...planned, x: toMillimetre(x), z: toMillimetre(z) }
    // The search tests its places before it rounds them; under a slanted wall the rounded one may
    // miss by a hair, and the system must not refuse its own lamps.
    const isAsPlanned = item.x === planned.x && item.z === planned.z
    if (!isAsPlanned && !itemFits(item, room)) return { error: TEXT.itemDoesNotFit(planned.name) }
    items.push(item)
  }
  return { value: items }
}

/** A company's service may lay lamps out without regard to furniture, and its designs keep the lamps that they have. */
function layoutOf({ scheme, spotCount, items }: CeilingDesign, room: RoomPlacementContext) {
  // Tries the layout for new designs first, then the one that ignores furniture. If the design has
  // the lamps of neither, the first one is used again, and readItems then reports the difference
  // or corrects it: in a corridor of 5 × 1.2 m a second line stored with 4 m comes back with 2.6
  // m.
  const usual = itemsForNewDesign(scheme, room, { spotCount })
  if (hasLampsOf(usual, items)) return usual
  const regardless = layoutItems(scheme, room, { spotCount })
  return hasLampsOf(regardless, items) ? regardless : usual
}

/** Whether a design has the lamps of this layout, wherever they hang. */
const hasLampsOf = (layout: readonly Fixture[], items: readonly unknown[]) =>
  items.length === layout.length &&
  layout.every((planned) => {
    // Lines and rails must agree in id, length and angle. For spots only their number is compared;
    // a wrong id among them is left for readItems to report.
    const given = fieldsOf(items.find((one) => fieldsOf(one).id === planned.id))
    const isLine = planned.type !== 'spot'
    return !isLine || (given.length === planned.length && given.angle === planned.angle)
  })

/**
 * Both limits are included and apply to each axis. With a minimum of 0.1 for the scale, mirrored
 * models, whose scale is negative, are refused as well.
 */
const isPointIn = (value: unknown, { min, max }: Range): value is Point3 => {
  const { x, y, z } = fieldsOf(value)
  return [x, y, z].every((axis) => isNumber(axis) && axis >= min && axis <= max)
}

function readPlacements(
  value: unknown,
  items: readonly Fixture[],
  drop: number,
  room: RoomPlacementContext,
): Checked<CatalogPlacement[] | undefined> {
  // No list and an empty list are kept apart, so a design comes back the way it was sent.
  if (value === undefined) return { value: undefined }
  if (!Array.isArray(value) || value.length > MAX_PLACEMENTS) return { error: TEXT.placements }
  // Starts with the ids of the lamps: a model called "spot-1" would clash with a lamp of that
  // name.
  const ids = new Set(items.map(({ id }) => id))
  const accepted: { placement: CatalogPlacement; box: PlacementBox }[] = []
  for (const entry of value as unknown[]) {
    const { id, modelId, modelVersion, position, rotationY, scale } = fieldsOf(entry)
    if (typeof id !== 'string' || !ID.test(id) || ids.has(id)) return { error: TEXT.placementId }
    ids.add(id)
    // Id and version must both match. A model without bounds is treated as missing, since no box
    // can be worked out for it.
    const model = room.catalog.find((one) => one.id === modelId && one.version === modelVersion)
    if (!model?.bounds) return { error: TEXT.noModel }
    if (
      !isPointIn(position, { min: -100, max: 100 }) ||
      !isPointIn(scale, { min: 0.1, max: 10 }) ||
      !isNumber(rotationY) ||
      Math.abs(rotationY) > 360
    )
      return { error: TEXT.placementPlace }
    // The numbers stay as they were sent, whereas lamps are rounded to the millimetre.
    const placement: CatalogPlacement = {
      id,
      modelId: model.id,
      modelVersion: model.version,
      position: { ...position },
      rotationY,
      scale: { ...scale },
    }
    if (!placementFitsRoom(placement, model, room, drop))
      return { error: TEXT.placementDoesNotFit(model) }
    const box = placementBox(placement, model)
    // Compares with the models accepted so far, so each pair is tested once: at most 435 tests for
    // 30 models.
    if (accepted.some((other) => clash(box, other.box))) return { error: TEXT.placementsClash }
    accepted.push({ placement, box })
  }
  return { value: accepted.map(({ placement }) => placement) }
}

/**
 * Two models clash only if they overlap both in height and in plan. One that ends at 0.5 m and one
 * that starts there do not: 0.5 is not above 0.500001. The cheap comparisons of height come first
 * and often spare the one of the rectangles.
 */
const clash = (one: PlacementBox, other: PlacementBox) =>
  one.top > other.bottom + TOUCHING_M &&
  other.top > one.bottom + TOUCHING_M &&
  rotatedRectanglesOverlap(one, other)
