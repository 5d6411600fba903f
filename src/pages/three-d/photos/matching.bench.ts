// While a photo is being matched, each step of a slider draws the room's lines over it anew: that must fit
// into one frame, or the lines lag behind the hand.

import { expect, test } from 'vitest'
import { workWithoutEstimates } from '../../../../tests/browser/editor-page.ts'
import { LAPTOP, MODULE, openPage, signIn, useSite } from '../../../../tests/browser/site.ts'
import { photoFile } from '../../../../tests/photos/marks.ts'

const site = useSite()
const PROJECTS = '/api/admin/three-d-projects'
const AIM_MS = 16

/** The demo company's furnished flat with one photo of it. */
async function openMatching() {
  const { page, context } = await openPage(site, site.blank, LAPTOP)
  await signIn(site, context, 'owner')
  await workWithoutEstimates(page)
  const answer = await page.request.get(`${site.web}${PROJECTS}?module=${MODULE}`)
  const [{ id }] = (await answer.json()).projects
  const imageDataUrl = `data:image/jpeg;base64,${photoFile('window.jpg').toString('base64')}`
  await page.request.post(`${site.web}${PROJECTS}/${id}/photos`, { data: { imageDataUrl } })
  await page.goto(`${site.web}/three-d.html?module=${MODULE}&project=${id}`)
  await page.locator('#photo-render-source-note', { hasText: 'фото 1' }).waitFor({
    state: 'attached',
  })
  await page.locator('#toggle-photo-overlay').dispatchEvent('click')
  await page.locator('#three-d-scene.is-photo-alignment').waitFor()
  return page
}

/** Milliseconds from each movement of the slider to the finished lines, without the waits between frames. */
async function moveSlider() {
  const slider = document.querySelector<HTMLInputElement>('#photo-camera-fov')
  const pen = document
    .querySelector<HTMLCanvasElement>('.photo-alignment-overlay')
    ?.getContext('2d')
  if (!slider || !pen) throw new Error('No photo is being matched.')
  let drawingSince = Number.NaN
  pen.clearRect = (...box) => {
    drawingSince = performance.now()
    CanvasRenderingContext2D.prototype.clearRect.apply(pen, box)
  }
  const times: number[] = []
  for (let step = 0; step < 48; step += 1) {
    drawingSince = Number.NaN
    const start = performance.now()
    slider.value = String(30 + step)
    slider.dispatchEvent(new Event('input', { bubbles: true }))
    const handled = performance.now() - start
    await new Promise(requestAnimationFrame) // Goes on after the scene's own frame.
    pen.getImageData(0, 0, 1, 1) // Waits until the lines are drawn.
    times.push(handled + performance.now() - drawingSince)
  }
  return times
}

test('the lines of a furnished room over its photo while a slider moves', async () => {
  const page = await openMatching()
  const times = (await page.evaluate(moveSlider)).sort((one, other) => one - other)
  const median = times[times.length >> 1] ?? Number.NaN
  console.log(`bench: lines over a photo ${median.toFixed(1)} ms (aim: ${AIM_MS} ms)`)
  expect(times.filter(Number.isNaN)).toEqual([]) // NaN: a step has drawn nothing.
  expect(median).toBeLessThan(10 * AIM_MS)
})
