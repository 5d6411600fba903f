// The lamps and things of the demo's 3D catalogue, built of simple bodies. What hangs has its top at
// height 0, what stands its foot, and what is fixed to a wall its back at depth 0.

import type { ModelMount } from '../../../src/core/catalog-model/types.ts'
import type { Part } from './glb.ts'
import {
  ball,
  box,
  cylinder,
  moved,
  onWall,
  rod,
  type Triangles,
  turned,
  turnedY,
} from './shapes.ts'

/**
 * Parts are split by material and not by function: one part has one colour and finish and a flat
 * list of triangles, so all brass pieces of a lamp go into a single part.
 */
export interface DemoModel {
  /** The name of the model's file begins with it. */
  slug: string
  /**
   * The mount also decides where the origin of the triangles must lie. Changing it alone would,
   * for example, leave a lamp built downwards from 0 with its body below the floor.
   */
  mount: ModelMount['type']
  categoryName: string
  tags: string[]
  parts: Part[]
}

/**
 * Finishes to be spread into a part next to its triangles. A key written after the spread replaces
 * the value from here.
 */
const BLACK = { color: '#1d1f22', roughness: 0.45, metalness: 0.6 }
const BRASS = { color: '#c9a35c', roughness: 0.28, metalness: 0.95 }
const WHITE = { color: '#f4f4f1', roughness: 0.6 }
const LIGHT = { color: '#fff1d6', roughness: 0.4, glow: 1 }

/** The same body several times around the middle. */
const around = (count: number, body: Triangles): Triangles =>
  Array.from({ length: count }, (_, index) => turnedY(body, (index * 360) / count)).flat()

/**
 * The profile runs out along the top, down the outside and back in along the underside, because
 * turned() takes the outer side of the faces from that order; reversed, the ring would face
 * inwards. It stays open in the middle, and the glowing disc of radius 0.0305 fills the hole of
 * 0.03, its edge reaching 0.5 mm into the metal.
 */
const recessedSpot: DemoModel = {
  slug: 'recessed-spot',
  mount: 'ceiling',
  categoryName: 'Точечный свет',
  tags: ['спот', 'встраиваемый'],
  parts: [
    {
      ...WHITE,
      triangles: turned([
        [0.03, 0],
        [0.045, 0],
        [0.045, -0.004],
        [0.041, -0.009],
        [0.034, -0.009],
        [0.03, -0.002],
      ]),
    },
    { ...LIGHT, triangles: cylinder(0.0305, -0.001, -0.004) },
  ],
}

/**
 * After the rim at -0.12 the profile climbs back inside to -0.1, which sets the light 2 cm deep.
 * The disc of 0.0285 covers the opening of 0.028, and the brass band of 0.0405 stands 0.5 mm proud
 * of the body, so that the two surfaces do not coincide.
 */
const surfaceSpot: DemoModel = {
  slug: 'surface-spot',
  mount: 'ceiling',
  categoryName: 'Точечный свет',
  tags: ['спот', 'накладной', 'цилиндр'],
  parts: [
    {
      ...BLACK,
      triangles: turned([
        [0, 0],
        [0.038, 0],
        [0.04, -0.002],
        [0.04, -0.118],
        [0.038, -0.12],
        [0.034, -0.12],
        [0.028, -0.1],
      ]),
    },
    { ...BRASS, triangles: cylinder(0.0405, -0.09, -0.094) },
    { ...LIGHT, triangles: cylinder(0.0285, -0.099, -0.102) },
  ],
}

/**
 * Returns the housing first and the lens second, an order the track relies on. The lean is in
 * radians from straight down, positive towards +x.
 */
const trackHead = (x: number, lean: number): Triangles[] => {
  // The head ends 0.13 from the joint at -0.07, along the lean. For x 0.36 and lean 0.5 that is x
  // 0.36 + 0.062 = 0.422 and y -0.07 - 0.114 = -0.184.
  const [top, end] = [-0.07, { x: x + 0.13 * Math.sin(lean), y: -0.07 - 0.13 * Math.cos(lean) }]
  // The lens goes 2 mm further in the same direction, so it shows in front of the housing's flat
  // end instead of lying in it.
  const lens = { x: end.x + 0.002 * Math.sin(lean), y: end.y - 0.002 * Math.cos(lean) }
  return [
    [
      ...rod([x, 0, 0], [x, top, 0], 0.008),
      ...rod([x, top + 0.015, 0], [end.x, end.y, 0], 0.032, 24),
    ],
    rod([end.x, end.y, 0], [lens.x, lens.y, 0], 0.026, 24),
  ]
}
/**
 * Built once, because the housings and the lenses of the same heads go into two different parts.
 */
