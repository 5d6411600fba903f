// The boxes of every kind of furniture, in the item's own axes: x along its width, z along its depth,
// y up from its underside. Backs lie at +z, fronts at −z. Sizes are metres.

import { clamp } from '../numbers.ts'
import { glazedCabinet, kitchenBase, kitchenIsland, shelf, stand, wardrobe } from './cabinets.ts'
import { type Build, box, legs, range, SIDES, type Sizes } from './parts.ts'
import type { FurniturePart, FurnitureType } from './types.ts'

/**
 * Stacks legs, base and seat cushions up to seatTop, with the backrest and arms around them.
 * Armchairs use it as well, so sizes are shares of the piece held within limits.
 */
function sofa(...[w, d, h]: Sizes): FurniturePart[] {
  const leg = Math.min(0.08, 0.12 * h)
  const arm = clamp(0.1 * w, 0.08, 0.22)
  const back = clamp(0.24 * d, 0.08, 0.24)
  // At least 0.1 m stays above the legs for base and cushion, even on a very low piece.
  const seatTop = clamp(0.52 * h, leg + 0.1, 0.48)
  // At most half the height between legs and seat, so the base below keeps at least as much. With
  // h 0.8 the seat is at 0.416, the cushion 0.14 and the base 0.196.
  const cushion = Math.min(0.14, (seatTop - leg) / 2)
  const armTop = Math.min(h, seatTop + 0.18)
  const base = seatTop - cushion - leg
  // The backrest starts on the base, behind the cushions, and ends exactly at h: 0.276 + 0.524 =
  // 0.8.
  const rest = h - seatTop + cushion
  const inner = w - 2 * arm
  return [
    ...legs(w, d, leg, Math.min(0.06, 0.1 * w, 0.1 * d)),
    box('body', [w, base, d], [0, leg + base / 2, 0]),
    box('body', [inner, rest, back], [0, seatTop - cushion + rest / 2, d / 2 - back / 2]),
    ...SIDES.map((side) =>
      box('body', [arm, armTop - leg, d], [side * (w / 2 - arm / 2), leg + (armTop - leg) / 2, 0]),
    ),
    ...seats({ inner, d, h, back, seatTop, cushion }),
  ]
}

/**
 * Measures that sofa has already settled, handed over so that the cushions meet the frame.
 */
interface Seating {
  inner: number
  d: number
  h: number
  back: number
  seatTop: number
  cushion: number
}

function seats({ inner, d, h, back, seatTop, cushion }: Seating): FurniturePart[] {
  // Counts by the width between the arms: a 2 m sofa has 1.6 m there and gets two seats, an
  // armchair of 0.8 m gets one.
  const count = inner > 1.7 ? 3 : inner > 1 ? 2 : 1
  const gap = 0.015
  // There is one gap more than there are seats, because the outer cushions keep clear of the arms,
  // too.
  const each = (inner - gap * (count + 1)) / count
  // Together with the shift in z below, this leaves 1 cm free at the front edge and 2 cm before
  // the backrest.
  const seatDepth = d - back - 0.03
  // Ends 4 cm below the top, but is at least 3 cm high unless there is less room than that. At 5
  // mm or less the back cushion is left out.
  const backHeight = Math.min(h - seatTop, Math.max(0.03, h - seatTop - 0.04))
  const backDepth = Math.min(0.14, 0.7 * back)
  return range(count).flatMap((index) => {
    // Centres run from one arm to the other: with two seats of 0.7775 m they are at −0.396 and
    // 0.396.
    const x = -inner / 2 + gap + each / 2 + index * (each + gap)
    return [
      box('cushion', [each, cushion, seatDepth], [x, seatTop - cushion / 2, -back / 2 - 0.005]),
      ...(backHeight > 0.005
        ? [
            box(
              'cushion',
              [each, backHeight, backDepth],
              [x, seatTop + backHeight / 2, d / 2 - back - backDepth / 2 + 0.02],
              { tilt: 0.12 },
            ),
          ]
        : []),
      box('seam', [each - 0.035, 0.004, 0.005], [x, seatTop - 0.65 * cushion, -d / 2 + 0.011]),
    ]
  })
}

