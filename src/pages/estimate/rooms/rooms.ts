// Recounts the open estimate on the device, by the rules that the service applies on every save, and
// writes the figures of each room and of the sections' headings.

import {
  computeEstimateTotals,
  computeRemainder,
} from '../../../core/estimate-calculation/index.ts'
import { computeEstimateSummary } from '../../../core/estimate-model/index.ts'
import type {
  EstimateDraft,
  EstimateRoom,
  EstimateSummary,
} from '../../../core/estimate-model/types.ts'
import { evaluateMeasurementGeometry } from '../../../core/measurement-plan/index.ts'
import { validateRoomFeatures } from '../../../core/room-spec/index.ts'
import { $ } from '../../../widgets/dom.ts'
import {
  hasRoomFeatures,
  isRoomIncluded,
  isUnmeasuredRoom,
  itemsSumKopecks,
  type MeasuredRoom,
  money,
  pluralItems,
  pluralRooms,
  roomResultFor,
} from '../facts.ts'
import { fixed2 } from '../lengths.ts'
import { openDraft, state } from '../state.ts'
import { setText } from './parts.ts'

/**
 * Keeps a room's stored verdicts in step with its shape and turns rooms and results into lines of
 * text. A change of shape goes through `revalidateMeasurement` first, because the areas and
 * perimeters shown here are read from the measurement it fills. Money comes from the room results,
 * which are looked up by id and may be absent. The `update…` functions write into cards and
 * headings that are already on the page and pass over those that are not, while the `…Text`
 * functions only build strings.
 */
const TEXT = {
  featuresUnchecked: 'Не удалось проверить уровни потолка, проёмы и препятствия.',
  unmeasured: 'размеры не введены',
  notCalculated: 'контур не рассчитан',
  discounted: 'со скидкой',
  draft: 'черновик',
  excluded: 'не в смете',
  noCommonItems: 'Нет работ',
}

// --- The stored geometry of a room

/** Judges the ceiling levels, openings and obstacles anew; they themselves are never touched. */
export function refreshFeaturesValidation(room: EstimateRoom): void {
  // A room without features carries no verdict at all, so an old one goes with the last feature.
  if (!hasRoomFeatures(room)) {
    delete room.featuresValidation
    return
  }
  try {
    const { status, error } = validateRoomFeatures(room)
    room.featuresValidation = { status, error: error ?? null }
  } catch (failure) {
    console.error(failure)
    // A check that throws counts as a failed one: the room is marked invalid instead of keeping
    // its earlier verdict.
    room.featuresValidation = { status: 'invalid', error: TEXT.featuresUnchecked }
  }
}

/** Brings a room's verdicts and figures in line with its contour and its cut-outs. */
export function revalidateMeasurement(room: EstimateRoom): void {
  refreshFeaturesValidation(room)
  const { measurement } = room
  if (measurement.cutouts?.length === 0) delete measurement.cutouts
  // `Object.assign` replaces only the keys it is given, so an earlier cut-out verdict is removed
  // first; otherwise it could outlive the cut-outs it was about.
  delete measurement.cutoutsStatus
  delete measurement.cutoutsError
  const { vertices, cutouts } = measurement
  Object.assign(measurement, evaluateMeasurementGeometry(vertices, cutouts))
}

// --- Totals

export type LocalSummary = Omit<EstimateSummary, 'advanceKopecks'>

export function computeLocalSummary(draft: EstimateDraft): LocalSummary {
  const calculation = { computeEstimateTotals, computeRemainder }
  // The advance is taken out here, so that the result fits `LocalSummary` and nobody reads an
  // advance from it.
  const { advanceKopecks, ...summary } = computeEstimateSummary(draft, calculation)
  return summary
}

export function roomsGeometryTotals(rooms: readonly CountedRoom[]): {
  areaMm2: number
  perimeterMm: number
} {
  // `flatMap` drops a room that gives an empty array and keeps a single object as one entry.
  // Unmeasured rooms and those without calculated figures thus add nothing, while rooms left out
  // of the estimate still count.
  const measured = rooms.flatMap((room) =>
    isUnmeasuredRoom(room) ? [] : (room.measurement.calculated ?? []),
  )
  return {
    areaMm2: measured.reduce((sum, { areaMm2 }) => sum + (areaMm2 ?? 0), 0),
    perimeterMm: measured.reduce((sum, { perimeterMm }) => sum + (perimeterMm ?? 0), 0),
  }
}

