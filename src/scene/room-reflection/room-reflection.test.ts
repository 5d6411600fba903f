// Without a graphics card: what is asked of the renderer, and what is left on the materials.

import {
  type Material,
  Mesh,
  MeshPhysicalMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  ShaderChunk,
  Vector3,
  type WebGLRenderer,
} from 'three'
import { expect, test, vi } from 'vitest'
import { loadFilm } from '../film.ts'
import { createCeilingReflections, reflectionSettings } from './index.ts'
import { mirrorOf } from './shader.ts'

/**
 * The turn is baked into the geometry, so the face looks down while each mesh only needs a height.
 * It reaches from -2 to 2 m both ways, with the camera beneath it.
 */
const CANVAS = new PlaneGeometry(4, 4).rotateX(Math.PI / 2)
/**
 * These are also the values expected for a satin ceiling on a compact screen; the times in the
 * tests below are chosen around the interval of 100.
 */
const settings = { size: 256, interval: 100, strength: 0.12, blur: 5 }

test('quality by finish, choice and screen', () => {
  // The last row is compact and still gets 512 pixels: the screen matters to `auto` alone.
  const cases: [...Parameters<typeof reflectionSettings>, answer: object | null][] = [
    ['matte', 'clear', false, null],
    ['satin', 'off', false, null],
    ['satin', 'auto', true, settings],
    ['satin', 'auto', false, { ...settings, size: 384 }],
    ['glossy', 'clear', true, { size: 512, interval: 66, strength: 0.34, blur: 0.5 }],
  ]
  for (const [finish, mode, isCompact, answer] of cases)
    expect(reflectionSettings(finish, mode, isCompact)).toEqual(answer)
})

/**
 * The renderer is a stub with just the members that drawing a mirror touches. `render` is called
 * once for each picture, so its calls count the mirrors drawn.
 */
function ceilingsAt(heights: number[]) {
  const meshes = heights.map((height) => {
    // The reflection's values are looked up by material, so a shared one would mix up the heights.
    const mesh = new Mesh(CANVAS, new MeshPhysicalMaterial())
    mesh.position.y = height
    return mesh
  })
  const render = vi.fn()
  const setRenderTarget = vi.fn<WebGLRenderer['setRenderTarget']>()
  const renderer = {
    render,
    setRenderTarget,
    // Null stands for the screen, and is what gets put back after each drawing.
    getRenderTarget: () => null,
    getViewport: () => null,
    setViewport() {},
    clear() {},
    toneMappingExposure: 1.05,
    xr: { enabled: false },
    shadowMap: { autoUpdate: false },
    state: { buffers: { depth: { setMask() {} } } },
  } as unknown as WebGLRenderer
  const camera = new PerspectiveCamera()
  camera.position.set(1, 1.5, 1)
  const options = { meshes, renderer, scene: new Scene(), camera, settings }
  // Left to the caller, so that a test can expect the creation itself to throw.
  const open = () => createCeilingReflections(options)
  return { meshes, camera, render, renderer, setRenderTarget, open }
}
const strengthsIn = (meshes: Mesh[]) =>
  meshes.map(({ material }) => mirrorOf(material as Material).roomReflectionStrength.value)

test('one mirror for each height, and no more than four', () => {
  // Heights are rounded to a tenth of a millimetre, so 2.60004 falls in with 2.6.
  expect(ceilingsAt([2.6, 2.6, 2.60004, 2.8, 2.8]).open().count).toBe(2)
  expect(ceilingsAt([2.4, 2.5, 2.6, 2.7, 2.8]).open).toThrow('Too many')
})

test('mirrors are drawn for something new, at their own pace, below the canvas', () => {
  const { open, camera, render } = ceilingsAt([2.6, 2.8])
  const mirrors = open()
  const turn = () => camera.rotateY(0.1)
  const turnBack = () => camera.rotateY(-0.1)
  // The rows build on each other: camera, last pictures and last time carry over. Two planes give
  // two drawings, until the camera rises to 2.7 m and only the canvas at 2.8 m is still above it.
  // Row three draws the whole ceiling because the view has moved since the last exact picture, and
  // 120 is past the interval.
  const cases: [change: () => void, ...Parameters<typeof mirrors.update>, drawn: number][] = [
    [() => {}, 0, { force: true }, 2],
    [() => camera.translateX(1), 50, {}, 0], // too early
    [() => {}, 120, {}, 2],
    [() => {}, 1000, {}, 0], // nothing new
    [turn, 1200, {}, 0], // The picture of the whole ceiling is there already.
    [() => {}, 1201, { force: true }, 2], // At rest the exact view is drawn.
    [() => {}, 1400, { force: true }, 0],
    [() => {}, 2000, { revision: 1 }, 2],
    [() => {}, 2001, { revision: 2, force: true }, 2],
    [() => {}, 4000, { revision: 3, force: true, view: 'top' }, 0],
    [() => camera.position.setY(2.7), 5000, {}, 1],
  ]
  for (const [change, now, options, drawn] of cases) {
    render.mockClear()
    change()
    // The time is put on both sides so that a failure tells which row it was.
    expect([now, mirrors.update(now, options), render.mock.calls.length]).toEqual([
      now,
      drawn > 0,
      drawn,
    ])
  }
  // The forced update shows the exact view. Turning back leaves the place unchanged, so the
  // ceiling picture from 5000 still holds: it is swapped in without drawing, which answers true
  // once and then false.
  turn()
  mirrors.update(6000, { force: true })
  turnBack()
  expect([mirrors.update(6200), mirrors.update(6400)]).toEqual([true, false]) // The other picture is there already.
})

