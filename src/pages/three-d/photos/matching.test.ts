/*
 * Checks the pure calculations behind laying a room over its photo: the heights at which furniture
 * and corners are drawn, the box a photo fills, the labels of reference points, which cameras are
 * kept and which views are offered. Nearly every case feeds plain values in and compares what
 * comes out. The test of labels is the exception: it swaps the design in the shared state and puts
 * the former one back.
 */
import { describe, expect, test } from 'vitest'
import { planForAnalysis } from '../../../core/furniture-plan/index.ts'
import type { ProjectItem } from '../../../core/furniture-shapes/index.ts'
import { built, level, vertices } from '../../../core/room-spec/sample-rooms.ts'
import {
  normaliseClientObstacle,
  type PhotoAlignment,
  rectangleContour,
} from '../../../core/three-d-project/index.ts'
import { writableState as state } from '../state.ts'
import { withAlignment } from './alignment.ts'
import { referencePool } from './facts.ts'
import { fittedBox } from './layer.ts'
import { roomLines } from './room-lines.ts'
import { photoViewFromValue, photoViewValue, viewChoices } from './views.ts'

describe('lines over a photo', () => {
  // The room is 5 by 4 and 2.7 high; the cases below reuse it and override only what they are
  // about.
  const room = { contour: rectangleContour(5, 4), height: 2.7, openings: [] }
  const item = (fields: object): ProjectItem =>
    normaliseClientObstacle({ x: 0, z: 0, width: 1, depth: 1, ...fields }, () => 'item')

  // Heights are counted from the floor. The shelf starts at 1.2 and is 0.6 high, so its top is at
  // 1.8; the hanging box spans 2.7 down to 2.7 - 0.3 = 2.4; the wardrobe of 3 is cut to the
  // ceiling at 2.7.
  const pieces: [what: string, item: object, heights: number[]][] = [
    ['a sofa is outlined at its top', { type: 'sofa', height: 0.8 }, [0.8]],
    ['a shelf on the wall at both ends', { type: 'tv', height: 0.6, elevation: 1.2 }, [1.8, 1.2]],
    ['a box hangs from the ceiling', { type: 'box', height: 0.3 }, [2.7, 2.4]],
    ['a wardrobe ends at the ceiling', { type: 'wardrobe', height: 3 }, [2.7]],
  ]
  test.each(pieces)('%s', (_what, fields, heights) => {
    // A piece's outline is recognised by its colour and by having five points, as a rectangle has
    // when it returns to its first corner. The first point's height then stands for the whole
    // outline.
    const outlines = roomLines({ ...room, obstacles: [item(fields)] }).filter(
      ({ color, points }) => color.startsWith('#ff') && points.length === 5,
    )
    const drawn = outlines.map(({ points }) => points[0]?.y)
    expect(drawn).toEqual(heights.map((height) => expect.closeTo(height, 6)))
  })

  test('a corner under a lower ceiling ends there', () => {
    // The lower ceiling covers x from 0 to 1000 mm, which takes in the first and the fourth
    // corner. Those two end at 2.5 and the others at the full 2.7.
    const roomSpec = built({
      measurement: { heightMm: 2700, vertices: vertices('0 0, 5000 0, 5000 4000, 0 4000') },
      ceilingZones: [level('low', 2500, '0 0, 1000 0, 1000 4000, 0 4000')],
    })
    const contour = roomSpec.vertices.map(({ x, z }) => ({ x, z }))
    // Only lines whose two ends differ in height are uprights; the second point is the upper end.
    const upright = roomLines({ ...room, contour, roomSpec, obstacles: [] })
      .filter(({ points: [from, to] }) => from?.y !== to?.y)
      .map(({ points }) => points[1]?.y)
    expect(upright).toEqual([2.5, 2.7, 2.7, 2.5])
  })

  // In 1600 × 900 the height binds: the photo is 900 · 4/3 = 1200 wide, leaving 200 on each side.
  // In 390 × 684 the width binds: it is 390 · 3/4 = 292.5 high, leaving 195.75 above and below.
  const boxes: [width: number, height: number, aspect: number, box: number[]][] = [
    [1600, 900, 4 / 3, [200, 0, 1200, 900]],
    [390, 684, 4 / 3, [0, 195.75, 390, 292.5]],
  ]
  test.each(boxes)('in %d × %d a photo lies whole in the middle', (width, height, aspect, box) => {
    // The values are compared by position, so fittedBox must keep its properties in the order
    // left, top, width, height.
    expect(Object.values(fittedBox(width, height, aspect))).toEqual(
      box.map((length) => expect.closeTo(length, 6)),
    )
  })
})

