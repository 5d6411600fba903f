// The open project's room. It is built in layers, and a change of the design builds anew only those that
// hang on it; what they replace is freed once its successor has been drawn.

import { Group, type Object3D, type PerspectiveCamera, Vector3 } from 'three'
import { pointInPolygon } from '../../../core/room-spec/polygons.ts'
import { createWalkSpace, furnitureInTheWay, type WalkSpace } from '../../../core/room-walk.ts'
import {
  ceilingLevels,
  type ProjectDesign,
  type ProjectRoom,
} from '../../../core/three-d-project/index.ts'
import { wallsFacingCamera } from '../../../core/three-d-room/index.ts'
import { createModels } from '../../../scene/models.ts'
import type { View } from '../../../scene/view/index.ts'
import { projectRoom, selectedFixture } from '../facts.ts'
import { resourceUrl } from '../service.ts'
import { state } from '../state.ts'
import { buildLamps, hangsAtPoints, hungModels, type Lamps, stripLight } from './fixtures.ts'
import { createFurniture } from './furniture.ts'
import { buildCanvas, buildCutouts, buildOpenings, buildTrim, IN_ROOM } from './pieces.ts'
import { type RoomShape, shapeOf } from './room-shape.ts'
import { buildShell } from './shell.ts'

export type SceneRoom = ReturnType<typeof createSceneRoom>

type Design = Readonly<ProjectDesign>
type Members = readonly (keyof ProjectDesign)[]

const MODEL_MS = 7000
/** A camera right under the ceiling must not make it flicker. */
const ABOVE_CEILING_M = 0.05
/** From the picture's middle to its edges; at the very edge the foot of a wall may hide what is beside the room. */
const SIDES = [-0.95, 0.95]

const WALLS: Members = ['contour', 'height', 'openings']
const FURNITURE: Members = ['contour', 'height', 'obstacles']

interface Source {
  design: Design
  room: ProjectRoom
  shape: RoomShape
}

const LAYERS: { hangsOn: Members; build(source: Source): Object3D }[] = [
  {
    hangsOn: [...WALLS, 'interior'],
    build: ({ shape, design }) => buildShell(shape, design.interior),
  },
  {
    hangsOn: [...WALLS, 'openingCoverings'],
    build: ({ shape, design }) => buildOpenings(shape, design.openingCoverings),
  },
  {
    hangsOn: ['contour', 'height', 'profileStyle', 'led', 'curtainNiche'],
    build: ({ room, design }) => buildTrim(room, design, IN_ROOM).add(stripLight(design.led)),
  },
  {
    hangsOn: [...FURNITURE, 'material'], // A wardrobe goes up through the canvas.
    build: ({ room, design }) => buildCanvas(room, design.material).add(buildCutouts(room)),
  },
]
/** Seen from above, the canvas and the steps between its heights would hide the room. */
const LID = ['canvas', 'step']
const LAMPS: Members = ['contour', 'height', 'fixtureId', 'fixturePositions', 'lightLines']
const SHOWN: Members = [...LAYERS.flatMap(({ hangsOn }) => hangsOn), ...LAMPS, ...FURNITURE]

export function createSceneRoom({ scene, retire, invalidate }: View) {
  const root = new Group()
  const layers = new Map<(typeof LAYERS)[number], Object3D>()
  const furniture = createFurniture(root, retire)
  const models = createModels({ timeLimitMs: MODEL_MS })
  let shape: RoomShape | null = null
  let lamps: Lamps | null = null
  let walkSpace: WalkSpace | null | undefined
  let fixturesReady = Promise.resolve()
  scene.add(root)

  function follow(design: Design, previous: Design | null) {
    const hasChanged = (members: Members) =>
      previous === null || members.some((member) => design[member] !== previous[member])
    if (!hasChanged(SHOWN)) return
    const room = projectRoom()
    if (shape === null || hasChanged(WALLS)) shape = shapeOf(room)
    for (const layer of LAYERS) {
      if (!hasChanged(layer.hangsOn)) continue
      const last = layers.get(layer)
      if (last) retire(last)
      const next = layer.build({ design, room, shape })
      layers.set(layer, next)
      root.add(next)
    }
    if (hasChanged(LAMPS)) showLamps(room, design)
    if (hasChanged(FURNITURE)) furniture.show(room)
    if (hasChanged([...WALLS, 'obstacles'])) walkSpace = undefined
    invalidate()
  }

  function showLamps(room: ProjectRoom, { fixturePositions: points, lightLines }: Design) {
    const fixture = selectedFixture()
    if (lamps) retire(lamps.group)
    lamps = buildLamps(room, points, { fixture, lightLines, shine: IN_ROOM.shine })
    root.add(lamps.group)
    fixturesReady = hangModels(lamps, room, points)
  }

  /** A model that comes late finds another room, and leaves it alone. */
  async function hangModels(own: Lamps, room: ProjectRoom, points: Design['fixturePositions']) {
    const fixture = selectedFixture()
    if (!hangsAtPoints(fixture) || !fixture.assetUrl || points.length === 0) return
    try {
      const model = await models.load(resourceUrl(fixture.assetUrl))
      if (own !== lamps) return
      own.group.add(hungModels(model, points, { room, fixture }))
      retire(own.plain)
      invalidate()
    } catch {
      // The plain lamps stay; the next ones ask for the model again.
    }
  }

  /**
   * Hides the walls that stand between the camera and the room, and the ceiling from a camera above it. Answers whether
   * the camera is inside.
   */
  function openTowards(camera: PerspectiveCamera): boolean {
    if (!shape) return false
    const room = projectRoom()
    const { y } = camera.position
    const hidden = wallsFacingCamera(shape.walls, room.contour, camera.position)
    const top = Math.max(...ceilingLevels(room).map(({ height }) => height))
    const isLidOff = y > top + ABOVE_CEILING_M
    setHidden(hidden, isLidOff)
    // From below the floor a narrow picture shows all of a long ceiling, and often what is beside the room.
    return hidden.length === 0 && !isLidOff && (y > 0 || showsOnlyRoom(camera, room))
  }

  function setHidden(wallIds: readonly string[], isLidOff: boolean) {
    for (const part of [...layers.values()].flatMap(({ children }) => children)) {
      const { wallId, tag } = part.userData
      if (wallId) part.visible = !wallIds.includes(wallId)
      if (LID.includes(tag)) part.visible = !isLidOff
    }
  }

  return {
    root,
    models,
    isEmpty: () => shape === null,
    follow,
    furniture,
    openTowards,
    fixturesReady: () => fixturesReady,

    /** Null while the contour is no room that one could walk in. */
    walkSpace(): WalkSpace | null {
      if (walkSpace === undefined)
        walkSpace = shape?.spec
          ? createWalkSpace(shape.spec, furnitureInTheWay(state.design.obstacles))
          : null
      return walkSpace
    },
  }
}

/** Whether a camera below the floor sees only what is above it. */
function showsOnlyRoom(camera: PerspectiveCamera, { contour }: ProjectRoom): boolean {
  const { x, y, z } = camera.position
  return SIDES.every((right) =>
    SIDES.every((up) => {
      const ray = new Vector3(right, up, 0).unproject(camera).sub(camera.position)
      const share = -y / ray.y
      return share > 0 && pointInPolygon({ x: x + share * ray.x, z: z + share * ray.z }, contour)
    }),
  )
}
