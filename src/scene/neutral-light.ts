// Light that is the same in every room: what a neutral room throws back from all sides, and how surfaces answer to
// shining areas. The 3D library would work it out, or bring it in tables of 110 KB, before the client sees anything.
// `node scripts/neutral-light.mjs` writes our own numbers anew.

import {
  CompressedCubeTexture,
  type CompressedPixelFormat,
  type CompressedTexture,
  DataTexture,
  DataUtils,
  HalfFloatType,
  LinearFilter,
  LinearMipmapLinearFilter,
  type PixelFormat,
  RGBAFormat,
  RGFormat,
  type Texture,
  UniformsLib,
} from 'three'
import { lightOf } from './light-letters.ts'
import stored from './neutral-light.json'

const SIDES = 6
/** The tables lead from smooth to rough surfaces, and from looking straight at them to looking along them. */
export const AREA_LIGHT_CELLS = { roughnesses: 10, angles: 32 }
/** The finest numbers between which every phone can blend. */
const half = DataUtils.toHalfFloat

/** For `scene.environment`. A restored graphics context gets it back by itself. */
export function neutralEnvironment(): Texture {
  const pictures = stored.environment.map((letters) => {
    const size = Math.sqrt(letters.length)
    const data = new Uint16Array(4 * letters.length).fill(half(1))
    lightOf(letters).forEach((light, place) => {
      data.fill(half(light), 4 * place, 4 * place + 3) // The light is grey.
    })
    return { data, width: size, height: size }
  })
  const sides = Array.from({ length: SIDES }, (_, side) => {
    const mipmaps = pictures.filter((_, index) => index % SIDES === side)
    return { ...mipmaps[0], mipmaps }
  })
  // Nothing here is compressed, but no other kind of picture accepts coarser copies that are ready made.
  const environment = new CompressedCubeTexture(
    sides as unknown as CompressedTexture[],
    RGBAFormat as unknown as CompressedPixelFormat,
    HalfFloatType,
  )
  environment.magFilter = LinearFilter
  environment.minFilter = LinearMipmapLinearFilter
  environment.needsUpdate = true
  return Object.assign(environment, { isPMREMTexture: true })
}

/** Call it before anything is drawn in the light of a `RectAreaLight`. */
export function loadAreaLights() {
  const shapes = tableOf(stored.areaLights.shapes, RGBAFormat)
  const strengths = tableOf(stored.areaLights.strengths, RGFormat)
  Object.assign(UniformsLib, {
    LTC_FLOAT_1: shapes,
    LTC_HALF_1: shapes,
    LTC_FLOAT_2: strengths,
    LTC_HALF_2: strengths,
  })
}

function tableOf(numbers: string, format: PixelFormat) {
  const data = Uint16Array.from(numbers.split(' '), (number) => half(Number(number)))
  const { roughnesses, angles } = AREA_LIGHT_CELLS
  const table = new DataTexture(data, roughnesses, angles, format, HalfFloatType)
  table.magFilter = LinearFilter
  table.minFilter = LinearFilter
  table.needsUpdate = true
  return table
}
