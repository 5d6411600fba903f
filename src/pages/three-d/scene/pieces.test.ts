// The editor's own pieces of a room, built without a graphics card.

import { Box3, BoxGeometry, Group, Mesh, PointLight, Raycaster, Vector3 } from 'three'
import { expect, test } from 'vitest'
import {
  newProjectDesign,
  normaliseClientObstacle,
  normaliseLightLine,
  type ProjectRoom,
} from '../../../core/three-d-project/index.ts'
import type { ProjectOpening } from '../../../core/three-d-room/types.ts'
import { buildLamps, hangsAtPoints, hungModels, lampRadius, modelScale } from './fixtures.ts'
import { createFurniture } from './furniture.ts'
import { IN_ROOM, nicheBars, openingBars } from './pieces.ts'
import { shapeOf } from './room-shape.ts'
import { buildShell } from './shell.ts'

const room = newProjectDesign()
const opening = (fields: Partial<ProjectOpening>): ProjectOpening => ({
  id: 'window',
  type: 'window',
  wallIndex: 0,
  offset: 1.5,
  width: 1.8,
  height: 1.4,
  sill: 0.9,
  ...fields,
})

test('while corners are being moved, a room that crosses itself still has its walls and windows', () => {
  const [a, b, c, d] = room.contour
  const crossing: ProjectRoom = {
    ...room,
    contour: [a, b, d, c].flatMap((point) => point ?? []),
    openings: [
      opening({}),
      opening({ id: 'behind it', offset: 2 }),
      opening({ id: 'too high', sill: 2 }),
    ],
  }
  const { spec, description, openings } = shapeOf(crossing)
  expect(spec).toBeNull()
  expect(openings.map(({ id }) => id)).toEqual(['window'])
  // Left of the window, under it, over it, right of it; three whole walls.
  expect(description.wallFaces.map(({ wallId }) => wallId).join(' ')).toBe('v1 v1 v1 v1 v2 v3 v4')
  expect(shapeOf(room).spec?.walls).toHaveLength(4)
})

test('from below the floor one sees the ceiling', () => {
  const shell = buildShell(shapeOf(room), room.interior)
  // Nothing is rendered here, so the world matrices that the raycaster reads are brought up to
  // date by hand.
  shell.updateMatrixWorld()
  const metBy = (from: number, direction: number) =>
    new Raycaster(new Vector3(0.5, from, 0), new Vector3(0, direction, 0))
      .intersectObject(shell)
      .map(({ object }) => object.userData.tag)
  expect([metBy(1, -1), metBy(-1, 1)]).toEqual([['floor'], []])
})

test('a window has a mullion between its leaves, a door none', () => {
  const [wall] = shapeOf(room).walls
  if (!wall) throw new Error('The room has no walls.')
  const shown = { ...opening({}), wall, isDoor: false }
  const left = wall.a.x + 0.6
  const posts = openingBars(shown, 3).frame.map(({ a, b }) => (a.x + b.x) / 2)
  // The first four bars are two posts and two rails. Three leaves share 1.8 m, so the mullions
  // stand 0.6 and 1.2 m from the left edge, which is itself at 1.5 - 0.9 = 0.6 m.
  expect(posts.slice(4)).toEqual([expect.closeTo(left + 0.6), expect.closeTo(left + 1.2)])
  const { frame, leaf, pane } = openingBars({ ...shown, isDoor: true }, 3)
  expect([frame.length, leaf.length, pane.length]).toEqual([4, 1, 0])
  // Less 0.12 m for the frame only 0.08 m would be left, which openingBars raises to 0.12, so even
  // this window has a pane.
  expect(openingBars({ ...shown, width: 0.2 }, 1).pane[0]).toMatchObject({ role: 'glass' })
})

test('a niche lies in the room, whichever way the contour runs', () => {
  const niche = { wallIndex: 0, depth: 0.2, drop: 0.1 }
  // Reversed, index 0 names the opposite wall. In both cases a step of 0.1 m inwards must bring
  // the bar nearer to z = 0.
  for (const contour of [room.contour, room.contour.toReversed()]) {
    const [bar] = nicheBars({ ...room, contour }, niche)
    const wall = bar?.a.z ?? 0
    expect(Math.abs(wall + (bar?.inward?.z ?? 0) * 0.1)).toBeLessThan(Math.abs(wall))
  }
  expect(nicheBars(room, { ...niche, wallIndex: 4 })).toEqual([])
})

