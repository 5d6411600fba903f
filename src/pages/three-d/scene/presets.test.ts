/*
 * Checks the cameras that cameraPreset chooses for the general, ceiling and detail pictures. Some
 * tests project corners or lamps through viewOf and projectPoint and ask whether they land in the
 * picture, whose edges lie at -1 and 1. Others look at the plan alone and measure how far the
 * camera, or its line to the target, keeps from walls, a column or furniture. With isForClient the
 * camera has to stand within the room. The rooms are spread copies of one shared design, so no
 * test changes it for the next.
 */
import { expect, test } from 'vitest'
import { projectPoint, viewOf } from '../../../core/camera-solve/projection.ts'
import { furnitureBottom, MOUNTED_TYPES } from '../../../core/furniture-shapes/index.ts'
import type { ProjectItem } from '../../../core/furniture-shapes/types.ts'
import { itemCorners, pointInOrNearItem } from '../../../core/plan-items.ts'
import {
  distanceToBoundary,
  distanceToSegment,
  pointInPolygon,
} from '../../../core/room-spec/polygons.ts'
import { built, level, vertices } from '../../../core/room-spec/sample-rooms.ts'
import type { PlanPoint } from '../../../core/room-spec/types.ts'
import {
  fixturePositionsFor,
  newProjectDesign,
  normaliseClientObstacle,
  rectangleContour,
  templateFor,
} from '../../../core/three-d-project/index.ts'
import type { CameraPreset } from '../scene-port.ts'
import { tilted } from './client-views.ts'
import { cameraPreset, itemsInTheWay } from './presets.ts'
import { isBehind } from './standing.ts'

const room = newProjectDesign()

test.each([1, 9 / 19, 16 / 9])(
  'the general view at %d shows the whole room, no smaller than it must',
  (aspect) => {
    const view = viewOf(cameraPreset('general', { room, aspect }), aspect)
    const corners = room.contour.flatMap(({ x, z }) =>
      [0, room.height].map((y) => projectPoint(view, { x, y, z })),
    )
    const farthest = Math.max(...corners.flatMap(({ x, y }) => [Math.abs(x), Math.abs(y)]))
    // The outermost corner must lie at 1 / 1.08, about 0.926. More would leave too little margin,
    // less would show the room smaller than needed.
    expect(farthest).toBeCloseTo(1 / 1.08)
  },
)

test('the ceiling is seen from just above the floor, nearly upright', () => {
  const shift = (size: number) =>
    cameraPreset('ceiling', { room: { ...room, contour: rectangleContour(size, 2) }, aspect: 1 })
      .position[2]
  // Five times the width gives only 2.25 times the shift. It must not reach 0: straight under its
  // target a camera has no definite upward side.
  expect([shift(10), shift(2)]).toEqual([0.18, 0.08])
})

// The target lies at 0.55 of the item's height: 0.275 of 0.5 m, and 1.32 of 2.4 m. The camera is
// equally far away along x and z, so it looks diagonally.
test.each([
  ['chair', { type: 'chair', width: 0.5, depth: 0.5, height: 0.5 }, 1.4, 0.85, 0.275],
  ['wardrobe', { type: 'wardrobe', width: 1, depth: 0.6, height: 2.4 }, 3.72, 2.5, 1.32],
])('detail of a %s', (_name, fields, away, height, looksAt) => {
  const item = normaliseClientObstacle(fields, () => 'id')
  const { position, target } = cameraPreset('detail', { room, item, aspect: 1 })
  expect(position).toEqual([away, height, away].map((value) => expect.closeTo(value)))
  expect(target[1]).toBeCloseTo(looksAt)
})

