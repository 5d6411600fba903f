// The light sources of a ceiling design. A phone can draw few of them: where more lamps hang, some glow, but give no
// light.

import { type Object3D, RectAreaLight, SpotLight } from 'three'
import type { PlanPoint } from '../../../core/room-spec/index.ts'
import { dist } from '../../../core/room-spec/polygons.ts'
import { shadowLightIndices } from '../../../scene/room-details/index.ts'

export const MAX_LIGHTS = 6
const COLOR = '#ffe5ba'
const STRIP_INTENSITY = 65

export type Lamp = SpotLight | RectAreaLight

/** A flat light that shines down. `turn`: radians about the vertical, as the scene turns objects. */
interface Strip extends PlanPoint {
  y: number
  length: number
  turn: number
  width?: number
  intensity?: number
}

export type Lamps = ReturnType<typeof createLamps>

export function createLamps(parent: Object3D) {
  const lamps: Lamp[] = []

  function add(lamp: Lamp) {
    lamp.userData.base = lamp.intensity
    lamps.push(lamp)
    parent.add(lamp)
  }

  return {
    lamps,

    addSpot({ x, y, z }: PlanPoint & { y: number }, intensity: number) {
      const range = Math.max(8, 3 * y)
      const spot = new SpotLight(COLOR, intensity, range, Math.PI / 3, 0.65, 2)
      spot.position.set(x, y, z)
      spot.target.position.set(x, 0, z)
      const { shadow } = spot
      shadow.mapSize.set(512, 512)
      shadow.bias = -0.00015
      shadow.normalBias = 0.015
      shadow.camera.near = 0.05
      shadow.camera.far = range
      parent.add(spot.target)
      add(spot)
    },

    addStrip({ x, y, z, length, turn, width = 0.08, intensity = STRIP_INTENSITY }: Strip) {
      const strip = new RectAreaLight(COLOR, intensity, length, width)
      strip.position.set(x, y, z)
      // First down, then along the strip.
      strip.rotation.set(-Math.PI / 2, turn, 0, 'YXZ')
      add(strip)
    },

    /** Call it once all lamps hang: two of them throw shadows. */
    castShadows() {
      const places = lamps.map((lamp) => ({
        x: lamp.position.x,
        z: lamp.position.z,
        spot: lamp instanceof SpotLight,
      }))
      for (const index of shadowLightIndices(places)) {
        const lamp = lamps[index]
        if (lamp) lamp.castShadow = true
      }
    },
  }
}

/**
 * The places of as many lamps as can be drawn, as far apart as possible: with all light at one end, a room would be
 * darker for having more lamps.
 */
export function farthestApart<Place extends PlanPoint>(places: readonly Place[]): readonly Place[] {
  let best = { lit: places.slice(0, MAX_LIGHTS), crowding: Number.POSITIVE_INFINITY }
  function choose(lit: Place[], others: readonly Place[], crowding: number) {
    if (crowding >= best.crowding) return
    if (lit.length === MAX_LIGHTS) best = { lit, crowding }
    else
      others.forEach((next, index) => {
        // With so high a power the nearest pair decides, and among equally near ones, as in a grid, their number.
        const more = lit.reduce((sum, one) => sum + dist(one, next) ** -12, crowding)
        choose([...lit, next], others.slice(index + 1), more)
      })
  }
  choose([], places, 0)
  return best.lit
}
