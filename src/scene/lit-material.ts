// The material of everything that the room's light falls on. The graphics card needs a program for each kind of
// material, and building one that knows all lights takes an old phone seconds, while nobody sees the room yet. So there
// is one for all: a surface without a picture gets a white one, and one that is seen from both sides gets triangles for
// its back.

import {
  type BufferGeometry,
  Matrix3,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  NoBlending,
} from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { mirrorOf, reflectionShader } from './room-reflection/shader.ts'
import { darkPicture, whitePicture } from './surfaces.ts'
import { hideWithWall } from './wall-fittings.ts'

export const litMaterial = (surface: Omit<MeshStandardMaterialParameters, 'side' | 'blending'>) =>
  shareProgram(new MeshStandardMaterial(surface))

/** Gives the common program to a material that was made elsewhere, or has to be of a richer kind. */
export function shareProgram<Lit extends MeshStandardMaterial>(material: Lit): Lit {
  material.map ??= whitePicture()
  material.lightMap ??= darkPicture()
  // Looks the same as the usual blending, with which solid and clear surfaces need a program each.
  if (!material.transparent) material.blending = NoBlending
  material.onBeforeCompile = (shader) => {
    hideWithWall(shader)
    reflectionShader(shader, mirrorOf(material))
  }
  material.customProgramCacheKey = () => 'lit'
  return material
}

/** Adds the back of a surface that is seen from both sides. Its geometry must have an index. */
export function withBack(front: BufferGeometry): BufferGeometry {
  const back = front.clone()
  back.setIndex(Array.from(front.index?.array ?? []).reverse())
  back.getAttribute('normal').applyNormalMatrix(new Matrix3().multiplyScalar(-1))
  return mergeGeometries([front, back])
}