test.each([...MOUNTED_TYPES, 'box'])('the picture of a hanging %s shows all of it', (type) => {
  const { elevation, ...size } = templateFor(type)
  for (const height of [2.5, 2.7, 3.2])
    for (const hangsAt of [elevation, height - size.height]) {
      const item = normaliseClientObstacle({ type, ...size, elevation: hangsAt }, () => 'id')
      const own = { ...room, height }
      const view = viewOf(cameraPreset('detail', { room: own, item, aspect: 1.6 }), 1.6)
      const bottom = furnitureBottom(item, height)
      const corners = itemCorners(item).flatMap(({ x, z }) =>
        [bottom, bottom + item.height].map((y) => projectPoint(view, { x, y, z })),
      )
      const reach = Math.max(...corners.flatMap(({ x, y }) => [Math.abs(x), Math.abs(y)]))
      // The room's height stands on both sides only so that a failure names it.
      expect([height, reach]).toEqual([height, expect.toSatisfy((share) => share < 1)])
    }
})

test('what hangs below a lower level of the ceiling is not looked at from above it', () => {
  const spec = built({
    measurement: { vertices: vertices('0 0, 4000 0, 4000 3000, 0 3000'), heightMm: 3000 },
    ceilingZones: [level('low', 2500, '0 0, 3000 0, 3000 3000, 0 3000')],
  })
  const own = { ...room, roomSpec: spec, contour: spec.vertices }
  // The helper is a constant declared further down, which works because test bodies run after the
  // whole module has been evaluated.
  const item = pieceOf({ type: 'air_conditioner', height: 0.3, elevation: 2.1, x: 1, z: 1 })
  expect(cameraPreset('detail', { room: own, item, aspect: 1.6 }).position[1]).toBeLessThan(2.5)
})

test('a client looks from the floor of the room', () => {
  const { position } = cameraPreset('general', { room, aspect: 1.6, isForClient: true })
  expect(position).toEqual([0, expect.closeTo(1.728), expect.closeTo(1.8)])
})

const outline = (...corners: [x: number, z: number][]) => corners.map(([x, z]) => ({ x, z }))

test.each([
  ['an L', outline([0, 0], [6, 0], [6, 1.5], [1.5, 1.5], [1.5, 5], [0, 5])],
  ['a U', outline([0, 0], [6, 0], [6, 5], [4.5, 5], [4.5, 1.5], [1.5, 1.5], [1.5, 5], [0, 5])],
  ['a triangle', outline([0, 0], [4, 0], [0, 3.5])],
  ['a wedge', outline([0, 0], [5, 0], [5, 4], [0, 0.6])],
  ['a gable', outline([0, 0], [5, 0], [5, 1], [2.5, 4], [0, 1])],
  ['a closet under a slope', outline([0, 0], [1.6, 0], [0, 1.1])],
])('in %s all pictures for the client are taken from inside', (_name, contour) => {
  const presets: CameraPreset[] = ['general', 'ceiling', 'detail']
  for (const preset of presets) {
    const wish = { room: { ...room, contour }, aspect: 1.6, isForClient: true }
    const [x, , z] = tilted(cameraPreset(preset, wish)).position
    // A place outside counts as 0, since its bare distance to the boundary could pass the check as
    // well.
    const fromWall = pointInPolygon({ x, z }, contour) ? distanceToBoundary({ x, z }, contour) : 0
    expect([preset, fromWall]).toEqual([preset, expect.toSatisfy((metres) => metres >= 0.15)])
  }
})

test('a wall that stands 8 cm askew moves the client by no more than a step', () => {
  const standing = (contour: PlanPoint[]) =>
    cameraPreset('general', { room: { ...room, contour }, aspect: 1.6, isForClient: true }).position
  const askew = standing(outline([0, 0], [3, 0], [3, 3.2], [0, 3.28]))
  const straight = standing(outline([0, 0], [3, 0], [3, 3.28], [0, 3.28]))
  // One decimal place means that no coordinate may differ by 0.05 m or more.
  expect(askew).toEqual(straight.map((metres) => expect.closeTo(metres, 1)))
})