const trackHeads = [trackHead(-0.36, -0.5), trackHead(0, 0.25), trackHead(0.36, 0.5)]

/**
 * The bar is 0.03 high and centred at -0.015, which puts its top at exactly 0. The necks of the
 * heads start at 0 too and so pass through the bar.
 */
const track: DemoModel = {
  slug: 'track',
  mount: 'ceiling',
  categoryName: 'Трековый свет',
  tags: ['трек', 'шинопровод', 'поворотный'],
  parts: [
    {
      ...BLACK,
      triangles: [
        ...box([1, 0.03, 0.036], [0, -0.015, 0]),
        ...trackHeads.flatMap(([body = []]) => body),
      ],
    },
    { ...LIGHT, triangles: trackHeads.flatMap(([, lens = []]) => lens) },
  ],
}

/**
 * One arm is modelled along +x and moved out before it is copied, since around() turns about the
 * axis through the origin. Both calls need the same count, or the balls would miss their cups. A
 * ball reaches down to -0.31 - 0.065 = -0.375 and sinks 1 cm into its cup, whose top is at -0.365.
 */
const chandelier: DemoModel = {
  slug: 'chandelier',
  mount: 'ceiling',
  categoryName: 'Люстры',
  tags: ['люстра', 'шары', 'гостиная'],
  parts: [
    {
      ...BRASS,
      triangles: [
        ...turned([
          [0, 0],
          [0.07, 0],
          [0.07, -0.012],
          [0.03, -0.032],
          [0.008, -0.04],
          [0.008, -0.36],
          [0.024, -0.372],
          [0.024, -0.41],
          [0, -0.43],
        ]),
        ...around(6, [
          ...rod([0.01, -0.39, 0], [0.2, -0.43, 0], 0.006),
          ...rod([0.2, -0.43, 0], [0.275, -0.39, 0], 0.006),
          ...moved(cylinder(0.022, -0.365, -0.395), [0.275, 0, 0]),
        ]),
      ],
    },
    { ...LIGHT, triangles: around(6, ball(0.065, [0.275, -0.31, 0])) },
  ],
}

/**
 * The shade is a single layer open at both ends, hence isThin. Its upper hole of radius 0.03 at
 * -0.52 is filled by the brass cap, which spans -0.48 to -0.53, and the bulb ends at -0.68, above
 * the shade's rim at -0.74.
 */
const pendant: DemoModel = {
  slug: 'pendant',
  mount: 'ceiling',
  categoryName: 'Люстры',
  tags: ['подвес', 'купол', 'над столом'],
  parts: [
    {
      color: '#2f5d54',
      roughness: 0.35,
      isThin: true,
      triangles: turned([
        [0.03, -0.52],
        [0.06, -0.53],
        [0.13, -0.57],
        [0.19, -0.64],
        [0.22, -0.74],
      ]),
    },
    {
      ...BRASS,
      triangles: [
        ...cylinder(0.05, 0, -0.02),
        ...cylinder(0.003, -0.02, -0.48, 8),
        ...cylinder(0.03, -0.48, -0.53),
      ],
    },
    { ...LIGHT, triangles: ball(0.05, [0, -0.63, 0]) },
  ],
}

/**
 * The pole starts at 0.02, inside the base that is 0.03 high in the middle, and ends at 1.5 inside
 * the bulb, so no gap shows at either end.
 */
const floorLamp: DemoModel = {
  slug: 'floor-lamp',
  mount: 'floor',
  categoryName: 'Торшеры',
  tags: ['торшер', 'абажур'],
  parts: [
    {
      ...BLACK,
      triangles: [
        ...turned([
          [0, 0.03],
          [0.1, 0.028],
          [0.15, 0.014],
          [0.15, 0],
          [0, 0],
        ]),
        ...cylinder(0.011, 1.5, 0.02, 16),
      ],
    },
    {
      color: '#efe4cf',
      roughness: 0.9,
      glow: 0.45,
      isThin: true,
      triangles: turned([
        [0.14, 1.6],
        [0.22, 1.3],
      ]),
    },
    { ...LIGHT, triangles: ball(0.045, [0, 1.46, 0]) },
  ],
}

