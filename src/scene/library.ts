// The parts of the 3D library that the mesh builders are handed as their first argument. A record of
// named imports, since the library's whole namespace as a value keeps everything in the bundle.

import {
  BoxGeometry,
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  Mesh,
  MeshStandardMaterial,
  PlaneGeometry,
} from 'three'

export const library = {
  BoxGeometry,
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  Mesh,
  MeshStandardMaterial,
  PlaneGeometry,
}

/** What a builder may use. The whole library fits it too. */
export type Library = typeof library
