/*
 * Each waypoint of the guided walk is played through for two sample plans: two of its corners are
 * projected into the frame, handed to the solver as clicks, and the camera it finds must stand
 * within a hundredth of where the waypoint says.
 */
import { expect, test } from 'vitest'
import {
  photoPointFromNdc,
  projectPoint,
  solveCameraWithKnownParameters,
} from '../../src/core/camera-solve/index.ts'
import { built, vertices } from '../../src/core/room-spec/sample-rooms.ts'
import { PHOTO_SIZE, waypointsOf } from './walk-route.ts'

const aspect = PHOTO_SIZE.width / PHOTO_SIZE.height

const rooms = {
  'a plain room': '0 0, 4200 0, 4200 3000, 0 3000',
  'a room round a corner': '0 0, 5000 0, 5000 2000, 3000 2000, 3000 4000, 0 4000',
}
for (const [name, plan] of Object.entries(rooms))
  test(`two corners clicked on any frame of ${name} tell where its camera stood`, () => {
    const spec = built({ measurement: { vertices: vertices(plan), heightMm: 2700 } })
    const waypoints = waypointsOf(spec)
    // Two overviews and one view for each wall: 4 corners give 6 waypoints, 6 corners give 8. A
    // wall without a corner to see it from would lower the count.
    expect(waypoints).toHaveLength(spec.vertices.length + 2)
    for (const { waypointLabel, position, lookAt, camera, target } of waypoints) {
      const [x, y, z] = position
      const forward = { x: lookAt[0] - x, y: lookAt[1] - y, z: lookAt[2] - z }
      const view = { position: { x, y, z }, forward, fov: camera.fovYDeg, aspect }
      const shown = target.expectedVisibleVertexIds
      const ends = target.wallVertexIds ?? shown.slice(0, 2)
      expect(shown, waypointLabel).toEqual(expect.arrayContaining(ends))
      const correspondences = ends.map((id, index) => {
        const corner = spec.vertices.find((vertex) => vertex.id === id) ?? { x: NaN, z: NaN }
        // The index sets the height: the first corner is clicked at the floor, y 0, the second at
        // the ceiling.
        const world = { x: corner.x, y: index * spec.height, z: corner.z }
        return { world, photo: photoPointFromNdc(projectPoint(view, world)) }
      })
      const found = solveCameraWithKnownParameters({
        contour: spec.vertices,
        height: spec.height,
        roomSpec: spec,
        correspondences,
        aspect,
        capture: { camera, target },
      })
      // Without a found camera the distance becomes NaN, which is not below the limit, so the test
      // fails.
      const off = position.map((value, axis) => value - (found.camera?.position[axis] ?? NaN))
      expect(Math.hypot(...off), waypointLabel).toBeLessThan(0.01)
    }
  })