test('under another ceiling only what reaches it is built anew', () => {
  const types = ['sofa', 'box', 'wardrobe']
  const obstacles = types.map((type) => normaliseClientObstacle({ type }, () => type))
  const retired: unknown[] = []
  const furniture = createFurniture(new Group(), ({ userData }) => retired.push(userData.itemId))
  furniture.show({ ...room, obstacles })
  furniture.show({ ...room, obstacles, height: 2.5 })
  expect(retired).toEqual(['box'])
  furniture.show({ ...room, obstacles, height: 2.3 }) // The wardrobe is 2.4 m high.
  // The list runs on over both changes: first the box, then the box again together with the
  // wardrobe. The sofa is never in it.
  expect(retired).toEqual(['box', 'box', 'wardrobe'])
  // The walls end at 2.3 m.
  const wardrobe = new Box3().setFromObject(furniture.groupOf('wardrobe') ?? new Group())
  expect(wardrobe.max.y).toBeCloseTo(2.298, 4)
})

test('the number of lights grows in steps', () => {
  const points = [0, 1, 2, 3, 4].map((x) => ({ x: x / 2, z: 0 }))
  const line = normaliseLightLine({}, () => 'id')
  const lightsOf = (lamps: number, lines: number) =>
    buildLamps(room, points.slice(0, lamps), {
      fixture: null,
      lightLines: Array.from({ length: lines }, () => line),
      shine: IN_ROOM.shine,
    }).group.children.filter((child) => child instanceof PointLight)
  // Three lamps get four lights; four lamps and a line make five sources and get eight, of which
  // three stay dark. Three compiles lit materials anew when the number of lights changes.
  expect([lightsOf(0, 0), lightsOf(3, 0), lightsOf(4, 1)].map(({ length }) => length)).toEqual([
    0, 4, 8,
  ])
  expect(lightsOf(4, 1).filter(({ intensity }) => intensity > 0)).toHaveLength(5)
})

test('a model hangs over its place, in the size of the catalogue', () => {
  const model = new Group().add(new Mesh(new BoxGeometry(2, 1, 2)).translateX(5))
  const fixture = {
    id: 'lamp',
    name: 'Lamp',
    price: 1,
    unit: 'шт.',
    category: 'chandelier' as const,
    widthMm: 700,
    heightMm: 900,
  }
  // The box is 2 m wide, so 0.7 m means a scale of 0.35, which makes it 0.35 m high: from 2.325 to
  // 2.675 m. Its shift of 5 m within the model must not show.
  const box = new Box3().setFromObject(hungModels(model, [{ x: 1, z: -1 }], { room, fixture }))
  expect(box.max.y).toBeCloseTo(2.675)
  expect(box.getCenter(new Vector3()).toArray()).toEqual([
    ...[expect.closeTo(1), expect.closeTo(2.5), expect.closeTo(-1)],
  ])
  expect(box.max.x - box.min.x).toBeCloseTo(0.7)
  expect(modelScale({ x: 1, y: 1, z: 1 }, { ...fixture, category: 'spot' })).toBeCloseTo(0.6)
  // Here the height decides: 0.9 m / 9 is 0.1, less than the 0.7 that the width would allow.
  expect(modelScale({ x: 1, y: 9, z: 1 }, fixture)).toBeCloseTo(0.1)
})

test.each([
  ['track', false, 0.04],
  ['led', false, 0.04],
  ['spot', true, 0.3],
] as const)('a %s of two metres: with a model, and without', (category, hangs, radius) => {
  const fixture = { id: 'lamp', name: 'Lamp', price: 1, unit: 'шт.', category, widthMm: 2000 }
  // One decimal place allows an error below 0.05 m. Half the width would be 1 m, far from any of
  // these radii.
  expect([hangsAtPoints(fixture), lampRadius(fixture)]).toEqual([hangs, expect.closeTo(radius, 1)])
})
