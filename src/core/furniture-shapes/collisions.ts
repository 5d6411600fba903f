// What stands in the way: of another piece, and of somebody who walks through the room.

import { type PlanItem, rotatedRectanglesOverlap } from '../plan-items.ts'
import { describeFurniture, furnitureBottom, furniturePartBounds } from './shape.ts'
import type { FurnitureItem } from './types.ts'

/** Pieces that stand on each other touch. */
const TOUCHING_M = 0.001
const HEAD_HEIGHT_M = 1.65

const CHAIRS = ['chair', 'bar_stool']
const TABLES = ['table', 'desk', 'dining_table', 'coffee_table']

interface Volume extends PlanItem {
  bottom: number
  top: number
}

/**
 * Ceiling boxes don't count, however far they hang down. An underside at exactly 1.65 m no longer
 * blocks.
 */
export const blocksWalking = (item: FurnitureItem): boolean =>
  item.type !== 'box' && furnitureBottom(item) < HEAD_HEIGHT_M

export function furnitureOverlaps(
  a: FurnitureItem,
  b: FurnitureItem,
  ceilingA = Number.POSITIVE_INFINITY,
  ceilingB = ceilingA,
): boolean {
  // The cheap tests of whole pieces come first; parts are compared only for a chair at a table.
  if (!rotatedRectanglesOverlap(a, b)) return false
  if (!heightsMeet(spanOf(a, ceilingA), spanOf(b, ceilingB))) return false
  const isChairAtTable =
    (CHAIRS.includes(a.type) && TABLES.includes(b.type)) ||
    (TABLES.includes(a.type) && CHAIRS.includes(b.type))
  if (!isChairAtTable) return true
  // A chair may stand pushed under the table.
  const others = volumesOf(b, ceilingB)
  return volumesOf(a, ceilingA).some((part) =>
    others.some((other) => heightsMeet(part, other) && rotatedRectanglesOverlap(part, other)),
  )
}

type Span = Pick<Volume, 'bottom' | 'top'>

/**
 * A wall cabinet from 0.899 on a base unit up to 0.9 only touches it, as the overlap has to exceed
 * 1 mm.
 */
const heightsMeet = (a: Span, b: Span) =>
  a.top > b.bottom + TOUCHING_M && b.top > a.bottom + TOUCHING_M

/**
 * A missing height counts as 0, since NaN would make each comparison false and hide the collision.
 */
function spanOf(item: FurnitureItem, ceiling: number): Span {
  const bottom = furnitureBottom(item, ceiling)
  return { bottom, top: bottom + (Number(item.height) || 0) }
}

/**
 * Turns the centre of each part from the item's axes into the room's: at 90 degrees a part at
 * local x = 1 lies at z = -1 from the item. A tilted part counts with the upright box around it.
 */
function volumesOf(item: FurnitureItem, ceiling: number): Volume[] {
  const angle = ((Number(item.rotationY) || 0) * Math.PI) / 180
  const cos = Math.cos(angle)
  const sin = Math.sin(angle)
  return describeFurniture(item, { ceiling }).map((part) => {
    const [x, y, z] = part.at
    const [width, height, depth] = furniturePartBounds(part)
    return {
      x: item.x + cos * x + sin * z,
      z: item.z - sin * x + cos * z,
      width,
      depth,
      rotationY: item.rotationY ?? 0,
      bottom: y - height / 2,
      top: y + height / 2,
    }
  })
}