test.each([
  ['at rest', true],
  ['on its way', false],
])('%s the camera finds each thing where a mirror would show it', (_, force) => {
  // Without force the first update draws the whole ceiling, as no view has been drawn yet; with
  // force it draws the exact view. Both must agree with the same geometry.
  const { open, meshes, camera, render } = ceilingsAt([2.6])
  camera.rotation.set(0.4, 0.3, 0, 'YXZ')
  const eyes: PerspectiveCamera[] = []
  // Cloned at the moment of drawing, because the eye is one object that later drawings would move.
  render.mockImplementation((_scene, eye: PerspectiveCamera) => eyes.push(eye.clone()))
  open().update(0, { force })
  // The eye is 1.1 m below the canvas, the thing 2.2 m: it is seen a third of the way along.
  const thing = new Vector3(0.7, 0.4, -0.5)
  // The eye stands at x 1, z 1: a third of the way towards x 0.7, z -0.5 is x 0.9, z 0.5.
  const onCanvas = new Vector3(0.9, 2.6, 0.5)
  // `project` answers from -1 to 1, while places in a picture run from 0 to 1.
  const drawn = thing
    .project(eyes[0] as PerspectiveCamera)
    .addScalar(1)
    .divideScalar(2)
  const { roomReflectionMatrix } = mirrorOf(meshes[0]?.material as Material)
  // `applyMatrix4` divides by w, which a perspective matrix needs. Depth is not compared, as it
  // plays no part in reading the picture.
  const read = onCanvas.applyMatrix4(roomReflectionMatrix.value)
  expect([read.x, read.y]).toEqual([expect.closeTo(drawn.x), expect.closeTo(drawn.y)])
})

test('at rest a mirror is fine enough for a thin line, and turning needs no other shaders', () => {
  const { open, setRenderTarget } = ceilingsAt([2.6])
  const mirrors = open()
  mirrors.update(0)
  mirrors.update(1, { force: true })
  // Putting the screen back passes null, which `flatMap` drops here, leaving the pictures' own
  // targets in the order they were drawn.
  const drawn = setRenderTarget.mock.calls.flatMap(([target]) => target ?? [])
  expect(drawn.map(({ width, samples }) => [width, samples])).toEqual([
    [settings.size, 4],
    [512, 4],
  ])
})

test('a failed drawing and the end leave everything as it was', () => {
  const { open, meshes, render, renderer } = ceilingsAt([2.6, 2.8])
  const mirrors = open()
  mirrors.update(0)
  expect(strengthsIn(meshes)).toEqual([0.12, 0.12])
  render.mockImplementation(() => {
    throw new Error('no memory')
  })
  // Drawing switches this off, and the stub starts with it off: only a value of true can show that
  // it was put back.
  renderer.shadowMap.autoUpdate = true
  expect(() => mirrors.update(1, { force: true })).toThrow('no memory')
  expect(renderer.shadowMap.autoUpdate).toBe(true)
  expect(renderer.toneMappingExposure).toBe(1.05)
  mirrors.dispose()
  // The second call must do nothing, since the mirrors' targets and geometries are already
  // released.
  mirrors.dispose()
  expect(strengthsIn(meshes)).toEqual([0, 0])
  // Even a forced update stops before drawing once disposed, so the strengths stay at 0.
  expect(mirrors.update(2, { force: true })).toBe(false)
})

test('the library has a place for the film, and the mirrors go without it', () => {
  const { open, render, renderer } = ceilingsAt([2.6])
  loadFilm(renderer)
  expect(ShaderChunk.tonemapping_pars_fragment).toContain(
    '? ACESFilmicToneMapping( color ) : color',
  )
  const exposures: number[] = []
  // The exposure has to be read during the drawing, because 1.05 is back as soon as the update
  // returns.
  render.mockImplementation(() => exposures.push(renderer.toneMappingExposure))
  open().update(0)
  expect(exposures).toEqual([0])
})