test.each([
  ['a bathroom', 2, 1.6],
  ['a corridor', 5, 1.2],
  ['a hall', 10, 6],
])('the client sees the lamps of %s', (_name, width, depth) => {
  const own = { ...room, contour: rectangleContour(width, depth) }
  const lamps = fixturePositionsFor(own, { kept: [], count: 6 })
  const shown = (preset: CameraPreset, isForClient = true) => {
    const view = viewOf(cameraPreset(preset, { room: own, aspect: 1.6, lamps, isForClient }), 1.6)
    return lamps
      .map(({ x, z }) => projectPoint(view, { x, y: own.height, z }))
      .filter(({ x, y, visible }) => visible && Math.max(Math.abs(x), Math.abs(y)) < 0.95).length
  }
  // The general picture need show only two of the lamps, while the ceiling picture must show them
  // all, whoever looks.
  expect(shown('general')).toBeGreaterThanOrEqual(2)
  expect(shown('ceiling')).toBe(lamps.length)
  expect(shown('ceiling', false)).toBe(lamps.length)
})

test.each([
  ['a corridor', 6.4, 1.15],
  ['a living room', 5.4, 3.6],
  ['a deep room', 3, 5],
])('an upright phone shows all lamps of %s from below', (_name, width, depth) => {
  const own = { ...room, contour: rectangleContour(width, depth) }
  const lamps = fixturePositionsFor(own, { kept: [], count: 8 })
  const aspect = 390 / 684
  const view = viewOf(cameraPreset('ceiling', { room: own, aspect, lamps }), aspect)
  const reaches = lamps
    .map(({ x, z }) => projectPoint(view, { x, y: own.height, z }))
    .map(({ x, y }) => Math.max(Math.abs(x), Math.abs(y)))
  expect(Math.max(...reaches)).toBeLessThan(1)
})

// The last two numbers are the shapes of the picture alone and beside the settings. The laptop
// goes from 1.74 to 0.79 and the phone from 0.57 to 1.19, so both cross 1. The aspect therefore
// cannot tell which way the device is held, and isUpright says it.
test.each([
  ['a laptop', false, 1280 / 736, 584 / 736],
  ['an upright phone', true, 390 / 684, 306 / 257],
])(
  'on %s the ceiling lies beside the settings as it did without',
  (_name, isUpright, ...shapes) => {
    const own = { ...room, contour: rectangleContour(5.4, 3.6) }
    const lamps = fixturePositionsFor(own, { kept: [], count: 8 })
    const [alone, beside] = shapes.map((aspect) => {
      const { position, target } = cameraPreset('ceiling', { room: own, aspect, isUpright, lamps })
      // Only the camera's offset from its target on the plan is compared: it decides which way
      // round the ceiling lies. Height and angle may differ between the two shapes.
      return [position[0] - target[0], position[2] - target[2]]
    })
    expect(beside).toEqual(alone)
  },
)

test.each([
  ['a studio', 6.2, 4.6],
  ['a corridor', 7, 1.5],
  ['a hall', 9, 6],
])('beside the settings all lamps of %s are in sight', (_name, width, depth) => {
  const own = { ...room, contour: rectangleContour(width, depth) }
  const lamps = fixturePositionsFor(own, { kept: [], count: 8 })
  const aspect = 584 / 736
  const camera = cameraPreset('ceiling', { room: own, aspect, isUpright: false, lamps })
  const view = viewOf(tilted(camera), aspect)
  const reaches = lamps
    .map(({ x, z }) => projectPoint(view, { x, y: own.height, z }))
    .map(({ x, y }) => Math.max(Math.abs(x), Math.abs(y)))
  // Without this limit a camera could pass the next check merely by opening its angle ever wider.
  expect(camera.fov).toBeLessThanOrEqual(100)
  expect(Math.max(...reaches)).toBeLessThan(0.95)
})

test('no column stands before the client', () => {
  // In metres the column stands at (2.6, 2.3), almost in the middle of the room, which is (2.7,
  // 2.3).
  const column = { id: 'column', type: 'column', attach: 'floor', xMm: 2600, yMm: 2300 }
  const spec = built({
    measurement: {
      mode: 'contour',
      heightMm: 2800,
      vertices: vertices('0 0, 5400 0, 5400 4600, 0 4600'),
    },
    obstacles: [{ ...column, widthMm: 400, depthMm: 400, heightMm: 2800, rotationDeg: 0 }],
  })
  const own = { ...room, roomSpec: spec, contour: spec.vertices }
  const presets: CameraPreset[] = ['general', 'ceiling', 'detail']
  for (const preset of presets) {
    const { position, target } = cameraPreset(preset, { room: own, aspect: 1.6, isForClient: true })
    const [from, to] = [position, target].map(([x, , z]) => ({ x, z })) as [PlanPoint, PlanPoint]
    expect([preset, distanceToSegment({ x: 2.6, z: 2.3 }, from, to)]).toEqual([
      preset,
      expect.toSatisfy((away: number) => away > 0.4),
    ])
  }
})

