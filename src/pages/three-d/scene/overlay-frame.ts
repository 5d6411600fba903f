// The designed ceiling over a photo of the real room: sheet, profile, light and lamps, seen by the photo's
// camera. All else in the frame is the photo itself. Each frame has a renderer of its own, which gives the
// graphics card back at once: a phone has few to give.

import {
  ACESFilmicToneMapping,
  DirectionalLight,
  Group,
  HemisphereLight,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  PerspectiveCamera,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three'
import { cameraUpFromForward } from '../../../core/camera-solve/index.ts'
import { polygonEdges } from '../../../core/room-spec/polygons.ts'
import { ceilingLevels, lampKind, type ProjectRoom } from '../../../core/three-d-project/index.ts'
import type { PhotoCamera, ProjectDesign } from '../../../core/three-d-project/types.ts'
import { disposeTree } from '../../../scene/disposal.ts'
import { inwardOf } from '../../../scene/edge-bars.ts'
import { library } from '../../../scene/library.ts'
import type { createModels } from '../../../scene/models.ts'
import { buildThreeRoom, describeRoomScene, quadGeometry } from '../../../scene/room-scene/index.ts'
import { fixtureById } from '../facts.ts'
import { resourceUrl } from '../service.ts'
import { type CatalogFixture, state } from '../state.ts'
import { buildLamps, hangsAtPoints, hungModels } from './fixtures.ts'
import { buildCanvas, buildTrim, OVER_PHOTO } from './pieces.ts'

type Models = ReturnType<typeof createModels>
type Design = Readonly<ProjectDesign>

interface Options {
  camera: PhotoCamera
  design: Design
}

export async function drawCeilingOver(
  photo: HTMLCanvasElement,
  { camera, design }: Options,
  models: Models,
): Promise<{ hasPlainLamps: boolean }> {
  const room: ProjectRoom = { ...design, roomSpec: state.stored.roomSpec }
  const fixture = fixtureById(design.fixtureId)
  // The model is loaded before there is anything to free: it may take seconds.
  const model = await modelOf(fixture, design, models)
  const scene = new Scene()
  try {
    scene.add(...sceneLights(), whatHides(room), buildCanvas(room, design.material))
    scene.add(buildTrim(room, design, OVER_PHOTO), lampsWith(model, fixture, { room, design }))
    draw(scene, lensOf(camera, photo.width / photo.height), photo)
  } finally {
    disposeTree(scene)
  }
  return { hasPlainLamps: model === null }
}

function draw(scene: Scene, camera: PerspectiveCamera, photo: HTMLCanvasElement) {
  const renderer = new WebGLRenderer({ antialias: true, alpha: true, preserveDrawingBuffer: true })
  try {
    renderer.setClearColor('#000000', 0)
    renderer.setSize(photo.width, photo.height, false)
    renderer.toneMapping = ACESFilmicToneMapping
    renderer.toneMappingExposure = 1.03
    renderer.render(scene, camera)
    photo.getContext('2d')?.drawImage(renderer.domElement, 0, 0, photo.width, photo.height)
  } finally {
    renderer.dispose()
    renderer.forceContextLoss()
  }
}

function lensOf({ position, target, fov, roll = 0 }: PhotoCamera, aspect: number) {
  const camera = new PerspectiveCamera(fov, aspect, 0.1, 100)
  const aim = new Vector3(...target)
  camera.position.set(...position)
  camera.up.copy(cameraUpFromForward(aim.clone().sub(camera.position), roll))
  camera.lookAt(aim)
  return camera
}

function sceneLights() {
  const key = new DirectionalLight('#fff9ec', 2.6)
  key.position.set(3, 7, 4)
  return [new HemisphereLight('#ffffff', '#8095a8', 1.9), key]
}

/**
 * Walls and columns that stand before a part of the ceiling. They leave the photo as it is; seen from
 * behind, as by a camera in the doorway, a wall hides nothing.
 */
function whatHides({ contour, roomSpec, ...room }: ProjectRoom): Object3D {
  const unseen = new MeshBasicMaterial({ colorWrite: false })
  const levels = ceilingLevels({ contour, ...room, ...(roomSpec && { roomSpec }) })
  const top = Math.max(...levels.map(({ height }) => height))
  const walls = polygonEdges(contour).map(([a, b]) => {
    const inward = inwardOf({ a, b }, contour)
    return new Mesh(quadGeometry(library, a, b, 0, top, inward), unseen)
  })
  const group = new Group().add(...walls)
  if (roomSpec) {
    const materials = { obstacle: unseen }
    group.add(
      buildThreeRoom(library, describeRoomScene(roomSpec), { materials, include: ['obstacle'] }),
    )
  }
  group.traverse((part) => {
    part.renderOrder = -1
  })
  return group
}

// ---- Lamps ----

type Model = Awaited<ReturnType<Models['load']>>

/** Null: plain lamps stand in for it, since it did not load or hangs at no single points. Undefined: there is none. */
async function modelOf(
  fixture: CatalogFixture | null,
  { fixturePositions }: Design,
  models: Models,
): Promise<Model | null | undefined> {
  if (!fixture?.assetUrl || fixturePositions.length === 0) return
  if (lampKind(fixture.category).isStrip) return // The spots beside a strip are plain ones.
  if (!hangsAtPoints(fixture)) return null
  return models.load(resourceUrl(fixture.assetUrl)).catch(() => null)
}

function lampsWith(
  model: Model | null | undefined,
  fixture: CatalogFixture | null,
  { room, design }: { room: ProjectRoom; design: Design },
): Object3D {
  const { fixturePositions: points, lightLines } = design
  const lighting = { fixture, lightLines, shine: OVER_PHOTO.shine }
  const { group, plain } = buildLamps(room, points, lighting)
  if (!fixture || !model) return group
  plain.visible = false
  return group.add(hungModels(model, points, { room, fixture }))
}
