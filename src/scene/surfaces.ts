// The drawn pictures of floors and furniture, made once for the page, and how they are laid.

import {
  type BufferGeometry,
  DataTexture,
  Float32BufferAttribute,
  LinearFilter,
  LinearMipmapLinearFilter,
  RepeatWrapping,
  SRGBColorSpace,
} from 'three'
import { furnitureTextureData } from '../core/furniture-shapes/index.ts'
import { type InteriorAppearance, interiorFloorTexture } from '../core/three-d-room/index.ts'
import { shareTexture } from './disposal.ts'

const PICTURE_PIXELS = 128
/**
 * Keeps boards sharp at a flat angle; more costs a phone too much. A picture that is laid by a single point, as the
 * white one is, must not have it: drawn without a graphics card it may stand still for minutes.
 */
const FLOOR_ANISOTROPY = 4

const pictures = new Map<string, DataTexture>()

function onceMade(name: string, make: () => DataTexture): DataTexture {
  const picture = pictures.get(name) ?? shareTexture(make())
  pictures.set(name, picture)
  return picture
}

const pictureOf = (name: string, draw: () => Uint8Array) =>
  onceMade(name, () => {
    const picture = new DataTexture(draw(), PICTURE_PIXELS, PICTURE_PIXELS)
    picture.wrapS = RepeatWrapping
    picture.wrapT = RepeatWrapping
    picture.magFilter = LinearFilter
    picture.minFilter = LinearMipmapLinearFilter
    picture.generateMipmaps = true
    picture.needsUpdate = true
    return picture
  })

/**
 * The shared pictures keep each renderer that has drawn them in memory. Freed, they come back by themselves wherever
 * they are drawn next.
 */
export function releasePictures(): void {
  for (const picture of pictures.values()) picture.dispose()
}

/** A colour map; the library lowers the anisotropy to what the device can do. */
export function floorPicture(kind: InteriorAppearance['floor']['kind']): DataTexture {
  const picture = pictureOf(`floor ${kind}`, () => interiorFloorTexture(kind, PICTURE_PIXELS))
  picture.colorSpace = SRGBColorSpace
  picture.anisotropy = FLOOR_ANISOTROPY
  return picture
}

/** A colour map. */
export function woodPicture(): DataTexture {
  const picture = pictureOf('wood', () => furnitureTextureData('wood', PICTURE_PIXELS))
  picture.colorSpace = SRGBColorSpace
  return picture
}

/** For surfaces that have no picture. */
export function whitePicture(): DataTexture {
  const picture = pictureOf('white', () => new Uint8Array(4 * PICTURE_PIXELS ** 2).fill(255))
  picture.colorSpace = SRGBColorSpace
  return picture
}

/** For surfaces that have no light of their own. */
export const darkPicture = (): DataTexture => onceMade('dark', () => lightPicture(1))

/** Light that lies on a surface and comes from no lamp; each cell can be painted. */
export function lightPicture(cells: number): DataTexture {
  const picture = new DataTexture(new Uint8Array(4 * cells ** 2), cells, cells)
  picture.magFilter = LinearFilter
  picture.minFilter = LinearFilter
  picture.needsUpdate = true
  return picture
}

const PAD = { edge: 22, blur: 9 }

/** A shadow with soft edges: what a blurred square looks like, on every device. */
export const padPicture = (): DataTexture =>
  pictureOf('pad', () => {
    const data = new Uint8Array(PICTURE_PIXELS * PICTURE_PIXELS * 4).fill(255)
    const shares = Array.from({ length: PICTURE_PIXELS }, (_, at) => {
      const [from, to] = [PAD.edge, PICTURE_PIXELS - PAD.edge]
      return blurredStep((at + 0.5 - from) / PAD.blur) - blurredStep((at + 0.5 - to) / PAD.blur)
    })
    shares.forEach((down, y) => {
      shares.forEach((across, x) => {
        const start = (y * PICTURE_PIXELS + x) * 4
        data.fill(Math.round(255 * down * across), start, start + 3)
      })
    })
    return data
  })

/** The bell curve's share below the value, to 0.02 %. */
const blurredStep = (value: number) => 1 / (1 + Math.exp(-(1.5976 * value + 0.07056 * value ** 3)))

/** One picture covers `tileMetres` each way, whatever the room's shape. */
export const layOnPlan = (geometry: BufferGeometry, tileMetres: number) =>
  lay(geometry, (x, _y, z) => [x / tileMetres, z / tileMetres])

function lay(
  geometry: BufferGeometry,
  coordinatesAt: (x: number, y: number, z: number) => [u: number, v: number],
): void {
  const { position } = geometry.attributes
  if (!position) return
  const coordinates = Array.from({ length: position.count }, (_, index) =>
    coordinatesAt(position.getX(index), position.getY(index), position.getZ(index)),
  )
  geometry.setAttribute('uv', new Float32BufferAttribute(coordinates.flat(), 2))
}
