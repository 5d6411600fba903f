// Three furnished rooms that together have all that a scene must be able to draw.

import type { ProjectItem } from '../../core/furniture-shapes/index.ts'
import {
  buildRoomSpec,
  type PlanPoint,
  type RoomSpec,
  roomOutline,
} from '../../core/room-spec/index.ts'
import {
  normaliseClientObstacle,
  type ProjectRoom,
  templateFor,
} from '../../core/three-d-project/index.ts'
import type { OpeningCovering } from '../../core/three-d-room/index.ts'

export type SheetRoom = ProjectRoom & {
  /**
   * Walls, openings and ceiling steps are drawn from this. `room` takes `contour` and `height`
   * from it too, so whoever builds such an object by hand has to keep the three in agreement.
   */
  roomSpec: RoomSpec
  /**
   * Tied to the openings of `roomSpec` by id, where `o0` is the first opening in the list.
   */
  openingCoverings: OpeningCovering[]
  /** Where a visitor stands. */
  standing: PlanPoint
}

/**
 * Furniture is placed in metres, with `z` along the plan's y axis and the turn in degrees, whereas
 * corners and openings are given in millimetres. `more` holds whatever should differ from the
 * template.
 */
type Piece = [type: string, x: number, z: number, rotationY?: number, more?: object]
/**
 * A wall goes by the id of the corner where it begins, and the offset runs from that corner. The
 * living room's door on `v3`, 300 along and 900 wide, starts at the corner (0, 4000) and so takes
 * up y 3700 down to 2800.
 */
type Opening = [
  type: string,
  wallId: string,
  offset: number,
  width: number,
  height: number,
  sill?: number,
]

/** The third number bends the wall that begins there outwards by so many millimetres. */
const vertex = ([xMm, yMm, sagittaMm]: number[], index: number) => ({
  id: `v${index}`,
  xMm,
  yMm,
  ...(sagittaMm && { arc: { sagittaMm, side: 'out' } }),
})

/**
 * Ids come from the place in the list, so putting a new opening before others renames those after
 * it, and the keys of `blinds` have to follow. A door that names no sill gets 0.
 */
const opening = (
  [type, wallId, offsetMm, widthMm, heightMm, sillMm = 0]: Opening,
  index: number,
) => ({
  id: `o${index}`,
  type,
  wallId,
  fromVertexId: wallId,
  origin: 'manual',
  confirmed: true,
  offsetMm,
  widthMm,
  heightMm,
  sillMm,
})

function item([type, x, z, rotationY = 0, more]: Piece, index: number): ProjectItem {
  // The order of the spreads decides who wins: the template comes first, then the place, then
  // `more`. The bedroom's wardrobe thus keeps its template but for a width of 2 and a height of
  // 2.7. The id is made from the index, so the kitchen's four chairs stay apart.
  const piece = { ...templateFor(type), id: `item-${index}`, type, x, z, rotationY, ...more }
  return normaliseClientObstacle(piece, () => `item-${index}`)
}

function room(
  [x, z]: [x: number, z: number],
  measured: { corners: number[][]; heightMm: number; openings: Opening[]; more?: object },
  furniture: Piece[],
  blinds: Record<string, number[]> = {},
): SheetRoom {
  const { corners, heightMm, openings, more } = measured
  // `map` hands over the index as well, which makes the ids `v0`, `v1` and so on that the openings
  // refer to.
  const vertices = corners.map(vertex)
  const { spec, error } = buildRoomSpec({
    measurement: { mode: 'contour', vertices, heightMm },
    openings: openings.map(opening),
    ...more,
  })
  // `ROOMS` is filled while the module loads, so one room with a wrong measurement makes the whole
  // import fail, and with it `openRoom` for every room.
  if (!spec) throw new Error(error)
  return {
    roomSpec: spec,
    contour: roomOutline(spec),
    height: spec.height,
    openings: [],
    standing: { x, z },
    obstacles: furniture.map(item),
    openingCoverings: Object.entries(blinds).map(([openingId, leaves]) => ({
      openingId,
      covering: 'roller',
      leaves,
    })),
  }
}

