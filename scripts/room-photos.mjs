// node scripts/room-photos.mjs: photographs the demo project's room, bare and furnished as it was measured,
// with cameras that are known, and marks its corners in colours. The tests of photo matching find the
// corners by these colours, as a person would. Run it again when that room changes.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { runnerImport } from 'vite'
import { root } from './install.mjs'
import { bytesOf, openRoomPages } from './room-page.mjs'

const FOLDER = join(root, 'tests/photos')

/** Metres and degrees. */
const SHOTS = {
  'window.jpg': {
    size: [1600, 1200],
    camera: { position: [0.9, 1.7, 4.1], target: [5.3, 1.45, 2], fov: 64 },
  },
  'entrance.jpg': {
    size: [1600, 1200],
    camera: { position: [5.5, 1.6, 0.7], target: [1.2, 1.45, 3.6], fov: 62 },
  },
  // As the phone's guided walk takes it, from one corner towards another.
  'walk.jpg': {
    size: [1200, 1600],
    camera: { position: [0.3, 1.5, 4.25], target: [5.1, 1.85, 0.9], fov: 76, roll: 1.5 },
    route: { standAtVertexId: 'E', aimAtVertexId: 'B', expectedVisibleVertexIds: ['B', 'C'] },
  },
}

const { module } = await runnerImport(`${root}platform/service/index.ts`)
const { records } = await module.createService()
const [{ design, room }] = records.list('three-d-projects')
const { roomSpec } = room
const points = [...cornersOf(roomSpec), ...roomSpec.openings.flatMap(openingCorners)]

const { openPage, close } = await openRoomPages()
const shown = { ...design, roomSpec, standing: { x: 0, z: 0 } }
const cameras = {}
for (const [file, { size, camera, route }] of Object.entries(SHOTS)) {
  const page = await openPage(...size)
  const { marks, picture } = await page.evaluate(
    async ([room, camera, points, [width, height]]) => {
      const view = await window.openRoom(room, { isBare: true })
      view.camera.aspect = width / height
      view.lookFrom(camera)
      const marks = view.mark(points)
      const read = (canvas) => canvas.toDataURL('image/png')
      return { marks, picture: view.still(width, height, read) }
    },
    [shown, camera, points, size],
  )
  await page.close()
  // Colours at their full size, or the small marks would run into the wall.
  const options = { quality: 86, chromaSubsampling: '4:4:4', mozjpeg: true }
  const { size: bytes } = await sharp(bytesOf(picture)).jpeg(options).toFile(join(FOLDER, file))
  cameras[file] = { camera, marks, ...(route && { capture: captureOf(camera, route) }) }
  console.log(`${file}: ${Object.keys(marks).length} corners, ${Math.round(bytes / 1024)} KB`)
}
writeFileSync(join(FOLDER, 'cameras.json'), `${JSON.stringify(cameras, null, 2)}\n`)
await close()

/** Corners are named as the editor names them, but for openings, whose own ids are new with each project. */
function cornersOf({ vertices, walls }) {
  return vertices.flatMap(({ x, z }, index) => [
    { name: `ceiling-corner-${index}`, x, y: walls[index].segments[0].height, z },
    { name: `floor-corner-${index}`, x, y: 0, z },
  ])
}

function openingCorners({ id, wallId, offset, width, height, sill }) {
  const { index, length } = roomSpec.walls.find((wall) => wall.id === wallId)
  const [from, to] = [index, (index + 1) % roomSpec.vertices.length].map(
    (at) => roomSpec.vertices[at],
  )
  const at = (name, metres, y) => ({
    name: `opening-${id}-${name}`,
    x: from.x + ((to.x - from.x) * metres) / length,
    y,
    z: from.z + ((to.z - from.z) * metres) / length,
  })
  return [
    at('tl', offset, sill + height),
    at('tr', offset + width, sill + height),
    at('bl', offset, sill),
    at('br', offset + width, sill),
  ]
}

/** What the phone's sensors would have told. */
function captureOf({ position, target, fov, roll }, route) {
  const [x, y, z] = target.map((value, axis) => value - position[axis])
  const elevation = (Math.atan2(y, Math.hypot(x, z)) * 180) / Math.PI
  return {
    waypointType: 'OVERVIEW',
    camera: { fovYDeg: fov, elevationDeg: Number(elevation.toFixed(2)), rollDeg: roll },
    target: route,
  }
}