test('windows that have the same words are told apart by their place', () => {
  const before = state.design
  const opening = { width: 1.2, height: 1.2, sill: 0.9 }
  const openings = [
    { ...opening, id: 'one', type: 'window' as const, wallIndex: 0, offset: 1.2 },
    { ...opening, id: 'two', type: 'window' as const, wallIndex: 2, offset: 3 },
    { ...opening, id: 'door', type: 'door' as const, wallIndex: 1, offset: 1 },
  ]
  state.design = { ...before, openings }
  const labels = referencePool().map(({ label }) => label)
  const letters = referencePool().map(({ letter }) => letter)
  // Restored before the expectations, so that a failing one doesn't leave this design to later
  // tests.
  state.design = before
  expect(labels).toContain('Окно, верх-лево · стена 1 · отступ 1.20 м')
  expect(labels).toContain('Окно, верх-лево · стена 3 · отступ 3.00 м')
  // There is only one door, so its label needs neither wall nor offset.
  expect(labels).toContain('Дверь, верх-лево')
  // Only the room's own corners have letters on the photo.
  expect(letters.filter(Boolean)).toEqual(['1', '1', '2', '2', '3', '3', '4', '4'])
})

test('eight cameras are kept; those of photos that are gone make room first', () => {
  const camera = { position: [0, 0, 0], target: [0, 0, 1], fov: 42 } as PhotoAlignment['camera']
  const of = (sourceFilename: string): PhotoAlignment => ({ sourceFilename, camera })
  const photos = [...'abcdefghi'].map((filename) => ({ filename, addedAt: '' }))
  const names = (alignments: PhotoAlignment[]) =>
    alignments.map(({ sourceFilename }) => sourceFilename).join('')
  const eight = [...'bcdefghi'].map(of)
  // Saving a camera for a photo that already has one replaces it and moves it to the front, so
  // there are still eight.
  expect(names(withAlignment(eight, of('e'), photos))).toBe('ebcdfghi')
  // A ninth camera pushes out the last in the list, here that of "i".
  expect(names(withAlignment(eight, of('a'), photos))).toBe('abcdefgh')
  // With the photo "d" gone, its camera is dropped instead, and "i" keeps its place.
  const withoutD = photos.filter(({ filename }) => filename !== 'd')
  expect(names(withAlignment(eight, of('a'), withoutD))).toBe('abcefghi')
})

test('a hint for several walls stays on offer beside the plan’s own', () => {
  const plan = planForAnalysis({ contour: rectangleContour(5, 4), height: 2.7 })
  const texts = (view: Parameters<typeof viewChoices>[1]) =>
    viewChoices(plan, view).map(({ text }) => text)
  expect(texts(null).slice(0, 2)).toEqual(['Что на фото: не указано', 'Стена A–B'])
  // A corner adds no choice of its own to the list, whereas a span of walls from A to C is
  // appended at the end.
  expect(texts({ kind: 'corner', at: 'D' })).toEqual(texts(null))
  expect(texts({ kind: 'wall', from: 'A', to: 'C' }).at(-1)).toBe('Стены A…C')
  // Each offered value has to survive being read into a view and written back, or a choice would
  // change on its way through the form.
  for (const { value } of viewChoices(plan, null))
    expect(photoViewValue(photoViewFromValue(value))).toBe(value)
})