/**
 * Furniture is set by hand to match the openings. The living room's window starts at 1650 and is
 * 1900 wide, so its middle is at 2600, where sofa and curtain rail stand with x 2.6. Whoever moves
 * one has to move the others.
 */
export const ROOMS = {
  living: room(
    [4.7, 3.5],
    {
      corners: [
        [0, 0],
        [5200, 0],
        [5200, 4000],
        [0, 4000],
      ],
      heightMm: 2700,
      openings: [
        ['window', 'v0', 1650, 1900, 1450, 850],
        ['door', 'v3', 300, 900, 2050],
      ],
    },
    [
      ['sofa', 2.6, 0.55, 180],
      ['coffee_table', 2.6, 1.75],
      ['armchair', 4.5, 1.6, 90],
      ['shelf', 0.25, 0.7, -90],
      ['tvstand', 2.6, 3.72],
      ['tv', 2.6, 3.88],
      ['curtain_rail', 2.6, 0.12, 180, { elevation: 2.45 }],
    ],
    { o0: [0.45, 0.2] },
  ),
  kitchen: room(
    [3.1, 4.8],
    {
      corners: [
        [0, 0],
        [6000, 0],
        [6000, 3000],
        [3500, 3000],
        [3500, 5200],
        [0, 5200],
      ],
      heightMm: 2800,
      openings: [
        ['window', 'v0', 900, 1500, 1400, 900],
        ['door', 'v5', 900, 900, 2050],
      ],
      more: {
        ceilingZones: [
          {
            id: 'low',
            heightMm: 2500,
            origin: 'manual',
            confirmed: true,
            boundary: [
              [3500, 0],
              [6000, 0],
              [6000, 3000],
              [3500, 3000],
            ].map(([xMm, yMm], index) => ({
              id: `p${index}`,
              xMm,
              yMm,
            })),
          },
        ],
      },
    },
    [
      ['kitchen_base', 4.75, 0.3, 180],
      ['kitchen_wall', 4.75, 0.18, 180],
      ['fridge', 5.6, 1.2, 90],
      ['kitchen_island', 4.3, 1.95],
      ['bar_stool', 3.9, 2.62],
      ['bar_stool', 4.7, 2.62],
      ['dining_table', 1.7, 3.4],
      ['chair', 1.3, 2.85, 180],
      ['chair', 2.1, 2.85, 180],
      ['chair', 1.3, 3.95],
      ['chair', 2.1, 3.95],
      ['sideboard', 0.25, 1.6, -90],
      ['air_conditioner', 0.13, 2.6, -90],
    ],
  ),
  bedroom: room(
    [4.1, 3.1],
    {
      corners: [
        [0, 0],
        [4600, 0, 500],
        [4600, 3800],
        [0, 3800],
      ],
      heightMm: 2700,
      openings: [
        ['glass_door_balcony', 'v0', 700, 1600, 2200],
        ['door', 'v3', 250, 850, 2050],
      ],
      more: {
        obstacles: [
          {
            id: 'column',
            type: 'column',
            attach: 'floor',
            origin: 'manual',
            confirmed: true,
            xMm: 4400,
            yMm: 200,
            widthMm: 350,
            depthMm: 350,
            heightMm: 2700,
            rotationDeg: 0,
          },
        ],
      },
    },
    [
      ['bed', 1.05, 1.5, -90],
      ['wardrobe', 2.6, 3.48, 0, { width: 2, height: 2.7 }],
      ['desk', 3.4, 0.38, 180],
      ['chair', 3.4, 0.95],
      ['table', 4.4, 2, 90, { width: 0.9, depth: 0.6 }],
      ['box', 1.3, 3.5, 0, { width: 0.6, depth: 0.5 }],
    ],
    { o0: [0.6, 0] },
  ),
} satisfies Record<string, SheetRoom>