/** In one line, for a listed order and for the totals. */
export function roomsSizeText(rooms: readonly CountedRoom[]): string {
  const { areaMm2, perimeterMm } = roomsGeometryTotals(rooms)
  // The count takes in every room, even one that adds no area. One room of 5 × 4 m has 20 000 000
  // mm² and 18 000 mm, which read as 20.00 and 18.00.
  const count = `${rooms.length} ${pluralRooms(rooms.length)}`
  return `${count} · ${fixed2(areaMm2 / 1e6)} м² · ${fixed2(perimeterMm / 1000)} м`
}

/**
 * Only what the totals need, so a listed order can be counted without its full rooms.
 */
type CountedRoom = MeasuredRoom & {
  measurement: { calculated?: { areaMm2?: number; perimeterMm?: number } | null }
}

// --- The lines of a room card

export function updateRoomTotals(room: EstimateRoom): void {
  const dom = state.roomDom.get(room.id)
  if (!dom) return
  const isIncluded = isRoomIncluded(room)
  dom.card.classList.toggle('is-excluded', !isIncluded)
  dom.excludedNote.hidden = isIncluded
  setText(dom.roomTotals, roomTotalsText(room))
  // An empty text clears the refusal once the discount is accepted.
  setText(dom.roomDiscountError, roomResultFor(room.id)?.discountError ?? '')
}

function roomTotalsText(room: EstimateRoom): string {
  const result = roomResultFor(room.id)
  if (!result) return ''
  const { subtotalKopecks, discountKopecks, totalKopecks } = result
  // Without a discount the subtotal is the total, so one figure is enough.
  if (discountKopecks === 0) return `Итого по помещению: ${money(subtotalKopecks)}`
  return `Сумма: ${money(subtotalKopecks)} · скидка −${money(discountKopecks)} · итого по помещению: ${money(totalKopecks)}`
}

/** The line of a collapsed card, which the navigation shell quotes too. */
export function updateRoomPreview(room: EstimateRoom): void {
  const dom = state.roomDom.get(room.id)
  if (dom) setText(dom.roomPreview, roomPreviewText(room))
}

export function roomPreviewText(room: EstimateRoom): string {
  const result = roomResultFor(room.id)
  const { length } = room.items
  return [
    roomSizeText(room),
    `${length} ${pluralItems(length)}`,
    money(result?.totalKopecks ?? itemsSumKopecks(room.items)),
    ...(result?.discountKopecks ? [TEXT.discounted] : []),
    ...(room.dimensionsConfirmed === false ? [TEXT.draft] : []),
    ...(isRoomIncluded(room) ? [] : [TEXT.excluded]),
  ].join(' · ')
}

function roomSizeText(room: EstimateRoom): string {
  // Asked before the figures: a room that nobody measured may still have a calculated contour, and
  // its area must not be shown.
  if (isUnmeasuredRoom(room)) return TEXT.unmeasured
  const { calculated } = room.measurement
  return calculated ? `${fixed2(calculated.areaMm2 / 1e6)} м²` : TEXT.notCalculated
}

// --- The headings of two sections

export function updateRoomsPreview(): void {
  const heading = $('#rooms-preview')
  if (heading) setText(heading, roomsPreviewText(openDraft().rooms))
}

export function roomsPreviewText(rooms: readonly EstimateRoom[]): string {
  if (rooms.length === 0) return ''
  const { areaMm2, perimeterMm } = roomsGeometryTotals(rooms)
  return `${rooms.length} шт. · ${fixed2(areaMm2 / 1e6)} м² · ${fixed2(perimeterMm / 1000)} м периметр`
}

export function updateCommonItemsPreview(): void {
  // Comes before the check below, so the rooms' heading is refreshed even where the common one is
  // absent.
  updateRoomsPreview()
  const heading = $('#common-preview')
  if (!heading) return
  const { commonItems } = openDraft()
  const { length } = commonItems
  const text = `${length} ${pluralItems(length)} · ${money(itemsSumKopecks(commonItems))}`
  setText(heading, length > 0 ? text : TEXT.noCommonItems)
}
