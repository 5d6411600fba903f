// Rooms and a catalogue for the tests of designs.

import { built, vertices } from '../room-spec/sample-rooms.ts'
import { designRoom } from './index.ts'

/**
 * Takes metres and writes the contour in millimetres: 5 by 4 gives "0 0, 5000 0, 5000 4000, 0
 * 4000". `features` is spread last, so a `measurement` among them replaces the whole rectangle
 * instead of being merged into it.
 */
export const rectangleRoom = (widthM: number, depthM: number, features: object = {}) => {
  const [w, d] = [widthM * 1000, depthM * 1000]
  return built({
    measurement: {
      mode: 'contour',
      vertices: vertices(`0 0, ${w} 0, ${w} ${d}, 0 ${d}`),
      heightMm: 2700,
    },
    ...features,
  })
}

const VERSION = '0123456789abcdef01234567'

function model(
  id: string,
  type: 'floor' | 'ceiling' | 'wall',
  [x, y, z]: [number, number, number],
) {
  // Points out of the model at its mount point: down from the underside of a floor model, up from
  // the top of a ceiling one, along +z from a wall one. The point below has to lie on that same
  // face of `bounds`.
  const direction = { floor: [0, -1, 0], ceiling: [0, 1, 0], wall: [0, 0, 1] }[type]
  return {
    id,
    name: id,
    category: type === 'ceiling' ? 'chandelier' : 'furniture',
    assetUrl: `/assets/demo/${id}-${VERSION}.glb`,
    model: {
      units: 'm',
      upAxis: 'Y',
      dimensions: { x, y, z },
      mount: {
        type,
        point: { x: 0, y: type === 'ceiling' ? y : 0, z: type === 'wall' ? z / 2 : 0 },
        direction: { x: direction[0], y: direction[1], z: direction[2] },
      },
      polygonLimit: 1000,
      textureLimit: 512,
      license: 'Своя',
      categoryName: 'Предметы',
      tags: [],
      version: VERSION,
      bounds: { min: { x: -x / 2, y: 0, z: -z / 2 }, max: { x: x / 2, y, z: z / 2 } },
    },
  }
}

export const catalog = [
  model('lamp', 'ceiling', [0.5, 0.4, 0.5]),
  model('chest', 'floor', [0.8, 0.9, 0.4]),
  model('mirror', 'wall', [0.6, 1, 0.05]),
]

/**
 * The id comes from the model alone, so a second placement of one model needs its own `id` in
 * `more`, which overrides any member here.
 */
export const placement = (
  modelId: string,
  [x, y, z]: [number, number, number],
  more: object = {},
) => ({
  id: `my-${modelId}`,
  modelId,
  modelVersion: VERSION,
  position: { x, y, z },
  rotationY: 0,
  scale: { x: 1, y: 1, z: 1 },
  ...more,
})

export const furnished = (widthM: number, depthM: number, features?: object, items?: object[]) =>
  designRoom(rectangleRoom(widthM, depthM, features), catalog, { sceneObstacles: items })
