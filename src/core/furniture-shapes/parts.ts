// What all builders of furniture put together: boxes, and the legs under them.

import type { FurniturePart, PartRole, Triple } from './types.ts'

/** Width, depth and height of the whole piece. */
export type Sizes = [w: number, d: number, h: number]
export type Build = (...sizes: Sizes) => FurniturePart[]
type Extras = Pick<FurniturePart, 'taper' | 'grain' | 'tilt'>

export const SIDES = [-1, 1] as const

export const box = (
  role: PartRole,
  size: Triple,
  at: Triple,
  extras: Extras = {},
): FurniturePart => ({
  shape: 'box',
  role,
  size,
  at,
  ...extras,
})

export const range = (count: number) =>
  Array.from({ length: Math.max(0, count) }, (_, index) => index)
/**
 * Rounds halves up: 0.9 m at 0.6 gives 2. Small widths still get one, so callers may divide by the
 * result.
 */
export const countOf = (width: number, every: number) =>
  Math.max(1, Math.floor(width / every + 0.5))

export function legs(
  w: number,
  d: number,
  height: number,
  thickness: number,
  role: PartRole = 'dark',
): FurniturePart[] {
  // The legs stand in from the edge by 3 cm, or by 5 % on pieces under 0.6 m. At w = 1.8 and 4 cm
  // thickness, x is 0.85.
  const x = w / 2 - thickness / 2 - Math.min(0.03, 0.05 * w)
  const z = d / 2 - thickness / 2 - Math.min(0.03, 0.05 * d)
  return SIDES.flatMap((left) =>
    SIDES.map((front) =>
      box(role, [thickness, height, thickness], [left * x, height / 2, front * z], {
        taper: 0.72,
        grain: 'vertical',
      }),
    ),
  )
}
