// Plausible light at a small price: where the sun comes in, which windows glow, how bright the rest is
// by day and in the evening, and which two lamps throw shadows.

import type { Point3 } from '../../core/catalog-model/types.ts'
import {
  type PlanPoint,
  pointOnWall,
  type RoomSpec,
  type SpecOpening,
} from '../../core/room-spec/index.ts'
import { isGlazed } from './details.ts'

export interface SunPath {
  /** The opening that the sun comes through. */
  opening: string
  target: Point3
  /** Unit vector of the light's way into the room. */
  direction: Point3
}

export interface WindowLightPanel {
  openingId: string
  width: number
  height: number
  position: Point3
  target: Point3
}

/** `direct` is a factor for the design's lamps, the others are intensities. */
export interface LightBalance {
  direct: number
  hemisphere: number
  ambient: number
  environment: number
}

const MAX_WINDOW_LIGHTS = 2
const FRAME_M = 0.12
const SMALLEST_PANEL_M = 0.02
const BEFORE_WINDOW_M = 0.025
const DAY = { hemisphere: 0.55, ambient: 0.12, environment: 0.28 }

const radians = (degrees: number) => (degrees * Math.PI) / 180

export function sunThroughWindow(
  spec: RoomSpec,
  { elevationDeg = 38, sideDeg = 22 } = {},
): SunPath | null {
  const [opening] = largestWindows(spec)
  const place = opening && placeOf(spec, opening)
  if (!place) return null
  const { centre, inward } = place
  const [cos, sin] = [Math.cos(radians(sideDeg)), Math.sin(radians(sideDeg))]
  const x = inward.x * cos - inward.z * sin
  const z = inward.x * sin + inward.z * cos
  const down = Math.tan(radians(elevationDeg))
  const length = Math.hypot(x, down, z)
  return {
    opening: opening.id,
    target: centre,
    direction: { x: x / length, y: -down / length, z: z / length },
  }
}

export function windowLightPanels(spec: RoomSpec): WindowLightPanel[] {
  return largestWindows(spec)
    .slice(0, MAX_WINDOW_LIGHTS)
    .flatMap((opening) => {
      const place = placeOf(spec, opening)
      if (!place) return []
      const { centre, inward } = place
      const inside = (distance: number): Point3 => ({
        x: centre.x + inward.x * distance,
        y: centre.y,
        z: centre.z + inward.z * distance,
      })
      return [
        {
          openingId: opening.id,
          width: Math.max(SMALLEST_PANEL_M, opening.width - FRAME_M),
          height: Math.max(SMALLEST_PANEL_M, opening.height - FRAME_M),
          position: inside(BEFORE_WINDOW_M),
          target: inside(BEFORE_WINDOW_M + 1),
        },
      ]
    })
}

export function lightBalance(day: boolean, brightness: unknown, lightCount: number): LightBalance {
  const direct = Math.max(0, Math.min(2, Number(brightness) || 0))
  if (day) return { direct, ...DAY }
  // What the lamps throw back from walls and floor.
  const bounce = lightCount > 0 ? Math.min(1, direct) : 0
  return {
    direct,
    hemisphere: 0.015 + 0.17 * bounce,
    ambient: 0.008 + 0.025 * bounce,
    environment: 0.005 + 0.06 * bounce,
  }
}

/** The first spot and the one farthest from it: two shadow maps are what a phone can draw. */
export function shadowLightIndices(lights: readonly (PlanPoint & { spot: boolean })[]): number[] {
  const spots = lights.flatMap(({ x, z, spot }, index) => (spot ? [{ x, z, index }] : []))
  const [first, ...others] = spots
  if (!first || others.length === 0) return spots.map(({ index }) => index)
  const away = ({ x, z }: PlanPoint) => (x - first.x) ** 2 + (z - first.z) ** 2
  const second = others.reduce((best, spot) => (away(spot) > away(best) ? spot : best))
  return [first.index, second.index]
}

/** Windows of equal size, rounding apart, stay in the room's order. */
function largestWindows({ openings }: RoomSpec): SpecOpening[] {
  const area = ({ width, height }: SpecOpening) => Math.round(width * height * 1e9)
  return openings.filter(isGlazed).sort((one, other) => area(other) - area(one))
}

function placeOf(spec: RoomSpec, { wallId, offset, width, sill, height }: SpecOpening) {
  const middle = pointOnWall(spec, wallId, offset + width / 2)
  const inward = spec.walls.find(({ id }) => id === wallId)?.inward
  return middle && inward && { centre: { ...middle, y: sill + height / 2 }, inward }
}