function bed(...[w, d, h]: Sizes): FurniturePart[] {
  // h is the height of the headboard, so the mattress ends lower: at 0.64 m for a bed 1 m high.
  const mattressTop = Math.min(0.64 * h, 0.65)
  const frame = Math.min(0.52 * mattressTop, 0.32)
  const mattress = mattressTop - frame
  const head = Math.min(0.07, 0.1 * d)
  const pillows = w > 1.2 ? 2 : 1
  // Leaves a margin at the sides and between pillows: a bed 1.6 m wide would allow 0.64 each, so
  // the cap of 0.6 applies.
  const pillowWidth = Math.min(0.6, (w - 0.2) / pillows - 0.06)
  const pillowDepth = Math.min(0.4, 0.22 * d)
  const pillowHeight = Math.min(0.11, 0.1 * h)
  // The blanket covers 62 % of the length from the foot, which is at −z, and leaves the pillows
  // free.
  const cover = 0.62 * (d - head)
  // Linen is narrower than the frame, and the blanket reaches 2 cm beyond the linen at the sides
  // and the foot, so their faces do not coincide.
  return [
    box('body', [w, frame, d], [0, frame / 2, 0]),
    box('linen', [w - 0.06, mattress, d - head - 0.06], [0, frame + mattress / 2, -head / 2]),
    box('body', [w, h, head], [0, h / 2, d / 2 - head / 2]),
    ...(pillows === 1 ? [0] : SIDES.map((side) => side * (pillowWidth / 2 + 0.05))).map((x) =>
      box(
        'pillow',
        [pillowWidth, pillowHeight, pillowDepth],
        [x, mattressTop + pillowHeight / 2, d / 2 - head - pillowDepth / 2 - 0.06],
        { taper: 0.78 },
      ),
    ),
    box(
      'blanket',
      [w - 0.02, 0.55 * mattress + Math.min(0.02, 0.03 * h), cover],
      [0, mattressTop - 0.275 * mattress + Math.min(0.012, 0.02 * h), -d / 2 + cover / 2 + 0.01],
    ),
    box('seam', [w - 0.1, 0.006, 0.006], [0, frame + 0.3 * mattress, -d / 2 + 0.024]),
    box(
      'blanket',
      [w - 0.05, Math.min(0.035, 0.06 * h), Math.min(0.09, 0.2 * cover)],
      [0, Math.min(h, frame + 0.85 * mattress), -d / 2 + 0.07],
    ),
  ]
}

/**
 * Legs end under the top, and the aprons run between them along the width only. All of it has the
 * role of body, so it gets the wood look.
 */
function table(...[w, d, h]: Sizes): FurniturePart[] {
  const top = Math.min(0.04, 0.2 * h)
  const leg = Math.min(0.06, 0.12 * w, 0.12 * d)
  const apron = Math.min(0.055, 0.1 * h)
  return [
    box('body', [w, top, d], [0, h - top / 2, 0], { grain: 'horizontal' }),
    ...legs(w, d, h - top, leg, 'body'),
    ...SIDES.map((side) =>
      box('body', [w - 2 * leg, apron, 0.5 * leg], [0, h - top - apron / 2, side * (d / 2 - leg)], {
        grain: 'horizontal',
      }),
    ),
  ]
}

