// The room mirrored in its satin or glossy ceiling. Each height of the canvas has a small picture of its own,
// drawn from where the visitor stands, and drawn anew only when there is something new to see in it.

import {
  LinearMipmapLinearFilter,
  type Material,
  Matrix4,
  type Mesh,
  type PerspectiveCamera,
  PlaneGeometry,
  type Scene,
  type ShaderMaterial,
  Vector4,
  type WebGLRenderer,
} from 'three'
import { Reflector } from 'three/addons/objects/Reflector.js'
import type { Finish } from '../core/design-commands/types.ts'
import { drawnLikeScreen } from './film.ts'
import { mirrorOf } from './reflection-shader.ts'

export type ReflectionMode = 'auto' | 'clear' | 'off'

export interface ReflectionSettings {
  /** Of the square picture, in pixels. */
  size: number
  /** The least time between two pictures while the view moves. */
  interval: number
  /** The reflection's share of the ceiling's colour. */
  strength: number
  /** In pixels of the picture. */
  blur: number
}

interface Options {
  /**
   * Each with a material of its own, standing at its height, and drawn from below alone: a mirror looks down
   * through its own canvas.
   */
  meshes: readonly Mesh[]
  /** With the film of film.ts. */
  renderer: WebGLRenderer
  scene: Scene
  camera: PerspectiveCamera
  settings: ReflectionSettings
}

const MOST_PLANES = 4
const CLIP_BIAS = 0.003
/** A camera level with the canvas sees nothing in it. */
const BELOW_M = 0.001

/** Null: this ceiling reflects nothing. */
export function reflectionSettings(
  finish: Finish,
  mode: ReflectionMode = 'auto',
  compact = false,
): ReflectionSettings | null {
  if (finish === 'matte' || mode === 'off') return null
  const quality =
    mode === 'clear' ? { size: 512, interval: 66 } : { size: compact ? 256 : 384, interval: 100 }
  return {
    ...quality,
    ...(finish === 'glossy' ? { strength: 0.34, blur: 0.5 } : { strength: 0.12, blur: 5 }),
  }
}

export type CeilingReflections = ReturnType<typeof createCeilingReflections>

export function createCeilingReflections({ meshes, renderer, scene, camera, settings }: Options) {
  const heightOf = ({ position }: Mesh) => Math.round(position.y * 10_000) / 10_000
  const heights = [...new Set(meshes.map(heightOf))]
  if (heights.length > MOST_PLANES) throw new Error('Too many ceiling reflection planes')
  const planes = heights.map((height) => ({
    height,
    mirror: createMirror(height, settings),
    canvases: meshes
      .filter((mesh) => heightOf(mesh) === height)
      .map(({ material }) => mirrorOf(material as Material)),
  }))
  let lastSeen = ''
  let lastTime = Number.NEGATIVE_INFINITY
  let isDisposed = false

  const isAbove = (height: number) => camera.position.y < height - BELOW_M
  function showMirrors() {
    for (const { height, mirror, canvases } of planes)
      for (const canvas of canvases) {
        canvas.roomReflection.value = mirror.getRenderTarget().texture
        canvas.roomReflectionStrength.value = isAbove(height) ? settings.strength : 0
        canvas.roomReflectionBlur.value.setScalar(settings.blur / settings.size)
      }
  }

  /** The ceilings in the mirrors reflect nothing themselves: no picture may be read while it is drawn. */
  function hideMirrors() {
    for (const canvas of planes.flatMap(({ canvases }) => canvases)) {
      canvas.roomReflection.value = null
      canvas.roomReflectionStrength.value = 0
    }
  }

  function drawMirrors() {
    const target = renderer.getRenderTarget()
    const viewport = renderer.getViewport(new Vector4())
    const { enabled: isXr } = renderer.xr
    const { autoUpdate } = renderer.shadowMap
    const { toneMappingExposure } = renderer
    hideMirrors()
    renderer.toneMappingExposure = 0
    try {
      for (const { height, mirror, canvases } of planes) {
        if (!isAbove(height)) continue
        mirror.forceUpdate = true
        drawMirror(mirror, { renderer, scene, camera })
        const place = new Matrix4().multiplyMatrices(
          mirrorUniform<Matrix4>(mirror, 'textureMatrix'),
          mirror.matrixWorld.clone().invert(),
        )
        for (const canvas of canvases) canvas.roomReflectionMatrix.value.copy(place)
      }
    } finally {
      renderer.setRenderTarget(target)
      renderer.setViewport(viewport)
      renderer.xr.enabled = isXr
      renderer.toneMappingExposure = toneMappingExposure
      renderer.shadowMap.autoUpdate = autoUpdate
      showMirrors()
    }
  }

  return {
    count: planes.length,

    /** Answers whether the mirrors were drawn. `revision` changes with whatever else they show. */
    update(now: number, { force = false, revision = 0, view = 'room' } = {}): boolean {
      if (isDisposed || view === 'top' || scene.overrideMaterial) return false
      camera.updateMatrixWorld()
      const { matrixWorld, projectionMatrix } = camera
      const seen = [revision, ...matrixWorld.elements, ...projectionMatrix.elements].join()
      if (!force && (seen === lastSeen || now - lastTime < settings.interval)) return false
      scene.updateMatrixWorld()
      drawMirrors()
      lastSeen = seen
      lastTime = now
      return true
    },

    dispose() {
      if (isDisposed) return
      isDisposed = true
      hideMirrors()
      for (const { mirror } of planes) {
        mirror.dispose()
        mirror.geometry.dispose()
      }
    },
  }
}

/** The mirror is never in the scene: it only draws what a plane at this height would show. */
function createMirror(height: number, { size }: ReflectionSettings): Reflector {
  const mirror = new Reflector(new PlaneGeometry(1, 1), {
    ...{ textureWidth: size, textureHeight: size, multisample: 0, clipBias: CLIP_BIAS },
  })
  mirror.rotation.x = Math.PI / 2
  mirror.position.y = height
  mirror.updateMatrixWorld()
  const target = mirror.getRenderTarget()
  drawnLikeScreen(target)
  // A few taps far apart would show each edge several times: they read a copy as coarse as their step.
  target.texture.generateMipmaps = true
  target.texture.minFilter = LinearMipmapLinearFilter
  return mirror
}

/** The library draws a mirror when it meets one in the scene, and calls it in this way. */
function drawMirror(
  mirror: Reflector,
  { renderer, scene, camera }: Omit<Options, 'meshes' | 'settings'>,
) {
  const draw = mirror.onBeforeRender as unknown as (
    renderer: WebGLRenderer,
    scene: Scene,
    camera: PerspectiveCamera,
  ) => void
  draw.call(mirror, renderer, scene, camera)
}

const mirrorUniform = <Value>({ material }: Reflector, name: string): Value =>
  (material as ShaderMaterial).uniforms[name]?.value
