// Doors and windows, checked against the walls that they stand in.

import { formatQuantity } from '../estimate-calculation/index.ts'
import type { Checked, Fields } from '../unknown-values.ts'
import {
  cutNote,
  FAULT,
  isConfirmed,
  isNotNegativeInteger,
  isOneOf,
  OPENING_TYPES,
  originOf,
  readEach,
  readOpeningSize,
  readSillMm,
} from './feature-rules.ts'
import { EPS } from './polygons.ts'
import type { SpecOpening, SpecWall } from './types.ts'

/** A thousandth of a millimetre: what rounding may add, and no tape measures. */
const SLACK = 1e-6

const TEXT = {
  lostWall: (label: string, wallId: unknown) =>
    `${label}: стены, начинающейся в вершине «${typeof wallId === 'string' ? wallId : ''}», больше нет.`,
  arcWall: (label: string, wall: SpecWall) =>
    `${label}: стена ${wall.label} — дуга, проёмы на дугах пока не поддерживаются.`,
  notFromEnd: (label: string, wall: SpecWall) =>
    `${label}: отступ можно задать только от концов стены ${wall.label}.`,
  tooWide: (label: string, wall: SpecWall) =>
    `${label} не помещается на стене ${wall.label} (длина ${wall.length.toFixed(2)} м).`,
  tooHigh: (label: string, wall: SpecWall, top: number, ceiling: number) =>
    `${label} выше потолка: верх ${formatQuantity(top, 2)} м, потолок у стены ${wall.label} — ${formatQuantity(ceiling, 2)} м.`,
  overlap: (earlierId: string, id: string, wall: SpecWall) =>
    `Проёмы «${earlierId}» и «${id}» на стене ${wall.label} пересекаются.`,
}

/**
 * An opening is measured against its wall first and then against those in `accepted`, so of two
 * that overlap the one being read gets the fault, and the message names the accepted one first.
 */
export function normaliseOpenings(
  stored: unknown,
  walls: readonly SpecWall[],
): Checked<SpecOpening[]> {
  return readEach<SpecOpening>(stored, 'openings', (item, id, label, accepted) => {
    const { type, wallId, note } = item
    if (!isOneOf(OPENING_TYPES, type)) return { error: FAULT.badType(label, OPENING_TYPES) }
    const wall = walls.find((one) => one.id === wallId)
    if (!wall) return { error: TEXT.lostWall(label, wallId) }
    // Offsets are measured along a straight line between two vertices, which an arc does not have;
    // `pointOnWall` gives null there too.
    if (wall.arc) return { error: TEXT.arcWall(label, wall) }
    const box = readBox(item, label, wall)
    if (box.error !== undefined) return box
    const fault = placeFault(box.value, id, label, wall, accepted)
    if (fault !== null) return { error: fault }
    return {
      value: {
        id,
        type,
        wallId: wall.id,
        wallLabel: wall.label,
        ...box.value,
        origin: originOf(item),
        confirmed: isConfirmed(item),
        ...(typeof note === 'string' && { note: cutNote(note) }),
      },
    }
  })
}

/**
 * In metres, with `offset` running from the wall's start vertex to the nearer edge of the opening,
 * whichever end the stored offset was measured from.
 */
type Box = Pick<SpecOpening, 'offset' | 'width' | 'sill' | 'height'>

/**
 * The size has to be read before the start, because a centred opening and one measured from the
 * far end both need the width to find their near edge.
 */
function readBox(item: Fields, label: string, wall: SpecWall): Checked<Box> {
  const size = readOpeningSize(item, label)
  if (size.error !== undefined) return size
  const sillMm = readSillMm(item, label)
  if (sillMm.error !== undefined) return sillMm
  const width = size.value.widthMm / 1000
  const start = startAlongWall(item, label, wall, width)
  if (start.error !== undefined) return start
  // Both ends are tested with slack, so an opening exactly as long as its wall fits in spite of
  // rounding.
  if (start.value < -SLACK || start.value + width > wall.length + SLACK)
    return { error: TEXT.tooWide(label, wall) }
  const [sill, height] = [sillMm.value / 1000, size.value.heightMm / 1000]
  // A start of -5e-7 passes the test above and is stored as 0, so no offset in the result is
  // negative.
  return { value: { offset: Math.max(0, start.value), width, sill, height } }
}

/**
 * On a 3 m wall, an opening 0.9 m wide starts at 1.05 when centred, at 0.5 with an offset of 500
 * from the start vertex, and at 3 - 0.5 - 0.9 = 1.6 with the same offset from the end vertex.
 */
function startAlongWall(
  { centered, offsetMm, fromVertexId }: Fields,
  label: string,
  wall: SpecWall,
  width: number,
): Checked<number> {
  // Centring wins: a stored offset is then neither used nor checked.
  if (centered === true) return { value: (wall.length - width) / 2 }
  if (!isNotNegativeInteger(offsetMm)) return { error: FAULT.badOffset(label) }
  const offset = offsetMm / 1000
  // Without a named vertex the offset counts from the wall's start.
  const from = fromVertexId ?? wall.fromVertexId
  if (from === wall.fromVertexId) return { value: offset }
  if (from === wall.toVertexId) return { value: wall.length - offset - width }
  return { error: TEXT.notFromEnd(label, wall) }
}

/** The lowest ceiling above the opening: a wall may run below several. */
export function ceilingOverOpening(
  { segments }: Pick<SpecWall, 'segments'>,
  { offset, width }: Pick<SpecOpening, 'offset' | 'width'>,
): number {
  // A segment that merely meets the opening's edge is not above it. With 2.7 m over 0–2 and 2.5 m
  // over 2–4, an opening from 1 to 2 gets 2.7, and one from 1 to 2.5 gets 2.5.
  const overhead = segments.filter(
    ({ from, to }) => to > offset + EPS && from < offset + width - EPS,
  )
  // With no segment overhead the minimum is Infinity, and the height test in `placeFault` then
  // passes.
  return Math.min(...overhead.map(({ height }) => height))
}

function placeFault(
  box: Box,
  id: string,
  label: string,
  wall: SpecWall,
  accepted: readonly SpecOpening[],
): string | null {
  const end = box.offset + box.width
  const ceiling = ceilingOverOpening(wall, box)
  const top = box.sill + box.height
  if (top > ceiling + SLACK) return TEXT.tooHigh(label, wall, top, ceiling)
  // Only the stretch along the wall counts, not the height, so a window above a door is an
  // overlap. After an opening from 1.0 to 1.9, another may start at 1.9 but not at 1.85.
  const earlier = accepted.find(
    (other) =>
      other.wallId === wall.id &&
      other.offset + other.width > box.offset + SLACK &&
      end > other.offset + SLACK,
  )
  return earlier ? TEXT.overlap(earlier.id, id, wall) : null
}
