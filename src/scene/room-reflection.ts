// The room mirrored in its satin or glossy ceiling. Each height of the canvas has a small picture of its own,
// drawn from where the visitor stands, and drawn anew only when there is something new to see in it.

import {
  type IUniform,
  LinearMipmapLinearFilter,
  type Material,
  Matrix4,
  type Mesh,
  type PerspectiveCamera,
  PlaneGeometry,
  type Scene,
  type Texture,
  Vector2,
  Vector4,
  type WebGLProgramParametersWithUniforms,
  type WebGLRenderer,
} from 'three'
import { Reflector } from 'three/addons/objects/Reflector.js'
import type { Finish } from '../core/design-commands/types.ts'
import { drawnLikeScreen } from './film.ts'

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

type Uniforms = ReturnType<typeof uniformsOf>
type Shader = Pick<WebGLProgramParametersWithUniforms, 'vertexShader' | 'fragmentShader'> & {
  uniforms: Record<string, IUniform>
}

const MOST_PLANES = 4
const CLIP_BIAS = 0.003
/** A camera level with the canvas sees nothing in it. */
const BELOW_M = 0.001
const SHADER_KEY = 'room-reflection'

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
  let planes = new Map(heights.map((height) => [height, createPlane(height, settings)]))
  const giveBack = meshes.flatMap((mesh) => {
    const plane = planes.get(heightOf(mesh))
    return plane ? [patch(mesh.material as Material, plane.uniforms)] : []
  })
  let lastSeen = ''
  let lastTime = Number.NEGATIVE_INFINITY
  let isDisposed = false

  const isAbove = (height: number) => camera.position.y < height - BELOW_M
  function showMirrors() {
    for (const [height, { mirror, uniforms }] of planes) {
      uniforms.roomReflection.value = mirror.getRenderTarget().texture
      uniforms.roomReflectionStrength.value = isAbove(height) ? settings.strength : 0
    }
  }

  /** The ceilings in the mirrors reflect nothing themselves: no picture may be read while it is drawn. */
  function hideMirrors() {
    for (const { uniforms } of planes.values()) {
      uniforms.roomReflection.value = null
      uniforms.roomReflectionStrength.value = 0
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
      for (const [height, { mirror, uniforms }] of planes) {
        if (!isAbove(height)) continue
        mirror.forceUpdate = true
        drawMirror(mirror, { renderer, scene, camera })
        uniforms.roomReflectionMatrix.value
          .copy(mirrorUniform<Matrix4>(mirror, 'textureMatrix'))
          .multiply(mirror.matrixWorld.clone().invert())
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
    get count() {
      return planes.size
    },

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
      for (const { mirror } of planes.values()) {
        mirror.dispose()
        mirror.geometry.dispose()
      }
      for (const undo of giveBack) undo()
      planes = new Map()
    },
  }
}

/** The mirror is never in the scene: it only draws what a plane at this height would show. */
function createPlane(height: number, { size, blur }: ReflectionSettings) {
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
  return { mirror, uniforms: uniformsOf(blur / size) }
}

const uniformsOf = (blurStep: number) => ({
  roomReflection: { value: null as Texture | null },
  roomReflectionMatrix: { value: new Matrix4() },
  roomReflectionStrength: { value: 0 },
  roomReflectionBlur: { value: new Vector2(blurStep, blurStep) },
})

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
  (material as unknown as Shader).uniforms[name]?.value

/** Answers what takes the patch off again. */
function patch(material: Material, uniforms: Uniforms): () => void {
  const { onBeforeCompile, customProgramCacheKey } = material
  material.onBeforeCompile = (shader) => reflectionShader(shader, uniforms)
  material.customProgramCacheKey = () => SHADER_KEY
  material.needsUpdate = true
  return () => {
    Object.assign(material, { onBeforeCompile, customProgramCacheKey })
    material.needsUpdate = true
  }
}

/** Mixes the mirrored room into the lit colour. */
export function reflectionShader(shader: Shader, uniforms: Uniforms): void {
  Object.assign(shader.uniforms, uniforms)
  shader.vertexShader = `
uniform mat4 roomReflectionMatrix;
varying vec4 roomReflectionPlace;
${shader.vertexShader}`.replace(
    '#include <project_vertex>',
    `#include <project_vertex>
  roomReflectionPlace = roomReflectionMatrix * modelMatrix * vec4(transformed, 1.0);`,
  )
  shader.fragmentShader = `
uniform sampler2D roomReflection;
uniform float roomReflectionStrength;
uniform vec2 roomReflectionBlur;
varying vec4 roomReflectionPlace;
${shader.fragmentShader}`.replace(
    '#include <opaque_fragment>',
    `if (roomReflectionStrength > 0.0 && roomReflectionPlace.w > 0.0) {
    vec2 place = roomReflectionPlace.xy / roomReflectionPlace.w;
    if (all(greaterThanEqual(place, vec2(0.0))) && all(lessThanEqual(place, vec2(1.0)))) {
      vec3 reflected = vec3(0.0);
      float coarse = log2(max(1.0, roomReflectionBlur.x * float(textureSize(roomReflection, 0).x)));
      for (int i = -1; i <= 1; i++) {
        for (int j = -1; j <= 1; j++) {
          vec2 tap = clamp(place + vec2(float(i), float(j)) * roomReflectionBlur, 0.0, 1.0);
          float weight = (i == 0 ? 2.0 : 1.0) * (j == 0 ? 2.0 : 1.0) / 16.0;
          vec3 seen = textureLod(roomReflection, tap, coarse).rgb;
          reflected += seen * seen * weight;
        }
      }
      // Squares are near enough to light for a blur.
      reflected = sRGBTransferEOTF(vec4(sqrt(reflected), 1.0)).rgb;
      outgoingLight = mix(outgoingLight, reflected * diffuseColor.rgb, roomReflectionStrength);
    }
  }
  #include <opaque_fragment>`,
  )
}
