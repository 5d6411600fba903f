// Without a graphics card a frame takes long, and longer beside other work: only the comparison with a bare scene
// of the 3D library in the same run says anything about a phone. Script times are this computer's own.

import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import type { Camera, Object3D, Scene, WebGLRenderer } from 'three'
import { expect, test } from 'vitest'
import { workWithoutEstimates } from '../../../tests/browser/editor-page.ts'
import { MODULE, openPage, signIn, useSite } from '../../../tests/browser/site.ts'
import { FURNITURE_TYPES } from '../../core/furniture-shapes/index.ts'
import {
  newProjectDesign,
  rectangleContour,
  templateFor,
} from '../../core/three-d-project/index.ts'

declare global {
  interface Window {
    /** The library tells its browser tools of every scene and renderer that it makes. */
    __THREE_DEVTOOLS__: EventTarget
    editor: {
      scene: Scene
      renderer: WebGLRenderer
      camera: Camera
      frames: number
      /** In how many turns something was put into the room. */
      rebuilds: number
      /** Draws the frames that were held back, and lets all others come by themselves. */
      letDraw(): void
      finish(renderer: WebGLRenderer): void
    }
  }
}

const site = useSite()
const SCREEN = { viewport: { width: 800, height: 480 } }
const ROUNDS = 5
const PIECES = 20

const aims = { firstFrame: 1.5, stepMs: 50, scriptKb: 330 }

const middle = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1] as number

/** 10 × 8 m, five pieces in a row; the wardrobe stands nearest to the camera. */
const furnishedRoom = {
  ...newProjectDesign(),
  name: 'Большая комната',
  contour: rectangleContour(10, 8),
  led: true,
  obstacles: FURNITURE_TYPES.slice(0, PIECES)
    .toReversed()
    .map((type, index) => ({
      ...templateFor(type),
      id: `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`,
      type,
      rotationY: 0,
      x: 1.8 * (index % 5) - 3.6,
      z: 1.8 * Math.floor(index / 5) - 2.7,
    })),
}

/** The editor with an empty room that nobody has seen yet: its first frame waits for `letDraw`. */
async function openEditor() {
  const { page, context } = await openPage(site, site.blank, SCREEN)
  page.on('dialog', (question) => void question.accept())
  await signIn(site, context, 'owner')
  const answer = await page.request.post(`${site.web}/api/admin/three-d-projects`, {
    data: { moduleKey: MODULE, project: furnishedRoom },
  })
  const { project } = await answer.json()
  await workWithoutEstimates(page)
  await page.addInitScript(watchLibrary)
  const scripts: Promise<number>[] = []
  page.on('response', (response) => {
    if (response.url().endsWith('.js'))
      scripts.push(response.body().then((body) => gzipSync(body).length / 1000))
  })
  await page.goto(`${site.web}/three-d.html?module=${MODULE}`)
  await page.locator('#three-d-scene canvas').waitFor()
  await page.locator('#load-projects').dispatchEvent('click')
  await page.locator(`#project-select option[value="${project.id}"]`).waitFor({ state: 'attached' })
  return { page, id: project.id as string, scripts }
}

function watchLibrary() {
  const held: FrameRequestCallback[] = []
  const { requestAnimationFrame } = window
  const editor = { frames: 0, rebuilds: 0 } as Window['editor']
  window.editor = editor
  window.requestAnimationFrame = (draw) => held.push(draw)
  editor.letDraw = () => {
    window.requestAnimationFrame = requestAnimationFrame
    for (const draw of held.splice(0)) draw(performance.now())
  }
  editor.finish = (renderer) => {
    const gl = renderer.getContext()
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4)) // Waits for the graphics card.
  }
  window.__THREE_DEVTOOLS__ = new EventTarget()
  window.__THREE_DEVTOOLS__.addEventListener('observe', (event) => {
    const { detail } = event as CustomEvent
    if (detail.isScene) editor.scene ??= detail
    else if (!editor.renderer) {
      const { render } = detail as WebGLRenderer
      editor.renderer = detail
      editor.renderer.render = (scene, camera) => {
        editor.camera = camera
        editor.frames += 1
        render.call(detail, scene, camera)
      }
    }
  })
}

/** Milliseconds from the choice in the list to the finished picture: panels, meshes, shaders and all. */
function openRoom(id: string): number {
  const list = document.getElementById('project-select') as HTMLSelectElement
  const { letDraw, finish, renderer } = window.editor
  const start = performance.now()
  list.value = id
  list.dispatchEvent(new Event('change'))
  letDraw()
  finish(renderer)
  return performance.now() - start
}

/** Milliseconds for the same lights, materials and triangles, with nothing around them but the library. */
function drawBare(): number {
  const { scene, camera, renderer, finish } = window.editor
  const Renderer = renderer.constructor as new (options: object) => WebGLRenderer
  const bare = new Renderer({ antialias: true })
  bare.toneMapping = renderer.toneMapping
  const start = performance.now()
  bare.setSize(renderer.domElement.width, renderer.domElement.height, false)
  bare.render(scene, camera)
  finish(bare)
  return performance.now() - start
}

