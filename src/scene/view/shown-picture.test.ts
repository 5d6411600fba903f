/*
 * Takes one camera and one picture through a list of changes and checks after each whether a new
 * picture is due and whether the camera moved. The cases share their state, so their order
 * matters: `drawn()` ends each one and is what the next is compared with.
 */
import { PerspectiveCamera } from 'three'
import { expect, test } from 'vitest'
import { createShownPicture } from './shown-picture.ts'

test('another picture is drawn for whatever looks different, and for nothing else', () => {
  const camera = new PerspectiveCamera()
  const picture = createShownPicture(camera)
  // Steps of 0.001 lie above the tolerance of 1e-6; turning by 0.3 and back leaves only rounding,
  // far below it.
  const cases: [name: string, act: () => void, isOutdated: boolean, hasMoved: boolean][] = [
    ['the first one', () => {}, true, false],
    ['a touch', () => {}, false, false],
    ['a lamp', picture.change, true, false],
    ['a turn', () => camera.rotateY(0.001), true, true],
    ['a turn that led nowhere', () => camera.rotateY(0.3).rotateY(-0.3), false, false],
    ['a step', () => camera.translateZ(0.001), true, true],
    ['a wider lens', () => camera.setViewOffset(1, 1, 0, 0.1, 1, 1), true, false],
    ['a canvas that was emptied', picture.forget, true, false],
  ]
  for (const [name, act, isOutdated, hasMoved] of cases) {
    act()
    expect([name, picture.isOutdated(), picture.hasMoved()]).toEqual([name, isOutdated, hasMoved])
    picture.drawn()
  }
})
