/*
 * Checks how `layOver` joins three designs: the one before the edits, the edited one, and the
 * service's for the room as measured anew. The first test shrinks a room and follows each item
 * through being edited, removed, added or pushed by a wall. The second turns a room by a quarter
 * and checks that places, cameras and the numbers of corners and walls turn along. Boxes and lines
 * get the same ids and places, so that one set of names covers both.
 */
import { expect, test } from 'vitest'
import { built, vertices } from '../../../core/room-spec/sample-rooms.ts'
import {
  carriedOver,
  newProjectDesign,
  normaliseClientObstacle,
  rectangleContour,
} from '../../../core/three-d-project/index.ts'
import type { PhotoAlignment } from '../../../core/three-d-project/types.ts'
import { linkedProjectGeometry } from '../../../core/three-d-room/index.ts'
import { layOver } from './remeasured.ts'

const INSIDE = 0
/** Inside the former room, but behind a wall of the new one. */
const OUTSIDE = 2
/** Where a wall of the new room runs. */
const IN_WALL = 1.5

const design = (width: number, things: Record<string, number>, z = 0) => ({
  ...newProjectDesign(),
  contour: rectangleContour(width, 4),
  obstacles: Object.entries(things).map(([id, x]) =>
    normaliseClientObstacle({ id, type: 'box', x, z, width: 0.4, depth: 0.4, height: 1 }, () => id),
  ),
  lightLines: Object.entries(things).map(([id, x]) => ({ id, x, z, length: 0.6, angle: 0 })),
})

// The walls go from x = ±2.5 to ±1.5. `removed` was not edited, so the service's removal holds;
// `rescued` was brought inside and comes back. `moved` can't stand at 2 and returns to the
// service's 1, while `added` has no such place and is dropped, as is `deleted`, which the edits no
// longer have.
test('what was edited while a room got smaller stands as near as it can, and nothing comes back outside the walls', () => {
  const before = design(5, {
    removed: OUTSIDE,
    rescued: OUTSIDE,
    moved: 1,
    untouched: INSIDE,
    deleted: 1,
  })
  const updated = design(3, { moved: 1, untouched: INSIDE, deleted: 1 })
  const edited = {
    ...design(5, {
      removed: OUTSIDE,
      rescued: INSIDE,
      moved: OUTSIDE,
      untouched: INSIDE,
      added: OUTSIDE,
      pushed: IN_WALL,
    }),
    name: 'Кухня',
    height: 2.5,
  }
  const { obstacles, lightLines, name, height, contour } = layOver(updated, before, edited)
  const kept = { rescued: INSIDE, moved: 1, untouched: INSIDE }
  const placesOf = (things: readonly { id: string; x: number }[]) =>
    Object.fromEntries(things.map(({ id, x }) => [id, x]))
  // One item makes way for the other by 10 cm: else the other would have to go round it.
  expect(placesOf(obstacles)).toEqual({ ...kept, moved: 0.9, pushed: 1.3 })
  // Lines don't make way for each other, so `moved` stays at 1. The pushed line would run from 1.2
  // to 1.8; the part up to the wall at 1.5 has its middle at 1.35.
  expect(placesOf(lightLines)).toEqual({ ...kept, pushed: 1.35 })
  // The name was edited and stays. The height was edited as well, but it belongs to the
  // measurement, so the service's 2.7 wins.
  expect({ name, height, contour }).toEqual({
    name: 'Кухня',
    height: 2.7,
    contour: updated.contour,
  })
})

/** `names` has a letter for each corner. */
function measured(plan: string, names: string) {
  const corners = vertices(plan, {}, names)
  const roomSpec = built({ measurement: { mode: 'contour', vertices: corners } })
  return { ...linkedProjectGeometry(roomSpec), roomSpec }
}

const photo = (sourceFilename: string, x: number, corner = 2): PhotoAlignment => ({
  sourceFilename,
  camera: { position: [x, 1.5, 1], target: [3, 1, 2], fov: 60 },
  referencePoints: [{ targetId: `floor-corner-${corner}`, point: { x: 0.5, y: 0.5 } }],
})

test('what was edited while the room was measured from another corner turns with it, once', () => {
  const room = measured('0 0, 4000 0, 4000 3000, 0 3000', 'abcd')
  const photoAlignments = [photo('untouched', 1), photo('matched anew', 1)]
  const before = { ...design(4, { moved: 1, untouched: 3 }, 1), ...room, photoAlignments }
  // The corners b, c and d are found again one place earlier: c was number 2 and is now 1. A point
  // (x, z) of the old room comes to (z, 4 - x).
  const turned = measured('0 0, 3000 0, 3000 4000, 0 4000', 'bcde')
  // The service's side has already been turned here. What nobody edited must be taken from it as
  // it is, or it would turn twice.
  const updated = { ...before, ...turned, ...carriedOver(before, { ...before, ...turned }) }
  const shifted = <Thing extends { id: string; z: number }>(things: readonly Thing[]) =>
    things.map((thing) => (thing.id === 'moved' ? { ...thing, z: 2 } : thing))
  const { obstacles, lightLines, ...others } = layOver(updated, before, {
    ...before,
    photoAlignments: [photo('untouched', 1), photo('matched anew', 2, 3)],
    curtainNiche: { wallIndex: 1, depth: 0.15, drop: 0.08 },
    obstacles: shifted(before.obstacles),
    lightLines: shifted(before.lightLines),
  })
  // `moved` was edited to (1, 2) and turns to (2, 3); `untouched` was at (3, 1) and comes to (1,
  // 1).
  const places = [
    { id: 'moved', x: 2, z: 3 },
    { id: 'untouched', x: 1, z: 1 },
  ]
  expect(obstacles).toMatchObject(places)
  expect(lightLines).toMatchObject(places)
  expect(others).toMatchObject({
    photoAlignments: [
      {
        camera: { position: [1, 1.5, 3], target: [2, 1, 1] },
        referencePoints: [{ targetId: 'floor-corner-1' }],
      },
      {
        camera: { position: [1, 1.5, 2], target: [2, 1, 1] },
        referencePoints: [{ targetId: 'floor-corner-2' }],
      },
    ],
    curtainNiche: { wallIndex: 0 },
  })
})
