// The demo companies' 3D catalogue: fixtures for the editor, things for a client to place, and the files
// of their models. All of it is made at the first question.

import type { ModelMount } from '../../../src/core/catalog-model/types.ts'
import type { LampCategory } from '../../../src/core/three-d-project/lamp-kinds.ts'
import { writeGlb } from './glb.ts'
import { DEMO_MODELS, type DemoModel } from './models.ts'

const FOLDER = '/assets/demo-catalog'

/**
 * `rubles` becomes the item's price. A null model is for things without a 3D file, such as the LED
 * strip.
 */
type Item = [
  id: string,
  name: string,
  category: LampCategory | 'floor-lamp' | 'wall-lamp' | 'decor',
  rubles: number,
  unit: string,
  model: keyof typeof DEMO_MODELS | null,
]

const ITEMS: Item[] = [
  ['spot-recessed', 'Спот встраиваемый, белый', 'spot', 650, 'шт.', 'recessedSpot'],
  ['spot-surface', 'Спот накладной, чёрный', 'spot', 1450, 'шт.', 'surfaceSpot'],
  ['track-1m', 'Трек 1 м с тремя светильниками', 'track', 9800, 'шт.', 'track'],
  ['chandelier-balls', 'Люстра с шестью плафонами', 'chandelier', 18_900, 'шт.', 'chandelier'],
  ['chandelier-dome', 'Подвесной светильник «Купол»', 'chandelier', 7400, 'шт.', 'pendant'],
  ['led-warm', 'Светодиодная лента, тёплый свет', 'led', 620, 'м', null],
  ['floor-lamp', 'Торшер с абажуром', 'floor-lamp', 8900, 'шт.', 'floorLamp'],
  ['plant', 'Комнатное растение в кашпо', 'decor', 4200, 'шт.', 'plant'],
  ['mirror', 'Зеркало круглое, 80 см', 'decor', 6700, 'шт.', 'mirror'],
  ['wall-lamp', 'Бра с круглым плафоном', 'wall-lamp', 3900, 'шт.', 'wallLamp'],
]

/** From the model to the surface that holds it. */
const DIRECTIONS: Record<ModelMount['type'], ModelMount['direction']> = {
  floor: { x: 0, y: -1, z: 0 },
  ceiling: { x: 0, y: 1, z: 0 },
  wall: { x: 0, y: 0, z: -1 },
}

/**
 * Kept as long as the process runs, and shared: every caller gets the same list, so nobody may
 * change it. If `make` throws, this stays null and the next question tries again.
 */
let made: ReturnType<typeof make> | null = null
const catalog = () => {
  made ??= make()
  return made
}

export const threeDCatalog = () => catalog().items

/** Undefined: no model has this address. */
export const modelFile = (address: string) => catalog().files.get(address)

/**
 * Items and files come from one pass, since the address in an item must be a key in `files`.
 */
function make() {
  const files = new Map<string, Uint8Array<ArrayBuffer>>()
  const items = ITEMS.map(([id, name, category, price, unit, modelName]) => {
    const item = { id, name, category, price, unit, currency: 'RUB' }
    // Without a model there is nothing to measure, so the size is fixed, and the item has neither
    // `assetUrl` nor `model`.
    if (!modelName) return { ...item, widthMm: 10, heightMm: 2 }
    const { address, bytes, model } = describe(DEMO_MODELS[modelName], name)
    files.set(address, bytes)
    const { x, y, z } = model.dimensions
    // Width is the larger horizontal side, in whole millimetres: 0.3 by 0.45 m and 1.6 m high
    // gives 450 and 1600.
    const [widthMm, heightMm] = [Math.max(x, z), y].map((metres) => Math.round(metres * 1000))
    return { ...item, widthMm, heightMm, assetUrl: address, model }
  })
  return { items, files }
}

/**
 * Size, version and triangle count are taken from the written file, so they can't differ from what
 * is served.
 */
function describe({ slug, mount, categoryName, tags, parts }: DemoModel, name: string) {
  const { bytes, version, triangleCount, bounds } = writeGlb(name, parts)
  const { min, max } = bounds
  // The version is part of the address, so a model with a new version gets a new one. The mount
  // point is the origin, so `parts` have to be built around the spot where the model is held.
  return {
    address: `${FOLDER}/${slug}-${version}.glb`,
    bytes,
    model: {
      units: 'm',
      upAxis: 'Y',
      dimensions: { x: max.x - min.x, y: max.y - min.y, z: max.z - min.z },
      mount: { type: mount, point: { x: 0, y: 0, z: 0 }, direction: DIRECTIONS[mount] },
      polygonLimit: triangleCount,
      textureLimit: 1,
      license: 'Демо-модель проекта',
      categoryName,
      tags,
      version,
      bounds,
    },
  }
}
