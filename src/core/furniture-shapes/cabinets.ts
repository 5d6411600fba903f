// Furniture with fronts or shelves: wardrobes, kitchens, stands.

import { box, countOf, legs, range, SIDES, type Sizes } from './parts.ts'
import type { FurniturePart } from './types.ts'

/** Framed doors or drawers on the −z face, one about every so many metres. */
function fronts(
  w: number,
  d: number,
  { bottom, top, every }: { bottom: number; top: number; every: number },
): FurniturePart[] {
  // Rounds to the nearest whole door, but at least one: 1.2 m at 0.55 gives 2.18, so 2 doors of
  // 0.6 m.
  const count = countOf(w, every)
  const height = top - bottom
  const middle = (bottom + top) / 2
  const door = w / count
  const handle = Math.min(0.22, 0.3 * height)
  const rail = Math.min(0.025, 0.08 * door, 0.08 * height)
  // 7 mm stay free on both sides of a door, which leaves room for the 6 mm joint strip between two
  // frames.
  const panelWidth = door - 0.014
  const panelHeight = height - 0.025
  // The strips reach 1.5 mm past the footprint here; cutToEnvelope in shape.ts trims them flush
  // and slides joints and handles back inside.
  const z = -d / 2 + 0.003
  const joints = range(count - 1).map((index) =>
    box(
      'gap',
      [0.006, height - 0.02, 0.004],
      [-w / 2 + (w * (index + 1)) / count, middle, -d / 2 - 0.002],
    ),
  )
  const doors = range(count).flatMap((index) => {
    const centre = -w / 2 + (w * (index + 0.5)) / count
    // The handles of a pair meet at their common joint.
    const handleSide = count > 1 && index % 2 === 0 ? 1 : -1
    // The cross strips are two rails shorter than the panel, so that they fit between the
    // uprights.
    return [
      ...SIDES.flatMap((edge) => [
        box(
          'body',
          [rail, panelHeight, 0.009],
          [centre + (edge * (panelWidth - rail)) / 2, middle, z],
          { grain: 'vertical' },
        ),
        box(
          'body',
          [panelWidth - 2 * rail, rail, 0.009],
          [centre, middle + (edge * (panelHeight - rail)) / 2, z],
          { grain: 'horizontal' },
        ),
      ]),
      box(
        'metal',
        [0.014, handle, 0.02],
        [centre + handleSide * (door / 2 - 0.05), middle, -d / 2 - 0.012],
      ),
    ]
  })
  return [...joints, ...doors]
}

/** A little shallower than the piece, so that its fronts stand inside the footprint. */
const carcass = (w: number, d: number, from: number, to: number) =>
  box('body', [w, to - from, Math.max(0.01, d - 0.014)], [0, from + (to - from) / 2, 0.007], {
    grain: 'vertical',
  })

export function wardrobe(...[w, d, h]: Sizes): FurniturePart[] {
  const plinth = Math.min(0.07, 0.1 * h)
  // The plinth is 4 cm shallower and moved 1 cm back, so its front stands 3 cm behind the
  // footprint's edge. glazedCabinet relies on the carcass being the one body part exactly w wide.
  return [
    box('dark', [w - 0.02, plinth, d - 0.04], [0, plinth / 2, 0.01]),
    carcass(w, d, plinth, h),
    ...fronts(w, d, { bottom: plinth, top: h, every: 0.55 }),
  ]
}

export function stand(...[w, d, h]: Sizes): FurniturePart[] {
  const leg = Math.min(0.1, 0.2 * h)
  return [
    ...legs(w, d, leg, Math.min(0.04, 0.08 * w, 0.2 * d), 'metal'),
    carcass(w, d, leg, h),
    ...fronts(w, d, { bottom: leg, top: h, every: 0.6 }),
  ]
}

/** Frame, back, one shelf and panes in place of the solid carcass. */
export function glazedCabinet(...[w, d, h]: Sizes): FurniturePart[] {
  const parts = wardrobe(w, d, h)
  // Takes the solid carcass out by its width. If no part matched, findIndex would give -1 and
  // splice would remove the last part, a door handle, instead.
  parts.splice(
    parts.findIndex(({ role, size }) => role === 'body' && size[0] === w),
    1,
  )
  const rail = Math.min(0.025, 0.05 * w, 0.08 * h, 0.15 * d)
  // Must use the same spacing as the doors in wardrobe, or panes and frames no longer line up.
  const panes = countOf(w, 0.55)
  return [
    ...parts,
    ...SIDES.flatMap((side) => [
      box('body', [rail, h, d], [(side * (w - rail)) / 2, h / 2, 0]),
      box('body', [w - 2 * rail, rail, d], [0, side < 0 ? rail / 2 : h - rail / 2, 0]),
    ]),
    box('dark', [w - 2 * rail, h - 2 * rail, rail], [0, h / 2, (d - rail) / 2]),
    box('body', [w - 2 * rail, rail, d - 2 * rail], [0, h / 2, 0]),
    ...range(panes).map((index) =>
      box(
        'glass',
        [w / panes - 0.035, h - 0.075, 0.008],
        [-w / 2 + (w * (index + 0.5)) / panes, h / 2, -d / 2 + 0.012],
      ),
    ),
  ]
}

export function kitchenBase(...[w, d, h]: Sizes): FurniturePart[] {
  const top = Math.min(0.04, 0.15 * h)
  // Slab and cabinet together end 1 cm below h, which leaves room for the sink: at h = 0.9 the
  // cabinet ends at 0.85 and the slab at 0.89.
  return [...wardrobe(w, d, h - top - 0.01), box('top', [w, top, d], [0, h - 0.01 - top / 2, 0])]
}

export function kitchenIsland(...[w, d, h]: Sizes): FurniturePart[] {
  // The basin reaches 2 mm higher than the metal around it, so that its dark face isn't hidden by
  // the rim.
  const sink =
    w > 0.7 && d > 0.4
      ? [
          box('metal', [0.24 * w, 0.008, 0.5 * d], [-0.15 * w, h - 0.006, 0]),
          box('dark', [0.19 * w, 0.01, 0.4 * d], [-0.15 * w, h - 0.005, 0]),
        ]
      : []
  return [...kitchenBase(w, d, h), ...sink]
}

export function shelf(...[w, d, h]: Sizes): FurniturePart[] {
  const thick = Math.min(0.035, 0.1 * w, 0.1 * h)
  // Counts the spaces, one less than the boards: 1.8 m gives 5 spaces and 6 boards, the last of
  // them flush with the top.
  const count = Math.max(2, Math.floor(h / 0.4 + 0.5))
  return [
    ...SIDES.map((side) => box('body', [thick, h, d], [(side * (w - thick)) / 2, h / 2, 0])),
    ...range(count + 1).map((index) =>
      box('body', [w, thick, d], [0, thick / 2 + ((h - thick) * index) / count, 0]),
    ),
  ]
}