/** `ratio`: how high the seat is, as a share of the whole. */
const chair =
  (ratio: number): Build =>
  (w, d, h) => {
    // A ratio above 0.6, as bar stools have, raises the limit from 0.5 to 0.82 m. A chair 0.9 m
    // high sits at 0.468, a stool of 1 m at 0.72.
    const seat = clamp(ratio * h, 0.2, ratio > 0.6 ? 0.82 : 0.5)
    const thickness = Math.min(0.05, 0.3 * seat)
    const leg = Math.min(0.04, 0.12 * w, 0.12 * d)
    const back = Math.min(0.04, 0.15 * d)
    // Keeps a low back even where the seat's lower limit uses up the height.
    const backHeight = Math.max(0.05, h - seat)
    // The back is three boards, the outer two moved forward by 5 % of the depth to form a shallow
    // curve. Each is 4 mm wider than a third, so no slit shows between them.
    return [
      ...legs(w, d, seat - thickness, leg, 'body'),
      box('cushion', [w, thickness, d], [0, seat - thickness / 2, 0]),
      ...[-1, 0, 1].map((k) =>
        box(
          'body',
          [w / 3 + 0.004, backHeight, back],
          [
            (k * w) / 3,
            seat + backHeight / 2,
            d / 2 - back / 2 - Math.abs(k) * 0.05 * d - 0.045 * backHeight,
          ],
          { tilt: 0.08 },
        ),
      ),
      ...SIDES.map((side) =>
        box('body', [w - 2 * leg, 0.6 * leg, 0.6 * leg], [0, 0.42 * seat, side * (d / 2 - leg)], {
          grain: 'horizontal',
        }),
      ),
    ]
  }

/** So thick are the parts on an appliance's front. With one common face they would flicker through each other. */
const ON_FRONT_M = 0.004

/**
 * The body gives up 4 mm at the front and still ends at d / 2 behind, so parts placed before −d /
 * 2 share no face with it.
 */
const appliance: Build = (w, d, h) => [
  box('body', [w, h, d - ON_FRONT_M], [0, h / 2, ON_FRONT_M / 2]),
]

/**
 * The gap at 0.3 of the height parts two doors. Handles span 0.12 to 0.28 and 0.54 to 0.70, one on
 * each side of it, and stand out about 2.5 cm beyond the depth.
 */
const fridge: Build = (w, d, h) => [
  ...appliance(w, d, h),
  box('gap', [0.96 * w, Math.min(0.012, 0.02 * h), ON_FRONT_M], [0, 0.3 * h, -d / 2 - 0.002]),
  ...[0.2, 0.62].map((share) =>
    box(
      'metal',
      [Math.min(0.025, 0.07 * w), 0.16 * h, 0.025],
      [-0.35 * w, share * h, -d / 2 - 0.012],
    ),
  ),
]

const airConditioner: Build = (w, d, h) => [
  ...appliance(w, d, h),
  box('gap', [0.92 * w, 0.07 * h, ON_FRONT_M], [0, 0.2 * h, -d / 2 - 0.002]),
]

/**
 * The screen leaves a frame of 4 % at each side and 6 % above and below.
 */
const television: Build = (w, d, h) => [
  ...appliance(w, d, h),
  box('screen', [0.92 * w, 0.88 * h, ON_FRONT_M], [0, 0.5 * h, -d / 2 - 0.002]),
]

/**
 * However deep the row says it is, the rail is drawn at most 8 cm deep, centred in its place.
 */
const curtainRail: Build = (w, d, h) => [box('body', [w, h, Math.min(d, 0.08)], [0, h / 2, 0])]

/** A box at the ceiling has no parts of its own. */
const BUILDERS: Record<Exclude<FurnitureType, 'box'>, Build> = {
  wardrobe,
  sofa,
  bed,
  table,
  chair: chair(0.52),
  tvstand: stand,
  kitchen_base: kitchenBase,
  kitchen_wall: wardrobe,
  fridge,
  kitchen_island: kitchenIsland,
  armchair: sofa,
  sideboard: stand,
  shelf,
  desk: table,
  bar_stool: chair(0.72),
  dining_table: table,
  coffee_table: table,
  air_conditioner: airConditioner,
  curtain_rail: curtainRail,
  tv: television,
}

const GLAZED_TEMPLATE = 'kitchen-wall-glass'

/**
 * The template matters for wall cabinets only; any other value there gives the plain wardrobe. A
 * box has no builder, so callers must deal with that type first.
 */
export function builderFor(type: Exclude<FurnitureType, 'box'>, templateId: unknown): Build {
  if (type === 'kitchen_wall' && templateId === GLAZED_TEMPLATE) return glazedCabinet
  return BUILDERS[type]
}
