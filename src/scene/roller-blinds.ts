// Striped roller blinds as meshes: a cassette, turns of cloth and gauze, and the bar at the bottom.

import type { BufferGeometry, Material, Mesh, Object3D } from 'three'
import { batchFurnitureGeometry } from '../core/furniture-shapes/index.ts'
import type { Library } from './library.ts'
import { litMaterial, withBack } from './lit-material.ts'
import type { RollerBlindPanel } from './room-details/index.ts'
import { fitIntoWall } from './wall-fittings.ts'

interface Options {
  parent: Object3D
  /**
   * May answer null, as three's own function does when the geometries do not fit together.
   */
  mergeGeometries(geometries: BufferGeometry[], useGroups: false): BufferGeometry | null
}

const CASSETTE_M = 0.035
const BOTTOM_BAR = { height: 0.014, depth: 0.012 }
const CLOTH_STARTS_M = 0.04
const ROLLED_UP_M = 0.05
const BAND_M = 0.075
/** The pages sort their meshes into classes for exported pictures. */
const PASS_CLASS = 'furniture'

export function buildRollerBlindMeshes(
  lib: Library,
  panels: readonly RollerBlindPanel[],
  { parent, mergeGeometries }: Options,
): void {
  for (const panel of panels) {
    const blind = new lib.Group()
    // The blind's origin is its upper edge, so all parts hang at negative heights below it.
    blind.position.set(panel.position.x, panel.top, panel.position.z)
    blind.rotation.y = panel.angle
    blind.userData.passClass = PASS_CLASS
    const materials = blindMaterials()
    const parts = partsOf(lib, panel, materials)
    // Cloth and gauze come together or not at all, so looking for the cloth is enough. Without
    // rows no mesh holds these two materials, and nobody who later frees the blind's meshes would
    // find them.
    if (!parts.some(({ material }) => material === materials.fabric)) {
      materials.fabric.dispose()
      materials.sheer.dispose()
    }
    for (const { material, geometry } of batchFurnitureGeometry(parts, mergeGeometries)) {
      fitIntoWall(geometry, panel)
      const mesh = new lib.Mesh(geometry, material)
      mesh.userData.passClass = PASS_CLASS
      // Shadow maps take no account of opacity, so the gauze would throw a shadow as dark as the
      // cloth's.
      mesh.castShadow = material !== materials.sheer
      mesh.receiveShadow = true
      blind.add(mesh)
    }
    parent.add(blind)
  }
}

type BlindMaterials = Record<'fabric' | 'sheer' | 'metal', Material>

function blindMaterials(): BlindMaterials {
  return {
    fabric: litMaterial({ color: '#74716b', roughness: 0.98 }),
    sheer: litMaterial({
      color: '#d5d2c9',
      roughness: 1,
      transparent: true,
      opacity: 0.3,
      depthWrite: false,
    }),
    metal: litMaterial({ color: '#66635f', roughness: 0.55 }),
  }
}

function partsOf(
  lib: Library,
  { width, height }: RollerBlindPanel,
  { fabric, sheer, metal }: BlindMaterials,
): Mesh<BufferGeometry, Material>[] {
  const part = (geometry: BufferGeometry, material: Material, y: number) => {
    const mesh = new lib.Mesh(geometry, material)
    mesh.position.y = y
    return mesh
  }
  const available = height - CLOTH_STARTS_M
  // At least two rows, so that a lowered blind shows both cloth and gauze. A height of 1 leaves
  // 0.96 m, which is 12.8 bands and so 13 rows of about 0.074 m: the band is stretched or squeezed
  // to fill the height exactly.
  const rows = height <= ROLLED_UP_M ? 0 : Math.max(2, Math.round(available / BAND_M))
  // With no rows this is Infinity, which does no harm because no row is built from it.
  const band = available / rows
  return [
    part(new lib.BoxGeometry(width, CASSETTE_M, CASSETTE_M), metal, -CASSETTE_M / 2),
    ...Array.from({ length: rows }, (_, row) =>
      part(
        withBack(new lib.PlaneGeometry(width, band)),
        row % 2 === 0 ? fabric : sheer,
        -CLOTH_STARTS_M - band * (row + 0.5),
      ),
    ),
    part(
      new lib.BoxGeometry(width, BOTTOM_BAR.height, BOTTOM_BAR.depth),
      metal,
      -height + BOTTOM_BAR.height / 2,
    ),
  ]
}
