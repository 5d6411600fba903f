/*
 * Pins the class an object gets in the mask, the size of a still and the widening of a shifted
 * lens. The class cases read it from a leaf of a small tree. The lens test views the same points
 * before and after `straightenLens`.
 */
import { Group, Object3D, PerspectiveCamera, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { passClassOf, straightenLens } from './passes.ts'
import { stillSize } from './stills.ts'

const cases: [group: string, marks: object, passClass: string | null][] = [
  ['furniture', {}, 'furniture'],
  ['furniture', { overlay: true }, null],
  ['design', {}, 'light'],
  ['design', { passClass: 'ceiling' }, 'ceiling'],
  ['design', { passClass: 'wall' }, 'wall'],
  ['details', { detailRole: 'glass' }, 'window'],
  ['details', { detailRole: 'skirting' }, 'wall'],
  ['details', { detailRole: 'leaf' }, 'opening'],
  ['architecture', { tag: 'floor' }, 'floor'],
  ['architecture', { tag: 'wall' }, 'wall'],
  ['constructor', {}, 'wall'], // A name out of somebody's model file.
]
test.each(cases)('in the group %s with %o: %s', (name, userData, passClass) => {
  const object = Object.assign(new Object3D(), { userData })
  // The unnamed group in between makes the search climb past the direct parent.
  Object.assign(new Group(), { name }).add(new Group().add(object))
  expect(passClassOf(object)).toBe(passClass)
})

// The longer side becomes 1920: 390 by 844 grows by 1920 / 844, so the width is 887.
test.each([
  [1000, 500, { width: 1920, height: 960 }],
  [390, 844, { width: 887, height: 1920 }],
  [390, 0, null],
])('a view of %d by %d is kept in %o', (width, height, size) => {
  expect(stillSize({ width, height })).toEqual(size)
})

test('a lens that looks straight ahead still shows all that the shifted one has framed', () => {
  const camera = new PerspectiveCamera(68, 0.5)
  camera.setViewOffset(1, 1, 0, -0.1, 1, 1)
  const corners = [-1, 1].flatMap((x) => [-1, 1].map((y) => new Vector3(x, y, 0.5)))
  const seen = corners.map((corner) => corner.unproject(camera))
  const framed = camera.projectionMatrix.clone()
  const restore = straightenLens(camera)
  const farthest = seen.map((point) => point.clone().project(camera)).flatMap(({ x, y }) => [x, y])
  // The offset of -0.1 moves the upper edge to 1.2 half heights, and the lens widens by the same 1
  // + 2 * 0.1, so the farthest corner lands on the edge.
  expect(Math.max(...farthest.map(Math.abs))).toBeCloseTo(1)
  restore()
  expect(camera.projectionMatrix).toEqual(framed)
})