/** A bent blade with a fold along its middle. */
function leaf(length: number, lean: number, width: number): Triangles {
  // Seven segments of four triangles each, 84 corners for a leaf. The plant has 17 leaves, so a
  // higher number quickly makes its file larger.
  const steps = 7
  const row = (step: number) => {
    const share = step / steps
    // Here the lean is a ratio, not an angle: more of it carries the tip further out and lower.
    // Length 0.62 with lean 0.62 ends 0.384 out and at height 0.36 + 0.62 * 0.721 = 0.807. The
    // 0.36 is the height of the plant's pot and has to change with it.
    const [out, up] = [
      length * lean * share ** 1.5,
      0.36 + length * (share - 0.45 * lean * share ** 2),
    ]
    // The sine starts at 0.37 of the width, is fullest at about 43 percent of the length and falls
    // to 0 at the tip. The added millimetre keeps the last triangles from collapsing to no area.
    const half = width * Math.sin(Math.PI * (0.12 + 0.88 * share)) + 0.001
    // Both edges lie higher than the middle by 0.35 of the half width, which makes the fold. The
    // 0.03 keeps the stems in a ring around the axis instead of all in one point.
    return {
      middle: [out + 0.03, up, 0] as const,
      left: [out + 0.03, up + half * 0.35, half] as const,
      right: [out + 0.03, up + half * 0.35, -half] as const,
    }
  }
  // Neighbouring segments compute their common row from the same step, so they meet without a gap.
  // The two halves list their corners in mirrored order to face the same side, up and towards the
  // stem.
  return Array.from({ length: steps }, (_, step) => {
    const [low, high] = [row(step), row(step + 1)]
    return [
      ...[low.middle, low.left, high.left, low.middle, high.left, high.middle],
      ...[low.middle, high.middle, high.right, low.middle, high.right, low.right],
    ]
  }).flat()
}

/**
 * Three rings of leaves, each longer and more upright than the one before. The turns by 25 and 50
 * degrees keep the rings from starting at the same angle.
 */
const plant: DemoModel = {
  slug: 'plant',
  mount: 'floor',
  categoryName: 'Растения',
  tags: ['цветок', 'кашпо', 'зелень'],
  parts: [
    {
      color: '#e8e3da',
      roughness: 0.75,
      triangles: turned([
        [0.15, 0.36],
        [0.17, 0.36],
        [0.17, 0.34],
        [0.12, 0],
        [0, 0],
      ]),
    },
    {
      color: '#3b2d22',
      roughness: 1,
      triangles: cylinder(0.152, 0.34, 0.33),
    },
    {
      color: '#3f7a43',
      roughness: 0.6,
      isThin: true,
      triangles: [
        ...around(7, leaf(0.62, 0.62, 0.055)),
        ...turnedY(around(6, leaf(0.78, 0.36, 0.05)), 25),
      ],
    },
    {
      color: '#5f9c52',
      roughness: 0.6,
      isThin: true,
      triangles: turnedY(around(4, leaf(0.9, 0.14, 0.045)), 50),
    },
  ],
}

/**
 * Built lying flat like a plate and then tipped by onWall, so heights in the profile become
 * distances from the wall. The glass ends at 0.024, 2 mm behind the frame's inner edge, and
 * reaches 2 mm under it.
 */
const mirror: DemoModel = {
  slug: 'mirror',
  mount: 'wall',
  categoryName: 'Зеркала',
  tags: ['зеркало', 'круглое'],
  parts: [
    {
      ...BRASS,
      triangles: onWall(
        turned(
          [
            [0.37, 0.026],
            [0.385, 0.03],
            [0.4, 0.026],
            [0.4, 0],
            [0, 0],
          ],
          64,
        ),
      ),
    },
    {
      color: '#dfe6ea',
      roughness: 0.04,
      metalness: 1,
      triangles: onWall(cylinder(0.372, 0.024, 0.004, 64)),
    },
  ],
}

/**
 * Only the plate is laid on the wall; the cup stays upright and is moved to the end of the rod at
 * depth 0.1. The ball's lowest point, 0.015, lies inside the cup, whose top is at 0.02.
 */
const wallLamp: DemoModel = {
  slug: 'wall-lamp',
  mount: 'wall',
  categoryName: 'Бра',
  tags: ['бра', 'настенный'],
  parts: [
    {
      ...BRASS,
      triangles: [
        ...onWall(cylinder(0.05, 0.018, 0)),
        ...rod([0, 0, 0.01], [0, 0, 0.1], 0.007),
        ...moved(cylinder(0.022, 0.02, -0.02), [0, 0, 0.1]),
      ],
    },
    { ...LIGHT, triangles: ball(0.065, [0, 0.08, 0.1]) },
  ],
}

export const DEMO_MODELS = {
  recessedSpot,
  surfaceSpot,
  track,
  chandelier,
  pendant,
  floorLamp,
  plant,
  mirror,
  wallLamp,
}
