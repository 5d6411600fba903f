// Works out with the 3D library what `scene/neutral-light.json` holds, for `scripts/neutral-light.mjs`, and how far
// the two are apart, for the tests.

import {
  BackSide,
  BoxGeometry,
  CubeCamera,
  type DataTexture,
  FloatType,
  Mesh,
  MeshPhysicalMaterial,
  OrthographicCamera,
  PMREMGenerator,
  RectAreaLight,
  Scene,
  ShaderChunk,
  ShaderMaterial,
  SphereGeometry,
  type Texture,
  WebGLCubeRenderTarget,
  WebGLRenderer,
} from 'three'
import { RoomEnvironment } from 'three/addons/environments/RoomEnvironment.js'
import { RectAreaLightTexturesLib } from 'three/addons/lights/RectAreaLightTexturesLib.js'
import { RectAreaLightUniformsLib } from 'three/addons/lights/RectAreaLightUniformsLib.js'
import { lettersOf } from '../../../scene/light-letters.ts'
import {
  AREA_LIGHT_CELLS,
  loadAreaLights,
  neutralEnvironment,
} from '../../../scene/neutral-light.ts'

/** Pixels along a side of each cube picture: the first is what a mirror shows, the last lights the roughest surface. */
const SIZES = [64, 32, 16, 8]
/** Rows and columns of the library's tables for area lights. */
const THEIR_CELLS = 64
/** The column of those tables for roughness 0.045: the library draws no surface smoother than that. */
const SMOOTHEST = 0.045 * (THEIR_CELLS - 1)

export function workOutLight() {
  const renderer = new WebGLRenderer()
  const environment = filterEnvironment(renderer)
  const { LTC_FLOAT_1, LTC_FLOAT_2 } = RectAreaLightTexturesLib.init()
  return {
    environment: SIZES.flatMap((size, index) =>
      drawSides(renderer, environment, { size, roughness: index / (SIZES.length - 1) }),
    ),
    areaLights: { shapes: shrink(LTC_FLOAT_1, 4), strengths: shrink(LTC_FLOAT_2, 2) },
  }
}

const filterEnvironment = (renderer: WebGLRenderer) =>
  new PMREMGenerator(renderer).fromScene(new RoomEnvironment(), 0.04).texture

/** Each pixel is the average of what the library's finer picture shows at its place. */
const FRAGMENT = `
uniform samplerCube environment;
uniform float level;
uniform float finer;
varying vec3 vWorldDirection;
void main() {
  // Pictures that were not drawn on the card are read the other way round.
  vec3 place = vec3( - vWorldDirection.x, vWorldDirection.yz );
  vec3 across = finer * dFdx( place ), down = finer * dFdy( place );
  gl_FragColor = vec4( 0.0 );
  for ( float x = - 0.375; x < 0.5; x += 0.25 )
    for ( float y = - 0.375; y < 0.5; y += 0.25 )
      gl_FragColor += textureLod( environment, place + x * across + y * down, level ) / 16.0;
}`

function drawSides(
  renderer: WebGLRenderer,
  environment: Texture,
  { size, roughness }: { size: number; roughness: number },
): string[] {
  const sizes = (environment.mipmaps as { width: number }[]).map(({ width }) => width)
  const level = roughness * (sizes.length - 1)
  const finer = 1 - (size * 2 ** level) / (sizes[0] as number)
  const target = new WebGLCubeRenderTarget(size, { type: FloatType })
  const material = new ShaderMaterial({
    uniforms: {
      environment: { value: environment },
      level: { value: level },
      finer: { value: finer },
    },
    vertexShader: ShaderChunk.cube_vert,
    fragmentShader: FRAGMENT,
    side: BackSide,
  })
  const scene = new Scene().add(new Mesh(new BoxGeometry(5, 5, 5), material))
  new CubeCamera(1, 10, target).update(renderer, scene as Scene)
  return Array.from({ length: 6 }, (_, side) => {
    const pixels = new Float32Array(4 * size ** 2)
    renderer.readRenderTargetPixels(target, 0, 0, size, size, pixels, side)
    return lettersOf(Array.from(pixels).filter((_, index) => index % 4 === 0)) // Grey: one colour is enough.
  })
}

/**
 * Makes a smaller table with the first `parts` numbers of each cell, for the middles of its cells, where the graphics
 * card reads them.
 */
function shrink({ image }: DataTexture, parts: number): string {
  const table = image.data as Float32Array
  const columns = middles(AREA_LIGHT_CELLS.roughnesses)
  const [first = 0, second = 0] = columns
  const share = (SMOOTHEST - first) / (second - first)
  const numbers = middles(AREA_LIGHT_CELLS.angles).flatMap((y) =>
    columns.flatMap((x) =>
      Array.from({ length: parts }, (_, part) => {
        const read = (place: number) =>
          between(y, (row) =>
            between(place, (column) => table[4 * (row * THEIR_CELLS + column) + part] as number),
          )
        // No surface is smoother than `SMOOTHEST`: the first cell gets the number that makes the table right there.
        return x === first ? (read(SMOOTHEST) - share * read(second)) / (1 - share) : read(x)
      }),
    ),
  )
  return numbers.map((number) => Number(number.toPrecision(3))).join(' ')
}

const middles = (cells: number) =>
  Array.from({ length: cells }, (_, cell) => ((cell + 0.5) * THEIR_CELLS) / cells - 0.5)

const between = (place: number, valueAt: (cell: number) => number) =>
  valueAt(Math.floor(place)) * (1 - (place % 1)) + valueAt(Math.ceil(place)) * (place % 1)

const BALLS = 8

/** How much the same balls, from smooth to rough, differ between the library's light and ours: on average, of 255. */
export function compareLight(): number {
  const renderer = new WebGLRenderer()
  renderer.setSize(64 * BALLS, 128)
  RectAreaLightUniformsLib.init()
  const theirs = drawBalls(renderer, filterEnvironment(renderer))
  loadAreaLights()
  const ours = drawBalls(renderer, neutralEnvironment())
  const difference = ours.reduce(
    (sum, value, index) => sum + Math.abs(value - (theirs[index] as number)),
    0,
  )
  return difference / ours.length
}

function drawBalls(renderer: WebGLRenderer, environment: Texture): Uint8Array {
  const scene = new Scene()
  scene.environment = environment
  const lamp = new RectAreaLight('#ffffff', 3, BALLS, 1)
  lamp.position.set(BALLS / 2, 3, 3)
  lamp.lookAt(BALLS / 2, 1, 0)
  scene.add(lamp)
  for (const metalness of [0, 1])
    for (let ball = 0; ball < BALLS; ball += 1) {
      const surface = new MeshPhysicalMaterial({ roughness: ball / (BALLS - 1), metalness })
      const mesh = new Mesh(new SphereGeometry(0.48, 48, 32), surface)
      mesh.position.set(ball + 0.5, metalness + 0.5, 0)
      scene.add(mesh)
    }
  const camera = new OrthographicCamera(0, BALLS, 2, 0, 0, 10)
  camera.position.z = 5
  renderer.render(scene, camera)
  const gl = renderer.getContext()
  const { drawingBufferWidth: width, drawingBufferHeight: height } = gl
  const pixels = new Uint8Array(4 * width * height)
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
  return pixels
}
