/*
 * Runs the queue of check frames against a service whose answers the test gives by hand. It covers
 * a failed picture, one asked for twice, and one whose project is left while it waits.
 */
import { expect, test } from 'vitest'
import {
  bridgeTo,
  ID,
  OTHER,
  project,
  useProjectPage,
} from '../../../../tests/three-d-project-page.ts'
import type { MeasurementOverlay } from '../../../core/three-d-project/types.ts'
import { openProject } from '../project/opening.ts'
import { state } from '../state.ts'
import { frameAddress, releaseGonePictures } from './pictures.ts'

useProjectPage()

function open(id: string, ...frames: string[]) {
  const measurementOverlays = frames.map((id) => ({ id }) as MeasurementOverlay)
  openProject(project(id, 4, { measurementOverlays }))
  releaseGonePictures()
}

test('frames come one after the other, each as long as its project is open', async () => {
  const asked: string[] = []
  let answer: (response: Response) => void = () => {}
  state.page.bridge = bridgeTo((path) => {
    // The path ends in the frame's id and `/image`, so the last part but one is the id.
    asked.push(path.split('/').at(-2) ?? '')
    return new Promise((resolve) => {
      answer = resolve
    })
  })
  const isShown = (frame: string) =>
    frameAddress(ID, frame).then(
      (address) => address.startsWith('blob:'),
      () => false,
    )
  const areAsked = (...frames: string[]) => expect.poll(() => asked).toEqual(frames)

  open(ID, 'lost', 'shown', 'late')
  // The second `shown` shares the request of the first, which is why it appears only once in
  // `asked`.
  const shown = Promise.all(['lost', 'shown', 'late', 'shown'].map(isShown))
  await areAsked('lost')
  answer(new Response('', { status: 502 }))
  await areAsked('lost', 'shown')
  // Leaving the project drops `late` while it waits: its old promise fails without a request, and
  // only the one asked for below is sent.
  open(OTHER)
  open(ID, 'late')
  const isLateShown = isShown('late')
  answer(new Response('a picture'))
  expect(await shown).toEqual([false, true, false, true])
  await areAsked('lost', 'shown', 'late')
  answer(new Response('a picture'))
  expect(await isLateShown).toBe(true)
})
