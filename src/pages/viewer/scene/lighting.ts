// The light of the room: sky, sun and windows by day, the design's lamps at any hour, and what walls and floor
// throw back of them.

import {
  AmbientLight,
  Color,
  DirectionalLight,
  HemisphereLight,
  RectAreaLight,
  type Texture,
} from 'three'
import {
  type CeilingDesign,
  type Finish,
  LIGHT_SCHEMES,
} from '../../../core/design-commands/index.ts'
import type { RoomSpec } from '../../../core/room-spec/index.ts'
import { shareTexture } from '../../../scene/disposal.ts'
import { loadFilm } from '../../../scene/film.ts'
import { loadAreaLights, neutralEnvironment } from '../../../scene/neutral-light.ts'
import {
  lightBalance,
  sunThroughWindow,
  windowLightPanels,
} from '../../../scene/room-details/index.ts'
import type { View } from '../../../scene/view/index.ts'
import type { BuiltCeiling } from './ceiling.ts'
import { bounced, updateBounce } from './ceiling-bounce.ts'
import { skyColor, skyTexture } from './pictures.ts'

const SUN = { color: '#fff1dc', intensity: 3.2 }
const WINDOW = { color: '#eaf2ff', intensity: 2.8 }
const WARM = { kelvin: 2700, color: new Color('#ffc487') }
const COOL = { kelvin: 5000, color: new Color('#eff4ff') }
/**
 * Light that the floor throws back. In the evening nothing else lights the top of the walls and the underside of door
 * frames: then it is a multiple of the lamps' colour, and smaller where the ceiling's own glow lights them.
 */
const GROUND = { day: new Color('#b9a98f'), evening: 8, besideGlow: 4 }
const GLOW = { on: '#fff6e8', off: '#d5d1c7', intensity: 2.5, beside: 0.4 }
/** The share of light from walls and floor that each finish takes: all of it would drown the canvas's mirror. */
const BESIDE_MIRROR: Record<Finish, number> = { matte: 1, satin: 0.2, glossy: 0 }

/** Warm and cool are mixed as light, not as the numbers of a screen's colour. */
export const temperatureColor = (kelvin: number): Color =>
  WARM.color.clone().lerp(COOL.color, (kelvin - WARM.kelvin) / (COOL.kelvin - WARM.kelvin))

export function createLighting({ scene, renderer }: View, spec: RoomSpec) {
  loadAreaLights()
  const ambient = new AmbientLight('#f3ece0', 0.3)
  const hemisphere = new HemisphereLight(WINDOW.color, GROUND.day, 0.8)
  const sun = createSun(spec)
  const windows = windowLightPanels(spec).map(({ width, height, position, target }) => {
    const light = new RectAreaLight(WINDOW.color, WINDOW.intensity, width, height)
    light.position.copy(position)
    light.lookAt(target.x, target.y, target.z)
    return light
  })
  const skies = new Map<boolean, Texture>()
  let isDay = true
  let isSkyPainted = false

  loadFilm(renderer)
  renderer.shadowMap.enabled = true
  renderer.shadowMap.autoUpdate = false // The room stands still between two changes.
  scene.add(ambient, hemisphere, ...windows)
  if (sun) scene.add(sun, sun.target)
  scene.environment = shareTexture(neutralEnvironment())

  function showSky() {
    if (isSkyPainted && !skies.has(isDay)) skies.set(isDay, skyTexture(isDay))
    scene.background = skies.get(isDay) ?? skyColor(isDay)
  }

  /** Call it after the first picture, whose windows only have the sky's colour. False: the sky was there already. */
  function paintSky(): boolean {
    if (isSkyPainted) return false
    isSkyPainted = true
    showSky()
    return true
  }

  function show(
    { day, brightness, temperature, finish, scheme }: CeilingDesign,
    ceiling: BuiltCeiling,
    { hasMirrors }: { hasMirrors: boolean },
  ) {
    const color = temperatureColor(temperature)
    const balance = lightBalance(day, brightness, ceiling.lamps.length)
    for (const glow of ceiling.glowing) {
      glow.emissive.copy(color)
      glow.emissiveIntensity = brightness * GLOW.intensity * (glow.userData.times ?? 1)
      glow.color.set(brightness === 0 ? GLOW.off : GLOW.on)
    }
    for (const ring of ceiling.besideGlow) {
      ring.emissive.copy(bounced(color, 0.7))
      ring.emissiveIntensity = brightness * GLOW.beside
    }
    for (const glow of ceiling.wallGlow) {
      glow.color.copy(bounced(color, 0.88))
      glow.opacity = glow.userData.base * Math.min(1, brightness)
    }
    for (const lamp of ceiling.lamps) {
      lamp.color.copy(color)
      lamp.intensity = lamp.userData.base * balance.direct
    }
    hemisphere.color.copy(day ? new Color(WINDOW.color) : color)
    const ground = ceiling.wallGlow.length > 0 ? GROUND.besideGlow : GROUND.evening
    hemisphere.groundColor.copy(day ? GROUND.day : bounced(color).multiplyScalar(ground))
    hemisphere.intensity = balance.hemisphere
    ambient.intensity = balance.ambient
    for (const light of windows) light.intensity = day ? WINDOW.intensity : 0
    if (sun) sun.intensity = day ? SUN.intensity : 0
    scene.environmentIntensity = balance.environment
    isDay = day
    showSky()
    renderer.toneMappingExposure = day ? 1 : 1.05
    const reflects = day ? 1 : 0.04 + 0.4 * Math.min(1, brightness)
    for (const { material, userData } of ceiling.canvases)
      material.envMapIntensity = userData.reflect * reflects
    const isMirror = hasMirrors && LIGHT_SCHEMES[scheme].glow !== 'canvas'
    updateBounce(
      ceiling.bounce,
      ceiling.canvases.map(({ material }) => material),
      { day, direct: balance.direct, lampColor: color, kept: isMirror ? BESIDE_MIRROR[finish] : 1 },
    )
    renderer.shadowMap.needsUpdate = true
  }

  return { show, paintSky }
}

/** From outside, through the largest window. */
function createSun(spec: RoomSpec): DirectionalLight | null {
  const path = sunThroughWindow(spec)
  if (!path) return null
  const { minX, maxX, minZ, maxZ } = spec.bounds
  const span = Math.max(maxX - minX, maxZ - minZ)
  const sun = new DirectionalLight(SUN.color, SUN.intensity)
  sun.target.position.copy(path.target)
  sun.position
    .copy(path.direction)
    .multiplyScalar(-2 * span)
    .add(path.target)
  sun.castShadow = true
  const { shadow } = sun
  shadow.mapSize.set(2048, 2048)
  shadow.bias = -0.0004
  shadow.normalBias = 0.02
  const reach = 1.2 * span
  Object.assign(shadow.camera, { left: -reach, right: reach, top: reach, bottom: -reach })
  Object.assign(shadow.camera, { near: 0.1, far: 5 * span })
  shadow.camera.updateProjectionMatrix()
  return sun
}