test('no furniture hides a picture for the client', () => {
  const furniture = {
    bed: { type: 'bed', x: 0, z: 0, width: 1.8, depth: 2, height: 0.6 },
    sofa: { type: 'sofa', x: 0, z: 1.6, width: 2, depth: 0.8, height: 0.9 },
    wardrobe: { type: 'wardrobe', x: 0, z: 1.7, width: 2, depth: 0.6, height: 2.7 },
  }
  const obstacles = Object.entries(furniture).map(([name, item]) =>
    normaliseClientObstacle(item, () => name),
  )
  const furnished = { ...room, obstacles }
  const hidden = (preset: CameraPreset) => {
    const camera = cameraPreset(preset, { room: furnished, aspect: 1.6, isForClient: true })
    return itemsInTheWay(preset, camera, { room: furnished }).map(({ id }) => id)
  }
  expect(hidden('ceiling')).toEqual(['bed', 'sofa'])
  // The client stands at z = 1.8, as tested above, and the wardrobe takes 1.4 to 2 m, so it
  // surrounds the camera and is left out. The sofa is there too but only 0.9 m high.
  expect(hidden('general')).toEqual(['wardrobe'])
})

const PRESETS: CameraPreset[] = ['general', 'ceiling', 'detail']

const pieceOf = (fields: object) =>
  normaliseClientObstacle(
    { type: 'wardrobe', width: 2, depth: 0.6, height: 2.7, x: 0, z: 0, ...fields },
    () => 'piece',
  )

/** The client's pictures for which this piece moves the camera, with the camera that they get. */
function movedBy(piece: ProjectItem) {
  const cameraIn = (preset: CameraPreset, obstacles: ProjectItem[]) =>
    cameraPreset(preset, { room: { ...room, obstacles }, aspect: 1.6, isForClient: true })
  return PRESETS.flatMap((preset) => {
    const [usual, camera] = [cameraIn(preset, []), cameraIn(preset, [piece])]
    // Compared as text, so the slightest change in the camera counts as a move.
    return JSON.stringify(camera) === JSON.stringify(usual) ? [] : [{ preset, camera }]
  })
}

// The expected pictures must be listed in the order of PRESETS, which movedBy keeps. An empty list
// means that the piece changes no camera, and then the loop below has nothing to check.
test.each<[string, object, moved: CameraPreset[]]>([
  ['a wardrobe in the middle', {}, PRESETS],
  ['a wardrobe lengthwise in the middle', { x: 0.1, rotationY: 90 }, PRESETS],
  ['a wardrobe close behind the middle', { z: -0.5 }, ['general']],
  ['a wardrobe below the ceiling, in the middle', { height: 2.2 }, ['general']],
  ['a wardrobe at the far wall', { z: -1.7 }, []],
  ['a wardrobe at the wall where the client stands', { z: 1.7 }, []],
  ['a wardrobe at a side wall', { x: -2.2, rotationY: 90 }, []],
  ['a bed', { type: 'bed', height: 0.6 }, []],
])('%s: these of the pictures for the client are taken from elsewhere', (_name, fields, moved) => {
  const piece = pieceOf(fields)
  const views = movedBy(piece)
  expect(views.map(({ preset }) => preset)).toEqual(moved)
  for (const { position, target } of views.map(({ camera }) => camera)) {
    const [from, to] = [position, target].map(([x, , z]) => ({ x, z })) as [PlanPoint, PlanPoint]
    // Wherever the camera has moved to, it must be more than 0.15 m from the piece, and the piece
    // must not stand between it and the target.
    expect([pointInOrNearItem(from, piece, 0.15), isBehind(to, from, piece)]).toEqual([
      false,
      false,
    ])
  }
})
