// What somebody sees in a level mirror above him: all that his view shows of it, or all of the mirror, whichever way
// he looks.

import {
  Box3,
  HalfFloatType,
  LinearMipmapLinearFilter,
  Matrix4,
  type Mesh,
  PerspectiveCamera,
  PlaneGeometry,
  type Scene,
  type ShaderMaterial,
  type Texture,
  Vector3,
  type WebGLRenderer,
  WebGLRenderTarget,
} from 'three'
import { Reflector } from 'three/addons/objects/Reflector.js'
import { drawnLikeScreen } from '../film.ts'

export interface MirroredRoom {
  /** `loadFilm` was called for it. */
  renderer: WebGLRenderer
  scene: Scene
  camera: PerspectiveCamera
}

interface MirrorPicture {
  texture: Texture
  /** Leads from a point of the mirror to its place in the picture, from 0 to 1. */
  place: Matrix4
  /** Leaves the renderer with another target, which the caller puts back. */
  draw(): void
  dispose(): void
}

const CLIP_BIAS = 0.003
/** In pixels. Any smaller, and a thin line of light would be a row of dashes. */
const SIZE_AT_REST = 512
/** Samples of each pixel, the same in both kinds of picture: else the first turn would wait for shaders of its own. */
const SAMPLES = 4
/** Leads from places on the screen, -1 to 1, to places in a picture, 0 to 1. */
const TO_PICTURE = new Matrix4().makeTranslation(0.5, 0.5, 0.5).scale(new Vector3(0.5, 0.5, 0.5))

/** What a camera at rest sees in the mirror. */
export function pictureOfView(room: MirroredRoom, height: number): MirrorPicture {
  // The mirror never gets into the scene: it only draws what a plane at this height would show.
  const mirror = new Reflector(new PlaneGeometry(1, 1), {
    textureWidth: SIZE_AT_REST,
    textureHeight: SIZE_AT_REST,
    multisample: SAMPLES,
    clipBias: CLIP_BIAS,
  })
  mirror.rotation.x = Math.PI / 2
  mirror.position.y = height
  mirror.updateMatrixWorld()
  const place = new Matrix4()
  return {
    texture: mirrorTexture(mirror.getRenderTarget()),
    place,
    draw() {
      mirror.forceUpdate = true
      drawMirror(mirror, room)
      place.multiplyMatrices(
        mirrorUniform<Matrix4>(mirror, 'textureMatrix'),
        mirror.matrixWorld.clone().invert(),
      )
    },
    dispose() {
      mirror.dispose()
      mirror.geometry.dispose()
    },
  }
}

/** All of the mirror, seen from the visitor's place behind it straight down through these canvases. */
export function pictureOfCeiling(
  { renderer, scene, camera }: MirroredRoom,
  /** `size`: of the square picture, in pixels. */
  { height, size, canvases }: { height: number; size: number; canvases: readonly Mesh[] },
): MirrorPicture {
  const target = new WebGLRenderTarget(size, size, { samples: SAMPLES, type: HalfFloatType })
  const { min, max } = canvases.reduce((box, canvas) => box.expandByObject(canvas), new Box3())
  const eye = new PerspectiveCamera()
  eye.rotation.x = -Math.PI / 2
  const place = new Matrix4()
  return {
    texture: mirrorTexture(target),
    place,
    draw() {
      const { x, y, z } = camera.position
      const away = height - y
      eye.position.set(x, height + away, z)
      eye.updateMatrixWorld()
      // What is nearer than the mirror isn't seen in it.
      const sides = [min.x - x, max.x - x, z - min.z, z - max.z] as const
      eye.projectionMatrix.makePerspective(...sides, away, camera.far)
      eye.projectionMatrixInverse.copy(eye.projectionMatrix).invert()
      place.copy(TO_PICTURE).multiply(eye.projectionMatrix).multiply(eye.matrixWorldInverse)
      renderer.xr.enabled = false
      renderer.shadowMap.autoUpdate = false
      renderer.setRenderTarget(target)
      renderer.render(scene, eye)
    },
    dispose: () => target.dispose(),
  }
}

function mirrorTexture(target: WebGLRenderTarget): Texture {
  drawnLikeScreen(target)
  const { texture } = target
  // The blur reads a few points far apart, which would show each edge several times: they read a copy as coarse as
  // their distance.
  texture.generateMipmaps = true
  texture.minFilter = LinearMipmapLinearFilter
  return texture
}

/** Draws a mirror as the library does when it meets one in the scene. */
function drawMirror(mirror: Reflector, { renderer, scene, camera }: MirroredRoom) {
  const draw = mirror.onBeforeRender as unknown as (
    renderer: WebGLRenderer,
    scene: Scene,
    camera: PerspectiveCamera,
  ) => void
  draw.call(mirror, renderer, scene, camera)
}

const mirrorUniform = <Value>({ material }: Reflector, name: string): Value =>
  (material as ShaderMaterial).uniforms[name]?.value
