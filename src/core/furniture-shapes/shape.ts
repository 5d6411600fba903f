// A piece of furniture as boxes: the builder's parts, kept inside the footprint and under the ceiling.

import { builderFor } from './builders.ts'
import { isFurnitureType } from './tables.ts'
import type { FurnitureItem, FurniturePart, Triple } from './types.ts'

const SMALLEST_M = 0.05
const LOWEST_M = 0.005
/** Thinner parts can't be seen. */
const THINNEST_M = 0.003
/** Parts with these roles are laid out in front of the piece; they end flush with it. */
const ON_THE_FRONT = ['gap', 'metal', 'screen']

interface UnderCeiling {
  /** Of the stretched ceiling over the item, above the floor. */
  ceiling?: number
}

/**
 * Missing, broken, infinite and zero values give `otherwise`; numbers stored as text are
 * converted.
 */
const numberOf = (value: unknown, otherwise = 0): number => {
  const number = Number(value)
  return Number.isFinite(number) && number !== 0 ? number : otherwise
}

/**
 * A box ignores its elevation: 0.25 m under a ceiling of 2.7 m starts at 2.45. Without a ceiling,
 * or when higher than the room, it starts at the floor.
 */
export function furnitureBottom(item: FurnitureItem, ceiling = Number.POSITIVE_INFINITY): number {
  if (item.type !== 'box') return Math.max(0, numberOf(item.elevation))
  const height = numberOf(item.height)
  return Math.max(0, (Number.isFinite(ceiling) ? ceiling : height) - height)
}

export function describeFurniture(
  item: FurnitureItem,
  { ceiling = Number.POSITIVE_INFINITY }: UnderCeiling = {},
): FurniturePart[] {
  const width = Math.max(SMALLEST_M, numberOf(item.width))
  const depth = Math.max(SMALLEST_M, numberOf(item.depth))
  const bottom = furnitureBottom(item, ceiling)
  // Also catches a box of no height, whose bottom is the ceiling itself.
  if (bottom >= ceiling) return []
  // The height is cut before building, so a wardrobe of 2.6 m under 2.5 m is built as a lower one
  // and keeps its top.
  const height = Math.max(LOWEST_M, Math.min(numberOf(item.height, SMALLEST_M), ceiling - bottom))
  const { type } = item
  if (!isFurnitureType(type) || type === 'box') {
    const top = Number.isFinite(ceiling) ? ceiling : height
    const size: Triple = [width, height, depth]
    return [{ shape: 'box', role: 'body', size, at: [0, top - height / 2, 0] }]
  }
  // Builders and tidy count from the floor at 0; the piece is raised to its bottom only
  // afterwards.
  const parts = builderFor(type, item.templateId)(width, depth, height)
  return tidy(parts, { width, depth, top: height }).map((part) => {
    const [x, y, z] = part.at
    return { ...part, at: [x, y + bottom, z] }
  })
}

/** How far the tilted part reaches along the item's axes. */
export function furniturePartBounds({
  size: [width, height, depth],
  tilt = 0,
}: FurniturePart): Triple {
  const cos = Math.abs(Math.cos(tilt))
  const sin = Math.abs(Math.sin(tilt))
  return [width, height * cos + depth * sin, height * sin + depth * cos]
}

interface Envelope {
  width: number
  depth: number
  top: number
}

const isVisible = ({ size }: FurniturePart) => size.every((side) => side > THINNEST_M)

/**
 * The first filter drops parts that cutting left with no or negative size, before shrinkTilted
 * divides by their reach. The second drops those that shrinking made too thin.
 */
const tidy = (parts: FurniturePart[], envelope: Envelope) =>
  parts
    .map((part) => cutToEnvelope(part, envelope))
    .filter(isVisible)
    .map((part) => shrinkTilted(part, envelope))
    .filter(isVisible)

/**
 * Sideways a part keeps its centre and gets narrower on both sides; in height just the end that
 * sticks out is cut, which moves the centre. Front parts slide inwards first: at depth 0.6 a 2 cm
 * handle at z = -0.312 moves to -0.29.
 */
function cutToEnvelope(part: FurniturePart, { width, depth, top }: Envelope): FurniturePart {
  const [partWidth, partHeight, partDepth] = part.size
  const [x, y, z] = part.at
  const isOnFront = ON_THE_FRONT.includes(part.role)
  const cutDepth = isOnFront ? Math.min(partDepth, depth) : partDepth
  const reach = depth / 2 - cutDepth / 2
  const cutZ = isOnFront ? Math.max(-reach, Math.min(reach, z)) : z
  const lower = Math.max(0, y - partHeight / 2)
  const cutHeight = Math.min(top, y + partHeight / 2) - lower
  return {
    ...part,
    size: [
      Math.min(partWidth, width - 2 * Math.abs(x)),
      cutHeight,
      Math.min(cutDepth, depth - 2 * Math.abs(cutZ)),
    ],
    at: [x, lower + cutHeight / 2, cutZ],
  }
}

/** A leaning back gets smaller rather than stick out. */
function shrinkTilted(part: FurniturePart, { depth, top }: Envelope): FurniturePart {
  if (!part.tilt) return part
  const [width, height, partDepth] = part.size
  const [, y, z] = part.at
  const [, reachY, reachZ] = furniturePartBounds(part)
  // Height and depth share one scale, so the angle stays. With its centre 0.2 m below the top and
  // a reach of 0.5 m, a part shrinks to 0.2 / 0.25 = 0.8.
  const scale = Math.min(
    1,
    Math.max(0, Math.min(y, top - y)) / (reachY / 2),
    Math.max(0, depth / 2 - Math.abs(z)) / (reachZ / 2),
  )
  return { ...part, size: [width, height * scale, partDepth * scale] }
}
