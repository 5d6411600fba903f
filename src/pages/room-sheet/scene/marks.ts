// Coloured balls on measured points of a room: whoever looks at its photo finds each of them by its colour,
// without any rule of how a camera sees.

import {
  Color,
  Mesh,
  MeshBasicMaterial,
  type PerspectiveCamera,
  Raycaster,
  type Scene,
  SphereGeometry,
  Vector3,
} from 'three'

interface MarkedPoint {
  name: string
  x: number
  y: number
  z: number
}

/** A ball's radius for each metre between it and the camera: some five pixels on a photo 1600 pixels wide. */
const SIZE = 0.0045
/** A point this close behind another surface counts as seen, since frames and skirting stand out from the wall. */
const HIDDEN_BEHIND_M = 0.12
/** Points outside this share of the picture, from its middle to its edge, get no ball. */
const MARGIN = 0.97

/** Marks the points that this camera sees, and answers their colours by name. */
export function addMarks(
  { scene, camera }: { scene: Scene; camera: PerspectiveCamera },
  points: readonly MarkedPoint[],
): Record<string, string> {
  camera.updateMatrixWorld()
  scene.updateMatrixWorld()
  const seen = points.filter((point) => isSeen(scene, camera, point))
  const marks = seen.map(({ name, x, y, z }, index) => {
    const color = new Color(`hsl(${Math.round((360 * index) / seen.length)}, 100%, 50%)`)
    // Over everything: half of a ball in a corner would be inside the walls.
    const material = new MeshBasicMaterial({ color, toneMapped: false, depthTest: false })
    material.transparent = true
    const ball = new Mesh(new SphereGeometry(1, 24, 16), material)
    ball.position.set(x, y, z)
    ball.scale.setScalar(ball.position.distanceTo(camera.position) * SIZE)
    ball.renderOrder = 1
    scene.add(ball)
    return [name, `#${color.getHexString()}`]
  })
  return Object.fromEntries(marks)
}

function isSeen(scene: Scene, camera: PerspectiveCamera, { x, y, z }: MarkedPoint): boolean {
  const point = new Vector3(x, y, z)
  const onPicture = point.clone().project(camera)
  const isInside = Math.max(Math.abs(onPicture.x), Math.abs(onPicture.y)) < MARGIN
  if (!isInside || onPicture.z > 1) return false
  const away = point.clone().sub(camera.position)
  const ray = new Raycaster(camera.position, away.clone().normalize())
  const [first] = ray.intersectObject(scene)
  return !first || first.distance > away.length() - HIDDEN_BEHIND_M
}