async function stillness(page: Page) {
  for (let frames = -1; ; ) {
    const now = await page.evaluate(() => window.editor.frames)
    if (now === frames) return
    frames = now
    await page.waitForTimeout(500)
  }
}

test('the first frame of a furnished room, and the script that comes before it', async () => {
  const [ours, bare]: [number[], number[]] = [[], []]
  let scriptKb = 0
  for (let round = 0; round < ROUNDS; round += 1) {
    const { page, id, scripts } = await openEditor()
    scriptKb = (await Promise.all(scripts)).reduce((sum, size) => sum + size, 0)
    ours.push(await page.evaluate(openRoom, id))
    bare.push(await page.evaluate(drawBare))
    await page.context().close()
  }
  const ratio = middle(ours) / middle(bare)
  const times = `${middle(ours).toFixed(0)} ms, bare scene ${middle(bare).toFixed(0)} ms`
  console.log(
    `bench: first frame ${times}: ${ratio.toFixed(2)} times (aim: ${aims.firstFrame})\n` +
      `bench: script before it ${scriptKb.toFixed(0)} KB (aim: ${aims.scriptKb} KB)`,
  )
  expect(ratio).toBeLessThan(2 * aims.firstFrame)
  expect(scriptKb).toBeLessThan(aims.scriptKb)
})

test('a room at rest, one that changes, and fifty others', async () => {
  const { page, id } = await openEditor()
  await page.evaluate(openRoom, id)
  await stillness(page)

  const drawn = await page.evaluate(() => window.editor.frames)
  await page.waitForTimeout(2000)
  const idleFrames = (await page.evaluate(() => window.editor.frames)) - drawn

  const rebuilds = await dragOnePiece(page)
  const steps = await page.evaluate(changeHeight)
  await stillness(page)
  const before = await page.evaluate(switchRooms, { id, times: 2 })
  const after = await page.evaluate(switchRooms, { id, times: 50 })
  console.log(
    `bench: ${idleFrames} frames in two idle seconds (aim: 0)\n` +
      `bench: rebuilds while a piece is dragged ${rebuilds.onTheWay} (aim: 0), at its drop ${rebuilds.atTheDrop} (aim: 1)\n` +
      `bench: a step of the height with ${PIECES} pieces ${middle(steps).toFixed(0)} ms (aim: ${aims.stepMs} ms)\n` +
      `bench: on the graphics card ${JSON.stringify(before)}, 50 rooms later ${JSON.stringify(after)}`,
  )
  expect(idleFrames).toBe(0)
  expect(rebuilds).toEqual({ onTheWay: 0, atTheDrop: 1 })
  expect(middle(steps)).toBeLessThan(10 * aims.stepMs)
  expect(after).toEqual(before)
})

async function dragOnePiece(page: Page) {
  const { x, y } = await page.evaluate(watchNearestPiece)
  const rebuilds = () => page.evaluate(() => window.editor.rebuilds)
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x - 40, y - 20, { steps: 8 })
  const onTheWay = await rebuilds()
  await page.mouse.up()
  return { onTheWay, atTheDrop: (await rebuilds()) - onTheWay }
}

/** Counts what is put into the room from now on, and answers where the nearest piece stands on the screen. */
function watchNearestPiece() {
  const { editor } = window
  const pieces: Object3D[] = []
  editor.scene.traverse((node) => {
    if (node.userData.itemId) pieces.push(node)
  })
  const piece = pieces.at(-1) as Object3D
  let isCounted = false
  piece.parent?.addEventListener('childadded', () => {
    if (!isCounted) editor.rebuilds += 1
    isCounted = true
    queueMicrotask(() => {
      isCounted = false
    })
  })
  const { x, y } = piece.position.clone().setY(1).project(editor.camera)
  const { left, top, width, height } = editor.renderer.domElement.getBoundingClientRect()
  return { x: left + ((x + 1) / 2) * width, y: top + ((1 - y) / 2) * height }
}

/** Milliseconds for all that each step of the height builds, without its picture. */
async function changeHeight() {
  const field = document.getElementById('room-height') as HTMLInputElement
  const times: number[] = []
  for (let step = 1; step <= 20; step += 1) {
    const start = performance.now()
    field.value = String(2.7 + 0.01 * step)
    field.dispatchEvent(new Event('input'))
    await Promise.resolve() // The page shows all edits of a turn at its end.
    await Promise.resolve()
    times.push(performance.now() - start)
    await new Promise(requestAnimationFrame)
  }
  if (Number(field.value) === 2.7) throw new Error('The room has refused each height.')
  return times
}

async function switchRooms({ id, times }: { id: string; times: number }) {
  const list = document.getElementById('project-select') as HTMLSelectElement
  for (let time = 0; time < times; time += 2) {
    document.getElementById('new-project')?.click()
    list.value = id
    list.dispatchEvent(new Event('change'))
    if (time % 10 === 0) await new Promise(requestAnimationFrame)
  }
  await new Promise((resolve) => setTimeout(resolve, 3000))
  const { memory, programs } = window.editor.renderer.info
  return { ...memory, shaders: programs?.length }
}
