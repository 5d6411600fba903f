// A large furnished room as the service releases it, for tests and measurements.

import {
  type CatalogPlacement,
  CEILING_PRESETS,
  type CeilingDesign,
  designRoom,
  presetDesign,
  snapshotCatalog,
  variantsForProject,
} from '../../core/design-commands/index.ts'
import { FURNITURE_TYPES } from '../../core/furniture-shapes/index.ts'
import { buildRoomSpec } from '../../core/room-spec/index.ts'
import { templateFor } from '../../core/three-d-project/index.ts'

/**
 * Millimetres, in order around the room: 9 by 7 metres, with the middle third of both long sides
 * set 400 mm inwards. A corner's place in the list becomes its id, so inserting one before `v5`
 * would move the windows to another wall.
 */
const CORNERS = [
  [0, 0],
  [3000, 0],
  [3000, 400],
  [6000, 400],
  [6000, 0],
  [9000, 0],
  [9000, 7000],
  [6000, 7000],
  [6000, 6600],
  [3000, 6600],
  [3000, 7000],
  [0, 7000],
]
const SPOTS = 12
const PLACEMENTS = 10

/** 12 corners, 20 pieces of furniture, 12 lamps and 10 placed models of the given catalogue. */
export function sampleRelease(catalog: unknown, modelId = 'plant') {
  // Both windows are on the 7000 mm wall from `v5` (9000, 0) to `v6`. Measured from `v5` they take
  // up 700–1900 and 5700–6900, so they neither overlap nor pass the corner.
  const { spec, error } = buildRoomSpec({
    measurement: {
      mode: 'contour',
      heightMm: 2700,
      vertices: CORNERS.map(([xMm, yMm], index) => ({ id: `v${index}`, xMm, yMm })),
    },
    openings: [700, 5700].map((offsetMm, index) => ({
      id: `o${index}`,
      type: 'window',
      wallId: 'v5',
      fromVertexId: 'v5',
      offsetMm,
      widthMm: 1200,
      heightMm: 1400,
      sillMm: 900,
      origin: 'manual',
      confirmed: true,
    })),
  })
  if (!spec) throw new Error(error)
  // Rows of five, in metres: index 7 stands at x = 1 + 1.75 × 2 = 4.5 and z = 1.2 + 1 = 2.2. The
  // last row is at z = 4.2, which leaves the strip by the far wall to the placed models.
  const obstacles = FURNITURE_TYPES.slice(0, 20).map((type, index) => ({
    ...templateFor(type),
    id: `item-${index}`,
    type,
    rotationY: 0,
    x: 1 + 1.75 * (index % 5),
    z: 1.2 + Math.floor(index / 5),
  }))
  const placementCatalog = snapshotCatalog(catalog)
  const context = designRoom(spec, placementCatalog, { snapshot: true, sceneObstacles: obstacles })
  const [variant, ...others] = variantsForProject({}, context)
  const [spots] = CEILING_PRESETS
  const model = placementCatalog.find(({ id }) => id === modelId)
  if (!variant || !spots || !model) throw new Error(`The catalogue has no ${modelId}`)
  // One row from x = 0.6 to 8.25 at z = 5.8, beyond the furniture. The version is read from the
  // snapshot, so the placements name the same model that the release carries.
  const placements = Array.from(
    { length: PLACEMENTS },
    (_, index): CatalogPlacement => ({
      id: `placed-${index}`,
      modelId,
      modelVersion: model.version,
      rotationY: 0,
      position: { x: 0.6 + 0.85 * index, y: 0, z: 5.8 },
      scale: { x: 1, y: 1, z: 1 },
    }),
  )
  // The number of lamps goes in before the preset is applied, the placements after it, so that
  // they replace whatever list the preset returns.
  const design: CeilingDesign = {
    ...presetDesign({ ...variant.design, spotCount: SPOTS }, spots, context),
    placements,
  }
  return {
    roomSpec: spec,
    placementCatalog,
    scene: { obstacles },
    variants: [{ ...variant, design }, ...others],
  }
}
